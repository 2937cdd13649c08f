#include "scanner/linear/locating/bar_tracer.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <vector>

#include "common/numbers.h"
#include "scanner/imaging/likeness.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/shapes/oriented_box.h"

namespace korvo::scanner {
namespace {

constexpr int kMostSamples = 256;
constexpr double kStep = 2;  // pixels from one line to the next
constexpr double kLeastLikeness = 0.55;
constexpr float kNoise = 4;          // standard deviation of what is no bar
constexpr double kWell = 0.97;       // so much that the line hardly moved aside
constexpr double kWorse = 0.01;      // so much that it is worth to look where it went
constexpr double kDrift = 0.5;       // pixels that an end may move aside from line to line
constexpr double kMostGuard = 0.1;   // how far guards stand out, as a part of the length
constexpr double kSlanted = 0.03;    // of a line that does not go straight across
constexpr double kMostSlant = 0.15;  // how much sooner one end of the line leaves the bars

struct Line {
  PointD begin, end;
};

// Between its first and last lines.
struct Quad {
  Line first, last;
};

PointD Along(PointD a, PointD b, double part) {
  return {a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
}

Point Round(PointD p) { return {ToInt(std::round(p.x)), ToInt(std::round(p.y))}; }

// Grey values on a line, to be compared with those of its neighbours.
using ProfileScanLine = std::vector<float>;

float MeanOf(const ProfileScanLine& line) {
  return std::accumulate(line.begin(), line.end(), 0.f) / static_cast<float>(line.size());
}

class Tracer {
 public:
  Tracer(const GrayImage& image, const Line& line)
      : image_(&image),
        length_(std::hypot(line.end.x - line.begin.x, line.end.y - line.begin.y)),
        samples_(std::clamp(ToInt(length_ * 1.5), 8, kMostSamples)),
        along_{(line.end.x - line.begin.x) / length_, (line.end.y - line.begin.y) / length_},
        reference_(Sample(line)) {}

  // Squared.
  float Contrast() const {
    const float mean = MeanOf(reference_);
    return std::accumulate(reference_.begin(), reference_.end(), 0.f, [&](float sum, float grey) {
      return sum + (grey - mean) * (grey - mean);
    });
  }

  Quad FollowBoth(const Line& line) const {
    return {Follow(line, {along_.y, -along_.x}), Follow(line, {-along_.y, along_.x})};
  }

 private:
  // Where the outermost bars end to one side: near the last line that looks like the first one, a
  // little farther in where the line is slanted, and farther out where they are guards.
  Line Follow(const Line& first, PointD side) const {
    const std::vector<Line> way = FollowAll(first, side);
    const auto back = static_cast<size_t>(kMostSlant * length_ / kStep);
    const Line& last = way[way.size() > 2 * back ? way.size() - 1 - back : way.size() / 2];
    const double most =
        std::hypot(way.back().begin.x - last.begin.x, way.back().begin.y - last.begin.y) +
        kMostGuard * length_;
    // The first line may lie on the bars in part only.
    const ProfileScanLine bars = Sample(way[way.size() / 2]);
    return {FollowBar(bars, first.begin, last.begin, side, 1, most),
            FollowBar(bars, first.end, last.end, side, -1, most)};
  }

  // All lines that look like the first one.
  std::vector<Line> FollowAll(Line line, PointD side) const {
    std::vector<Line> way{line};
    double beginDrift = kStep * Slant(line, side), endDrift = beginDrift, well = kWell;
    while (true) {
      Line next = Shift(line, side, kStep, beginDrift, endDrift);
      double likeness = LikenessOf(next);
      if (likeness < well) {
        double bestBegin = 0, bestEnd = 0;
        for (const auto& [begin, end] : {std::pair{kDrift, kDrift},
                                         {-kDrift, -kDrift},
                                         {kDrift, 0.0},
                                         {-kDrift, 0.0},
                                         {0.0, kDrift},
                                         {0.0, -kDrift}}) {
          const Line other = Shift(line, side, kStep, beginDrift + begin, endDrift + end);
          const double value = LikenessOf(other);
          if (value <= likeness + 0.004) continue;
          likeness = value;
          next = other;
          bestBegin = begin, bestEnd = end;
        }
        if (likeness < kLeastLikeness) return way;
        beginDrift += bestBegin / 4;
        endDrift += bestEnd / 4;
        well = std::clamp(likeness - kWorse, kLeastLikeness, kWell);
      }
      line = next;
      way.push_back(line);
    }
  }

  // How far the bars lean: pixels along the line for each to the side.
  double Slant(const Line& line, PointD side) const {
    constexpr double kFar = 4;
    double best = 0, most = LikenessOf(Shift(line, side, kFar, 0, 0));
    if (most >= kWell) return 0;
    for (double slant = -0.6; slant < 0.65; slant += 0.1) {
      const double likeness = LikenessOf(Shift(line, side, kFar, kFar * slant, kFar * slant));
      if (likeness <= most + 0.02) continue;
      most = likeness;
      best = slant;
    }
    return best;
  }

  // Of its first bar, in samples. The light may fade along the line, so that its first parts tell
  // what is dark, as soon as there is anything else.
  static int WidthOfFirst(const ProfileScanLine& bars) {
    const auto size = static_cast<int>(bars.size());
    float middle = 0;
    for (int part = size / 8; part <= size; part *= 2) {
      const ProfileScanLine first(bars.begin(), bars.begin() + part);
      middle = MeanOf(first);
      if (std::ranges::max(first) > middle + 2 * kNoise) break;
    }
    int width = 1;
    while (width < size / 2 && bars[width] < middle) ++width;
    return width;
  }

  // From `last` on along the bar whose outer edge comes there from `first`; its inner edge lies
  // `inwards` of it.
  PointD FollowBar(const ProfileScanLine& bars, PointD first, PointD last, PointD side, int inwards,
                   double most) const {
    const int width = inwards > 0 ? WidthOfFirst(bars) : WidthOfFirst({bars.rbegin(), bars.rend()});
    const double half = inwards * width * length_ / samples_ / 2;

    const double way = std::hypot(last.x - first.x, last.y - first.y);
    if (way > 8) side = {(last.x - first.x) / way, (last.y - first.y) / way};
    const auto grey = [&](double out, double aside) {
      return GreyAt({last.x + out * side.x + (half + aside) * along_.x,
                     last.y + out * side.y + (half + aside) * along_.y});
    };
    const float dark = grey(-way / 2, 0), light = grey(-way / 2, -2 * half - inwards);
    const float middle = (dark + light) / 2;
    const auto isDark = [&](double out) {
      return std::min({grey(out, 0), grey(out, -0.5), grey(out, 0.5)}) < middle;
    };
    double out = 0;
    while (out < most && (isDark(out + 1) || isDark(out + 2))) ++out;
    // The bar ends on the way to the next step.
    out += 0.5;
    return {last.x + out * side.x, last.y + out * side.y};
  }

  float GreyAt(PointD p) const {
    int32_t sum = 0;
    AddSamples(*image_, p, p, {&sum, 1});
    return static_cast<float>(sum) / 256;
  }

  // The line `way` further, its ends moved along it.
  Line Shift(const Line& line, PointD side, double way, double begin, double end) const {
    return {
        {line.begin.x + way * side.x + begin * along_.x,
         line.begin.y + way * side.y + begin * along_.y},
        {line.end.x + way * side.x + end * along_.x, line.end.y + way * side.y + end * along_.y}};
  }

  ProfileScanLine Sample(const Line& line) const {
    std::array<int32_t, kMostSamples> sums{};
    const std::span samples = std::span(sums).first(samples_);
    const double half = 0.5 / samples_;
    AddSamples(*image_, Along(line.begin, line.end, half), Along(line.begin, line.end, 1 - half),
               samples);
    ProfileScanLine profile(samples_);
    std::ranges::transform(samples, profile.begin(), [](int32_t sum) { return sum / 256.f; });
    return profile;
  }

  double LikenessOf(const Line& line) const {
    if (!image_->Contains(Round(line.begin)) && !image_->Contains(Round(line.end))) return 0;
    return Likeness(reference_, Sample(line), kNoise);
  }

  const GrayImage* image_;
  double length_;
  int samples_;
  PointD along_;
  ProfileScanLine reference_;
};

// From the middle of one outermost bar to that of the other.
Line MiddleOf(const Quad& symbol) {
  return {Along(symbol.first.begin, symbol.last.begin, 0.5),
          Along(symbol.first.end, symbol.last.end, 0.5)};
}

bool HaveOneDirection(const Line& a, const Line& b) {
  const PointD p{a.end.x - a.begin.x, a.end.y - a.begin.y};
  const PointD q{b.end.x - b.begin.x, b.end.y - b.begin.y};
  return std::abs(p.x * q.y - p.y * q.x) < kSlanted * std::hypot(p.x, p.y) * std::hypot(q.x, q.y);
}

}  // namespace

std::array<Point, 4> BarTracer::ExtendEdges(const GrayImage& image,
                                            const std::array<Point, 4>& strip) {
  const auto line = [&](double part) {
    const auto between = [&](Point a, Point b) {
      return PointD{a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
    };
    return Line{between(strip[0], strip[3]), between(strip[1], strip[2])};
  };
  Line best = line(0.5);
  const double dx = best.end.x - best.begin.x, dy = best.end.y - best.begin.y;
  const double length = std::hypot(dx, dy);
  if (length < 4) return strip;
  Tracer tracer(image, best);
  // Perhaps the strip lies on the symbol in part only.
  for (const double part : {0.1, 0.9}) {
    const Tracer other(image, line(part));
    if (other.Contrast() < 1.7f * tracer.Contrast()) continue;
    tracer = other;
    best = line(part);
  }
  Quad symbol = tracer.FollowBoth(best);
  // A line that does not go straight across leaves the bars early: once more along their middles.
  for (int i = 0; i < 2 && !HaveOneDirection(best, MiddleOf(symbol)); ++i) {
    best = MiddleOf(symbol);
    symbol = Tracer(image, best).FollowBoth(best);
  }
  return {Round(symbol.first.begin), Round(symbol.first.end), Round(symbol.last.end),
          Round(symbol.last.begin)};
}

}  // namespace korvo::scanner
