#include "scanner/linear/readers/databar_scan_driver.h"

#include <algorithm>
#include <functional>

#include "scanner/linear/matching/unrounded_line.h"

namespace korvo::scanner {
namespace {

// Light within a symbol is never wider, in modules.
constexpr float kWidestSpace = 10;    // by photographs
constexpr float kLeastModule = 0.9f;  // in pixels; by photographs
// Almost every second module begins a run, but blur hides some and noise adds others.
constexpr float kFewestRuns = 0.25f, kMostRuns = 0.7f;  // by photographs
// On long lines of bars a symbol may lie anywhere: so many places are worth a closer look, and so
// many of these a try.
constexpr size_t kMostAimed = 60, kMostPlaces = 6;

// Whether modules may be as wide as a symbol needs them, which one that a program drew in whole
// pixels shows: they are whole ones, or edges were moved to the nearest.
bool HasModules(const ScanLine& line, int first, int last, const DataBarSymbology& symbology) {
  if (!line.IsWholePixels()) return true;
  const auto shape = std::ranges::find(symbology.RunsOfShapes(), last - first + 1);
  if (shape == symbology.RunsOfShapes().end()) return true;
  const auto modules =
      static_cast<int>(symbology.Shapes()[shape - symbology.RunsOfShapes().begin()].size());
  // A frame may touch the outermost bars, and the greys of a picture that was made smaller move
  // some edges a little.
  constexpr int kPixel = ScanLine::kPartsOfPixel;
  const int inner = line.Offset(last) - line.Offset(first + 1);
  return (inner + kPixel / 2) % ((modules - 2) * kPixel) < kPixel ||
         UnroundedLine::Fit(line, first, last, modules);
}

// The symbol whose left guard's bar is run `first`, where a program moved its bars to whole pixels:
// then they hardly tell how wide they were, but the places of their edges do.
std::optional<DataBarSymbol> DecodeRounded(const ScanLine& line, int first,
                                           const DataBarSymbology& symbology) {
  const int least = first + symbology.RunsOfShapes().front() - 1;
  if (!line.IsWholePixels() || least + 1 >= std::ssize(line.GetRuns()) ||
      !symbology.MayBegin(line.Offsets(), first)) {
    return std::nullopt;
  }
  for (size_t i = 0; i < symbology.Shapes().size(); ++i) {
    const int last = first + symbology.RunsOfShapes()[i] - 1;
    if (last + 1 >= std::ssize(line.GetRuns())) break;
    const auto modules = static_cast<int>(symbology.Shapes()[i].size());
    const auto unrounded = UnroundedLine::Fit(line, first, last, modules);
    if (!unrounded) continue;
    auto symbol = symbology.DecodeRuns(unrounded->Offsets(), first);
    if (symbol && symbol->VerifyCheck() && symbol->lastRun == last) return symbol;
  }
  return std::nullopt;
}

// Looks for symbols without clear runs. They need no quiet zones, but it would take too long to
// look for blurred ones where there are none.
class BlurredScan {
 public:
  BlurredScan(const ScanLine& line, const DataBarSymbology& symbology)
      : line_(line), symbology_(symbology), picture_(line.Samples()) {}

  DecodeResultList Scan() {
    FindPlaces();
    KeepLikeliest(kMostAimed);
    for (Place& place : places_) place = Aim(place);
    KeepLikeliest(kMostPlaces);
    DecodeResultList results;
    for (const Place& place : places_) {
      const auto overlaps = [&](const DecodeResult& known) {
        return place.first <= known.endRun && known.startRun <= place.last;
      };
      if (std::ranges::any_of(results, overlaps)) continue;
      if (auto symbol = Read(place)) {
        results.push_back(symbology_.ToResult(std::move(*symbol), place.first, place.last));
      }
    }
    return results;
  }

 private:
  // A symbol may begin and end with these runs.
  struct Place {
    int first, last;
    const DataBarSymbology::Shape* shape;
    double begin, end;  // in pixels
    float likeness;

    double Module() const { return (end - begin) / static_cast<double>(shape->size()); }
  };

  // First.
  void KeepLikeliest(size_t count) {
    const auto end = places_.begin() + std::min(places_.size(), count);
    std::ranges::partial_sort(places_, end, std::greater(), &Place::likeness);
    places_.erase(end, places_.end());
  }

