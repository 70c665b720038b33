#pragma once
#include "pv/base/image.h"
#include "pv/tiles/tile_doc.h"

namespace pv::tile {

// A small picture of a tile as a raised block, drawn without the graphics card. Without heights it shows the bare
// ground that the document's tile began with. A size below 1 gives no picture.
RgbaImage renderPreview(const TileDoc& doc, const Heights* heights, int width, int height);

}  // namespace pv::tile
