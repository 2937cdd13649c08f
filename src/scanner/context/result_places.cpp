/*
 * Finds results that lie near each other and compares them by their corners. ResultMap enters a
 * result in the cells its bounding box touches, and Near() walks the cells of the box asked for.
 * It hands back indexes into the caller's list, which hold only while that list keeps its order.
 */
#include "scanner/context/result_places.h"

#include <algorithm>

#include "common/numbers.h"
#include "scanner/imaging/geometry.h"

namespace korvo::scanner {
namespace {

constexpr int kFarthestCell = 1024;  // what lies beyond shares the outermost ones

// Cells are 128 pixels wide and high.
Point CellOf(int x, int y) {
  const auto cell = [](int coordinate) {
    // Division rounds towards zero, so -5 would share cell 0 with 5; one less makes it -1.
    // Whatever lies further out on that side ends at -1 too.
    return std::clamp(coordinate / 128 - (coordinate < 0), -1, kFarthestCell);
  };
  return {cell(x), cell(y)};
}

// Calls visit(cell, key) for all cells that the box touches.
template <typename Visit>
void VisitCells(const Rectangle& box, Visit visit) {
  const Point first = CellOf(box.x, box.y), last = CellOf(box.Right(), box.Bottom());
  for (int y = first.y; y <= last.y; ++y) {
    for (int x = first.x; x <= last.x; ++x) {
      // Columns run from -1 to 1024 and rows are 2048 keys apart, so no two cells share a key: row
      // 1 begins at 2047, row 0 ends at 1024.
      visit(Point{x, y}, int64_t{y} * 2 * kFarthestCell + x);
    }
  }
}

}  // namespace

ResultMap::ResultMap(const DecodeResultList& results) {
  for (size_t i = 0; i < results.size(); ++i) Add(results[i], i);
}

void ResultMap::Add(const DecodeResult& result, size_t index) {
  if (result.points.empty()) return;
  const Rectangle box = result.BoundingBox();
  const Point first = CellOf(box.x, box.y);
  VisitCells(box, [&](Point, int64_t key) { cells_[key].push_back({index, first}); });
}

std::vector<size_t> ResultMap::Near(const Rectangle& box) const {
  std::vector<size_t> near;
  const Point first = CellOf(box.x, box.y);
  VisitCells(box, [&](Point cell, int64_t key) {
    const auto entries = cells_.find(key);
    if (entries == cells_.end()) return;
    for (const Entry& entry : entries->second) {
      // Only in the first of the cells that both touch.
      const Point shared{std::max(first.x, entry.first.x), std::max(first.y, entry.first.y)};
      // Without this a result would be told once for each shared cell. If one box begins in cell
      // (1, 1) and the other in (2, 0), it is told in (2, 1) alone.
      if (cell == shared) near.push_back(entry.index);
    }
  });
  // Cells are walked row by row, which mixes the indexes.
  std::ranges::sort(near);
  return near;
}

std::vector<size_t> ResultMap::Near(const DecodeResult& result, int distance) const {
  if (result.points.empty()) return {};
  const Rectangle box = result.BoundingBox();
  // The distance is added on both sides: with 10, a box from 100 with width 50 becomes one from 90
  // with width 70.
  return Near(
      {box.x - distance, box.y - distance, box.width + 2 * distance, box.height + 2 * distance});
}

PointD MiddleOf(const DecodeResult& result) {
  PointD sum;
  for (const Point p : result.points) sum = sum + ToDouble(p);
  // Needs at least one corner, or it divides zero by zero.
  const auto count = static_cast<double>(result.points.size());
  return {sum.x / count, sum.y / count};
}

double WidthOf(const DecodeResult& result) {
  return Geometry::Distance(result.points[0], result.points[1]);
}

double HeightOf(const DecodeResult& result) {
  // Reads the fourth corner unchecked, so ask HasArea() first.
  return Geometry::Distance(result.points[0], result.points[3]);
}

bool AreInOnePlace(const DecodeResult& a, const DecodeResult& b) {
  const auto liesIn = [](const DecodeResult& inner, const DecodeResult& outer) {
    const PointD middle = MiddleOf(inner);
    return PolygonMath::PointInPolygon({ToInt(middle.x), ToInt(middle.y)}, outer.points);
  };
  // HasArea() stands first because the middle and the polygon test need corners. Both ways are
  // tried: a small result near the end of a large one holds its own middle inside the large one,
  // but not the reverse.
  return HasArea(a) && HasArea(b) && (liesIn(a, b) || liesIn(b, a));
}

}  // namespace korvo::scanner
