/*
 * Turns a stage's look, its forest field and its origin into the numbers the shaders get for a
 * frame. buildSceneLighting first fills in the look with a default for each missing number, then
 * lets the ground art and at last the environment write over it. That order counts: the
 * environment replaces sun and sky light and may switch off the canopy that was set up before.
 * Places are made relative to the stage's origin on the way.
 */
#include "pv/stage/lighting.h"

#include "look_values.h"
#include "pv/stage/scene.h"

namespace pv {
namespace {

constexpr float pi = 3.1415927f;

void takeGroundArt(FrameUniforms& f, const GroundArt& art, float3 origin) {
  // The second number is a place along z, so it loses the origin's z, not its y.
  f.art = {art.art.x - origin.x, art.art.y - origin.z, art.art.z, art.art.w};
  const GroundArt::Rows& rows = art.rows;
  f.artP = rows.artP;
  f.artFloor = rows.artFloor;
  f.artRock = rows.artRock;
  f.artSoil = rows.artSoil;
  f.artVerge = rows.artVerge;
  f.artCool = rows.artCool;
  f.artWarm = rows.artWarm;
  for (std::size_t i = 0; i < rows.artMean.size(); ++i) f.artMean[i] = rows.artMean[i];
}

void takeEnvironment(SceneLighting& light, const Environment& environment, float3 origin) {
  FrameUniforms& f = light.frame;
  f.sunDir = with(environment.sunDir, 0);
  f.sunColor = with(environment.sunColor, 0);
  f.hemiSky = with(environment.hemiSky, 0);
  f.hemiGround = with(environment.hemiGround, 0);
  // Has to come after the canopy and shadow values of the look, which it overrides. Just the
  // strength in shadow is replaced; the texel size beside it stays.
  if (environment.hidesForest) {
    f.canopyP.w = 0;
    f.shadow.x = environment.shadowStrength;
    light.shadowRadius = environment.shadowBox;
    light.cardShadows = false;
  }
  // The boxes are shifted in the copy, so the copy has to be made first. Their y holds a place
  // along z.
  f.e = environment.uniforms;
  for (float4* box : {&f.e.coverBox, &f.e.skyBox}) {
    box->x -= origin.x;
    box->y -= origin.z;
  }
}

}  // namespace

SceneLighting buildSceneLighting(const SceneData& stage, int shadowMapSize) {
  SceneLighting light;
  FrameUniforms& f = light.frame;
  const Json experience = stage.look["experience"], solar = stage.look["solar"];
  // Chooses a whole section, not single keys: if solar has a sun without an intensity, the default
  // of 2.5 applies and not the intensity in experience.
  const auto either = [&](const char* key) { return solar[key] ? solar[key] : experience[key]; };

  f.sunDir = {0, 1, 0, 0};
  if (const Json direction = stage.look["sunDir"]; direction.type() == Json::Object) {
    // A missing y counts as 1, so a direction with just x = 1 becomes about (0.71, 0.71, 0), and
    // an empty object points straight up.
    f.sunDir = with(
        normalize({direction["x"].numberOr(0), direction["y"].numberOr(1), direction["z"].numberOr(0)}), 0);
  }
  const Json sun = either("sun"), hemi = either("hemi"), fog = either("fog"), grade = either("grade");
  // The look's intensities are divided by pi here, once for sun and sky: the default sun of 2.5
  // becomes about 0.8.
  const float sunLight = sun["intensity"].numberOr(2.5f) / pi, skyLight = hemi["intensity"].numberOr(1) / pi;
  const float3 sky = jsonColor(hemi["sky"], {0.6f, 0.68f, 0.86f});
  f.sunColor = with(jsonColor(sun["color"], {1, 0.95f, 0.9f}) * sunLight, 0);
  f.hemiSky = with(sky * skyLight, 0);
  f.hemiGround = with(jsonColor(hemi["ground"], {0.46f, 0.38f, 0.28f}) * skyLight, 0);
  f.fog = with(jsonColor(fog["color"], {0.75f, 0.75f, 0.78f}), fog["density"].numberOr(0.00014f));

  const Json air = solar["atmosphere"], perceptual = experience["perceptual"];
  f.atmColor = with(jsonColor(air["color"], {0.7f, 0.7f, 0.78f}), air["density"].numberOr(0));
  f.atmSun = with(jsonColor(air["sunColor"], {1, 0.8f, 0.55f}), air["glow"].numberOr(0));
  f.misc.x = air["desat"].numberOr(0);
  f.misc.y = isOn(perceptual["enabled"]) ? perceptual["atmosphere"].numberOr(1) : 0;

  // Vignette and toe come from experience even where the rest of the grade comes from solar.
  const Json ownGrade = experience["grade"];
  f.grade = {grade["exposure"].numberOr(1), grade["contrast"].numberOr(1), grade["saturation"].numberOr(1),
             ownGrade["vignette"].numberOr(0)};
  f.warm = with(jsonColor(grade["warm"], {1, 1, 1}), ownGrade["toe"].numberOr(0));

  const Json meadow = experience["meadow"]["ground"], cards = solar["cards"];
  f.terrain = {meadow["tileScale"].numberOr(0.22f), 130, 750, cards["ambient"].numberOr(0.5f) * 1.2f};
  f.grassTint = with(jsonColor(meadow["tint"], {0.8f, 0.9f, 0.7f}), cards["trans"].numberOr(0.4f));
  f.grassMacro = with(jsonColor(meadow["macro"], {0.3f, 0.37f, 0.2f}), 0);
  // Uses the sky's colour without its intensity, so dimming the sky light leaves the zenith as it
  // is.
  f.skyZenith = with(sky * 0.9f, solar["sky"]["exposure"].numberOr(1));

  // The second number is the width of one shadow texel, 1/2048 for a map of 2048, so the size must
  // not be 0.
  f.shadow = {sun["shadowIntensity"].numberOr(0.7f), 1.0f / static_cast<float>(shadowMapSize), 0, 1.6f};
  const Json forest = experience["forest"];
  light.shadowRadius = experience["shadowBox"].numberOr(110);
  light.cardShadows = isOn(forest["cardShadows"]);
  light.cardShadowMinY = forest["cardShadowMinY"].numberOr(0);
  light.cardShadowGaps = forest["cardShadowGaps"].numberOr(0);

  const ForestField& field = stage.forestField;
  const Json canopy = experience["canopyLight"];
  f.canopyXf = {field.x0 - stage.origin.x, field.z0 - stage.origin.z, field.texelsPerMetre, field.pageT};
  f.canopyPg = {field.pagesAcross, field.pagesDown, field.invWidth, field.invHeight};
  // The last number is a switch: 1 if the forest field has texels and the look has a canopyLight
  // section, otherwise 0.
  f.canopyP = {canopy["sky"].numberOr(0.6f), canopy["dapple"].numberOr(1), canopy["gap"].numberOr(0.35f),
               !field.texture.texels.empty() && canopy ? 1.0f : 0.0f};
  f.canopyP2 = {canopy["glow"].numberOr(0), canopy["skyFill"].numberOr(0), field.rT, field.pageStride};

  f.origin = with(stage.origin, 0);
  if (stage.groundArt.mode != 0) takeGroundArt(f, stage.groundArt, stage.origin);
  // Stays last, because it writes over sunDir, sunColor and both hemisphere colours set above.
  if (stage.environment.present) takeEnvironment(light, stage.environment, stage.origin);
  return light;
}

}  // namespace pv
