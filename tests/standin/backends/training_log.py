"""The outside training log, as the communities service passes it on: keys, uploaded rides and activities.

Any key connects but "wrong". GET /_activities and PUT change what the service knows of the rider.
"""
import time
import urllib.parse

from answers import json_answer
from backends.account import rider_of

BASE = "/social/v1/integrations"


def refuse(status, message, code):
    return json_answer({"error": {"message": message, "code": code}}, status)


def link_of(request):
    account = rider_of(request)
    if not account:
        return None
    links = request.memory.area("training_log")
    return links.setdefault(account["user"]["id"], {"key": "", "at": 0, "uploads": {}, "activities": []})


def state(link):
    return json_answer({"intervals": {
        "connected": bool(link["key"]), "connectedAt": link["at"], "lastStatus": "ok" if link["uploads"] else "",
        "lastUploadAt": max((upload["at"] for upload in link["uploads"].values()), default=0)}})


def signed_in(function):
    def answer(request):
        link = link_of(request)
        return function(request, link) if link else refuse(401, "Sign in first.", "signed-out")
    return answer


def connect(request, link):
    key = (request.sent_document() or {}).get("key", "")
    if key in ("", "wrong"):
        return refuse(400, "The training log does not know this key.", "bad-key")
    link.update(key=key, at=int(time.time() * 1000))
    return state(link)


def disconnect(_, link):
    link["key"] = ""
    return state(link)


def upload(request, link):
    query = dict(urllib.parse.parse_qsl(request.query))
    if not link["key"]:
        return refuse(409, "The training log is not connected.", "not-connected")
    if request.body[8:12] != b".FIT":
        return refuse(400, "This is not a ride.", "not-fit")
    ride = query.get("external_id", "")
    link["uploads"][ride] = {"name": query.get("name", ""), "at": int(time.time() * 1000), "fit": request.body}
    return json_answer({"intervalsId": "i" + ride})


def activities(request, link):
    oldest = dict(urllib.parse.parse_qsl(request.query)).get("oldest", "")
    return json_answer({"activities": [a for a in link["activities"] if a["start"] >= oldest], "skipped": 0})


def activity_fit(request, link):
    name = request.path.split("/")[-2]
    fit = link["uploads"].get(name.removeprefix("i"), {}).get("fit")
    return (200, [("Content-Type", "application/octet-stream")], fit) if fit else (404, [], b"")


def put_activities(request, link):
    link["activities"] = request.sent_document()
    return json_answer({})


ENDPOINTS = [
    ("GET", BASE, signed_in(lambda _, link: state(link))),
    ("PUT", BASE + "/intervals", signed_in(connect)),
    ("DELETE", BASE + "/intervals", signed_in(disconnect)),
    ("POST", BASE + "/intervals/upload", signed_in(upload)),
    ("GET", BASE + "/intervals/activities", signed_in(activities)),
    ("GET", BASE + r"/intervals/activities/[^/]+/fit", signed_in(activity_fit)),
    ("PUT", "/_activities", signed_in(put_activities)),
]
