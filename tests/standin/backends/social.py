"""Communities: groups, members, invitations, rides, events, reports and blocked riders, kept in memory.

Who asks is known by the session of their account; a test without accounts sends "as:NAME" in its place. Races, tours
and creations are files of their own beside this one and take community(), signed_in and refuse from here.
GET /_reports shows what moderators would read.
"""
import re
import secrets
import time

from answers import json_answer
from backends.account import rider_of

BASE = "/social/v1"
DAY = 86400000


def now():
    return int(time.time() * 1000)


def new_id(prefix):
    return prefix + secrets.token_hex(6)


def first_groups():
    def group(name, slug, about, **more):
        return {"id": "g-" + slug, "slug": slug, "name": name, "about": about, "notice": "", "visibility": "public",
                "official": False, "members": {}, "posts": [], "rides": [], "collection": [], "creations": [], **more}
    groups = [group("Pelvantir Founders", "founders", "The first riders.", official=True),
              group("Six Gap Century", "six-gap", "Everybody who likes it steep.", collection=["six-gap-choestoe"])]
    return {group["id"]: group for group in groups}


def community(request):
    """All that is known; take request.memory.lock to change it."""
    return request.memory.area("social", lambda: {
        "groups": first_groups(), "invites": {}, "events": [], "reports": [], "blocks": {}, "names": {}})


def rider(request):
    """{"id", "name"} of who asks, or None."""
    account = rider_of(request)
    session = request.headers.get("x-pelvantir-session") or ""
    if account:
        found = {"id": account["user"]["id"], "name": account["user"]["name"] or "Rider"}
    elif named := re.match(r"(?:as:|rider=)([^;]+)", session):
        found = {"id": "u-" + re.sub(r"\W", "", named[1]).lower(), "name": named[1]}
    else:
        return None
    community(request)["names"][found["id"]] = found["name"]
    return found


def refuse(status, message, code="refused"):
    return json_answer({"error": {"message": message, "code": code}}, status)


def signed_in(function):
    """Only for riders: function(request, rider), one at a time."""
    def answer(request):
        with request.memory.lock:
            who = rider(request)
            return function(request, who) if who else refuse(401, "Sign in first.", "signed-out")
    return answer


def hidden(request, who, other):
    """Whether the two don't see each other."""
    blocks = community(request)["blocks"]
    return bool(who) and (other in blocks.get(who["id"], ()) or who["id"] in blocks.get(other, ()))


# --- groups ---


def part(request, place):
    return request.path.removeprefix(BASE).split("/")[place]


def find_group(request, who, place=2):
    """The group of the path, by id or slug, unless it is private and not theirs."""
    wanted = part(request, place)
    for group in community(request)["groups"].values():
        if wanted in (group["id"], group["slug"]):
            seen = group["visibility"] == "public" or (who and who["id"] in group["members"])
            return group if seen else None
    return None


def in_group(function):
    """function(request, rider, group) for a group that the rider can see."""
    @signed_in
    def answer(request, who):
        group = find_group(request, who)
        return function(request, who, group) if group else refuse(404, "There is no such group.", "not-found")
    return answer


def manages(group, who):
    return group["members"].get(who["id"] if who else None) in ("owner", "admin")


def head(group, who):
    role = group["members"].get(who["id"], "") if who else ""
    return {"id": group["id"], "slug": group["slug"], "name": group["name"], "about": group["about"],
            "notice": group["notice"], "visibility": group["visibility"], "official": group["official"],
            "role": role, "admin": role in ("owner", "admin"), "owner": role == "owner",
            "members": len(group["members"])}


def list_groups(request):
    with request.memory.lock:
        who = rider(request)
        mine, others = [], []
        for group in community(request)["groups"].values():
            joined = who and who["id"] in group["members"]
            if joined or group["visibility"] == "public":
                (mine if joined else others).append(head(group, who))
        return json_answer({"me": who and {**who, "standing": {}}, "mine": mine, "discover": others})


def show_group(request):
    with request.memory.lock:
        who = rider(request)
        group = find_group(request, who)
        if not group:
            return refuse(404, "There is no such group.", "not-found")
        rides = [ride for ride in group["rides"]
                 if ride["startsAt"] > now() - DAY and not hidden(request, who, ride["by"])]
        answer = {"group": head(group, who), "rides": rides,
                  "collection": [{"world": world} for world in group["collection"]]}
        if who and who["id"] in group["members"]:
            names = community(request)["names"]
            answer["members"] = [{"id": id, "name": names[id], "role": role} for id, role in group["members"].items()
                                 if not hidden(request, who, id)]
            answer["posts"] = [{**post, "mine": post["by"] == who["id"]} for post in reversed(group["posts"])
                               if not hidden(request, who, post["by"])
                               and (post["kind"] != "feedback" or manages(group, who))]
            answer["creations"] = [{**item, "mine": item.get("owner") == who["id"]} for item in group["creations"]
                                   if not hidden(request, who, item.get("owner"))]
        return json_answer(answer)


