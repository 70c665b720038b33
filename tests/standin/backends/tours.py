"""Tours: stages in order, each ridden against simulated riders on the rider's own PC. The server keeps what riders
report and works out how they stand among each other.
"""
import zlib

from answers import json_answer
from backends.social import BASE, community, hidden, new_id, part, refuse, signed_in

MOST_STAGES = 30


def first_tours():
    stages = [{"world": "marl-valley-1"}, {"world": "six-gap-choestoe", "tt": True}, {"world": "marl-valley-2"}]
    return {"t-first": {"id": "t-first", "title": "Three valleys", "about": "A short tour for long legs.", "official": True,
                        "by": "", "group": "", "stages": stages, "seed": 4711, "results": {}}}


def tours(request):
    """By id; "results" of each: rider, then stage."""
    return request.memory.area("tours", first_tours)


def seen_by(request, who, tour):
    if tour["official"] or tour["by"] == who["id"]:
        return True
    group = community(request)["groups"].get(tour["group"])
    return bool(group) and who["id"] in group["members"] and not hidden(request, who, tour["by"])


def describe(request, who, tour):
    known = community(request)
    group = known["groups"].get(tour["group"])
    mine = tour["results"].get(who["id"], {})
    return {"id": tour["id"], "title": tour["title"], "about": tour["about"], "official": tour["official"],
            "owner": {"name": known["names"].get(tour["by"], "Pelvantir"), "you": tour["by"] == who["id"]},
            "group": group and {"id": group["id"], "name": group["name"]}, "seed": tour["seed"],
            "stages": tour["stages"], "riders": len(tour["results"]),
            "you": {"category": next(iter(mine.values()), {}).get("category", ""), "stagesDone": len(mine)}}


def boards(request, who, tour):
    """The four classifications of the community, the best first."""
    names = community(request)["names"]
    rows = []
    for rider, stages in tour["results"].items():
        if hidden(request, who, rider):
            continue
        def total(member):
            return sum(result[member] for result in stages.values())
        rows.append({"name": names.get(rider, "A rider"), "you": rider == who["id"], "stages": len(stages),
                     "timeS": total("timeS") - total("bonusS"), "points": total("points"), "kom": total("kom"),
                     "frontS": total("frontS")})

    def best(member):
        return sorted((row for row in rows if row[member] > 0), key=lambda row: -row[member])
    return {"gc": sorted(rows, key=lambda row: (-row["stages"], row["timeS"])), "points": best("points"),
            "kom": best("kom"), "combative": best("frontS")}


def on_tour(function):
    """function(request, rider, tour) for a tour that the rider can see."""
    @signed_in
    def answer(request, who):
        tour = tours(request).get(part(request, 2))
        if not tour or not seen_by(request, who, tour):
            return refuse(404, "There is no such tour.", "not-found")
        return function(request, who, tour)
    return answer


@signed_in
def list_tours(request, who):
    return json_answer({"tours": [describe(request, who, tour) for tour in tours(request).values()
                                  if seen_by(request, who, tour)]})


@signed_in
def list_roads(request, who):
    """What members have shared in the rider's groups."""
    roads = {}
    for group in community(request)["groups"].values():
        for item in group["creations"] if who["id"] in group["members"] else ():
            if item.get("kind") in ("world", "route") and item.get("ref"):
                roads[item["ref"]] = {"world": item["ref"], "title": item["title"], "creator": {
                    "name": item.get("by", "A rider"), "you": item.get("owner") == who["id"]}}
    return json_answer({"roads": list(roads.values())})


@on_tour
def show_tour(request, who, tour):
    mine = tour["results"].get(who["id"], {})
    return json_answer({"tour": describe(request, who, tour), "results": [mine[stage] for stage in sorted(mine)],
                        "board": boards(request, who, tour)})


@signed_in
def make_tour(request, who):
    sent = request.sent_document() or {}
    title, group = str(sent.get("title", "")).strip(), sent.get("group") or ""
    stages = [{"world": str(stage["world"]), "title": str(stage.get("title", "")), "tt": stage.get("tt") is True}
              for stage in sent.get("stages") or [] if stage.get("world")]
    if not title or not 1 <= len(stages) <= MOST_STAGES:
        return refuse(400, "A tour has a title and 1 to 30 stages.")
    if group and who["id"] not in community(request)["groups"].get(group, {"members": {}})["members"]:
        return refuse(403, "You are not in this group.")
    id = new_id("t-")
    tours(request)[id] = {"id": id, "title": title[:80], "about": str(sent.get("about", "")), "official": False,
                          "by": who["id"], "group": group, "stages": stages, "seed": zlib.crc32(id.encode()),
                          "results": {}}
    return json_answer({"tour": describe(request, who, tours(request)[id])}, 201)


@on_tour
def report_stage(request, who, tour):
    sent = request.sent_document() or {}
    stage = int(sent.get("stage", -1))
    if not 0 <= stage < len(tour["stages"]):
        return refuse(400, "There is no such stage.")
    numbers = {name: float(sent.get(name) or 0) for name in ("timeS", "bonusS", "points", "kom", "frontS", "place")}
    tour["results"].setdefault(who["id"], {})[stage] = {
        "stage": stage, "category": str(sent.get("category", "C")), "field": sent.get("field"), **numbers}
    return json_answer({}, 201)


@on_tour
def start_again(request, who, tour):
    tour["results"].pop(who["id"], None)
    return json_answer({})


@on_tour
def delete_tour(request, who, tour):
    if tour["by"] != who["id"]:
        return refuse(403, "Only who made a tour can delete it.")
    del tours(request)[tour["id"]]
    return json_answer({})


ENDPOINTS = [
    ("GET", BASE + r"/tours", list_tours),
    ("POST", BASE + r"/tours", make_tour),
    ("GET", BASE + r"/tours/roads", list_roads),
    ("GET", BASE + r"/tours/[^/]+", show_tour),
    ("DELETE", BASE + r"/tours/[^/]+", delete_tour),
    ("POST", BASE + r"/tours/[^/]+/result", report_stage),
    ("DELETE", BASE + r"/tours/[^/]+/results", start_again),
]
