"""The server's side of a WebSocket: texts in and out, on the connection of an HTTP request."""
import base64
import hashlib
import struct
import threading

TEXT, CLOSE, PING, PONG = 1, 8, 9, 10
LONGEST = 1 << 20


class Socket:
    """read belongs to the request's thread; send and close may be called from any."""

    def __init__(self, request):
        self.request = request
        self.lock = threading.Lock()
        self.closed = False
        key = request.headers["Sec-WebSocket-Key"] + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11"
        request.send_response_only(101)
        request.send_header("Upgrade", "websocket")
        request.send_header("Connection", "Upgrade")
        request.send_header("Sec-WebSocket-Accept", base64.b64encode(hashlib.sha1(key.encode()).digest()).decode())
        request.end_headers()
        request.wfile.flush()

    def read(self):
        """The next text, or None when the connection is over."""
        message = b""
        while True:
            frame = self.read_frame()
            if frame is None:
                return None
            last, kind, data = frame
            if kind == PING:
                self.write(PONG, data)
            elif kind == CLOSE:
                self.write(CLOSE, data[:2])
                return None
            elif kind <= TEXT:
                message += data
                if last:
                    return message.decode()

    def read_frame(self):
        head = self.take(2)
        if not head:
            return None
        size = head[1] & 127
        if size == 126:
            size = struct.unpack(">H", self.take(2) or bytes(2))[0]
        elif size == 127:
            size = struct.unpack(">Q", self.take(8) or bytes(8))[0]
        if size > LONGEST or not head[1] & 128:
            return None
        mask, data = self.take(4), self.take(size)
        if mask is None or data is None:
            return None
        return bool(head[0] & 128), head[0] & 15, bytes(b ^ mask[i & 3] for i, b in enumerate(data))

    def take(self, count):
        try:
            data = self.request.rfile.read(count)
        except OSError:
            return None
        return data if len(data) == count else None

    def send(self, text):
        self.write(TEXT, text.encode())

    def close(self, code):
        self.write(CLOSE, struct.pack(">H", code))

    def drop(self):
        """Breaks off without a word."""
        self.closed = True
        self.request.connection.shutdown(2)

    def write(self, kind, data):
        size = len(data)
        head = (bytes([128 | kind, size]) if size < 126 else
                bytes([128 | kind, 126]) + struct.pack(">H", size) if size < 65536 else
                bytes([128 | kind, 127]) + struct.pack(">Q", size))
        with self.lock:
            if self.closed:
                return
            self.closed = kind == CLOSE
            try:
                self.request.wfile.write(head + data)
            except OSError:
                self.closed = True
