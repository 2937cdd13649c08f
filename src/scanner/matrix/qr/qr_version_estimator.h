#pragma once

#include <array>
#include <span>
#include <vector>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// How the data of a QR Code is written.
struct QrSymbolInfo {
  int version = 0;  // 1 to 40
  int level = 0;    // 0 to 3 for L, M, Q and H
  int mask = 0;
};

struct QrInfoCandidate : QrSymbolInfo {
  int errors = 0;  // wrong bits in the format information that told so
};

// All that format and version information can say, as the words that stand in the symbol.
struct QrTables {
  static const std::array<int, 32>& FormatWords();       // 8 * level + mask
  static const std::array<int, 32>& MicroFormatWords();  // 4 * symbol number + mask
  static const std::array<int, 34>& VersionWords();      // version - 7
};

// Reads format and version information, which stand in the symbol with many check bits.
namespace QrVersionEstimator {

// By the format information of modules that QrDecoder takes; up to three of its 15 bits may be
// wrong. One for each of the two copies, the better one first; once where both agree. Empty where
// neither can be read, and for a size that QR Code does not have.
std::vector<QrInfoCandidate> Estimate(const GrayImage& modules);

struct WordMatch {
  int index;
  int errors;  // bits in which the word differs
};
// The word that is most like what was read.
WordMatch MatchWord(int read, std::span<const int> words);

}  // namespace QrVersionEstimator
}  // namespace korvo::scanner
