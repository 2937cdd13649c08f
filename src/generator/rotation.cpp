/*
 * Turns pictures clockwise about their middle and works out how large the result is. RotateImage
 * sorts the angle with QuarterTurns: multiples of 90 degrees are done by copying pixels, other
 * angles are drawn through a matrix onto a canvas of RotatedSize. Resolutions travel with the
 * picture, since rows and columns may have pixels of different length.
 */
#include "generator/rotation.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "common/numbers.h"
#include "raster/canvas.h"

namespace korvo::generator {
namespace {

// 0 to 3 quarter turns clockwise, -1 for any other angle.
int QuarterTurns(float degrees) {
  if (std::fmod(degrees, 90.0f) != 0) return -1;
  // fmod keeps the sign, so 4 is added before the last remainder: -90 gives -1, then 3, and 450
  // gives 1.
  return (static_cast<int>(std::fmod(degrees, 360.0f)) / 90 + 4) % 4;
}

uint32_t ReadPixel(const uint8_t* row, int x) {
  uint32_t pixel;
  std::memcpy(&pixel, row + x * 4, 4);
  return pixel;
}

// A quarter turn clockwise, in square tiles, so that rows and columns stay in the cache.
raster::Pixels QuarterTurn(const raster::Pixels& source) {
  constexpr int kTile = 32;
  const int width = source.Width(), height = source.Height();
  raster::Pixels turned(height, width);
  for (int tileY = 0; tileY < height; tileY += kTile) {
    for (int tileX = 0; tileX < width; tileX += kTile) {
      const int endX = std::min(tileX + kTile, width), endY = std::min(tileY + kTile, height);
      for (int x = tileX; x < endX; ++x) {
        uint8_t* target = turned.Row(x);
        for (int y = tileY; y < endY; ++y) {
          const uint32_t pixel = ReadPixel(source.Row(y), x);
          // The top row becomes the rightmost column: with a height of 3, row 0 lands in column 2.
          std::memcpy(target + (height - 1 - y) * 4, &pixel, 4);
        }
      }
    }
  }
  return turned;
}

raster::Pixels HalfTurn(const raster::Pixels& source) {
  const int width = source.Width(), height = source.Height();
  raster::Pixels turned(width, height);
  for (int y = 0; y < height; ++y) {
    const uint8_t* row = source.Row(y);
    uint8_t* target = turned.Row(height - 1 - y);
    for (int x = 0; x < width; ++x) {
      const uint32_t pixel = ReadPixel(row, x);
      std::memcpy(target + (width - 1 - x) * 4, &pixel, 4);
    }
  }
  return turned;
}

raster::Pixels Turn(const raster::Pixels& source, float degrees, float stretch) {
  const Size size = RotatedSize(source.Size(), degrees, stretch);
  raster::Pixels turned(size.width, size.height);
  raster::Canvas canvas(turned);
  AffineMatrix matrix;
  // Each step is put before the earlier ones, so a point passes them from the last to the first:
  // middle of the source to the origin, columns to the scale of rows, rotation, back to the scale
  // of columns, middle of the target.
  matrix.TranslatePrepend(size.width / 2.0f, size.height / 2.0f);
  matrix.ScalePrepend(1, stretch);
  matrix.RotatePrepend(degrees);
  matrix.ScalePrepend(1, 1 / stretch);
  matrix.TranslatePrepend(source.Width() / -2.0f, source.Height() / -2.0f);
  canvas.SetMatrix(matrix);
  const RectangleF area{0, 0, static_cast<float>(source.Width()),
                        static_cast<float>(source.Height())};
  canvas.DrawPixels(source, area, area, true);
  return turned;
}

}  // namespace

Size RotatedSize(Size size, float degrees, float stretch) {
  const int turns = QuarterTurns(degrees);
  // Quarter turns ignore `stretch`: the pixel counts are swapped as they are, and RotateImage
  // swaps the resolutions to match.
  if (turns >= 0) return turns % 2 == 0 ? size : Size{size.height, size.width};
  const double angle = degrees * std::numbers::pi / 180;
  const double cosine = std::abs(std::cos(angle)), sine = std::abs(std::sin(angle));
  // 100 by 100 pixels at 30 degrees with a stretch of 2 give 86.6 + 25, so 112 wide, and 100 +
  // 86.6, so 187 high.
  return {ToInt(std::nearbyint(size.width * cosine + size.height / stretch * sine)),
          ToInt(std::nearbyint(size.width * stretch * sine + size.height * cosine))};
}

drawing::Bitmap RotateImage(drawing::Bitmap image, float degrees) {
  const double dpiX = image.GetHorizontalResolution(), dpiY = image.GetVerticalResolution();
  switch (QuarterTurns(degrees)) {
    case 0:
      return image;
    case 1:
      return drawing::Bitmap(QuarterTurn(image.Pixels()), dpiY, dpiX);
    case 2:
      return drawing::Bitmap(HalfTurn(image.Pixels()), dpiX, dpiY);
    case 3:
      return drawing::Bitmap(HalfTurn(QuarterTurn(image.Pixels())), dpiY, dpiX);
    default:
      return drawing::Bitmap(Turn(image.Pixels(), degrees, dpiY / dpiX), dpiX, dpiY);
  }
}

}  // namespace korvo::generator
