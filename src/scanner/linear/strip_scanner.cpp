#include "scanner/linear/strip_scanner.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "common/limits.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/likeness.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/linear/matching/region_scan_line.h"
#include "scanner/linear/read_type_result_groups.h"

namespace korvo::scanner {
namespace {

// Places that get a second look and show nothing, one after the other: then the rest is no better.
// Where nothing was read at all, fewer tell that.
constexpr int kMostVainLooks = 24, kMostVainAtFirst = 5;
constexpr double kLeastHeight = 4;
// In the width of a place or in its height, whichever is less: labels that nearly touch share one.
constexpr double kMostStrips = 64;
// Where blurred bars are read, as parts of their height. The middle tells most; a glare may leave
// nothing but the ends, which are worth a look where that is quick.
constexpr std::array kBlurredStrips = {0.5, 0.17, 0.83, 0.11, 0.89, 0.33, 0.67, 0.25, 0.75};
constexpr size_t kFewStrips = 3;
// Where so many places were read, the others hold labels, too.
constexpr int kPageOfLabels = 5;
// The confidence of drawings that look like the picture from one end only; others had 83 at most.
constexpr float kSureDrawing = 90;
// High enough to quiet noise, low enough for bars that lean.
constexpr double kBlurredHeight = 8;
// Bars that are alike for so long are no letters: in pixels, and as a part of the symbol's width
// where their place is high enough; how much lines at both ends are alike, 1 being the same.
constexpr double kLeastBar = 12, kLeastBarOfWidth = 0.07, kLeastLikeness = 0.75;
// The same where nothing but drawings may read them, as a part of their place: wood, grass and
// cloth have long lines, too, which come and go. Blurred symbols that were read had 0.87 at least.
constexpr double kPartOfBlurredBar = 0.15, kLikenessOfBlurred = 0.86;
// Bars that lean less look as well in strips that go straight across: the same place was read so.
constexpr double kClearSlant = 0.25;
// How wide the edge of a label is that stands right beside the bars.
constexpr double kFrame = 4;
// Between light and dark, across a symbol: only a Pharmacode has fewer than the four bars of a
// Patch Code. All others have at least nine, and blur leaves half of what changes there.
constexpr int kChangesOfPatchCode = 8, kFewestChanges = 9;
// Text and matrix symbols have edges in two directions.
constexpr double kClearShare = 0.74;
// Nothing but bars, however bent.
constexpr double kSureShare = 0.85;

// From where the line begins and round, the line itself running to the right. Places are counted
// from pixel to pixel, corners like all points.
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

// The strip of this height that begins so far from one end of the bars.
BarPlace Part(BarPlace place, double from, double height) {
  place.alongMin += from;
  place.alongMax = place.alongMin + height;
  return place;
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

// The sum of a few lines along a strip.
std::vector<float> SampleLines(const GrayImage& image, const std::array<PointD, 4>& corners) {
  constexpr int kLines = 4;
  const auto between = [&](int a, int b, int line) {
    return Between(corners[a], corners[b], (line + 0.5) / kLines);
  };
  std::vector<int32_t> sums(ToInt(Length(between(1, 2, 0) - between(0, 3, 0))) + 1);
  for (int i = 0; i < kLines; ++i) {
    AddSamples(image, between(0, 3, i), between(1, 2, i), sums);
  }
  return {sums.begin(), sums.end()};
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

// Whether edges are so steep, and so far from each other, that blur hides no bars. `margin` pixels
// at both ends may show other things.
bool IsSharp(const ScanLine& line, size_t margin) {
  constexpr double kLeast = 3.6;  // symbols that only a drawing reads had 3.2 at most
  std::span<const uint8_t> samples = line.Samples();
  const double meanRun = static_cast<double>(samples.size()) / line.GetRuns().size();
  margin = std::min(margin, samples.size() / 3);
  samples = samples.subspan(margin, samples.size() - 2 * margin);
  int steepest = 0;
  for (size_t i = 1; i < samples.size(); ++i) {
    steepest = std::max(steepest, std::abs(samples[i] - samples[i - 1]));
  }
  const auto [darkest, lightest] = std::ranges::minmax(samples);
  return steepest * meanRun > kLeast * (lightest - darkest);
}

// Whether two places show the same bars: what leans a little or was cut out of a place differs from
// it in no more than that.
bool ShowSameBars(const BarPlace& a, const BarPlace& b) {
  constexpr double kMostTurn = 0.08, kMostTimes = 2;
  const auto areNear = [](double x, double y) { return x < kMostTimes * y && y < kMostTimes * x; };
  return Geometry::AngleDifference(a.angle, b.angle) < kMostTurn && areNear(a.Width(), b.Width()) &&
         areNear(a.Length(), b.Length()) &&
         2.0 * Length(a.Middle() - b.Middle()) < std::min(a.Length(), a.Width());
}

float MostConfidence(const DecodeResultList& results) {
  float most = 0;
  for (const DecodeResult& result : results) most = std::max(most, result.confidence);
  return most;
}

}  // namespace

bool StripScanner::Scan(const BarPlace& place, int number) {
  const int changes = LinearRegionLocator::CountChanges(context_.Gray(), place);
  // In the whole image few lines may miss a low symbol.
  const bool hasManyBars = number < 0 || changes >= kFewestChanges;
  if (!hasManyBars && changes < kChangesOfPatchCode && !MayHaveFewBars(place)) {
    context_.Note(
        [&] { return ScanNote("linear symbol", "a place of too few bars", place.Corners()); });
    return false;
  }
  const bool found = ScanClosely(place, number, hasManyBars);
  if (hasManyBars) scanned_.push_back({place, number});
  return found;
}

bool StripScanner::ScanRest() {
  // Neighbours may share a place. Each one that is read leaves less around the next.
  constexpr int kMostRounds = 2;
  bool found = false, foundHere = false;
  for (const auto& [place, number] : scanned_) {
    if (place.slant != 0 && foundHere) continue;
    foundHere = false;
    for (int i = 0; i < kMostRounds && ScanUnreadParts(place, number); ++i) foundHere = true;
    if (!groups_.IsProvedAt(place.Middle())) {
      context_.Note([&] {
        return ScanNote("linear symbol", "bars in which no reader finds a symbol", place.Corners());
      });
    }
    found |= foundHere;
  }
  return found;
}

bool StripScanner::ScanUnreadParts(const BarPlace& place, int number) {
  bool found = false;
  for (const BarPlace& rest : UnreadParts(place)) {
    // What is lower than the symbol beside it was missed by the strips across both.
    const bool isWhole = rest.Width() == place.Width();
    const auto parts =
        isWhole ? std::vector{rest} : LinearRegionLocator::LocateWithin(context_.Gray(), rest);
    bool foundHere = false;
    for (const BarPlace& part : parts) {
      if (foundHere && part.slant != 0) continue;
      foundHere = (!isWhole && part.share >= kClearShare && ScanClosely(part, number)) ||
                  ScanHard(part, number);
      found |= foundHere;
    }
    found |= foundHere || ScanCores(rest, number);
  }
  return found;
}

bool StripScanner::IsRead(const BarPlace& place) const {
  constexpr int kSteps = 10;
  for (int i = 0; i < kSteps; ++i) {
    BarPlace next = place;
    next.acrossMin = next.acrossMax = place.acrossMin + (i + 0.5) / kSteps * place.Width();
    if (!groups_.IsProvedAt(next.Middle())) return false;
  }
  return true;
}

std::vector<BarPlace> StripScanner::UnreadParts(const BarPlace& place) const {
  constexpr int kSteps = 20;
  constexpr double kLeastPart = 0.35;
  // A symbol is about as wide as high at least.
  const double least = std::min(kLeastPart * place.Width(), place.Length());
  const double step = place.Width() / kSteps;
  const auto isRead = [&](int i) {
    BarPlace next = place;
    next.acrossMin = next.acrossMax = place.acrossMin + (i + 0.5) * step;
    return groups_.IsProvedAt(next.Middle());
  };
  std::vector<BarPlace> parts;
  for (int first = 0; first < kSteps; ++first) {
    int end = first;
    while (end < kSteps && !isRead(end)) ++end;
    // A symbol ends somewhere between the middles of two steps.
    BarPlace part = place;
    part.acrossMin += (first > 0 ? first + 0.5 : 0) * step;
    part.acrossMax -= (end < kSteps ? kSteps - end + 0.5 : 0) * step;
    if (part.Width() >= least) parts.push_back(part);
    first = end;
  }
  return parts;
}

bool StripScanner::ScanHard(const BarPlace& place, int number) {
  // Much of it may lie in a place beside this one, that was read.
  if (place.share < kClearShare || HasLookedEnough() || groups_.IsProvedAt(place.Middle()) ||
      WasVain(place) || !HasLongBars(place)) {
    return false;
  }
  const bool found = ScanDamaged(place, number) || ScanAllBlurred(place, number);
  placesRead_ += found;
  vainLooks_ = found ? 0 : vainLooks_ + 1;
  if (!found) vainPlaces_.push_back(place);
  return found;
}

bool StripScanner::HasLookedEnough() const {
  return vainLooks_ >= (placesRead_ > 0 ? kMostVainLooks : kMostVainAtFirst);
}

bool StripScanner::WasVain(const BarPlace& place) const {
  // Letters and frames beside the bars spoil a place: one with fewer of them is worth another look.
  constexpr double kPurer = 0.05;
  return std::ranges::any_of(vainPlaces_, [&](const BarPlace& vain) {
    return place.share <= vain.share + kPurer && ShowSameBars(vain, place);
  });
}

bool StripScanner::ScanCores(const BarPlace& place, int number) {
  if (place.slant != 0 || place.Length() < kLeastBar || HasLookedEnough() ||
      groups_.IsProvedAt(place.Middle())) {
    return false;
  }
  const auto cores = LinearRegionLocator::FindCores(context_.Gray(), place);
  return std::ranges::any_of(cores, [&](const BarPlace& core) {
    return ScanClosely(core, number) || ScanHard(core, number);
  });
}

bool StripScanner::ScanDamaged(const BarPlace& place, int number) {
  // Some symbols have bars and spaces so wide that they fall apart into several places.
  constexpr double kWidest = 4;  // in heights
  BarPlace around = place;
  around.acrossMin -= kWidest * place.Length();
  around.acrossMax += kWidest * place.Length();
  // On a high strip a scratch across the bars is hardly a shadow.
  const bool found = ScanThirds(around, number, std::nullopt) && groups_.IsProvedAt(place.Middle());
  return found || ScanThirds(place, number, Fault::Slits) ||
         ScanThirds(place, number, Fault::Specks);
}

bool StripScanner::ScanAllBlurred(const BarPlace& place, int number) {
  // In pixels: no narrower symbol was ever read where it is blurred.
  constexpr double kLeastWidth = 45;
  if (place.Width() < kLeastWidth) return false;
  if (place.slant != 0 && std::abs(place.slant) < kClearSlant) return false;
  const Look byInk{
      .readers = readers_, .leastContrast = RegionScanLine::kFaint, .weighsBars = true};
  // A neighbour may reach into the strips.
  bool found = ScanBlurred(place, number, byInk, kFewStrips) && groups_.IsProvedAt(place.Middle());
  if (found || !HasBars(place, kPartOfBlurredBar * std::min(place.Length(), place.Width()),
                        kLikenessOfBlurred)) {
    return found;
  }
  // It takes long to try all symbols, most of all those of narrow and wide elements. On a page of
  // labels it is worth the time.
  const bool isPage = placesRead_ >= kPageOfLabels;
  for (const auto& [readers, mostVain] : {std::pair{&eanReaders_, kBlurredStrips.size()},
                                          {&moduleReaders_, isPage ? kFewStrips : 2},
                                          {&narrowAndWideReaders_, isPage ? kFewStrips : 1}}) {
    if (found || readers->IsEmpty()) continue;
    const Look drawn{
        .readers = *readers, .leastContrast = RegionScanLine::kFaint, .isForBlurred = true};
    found = ScanBlurred(place, number, drawn, mostVain);
  }
  return found;
}

bool StripScanner::ScanThirds(const BarPlace& place, int number, std::optional<Fault> mends) {
  const double contrast = mends ? RegionScanLine::kClear : RegionScanLine::kStrong;
  const Look look{readers_, contrast, mends};
  const double third = place.Length() / 3;
  bool found = false;
  for (int i = 0; i < 3 && !context_.IsTimedOut(); ++i) {
    const Symbols symbols = ScanStrip(place, place.alongMin + i * third, third, number, look);
    found |= groups_.IsProved(symbols);
    // What a printer or a lens does to the bars it does all the way down.
    if (mends && symbols.empty()) break;
  }
  return found;
}

bool StripScanner::ScanBlurred(const BarPlace& place, int number, Look look, size_t mostVain) {
  const double height = std::min(place.Length() / kFewStrips, kBlurredHeight);
  bool found = false;
  Symbols all;
  const auto isClear = [&](size_t symbol) { return groups_.IsClear(symbol); };
  for (size_t i = 0; i < kBlurredStrips.size() && !context_.IsTimedOut(); ++i) {
    // What one strip has read is worth more of them, until enough say the same.
    const bool isDone = i >= kFewStrips && found && std::ranges::any_of(all, isClear);
    if (isDone || (all.empty() && i >= mostVain)) break;
    const double middle = place.alongMin + kBlurredStrips[i] * place.Length();
    const Symbols symbols = ScanStrip(place, middle - height / 2, height, number, look);
    all.insert(symbols.begin(), symbols.end());
    found |= groups_.IsProved(symbols);
    // The check characters of these leave little doubt.
    if (found && &look.readers == &moduleReaders_) break;
    if (all.empty()) look.leastContrast = RegionScanLine::kClear;
  }
  return found;
}

bool StripScanner::MayHaveFewBars(const BarPlace& place) const {
  return ReaderRegistry::TraitsOf(context_.ReadTypeMask()).isOfFewBars ||
         (!place.isPart && place.share >= kClearShare && placesRead_ == 0);
}

bool StripScanner::HasLongBars(const BarPlace& place) const {
  const double most = place.Length() - kBlurredHeight;
  return most >= kLeastBar &&
         HasBars(place, std::clamp(kLeastBarOfWidth * place.Width(), kLeastBar, most),
                 kLeastLikeness);
}

bool StripScanner::HasBars(const BarPlace& place, double length, double likeness) const {
  const auto samples = [&](double along) {
    const BarPlace strip{{place.angle, along - kBlurredHeight / 2, along + kBlurredHeight / 2,
                          place.acrossMin, place.acrossMax},
                         place.share,
                         place.slant};
    return SampleLines(context_.Gray(), CornersOf(strip));
  };
  const auto isProvedAt = [&](double along) {
    return groups_.IsProvedAt(Part(place, along - place.alongMin, 0).Middle());
  };
  // Noise and letters beside the bars make the place lean.
  const size_t mostShift = 2 + ToInt(length / 5);
  constexpr int kTries = 7;
  for (int i = 0; i < kTries; ++i) {
    const double first = place.alongMin + (i + 0.5) / kTries * place.Length() - length / 2;
    // The bars of a symbol that was read tell nothing of what stands beside it.
    if (isProvedAt(first) || isProvedAt(first + length)) continue;
    if (MostLikeness(samples(first), samples(first + length), mostShift) >= likeness) {
      return true;
    }
  }
  return false;
}

bool StripScanner::ScanClosely(const BarPlace& place, int number, bool hasManyBars) {
  // One less than a power of two, so that every round halves the distances.
  const double least =
      std::max(kLeastHeight, std::min(place.Length(), place.Width()) / kMostStrips);
  int count = 3;
  while (place.Length() / (2 * count + 1) >= least) count = 2 * count + 1;
  const double height = place.Length() / count;
  std::vector<std::optional<Symbols>> strips(count + 2);
  strips.front() = strips.back() = Symbols();
  bool found = false;
  bool isEmpty = true;
  Symbols all;
  for (int step = (count + 1) / 2; step > 0; step /= 2) {
    // A few strips are enough for what is no linear symbol.
    const int seen = (count + 1) / (2 * step) - 1;
    const auto isVain = [&] {
      if (seen != 3) return seen == 31;
      const bool mayBeBent = place.share > kSureShare;
      return !hasManyBars || (!mayBeBent && !HasLongBars(place));
    };
    if (isEmpty && isVain()) return false;
    for (int i = step; i <= count; i += 2 * step) {
      const Symbols &before = *strips[i - step], &after = *strips[i + step];
      // An add-on alone does not tell that nothing else is there.
      if (before == after && groups_.IsProved(before) && groups_.AreClear(before)) {
        strips[i] = before;
        continue;
      }
      if (found && IsRead(Part(place, (i - 1) * height, height))) {
        strips[i] = before.empty() ? after : before;
        continue;
      }
      if (context_.IsTimedOut() || ++lines_ > limits::kMaxScanLines) return found;
      // Each place is read both ways, and in the end without what sharpening and dust add to it.
      const double clear = step > 2 ? RegionScanLine::kClear : RegionScanLine::kStrong;
      const double contrast = i / step % 4 == 1 ? clear : RegionScanLine::kFaint;
      strips[i] =
          ScanStrip(place, place.alongMin + (i - 1) * height, height, number, {readers_, contrast});
      found |= groups_.IsProved(*strips[i]);
      isEmpty &= groups_.AreOfFewBars(*strips[i]);
      all.insert(strips[i]->begin(), strips[i]->end());
    }
  }
  found |= groups_.IsProved(all);
  placesRead_ += found;
  return found;
}

StripScanner::Symbols StripScanner::ScanStrip(const BarPlace& place, double along, double height,
                                              int number, const Look& look) {
  const double margin = 10 + place.Width() / 5;
  // Upright lines keep to the pixels.
  const BarPlace strip =
      CutToImage({{place.angle, along, along + height, std::floor(place.acrossMin - margin),
                   std::ceil(place.acrossMax + margin)},
                  place.share,
                  place.slant},
                 context_.Gray().Size());
  if (strip.Width() < 1) return {};
  BarPlace bars = strip;
  bars.acrossMin = std::max(strip.acrossMin, place.acrossMin + kFrame);
  bars.acrossMax = std::min(strip.acrossMax, place.acrossMax - kFrame);
  const auto corners = CornersOf(strip), barCorners = CornersOf(bars);
  RegionScanLine line(context_, corners, look.leastContrast, look.isForBlurred,
                      {Length(barCorners[0] - corners[0]), Length(barCorners[1] - corners[1])});
  if (look.mends && !line.Mend(*look.mends)) return {};
  if (look.weighsBars) line.WeighBars();
  if (look.isForBlurred && (line.IsStriped() || IsSharp(line, ToInt(margin)))) return {};
  line.lineNumber = number;
  line.mayHaveFewBars = MayHaveFewBars(place);
  Symbols symbols = ReadBothWays(line, look);
  if (!symbols.empty() || look.isForBlurred || look.weighsBars || !line.IsFine()) return symbols;
  line.WeighBars();
  return ReadBothWays(line, look);
}

StripScanner::Symbols StripScanner::ReadBothWays(ScanLine& line, const Look& look) {
  const auto read = [&] {
    DecodeResultList results = look.readers.DecodeLine(line);
    for (DecodeResult& result : results) line.Locate(result);
    return results;
  };
  Symbols symbols;
  const auto add = [&](DecodeResultList results) {
    for (DecodeResult& result : results) groups_.Add(std::move(result), symbols);
  };
  DecodeResultList results = read();
  const bool hasTwoWidths = &look.readers == &narrowAndWideReaders_;
  if (look.isForBlurred && hasTwoWidths && MostConfidence(results) < kSureDrawing) {
    // Such drawings may look a little like the picture from its wrong end, too.
    line.Turn();
    DecodeResultList others = read();
    add(MostConfidence(others) > MostConfidence(results) ? std::move(others) : std::move(results));
    return symbols;
  }
  add(std::move(results));
  // It takes long to look for blurred symbols, and few lie beside each other.
  if (look.isForBlurred && groups_.IsProved(symbols)) return symbols;
  line.Turn();
  add(read());
  return symbols;
}

}  // namespace korvo::scanner
