/*
 * Answers how large a QR Code is, where its alignment patterns stand, how its codewords split into
 * blocks, and what its format and version information look like. Block sizes are derived from the
 * module count and two small tables instead of being listed in full. Size, AlignmentCentres and
 * the level check throw before a table is indexed with a bad number, whereas modes and masks have
 * to be in range already.
 */
#include "symbology/qr_tables.h"

#include <array>
#include <cstdint>
#include <string>

#include "common/errors.h"

namespace korvo::symbology {
namespace {

// By version, for the levels L, M, Q and H (ISO/IEC 18004, table 9).
constexpr uint8_t kEcCodewordsPerBlock[][4] = {
    {7, 10, 13, 17},  {10, 16, 22, 28}, {15, 26, 18, 22}, {20, 18, 26, 16}, {26, 24, 18, 22},
    {18, 16, 24, 28}, {20, 18, 18, 26}, {24, 22, 22, 26}, {30, 22, 20, 24}, {18, 26, 24, 28},
    {20, 30, 28, 24}, {24, 22, 26, 28}, {26, 22, 24, 22}, {30, 24, 20, 24}, {22, 24, 30, 24},
    {24, 28, 24, 30}, {28, 28, 28, 28}, {30, 26, 28, 28}, {28, 26, 26, 26}, {28, 26, 30, 28},
    {28, 26, 28, 30}, {28, 28, 30, 24}, {30, 28, 30, 30}, {30, 28, 30, 30}, {26, 28, 30, 30},
    {28, 28, 28, 30}, {30, 28, 30, 30}, {30, 28, 30, 30}, {30, 28, 30, 30}, {30, 28, 30, 30},
    {30, 28, 30, 30}, {30, 28, 30, 30}, {30, 28, 30, 30}, {30, 28, 30, 30}, {30, 28, 30, 30},
    {30, 28, 30, 30}, {30, 28, 30, 30}, {30, 28, 30, 30}, {30, 28, 30, 30}, {30, 28, 30, 30},
};
constexpr uint8_t kBlocks[][4] = {
    {1, 1, 1, 1},     {1, 1, 1, 1},     {1, 1, 2, 2},     {1, 2, 2, 4},     {1, 2, 4, 4},
    {2, 4, 4, 4},     {2, 4, 6, 5},     {2, 4, 6, 6},     {2, 5, 8, 8},     {4, 5, 8, 8},
    {4, 5, 8, 11},    {4, 8, 10, 11},   {4, 9, 12, 16},   {4, 9, 16, 16},   {6, 10, 12, 18},
    {6, 10, 17, 16},  {6, 11, 16, 19},  {6, 13, 18, 21},  {7, 14, 21, 25},  {8, 16, 20, 25},
    {8, 17, 23, 25},  {9, 17, 23, 34},  {9, 18, 25, 30},  {10, 20, 27, 32}, {12, 21, 29, 35},
    {12, 23, 34, 37}, {12, 25, 34, 40}, {13, 26, 35, 42}, {14, 28, 38, 45}, {15, 29, 40, 48},
    {16, 31, 43, 51}, {17, 33, 45, 54}, {18, 35, 48, 57}, {19, 37, 51, 60}, {19, 38, 53, 63},
    {20, 40, 56, 66}, {21, 43, 59, 70}, {22, 45, 62, 74}, {24, 47, 65, 77}, {25, 49, 68, 81},
};

constexpr int kCharCountBits[3][4] = {{10, 9, 8, 8}, {12, 11, 16, 10}, {14, 13, 16, 12}};

void CheckVersion(int version) {
  if (version >= 1 && version <= QrVersionTable::kVersions) return;
  throw BarcodeException("QR Code has no version " + std::to_string(version) + ", only 1 to 40.");
}

void CheckLevel(int level) {
  if (level >= 0 && level <= 3) return;
  throw BarcodeException("QR Code has no error correction level " + std::to_string(level) +
                         ", only 0 to 3 (L, M, Q and H).");
}

// Version 1 keeps the count 0; versions 35 to 40 use all seven places.
struct Centres {
  int count = 0;
  std::array<int, 7> places{};
};

// Annex E: evenly spaced from the far edge; what remains is left to the first gap.
constexpr std::array<Centres, QrVersionTable::kVersions> AllCentres() {
  std::array<Centres, QrVersionTable::kVersions> all{};
  for (int version = 2; version <= QrVersionTable::kVersions; ++version) {
    Centres& centres = all[version - 1];
    centres.count = version / 7 + 2;
    const int gaps = centres.count - 1;
    // From the first centre, 6, to the last, size - 7, which is 4 * version + 10.
    const int distance = version * 4 + 4;
    // Rounded up to an even number, so the first gap is never the wider one here. Version 15 has
    // distance 64 and 3 gaps, hence step 22 and the centres 6, 26, 48 and 70. For version 32 the
    // formula would give 28, so its step is set by hand.
    const int step = version == 32 ? 26 : (distance + 2 * gaps - 1) / (2 * gaps) * 2;
    centres.places[0] = 6;
    for (int i = 0; i < gaps; ++i) centres.places[gaps - i] = 6 + distance - i * step;
  }
  return all;
}

constexpr auto kCentres = AllCentres();

}  // namespace

QrBlockRecord QrBlockTable::Get(int version, int level) {
  CheckLevel(level);
  // Also checks the version, so it has to precede the table lookups.
  const int total = TotalCodewords(version);
  const int blocks = kBlocks[version - 1][level];
  const int ec = kEcCodewordsPerBlock[version - 1][level];
  // Codewords that do not divide evenly go one each to the last blocks. Version 5 at level Q has
  // 134 in 4 blocks, 18 of each for error correction: two blocks with 15 data codewords and two
  // with 16.
  const int longer = total % blocks;
  const int data = total / blocks - ec;
  return {ec, blocks - longer, data, longer, longer == 0 ? 0 : data + 1};
}

int QrBlockTable::TotalCodewords(int version) {
  const int size = QrVersionTable::Size(version);
  const int centres = static_cast<int>(QrVersionTable::AlignmentCentres(version).size());
  // All modules without finders, separators, timing patterns, format information, dark module.
  int modules = size * size - 3 * 64 - 2 * (size - 16) - 31;
  // Each pattern covers 25 modules, and three corners have none. The centres - 2 patterns on each
  // timing line share 5 modules with it, which were already subtracted. Version 7 loses 25 * 6 -
  // 10 = 140 here.
  if (centres > 0) modules -= 25 * (centres * centres - 3) - 10 * (centres - 2);
  if (version >= 7) modules -= 2 * 18;
  // Drops the remainder bits: version 2 has 359 modules for data, which makes 44 codewords and 7
  // bits over.
  return modules / 8;
}

int QrVersionTable::Size(int version) {
  CheckVersion(version);
  return 17 + 4 * version;
}

std::span<const int> QrVersionTable::AlignmentCentres(int version) {
  CheckVersion(version);
  const Centres& centres = kCentres[version - 1];
  // Points into a constant table, so the span stays valid for the whole run.
  return {centres.places.data(), static_cast<size_t>(centres.count)};
}

int QrCharCountBits(int version, int mode) {
  CheckVersion(version);
  // The widths change at versions 10 and 27.
  return kCharCountBits[version < 10 ? 0 : version < 27 ? 1 : 2][mode];
}

int QrVersionTable::AlphanumericValue(char16_t character) {
  const size_t value = kAlphanumeric.find(character);
  return value == TextView::npos ? -1 : static_cast<int>(value);
}

int QrFormatInfo(int level, int mask) {
  CheckLevel(level);
  // The symbol's own numbering of L, M, Q and H is not in order of strength. M with mask 0 gives
  // data 0, and the result is then the XOR pattern 0x5412 itself.
  constexpr int kLevelBits[] = {1, 0, 3, 2};
  const int data = kLevelBits[level] << 3 | mask;
  return (data << 10 | BchRemainder(data, 0x537)) ^ 0x5412;
}

// Version 7 has the remainder 0xC94 and so gives 0x7C94.
int QrVersionInfo(int version) { return version << 12 | BchRemainder(version, 0x1F25); }

}  // namespace korvo::symbology
