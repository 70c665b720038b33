#!/usr/bin/env python3
"""One local server in place of all of the program's backends.

Serves the files below --root as the content server does, records every request, and gives the answers that
were queued: GET and DELETE /_log, POST and DELETE /_next. POST /_now tells it the time of the test's clock, in
milliseconds. The first line printed is the port.
Each backend is a file in backends/ with its rows of ENDPOINTS.
"""
import argparse
import base64
import importlib
import json
import os
import pkgutil
import re
import ssl
import sys
import threading
import time
import urllib.parse
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer

sys.dont_write_bytecode = True  # the source folder stays as it is
import backends
from answers import json_answer

PIECE = 1 << 18


class Memory:
    """What the server knows; one lock for all of it, which a thread may take twice."""

    def __init__(self, root):
        self.root = os.path.realpath(root) if root else None
        self.lock = threading.RLock()
        self.log = []
        self.queued = []
        self.now_ms = 0
        self.areas = {}

    def area(self, name, make=dict):
        """What one backend remembers between requests; take the lock to change it."""
        with self.lock:
            return self.areas.setdefault(name, make())

    def take_queued(self, line):
        with self.lock:
            for answer in self.queued:
                if line.startswith(answer.get("for", "")):
                    answer["times"] = answer.get("times", 1) - 1
                    if answer["times"] <= 0:
                        self.queued.remove(answer)
                    return answer
        return {}


# --- endpoints: each answers (status, headers, body), body being bytes or (path, first, count); None when it
# has talked to the client itself ---


def client_log(request):
    return json_answer({})


def file_below_root(request):
    path = urllib.parse.unquote(request.path.removeprefix("/social/v1"))
    root = request.memory.root
    full = os.path.realpath(os.path.join(root, path.lstrip("/"))) if root else ""
    if not root or not full.startswith(root + os.sep) or not os.path.isfile(full):
        return 404, [], b""
    size = os.path.getsize(full)
    wanted = re.fullmatch(r"bytes=(\d+)-(\d*)", request.headers.get("Range", ""))
    if not wanted:
        return 200, [], (full, 0, size)
    first = int(wanted[1])
    last = min(int(wanted[2] or size - 1), size - 1)
    if first >= size:
        return 416, [("Content-Range", f"bytes */{size}")], b""
    return 206, [("Content-Range", f"bytes {first}-{last}/{size}")], (full, first, last - first + 1)


ENDPOINTS = [row for module in pkgutil.iter_modules(backends.__path__)
             for row in importlib.import_module("backends." + module.name).ENDPOINTS] + [
    ("POST", r"/api/client-log", client_log),
    ("GET", r"/social/v1/worlds/gen-.*", file_below_root),
    ("GET", r"/(?!social/).*", file_below_root),
]


# --- HTTP ---


class Handler(BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"
    disable_nagle_algorithm = True
    memory = None
    connections = 0

    def setup(self):
        super().setup()
        with self.memory.lock:
            Handler.connections += 1
            self.connection_number = Handler.connections

    def log_message(self, *_):
        pass

    def handle_one_request(self):
        try:
            super().handle_one_request()
        except (ConnectionError, ssl.SSLError):
            self.close_connection = True

    def sent_document(self):
        if self.headers.get("Content-Type") != "application/json":
            return None
        try:
            return json.loads(self.body)
        except ValueError:
            return None

    def answer(self):
        self.path, _, self.query = self.path.partition("?")
        self.body = self.rfile.read(int(self.headers.get("Content-Length") or 0))
        target = self.path + ("?" + self.query if self.query else "")
        if self.path in ("/_log", "/_next", "/_now"):
            self.send_whole(*self.control())
            return
        with self.memory.lock:
            self.memory.log.append({
                "method": self.command, "target": target, "headers": self.headers.items(),
                "body": base64.b64encode(self.body).decode(), "json": self.sent_document(),
                "connection": self.connection_number})
        queued = self.memory.take_queued(f"{self.command} {target}")
        time.sleep(queued.get("delay", 0) / 1000)
        if queued.get("drop"):
            self.close_connection = True
            return
        answer = self.queued_answer(queued) if "status" in queued else self.ordinary_answer()
        if answer is None:  # the endpoint has talked itself
            self.close_connection = True
            return
        self.send_whole(*answer, cut=queued.get("cut"), drip=queued.get("drip"))

    do_GET = do_POST = do_PUT = do_PATCH = do_DELETE = answer

    def control(self):
        with self.memory.lock:
            if self.path == "/_next":
                self.memory.queued = self.memory.queued + json.loads(self.body) if self.command == "POST" else []
                return json_answer({})
            if self.path == "/_now":
                self.memory.now_ms = json.loads(self.body)
                return json_answer({})
            log = list(self.memory.log)
            if self.command == "DELETE":
                self.memory.log.clear()
            return json_answer(log)

    def ordinary_answer(self):
        for method, pattern, function in ENDPOINTS:
            if method == self.command and re.fullmatch(pattern, self.path):
                return function(self)
        return 404, [], b""

    @staticmethod
    def queued_answer(queued):
        body = queued.get("body", "")
        body = base64.b64decode(queued["body64"]) if "body64" in queued else body.encode()
        headers = queued.get("headers", [])
        return queued["status"], headers.items() if isinstance(headers, dict) else headers, body

    def send_whole(self, status, headers, body, cut=None, drip=None):
        length = len(body) if isinstance(body, bytes) else body[2]
        self.send_response_only(status)
        for name, value in headers:
            self.send_header(name, value)
        if status >= 200 and status not in (204, 304):
            self.send_header("Content-Length", str(length))
        self.end_headers()
        left = length if cut is None else min(cut, length)
        if drip is not None:  # milliseconds from byte to byte
            for at in range(left):
                self.wfile.write(body[at:at + 1])
                time.sleep(drip / 1000)
        elif isinstance(body, bytes):
            self.wfile.write(body[:left])
        else:
            with open(body[0], "rb") as file:
                file.seek(body[1])
                while left > 0 and (piece := file.read(min(left, PIECE))):
                    self.wfile.write(piece)
                    left -= len(piece)
        if cut is not None:
            self.close_connection = True


class Server(ThreadingHTTPServer):
    daemon_threads = True
    request_queue_size = 64

    def handle_error(self, request, client_address):
        pass  # a client that went away


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("--port", type=int, default=0)
    parser.add_argument("--root", help="the folder whose files are served")
    parser.add_argument("--tls", help="a file with certificate and key")
    parser.add_argument("--watch-stdin", action="store_true", help="end when the standard input closes")
    options = parser.parse_args()

    Handler.memory = Memory(options.root)
    server = Server(("127.0.0.1", options.port), Handler)
    if options.tls:
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(options.tls)
        server.socket = context.wrap_socket(server.socket, server_side=True, do_handshake_on_connect=False)
    print(server.server_address[1], flush=True)
    if options.watch_stdin:
        def wait_for_end():
            sys.stdin.read()
            os._exit(0)
        threading.Thread(target=wait_for_end, daemon=True).start()
    try:
        server.serve_forever()
    except KeyboardInterrupt:
        pass


if __name__ == "__main__":
    main()
