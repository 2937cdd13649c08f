/*
 * Recolours pixels in place, in the order remap table, matrix, threshold, so each step sees the
 * colours that the one before it left. Channels are scaled to 0 to 1 for the matrix and back to 0
 * to 255 afterwards.
 */
#include "extras/drawing/color_matrix.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "drawing/image_attributes.h"

namespace korvo::drawing {
namespace {

ArgbColor Transform(ArgbColor color, const ColorMatrix& matrix) {
  const std::array<float, 5> input = {color.Red() / 255.0f, color.Green() / 255.0f,
                                      color.Blue() / 255.0f, color.Alpha() / 255.0f, 1};
  std::array<int, 4> output{};
  for (int column = 0; column < 4; ++column) {
    float sum = 0;
    for (int row = 0; row < 5; ++row) sum += input[row] * matrix.elements[row][column];
    // Adding 0.5 before floor rounds to the nearest step: full red times 0.5 gives 127.5, which
    // becomes 128.
    output[column] = ToInt(std::floor(sum * 255 + 0.5f));
  }
  return {output[3], output[0], output[1], output[2]};
}

}  // namespace

ColorMatrix ColorMatrix::Multiply(const ColorMatrix& a, const ColorMatrix& b) {
  ColorMatrix product;
  for (size_t i = 0; i < 5; ++i) {
    for (size_t j = 0; j < 5; ++j) {
      float sum = 0;
      // Colours are row vectors, so (v * a) * b = v * (a * b), and the left factor acts first.
      // Swapping the factors would reverse the order of effects.
      for (size_t k = 0; k < 5; ++k) sum += a.elements[i][k] * b.elements[k][j];
      product.elements[i][j] = sum;
    }
  }
  return product;
}

void ColorMatrixApplier::Apply(raster::Pixels& pixels, const ColorMatrixHolder& attributes) {
  ImageAttributesApplier::ApplyRemapTable(pixels, attributes.remapTable);
  if (attributes.Matrix()) ApplyColorMatrix(pixels, *attributes.Matrix());
  ApplyThreshold(pixels, attributes.threshold);
}

void ColorMatrixApplier::ApplyColorMatrix(raster::Pixels& pixels, const ColorMatrix& matrix) {
  if (matrix.IsIdentity()) return;
  ForEachPixel(pixels, [&](uint8_t* pixel) {
    raster::SetArgb(pixel, Transform(raster::ToArgb(pixel), matrix).argb);
  });
}

void ColorMatrixApplier::ApplyThreshold(raster::Pixels& pixels, float threshold) {
  // Written as a negation so that NaN is turned away too, along with the -1 that stands for no
  // threshold.
  if (!(threshold >= 0 && threshold <= 1)) return;
  const float level = threshold * 255;
  ForEachPixel(pixels, [&](uint8_t* pixel) {
    const ArgbColor color = raster::ToArgb(pixel);
    const int brightest = std::max({color.Red(), color.Green(), color.Blue()});
    // At a threshold of 0.5 the level is 127.5, so 128 turns white and 127 black.
    const uint32_t rgb = static_cast<float>(brightest) >= level ? 0xFFFFFF : 0;
    raster::SetArgb(pixel, (color.argb & 0xFF000000) | rgb);
  });
}

}  // namespace korvo::drawing
