"""Rooms: riders on the same world see each other. Private rides have a code, and a room that only it opens.

Each world has a room for every instance that somebody asks for; "sim-12" brings 12 simulated riders along.
POST /_rooms/close ends all connections: with ?code=4002 by that code, without one in mid-word.
A session that no account knows may name its rider itself: "rider=Ada".
"""
import json
import re
import secrets
import time
import urllib.parse

from answers import json_answer
from backends.account import rider_of
from websocket import Socket

INTERVAL = 0.2
STALE = 20  # seconds


class Rider:
    def __init__(self, number, name, socket=None):
        self.number, self.name, self.socket = number, name, socket
        self.lane = (0, -0.9, 0.9, -1.6, 1.6)[number % 5]
        self.row, self.heard = None, 0

    def entry(self):
        return {"n": self.number, "name": self.name, "synthetic": self.socket is None, "lane": self.lane}

    def sample(self, now):
        return [*self.row, 0, round((now - self.heard) * 1000)]


class Room:
    def __init__(self, simulated):
        self.riders, self.last, self.batches, self.simulated = {}, 0, 0, simulated

    def add(self, name, socket=None):
        self.last += 1
        self.riders[self.last] = Rider(self.last, name, socket)
        return self.riders[self.last]

    def tell(self, message, but):
        for rider in self.riders.values():
            if rider.socket and rider is not but:
                rider.socket.send(json.dumps(message))

    def move_simulated(self, user, now):
        """They ride at an even pace from where the first rider was seen."""
        riders = [rider for rider in self.riders.values() if not rider.socket]
        while len(riders) < self.simulated:
            riders.append(self.add(f"Simulated rider {len(riders) + 1}"))
            riders[-1].start = (user[1] + 6 * len(riders), now)
        for place, rider in enumerate(riders):
            distance, since = rider.start
            speed = 7 + place % 5 * 0.4
            rider.row = [rider.number, distance + speed * (now - since), speed, 180, 85, rider.lane]
            rider.heard = now


def name_of(request):
    """None: nobody is signed in."""
    session = request.headers.get("x-pelvantir-session")
    if not session:
        return None
    rider = rider_of(request)
    if rider:
        return rider["user"]["name"] or rider["user"]["email"]
    named = re.search(r"\brider=([^;]+)", session)
    return named and urllib.parse.unquote(named[1])


def join(request):
    name = name_of(request)
    if not name:
        return json_answer({"message": "Sign in first."}, 401)
    asked = dict(urllib.parse.parse_qsl(request.query))
    if asked.get("pv") != "1":
        return json_answer({"message": "Another protocol."}, 426)
    if asked.get("instance", "").startswith("p-") and not private_ride(request, "instance", asked["instance"]):
        return json_answer({"message": "This ride is not open to you."}, 403)
    key = (asked.get("world"), asked.get("instance"))
    simulated = re.fullmatch(r"sim-(\d+)", asked.get("instance", ""))
    rooms, lock = request.memory.area("rooms"), request.memory.lock
    socket = Socket(request)
    with lock:
        room = rooms.setdefault(key, Room(int(simulated[1]) if simulated else 0))
        rider = room.add(name, socket)
        others = [other.entry() for other in room.riders.values() if other is not rider]
        room.tell({"t": "roster", "add": [rider.entry()]}, rider)
    socket.send(json.dumps({"t": "welcome", "v": 1, "you": rider.number, "room": "/".join(map(str, key)),
                            "intervalS": INTERVAL, "lane": rider.lane, "q": 0}))
    socket.send(json.dumps({"t": "roster", "full": others, "q": 0}))
    try:
        while (text := socket.read()) is not None:
            answer(room, rider, text, lock)
    finally:
        with lock:
            del room.riders[rider.number]
            room.tell({"t": "roster", "del": [rider.number]}, rider)
    return None


def answer(room, rider, text, lock):
    if text == "ping":
        return rider.socket.send("pong")
    message = json.loads(text)
    if message["t"] != "s":
        return None
    now = time.monotonic()
    with lock:
        rider.row = [rider.number, *(message[key] for key in "dvpcx")]
        rider.heard = now
        known = {number for number in room.riders}
        room.move_simulated(rider.row, now)
        added = [other.entry() for number, other in room.riders.items() if number not in known]
        if added:
            room.tell({"t": "roster", "add": added}, None)
        room.batches += 1
        rows = [other.sample(now) for other in room.riders.values()
                if other is not rider and other.row and now - other.heard < STALE]
        batch = {"t": "b", "q": room.batches, "r": rows}
    return rider.socket.send(json.dumps(batch))


def end_connections(request):
    code = dict(urllib.parse.parse_qsl(request.query)).get("code")
    with request.memory.lock:
        sockets = [rider.socket for room in request.memory.area("rooms").values()
                   for rider in room.riders.values() if rider.socket]
    for socket in sockets:
        socket.close(int(code)) if code else socket.drop()
    return json_answer({"ended": len(sockets)})


# --- private rides ---


def private_ride(request, key, value):
    return next((ride for ride in request.memory.area("private rides", list) if ride[key] == value), None)


def refuse(status, message):
    return json_answer({"error": {"message": message}}, status)


def open_private_ride(request):
    name, sent = name_of(request), request.sent_document() or {}
    if not name:
        return refuse(401, "Sign in first.")
    code = "".join(secrets.choice("ABCDEFGHJKMNPQRSTUVWXYZ23456789") for _ in range(8))
    ride = {"world": sent["world"], "instance": "p-" + secrets.token_hex(8), "code": code[:4] + "-" + code[4:],
            "by": name, "route": {"creation": sent["creation"]} if "creation" in sent else None}
    request.memory.area("private rides", list).append(ride)
    return json_answer(ride)


def resolve_code(request):
    typed = re.sub(r"[^A-Z0-9]", "", str((request.sent_document() or {}).get("code", "")).upper())
    if not name_of(request):
        return refuse(401, "Sign in first.")
    ride = private_ride(request, "code", typed[:4] + "-" + typed[4:])
    return json_answer(ride) if ride else refuse(404, "No ride has this code. Codes work for a day.")


ENDPOINTS = [
    ("GET", r"/mp/v1/ws", join),
    ("POST", r"/_rooms/close", end_connections),
    ("POST", r"/social/v1/rides/private", open_private_ride),
    ("POST", r"/social/v1/rides/private/resolve", resolve_code),
]
