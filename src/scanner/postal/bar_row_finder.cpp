#include "scanner/postal/bar_row_finder.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <functional>
#include <numbers>
#include <optional>
#include <span>
#include <utility>

#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/imaging/bit_image.h"
#include "scanner/imaging/line_sampler.h"

namespace korvo::scanner {
namespace {

// The part of the line through `p` that lies inside the area, as distances from p.
std::pair<double, double> ClipToArea(PointD p, PointD direction, const Rectangle& area) {
  double first = -1e9, last = 1e9;
  const auto clip = [&](double position, double step, int size) {
    if (std::abs(step) < 1e-9) {
      if (position < 0.25 || position > size - 0.25) last = -1e9;
      return;
    }
    // A little inside, so that rounded steps stay there. Nothing is inside of what is too narrow.
    if (size < 3) last = -1e9;
    const double a = (1.5 - position) / step, b = (size - 1.5 - position) / step;
    first = std::max(first, std::min(a, b));
    last = std::min(last, std::max(a, b));
  };
  clip(p.x - area.x, direction.x, area.width);
  clip(p.y - area.y, direction.y, area.height);
  return {first, last};
}

// Whether there can be any ink.
KORVO_VECTORIZED bool HasContrast(const uint8_t* __restrict grey, size_t count) {
  uint8_t least = 255, most = 0;
  for (size_t i = 0; i < count; ++i) {
    least = std::min(least, grey[i]);
    most = std::max(most, grey[i]);
  }
  return most - least >= kLeastBarContrast;
}

KORVO_VECTORIZED void TakeDarker(const uint8_t* __restrict first, const uint8_t* __restrict second,
                                 uint8_t* __restrict darker, size_t count) {
  for (size_t i = 0; i < count; ++i) darker[i] = std::min(first[i], second[i]);
}

// Aslant, single pixels are met twice or not at all: each place of a line is the mean of two. Of
// two lines the darker one counts.
void TakeMeans(const uint8_t* __restrict first, const uint8_t* __restrict second,
               const int32_t* __restrict halfSteps, uint8_t* __restrict line, int count) {
  const auto darker = [&](int32_t step) { return std::min(first[step], second[step]); };
  for (int i = 0; i < count; ++i) {
    line[i] = static_cast<uint8_t>((darker(halfSteps[2 * i]) + darker(halfSteps[2 * i + 1])) / 2);
  }
}

// Two lines can be looked at in one: where the first meets what all bars of a row share, the second
// meets the same bars or paper.
struct SecondLine {
  // Nothing where it is the next line, which shows the same, nor between distant ones, where bars
  // that lean are too far aside, nor on the diagonals, where the bars of sharp symbols touch those
  // of the next line at their corners.
  static std::optional<SecondLine> Beside(PointD along, int spacing, const GrayImage& ink) {
    const bool isDiagonal = std::abs(std::abs(along.x) - std::abs(along.y)) < 1e-9;
    // So narrow a picture may have no line there.
    if (spacing < 2 || spacing > 3 || isDiagonal || ink.Width() <= spacing) return std::nullopt;
    int right = ToInt(std::round(-along.y * spacing)), down = ToInt(std::round(along.x * spacing));
    if (down < 0 || (down == 0 && right < 0)) right = -right, down = -down;
    return SecondLine{{1.0 * right, 1.0 * down},
                      static_cast<size_t>(int64_t{down} * ink.Width() + right)};
  }

  // Of so many places of a line from row `y` on, how many have this one beside them: the image may
  // end before. Each is so much lower than the one before.
  int CountBeside(int y, double lower, int length, int height) const {
    const double rows = height - 1.5 - y - aside.y;
    if (rows < 0) return 0;
    return lower == 0 ? length : std::clamp(ToInt(rows / lower - 0.5), 0, length);
  }

  // How much darker a pixel's neighbour on this line is.
  int DarkerBy(const GrayImage& ink, size_t pixel) const {
    const auto pixels = ink.Data();
    return pixel + behind < pixels.size() ? pixels[pixel] - pixels[pixel + behind] : 0;
  }

