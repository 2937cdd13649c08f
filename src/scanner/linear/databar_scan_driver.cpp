/*
 * Finds DataBar symbols on a line, first from its runs and, where that finds nothing in a second
 * pass, from the grey samples. The blurred scan collects stretches between quiet zones that could
 * hold a symbol, looks closer at the most promising ones and has their modules estimated. Both
 * ways end in the symbology's decodeRuns, which takes edges of any unit. Bars are the odd runs, so
 * the loops go in steps of two.
 */
#include "scanner/linear/databar_scan_driver.h"

#include <algorithm>

namespace korvo::scanner {
namespace {

constexpr float kQuietZone = 5;  // in modules
// Light within a symbol is never wider, in modules.
constexpr float kWidestSpace = 10;
constexpr float kLeastModule = 0.9f;  // in pixels
// Almost every second module begins a run, but blur hides some and noise adds others.
constexpr float kFewestRuns = 0.25f, kMostRuns = 0.7f;
constexpr float kLeastCertainty = 2;
constexpr size_t kMostPlaces = 6;

// The module must be in the unit of the runs. The end of the line counts as quiet, however little
// is left there.
bool IsQuiet(const ScanLine& line, int run, float module) {
  return line.IsEnd(run) || line.GetRuns()[run] >= kQuietZone * module;
}

void Add(DataBarSymbol symbol, int first, int last, BarCodeReadType type,
         DecodeResultList& results) {
  results.emplace_back(std::move(symbol.text), first, last, 0, 0, type);
  results.back().confidence = 100;
}

// Looks for symbols without clear runs, between two quiet zones.
class BlurredScan {
 public:
  BlurredScan(const ScanLine& line, const DataBarSymbology& symbology)
      : line_(line), symbology_(symbology), picture_(line.Samples()) {}

  DecodeResultList Scan() {
    FindPlaces();
    // Those that stand out from what surrounds them come first, and only some get a closer look.
    const auto end = places_.begin() + std::min<size_t>(places_.size(), kMostPlaces);
    std::partial_sort(places_.begin(), end, places_.end(),
                      [](const Place& a, const Place& b) { return a.quiet > b.quiet; });
    DecodeResultList results;
    for (auto place = places_.begin(); place != end; ++place) {
      const auto overlaps = [&](const DecodeResult& known) {
        return place->first <= known.endRun && known.startRun <= place->last;
      };
      // Places are tried from the widest quiet zone down, so the first one that reads keeps its
      // bars and others that share a run are skipped.
      if (std::ranges::any_of(results, overlaps)) continue;
      if (auto symbol = Read(*place)) {
        Add(std::move(*symbol), place->first, place->last, symbology_.readType, results);
      }
    }
    return results;
  }

 private:
  // A symbol may begin and end with these runs.
  struct Place {
    int first, last, modules;
    double module;  // in pixels
    float quiet;    // the smaller of the quiet zones, in modules
  };

  void FindPlaces() {
    const RunLengthList& runs = line_.GetRuns();
    for (int first = 1; first + 1 < std::ssize(runs); first += 2) {
      // Even the smallest module allowed would need a wider space here.
      if (!line_.IsEnd(first - 1) && runs[first - 1] < kQuietZone * kLeastModule * kUnit) continue;
      int widestSpace = 0;
      for (int last = first; last + 1 < std::ssize(runs); last += 2) {
        const int width = line_.Offset(last + 1) - line_.Offset(first);
        // Compares the widest space with ten modules of the shortest symbol, whose modules would
        // be the widest. What fails here fails for longer symbols, too.
        const bool isWhole = widestSpace * symbology_.moduleCounts.front() <= kWidestSpace * width;
        if (isWhole) AddPlaces(first, last);
        // Added after the check, since the space behind `last` lies inside only when the place
        // grows to the next bar.
        widestSpace = std::max(widestSpace, runs[last + 1]);
      }
    }
  }

  void AddPlaces(int first, int last) {
    const int runs = last - first + 1;
    for (const int modules : symbology_.moduleCounts) {
      // A symbol of 96 modules needs 24 to 67 runs. With fewer, longer ones fail as well, which
      // relies on ascending counts; with more, a longer one may still fit.
      if (runs < kFewestRuns * modules) break;
      if (runs > kMostRuns * modules) continue;
      // The last bar may be lost in the shade of the one before.
      for (const int lost : {0, 2}) {
        const double begin = line_.Offset(first) / kUnit, end = line_.Offset(last + 1) / kUnit;
        // A lost bar takes the space before it along, two modules in all: 188 pixels for 96
        // modules give 1.96 pixels each, or 2 when 94 are seen.
        const double module = (end - begin) / (modules - lost);
        const float quiet = std::min(QuietZone(first - 1, module), QuietZone(last + 1, module));
        if (module < kLeastModule || quiet < kQuietZone) break;
        if (symbology_.canBegin && !symbology_.canBegin(picture_.Line(), begin, module)) continue;
        places_.push_back({first, last, modules, module, quiet});
      }
    }
  }

  // In modules, while runs are in parts of a pixel. The end of the line ranks before every
  // measured space.
  float QuietZone(int run, double module) const {
    constexpr float kEndless = 1e6;
    return line_.IsEnd(run) ? kEndless : line_.GetRuns()[run] / (module * kUnit);
  }

  std::optional<DataBarSymbol> Read(const Place& place) const {
    const double begin = line_.Offset(place.first) / kUnit;
    const auto reading = picture_.Read(place.modules, begin, begin + place.modules * place.module);
    if (!reading || reading->certainty < kLeastCertainty) return std::nullopt;
    // Rebuilds edges in modules, with an empty run at either side so that the first bar is run 1.
    // Modules dark, light, light, dark become 0, 0, 1, 3, 4, 4.
    std::vector<int> edges = {0, 0};
    for (int i = 1; i < place.modules; ++i) {
      if (reading->modules[i] != reading->modules[i - 1]) edges.push_back(i);
    }
    edges.insert(edges.end(), 2, place.modules);
    auto symbol = symbology_.decodeRuns(edges, 1);
    // A guess from blurred samples must pass its check, even where the scan verifies nothing.
    return symbol && symbol->isRight ? symbol : std::nullopt;
  }

  static constexpr double kUnit = ScanLine::kPartsOfPixel;

  const ScanLine& line_;
  const DataBarSymbology& symbology_;
  const ModuleEqualizer picture_;
  std::vector<Place> places_;
};

}  // namespace

DecodeResultList DataBarScanDriver::Scan(const ScanLine& line, const DataBarSymbology& symbology) {
  const bool verify = line.Context().Settings().checkMode != CheckMode::None;
  // Leaves room for the shortest symbol and one run behind it.
  const int last = static_cast<int>(line.GetRuns().size()) - 1 - symbology.runCount;
  DecodeResultList results;
  for (int first = 1; first <= last; first += 2) {
    auto symbol = symbology.decodeRuns(line.Offsets(), first);
    if (!symbol || (verify && !symbol->isRight) || !IsQuiet(line, first - 1, symbol->module) ||
        !IsQuiet(line, symbol->lastRun + 1, symbol->module)) {
      continue;
    }
    const int lastRun = symbol->lastRun;
    Add(std::move(*symbol), first, lastRun, symbology.readType, results);
    // The loop goes on with the bar behind the symbol, so results don't overlap.
    first = lastRun;
  }
  if (results.empty() && line.Context().secondPass) return BlurredScan(line, symbology).Scan();
  return results;
}

}  // namespace korvo::scanner
