#include "pv/base/glb.h"

#include <cstring>

#include "support.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

void put(Bytes& to, std::uint32_t word) {
  for (int shift = 0; shift < 32; shift += 8) to.push_back(static_cast<std::uint8_t>(word >> shift));
}

// A container of a document and its data, sound unless a test bends it.
Bytes container(const std::string& json, const Bytes& data = Bytes(8)) {
  Bytes out;
  for (const std::uint32_t word : {0x46546C67u, 2u, 0u, static_cast<std::uint32_t>(json.size()), 0x4E4F534Au})
    put(out, word);  // the total length is wrong on purpose: nobody may rely on it
  out.insert(out.end(), json.begin(), json.end());
  put(out, static_cast<std::uint32_t>(data.size()));
  put(out, 0x004E4942);
  out.insert(out.end(), data.begin(), data.end());
  return out;
}

TEST(glb, opensWhatIsAContainer) {
  struct Row {
    const char* name;
    bool opens;
    Bytes bytes;
  };
  Bytes wrongMagic = container("{}"), wrongChunk = wrongMagic, longJson = wrongMagic, cutData = wrongMagic;
  wrongMagic[0] = 'h';
  wrongChunk[16] = 'B';
  longJson[15] = 0xFF;  // the document would end beyond the file
  cutData.resize(cutData.size() - 5);
  Bytes small = container("{}", {});  // 30 bytes
  const Bytes tooSmall(small.begin(), small.begin() + 28);
  const Row rows[] = {{"sound", true, container("{}")},
                      {"no data", true, small},
                      {"data cut short", true, cutData},
                      {"blanks after the document", true, container("{}  ")},
                      {"zeros after the document", false, container(std::string("{}\0\0", 4))},
                      {"no object", false, container("[1]")},
                      {"another kind of file", false, wrongMagic},
                      {"data first", false, wrongChunk},
                      {"document longer than the file", false, longJson},
                      {"28 bytes", false, tooSmall},
                      {"nothing", false, {}}};
  support::forEachRow(rows,
                      [](const Row& row) { EXPECT_EQ(pv::GLB::fromBytes(row.bytes) != nullptr, row.opens); });
}

std::string accessorDocument(const std::string& accessor, const std::string& view) {
  return R"({"accessors": [{"bufferView": 0, )" + accessor + R"(}], "bufferViews": [{)" + view +
         R"(}], "images": [{"bufferView": 0}]})";
}

TEST(glb, readsNumbersAndNothingBeyondTheData) {
  const Bytes data = {1, 0, 0x80, 0xFF, 2, 0, 0xFF, 0x7F};
  struct Row {
    const char *name, *accessor, *view;
    std::vector<float> floats;
  };
  const Row rows[] = {
      {"bytes", R"("componentType": 5121, "count": 3)", "", {1, 0, 128}},
      {"signed and normalised never below -1",
       R"("componentType": 5120, "count": 4, "normalized": true)",
       "",
       {1 / 127.0f, 0, -1, -1 / 127.0f}},
      {"pairs with a gap",
       R"("componentType": 5121, "count": 2, "type": "VEC2")",
       R"("byteStride": 4)",
       {1, 0, 2, 0}},
      {"up to the last byte", R"("componentType": 5123, "count": 4)", "", {1, 65408, 2, 32767}},
      {"one byte too far", R"("componentType": 5123, "count": 4)", R"("byteOffset": 1)", {0, 0, 0, 0}},
      {"before the data", R"("componentType": 5121, "count": 1)", R"("byteOffset": -1)", {0}},
      {"backwards", R"("componentType": 5121, "count": 2)", R"("byteStride": -1)", {0, 0}},
      {"offsets whose sum wraps",
       R"("componentType": 5121, "count": 1, "byteOffset": 9223372036854775807)",
       R"("byteOffset": 9)",
       {0}},
      {"a negative count", R"("componentType": 5121, "count": -3)", "", {}},
      {"more elements than memory", R"("componentType": 5121, "count": 4e12)", "", {}},
  };
  support::forEachRow(rows, [&](const Row& row) {
    const auto model = pv::GLB::fromBytes(container(accessorDocument(row.accessor, row.view), data));
    ASSERT_TRUE(model);
    EXPECT_EQ(model->floats(0), row.floats);
    EXPECT_TRUE(model->floats(-1).empty());
    EXPECT_TRUE(model->floats(7).empty());
  });
}

TEST(glb, anImageIsWholeOrMissing) {
  struct Row {
    const char *name, *view;
    std::size_t bytes;
  };
  const Row rows[] = {{"whole", R"("byteLength": 8)", 8},
                      {"a part", R"("byteOffset": 6, "byteLength": 2)", 2},
                      {"one byte too long", R"("byteLength": 9)", 0},
                      {"starts before the data", R"("byteOffset": -4, "byteLength": 8)", 0},
                      {"length that wraps", R"("byteOffset": 4, "byteLength": 9223372036854775807)", 0},
                      {"empty", "", 0}};
  support::forEachRow(rows, [](const Row& row) {
    const auto model = pv::GLB::fromBytes(container(accessorDocument(R"("count": 0)", row.view)));
    ASSERT_TRUE(model);
    EXPECT_EQ(model->imageBytes(0).size(), row.bytes);
    EXPECT_TRUE(model->imageBytes(-1).empty());
  });
}

// A triangle of bytes under a parent that doubles it; the corner numbers reach beyond it, and the nodes hang
// in a circle.
TEST(glb, flattensTheSceneAndKeepsIndicesInside) {
  const std::string json = R"({"scenes": [{"nodes": [0]}],
    "nodes": [{"scale": [2, 2, 2], "children": [1]}, {"name": "leaf", "translation": [1, 0, 0], "mesh": 0, "children": [0]}],
    "meshes": [{"primitives": [{"attributes": {"POSITION": 0}, "indices": 1}, {"mode": 0, "attributes": {"POSITION": 0}}]}],
    "bufferViews": [{}, {"byteOffset": 9}],
    "accessors": [{"bufferView": 0, "componentType": 5121, "type": "VEC3", "count": 3},
                  {"bufferView": 1, "componentType": 5121, "count": 3}]})";
  const auto model = pv::GLB::fromBytes(container(json, {0, 0, 0, 1, 0, 0, 0, 1, 0, /* corners */ 0, 1, 3}));
  ASSERT_TRUE(model);
  const std::vector<pv::GLB::Mesh> meshes = model->meshes("leaf");
  ASSERT_EQ(meshes.size(), 1u);
  EXPECT_EQ(meshes[0].indices, (std::vector<std::uint32_t>{0, 1, 0}));
  EXPECT_TRUE(model->meshes("lea").empty());
}

// Each of nine primitives names the same million vertices, for which the file has no data.
TEST(glb, aFewHundredBytesMakeNoGigabytes) {
  std::string primitives = R"({"attributes": {"POSITION": 0}})";
  for (int i = 1; i < 9; ++i) primitives += R"(, {"attributes": {"POSITION": 0}})";
  const auto model = pv::GLB::fromBytes(
      container(R"({"scenes": [{"nodes": [0]}], "nodes": [{"mesh": 0}], "meshes": [{"primitives": [)" +
                primitives + R"(]}], "accessors": [{"type": "VEC3", "count": 1000000}]})"));
  ASSERT_TRUE(model);
  EXPECT_EQ(model->meshes().size(), 2u);
}

}  // namespace
