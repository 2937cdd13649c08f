#include "scanner/matrix/qr/qr_finder_clusterer.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <complex>
#include <numbers>
#include <optional>

#include "scanner/matrix/qr/qr_module_estimate.h"

namespace korvo::scanner::QrFinderClusterer {
namespace {

constexpr size_t kMostCandidates = 1500;
constexpr int kRays = 32, kLeastRays = 20;

using Runs = std::array<float, 5>;

// How well five runs keep their widths; 0 where they are no finder pattern's. Print and threshold
// widen dark runs at the cost of light ones, so a run and its neighbour are measured together.
float Score(const Runs& r, float tolerance) {
  const float module = (r[0] + 2 * (r[1] + r[2] + r[3]) + r[4]) / 12;
  if (r[2] < 1.6f * std::max(std::max(r[0], r[4]), std::max(r[1], r[3]))) return 0;
  if (r[2] > 4.6f * module) return 0;
  const float limit = tolerance * module + 0.7f;
  float worst = 0;
  for (const float off : {r[0] + r[1] - 2 * module, r[1] + r[2] - 4 * module,
                          r[2] + r[3] - 4 * module, r[3] + r[4] - 2 * module}) {
    worst = std::max(worst, std::abs(off));
  }
  if (worst > limit || std::max(r[0], r[4]) > 2.2f * module + 0.7f) return 0;
  return 1 - worst / (2 * limit);
}

// Writes down where the colour changes along a row, from 0 to the width; returns the last one's
// place in the list, which has room for all.
int* FindEdges(const uint8_t* row, int width, int* edge) {
  *edge++ = 0;
  int x = 1;
  for (; x + 16 <= width; x += 16) {
    const __m128i here = _mm_loadu_si128(reinterpret_cast<const __m128i*>(row + x));
    const __m128i before = _mm_loadu_si128(reinterpret_cast<const __m128i*>(row + x - 1));
    // One bit for each pixel that differs from the one before.
    unsigned changes = _mm_movemask_epi8(_mm_xor_si128(here, before));
    for (; changes != 0; changes &= changes - 1) *edge++ = x + std::countr_zero(changes);
  }
  for (; x < width; ++x) {
    if (row[x] != row[x - 1]) *edge++ = x;
  }
  *edge = width;
  return edge;
}

// Goes from `from` in steps of (dx, dy) and notes how many it takes to leave the first colour, the
// next, and the one after it. None when one of them goes on for more than `limit` steps.
std::optional<std::array<float, 3>> ScanLineRuns(const GrayImage& binary, PointF from, float dx,
                                                 float dy, float limit) {
  const int width = binary.Width(), height = binary.Height(), most = static_cast<int>(limit);
  const uint8_t* pixels = binary.Row(0);
  // Fixed point with 16 bits behind the point: no conversions in the loop.
  constexpr float kOne = 65536;
  // A quarter of a step ahead, as places between two pixels would belong to the left one.
  constexpr float kStart = 0.25f;
  int64_t x = static_cast<int64_t>((from.x + kStart * dx) * kOne);
  int64_t y = static_cast<int64_t>((from.y + kStart * dy) * kOne);
  const int64_t stepX = static_cast<int64_t>(dx * kOne), stepY = static_cast<int64_t>(dy * kOne);
  const auto at = [&] {
    const int64_t column = x >> 16, row = y >> 16;
    if (static_cast<uint64_t>(column) >= static_cast<uint64_t>(width) ||
        static_cast<uint64_t>(row) >= static_cast<uint64_t>(height)) {
      return -1;
    }
    return static_cast<int>(pixels[row * width + column]);
  };
  int colour = at();
  if (colour < 0) return std::nullopt;
  std::array<float, 3> ends;
  int steps = 0, last = 0;
  for (float& end : ends) {
    int next;
    while ((next = at()) == colour) {
      if (++steps - last > most) return std::nullopt;
      x += stepX;
      y += stepY;
    }
    // The picture's edge ends the ring, but nothing before it.
    if (next < 0 && &end != &ends.back()) return std::nullopt;
    last = steps;
    end = steps + kStart - 0.5f;
    colour = next;
  }
  return ends;
}

// A row or column of an image.
struct PixelLine {
  const uint8_t* first;
  ptrdiff_t stride;
  int length;
};

// Where a run, the next one and the one after it end, going from a pixel in steps of 1 or -1. False
// when one of them is longer than `most`, or the image ends before the third.
bool FindRunEnds(const PixelLine& line, int from, int step, int most, int* ends) {
  int i = from;
  for (int run = 0; run < 3; ++run) {
    if (i < 0 || i >= line.length) return false;
    const uint8_t colour = line.first[i * line.stride];
    const int last = i + step * most;
    while (i >= 0 && i < line.length && line.first[i * line.stride] == colour) {
      if (i == last) return false;
      i += step;
    }
    ends[run] = step > 0 ? i : i + 1;
  }
  return true;
}

struct Crossing {
  float middle, length, score;
};

// The way across a pattern through one of its middle pixels; none where the runs are no pattern's.
std::optional<Crossing> CrossingAt(const PixelLine& line, float place, float mostRun) {
  const int from = ToInt(place), most = ToInt(mostRun);
  int back[3], ahead[3];
  if (!FindRunEnds(line, from, -1, most, back) || !FindRunEnds(line, from, 1, most, ahead)) {
    return std::nullopt;
  }
  const int edges[] = {back[2], back[1], back[0], ahead[0], ahead[1], ahead[2]};
  Runs runs;
  for (int i = 0; i < 5; ++i) runs[i] = static_cast<float>(edges[i + 1] - edges[i]);
  const float score = Score(runs, 0.7f);
  if (score == 0) return std::nullopt;
  return Crossing{(edges[0] + edges[5]) / 2.0f, static_cast<float>(edges[5] - edges[0]), score};
}

// What rays from the centre of the pattern to all sides meet.
struct Outline {
  std::array<float, kRays> module{};  // the width of a module in that direction; 0 where no rings
  std::array<float, kRays> edge{};    // how far the three edges lie out, on average
  int seen = 0;

