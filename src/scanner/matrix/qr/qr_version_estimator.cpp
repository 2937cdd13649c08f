/*
 * Finds out how a symbol is written by comparing the bits read with every valid word and taking
 * the one with the fewest differences. Estimate gets the version from the size alone, samples both
 * copies of the format information and lets DecodeInfo turn the nearest words into level and mask.
 * The tables are built at their first use and shared from then on; the place of a word in its
 * table is what it means.
 */
#include "scanner/matrix/qr/qr_version_estimator.h"

#include <algorithm>
#include <bit>

#include "symbology/micro_qr_tables.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner {
namespace {

using symbology::QrVersionTable;

// Both copies of the format information.
struct QrInfoSamples {
  int first = 0, second = 0;
};

// Each position goes to the bit of the same number, so the result compares directly with the words
// of the table.
QrInfoSamples SampleInfoBits(const GrayImage& modules) {
  const auto isDark = [&](QrVersionTable::Module place) {
    return modules.Row(place.row)[place.column] < 128;
  };
  QrInfoSamples samples;
  for (int bit = 0; bit < 15; ++bit) {
    samples.first |= isDark(QrVersionTable::FormatInfoPosition(bit)) << bit;
    samples.second |= isDark(QrVersionTable::SecondFormatInfoPosition(bit, modules.Width())) << bit;
  }
  return samples;
}

// Up to one candidate for each copy, the better one first.
std::vector<QrInfoCandidate> DecodeInfo(const QrInfoSamples& samples, int version) {
  using QrVersionEstimator::MatchWord;
  std::array matches{MatchWord(samples.first, QrTables::FormatWords()),
                     MatchWord(samples.second, QrTables::FormatWords())};
  // On equal errors the first copy stays in front. The order matters below: once the better copy
  // has too many errors, the other need not be looked at.
  if (matches[1].errors < matches[0].errors) std::swap(matches[0], matches[1]);
  std::vector<QrInfoCandidate> candidates;
  for (const auto [index, errors] : matches) {
    // No two words share more than 8 of their 15 bits, so that only one can be this near.
    if (errors > 3) break;
    if (!candidates.empty() && index == matches[0].index) break;
    // Word 13 is level 1 with mask 5.
    candidates.push_back({{version, index / 8, index % 8}, errors});
  }
  return candidates;
}

template <size_t N, typename Word>
std::array<int, N> AllWords(Word word) {
  std::array<int, N> words;
  for (size_t i = 0; i < N; ++i) words[i] = word(static_cast<int>(i));
  return words;
}

}  // namespace

const std::array<int, 32>& QrTables::FormatWords() {
  static const auto words =
      AllWords<32>([](int i) { return symbology::QrFormatInfo(i / 8, i % 8); });
  return words;
}

const std::array<int, 32>& QrTables::MicroFormatWords() {
  static const auto words =
      AllWords<32>([](int i) { return symbology::MicroQrTable::FormatInfo(i / 4, i % 4); });
  return words;
}

const std::array<int, 34>& QrTables::VersionWords() {
  static const auto words = AllWords<34>([](int i) { return symbology::QrVersionInfo(i + 7); });
  return words;
}

std::vector<QrInfoCandidate> QrVersionEstimator::Estimate(const GrayImage& modules) {
  const int size = modules.Width();
  // The division rounds down: 27 modules would give version 2 as 25 do, so the size is compared
  // with that of the version again.
  const int version = (size - 17) / 4;
  if (size != modules.Height() || version < 1 || version > QrVersionTable::kVersions ||
      size != QrVersionTable::Size(version)) {
    return {};
  }
  return DecodeInfo(SampleInfoBits(modules), version);
}

QrVersionEstimator::WordMatch QrVersionEstimator::MatchWord(int read, std::span<const int> words) {
  // 32 errors are more than 15-bit or 18-bit words can have, so the first word always replaces
  // this. Among equals the earlier word stays.
  WordMatch best{0, 32};
  for (size_t i = 0; i < words.size(); ++i) {
    const int errors = std::popcount(static_cast<uint32_t>(words[i] ^ read));
    if (errors < best.errors) best = {static_cast<int>(i), errors};
  }
  return best;
}

}  // namespace korvo::scanner
