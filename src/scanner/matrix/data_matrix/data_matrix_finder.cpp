#include "scanner/matrix/data_matrix/data_matrix_finder.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <functional>
#include <limits>
#include <optional>
#include <utility>

#include "common/numbers.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/data_matrix/edge_rows.h"

namespace korvo::scanner::DataMatrixFinder {
namespace {

constexpr double kLeastSide = 9;    // of the longer one, in pixels and in modules; by crowds
constexpr float kMostSlope = 1.1f;  // by crowds
// By crowds.
constexpr double kMostRatio = 9;  // of two legs: 8 by 32 modules, and seen from aside or squeezed
constexpr size_t kMostFound = 10000;  // the largest

// Leads from row to row, or from column to column.
struct Edge {
  int first, last;      // steps
  double place, slope;  // at the middle of step 0, and its change from step to step
  bool darkAfter;
  double bend = 0;  // how far its middle lies beside the line between its ends

  int Length() const { return last - first + 1; }
  double At(double step) const { return place + slope * step; }
  // The same along its bend, a parabola.
  double BentAt(int step) const {
    if (bend == 0) return At(step);
    const double part = static_cast<double>(step - first) / std::max(last - first, 1);
    return At(step) + 4 * part * (1 - part) * bend;
  }
};

// Of each set of bits the one nearest to the middle, counted from there.
template <int kReach>
constexpr auto NearestBits() {
  std::array<int8_t, 1 << (2 * kReach + 1)> nearest{};
  for (unsigned bits = 1; bits < nearest.size(); ++bits) {
    int off = 0;
    while (!(bits >> (kReach + off) & 1)) off = off > 0 ? -off : 1 - off;
    nearest[bits] = static_cast<int8_t>(off);
  }
  return nearest;
}

// Follows an edge both ways as far as it is straight, or bends slowly. It stops soon after `most`
// steps.
class EdgeFollower {
 public:
  EdgeFollower(const EdgeRows& rows, int step, int place, bool darkAfter, bool isJagged,
               int most = std::numeric_limits<int>::max())
      : rows_(rows),
        step_(step),
        place_(place),
        most_(most),
        darkAfter_(darkAfter),
        isJagged_(isJagged) {}

  // None where it is too short. Looks ahead first, 1 or -1.
  std::optional<Edge> Follow(int ahead = 1) {
    const Extent extent = FindExtent(ahead);
    if (extent == kShort) return std::nullopt;
    WorkLimit::Count(250);
    Begin();
    End last = extent == kLongAhead ? Go(ahead) : End{step_, place_};
    // An edge seems to go on for some pixels behind a corner, which must not tell its direction.
    const bool isAtCorner = std::abs(last.step - step_) < kLeastLength;
    if (isAtCorner) Begin();
    End first = Go(-ahead);
    if (isAtCorner) last = Go(ahead);
    if (ahead < 0) std::swap(first, last);
    if (last.step - first.step < kLeastLength - 1) return std::nullopt;
    const Edge edge = Fit(first, last);
    if (edge.Length() < kLeastLength) return std::nullopt;
    return edge;
  }

 private:
  static constexpr int kMostMissing = 1;  // steps without an edge, one after the other
  static constexpr int kReach = 2;        // pixels aside of where an edge should go on
  static constexpr int kLeastBent = 30;   // pixels, of an edge

  // The slopes of all lines that lead past the places found so far. Pixels are whole, and so is the
  // one that all began with; paper is not quite flat.
  struct Cone {
    static constexpr float kTolerance = 1.3f;  // pixels aside of a line; by crowds

    int step, place;
    float low, high;

