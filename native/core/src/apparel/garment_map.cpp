#include "pv/apparel/garment_map.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace pv::apparel {
namespace {

struct Shape {
  const char* file;
  GarmentImage GarmentMap::*image;
  std::int32_t channels, bytesPerChannel;
};
constexpr Shape shapes[] = {{"regions.pvt", &GarmentMap::regions, 1, 1},
                            {"coords.pvt", &GarmentMap::coords, 4, 2},
                            {"material.pvt", &GarmentMap::material, 4, 1},
                            {"detail.pvt", &GarmentMap::detail, 4, 1}};

bool loadImage(const std::string& folder, const Shape& shape, GarmentMap& map) {
  Bytes file;
  GarmentImage& image = map.*shape.image;
  return readFile(joinPath(folder, shape.file), file) && readGarmentImage(file, image) &&
         image.channels == shape.channels && image.bytesPerChannel == shape.bytesPerChannel;
}

float metresOf(const JsonValue& document, const char* group, const char* key, float standard) {
  const JsonValue* const members = findMember(document, group);
  const JsonValue* const value = members ? findMember(*members, key) : nullptr;
  if (!value) return standard;
  if (const auto* whole = value->as<std::int64_t>()) return static_cast<float>(*whole);
  const auto* const real = value->as<double>();
  return real ? static_cast<float>(*real) : standard;
}

std::uint8_t toByte(double share) {
  return static_cast<std::uint8_t>(255 * std::clamp(share, 0.0, 1.0));
}

// What the cloth shader reads for each panel.
void fillPanelLut(GarmentMap& map) {
  const GarmentManifest& manifest = map.manifest;
  const auto painted = std::find_if(manifest.regions.begin(), manifest.regions.end(),
                                    [](const GarmentRegion& region) { return region.via == "map"; });
  const GarmentRegion plain, &standIn = painted == manifest.regions.end() ? plain : *painted;
  const std::vector<std::string>& layers = map.detailLayers;
  for (std::size_t i = 0; i < manifest.panels.size(); ++i) {
    const GarmentRegion* const named = manifest.findRegion(manifest.panels[i]);
    const GarmentRegion& region = named ? *named : standIn;
    const auto layer = std::find(layers.begin(), layers.end(), region.fabric);
    const auto index = layer == layers.end() ? 0 : layer - layers.begin();
    map.panelLut[i] = {static_cast<std::uint8_t>(index), toByte(region.rough), toByte(region.sheen),
                       static_cast<std::uint8_t>(i)};
  }
}

// Points that are drawn at one place, however often the model holds them.
using Place = std::tuple<long, long, long>;
Place placeOf(float3 p) {
  const auto steps = [](float metres) { return std::lround(metres * coordinateSteps); };
  return {steps(p.x), steps(p.y), steps(p.z)};
}

}  // namespace

std::unique_ptr<GarmentMap> loadGarmentMap(const std::string& folder, std::string& error) {
  const auto fail = [&](const std::string& reason) {
    error = reason;
    return nullptr;
  };
  Bytes text;
  if (!readFile(joinPath(folder, "garment-map.json"), text)) return fail("no garment-map.json in " + folder);
  const std::optional<JsonValue> document =
      parseJson({reinterpret_cast<const char*>(text.data()), text.size()});
  if (!document) return fail("garment-map.json is not JSON");
  std::optional<GarmentManifest> manifest = readGarmentManifest(*document);
  if (!manifest) return fail("garment-map.json is not an pelvantir-garment-map/1");
  auto map = std::make_unique<GarmentMap>();
  map->manifest = std::move(*manifest);
  if (map->manifest.panels.size() > GarmentMap::mostPanels) return fail("more than 32 panels");
  map->metresAcross = metresOf(*document, "atlas", "metresAcross", map->metresAcross);
  map->tileMetres = metresOf(*document, "detail", "tileMetres", map->tileMetres);
  for (const Shape& shape : shapes)
    if (!loadImage(folder, shape, *map)) return fail(shape.file);
  Bytes uv;
  if (readFile(joinPath(folder, "cloth-uv.bin"), uv)) map->clothUv = readClothUv(uv);
  if (map->clothUv.empty()) return fail("cloth-uv.bin");
  if (const JsonValue* detail = findMember(*document, "detail"))
    map->detailLayers = stringList(findMember(*detail, "layers"));
  fillPanelLut(*map);
  return map;
}

bool buildClothMesh(const std::vector<RiderModel::SkinnedVertex>& from, const std::vector<UvPoint>& uv,
                    std::vector<RiderModel::SkinnedVertex>& vertices, std::vector<std::uint32_t>& indices) {
  vertices.clear();
  indices.clear();
  const auto known = [&](const UvPoint& point) { return point.vertex < from.size(); };
  if (uv.empty() || !std::all_of(uv.begin(), uv.end(), known)) return false;

  std::map<Place, float3> normals;
  for (const UvPoint& point : uv) normals[placeOf(from[point.vertex].position)] += from[point.vertex].normal;
  std::map<std::tuple<std::uint32_t, float, float>, std::uint32_t> made;
  indices.reserve(uv.size());
  for (const UvPoint& point : uv) {
    const auto [at, isNew] =
        made.try_emplace({point.vertex, point.u, point.v}, static_cast<std::uint32_t>(vertices.size()));
    indices.push_back(at->second);
    if (!isNew) continue;
    RiderModel::SkinnedVertex& vertex = vertices.emplace_back(from[point.vertex]);
    vertex.uv = {point.u, point.v};
    const float3 sum = normals[placeOf(vertex.position)];
    if (length(sum) > 1e-4f) vertex.normal = normalize(sum);
  }
  return true;
}

}  // namespace pv::apparel
