#include "scanner/stacked/dense_places.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <limits>
#include <span>
#include <utility>
#include <vector>

#include "common/numbers.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/imaging/min_max_filter.h"
#include "scanner/imaging/vectors.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/shapes/component.h"

namespace korvo::scanner {
namespace {

constexpr int kCell = 16;  // pixels
// Dark pixels of the cells in a symbol, half of which is ink. Writing has less, a table more. Where
// nothing was read there may be no writing either, but a symbol that has lost ink.
constexpr int kLeastDark = 75, kLeastDarkAlone = 50, kMostDark = 231;  // by camera
// How many of them there are at least, and where all stand in squares: of others words have as
// many.
constexpr int kFewest = 8, kFewestSquare = 4;
constexpr double kLeastShare = 0.4;  // of the box around them: writing below may hang on

// What a result covers, and a little more: bars may be longer than where they were read.
std::array<Point, 4> Outline(const DecodeResult& result) {
  std::array<Point, 4> outline;
  for (size_t i = 0; i < outline.size(); ++i) {
    const Point corner = result.points[i], way = corner - result.points[(i + 2) % 4];
    const double longer = 0.1 + kCell / std::max(1.0, std::hypot(way.x, way.y));
    outline[i] = {ToInt(corner.x + way.x * longer), ToInt(corner.y + way.y * longer)};
  }
  return outline;
}

void Cover(GrayImage& cells, const DecodeResult& result) {
  if (result.points.size() != 4) return;
  const std::array<Point, 4> outline = Outline(result);
  const auto [left, right] = std::ranges::minmax(outline, {}, &Point::x);
  const auto [top, bottom] = std::ranges::minmax(outline, {}, &Point::y);
  for (int y = std::max(top.y / kCell, 0); y <= bottom.y / kCell && y < cells.Height(); ++y) {
    for (int x = std::max(left.x / kCell, 0); x <= right.x / kCell && x < cells.Width(); ++x) {
      const Point middle{x * kCell + kCell / 2, y * kCell + kCell / 2};
      if (PolygonMath::PointInPolygon(middle, outline)) cells.Row(y)[x] = 255;
    }
  }
}

// Takes all dark cells that touch each other, at corners too, out of the image.
Component TakeFrom(GrayImage& cells, Point first) {
  constexpr Point kWays[8] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  Component component;
  component.extremes.fill(first);
  std::vector<Point> open{first};
  cells.Row(first.y)[first.x] = 255;
  while (!open.empty()) {
    const Point cell = open.back();
    open.pop_back();
    ++component.pixelCount;
    for (size_t i = 0; i < std::size(kWays); ++i) {
      const Point way = kWays[i], farther = cell - component.extremes[i], next = cell + way;
      if (farther.x * way.x + farther.y * way.y > 0) component.extremes[i] = cell;
      if (!cells.Contains(next) || cells.Row(next.y)[next.x] != 0) continue;
      cells.Row(next.y)[next.x] = 255;
      open.push_back(next);
    }
  }
  return component;
}

// How much of the smallest box around it, at whatever angle, a component fills. One side of that
// box lies along the component's outline.
double ShareOfBox(const Component& component) {
  const auto& outline = component.extremes;
  double least = std::numeric_limits<double>::max();
  for (size_t i = 0; i < outline.size(); ++i) {
    const Point way = outline[(i + 1) % outline.size()] - outline[i];
    if (way == Point{}) continue;
    const OrientedBox box = component.BoxAt(std::atan2(way.y, way.x));
    least = std::min(least, (box.Length() + 1) * (box.Width() + 1));
  }
  return component.pixelCount / least;
}

Rectangle BoxOf(const Component& component) {
  const auto [left, right] = std::ranges::minmax(component.extremes, {}, &Point::x);
  const auto [top, bottom] = std::ranges::minmax(component.extremes, {}, &Point::y);
  return {left.x * kCell, top.y * kCell, (right.x - left.x + 1) * kCell,
          (bottom.y - top.y + 1) * kCell};
}

// Whether dark and light differ as ink and paper do: wood and cloth have finer shades. Some rows
// tell.
bool IsPrinted(const ImageView& view, const Rectangle& box) {
  constexpr int kLeastContrast = 30;  // grey levels
  const Rectangle inside = GrayImageOps::ClampRect(view.Image(), box);
  int64_t all = 0, light = 0, count = 0, lightCount = 0;
  for (int y = inside.y; y < inside.Bottom(); y += 5) {
    const uint8_t* grays = view.Image().Row(y) + inside.x;
    const uint8_t* isLight = view.Threshold().Row(y) + inside.x;
    int sum = 0, lightSum = 0, lights = 0;
    for (int x = 0; x < inside.width; ++x) {
      sum += grays[x];
      lightSum += grays[x] & isLight[x];
      lights += isLight[x] & 1;
    }
    all += sum;
    light += lightSum;
    count += inside.width;
    lightCount += lights;
  }
  const double dark =
      static_cast<double>(all - light) / static_cast<double>(count - lightCount + 1);
  return static_cast<double>(light) / static_cast<double>(lightCount + 1) - dark > kLeastContrast;
}

// The ends of rows are a wide bar, which is too dark for a cell, and the quiet zone. No symbol is
// so long and thin that twice its shorter side would not do: a picture may be full of bars from top
// to bottom.
DensePlace PlaceOf(const GrayImage& image, const Rectangle& box) {
  const auto with = [&](int margin) {
    return GrayImageOps::ClampRect(
        image, {box.x - margin, box.y - margin, box.width + 2 * margin, box.height + 2 * margin});
  };
  return {with(kCell), with(2 * kCell + std::min((box.width + box.height) / 8,
                                                 2 * std::min(box.width, box.height)))};
}

// 0 for all cells of what is dark far and wide, as a table around the paper, and for those beside
// it: half dark, they would join all symbols that stand close to the paper's edge.
GrayImage FindBackground(const Raster<uint16_t>& counts) {
  constexpr int kLeastSide = 3;  // cells
  GrayImage cells(counts.Width(), counts.Height(), kUnwritten);
  std::ranges::transform(counts.Data(), cells.Data().begin(),
                         [](int dark) -> uint8_t { return dark > kMostDark ? 0 : 255; });
  return MinMaxFilter(MinMaxFilter(cells, kLeastSide).maximum, kLeastSide + 2).minimum;
}

// Adds what has so many dense cells, in a place that is not known yet.
void AddPlaces(const ImageView& view, GrayImage cells, int fewest, std::vector<Rectangle>& boxes) {
  for (int y = 0; y < cells.Height(); ++y) {
    for (int x = 0; x < cells.Width(); ++x) {
      if (cells.Row(y)[x] != 0) continue;
      const Component component = TakeFrom(cells, {x, y});
      if (component.pixelCount < fewest || ShareOfBox(component) < kLeastShare) continue;
      const Rectangle box = BoxOf(component);
      if (std::ranges::find(boxes, box) == boxes.end() && IsPrinted(view, box)) {
        boxes.push_back(box);
      }
    }
  }
}

// Without cells that belong to no square of four: frames and rules lead from a symbol to others.
GrayImage WithoutLines(const GrayImage& cells) {
  GrayImage squares(cells.Width(), cells.Height(), 255);
  for (int y = 1; y < cells.Height(); ++y) {
    for (int x = 1; x < cells.Width(); ++x) {
      const uint8_t *above = cells.Row(y - 1) + x, *row = cells.Row(y) + x;
      if (above[-1] | above[0] | row[-1] | row[0]) continue;
      for (const int i : {y - 1, y}) squares.Row(i)[x - 1] = squares.Row(i)[x] = 0;
    }
  }
  return squares;
}

std::vector<DensePlace> FindDensePlaces(const ImageView& view,
                                        std::span<const DecodeResult> results) {
  const Raster<uint16_t> counts = view.Dark().CountBlocks();
  const GrayImage background = FindBackground(counts);
  const auto cellsOf = [&](int least) {
    GrayImage cells = background;
    for (size_t i = 0; i < cells.Data().size(); ++i) {
      const int dark = counts.Data()[i];
      const bool isDense = background.Data()[i] != 0 && dark >= least && dark <= kMostDark;
      cells.Data()[i] = isDense ? 0 : 255;
    }
    for (const DecodeResult& result : results) Cover(cells, result);
    return cells;
  };
  std::vector<Rectangle> boxes;
  AddPlaces(view, WithoutLines(cellsOf(kLeastDark)), kFewestSquare, boxes);
  AddPlaces(view, cellsOf(results.empty() ? kLeastDarkAlone : kLeastDark), kFewest, boxes);
  std::vector<DensePlace> places;
  for (const Rectangle& box : boxes) places.push_back(PlaceOf(view.Image(), box));
  return places;
}

}  // namespace

void LookHarder(ScanContext& context, const std::function<void(const DensePlace& place)>& read) {
  const DecodeResultList& results = context.Results();
  // Few bars are found anywhere, in symbols like these, too.
  DecodeResultList known;
  std::ranges::copy_if(results, std::back_inserter(known), [](const DecodeResult& result) {
    return !ReaderRegistry::TraitsOf(result.readType).isOfFewBars;
  });
  // A single symbol may be smaller than a place that stands out.
  if (known.empty() && context.IsCutOut()) {
    const Rectangle whole{0, 0, context.Width(), context.Height()};
    return read({whole, whole});
  }
  const std::vector<DensePlace> places = FindDensePlaces(context.Plain(), known);
  if (places.empty()) return;
  for (const DecodeResult& result : known) context.Cover(result.points);
  size_t covered = results.size();
  for (const DensePlace& place : places) {
    if (context.IsTimedOut()) break;
    read(place);
    // What was read may stand close by.
    context.CoverResults(std::exchange(covered, results.size()));
  }
}

}  // namespace korvo::scanner
