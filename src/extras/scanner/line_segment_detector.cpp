/*
 * Straight edges are found in stages. LevelLineField turns the image into unit vectors along its
 * edges and sorts the pixels by contrast. Detection takes unused pixels in that order as seeds,
 * grows regions of similar direction, fits rectangles to them, and keeps those for which Nfa finds
 * too many aligned pixels for chance. GrowRegion fills region_, regionSum_ and used_, and the
 * fitting and refining steps work on what the last call left there, so a region must be grown
 * before its rectangle is fitted.
 */
#include "extras/scanner/line_segment_detector.h"

#include <math.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/large_memory.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;
// A direction may be off by pi / 8 to either side, which is pi / 4 out of the full 2 pi, so a
// random one passes with a chance of 1 / 8.
constexpr double kPrecision = kPi / 8;
constexpr double kProbability = kPrecision / kPi;
constexpr double kDensityThreshold = 0.7;

using Vector = PointF;

// From a to b, -pi to pi.
double AngleBetween(Vector a, Vector b) { return std::atan2(Cross(a, b), Dot(a, b)); }

double LogGamma(double x) {
  int sign;
  return lgamma_r(x, &sign);  // std::lgamma is not made for threads
}

// Every pixel's level line, the direction across its gradient, as a unit vector; zero where the
// gradient is too weak to have one.
struct LevelLineField {
  explicit LevelLineField(const FloatImage& image);

  int width, height;
  LargeVector<Vector> directions;
  LargeVector<float> magnitudes;
  LargeVector<Point> ordered;  // those with a direction, the strongest first, roughly

 private:
  void OrderPixels();
};

LevelLineField::LevelLineField(const FloatImage& image)
    : width(image.Width()),
      height(image.Height()),
      directions(image.Data().size()),
      magnitudes(image.Data().size()) {
  // Grey values are off by up to 1 each, which must not turn a gradient by more than kPrecision.
  const float threshold = static_cast<float>(2 / std::sin(kPrecision));
  // The last row and column have no neighbours below or to the right. Their entries must stay
  // zero, which later steps read as having no direction.
  for (int y = 0; y + 1 < height; ++y) {
    const float *upper = image.Row(y), *lower = image.Row(y + 1);
    for (int x = 0; x + 1 < width; ++x) {
      // The diagonals of a 2 by 2 block give the gradient: half their sum is the change to the
      // right, half their difference the change downwards. With 0 on the left and 100 on the right
      // the gradient is (100, 0) and the level line (0, 1).
      const float falling = lower[x + 1] - upper[x], rising = upper[x + 1] - lower[x];
      const Vector gradient{(falling + rising) * 0.5f, (falling - rising) * 0.5f};
      const float magnitude = Length(gradient);
      if (!(magnitude > threshold)) continue;
      const size_t i = static_cast<size_t>(y) * width + x;
      magnitudes[i] = magnitude;
      directions[i] = {-gradient.y / magnitude, gradient.x / magnitude};
    }
  }
  OrderPixels();
}

// A counting sort in linear time: count each bin, sum up to the bins' first positions, then place
// the pixels. Within a bin they stay in row order.
void LevelLineField::OrderPixels() {
  constexpr int kBins = 1024;
  const float greatest = magnitudes.empty() ? 0 : *std::ranges::max_element(magnitudes);
  const auto binOf = [&](float magnitude) {
    // The greatest magnitude gives 1024, is held at 1023 and lands in bin 0; half of it lands in
    // bin 511. Magnitudes of 0 must not get here.
    return kBins - 1 - std::min(static_cast<int>(magnitude * kBins / greatest), kBins - 1);
  };
  std::array<size_t, kBins + 1> starts{};
  for (const float magnitude : magnitudes) {
    if (magnitude > 0) ++starts[binOf(magnitude) + 1];
  }
  for (int bin = 0; bin < kBins; ++bin) starts[bin + 1] += starts[bin];
  ordered.resize(starts[kBins]);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const float magnitude = magnitudes[static_cast<size_t>(y) * width + x];
      if (magnitude > 0) ordered[starts[binOf(magnitude)]++] = {x, y};
    }
  }
}