@signed_in
def make_group(request, who):
    sent = request.sent_document() or {}
    name = str(sent.get("name", "")).strip()
    if not 3 <= len(name) <= 80:
        return refuse(400, "A name has 3 to 80 characters.")
    id = new_id("g-")
    slug = re.sub(r"[^a-z0-9]+", "-", name.lower()).strip("-") + "-" + id[-4:]
    community(request)["groups"][id] = {
        "id": id, "slug": slug, "name": name, "about": str(sent.get("about", "")), "notice": "",
        "visibility": "public" if sent.get("visibility") == "public" else "private", "official": False,
        "members": {who["id"]: "owner"}, "posts": [], "rides": [], "collection": [], "creations": []}
    return json_answer({"group": head(community(request)["groups"][id], who)}, 201)


@in_group
def delete_group(request, who, group):
    if group["members"].get(who["id"]) != "owner" or group["official"]:
        return refuse(403, "Only its owner can delete a group.")
    del community(request)["groups"][group["id"]]
    return json_answer({})


@in_group
def join_group(request, who, group):
    group["members"].setdefault(who["id"], "member")
    return json_answer({"group": head(group, who)})


@in_group
def leave_group(request, who, group):
    if group["members"].get(who["id"]) == "owner":
        return refuse(409, "The owner cannot leave. Delete the group instead.")
    group["members"].pop(who["id"], None)
    return json_answer({})


@in_group
def post(request, who, group):
    sent = request.sent_document() or {}
    kind = "feedback" if sent.get("kind") == "feedback" else "announcement"
    if who["id"] not in group["members"] or (kind == "announcement" and not manages(group, who)):
        return refuse(403, "Administrators write announcements.")
    group["posts"].append({"id": new_id("p-"), "text": str(sent.get("text", "")), "author": who["name"],
                           "by": who["id"], "at": now(), "kind": kind})
    return json_answer({}, 201)


@in_group
def change_member(request, who, group):
    member = part(request, 4)
    mine, theirs = group["members"].get(who["id"]), group["members"].get(member)
    if theirs is None:
        return refuse(404, "This rider has left.", "not-found")
    if request.command == "PATCH":
        if mine != "owner" or theirs == "owner":
            return refuse(403, "Only the owner changes roles.")
        group["members"][member] = "admin" if (request.sent_document() or {}).get("role") == "admin" else "member"
    else:
        if theirs == "owner" or not (mine == "owner" or (mine == "admin" and theirs == "member")):
            return refuse(403, "You cannot remove this rider.")
        del group["members"][member]
    return json_answer({})


@in_group
def invite(request, who, group):
    if not manages(group, who):
        return refuse(403, "Administrators invite riders.")
    sent = request.sent_document() or {}
    token = secrets.token_urlsafe(18)
    community(request)["invites"][token] = {
        "group": group["id"], "left": int(sent.get("maxUses", 1)), "until": now() + int(sent.get("days", 1)) * DAY}
    return json_answer({"link": f"http://{request.headers.get('Host')}/i/{token}"}, 201)


@signed_in
def accept_invite(request, who):
    """The token alone, or the whole link around it."""
    token = str((request.sent_document() or {}).get("token", "")).strip().rstrip("/").rsplit("/", 1)[-1]
    known = community(request)
    found = known["invites"].get(token)
    group = known["groups"].get(found["group"]) if found else None
    if not group or found["left"] < 1 or found["until"] < now():
        return refuse(404, "This invitation is not valid any more.", "not-found")
    if who["id"] not in group["members"]:
        group["members"][who["id"]] = "member"
        found["left"] -= 1
    return json_answer({"group": head(group, who)})


# --- rides ---


def new_ride(request, who):
    sent = request.sent_document() or {}
    if not str(sent.get("title", "")).strip() or not sent.get("world"):
        return None
    return {"id": new_id("r-"), "title": str(sent["title"]), "world": str(sent["world"]),
            "startsAt": int(sent.get("startsAt", 0)), "instance": new_id("g-"), "riding": 0, "by": who["id"]}


