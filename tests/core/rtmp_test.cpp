#include <gtest/gtest.h>

#include "pv/rtmp/big_endian.h"
#include "pv/rtmp/h264.h"
#include "pv/rtmp/picture.h"
#include "pv/rtmp/session.h"
#include "pv/rtmp/stream_key.h"

namespace {

using namespace pv::rtmp;
using pv::Bytes;
using State = Session::State;

TEST(rtmp, addresses) {
  struct Row {
    const char* text;
    const char* host;
    int port;
    bool secure;
    const char* url;
  };
  const Row good[] = {
      {" rtmp://MediaHost/app1/\n", "mediahost", 1935, false, "rtmp://mediahost/app1"},
      {"RTMPS://MediaHost:0443/a/b", "mediahost", 443, true, "rtmps://mediahost:443/a/b"},
  };
  for (const Row& row : good) {
    const auto endpoint = parseRtmpUrl(row.text);
    ASSERT_TRUE(endpoint) << row.text;
    EXPECT_EQ(endpoint->host, row.host);
    EXPECT_EQ(endpoint->port, row.port);
    EXPECT_EQ(endpoint->secure, row.secure);
    EXPECT_EQ(endpoint->url, row.url);
  }
  for (const char* text :
       {"", "rtmp://h", "rtmp://h/", "rtmp://h:/app", "rtmp://h:123456/app", "rtmp://h:0/app",
        "rtmp://h/app?x=1", "rtmpt://h/app", "://h/app", "rtmp:///app"}) {
    EXPECT_FALSE(parseRtmpUrl(text)) << text;
  }
}

TEST(rtmp, keysStayHidden) {
  EXPECT_EQ(validStreamKey(" ab-c?d\n"), "ab-c?d");
  EXPECT_TRUE(validStreamKey(std::string(200, 'k')));
  for (const std::string& bad : {std::string(201, 'k'), std::string("  "), std::string("a b"),
                                 std::string("a/b"), std::string("a\x80")}) {
    EXPECT_FALSE(validStreamKey(bad)) << bad;
  }
  EXPECT_EQ(maskStreamKey("abcd"), "••••");
  EXPECT_EQ(maskStreamKey("a-cd"), "••••");
  EXPECT_EQ(maskStreamKey("abcd-efgh-ijkl"), "••••-••••-ijkl");
  EXPECT_EQ(maskKeyInText("no abcde here, abcde", "abcde"), "no •bcde here, •bcde");
  EXPECT_EQ(maskKeyInText("-----", "-----"), "-----");
}

Bytes encode(std::vector<AmfValue> values) {
  return encodeAmf(values);
}

TEST(rtmp, valuesSurviveTheWire) {
  const AmfValue object(
      AmfKind::Object,
      {{"code", 1}, {"code", "later"}, {"inner", AmfValue(AmfKind::EcmaArray, {{"", true}})}});
  const auto read = decodeAmf(encode({1.5, object, std::string(65536, 'x'), AmfValue()}));
  ASSERT_EQ(read.size(), 4u);
  EXPECT_EQ(read[0].number, 1.5);
  EXPECT_TRUE(read[1].properties[2].value.properties[0].value.boolean);
  EXPECT_EQ(read[2].text.size(), 65536u);
  EXPECT_EQ(amfStringProperty(&read[1], "code"), "");  // the first of that name is a number
  EXPECT_EQ(amfStringProperty(&read[1].properties[2].value, "inner"), "");
}

TEST(rtmp, damagedValuesEndQuietly) {
  struct Row {
    Bytes bytes;
    std::size_t values;
  };
  const Row rows[] = {
      {{0x02, 0, 5, 'a', 'b'}, 0},                   // a text shorter than it says
      {{0x05, 0x0B, 1, 2}, 2},                       // a date cut short
      {{0x0A, 0, 0x0F, 0x42, 0x40, 0x05, 0x05}, 1},  // a million elements promised
      {{0x03, 0, 1, 'a'}, 1},                        // an object without a value or an end
      {{0x05, 0x11, 0x05}, 1},                       // an unknown kind
      {Bytes(100000, 0x03), 1},                      // the names read as 0x0303 bytes, then nothing fits
  };
  for (const Row& row : rows) EXPECT_EQ(decodeAmf(row.bytes).size(), row.values);
  Bytes nested;  // arrays in arrays would use up the stack
  for (int i = 0; i < 1000000; ++i) nested.insert(nested.end(), {0x0A, 0, 0, 0, 1});
  EXPECT_FALSE(decodeAmf(nested).empty());
}

// A server that answers as real ones do.
struct Server {
  Session session{parseRtmpUrl("rtmp://host/app"), "key-1234", {.width = 1280, .height = 720}};
  ChunkReader reader;
  std::vector<std::string> commands;

