#include "scanner/linear/locating/bar_tracer.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <vector>

#include "common/numbers.h"
#include "scanner/imaging/likeness.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {
namespace {

constexpr int kParts = 4, kPart = 56;     // of a long line, and their samples
constexpr double kStep = 2;               // pixels from one line to the next
constexpr double kLeastLikeness = 0.55;   // by sheets
constexpr float kNoise = 4 * 256;         // standard deviation of what is no bar, see AddSamples
constexpr double kLessBehindPaper = 0.1;  // than the same bars; by sharp
constexpr double kWell = 0.97;      // so much that the line hardly moved aside; by photographs
constexpr double kDrift = 0.5;      // pixels that an end may move aside from line to line
constexpr double kMostGuard = 0.1;  // how far guards stand out, as a part of the length; by camera
constexpr double kLeastFrame = 0.018;  // how thick what holds them is, as such a part
constexpr double kMostSlant = 0.15;    // how much sooner one end of the line leaves the bars

struct Line {
  PointD begin, end;

  PointD Way() const { return end - begin; }
};

// Between its first and last lines.
struct Quad {
  Line first, last;

  Line At(double part) const {
    return {Between(first.begin, last.begin, part), Between(first.end, last.end, part)};
  }
};

Point Round(PointD p) { return {ToInt(std::round(p.x)), ToInt(std::round(p.y))}; }

float MeanOf(std::span<const float> greys) {
  return std::accumulate(greys.begin(), greys.end(), 0.f) / static_cast<float>(greys.size());
}

// Between the pixels of short lines, and as close as the pixels of long ones.
int CountSamples(double length) {
  const int close = std::clamp(ToInt(length * 1.5), 8, 256);  // by camera
  return std::clamp(ToInt(length), close, 4096);
}

// Follows the bars that a line crosses.
class Tracer {
 public:
  Tracer(const GrayImage& image, const Line& line)
      : image_(image),
        line_(line),
        length_(Length(line.Way())),
        samples_(CountSamples(length_)),
        along_(Unit(line.Way())),
        greys_(SampleParts(line)) {}

  // Squared.
  float Contrast() const {
    const float mean = MeanOf(greys_);
    return std::accumulate(greys_.begin(), greys_.end(), 0.f, [&](float sum, float grey) {
      return sum + (grey - mean) * (grey - mean);
    });
  }

  // To both sides of the line.
  Quad Follow() const { return {Follow(Across(along_) * -1), Follow(Across(along_))}; }

 private:
  using Greys = std::vector<float>;

  // How far both ends of a line move along it, in pixels.
  struct Drift {
    double begin, end;
  };

  // Where the outermost bars end to one side: near the last line that looks like the first one, a
  // little farther in where the line is slanted, and farther out where they are guards.
  Line Follow(PointD side) const {
    const std::vector<Line> way = FollowAll(side);
    const auto back = static_cast<size_t>(kMostSlant * length_ / kStep);
    const Line& last = way[way.size() > 2 * back ? way.size() - 1 - back : way.size() / 2];
    const double most = Length(way.back().begin - last.begin) + kMostGuard * length_;
    // The first line may lie on the bars in part only.
    const Greys bars = Sample(way[way.size() / 2]);
    return {FollowBar(bars, last, side, 1, most), FollowBar(bars, last, side, -1, most)};
  }

  // All lines that look like the first one.
  std::vector<Line> FollowAll(PointD side) const {
    constexpr double kLeastGain = 0.004;  // by camera
    double before = 1;
    std::vector<Line> way{line_};
    const double slant = kStep * Slant(side);
    Drift drift{slant, slant};
    double well = kWell;
    while (true) {
      const Line last = way.back();
      Line next = Shift(last, side, kStep, drift);
      double likeness = LikenessOf(next);
      if (likeness < well) {
        Drift best{};
        for (const Drift more : {Drift{kDrift, kDrift},
                                 {-kDrift, -kDrift},
                                 {kDrift, 0},
                                 {-kDrift, 0},
                                 {0, kDrift},
                                 {0, -kDrift}}) {
          const Line other =
              Shift(last, side, kStep, {drift.begin + more.begin, drift.end + more.end});
          const double value = LikenessOf(other);
          if (value <= likeness + kLeastGain) continue;
          likeness = value;
          next = other;
          best = more;
        }
        if (likeness < kLeastLikeness || AreOthers(next, likeness, side, before)) return way;
        drift.begin += best.begin / 4;
        drift.end += best.end / 4;
        // What is hardly less alike is not worth a look at where the line went.
        well = std::clamp(likeness - 0.01, kLeastLikeness, kWell);
      }
      before = likeness;
      way.push_back(next);
    }
  }

