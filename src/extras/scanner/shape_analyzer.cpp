#include "extras/scanner/shape_analyzer.h"

#include <algorithm>

#include "extras/scanner/bar_grouping.h"

namespace korvo::scanner {
namespace {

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

}  // namespace korvo::scanner
