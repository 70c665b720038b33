/*
 * Builds the triangle meshes of a tile's chunks and decides which chunks need a new one.
 * rebuildChunks asks lodQueue for the waiting chunks, nearest first, builds them in parallel
 * batches with chunkMesh and hands each mesh to the sink until its time is up. ChunkBuilder makes
 * a chunk's surface and the skirts that hang from its four sides. The ground's colour is mixed
 * from height, slope and what grows there, by functions that take plain values and so serve
 * without a TileTerrain too.
 */
#include "pv/tiles/tile_mesh.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "ground_light.h"
#include "pv/base/parallel.h"

namespace pv::tile {
namespace {

constexpr double chunkMetres = tileSize / chunkRow;
constexpr float skirtDepth = 40;  // metres: closes the gap to a neighbour with less detail
constexpr float skirtShade = 0.6f;

float3 blend(float3 colour, float3 towards, double amount) {
  return mix(colour, towards, static_cast<float>(amount));
}

// Where the cover holds what grows on a sample.
std::size_t cellOf(int column, int row) {
  constexpr int samples = coverCell / cellSize;
  return 2 * coverIndex(std::min(column / samples, coverSize - 1), std::min(row / samples, coverSize - 1));
}

// For the view: a vertex is that much less than opaque where a wood stands.
std::uint8_t woodMark(const TileTerrain& terrain, int column, int row) {
  // An empty cover means no wood anywhere. Otherwise 1 stands for a thin wood and 2 for one whose
  // second byte is above 90; vertex takes this off the alpha.
  const std::size_t cell = cellOf(column, row);
  const Cover& cover = terrain.cover();
  if (cell + 1 >= cover.size() || !isWooded(cover[cell])) return 0;
  constexpr std::uint8_t thin = 90;
  return cover[cell + 1] > thin ? 2 : 1;
}

// The samples of a chunk that a mesh uses: with the first one of the next chunk, or there would be a gap.
std::vector<int> meshLines(int first, int step) {
  std::vector<int> lines;
  for (int at = first; at < first + chunkSamples; at += step) lines.push_back(at);
  lines.push_back(first + chunkSamples);
  return lines;
}

class ChunkBuilder {
 public:
  // Normals are measured over half a step to each side: 1 sample for a step of 2, 2 for 4 and 4
  // for 8.
  ChunkBuilder(const TileTerrain& terrain, int step) : terrain_(terrain), reach_(std::max(1, step / 2)) {}

  // Must run on an empty mesh, before any skirt: the indices are worked out from row and column as
  // if the first vertex were 0. With a width of 3, the first square has d = 4 and b = 1 and gives
  // the triangles 0, 1, 3 and 1, 4, 3, both facing up.
  void ground(const std::vector<int>& columns, const std::vector<int>& rows) {
    for (const int row : rows) {
      for (const int column : columns) vertex(column, row, 0);
    }
    const auto width = static_cast<std::uint32_t>(columns.size());
    for (std::uint32_t row = 1; row < rows.size(); ++row) {
      for (std::uint32_t column = 1; column < width; ++column) {
        const std::uint32_t d = row * width + column, b = d - width;
        mesh.triangle(b - 1, b, d - 1);
        mesh.triangle(b, d, d - 1);
      }
    }
  }

  // Hangs from one side of the chunk; at the tile's border down to its foot. Seen from both sides.
  void skirt(const std::vector<int>& columns, const std::vector<int>& rows) {
    // One of the two lists has a single entry, and that is the line the skirt runs along.
    const int line = columns.size() == 1 ? columns[0] : rows[0];
    const bool wall = line == 0 || line == gridSize - 1;
    std::uint32_t previous = 0;
    for (const int row : rows) {
      for (const int column : columns) {
        const float drawn = terrain_.drawnHeight(terrain_.heights()[gridIndex(column, row)]);
        const std::uint32_t top = vertex(column, row, 0);
        // Each sample adds two vertices, the top and right after it the one below, so previous + 1
        // and top + 1 are the lower corners. At the border the drop reaches the floor, but is
        // never less than the usual depth.
        vertex(column, row, wall ? std::max(skirtDepth, drawn - terrain_.floorHeight()) : skirtDepth);
        if (row != rows[0] || column != columns[0]) {
          mesh.triangle(previous, top, previous + 1);
          mesh.triangle(top, top + 1, previous + 1);
          mesh.triangle(previous, previous + 1, top);
          mesh.triangle(top, previous + 1, top + 1);
        }
        previous = top;
      }
    }
  }

