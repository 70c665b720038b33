#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <span>

#include "pv/base/file.h"

// How messages travel: cut into chunks, those of several messages mixed.
namespace pv::rtmp {

enum MessageType : std::uint8_t {
  setChunkSize = 1,
  acknowledgement = 3,
  userControl = 4,
  windowSize = 5,
  audio = 8,
  video = 9,
  amf3Command = 17,
  amf0Data = 18,
  amf0Command = 20,
};

struct Message {
  std::uint8_t chunkStream = 2;  // below 64
  std::uint8_t type = 0;
  std::uint32_t stream = 0;
  std::uint32_t timestampMs = 0;
  Bytes payload = {};
};

void appendChunks(Bytes& out, const Message& message, std::size_t chunkSize);

// Puts a server's messages together again.
class ChunkReader {
 public:
  struct Arrived {
    std::uint8_t type = 0;
    Bytes payload;
  };

  std::uint32_t chunkSize = 128;  // as the server last said

  void append(std::span<const unsigned char> bytes);
  std::optional<Arrived> next();  // nothing until a message is whole
  // The server promised more than any server says; nothing comes after that.
  bool tooMuch() const { return tooMuch_; }

 private:
  struct Stream {
    std::uint32_t length = 0;
    std::uint8_t type = 0;
    bool extendedTime = false;
    Bytes payload;  // grows as it arrives: the length is only a promise
  };

  std::map<std::uint32_t, Stream> streams_;
  Bytes input_;
  std::size_t position_ = 0;
  bool tooMuch_ = false;
};

}  // namespace pv::rtmp
