/*
 * Finds connected dark patches that may be bars, and measures each one. Labelling does its work in
 * the constructor, in steps that build on one another: it collects runs row by row and joins those
 * that touch, numbers the components, drops the unfit and the smallest, and sorts the pixels of
 * the rest by component. FindComponents then takes extremes and outline directions from the spans
 * of each, lays a box at the best angle, and keeps what Classify accepts.
 */
#include "scanner/shapes/component.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <span>

#include "common/large_memory.h"
#include "scanner/shapes/outline_tracer.h"

namespace korvo::scanner {
namespace {

constexpr size_t kMaxComponents = 50'000;    // the largest; by worst_pictures
constexpr int64_t kMaxBoxPixels = 0x1FFFFF;  // no bar is larger

// Dark pixels side by side on a row. While labelling, `owner` leads to an earlier run of the same
// component, or to itself; afterwards it is the component's number.
struct Run {
  // Both ends belong to the run: it has last - first + 1 pixels.
  int first, last;
  int owner;
};

struct Span {
  int y, first, last;
};

// Upright box and size of a component, and where its spans begin.
struct Extent {
  int left, top, right, bottom;
  // 0 also marks a component that was dropped.
  int64_t pixels = 0;
  size_t spans = 0;

  int64_t Width() const { return right - left + 1; }
  int64_t Height() const { return bottom - top + 1; }
  // Of boxes below 4 by 4, one of 2 by 3 is too small and one of 3 by 3 is not; 1 by 4 passes as
  // well.
  bool MayBeBar() const {
    if (Width() < 4 && Height() < 4 && Width() * Height() < 8) return false;
    return Width() * Height() < kMaxBoxPixels && pixels < kMaxBoxPixels / 4;
  }
};

// Finds the components of an image, and their pixels as spans.
class Labelling {
 public:
  explicit Labelling(const GrayImage& image);

  // Calls visit(extent, spans) for the components that may be bars, from the top.
  template <typename Visit>
  void ForEach(Visit visit) const;

 private:
  void AddRow(const uint8_t* row, int width);
  int FindRoot(int run);
  void NumberComponents();
  void KeepLargest();
  void SortSpans();

