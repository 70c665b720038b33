#include "pv/rtmp/session.h"

#include <algorithm>
#include <utility>

#include "pv/base/number.h"
#include "pv/rtmp/big_endian.h"

namespace pv::rtmp {
namespace {

constexpr std::size_t ourChunkSize = 4096;
constexpr std::size_t helloSize = 1536;
constexpr unsigned char protocolVersion = 3;

enum ChunkStream : std::uint8_t { control = 2, commands = 3, sound = 4, pictures = 6 };

// What a server says with a refusal.
std::string describeRefusal(const AmfValue* answer) {
  if (!answer) return "error";
  if (answer->kind == AmfKind::String) return answer->text;
  for (const char* name : {"description", "code"}) {
    for (const AmfProperty& property : answer->properties) {
      if (property.name != name) continue;
      return property.value.kind == AmfKind::String ? property.value.text : "error";
    }
  }
  return "error";
}

}  // namespace

Session::Session(std::optional<Endpoint> endpoint, std::string streamKey, const MediaInfo& media)
    : endpoint_(std::move(endpoint)), streamKey_(std::move(streamKey)), media_(media) {}

void Session::fail(std::string error) {
  state_ = State::Failed;
  error_ = std::move(error);
}

void Session::start() {
  if (!endpoint_) return fail("not an rtmp:// or rtmps:// address");
  if (streamKey_.empty()) return fail("no stream key");
  state_ = State::Handshaking;
  output_.push_back(protocolVersion);
  output_.insert(output_.end(), 8, 0);  // our time, and zeros
  for (std::size_t i = 0; i < helloSize - 8; ++i) output_.push_back(static_cast<unsigned char>(7 * i + 13));
}

void Session::onReceived(std::span<const unsigned char> bytes) {
  if (state_ == State::Idle || state_ == State::Failed || state_ == State::Closed) return;
  bytesIn_ += bytes.size();
  if (state_ == State::Handshaking) {
    handshake_.insert(handshake_.end(), bytes.begin(), bytes.end());
    // The server's version, its hello, and ours sent back.
    if (handshake_.size() < 1 + 2 * helloSize) return;
    if (handshake_[0] != protocolVersion) return fail("handshake: version " + std::to_string(handshake_[0]));
    output_.insert(output_.end(), handshake_.begin() + 1, handshake_.begin() + 1 + helloSize);
    state_ = State::Connecting;
    told_ = Told::Application;
    Message size{.chunkStream = control, .type = setChunkSize};
    putBigEndian<4>(size.payload, ourChunkSize);
    send(std::move(size));
    sendCommand("connect", {AmfValue(AmfKind::Object, {{"app", endpoint_->app},
                                                       {"type", "nonprivate"},
                                                       {"flashVer", "FMLE/3.0 (compatible; Pelvantir)"},
                                                       {"tcUrl", endpoint_->url}})});
    chunks_.append(std::span(handshake_).subspan(1 + 2 * helloSize));
    handshake_ = {};
  } else {
    chunks_.append(bytes);
  }
  while (state_ != State::Failed) {
    const auto message = chunks_.next();
    if (!message) break;
    onMessage(*message);
  }
  if (chunks_.tooMuch()) return fail("an endless message");
  acknowledge();
}

Bytes Session::takeOutput() {
  return std::exchange(output_, {});
}

void Session::close() {
  if (state_ == State::Connecting || state_ == State::Publishing) {
    sendCommand("FCUnpublish", {AmfValue(), streamKey_});
    if (stream_ != 0) sendCommand("deleteStream", {AmfValue(), double(stream_)});
  }
  if (state_ != State::Failed) state_ = State::Closed;
}

// --- out ---

void Session::send(Message message) {
  appendChunks(output_, message, ourChunkSize);
}

void Session::sendCommand(const char* name, std::vector<AmfValue> arguments, std::uint32_t stream) {
  const int number = static_cast<int>(commands_.size()) + 1;
  commands_[number] = name;
  arguments.insert(arguments.begin(), {AmfValue(name), AmfValue(number)});
  send({.chunkStream = commands, .type = amf0Command, .stream = stream, .payload = encodeAmf(arguments)});
}

void Session::sendMetadata() {
  const AmfValue values[] = {"@setDataFrame", "onMetaData",
                             AmfValue(AmfKind::EcmaArray, {{"width", media_.width},
                                                           {"height", media_.height},
                                                           {"framerate", media_.frameRate},
                                                           {"videocodecid", 7},  // H.264
                                                           {"videodatarate", media_.videoKbps},
                                                           {"audiocodecid", 10},  // AAC
                                                           {"audiodatarate", media_.audioKbps},
                                                           {"audiosamplerate", media_.sampleRate},
                                                           {"audiosamplesize", 16},
                                                           {"stereo", media_.channels == 2},
                                                           {"encoder", "Pelvantir"}})};
  send({.chunkStream = sound, .type = amf0Data, .stream = stream_, .payload = encodeAmf(values)});
}

void Session::sendMedia(std::uint8_t type, std::uint32_t timestampMs, Bytes head,
                        std::span<const unsigned char> body) {
  if (state_ != State::Publishing) return;
  head.insert(head.end(), body.begin(), body.end());
  send({.chunkStream = type == video ? pictures : sound,
        .type = type,
        .stream = stream_,
        .timestampMs = timestampMs,
        .payload = std::move(head)});
}

// The first byte is the codec and, of pictures, whether it is a key picture; the second tells data from
// configuration; three more would shift a picture's time.
void Session::sendAudioConfig(std::span<const unsigned char> configuration) {
  sendMedia(audio, 0, {0xAF, 0}, configuration);
}

void Session::sendAudio(std::uint32_t timestampMs, std::span<const unsigned char> frame) {
  sendMedia(audio, timestampMs, {0xAF, 1}, frame);
}

void Session::sendVideoConfig(std::span<const unsigned char> configuration) {
  sendMedia(video, 0, {0x17, 0, 0, 0, 0}, configuration);
}

void Session::sendVideo(std::uint32_t timestampMs, Picture picture, std::span<const unsigned char> units) {
  const unsigned char codec = picture == Picture::Key ? 0x17 : 0x27;
  sendMedia(video, timestampMs, {codec, 1, 0, 0, 0}, units);
}

void Session::acknowledge() {
  if (window_ == 0 || bytesIn_ - acknowledged_ < window_) return;
  acknowledged_ = bytesIn_;
  Message message{.chunkStream = control, .type = acknowledgement};
  putBigEndian<4>(message.payload, bytesIn_);
  send(std::move(message));
}

// --- in ---

void Session::onMessage(const ChunkReader::Arrived& message) {
  const std::span<const unsigned char> payload = message.payload;
  const bool hasNumber = payload.size() >= 4;
  if (message.type == setChunkSize && hasNumber) {
    chunks_.chunkSize = std::max<std::uint32_t>(1, getBigEndian<4>(payload.data()) & 0x7FFFFFFF);
  } else if (message.type == windowSize && hasNumber) {
    window_ = static_cast<std::uint32_t>(getBigEndian<4>(payload.data()));
  } else if (message.type == userControl && payload.size() >= 6) {
    constexpr int ping = 6, pong = 7;
    if (getBigEndian<2>(payload.data()) != ping) return;
    Message answer{.chunkStream = control, .type = userControl};
    putBigEndian<2>(answer.payload, pong);
    answer.payload.insert(answer.payload.end(), payload.begin() + 2, payload.begin() + 6);
    send(std::move(answer));
  } else if (message.type == amf0Command) {
    onCommand(decodeAmf(payload));
  } else if (message.type == amf3Command && !payload.empty()) {
    onCommand(decodeAmf(payload.subspan(1)));
  }
}

void Session::onCommand(const std::vector<AmfValue>& values) {
  if (values.size() < 2 || values[0].kind != AmfKind::String) return;
  const AmfValue* answer = values.size() >= 4 ? &values[3] : nullptr;
  const auto sent = commands_.find(values[1].kind == AmfKind::Number ? toInt32(values[1].number) : -1);
  const std::string command = sent == commands_.end() ? "" : sent->second;
  if (values[0].text == "_result") {
    onResult(command, answer);
  } else if (values[0].text == "_error") {
    if (command == "connect" || command == "createStream" || command == "publish") {
      fail(command + " refused: " + describeRefusal(answer));
    }
  } else if (values[0].text == "onStatus") {
    onStatus(answer);
  }
}

void Session::onResult(const std::string& command, const AmfValue* answer) {
  if (command == "connect") {
    told_ = Told::Key;
    sendCommand("releaseStream", {AmfValue(), streamKey_});
    sendCommand("FCPublish", {AmfValue(), streamKey_});
    sendCommand("createStream", {AmfValue()});
  } else if (command == "createStream") {
    stream_ =
        answer && answer->kind == AmfKind::Number
            ? static_cast<std::uint32_t>(std::clamp<std::int64_t>(toInt64(answer->number), 0, 0xFFFFFFFF))
            : 1;
    sendCommand("publish", {AmfValue(), streamKey_, "live"}, stream_);
  }
}

void Session::onStatus(const AmfValue* information) {
  const std::string code = amfStringProperty(information, "code");
  if (code == "NetStream.Publish.Start") {
    state_ = State::Publishing;
    sendMetadata();
    return;
  }
  const char* const refusals[] = {"Failed", "BadName", "Rejected", "Unauthorized"};
  const bool refused = std::any_of(std::begin(refusals), std::end(refusals),
                                   [&](const char* word) { return code.find(word) != std::string::npos; });
  if (!refused && amfStringProperty(information, "level") != "error") return;
  const std::string description = amfStringProperty(information, "description");
  fail((code.empty() ? "publish refused" : code) + (description.empty() ? "" : ": " + description));
}

}  // namespace pv::rtmp
