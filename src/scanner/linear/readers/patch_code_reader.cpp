#include "scanner/linear/readers/patch_code_reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "scanner/linear/matching/bars_only_scan_engine.h"

namespace korvo::scanner {
namespace {

struct Patch {
  char16_t name;
  TextView bars;
  char16_t mirrored;
};
constexpr Patch kPatches[] = {{u'1', u"WWNN", u'6'}, {u'2', u"WNNW", u'2'}, {u'3', u"WNWN", u'T'},
                              {u'4', u"NWWN", u'4'}, {u'T', u"NWNW", u'3'}, {u'6', u"NNWW", u'1'}};

constexpr int kLastBar = 6;                                  // counted from the first one
constexpr float kNarrowBars = 10;                            // as wide as a symbol
constexpr int kNarrowest = 5 * ScanLine::kPartsOfPixel / 4;  // 1.25 pixels; by sharp

// By more than a quarter, and more than edges are off that a program moved to whole pixels.
bool IsWider(int run, int other) {
  return 4 * run > 5 * other && 2 * (run - other) > 3 * ScanLine::kPartsOfPixel;
}

// Fine bars seem thicker than they are, as if their spaces were those of a Patch Code. Their ink
// tells: these have 7 of 10 parts, Pharmacodes with two wide bars of four 8 of 14.
bool HasInkOfPatch(const ScanLine& line, int first) {
  constexpr double kLeastInk = 0.635;
  const std::vector<uint8_t>& samples = line.Samples();
  const int begin = std::max(line.Offset(first) / ScanLine::kPartsOfPixel - 1, 0);
  const int end = std::min<int>(line.Offset(first + kLastBar + 1) / ScanLine::kPartsOfPixel + 2,
                                static_cast<int>(samples.size()));
  if (begin >= end) return false;
  const std::span bars = std::span(samples).subspan(begin, end - begin);
  const auto [dark, light] = std::ranges::minmax(bars);
  double ink = 0;
  for (const uint8_t grey : bars) ink += light - grey;
  return ink >= kLeastInk * (light - dark) * line.WidthOf(first, first + kLastBar);
}

// The symbol whose first bar is this run. A symbol is 10 narrow bars wide, and so is its quiet
// zone; what lies beyond the line's ends is for others to see.
const Patch* PatchAt(const ScanLine& line, int first) {
  const RunLengthList& runs = line.GetRuns();
  const std::array bars{runs[first], runs[first + 2], runs[first + 4], runs[first + 6]};
  const auto [narrowSpace, wideSpace] =
      std::minmax({runs[first + 1], runs[first + 3], runs[first + 5]});
  const int narrow = std::ranges::min(bars);
  if (std::min(narrow, narrowSpace) < kNarrowest) return nullptr;
  if (IsWider(wideSpace, narrowSpace) || IsWider(narrowSpace, narrow)) return nullptr;
  if (narrow > 2 * narrowSpace) return nullptr;
  // Those of a Pharmacode are twice as wide as its narrow bars, whatever rounding left of that.
  constexpr double kWidestSpaces = 1.4;
  const int spaces = runs[first + 1] + runs[first + 3] + runs[first + 5];

  constexpr double kMostNarrow = 1 + 1 / 1.9, kLeastWide = 1 + 1 / 1.1;  // in narrow bars; by sharp
  Text letters;
  std::vector<int> wide;
  for (const int bar : bars) {
    const bool isWide = bar > kLeastWide * narrow;
    if (!isWide && bar >= kMostNarrow * narrow) return nullptr;
    letters += isWide ? u'W' : u'N';
    if (isWide) wide.push_back(bar);
  }
  if (wide.size() != 2 || 2 * std::abs(wide[0] - wide[1]) >= narrow) return nullptr;
  const int narrowBars = bars[0] + bars[1] + bars[2] + bars[3] - wide[0] - wide[1];
  if (2 * spaces > 3 * kWidestSpaces * narrowBars) return nullptr;
  constexpr int kFine = 13 * ScanLine::kPartsOfPixel / 4;  // 3.25 pixels; by sharp
  if (narrow < kFine && !HasInkOfPatch(line, first)) return nullptr;
  const auto quiet = static_cast<float>(2 * (wide[0] + wide[1]));
  // Sheets have them right at their edge. No space of another symbol is wider than its wide bars.
  const float atBorder = 1.1f * static_cast<float>(std::ranges::max(wide));
  if (!HasQuietZone(line, first - 1, -1, quiet, narrow, atBorder) ||
      !HasQuietZone(line, first + kLastBar + 1, 1, quiet, narrow, atBorder)) {
    return nullptr;
  }
  return std::ranges::find(kPatches, letters, &Patch::bars);
}

}  // namespace

DecodeResultList PatchCodeReader::Read(ScanLine& line) {
  const RunLengthList& runs = line.GetRuns();
  if (line.IsTurned()) return {};
  DecodeResultList found;
  for (int first = 1; first + kLastBar + 1 < std::ssize(runs); first += 2) {
    const Patch* patch = PatchAt(line, first);
    if (!patch) continue;
    constexpr uint16_t kStart = 128, kStop = 129;
    found.emplace_back(Text(1, patch->name), first, first + kLastBar, kStart, kStop,
                       BarCodeReadType::PatchCode);
    found.back().confidence = 100;
    found.back().module = line.WidthOf(first, first + kLastBar) / kNarrowBars;
    first += kLastBar;
  }
  return found;
}

bool PatchCodeReader::IsSymbol(const ScanLine& line, int first, int last) {
  return last - first == kLastBar && PatchAt(line, first) != nullptr;
}

void PatchCodeReader::Orient(DecodeResult& result, Size image) {
  const Rectangle box = result.BoundingBox();
  const int x = image.width / 2, y = image.height / 2;
  const bool isLeft = box.Right() <= x, isRight = box.x > x;
  const bool isUpper = box.Bottom() <= y, isLower = box.y > y;
  const Point way = result.points[1] - result.points[0];
  const bool isUpright = std::abs(way.x) < std::abs(way.y);  // the line; its bars lie flat
  bool isMirrored = (isUpright ? way.y : way.x) < 0;
  result.angle = 0;
  if ((isUpper || isLower) && (isUpright || !(isLeft || isRight))) {
    result.angle = isUpper ? 0 : 180;
  } else if (isLeft || isRight) {
    result.angle = isLeft ? 270 : 90;
  }
  isMirrored ^= result.angle == 90 || result.angle == 180;
  if (!isMirrored) return;
  result.storedText[0] = std::ranges::find(kPatches, result.Text()[0], &Patch::name)->mirrored;
}

}  // namespace korvo::scanner