@in_group
def schedule_in_group(request, who, group):
    if not manages(group, who):
        return refuse(403, "Administrators schedule rides.")
    ride = new_ride(request, who)
    if not ride:
        return refuse(400, "A ride has a title and a world.")
    group["rides"].append(ride)
    return json_answer({"ride": ride}, 201)


@signed_in
def schedule_event(request, who):
    ride = new_ride(request, who)
    if not ride:
        return refuse(400, "A ride has a title and a world.")
    community(request)["events"].append(ride)
    return json_answer({"event": ride}, 201)


def list_events(request):
    with request.memory.lock:
        who = rider(request)
        known = community(request)
        rides = [(ride, None) for ride in known["events"]]
        rides += [(ride, group) for group in known["groups"].values() for ride in group["rides"]
                  if group["visibility"] == "public" or (who and who["id"] in group["members"])]
        events = []
        for ride, group in sorted(rides, key=lambda pair: pair[0]["startsAt"]):
            if ride["startsAt"] < now() - DAY or hidden(request, who, ride["by"]):
                continue
            member = bool(who) and (group is None or who["id"] in group["members"])
            events.append({**ride, "member": member, "mine": bool(who) and ride["by"] == who["id"],
                           "instance": ride["instance"] if member else "",
                           "group": group and {"id": group["id"], "name": group["name"]}})
        managed = [{"id": group["id"], "name": group["name"]} for group in known["groups"].values()
                   if manages(group, who)]
        return json_answer({"events": events, "schedule": managed})


# --- moderation ---


def rider_behind(request, kind, id):
    """Whose doing it is."""
    known = community(request)
    if kind == "user":
        return id if id in known["names"] else None
    if kind == "race":
        return request.memory.areas.get("races", {}).get(id, {}).get("by")
    for group in known["groups"].values():
        if kind == "group" and group["id"] == id:
            return next((member for member, role in group["members"].items() if role == "owner"), None)
        for item in group["posts"] + group["rides"] + group["creations"]:
            if item["id"] == id:
                return item.get("owner") or item.get("by")
    return next((ride["by"] for ride in known["events"] if ride["id"] == id), None)


@signed_in
def report(request, who):
    sent = request.sent_document() or {}
    community(request)["reports"].append({**sent, "from": who["id"], "at": now()})
    return json_answer({"message": "Thanks — we’ll review it within 24 hours."}, 201)


@signed_in
def list_blocks(request, who):
    known = community(request)
    return json_answer({"blocked": [{"id": id, "name": known["names"].get(id, "Rider")}
                                    for id in known["blocks"].get(who["id"], [])]})


@signed_in
def block(request, who):
    sent = request.sent_document() or {}
    other = rider_behind(request, sent.get("kind"), sent.get("id"))
    if not other or other == who["id"]:
        return refuse(404, "There is nobody to block.", "not-found")
    known = community(request)
    blocked = known["blocks"].setdefault(who["id"], [])
    if other not in blocked:
        blocked.append(other)
    return json_answer({"blocked": {"id": other, "name": known["names"].get(other, "Rider")}}, 201)


@signed_in
def unblock(request, who):
    blocked = community(request)["blocks"].get(who["id"], [])
    if part(request, 2) in blocked:
        blocked.remove(part(request, 2))
    return json_answer({})


def show_reports(request):
    return json_answer(community(request)["reports"])


ENDPOINTS = [
    ("GET", BASE + r"/groups", list_groups),
    ("POST", BASE + r"/groups", make_group),
    ("GET", BASE + r"/groups/[^/]+", show_group),
    ("DELETE", BASE + r"/groups/[^/]+", delete_group),
    ("POST", BASE + r"/groups/[^/]+/join", join_group),
    ("POST", BASE + r"/groups/[^/]+/leave", leave_group),
    ("POST", BASE + r"/groups/[^/]+/posts", post),
    ("POST", BASE + r"/groups/[^/]+/rides", schedule_in_group),
    ("POST", BASE + r"/groups/[^/]+/invites", invite),
    ("PATCH", BASE + r"/groups/[^/]+/members/[^/]+", change_member),
    ("DELETE", BASE + r"/groups/[^/]+/members/[^/]+", change_member),
    ("POST", BASE + r"/invites/accept", accept_invite),
    ("GET", BASE + r"/events", list_events),
    ("POST", BASE + r"/events", schedule_event),
    ("POST", BASE + r"/reports", report),
    ("GET", BASE + r"/blocks", list_blocks),
    ("POST", BASE + r"/blocks", block),
    ("DELETE", BASE + r"/blocks/[^/]+", unblock),
    ("GET", r"/_reports", show_reports),
]
