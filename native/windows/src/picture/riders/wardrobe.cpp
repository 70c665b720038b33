#include "picture/riders/wardrobe.h"

#include <algorithm>
#include <utility>

#include "picture/riders/kit_lettering.h"
#include "pv/apparel/compose.h"
#include "pv/base/file.h"

namespace pvw {

using platform::gpu::Format;
using platform::gpu::Levels;
using platform::gpu::Texture;
using pv::apparel::GarmentImage;

namespace {

// What several kits show alike: the cloth of one club, helmets of one colour. The kits hold it.
class SharedTextures {
 public:
  template <typename Make>
  Texture get(const std::string& key, const Make& make) {
    {
      const std::lock_guard lock(mutex_);
      if (Texture known = textures_[key].lock()) return known;
    }
    Texture made = make();
    const std::lock_guard lock(mutex_);
    textures_[key] = made;
    return made;
  }

 private:
  std::mutex mutex_;
  std::map<std::string, std::weak_ptr<const platform::gpu::TextureInfo>> textures_;
};

}  // namespace

struct Wardrobe::Measures {
  std::string folder;
  platform::gpu::Device gpu;
  std::shared_ptr<const pv::GLB> model;
  std::vector<pv::GLB::Material> materials;
  std::unique_ptr<const pv::apparel::GarmentMap> map;  // null: colours only
  std::shared_ptr<const ClothSurface> surface;
  std::unique_ptr<SharedTextures> shared = std::make_unique<SharedTextures>();
};

namespace {

Texture makeTexture(platform::gpu::Device gpu, const std::string& name, const std::uint8_t* texels, int width,
                    int height, Format format, Levels levels, int layers = 1) {
  std::vector<platform::gpu::Pixels> pixels;
  const std::size_t layerBytes =
      platform::gpu::rowBytes(format, static_cast<std::uint32_t>(width)) * static_cast<std::size_t>(height);
  for (int i = 0; i < layers; ++i) pixels.push_back({texels + layerBytes * static_cast<std::size_t>(i)});
  platform::gpu::TextureDesc desc;
  desc.name = name;
  desc.width = static_cast<std::uint32_t>(width);
  desc.height = static_cast<std::uint32_t>(height);
  desc.layers = static_cast<std::uint32_t>(layers);
  desc.format = format;
  desc.levels = levels;
  desc.pixels = pixels;
  Texture texture;
  return gpu.makeTexture(desc, texture) == 0 ? texture : nullptr;
}

Texture makeTexture(const platform::gpu::Device& gpu, const std::string& name, const GarmentImage& image,
                    Levels levels) {
  return makeTexture(gpu, name, image.bytes.data(), image.width, image.height,
                     image.channels == 1 ? Format::r8 : Format::rgba8, levels, image.layers);
}

std::shared_ptr<const ClothSurface> makeSurface(const platform::gpu::Device& gpu,
                                                const pv::apparel::GarmentMap& map) {
  auto surface = std::make_shared<ClothSurface>();
  surface->panels = makeTexture(gpu, "garment panels", map.regions, Levels::one);
  surface->material = makeTexture(gpu, "garment seams", map.material, Levels::generated);
  surface->fabrics = makeTexture(gpu, "fabrics", map.detail, Levels::generated);
  surface->panelTable = makeTexture(gpu, "fabric of panels", map.panelLut[0].data(),
                                    static_cast<int>(map.panelLut.size()), 1, Format::rgba8, Levels::one);
  surface->metresAcross = map.metresAcross;
  surface->tileMetres = map.tileMetres;
  if (!surface->panels || !surface->material || !surface->fabrics || !surface->panelTable) return nullptr;
  return surface;
}

// Of what the garments' atlas shows of a kit.
std::string clothKey(const KitOrder& order) {
  pv::apparel::KitDesign cloth = order.design;
  for (const char* const other : {"helmet", "shoes", "bike"}) cloth.colours.erase(other);
  return pv::apparel::kitKey(cloth) + "|" + std::to_string(order.skin) + "|" +
         std::to_string(order.atlasSize);
}

std::string keyOf(const KitOrder& order) {
  return pv::apparel::kitKey(order.design) + "|" + std::to_string(order.skin) + "|" +
         std::to_string(order.atlasSize) + (order.wholeModel ? "|all" : "");
}

}  // namespace

bool isCloth(const pv::RiderModel::Mesh& mesh) {
  return mesh.material.name == "cloth";
}

pv::RenderLook dressedLook(const pv::RenderLook& look, const pv::apparel::KitDesign& design, bool hasAtlas) {
  const std::vector<std::int32_t> colours = pv::apparel::legacyColours(design);
  pv::RenderLook dressed = look;
  dressed.jersey = hasAtlas ? -1 : colours[0];
  dressed.bibs = hasAtlas ? -1 : colours[1];
  dressed.helmet = colours[2];
  dressed.bike = colours[3];
  dressed.shoes = colours[4];
  return dressed;
}

std::optional<pv::RgbaImage> colouredPicture(const pv::GLB& model, const pv::GLB::Material& material,
                                             const pv::RenderLook& look) {
  const std::span<const std::uint8_t> encoded = model.imageBytes(material.image);
  pv::RgbaImage picture;
  if (!pv::decodeImage(encoded.data(), encoded.size(), picture)) return std::nullopt;
  constexpr std::int32_t black = 0x17181A, white = 0xE9E9E6;
  pv::RenderLook worn = look;
  if (worn.bibs < 0) worn.bibs = black;
  if (worn.helmet < 0) worn.helmet = white;
  if (worn.shoes < 0) worn.shoes = white;
  pv::look::recolourTexture(picture.pixels, picture.width, picture.height,
                            pv::look::materialKind(material.name), worn);
  return picture;
}

namespace {

Texture paintCloth(const platform::gpu::Device& gpu, const pv::apparel::GarmentMap& map, bool fabric,
                   const KitOrder& order, const std::string& name, std::string& warning) {
  const pv::apparel::ResolvedKit kit = map.manifest.resolve(order.design);
  std::vector<std::string> lines;
  for (const pv::apparel::ResolvedKit::Mark& mark : kit.marks) lines.push_back(mark.text);
  pv::apparel::TextAtlas texts;
  if (!lines.empty() && !rasteriseLettering(lines, texts)) {
    texts = {};
    warning = "kit designs: there is no face for the lettering; the design is worn without it";
  }
  using Options = pv::apparel::ComposeOptions;
  Options options = {.size = order.atlasSize};
  if (order.skin >= 0) options.skin = pv::look::channelsOf(order.skin);
  // As the arm beside it, which fleshTone in models.hlsl makes warmer.
  options.skin = options.skin * pv::float3{0.95f, 0.9f, 0.86f};
  options.shade = fabric ? 0.0f : 0.5f;
  options.alpha = fabric ? Options::Alpha::print : Options::Alpha::opaque;
  const std::vector<std::uint8_t> pixels = composeApparel(map, kit, texts, options);
  return makeTexture(gpu, name, pixels.data(), options.size, options.size, Format::rgba8Srgb,
                     Levels::generated);
}

void recolourModel(const platform::gpu::Device& gpu, const pv::GLB& model,
                   const std::vector<pv::GLB::Material>& materials, const KitOrder& order,
                   SharedTextures& shared, KitTextures& kit) {
  const pv::RenderLook look = dressedLook({}, order.design, kit.cloth != nullptr);
  for (const pv::GLB::Material& material : materials) {
    const pv::look::MaterialKind kind = pv::look::materialKind(material.name);
    if (material.image < 0 || kit.recoloured.contains(material.image) ||
        !pv::look::lookNeedsTexture(kind, look)) {
      continue;
    }
    const std::string name = pv::look::lookTextureKey(kind, look) + "|" + std::to_string(material.image);
    const Texture made = shared.get(name, [&]() -> Texture {
      const auto picture = colouredPicture(model, material, look);
      return picture ? makeTexture(gpu, name, picture->pixels.data(), picture->width, picture->height,
                                   Format::rgba8Srgb, Levels::generated)
                     : nullptr;
    });
    if (made) kit.recoloured[material.image] = made;
  }
}

}  // namespace

Wardrobe::Wardrobe() = default;
Wardrobe::~Wardrobe() = default;

std::shared_ptr<const Wardrobe::Measures> Wardrobe::measures() const {
  const std::lock_guard lock(mutex_);
  return measures_;
}

std::string Wardrobe::open(const platform::gpu::Device& gpu, const pv::RiderModel& model,
                           const std::string& folder) {
  {
    const std::lock_guard lock(mutex_);
    if (measures_ && measures_->folder == folder) return lastError_;
  }
  auto made = std::make_shared<Measures>();
  made->folder = folder;
  made->gpu = gpu;
  made->model = model.glb;
  for (const pv::RiderModel::Mesh& mesh : model.meshes) made->materials.push_back(mesh.material);
  std::string error;
  made->map = pv::apparel::loadGarmentMap(pv::joinPath(folder, "apparel"), error);
  if (made->map) made->surface = makeSurface(gpu, *made->map);
  const std::lock_guard lock(mutex_);
  measures_ = std::move(made);
  kits_.clear();
  return lastError_ = error;
}

SkinnedPart Wardrobe::clothPart(const std::vector<pv::RiderModel::Mesh>& meshes, std::size_t level) const {
  SkinnedPart part;
  const std::shared_ptr<const Measures> from = measures();
  const auto mesh = std::find_if(meshes.begin(), meshes.end(), isCloth);
  std::vector<pv::RiderModel::SkinnedVertex> vertices;
  std::vector<std::uint32_t> indices;
  if (!from || !from->map || level >= from->map->clothUv.size() || mesh == meshes.end() ||
      !buildClothMesh(mesh->vertices, from->map->clothUv[level], vertices, indices)) {
    return part;
  }
  platform::gpu::Device gpu = from->gpu;
  using platform::gpu::BufferUse;
  if (gpu.makeBuffer({.name = "cloth vertices", .contents = platform::gpu::bytesOf(vertices)},
                     part.vertices) != 0 ||
      gpu.makeBuffer(
          {.name = "cloth indices", .use = BufferUse::indices32, .contents = platform::gpu::bytesOf(indices)},
          part.indices) != 0) {
    return {};
  }
  part.indexCount = static_cast<std::uint32_t>(indices.size());
  part.firstJoint = static_cast<std::uint32_t>(mesh->paletteBase);
  part.onAtlas = true;
  part.cloth = from->surface;
  return part;
}

KitPtr Wardrobe::find(const KitOrder& order) {
  const std::string key = keyOf(order);
  {
    const std::lock_guard lock(mutex_);
    const auto [at, isNew] = kits_.try_emplace(key);
    if (!isNew) return at->second.kit;
  }
  painter_.post([this, order] { paint(order); });
  return nullptr;
}

KitPtr Wardrobe::paint(const KitOrder& order) {
  const std::string key = keyOf(order);
  std::shared_ptr<const Measures> from;
  {
    const std::lock_guard lock(mutex_);
    const auto found = kits_.find(key);
    if (found != kits_.end() && found->second.kit) return found->second.kit;
    from = measures_;
  }
  auto kit = std::make_shared<KitTextures>();
  if (from) {
    if (from->map) {
      const std::string name = "kit " + clothKey(order);
      kit->cloth = from->shared->get(name, [&] {
        return paintCloth(from->gpu, *from->map, from->surface != nullptr, order, name, kit->warning);
      });
    }
    if (order.wholeModel) recolourModel(from->gpu, *from->model, from->materials, order, *from->shared, *kit);
  }
  return keep(key, std::move(kit));
}

// Of the kits that nobody holds the newest stay: their riders are about to take them, or come back.
KitPtr Wardrobe::keep(const std::string& key, KitPtr kit) {
  constexpr std::size_t mostUnused = 16;
  const std::lock_guard lock(mutex_);
  kits_[key] = {kit, ++lastNumber_};
  std::vector<std::pair<std::uint64_t, std::string>> unused;
  for (const auto& [name, kept] : kits_)
    if (kept.kit && kept.kit.use_count() == 1) unused.emplace_back(kept.number, name);
  if (unused.size() > mostUnused) kits_.erase(std::min_element(unused.begin(), unused.end())->second);
  return kit;
}

}  // namespace pvw
