/*
 * Works out which modules are the same in all symbols of a version and in which order the others
 * take data. The constructor first counts every module as data; each pattern then takes its own
 * away through Place, and OrderDataModules walks over what is left, so it has to run last. Of
 * keeps one finished layout per version for all callers.
 */
#include "symbology/qr_layout.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <mutex>
#include <optional>

#include "symbology/qr_tables.h"

namespace korvo::symbology {
namespace {

// How many modules two places are apart, in steps that may be diagonal: squares around a centre.
int Ring(int dx, int dy) { return std::max(std::abs(dx), std::abs(dy)); }

}  // namespace

const QrLayout& QrLayout::Of(int version) {
  static std::array<std::optional<QrLayout>, QrVersionTable::kVersions> layouts;
  static std::array<std::once_flag, QrVersionTable::kVersions> made;
  // Has to come before the indexing below, which relies on a version from 1 to 40.
  QrVersionTable::Size(version);  // refuses other versions
  // Callers that arrive during the first build wait for it; later ones read the finished layout
  // without building again.
  std::call_once(made[version - 1], [=] { layouts[version - 1].emplace(version); });
  return *layouts[version - 1];
}

QrLayout::QrLayout(int version)
    : size(QrVersionTable::Size(version)), functionPatterns(size), dataModules(size) {
  // Shifting a row of 177 ones right leaves only the columns that exist: for version 1 the shift
  // is 156, and bits 0 to 20 stay set.
  for (QrRow& row : dataModules) row = ~QrRow() >> (row.size() - size);
  PlaceFinderPattern(0, 0);
  PlaceFinderPattern(size - 7, 0);
  PlaceFinderPattern(0, size - 7);
  PlaceAlignmentPatterns(version);
  PlaceTimingPatterns();
  PlaceFormatInfoAreas();
  PlaceVersionInfo(version);
  OrderDataModules();
}

void QrLayout::Place(int column, int row, bool dark) {
  functionPatterns[row][column] = dark;
  dataModules[row][column] = false;
}

// With its separator, the light ring around it.
void QrLayout::PlaceFinderPattern(int left, int top) {
  for (int row = std::max(top - 1, 0); row <= std::min(top + 7, size - 1); ++row) {
    for (int column = std::max(left - 1, 0); column <= std::min(left + 7, size - 1); ++column) {
      // Rings 0 and 1 are the dark core, 2 is light, 3 the dark frame and 4 the separator, which
      // the loop bounds cut off at the symbol's edge.
      const int ring = Ring(column - left - 3, row - top - 3);
      Place(column, row, ring != 2 && ring != 4);
    }
  }
}

void QrLayout::PlaceAlignmentPatterns(int version) {
  for (const int y : QrVersionTable::AlignmentCentres(version)) {
    for (const int x : QrVersionTable::AlignmentCentres(version)) {
      // In version 7, with centres 6, 22 and 38 and size 45, this skips (6, 6), (38, 6) and (6,
      // 38), but keeps (38, 38).
      const bool onFinderPattern =
          (x < 8 || y < 8) && (x < 8 || x > size - 9) && (y < 8 || y > size - 9);
      if (onFinderPattern) continue;
      for (int dy = -2; dy <= 2; ++dy) {
        for (int dx = -2; dx <= 2; ++dx) Place(x + dx, y + dy, Ring(dx, dy) != 1);
      }
    }
  }
}

void QrLayout::PlaceTimingPatterns() {
  // Alignment patterns on this line keep their colours, since their centres have even coordinates.
  for (int i = 8; i < size - 8; ++i) {
    Place(i, 6, i % 2 == 0);
    Place(6, i, i % 2 == 0);
  }
}

void QrLayout::PlaceFormatInfoAreas() {
  for (int bit = 0; bit < 15; ++bit) {
    const auto first = QrVersionTable::FormatInfoPosition(bit);
    const auto second = QrVersionTable::SecondFormatInfoPosition(bit, size);
    Place(first.column, first.row, false);
    Place(second.column, second.row, false);
  }
  Place(8, size - 8, true);  // the dark module
}

void QrLayout::PlaceVersionInfo(int version) {
  if (version < 7) return;
  const int info = QrVersionInfo(version);
  for (int bit = 0; bit < 18; ++bit) {
    // Two blocks of 6 by 3 modules, each the other's transpose, right beside the separators of the
    // upper right and lower left finders.
    const int near = bit / 3, far = size - 11 + bit % 3;
    Place(near, far, info >> bit & 1);
    Place(far, near, info >> bit & 1);
  }
}

// In columns two modules wide, from the right, up and down in turn.
void QrLayout::OrderDataModules() {
  bool upward = true;
  for (int right = size - 1; right > 0; right -= 2) {
    // The pairs left of the timing column are then 5 and 4, 3 and 2, 1 and 0; without the step,
    // column 0 would have no partner and be missed.
    if (right == 6) right = 5;  // past the timing pattern
    for (int i = 0; i < size; ++i) {
      const int row = upward ? size - 1 - i : i;
      for (const int column : {right, right - 1}) {
        if (!dataModules[row][column]) continue;
        dataOrder.push_back({static_cast<uint8_t>(row), static_cast<uint8_t>(column)});
      }
    }
    upward = !upward;
  }
}

}  // namespace korvo::symbology
