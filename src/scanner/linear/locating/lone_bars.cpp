#include "scanner/linear/locating/lone_bars.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <limits>
#include <numbers>
#include <span>

#include "scanner/linear/locating/sharp_places.h"

namespace korvo::scanner {
namespace {

// Lines that are looked at, in pixels from one to the next. The lowest bars meet two of them.
constexpr int kStep = 8;

int LineAt(int i) { return i * kStep + kStep / 2; }
int CountLines(int pixels) { return (pixels + kStep / 2 - 1) / kStep; }

// Bars on one line, in pixels.
struct Group {
  int first, last, bars, space;

  bool IsSame(const Group& other) const {
    return bars == other.bars && std::abs(first - other.first) <= 1 &&
           std::abs(last - other.last) <= 1;
  }
};

// The same on several lines, from one to another.
struct LoneBars {
  Group group;
  int from, to;
};

std::span<const uint8_t> LineOf(const GrayImage& image, int y) {
  return {image.Row(y), static_cast<size_t>(image.Width())};
}

// Where a line passes from light to dark and back, in turn. Each pixel that is not nearly paper is
// dark: the narrowest bars may share theirs with their neighbours.
class Edges {
 public:
  explicit Edges(const GrayImage& image) {
    constexpr int kLines = 32;  // tell how light the paper is and how dark the ink
    int darkest = 255, lightest = 0;
    for (int i = 0; i < kLines; ++i) {
      const auto [dark, light] =
          std::ranges::minmax(LineOf(image, i * (image.Height() - 1) / (kLines - 1)));
      darkest = std::min<int>(darkest, dark), lightest = std::max<int>(lightest, light);
    }
    darkestPaper_ = lightest - (lightest - darkest) * 3 / 10;
  }

  std::span<const int> Find(std::span<const uint8_t> line) {
    edges_.clear();
    const __m128i most = _mm_set1_epi8(static_cast<char>(darkestPaper_));
    uint32_t last = 0;
    for (size_t i = 0; i < line.size(); i += sizeof(__m128i)) {
      const __m128i pixels = Load(line, i);
      const auto dark = static_cast<uint32_t>(
          _mm_movemask_epi8(_mm_cmpeq_epi8(_mm_min_epu8(pixels, most), pixels)));
      uint32_t changes = (dark ^ (dark << 1 | last)) & 0xFFFF;
      last = dark >> 15;
      for (; changes != 0; changes &= changes - 1) {
        edges_.push_back(static_cast<int>(i) + std::countr_zero(changes));
      }
    }
    if (edges_.size() % 2 == 1) edges_.push_back(static_cast<int>(line.size()));
    return edges_;
  }

 private:
  // The last ones again where the line ends.
  static __m128i Load(std::span<const uint8_t> line, size_t i) {
    if (i + sizeof(__m128i) <= line.size()) {
      return _mm_loadu_si128(reinterpret_cast<const __m128i*>(&line[i]));
    }
    std::array<uint8_t, sizeof(__m128i)> rest;
    rest.fill(line.back());
    std::copy(line.begin() + static_cast<ptrdiff_t>(i), line.end(), rest.begin());
    return _mm_loadu_si128(reinterpret_cast<const __m128i*>(rest.data()));
  }

  int darkestPaper_ = 0;
  std::vector<int> edges_;
};

// Bars whose spaces are alike and much narrower than the paper on both sides.
void FindGroups(std::span<const int> edges, std::vector<Group>& groups) {
  constexpr int kFewest = 3, kMost = 16, kQuietZone = 3;  // in spaces
  groups.clear();
  const int count = static_cast<int>(edges.size()) / 2;
  const auto spaceBehind = [&](int bar) {
    return bar < 0 || bar + 1 >= count ? std::numeric_limits<int>::max()
                                       : edges[2 * bar + 2] - edges[2 * bar + 1];
  };
  for (int first = 0; first + kFewest <= count; ++first) {
    const int space = spaceBehind(first);
    if (spaceBehind(first - 1) / kQuietZone < space) continue;
    int last = first + 1;
    while (std::abs(spaceBehind(last) - space) <= 1 + space / 4) ++last;
    const int bars = last - first + 1;
    if (bars >= kFewest && bars <= kMost && spaceBehind(last) / kQuietZone >= space) {
      groups.push_back({edges[2 * first], edges[2 * last + 1] - 1, bars, space});
    }
    first = last - 1;
  }
}

// Those that several lines in a row show.
template <typename GetLine>
std::vector<LoneBars> FollowGroups(Edges& edges, int lines, GetLine getLine) {
  constexpr size_t kMost = 200;    // more are a pattern
  constexpr int kLeastHeight = 7;  // in spaces: letters are lower
  std::vector<LoneBars> open, next, found;
  std::vector<Group> groups;
  const auto close = [&](const LoneBars& bars) {
    // They begin and end between two lines.
    const int height = (bars.to - bars.from + 2) * kStep;
    if (bars.to > bars.from && height > kLeastHeight * bars.group.space) found.push_back(bars);
  };
  for (int line = 0; line < lines && found.size() < kMost; ++line) {
    FindGroups(edges.Find(getLine(line)), groups);
    next.clear();
    for (const Group& group : groups) {
      const auto known = std::ranges::find_if(
          open, [&](const LoneBars& bars) { return bars.group.IsSame(group); });
      next.push_back({group, known == open.end() ? line : known->from, line});
      if (known != open.end()) open.erase(known);
    }
    std::ranges::for_each(open, close);
    std::swap(open, next);
  }
  std::ranges::for_each(open, close);
  return found;
}

// Every so many columns, as rows.
GrayImage ColumnsOf(const GrayImage& image) {
  GrayImage columns(image.Height(), CountLines(image.Width()), kUnwritten);
  const int count = columns.Height();
  const ptrdiff_t stride = columns.Width();
  for (int y = 0; y < image.Height(); ++y) {
    const uint8_t* pixel = image.Row(y) + kStep / 2;
    uint8_t* to = columns.Row(0) + y;
    for (int column = 0; column < count; ++column, pixel += kStep, to += stride) *to = *pixel;
  }
  return columns;
}

}  // namespace

std::vector<BarPlace> FindLoneBars(const GrayImage& image) {
  std::vector<BarPlace> places;
  if (std::min(image.Width(), image.Height()) < 2 * kStep || !MayBeDrawn(image)) return places;
  Edges edges(image);
  const auto upright = FollowGroups(edges, CountLines(image.Height()),
                                    [&](int i) { return LineOf(image, LineAt(i)); });
  // Who reads a place leaves out what may be a frame at its sides.
  constexpr int kFrame = 4;
  for (const auto& [group, from, to] : upright) {
    const std::array corners{Point{group.first - kFrame, LineAt(from)},
                             Point{group.last + kFrame, LineAt(to)}};
    places.push_back({OrientedBox::Fit(corners, std::numbers::pi / 2)});
  }
  const GrayImage columns = ColumnsOf(image);
  const auto lying =
      FollowGroups(edges, columns.Height(), [&](int i) { return LineOf(columns, i); });
  for (const auto& [group, from, to] : lying) {
    const std::array corners{Point{LineAt(from), group.first - kFrame},
                             Point{LineAt(to), group.last + kFrame}};
    places.push_back({OrientedBox::Fit(corners, 0)});
  }
  return places;
}

}  // namespace korvo::scanner