    float Middle() const { return (low + high) / 2; }
    float Aside(int steps) const { return (low + high) * (static_cast<float>(steps) / 2); }
    bool LeadsTo(int atStep, int atPlace) const {
      const float line = static_cast<float>(place) + Middle() * static_cast<float>(atStep - step);
      return std::abs(static_cast<float>(atPlace) - line) < kTolerance;
    }
    // False where no line leads past another place. Without branches, which places decide like
    // dice.
    bool Narrow(int atStep, int atPlace) {
      const float inverse = 1 / static_cast<float>(atStep - step);
      const float slope = static_cast<float>(atPlace - place) * inverse;
      const float tolerance = kTolerance * std::abs(inverse) + 0.005f;
      const float newLow = std::max(low, slope - tolerance);
      const float newHigh = std::min(high, slope + tolerance);
      if (newLow > newHigh) return false;
      low = newLow;
      high = newHigh;
      return true;
    }
  };
  struct End {
    int step, place;
  };

  // How far places hang together, on a line or not: many edges are too short even so.
  enum Extent { kShort, kLong, kLongAhead };
  Extent FindExtent(int ahead) const {
    constexpr int kReach = kLeastLength + 2;  // pixels aside
    int length = 0;
    for (const int way : {ahead, -ahead}) {
      unsigned reached = 1u << kReach;
      for (int i = 1, missing = 0; missing <= kMostMissing; ++i) {
        const int step = step_ + i * way;
        if (step < 0 || step >= rows_.Count()) break;
        const unsigned here = rows_.EdgesFrom(step, place_ - kReach, 2 * kReach + 1, darkAfter_);
        // Mostly one place aside, sometimes two.
        reached |= reached << 1 | reached >> 1;
        unsigned edges = reached & here;
        if (edges == 0) edges = (reached << 1 | reached >> 1) & here;
        if (edges == 0) {
          ++missing;
          continue;
        }
        reached = edges;
        length += missing + 1;
        missing = 0;
        if (length >= kLeastLength - 1) return way == ahead ? kLongAhead : kLong;
      }
    }
    return kShort;
  }

  void Begin() {
    cone_ = {step_, place_, -kMostSlope, kMostSlope};
    isBent_ = false;
    count_ = steps_ = places_ = squares_ = products_ = 0;
    Add(step_, place_);
  }

  End Go(int way) {
    // What has gone on for a while is looked at now and then, until it ends.
    constexpr int kStride = 4, kLeastStraight = 10, kLeastMore = 4;
    constexpr float kMostTurn = 0.12f, kMostTurns = 0.4f;  // of the slope: in one place, and in all
    Cone later, *cone = &cone_;
    End last{step_, place_};
    int missing = 0, found = 0;
    while (true) {
      if (std::abs(last.step - step_) > most_) return last;
      // Near its end the last place tells enough: behind a gap another symbol's edge may go on.
      const int ahead = found < kLeastLength ? way : kStride * way;
      const bool isNearEnd = found < kLeastLength && std::abs(last.step - step_) >= kLeastLength;
      const float aside = isNearEnd ? 0 : cone->Aside(ahead);
      // Mostly it leads to the same place, which the processor guesses sooner than it could tell.
      int expected = last.place;
      if (std::abs(aside) > 0.49f) [[unlikely]] {
        expected = static_cast<int>(static_cast<float>(last.place) + aside + 0.5f);
      }
      const int step = last.step + ahead + way * missing;
      if (step >= 0 && step < rows_.Count() && HasNoGap(last, {step, expected})) {
        if (const auto at = Find(*cone, step, last.place, expected)) {
          last = {step, *at};
          missing = 0;
          ++found;
          Add(step, *at);
          continue;
        }
      }
      if (found >= kLeastLength) {
        found = 0;
        continue;
      }
      if (++missing <= kMostMissing) continue;
      const int since = std::abs(last.step - cone->step);
      if (cone == &later && since < kLeastMore) return {later.step, later.place};
      if (cone == &later) isBent_ = true;
      const float slope = cone->Middle();
      if (since < kLeastStraight || std::abs(slope - cone_.Middle()) > kMostTurns) return last;
      // Perhaps it goes on a little aside.
      later = {last.step, last.place, slope - kMostTurn, slope + kMostTurn};
      cone = &later;
      missing = 0;
    }
  }