  void FindPlaces() {
    const RunLengthList& runs = line_.GetRuns();
    const auto fewestModules = static_cast<int>(symbology_.Shapes().front().size());
    for (int first = 1; first + 1 < std::ssize(runs); first += 2) {
      if (!line_.IsEnd(first - 1) && runs[first - 1] < kQuietZone * kLeastModule * kUnit) continue;
      int widestSpace = 0;
      for (int last = first; last + 1 < std::ssize(runs); last += 2) {
        const int width = line_.Offset(last + 1) - line_.Offset(first);
        const bool isWhole = widestSpace * fewestModules <= kWidestSpace * width;
        if (isWhole) AddPlaces(first, last);
        widestSpace = std::max(widestSpace, runs[last + 1]);
      }
    }
  }

  // Around the runs `first` to `last`.
  bool HasQuietZones(int first, int last, double width) const {
    const auto isQuiet = [&](int run) { return line_.IsEnd(run) || line_.GetRuns()[run] >= width; };
    return isQuiet(first - 1) && isQuiet(last + 1);
  }

  void AddPlaces(int first, int last) {
    const int runs = last - first + 1;
    for (const DataBarSymbology::Shape& shape : symbology_.Shapes()) {
      const auto modules = static_cast<int>(shape.size());
      if (runs < kFewestRuns * modules) break;
      if (runs > kMostRuns * modules) continue;
      const double module = (line_.Offset(last + 1) - line_.Offset(first)) / (modules * kUnit);
      if (module < kLeastModule) continue;
      const double quietZone = kQuietZone * module * kUnit;
      if (!HasQuietZones(first, last, quietZone)) continue;
      const double begin = line_.Offset(first) / kUnit, end = line_.Offset(last + 1) / kUnit;
      places_.push_back({first, last, &shape, begin, end, picture_.Likeness(shape, begin, end)});
    }
  }

  // Blur moves the ends, and the last bars may be lost in the shade of those before.
  Place Aim(const Place& place) const {
    // By photographs.
    constexpr double kStep = 0.7, kMostInside = 0.7, kMostOutside = 2.1;  // in modules
    const double module = place.Module();
    Place best = place;
    for (double left = -kMostInside; left <= kMostOutside; left += kStep) {
      for (double right = -kMostInside; right <= kMostOutside; right += kStep) {
        const double begin = place.begin - left * module, end = place.end + right * module;
        const float likeness = picture_.Likeness(*place.shape, begin, end);
        if (likeness > best.likeness)
          best = {place.first, place.last, place.shape, begin, end, likeness};
      }
    }
    return best;
  }

  std::optional<DataBarSymbol> Read(const Place& place) const {
    auto symbol = symbology_.Recognize(picture_, *place.shape, place.begin, place.end);
    if (symbol) symbol->module = static_cast<float>(place.Module() * kUnit);
    return symbol;
  }

  static constexpr double kQuietZone = 5;  // modules
  static constexpr double kUnit = ScanLine::kPartsOfPixel;

  const ScanLine& line_;
  const DataBarSymbology& symbology_;
  const ModuleEqualizer picture_;
  std::vector<Place> places_;
};

}  // namespace

DecodeResultList DataBarScanDriver::Scan(const ScanLine& line, const DataBarSymbology& symbology) {
  const int last = static_cast<int>(line.GetRuns().size()) - DataBarSymbology::RunCount() + 1;
  DecodeResultList results;
  for (int first = 1; first <= last; first += 2) {
    auto symbol = symbology.DecodeRuns(line.Offsets(), first);
    if (symbol && !symbol->VerifyCheck()) symbol.reset();
    if (symbol && !HasModules(line, first, symbol->lastRun, symbology)) symbol.reset();
    if (!symbol) symbol = DecodeRounded(line, first, symbology);
    if (!symbol) continue;
    const int lastRun = symbol->lastRun;
    results.push_back(symbology.ToResult(std::move(*symbol), first, lastRun));
    first = lastRun;
  }
  if (results.empty() && line.IsBlurred()) return BlurredScan(line, symbology).Scan();
  return results;
}

}  // namespace korvo::scanner
