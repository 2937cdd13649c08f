/*
 * Makes test backgrounds: strokes like text, soft shapes like a photo, halftone dots and diagonal
 * lines. The random pages start from fixed seeds and take the engine's numbers directly, without a
 * library distribution, so a size gives the same page each time.
 */
#include "tests/support/pages.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "tests/support/wear.h"

namespace korvo::peers {

GrayPicture TextPage(int width, int height) {
  std::mt19937 random(4);
  GrayPicture page(width, height);
  for (int y = 20; y + 30 < height; y += 30) {
    // One step in six is double and leaves a gap between words. The strokes reach 8 to the right
    // and 17 down, within the margins that the loops keep.
    for (int x = 20; x + 20 < width; x += random() % 6 == 0 ? 24 : 12) {
      if (random() % 2) Paste(page, GrayPicture(3, 14, 0), x, y);
      if (random() % 2) Paste(page, GrayPicture(8, 3, 0), x, y + 14);
      if (random() % 2) Paste(page, GrayPicture(8, 3, 0), x, y + 5);
      if (random() % 2) Paste(page, GrayPicture(3, 9, 0), x + 6, y + 6);
    }
  }
  return page;
}

GrayPicture PhotoPage(int width, int height) {
  std::mt19937 random(2);
  std::vector<float> values(static_cast<size_t>(width) * height, 128);
  // Random values on ever finer grids, smooth in between.
  for (int cell = std::max(width, height) / 2, level = 0; cell >= 4 && level < 7;
       cell /= 2, ++level) {
    // Two more than whole cells, since blending reads the next column and row: width 10 with cells
    // of 4 reaches column 3 and needs 4 columns.
    const int columns = width / cell + 2, rows = height / cell + 2;
    std::vector<float> grid(static_cast<size_t>(columns) * rows);
    // Finer grids count less: 60, 37.5, then about 23.
    const float swing = 60 / std::pow(1.6f, static_cast<float>(level));
    for (float& value : grid) value = swing * (random() % 2001 / 1000.0f - 1);
    for (int y = 0; y < height; ++y) {
      const float* upper = &grid[static_cast<size_t>(y / cell) * columns];
      const float fy = static_cast<float>(y % cell) / cell;
      for (int x = 0; x < width; ++x) {
        const int i = x / cell;
        const float fx = static_cast<float>(x % cell) / cell;
        const float top = upper[i] + fx * (upper[i + 1] - upper[i]);
        const float* lower = upper + columns;
        const float bottom = lower[i] + fx * (lower[i + 1] - lower[i]);
        values[static_cast<size_t>(y) * width + x] += top + fy * (bottom - top);
      }
    }
  }
  GrayPicture page(width, height);
  for (size_t i = 0; i < values.size(); ++i) {
    page.pixels[i] = static_cast<uint8_t>(std::clamp(values[i] + random() % 8, 0.0f, 255.0f));
  }
  return page;
}

GrayPicture HalftonePage(int width, int height, int pitch) {
  GrayPicture page(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const double dx = x % pitch - (pitch - 1) / 2.0, dy = y % pitch - (pitch - 1) / 2.0;
      // Dots grow from 0.2 of the pitch at the left to nearly 0.55 at the right, where neighbours
      // run together.
      const double radius = pitch * (0.2 + 0.35 * x / width);
      if (dx * dx + dy * dy < radius * radius) page.At(x, y) = 20;
    }
  }
  return page;
}

GrayPicture HatchingPage(int width, int height, int pitch) {
  GrayPicture page(width, height);
  for (int y = 0; y < height; ++y) {
    // Starts where x + y is a multiple of the pitch: row 3 with pitch 8 starts at 5. The outer
    // remainder turns 8 into 0 for rows such as 0 and 8.
    for (int x = (pitch - y % pitch) % pitch; x < width; x += pitch) {
      page.At(x, y) = 0;
      if (x + 1 < width) page.At(x + 1, y) = 0;
    }
  }
  return page;
}

}  // namespace korvo::peers
