"""Races: one that starts soon, one next Wednesday, and those that riders schedule. Kept in memory.

Each has four start groups by watts per kilogram; the simulated riders follow from a seed on the rider's machine.
POST /_races/start?in=SECONDS lets the next race start then.
"""
import urllib.parse
import zlib

from answers import json_answer
from backends.social import BASE, community, hidden, new_id, now, part, refuse, rider, signed_in

MINUTE = 60000
WEEK = 7 * 24 * 60 * MINUTE
WORLD, LENGTH = "marl-valley-1", 8900
CATEGORIES = [("A", 4.0, "4.0 W/kg and up"), ("B", 3.2, "3.2 to 4.0 W/kg"), ("C", 2.5, "2.5 to 3.2 W/kg"),
              ("D", 0, "under 2.5 W/kg")]


def new_race(id, title, starts, **more):
    return {"id": id, "title": title, "startsAt": starts, "entries": {}, "results": {}, "by": None, "host": "",
            "group": None, **more}


def races(request):
    """By id; take request.memory.lock to change them."""
    return request.memory.area("races", lambda: {race["id"]: race for race in (
        new_race("race-next", "Evening race", now() + 12 * MINUTE),
        new_race("race-wednesday", "Wednesday race", now() + WEEK // 2))})


def category_of(sent):
    """By the rider's own figures, rounded as the rider reads them; None without them."""
    watts, kg = float(sent.get("ftpW") or 0), float(sent.get("kg") or 0)
    if not 0 < watts < 2000 or not 25 <= kg <= 250:
        return None
    wkg = int(watts / kg * 100 + 0.5) / 100
    return next(letter for letter, least, _ in CATEGORIES if wkg >= least)


def seen(request, who, race):
    if race["startsAt"] < now() - 3 * 60 * MINUTE or (race["by"] and hidden(request, who, race["by"])):
        return False
    group = race["group"] and community(request)["groups"].get(race["group"])
    return not race["group"] or bool(group and who and who["id"] in group["members"])


def described(request, who, race):
    me = who["id"] if who else None
    groups = []
    for letter, _, label in CATEGORIES:
        seed = zlib.crc32(f"{race['id']}/{letter}".encode())
        entrants = sum(entry["category"] == letter for entry in race["entries"].values())
        bots = max(15 - entrants, 4)
        groups.append({"id": letter, "label": label, "seed": seed, "bots": bots, "entrants": entrants,
                       "field": bots + entrants, "instance": f"{race['id']}-{letter.lower()}"})
    answer = {"id": race["id"], "title": race["title"], "world": WORLD, "distanceM": LENGTH, "startsAt": race["startsAt"],
              "roomOpensAt": race["startsAt"] - 15 * MINUTE, "entriesCloseAt": race["startsAt"] + 10 * MINUTE,
              "categories": groups, "entered": race["entries"].get(me, {}).get("category", ""),
              "onDemand": bool(race["by"]), "mine": bool(me) and race["by"] == me, "host": race["host"]}
    if race["group"]:
        answer["group"] = {"id": race["group"], "name": community(request)["groups"][race["group"]]["name"]}
    if me in race["results"]:
        answer["result"] = race["results"][me]
    return answer


def list_races(request):
    with request.memory.lock:
        who = rider(request)
        found = [described(request, who, race) for race in races(request).values() if seen(request, who, race)]
        return json_answer({"races": sorted(found, key=lambda race: race["startsAt"]), "you": {"anyCategory": False}},
                           headers=[("Date", request.date_time_string())])


def find_race(request, who):
    race = races(request).get(part(request, 2))
    return race if race and seen(request, who, race) else None


def in_race(function):
    """function(request, rider, race) for a race that the rider can see."""
    @signed_in
    def answer(request, who):
        race = find_race(request, who)
        return function(request, who, race) if race else refuse(404, "There is no such race.", "not-found")
    return answer


def show_race(request):
    with request.memory.lock:
        who = rider(request)
        race = find_race(request, who)
        if not race:
            return refuse(404, "There is no such race.", "not-found")
        me = who["id"] if who else None
        entrants = [{"name": entry["name"], "category": entry["category"], "you": id == me}
                    for id, entry in race["entries"].items() if not hidden(request, who, id)]
        results = []
        for letter, _, _ in CATEGORIES:
            times = sorted((result["timeS"], id) for id, result in race["results"].items()
                           if race["entries"][id]["category"] == letter)
            results.append({"category": letter, "riders": [
                {"rank": rank + 1, "name": race["entries"][id]["name"], "you": id == me, **race["results"][id]}
                for rank, (_, id) in enumerate(times) if not hidden(request, who, id)]})
        return json_answer({"race": described(request, who, race), "entrants": entrants, "results": results})


@in_race
def enter(request, who, race):
    sent = request.sent_document() or {}
    if now() > race["startsAt"] + 10 * MINUTE:
        return refuse(409, "Entries have closed.")
    own = category_of(sent)
    if own and sent.get("category") != own:
        return refuse(403, f"Your FTP and weight put you in category {own}.")
    if sent.get("category") not in [letter for letter, _, _ in CATEGORIES]:
        return refuse(400, "There is no such category.")
    race["entries"][who["id"]] = {"name": who["name"], "category": sent["category"]}
    return json_answer({"category": sent["category"]}, 201)


@in_race
def withdraw(request, who, race):
    if now() >= race["startsAt"]:
        return refuse(409, "The race has started.")
    race["entries"].pop(who["id"], None)
    return json_answer({})


@signed_in
def schedule(request, who):
    sent = request.sent_document() or {}
    starts, group = float(sent.get("startsAt") or 0), sent.get("group")
    if not now() + 2 * MINUTE <= starts <= now() + WEEK:
        return refuse(400, "A race starts between two minutes and seven days from now.")
    members = community(request)["groups"].get(group, {}).get("members", {}) if group else {who["id"]: ""}
    if who["id"] not in members:
        return refuse(403, "You are not in this group.")
    mine = [race for race in races(request).values() if race["by"] == who["id"] and race["startsAt"] > now()]
    race = next((race for race in mine if race["key"] == sent.get("key")), None)  # asked for twice
    if not race and len(mine) >= 3:
        return refuse(409, "You have three races scheduled already.")
    if not race:
        race = new_race(new_id("race-"), f"{who['name']}’s race", starts, by=who["id"], host=who["name"], group=group,
                        key=sent.get("key"))
        races(request)[race["id"]] = race
    return json_answer({"id": race["id"], "race": described(request, who, race)}, 201)


@in_race
def cancel(request, who, race):
    if race["by"] != who["id"]:
        return refuse(403, "Only who scheduled it can cancel a race.")
    del races(request)[race["id"]]
    return json_answer({})


@in_race
def finish(request, who, race):
    sent = request.sent_document() or {}
    if who["id"] not in race["entries"] or not float(sent.get("timeS") or 0) > 0:
        return refuse(400, "This is no result of a rider in this race.")
    race["results"][who["id"]] = {name: sent[name] for name in ("timeS", "place", "field") if name in sent}
    return json_answer({}, 201)


def start_soon(request):
    seconds = float(dict(urllib.parse.parse_qsl(request.query)).get("in", 20))
    with request.memory.lock:
        race = min((race for race in races(request).values()), key=lambda race: race["startsAt"])
        race["startsAt"] = now() + int(seconds * 1000)
    return json_answer({"id": race["id"]})


ENDPOINTS = [
    ("GET", BASE + r"/races", list_races),
    ("POST", BASE + r"/races", schedule),
    ("GET", BASE + r"/races/[^/]+", show_race),
    ("DELETE", BASE + r"/races/[^/]+", cancel),
    ("POST", BASE + r"/races/[^/]+/entry", enter),
    ("DELETE", BASE + r"/races/[^/]+/entry", withdraw),
    ("POST", BASE + r"/races/[^/]+/result", finish),
    ("POST", r"/_races/start", start_soon),
]