  // Whether the edge shows itself halfway, too: another symbol may stand in line, a module apart.
  bool HasNoGap(End last, End next) const {
    const int step = (last.step + next.step) / 2, place = (last.place + next.place) / 2;
    return std::abs(next.step - last.step) <= kMostMissing + 1 ||
           rows_.EdgesFrom(step, place - kReach, 2 * kReach + 1, darkAfter_) != 0;
  }

  // The nearest one to `place`, where it should be, if the line can be there. It comes from `last`,
  // which is known sooner: pixels are loaded from there while the processor works out the rest.
  std::optional<int> Find(Cone& cone, int step, int last, int place) const {
    constexpr int kAround = 9;  // no line leads farther aside, and a little more
    const unsigned dark = rows_.DarkFrom(step, last - kAround);
    const unsigned edges = EdgeRows::EdgesIn(dark >> (place - kReach - 1 - (last - kAround)),
                                             2 * kReach + 1, darkAfter_);
    if (edges == 0) return std::nullopt;
    // Mostly it is just there, which the processor guesses sooner than it could look it up.
    if (edges >> kReach & 1) return cone.Narrow(step, place) ? std::optional(place) : std::nullopt;
    static constexpr auto kNearest = NearestBits<kReach>();
    const int off = kNearest[edges];
    // Two pixels aside may lie something else, unless the line leads there: noise moves edges.
    if (std::abs(off) > 1 && !isJagged_ && !cone.LeadsTo(step, place + off)) return std::nullopt;
    if (!cone.Narrow(step, place + off)) return std::nullopt;
    return place + off;
  }

  void Add(int64_t step, int64_t place) {
    ++count_;
    steps_ += step;
    places_ += place;
    squares_ += step * step;
    products_ += step * place;
  }

  Edge Fit(End first, End last) const {
    if (isBent_) return FitBent(first, last);
    const Edge straight = FitStraight(first.step, last.step);
    if (straight.Length() < kLeastBent) return straight;
    const Edge bent = FitBent(first, last);
    return std::abs(bent.bend) > 1 ? bent : straight;
  }

  Edge FitStraight(int first, int last) const {
    const double count = static_cast<double>(count_), places = static_cast<double>(places_);
    const double mean = static_cast<double>(steps_) / count;
    const double spread = static_cast<double>(squares_) - mean * static_cast<double>(steps_);
    const double slope = spread > 0 ? (static_cast<double>(products_) - mean * places) / spread : 0;
    Edge edge{first, last, places / count - slope * mean, slope, darkAfter_};
    // What was followed round a corner lies off the line.
    while (edge.last > edge.first && !FindNear(edge.last, edge.At(edge.last), 1)) --edge.last;
    while (edge.last > edge.first && !FindNear(edge.first, edge.At(edge.first), 1)) ++edge.first;
    return edge;
  }

  Edge FitBent(End first, End last) const {
    const double slope = static_cast<double>(last.place - first.place) / (last.step - first.step);
    Edge edge{first.step, last.step, first.place - slope * first.step, slope, darkAfter_};
    const int middle = (first.step + last.step) / 2;
    const auto place = FindNear(middle, edge.At(middle), edge.Length() / 8);
    edge.bend = place ? *place - edge.At(middle) : 0;
    return edge;
  }

  std::optional<int> FindNear(int step, double place, int reach) const {
    const int middle = static_cast<int>(std::lround(place));
    for (int off = 0; off <= reach; ++off) {
      if (rows_.IsEdge(step, middle + off, darkAfter_)) return middle + off;
      if (rows_.IsEdge(step, middle - off, darkAfter_)) return middle - off;
    }
    return std::nullopt;
  }

