#include "scanner/linear/strips.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "common/numbers.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/likeness.h"
#include "scanner/imaging/line_sampler.h"

namespace korvo::scanner {
namespace {

// How the grey changes along a strip: light and shades are alike anywhere.
std::vector<float> SampleChanges(const GrayImage& image, const std::array<PointD, 4>& corners) {
  constexpr int kLines = 4;    // in a strip, so that noise counts less
  constexpr size_t kStep = 3;  // in pixels
  const auto between = [&](int a, int b, int line) {
    return Between(corners[a], corners[b], (line + 0.5) / kLines);
  };
  std::vector<int32_t> sums(ToInt(Length(between(1, 2, 0) - between(0, 3, 0))) + 1);
  for (int i = 0; i < kLines; ++i) {
    AddSamples(image, between(0, 3, i), between(1, 2, i), sums);
  }
  std::vector<float> changes;
  for (size_t i = kStep; i < sums.size(); ++i) {
    changes.push_back(static_cast<float>(sums[i] - sums[i - kStep]));
  }
  return changes;
}

// How much two lines look alike, 1 being the same, where the second one may be moved by up to so
// many pixels. On tilted and crumpled labels bars lean more at one end than at the other: each part
// of the line moves by itself.
float MostLikeness(std::span<const float> a, std::span<const float> b, size_t mostShift) {
  constexpr size_t kPart = 60;  // in pixels; shorter ones are alike by chance
  const size_t size = std::min(a.size(), b.size());
  if (size <= 2 * mostShift) return 0;
  const size_t count = size - 2 * mostShift, parts = std::max<size_t>(count / kPart, 1);
  std::vector<float> moved;
  for (size_t i = 0; i < parts; ++i) {
    const size_t first = i * count / parts, length = (i + 1) * count / parts - first;
    float most = -1;
    std::span<const float> best = b.subspan(first, length);
    for (size_t shift = 0; shift <= 2 * mostShift; ++shift) {
      const auto part = b.subspan(shift + first, length);
      const float likeness = Likeness(a.subspan(mostShift + first, length), part);
      if (likeness <= most) continue;
      most = likeness;
      best = part;
    }
    moved.insert(moved.end(), best.begin(), best.end());
  }
  return Likeness(a.subspan(mostShift, count), moved);
}

}  // namespace

std::array<PointD, 4> CornersOf(const BarPlace& strip) {
  const double c = std::cos(strip.angle), s = std::sin(strip.angle);
  const auto corner = [&](double along, double across) {
    along += strip.slant * across;
    return PointD{FromMiddles(along * c - across * s), FromMiddles(along * s + across * c)};
  };
  const PointD a = corner(strip.alongMin, strip.acrossMin);
  const PointD b = corner(strip.alongMin, strip.acrossMax);
  const PointD d = corner(strip.alongMax, strip.acrossMax);
  const PointD e = corner(strip.alongMax, strip.acrossMin);
  if (b.x > a.x) return {e, d, b, a};
  return {b, a, e, d};
}

BarPlace Part(BarPlace place, double from, double height) {
  place.alongMin += from;
  place.alongMax = place.alongMin + height;
  return place;
}

BarPlace CutToImage(BarPlace strip, Size image) {
  const double c = std::cos(strip.angle), s = std::sin(strip.angle);
  const double along = (strip.alongMin + strip.alongMax) / 2;
  const auto cut = [&](double origin, double slope, double last) {
    if (std::abs(slope) < 1e-9) return;
    const auto [from, to] = std::minmax({-origin / slope, (last - origin) / slope});
    strip.acrossMin = std::max(strip.acrossMin, from);
    strip.acrossMax = std::min(strip.acrossMax, to);
  };
  cut(along * c, strip.slant * c - s, image.width - 1);
  cut(along * s, strip.slant * s + c, image.height - 1);
  return strip;
}

bool ShowSameBars(const BarPlace& a, const BarPlace& b) {
  const auto areNear = [](double x, double y) { return x < 2 * y && y < 2 * x; };
  return Geometry::AngleDifference(a.angle, b.angle) < 0.08 && areNear(a.Width(), b.Width()) &&
         areNear(a.Length(), b.Length()) &&
         2.0 * Length(a.Middle() - b.Middle()) < std::min(a.Length(), a.Width());
}

float LikenessAlongBars(const GrayImage& image, const BarPlace& place, double along,
                        double distance) {
  const auto samples = [&](double middle) {
    return SampleChanges(image,
                         CornersOf(Part(place, middle - kComparedHeight / 2, kComparedHeight)));
  };
  // Noise and letters beside the bars make the place lean.
  const size_t mostShift = 2 + ToInt(distance / 5);
  return MostLikeness(samples(along), samples(along + distance), mostShift);
}

}  // namespace korvo::scanner
