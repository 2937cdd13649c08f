#include "scanner/matrix/aztec/aztec_detector.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

#include "scanner/matrix/ray_outline.h"

namespace korvo::scanner {

bool AztecCentreCandidate::IsNear(PointF place, float modules) const {
  const auto [u, v] = module;
  return std::abs(place.x - centre.x) < modules * (std::abs(u.x) + std::abs(v.x)) &&
         std::abs(place.y - centre.y) < modules * (std::abs(u.y) + std::abs(v.y));
}

namespace AztecDetector {
namespace {

// Three rings and the module in the middle make seven runs, and the dark ring around them the edges
// that these end at.
constexpr int kRuns = 7, kMiddle = kRuns / 2, kRings = kMiddle + 1;
constexpr int kLeastRays = 20;
constexpr float kMostStray = 0.15f;
constexpr size_t kMostCentres = 200;

// Whether the runs between these places are like long. Print and threshold widen dark runs at the
// cost of light ones, so a run and its neighbour are measured together.
bool AreRings(const int* edges) {
  const float module = static_cast<float>(edges[kRuns] - edges[0]) / kRuns;
  if (module < 1) return false;
  const float limit = 0.5f * module + 0.7f;
  for (int i = 0; i + 2 <= kRuns; ++i) {
    if (std::abs(edges[i + 2] - edges[i] - 2 * module) > limit) return false;
  }
  return true;
}

struct Crossing {
  float middle, length;
};

// The way across the rings through one of the middle module's pixels; none where there are none.
std::optional<Crossing> CrossingAt(const PixelLine& line, float place, float mostRun) {
  const int from = static_cast<int>(place), most = static_cast<int>(mostRun);
  std::array<int, kRings> back, ahead;
  if (!line.FindRunEnds(from, -1, most, back) || !line.FindRunEnds(from, 1, most, ahead)) {
    return std::nullopt;
  }
  std::array<int, 2 * kRings> edges;
  std::ranges::reverse_copy(back, edges.begin());
  std::ranges::copy(ahead, edges.begin() + kRings);
  if (!AreRings(edges.data())) return std::nullopt;
  return Crossing{(edges.front() + edges.back()) / 2.0f,
                  static_cast<float>(edges.back() - edges.front())};
}

RayOutline Trace(const GrayImage& binary, PointF centre, float limit) {
  RayOutline outline;
  for (int i = 0; i < RayOutline::kRays; ++i) {
    if (i - outline.seen > RayOutline::kRays - kLeastRays) break;
    const PointF way = RayOutline::Directions()[i];
    const auto ends = ScanLineRuns<kRings>(binary, centre, way.x, way.y, limit);
    if (!ends) continue;
    // The middles between two edges lie 1, 2 and 3 modules out, however wide the print is.
    const auto& [first, second, third, fourth] = *ends;
    const float inner = (first + second) / 2, outer = (third + fourth) / 6;
    if (std::abs(inner - outer) > 0.3f * outer + 0.35f) continue;
    outline.module[i] = (first + 2 * second + 2 * third + fourth) / 12;
    outline.edge[i] = (first + second + third + fourth) / 4;
    ++outline.seen;
  }
  return outline;
}

// Looks at the place from all sides.
std::optional<AztecCentreCandidate> Measure(const GrayImage& binary, PointF place, float length) {
  const int width = binary.Width();
  // A tilt may shorten one side to a third of the other.
  const float mostRun = 3 * length / kRuns + 1;
  const PixelLine column{binary.Row(0) + static_cast<int>(place.x), width, binary.Height()};
  const auto down = CrossingAt(column, place.y, mostRun);
  if (!down) return std::nullopt;
  const PixelLine row{binary.Row(static_cast<int>(down->middle)), 1, width};
  const auto across = CrossingAt(row, place.x, mostRun);
  if (!across) return std::nullopt;

  AztecCentreCandidate candidate{{across->middle, down->middle}, {}};
  const float limit = 2 * std::max(across->length, down->length) / kRuns + 1;
  const RayOutline outline = RayOutline::RefineCentre(
      candidate.centre, kLeastRays, [&](PointF centre) { return Trace(binary, centre, limit); });
  if (outline.seen < kLeastRays) return std::nullopt;
  const auto sides = outline.FindSides();
  if (!sides || outline.StrayFrom(*sides).square > kMostStray) return std::nullopt;
  candidate.module = *sides;
  return candidate;
}

// Each centre is crossed by several rows.
bool IsKnown(const std::vector<AztecCentreCandidate>& centres, PointF place) {
  return std::ranges::any_of(centres, [&](const auto& known) { return known.IsNear(place, 1); });
}

}  // namespace

std::vector<AztecCentreCandidate> FindCentres(const GrayImage& binary,
                                              const std::function<bool()>& stop) {
  std::vector<AztecCentreCandidate> centres;
  std::vector<int> edges(binary.Width() + 1);
  for (int y = 0; y < binary.Height() && centres.size() < kMostCentres; ++y) {
    if (y % 64 == 0 && stop()) break;
    const uint8_t* row = binary.Row(y);
    const int* last = FindEdges(row, binary.Width(), edges.data());
    // The run in the middle is a dark one.
    const int* e = edges.data() + (row[0] == 0 ? 1 : 0);
    for (; e + kRuns <= last; e += 2) {
      // Most places end here.
      const int left = e[kMiddle] - e[0], right = e[kRuns] - e[kMiddle + 1];
      if (2 * left > 3 * right + 4 || 2 * right > 3 * left + 4 || !AreRings(e)) continue;
      const PointF place{(e[kMiddle] + e[kMiddle + 1]) / 2.0f, y + 0.5f};
      if (IsKnown(centres, place)) continue;
      const auto centre = Measure(binary, place, static_cast<float>(e[kRuns] - e[0]));
      if (centre && !IsKnown(centres, centre->centre)) centres.push_back(*centre);
    }
  }
  return centres;
}

}  // namespace AztecDetector
}  // namespace korvo::scanner