  const EdgeRows& rows_;
  const int step_, place_, most_;
  const bool darkAfter_, isJagged_;
  Cone cone_;
  bool isBent_;
  int64_t count_, steps_, places_, squares_, products_;  // sums over all places
};

// Whether an edge is dark without gaps and has paper before it, give or take a pixel. CornerFinder
// looks closer, at the little that is left of a texture.
bool IsNearlySolid(const EdgeRows& rows, const Edge& edge) {
  constexpr int kSamples = 16, kMostWrong = 5;    // places
  constexpr int kMostNear = 1, kMostPixels = 15;  // wrong ones next to it, and in all
  int wrong = 0, near = 0, far = 0;  // places, and their pixels beside the edge and the next ones
  for (int i = 0; i < kSamples; ++i) {
    const int step = edge.first + (2 * i + 1) * edge.Length() / (2 * kSamples);
    const int place = static_cast<int>(edge.BentAt(step) + 0.5);
    const unsigned around = rows.DarkFrom(step, place - 2) ^ (edge.darkAfter ? 0b1100 : 0b0011);
    const int farBefore = around & 1, before = around >> 1 & 1;
    const int after = around >> 2 & 1, farAfter = around >> 3 & 1;
    wrong += (farBefore & before) + (after & farAfter);
    near += before + after;
    far += farBefore + farAfter;
  }
  return wrong <= kMostWrong && (near <= kMostNear || near + far <= kMostPixels);
}

// Whether the dark behind an edge is wider in some places than in others, and no wider than the
// edge lets a module be. Data modules and the other solid edge make it so in symbols; bars and
// lines are as wide everywhere, and things deep.
bool HasModulesBehind(const EdgeRows& rows, const Edge& edge) {
  constexpr int kSamples = 16, kReach = EdgeRows::kMostPlaces;
  constexpr int kLeastModules = 3;  // eight of them, squeezed to less than half; by false_readings
  const int widest = ToInt(edge.Length() * (1 + edge.slope * edge.slope) / kLeastModules) + 1;
  int least = kReach + 1, most = 0;
  for (int i = 0; i < kSamples; ++i) {
    const int y = edge.first + (2 * i + 1) * edge.Length() / (2 * kSamples);
    const int x = static_cast<int>(edge.BentAt(y) + 0.5);
    const unsigned ends = edge.darkAfter ? rows.EdgesFrom(y, x + 1, kReach, false)
                                         : rows.EdgesFrom(y, x - kReach, kReach, true);
    const int width = ends == 0        ? kReach + 1
                      : edge.darkAfter ? std::countr_zero(ends) + 1
                                       : kReach + 1 - static_cast<int>(std::bit_width(ends));
    least = std::min(least, width);
    most = std::max(most, width);
    const bool varies = most > kReach || 10 * most >= 14 * least + 5;
    if (varies && least <= widest) return true;
  }
  return false;
}

// The edges that lead up or down, each once.
class EdgeScanner {
 public:
  // Looks at one row of so many. `columns` is the image with rows for columns.
  EdgeScanner(const BitImage& dark, const BitImage& columns, int rowStep, const Edges& edges)
      : dark_(dark),
        columns_(columns),
        rows_(dark),
        rowStep_(rowStep),
        isJagged_(edges.isJagged),
        read_(edges.read),
        known_(dark.Width() + 1, dark.Height() / rowStep_ + 1),
        lasting_(dark.Words()),
        chain_(dark.Words() + 2) {}

  // Those that stand quite upright, as all of a symbol of single pixels do, whatever rows they
  // cross. Call it first.
  template <typename Report>
  void ScanUpright(Report report) {
    const std::vector<uint64_t> paper(columns_.Words());
    std::vector<uint64_t> edges(columns_.Words() + 1);  // the last stays empty
    const auto column = [&](int x) {
      return x >= 0 && x < columns_.Height() ? columns_.Row(x) : paper.data();
    };
    for (int x = 0; x <= columns_.Height(); ++x) {
      for (const bool darkAfter : {true, false}) {
        const uint64_t* dark = column(darkAfter ? x : x - 1);
        const uint64_t* light = column(darkAfter ? x - 1 : x);
        for (size_t i = 0; i < paper.size(); ++i) edges[i] = dark[i] & ~light[i];
        ForEachRun(edges, [&](int first, int last) {
          if (read_ && read_->IsDark(x, (first + last) / 2)) return;
          const int gap = std::min(Gap(x, first, -1, darkAfter), Gap(x, last, 1, darkAfter));
          if (gap == 0) return;
          const Edge edge{first, last, static_cast<double>(x), 0, darkAfter};
          if (gap == kMostGap) Mark(edge, first);
          report(edge);
        });
      }
    }
  }

