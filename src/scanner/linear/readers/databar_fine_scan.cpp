#include "scanner/linear/readers/databar_fine_scan.h"

#include <algorithm>
#include <optional>
#include <span>

#include "scanner/context/work_limit.h"

namespace korvo::scanner {
namespace {

constexpr double kUnit = ScanLine::kPartsOfPixel;
// In pixels. Larger modules have clear runs.
constexpr double kLeastModule = 0.95, kLargestModule = 1.3;  // by sharp
constexpr double kWidestGuard = 2.2, kQuietZone = 2;         // by sharp
// So many of a symbol's runs are there, the others are grey.
constexpr int FewestRuns(int runs) { return runs * 9 / 10; }  // by sharp
// What ink may be off from whole modules, squared: a twelfth where there are none.
constexpr double kMostUneven = 0.05;  // by sharp
// Of what the equalizer reads; right readings had 3.7 at least.
constexpr float kLeastCertainty = 3.5f;  // by sharp

// Where modules lie, in pixels.
struct Grid {
  double begin, module;

  double EndOf(size_t modules) const { return begin + static_cast<double>(modules) * module; }
};

// Whether ink begins and ends at nearly all of these modules, as it does in all symbols of a shape.
// A quick look that spares stripes the others.
bool ShowsEdges(std::span<const uint8_t> samples, const Grid& grid, const std::vector<int>& edges,
                const DataBarSymbology::Shape& shape) {
  constexpr int kFew = 4, kOthers = 3;  // so many, and one edge of so many; by sharp
  const auto greyAt = [&](double place) {
    const int pixel = static_cast<int>(grid.begin + place * grid.module);
    return samples[std::clamp(pixel, 0, static_cast<int>(samples.size()) - 1)];
  };
  int seen = 0, others = 0;
  for (const int edge : edges) {
    const int rise = greyAt(edge + 0.5) - greyAt(edge - 0.5);
    others += shape[edge] == ModuleEqualizer::Module::Dark ? rise >= 0 : rise <= 0;
    if (kOthers * (others - kFew) > ++seen) return false;
  }
  return kOthers * others <= seen;
}

// The grid of modules nearest to the edges from `first` to `last`, of which each lies on one.
Grid FitGrid(const ScanLine& line, const Grid& about, int first, int last) {
  double places = 0, edges = 0, squares = 0, products = 0;
  for (int i = first; i <= last; ++i) {
    const double edge = line.Offset(i) / kUnit;
    const int place = static_cast<int>((edge - about.begin) / about.module + 0.5);
    places += place;
    edges += edge;
    squares += place * place;
    products += place * edge;
  }
  const double count = last - first + 1;
  const double module = (count * products - places * edges) / (count * squares - places * places);
  return {(edges - module * places) / count, module};
}

// Modules are dark or light: up to the end of each there is the ink of so many whole ones. What it
// is off by on average, squared, or more where that is too much.
double UnevennessOf(std::span<const uint8_t> samples, const Grid& grid, size_t modules) {
  constexpr size_t kFew = 12;  // of which each may be off by more
  const double end = grid.EndOf(modules);
  if (!(grid.begin >= 0 && end < static_cast<double>(samples.size()))) return 1;
  auto pixel = static_cast<size_t>(grid.begin);
  const auto [darkest, lightest] =
      std::ranges::minmax(samples.subspan(pixel, static_cast<size_t>(end) + 1 - pixel));
  if (darkest == lightest) return 1;
  const auto inkOf = [&, paper = lightest](size_t i) { return paper - samples[i]; };
  const double ofModule = 1 / (grid.module * (lightest - darkest));
  double whole = (static_cast<double>(pixel) - grid.begin) * inkOf(pixel), sum = 0;
  for (size_t i = 1; i < modules; ++i) {
    const double at = grid.EndOf(i);
    while (pixel < static_cast<size_t>(at)) whole += inkOf(pixel++);
    const double ink = (whole + (at - static_cast<double>(pixel)) * inkOf(pixel)) * ofModule;
    const double off = ink - static_cast<int>(ink + 0.5);
    sum += off * off;
    if (sum > kMostUneven * static_cast<double>(i + kFew)) return 1;
  }
  return sum / static_cast<double>(modules);
}

class FineScan {
 public:
  FineScan(const ScanLine& line, const DataBarSymbology& symbology)
      : line_(line), symbology_(symbology), end_(static_cast<int>(line.GetRuns().size()) - 1) {}

  DecodeResultList Scan() {
    const int fewest = FewestRuns(symbology_.RunsOfShapes().front()) / 2 * 2;
    for (int first = 1; first + fewest < end_; first += 2) {
      if (IsNarrow(first) && IsQuiet(first - 1)) first = ReadFrom(first);
    }
    return std::move(results_);
  }

 private:
  bool IsNarrow(int run) const { return line_.GetRuns()[run] <= kWidestGuard * kUnit; }
  bool IsQuiet(int run) const {
    return line_.IsEnd(run) || line_.GetRuns()[run] >= kQuietZone * kUnit;
  }

  // Returns the last run of the symbol that begins with run `first`, or that one.
  int ReadFrom(int first) {
    for (size_t i = 0; i < symbology_.Shapes().size(); ++i) {
      const DataBarSymbology::Shape& shape = symbology_.Shapes()[i];
      const int runs = symbology_.RunsOfShapes()[i];
      const int nearest = first + FewestRuns(runs) / 2 * 2;
      // Longer symbols have as many runs in so many modules.
      if (nearest >= end_ ||
          line_.WidthOf(first, nearest) > kLargestModule * static_cast<double>(shape.size())) {
        break;
      }
      WorkLimit::Count(10);
      for (int last = nearest; last < std::min(first + runs, end_); last += 2) {
        if (IsNarrow(last) && IsNarrow(last - 1) && IsQuiet(last + 1) && Read(first, last, i)) {
          return last;
        }
      }
    }
    return first;
  }

  bool Read(int first, int last, size_t number) {
    const DataBarSymbology::Shape& shape = symbology_.Shapes()[number];
    // Outermost edges may be moved, see DataBarReading: the next ones are a module away.
    const double second = line_.Offset(first + 1) / kUnit;
    const double module =
        (line_.Offset(last) / kUnit - second) / static_cast<double>(shape.size() - 2);
    if (module < kLeastModule || module > kLargestModule) return false;
    WorkLimit::Count(120);
    const Grid about{second - module, module};
    const std::vector<int>& edges = symbology_.EdgesOfShapes()[number];
    if (!ShowsEdges(line_.Samples(), about, edges, shape)) return false;
    const Grid grid = FitGrid(line_, about, first + 1, last);
    if (UnevennessOf(line_.Samples(), grid, shape.size()) > kMostUneven) return false;
    if (!picture_) picture_.emplace(line_.Samples());
    auto symbol = symbology_.Recognize(*picture_, shape, grid.begin, grid.EndOf(shape.size()),
                                       kLeastCertainty);
    if (!symbol) return false;
    results_.push_back(symbology_.ToResult(std::move(*symbol), first, last));
    return true;
  }

  const ScanLine& line_;
  const DataBarSymbology& symbology_;
  const int end_;  // the last run, which is light
  std::optional<ModuleEqualizer> picture_;
  DecodeResultList results_;
};

}  // namespace

DecodeResultList ScanFineDataBars(const ScanLine& line, const DataBarSymbology& symbology) {
  if (!line.Context().Plain().MayBeDrawn()) return {};
  return FineScan(line, symbology).Scan();
}

}  // namespace korvo::scanner