  // Whether other bars begin on a line, which look a little like these: from there on all lines are
  // much less alike than the last one was. Where a printer left out a row only one or two are.
  // Right behind paper it need not be much.
  bool AreOthers(const Line& line, double likeness, PointD side, double before) const {
    if (likeness >= before - kLessBehindPaper) return false;
    const bool isBehindPaper = LikenessOf(Shift(line, side, -kStep / 2, {})) < kLeastLikeness;
    const double most = before - (isBehindPaper ? kLessBehindPaper : 0.3);
    if (likeness >= most) return false;
    for (int i = 1; i < 4; ++i) {
      if (LikenessOf(Shift(line, side, i * kStep, {})) >= most) return false;
    }
    return true;
  }

  // How far the bars lean: pixels along the line for each to the side.
  double Slant(PointD side) const {
    constexpr double kFar = 4, kLeastGain = 0.02;  // by camera
    const auto likenessAt = [&](double slant) {
      return LikenessOf(Shift(line_, side, kFar, {kFar * slant, kFar * slant}));
    };
    double best = 0, most = likenessAt(0);
    if (most >= kWell) return 0;
    for (double slant = -0.6; slant < 0.65; slant += 0.1) {
      const double likeness = likenessAt(slant);
      if (likeness <= most + kLeastGain) continue;
      most = likeness;
      best = slant;
    }
    return best;
  }

  // Of its first bar, in samples. The light may fade along the line, so that its first parts tell
  // what is dark, as soon as there is anything else.
  static int WidthOfFirst(const Greys& bars) {
    const auto size = static_cast<int>(bars.size());
    float middle = 0;
    for (int part = size / 8; part <= size; part *= 2) {
      const std::span first = std::span(bars).first(part);
      middle = MeanOf(first);
      if (std::ranges::max(first) > middle + 2 * kNoise) break;
    }
    int width = 1;
    while (width < size / 2 && bars[width] < middle) ++width;
    return width;
  }

  // From a line on along its first bar or its last one, whose inner edge lies `inwards` of its end.
  PointD FollowBar(const Greys& bars, const Line& line, PointD side, int inwards,
                   double most) const {
    const PointD first = inwards > 0 ? line_.begin : line_.end;
    const PointD last = inwards > 0 ? line.begin : line.end;
    const int width = inwards > 0 ? WidthOfFirst(bars) : WidthOfFirst({bars.rbegin(), bars.rend()});
    const double half = inwards * width * length_ / samples_ / 2;

    const double way = Length(last - first);
    if (way > 8) side = Unit(last - first);
    const auto grey = [&](double out, double aside) {
      return GreyAt(last + side * out + along_ * (half + aside));
    };
    const float dark = grey(-way / 2, 0), light = grey(-way / 2, -2 * half - inwards);
    const float middle = (dark + light) / 2;
    const auto darkest = [&](double out) {
      return std::min({grey(out, 0), grey(out, -0.5), grey(out, 0.5)});
    };
    const auto isDark = [&](double out) { return darkest(out) < middle; };
    // A scratch may cover a pixel of it. Behind a narrow gap between two symbols other bars begin.
    const auto goesOn = [&](double out) {
      return isDark(out) && LikenessOf({line.begin + side * out, line.end + side * out}) >=
                                std::max(LikenessOf(line) - kLessBehindPaper, kLeastLikeness);
    };
    // A frame that touches all bars is as dark beside them. So are the lines between the rows of a
    // stacked symbol, which are thinner.
    const auto isFrame = [&](double out) {
      const double beside = -2 * half - inwards;
      return dark + kNoise < light && grey(out, beside) < middle &&
             grey(out + kLeastFrame * length_, beside) < middle;
    };
    double out = 0;
    while (out < most && !isFrame(out + 1) && (isDark(out + 1) || goesOn(out + 2))) ++out;
    // The bar ends on the way to the next step.
    const float here = darkest(out), next = darkest(out + 1);
    const bool isBetween = here < middle && next > middle;
    return last + side * (out + (isBetween ? (middle - here) / (next - here) : 0.5));
  }

