#pragma once
#include "pv/base/image.h"
#include "pv/texture/prepared_texture.h"

namespace pv {

// Decoded pictures are multiplied by alpha as display values, but everything that averages colours works on
// light. Without this every leaf has a dark rim.
void multiplyInLight(RgbaImage& image);

enum class MipAverage { plain, light };  // light: the bytes are colours as a display shows them

// The picture (rows from the top, four bytes a pixel) with all its smaller levels. hasAlpha stays false.
void buildMips(const std::uint8_t* pixels, std::uint32_t width, std::uint32_t height, MipAverage average,
               PreparedTexture& out);

}  // namespace pv
