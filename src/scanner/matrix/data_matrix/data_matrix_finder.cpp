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

constexpr int kRowStep = 10;  // between the rows that are looked at: no symbol is less high
constexpr float kMostSlope = 1.1f;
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
    const uint8_t* pixel = pixels + step * nextStep + place * nextPlace;
    if (place > 0 && place < places) {
      const uint8_t colour = darkAfter ? 0 : 255;
      return *pixel == colour && pixel[-nextPlace] != colour;
    }
    if (place < 0 || place > places) return false;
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
    if (last - first < kLeastLength) return {first, last, 0, 0, darkAfter_};
    if (isAtCorner) last = Go(1);
    return Fit(first, last);
  }

 private:
  static constexpr int kMostMissing = 1;
  // Pixels are whole, and so is the one that all began with. Paper is not quite flat.
  static float Tolerance(float way) { return 1.3f + 0.005f * std::abs(way); }

  void Begin() {
    low_ = -kMostSlope;
    high_ = kMostSlope;
    count_ = steps_ = places_ = squares_ = products_ = 0;
    Add(step_, place_);
  }

  int Go(int way) {
    // What has gone on for a while is looked at now and then, until it ends.
    constexpr int kStride = 4;
    int last = step_, place = place_, missing = 0, found = 0;
    while (true) {
      const int ahead = way * (found < kLeastLength ? 1 : kStride);
      const int step = last + ahead + way * missing;
      const int expected = place + static_cast<int>((low_ + high_) / 2 * static_cast<float>(ahead));
      if (step >= 0 && step < view_.steps) {
        if (const auto at = Find(step, expected)) {
          last = step;
          place = *at;
          missing = 0;
          ++found;
          Add(step, place);
          continue;
        }
      }
      if (found >= kLeastLength) {
        found = 0;
      } else if (++missing > kMostMissing) {
        return last;
      }
    }
  }

  // The nearest one to where it should be, if the line can be there.
  std::optional<int> Find(int step, int place) {
    for (const int at : {place, place + 1, place - 1, place + 2, place - 2}) {
      if (!view_.IsEdge(step, at, darkAfter_)) continue;
      if (Narrow(static_cast<float>(step - step_), static_cast<float>(at - place_))) return at;
      return std::nullopt;
    }
    return std::nullopt;
  }

  // Leaves only those slopes that lead past a place so far away; false where there are none.
  bool Narrow(float way, float off) {
    const float tolerance = Tolerance(way);
    float least = off - tolerance, greatest = off + tolerance;
    if (way < 0) {
      way = -way;
      std::swap(least, greatest);
      least = -least;
      greatest = -greatest;
    }
    if (high_ * way < least || low_ * way > greatest) return false;
    // Most places tell nothing new, and division takes time.
    if (low_ * way < least) low_ = least / way;
    if (high_ * way > greatest) high_ = greatest / way;
    return true;
  }

  void Add(int64_t step, int64_t place) {
    ++count_;
    steps_ += step;
    places_ += place;
    squares_ += step * step;
    products_ += step * place;
  }

  Edge Fit(int first, int last) const {
    const double count = static_cast<double>(count_), places = static_cast<double>(places_);
    const double mean = static_cast<double>(steps_) / count;
    const double spread = static_cast<double>(squares_) - mean * static_cast<double>(steps_);
    const double slope = spread > 0 ? (static_cast<double>(products_) - mean * places) / spread : 0;
    Edge edge{first, last, places / count - slope * mean, slope, darkAfter_};
    // What was followed round a corner lies off the line.
    const auto isOff = [&](int step) {
      const int place = static_cast<int>(std::lround(edge.At(step)));
      return !view_.IsEdge(step, place, darkAfter_) && !view_.IsEdge(step, place - 1, darkAfter_) &&
             !view_.IsEdge(step, place + 1, darkAfter_);
    };
    while (edge.last > edge.first && isOff(edge.last)) --edge.last;
    while (edge.last > edge.first && isOff(edge.first)) ++edge.first;
    return edge;
  }

  const View& view_;
  const int step_, place_;
  const bool darkAfter_;
  float low_, high_;                                     // slopes that are possible
  int64_t count_, steps_, places_, squares_, products_;  // sums over all places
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
      if (HasLightBehind(edge)) report(edge);
    }
  }

 private:
  // Whether there is light not far behind an edge, as between the modules beside a solid edge.
  bool HasLightBehind(const Edge& edge) const {
    constexpr int kSamples = 12;
    const int length = edge.Length(), way = edge.darkAfter ? length / 5 + 1 : -length / 5 - 2;
    for (int i = 1; i <= kSamples; ++i) {
      const int y = edge.first + i * length / (kSamples + 1);
      const int x = static_cast<int>(edge.At(y) + 0.5) + way;
      if (x < 0 || x >= view_.places || view_.pixels[y * view_.nextStep + x] != 0) return true;
    }
    return false;
  }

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

