/*
 * Builds patterns from element widths and turns them into pixels or rectangles. The two Append
 * functions write the characters; WidthOf and ExtentOf give each character its size, so measuring,
 * drawing and laying out agree. DrawPattern cuts a row into bands within which the pixel lines are
 * alike, draws one line for each band and has the picture repeat it.
 */
#include "generator/pattern.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "common/errors.h"
#include "common/numbers.h"

namespace korvo::generator {
namespace {

int WidthOf(char element, const ElementSizes& sizes) {
  return element == '2' || element == '*' ? sizes.wideWidth : sizes.moduleWidth;
}

// Top and height within the row; a space has no height.
std::pair<int, int> ExtentOf(char element, const ElementSizes& sizes) {
  const int height = sizes.barHeight, offset = sizes.fourStateOffset;
  switch (element) {
    case '1':
    case '2':
      return {0, height};
    case '.':
      return {height - sizes.shortBarHeight, sizes.shortBarHeight};
    case 'A':
      return {0, height - offset};
    case 'D':
      return {offset, height - offset};
    case 'T':
      return {offset, height - 2 * offset};
    default:
      return {0, 0};
  }
}

// Pixel lines of a row on which no bar begins or ends: those of short and four-state bars do so
// within it.
class Band {
 public:
  Band(int top, int bottom, const ElementSizes& sizes) : bottom_(bottom) {
    // Testing the top line is enough, as no bar begins or ends further down in the band.
    for (const char element : {'0', '1', '2', '*', '.', 'A', 'D', 'T'}) {
      const auto [barTop, height] = ExtentOf(element, sizes);
      const bool isBar = barTop <= top && top < barTop + height;
      elements_[IndexOf(element)] = {static_cast<int16_t>(WidthOf(element, sizes)), isBar};
    }
  }

  int Bottom() const { return bottom_; }
  // Up to seven pixels more are written than the pattern is wide.
  void Draw(std::string_view pattern, uint8_t* target) const {
    for (const char element : pattern) {
      const auto [width, isBar] = elements_[IndexOf(element)];
      // Eight pixels of one byte each, 1 being the second colour of the picture.
      const uint64_t pixels = isBar ? 0x0101010101010101 : 0;
      std::memcpy(target, &pixels, 8);
      // A width of 10 takes two writes, 16 pixels; the next element starts at 10 and covers the
      // other six.
      for (int x = 8; x < width; x += 8) std::memcpy(target + x, &pixels, 8);
      target += width;
    }
  }

 private:
  struct Element {
    int16_t width;
    bool isBar;
  };
  // Their last five bits tell the elements apart.
  static size_t IndexOf(char element) { return element & 31; }

