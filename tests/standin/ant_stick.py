#!/usr/bin/env python3
"""An ANT+ stick with devices around it, on a pseudo-terminal.

Prints the terminal's name, then what the trainer is told. Lines on the standard input change it while it runs:
"watts 250", "rpm 80", "bpm 150", "silent trainer 6", "refuse 25", "lose 3", "noise", "unplug".
"""
import argparse
import os
import select
import stat
import time
import tty

SYNC = 0xA4
RESPONSE, BROADCAST, STARTUP = 0x40, 0x4E, 0x6F
COMMANDS = {0x46, 0x6E, 0x42, 0x51, 0x43, 0x44, 0x63, 0x45, 0x4B}
TRANSFER_SENT, TRANSFER_FAILED, CHANNEL_CLOSED, IN_PROGRESS = 5, 6, 7, 0x1F
TYPES = {"strap": 120, "meter": 11, "trainer": 17, "speedcadence": 121, "cadence": 122}


def frame(number, payload):
    body = bytes([SYNC, len(payload), number]) + bytes(payload)
    check = 0
    for byte in body:
        check ^= byte
    return body + bytes([check])


def low_high(number):
    return [number & 0xFF, number >> 8 & 0xFF]


class Device:
    def __init__(self, kind, number):
        self.kind, self.type, self.number = kind, TYPES[kind], number
        self.pages = self.events = self.watts_sum = 0
        self.turns, self.last_turn = 0.0, 0.0
        self.silent_until = 0.0

    def page(self, world, seconds):
        """The next of its pages, a quarter of a second after the last."""
        self.pages += 1
        self.events += 1
        self.watts_sum += world.watts
        before = int(self.turns)
        self.turns += world.rpm / 60 / 4
        if int(self.turns) > before:
            self.last_turn = seconds - (self.turns % 1) / (world.rpm / 60)
        time_and_turns = low_high(int(self.last_turn * 1024)) + low_high(int(self.turns))
        if self.kind == "strap":
            return [0x04, 0, 0, 0, 0, 0, self.pages & 0xFF, world.bpm]
        if self.kind == "meter":
            return [0x10, self.events & 0xFF, 0xFF, world.rpm] + low_high(self.watts_sum) + low_high(world.watts)
        if self.kind == "speedcadence":
            return time_and_turns + [0, 0, 0, 0]
        if self.kind == "cadence":
            return [0, 0, 0, 0] + time_and_turns
        if self.pages % 2:
            return [0x10, 25, self.pages & 0xFF, 0] + low_high(9000) + [0xFF, 0x24]
        watts = [world.watts & 0xFF, world.watts >> 8 & 0x0F]
        return [0x19, self.events & 0xFF, world.rpm] + low_high(self.watts_sum) + watts + [0x20]


class Channel:
    def __init__(self):
        self.type = self.number = 0
        self.open = False
        self.answers = []  # go out with the next broadcast


