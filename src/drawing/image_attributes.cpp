#include "drawing/image_attributes.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "common/numbers.h"

namespace korvo::drawing {
namespace {

template <typename Change>
void ForEachPixel(raster::Pixels& pixels, Change change) {
  for (int y = 0; y < pixels.Height(); ++y) {
    uint8_t* pixel = pixels.Row(y);
    for (int x = 0; x < pixels.Width(); ++x, pixel += 4) change(pixel);
  }
}

ArgbColor Transform(ArgbColor color, const ColorMatrix& matrix) {
  const std::array<float, 5> input = {color.Red() / 255.0f, color.Green() / 255.0f,
                                      color.Blue() / 255.0f, color.Alpha() / 255.0f, 1};
  std::array<int, 4> output{};
  for (int column = 0; column < 4; ++column) {
    float sum = 0;
    for (int row = 0; row < 5; ++row) sum += input[row] * matrix.elements[row][column];
    output[column] = ToInt(std::floor(sum * 255 + 0.5f));
  }
  return {output[3], output[0], output[1], output[2]};
}

}  // namespace

void ImageAttributesApplier::Apply(raster::Pixels& pixels, const ColorMatrixHolder& attributes) {
  ApplyRemapTable(pixels, attributes.remapTable);
  if (attributes.Matrix()) ApplyColorMatrix(pixels, *attributes.Matrix());
  ApplyThreshold(pixels, attributes.threshold);
}

void ImageAttributesApplier::ApplyRemapTable(raster::Pixels& pixels,
                                             std::span<const ColorRemap> table) {
  if (table.empty()) return;
  ForEachPixel(pixels, [&](uint8_t* pixel) {
    const ArgbColor color = raster::ToArgb(pixel);
    const auto isColor = [&](const ColorRemap& pair) { return pair.from == color; };
    const auto found = std::find_if(table.begin(), table.end(), isColor);
    if (found != table.end()) raster::SetArgb(pixel, found->to.argb);
  });
}

void ImageAttributesApplier::ApplyColorMatrix(raster::Pixels& pixels, const ColorMatrix& matrix) {
  if (matrix.IsIdentity()) return;
  ForEachPixel(pixels, [&](uint8_t* pixel) {
    raster::SetArgb(pixel, Transform(raster::ToArgb(pixel), matrix).argb);
  });
}

void ImageAttributesApplier::ApplyThreshold(raster::Pixels& pixels, float threshold) {
  if (!(threshold >= 0 && threshold <= 1)) return;
  const float level = threshold * 255;
  ForEachPixel(pixels, [&](uint8_t* pixel) {
    const ArgbColor color = raster::ToArgb(pixel);
    const int brightest = std::max({color.Red(), color.Green(), color.Blue()});
    const uint32_t rgb = static_cast<float>(brightest) >= level ? 0xFFFFFF : 0;
    raster::SetArgb(pixel, (color.argb & 0xFF000000) | rgb);
  });
}

void ImageAttributesApplier::ApplyOpacity(raster::Pixels& pixels, float opacity) {
  if (!(opacity >= 0 && opacity < 1)) return;
  const int alpha = static_cast<int>(opacity * 255);
  ForEachPixel(pixels, [&](uint8_t* pixel) {
    for (int c = 0; c < 4; ++c) pixel[c] = static_cast<uint8_t>((pixel[c] * alpha + 127) / 255);
  });
}

}  // namespace korvo::drawing