// Minus the logarithm of how many rectangles with at least k of n pixels aligned would be expected
// in noise, where a pixel is aligned with probability p. Above 0 a rectangle means something.
double Nfa(int n, int k, double p, double logTests) {
  if (n == 0 || k == 0) return -logTests;
  if (n == k) return -logTests - n * std::log10(p);
  const double logTerm = LogGamma(n + 1.0) - LogGamma(k + 1.0) - LogGamma(n - k + 1.0) +
                         k * std::log(p) + (n - k) * std::log(1 - p);
  double term = std::exp(logTerm);
  // The first term was too small for a double. Above the expected count n * p its logarithm stands
  // for the whole tail; otherwise the tail is taken as 1.
  if (term == 0) return k > n * p ? -logTerm / std::numbers::ln10 - logTests : -logTests;
  double tail = term;
  for (int i = k + 1; i <= n; ++i) {
    const double ratio = static_cast<double>(n - i + 1) / i, factor = ratio * p / (1 - p);
    term *= factor;
    tail += term;
    // The series needs a factor below 1. Since ratio falls as i rises, a ratio below 1 ensures
    // that for this and all later terms while p is below one half.
    if (ratio >= 1) continue;
    // What is left of the sum is below a geometric series: 10 percent of the result are enough.
    const double error = term * ((1 - std::pow(factor, n - i + 1)) / (1 - factor) - 1);
    if (error < 0.1 * std::abs(-std::log10(tail) - logTests) * tail) break;
  }
  return -std::log10(tail) - logTests;
}

// Calls visit(x, firstY, lastY) for every column of pixels inside the rectangle.
template <typename Visit>
void ForEachColumn(const LsdRectangle& rectangle, int width, int height, Visit visit) {
  const auto corners = rectangle.Corners();
  const auto& [left, lower, right, upper] = corners;
  // With y growing downwards, the top outline runs over left, upper and right, the bottom one over
  // left, lower and right. The third case of each choice serves a vertical last side, where this
  // would divide by 0.
  const auto edge = [](double x, PointF a, PointF b) {
    return a.y + (x - a.x) * (b.y - a.y) / (b.x - a.x);
  };
  const int firstX = std::max(0, static_cast<int>(std::ceil(left.x)));
  const int lastX = std::min(width - 1, static_cast<int>(std::floor(right.x)));
  for (int x = firstX; x <= lastX; ++x) {
    const double top = x < upper.x         ? edge(x, left, upper)
                       : upper.x < right.x ? edge(x, upper, right)
                                           : std::min(upper.y, right.y);
    const double bottom = x < lower.x         ? edge(x, left, lower)
                          : lower.x < right.x ? edge(x, lower, right)
                                              : std::max(lower.y, right.y);
    visit(x, std::max(0, static_cast<int>(std::ceil(top))),
          std::min(height - 1, static_cast<int>(std::floor(bottom))));
  }
}

// Grows regions over the field and fits rectangles to them.
class Detection {
 public:
  explicit Detection(const FloatImage& image);

  std::vector<LsdRectangle> Run();

 private:
  size_t Index(Point p) const { return static_cast<size_t>(p.y) * field_.width + p.x; }

  void GrowRegion(Point seed, double tolerance);
  LsdRectangle RegionToRect() const;
  double Density(const LsdRectangle& rectangle) const;
  bool Refine(LsdRectangle& rectangle);
  bool ReduceRegionRadius(LsdRectangle& rectangle);
  double RectNfa(const LsdRectangle& rectangle) const;
  double Improve(LsdRectangle& best) const;

  LevelLineField field_;
  LargeVector<uint8_t> used_;
  double logTests_;

  std::vector<Point> region_;  // the seed first
  Vector regionSum_;           // of its directions
};

// logTests_ is the decimal logarithm of 11 * (width * height) ^ 2.5. For 100 by 100 pixels it is
// 11.04, and Run asks for regions of at least 12 pixels.
Detection::Detection(const FloatImage& image)
    : field_(image),
      used_(image.Data().size()),
      logTests_(5 * (std::log10(image.Width()) + std::log10(image.Height())) / 2 + std::log10(11)) {
}

std::vector<LsdRectangle> Detection::Run() {
  std::vector<LsdRectangle> found;
  // Smaller regions could not mean anything even with all pixels aligned.
  const size_t least = static_cast<size_t>(std::max(2.0, -logTests_ / std::log10(kProbability)));
  for (const Point seed : field_.ordered) {
    if (used_[Index(seed)]) continue;
    GrowRegion(seed, kPrecision);
    if (region_.size() < least) continue;
    LsdRectangle rectangle = RegionToRect();
    // Refine comes first because it may replace both the region and the rectangle, while Improve
    // changes the rectangle alone.
    if (!Refine(rectangle) || !(Improve(rectangle) > 0)) continue;
    // A gradient belongs to the place where four pixels meet.
    for (double* x : {&rectangle.x1, &rectangle.x2, &rectangle.centerX}) *x += 1;
    for (double* y : {&rectangle.y1, &rectangle.y2, &rectangle.centerY}) *y += 1;
    found.push_back(rectangle);
  }
  return found;
}

