#include "scanner/matrix/data_matrix/data_matrix_finder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>
#include <utility>

#include "scanner/imaging/geometry.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner::DataMatrixFinder {
namespace {

constexpr int kRowStep = 8;  // between the rows that are looked at: no symbol is less high
constexpr double kMostSlope = 1.1;
constexpr int kLeastLength = 8;  // of an edge, in pixels
constexpr size_t kMostFound = 500;
constexpr double kMostRatio = 6;  // of two legs: 8 by 32 modules, and seen from aside

// The image along its columns or along its rows: edges go on from step to step, and each step has
// places that they may be at.
struct View {
  const uint8_t* pixels;
  int steps, places;
  ptrdiff_t nextStep, nextPlace;

  // Whether paper turns dark (or dark turns paper) before `place`. Outside the image is paper.
  bool IsEdge(int step, int place, bool darkAfter) const {
    if (place < 0 || place > places) return false;
    const uint8_t* pixel = pixels + step * nextStep + place * nextPlace;
    const bool isDarkBefore = place > 0 && pixel[-nextPlace] == 0;
    const bool isDark = place < places && *pixel == 0;
    return isDark == darkAfter && isDarkBefore != darkAfter;
  }
};

View DownColumns(const GrayImage& image) {
  return {image.Row(0), image.Height(), image.Width(), image.Width(), 1};
}
View AlongRows(const GrayImage& image) {
  return {image.Row(0), image.Width(), image.Height(), 1, image.Width()};
}

struct Edge {
  int first, last;      // steps
  double place, slope;  // at the middle of step 0, and its change from step to step
  bool darkAfter;

  int Length() const { return last - first + 1; }
  double At(double step) const { return place + slope * step; }
};

// Follows an edge both ways as far as it is straight.
class EdgeFollower {
 public:
  EdgeFollower(const View& view, int step, int place, bool darkAfter)
      : view_(view), step_(step), place_(place), darkAfter_(darkAfter) {}

  Edge Follow() {
    Begin();
    int last = Go(1);
    // An edge seems to go on for some pixels behind a corner, which must not tell its direction.
    const bool isAtCorner = last - step_ < kLeastLength;
    if (isAtCorner) Begin();
    const int first = Go(-1);
    if (isAtCorner) last = Go(1);
    return Fit(first, last);
  }

 private:
  // Pixels are whole, and so is the one that all began with.
  static constexpr double kTolerance = 1.3;
  static constexpr int kMostMissing = 2;
  static constexpr double kBend = 0.005;  // paper is not quite flat

  void Begin() {
    low_ = -kMostSlope;
    high_ = kMostSlope;
    count_ = steps_ = places_ = squares_ = products_ = 0;
    Add(step_, place_);
  }

  int Go(int way) {
    int last = step_, place = place_, missing = 0;
    for (int step = step_ + way; step >= 0 && step < view_.steps; step += way) {
      const auto found = Find(step, place);
      if (!found) {
        if (++missing > kMostMissing) break;
        continue;
      }
      missing = 0;
      last = step;
      place = *found;
      Narrow(step, place);
      Add(step, place);
    }
    return last;
  }

  // The nearest one to where it was, or to where the line can be.
  std::optional<int> Find(int step, int place) const {
    const int way = step - step_;
    const double a = place_ + low_ * way, b = place_ + high_ * way;
    const int least = static_cast<int>(std::ceil(std::min(a, b) - kTolerance));
    const int greatest = static_cast<int>(std::floor(std::max(a, b) + kTolerance));
    const int middle = std::clamp(place, least, greatest);
    for (const int aside : {0, 1, -1, 2, -2}) {
      const int at = middle + aside;
      if (at >= least && at <= greatest && view_.IsEdge(step, at, darkAfter_)) return at;
    }
    return std::nullopt;
  }

  // Only those slopes are left that lead past all places.
  void Narrow(int step, int place) {
    const double way = step - step_, off = place - place_;
    const double tolerance = kTolerance + kBend * std::abs(way);
    const double a = (off - tolerance) / way, b = (off + tolerance) / way;
    low_ = std::max(low_, std::min(a, b));
    high_ = std::min(high_, std::max(a, b));
  }

