#include "pv/world/pack.h"

#include <cstring>
#include <stdexcept>

#include "pv/base/file.h"
#include "pv/world/files.h"
#include "pv/world/package_tiers.h"
#include "pv/world/world_documents.h"
#include "shared/pack_writer.h"
#include "support.h"

namespace {

std::shared_ptr<pv::Pack> parse(const pv::Bytes& bytes) {
  std::shared_ptr<unsigned char[]> copy(new unsigned char[bytes.size()]);
  std::memcpy(copy.get(), bytes.data(), bytes.size());
  return pv::Pack::parse(std::move(copy), bytes.size());
}

// A package with the given directory text and so many bytes of data behind it.
pv::Bytes package(const std::string& directory, std::size_t dataBytes) {
  pv::Bytes bytes = {'D', 'H', 'W', '1'};
  for (int i = 0; i < 4; ++i) bytes.push_back(static_cast<unsigned char>(directory.size() >> (8 * i)));
  bytes.insert(bytes.end(), directory.begin(), directory.end());
  bytes.resize((bytes.size() + 7) / 8 * 8 + dataBytes, 0xff);
  return bytes;
}

std::string oneSection(const std::string& entry) {
  return R"({"sections":{"a/b":{)" + entry + "}}}";
}

TEST(pack, refusesWhatIsDamaged) {
  struct Row {
    const char* name;
    pv::Bytes bytes;
    std::string message;  // empty: opens
  };
  const std::string outOfRange = "world package: section out of range: a/b";
  pv::Bytes longDirectory = package("{}", 0);
  longDirectory[4] = 200;  // says more than the file holds
  const Row rows[] = {
      {"eight bytes", {'D', 'H', 'W', '1', 0, 0, 0, 0}, "world package: bad magic"},
      {"no directory", {'D', 'H', 'W', '1', 0, 0, 0, 0, 0}, "world package: bad directory"},
      {"another magic", {'D', 'H', 'W', '2', 0, 0, 0, 0, 0}, "world package: bad magic"},
      {"directory past the end", longDirectory, "world package: bad directory"},
      {"directory is no JSON", package("{\"sections\":{", 8), "world package: bad directory"},
      {"ends with the file", package(oneSection(R"("type":"f32","offset":8,"length":2)"), 16), ""},
      {"one byte more", package(oneSection(R"("type":"f32","offset":8,"length":2)"), 15), outOfRange},
      {"negative offset", package(oneSection(R"("type":"u8","offset":-1,"length":1)"), 16), outOfRange},
      // Offset and size add up to a small number in 64 bits.
      {"offset near 2^63", package(oneSection(R"("type":"f64","offset":9223372036854775000,"length":1)"), 16),
       outOfRange},
      {"length that wraps",
       package(oneSection(R"("type":"f64","offset":8,"length":2305843009213693952)"), 16), outOfRange},
      {"incomplete entries are left out", package(oneSection(R"("type":"u8","offset":900)"), 0), ""},
  };
  support::forEachRow(rows, [](const Row& row) {
    std::string message;
    try {
      parse(row.bytes);
    } catch (const std::runtime_error& error) {
      message = error.what();
    }
    EXPECT_EQ(message, row.message);
  });
}

TEST(pack, dataBeginsAtMultiplesOfEight) {
  // Directories of three lengths, so that the padding differs.
  for (const char* blanks : {"", " ", "      "}) {
    const auto pack = parse(package(blanks + oneSection(R"("type":"u8","offset":0,"length":3)"), 3));
    EXPECT_EQ(pack->find("a/b")->bytes(), std::vector<std::uint8_t>(3, 0xff));
  }
}

TEST(pack, columnsComeBackAsWritten) {
  tools::PackWriter writer;
  writer.addRowCount("plan", 3);
  writer.add("plan/scale", std::vector<std::uint16_t>{0, 65535, 13107}, {.normalized = true});
  writer.add("plan/kind", std::vector<std::uint16_t>{1, 0, 1}, {.dict = {"oak", "fir"}});
  writer.add("plan/kind#null", std::vector<std::uint8_t>{0, 1, 0});
  writer.add("plan/tint", std::vector<std::uint8_t>{255, 0, 255}, {.normalized = true});
  writer.add("plan/level", std::vector<std::int16_t>{-5, 0, 300}, {.width = 3});
  writer.add("plan/level#null", std::vector<std::uint8_t>{0, 0, 1});
  writer.add("plan/seed", std::vector<std::uint32_t>{7, 8, 4000000000u});
  writer.add("path", std::vector<double>{0.5, 1e9});
  writer.meta().set("physicalRoads", true);
  const auto pack = parse(writer.bytes());

  EXPECT_EQ(pack->rowCount("plan"), 3);
  EXPECT_EQ(pack->rowCount("other"), 0);
  EXPECT_EQ(pack->floatsColumn("plan", "scale"), (std::vector<float>{0, 1, 0.2f}));
  EXPECT_EQ(pack->floatsColumn("plan", "tint"), (std::vector<float>{1, 0, 1}));
  EXPECT_EQ(pack->dictColumn("plan", "kind")->dict, (std::vector<std::string>{"oak", "fir"}));
  EXPECT_EQ(pack->dictColumn("plan", "kind")->codes, (std::vector<std::uint16_t>{1, 0, 1}));
  EXPECT_EQ(pack->nullMask("plan", "kind"), (std::vector<std::uint8_t>{0, 1, 0}));
  const auto raster = pack->rasterColumn("plan", "level");
  ASSERT_TRUE(raster);
  EXPECT_EQ(raster->width, 3);
  EXPECT_EQ(raster->values, (std::vector<float>{-5, 0, 300}));
  EXPECT_EQ(raster->nullMask, (std::vector<std::uint8_t>{0, 0, 1}));
  EXPECT_EQ(pack->find("plan/seed")->toFloats(), (std::vector<float>{7, 8, 4e9f}));
  EXPECT_EQ(pack->find("path")->toFloats(), (std::vector<float>{0.5f, 1e9f}));
  EXPECT_EQ(pack->meta.get("physicalRoads").asBool(), true);

  EXPECT_FALSE(pack->dictColumn("plan", "seed"));
  EXPECT_FALSE(pack->rasterColumn("plan", "seed"));
  EXPECT_FALSE(pack->bytesColumn("plan", "seed"));
  EXPECT_THROW(pack->find("plan/kind")->bytes(), std::runtime_error);
}

TEST(pack, unknownTypesAreSignedBytes) {
  const auto pack = parse(package(oneSection(R"("type":"text","offset":0,"length":1)"), 1));
  EXPECT_EQ(pack->find("a/b")->toFloats(), std::vector<float>{-1});
}

std::shared_ptr<pv::Pack> packOf(const std::vector<std::string>& names, std::uint8_t value,
                                 const char* meta = "{}") {
  tools::PackWriter writer;
  for (const std::string& name : names) writer.add(name, std::vector<std::uint8_t>{value});
  auto pack = parse(writer.bytes());
  pack->meta = pv::Json::parse(std::string_view(meta));
  return pack;
}

TEST(pack, lowDetailReplacesThePlans) {
  const auto base = packOf({"forest/plan", "forested", "meadow/plan", "scenery/plan/a", "scenery/drape"}, 1);
  auto low = packOf({"forest/plan", "rd/0/road"}, 2);
  base->mergeLow(*low);
  low.reset();  // the sections keep their bytes
  std::string names;
  for (const auto& [name, section] : base->sections)
    names += name + "=" + std::to_string(*section.data) + " ";
  EXPECT_EQ(names, "forest/plan=2 forested=1 rd/0/road=2 scenery/drape=1 ");
  EXPECT_EQ(base->meta.get("tier").asString(), "low");
}

TEST(pack, layersAnnounceTheirMeshes) {
  const auto base = packOf({"a", "b"}, 1);
  const std::int64_t bytes = base->byteSize;
  const auto layer = packOf({"b"}, 2, R"({"meshes":[{"count":9},{"prefix":"fair","count":2}]})");
  base->mergeLayer(*layer);
  EXPECT_EQ(*base->find("a")->data, 1);
  EXPECT_EQ(*base->find("b")->data, 2);
  EXPECT_EQ(base->byteSize, bytes + layer->byteSize);
  ASSERT_EQ(base->meshGroups.size(), 1u);
  EXPECT_EQ(base->meshGroups[0].prefix, "fair");
  EXPECT_EQ(base->meshGroups[0].count, 2);
}

TEST(pack, manifestSaysWhatIsOpenedWhen) {
  const auto manifest = pv::readManifest(pv::Json::parse(std::string_view(R"({
    "id": "w", "requires": ["venue", "snow", 7, "snow"], "shared": ["/a", {"url": "/b"}, 3],
    "packages": [{"name": "world.bin", "layer": "x"}, {"name": "world-low.bin"}, {"name": "fair.bin", "layer": ""},
                 {"name": "fair.bin", "layer": "fair"}, {"name": 5}]})")));
  std::vector<int> high, low;
  for (const auto& entry : manifest.packages) {
    high.push_back(pv::packageTier(entry, pv::DetailTier::high));
    low.push_back(pv::packageTier(entry, pv::DetailTier::low));
  }
  EXPECT_EQ(high, (std::vector<int>{0, -1, -1, 2, -1}));
  EXPECT_EQ(low, (std::vector<int>{0, 1, -1, 2, -1}));
  EXPECT_EQ(manifest.version, "?");
  EXPECT_EQ(manifest.shared, (std::vector<std::string>{"/a", "/b"}));
  EXPECT_EQ(pv::unmetRequirements(manifest.required, pv::supportedFeatures()),
            (std::vector<std::string>{"snow", "snow"}));
}

TEST(pack, aLookOfAnotherFormatCountsAsNone) {
  const support::TemporaryHome home;
  pv::makeParentDirs(home.file("server/worlds/w/x"));
  pv::makeParentDirs(home.file("looks/x"));
  pv::FolderFiles files(home.file("server"));
  const auto sourceAfter = [&](const char* published) {
    EXPECT_TRUE(pv::writeFile(home.file("server/worlds/w/look.json"), published));
    return pv::findLook(files, home.file("looks"), "w", "remote");
  };
  EXPECT_FALSE(sourceAfter(R"({"format":"pelvantir-look/2"})").document);
  EXPECT_TRUE(pv::writeFile(home.file("looks/w.json"), std::string_view("{}")));
  EXPECT_EQ(sourceAfter(R"({"format":"pelvantir-look/2"})").source, "bundled");
  EXPECT_EQ(sourceAfter(R"({"format":"pelvantir-look/1"})").source, "remote");
}

}  // namespace
