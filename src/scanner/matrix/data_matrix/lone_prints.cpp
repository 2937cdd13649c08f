#include "scanner/matrix/data_matrix/lone_prints.h"

#include <algorithm>
#include <cstdint>

#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/imaging/window_sums.h"
#include "scanner/shapes/patterned_areas.h"

namespace korvo::scanner::LonePrints {
namespace {

constexpr int kBlock = GrayFilters::BlockContrast::kBlock;

// Whether an area is neither too large nor too long, and patterned as far as a turned square fills
// it.
bool MayBeSymbol(const GrayImage& calm, const Rectangle& area) {
  constexpr int kMostBlocks = 24;                              // a side
  constexpr float kMostRatio = 2.5f, kLeastPatterned = 0.45f;  // by empty
  const int right = (area.Right() + kBlock - 1) / kBlock;
  const int bottom = (area.Bottom() + kBlock - 1) / kBlock;
  const int left = area.x / kBlock, top = area.y / kBlock;
  // Without the blocks around it.
  const int width = right - left - 2, height = bottom - top - 2;
  const auto [shorter, longer] = std::minmax(width, height);
  if (longer > kMostBlocks || longer > kMostRatio * shorter) return false;
  int64_t patterned = 0;
  for (int y = top; y < bottom; ++y) {
    patterned += std::count(calm.Row(y) + left, calm.Row(y) + right, 0);
  }
  return patterned >= kLeastPatterned * width * height;
}

// Whether nearly all pixels of a block have one colour.
bool IsPlain(const GrayImage& binary, int x, int y) {
  constexpr int kMostOthers = 6;  // pixels of 64
  int light = 0;
  for (int i = 0; i < kBlock; ++i) {
    const uint8_t* row = binary.Row(y + i) + x;
    light += static_cast<int>(std::count(row, row + kBlock, 255));
  }
  return std::min(light, kBlock * kBlock - light) <= kMostOthers;
}

// Whether an area shows a pattern in places where the black and white picture shows none.
bool HidesPrint(const GrayImage& calm, const GrayImage& binary, const Rectangle& area) {
  const int right = std::min(area.Right(), binary.Width()) - kBlock;
  const int bottom = std::min(area.Bottom(), binary.Height()) - kBlock;
  for (int y = area.y; y <= bottom; y += kBlock) {
    const uint8_t* blocks = calm.Row(y / kBlock);
    for (int x = area.x; x <= right; x += kBlock) {
      if (blocks[x / kBlock] == 0 && IsPlain(binary, x, y)) return true;
    }
  }
  return false;
}

KORVO_VECTORIZED void CompareWithMeans(const uint8_t* row, const float* sums, const float* areas,
                                       uint8_t* result, int width) {
  constexpr float kPaper = 0.975f;  // of the mean, at least
  InBlocks(width, [&](size_t first, auto count) {
    uint8_t block[kVectorizedBlock];
    for (size_t i = 0; i < count; ++i) {
      const size_t x = first + i;
      const int32_t isLight = row[x] * areas[x] > kPaper * sums[x];
      block[i] = static_cast<uint8_t>(-isLight);
    }
    std::copy_n(block, count, result + first);
  });
}

}  // namespace

std::vector<Rectangle> FindAreas(const ImageView& view, bool ofAnySize) {
  std::vector<Rectangle> areas = FindPatternedAreas(view.Contrast(), view.Image().Size());
  if (areas.empty()) return areas;
  const GrayImage calm = FindPatternedBlocks(view.Contrast().Blocks());
  std::erase_if(areas, [&](const Rectangle& area) {
    if (!ofAnySize) return !MayBeSymbol(calm, area);
    return !HidesPrint(calm, view.Threshold(), area);
  });
  // At their edges they are paler still.
  constexpr int kMore = 2 * kBlock;
  for (Rectangle& area : areas) {
    area = GrayImageOps::ClampRect(view.Image(), {area.x - kMore, area.y - kMore,
                                                  area.width + 2 * kMore, area.height + 2 * kMore});
  }
  return areas;
}

GrayImage Threshold(const GrayImage& image, const Rectangle& area, int reach) {
  WorkLimit::Count(int64_t{area.width} * area.height);
  // Noise would tear solid edges.
  const GrayImage part = GrayImageOps::BoxMean(GrayImageOps::Crop(image, area), 1);
  GrayImage result(part.Width(), part.Height(), kUnwritten);
  WindowSums around(part, reach);
  for (int y = 0; y < part.Height(); ++y) {
    around.MoveToNextRow();
    CompareWithMeans(part.Row(y), around.Sums(), around.Areas(), result.Row(y), part.Width());
  }
  return result;
}

}  // namespace korvo::scanner::LonePrints
