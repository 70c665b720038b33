"""Accounts: signing in, the rider's profile and rides.

Other backends ask rider_of(request) who is there. Everything is kept in memory for as long as the server runs.
What a rider would find in their mail stands in GET /_mail: the reset links of forgotten passwords; opening one
with ?password=NEW changes it.
"""
import json
import re
import secrets
import urllib.parse

from answers import json_answer

COOKIE = "pelvantir.session_token"
BATCH = 40


def accounts(request):
    return request.memory.area("account", lambda: {"riders": {}, "sessions": {}, "mail": [], "resets": {},
                                                   "continue": {}})


def refuse(status, message):
    return json_answer({"message": message}, status)


def rider_of(request):
    """Whoever the session of the request belongs to, or None: a dict with "user", "profile" and "rides"."""
    text = request.headers.get("x-pelvantir-session") or request.headers.get("Cookie") or ""
    found = re.search(re.escape(COOKIE) + r"=([^;\s]+)", text)
    known = accounts(request)
    return known["riders"].get(known["sessions"].get(found[1])) if found else None


def signed_in(function):
    """Only for riders: function(request, rider), one at a time."""
    def answer(request):
        with request.memory.lock:
            rider = rider_of(request)
            return function(request, rider) if rider else refuse(401, "Sign in first.")
    return answer


def session_cookie(token, age):
    return [("Set-Cookie", f"{COOKIE}={token}; Max-Age={age}; Path=/; HttpOnly; SameSite=Lax")]


# --- the session ---


def open_session(request, rider):
    token = secrets.token_urlsafe(24)
    accounts(request)["sessions"][token] = rider["user"]["email"]
    return json_answer({"token": token, "user": rider["user"]}, headers=session_cookie(token, 2592000))


def sign_up(request):
    sent = request.sent_document() or {}
    email, password = str(sent.get("email", "")).lower(), str(sent.get("password", ""))
    if not re.fullmatch(r"[^@\s]+@[^@\s]+", email):
        return refuse(400, "That is no e-mail address.")
    if len(password) < 8:
        return refuse(400, "Password too short")
    with request.memory.lock:
        riders = accounts(request)["riders"]
        if email in riders:
            return refuse(422, "There is an account with this e-mail address.")
        name = str(sent.get("name", ""))
        riders[email] = {
            "user": {"id": "u" + secrets.token_hex(8), "email": email, "name": name}, "password": password,
            "profile": {"display_name": name, "units": "metric", "updated_at": 0}, "rides": {}, "files": {}, "seq": 0}
        return open_session(request, riders[email])


def sign_in(request):
    sent = request.sent_document() or {}
    with request.memory.lock:
        rider = accounts(request)["riders"].get(str(sent.get("email", "")).lower())
        if not rider or rider["password"] != sent.get("password"):
            return refuse(401, "Invalid email or password")
        return open_session(request, rider)


def get_session(request):
    rider = rider_of(request)
    return json_answer({"user": rider["user"]} if rider else None)


def sign_out(request):
    with request.memory.lock:
        rider, sessions = rider_of(request), accounts(request)["sessions"]
        for token in [t for t, email in sessions.items() if rider and f"{COOKIE}={t}" in request.headers["Cookie"]]:
            del sessions[token]
    return json_answer({"success": True}, headers=session_cookie("", 0))


def request_reset(request):
    sent = request.sent_document() or {}
    email = str(sent.get("email", "")).lower()
    with request.memory.lock:
        known = accounts(request)
        if email in known["riders"]:
            token = secrets.token_urlsafe(16)
            known["resets"][token] = email
            known["mail"].append({"to": email, "link": f"{sent.get('redirectTo')}?token={token}"})
    return json_answer({"status": True})  # the same for addresses that nobody has


def reset(request):
    asked = dict(urllib.parse.parse_qsl(request.query))
    with request.memory.lock:
        known = accounts(request)
        email = known["resets"].get(asked.get("token"))
        if not email or len(asked.get("password", "")) < 8:
            return refuse(400, "Add &password=… with 8 characters or more to a link that was not used yet.")
        del known["resets"][asked["token"]]
        known["riders"][email]["password"] = asked["password"]
    return json_answer({"status": True})


@signed_in
def delete_user(request, rider):
    if (request.sent_document() or {}).get("password") != rider["password"]:
        return refuse(400, "Invalid password")
    known, email = accounts(request), rider["user"]["email"]
    del known["riders"][email]
    known["sessions"] = {token: owner for token, owner in known["sessions"].items() if owner != email}
    return json_answer({"success": True}, headers=session_cookie("", 0))


# --- the profile ---


@signed_in
def get_me(request, rider):
    return json_answer({"user": rider["user"], "profile": rider["profile"]})


@signed_in
def put_me(request, rider):
    sent = request.sent_document() or {}
    if sent.get("updated_at", 0) < rider["profile"]["updated_at"]:
        return json_answer({"profile": rider["profile"]}, 409)
    rider["profile"].update(sent)
    rider["user"]["name"] = rider["profile"]["display_name"]
    return json_answer({"profile": rider["profile"]})


# --- rides: each carries the number of its last change, which the feed of changes is sorted by. It also tells of the
# files that are there: a new one is a change of its ride ---

OWN_KEYS = ("id", "seq", "has_stream", "fit_bytes", "stream_bytes")


