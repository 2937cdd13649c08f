#include "scanner/matrix/aztec/aztec_detector.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <span>

#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/ray_outline.h"

namespace korvo::scanner {
namespace {

// Of an AztecCentreMap, in pixels.
constexpr float kCell = 64;

int CellAt(float place) { return static_cast<int>(std::floor(place / kCell)); }
int64_t CellKey(int column, int row) { return int64_t{row} << 32 | static_cast<uint32_t>(column); }

}  // namespace

bool AztecCentreCandidate::IsNear(PointF place, float modules) const {
  const auto [u, v] = module;
  return std::abs(place.x - centre.x) < modules * (std::abs(u.x) + std::abs(v.x)) &&
         std::abs(place.y - centre.y) < modules * (std::abs(u.y) + std::abs(v.y));
}

PointQuad AztecCentreCandidate::Corners(int side) const {
  const PointF u = module[0], v = module[1];
  const auto corner = [&](float x, float y) {
    return PointF{centre.x + side / 2.0f * (x * u.x + y * v.x),
                  centre.y + side / 2.0f * (x * u.y + y * v.y)};
  };
  return {corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)};
}

void AztecCentreMap::Add(const AztecCentreCandidate& centre) {
  const auto [u, v] = centre.module;
  const float reachX = modules_ * (std::abs(u.x) + std::abs(v.x));
  const float reachY = modules_ * (std::abs(u.y) + std::abs(v.y));
  for (int row = CellAt(centre.centre.y - reachY); row <= CellAt(centre.centre.y + reachY); ++row) {
    for (int column = CellAt(centre.centre.x - reachX); column <= CellAt(centre.centre.x + reachX);
         ++column) {
      cells_[CellKey(column, row)].push_back(centre);
    }
  }
}

bool AztecCentreMap::Has(PointF place) const {
  const auto cell = cells_.find(CellKey(CellAt(place.x), CellAt(place.y)));
  return cell != cells_.end() && std::ranges::any_of(cell->second, [&](const auto& centre) {
           return centre.IsNear(place, modules_);
         });
}

namespace AztecDetector {
namespace {

// Noise is full of the smallest rings: so many are looked at in vain in each megapixel, and more
// for each symbol.
constexpr float kMostVainLooks = 2000, kMostForEach = 5;
// Stripes cross like rings all along a row. The largest symbol has 37 of them before its rings.
constexpr int kMostInARow = 40;  // by photographs

// The edges on a line across the inner rings: a light ring, a dark one, and the light one that the
// module in the middle stands in.
using Edges = std::array<int, 6>;

// Print and threshold widen dark runs at the cost of light ones, so a run and its neighbour are
// measured together. They may be a quarter of a module aside, and one and a half pixels: slanted
// edges have steps.
bool AreRings(const Edges& e) {
  const int length = e[5] - e[0];  // seven modules
  // All 28 times as large, for whole numbers.
  const auto isNear = [&](int run, int modules) {
    return std::abs(28 * run - 4 * modules * length) <= length + 42;
  };
  return (length >= 7) & isNear(e[2] - e[0], 2) & isNear(e[5] - e[3], 2) & isNear(e[3] - e[1], 4) &
         isNear(e[4] - e[2], 4);
}

// Whether the module in the middle of rings shows in a row that crosses them from its edge `e` on.
inline bool HasDot(const int* e) { return e[3] - e[2] <= e[2] - e[0]; }

// The rings that it may cross there. Two edges are that module's.
inline Edges RingsFrom(const int* e) {
  const int ifDot = -static_cast<int>(HasDot(e));  // all bits or none: the compiler wants no choice
  const auto edge = [&](int i) { return e[i] + (ifDot & (e[i + 2] - e[i])); };
  return {e[0], e[1], e[2], edge(3), edge(4), edge(5)};
}

// What a row may show from one of its edges on: rings, nothing of the kind, or nothing as large or
// small as was asked for.
enum Sight { kOtherSize = 0, kNoRings = 1, kRings = 2 };

// Tells that from each of so many edges on, many at once, and whether there are any rings: most
// places end here. Two more edges follow the last one, in its place.
KORVO_VECTORIZED bool FindRings(const int* __restrict edges, int count, int least, int most,
                                int* __restrict sights) {
  const auto look = [&](const int* e, bool mayHaveDot) {
    const Edges rings = RingsFrom(e);
    const int middle = e[5] - e[2], dot = e[4] - e[3];
    const int offside = std::abs(e[3] - e[2] - (e[5] - e[4]));
    const bool isDot = mayHaveDot & (3 * dot <= 2 * middle + 2) & (2 * offside <= middle + 2);
    const bool areRings = (isDot | !HasDot(e)) & AreRings(rings);
    const bool isAsked = (e[5] - e[0] < most) & (e[7] - e[0] >= least) &
                         (!areRings | (rings[5] - rings[0] >= least));
    return isAsked * (kNoRings + areRings);
  };
  int all = 0;
  for (int i = 0; i < count - 7; ++i) {
    sights[i] = look(edges + i, true);
    all |= sights[i];
  }
  for (int i = std::max(count - 7, 0); i < count - 5; ++i) {
    sights[i] = look(edges + i, false);
    all |= sights[i];
  }
  return (all & kRings) != 0;
}

// Whether the row above or below crosses the same rings. In noise hardly any does.
bool GoOn(const GrayImage& binary, const Edges& e, int y) {
  const int outer = (e[0] + e[1]) / 2, dark = (e[1] + e[2]) / 2;
  const int otherDark = (e[3] + e[4]) / 2, otherOuter = (e[4] + e[5]) / 2;
  const auto shows = [&](const uint8_t* row) {
    return (row[outer] & row[otherOuter] & ~(row[dark] | row[otherDark])) != 0;
  };
  // Noise decides: the processor could not guess what comes of it.
  const int above = y > 0 ? shows(binary.Row(y - 1)) : 0;
  const int below = y + 1 < binary.Height() ? shows(binary.Row(y + 1)) : 0;
  return (above | below) != 0;
}

struct Crossing {
  float middle, length;
  float ink;  // by how much the dark rings are wider than the light ones, as a share of the length

