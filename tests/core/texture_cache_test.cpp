/*
 * Loads small PNG pictures through a TextureCache that keeps its files in a temporary folder, and
 * tells from fromCache, the counters and the folder's contents whether a texture was encoded or
 * read back. The damage test rewrites the stored file between loads and expects the cache to
 * notice and repair it. A clock that stands at zero is handed to each cache.
 */
#include "pv/texture/cache.h"

#include <functional>

#include "pv/base/file.h"
#include "pv/base/image.h"
#include "support.h"

namespace {

double noTime() {
  return 0;
}

std::string pictureOf(int width, int height) {
  std::vector<std::uint8_t> pixels(static_cast<std::size_t>(width * height) * 4, 255);
  // Red counts the pixels and wraps after 255, so the picture isn't flat; the other channels stay
  // at 255.
  for (std::size_t i = 0; i < pixels.size(); i += 4) pixels[i] = static_cast<std::uint8_t>(i / 4);
  return pv::encodePng(width, height, pixels.data());
}

// The order of the members matters: the folder's path is made from home, so home has to be built
// first, and it is destroyed last.
struct CacheFixture {
  support::TemporaryHome home;
  std::string folder = home.file("bc");
  pv::TextureCache cache{noTime};
  CacheFixture() { cache.setFolder(folder); }

  pv::PreparedTexture load(const std::string& picture, const std::string& key = "",
                           pv::TextureKind kind = pv::TextureKind::srgbColour) {
    pv::PreparedTexture texture;
    const std::span bytes(reinterpret_cast<const std::uint8_t*>(picture.data()), picture.size());
    // The load has to succeed even where the cache can't help, so a failure is reported here for
    // whichever test called.
    EXPECT_TRUE(cache.load(bytes, kind, 1, key, texture));
    return texture;
  }
};

}  // namespace

TEST(texture_cache, theSecondLoadReadsAFile) {
  CacheFixture f;
  const std::string picture = pictureOf(32, 16);
  const pv::PreparedTexture made = f.load(picture), read = f.load(picture);
  EXPECT_FALSE(made.fromCache);
  EXPECT_TRUE(read.fromCache);
  EXPECT_EQ(read.format, pv::TextureFormat::bc7Srgb);
  // 32 x 16 halves down to 1 x 1 in six levels: 32, 16, 8, 4, 2 and 1 wide.
  EXPECT_EQ(read.levels.size(), 6u);
  EXPECT_EQ(read.data, made.data);
  // The same picture for another kind must not get the sRGB file. It is encoded again and stored
  // as a second file.
  f.load(picture, "", pv::TextureKind::linearColour);
  EXPECT_EQ(f.cache.stats().encoded, 2u);
  EXPECT_EQ(f.cache.stats().cached, 1u);
  EXPECT_EQ(pv::listFolder(f.folder).size(), 2u);
}

TEST(texture_cache, picturesWithOddSidesStayAsTheyAre) {
  CacheFixture f;
  // 6 isn't a multiple of 4, the side of a block, so the pixels stay uncompressed and no file is
  // stored.
  EXPECT_EQ(f.load(pictureOf(8, 6)).format, pv::TextureFormat::rgba8Srgb);
  EXPECT_EQ(f.cache.stats().uncompressed, 1u);
  EXPECT_TRUE(pv::listFolder(f.folder).empty());
}

TEST(texture_cache, aDamagedFileIsReplaced) {
  CacheFixture f;
  const std::string picture = pictureOf(8, 8), path = pv::joinPath(f.folder, "key-bc7s-v1.pvt");
  const pv::PreparedTexture made = f.load(picture, "key");
  pv::Bytes sound;
  ASSERT_TRUE(pv::readFile(path, sound));
  // As the damage shows, the header takes 32 bytes, with the format at 8, the width at 12, low
  // byte first, the number of levels at 20 and the sum of the level sizes at 28. Entries of 16
  // bytes, one for each level, follow it, and then the data.
  const struct {
    const char* name;
    std::function<void(pv::Bytes&)> damage;
  } rows[] = {
      {"cut", [](pv::Bytes& b) { b.pop_back(); }},
      {"shorter than its header", [](pv::Bytes& b) { b.resize(31); }},
      {"another format", [](pv::Bytes& b) { b[8] = 98; }},
      {"17 levels", [](pv::Bytes& b) { b[20] = 17; }},
      {"no width", [](pv::Bytes& b) { b[12] = 0; }},
      {"a width beyond any card", [](pv::Bytes& b) { b[15] = 0xff; }},
      {"ends at 2 x 2",
       [](pv::Bytes& b) {
         // Leaves a file that agrees with itself but lacks the 1 x 1 level: three levels, a sum
         // smaller by one block of 16 bytes, the fourth entry taken out and the last block cut
         // off. Only a check that the chain reaches 1 x 1 can refuse it.
         b[20] = 3;
         b[28] = static_cast<unsigned char>(b[28] - 16);
         b.erase(b.begin() + 32 + 3 * 16, b.begin() + 32 + 4 * 16);
         b.resize(b.size() - 16);
       }},
      {"a level of another size", [](pv::Bytes& b) { b[32 + 12]++; }},
      {"another sum", [](pv::Bytes& b) { b[28]++; }},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // Each row starts from the sound bytes, so one kind of damage can't hide another.
    pv::Bytes bytes = sound;
    row.damage(bytes);
    ASSERT_TRUE(pv::writeFile(path, bytes.data(), bytes.size()));
    const pv::PreparedTexture texture = f.load(picture, "key");
    EXPECT_FALSE(texture.fromCache);
    EXPECT_EQ(texture.data, made.data);
    // The refused file must have been replaced by the same bytes as at first, not just passed
    // over.
    ASSERT_TRUE(pv::readFile(path, bytes));
    EXPECT_EQ(bytes, sound);
  }
}

TEST(texture_cache, aFolderThatCannotBeWrittenCostsOnlyTheCache) {
  CacheFixture f;
  // A file now lies where the folder should be, so nothing can be stored below it. Both loads
  // still give a texture, and both have to encode it.
  ASSERT_TRUE(pv::writeFile(f.folder, "a file"));
  EXPECT_FALSE(f.load(pictureOf(8, 8)).fromCache);
  EXPECT_FALSE(f.load(pictureOf(8, 8)).fromCache);
}

TEST(texture_cache, whatDoesNotDecodeSaysWhy) {
  pv::TextureCache cache(noTime);
  pv::PreparedTexture texture;
  std::string error;
  const std::vector<std::uint8_t> bytes(40, 1);
  EXPECT_FALSE(cache.load(bytes, pv::TextureKind::twoChannel, 1, "", texture, &error));
  EXPECT_FALSE(error.empty());
  EXPECT_EQ(cache.stats().failed, 1u);
}
