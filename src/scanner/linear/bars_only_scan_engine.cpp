#include "scanner/linear/bars_only_scan_engine.h"

#include <algorithm>
#include <optional>

namespace korvo::scanner {
namespace {

// How much spaces may differ, in parts of their mean.
constexpr float kMostUneven = 0.3f;
// In narrow bars; two are usual.
constexpr float kWidestSpace = 4;
// From here on a bar is wide, beside the narrowest one; between the two nobody can tell.
constexpr float kMostNarrow = 1.5f, kLeastWide = 1.8f;
// How many times as far it is to the next bar from where a wide bar begins as from a narrow one:
// 5 to 3 as a rule, however thick the ink.
constexpr float kLeastStep = 1.25f, kMostStep = 1.9f;
// Where all bars are alike, in spaces; a half and one and a half are usual. Stripes lie between.
constexpr float kWidestNarrow = 0.75f, kNarrowestWide = 1.25f;

// The last of the bars from `first` on that have equal spaces between them.
int LastBar(const RunLengthList& runs, int first) {
  int last = first, sum = 0;
  for (int space = first + 1; space + 2 < static_cast<int>(runs.size()); space += 2) {
    const int before = (space - first) / 2;
    const float mean = before > 0 ? static_cast<float>(sum) / before : runs[space];
    if (std::abs(runs[space] - mean) > kMostUneven * mean) break;
    sum += runs[space];
    last = space + 1;
  }
  return last;
}

// One letter for each bar. None where these bars are no symbol.
std::optional<Text> ToLetters(const RunLengthList& runs, int first, int last,
                              const BarsOnlySymbology& symbology) {
  const int bars = (last - first) / 2 + 1;
  if (bars < symbology.minBars || bars > symbology.maxBars) return std::nullopt;
  int narrowest = runs[first], widest = runs[first], spaces = 0;
  for (int bar = first; bar <= last; bar += 2) {
    narrowest = std::min(narrowest, runs[bar]);
    widest = std::max(widest, runs[bar]);
    if (bar < last) spaces += runs[bar + 1];
  }
  const float space = static_cast<float>(spaces) / (bars - 1);
  if (space > kWidestSpace * narrowest) return std::nullopt;
  // Where no bar is narrow, half a space is as wide as one.
  const float narrow = std::min<float>(narrowest, space / 2);
  if (!symbology.HasQuietZones(runs[first - 1], runs[last + 1], narrow)) return std::nullopt;
  if (widest < kMostNarrow * narrowest) {
    const float width = (narrowest + widest) / (2 * space);
    if (width > kWidestNarrow && width < kNarrowestWide) return std::nullopt;
    return Text(bars, width > 1 ? u'W' : u'N');
  }
  const float step = (widest + space) / (narrowest + space);
  if (step < kLeastStep || step > kMostStep) return std::nullopt;
  Text letters;
  for (int bar = first; bar <= last; bar += 2) {
    const float width = static_cast<float>(runs[bar]) / narrowest;
    if (width > kMostNarrow && width < kLeastWide) return std::nullopt;
    letters += width < kLeastWide ? u'N' : u'W';
  }
  return letters;
}

}  // namespace

DecodeResultList BarsOnlyScanEngine::Scan(const ScanLine& line,
                                          const BarsOnlySymbology& symbology) {
  const RunLengthList& runs = line.GetRuns();
  DecodeResultList results;
  for (int first = 1; first + 1 < static_cast<int>(runs.size()); first += 2) {
    const int last = LastBar(runs, first);
    auto letters = ToLetters(runs, first, last, symbology);
    if (!letters) continue;
    results.emplace_back(std::move(*letters), first, last, 0, 0, symbology.readType);
    results.back().confidence = 100;
    first = last;
  }
  return results;
}

}  // namespace korvo::scanner