def keep(rider, ride_id, record):
    rider["seq"] += 1
    sizes = {f"{kind}_bytes": len(body) for (ride, kind), body in rider["files"].items()
             if ride == ride_id and not record.get("deleted")}
    rider["rides"][ride_id] = {"id": ride_id, **record, **sizes, "seq": rider["seq"]}


def content(record):
    return {key: value for key, value in record.items() if key not in OWN_KEYS}


@signed_in
def put_activity(request, rider):
    sent, ride_id = request.sent_document(), request.path.split("/")[3]
    if not isinstance(sent, dict):
        return refuse(400, "That is no ride.")
    if not rider["rides"].get(ride_id, {}).get("deleted"):
        keep(rider, ride_id, {"source": "pelvantir", **sent})
    return json_answer({"ok": True})


@signed_in
def put_file(request, rider):
    _, _, _, ride_id, kind = request.path.split("/")
    if ride_id not in rider["rides"] or rider["rides"][ride_id].get("deleted"):
        return refuse(404, "There is no such ride.")
    rider["files"][ride_id, kind] = request.body
    keep(rider, ride_id, {key: value for key, value in rider["rides"][ride_id].items() if key not in ("id", "seq")})
    return json_answer({"ok": True})


@signed_in
def get_file(request, rider):
    _, _, _, ride_id, kind = request.path.split("/")
    body = rider["files"].get((ride_id, kind))
    return (200, [("Content-Type", "application/octet-stream")], body) if body else refuse(404, "Not there.")


def take(request, rider, sent):
    ride_id = sent.get("id")
    known = rider["rides"].get(ride_id)
    answer = {"id": ride_id, "status": "created" if not known else "updated"}
    if sent.get("deleted"):
        keep(rider, ride_id, {"deleted": True, "deleted_at": request.memory.now_ms})
        return {**answer, "status": "deleted"}
    if known and known.get("deleted"):
        return {**answer, "status": "deleted"}
    if known and content(known) == content(sent):
        answer["status"] = "unchanged"
    else:
        keep(rider, ride_id, {key: value for key, value in sent.items() if key != "id"})
    if sent.get("has_stream") and (ride_id, "stream") not in rider["files"]:
        answer["need"] = ["stream"]
    return answer


@signed_in
def batch(request, rider):
    sent = (request.sent_document() or {}).get("activities", [])
    if len(sent) > BATCH:
        return refuse(413, f"At most {BATCH} rides at once.")
    return json_answer({"results": [take(request, rider, ride) for ride in sent]})


@signed_in
def changes(request, rider):
    asked = dict(urllib.parse.parse_qsl(request.query))
    since, limit = int(asked.get("since", -1)), int(asked.get("limit", 200))
    rides = sorted((ride for ride in rider["rides"].values() if ride["seq"] > since), key=lambda ride: ride["seq"])
    page = rides[:limit]
    return json_answer({"activities": page, "cursor": page[-1]["seq"] if page else max(since, 0),
                        "more": len(rides) > limit, "limits": {"batch": BATCH}})


# --- links ---


def partner_open(request):
    return json_answer({})


@signed_in
def referral(request, rider):
    rider["referral"] = request.sent_document()
    return json_answer({})


def get_continue(request):
    found = accounts(request)["continue"].get(request.path.rsplit("/", 1)[1])
    return json_answer(found) if found else refuse(404, "This code does not lead to a ride.")


def put_continue(request):
    """For whoever tries links by hand: PUT /_continue/CODE with what the code stands for."""
    accounts(request)["continue"][request.path.rsplit("/", 1)[1]] = json.loads(request.body)
    return json_answer({})


def move_address(request):
    """What a rider does on the web: POST /_address {"from", "to"}."""
    sent, known = json.loads(request.body), accounts(request)
    with request.memory.lock:
        rider = known["riders"][sent["to"]] = known["riders"].pop(sent["from"])
        rider["user"]["email"] = sent["to"]
        known["sessions"] = {token: sent["to"] if owner == sent["from"] else owner
                             for token, owner in known["sessions"].items()}
    return json_answer({})


def mail(request):
    return json_answer(accounts(request)["mail"])


ENDPOINTS = [
    ("GET", r"/api/auth/get-session", get_session),
    ("POST", r"/api/auth/sign-in/email", sign_in),
    ("POST", r"/api/auth/sign-up/email", sign_up),
    ("POST", r"/api/auth/sign-out", sign_out),
    ("POST", r"/api/auth/request-password-reset", request_reset),
    ("GET", r"/reset-password", reset),
    ("POST", r"/api/auth/delete-user", delete_user),
    ("GET", r"/api/me", get_me),
    ("PUT", r"/api/me", put_me),
    ("POST", r"/api/me/referral", referral),
    ("GET", r"/api/activities/sync", changes),
    ("POST", r"/api/activities/batch", batch),
    ("PUT", r"/api/activities/[\w-]{1,64}", put_activity),
    ("PUT", r"/api/activities/[\w-]{1,64}/(fit|stream)", put_file),
    ("GET", r"/api/activities/[\w-]{1,64}/(fit|stream)", get_file),
    ("POST", r"/partner/v1/open", partner_open),
    ("GET", r"/api/continue/[^/]+", get_continue),
    ("PUT", r"/_continue/[^/]+", put_continue),
    ("POST", r"/_address", move_address),
    ("GET", r"/_mail", mail),
]
