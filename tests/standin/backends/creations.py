"""What riders share: roads, workouts and plans.

Everybody in a group may open what is shared with it. A road that belongs to a private ride also opens to its code.
"""
import urllib.parse

from answers import json_answer
from backends.rooms import private_ride
from backends import tiles
from backends.social import BASE, community, in_group, manages, part, refuse, signed_in

KINDS = {"rt": "route", "wk": "workout", "pg": "program"}


def creations(request):
    return request.memory.area("creations")


def groups_of(request, creation):
    """Those that it is shared with."""
    return [group for group in community(request)["groups"].values()
            if any(item["id"] == creation["id"] for item in group["creations"])]


def shown(request, creation):
    return {**{key: creation[key] for key in ("id", "kind", "title", "summary", "by", "body")},
            "ref": creation["body"].get("route", ""),
            "sharedWith": [{"group": group["id"], "name": group["name"]} for group in groups_of(request, creation)]}


def opened(request, who):
    """The creation of the path, when the rider may see it."""
    creation = creations(request).get(part(request, 2))
    code = urllib.parse.parse_qs(request.query).get("code", [""])[0]
    ride = private_ride(request, "code", code)
    if creation and (creation["owner"] == who["id"]
                     or any(who["id"] in group["members"] for group in groups_of(request, creation))
                     or (ride and (ride["route"] or {}).get("creation") == creation["id"])):
        return creation
    return None


def of_owner(function):
    """function(request, rider, creation) for one of the rider's own."""
    @signed_in
    def answer(request, who):
        creation = creations(request).get(part(request, 2))
        if not creation or creation["owner"] != who["id"]:
            return refuse(404, "This is not there any more.", "not-found")
        return function(request, who, creation)
    return answer


@signed_in
def list_own(request, who):
    return json_answer({"creations": [shown(request, creation) for creation in creations(request).values()
                                      if creation["owner"] == who["id"]]})


@signed_in
def put(request, who):
    id, sent = part(request, 2), request.sent_document() or {}
    kind = KINDS.get(id[:2])
    if not kind or not isinstance(sent.get("body"), dict):
        return refuse(400, "This cannot be shared.")
    creation = creations(request).setdefault(id, {"id": id, "kind": kind, "owner": who["id"], "file": None})
    if creation["owner"] != who["id"]:
        return refuse(403, "Only its owner shares this.")
    creation.update(by=who["name"], title=str(sent.get("title", "")), summary=str(sent.get("summary", "")),
                    body=sent["body"])
    for group in groups_of(request, creation):
        for item in group["creations"]:
            if item["id"] == id:
                item.update(title=creation["title"], summary=creation["summary"])
    return json_answer({"creation": shown(request, creation)})


@of_owner
def put_file(request, who, creation):
    creation["file"] = request.body
    return json_answer({})


@of_owner
def put_audience(request, who, creation):
    wanted = (request.sent_document() or {}).get("groups", [])
    for group in community(request)["groups"].values():
        group["creations"] = [item for item in group["creations"] if item["id"] != creation["id"]]
        if group["id"] in wanted and who["id"] in group["members"]:
            group["creations"].append({"id": creation["id"], "kind": creation["kind"], "title": creation["title"],
                                       "summary": creation["summary"], "by": who["name"], "owner": who["id"],
                                       "ref": creation["body"].get("route", ""),
                                       "distanceM": creation["body"].get("distanceM"),
                                       "ascentM": creation["body"].get("ascentM")})
    return json_answer({})


@signed_in
def show(request, who):
    creation = opened(request, who)
    return json_answer({"creation": shown(request, creation)}) if creation else refuse(404, "This is not shared any more.")


@signed_in
def get_file(request, who):
    creation = opened(request, who)
    if not creation or creation["file"] is None:
        return refuse(404, "This road is not shared any more.")
    return 200, [("Content-Type", "application/gpx+xml")], creation["file"]


@of_owner
def delete(request, who, creation):
    for group in groups_of(request, creation):
        group["creations"] = [item for item in group["creations"] if item["id"] != creation["id"]]
    del creations(request)[creation["id"]]
    return json_answer({})


@in_group
def remove_from_group(request, who, group):
    item = next((item for item in group["creations"] if item["id"] == part(request, 4)), None)
    if not item:
        return refuse(404, "This is not there any more.", "not-found")
    if not (manages(group, who) or item.get("owner") == who["id"]):
        return refuse(403, "Its owner or an administrator removes it.")
    group["creations"].remove(item)
    return json_answer({})


@of_owner
def generate(request, who, creation):
    mine = tiles.known(request, who)
    if creation["file"] is None:
        return refuse(400, "The road has no file yet.")
    if mine["left"] == 0:
        return refuse(402, "You have used your complimentary builds.")
    mine["left"] -= 1
    creation["build"] = {"asked": 0, "world": "gen-" + creation["id"].removeprefix("rt-")}
    return json_answer({})


@signed_in
def generation(request, who):
    """Goes one step on with every question, as that of lands."""
    creation = opened(request, who)
    if not creation or "build" not in creation:
        return refuse(404, "Nothing is built for this road.", "not-found")
    build = creation["build"]
    state = dict(tiles.STEPS[min(build["asked"], len(tiles.STEPS) - 1)])
    build["asked"] += 1
    if state["status"] == "ready":
        state["world"] = build["world"]
    return json_answer({"generation": state, "mine": creation["owner"] == who["id"],
                        "credits": tiles.known(request, who)["left"]})


ENDPOINTS = [
    ("POST", BASE + r"/creations/[^/]+/generate", generate),
    ("GET", BASE + r"/creations/[^/]+/generation", generation),
    ("GET", BASE + r"/creations", list_own),
    ("PUT", BASE + r"/creations/[^/]+", put),
    ("GET", BASE + r"/creations/[^/]+", show),
    ("DELETE", BASE + r"/creations/[^/]+", delete),
    ("PUT", BASE + r"/creations/[^/]+/file", put_file),
    ("GET", BASE + r"/creations/[^/]+/file", get_file),
    ("PUT", BASE + r"/creations/[^/]+/audience", put_audience),
    ("DELETE", BASE + r"/groups/[^/]+/creations/[^/]+", remove_from_group),
]
