#!/usr/bin/env python3
"""A streaming server for tests: takes streams and keeps their pictures and sound as FLV files.

The first line printed is the port. Each stream that ends prints a line of JSON: its key, and how many tags of
which kind it had. --refuse KEY refuses that key; --cut N closes the connection after N tags, once; --deaf N reads
no further after N tags, once, as when the network goes. --hang-up COMMAND closes it at that command without a word.
A key whose last connection still stands is refused, as real servers do; with --hold S for S seconds more.
"""
import argparse
import json
import os
import select
import socket
import socketserver
import struct
import sys
import threading
from contextlib import suppress
from time import sleep

AUDIO, VIDEO, DATA, COMMAND = 8, 9, 18, 20


def text(value):
    data = value.encode()
    return b"\x02" + struct.pack(">H", len(data)) + data


def number(value):
    return b"\x00" + struct.pack(">d", value)


def members(**values):
    pairs = b"".join(struct.pack(">H", len(name)) + name.encode() + text(value) for name, value in values.items())
    return b"\x03" + pairs + b"\x00\x00\x09"


def plain_values(payload):
    """The texts, numbers and nulls at a command's beginning."""
    values, at = [], 0
    while at < len(payload):
        kind = payload[at]
        if kind == 0:
            values.append(struct.unpack_from(">d", payload, at + 1)[0])
            at += 9
        elif kind == 2:
            size = struct.unpack_from(">H", payload, at + 1)[0]
            values.append(payload[at + 3:at + 3 + size].decode())
            at += 3 + size
        elif kind == 5:
            values.append(None)
            at += 1
        else:
            break
    return values


class Stream(socketserver.StreamRequestHandler):
    options = None
    cuts = 0
    published = set()  # keys

    def take(self, count):
        data = self.rfile.read(count)
        if len(data) < count:
            raise EOFError
        return data

    def say(self, *values, stream=0):
        payload = b"".join(values)
        self.wfile.write(b"\x03\x00\x00\x00" + struct.pack(">I", len(payload))[1:] + bytes([COMMAND]) +
                         struct.pack("<I", stream))
        for at in range(0, len(payload), 128):
            self.wfile.write((b"\xc3" if at else b"") + payload[at:at + 128])

    def messages(self):
        size, streams = 128, {}
        while True:
            first = self.take(1)[0]
            stream = streams.setdefault(first & 63, {"data": b""})
            if first >> 6 == 0:
                header = self.take(11)
                stream["time"] = int.from_bytes(header[:3], "big")
                stream["length"] = int.from_bytes(header[3:6], "big")
                stream["kind"] = header[6]
            elif first >> 6 != 3:
                raise EOFError  # this program's own streams never do that
            stream["data"] += self.take(min(size, stream["length"] - len(stream["data"])))
            if len(stream["data"]) == stream["length"]:
                data, stream["data"] = stream["data"], b""
                if stream["kind"] == 1:
                    size = int.from_bytes(data, "big")
                yield stream["kind"], stream["time"], data

    def command(self, payload):
        name, number_sent, *rest = plain_values(payload)
        if name == self.options.hang_up:
            raise EOFError
        if name == "connect":
            self.say(text("_result"), number(number_sent), b"\x05", members(code="NetConnection.Connect.Success"))
        elif name == "createStream":
            self.say(text("_result"), number(number_sent), b"\x05", number(1))
        elif name == "publish":
            refused = rest[1] == self.options.refuse or rest[1] in self.published
            if not refused:
                self.key = rest[1]
                self.published.add(self.key)
            code = "NetStream.Publish.BadName" if refused else "NetStream.Publish.Start"
            self.say(text("onStatus"), number(0), b"\x05", members(level="error" if refused else "status", code=code))

    def handle(self):
        self.key, tags = "", {AUDIO: 0, VIDEO: 0, "key": 0}
        file = None
        try:
            self.take(1)
            hello = self.take(1536)
            self.wfile.write(b"\x03" + bytes(1536) + hello)
            self.take(1536)
            for kind, time, data in self.messages():
                if kind == COMMAND:
                    self.command(data)
                if kind not in (AUDIO, VIDEO):
                    continue
                tags[kind] += 1
                tags["key"] += kind == VIDEO and data[0] == 0x17 and data[1] == 1
                if self.options.folder:
                    file = file or open(f"{self.options.folder}/{self.key}.flv", "wb")
                    if file.tell() == 0:
                        file.write(b"FLV\x01\x05\x00\x00\x00\x09\x00\x00\x00\x00")
                    file.write(bytes([kind]) + struct.pack(">I", len(data))[1:] + struct.pack(">I", time)[1:] +
                               bytes([time >> 24 & 255]) + b"\x00\x00\x00" + data + struct.pack(">I", len(data) + 11))
                if tags[AUDIO] + tags[VIDEO] == self.options.cut and Stream.cuts == 0:
                    Stream.cuts = 1
                    break
                if tags[AUDIO] + tags[VIDEO] == self.options.deaf and Stream.cuts == 0:
                    Stream.cuts = 1
                    waiting = select.poll()
                    waiting.register(self.connection, 0)  # only its end is heard
                    waiting.poll()
                    break
        except (EOFError, ConnectionError):
            pass
        if self.options.hold:
            with suppress(OSError):
                self.connection.shutdown(socket.SHUT_RDWR)
            sleep(self.options.hold)
        self.published.discard(self.key)
        if file:
            file.close()
        print(json.dumps({"key": self.key, "audio": tags[AUDIO], "video": tags[VIDEO], "keys": tags["key"]}), flush=True)


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("--folder", help="where the streams are kept")
    parser.add_argument("--refuse", default="")
    parser.add_argument("--cut", type=int, default=-1)
    parser.add_argument("--hold", type=int, default=0)
    parser.add_argument("--deaf", type=int, default=-1)
    parser.add_argument("--hang-up", default="")
    parser.add_argument("--port", type=int, default=0)
    parser.add_argument("--watch-stdin", action="store_true", help="end when the standard input closes")
    Stream.options = parser.parse_args()
    if Stream.options.watch_stdin:
        threading.Thread(target=lambda: (sys.stdin.read(), os._exit(0)), daemon=True).start()
    socketserver.ThreadingTCPServer.daemon_threads = True
    socketserver.ThreadingTCPServer.allow_reuse_address = True
    with socketserver.ThreadingTCPServer(("127.0.0.1", Stream.options.port), Stream) as server:
        if Stream.options.deaf >= 0:
            server.socket.setsockopt(socket.SOL_SOCKET, socket.SO_RCVBUF, 4096)  # or the system reads on
        print(server.server_address[1], flush=True)
        try:
            server.serve_forever()
        except KeyboardInterrupt:
            sys.exit(0)


if __name__ == "__main__":
    main()