  void Add(double step, double place) {
    ++count_;
    steps_ += step;
    places_ += place;
    squares_ += step * step;
    products_ += step * place;
  }

  Edge Fit(int first, int last) const {
    const double mean = steps_ / count_, spread = squares_ - steps_ * mean;
    const double slope = spread > 0 ? (products_ - mean * places_) / spread : 0;
    Edge edge{first, last, places_ / count_ - slope * mean, slope, darkAfter_};
    // What was followed round a corner lies off the line.
    const auto isOff = [&](int step) {
      const int place = static_cast<int>(std::floor(edge.At(step)));
      return !view_.IsEdge(step, place, darkAfter_) && !view_.IsEdge(step, place + 1, darkAfter_);
    };
    while (edge.last > edge.first && isOff(edge.last)) --edge.last;
    while (edge.last > edge.first && isOff(edge.first)) ++edge.first;
    return edge;
  }

  const View& view_;
  const int step_, place_;
  const bool darkAfter_;
  double low_, high_;                                   // slopes that are possible
  double count_, steps_, places_, squares_, products_;  // sums over all places
};

// The edges that lead up or down, each once.
class EdgeScanner {
 public:
  explicit EdgeScanner(const GrayImage& binary)
      : view_(DownColumns(binary)), known_(binary.Width() + 1, binary.Height() / kRowStep + 1) {}

  template <typename Report>
  void Scan(int row, Report report) {
    const uint8_t* pixels = view_.pixels + row * view_.nextStep;
    const uint8_t* known = known_.Row(row / kRowStep);
    bool wasDark = false;
    for (int x = 0; x <= view_.places; ++x) {
      const bool isDark = x < view_.places && pixels[x] == 0;
      if (std::exchange(wasDark, isDark) == isDark || known[x]) continue;
      const Edge edge = EdgeFollower(view_, row, x, isDark).Follow();
      if (edge.Length() < kLeastLength) continue;
      Mark(edge, row);
      report(edge);
    }
  }

 private:
  void Mark(const Edge& edge, int row) {
    for (int y = row; y <= edge.last; y += kRowStep) {
      const int x = static_cast<int>(std::lround(edge.At(y)));
      const int left = std::max(x - 1, 0), right = std::min(x + 2, known_.Width());
      if (left < right)
        std::fill(known_.Row(y / kRowStep) + left, known_.Row(y / kRowStep) + right, 1);
    }
  }

  const View view_;
  GrayImage known_;  // where edges that were followed cross the rows
};

// How far the dark reaches inwards from an edge: mostly one module, more where data is dark, too.
class DarkWidth {
 public:
  explicit DarkWidth(const GrayImage& binary) : binary_(binary) {}

  void Measure(PointD from, PointD to, PointD inwards) {
    constexpr int kSamples = 24;
    const double longest = Length(to - from) / 3;
    for (int i = 1; i < kSamples; ++i) {
      const PointD edge = Between(from, to, static_cast<double>(i) / kSamples);
      double width = 0.5;
      for (; width < longest; width += 0.5) {
        const PointD p = edge + inwards * width;
        const bool isDark = binary_.GetPixel(ToInt(std::floor(p.x)), ToInt(std::floor(p.y))) == 0;
        if (!isDark && width > 1) break;
      }
      widths_.push_back(width);
    }
  }
  double Module() {
    const auto quarter = widths_.begin() + widths_.size() / 4;
    std::ranges::nth_element(widths_, quarter);
    return *quarter;
  }

 private:
  const GrayImage& binary_;
  std::vector<double> widths_;
};

class CornerFinder {
 public:
  explicit CornerFinder(const GrayImage& binary) : binary_(binary), rows_(AlongRows(binary)) {}