// The solid edge of a symbol: a line with dark on one side.
struct Leg {
  PointD from, to, inwards;  // a unit

  double Length() const { return scanner::Length(to - from); }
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
    for (const int inside : {2, 4}) {
      const int column = static_cast<int>(x + 0.5) + (way > 0 ? inside : -1 - inside);
      if (column < 0 || column >= rows_.steps) return std::nullopt;
      const auto place = FindPlace(column, darkBelow ? y : y + 1, darkBelow);
      if (!place) continue;
      const Edge edge = EdgeFollower(rows_, column, *place, darkBelow).Follow();
      if (edge.Length() >= kLeastLength) return edge;
    }
    return std::nullopt;
  }

  // The nearest one to `place`.
  std::optional<int> FindPlace(int column, int place, bool darkBelow) const {
    constexpr int kReach = 4;
    for (int off = 0; off <= kReach; ++off) {
      if (rows_.IsEdge(column, place + off, darkBelow)) return place + off;
      if (rows_.IsEdge(column, place - off, darkBelow)) return place - off;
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
    const std::array<Leg, 2> legs = {{{corner, first, Unit(b)}, {corner, second, Unit(a)}}};
    const double module = Module(legs);
    constexpr double kLeastModules = 6, kMostModules = 180;
    if (std::min(lengthA, lengthB) < kLeastModules * module) return std::nullopt;
    if (std::max(lengthA, lengthB) > kMostModules * module) return std::nullopt;
    if (!IsSolid(legs[0], module) || !IsSolid(legs[1], module)) return std::nullopt;
    const auto toFloat = [](PointD p) {
      return PointF{static_cast<float>(p.x), static_cast<float>(p.y)};
    };
    return DataMatrixFinderL{toFloat(corner), toFloat(first), toFloat(second),
                             static_cast<float>(module)};
  }

  bool IsDark(PointD p) const {
    return binary_.GetPixel(static_cast<int>(p.x), static_cast<int>(p.y)) == 0;
  }

  // How far the dark reaches inwards: at some places one module, more where data is dark, too.
  double Module(const std::array<Leg, 2>& legs) const {
    constexpr int kSamples = 11;
    std::array<double, 2 * kSamples> widths;
    auto width = widths.begin();
    for (const Leg& leg : legs) {
      const double longest = leg.Length() / 5;
      for (int i = 1; i <= kSamples; ++i, ++width) {
        const PointD edge = Between(leg.from, leg.to, i / (kSamples + 1.0));
        *width = 1.5;
        while (*width < longest && IsDark(edge + leg.inwards * *width)) *width += 0.5;
      }
    }
    // The least ones may be holes.
    const auto third = widths.begin() + 2;
    std::ranges::nth_element(widths, third);
    return *third;
  }

  // Whether an edge is dark without gaps, and there is paper beside it.
  bool IsSolid(const Leg& leg, double module) const {
    constexpr int kSamples = 16, kMostWrong = 3;
    int wrong = 0;
    for (int i = 1; i < kSamples && wrong <= kMostWrong; ++i) {
      const PointD edge = Between(leg.from, leg.to, static_cast<double>(i) / kSamples);
      wrong += !IsDark(edge + leg.inwards * (0.4 * module));
      wrong += IsDark(edge - leg.inwards * (0.7 * module));
    }
    return wrong <= kMostWrong;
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
