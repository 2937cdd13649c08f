#include "scanner/linear/matching/bars_only_scan_engine.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "scanner/imaging/vectors.h"

namespace korvo::scanner {
namespace {

// How much spaces may differ, in parts of the wider one.
constexpr float kMostUneven = 0.3f;
// In narrow bars; two are usual.
constexpr float kWidestSpace = 4;  // by photographs
// Up to here bars are all alike, beside the narrowest one.
constexpr float kMostNarrow = 1.5f;  // by photographs
// How far bars may be from the mean of those like them, in parts of what parts wide from narrow.
constexpr float kMostOff = 0.36f;  // by sharp
// How many times as far it is to the next bar from where a wide bar begins as from a narrow one:
// 5 to 3 as a rule, however thick the ink.
constexpr float kLeastStep = 1.4f, kMostStep = 1.9f;  // by sharp
// Where all bars are alike, in spaces; a half and one and a half are usual. Stripes lie between.
constexpr float kWidestNarrow = 0.75f, kNarrowestWide = 1.25f;  // by photographs

// In pixels. Smaller ones leave nothing to measure.
constexpr float kLeastModule = 0.9f;

// Outermost bars may be wider by so much: pictures that were made smaller have a whole pixel there
// where a part of one remained. Wide bars are two modules wider than narrow ones.
constexpr float kWholePixel = 1.1f * ScanLine::kPartsOfPixel;

// What drawn bars that are alike differ by, measured where they are turned, and what rounding to
// whole pixels makes of that.
constexpr float kMostUnequal = 0.25f * ScanLine::kPartsOfPixel;
constexpr float kMostRounded = ScanLine::kPartsOfPixel + kMostUnequal;

// Bars with equal spaces between them.
struct EqualWidthGroup {
  int first = 0, last = 0;  // the runs of the outermost bars
  int spaces = 0;           // their sum

