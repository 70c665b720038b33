"""The Studio's side of worlds: the objects that their builders place.

A world belongs to whoever saves it first; everybody may begin with Six Gap. What was saved stays for as long as the
server runs.
"""
import re

from answers import json_answer
from backends import tiles
from backends.social import BASE, refuse, rider, signed_in


def saved_edits(request):
    """All saved worlds, the asked one's id, and its edits or None."""
    worlds = request.memory.area("edits")
    world = re.fullmatch(BASE + r"/worlds/([^/]+)/edits", request.path)[1]
    return worlds, world, worlds.get(world)


def may_edit(request, who):
    _, world, saved = saved_edits(request)
    builders = [creation["owner"] for creation in request.memory.area("creations").values()
                if creation.get("build", {}).get("world") == world]
    return bool(who) and who["id"] in (builders or [saved["owner"] if saved else who["id"]])


def get_edits(request):
    with request.memory.lock:
        who = rider(request)
        _, _, saved = saved_edits(request)
        return json_answer({
            "canEdit": may_edit(request, who),
            "revision": saved["revision"] if saved else 0,
            "doc": saved["doc"] if saved else None})


@signed_in
def put_edits(request, who):
    sent = request.sent_document() or {}
    worlds, world, saved = saved_edits(request)
    revision = saved["revision"] if saved else 0
    if not isinstance(sent.get("doc"), dict):
        return refuse(400, "These edits cannot be read.", "bad-document")
    if not may_edit(request, who):
        return refuse(403, "Only the person who built this world can change it.", "not-yours")
    if sent.get("base") != revision:
        return refuse(409, "This world was changed on another PC.", "conflict")
    worlds[world] = {"owner": who["id"], "revision": revision + 1, "doc": sent["doc"]}
    return json_answer({"revision": revision + 1})


@signed_in
def get_worlds(request, who):
    worlds = request.memory.area("edits")
    own = [world for world, saved in worlds.items() if saved["owner"] == who["id"]]
    made = own if "six-gap-choestoe" in worlds else ["six-gap-choestoe", *own]
    built = [creation for creation in request.memory.area("creations").values()
             if creation["owner"] == who["id"] and creation.get("build", {}).get("asked", 0) >= len(tiles.STEPS)]
    return json_answer({
        "me": {"staff": False}, "roads": [],
        "made": [{"id": creation["build"]["world"], "title": creation["title"], "road": creation["body"].get("route", "")}
                 for creation in built] +
                [{"id": world, "title": world.replace("-", " ").title()} for world in made
                 if world not in [creation["build"]["world"] for creation in built]],
        "edits": [{"world": world, "objects": len(worlds[world]["doc"].get("objects", {}))} for world in own]})


ENDPOINTS = [
    ("GET", BASE + r"/studio/worlds", get_worlds),
    ("GET", BASE + r"/worlds/[^/]+/edits", get_edits),
    ("PUT", BASE + r"/worlds/[^/]+/edits", put_edits),
]