// Grows breadth first over the eight neighbours, with region_ as both queue and result. The
// direction to match is that of regionSum_, so it follows the region as it grows.
void Detection::GrowRegion(Point seed, double tolerance) {
  // Past pi the cosine would rise again, and a wider tolerance would admit fewer pixels.
  const float alignment = static_cast<float>(std::cos(std::min(tolerance, kPi)));
  region_.assign(1, seed);
  regionSum_ = field_.directions[Index(seed)];
  used_[Index(seed)] = 1;
  float least = alignment * Length(regionSum_);
  for (size_t i = 0; i < region_.size(); ++i) {
    const Point p = region_[i];
    for (int y = std::max(p.y - 1, 0); y <= std::min(p.y + 1, field_.height - 1); ++y) {
      for (int x = std::max(p.x - 1, 0); x <= std::min(p.x + 1, field_.width - 1); ++x) {
        const size_t index = Index({x, y});
        const Vector direction = field_.directions[index];
        // From a tolerance of pi / 2 on, least is no longer above 0 and a zero direction would
        // pass, hence the separate test of the magnitude.
        if (used_[index] || field_.magnitudes[index] == 0 || Dot(direction, regionSum_) < least) {
          continue;
        }
        used_[index] = 1;
        region_.push_back({x, y});
        regionSum_ = regionSum_ + direction;
        least = alignment * Length(regionSum_);
      }
    }
  }
}

LsdRectangle Detection::RegionToRect() const {
  double sum = 0, cx = 0, cy = 0;
  for (const Point p : region_) {
    const double weight = field_.magnitudes[Index(p)];
    sum += weight;
    cx += weight * p.x;
    cy += weight * p.y;
  }
  cx /= sum;
  cy /= sum;

  // The direction is the principal axis of inertia.
  double xx = 0, yy = 0, xy = 0;
  for (const Point p : region_) {
    const double weight = field_.magnitudes[Index(p)];
    xx += weight * (p.y - cy) * (p.y - cy);
    yy += weight * (p.x - cx) * (p.x - cx);
    xy -= weight * (p.x - cx) * (p.y - cy);
  }
  const double smaller = 0.5 * (xx + yy - std::sqrt((xx - yy) * (xx - yy) + 4 * xy * xy));
  // This is the eigenvector of the smaller eigenvalue, taken from the row with the larger moment,
  // whose difference is farther from 0. Three pixels of weight 1 in a level row have xx 0, yy 2
  // and xy 0, so theta is atan2(0, -2) = pi, along the row.
  double theta =
      std::abs(xx) > std::abs(yy) ? std::atan2(smaller - xx, xy) : std::atan2(xy, smaller - yy);
  const Vector axis{static_cast<float>(std::cos(theta)), static_cast<float>(std::sin(theta))};
  // An axis has two opposite directions. The one that agrees with the level lines is kept, so the
  // bright side is the same for all rectangles.
  if (std::abs(AngleBetween(axis, regionSum_)) > kPrecision) theta += kPi;

  const double dx = std::cos(theta), dy = std::sin(theta);
  double nearest = 0, farthest = 0, lowest = 0, highest = 0;
  for (const Point p : region_) {
    const double along = (p.x - cx) * dx + (p.y - cy) * dy;
    const double across = (p.y - cy) * dx - (p.x - cx) * dy;
    nearest = std::min(nearest, along);
    farthest = std::max(farthest, along);
    lowest = std::min(lowest, across);
    highest = std::max(highest, across);
  }
  return {cx + nearest * dx,
          cy + nearest * dy,
          cx + farthest * dx,
          cy + farthest * dy,
          std::max(highest - lowest, 1.0),
          cx,
          cy,
          theta,
          dx,
          dy,
          kPrecision,
          kProbability};
}

double Detection::Density(const LsdRectangle& r) const {
  return static_cast<double>(region_.size()) / (std::hypot(r.x2 - r.x1, r.y2 - r.y1) * r.width);
}

// A region that does not fill its rectangle is bent or holds two edges: it grows again from the
// same seed, allowing no more than the directions around the seed vary.
bool Detection::Refine(LsdRectangle& rectangle) {
  if (Density(rectangle) >= kDensityThreshold) return true;
  const Point seed = region_.front();
  const Vector direction = field_.directions[Index(seed)];
  double sum = 0, squares = 0;
  int count = 0;
  for (const Point p : region_) {
    // Every pixel must be released before GrowRegion runs, or the old marks would block the new
    // region.
    used_[Index(p)] = 0;
    if (std::hypot(p.x - seed.x, p.y - seed.y) >= rectangle.width) continue;
    const double difference = AngleBetween(direction, field_.directions[Index(p)]);
    sum += difference;
    squares += difference * difference;
    ++count;
  }
  // The seed itself is counted, so count is at least 1. The new tolerance is twice the standard
  // deviation: differences of 0, 0.1 and 0.2 give about 0.163.
  const double mean = sum / count;
  GrowRegion(seed, 2 * std::sqrt(std::max(squares / count - mean * mean, 0.0)));
  if (region_.size() < 2) return false;
  rectangle = RegionToRect();
  return Density(rectangle) >= kDensityThreshold || ReduceRegionRadius(rectangle);
}

