#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pv/rtmp/amf.h"
#include "pv/rtmp/chunks.h"

// Publishing one live stream, as a machine that bytes go into and come out of: no socket, clock or thread.
namespace pv::rtmp {

// Where a stream goes: "rtmps://host:port/application". Plain data, made by parseRtmpUrl.
struct Endpoint {
  bool secure = false;
  std::string host;  // lower case
  int port = 1935;
  std::string app;
  std::string url;  // as the server is told it
};
std::optional<Endpoint> parseRtmpUrl(std::string_view text);

struct MediaInfo {
  int width = 0, height = 0;
  double frameRate = 30, videoKbps = 0, audioKbps = 0;
  int sampleRate = 48000, channels = 2;
};

// One attempt, used by one thread. start, then hand in all that arrives and send all that takeOutput gives,
// until the state is Publishing or Failed. Media before that is dropped.
class Session {
 public:
  enum class State : std::int32_t { Idle, Handshaking, Connecting, Publishing, Failed, Closed };

  Session(std::optional<Endpoint> endpoint, std::string streamKey, const MediaInfo& media);

  State state() const { return state_; }
  const std::string& error() const { return error_; }  // may hold the server's words, and the key
  // What the server knows, when it hangs up without a word.
  enum class Told { Nothing, Application, Key };
  Told told() const { return told_; }

  void start();
  void onReceived(std::span<const unsigned char> bytes);
  Bytes takeOutput();
  void close();

  void sendAudioConfig(std::span<const unsigned char> configuration);
  void sendAudio(std::uint32_t timestampMs, std::span<const unsigned char> frame);
  void sendVideoConfig(std::span<const unsigned char> configuration);
  enum class Picture { Key, Between };
  void sendVideo(std::uint32_t timestampMs, Picture picture, std::span<const unsigned char> units);

 private:
  void fail(std::string error);
  void send(Message message);
  void sendCommand(const char* name, std::vector<AmfValue> arguments, std::uint32_t stream = 0);
  void sendMetadata();
  void sendMedia(std::uint8_t type, std::uint32_t timestampMs, Bytes head,
                 std::span<const unsigned char> body);
  void onMessage(const ChunkReader::Arrived& message);
  void onCommand(const std::vector<AmfValue>& values);
  void onResult(const std::string& command, const AmfValue* answer);
  void onStatus(const AmfValue* information);
  void acknowledge();

  const std::optional<Endpoint> endpoint_;
  const std::string streamKey_;
  const MediaInfo media_;
  State state_ = State::Idle;
  Told told_ = Told::Nothing;
  std::string error_;
  std::uint32_t stream_ = 0;  // granted by the server
  Bytes output_, handshake_;
  ChunkReader chunks_;
  std::map<int, std::string> commands_;  // sent, by their number
  std::uint64_t bytesIn_ = 0, acknowledged_ = 0;
  std::uint32_t window_ = 0;  // bytes after which the server wants to hear of them; 0: never
};

}  // namespace pv::rtmp