  // Those that cross this row.
  template <typename Report>
  void Scan(int row, Report report) {
    const uint8_t* known = known_.Row(row / rowStep_);
    const uint64_t* words = dark_.Row(row);
    FindLasting(row);
    uint64_t before = 0;
    for (int i = 0; i < dark_.Words(); ++i) {
      const uint64_t dark = words[i], after = i + 1 < dark_.Words() ? words[i + 1] : 0;
      const uint64_t last = dark << 1 | before >> 63, lastButOne = dark << 2 | before >> 62;
      const uint64_t next = dark >> 1 | after << 63;
      // Two pixels of each: modules that do not stand upright cannot be read where they have less.
      // Of dots one may show, above or below their middles.
      const uint64_t one = isJagged_ ? ~uint64_t{0} : 0;
      uint64_t changes =
          (dark & (next | one) & ~last & ~lastButOne) | (~dark & ~next & last & (lastButOne | one));
      before = dark;
      changes &= lasting_[i];
      if (read_) changes &= ~read_->Row(row)[i];
      for (; changes != 0; changes &= changes - 1) {
        const int bit = std::countr_zero(changes), place = 64 * i + bit;
        if (known[place]) continue;
        const auto edge = EdgeFollower(rows_, row, place, dark >> bit & 1, isJagged_).Follow();
        if (!edge) continue;
        Mark(*edge, row + 1);
        report(*edge);
      }
    }
  }

 private:
  // Rows from an end of an upright edge to its next part, which may lie a pixel aside. One that is
  // next makes both a longer edge that is not upright; one that is near, perhaps.
  static constexpr int kMostGap = 5;

  // Notes which edges of a row go on for some rows above or below it, a pixel aside at most: many
  // at once, for textures are full of those that end at once. Dots have no others.
  void FindLasting(int row) {
    constexpr int kRows = 4;  // by crowds
    if (isJagged_ || row < kRows || row + kRows >= dark_.Height()) {
      std::ranges::fill(lasting_, ~uint64_t{0});
      return;
    }
    std::ranges::fill(lasting_, 0);
    for (const int way : {-1, 1}) {
      for (const bool darkAfter : {true, false}) {
        std::ranges::fill(chain_, ~uint64_t{0});
        for (int i = kRows; i >= 0; --i) GoOn(dark_.Row(row + i * way), darkAfter);
        for (int i = 0; i < dark_.Words(); ++i) lasting_[i] |= chain_[i + 1];
      }
    }
  }
  // Leaves in the chain the edges of a row that one of its places before leads to.
  void GoOn(const uint64_t* row, bool darkAfter) {
    uint64_t lastChain = 0, lastDark = 0;
    for (int i = 0; i < dark_.Words(); ++i) {
      const uint64_t chain = chain_[i + 1], dark = row[i];
      const uint64_t near = chain | chain << 1 | chain >> 1 | lastChain >> 63 | chain_[i + 2] << 63;
      const uint64_t before = dark << 1 | lastDark >> 63;
      chain_[i + 1] = near & (darkAfter ? dark & ~before : ~dark & before);
      lastChain = chain;
      lastDark = dark;
    }
  }

