/*
 * Uploads the cobbled sectors of a stage and draws them with one pipeline, one set of uniforms and
 * two textures for all. uploadCobbles adds meshes only once the shader and both photographs are
 * there. An empty mesh list therefore tells drawCobbles that there is nothing to bind.
 */
#include "picture/layers/cobbles.h"

namespace pvw {

void uploadCobbles(const UploadTarget& target, pv::Files& files) {
  GpuWorld& world = target.world;
  const pv::SceneData& stage = *world.stage;
  if (stage.cobbleMeshes.empty()) return;
  const pv::SurfaceMaterials& m = stage.materials;
  world.cobbleDraw = {
      .a = m.cobbleParams, .b = m.cobbleEarth, .tint = m.cobbleTint, .c = m.cobbleVerge, .e = {}};
  // Checked before the photographs are loaded, since without the shader they would serve nothing.
  if (!target.pipelines.cobble) {
    target.log.warnings.push_back("cobbled roads: no cobble shader, the sectors are not drawn");
    return;
  }
  using Content = TextureStore::Content;
  using Need = TextureStore::Need;
  world.setts = {target.textures.byPath(stage, files, m.cobbleColour.path, Content::colour, Need::optional),
                 target.textures.byPath(stage, files, m.cobbleNormal.path, Content::numbers, Need::optional)};
  if (!world.setts[0] || !world.setts[1]) {
    target.log.warnings.push_back(
        "cobbled roads: the setts photographs are missing, the sectors are not drawn");
    return;
  }
  // Gives a view of the vector without copying it, so the stage's data has to outlive the call to
  // createMesh. The second argument is the number of floats per vertex: 2 for uvs makes a stride
  // of 8 bytes.
  const auto stream = [](const std::vector<float>& values, std::uint32_t floats) {
    return MeshStream{values.data(), values.size() * sizeof(float),
                      floats * static_cast<std::uint32_t>(sizeof(float))};
  };
  for (const pv::CobbleMesh& sector : stage.cobbleMeshes) {
    const MeshStream streams[] = {{sector.positions.data, sector.positions.bytes, 12},
                                  stream(sector.uvs, 2),
                                  stream(sector.normals, 3),
                                  stream(sector.surf, 1),
                                  stream(sector.colours, 3)};
    Mesh mesh;
    if (createMesh(target.log, mesh, streams, indicesOf(sector.indices), "cobble"))
      world.cobbles.push_back(std::move(mesh));
  }
}

void drawCobbles(FrameContext& frame, const GpuWorld& world) {
  // Also guards the bindings below: without a mesh, the pipeline or the setts may be null.
  if (world.cobbles.empty()) return;
  frame.commands.setPipeline(frame.pipelines->cobble);
  frame.uploadDraw(world.cobbleDraw);
  frame.setTexture(0, world.setts[0]);
  frame.setTexture(1, world.setts[1]);
  for (const Mesh& mesh : world.cobbles) frame.drawMesh(mesh);
}

}  // namespace pvw