  int Bars() const { return (last - first) / 2 + 1; }
  float Space() const { return static_cast<float>(spaces) / std::max(Bars() - 1, 1); }
};

// What bars and spaces may differ by that a program moved to whole pixels.
float RoundingOf(const ScanLine& line) {
  return line.IsWholePixels() ? ScanLine::kPartsOfPixel : 0;
}

// As many of the bars from `first` on as there are.
EqualWidthGroup FindGroup(const ScanLine& line, int first) {
  const RunLengthList& runs = line.GetRuns();
  const float rounding = RoundingOf(line);
  EqualWidthGroup group{first, first};
  for (int space = first + 1; space + 2 < static_cast<int>(runs.size()); space += 2) {
    const float mean = group.spaces > 0 ? group.Space() : runs[space];
    const float wider = std::max<float>(mean, runs[space]);
    if (std::abs(runs[space] - mean) > std::max(kMostUneven * wider, rounding)) break;
    group.spaces += runs[space];
    group.last = space + 1;
  }
  return group;
}

// The bars that are wide, or not, on average: without the outermost ones where there are others.
float MeanBar(const RunLengthList& runs, const EqualWidthGroup& group, float middle, bool isWide) {
  const auto meanOf = [&](int first, int last) {
    float sum = 0, count = 0;
    for (int bar = first; bar <= last; bar += 2) {
      if ((runs[bar] > middle) != isWide) continue;
      sum += runs[bar];
      ++count;
    }
    return count > 0 ? sum / count : 0;
  };
  const float mean = meanOf(group.first + 2, group.last - 2);
  return mean > 0 ? mean : meanOf(group.first, group.last);
}

// How far a bar begins from where it should, in pixels: the one that is farthest off. The others
// tell where that is.
float MostOff(const ScanLine& line, const EqualWidthGroup& group, TextView letters) {
  std::vector<PointD> bars;  // modules across, pixels down
  PointD place, sum;
  for (int bar = group.first; bar <= group.last; bar += 2) {
    bars.push_back(place);
    sum = sum + place;
    place =
        place + PointD{letters[bars.size() - 1] == u'W' ? 5.0 : 3.0, line.WidthOf(bar, bar + 1)};
  }
  const PointD middle = sum * (1.0 / static_cast<double>(bars.size()));
  double both = 0, square = 0;
  for (const PointD bar : bars) {
    both += (bar.x - middle.x) * (bar.y - middle.y);
    square += (bar.x - middle.x) * (bar.x - middle.x);
  }
  double most = 0;
  for (const PointD bar : bars) {
    most = std::max(most, std::abs(bar.y - middle.y - both / square * (bar.x - middle.x)));
  }
  return static_cast<float>(most);
}

// One letter for each bar. None where these bars are no symbol.
std::optional<Text> ToLetters(const ScanLine& line, const EqualWidthGroup& group,
                              const BarsOnlySymbology& symbology) {
  const RunLengthList& runs = line.GetRuns();
  if (group.Bars() < symbology.minBars || group.Bars() > symbology.maxBars) return std::nullopt;
  // A bar that the line begins or ends in may be wider.
  if (runs[group.first - 1] == 0 || runs[group.last + 1] == 0) return std::nullopt;
  float narrowest = runs[group.first], widest = narrowest;
  for (int bar = group.first; bar <= group.last; bar += 2) {
    narrowest = std::min<float>(narrowest, runs[bar]);
    widest = std::max<float>(widest, runs[bar]);
  }
  const float space = group.Space();
  if (space > kWidestSpace * narrowest) return std::nullopt;
  // However thick the ink, a narrow bar and a space have three modules, a wide one and a space
  // five.
  const bool isNarrow = widest >= kMostNarrow * narrowest || narrowest < space;
  const float module = (narrowest + space) / (isNarrow ? 3 : 5);
  const float quietZone = symbology.quietZoneRatio * module;
  if (!HasQuietZone(line, group.first - 1, -1, quietZone, module, quietZone) ||
      !HasQuietZone(line, group.last + 1, 1, quietZone, module, quietZone)) {
    return std::nullopt;
  }
  if (widest < kMostNarrow * narrowest || widest - narrowest <= kMostRounded) {
    const float width = MeanBar(runs, group, widest, false) / space;
    if (width > kWidestNarrow && width < kNarrowestWide) return std::nullopt;
    return Text(group.Bars(), width > 1 ? u'W' : u'N');
  }
  const float middle = (narrowest + widest) / 2;
  const float narrow = MeanBar(runs, group, middle, false);
  const float wide = MeanBar(runs, group, middle, true);
  // Finer bars are drawn exactly, or nobody could read them.
  constexpr float kLeastRounded = 3 * ScanLine::kPartsOfPixel;
  const float rounding = space >= kLeastRounded ? RoundingOf(line) : 0, off = rounding / 2;
  const float ofWide = wide + space, ofNarrow = narrow + space;
  if (ofWide + off < kLeastStep * (ofNarrow - off)) return std::nullopt;
  if (ofWide - off > kMostStep * (ofNarrow + off)) return std::nullopt;
  Text letters;
  for (int bar = group.first; bar <= group.last; bar += 2) {
    const bool isWide = runs[bar] > middle, isOutermost = bar == group.first || bar == group.last;
    const float most = std::max(kMostOff * (wide - narrow), isOutermost ? kWholePixel : 0);
    if (std::abs(runs[bar] - (isWide ? wide : narrow)) > most) return std::nullopt;
    const float apart = isWide ? widest - runs[bar] : runs[bar] - narrowest;
    if (line.IsWholePixels() && apart > rounding + kMostUnequal) return std::nullopt;
    letters += isWide ? u'W' : u'N';
  }
  // Rounding moves each bar by half a pixel, but never more: other symbols have other distances.
  constexpr float kMostMoved = 0.75f;  // by sharp
  if (rounding > 0 && MostOff(line, group, letters) > kMostMoved) return std::nullopt;
  return letters;
}

}  // namespace

bool HasQuietZone(const ScanLine& line, int run, int step, float width, float narrowBar,
                  float atBorder) {
  constexpr float kWidestDust = 0.6f;  // in narrow bars
  const RunLengthList& runs = line.GetRuns();
  const int last = static_cast<int>(runs.size()) - 1;
  float white = 0;
  for (; white < width; run += 2 * step) {
    white += runs[run];
    if (run == 0 || run == last) return white >= atBorder || !line.IsEnd(run);
    if (runs[run + step] >= kWidestDust * narrowBar) return white >= width;
  }
  return true;
}

DecodeResultList BarsOnlyScanEngine::Scan(const ScanLine& line,
                                          const BarsOnlySymbology& symbology) {
  const RunLengthList& runs = line.GetRuns();
  DecodeResultList results;
  for (int first = 1; first + 1 < static_cast<int>(runs.size()); first += 2) {
    const EqualWidthGroup group = FindGroup(line, first);
    auto letters = ToLetters(line, group, symbology);
    if (!letters) {
      // None begins inside: there is no quiet zone, but a space like the others.
      first = std::max(first, group.last - 2);
      continue;
    }
    // Spaces are as wide as two narrow bars, wide bars as three.
    const auto wide = std::ranges::count(*letters, u'W');
    const auto modules = static_cast<float>(3 * group.Bars() - 2 + 2 * wide);
    const float module = line.WidthOf(first, group.last) / modules;
    if (module >= kLeastModule) {
      results.emplace_back(std::move(*letters), first, group.last, 0, 0, symbology.readType);
      results.back().confidence = 100;
      results.back().module = module;
    }
    first = group.last;
  }
  return results;
}

}  // namespace korvo::scanner
