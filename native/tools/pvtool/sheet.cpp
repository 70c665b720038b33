/*
 * Shrinks pictures to one width and sets them in rows on a white sheet, which is saved as a PNG.
 * The sheet's width is fixed at the start from the number of names; its height grows as pictures
 * arrive. A picture that cannot be loaded takes no cell and makes the result 1, though the sheet
 * is still written.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "pv/base/file.h"
#include "pv/base/image.h"
#include "shared/command.h"

// Many pictures on one, to look through at once.
namespace {

constexpr std::int32_t cellWidth = 480, gap = 8;

// Each pixel is the average of those that it covers.
pv::RgbaImage shrunk(const pv::RgbaImage& image) {
  pv::RgbaImage small;
  small.width = cellWidth;
  // The proportions stay: 1920 x 1080 becomes 480 x 270. A very wide picture still keeps one row.
  small.height = std::max(1, static_cast<std::int32_t>(std::int64_t{image.height} * cellWidth / image.width));
  // Where the source range of a small pixel begins: from 1920 to 480, pixel 3 begins at 12 and the
  // next at 16.
  const auto first = [](std::int32_t i, std::int32_t from, std::int32_t to) {
    return static_cast<std::int32_t>(std::int64_t{i} * from / to);
  };
  for (std::int32_t y = 0; y < small.height; y++) {
    const std::int32_t top = first(y, image.height, small.height);
    // At least one source row, as a picture smaller than its cell is enlarged and ranges would
    // otherwise be empty.
    const std::int32_t bottom = std::max(top + 1, first(y + 1, image.height, small.height));
    for (std::int32_t x = 0; x < small.width; x++) {
      const std::int32_t left = first(x, image.width, small.width);
      const std::int32_t right = std::max(left + 1, first(x + 1, image.width, small.width));
      std::uint32_t sums[4] = {};
      for (std::int32_t v = top; v < bottom; v++) {
        const std::uint8_t* pixel = &image.pixels[(std::size_t(v) * image.width + left) * 4];
        for (std::int32_t i = 0; i < (right - left) * 4; i++) sums[i % 4] += pixel[i];
      }
      const auto count = static_cast<std::uint32_t>((bottom - top) * (right - left));
      for (const std::uint32_t sum : sums) small.pixels.push_back(static_cast<std::uint8_t>(sum / count));
    }
  }
  return small;
}

// Columns are the square root rounded up: 5 pictures get 3 columns and a width of 8 + 3 * 488 =
// 1472.
struct Sheet {
  // columns must stay declared before width, whose initializer uses it.
  std::int32_t columns, width, height = gap;
  std::vector<std::uint8_t> pixels;

  explicit Sheet(std::size_t pictures)
      : columns(static_cast<std::int32_t>(std::ceil(std::sqrt(static_cast<double>(pictures))))),
        width(gap + columns * (cellWidth + gap)) {
    grow(gap);
  }
  void grow(std::int32_t to) {
    height = to;
    // The width never changes, so rows already filled stay in place and only new ones become
    // white.
    pixels.resize(std::size_t(width) * height * 4, 255);
  }
  // The sheet must have been grown to hold the picture first; nothing is checked here.
  void put(const pv::RgbaImage& picture, std::int32_t left, std::int32_t top) {
    for (std::int32_t y = 0; y < picture.height; y++)
      std::copy_n(&picture.pixels[std::size_t(y) * picture.width * 4], picture.width * 4,
                  &pixels[(std::size_t(top + y) * width + left) * 4]);
  }
};

}  // namespace

int sheetCommand(tools::Arguments& arguments) {
  const std::string out = arguments.next().value_or("");
  const std::vector<std::string>& names = arguments.rest();
  // Counts at least one picture, so that there is a column even without names.
  Sheet sheet(std::max<std::size_t>(1, names.size()));
  std::int32_t top = gap, column = 0;
  bool complete = !names.empty();
  for (const std::string& name : names) {
    pv::RgbaImage image;
    std::string error;
    if (!pv::loadImageFile(name, image, &error)) {
      std::fprintf(stderr, "%s: %s\n", name.c_str(), error.c_str());
      complete = false;
      continue;
    }
    const pv::RgbaImage small = shrunk(image);
    if (column == sheet.columns) {
      column = 0;
      // The sheet's height already includes the gap under the tallest picture of the row before.
      top = sheet.height;
    }
    // The larger value wins, so a low picture does not cut off a taller neighbour.
    sheet.grow(std::max(sheet.height, top + small.height + gap));
    sheet.put(small, gap + column++ * (cellWidth + gap), top);
    std::printf("%s\n", name.c_str());
  }
  if (!pv::writePng(out, sheet.width, sheet.height, sheet.pixels.data())) {
    std::fprintf(stderr, "cannot write %s\n", out.c_str());
    return 1;
  }
  return complete ? 0 : 1;
}