  // Of an edge that leads down: another one leads away from its first or last step, at about a
  // right angle and round the same dark.
  std::optional<DataMatrixFinderL> At(const Edge& down, bool atTop) const {
    const int end = atTop ? down.first : down.last;
    const int way = down.darkAfter ? 1 : -1;
    const auto across = FindAcross(down.At(end), end, way, atTop);
    if (!across) return std::nullopt;
    // Both lines, as places between pixels.
    const double slope = down.slope * across->slope;
    if (std::abs(1 - slope) < 0.1) return std::nullopt;
    const double x0 = down.place - 0.5 * down.slope, y0 = across->place - 0.5 * across->slope;
    const double x = (x0 + down.slope * y0) / (1 - slope), y = y0 + across->slope * x;
    const PointD corner{x, y};
    const double farY = atTop ? down.last + 1 : down.first;
    const double farX = way > 0 ? across->last + 1 : across->first;
    const PointD first{x0 + down.slope * farY, farY}, second{farX, y0 + across->slope * farX};
    return Judge(corner, first, second);
  }

 private:
  std::optional<Edge> FindAcross(double x, int y, int way, bool darkBelow) const {
    constexpr int kReach = 4;
    for (const int inside : {2, 4}) {
      const int column = static_cast<int>(std::lround(x)) + (way > 0 ? inside : -1 - inside);
      if (column < 0 || column >= rows_.steps) return std::nullopt;
      const int middle = darkBelow ? y : y + 1;
      for (int off = 0; off <= 2 * kReach; ++off) {
        const int place = middle + (off % 2 ? (off + 1) / 2 : -off / 2);
        if (!rows_.IsEdge(column, place, darkBelow)) continue;
        const Edge edge = EdgeFollower(rows_, column, place, darkBelow).Follow();
        if (edge.Length() >= kLeastLength) return edge;
      }
    }
    return std::nullopt;
  }

  std::optional<DataMatrixFinderL> Judge(PointD corner, PointD first, PointD second) const {
    PointD a = first - corner, b = second - corner;
    // The upright leg of an upright symbol comes a quarter turn before the other.
    if (a.x * b.y - a.y * b.x < 0) {
      std::swap(a, b);
      std::swap(first, second);
    }
    const double lengthA = Length(a), lengthB = Length(b);
    if (std::min(lengthA, lengthB) < kLeastLength) return std::nullopt;
    if (std::max(lengthA, lengthB) > kMostRatio * std::min(lengthA, lengthB)) return std::nullopt;
    if (std::abs(Dot(a, b)) > 0.6 * lengthA * lengthB) return std::nullopt;
    DarkWidth width(binary_);
    width.Measure(corner, first, Unit(b));
    width.Measure(corner, second, Unit(a));
    const double module = width.Module();
    constexpr double kLeastModules = 6, kMostModules = 180;
    if (std::min(lengthA, lengthB) < kLeastModules * module) return std::nullopt;
    if (std::max(lengthA, lengthB) > kMostModules * module) return std::nullopt;
    const auto toFloat = [](PointD p) {
      return PointF{static_cast<float>(p.x), static_cast<float>(p.y)};
    };
    return DataMatrixFinderL{toFloat(corner), toFloat(first), toFloat(second),
                             static_cast<float>(module)};
  }

  const GrayImage& binary_;
  const View rows_;
};

}  // namespace

std::vector<DataMatrixFinderL> Find(const GrayImage& binary, const std::function<bool()>& stop) {
  std::vector<DataMatrixFinderL> found;
  if (binary.Width() < kLeastLength || binary.Height() < kLeastLength) return found;
  EdgeScanner scanner(binary);
  const CornerFinder corners(binary);
  for (int row = kRowStep / 2; row < binary.Height() && !stop(); row += kRowStep) {
    scanner.Scan(row, [&](const Edge& edge) {
      for (const bool atTop : {true, false}) {
        if (const auto corner = corners.At(edge, atTop)) found.push_back(*corner);
      }
    });
  }
  const auto size = [](const DataMatrixFinderL& l) {
    return Geometry::Distance(l.corner, l.upper) + Geometry::Distance(l.corner, l.right);
  };
  std::ranges::stable_sort(found, std::greater(), size);
  if (found.size() > kMostFound) found.resize(kMostFound);
  return found;
}

}  // namespace korvo::scanner::DataMatrixFinder
