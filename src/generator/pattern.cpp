#include "generator/pattern.h"

#include <algorithm>

#include "common/errors.h"
#include "common/numbers.h"

namespace korvo::generator {
namespace {

int WidthOf(char element, const ElementSizes& sizes) {
  switch (element) {
    case '0':
    case '1':
    case '.':
    case 'A':
    case 'D':
    case 'T':
      return sizes.moduleWidth;
    case '2':
    case '*':
      return sizes.wideWidth;
    default:
      throw BarcodeException(std::string("The pattern holds the unknown element '") + element +
                             "'.");
  }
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

}  // namespace

void AppendModules(std::string& pattern, symbology::Widths widths, First first) {
  char module = first == First::Bar ? '1' : '0';
  for (int i = symbology::ElementCount(widths) - 1; i >= 0; --i) {
    pattern.append(widths >> 4 * i & 15, module);
    module = module == '1' ? '0' : '1';
  }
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
  int64_t width = 0;
  for (const char element : pattern.substr(0, pattern.find('\n'))) width += WidthOf(element, sizes);
  if (pattern.ends_with('\n')) pattern.remove_suffix(1);
  const int64_t height = (std::ranges::count(pattern, '\n') + 1) * int64_t{sizes.barHeight};
  return {ToInt(static_cast<double>(width)), ToInt(static_cast<double>(height))};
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
