"""What the backends of the local server answer with: (status, headers, body)."""
import json


def json_answer(value, status=200, headers=()):
    return status, [("Content-Type", "application/json"), *headers], json.dumps(value).encode()