  // Calls see(first, last) where enough bits are set, one after the other. The last word is 0.
  template <typename See>
  static void ForEachRun(const std::vector<uint64_t>& bits, See see) {
    constexpr int kMore = kLeastLength - 1;
    uint64_t before = 0;
    for (size_t i = 0; i + 1 < bits.size(); before = bits[i++]) {
      const uint64_t here = bits[i], longEnough = here >> kMore | bits[i + 1] << (64 - kMore);
      const uint64_t firsts = here & ~(here << 1 | before >> 63) & longEnough;
      ForEachBit(firsts, static_cast<int>(64 * i), [&](int first) {
        const int last = first + RunLength(bits, first) - 1;
        if (last - first >= kMore) see(first, last);
      });
    }
  }

  static int RunLength(const std::vector<uint64_t>& bits, int first) {
    size_t word = first / 64;
    int length = std::countr_one(bits[word] >> first % 64);
    if (first % 64 + length < 64) return length;
    while (bits[++word] == ~uint64_t{0}) length += 64;
    return length + std::countr_one(bits[word]);
  }

  int Gap(int x, int end, int way, bool darkAfter) const {
    int gap = 0;
    for (int y = end + way; gap < kMostGap; ++gap, y += way) {
      if (y >= 0 && y < rows_.Count() && rows_.EdgesFrom(y, x - 1, 3, darkAfter) != 0) break;
    }
    return gap;
  }

  // Notes where an edge crosses the rows that are looked at, from a row on.
  void Mark(const Edge& edge, int from) {
    const int half = rowStep_ / 2;
    const int first = (from - half + rowStep_ - 1) / rowStep_ * rowStep_ + half;
    for (int y = first; y <= edge.last; y += rowStep_) {
      const int x = static_cast<int>(std::lround(edge.BentAt(y)));
      // Another one may lie a pixel aside, the other way round.
      for (const int near : {x - 1, x, x + 1}) {
        if (rows_.IsEdge(y, near, edge.darkAfter)) known_.SetPixel(near, y / rowStep_, 1);
      }
    }
  }

  const BitImage &dark_, &columns_;
  const EdgeRows rows_;
  const int rowStep_;
  const bool isJagged_;
  const BitImage* const read_;
  GrayImage known_;                        // where edges that were followed cross the rows
  std::vector<uint64_t> lasting_, chain_;  // the latter with a word more at both ends
};

// The solid edge of a symbol: a line with dark on one side.
struct Leg {
  PointD from, to;
  double bend;     // inwards, of its middle
  PointD inwards;  // a unit

  double Length() const { return scanner::Length(to - from); }
  PointD At(double part) const {
    return Between(from, to, part) + inwards * (4 * part * (1 - part) * bend);
  }
};

class CornerFinder {
 public:
  CornerFinder(const BitImage& dark, const BitImage& columns, const Edges& edges)
      : dark_(dark), columns_(columns), edges_(edges) {}

  // Of an edge that leads down: another one leads away from its first or last step, at about a
  // right angle and round the same dark.
  std::optional<DataMatrixFinderL> At(const Edge& down, bool atTop) const {
    const int end = atTop ? down.first : down.last;
    const int way = down.darkAfter ? 1 : -1;
    // Judge() refuses longer ones. Many edges may lead to the same one, as bars do.
    const int most = ToInt(2 * kMostRatio * down.Length());
    const auto across = FindAcross(down.At(end), end, way, atTop, most);
    if (!across) return std::nullopt;
    // Both lines, as places between pixels.
    const double slope = down.slope * across->slope;
    if (std::abs(1 - slope) < 0.1) return std::nullopt;
    const double x0 = down.place - 0.5 * down.slope, y0 = across->place - 0.5 * across->slope;
    const double x = (x0 + down.slope * y0) / (1 - slope), y = y0 + across->slope * x;
    const PointD corner{x, y};
    const double farY = atTop ? down.last + 1 : down.first;
    const double farX = way > 0 ? across->last + 1 : across->first;
    const PointD first{x0 + down.slope * farY, farY}, second{farX, y0 + across->slope * farX};
    // Inwards is where the other leg leads.
    return Judge(corner, {first, down.bend * way}, {second, across->bend * (atTop ? 1 : -1)});
  }

