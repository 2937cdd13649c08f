#include "scanner/matrix/qr/qr_finder_clusterer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "common/vectorized.h"
#include "scanner/matrix/qr/qr_module_estimate.h"
#include "scanner/matrix/ray_outline.h"

namespace korvo::scanner::QrFinderClusterer {
namespace {

using Runs = std::array<float, 5>;

// How well five runs keep their widths; 0 where they are no finder pattern's. Print and threshold
// widen dark runs at the cost of light ones, so a run and its neighbour are measured together.
float Score(const Runs& r, float tolerance, LeastMiddle leastMiddle) {
  const float module = (r[0] + 2 * (r[1] + r[2] + r[3]) + r[4]) / 12;
  const float widest = std::max(std::max(r[0], r[4]), std::max(r[1], r[3]));
  if (10 * r[2] < static_cast<float>(leastMiddle) * widest) return 0;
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

struct Crossing {
  float middle, length, score;
};

// The way across a pattern through one of its middle pixels; none where the runs are no pattern's.
template <typename Line>
std::optional<Crossing> CrossingAt(const Line& line, float place, float mostRun,
                                   LeastMiddle leastMiddle) {
  const int from = ToInt(place), most = ToInt(mostRun);
  std::array<int, 3> back, ahead;
  if (!line.FindRunEnds(from, -1, most, back) || !line.FindRunEnds(from, 1, most, ahead)) {
    return std::nullopt;
  }
  const int edges[] = {back[2], back[1], back[0], ahead[0], ahead[1], ahead[2]};
  Runs runs;
  for (int i = 0; i < 5; ++i) runs[i] = static_cast<float>(edges[i + 1] - edges[i]);
  const float score = Score(runs, 0.7f, leastMiddle);
  if (score == 0) return std::nullopt;
  return Crossing{(edges[0] + edges[5]) / 2.0f, static_cast<float>(edges[5] - edges[0]), score};
}

float Roughness(const RayOutline& outline) {
  return std::min(outline.stray.square, outline.stray.round);
}
constexpr float kRough = 0.15f;

// Pixels make the outline of a small pattern rough, but not open.
bool AcceptShape(const RayOutline& outline, float length) {
  const float more = outline.seen >= RayOutline::kRays - 4 ? 0.9f / length : 0;
  return Roughness(outline) < kRough + more;
}

// A tilt may shorten one side to a third of the other.
bool AcceptCross(float across, float down) { return down <= 3 * across && across <= 3 * down; }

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

// What `crossingOn` finds on a line through the middle of a pattern. A speck of dirt may break that
// one: where the row is as plain as few others, the lines beside it are asked, too.
template <typename CrossingOn>
std::optional<Crossing> AnyCrossing(const FinderMatch& match, float middle, CrossingOn crossingOn) {
  constexpr float kPlain = 0.85f;  // more patterns are found without that, which takes longer
  const int line = ToInt(middle);
  const auto crossing = crossingOn(line);
  if (crossing || match.score < kPlain) return crossing;
  const auto before = crossingOn(line - 1);
  return before ? before : crossingOn(line + 1);
}

// Looks at the place from all sides.
std::optional<FinderCandidate> Measure(const GrayImage& binary, PixelColumns& columns,
                                       const FinderMatch& match, LeastMiddle leastMiddle) {
  const float mostRun = 0.7f * match.length;
  const auto down = AnyCrossing(match, match.centre.x, [&](int x) {
    return CrossingAt(columns.At(x), match.centre.y, mostRun, leastMiddle);
  });
  if (!down || !AcceptCross(match.length, down->length)) return std::nullopt;
  const auto across = AnyCrossing(match, down->middle, [&](int y) {
    const PixelLine row{binary.Row(y), 1, binary.Width()};
    return CrossingAt(row, match.centre.x, mostRun, leastMiddle);
  });
  if (!across) return std::nullopt;

  PointF at{across->middle, down->middle};
  if (IsOnBar(binary, at, across->length, down->length)) return std::nullopt;
  const float limit = 0.6f * std::max(match.length, down->length);
  const auto outline = RayOutline::Trace(binary, at, limit, false);
  if (!outline || !AcceptShape(*outline, down->length)) return std::nullopt;

  FinderCandidate candidate;
  candidate.centre = at;
  candidate.lightOnDark = match.lightOnDark;
  candidate.rough = Roughness(*outline) >= kRough;
  candidate.round = outline->stray.round < 0.5f * outline->stray.square;
  const float widening = candidate.round ? RayOutline::kRoundWidth : 1;
  candidate.crossingAlong = RunAlong(at, outline->sides[0], widening, across->score);
  candidate.crossingAcross = RunAlong(at, outline->sides[1], widening, down->score);
  candidate.score = match.score * outline->seen / RayOutline::kRays;
  return candidate;
}

// The places that known patterns take, in cells of some pixels: each is crossed by many rows. What
// only looks like a pattern, as a frame around one, takes no place from those with smaller modules.
class TakenPlaces {
 public:
  TakenPlaces(const GrayImage& image, const std::vector<FinderCandidate>& candidates)
      : cells_(image.Width() / kCell + 1, image.Height() / kCell + 1, kFree) {
    for (const FinderCandidate& candidate : candidates) Add(candidate);
  }

  // Two modules to each side of the centre.
  void Add(const FinderCandidate& candidate) {
    const float module = QrModuleEstimate::OfFinder(candidate), reach = 2 * module;
    const auto cell = [](float place, int count) {
      return std::clamp(ToInt(place / kCell), 0, count - 1);
    };
    const auto [x, y] = candidate.centre;
    const int left = cell(x - reach, cells_.Width()), right = cell(x + reach, cells_.Width());
    const int bottom = cell(y + reach, cells_.Height());
    const uint8_t size = static_cast<uint8_t>(std::min(ToInt(module), kFree - 1));
    for (int row = cell(y - reach, cells_.Height()); row <= bottom; ++row) {
      for (uint8_t* i = cells_.Row(row) + left; i <= cells_.Row(row) + right; ++i) {
        *i = std::min(*i, size);
      }
    }
  }

  // Whether a pattern with modules of this size may be one of them.
  bool Contains(PointF place, float module) const {
    const int size = cells_.GetPixel(ToInt(place.x) / kCell, ToInt(place.y) / kCell);
    return size != kFree && static_cast<float>(size) < 2 * module;
  }

 private:
  static constexpr int kCell = 4;  // pixels a side
  static constexpr int kFree = 255;
  GrayImage cells_;  // the least size of modules in each
};

// Tells from which of a row's edges on five runs may cross a pattern, as Score() will ask more
// closely, and whether there are any: most places end here, many at once.
KORVO_VECTORIZED bool FindLikely(const int* __restrict edges, int count, int leastMiddle,
                                 int* __restrict areLikely) {
  int any = 0;
  for (int i = 0; i < count - 5; ++i) {
    const int* e = edges + i;
    const int length = e[5] - e[0], middle = e[3] - e[2];
    const int widest =
        std::max(std::max(e[1] - e[0], e[5] - e[4]), std::max(e[2] - e[1], e[4] - e[3]));
    // Both halves may differ by a module and a little more.
    const int halves = std::abs(e[2] - e[0] - (e[5] - e[3]));
    const int gaps = std::abs(e[2] - e[1] - (e[4] - e[3]));
    areLikely[i] = (leastMiddle * widest <= 10 * middle) & (length >= 7) &
                   (6 * std::max(halves, gaps) <= length + 9);
    any |= areLikely[i];
  }
  return any != 0;
}

// The matches of a row.
class RowMatches {
 public:
  RowMatches(const BitImage& dark, LeastMiddle leastMiddle)
      : dark_(dark),
        leastMiddle_(leastMiddle),
        edges_(dark.Width() + 2),
        areLikely_(dark.Width() + 2) {}

  // Until the next call.
  const std::vector<FinderMatch>& Find(int y) {
    matches_.clear();
    const int* last = FindEdges(dark_, y, edges_.data());
    const int count = static_cast<int>(last - edges_.data()) + 1;
    if (!FindLikely(edges_.data(), count, leastMiddle_, areLikely_.data())) return matches_;
    for (int i = 0; i < count - 5; ++i) {
      if (!areLikely_[i]) continue;
      const int* e = &edges_[i];
      const auto width = [&](int run) { return static_cast<float>(e[run + 1] - e[run]); };
      const float score =
          Score({width(0), width(1), width(2), width(3), width(4)}, 0.5f, leastMiddle_);
      if (score == 0) continue;
      const PointF centre{(e[1] + e[2] + e[3] + e[4]) / 4.0f, y + 0.5f};
      const float length = static_cast<float>(e[5] - e[0]);
      matches_.push_back({centre, length, score, !dark_.IsDark(e[2], y)});
    }
    return matches_;
  }

 private:
  const BitImage& dark_;
  const LeastMiddle leastMiddle_;
  std::vector<int> edges_, areLikely_;
  std::vector<FinderMatch> matches_;
};

}  // namespace

void FindCandidates(const GrayImage& binary, std::vector<FinderCandidate>& candidates,
                    bool isEnlarged, LeastMiddle leastMiddle) {
  const BitImage dark(binary);
  RowMatches row(dark, leastMiddle);
  PixelColumns columns(binary, dark);
  TakenPlaces taken(binary, candidates);
  // The middle of a pattern is three modules high, and few of them are tiny in a large picture.
  const int step = binary.Height() < (isEnlarged ? 400 : 1000) ? 2 : 3;
  // One for so many pixels: a third of the smallest symbol that can be read.
  const size_t most = std::max<size_t>(1500, binary.Data().size() / 1000);
  // Where twice as many are found, hardly any belongs to a symbol.
  for (int y = 0; y < binary.Height() && candidates.size() < 2 * most; y += step) {
    for (const FinderMatch& match : row.Find(y)) {
      if (taken.Contains(match.centre, match.length / 7)) continue;
      const auto candidate = Measure(binary, columns, match, leastMiddle);
      if (!candidate) continue;
      if (taken.Contains(candidate->centre, QrModuleEstimate::OfFinder(*candidate))) continue;
      candidates.push_back(*candidate);
      taken.Add(*candidate);
    }
  }
  if (candidates.size() > most) {
    std::ranges::stable_sort(candidates, std::greater{}, &FinderCandidate::score);
    candidates.resize(most);
  }
}

}  // namespace korvo::scanner::QrFinderClusterer