// Drops the pixels farthest from the seed, at 3 / 4 of the last radius each time, and releases
// them for other regions. The seed, at distance 0, stays first. Fewer than two pixels have no
// direction, so the search fails there.
bool Detection::ReduceRegionRadius(LsdRectangle& rectangle) {
  const Point seed = region_.front();
  double radius = std::max(std::hypot(rectangle.x1 - seed.x, rectangle.y1 - seed.y),
                           std::hypot(rectangle.x2 - seed.x, rectangle.y2 - seed.y));
  while (Density(rectangle) < kDensityThreshold) {
    radius *= 0.75;
    std::erase_if(region_, [&](Point p) {
      if (std::hypot(p.x - seed.x, p.y - seed.y) <= radius) return false;
      used_[Index(p)] = 0;
      return true;
    });
    if (region_.size() < 2) return false;
    rectangle = RegionToRect();
  }
  return true;
}

double Detection::RectNfa(const LsdRectangle& rectangle) const {
  const Vector axis{static_cast<float>(rectangle.dx), static_cast<float>(rectangle.dy)};
  const float least = static_cast<float>(std::cos(rectangle.precision));
  int pixels = 0, aligned = 0;
  ForEachColumn(rectangle, field_.width, field_.height, [&](int x, int firstY, int lastY) {
    for (int y = firstY; y <= lastY; ++y) {
      ++pixels;
      // A pixel without a direction gives 0, below least for precisions up to pi / 8: it counts in
      // the total but not as aligned.
      aligned += Dot(field_.directions[Index({x, y})], axis) >= least;
    }
  });
  return Nfa(pixels, aligned, rectangle.probability, logTests_);
}

// Tries slightly different rectangles until one means something; returns the best value.
double Detection::Improve(LsdRectangle& best) const {
  double bestValue = RectNfa(best);
  const auto finer = [](LsdRectangle& r) {
    r.probability /= 2;
    r.precision = r.probability * kPi;
    return true;
  };
  // Takes half a pixel off the width, on both sides, one or the other.
  const auto narrower = [](double shift) {
    // A shift of 0.25 while half the width shrinks by 0.25 keeps one side in place and moves the
    // other by 0.5.
    return [shift](LsdRectangle& r) {
      if (r.width < 1) return false;
      r.x1 -= r.dy * shift, r.x2 -= r.dy * shift;
      r.y1 += r.dx * shift, r.y2 += r.dx * shift;
      r.width -= 0.5;
      return true;
    };
  };
  const auto attempt = [&](auto change) {
    // Starts from the best so far; later steps build on earlier ones even when those brought no
    // gain.
    LsdRectangle r = best;
    for (int step = 0; step < 5 && change(r); ++step) {
      const double value = RectNfa(r);
      if (value <= bestValue) continue;
      best = r;
      bestValue = value;
    }
    return bestValue > 0;
  };
  // Stops at the first attempt that gets above 0. The last one repeats finer on a rectangle that
  // may be narrower by then.
  bestValue > 0 || attempt(finer) || attempt(narrower(0)) || attempt(narrower(0.25)) ||
      attempt(narrower(-0.25)) || attempt(finer);
  return bestValue;
}

}  // namespace

std::array<PointF, 4> LsdRectangle::Corners() const {
  const double x = dy * width / 2, y = dx * width / 2;
  const auto corner = [](double cornerX, double cornerY) {
    return PointF{static_cast<float>(cornerX), static_cast<float>(cornerY)};
  };
  std::array<PointF, 4> corners = {corner(x1 - x, y1 + y), corner(x2 - x, y2 + y),
                                   corner(x2 + x, y2 - y), corner(x1 + x, y1 - y)};
  // The quadrant of the direction tells which corner is leftmost. Rotating keeps the order round
  // the rectangle, on which ForEachColumn relies.
  const int first = x1 < x2 && y1 <= y2 ? 0 : x1 >= x2 && y1 < y2 ? 1 : x1 > x2 ? 2 : 3;
  std::rotate(corners.begin(), corners.begin() + first, corners.end());
  return corners;
}

std::vector<LsdRectangle> LineSegmentDetector::Detect(const FloatImage& image) {
  // Detection takes logarithms of width and height, which must not be 0.
  if (image.IsEmpty()) return {};
  return Detection(image).Run();
}

}  // namespace korvo::scanner