  void take() {
    const Bytes bytes = session.takeOutput();
    reader.append(bytes);
    while (auto message = reader.next()) {
      if (message->type == setChunkSize) reader.chunkSize = getBigEndian<4>(message->payload.data());
      if (message->type == amf0Command) commands.push_back(decodeAmf(message->payload)[0].text);
    }
  }
  void shakeHands() {
    session.start();
    EXPECT_EQ(session.takeOutput().size(), 1537u);
    Bytes hello(3073, 9);
    hello[0] = 3;
    for (std::size_t at = 0; at < hello.size(); at += 1000) {  // in pieces
      session.onReceived(std::span(hello).subspan(at, std::min<std::size_t>(1000, hello.size() - at)));
    }
    const Bytes answer = session.takeOutput();
    ASSERT_GT(answer.size(), 1536u);
    EXPECT_EQ(Bytes(answer.begin(), answer.begin() + 1536), Bytes(1536, 9));
    reader.append(std::span(answer).subspan(1536));
    take();
  }
  void say(std::vector<AmfValue> values) {
    Bytes bytes;
    appendChunks(bytes, {.chunkStream = 3, .type = amf0Command, .payload = encode(std::move(values))}, 128);
    for (unsigned char byte : bytes) session.onReceived({&byte, 1});  // the slowest of lines
    take();
  }
  void publish() {
    shakeHands();
    say({"_result", 1, AmfValue(), AmfValue()});
    say({"_result", 4, AmfValue(), 7.9});
    say({"onStatus", 0, AmfValue(), AmfValue(AmfKind::Object, {{"code", "NetStream.Publish.Start"}})});
  }
};

TEST(rtmp, publishesAStream) {
  Server server;
  const Bytes frame(10000, 1);
  server.session.sendVideo(0, Session::Picture::Key, frame);
  server.publish();
  EXPECT_EQ(server.session.state(), State::Publishing);
  EXPECT_EQ(server.commands,
            (std::vector<std::string>{"connect", "releaseStream", "FCPublish", "createStream", "publish"}));

  server.session.sendVideo(0x1000000, Session::Picture::Between, frame);  // a time that needs four bytes
  const Bytes bytes = server.session.takeOutput();
  server.reader.append(bytes);
  const auto message = server.reader.next();
  ASSERT_TRUE(message);
  EXPECT_EQ(message->payload.size(), frame.size() + 5);
  EXPECT_EQ(message->payload[0], 0x27);

  server.session.close();
  server.take();
  EXPECT_EQ(server.commands.back(), "deleteStream");
  EXPECT_EQ(server.session.state(), State::Closed);
}

TEST(rtmp, answersPingsAndCountsBytes) {
  Server server;
  server.publish();
  Bytes bytes;
  appendChunks(bytes, {.type = windowSize, .payload = {0, 0, 0, 10}}, 128);
  appendChunks(bytes, {.type = userControl, .payload = {0, 6, 1, 2, 3, 4}}, 128);
  server.session.onReceived(bytes);
  server.reader.append(server.session.takeOutput());
  auto answer = server.reader.next();
  ASSERT_TRUE(answer);
  EXPECT_EQ(answer->payload, (Bytes{0, 7, 1, 2, 3, 4}));
  answer = server.reader.next();
  ASSERT_TRUE(answer);
  EXPECT_EQ(answer->type, acknowledgement);
}

TEST(rtmp, refusalsInTheServersWords) {
  const auto information = [](std::vector<AmfProperty> members) {
    return AmfValue(AmfKind::Object, std::move(members));
  };
  struct Row {
    std::vector<AmfValue> said;
    const char* error;  // "" when it goes on
  };
  const Row rows[] = {
      {{"_error", 1, AmfValue(), information({{"description", "no such app"}})},
       "connect refused: no such app"},
      {{"_error", 3, AmfValue(), "x"}, ""},  // of a command that servers may not know
      {{"onStatus", 0, AmfValue(),
        information({{"code", "NetStream.Publish.BadName"}, {"description", "key?"}})},
       "NetStream.Publish.BadName: key?"},
      {{"onStatus", 0, AmfValue(), information({{"level", "error"}})}, "publish refused"},
      {{"onStatus", 0, AmfValue()}, ""},
  };
  for (const Row& row : rows) {
    Server server;
    server.shakeHands();
    server.say({"_result", 1, AmfValue(), AmfValue()});
    server.say(row.said);
    EXPECT_EQ(server.session.error(), row.error);
    EXPECT_EQ(server.session.state() == State::Failed, *row.error != 0);
  }
  Server other;
  other.session.start();
  other.session.onReceived(Bytes(3073, 6));
  EXPECT_EQ(other.session.error(), "handshake: version 6");
}

// A header with another length in the middle of a message once made the rest of it negative.
TEST(rtmp, aShorterMessageInTheMiddleOfALongOne) {
  ChunkReader reader;
  Bytes bytes;
  appendChunks(bytes, {.chunkStream = 5, .type = 20, .payload = Bytes(300, 1)}, 128);
  bytes.resize(12 + 128);
  appendChunks(bytes, {.chunkStream = 5, .type = 20, .payload = Bytes(3, 2)}, 128);
  reader.append(bytes);
  const auto message = reader.next();
  ASSERT_TRUE(message);
  EXPECT_EQ(message->payload, Bytes(3, 2));
  EXPECT_FALSE(reader.next());
}

// Memory for what a server only promises would have no end.
TEST(rtmp, aServerThatEndsNoMessageIsLeft) {
  const auto promise = [](std::uint8_t stream, std::size_t length) {
    Bytes bytes = {stream, 0, 0, 0};
    putBigEndian<3>(bytes, length);
    bytes.insert(bytes.end(), {amf0Command, 0, 0, 0, 0});
    bytes.resize(bytes.size() + 128);
    return bytes;
  };
  Server longMessage, manyStreams;
  longMessage.shakeHands();
  longMessage.session.onReceived(promise(3, 1 << 20));
  EXPECT_NE(longMessage.session.state(), State::Failed);
  longMessage.session.onReceived(promise(4, (1 << 20) + 1));
  EXPECT_EQ(longMessage.session.state(), State::Failed);

  manyStreams.shakeHands();
  for (int stream = 2; stream < 64; ++stream)
    manyStreams.session.onReceived(promise(static_cast<std::uint8_t>(stream), 1000));
  EXPECT_NE(manyStreams.session.state(), State::Failed);
  for (std::uint8_t more = 0; more < 3; ++more) {  // numbers of two bytes, from 64 on
    Bytes bytes = promise(0, 1000);
    bytes.insert(bytes.begin() + 1, more);
    manyStreams.session.onReceived(bytes);
  }
  EXPECT_EQ(manyStreams.session.state(), State::Failed);
}

TEST(rtmp, picturesGetLengths) {
  // Delimiter, parameters, a key picture; start codes of three and four bytes.
  const Bytes bytes = {0, 0, 0,    1,    9,    16,   0, 0, 0, 1, 0x67, 100, 0, 31,   172,  0,
                       0, 1, 0x68, 0xEE, 0x3C, 0x80, 0, 0, 1, 0, 0,    0,   1, 0x65, 0x88, 0};
  const AccessUnit picture = splitAccessUnit(bytes);
  EXPECT_TRUE(picture.keyframe);
  EXPECT_EQ(withLengths(picture.units), (Bytes{0, 0, 0, 3, 0x65, 0x88, 0}));
  EXPECT_EQ(avcConfiguration(picture.sps, picture.pps),
            (Bytes{1, 100, 0, 31, 0xFF, 0xE1, 0, 5, 0x67, 100, 0, 31, 172, 1, 0, 4, 0x68, 0xEE, 0x3C, 0x80}));
  EXPECT_TRUE(avcConfiguration(picture.sps.first(3), picture.pps).empty());
  EXPECT_EQ(aacConfiguration(48000, 2), (Bytes{0x11, 0x90}));
  EXPECT_TRUE(aacConfiguration(48001, 2).empty());
}

TEST(rtmp, aWindowFitsIntoTheStream) {
  struct Row {
    PictureSize source, stream;
    PicturePlace place;
  };
  const Row rows[] = {
      {{2560, 1440}, {1280, 720}, {0, 0, 1280, 720}},
      {{1280, 1024}, {1280, 720}, {190, 0, 900, 720}},
      {{1366, 768}, {1280, 720}, {0, 0, 1280, 718}},
      {{1, 4000}, {1280, 720}, {638, 0, 2, 720}},
  };
  for (const Row& row : rows) {
    const PicturePlace place = placePicture(row.source, row.stream);
    EXPECT_EQ(place.x, row.place.x);
    EXPECT_EQ(place.y, row.place.y);
    EXPECT_EQ(place.width, row.place.width);
    EXPECT_EQ(place.height, row.place.height);
  }
}

TEST(rtmp, coloursOfTheStream) {
  struct Row {
    const char* name;
    unsigned char red, green, blue;
    int brightness, blueness, redness;
  };
  const Row rows[] = {{"white", 255, 255, 255, 235, 127, 128},
                      {"black", 0, 0, 0, 16, 128, 128},
                      {"blue", 0, 0, 255, 32, 240, 118},
                      {"red", 255, 0, 0, 63, 102, 240}};
  for (const Row& row : rows) {
    Bytes rgba, planes;
    for (int i = 0; i < 8 * 4; ++i) rgba.insert(rgba.end(), {row.red, row.green, row.blue, 7});
    makePlanes(rgba, {8, 4}, {16, 16}, planes);  // with bars above and below
    EXPECT_EQ(planes[0], 16) << row.name;
    EXPECT_EQ(planes[8 * 16], row.brightness) << row.name;
    EXPECT_EQ(planes[256 + 4 * 8], row.blueness) << row.name;
    EXPECT_EQ(planes[256 + 64 + 4 * 8], row.redness) << row.name;
  }
}

}  // namespace
