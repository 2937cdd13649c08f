#include "scanner/linear/strip_scanner.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <utility>

#include "common/limits.h"
#include "scanner/imaging/geometry.h"
#include "scanner/linear/locating/bar_tracer.h"
#include "scanner/linear/matching/region_scan_line.h"
#include "scanner/linear/matching/whole_line.h"
#include "scanner/linear/strips.h"

namespace korvo::scanner {
namespace {

// In the width of a place or in its height, whichever is less: labels that nearly touch share one.
constexpr double kMostStrips = 64;
// Bars may be low and lean, so that some strips leave them.
constexpr int kFewestStrips = 7;  // by versus
// Strips are read in rounds, each of which halves the distances. So many that show nothing tell
// whether a place that looks like other things is one, and so many that no place is worth more.
constexpr int kFirstRounds = 2, kMostVainRounds = 5;
// The same in pixels that all strips together are long: textures may fill a large picture.
constexpr double kMostVainPixels = 60'000;
// Places that are no higher may be letters and nothing else, in pixels.
constexpr double kLineOfText = 50;  // by photographs
// The confidence of drawings that look like the picture from one end only; others had 83 at most.
constexpr float kSureDrawing = 90;
// Bars that are alike for so long are no letters: in pixels, and as a part of the symbol's width
// where their place is high enough; how much lines at both ends are alike, 1 being the same.
constexpr double kLeastBar = 12, kLeastBarOfWidth = 0.07, kLeastLikeness = 0.75;  // by photographs
// How wide the edge of a label is that stands right beside the bars.
constexpr double kFrame = 4;  // by photographs
// Between light and dark, across a symbol: only a Pharmacode has fewer than the four bars of a
// Patch Code. All others have at least nine, and blur leaves half of what changes there.
constexpr int kChangesOfPatchCode = 8, kFewestChanges = 9;
// Text and matrix symbols have edges in two directions. Only very low symbols have as many in both,
// and patterns that fill a page.
constexpr double kClearShare = 0.74;  // by photographs

// Whether edges are so steep, and so far from each other, that blur hides no bars. `margin` pixels
// at both ends may show other things.
bool IsSharp(const ScanLine& line, size_t margin) {
  // By photographs.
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

float MostConfidence(const DecodeResultList& results) {
  float most = 0;
  for (const DecodeResult& result : results) most = std::max(most, result.confidence);
  return most;
}

// Whether a place shows the same bars as another one, and hardly less beside them: letters and
// frames spoil a place, so that one without is worth another look.
bool ShowsNoMore(const BarPlace& place, const BarPlace& known) {
  constexpr double kPurer = 0.05;  // by photographs
  return place.share <= known.share + kPurer && ShowSameBars(known, place);
}

// The places behind those cores of them that are worth a look of their own.
std::vector<BarPlace> WithCores(std::vector<BarPlace> cores, const std::vector<BarPlace>& places) {
  std::erase_if(cores, [&](const BarPlace& core) {
    return std::ranges::any_of(places,
                               [&](const BarPlace& place) { return ShowsNoMore(core, place); });
  });
  cores.insert(cores.end(), places.begin(), places.end());
  return cores;
}

}  // namespace

bool StripScanner::Scan(const BarPlace& place, int number) {
  const int changes = LinearRegionLocator::CountChanges(context_.Gray(), place);
  const bool hasManyBars = changes >= kFewestChanges && !IsLine(place);
  if (!hasManyBars && changes < kChangesOfPatchCode && !MayHaveFewBars(place)) {
    context_.Note(
        [&] { return ScanNote("linear symbol", "a place of too few bars", place.Corners()); });
    return false;
  }
  const int stripsBefore = stripsOfBars_;
  const bool found = ScanClosely(place, number, hasManyBars);
  if (hasManyBars && stripsOfBars_ > stripsBefore) scanned_.push_back({place, number});
  return found;
}

bool StripScanner::ScanRest() {
  // Neighbours may share a place. Each one that is read leaves less around the next.
  constexpr int kMostRounds = 2;  // by camera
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
  const auto scan = [&](const BarPlace& part) { return ScanClosely(part, number); };
  bool found = false;
  for (const BarPlace& rest : UnreadParts(place)) {
    // What is lower than the symbol beside it was missed by the strips across both.
    std::vector<BarPlace> parts{rest};
    if (rest.Width() < place.Width()) {
      parts = LinearRegionLocator::LocateWithin(context_.Gray(), rest);
      std::erase_if(parts, [](const BarPlace& part) { return part.share < kClearShare; });
      if (std::ranges::any_of(parts, scan)) {
        found = true;
        continue;
      }
    }
    // Bars may stand close to other things: without these.
    const std::vector<BarPlace> cores = FindCores(rest);
    const auto scanWhole = [&](const BarPlace& part) { return ScanWhole(part, number); };
    found |= std::ranges::any_of(cores, scan) || std::ranges::any_of(parts, scanWhole) ||
             ScanHard(WithCores(cores, parts), number);
  }
  return found;
}

std::vector<BarPlace> StripScanner::FindCores(const BarPlace& place) const {
  if (place.slant != 0 || place.Length() < kLeastBar || IsReadAt(place, 0.5)) return {};
  return LinearRegionLocator::FindCores(context_.Gray(), place);
}

bool StripScanner::IsReadAt(const BarPlace& place, double across) const {
  // A wrinkle or a glare may have ended what is known of the bars, and symbols above each other
  // have places of their own.
  const auto isReadThere = [&](double along) {
    BarPlace point = Part(place, along * place.Length(), 0);
    point.acrossMin = point.acrossMax = place.acrossMin + across * place.Width();
    return groups_.IsProvedAt(point.Middle()) || groups_.IsAddOnAt(point.Middle());
  };
  return isReadThere(0.5) || isReadThere(0.25) || isReadThere(0.75);
}

bool StripScanner::IsRead(const BarPlace& place) const {
  constexpr int kSteps = 10;  // fewer may miss what is unread between two symbols
  for (int i = 0; i < kSteps; ++i) {
    if (!IsReadAt(place, (i + 0.5) / kSteps)) return false;
  }
  return true;
}

std::vector<BarPlace> StripScanner::UnreadParts(const BarPlace& place) const {
  constexpr int kSteps = 20;           // tell where a part ends
  constexpr double kLeastPart = 0.35;  // by photographs
  const auto [left, right] = std::ranges::minmax(CornersOf(place), {}, &PointD::x);
  const auto [top, bottom] = std::ranges::minmax(CornersOf(place), {}, &PointD::y);
  const Rectangle box =
      FromEdges(ToInt(left.x) - 1, ToInt(top.y) - 1, ToInt(right.x) + 2, ToInt(bottom.y) + 2);
  if (!groups_.MayBeProvedIn(box)) return {place};
  // A symbol is about as wide as high at least.
  const double least = std::min(kLeastPart * place.Width(), place.Length());
  const double step = place.Width() / kSteps;
  std::vector<BarPlace> parts;
  for (int first = 0; first < kSteps; ++first) {
    int end = first;
    while (end < kSteps && !IsReadAt(place, (end + 0.5) / kSteps)) ++end;
    // A symbol ends somewhere between the middles of two steps.
    BarPlace part = place;
    part.acrossMin += (first > 0 ? first + 0.5 : 0) * step;
    part.acrossMax -= (end < kSteps ? kSteps - end + 0.5 : 0) * step;
    if (part.Width() >= least) parts.push_back(part);
    first = end;
  }
  return parts;
}

bool StripScanner::ScanHard(std::vector<BarPlace> places, int number) {
  std::erase_if(places, [&](const BarPlace& place) {
    return place.share < kClearShare || IsReadAt(place, 0.5) || WasVain(place) ||
           !Shows(place, Evidence::LongBars);
  });
  if (places.empty()) return false;
  std::vector<BarPlace> left = places;
  Evidence seen = Evidence::LongBars;
  for (const Look& look : plan_) {
    if (std::exchange(seen, look.needs) != look.needs) {
      std::erase_if(left, [&](const BarPlace& place) { return !Shows(place, seen); });
    }
    if (std::ranges::any_of(left,
                            [&](const BarPlace& place) { return Take(look, place, number); })) {
      ++placesRead_;
      return true;
    }
  }
  vainPlaces_.insert(vainPlaces_.end(), places.begin(), places.end());
  return false;
}

bool StripScanner::ScanWhole(const BarPlace& place, int number) {
  constexpr double kLeastShare = 2 / 3.0, kLeastWidth = 15, kHighest = 50;  // pixels; by versus
  constexpr int kMostInVain = 6;  // one after the other: textures are full of low places
  if (place.Length() > kHighest || place.share < kLeastShare) return false;
  if (followedInVain_ >= kMostInVain || context_.Plain().MayBeDrawn()) return false;
  std::vector<std::vector<Point>> known;
  for (const double part : {0.5, 0.3, 0.7}) {
    const BarPlace across = Part(place, part * place.Length(), 0);
    const auto isAcross = [&](const std::vector<Point>& bars) {
      return PolygonMath::PointInPolygon(across.Middle(), bars);
    };
    if (std::ranges::any_of(known, isAcross)) continue;
    const auto bars = BarTracer::ExtendEdges(context_.Gray(),
                                             CornersOf(CutToImage(across, context_.Gray().Size())));
    known.emplace_back(bars.begin(), bars.end());
    if (Length(ToDouble(bars[1] - bars[0])) < kLeastWidth) continue;
    WholeLine line(context_, bars);
    line.lineNumber = number;
    if (line.IsReadInAnyWay([&] { return HasRead(ReadBothWays(line, plain_)); })) {
      followedInVain_ = 0;
      return true;
    }
    ++followedInVain_;
  }
  return false;
}

bool StripScanner::Shows(const BarPlace& place, Evidence evidence) const {
  switch (evidence) {
    case Evidence::LongBars:
      return HasLongBars(place);
    case Evidence::WideSymbol:
      // What leans a little looks as well in strips that go straight across: it was read so.
      return place.Width() >= 45 && (place.slant == 0 || std::abs(place.slant) >= 0.25);
    case Evidence::SteadyBars:
      // Wood, grass and cloth have long lines, too, which come and go.
      return HasBars(place, 0.15 * std::min(place.Length(), place.Width()), 0.81);
  }
  return false;
}

bool StripScanner::Take(const Look& look, const BarPlace& place, int number) {
  // Where some places were read, the others hold labels, too.
  const bool isPage = placesRead_ >= 5;
  const size_t mostVain = isPage ? look.mostVainOnPage : look.mostVain;
  const double height = std::min(look.height * place.Length(), look.mostHeight);
  BarPlace around = place;
  around.acrossMin -= look.reach * place.Length();
  around.acrossMax += look.reach * place.Length();
  const auto isClear = [&](size_t symbol) { return groups_.IsClear(symbol); };
  bool found = false;
  Symbols all;
  for (size_t i = 0; i < look.strips.size() && !context_.IsTimedOut(); ++i) {
    // What one strip has read is worth more of them, until enough say the same.
    const bool isDone = i >= Look::kFewStrips && found && std::ranges::any_of(all, isClear);
    if (isDone || (all.empty() && i >= mostVain) || (found && look.endsWithFirst)) break;
    const double along = look.strips[i] * place.Length() - height / 2;
    const Symbols symbols =
        ScanStrip(Part(around, along, height), number, look,
                  i > 0 && all.empty() ? look.contrastLater : look.leastContrast);
    all.insert(symbols.begin(), symbols.end());
    found |= HasRead(symbols);
  }
  return found && (!look.mayMeetNeighbours || IsReadAt(place, 0.5));
}

bool StripScanner::HasRead(const Symbols& symbols) const {
  if (!groups_.IsProved(symbols)) return false;
  WorkLimit::Forgive();
  return true;
}

bool StripScanner::WasVain(const BarPlace& place) const {
  return std::ranges::any_of(vainPlaces_,
                             [&](const BarPlace& vain) { return ShowsNoMore(place, vain); });
}

bool StripScanner::MayHaveFewBars(const BarPlace& place) const {
  return ReaderRegistry::TraitsOf(context_.ReadTypeMask()).isOfFewBars ||
         (!place.isPart && place.share >= kClearShare);
}

bool StripScanner::IsLine(const BarPlace& place) const {
  // No symbol is so many times as high as wide, but a column of them may be.
  constexpr double kHighest = 4;  // by photographs
  if (place.Length() <= kHighest * place.Width()) return false;
  const int parts = ToInt(place.Length() / std::max(place.Width(), kLeastBar)) + 1;
  const double height = place.Length() / parts;
  for (int i = 0; i < parts; ++i) {
    const BarPlace part = Part(place, i * height, height);
    if (LinearRegionLocator::CountChanges(context_.Gray(), part) >= kFewestChanges) return false;
  }
  return true;
}

bool StripScanner::HasLongBars(const BarPlace& place) const {
  const double most = place.Length() - kComparedHeight;
  return most >= kLeastBar &&
         HasBars(place, std::clamp(kLeastBarOfWidth * place.Width(), kLeastBar, most),
                 kLeastLikeness);
}

bool StripScanner::HasBars(const BarPlace& place, double length, double likeness) const {
  const auto isProvedAt = [&](double along) {
    return groups_.IsProvedAt(Part(place, along, 0).Middle());
  };
  constexpr int kTries = 7;  // letters and scratches may spoil some
  for (int i = 0; i < kTries; ++i) {
    const double first = (i + 0.5) / kTries * place.Length() - length / 2;
    // The bars of a symbol that was read tell nothing of what stands beside it.
    if (isProvedAt(first) || isProvedAt(first + length)) continue;
    if (LikenessAlongBars(context_.Gray(), place, first, length) >= likeness) return true;
  }
  return false;
}

bool StripScanner::IsVain(const BarPlace& place, int rounds, bool hasManyBars) const {
  if (rounds > kFirstRounds) {
    return rounds == kMostVainRounds || (1 << rounds) * place.Width() > kMostVainPixels;
  }
  if (rounds < kFirstRounds) return false;
  const bool mayBeBent = place.share > 0.85;  // nothing but bars
  return !hasManyBars || (!mayBeBent && !HasLongBars(place));
}

bool StripScanner::ScanClosely(const BarPlace& place, int number, bool hasManyBars) {
  // One less than a power of two, so that every round halves the distances.
  const double least =
      std::max(kLeastBarHeight, std::min(place.Length(), place.Width()) / kMostStrips);
  int count = 3;
  while (place.Length() / (2 * count + 1) >= least) count = 2 * count + 1;
  // High enough to quiet noise. Those across low bars overlap, and count where some read a symbol.
  const double height = place.Length() / count;
  count = std::max(count, kFewestStrips);
  const double distance = place.Length() / count;
  std::vector<std::optional<Symbols>> strips(count + 2);
  strips.front() = strips.back() = Symbols();
  bool found = false, isEmpty = true;
  Symbols all;
  for (int round = 0, step = (count + 1) / 2; step > 0; ++round, step /= 2) {
    const bool isEnough = height > distance && round == kFirstRounds;
    if (isEmpty && (isEnough || IsVain(place, round, hasManyBars))) return false;
    // Each place is read both ways, and in the end without what sharpening and dust add to it.
    const double clear = step > 2 ? RegionScanLine::kClear : RegionScanLine::kStrong;
    bool seesFaint = true;
    for (int i = step; i <= count; i += 2 * step) {
      seesFaint = !seesFaint;
      const Symbols &before = *strips[i - step], &after = *strips[i + step];
      // An add-on alone does not tell that nothing else is there.
      if (before == after && groups_.IsProved(before) && groups_.AreClear(before)) {
        strips[i] = before;
        continue;
      }
      const BarPlace strip = Part(place, (i - 0.5) * distance - height / 2, height);
      if (found && IsRead(strip)) {
        strips[i] = before.empty() ? after : before;
        continue;
      }
      if (context_.IsTimedOut() || ++lines_ > limits::kMaxScanLines) return found;
      strips[i] = ScanStrip(strip, number, plain_, seesFaint ? RegionScanLine::kFaint : clear,
                            round < kFirstRounds && place.Length() <= kLineOfText);
      found |= HasRead(*strips[i]);
      isEmpty &= groups_.AreOfFewBars(*strips[i]);
      all.insert(strips[i]->begin(), strips[i]->end());
    }
  }
  found |= groups_.IsProved(all);
  placesRead_ += found;
  return found;
}

StripScanner::Symbols StripScanner::ScanStrip(const BarPlace& bars, int number, const Look& look,
                                              double leastContrast, bool mayBeLetters) {
  const double margin = 10 + bars.Width() / 5;
  BarPlace strip = bars, inner = bars;
  // Upright lines keep to the pixels.
  strip.acrossMin = std::floor(bars.acrossMin - margin);
  strip.acrossMax = std::ceil(bars.acrossMax + margin);
  strip = CutToImage(strip, context_.Gray().Size());
  if (strip.Width() < 1) return {};
  inner.acrossMin = std::max(strip.acrossMin, bars.acrossMin + kFrame);
  inner.acrossMax = std::min(strip.acrossMax, bars.acrossMax - kFrame);
  const auto corners = CornersOf(strip), barCorners = CornersOf(inner);
  RegionScanLine line(context_, corners, leastContrast, look.draws,
                      {Length(barCorners[0] - corners[0]), Length(barCorners[1] - corners[1])});
  if (look.mends || look.weighsBars || look.draws) line.MeasureEdges();
  if (look.mends && !line.Mend(*look.mends)) return {};
  if (look.weighsBars) line.WeighBars();
  if (look.draws && (line.IsStriped() || IsSharp(line, ToInt(margin)))) return {};
  line.lineNumber = number;
  if (mayBeLetters && !line.HasManyBars()) return ReadFewBars(line);
  ++stripsOfBars_;
  const bool isFine = line.IsFine();  // which whole pixels don't tell
  line.RoundToPixels();
  Symbols symbols = ReadBothWays(line, look);
  // Whole pixels are the same in any way.
  if (line.IsDrawn() && !line.IsWholePixels() && groups_.AreOfFewBars(symbols)) {
    line.MeasureEdges();
    symbols.merge(ReadBothWays(line, look));
  }
  if (!symbols.empty() || look.draws || look.weighsBars || !isFine) return symbols;
  line.WeighBars();
  line.RoundToPixels();
  return ReadBothWays(line, look);
}

StripScanner::Symbols StripScanner::ReadFewBars(RegionScanLine& line) {
  Symbols symbols;
  for (DecodeResult& result : ofFewBars_.DecodeLine(line)) {
    if (!line.AreBars(result.startRun, result.endRun)) continue;
    line.Locate(result);
    groups_.Add(std::move(result), symbols);
  }
  return symbols;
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
  if (look.comparesEnds && MostConfidence(results) < kSureDrawing) {
    line.Turn();
    DecodeResultList others = read();
    add(MostConfidence(others) > MostConfidence(results) ? std::move(others) : std::move(results));
    return symbols;
  }
  add(std::move(results));
  // It takes long to draw symbols, and few lie beside each other.
  if (look.draws && groups_.IsProved(symbols)) return symbols;
  line.Turn();
  add(read());
  return symbols;
}

}  // namespace korvo::scanner
