#pragma once
#include "pv/texture/prepared_texture.h"

namespace pv {

// source is an RGBA8 texture with its whole chain; format is one of the block formats. threads: 0 takes one a
// processor. Any number gives the same bytes.
void compressTexture(const PreparedTexture& source, TextureFormat format, int threads, PreparedTexture& out);

}  // namespace pv