  explicit Crossing(const Edges& e)
      : middle((e[0] + e[5]) / 2.0f),
        length(static_cast<float>(e[5] - e[0])),
        ink((2 * (e[2] - e[1] + e[4] - e[3]) - (e[2] - e[0] + e[5] - e[3])) / length) {}
};

// Print and threshold widen dark runs as much in a row as in a column. Words of solid blocks have
// other gaps between than above each other.
bool AreOfOneInk(const Crossing& across, const Crossing& down) {
  return std::abs(across.ink - down.ink) < 0.2f + 2 / across.length + 2 / down.length;
}

// The way across the rings through a pixel in their middle; none where there are none.
template <typename Line>
std::optional<Crossing> CrossingAt(const Line& line, float place, float mostRun) {
  const int from = static_cast<int>(place), most = static_cast<int>(mostRun);
  std::array<int, 4> back, ahead;
  // Blur may swallow the module in the middle.
  const int first = line.IsDark(from) ? 0 : 1;
  if (!line.FindRunEnds(from, -1, most, std::span(back).subspan(first)) ||
      !line.FindRunEnds(from, 1, most, std::span(ahead).subspan(first))) {
    return std::nullopt;
  }
  const Edges edges = {back[3], back[2], back[1], ahead[1], ahead[2], ahead[3]};
  if (!AreRings(edges)) return std::nullopt;
  return Crossing(edges);
}

// Whether both ways at 45 degrees through a place cross rings, too. Letters and textures are full
// of places where only a row and a column do, and tracing an outline takes much longer. But where
// rings are large, a shadow or a reflection may end on one of the ways.
bool HasDiagonals(const GrayImage& binary, PointF place, float mostRun) {
  const int width = binary.Width(), height = binary.Height();
  const int x = static_cast<int>(place.x), y = static_cast<int>(place.y);
  const auto crosses = [&](int step) {
    const int before = std::min(step > 0 ? x : width - 1 - x, y);
    const int after = std::min(step > 0 ? width - 1 - x : x, height - 1 - y);
    const PixelLine line{binary.Row(y - before) + x - step * before, width + step,
                         before + 1 + after};
    // Steps are longer there.
    return CrossingAt(line, static_cast<float>(before), 4 / 3.0f * mostRun).has_value();
  };
  constexpr float kLarge = 50;  // the longest run, in pixels: textures are full of smaller ones
  return mostRun < kLarge ? crosses(1) && crosses(-1) : crosses(1) || crosses(-1);
}

struct Rings {
  AztecCentreCandidate centre;
  bool areSquare;
};

// Looks from all sides at a place that rows and columns cross rings at.
std::optional<Rings> Measure(const GrayImage& binary, PointF place, float mostRun) {
  const PixelLine row{binary.Row(static_cast<int>(place.y)), 1, binary.Width()};
  const auto across = CrossingAt(row, place.x, mostRun);
  if (!across || !HasDiagonals(binary, {across->middle, place.y}, mostRun)) return std::nullopt;
  PointF centre{across->middle, place.y};
  const auto outline = RayOutline::Trace(binary, centre, mostRun, true);
  if (!outline) return std::nullopt;
  return Rings{{centre, outline->sides}, outline->stray.square <= 0.15f};
}

KORVO_VECTORIZED void ThresholdByMean(uint8_t* pixels, int count) {
  uint64_t sum = 0;
  for (int i = 0; i < count; ++i) sum += pixels[i];
  const uint8_t mean = static_cast<uint8_t>(sum / count);
  for (int i = 0; i < count; ++i) pixels[i] = pixels[i] < mean ? 0 : 255;
}

// Like HasDiagonals(), with each way in black and white by the mean of its own pixels.
bool MayHaveDiagonals(const GrayImage& image, PointF place, SizeF reach, float mostRun) {
  const int x = static_cast<int>(place.x), y = static_cast<int>(place.y);
  const int most = static_cast<int>(std::max(reach.width, reach.height));
  std::vector<uint8_t> pixels(2 * most + 1);
  const auto crosses = [&](int step) {
    for (int i = -most; i <= most; ++i) pixels[i + most] = image.GetPixel(x + i * step, y + i);
    ThresholdByMean(pixels.data(), 2 * most + 1);
    const PixelLine line{pixels.data(), 1, 2 * most + 1};
    return CrossingAt(line, static_cast<float>(most), 4 / 3.0f * mostRun).has_value();
  };
  return crosses(1) && crosses(-1);
}

// The same as Measure() by a threshold of its own, as that of a larger area may swallow blurred
// rings. Half of the modules up to `reach` around the centre are dark.
std::optional<Rings> MeasureAlone(const GrayImage& image, PointF place, SizeF reach,
                                  float mostRun) {
  if (!MayHaveDiagonals(image, place, reach, mostRun)) return std::nullopt;
  const int left = std::max(static_cast<int>(place.x - reach.width), 0);
  const int top = std::max(static_cast<int>(place.y - reach.height), 0);
  const int right = std::min(static_cast<int>(place.x + reach.width) + 1, image.Width());
  const int bottom = std::min(static_cast<int>(place.y + reach.height) + 1, image.Height());
  GrayImage part(right - left, bottom - top, kUnwritten);
  for (int y = top; y < bottom; ++y) {
    std::copy(image.Row(y) + left, image.Row(y) + right, part.Row(y - top));
  }
  // The edges of small modules lie between pixels.
  constexpr float kSmall = 4 * 5;  // by crowds
  const bool isSmall = std::max(reach.width, reach.height) < kSmall;
  if (isSmall) part = GrayImageOps::Enlarge(part);
  const float scale = isSmall ? 2 : 1;
  ThresholdByMean(part.Data().data(), part.Width() * part.Height());
  const PointF origin{static_cast<float>(left), static_cast<float>(top)};
  auto rings = Measure(part, (place - origin) * scale, mostRun * scale);
  if (!rings) return rings;
  rings->centre.centre = rings->centre.centre * (1 / scale) + origin;
  for (PointF& side : rings->centre.module) side = side * (1 / scale);
  return rings;
}

// Where modules are hardly larger than pixels, rays stray. But most symbols are upright, some stand
// on a corner, and then the pixel in the middle of each module tells. `step` leads from module to
// module in the row and column through the centre.
std::optional<AztecCentreCandidate> Guess(const GrayImage& binary, PointF place, SizeF step) {
  constexpr int kRings = 3, kMostWrong = 8;  // of 49 modules
  if (std::abs(step.width - step.height) > 0.2f) return std::nullopt;
  const PointF half{step.width / 2, step.height / 2};
  const std::array<PointF, 2> upright = {PointF{step.width, 0}, {0, step.height}};
  const std::array<PointF, 2> onCorner = {half, PointF{-half.x, half.y}};
  for (const auto& sides : {upright, onCorner}) {
    const auto& [u, v] = sides;
    if (Length(u) > 2.7f) continue;
    int wrong = 0;
    for (int y = -kRings; y <= kRings && wrong <= kMostWrong; ++y) {
      for (int x = -kRings; x <= kRings; ++x) {
        const bool isDark = std::max(std::abs(x), std::abs(y)) % 2 == 0;
        const PointF middle = place + u * static_cast<float>(x) + v * static_cast<float>(y);
        wrong += isDark != (binary.GetPixel(middle) == 0);
      }
    }
    if (wrong <= kMostWrong) return AztecCentreCandidate{place, sides, true};
  }
  return std::nullopt;
}

}  // namespace

void FindCentres(const GrayImage& image, const GrayImage& binary, AztecCentreMap& known,
                 int leastModule, const std::function<bool()>& stop,
                 const std::function<bool(const AztecCentreCandidate&)>& read) {
  const int width = binary.Width(), height = binary.Height();
  const BitImage dark(binary);
  PixelColumns columns(binary, dark);
  float symbols = 0, vainLooks = 0;
  const auto look = [&](const Edges& e, int y) {
    if (!GoOn(binary, e, y)) return;
    WorkLimit::Count(100);
    const int x = (e[2] + e[3]) / 2, length = e[5] - e[0];
    const auto down = CrossingAt(columns.At(x), y, 0.7f * length);
    if (!down || !AreOfOneInk(Crossing(e), *down)) return;
    WorkLimit::Count(500);
    const PointF place{(e[2] + e[3]) / 2.0f, down->middle};
    if (known.Has(place)) return;
    if (IsOnBar(binary, place, length, down->length)) return;
    const float mostRun = 0.6f * std::max<float>(length, down->length);
    auto rings = Measure(binary, place, mostRun);
    // Another threshold gives rings no other shape, unless their edges lie between pixels.
    constexpr int kSmall = 7 * 4;  // by crowds
    if (!rings || (!rings->areSquare && length < kSmall)) {
      rings = MeasureAlone(image, place, {length * 4 / 7.0f, down->length * 4 / 7}, mostRun);
    }
    std::optional<AztecCentreCandidate> centre;
    if (rings && rings->areSquare) centre = rings->centre;
    const bool isGuess = !centre;
    if (isGuess) centre = Guess(binary, place, {length / 7.0f, down->length / 7});
    const bool isNew = centre && !known.Has(centre->centre);
    const bool isSymbol = isNew && read(*centre);
    ++(isSymbol ? symbols : vainLooks);
    if (isSymbol || (isNew && !isGuess)) known.Add(*centre);
  };
  // What noise shows above a row leaves those below their share.
  const auto isVain = [&](int y) {
    const float megapixels = static_cast<float>(width) * static_cast<float>(y) / 1e6f;
    return vainLooks > kMostVainLooks * (0.2f + megapixels) + kMostForEach * symbols;
  };
  // The rings are seen from three modules' height, and two rows are enough.
  const int step = std::max(3 * leastModule / 2, 1);
  std::vector<int> edges(width + 3), sights(width + 1);
  // Every fourth of these rows is enough where modules are four times as high, every second for
  // twice. Large rings come first, for they are rarely noise.
  int most = width + 1;
  for (const int every : {4, 2, 1}) {
    // Seven modules, and some tolerance.
    const int least = every == 1 ? 5 * leastModule : 7 * every * step;
    vainLooks = 0;
    for (int y = 0; y < height; y += every * step) {
      if (every == 1 && isVain(y)) continue;
      const int number = y / step;
      if (number % 32 == 0 && stop()) return;
      int* last = FindEdges(dark, y, edges.data());
      std::fill_n(last + 1, 2, width);
      const int mostHere = number == 0 ? most : std::min(most, 14 * step * (number & -number));
      const int count = static_cast<int>(last - edges.data()) + 1;
      if (!FindRings(edges.data(), count, least, mostHere, sights.data())) continue;
      int inARow = 0;  // what looks like rings, one after the other
      // Each light run may be the first one.
      for (int i = dark.IsDark(0, y) ? 1 : 0; i + 5 < count; i += 2) {
        inARow *= sights[i] != kNoRings;
        if (sights[i] == kRings && ++inARow <= kMostInARow) look(RingsFrom(&edges[i]), y);
      }
    }
    most = least;
  }
}

}  // namespace AztecDetector
}  // namespace korvo::scanner