  int bottom_;
  // Slots are 1 for 'A', 4 for 'D', 10 for '*', 14 for '.', 16 to 18 for '0' to '2' and 20 for
  // 'T'. A new element needs a free slot and a place in the constructor's list.
  std::array<Element, 32> elements_{};
};

std::vector<Band> CutIntoBands(const ElementSizes& sizes) {
  const int height = sizes.barHeight;
  // Equal cuts leave no band: height 50, offset 20 and no short bars give 0, 20, 30, 50, 50 and
  // thus three bands. Offset and short height must lie between 0 and the height, as nothing clamps
  // them.
  std::array cuts{0, sizes.fourStateOffset, height - sizes.fourStateOffset,
                  height - sizes.shortBarHeight, height};
  std::ranges::sort(cuts);
  std::vector<Band> bands;
  for (size_t i = 1; i < cuts.size(); ++i) {
    if (cuts[i - 1] < cuts[i]) bands.emplace_back(cuts[i - 1], cuts[i], sizes);
  }
  return bands;
}

}  // namespace

void AppendModules(std::string& pattern, symbology::Widths widths, First first) {
  constexpr int kMostElements = 16, kWidest = 15;
  // The extra character is for memset, which writes 16 even where the sixteenth element starts at
  // 225.
  char modules[kMostElements * kWidest + 1], *end = modules;
  char module = first == First::Bar ? '1' : '0';
  for (int i = symbology::ElementCount(widths) - 1; i >= 0; --i) {
    std::memset(end, module, kWidest + 1);  // the next element covers what is too much
    // The first element sits in the highest four bits, so 0x213 is read as 2, 1, 3.
    end += widths >> 4 * i & 15;
    module ^= '0' ^ '1';
  }
  pattern.append(modules, end);
}

void AppendNarrowWide(std::string& pattern, symbology::Widths widths, First first) {
  bool bar = first == First::Bar;
  for (int i = symbology::ElementCount(widths) - 1; i >= 0; --i) {
    const bool wide = (widths >> 4 * i & 15) != 1;
    pattern += bar ? (wide ? '2' : '1') : (wide ? '*' : '0');
    bar = !bar;
  }
}

Size MeasurePattern(std::string_view pattern, const ElementSizes& sizes) {
  const std::string_view row = pattern.substr(0, pattern.find('\n'));
  int64_t width = 0;
  for (const char element : row) width += WidthOf(element, sizes);
  // Holds with or without a final '\n': three rows of four elements are 14 or 15 characters, and
  // both 15 / 5 and 16 / 5 give 3.
  const auto rows = static_cast<int64_t>((pattern.size() + 1) / (row.size() + 1));
  return {ToInt(static_cast<double>(width)), ToInt(static_cast<double>(rows * sizes.barHeight))};
}

void DrawPattern(std::string_view pattern, const ElementSizes& sizes, Point corner, int height,
                 raster::IndexedPicture& picture) {
  const auto addRows = [&](const std::vector<uint8_t>& row, int bottom) {
    // Counts from the rows the picture already has, so a symbol taller than the picture is cut off
    // at `height`.
    const int count = std::min(bottom, height) - picture.Height();
    if (count > 0) picture.AddRows(row.data(), count);
  };
  const std::vector<Band> bands = CutIntoBands(sizes);
  const Size size = MeasurePattern(pattern, sizes);
  const int right = corner.x + size.width, rows = size.height / sizes.barHeight;
  // One run of equal lines for each band of each row, and two for the margins above and below.
  picture.ReserveRows(height, rows * static_cast<int>(bands.size()) + 2);
  // Eight spare pixels take what Draw writes past the symbol. The row starts out zero and so
  // serves as the upper margin.
  std::vector<uint8_t> row(std::max(picture.Stride(), right + 8));
  addRows(row, corner.y);
  for (int y = corner.y; !pattern.empty(); y += sizes.barHeight) {
    const std::string_view elements = pattern.substr(0, pattern.find('\n'));
    pattern.remove_prefix(std::min(elements.size() + 1, pattern.size()));
    for (const Band& band : bands) {
      band.Draw(elements, row.data() + corner.x);
      // Wipes what the last bar left to the right of the symbol, which would otherwise show in the
      // margin.
      std::memset(row.data() + right, 0, 8);
      addRows(row, y + band.Bottom());
    }
  }
  std::ranges::fill(row, uint8_t{0});
  addRows(row, height);
}

std::vector<Rectangle> LayOutBars(std::string_view pattern, const ElementSizes& sizes) {
  std::vector<Rectangle> bars;
  int x = 0, rowTop = 0;
  bool extendsBar = false;
  for (const char element : pattern) {
    if (element == '\n') {
      x = 0;
      rowTop += sizes.barHeight;
      extendsBar = false;
      continue;
    }
    const int width = WidthOf(element, sizes);
    const bool isFullBar = element == '1' || element == '2';
    const auto [top, height] = ExtentOf(element, sizes);
    // With modules of 2 pixels, "110" gives one rectangle 4 wide, without a seam between its
    // halves. Short and four-state bars stay separate.
    if (isFullBar && extendsBar) {
      bars.back().width += width;
    } else if (height > 0) {
      bars.push_back({x, rowTop + top, width, height});
    }
    extendsBar = isFullBar;
    x += width;
  }
  return bars;
}

}  // namespace korvo::generator