  // Opposite rays look alike, so that one may stand for the other.
  float Module(int ray) const {
    return module[ray] > 0 ? module[ray] : module[(ray + kRays / 2) % kRays];
  }
  // The share of rays that cross the rings.
  float CrossingSupport() const { return static_cast<float>(seen) / kRays; }
};

const std::array<PointF, kRays>& Directions() {
  static const auto kDirections = [] {
    std::array<PointF, kRays> directions;
    for (int i = 0; i < kRays; ++i) {
      const double angle = 2 * std::numbers::pi * i / kRays;
      directions[i] = {static_cast<float>(std::cos(angle)), static_cast<float>(std::sin(angle))};
    }
    return directions;
  }();
  return kDirections;
}

Outline Trace(const GrayImage& binary, PointF centre, float limit) {
  Outline outline;
  for (int i = 0; i < kRays; ++i) {
    if (i - outline.seen > kRays - kLeastRays) break;
    const auto ends = ScanLineRuns(binary, centre, Directions()[i].x, Directions()[i].y, limit);
    if (!ends) continue;
    const auto& [stone, light, dark] = *ends;
    // The middles between two edges lie 2 and 3 modules out, however wide the print is.
    const float inner = (stone + light) / 4, outer = (light + dark) / 6;
    if (std::abs(inner - outer) > 0.25f * outer + 0.35f) continue;
    outline.module[i] = (inner + outer) / 2;
    outline.edge[i] = (stone + light + dark) / 3;
    ++outline.seen;
  }
  return outline;
}

PointF CentreOffset(const Outline& outline) {
  PointF offset;
  int pairs = 0;
  for (int i = 0; i < kRays / 2; ++i) {
    const float ahead = outline.edge[i], back = outline.edge[i + kRays / 2];
    if (ahead == 0 || back == 0) continue;
    offset.x += (ahead - back) * Directions()[i].x;
    offset.y += (ahead - back) * Directions()[i].y;
    ++pairs;
  }
  if (pairs == 0) return {};
  return {offset.x / pairs, offset.y / pairs};
}

// Takes the outline for a parallelogram and gives its modules' two sides: first the ellipse with
// the same moments, which leaves open how the sides are turned; then, where that ellipse is a
// circle, the corners are where the outline reaches farthest.
std::optional<std::array<PointF, 2>> FindCrossings(const Outline& outline) {
  double area = 0, xx = 0, xy = 0, yy = 0;
  for (int i = 0; i < kRays; ++i) {
    const double r = outline.Module(i), square = r * r;
    const PointF d = Directions()[i];
    area += square / 2;
    xx += square * square / 4 * d.x * d.x;
    xy += square * square / 4 * d.x * d.y;
    yy += square * square / 4 * d.y * d.y;
  }
  if (area == 0) return std::nullopt;
  // The square from -1 to 1 has moments of 1/3. The root of a symmetric matrix, in closed form.
  xx *= 3 / area, xy *= 3 / area, yy *= 3 / area;
  const double root = std::sqrt(std::max(xx * yy - xy * xy, 0.0));
  const double scale = std::sqrt(xx + yy + 2 * root);
  const double a = (xx + root) / scale, b = xy / scale, c = (yy + root) / scale;
  const double determinant = a * c - b * b;
  if (!(determinant > 0)) return std::nullopt;

  std::complex<double> corners = 0;
  for (int i = 0; i < kRays; ++i) {
    const PointF d = Directions()[i];
    const std::complex<double> p(c * d.x - b * d.y, a * d.y - b * d.x);
    const double length = std::sqrt(std::norm(p));
    const std::complex<double> turn = p * p / (length * length);
    // On a circle all of these are equal.
    const double reach = outline.Module(i) * length / determinant;
    corners += (reach - 1.12) * turn * turn;
  }
  const double turn = std::arg(-corners) / 4, u = std::cos(turn), v = std::sin(turn);
  return std::array{PointF{static_cast<float>(a * u + b * v), static_cast<float>(b * u + c * v)},
                    PointF{static_cast<float>(b * u - a * v), static_cast<float>(c * u - b * v)}};
}

// How far the outline strays on average, as a share of a module: from that parallelogram, and from
// the ellipse that some designers prefer.
struct Stray {
  float square = 0, round = 0;
};

// An ellipse with the moments of a square is wider than its sides.
constexpr float kRoundWidth = 1.1547f;

Stray Strays(const Outline& outline, const std::array<PointF, 2>& sides) {
  const auto [u, v] = sides;
  const float determinant = std::abs(u.x * v.y - u.y * v.x);
  Stray stray;
  for (int i = 0; i < kRays; ++i) {
    const PointF d = Directions()[i];
    const float along = std::abs(d.x * v.y - d.y * v.x) / determinant;
    const float across = std::abs(d.y * u.x - d.x * u.y) / determinant;
    const float module = outline.Module(i);
    stray.square += std::abs(module * std::max(along, across) - 1) / kRays;
    stray.round += std::abs(module * std::hypot(along, across) / kRoundWidth - 1) / kRays;
  }
  return stray;
}

bool AcceptShape(const Stray& stray) { return std::min(stray.square, stray.round) < 0.15f; }

// A tilt may shorten one side to a third of the other.
bool AcceptCross(float across, float down) { return down <= 3 * across && across <= 3 * down; }

// Moves to where the rings are as far away on one side as on the other.
Outline RefineCentre(const GrayImage& binary, PointF& centre, float limit) {
  Outline outline = Trace(binary, centre, limit);
  for (int round = 0; round < 3 && outline.seen >= kLeastRays; ++round) {
    const PointF offset = CentreOffset(outline);
    if (std::hypot(offset.x, offset.y) < 0.1f) break;
    centre = {centre.x + offset.x, centre.y + offset.y};
    outline = Trace(binary, centre, limit);
  }
  return outline;
}

FinderRun RunAlong(PointF centre, PointF side, float width, float score) {
  const float x = 3.5f * width * side.x, y = 3.5f * width * side.y;
  return {{centre.x - x, centre.y - y}, {centre.x + x, centre.y + y}, score};
}

// Five runs of a row that may cross a pattern.
struct FinderMatch {
  PointF centre;
  float length, score;
  bool lightOnDark;
};

// Looks at the place from all sides.
std::optional<FinderCandidate> Measure(const GrayImage& binary, const FinderMatch& match) {
  const int width = binary.Width();
  const float mostRun = 0.7f * match.length;
  const PixelLine column{binary.Row(0) + ToInt(match.centre.x), width, binary.Height()};
  const auto down = CrossingAt(column, match.centre.y, mostRun);
  if (!down || !AcceptCross(match.length, down->length)) return std::nullopt;
  const PixelLine row{binary.Row(ToInt(down->middle)), 1, width};
  const auto across = CrossingAt(row, match.centre.x, mostRun);
  if (!across) return std::nullopt;

  PointF at{across->middle, down->middle};
  const float limit = 0.6f * std::max(match.length, down->length);
  const Outline outline = RefineCentre(binary, at, limit);
  if (outline.seen < kLeastRays) return std::nullopt;
  const auto sides = FindCrossings(outline);
  if (!sides) return std::nullopt;
  const Stray stray = Strays(outline, *sides);
  if (!AcceptShape(stray)) return std::nullopt;

  FinderCandidate candidate;
  candidate.centre = at;
  candidate.lightOnDark = match.lightOnDark;
  candidate.round = stray.round < 0.5f * stray.square;
  const float widening = candidate.round ? kRoundWidth : 1;
  candidate.crossingAlong = RunAlong(at, (*sides)[0], widening, across->score);
  candidate.crossingAcross = RunAlong(at, (*sides)[1], widening, down->score);
  candidate.score = match.score * outline.CrossingSupport();
  return candidate;
}

// The places that known patterns take, in cells of some pixels: each is crossed by many rows.
class TakenPlaces {
 public:
  TakenPlaces(const GrayImage& image, const std::vector<FinderCandidate>& candidates)
      : cells_(image.Width() / kCell + 1, image.Height() / kCell + 1) {
    for (const FinderCandidate& candidate : candidates) Add(candidate);
  }

