/*
 * Measures in which direction the grey changes around each pixel, sums this over small cells and
 * joins cells into patches that may hold bars. Compute fills the maps, DirectionStrengthImage
 * makes a mask from them, and FindBlobs grows patches over the zeros of the mask and asks
 * DominantAngle for the direction of each. The calls depend on each other in that order, and a
 * second search needs a new mask, because FindBlobs paints over the zeros it visits.
 */
#include "extras/scanner/direction_maps.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "extras/scanner/integral_image.h"
#include "extras/scanner/more_gray_image_ops.h"

namespace korvo::scanner {
namespace {

constexpr int kCell = DirectionMapSet::kCellSize;

// Sums over the rows of a cell, for every column of the image.
struct ColumnSums {
  explicit ColumnSums(int width) : strength(width) {
    for (auto& direction : directions) direction.resize(width);
  }

  std::array<std::vector<uint16_t>, 4> directions;
  std::vector<uint16_t> strength;
};

// Adds the contrast of one row. The rows begin one pixel left of the image.
void AddRow(const uint8_t* __restrict above, const uint8_t* __restrict row,
            const uint8_t* __restrict below, int width, ColumnSums& sums) {
  constexpr int kStrong = 10;
  uint16_t* __restrict s0 = sums.directions[0].data();
  uint16_t* __restrict s1 = sums.directions[1].data();
  uint16_t* __restrict s2 = sums.directions[2].data();
  uint16_t* __restrict s3 = sums.directions[3].data();
  uint16_t* __restrict strength = sums.strength.data();
  for (int x = 0; x < width; ++x) {
    const int16_t middle = row[x + 1];
    const auto off = [middle](uint8_t a) { return static_cast<int16_t>(std::abs(a - middle)); };
    // At an upright edge, black up to the middle and white to its right, e0 is 0 and the others
    // are 255. The diagonals cancel, and only s2 grows, by 255.
    const int16_t e0 = off(above[x + 1]) + off(below[x + 1]);
    const int16_t e1 = off(above[x + 2]) + off(below[x]);
    const int16_t e2 = off(row[x]) + off(row[x + 2]);
    const int16_t e3 = off(above[x]) + off(below[x + 2]);
    const int16_t most = std::max(std::max(e0, e1), std::max(e2, e3));
    // Of two perpendicular directions only the excess of one counts.
    const int16_t upright = std::min(e0, e2), diagonal = std::min(e1, e3);
    s0[x] += e0 - upright;
    s1[x] += e1 - diagonal;
    s2[x] += e2 - upright;
    s3[x] += e3 - diagonal;
    // Contrast above 10 counts in full, so strength tells how much of a cell is edge rather than
    // how sharp it is. Sixteen bits hold the five rows of a cell: 5 * 255 here, at most 5 * 510
    // for a direction.
    strength[x] += most > kStrong ? 255 : most;
  }
}

// Adds up the columns of each cell and starts over.
void MoveToCells(std::vector<uint16_t>& columns, float* cells) {
  for (size_t x = 0; x < columns.size(); x += kCell) {
    const auto first = columns.begin() + x;
    // The last cell may be narrower: 12 columns make cells of 5, 5 and 2.
    const auto last = first + std::min<size_t>(kCell, columns.size() - x);
    int sum = 0;
    for (auto i = first; i != last; ++i) sum += *i;
    *cells++ = static_cast<float>(sum);
  }
  std::ranges::fill(columns, 0);
}

}  // namespace

DirectionMapSet DirectionMaps::Compute(const GrayImage& image) {
  const int width = image.Width(), height = image.Height();
  DirectionMapSet set;
  set.strength = FloatImage((width + kCell - 1) / kCell, (height + kCell - 1) / kCell);
  set.maps.fill(set.strength);

  using Row = std::vector<uint8_t>;
  // The extra column at either end stays 255, since load writes only between them; it is the white
  // beside the image.
  Row above(width + 2, 255), row = above, below = above;
  const auto load = [&](int y, Row& target) {
    if (y < height) {
      std::copy_n(image.Row(y), width, target.begin() + 1);
    } else {
      std::ranges::fill(target, 255);
    }
  };
  load(0, row);
  ColumnSums sums(width);
  for (int y = 0; y < height; ++y) {
    load(y + 1, below);
    AddRow(above.data(), row.data(), below.data(), width, sums);
    // Twelve rows are moved after rows 4, 9 and 11, into cell rows 0, 1 and 2.
    if ((y + 1) % kCell == 0 || y + 1 == height) {
      for (int k = 0; k < 4; ++k) MoveToCells(sums.directions[k], set.maps[k].Row(y / kCell));
      MoveToCells(sums.strength, set.strength.Row(y / kCell));
    }
    // Moves the window down a row without copying. The old `above` ends up as `below`, which the
    // next load overwrites.
    above.swap(row);
    row.swap(below);
  }
  return set;
}

float DirectionMaps::DominantAngle(Directions v) {
  const float least = *std::ranges::min_element(v);
  for (float& value : v) value -= least;
  const int k = static_cast<int>(std::ranges::max_element(v) - v.begin());
  // Leans towards the stronger of the two directions beside it.
  const int next = (k + 1) % 4, previous = (k + 3) % 4;
  // All values now lie between 0 and v[k], so the lean is within -1 and 1. Sums of 10, 30, 50 and
  // 10 become 0, 20, 40 and 0: the lean is -0.5 and the angle 1.75 * pi / 4.
  const float lean = (v[next] - v[previous]) / v[k];
  const float base = k == 3 ? -1.0f : static_cast<float>(k);
  return (base + lean / 2) * std::numbers::pi_v<float> / 4;
}

void BlobFinder::DirectionStrengthImage(DirectionMapSet& set, int radius) {
  std::vector<IntegralImage<float>> integrals(set.maps.begin(), set.maps.end());
  FloatImage contrast(set.Width(), set.Height());
  for (int y = 0; y < set.Height(); ++y) {
    for (int x = 0; x < set.Width(); ++x) {
      Directions means;
      for (int k = 0; k < 4; ++k) means[k] = integrals[k].Mean(x, y, radius);
      const auto [least, most] = std::ranges::minmax(means);
      contrast.Row(y)[x] = most - least;
    }
  }
  set.mask = GrayImageOps::FloatToGray(GrayImageOps::NormalizeFloat(contrast).first);
  for (uint8_t& value : set.mask.Data()) value = 255 - value;
}

std::vector<RegionRecord> BlobFinder::FindBlobs(DirectionMapSet& set, Size image) {
  std::vector<RegionRecord> records;
  std::vector<Point> cells;
  GrayImage& mask = set.mask;
  const auto take = [&](int x, int y) {
    if (!mask.Contains({x, y}) || mask.Row(y)[x] != 0) return;
    // Marked on entry, so a cell is listed once however many neighbours offer it.
    mask.Row(y)[x] = 255;
    cells.push_back({x, y});
  };
  for (int y = 0; y < mask.Height(); ++y) {
    for (int x = 0; x < mask.Width(); ++x) {
      cells.clear();
      take(x, y);
      if (cells.empty()) continue;
      Rectangle box{x, y, 1, 1};
      Directions sums{};
      for (size_t i = 0; i < cells.size(); ++i) {
        // A copy, and a loop by index, because `take` may grow the list and move its storage.
        const Point p = cells[i];
        for (int k = 0; k < 9; ++k) take(p.x + k % 3 - 1, p.y + k / 3 - 1);
        for (int k = 0; k < 4; ++k) sums[k] += set.maps[k].Row(p.y)[p.x];
        box = Union(box, {p.x, p.y, 1, 1});
      }
      // Cells 2 to 4 become pixels 10 to 24; in an image 23 wide the box is cut to a width of 13.
      const Rectangle pixels{box.x * kCell, box.y * kCell, box.width * kCell, box.height * kCell};
      records.push_back({DirectionMaps::DominantAngle(sums), 1, false,
                         Intersection(pixels, Rectangle{0, 0, image.width, image.height})});
    }
  }
  return records;
}

}  // namespace korvo::scanner
