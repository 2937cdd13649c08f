#include "extras/scanner/picture_preparation.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include "common/errors.h"
#include "extras/scanner/color_quantizer.h"
#include "extras/scanner/more_gray_filters.h"

namespace korvo::scanner {
namespace {

// Source pixels of one row of the result stand `step` bytes apart, from `first` on.
void CopyPixels(const uint8_t* first, ptrdiff_t step, int count, uint8_t* target) {
  for (int i = 0; i < count; ++i, first += step) std::memcpy(target + 4 * i, first, 4);
}

}  // namespace

void ScanImage::Rotate(int degrees) {
  if (degrees == 0) return;
  if (degrees != 90 && degrees != 180 && degrees != 270) {
    throw ArgumentException("An image turns by 90, 180 or 270 degrees, not by " +
                            std::to_string(degrees) + ".");
  }
  const raster::Pixels& source = pixels;
  const int width = source.Width(), height = source.Height();
  const ptrdiff_t stride = source.Stride();
  raster::Pixels turned =
      degrees == 180 ? raster::Pixels(width, height) : raster::Pixels(height, width);
  for (int y = 0; y < turned.Height(); ++y) {
    uint8_t* row = turned.Row(y);
    if (degrees == 90) CopyPixels(source.Row(height - 1) + 4 * y, -stride, height, row);
    if (degrees == 180) CopyPixels(source.Row(height - 1 - y) + 4 * (width - 1), -4, width, row);
    if (degrees == 270) CopyPixels(source.Row(0) + 4 * (width - 1 - y), stride, height, row);
  }
  pixels = std::move(turned);
  if (degrees != 180) std::swap(horizontalResolution, verticalResolution);
}

GrayImage ReadGray(const raster::Pixels& pixels, bool invert) {
  GrayImage gray(raster::MakeGray(pixels).values);
  if (invert) {
    for (uint8_t& pixel : gray.Data()) pixel = 255 - pixel;
  }
  return gray;
}

GrayImage MedianFilter(const GrayImage& image, int window) {
  const int radius = std::max(window, 1) / 2, side = 2 * radius + 1, rank = side * side / 2;
  const int width = image.Width(), height = image.Height();
  GrayImage result(width, height, kUnwritten);
  std::vector<const uint8_t*> rows(side);
  for (int y = 0; y < height; ++y) {
    for (int i = 0; i < side; ++i) rows[i] = image.Row(std::clamp(y + i - radius, 0, height - 1));
    std::array<int, 256> counts{};
    for (int x = -radius; x <= radius; ++x) {
      for (const uint8_t* row : rows) ++counts[row[std::clamp(x, 0, width - 1)]];
    }
    // `below` pixels of the window are darker than the median.
    int median = 0, below = 0;
    for (int x = 0; x < width; ++x) {
      while (below > rank) below -= counts[--median];
      while (below + counts[median] <= rank) below += counts[median++];
      result.Row(y)[x] = static_cast<uint8_t>(median);

      const int leaving = std::max(x - radius, 0), entering = std::min(x + radius + 1, width - 1);
      for (const uint8_t* row : rows) {
        --counts[row[leaving]];
        ++counts[row[entering]];
        below += (row[entering] < median) - (row[leaving] < median);
      }
    }
  }
  return result;
}

GrayImage Prepare(ScanImage image, const PictureSettings& settings) {
  image.Rotate(settings.rotation);
  if (settings.reduceColors) {
    image.pixels = ColorQuantizer::ReduceToDark(std::move(image.pixels), 5);
  }
  GrayImage gray = ReadGray(image.pixels, settings.invert);
  return settings.medianFilter ? MedianFilter(gray, settings.medianWindow) : gray;
}

GrayImage OtsuBinarizer(const GrayImage& image) { return GrayFilters::BinarizeOtsu(image); }

GrayImage LocalMeanBinarizer(const GrayImage& image) {
  return GrayFilters::LocalMeanThreshold(image, 22, 0.05f);
}

}  // namespace korvo::scanner