  MeshData mesh;

 private:
  // Places outside the grid read the nearest sample on its border, which the normals and
  // heightAround rely on near the edge.
  float height(int column, int row) const {
    return terrain_
        .heights()[gridIndex(std::clamp(column, 0, gridSize - 1), std::clamp(row, 0, gridSize - 1))];
  }

  // Contour lines follow the hills, not each bump.
  float heightAround(int column, int row) const {
    // 21 samples both ways are about 30 along the diagonal, so the outer eight places lie on a
    // circle; four more lie about halfway in.
    constexpr int far = 30, aside = 21, near = 14;  // samples
    constexpr std::pair<int, int> places[] = {
        {0, 0},          {far, 0},         {-far, 0}, {0, far},   {0, -far}, {aside, aside}, {-aside, aside},
        {aside, -aside}, {-aside, -aside}, {near, 0}, {-near, 0}, {0, near}, {0, -near}};
    float sum = 0;
    for (const auto& [x, y] : places) sum += height(column + x, row + y);
    return sum / static_cast<float>(std::size(places));
  }

  // The view has the normal's upright part from the other two, and the height for contour lines in its place.
  std::uint32_t vertex(int column, int row, float drop) {
    const float run = 2.0f * cellSize * static_cast<float>(reach_);
    const float dx = (height(column + reach_, row) - height(column - reach_, row)) * viewRelief / run;
    const float dy = (height(column, row + reach_) - height(column, row - reach_)) * viewRelief / run;
    VertexColour colour = linearColour(groundColour(terrain_, column, row) * (drop > 0 ? skirtShade : 1));
    colour.alpha = static_cast<std::uint8_t>(colour.alpha - woodMark(terrain_, column, row));
    // Rows run towards negative z, so the slope along them enters with the opposite sign to the
    // one along the columns.
    const float3 normal = normalize({-dx, 1, dy});
    return mesh.add({static_cast<float>(column * cellSize), terrain_.drawnHeight(height(column, row)) - drop,
                     static_cast<float>(-row * cellSize)},
                    {normal.x, heightAround(column, row), normal.z}, colour);
  }

