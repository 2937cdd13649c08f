#include "scanner/linear/locating/lone_bars.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <limits>
#include <numbers>
#include <span>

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
  std::span<const int> Find(std::span<const uint8_t> line) {
    constexpr int kLeastContrast = 32;  // grey levels
    edges_.clear();
    const auto [darkest, lightest] = Range(line);
    const int contrast = lightest - darkest;
    if (contrast < kLeastContrast) return edges_;
    const __m128i most = _mm_set1_epi8(static_cast<char>(lightest - contrast * 3 / 10));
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

  static std::pair<int, int> Range(std::span<const uint8_t> line) {
    __m128i least = _mm_set1_epi8(-1), most = _mm_setzero_si128();
    for (size_t i = 0; i < line.size(); i += sizeof(__m128i)) {
      const __m128i pixels = Load(line, i);
      least = _mm_min_epu8(least, pixels);
      most = _mm_max_epu8(most, pixels);
    }
    std::array<uint8_t, sizeof(__m128i)> dark, light;
    _mm_storeu_si128(reinterpret_cast<__m128i*>(dark.data()), least);
    _mm_storeu_si128(reinterpret_cast<__m128i*>(light.data()), most);
    return {std::ranges::min(dark), std::ranges::max(light)};
  }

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
  constexpr size_t kMost = 200;  // more are a pattern
  std::vector<LoneBars> open, next, found;
  std::vector<Group> groups;
  const auto close = [&](const LoneBars& bars) {
    if (bars.to > bars.from) found.push_back(bars);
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

// Whether the first bar is as high as a symbol's, and not only as a letter or a few torn squares:
// so long its grey stays the same.
template <typename At>
bool AreHigh(const GrayImage& image, const LoneBars& bars, At at) {
  constexpr int kLeastHeight = 7, kSame = 16;  // in spaces; levels of grey
  const int across = bars.group.first, least = kLeastHeight * bars.group.space;
  const auto greyAt = [&](int along) {
    const Point p = at(along, across);
    return static_cast<int>(image.GetPixel(p.x, p.y));
  };
  const int first = LineAt(bars.from), last = LineAt(bars.to), grey = greyAt(first);
  int height = last - first + 1;
  for (int i = first - 1; height < least && std::abs(greyAt(i) - grey) <= kSame; --i) ++height;
  for (int i = last + 1; height < least && std::abs(greyAt(i) - grey) <= kSame; ++i) ++height;
  return height >= least;
}

}  // namespace

std::vector<BarPlace> FindLoneBars(const ImageView& view) {
  // Who reads a place leaves out what may be a frame at its sides.
  constexpr int kFrame = 4;
  const GrayImage& image = view.Image();
  std::vector<BarPlace> places;
  if (std::min(image.Width(), image.Height()) < 2 * kStep || !view.MayBeDrawn()) return places;
  const auto add = [&](const LoneBars& bars, bool isLying) {
    const auto at = [&](int along, int across) {
      return isLying ? Point{along, across} : Point{across, along};
    };
    if (!AreHigh(image, bars, at)) return;
    const std::array corners{at(LineAt(bars.from), bars.group.first - kFrame),
                             at(LineAt(bars.to), bars.group.last + kFrame)};
    places.push_back({OrientedBox::Fit(corners, isLying ? 0 : std::numbers::pi / 2)});
  };
  Edges edges;
  for (const LoneBars& bars : FollowGroups(edges, CountLines(image.Height()),
                                           [&](int i) { return LineOf(image, LineAt(i)); })) {
    add(bars, false);
  }
  const GrayImage columns = ColumnsOf(image);
  for (const LoneBars& bars :
       FollowGroups(edges, columns.Height(), [&](int i) { return LineOf(columns, i); })) {
    add(bars, true);
  }
  return places;
}

}  // namespace korvo::scanner
