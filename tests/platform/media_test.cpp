/*
 * Feeds made-up pictures and silence to the encoders and inspects the bytes that come out. The
 * video tests split the H.264 stream at its start codes to see when key pictures come and whether
 * their parameter sets stay the same.
 */
#include "platform/media.h"

#include <gtest/gtest.h>

#include <set>
#include <vector>

namespace {

constexpr int keyPicture = 5, streamParameters = 7, pictureParameters = 8;

// The kinds of the units in a stream with start codes.
std::multiset<int> kinds(const pv::Bytes& stream) {
  std::multiset<int> result;
  // Stops where a type byte could no longer follow. Start codes with four bytes are found as well,
  // since they end in the same 0, 0, 1. The low five bits of the next byte are the unit's type.
  for (std::size_t i = 0; i + 3 < stream.size(); ++i) {
    if (stream[i] == 0 && stream[i + 1] == 0 && stream[i + 2] == 1) result.insert(stream[i + 3] & 0x1F);
  }
  return result;
}

TEST(media, picturesBecomeAStream) {
  platform::VideoEncoder encoder;
  std::string error;
  ASSERT_TRUE(encoder.open(320, 180, 600, error)) << error;
  // One byte of brightness per pixel and two colour planes of a quarter each: 320 * 180 * 3 / 2 =
  // 86400. The loop below changes only the brightness.
  pv::Bytes planes(320 * 180 * 3 / 2, 128), first, later;
  encoder.encode(planes, 0, first);
  for (int kind : {keyPicture, streamParameters, pictureParameters})
    EXPECT_TRUE(kinds(first).contains(kind)) << kind;

  int keys = 0, pictures = 0;
  for (int i = 1; i <= 20; ++i) {
    for (std::size_t at = 0; at < 320 * 180; ++at) planes[at] = static_cast<unsigned char>(at / 7 + i * 5);
    if (i == 10) encoder.askForKeyPicture();
    later.clear();
    encoder.encode(planes, i * 33, later);
    // The encoder may return nothing for a picture, so only more than half are demanded.
    pictures += !later.empty();
    keys += kinds(later).contains(keyPicture);
  }
  EXPECT_GT(pictures, 10);
  // The one key picture is the one asked for at picture 10; none may come by itself in this short
  // time.
  EXPECT_EQ(keys, 1);
}

// The parameter sets in a stream with start codes, all in one.
pv::Bytes parameters(const pv::Bytes& stream) {
  pv::Bytes found;
  bool inside = false;
  for (std::size_t i = 0; i < stream.size(); ++i) {
    // True on the byte after 0, 0, 1. What is collected runs up to the next type byte, so with
    // units 0x67, 0x68, 0x65 it ends with the start code before 0x65.
    const bool start = i >= 3 && stream[i - 1] == 1 && stream[i - 2] == 0 && stream[i - 3] == 0;
    const int kind = stream[i] & 0x1F;
    if (start) inside = kind == streamParameters || kind == pictureParameters;
    if (inside) found.push_back(stream[i]);
  }
  return found;
}

// A recording knows only the first parameter sets, and who joins waits for a key picture.
TEST(media, aSlowStreamCanBeJoinedAndRecorded) {
  platform::VideoEncoder encoder;
  std::string error;
  ASSERT_TRUE(encoder.open(320, 180, 600, error)) << error;
  pv::Bytes planes(320 * 180 * 3 / 2, 128);
  pv::Bytes first;
  encoder.encode(planes, 0, first);
  int keys = 0;
  for (int i = 1; i <= 20; ++i) {
    planes[0] = static_cast<unsigned char>(i);
    pv::Bytes picture;
    encoder.encode(planes, i * 400, picture);
    if (!kinds(picture).contains(keyPicture)) continue;
    ++keys;
    EXPECT_EQ(parameters(picture), parameters(first));
  }
  // The times reach 8000 in steps of 400, so four key pictures mean one per 2000, or every fifth
  // picture. They must follow time, as a count of pictures would take too long in a slow stream.
  EXPECT_EQ(keys, 4);
}

TEST(media, soundBecomesFrames) {
  platform::AudioEncoder encoder;
  std::string error;
  ASSERT_TRUE(encoder.open(error)) << error;
  const std::vector<std::int16_t> silence(platform::AudioEncoder::frameSamples *
                                          platform::AudioEncoder::channels);
  std::size_t frames = 0;
  for (int i = 0; i < 10; ++i) frames += !encoder.encode(silence).empty();
  // The encoder may hold back its first output, so two of the ten calls may return nothing.
  EXPECT_GE(frames, 8u);
}

}  // namespace