 private:
  std::optional<Edge> FindAcross(double x, int y, int way, bool darkBelow, int most) const {
    for (const int inside : {2, 4}) {
      const int column = static_cast<int>(x + 0.5) + (way > 0 ? inside : -1 - inside);
      if (column < 0 || column >= columns_.Count()) return std::nullopt;
      const auto place = FindPlace(column, darkBelow ? y : y + 1, darkBelow);
      if (!place) continue;
      // Behind the corner, something else may lie a pixel or two from where this would go on.
      const auto edge =
          EdgeFollower(columns_, column, *place, darkBelow, edges_.isJagged, most).Follow(way);
      if (edge) return edge;
    }
    return std::nullopt;
  }

  // The nearest one to `place`.
  std::optional<int> FindPlace(int column, int place, bool darkBelow) const {
    constexpr int kReach = 4;  // pixels
    for (int off = 0; off <= kReach; ++off) {
      if (columns_.IsEdge(column, place + off, darkBelow)) return place + off;
      if (columns_.IsEdge(column, place - off, darkBelow)) return place - off;
    }
    return std::nullopt;
  }

  struct Arm {
    PointD end;
    double bend;
  };

  std::optional<DataMatrixFinderL> Judge(PointD corner, Arm upper, Arm right) const {
    PointD a = upper.end - corner, b = right.end - corner;
    // The upright leg of an upright symbol comes a quarter turn before the other.
    if (Cross(a, b) < 0) {
      std::swap(a, b);
      std::swap(upper, right);
    }
    const double lengthA = Length(a), lengthB = Length(b);
    // The smallest symbols have 10 by 10 modules, or 8 by 18.
    if (std::max(lengthA, lengthB) < kLeastSide) return std::nullopt;
    if (std::min(lengthA, lengthB) < kLeastLength - 0.5) return std::nullopt;
    if (std::max(lengthA, lengthB) > kMostRatio * std::min(lengthA, lengthB)) return std::nullopt;
    if (std::abs(Dot(a, b)) > 0.6 * lengthA * lengthB) return std::nullopt;
    const std::array<Leg, 2> legs = {
        {{corner, upper.end, upper.bend, Unit(b)}, {corner, right.end, right.bend, Unit(a)}}};
    constexpr double kLeastModules = 6;  // by false_readings
    const double shorter = std::min(lengthA, lengthB), longer = std::max(lengthA, lengthB);
    double widest = shorter / kLeastModules;
    if (MayBeFat(legs[0])) widest = std::max(widest, std::min(shorter / 8, longer / 18) + 1);
    const double module = Module(legs, widest);
    if (module > widest) return std::nullopt;
    if (longer < kLeastSide * (module - 1)) return std::nullopt;
    if (!IsSolid(legs[0], module) || !IsSolid(legs[1], module)) return std::nullopt;
    const auto toFloat = [](PointD p) {
      return PointF{static_cast<float>(p.x), static_cast<float>(p.y)};
    };
    return DataMatrixFinderL{toFloat(corner),
                             toFloat(upper.end),
                             toFloat(right.end),
                             static_cast<float>(module),
                             static_cast<float>(upper.bend),
                             static_cast<float>(right.bend)};
  }

  // Some software blackens every pixel that a module touches, up to one more than it has. What it
  // paints stands upright.
  static bool MayBeFat(const Leg& leg) {
    return std::min(std::abs(leg.inwards.x), std::abs(leg.inwards.y)) < 0.02;
  }

  bool IsDark(PointD p) const {
    return p.x >= 0 && p.y >= 0 && dark_.IsDark(static_cast<int>(p.x), static_cast<int>(p.y));
  }