class Stick:
    def __init__(self, options):
        self.watts, self.rpm, self.bpm = options.watts, options.rpm, options.bpm
        self.devices = []
        for item in options.devices.split(","):
            kind, number = item.split(":")
            self.devices.append(Device(kind, int(number)))
        self.received = b""
        self.later = []  # (when, bytes)
        self.refuse = self.lose = 0
        self.reset()

    def reset(self):
        self.channels = {}
        self.with_ids = False

    def change(self, words, now):
        if words[0] in ("watts", "rpm", "bpm", "refuse", "lose"):
            setattr(self, words[0], int(words[1]))
        if words[0] == "silent":
            for device in self.devices:
                if device.kind == words[1]:
                    device.silent_until = now + float(words[2])

    def hears(self, channel):
        for device in self.devices:
            if device.type == channel.type and channel.number in (0, device.number):
                return device
        return None

    def take(self, data, now):
        """What the host wrote; answers what goes back at once."""
        self.received += data
        answer = b""
        while len(self.received) >= 4:
            length = self.received[1] + 4
            if self.received[0] != SYNC:
                raise SystemExit("the host sent a byte outside a message")
            if len(self.received) < length:
                break
            message, self.received = self.received[:length], self.received[length:]
            if frame(message[2], message[3:-1]) != message:
                raise SystemExit("the host sent a wrong checksum")
            answer += self.command(message[2], message[3:-1], now)
        return answer

    def command(self, number, payload, now):
        if number == 0x4A:
            self.reset()
            self.later.append((now + 0.05, frame(STARTUP, [0x20])))
            return b""
        if number == 0x6E:
            self.with_ids = payload[1] == 0x80
        channel = self.channels.setdefault(payload[0], Channel())
        if number == 0x51:
            channel.number, channel.type = payload[1] | payload[2] << 8, payload[3]
        if number == 0x4B:
            channel.open = True
        if number == 0x4C:
            channel.open = False
            return frame(RESPONSE, [payload[0], 0x4C, 0]) + frame(RESPONSE, [payload[0], 1, CHANNEL_CLOSED])
        if number == 0x4D:
            device = self.hears(channel)
            if not device:
                return b""
            return frame(0x51, [payload[0]] + low_high(device.number) + [device.type, 5])
        if number == 0x4F:
            return self.control(channel, payload)
        return frame(RESPONSE, [payload[0], number, 0]) if number in COMMANDS else b""

    def control(self, channel, payload):
        if self.refuse:
            self.refuse -= 1
            return frame(RESPONSE, [payload[0], 0x4F, IN_PROGRESS])
        if self.lose:
            self.lose -= 1
            channel.answers.append(frame(RESPONSE, [payload[0], 1, TRANSFER_FAILED]))
            return b""
        page = payload[1:]
        if page[0] == 0x37:
            print("user %.2f kg" % ((page[1] | page[2] << 8) / 100), flush=True)
        if page[0] == 0x33:
            print("grade %.2f" % ((page[5] | page[6] << 8) / 100 - 200), flush=True)
        channel.answers.append(frame(RESPONSE, [payload[0], 1, TRANSFER_SENT]))
        return b""

    def broadcast(self, now):
        """What the open channels hear in this quarter of a second."""
        heard = b""
        pages = {}
        for number, channel in self.channels.items():
            device = self.hears(channel) if channel.open else None
            if not device or now < device.silent_until:
                continue
            if device not in pages:
                pages[device] = device.page(self, now)
            payload = [number] + pages[device]
            if self.with_ids:
                payload += [0x80] + low_high(device.number) + [device.type, 5]
            heard += frame(BROADCAST, payload) + b"".join(channel.answers)
            channel.answers = []
        return heard


def main():
    parser = argparse.ArgumentParser()
    parser.add_argument("--devices", default="trainer:4321", help="trainer, meter, strap, speedcadence, cadence")
    parser.add_argument("--watts", type=int, default=200)
    parser.add_argument("--rpm", type=int, default=90)
    parser.add_argument("--bpm", type=int, default=140)
    parser.add_argument("--link", help="a fixed name for the terminal")
    options = parser.parse_args()

    master, slave = os.openpty()
    tty.setraw(master)
    name = os.ttyname(slave)
    os.close(slave)  # so that a host that closes it is noticed
    if options.link:
        if os.path.lexists(options.link):
            os.unlink(options.link)
        os.symlink(name, options.link)
        name = options.link
    print(name, flush=True)

    stick = Stick(options)
    next_broadcast = time.monotonic()
    said = ""  # the piece of a line that has come; None when nobody speaks any more
    try:
        while True:
            now = time.monotonic()
            host = select.poll()
            host.register(master, select.POLLIN)
            ready = dict(host.poll(0))
            connected = not ready.get(master, 0) & select.POLLHUP
            out = b""
            if ready.get(master, 0) & select.POLLIN:
                out += stick.take(os.read(master, 512), now)
            out += b"".join(data for when, data in stick.later if when <= now)
            stick.later = [(when, data) for when, data in stick.later if when > now]
            if now >= next_broadcast:
                next_broadcast = now + 0.25
                out += stick.broadcast(now)
            if said is not None and select.select([0], [], [], 0)[0]:
                piece = os.read(0, 4096).decode()  # past the buffer, which would hide a second line from select
                if not piece and stat.S_ISFIFO(os.fstat(0).st_mode):
                    return  # whoever started it is gone
                said = said + piece if piece else None
                while said and "\n" in said:
                    line, said = said.split("\n", 1)
                    words = line.split()
                    if words[0] == "unplug":
                        return
                    if words[0] == "noise":
                        out += bytes([SYNC, 3, 0x4E, 0, 1, 2, 3, SYNC, 0xFF])
                    else:
                        stick.change(words, now)
            if out and connected:
                os.write(master, out)
            time.sleep(0.01)
    except KeyboardInterrupt:
        pass
    finally:
        if options.link and os.path.lexists(options.link):
            os.unlink(options.link)


main()