  LargeVector<Run> runs_;
  // The runs of row y go from rowStarts_[y] up to rowStarts_[y + 1].
  std::vector<size_t> rowStarts_ = {0};
  LargeVector<Extent> extents_;
  LargeVector<Span> spans_;
};

Labelling::Labelling(const GrayImage& image) {
  for (int y = 0; y < image.Height(); ++y) AddRow(image.Row(y), image.Width());
  NumberComponents();
  KeepLargest();
  SortSpans();
}

void Labelling::AddRow(const uint8_t* row, int width) {
  const size_t aboveEnd = runs_.size();
  // The last entry is where this row starts, the one before it where the row above does. The first
  // row has none above.
  size_t above = rowStarts_.size() < 2 ? aboveEnd : rowStarts_[rowStarts_.size() - 2];
  for (int x = 0; x < width; ++x) {
    if (row[x] != 0) continue;
    const int first = x;
    while (x < width && row[x] == 0) ++x;
    const int index = static_cast<int>(runs_.size());
    runs_.push_back({first, x - 1, index});
    // Runs touch at corners, too.
    while (above < aboveEnd && runs_[above].last + 1 < first) ++above;
    // Here x is one past the run: for pixels 3 to 5, runs above that end at 2 or start at 6 still
    // touch. `above` stays, as the same run may touch the next one of this row, too.
    for (size_t i = above; i < aboveEnd && runs_[i].first <= x; ++i) {
      const int a = FindRoot(static_cast<int>(i)), b = FindRoot(index);
      // The earlier root wins, so that owners stand before what they own; NumberComponents needs
      // that.
      runs_[std::max(a, b)].owner = std::min(a, b);
    }
  }
  rowStarts_.push_back(runs_.size());
}

// Shortens the path on its way: a run it passes is tied to its owner's owner, which makes later
// searches quicker.
int Labelling::FindRoot(int run) {
  while (runs_[run].owner != run) run = runs_[run].owner = runs_[runs_[run].owner].owner;
  return run;
}

void Labelling::NumberComponents() {
  for (size_t row = 0; row + 1 < rowStarts_.size(); ++row) {
    const int y = static_cast<int>(row);
    for (size_t i = rowStarts_[row]; i < rowStarts_[row + 1]; ++i) {
      Run& run = runs_[i];
      // An owner always stands before what it owns, so that it has its number already.
      if (run.owner == static_cast<int>(i)) {
        run.owner = static_cast<int>(extents_.size());
        extents_.push_back({run.first, y, run.last, y});
      } else {
        // From here on `owner` is no longer a run's index, so FindRoot must not be called any
        // more.
        run.owner = runs_[run.owner].owner;
      }
      Extent& extent = extents_[run.owner];
      extent.left = std::min(extent.left, run.first);
      extent.right = std::max(extent.right, run.last);
      extent.bottom = y;
      extent.pixels += run.last - run.first + 1;
    }
  }
}

void Labelling::KeepLargest() {
  std::vector<int64_t> sizes;
  for (Extent& extent : extents_) {
    if (!extent.MayBeBar()) extent.pixels = 0;
    if (extent.pixels > 0) sizes.push_back(extent.pixels);
  }
  if (sizes.size() <= kMaxComponents) return;
  const auto last = sizes.begin() + kMaxComponents - 1;
  // Afterwards `last` holds the smallest size that stays, and none before it is smaller.
  std::nth_element(sizes.begin(), last, sizes.end(), std::greater<>());
  const int64_t least = *last;
  // With room for three and sizes 9, 5, 5, 5, one 5 stands before `last`: `equal` is 2, and the
  // third 5 goes.
  auto equal = 1 + std::count(sizes.begin(), last, least);  // of these, the first ones stay
  for (Extent& extent : extents_) {
    if (extent.pixels < least || (extent.pixels == least && --equal < 0)) extent.pixels = 0;
  }
}

void Labelling::SortSpans() {
  // How many spans a component has, then where its next one goes.
  std::vector<size_t> next(extents_.size());
  for (const Run& run : runs_) next[run.owner] += extents_[run.owner].pixels > 0;
  spans_.resize(std::reduce(next.begin(), next.end()));
  // Counts of 3, 0 and 2 become starts of 0, 3 and 3.
  std::exclusive_scan(next.begin(), next.end(), next.begin(), size_t{0});
  // Must be kept before the loop below moves `next` on.
  for (size_t i = 0; i < next.size(); ++i) extents_[i].spans = next[i];
  for (size_t row = 0; row + 1 < rowStarts_.size(); ++row) {
    for (size_t i = rowStarts_[row]; i < rowStarts_[row + 1]; ++i) {
      const Run& run = runs_[i];
      if (extents_[run.owner].pixels == 0) continue;
      // Runs come in reading order, so a component's spans stay sorted from the top.
      spans_[next[run.owner]++] = {static_cast<int>(row), run.first, run.last};
    }
  }
}

template <typename Visit>
void Labelling::ForEach(Visit visit) const {
  for (size_t i = 0; i < extents_.size(); ++i) {
    if (extents_[i].pixels == 0) continue;
    // The next start is the end even if that component was dropped: having no spans, it starts
    // where the one after it does.
    const size_t end = i + 1 < extents_.size() ? extents_[i + 1].spans : spans_.size();
    visit(extents_[i], std::span(spans_).subspan(extents_[i].spans, end - extents_[i].spans));
  }
}

// Finds the farthest pixel in eight directions, clockwise from the right as y grows downwards. One
// end of each span is enough to test, and on a tie the earlier pixel stays. Needs at least one
// span.
std::array<Point, 8> FindExtremes(std::span<const Span> spans) {
  constexpr Point kWays[8] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  std::array<Point, 8> extremes;
  extremes.fill({spans[0].first, spans[0].y});
  for (const Span& span : spans) {
    for (int i = 0; i < 8; ++i) {
      const Point way = kWays[i];
      const Point end{way.x > 0 ? span.last : span.first, span.y};
      const auto reach = [&](Point p) { return p.x * way.x + p.y * way.y; };
      if (reach(end) > reach(extremes[i])) extremes[i] = end;
    }
  }
  return extremes;
}

// Judges a component by its box in the image. False for what is no bar.
bool Classify(Component& component, const GrayImage& image) {
  const auto area = [&] { return component.box.Length() * component.box.Width(); };
  if (component.dominance < 0.375) return false;
  // A box of 2000 with 199 dark pixels goes.
  if (area() > 1000 && component.pixelCount < 0.1 * area()) return false;

  const GrayImage crop = component.box.Crop(image, 0, 255);
  if (crop.IsEmpty()) return false;
  std::vector<int> darkRows(crop.Width());
  for (int y = 0; y < crop.Height(); ++y) {
    const uint8_t* row = crop.Row(y);
    for (int x = 0; x < crop.Width(); ++x) darkRows[x] += row[x] == 0;
  }
  int lightColumns = 0, gaps = 0;
  int64_t dark = 0;
  bool wasLight = false;
  for (const int count : darkRows) {
    // A column that is exactly half dark counts as light.
    const bool isLight = 2 * count <= crop.Height();
    lightColumns += isLight;
    // Light columns side by side are one gap, and one at the left edge starts a gap, too.
    gaps += isLight && !wasLight;
    wasLight = isLight;
    dark += count;
  }
  component.gapRuns = std::max(gaps, 1);
  component.density = static_cast<double>(dark) / static_cast<double>(crop.Data().size());

  // Wider than long: the outline followed the ends of the bars.
  if (component.box.Width() > component.box.Length() && component.gapRuns < 5) {
    // A quarter turn, brought back to within a quarter turn of zero: 60 degrees become -30. The
    // crop is not taken again, so density and gaps remain those of the old box, while the lengths
    // below are the new one's.
    component.box = component.BoxAt(
        std::remainder(component.box.angle + std::numbers::pi / 2, std::numbers::pi));
  }
  if (component.density >= 0.5) return true;
  if (component.dominance > 0.75) {
    // More than a third of the columns must be light: 4 of 10 are enough, 3 are not.
    if (crop.Width() < 3 * std::max(lightColumns, 1)) return true;
    const double length = component.box.Length();
    if (component.box.Width() < length / 5 && length > 70) return true;
  }
  return component.density >= 0.15 && component.dominance >= 0.5;
}

}  // namespace

std::vector<Component> FindComponents(const GrayImage& image) {
  std::vector<Component> components;
  OutlineTracer tracer(image);
  Labelling(image).ForEach([&](const Extent& extent, std::span<const Span> spans) {
    Component component;
    component.extremes = FindExtremes(spans);
    // Rounds halves up: columns 2 to 5 give 4.
    component.centre = {(extent.left + extent.right + 1) / 2, (extent.top + extent.bottom + 1) / 2};
    // Fits, since MayBeBar bounds the pixels.
    component.pixelCount = static_cast<int>(extent.pixels);
    OutlineDirections directions;
    for (const Span& span : spans) tracer.Trace(span.y, span.first, span.last, directions);
    const auto [angle, dominance] = directions.Best();
    component.dominance = dominance;
    component.box = component.BoxAt(angle);
    if (Classify(component, image)) components.push_back(component);
  });
  return components;
}

}  // namespace korvo::scanner
