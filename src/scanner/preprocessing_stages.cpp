/*
 * Turns the context's colour image into a grey one, and smooths or binarizes grey images. The
 * stages meet only in the context: ColorReduceStage rewrites the colour image, PixelReaderStage
 * turns that into the grey image and empties it, and MedianFilterStage replaces the grey image.
 * Colours must therefore be reduced before pixels are read, and the median comes after both.
 */
#include "scanner/preprocessing_stages.h"

#include <algorithm>
#include <array>
#include <vector>

#include "scanner/context/scan_context.h"
#include "scanner/imaging/color_quantizer.h"
#include "scanner/imaging/gray_filters.h"

namespace korvo::scanner {

void ColorReduceStage::Process(ScanContext& context) {
  raster::Pixels& pixels = context.Image().pixels;
  pixels = ColorQuantizer::ReduceToDark(std::move(pixels), 5);
}

GrayImage PixelReaderStage::Read(const raster::Pixels& pixels, bool invert) {
  GrayImage gray(raster::MakeGray(pixels).values);
  if (invert) {
    for (uint8_t& pixel : gray.Data()) pixel = 255 - pixel;
  }
  return gray;
}

GrayImage MedianFilterStage::Filter(const GrayImage& image, int window) {
  // An even window grows to the next odd side, and one below 1 counts as 1. For 4 the radius is 2,
  // the side 5 and the rank 12: the middle of 25 sorted values, counted from 0.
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
    // The median starts from that of the pixel before and moves until below <= rank < below +
    // counts[median].
    for (int x = 0; x < width; ++x) {
      while (below > rank) below -= counts[--median];
      while (below + counts[median] <= rank) below += counts[median++];
      result.Row(y)[x] = static_cast<uint8_t>(median);

      // Clamped like the first window, so that a repeated edge column leaves as often as it was
      // counted.
      const int leaving = std::max(x - radius, 0), entering = std::min(x + radius + 1, width - 1);
      for (const uint8_t* row : rows) {
        --counts[row[leaving]];
        ++counts[row[entering]];
        // Compares with the old median, which `below` still belongs to.
        below += (row[entering] < median) - (row[leaving] < median);
      }
    }
  }
  return result;
}

void PixelReaderStage::Process(ScanContext& context) {
  raster::Pixels& pixels = context.Image().pixels;
  if (pixels.IsEmpty()) return;
  context.SetGray(Read(pixels, context.Settings().invert));
  pixels = {};
}

void MedianFilterStage::Process(ScanContext& context) {
  context.SetGray(Filter(context.Gray(), context.Settings().medianWindow));
}

GrayImage OtsuBinarizer(const GrayImage& image) { return GrayFilters::BinarizeOtsu(image); }

GrayImage LocalMeanBinarizer(const GrayImage& image) {
  return GrayFilters::LocalMeanThreshold(image, 22, 0.05f);
}

}  // namespace korvo::scanner