  float GreyAt(PointD p) const {
    int32_t grey = 0;
    AddSamples(image_, p, p, {&grey, 1});
    return static_cast<float>(grey);
  }

  // The line `way` further to the side.
  Line Shift(const Line& line, PointD side, double way, Drift drift) const {
    return {line.begin + side * way + along_ * drift.begin,
            line.end + side * way + along_ * drift.end};
  }

  Greys Sample(const Line& line) const {
    std::vector<int32_t> samples(samples_);
    AddPart(line, 0, samples);
    return {samples.begin(), samples.end()};
  }

  // Both ends and some between, which are enough to tell where a long line goes.
  Greys SampleParts(const Line& line) const {
    if (samples_ <= kParts * kPart) return Sample(line);
    std::array<int32_t, kParts * kPart> samples{};
    for (int i = 0; i < kParts; ++i) {
      AddPart(line, i * (samples_ - kPart) / (kParts - 1),
              std::span(samples).subspan(i * kPart, kPart));
    }
    return {samples.begin(), samples.end()};
  }

  // The samples of a line from the one with this number on.
  void AddPart(const Line& line, int first, std::span<int32_t> samples) const {
    const auto at = [&](double number) {
      return Between(line.begin, line.end, (number + 0.5) / samples_);
    };
    AddSamples(image_, at(first), at(first + static_cast<double>(samples.size()) - 1), samples);
  }

  double LikenessOf(const Line& line) const {
    if (!image_.Contains(Round(line.begin)) && !image_.Contains(Round(line.end))) return 0;
    return Likeness(greys_, SampleParts(line), kNoise);
  }

  const GrayImage& image_;
  const Line line_;
  const double length_;
  const int samples_;
  const PointD along_;
  const Greys greys_;
};

// Through the middle of a strip, unless that seems to lie on the symbol in part only.
Line ChooseLine(const GrayImage& image, const Quad& strip) {
  constexpr float kMuchMore = 1.7f;  // by camera
  Line best = strip.At(0.5);
  float most = Tracer(image, best).Contrast();
  for (const double part : {0.1, 0.9}) {
    const Line line = strip.At(part);
    const float contrast = Tracer(image, line).Contrast();
    if (contrast <= kMuchMore * most) continue;
    most = contrast;
    best = line;
  }
  return best;
}

std::array<Point, 4> RoundAll(const Quad& quad) {
  return {Round(quad.first.begin), Round(quad.first.end), Round(quad.last.end),
          Round(quad.last.begin)};
}

bool HaveOneDirection(const Line& a, const Line& b) {
  return std::abs(Cross(Unit(a.Way()), Unit(b.Way()))) < 0.03;
}

}  // namespace

std::array<Point, 4> BarTracer::ExtendEdges(const GrayImage& image,
                                            const std::array<PointD, 4>& strip) {
  const Quad seen{{strip[0], strip[1]}, {strip[3], strip[2]}};
  if (Length(seen.At(0.5).Way()) < 4) return RoundAll(seen);
  Line line = ChooseLine(image, seen);
  Quad symbol = Tracer(image, line).Follow();
  // A line that does not go straight across leaves the bars early: once more along their middles,
  // each time kMostSlant nearer to straight.
  constexpr int kMostTimes = 5;  // by sharp
  for (int i = 0; i < kMostTimes && !HaveOneDirection(line, symbol.At(0.5)); ++i) {
    line = symbol.At(0.5);
    symbol = Tracer(image, line).Follow();
  }
  return RoundAll(symbol);
}

}  // namespace korvo::scanner
