/*
 * Draws a small picture pixel by pixel and encodes it as PNG on the first request; later requests
 * share those bytes.
 */
#include "drawing/image_format.h"
#include "raster/image_file.h"

namespace korvo::drawing {
namespace {

constexpr int kSide = 32;

void Put(raster::Pixels& pixels, int x, int y, uint8_t red, uint8_t green, uint8_t blue) {
  uint8_t* pixel = pixels.Row(y) + 4 * x;
  pixel[0] = red;
  pixel[1] = green;
  pixel[2] = blue;
  pixel[3] = 255;
}

// A red cross in a grey frame on white.
raster::Pixels DrawBrokenImage() {
  constexpr int kFrameStart = 8, kFrameEnd = 23, kCrossStart = 12, kCrossEnd = 19;
  raster::Pixels pixels(kSide, kSide);
  for (int y = 0; y < kSide; ++y) {
    for (int x = 0; x < kSide; ++x) Put(pixels, x, y, 255, 255, 255);
  }
  for (int i = kFrameStart; i <= kFrameEnd; ++i) {
    for (const int edge : {kFrameStart, kFrameEnd}) {
      Put(pixels, i, edge, 128, 128, 128);
      Put(pixels, edge, i, 128, 128, 128);
    }
  }
  // Both strokes are drawn row by row, two pixels wide: row 12 paints x = 12 and 13, and 19 and
  // 20. The cross thus ends at 20, inside the frame at 23.
  for (int i = kCrossStart; i <= kCrossEnd; ++i) {
    for (const int x : {i, kCrossStart + kCrossEnd - i}) {
      Put(pixels, x, i, 255, 0, 0);
      Put(pixels, x + 1, i, 255, 0, 0);
    }
  }
  return pixels;
}

}  // namespace

const std::vector<uint8_t>& ImageFormatSniffer::GetFallbackImageBytes() {
  // Initialised once, even when several threads call first together.
  static const std::vector<uint8_t> bytes = raster::EncodePng(DrawBrokenImage());
  return bytes;
}

}  // namespace korvo::drawing
