"""The riders' lands, and the builder that makes worlds from them.

A build goes one step on with every question about it, so that nobody has to wait. Its world is a copy of the first
one below --root.
"""
import os
import secrets

from answers import json_answer
from backends.social import BASE, part, refuse, signed_in

STEPS = [{"status": "running", "step": "compile"}, {"status": "ready"}]
BUILDS = 5  # that a rider has


def known(request, who):
    """What the service has of one rider."""
    riders = request.memory.area("tiles")
    return riders.setdefault(who["id"], {"tiles": {}, "left": BUILDS})


def of_tile(function):
    """function(request, mine, tile) for one of the rider's own."""
    @signed_in
    def answer(request, who):
        mine = known(request, who)
        tile = mine["tiles"].get(part(request, 2))
        return function(request, mine, tile) if tile else refuse(404, "There is no such land.", "not-found")
    return answer


@signed_in
def list_tiles(request, who):
    return json_answer({"tiles": [
        {"id": id, "heights": bool(tile["heights"]), "docUpdatedAt": tile["doc"].get("updatedAt"), "built": tile["built"]}
        for id, tile in known(request, who)["tiles"].items()]})


@signed_in
def put_tile(request, who):
    doc = (request.sent_document() or {}).get("doc")
    if not isinstance(doc, dict):
        return refuse(400, "That is no land.")
    empty = {"heights": b"", "built": None, "build": None}
    known(request, who)["tiles"].setdefault(part(request, 2), empty)["doc"] = doc
    return json_answer({})


@of_tile
def get_tile(request, mine, tile):
    return json_answer({"doc": tile["doc"]})


@of_tile
def delete_tile(request, mine, tile):
    del mine["tiles"][part(request, 2)]
    return json_answer({})


@of_tile
def put_heights(request, mine, tile):
    tile["heights"] = request.body
    return json_answer({})


@of_tile
def get_heights(request, mine, tile):
    return 200, [("Content-Type", "application/octet-stream")], tile["heights"]


@of_tile
def build(request, mine, tile):
    if not tile["heights"]:
        return refuse(400, "The land has no heights yet.")
    if mine["left"] == 0:
        return refuse(402, "You have used your complimentary builds.")
    mine["left"] -= 1
    light = (request.sent_document() or {}).get("light", "afternoon")
    tile["build"] = {"id": secrets.token_hex(4), "asked": 0, "light": light}
    return json_answer({"id": tile["build"]["id"], "rebuild": bool(tile["built"])})


@of_tile
def generation(request, mine, tile):
    answer = {"credits": mine["left"], "built": tile["built"]}
    running = tile["build"]
    if running:
        state = dict(STEPS[min(running["asked"], len(STEPS) - 1)], params={"light": running["light"]})
        running["asked"] += 1
        if state["status"] == "ready":
            world = (tile["built"] or {}).get("world") or "gen-" + secrets.token_hex(6)
            tile["built"] = {"world": world, "version": running["id"]}
            state.update(world=world, worldVersion=running["id"])
        answer.update(generation=state, built=tile["built"])
    return json_answer(answer)


@signed_in
def credits(request, who):
    return json_answer({"credits": {"left": known(request, who)["left"]}})


@signed_in
def delete_world(request, who):
    for tile in known(request, who)["tiles"].values():
        if (tile["built"] or {}).get("world") == part(request, 2):
            tile.update(built=None, build=None)
            return json_answer({})
    for creation in request.memory.area("creations").values():
        if creation["owner"] == who["id"] and creation.get("build", {}).get("world") == part(request, 2):
            del creation["build"]
            return json_answer({})
    return refuse(404, "There is no such world.", "not-found")


def world_file(request):
    """Of a built world; a folder of that name below the root comes first."""
    worlds = os.path.join(request.memory.root or "", "worlds")
    name, file = request.path.removeprefix(BASE + "/worlds/").split("/", 1)
    made = sorted(world for world in (os.listdir(worlds) if os.path.isdir(worlds) else [])
                  if os.path.isfile(os.path.join(worlds, world, "manifest.json")))
    for world in [name, *made[:1]]:
        full = os.path.realpath(os.path.join(worlds, world, file))
        if full.startswith(os.path.realpath(worlds) + os.sep) and os.path.isfile(full):
            return 200, [], (full, 0, os.path.getsize(full))
    return 404, [], b""


ENDPOINTS = [
    ("GET", BASE + r"/tiles", list_tiles),
    ("PUT", BASE + r"/tiles/[^/]+", put_tile),
    ("GET", BASE + r"/tiles/[^/]+", get_tile),
    ("DELETE", BASE + r"/tiles/[^/]+", delete_tile),
    ("PUT", BASE + r"/tiles/[^/]+/heights", put_heights),
    ("GET", BASE + r"/tiles/[^/]+/heights", get_heights),
    ("POST", BASE + r"/tiles/[^/]+/build", build),
    ("GET", BASE + r"/tiles/[^/]+/generation", generation),
    ("GET", BASE + r"/generations", credits),
    ("GET", BASE + r"/worlds/gen-[^/]+/.+", world_file),
    ("DELETE", BASE + r"/worlds/[^/]+", delete_world),
]
