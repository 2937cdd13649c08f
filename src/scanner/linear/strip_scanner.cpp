#include "scanner/linear/strip_scanner.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "common/limits.h"

namespace korvo::scanner {
namespace {

constexpr int kMostStrips = 63;
constexpr double kLeastHeight = 4;

// From where the line begins and round, the line itself running to the right.
std::array<PointD, 4> CornersOf(const BarPlace& strip) {
  const double c = std::cos(strip.angle), s = std::sin(strip.angle);
  const auto corner = [&](double along, double across) {
    along += strip.slant * across;
    return PointD{along * c - across * s, along * s + across * c};
  };
  const PointD a = corner(strip.alongMin, strip.acrossMin);
  const PointD b = corner(strip.alongMin, strip.acrossMax);
  const PointD d = corner(strip.alongMax, strip.acrossMax);
  const PointD e = corner(strip.alongMax, strip.acrossMin);
  if (b.x > a.x) return {e, d, b, a};
  return {b, a, e, d};
}

// Shortens a strip whose middle leaves the image: nobody knows what is out there.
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

}  // namespace

bool StripScanner::Scan(const BarPlace& place, int number) {
  // One less than a power of two, so that every round halves the distances.
  int count = 3;
  while (count < kMostStrips && place.Length() / (2 * count + 1) >= kLeastHeight) {
    count = 2 * count + 1;
  }
  const double height = place.Length() / count;
  const double margin = 10 + place.Width() / 5;
  std::vector<std::optional<Symbols>> strips(count + 2);
  strips.front() = strips.back() = Symbols();
  bool found = false;
  for (int step = (count + 1) / 2; step > 0; step /= 2) {
    for (int i = step; i <= count; i += 2 * step) {
      const Symbols &before = *strips[i - step], &after = *strips[i + step];
      if (!before.empty() && before == after) {
        strips[i] = before;
        continue;
      }
      if (context_.IsTimedOut() || ++lines_ > limits::kMaxScanLines) return found;
      const double along = place.alongMin + (i - 1) * height;
      // Upright lines keep to the pixels.
      const BarPlace strip{
          {place.angle, along, along + height, std::floor(place.acrossMin - margin),
           std::ceil(place.acrossMax + margin)},
          place.slant};
      strips[i] = ScanStrip(CutToImage(strip, context_.Gray().Size()), number);
      found = found || std::ranges::any_of(
                           *strips[i], [&](size_t symbol) { return !groups_.MayBePart(symbol); });
    }
  }
  return found;
}

StripScanner::Symbols StripScanner::ScanStrip(const BarPlace& strip, int number) {
  if (strip.Width() < 1) return {};
  ScanLine line(context_, groups_, CornersOf(strip));
  line.lineNumber = number;
  ScanLine turned = line.Turned();
  readers_.DecodeLine(line);
  readers_.DecodeLine(turned);
  return groups_.TakeLatest();
}

}  // namespace korvo::scanner
