/*
 * Finds out how a symbol's data is written by reading its format information from the sampled
 * modules. Both entry points first check the size, then gather 15 dark or light modules into a
 * word and look for the nearest of 32 valid words. The index of that word, split by division and
 * remainder, gives the level or symbol number and the mask. The word tables are built on first use
 * and shared by later calls.
 */
#include "scanner/matrix/qr_version_estimator.h"

#include <algorithm>
#include <array>
#include <bit>

#include "symbology/micro_qr_tables.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner::QrVersionEstimator {
namespace {

using symbology::MicroQrTable;
using symbology::QrVersionTable;

bool IsDark(const GrayImage& modules, int column, int row) {
  return modules.Row(row)[column] < 128;
}

// No two words share more than 8 of their 15 bits, so that only one can be this near.
constexpr int kMostErrors = 3;

struct WordMatch {
  int data;  // the five bits that the word stands for
  int errors;
};

// Compares with all 32 words by counting differing bits. On a tie the lower index stays, and a
// word with no bit in common leaves 15 errors, which the callers' limits reject.
WordMatch MatchWord(int read, const std::array<int, 32>& words) {
  WordMatch best{0, 15};
  for (int data = 0; data < 32; ++data) {
    const int errors = std::popcount(static_cast<uint32_t>(words[data] ^ read));
    if (errors < best.errors) best = {data, errors};
  }
  return best;
}

// By level and mask.
const std::array<int, 32>& FormatWords() {
  static const auto words = [] {
    std::array<int, 32> all;
    for (int data = 0; data < 32; ++data) all[data] = symbology::QrFormatInfo(data / 8, data % 8);
    return all;
  }();
  return words;
}

// By symbol number and mask.
const std::array<int, 32>& MicroFormatWords() {
  static const auto words = [] {
    std::array<int, 32> all;
    for (int data = 0; data < 32; ++data) all[data] = MicroQrTable::FormatInfo(data / 4, data % 4);
    return all;
  }();
  return words;
}

}  // namespace

std::vector<QrSymbolInfo> Estimate(const GrayImage& modules) {
  const int size = modules.Width();
  // The division rounds down, so 23 modules give version 1 as 21 do; comparing with the size of
  // that version below turns 23 away.
  const int version = (size - 17) / 4;
  if (size != modules.Height() || version < 1 || version > QrVersionTable::kVersions ||
      size != QrVersionTable::Size(version)) {
    return {};
  }
  int first = 0, second = 0;
  for (int bit = 0; bit < 15; ++bit) {
    const auto place = QrVersionTable::FormatInfoPosition(bit);
    const auto otherPlace = QrVersionTable::SecondFormatInfoPosition(bit, size);
    first |= IsDark(modules, place.column, place.row) << bit;
    second |= IsDark(modules, otherPlace.column, otherPlace.row) << bit;
  }
  WordMatch matches[] = {MatchWord(first, FormatWords()), MatchWord(second, FormatWords())};
  // Only a strictly better second copy moves ahead, so the first leads when both have as many
  // errors.
  if (matches[1].errors < matches[0].errors) std::swap(matches[0], matches[1]);
  std::vector<QrSymbolInfo> infos;
  for (const WordMatch& match : matches) {
    // The matches are sorted by errors: once one is too far off, so is the next.
    if (match.errors > kMostErrors) break;
    if (!infos.empty() && match.data == matches[0].data) break;
    infos.push_back({version, match.data / 8, match.data % 8, match.errors});
  }
  return infos;
}

std::optional<MicroQrFormat> EstimateMicro(const GrayImage& modules) {
  const int size = modules.Width();
  // The lower bound also keeps row 8 and column 8, read below, inside the image.
  if (size != modules.Height() || size < MicroQrTable::Size(1)) return std::nullopt;
  int read = 0;
  // Column 8 gives bits 0 to 7 from the top down, row 8 bits 14 to 7 from the left. Both meet at
  // module (8, 8) for bit 7, which is merely set twice.
  for (int i = 1; i <= 8; ++i) {
    read |= IsDark(modules, 8, i) << (i - 1);
    read |= IsDark(modules, i, 8) << (15 - i);
  }
  const WordMatch match = MatchWord(read, MicroFormatWords());
  const MicroQrFormat format{match.data / 4, match.data % 4};
  const int version = MicroQrTable::Records()[format.symbolNumber].version;
  // M1 cannot correct its data either.
  const int mostErrors = version == 1 ? 0 : kMostErrors;
  if (match.errors > mostErrors || MicroQrTable::Size(version) != size) return std::nullopt;
  return format;
}

}  // namespace korvo::scanner::QrVersionEstimator