  const TileTerrain& terrain_;
  int reach_;
};

// Measured on the map alone: an eye above the chunk has distance 0, however high it is. Map y is
// the eye's negative z.
double distanceToChunk(int chunk, float3 eye) {
  const auto outside = [](double at, int block) {
    const double first = block * chunkMetres;
    return std::max({first - at, at - first - chunkMetres, 0.0});
  };
  return std::hypot(outside(eye.x, chunk % chunkRow), outside(-eye.z, chunk / chunkRow));
}

}  // namespace

float3 coverColour(float3 colour, const LandPreset& preset, const Cover& cover, std::size_t cell) {
  if (cell + 1 >= cover.size()) return colour;
  const bool desert = preset.isDesert();
  switch (cover[cell]) {
    case land_class::forest:
    case land_class::sparseForest: {
      const bool alpine = preset.landClass == "alpine";
      return blend(colour, alpine ? float3{0.19f, 0.31f, 0.16f} : float3{0.22f, 0.35f, 0.14f},
                   0.55 + 0.45 * cover[cell + 1] / 255);
    }
    case land_class::shrubs:
      return blend(colour, desert ? float3{0.50f, 0.48f, 0.30f} : float3{0.28f, 0.36f, 0.18f}, 0.6);
    case land_class::rock:
      return blend(colour, desert ? float3{0.62f, 0.58f, 0.50f} : float3{0.55f, 0.53f, 0.48f}, 0.6);
    default:
      return colour;
  }
}

// Each blend lies over those before it, so steep ground turns grey even where it would be nearly
// white from its height. That grey starts at a slope of 30 and is complete at 42.
float3 bareGround(const LandPreset& preset, double height, double lowest, double slope) {
  float3 colour = {0.39f, 0.51f, 0.25f};
  if (preset.isDesert()) {
    colour = float3{0.72f, 0.56f, 0.38f} * static_cast<float>(0.92 + 0.12 * std::min(height / 1200, 1.0));
  } else {
    if (preset.landClass == "alpine") colour = {0.42f, 0.51f, 0.30f};
    if (preset.landClass == "upland") colour = {0.46f, 0.48f, 0.28f};
    // Lush below, dry above: one sees how high a place is.
    colour = blend(colour, {0.76f, 0.71f, 0.50f}, 0.85 - 0.85 * std::exp((lowest - height) / 220));
    // The lower limit of 1 keeps a preset with both lines at one height from dividing by zero.
    const double bare = (height - preset.treeLine) / std::max(preset.rockLine - preset.treeLine, 1.0);
    colour = blend(colour, {0.52f, 0.50f, 0.42f}, 0.8 * std::clamp(bare, 0.0, 1.0));
    if (preset.landClass == "alpine" && height > 2300) {
      colour = blend(colour, {0.92f, 0.93f, 0.95f}, std::min((height - 2300) / 120, 1.0));
    }
  }
  return blend(colour, {0.46f, 0.44f, 0.41f}, std::clamp((slope - 30) / 12, 0.0, 1.0));
}

float3 groundColour(const TileTerrain& terrain, int column, int row) {
  const double height = terrain.heights()[gridIndex(column, row)];
  const double slope = slopeAt(terrain.heights(), column, row);
  return coverColour(bareGround(terrain.preset(), height, terrain.baseHeight(), slope), terrain.preset(),
                     terrain.cover(), cellOf(column, row));
}

MeshData chunkMesh(const TileTerrain& terrain, int chunk, int step) {
  const SampleRange range = chunkRange(chunk);
  const std::vector<int> columns = meshLines(range.column0, step), rows = meshLines(range.row0, step);
  ChunkBuilder builder(terrain, step);
  builder.ground(columns, rows);
  builder.skirt(columns, {rows.front()});
  builder.skirt(columns, {rows.back()});
  builder.skirt({columns.front()}, rows);
  builder.skirt({columns.back()}, rows);
  return std::move(builder.mesh);
}

// Near chunks want a step of 2 and far ones 8. During interaction a changed near chunk gets 4, and
// keeps it while interaction lasts, since a built step of 4 asks for 4 again; afterwards it wants
// 2 and is queued once more.
std::vector<ChunkWish> lodQueue(const TileTerrain& terrain, float3 eye) {
  std::vector<ChunkWish> queue;
  for (int chunk = 0; chunk < chunkCount; ++chunk) {
    const double distance = distanceToChunk(chunk, eye);
    const int built = terrain.builtStep(chunk);
    const bool dirty = terrain.isDirty(chunk);
    int step = 2;
    if (distance >= terrain.lodNear) {
      step = 8;
    } else if (terrain.interactive && (dirty || built == 4)) {
      step = 4;
    }
    if (step != built || dirty) queue.push_back({chunk, step, distance});
  }
  std::stable_sort(queue.begin(), queue.end(),
                   [](const ChunkWish& a, const ChunkWish& b) { return a.distance < b.distance; });
  return queue;
}

// A negative budget means 10 ms during interaction and 6 ms otherwise. At least one batch is built
// even with a budget of 0, so repeated calls get on: with 30 chunks waiting and the time gone
// after the first batch, 12 are done and returned.
int rebuildChunks(TileTerrain& terrain, float3 eye, const RebuildBudget& budget, const ChunkSink& sink) {
  const std::vector<ChunkWish> queue = lodQueue(terrain, eye);
  const double seconds = budget.seconds >= 0 ? budget.seconds : terrain.interactive ? 0.010 : 0.006;
  const std::size_t batchSize = seconds > 0.1 ? 100 : 12;  // the time is looked at between batches
  const double started = budget.clock();
  std::size_t done = 0;
  while (done < queue.size()) {
    std::vector<MeshData> meshes(std::min(batchSize, queue.size() - done));
    parallelFor(static_cast<int>(meshes.size()), [&](int i) {
      const ChunkWish& wish = queue[done + static_cast<std::size_t>(i)];
      meshes[static_cast<std::size_t>(i)] = chunkMesh(terrain, wish.chunk, wish.step);
    });
    // The sink and setBuilt are called here, after the parallel part, one by one in the order of
    // the queue. The terrain is thus only read while meshes are being built.
    for (MeshData& mesh : meshes) {
      const ChunkWish& wish = queue[done++];
      sink(wish.chunk, std::move(mesh));
      terrain.setBuilt(wish.chunk, wish.step);
    }
    if (budget.clock() - started > seconds) break;
  }
  return static_cast<int>(done);
}

}  // namespace pv::tile