  PointD aside;   // from the first line
  size_t behind;  // the same in memory
};

GrayImage InkOf(const ImageView& view) {
  const GrayImage& image = view.Image();
  if (!HasContrast(image.Data().data(), image.Data().size())) return {};
  return view.Contrast().Stretched(0.15f, 0.7f);
}

// The standard deviation of the noise in an image, by how much neighbouring pixels bend at places
// all over it, across or down: edges bend them in one direction only. Even in a picture full of
// bars a sixth of the places has no edge; of what noise makes there, a sixth is below 0.27 times
// the noise.
double NoiseOf(const GrayImage& image) {
  std::array<int, 2 * 256> bends{};  // how many places have each
  int places = 0;
  const auto pixels = image.Data();
  const size_t width = image.Width(), step = std::max<size_t>(pixels.size() / 1000, 1) | 1;
  for (size_t i = width; i + width < pixels.size(); i += step, ++places) {
    const int twice = 2 * pixels[i];
    ++bends[std::min(std::abs(pixels[i - 1] - twice + pixels[i + 1]),
                     std::abs(pixels[i - width] - twice + pixels[i + width]))];
  }
  int sixth = 0;
  for (int below = bends[0]; below <= places / 6 && below < places;) below += bends[++sixth];
  return sixth / 0.27;
}

// Pixels are looked at in blocks, as many as a word has bits.
constexpr int kBlock = 64;

// Blur makes gaps nearly as dark as the bars around them, but still lighter: dark (0) is what is
// darker than its neighbours, or black. The line has `kReach` more values at both ends.
constexpr int kReach = 2;
KORVO_VECTORIZED void FindBars(const uint8_t* __restrict ink, uint8_t* __restrict bars, int count) {
  for (int i = 0; i < count; ++i) {
    const uint16_t around = ink[i] + ink[i + 1] + ink[i + 3] + ink[i + 4];
    const uint16_t own = ink[i + kReach] * 4;
    bars[i] = own >= around && own > 0 ? 255 : 0;
  }
}

// Finds the bars on one line after the other, in the same memory.
class BarLine {
 public:
  explicit BarLine(size_t longest)
      : ink_(longest + 2 * kReach, 255), bars_(longest + kBlock), edges_(bars_.size()) {}

  // Where the pixels of a line belong, so many.
  std::span<uint8_t> Pixels(size_t length) { return std::span(ink_).subspan(kReach, length); }

  // Where these turn dark and light again, in turns: the line begins and ends light.
  std::span<const int> FindEdges(std::span<const uint8_t> pixels) {
    const int length = static_cast<int>(pixels.size());
    std::fill_n(ink_.data() + kReach + length, kReach, uint8_t{255});
    FindBars(ink_.data(), bars_.data(), length);
    std::fill_n(bars_.data() + length, kBlock, uint8_t{255});
    size_t count = 0;
    uint64_t before = 0;  // whether the last pixel was dark
    for (int i = 0; i <= length; i += kBlock) {
      const uint64_t dark = DarkBits(bars_.data() + i);
      ForEachBit(dark ^ (dark << 1 | before), i, [&](int edge) { edges_[count++] = edge; });
      before = dark >> (kBlock - 1);
    }
    return std::span(edges_).first(count);
  }

 private:
  std::vector<uint8_t> ink_, bars_;
  std::vector<int> edges_;
};

// Finds chains of dark runs that are about as wide as their neighbours and at equal distances. Most
// runs are something else, which no processor can foresee: many at a time are compared with those
// before them, and only where several in a row fit is a chain followed.
class ChainFinder {
 public:
  // In distances from bar to bar.
  static constexpr int kLongestWord = 13;

  // Calls visit(first, last) with the numbers of a chain's outer runs.
  template <typename Visit>
  void ForEach(std::span<const int> edges, Visit visit) {
    const int triples = static_cast<int>(edges.size() / 2) - 2;
    if (triples < kFewest) return;
    strays_.resize(triples + kBlock);
    FindStrays(edges.data(), triples, strays_.data());
    std::fill_n(strays_.data() + triples, kBlock, uint8_t{255});
    for (int i = 0; i < triples;) {
      const uint64_t fit = DarkBits(strays_.data() + i);
      const uint64_t fewest = fit & fit >> 1 & fit >> 2 & fit >> 3;
      if (fewest == 0) {
        i += kBlock - kFewest + 1;
        continue;
      }
      const int first = i + std::countr_zero(fewest);
      for (i = first; strays_[i] == 0;) ++i;
      Follow(edges, first, i + 1, kUneven, [&](int from, int to) {
        if (to - from >= kLongestWord) return visit(from, to);
        Follow(edges, from, to, kEven, visit);
      });
    }
  }

