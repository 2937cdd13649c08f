#include "extras/scanner/shape_analyzer.h"

#include <algorithm>

#include "extras/scanner/bar_grouping.h"

namespace korvo::scanner {
namespace {

// Light columns from one side on, `start` of them taken for granted.
int CountLightColumns(const GrayImage& strip, bool fromRight, int start) {
  int count = start;
  for (; count < strip.Width(); ++count) {
    const int x = fromRight ? strip.Width() - 1 - count : count;
    for (int y = 0; y < strip.Height(); ++y) {
      if (strip.Row(y)[x] == 0) return count;
    }
  }
  return count;
}

// One pixel more on both sides, where the image has them.
OrientedBox Widen(OrientedBox box, const GrayImage& image) {
  OrientedBox wide = box;
  wide.acrossMin -= 1;
  wide.acrossMax += 1;
  const bool fits = std::ranges::all_of(wide.Corners(), [&](Point p) {
    return p.x >= 0 && p.y >= 0 && p.x <= image.Width() && p.y <= image.Height();
  });
  return fits ? wide : box;
}

}  // namespace

ShapeAnalyzer::ShapeAnalyzer(const GrayImage& image, const GrayImage& mask)
    : components_(FindComponents(image)) {
  std::vector<BarGroup> groups = BarGrouping::Run(components_, image);
  std::ranges::stable_sort(groups, std::greater<>(), &BarGroup::gapRuns);
  // Groups overlap at worst; nobody reads them all if they do so again and again.
  size_t pixelsLeft = 8 * image.Data().size();
  for (const BarGroup& group : groups) {
    Shape shape{Widen(group.box, image), group.gapRuns, group.meanDensity, group.meanDominance, {}};
    shape.crop = shape.box.Crop(mask, 1, 255);
    if (shape.crop.Data().size() > pixelsLeft) break;
    pixelsLeft -= shape.crop.Data().size();
    if (!shape.crop.IsEmpty()) shapes_.push_back(std::move(shape));
  }
}

QuietZonePadding QuietZoneMeter::Measure(const OrientedBox& box, const GrayImage& image) {
  constexpr int kStart = 3;
  const double depth = std::min(2 * box.Length(), 200.0);
  OrientedBox low = box, high = box;
  low.acrossMin = box.acrossMin - depth;
  low.acrossMax = box.acrossMin - 1;
  high.acrossMin = box.acrossMax + 1;
  high.acrossMax = box.acrossMax + depth;
  if (box.angle >= 0) std::swap(low, high);  // columns count from the high side then
  return {CountLightColumns(low.Crop(image, 0, 255), true, kStart),
          CountLightColumns(high.Crop(image, 0, 255), false, kStart)};
}

}  // namespace korvo::scanner
