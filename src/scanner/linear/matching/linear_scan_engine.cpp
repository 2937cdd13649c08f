#include "scanner/linear/matching/linear_scan_engine.h"

#include <algorithm>
#include <iterator>

#include "scanner/linear/matching/profile_scan.h"
#include "scanner/linear/matching/scan_engines.h"
#include "scanner/linear/matching/unrounded_line.h"

namespace korvo::scanner {
namespace {

// What rounding may leave of a quiet zone.
constexpr float kLeastQuiet = 0.9f;
// Of drawings whose characters no check character proves; see ProfileDecoder::Reading.
constexpr float kUncheckedLead = 55;  // by camera

inline bool IsQuiet(const ScanLineBase& line, int run, float width) {
  return static_cast<float>(line.GetRuns()[run]) >= width || line.IsEnd(run);
}

// The first bar from `from` on with a quiet zone before it, as far as the bars of a start pattern
// tell how wide that must be; or the one behind the last place for a symbol.
int FindStart(const ScanLineBase& line, int from, const LinearSymbology& symbology) {
  const RunLengthList& runs = line.GetRuns();
  const int last = static_cast<int>(runs.size()) - 1 - symbology.MinElementCount();
  const int elements = symbology.StartElementCount();
  const float ratio = symbology.Rules().quietZoneRatio;
  // Most runs are not even wide enough for the narrowest one of the line.
  const float least = ratio * line.NarrowestRun();
  for (; from <= last; from += 2) {
    if (!IsQuiet(line, from - 1, least)) continue;
    int narrowest = runs[from];
    for (int i = 1; i < elements; ++i) narrowest = std::min(narrowest, runs[from + i]);
    if (IsQuiet(line, from - 1, ratio * narrowest)) break;
  }
  return from;
}

// The symbol that begins with the bar `first`.
template <typename Engine>
std::optional<DecodeResult> DecodeSymbol(const ScanLineBase& line, int first,
                                         const LinearSymbology& symbology) {
  const SymbologyRules& rules = symbology.Rules();
  const size_t characters = rules.characterCount;
  Engine engine(line, first, symbology);
  const auto start = engine.MatchCharacter(PatternPart::Start);
  if (!start || !engine.VerifyRange(first - 1, rules.quietZoneRatio)) return std::nullopt;
  Text codes;
  while (engine.SkipGap()) {
    if (characters == 0 ? !codes.empty() : codes.size() == characters) {
      Engine end = engine;
      const auto stop = end.MatchCharacter(PatternPart::Stop);
      if (stop && end.IsLikely() && end.Certainty() >= rules.leastCertainty &&
          end.VerifyRange(end.Position(), rules.QuietZoneBehind())) {
        DecodeResult result(std::move(codes), first, end.Position() - 1, start->character,
                            stop->character, rules.readType);
        result.confidence = end.Refine();
        result.module = end.Module();
        return result;
      }
      if (characters > 0) return std::nullopt;
    }
    const auto character = engine.MatchData(codes.size());
    if (!character) return std::nullopt;
    codes += static_cast<char16_t>(character->character);
  }
  return std::nullopt;
}

template <typename Engine>
DecodeResultList DecodeLine(const ScanLineBase& line, const LinearSymbology& symbology) {
  DecodeResultList found;
  const int end = static_cast<int>(line.GetRuns().size()) - symbology.MinElementCount();
  for (int first = FindStart(line, 1, symbology); first < end;
       first = FindStart(line, first + 2, symbology)) {
    if (auto result = DecodeSymbol<Engine>(line, first, symbology)) {
      first = result->endRun;
      found.push_back(std::move(*result));
    }
  }
  return found;
}

// How many modules a symbol of so many elements may have, the fewest and the most; 0 where there is
// none.
std::pair<int, int> ModulesOf(const SymbolCharacterMatcher& start,
                              const SymbolCharacterMatcher& narrowest,
                              const SymbolCharacterMatcher& widest,
                              const SymbolCharacterMatcher& stop, int elements) {
  const int ofCharacters = elements - start.ElementCount() - stop.ElementCount();
  const int characters = ofCharacters / narrowest.ElementCount();
  if (characters < 1 || characters * narrowest.ElementCount() != ofCharacters) return {0, 0};
  const int guards = start.ModuleCount() + stop.ModuleCount();
  return {guards + characters * narrowest.ModuleCount(),
          guards + characters * widest.ModuleCount()};
}

using ModuleCounts = std::vector<std::pair<int, int>>;

ModuleCounts ModuleCountsOf(const LinearSymbology& symbology, int elements) {
  if (const int modules = symbology.ModuleCount()) {
    return {elements == symbology.MinElementCount() ? std::pair{modules, modules}
                                                    : std::pair{0, 0}};
  }
  const SymbolCharacterMatcher& data = symbology.DataPatterns();
  return {ModulesOf(symbology.StartPatterns(), data, data, symbology.StopPatterns(), elements)};
}

// Wide elements have two modules or three.
ModuleCounts ModuleCountsOf(const TwoWidthSymbology& symbology, int elements) {
  ModuleCounts counts;
  for (const auto& parts : symbology.InUnequalParts()) {
    counts.push_back(
        ModulesOf(parts.start, parts.data.front(), parts.data.back(), parts.stop, elements));
  }
  if (!counts.empty()) return counts;
  for (const MultiWidthSymbology& inModules : symbology.InModules()) {
    counts.push_back(ModuleCountsOf(inModules, elements)[0]);
  }
  return counts;
}

bool StandsBetweenQuietZones(const ScanLineBase& line, int first, int last,
                             const LinearSymbology& symbology, float module) {
  const SymbologyRules& rules = symbology.Rules();
  module *= ScanLineBase::kPartsOfPixel;
  return IsQuiet(line, first - 1, rules.quietZoneRatio * module) &&
         IsQuiet(line, last + 1, rules.QuietZoneBehind() * module);
}

// The symbol from one bar to another, if a program moved its bars to whole pixels. `edgesLeft` are
// those that may still be compared with grids. Where characters differ in width, several grids may
// fit, each with another text.
template <typename Engine, typename Symbology>
DecodeResultList DecodeRounded(const ScanLineBase& line, int first, int last,
                               const Symbology& symbology, int& edgesLeft) {
  // On its own grid nothing is off: all wide elements have as many modules. Of all together.
  constexpr float kMostModulesOff = 0.5f;
  DecodeResultList found;
  for (const auto& [least, most] : ModuleCountsOf(symbology, last - first + 1)) {
    for (int modules = least; modules > 0 && modules <= most && edgesLeft > 0; ++modules) {
      const float module = line.WidthOf(first, last) / modules;
      if (!StandsBetweenQuietZones(line, first, last, symbology, kLeastQuiet * module)) continue;
      edgesLeft -= last - first;
      const auto unrounded = UnroundedLine::Fit(line, first, last, modules);
      if (!unrounded) continue;
      auto result = DecodeSymbol<Engine>(*unrounded, first, symbology);
      if (!result || result->endRun != last) continue;
      const float off = (1 - result->confidence / 100) * static_cast<float>(modules);
      if (off > kMostModulesOff) continue;
      const bool isNew =
          std::ranges::find(found, result->Text(), &DecodeResult::Text) == found.end();
      if (isNew) found.push_back(std::move(*result));
    }
    if (!found.empty()) break;
  }
  return found;
}

// All of them. Few runs are as wide as a quiet zone, so that few pairs of them have a symbol
// between.
template <typename Engine, typename Symbology>
DecodeResultList DecodeRoundedLine(const ScanLineBase& line, const Symbology& symbology) {
  // What elements measure on average: in pixels, where rounding matters, and in modules.
  constexpr float kWidestRounded = 8, kWidestElement = 2.5f;  // by sharp
  // In elements: what is wider stands between two symbols.
  constexpr float kWidestRun = 5;
  // Pictures of stripes have quiet zones everywhere, and long lines of them.
  constexpr int kMostTries = 40, kMostEdges = 50'000;
  constexpr int kUnit = ScanLineBase::kPartsOfPixel, kOthers = 10;  // one run of so many; by sharp
  DecodeResultList found;
  int tries = 0, edgesLeft = kMostEdges;
  const int end = static_cast<int>(line.GetRuns().size());
  const int elements = symbology.MinElementCount();
  for (int first = FindStart(line, 1, symbology); first < end - elements;
       first = FindStart(line, first + 2, symbology)) {
    const int most = symbology.ModuleCount() > 0 ? first + elements : end - 1;
    int next = first, others = 0, widest = 0;
    for (int last = first + elements - 1; last < most; last += 2) {
      // Letters beside such bars have other runs.
      for (; next <= last; ++next) {
        others += line.GetRuns()[next] % kUnit != 0;
        widest = std::max(widest, line.GetRuns()[next]);
      }
      if (others > kOthers) break;
      if (kOthers * others > last - first) continue;
      const float element = line.WidthOf(first, last) / (last - first + 1);
      if (element > kWidestRounded || widest > kWidestRun * kUnit * element) break;
      if (!StandsBetweenQuietZones(line, first, last, symbology, element / kWidestElement))
        continue;
      if (++tries > kMostTries || edgesLeft <= 0) return found;
      DecodeResultList symbol = DecodeRounded<Engine>(line, first, last, symbology, edgesLeft);
      if (symbol.empty()) continue;
      first = last;
      std::ranges::move(symbol, std::back_inserter(found));
      break;
    }
  }
  return found;
}

// Reads what is too blurred for its runs to be measured.
struct SecondPassDecoder {
  static DecodeResultList Decode(ScanLine& line, const TwoWidthSymbology& symbology) {
    const SymbologyRules& rules = symbology.Rules();
    if (!symbology.InUnequalParts().empty()) {
      return ScanProfile(line, rules, RunWidthNormalizer(symbology), kUncheckedLead);
    }
    DecodeResultList found;
    for (const MultiWidthSymbology& inModules : symbology.InModules()) {
      const auto& layouts = SymbolLayout::AllOf(inModules);
      if (found.empty()) found = ScanProfile(line, rules, layouts, kUncheckedLead);
    }
    return found;
  }
  template <typename Symbology>
  static DecodeResultList Decode(ScanLine& line, const Symbology& symbology) {
    return ScanProfile(line, symbology.Rules(), SymbolLayout::AllOf(symbology));
  }
};

// A line is matched once for all relatives of a symbology.
template <typename Engine, typename Symbology>
DecodeResultList ScanFor(ScanLine& line, const Symbology& symbology) {
  DecodeResultList results = line.Remember(symbology.Family(), [&] {
    const auto& family = static_cast<const Symbology&>(symbology.Family());
    // Rounding may make another text of it, unless a check character of many values proves it, as
    // in Code 128 and 93.
    const bool isProved = std::is_same_v<Engine, MultiWidthScanEngine> && family.ModuleCount() == 0;
    const bool isRounded = line.IsRounded();
    DecodeResultList found;
    if (isRounded && !isProved) found = DecodeRoundedLine<Engine>(line, family);
    if (found.empty()) found = DecodeLine<Engine>(line, family);
    if (isRounded && isProved && found.empty()) found = DecodeRoundedLine<Engine>(line, family);
    if (found.empty() && line.IsBlurred()) found = SecondPassDecoder::Decode(line, family);
    return found;
  });
  for (DecodeResult& result : results) result.readType = symbology.ReadType();
  return results;
}

}  // namespace

DecodeResultList LinearScanEngine::Scan(ScanLine& line, const TwoWidthSymbology& symbology) {
  return ScanFor<TwoWidthScanEngine>(line, symbology);
}

DecodeResultList LinearScanEngine::Scan(ScanLine& line, const MultiWidthSymbology& symbology) {
  return ScanFor<MultiWidthScanEngine>(line, symbology);
}

DecodeResultList LinearScanEngine::Scan(ScanLine& line, const EanUpcSymbology& symbology) {
  return ScanFor<EanUpcScanEngine>(line, symbology);
}

}  // namespace korvo::scanner
