#include "scanner/linear/matching/unrounded_line.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>
#include <vector>

#include "common/numbers.h"
#include "scanner/context/work_limit.h"

namespace korvo::scanner {
namespace {

// In pixels. Smaller modules lie near any grid.
constexpr double kLeastModule = 1.2;  // by sharp
// What edges are off by on average, squared: rounding makes a twelfth of a pixel of it.
constexpr double kMostError = 0.12;  // by sharp
// The same while nothing but the outermost edges, rounded like the others, tells where modules lie.
constexpr double kMostErrorAtFirst = 0.5;

// How much wider than their modules a program made these bars, in parts of a pixel: some darken
// each pixel that a bar touches. Rounding alone makes the narrowest bar and the narrowest space
// differ by no more than one.
int InkSpreadOf(std::span<const int32_t> bars) {
  constexpr int kPixel = ScanLineBase::kPartsOfPixel;
  int bar = bars[0], space = bars[1];
  for (size_t i = 2; i + 1 < bars.size(); i += 2) {
    bar = std::min(bar, bars[i]);
    space = std::min(space, bars[i + 1]);
  }
  return (bar - space) / (2 * kPixel) * kPixel;
}

// Whether a grid between the outermost edges comes near enough to the others to be worth fitting.
// Every second one ends a bar, and lies `inkSpread` behind where it should be.
bool MayFitGrid(std::span<const int> edges, int inkSpread, int modules) {
  constexpr double kPixel = ScanLineBase::kPartsOfPixel;
  const double module = static_cast<double>(edges.back() - inkSpread - edges.front()) / modules;
  if (module < kLeastModule * kPixel) return false;
  WorkLimit::Count(10 * std::ssize(edges));
  const double modulesOfPart = 1 / module;
  double most = kMostErrorAtFirst * kPixel * kPixel * static_cast<double>(edges.size());
  int origin = edges.front(), other = origin + inkSpread;
  for (const int edge : edges) {
    const double place = (edge - origin) * modulesOfPart;
    const double off = (place - static_cast<int>(place + 0.5)) * module;
    most -= off * off;
    if (most < 0) return false;
    std::swap(origin, other);
  }
  return true;
}

// The modules at which these edges lie, in pixels. Empty where they don't.
std::vector<int> FitGrid(const std::vector<double>& edges, int modules) {
  double begin = edges.front(), module = (edges.back() - begin) / modules, error = 0;
  std::vector<int> places(edges.size());
  const auto count = static_cast<double>(edges.size());
  for (int round = 0; round < 4; ++round) {
    double sumOfPlaces = 0, sumOfEdges = 0, squares = 0, products = 0;
    bool hasChanged = round == 0;
    const double modulesOfPixel = 1 / module;
    for (size_t i = 0; i < edges.size(); ++i) {
      // The nearest, as none lies a whole module before the first.
      const int place = static_cast<int>((edges[i] - begin) * modulesOfPixel + 1.5) - 1;
      hasChanged |= std::exchange(places[i], place) != place;
      sumOfPlaces += places[i];
      sumOfEdges += edges[i];
      squares += places[i] * places[i];
      products += places[i] * edges[i];
    }
    if (!hasChanged) break;
    module = (count * products - sumOfPlaces * sumOfEdges) /
             (count * squares - sumOfPlaces * sumOfPlaces);
    begin = (sumOfEdges - module * sumOfPlaces) / count;
  }
  for (size_t i = 0; i < edges.size(); ++i) {
    const double off = edges[i] - begin - module * places[i];
    error += off * off;
    if (i > 0 && places[i] <= places[i - 1]) return {};
  }
  const bool isWhole = places.front() == 0 && places.back() == modules;
  return isWhole && error <= kMostError * count ? places : std::vector<int>();
}

}  // namespace

std::optional<UnroundedLine> UnroundedLine::Fit(const ScanLineBase& line, int first, int last,
                                                int modules) {
  const std::span measured = std::span(line.Offsets()).subspan(first, last - first + 2);
  const int inkSpread = InkSpreadOf(std::span(line.GetRuns()).subspan(first, last - first + 1));
  if (!MayFitGrid(measured, inkSpread, modules)) return std::nullopt;
  std::vector<double> edges;
  edges.reserve(measured.size());
  for (const int edge : measured) {
    const int moved = edges.size() % 2 == 0 ? 0 : inkSpread;
    edges.push_back(static_cast<double>(edge - moved) / kPartsOfPixel);
  }
  const std::vector<int> places = FitGrid(edges, modules);
  if (places.empty()) return std::nullopt;
  RunLengthList runs = line.GetRuns();
  const double module = (line.Offset(last + 1) - line.Offset(first)) / static_cast<double>(modules);
  int edge = 0;
  for (int i = first; i <= last; ++i) {
    const int next = ToInt(std::round(places[i - first + 1] * module));
    runs[i] = next - edge;
    edge = next;
  }
  UnroundedLine unrounded(line);
  unrounded.SetRuns(std::move(runs));
  return unrounded;
}

}  // namespace korvo::scanner