  // How far the dark reaches inwards: at some places one module, more where data is dark, too. Of
  // what is wider than `widest` it only tells that.
  double Module(const std::array<Leg, 2>& legs, double widest) const {
    // Nowhere in step with the lines inside of large symbols.
    constexpr std::array kPlaces = {0.62, 0.24, 0.85, 0.47, 0.09, 0.71,
                                    0.33, 0.94, 0.56, 0.18, 0.8};
    struct Place {
      PointD edge, inwards;
      double longest;
      bool hasEnded;
    };
    std::array<Place, 2 * kPlaces.size()> places;
    auto next = places.begin();
    for (const Leg& leg : legs) {
      const double longest = std::min(leg.Length() / 5, widest + 0.5);
      for (const double place : kPlaces) *next++ = {leg.At(place), leg.inwards, longest, false};
    }
    // Between the edges of pixels and their middles, where both ways show the same.
    int ended = 0;
    for (double width = 1;; width += 0.5) {
      for (Place& place : places) {
        if (place.hasEnded) continue;
        const PointD end = place.edge + place.inwards * (width + 0.25);
        place.hasEnded = width >= place.longest || !IsDark(end);
        ended += place.hasEnded;
        if (ended == 3) return width;  // the least ones may be holes
      }
    }
  }

  // Whether an edge is dark without gaps, and there is paper beside it.
  bool IsSolid(const Leg& leg, double module) const {
    constexpr int kSamples = 16;
    const int mostWrong = edges_.isJagged ? 8 : 3;
    // Beside fat modules a line may be two pixels nearer than a module. Edges that are not upright
    // have steps, and pixels next to them may be dark.
    const double most = 0.7 * module;
    const double outside = MayBeFat(leg) ? std::min(most, std::max(module - 2.1, 0.7)) : most;
    int wrong = 0;
    for (int i = 1; i < kSamples && wrong <= mostWrong; ++i) {
      const PointD edge = leg.At(static_cast<double>(i) / kSamples);
      wrong += !IsDark(edge + leg.inwards * (0.4 * module));
      wrong += IsDark(edge - leg.inwards * outside);
    }
    return wrong <= mostWrong;
  }

  const BitImage& dark_;
  const EdgeRows columns_;
  const Edges& edges_;
};

// EdgeScanner looks at one row of so many. Large pictures are finer.
int RowStep(const BitImage& dark) {
  const double area = static_cast<double>(dark.Width()) * dark.Height();
  return std::max(13, ToInt(std::sqrt(area) / 200));
}

}  // namespace

std::vector<DataMatrixFinderL> Find(const BitImage& dark, const std::function<bool()>& stop,
                                    const Edges& edges) {
  struct Found {
    DataMatrixFinderL finder;
    double size;  // both edges
  };
  std::vector<Found> found;
  const auto keepLargest = [&] {
    std::ranges::stable_sort(found, std::greater(), &Found::size);
    if (found.size() > kMostFound) found.resize(kMostFound);
  };
  if (dark.Width() < kLeastLength || dark.Height() < kLeastLength) return {};
  const BitImage columns = dark.Columns();
  const CornerFinder corners(dark, columns, edges);
  const EdgeRows rows(dark);
  const auto add = [&](const Edge& edge) {
    if (edge.Length() * std::sqrt(1 + edge.slope * edge.slope) < edges.leastLength) return;
    if (!HasModulesBehind(rows, edge) || !IsNearlySolid(rows, edge)) return;
    WorkLimit::Count(800);
    for (const bool atTop : {true, false}) {
      const auto l = corners.At(edge, atTop);
      if (l) found.push_back({*l, Length(l->upper - l->corner) + Length(l->right - l->corner)});
    }
    if (found.size() > 2 * kMostFound) keepLargest();
  };
  const int step = std::max(RowStep(dark), edges.leastLength);
  EdgeScanner scanner(dark, columns, step, edges);
  if (!edges.isJagged) scanner.ScanUpright(add);  // those of dots never do
  for (int row = step / 2; row < dark.Height() && !stop(); row += step) scanner.Scan(row, add);
  keepLargest();
  std::vector<DataMatrixFinderL> finders;
  for (const Found& each : found) finders.push_back(each.finder);
  return finders;
}

}  // namespace korvo::scanner::DataMatrixFinder
