"""One file a backend. Its ENDPOINTS are rows (method, pattern of the whole path, function).

The function takes the request: .path, .query, .headers, .body, .sent_document() for JSON, and
.memory.area("name") for what the backend remembers. It returns what answers.json_answer makes.
"""
