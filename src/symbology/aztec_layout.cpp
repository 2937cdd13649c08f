#include "symbology/aztec_layout.h"

#include <array>
#include <mutex>
#include <optional>

#include "symbology/aztec_tables.h"

namespace korvo::symbology {
namespace {

constexpr int kGridDistance = 16;  // from one line of the reference grid to the next

// The side without the reference grid, which only full symbols have.
int BaseSize(bool compact, int layers) { return (compact ? 11 : 14) + 4 * layers; }

// Where the rows and columns between the lines of the grid stand in the whole symbol.
std::vector<int> SkipGridLines(bool compact, int layers) {
  const int base = BaseSize(compact, layers), centre = AztecLayout::SizeOf(compact, layers) / 2;
  std::vector<int> places(base);
  for (int i = 0; i < base; ++i) {
    if (compact) {
      places[i] = i;
      continue;
    }
    const int fromCentre = i < base / 2 ? base / 2 - 1 - i : i - base / 2;
    const int distance = 1 + fromCentre + fromCentre / (kGridDistance - 1);
    places[i] = i < base / 2 ? centre - distance : centre + distance;
  }
  return places;
}

}  // namespace

int AztecLayout::SizeOf(bool compact, int layers) {
  const int base = BaseSize(compact, layers);
  return compact ? base : base + 1 + 2 * ((base / 2 - 1) / (kGridDistance - 1));
}

const AztecLayout& AztecLayout::Of(bool compact, int layers) {
  constexpr size_t kCount = kMaxCompactLayers + kMaxFullLayers;
  static std::array<std::optional<AztecLayout>, kCount> layouts;
  static std::array<std::once_flag, kCount> made;
  const size_t index = (compact ? 0 : kMaxCompactLayers) + layers - 1;
  std::call_once(made.at(index), [&] { layouts[index].emplace(compact, layers); });
  return *layouts[index];
}

AztecLayout::AztecLayout(bool compact, int layers) : size(SizeOf(compact, layers)) {
  if (!compact) PlaceReferenceGrid();
  PlaceBullseye(compact ? 5 : 7);
  PlaceModeMessage(compact);
  PlaceData(compact, layers);
}

void AztecLayout::PlaceReferenceGrid() {
  const int centre = size / 2;
  for (int distance = 0; distance <= centre; distance += kGridDistance) {
    for (int i = centre % 2; i < size; i += 2) {
      for (const int line : {centre - distance, centre + distance}) {
        darkModules.push_back(Number(line, i));
        darkModules.push_back(Number(i, line));
      }
    }
  }
}

// Every second ring around the centre, and marks in three corners of the one at `radius`.
void AztecLayout::PlaceBullseye(int radius) {
  const int centre = size / 2;
  for (int ring = 0; ring < radius; ring += 2) {
    for (int i = centre - ring; i <= centre + ring; ++i) {
      for (const int line : {centre - ring, centre + ring}) {
        darkModules.push_back(Number(line, i));
        darkModules.push_back(Number(i, line));
      }
    }
  }
  const int near = centre - radius, far = centre + radius;
  for (const auto& [column, row] : {std::pair{near, near},
                                    {near + 1, near},
                                    {near, near + 1},
                                    {far, near},
                                    {far, near + 1},
                                    {far, far - 1}}) {
    darkModules.push_back(Number(column, row));
  }
}

// Clockwise around the core from its upper left corner, past the corners and the grid's lines.
void AztecLayout::PlaceModeMessage(bool compact) {
  const int centre = size / 2, radius = compact ? 5 : 7;
  std::vector<int> places;
  for (int i = 2 - radius; i <= radius - 2; ++i) {
    if (compact || i != 0) places.push_back(i);
  }
  for (const int i : places) modeMessageModules.push_back(Number(centre + i, centre - radius));
  for (const int i : places) modeMessageModules.push_back(Number(centre + radius, centre + i));
  for (const int i : places) modeMessageModules.push_back(Number(centre - i, centre + radius));
  for (const int i : places) modeMessageModules.push_back(Number(centre - radius, centre - i));
}

// Layers from the outside in. Each is four strips two modules wide, which go round the symbol from
// its upper left corner, down first.
void AztecLayout::PlaceData(bool compact, int layers) {
  const std::vector<int> places = SkipGridLines(compact, layers);
  const int last = static_cast<int>(places.size()) - 1;
  dataModules.reserve(AztecDataBits(compact, layers));
  for (int layer = 0; layer < layers; ++layer) {
    const int length = 4 * (layers - layer) + (compact ? 9 : 12);
    for (int side = 0; side < 4; ++side) {
      for (int i = 0; i < 2 * length; ++i) {
        const int across = 2 * layer + i % 2, along = 2 * layer + i / 2;
        const std::pair<int, int> module[] = {{across, along},
                                              {along, last - across},
                                              {last - across, last - along},
                                              {last - along, across}};
        dataModules.push_back(Number(places[module[side].first], places[module[side].second]));
      }
    }
  }
}

}  // namespace korvo::symbology
