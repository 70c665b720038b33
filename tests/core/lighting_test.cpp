#include "pv/stage/lighting.h"

#include "pv/stage/scene.h"
#include "support.h"

namespace pv {
namespace {

void expectNear(float4 value, float4 wanted) {
  EXPECT_NEAR(value.x, wanted.x, 1e-5);
  EXPECT_NEAR(value.y, wanted.y, 1e-5);
  EXPECT_NEAR(value.z, wanted.z, 1e-5);
  EXPECT_NEAR(value.w, wanted.w, 1e-5);
}

TEST(lighting, looksBecomeShaderValues) {
  struct Row {
    const char* name;
    const char* look;
    float4 FrameUniforms::*member;
    float4 wanted;
  };
  const float pi = 3.1415927f;
  const Row rows[] = {
      {"an empty look has its sun overhead", "{}", &FrameUniforms::sunDir, {0, 1, 0, 0}},
      {"and its light", "{}", &FrameUniforms::sunColor, {2.5f / pi, 2.375f / pi, 2.25f / pi, 0}},
      {"and its fog", "{}", &FrameUniforms::fog, {0.75f, 0.75f, 0.78f, 0.00014f}},
      {"and its cards", "{}", &FrameUniforms::terrain, {0.22f, 130, 750, 0.6f}},
      {"directions get length 1",
       R"({"sunDir": {"x": 3, "y": 4}})",
       &FrameUniforms::sunDir,
       {0.6f, 0.8f, 0, 0}},
      {"the solar sun hides the other one whole",
       R"({"solar": {"sun": {"intensity": 3.1415927}}, "experience": {"sun": {"color": [0, 0, 0]}}})",
       &FrameUniforms::sunColor,
       {1, 0.95f, 0.9f, 0}},
      {"no perceptual air unless it is on",
       R"({"experience": {"perceptual": {"atmosphere": 0.5}}})",
       &FrameUniforms::misc,
       {0, 0, 0, 0}},
  };
  support::forEachRow(rows, [](const Row& row) {
    SceneData stage;
    stage.look = Json::parse(row.look);
    expectNear(buildSceneLighting(stage, 2048).frame.*row.member, row.wanted);
  });
}

TEST(lighting, anEnvironmentThatHidesTheForestSwitchesItsShadowsOff) {
  SceneData stage;
  stage.origin = {1024, 0, 2048};
  stage.look = Json::parse(R"({"experience": {"forest": {"cardShadows": true}, "canopyLight": {}}})");
  stage.forestField.texture.texels = ownBytes(std::vector<std::uint8_t>(4));
  EXPECT_TRUE(buildSceneLighting(stage, 2048).cardShadows);
  EXPECT_EQ(buildSceneLighting(stage, 2048).frame.canopyP.w, 1);

  stage.environment.present = stage.environment.hidesForest = true;
  stage.environment.uniforms.coverBox = {1000, 2000, 1, 1};
  const SceneLighting light = buildSceneLighting(stage, 2048);
  EXPECT_FALSE(light.cardShadows);
  EXPECT_EQ(light.shadowRadius, 62);
  EXPECT_EQ(light.frame.canopyP.w, 0);
  expectNear(light.frame.e.coverBox, {-24, -48, 1, 1});
}

}  // namespace
}  // namespace pv