  // Two modules to each side of the centre.
  void Add(const FinderCandidate& candidate) {
    const float reach = 2 * QrModuleEstimate::OfFinder(candidate);
    const auto cell = [](float place, int count) {
      return std::clamp(ToInt(place / kCell), 0, count - 1);
    };
    const auto [x, y] = candidate.centre;
    const int left = cell(x - reach, cells_.Width()), right = cell(x + reach, cells_.Width());
    const int bottom = cell(y + reach, cells_.Height());
    for (int row = cell(y - reach, cells_.Height()); row <= bottom; ++row) {
      std::fill(cells_.Row(row) + left, cells_.Row(row) + right + 1, uint8_t{1});
    }
  }

  bool Contains(PointF place) const {
    return cells_.GetPixel(ToInt(place.x) / kCell, ToInt(place.y) / kCell) == 1;
  }

 private:
  static constexpr int kCell = 4;
  GrayImage cells_;
};

// `edges` has room for those of a row, `matches` is filled anew.
void FindFinderMatches(const GrayImage& binary, int y, std::vector<int>& edges,
                       std::vector<FinderMatch>& matches) {
  matches.clear();
  const uint8_t* row = binary.Row(y);
  const int* last = FindEdges(row, binary.Width(), edges.data());
  for (const int* e = edges.data(); e + 5 <= last; ++e) {
    const int length = e[5] - e[0], stone = e[3] - e[2];
    // Most places end here.
    if (5 * stone < 8 * (e[2] - e[1]) || 5 * stone < 8 * (e[4] - e[3])) continue;
    if (5 * stone < 8 * std::max(e[1] - e[0], e[5] - e[4]) || length < 7) continue;
    const auto width = [&](int run) { return static_cast<float>(e[run + 1] - e[run]); };
    const float score = Score({width(0), width(1), width(2), width(3), width(4)}, 0.5f);
    if (score == 0) continue;
    const PointF centre{(e[1] + e[2] + e[3] + e[4]) / 4.0f, y + 0.5f};
    matches.push_back({centre, static_cast<float>(length), score, row[e[2]] != 0});
  }
}

}  // namespace

void FindCandidates(const GrayImage& binary, std::vector<FinderCandidate>& candidates) {
  std::vector<int> edges(binary.Width() + 1);
  std::vector<FinderMatch> matches;
  TakenPlaces taken(binary, candidates);
  // The middle of a pattern is three modules high, and few of them are tiny in a large picture.
  const int step = binary.Height() < 1000 ? 2 : 3;
  for (int y = 0; y < binary.Height(); y += step) {
    FindFinderMatches(binary, y, edges, matches);
    for (const FinderMatch& match : matches) {
      if (taken.Contains(match.centre)) continue;
      const auto candidate = Measure(binary, match);
      if (!candidate || taken.Contains(candidate->centre)) continue;
      candidates.push_back(*candidate);
      taken.Add(*candidate);
    }
  }
  if (candidates.size() > kMostCandidates) {
    std::ranges::stable_sort(candidates, std::greater{}, &FinderCandidate::score);
    candidates.resize(kMostCandidates);
  }
}

}  // namespace korvo::scanner::QrFinderClusterer