 private:
  // Of three neighbouring runs each that fit, in the shortest chain.
  static constexpr int kFewest = BarRowSeed::kBars - 2;
  static_assert(kFewest == 4);
  // Distances may differ from the mean by such a part of it. Those of bars that were rounded to the
  // pixels of a picture which was enlarged differ most. So do the strokes of letters, but no word
  // is that long.
  static constexpr int kEven = 8, kUneven = 3;

  // Marks (255) the triples of runs that cannot belong to one chain. Distances count half pixels.
  KORVO_VECTORIZED static void FindStrays(const int* __restrict edges, int count,
                                          uint8_t* __restrict strays) {
    constexpr int least = 2 * kLeastBarPitch, most = 2 * kMostBarPitch;
    for (int i = 0; i < count; ++i) {
      const int* run = edges + 2 * i;
      const int before = run[2] + run[3] - run[0] - run[1];
      const int pitch = run[4] + run[5] - run[2] - run[3], change = std::abs(pitch - before);
      const int width = run[5] - run[4], wider = std::abs(width - (run[3] - run[2]));
      const int fits = (before >= least) & (pitch >= least) & (pitch <= most) &
                       (3 * change <= pitch + 8) & (40 * width < 17 * pitch) &
                       (20 * wider <= 3 * pitch + 8);
      strays[i] = static_cast<uint8_t>(fits - 1);
    }
  }

  // Compares each distance with the mean of the chain, so that rounding does not add up.
  template <typename Visit>
  static void Follow(std::span<const int> edges, int first, int last, int part, Visit visit) {
    const auto centre = [&](int run) { return edges[2 * run] + edges[2 * run + 1]; };
    for (int run = first + 2; run <= last; ++run) {
      const int steps = run - 1 - first, way = centre(run - 1) - centre(first);
      const int pitch = centre(run) - centre(run - 1);
      if (part * std::abs(pitch * steps - way) <= way + part * steps) continue;
      if (steps >= BarRowSeed::kBars - 1) visit(first, run - 1);
      first = run - 1;
    }
    if (last - first >= BarRowSeed::kBars - 1) visit(first, last);
  }

