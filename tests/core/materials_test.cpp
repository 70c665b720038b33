#include "small_package.h"
#include "support.h"

namespace {

TEST(materials, aLookChoosesThem) {
  const support::TemporaryHome home;
  const support::SmallContent content(home.path());
  struct Row {
    const char* name;
    const char* look;
    const char* asphalt;
    float texelScale;  // eighths of a metre of road to widths of the photograph
    const char* panorama;
  };
  const char* plain = "/textures/road/asphalt_diff.jpg";
  const Row rows[] = {
      {"an empty look", "{}", plain, 3, ""},
      {"a photograph that only says its size",
       R"({"constants": {"asphaltPhotos": {"new": {"tileM": 4}}}, "experience": {"road": {"asphalt": {"photo": "new"}}}})",
       plain, 2, ""},
      {"one without a size",
       R"({"constants": {"asphaltPhotos": {"new": {"tileM": 0, "diff": "/new.jpg"}}},
           "experience": {"road": {"asphalt": {"photo": "new"}}}})",
       "/new.jpg", 3, ""},
      {"a sky", R"({"experience": {"hdri": {"file": "/sky.hdr"}}})", plain, 3, "/sky.hdr"},
      {"a sky of another kind",
       R"({"solar": {"sky": {"hdri": "/sky.HDR"}}, "experience": {"hdri": {"file": "/sky.hdr"}}})", plain, 3,
       ""},
  };
  support::forEachRow(rows, [&](const Row& row) {
    const pv::SurfaceMaterials materials = content.build(tools::PackWriter().open(), row.look)->materials;
    EXPECT_EQ(materials.asphaltColour.path, row.asphalt);
    EXPECT_FLOAT_EQ(materials.asphaltTexelScale, row.texelScale);
    EXPECT_EQ(materials.skyPanorama.value_or(""), row.panorama);
  });
}

}  // namespace
