#include "picture/riders/wardrobe.h"
#include "support.h"

namespace {

// The share of pixels that are as colourful as the model's own blue and red.
double colourful(const pv::RgbaImage& picture) {
  std::size_t count = 0;
  for (std::size_t i = 0; i < picture.pixels.size(); i += 4) {
    const auto [low, high] = std::minmax({picture.pixels[i], picture.pixels[i + 1], picture.pixels[i + 2]});
    count += high - low > 90;
  }
  return 4 * static_cast<double>(count) / static_cast<double>(picture.pixels.size());
}

TEST(plain_clothes, whoChoseNoClothesDoesNotWearTheModelsBarePicture) {
  const auto model = pv::loadRiderModel(support::programFolder() + "/assets/cyclist.glb");
  ASSERT_TRUE(model);
  int seen = 0;
  for (const pv::RiderModel::Mesh& mesh : model->meshes) {
    const pv::look::MaterialKind kind = pv::look::materialKind(mesh.material.name);
    if (kind != pv::look::MaterialKind::helmet && kind != pv::look::MaterialKind::shoes) continue;
    const std::span<const std::uint8_t> file = model->glb->imageBytes(mesh.material.image);
    pv::RgbaImage bare;
    ASSERT_TRUE(pv::decodeImage(file.data(), file.size(), bare));
    const auto worn = pvw::colouredPicture(*model->glb, mesh.material, {});
    ASSERT_TRUE(worn);
    EXPECT_GT(colourful(bare), 0.3) << mesh.material.name;
    EXPECT_LT(colourful(*worn), 0.02) << mesh.material.name;
    seen++;
  }
  EXPECT_EQ(seen, 2);
}

}  // namespace