  std::vector<uint8_t> strays_;
};

// Where the outer two of the bars in the middle of a chain stand: there those of a row that is seen
// from aside lean least. All of the chain tell the pitch, so that rounding adds up to less.
std::pair<double, double> MiddleBars(std::span<const int> edges, int from, int to) {
  constexpr int kSteps = BarRowSeed::kBars - 1;
  const auto centre = [&](int run) { return (edges[2 * run] + edges[2 * run + 1]) / 2.0; };
  const int left = (from + to - kSteps) / 2;
  const double middle = (centre(left) + centre(left + kSteps)) / 2;
  const double half = (centre(to) - centre(from)) / (to - from) * kSteps / 2;
  return {middle - half, middle + half};
}

// Bars at equal distances on one line.
struct Chain {
  int bars;
  BarRowSeed seed;
};

// Where some bars of a row are longer than others, the longest chain meets what all have in common.
std::vector<BarRowSeed> LongestFirst(std::vector<Chain> chains) {
  std::ranges::stable_sort(chains, std::greater<>(), &Chain::bars);
  std::vector<BarRowSeed> seeds;
  for (const Chain& chain : chains) seeds.push_back(chain.seed);
  return seeds;
}

// How far the pixels of each place of a line lie behind the first one in memory, the same for all
// lines: one where it stands and one half a step on, or twice the same where lines run along rows
// or columns. None is longer than the way across the area.
std::vector<int32_t> StepsAlong(PointD along, const Rectangle& area, int width) {
  constexpr int kShift = 32;  // bits behind the point
  const auto toFixed = [](double value) {
    return static_cast<int64_t>(value * (int64_t{1} << kShift));
  };
  const double longest = std::min(area.width / std::abs(along.x), area.height / std::abs(along.y));
  std::vector<int32_t> steps(2 * ToInt(longest) + 2);
  const int64_t stepX = toFixed(along.x), stepY = toFixed(along.y);
  const bool isAslant = stepX != 0 && stepY != 0;
  const int64_t halfX = isAslant ? stepX / 2 : 0, halfY = isAslant ? stepY / 2 : 0;
  int64_t x = toFixed(0.5), y = x;
  const auto behind = [&](int64_t px, int64_t py) {
    return static_cast<int32_t>((py >> kShift) * width + (px >> kShift));
  };
  for (size_t i = 0; i < steps.size(); i += 2, x += stepX, y += stepY) {
    steps[i] = behind(x, y);
    steps[i + 1] = behind(x + halfX, y + halfY);
  }
  return steps;
}

}  // namespace

float LeastContrast(const GrayImage& image) {
  return std::max<float>(kLeastBarContrast, 4 * static_cast<float>(NoiseOf(image)));
}

BarRowFinder::BarRowFinder(const ImageView& view) : ink_(InkOf(view)), cells_(ink_) {}

std::vector<BarRowSeed> BarRowFinder::FindSeeds(double degrees, int spacing) const {
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  const PointD along{c, s};
  const StripedCells::Marks marks = cells_.Along(along);
  const Rectangle& area = marks.Area();
  if (area.width == 0) return {};
  const double reach = std::abs(s) * area.width / 2 + std::abs(c) * area.height / 2;
  const std::vector<int32_t> steps = StepsAlong(along, area, ink_.Width());
  BarLine line(steps.size());
  const auto second = SecondLine::Beside(along, spacing, ink_);
  ChainFinder chains;
  // Where there are few, what is no word is worth more than one try: halves of it, too.
  constexpr size_t kFewChains = 100;
  std::vector<Chain> found, halves;
  const auto look = [&](PointD from, int length) {
    const int x = static_cast<int>(from.x), y = static_cast<int>(from.y);
    const size_t start = size_t{1} * y * ink_.Width() + x;
    const std::span<uint8_t> own = line.Pixels(length);
    const uint8_t* pixels = ink_.Data().data() + start;
    const auto take = [&](int first, int last, size_t behind) {
      if (first == last) return;
      if (s == 0) return TakeDarker(pixels, pixels + behind, own.data(), length);
      TakeMeans(pixels, pixels + behind, steps.data() + 2 * first, &own[first], last - first);
    };
    const int both = second ? second->CountBeside(y, s, length, ink_.Height()) : 0;
    take(0, both, second ? second->behind : 0);
    take(both, length, 0);
    const std::span<const int> edges = line.FindEdges(own);
    // Pixels have their middles half way to the next.
    const auto at = [&](double place) {
      return PointD{x + 0.5 + c * (place - 0.5), y + 0.5 + s * (place - 0.5)};
    };
    chains.ForEach(edges, [&](int from, int to) {
      int darker = 0;
      for (int run = from; second && run <= to; ++run) {
        darker +=
            second->DarkerBy(ink_, start + steps[(edges[2 * run] + edges[2 * run + 1]) / 2 * 2]);
      }
      const PointD aside = darker > 0 ? second->aside : PointD{};
      const auto add = [&](int first, int last, std::vector<Chain>& chains) {
        const auto [left, right] = MiddleBars(edges, first, last);
        chains.push_back({last - first, {at(left) + aside, at(right) + aside}});
      };
      add(from, to, found);
      if (to - from < ChainFinder::kLongestWord || found.size() > kFewChains) return;
      const int middle = (from + to) / 2;
      add(from, middle, halves);
      add(middle, to, halves);
    });
  };
  const auto middleAt = [&](double offset) {
    return PointD{area.x + area.width / 2.0 - s * offset, area.y + area.height / 2.0 + c * offset};
  };
  // Lines that are no farther apart than cells are wide meet the same ones.
  const double step = second ? 2 * spacing : spacing;
  const int together = std::max(static_cast<int>(StripedCells::kSide / step), 1);
  for (double offset = -reach + 0.5; offset < reach; offset += together * step) {
    const PointD middle = middleAt(offset + (together - 1) * step / 2);
    const auto [first, last] = ClipToArea(middle, along, area);
    const double begin = first;
    marks.ForEachStretch(middle + along * begin, ToInt(last - begin), [&](int from, int to) {
      for (int i = 0; i < together; ++i) {
        const PointD own = middleAt(offset + i * step);
        const auto inside = ClipToArea(own, along, area);
        const double start = std::max(inside.first, begin + from);
        const double length = std::min(inside.second, begin + to) - start;
        if (length >= BarRowSeed::kBars * kLeastBarPitch) look(own + along * start, ToInt(length));
      }
    });
  }
  if (found.size() <= kFewChains) found.insert(found.end(), halves.begin(), halves.end());
  return LongestFirst(std::move(found));
}

}  // namespace korvo::scanner
