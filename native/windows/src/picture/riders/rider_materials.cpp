#include <algorithm>

#include "picture/models.h"
#include "picture/riders/rider_gpu.h"
#include "pv/base/file.h"

namespace pvw {
namespace {

using pv::look::MaterialKind;

platform::gpu::Texture recoloured(TextureStore& textures, RiderGpu& rider, const pv::GLB::Material& material,
                                  const pv::RenderLook& look) {
  RiderGpu::Recoloured& kept = rider.recoloured[material.image];
  const std::string key = pv::look::lookTextureKey(pv::look::materialKind(material.name), look);
  if (kept.texture && kept.key == key) return kept.texture;
  const auto picture = colouredPicture(*rider.model->glb, material, look);
  if (!picture) return nullptr;
  kept = {key, textures.create("#kc/" + std::to_string(material.image), *picture)};
  return kept.texture;
}

pv::float4 baseColour(const pv::GLB::Material& material, const pv::RenderLook& look) {
  if (look.skin < 0 || (material.name != "Std_Nails" && material.name != "female")) return material.baseColor;
  const pv::float3 tint = pv::look::skinTint(look);
  const pv::float4 c = material.baseColor;
  return {std::min(1.0f, c.x * tint.x), std::min(1.0f, c.y * tint.y), std::min(1.0f, c.z * tint.z), 1};
}

}  // namespace

std::optional<SkinnedPart> makeHair(RenderLog& log, TextureStore& textures, const RiderGpu& rider,
                                    std::int32_t number) {
  const std::string style(pv::look::hairStyleAsset(number));
  if (style.empty()) return std::nullopt;
  const std::string path = pv::joinPath(rider.folder, "hair", style + ".glb");
  const auto hair = rider.model->makeHeadAttachment(path);
  if (!hair) {
    log.warnings.push_back("hair not loaded: " + path);
    return std::nullopt;
  }
  SkinnedPart part;
  static_cast<GpuPrimitive&>(part) =
      uploadPrimitive(log, textures, *hair->glb,
                      {std::as_bytes(std::span(hair->vertices)), hair->indices, hair->material, "hair"});
  if (!part.vertices || !part.texture) {
    log.warnings.push_back("hair not drawn: " + style + " (buffers, texture or the helmet's joint)");
    return std::nullopt;
  }
  part.firstJoint = static_cast<std::uint32_t>(hair->paletteBase);
  part.hair = true;
  return part;
}

void refreshRiderMaterials(RenderLog& log, TextureStore& textures, RiderGpu& rider,
                           const pv::RenderLook& look, const platform::gpu::Texture& cloth, GpuWorld& world) {
  if (!rider.model) return;
  world.rider = rider.ownParts;  // the hair goes
  bool dressed = false;
  for (std::size_t i = 0; i < world.rider.size(); ++i) {
    const pv::GLB::Material& material = rider.model->meshes[i].material;
    SkinnedPart& part = world.rider[i];
    part.hidden = !part.vertices || (!look.darkLenses && material.name == "glass");
    const float opacity = part.baseColour.w;
    part.baseColour = baseColour(material, look);
    part.baseColour.w = opacity;
    if (cloth && !dressed && isCloth(rider.model->meshes[i])) {
      dressed = true;
      part = rider.clothPart;
      part.texture = cloth;
      continue;
    }
    const MaterialKind kind = pv::look::materialKind(material.name);
    if (material.image < 0 || !pv::look::lookNeedsTexture(kind, look)) continue;
    const auto texture = recoloured(textures, rider, material, look);
    if (texture) part.texture = texture;
  }
  if (std::optional<SkinnedPart> hair = makeHair(log, textures, rider, look.hairStyle)) {
    const pv::float3 colour = pv::look::hairShaderColour(look);
    hair->baseColour = {colour.x, colour.y, colour.z, 1};
    world.rider.push_back(std::move(*hair));
  }
}

}  // namespace pvw
