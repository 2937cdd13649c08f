/*
 * Draws an Aztec symbol as lines of '1' and '0'. Encode gets the text as bits, settles on a symbol
 * that holds them, and darkens a light grid with the fixed modules, the mode message and the data.
 * Whether the size is searched for or asked for, the bits are stuffed into words and tested with
 * Fits. GenerateCheckWords relies on that test, since it gives the room that the data words leave
 * to error correction.
 */
#include "generator/matrix/aztec_symbol_encoder.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>
#include <span>

#include "common/errors.h"
#include "symbology/aztec_layout.h"
#include "symbology/aztec_tables.h"
#include "symbology/reed_solomon_encoder.h"

namespace korvo::generator {
namespace {

using symbology::AztecDataBits;
using symbology::AztecLayout;
using symbology::AztecModeMessage;
using symbology::AztecWordSize;
using symbology::kMaxCompactLayers;
using symbology::kMaxFullLayers;

// More than any text that fits, which is one of colons with a space each: 5 bits for two bytes.
constexpr size_t kMaxBytes = 8000;

// Ten ones behind the text are the start of a run of 31 bytes, and some readers invent these. With
// the fifth one light, the padding begins with a latch instead.
constexpr int kBinaryShiftBits = 10;

const symbology::ReedSolomonEncoder& ReedSolomonFor(int wordSize) {
  using symbology::AztecField;
  using symbology::ReedSolomonEncoder;
  // Built once and shared by later calls. The index below follows this order: words of 4 bits give
  // 4 / 2 - 2 = 0, words of 12 give 4.
  static const ReedSolomonEncoder encoders[] = {{AztecField(4), 1},
                                                {AztecField(6), 1},
                                                {AztecField(8), 1},
                                                {AztecField(10), 1},
                                                {AztecField(12), 1}};
  return encoders[wordSize / 2 - 2];
}

// Three words of 4 bits more than the percentage, as small symbols need.
int CheckBits(const AztecBitArray& bits, int errorCorrection) {
  // 200 bits at 23 percent need 46 + 11 = 57 check bits.
  return static_cast<int>(bits.Size()) * errorCorrection / 100 + 11;
}

bool Fits(size_t words, int checkBits, bool compact, int layers) {
  const int wordSize = AztecWordSize(layers);
  // Counts whole words; bits left over at the end of the capacity hold nothing. The last test
  // refuses a symbol that has the room but whose mode message can't count so many words.
  const int capacity = AztecDataBits(compact, layers) / wordSize;
  const auto needed = static_cast<int>(words) * wordSize + checkBits;
  return needed <= capacity * wordSize &&
         words <= static_cast<size_t>(AztecModeMessage::Of(compact).MaxDataCodewords());
}

void SetDark(std::string& symbol, const AztecLayout& layout, int module) {
  // Module numbers count without line feeds, so one is added for each row above. With 15 modules a
  // side, module 31 is row 2, column 1, at index 31 + 2 = 33.
  symbol[module + module / layout.size] = '1';  // behind each row stands a line feed
}

void Place(std::string& symbol, const AztecLayout& layout, const std::vector<uint16_t>& modules,
           const AztecBitArray& bits) {
  for (size_t i = 0; i < modules.size(); ++i) {
    if (bits[i]) SetDark(symbol, layout, modules[i]);
  }
}

}  // namespace

std::vector<uint16_t> AztecSymbolEncoder::StuffBits(const AztecBitArray& bits, int wordSize) {
  std::vector<uint16_t> words;
  // Enough for the worst case, in which each word takes one bit less than its size.
  words.reserve(bits.Size() / (wordSize - 1) + 1);
  const int upperBits = (1 << wordSize) - 2;
  for (size_t i = 0; i < bits.Size();) {
    int word = 0;
    for (size_t j = i; j < i + wordSize; ++j) {
      // Behind the last bit the word is filled up with ones.
      word = word << 1 | (j >= bits.Size() || bits[j] ? 1 : 0);
    }
    // How many bits of this word lie behind the end; zero or less while the text still fills it.
    // Ten or more occur with words of 12 bits, and padding - 5 is then the fifth padding bit from
    // the left.
    const int padding = static_cast<int>(i) + wordSize - static_cast<int>(bits.Size());
    if (bits.endsBeforeBytes && padding >= kBinaryShiftBits) word ^= 1 << (padding - 5);
    // Looks at the bits above the lowest. In words of 6, 111110 and 111111 both become 111110, and
    // 000000 and 000001 become 000001. The lowest bit is then the stuffed one, so i moves on by 5
    // and the bit that was read there begins the next word.
    const bool isDark = (word & upperBits) == upperBits, isLight = (word & upperBits) == 0;
    if (isDark) word = upperBits;
    if (isLight) word = 1;
    words.push_back(static_cast<uint16_t>(word));
    i += isDark || isLight ? wordSize - 1 : wordSize;
  }
  return words;
}

AztecSymbol AztecSymbolEncoder::ChooseSymbol(const AztecBitArray& bits, int errorCorrection) {
  const int checkBits = CheckBits(bits, errorCorrection);
  const int neededBits = static_cast<int>(bits.Size()) + checkBits;
  std::vector<uint16_t> words;
  int wordSize = 0;
  // Tries compact symbols of 1 to 4 layers, then full ones from 4 layers on: i = 5 gives 4, and
  // the last i gives kMaxFullLayers.
  for (int i = 1; i <= kMaxFullLayers + 1; ++i) {
    const bool compact = i <= kMaxCompactLayers;
    const int layers = compact ? i : i - 1;  // full symbols of 1 to 3 layers are larger
    // Stuffing never makes the data shorter, so what is too long before it can be passed over
    // without the work.
    if (neededBits > AztecDataBits(compact, layers)) continue;
    // The words depend on their size alone, so neighbouring symbols with equal word sizes share
    // them.
    if (wordSize != AztecWordSize(layers)) {
      wordSize = AztecWordSize(layers);
      words = StuffBits(bits, wordSize);
    }
    if (Fits(words.size(), checkBits, compact, layers)) return {compact, layers, std::move(words)};
  }
  throw InvalidCodeException("The data takes " + std::to_string(bits.Size()) + " bits and " +
                             std::to_string(errorCorrection) +
                             " percent of error correction; the largest Aztec symbol holds " +
                             std::to_string(AztecDataBits(false, kMaxFullLayers)) + " in all.");
}

AztecSymbol AztecSymbolEncoder::MakeSymbol(const AztecBitArray& bits, int errorCorrection,
                                           int layers) {
  // Must come before the tables are asked about the layers. Encode sends 0 to ChooseSymbol, so a
  // number that arrives from there has a sign that tells compact from full.
  if (layers < -kMaxCompactLayers || layers > kMaxFullLayers) {
    throw BarcodeException("AztecLayers is " + std::to_string(layers) + ", outside -4 to 32.");
  }
  AztecSymbol symbol{layers < 0, std::abs(layers), {}};
  symbol.dataWords = StuffBits(bits, AztecWordSize(symbol.layers));
  const int checkBits = CheckBits(bits, errorCorrection);
  if (Fits(symbol.dataWords.size(), checkBits, symbol.compact, symbol.layers)) return symbol;
  throw InvalidCodeException("The data takes " + std::to_string(bits.Size()) + " bits and " +
                             std::to_string(errorCorrection) +
                             " percent of error correction, too much for AztecLayers " +
                             std::to_string(layers) + ".");
}

AztecBitArray AztecSymbolEncoder::GenerateCheckWords(const std::vector<uint16_t>& words,
                                                     int totalBits, int wordSize) {
  // Needs words that passed Fits, or the subtraction would wrap around. What the percentage
  // doesn't ask for goes to error correction as well.
  std::vector<uint16_t> check(totalBits / wordSize - words.size());
  ReedSolomonFor(wordSize).Encode(words, check);
  AztecBitArray bits;
  bits.Reserve(totalBits);
  // The bits that make no whole word stand first and stay light: 104 bits in words of 6 give 2 of
  // them, then 17 words.
  bits.AppendBits(0, totalBits % wordSize);
  for (const uint16_t word : words) bits.AppendBits(word, wordSize);
  for (const uint16_t word : check) bits.AppendBits(word, wordSize);
  return bits;
}

AztecBitArray AztecSymbolEncoder::BuildModeMessage(const AztecSymbol& symbol) {
  const auto message = AztecModeMessage::Of(symbol.compact);
  // Both numbers are stored less one, the layers above the words. With 6 bits for the words, 2
  // layers and 20 words give 1 << 6 | 19 = 83, which is 5 and 3 in words of 4 bits.
  const int value =
      (symbol.layers - 1) << message.codewordBits | (static_cast<int>(symbol.dataWords.size()) - 1);
  const int wordSize = AztecWordSize(0);
  std::vector<uint16_t> words;
  for (int bit = message.layerBits + message.codewordBits - wordSize; bit >= 0; bit -= wordSize) {
    words.push_back(value >> bit & ((1 << wordSize) - 1));
  }
  return GenerateCheckWords(words, message.totalBits, wordSize);
}

std::string AztecSymbolEncoder::Encode(TextView text, int errorCorrection, int layers) {
  // Turns long texts away before any encoding, which also keeps the bit counts well within an int.
  if (text.size() > kMaxBytes) {
    throw InvalidCodeException("The data has " + std::to_string(text.size()) +
                               " bytes; no Aztec symbol holds more than " +
                               std::to_string(kMaxBytes) + ".");
  }
  const AztecBitArray bits = AztecHighLevelEncoder::Encode(text);
  const AztecSymbol symbol =
      layers == 0 ? ChooseSymbol(bits, errorCorrection) : MakeSymbol(bits, errorCorrection, layers);

  const AztecLayout& layout = AztecLayout::Of(symbol.compact, symbol.layers);
  std::string modules;
  modules.reserve(static_cast<size_t>(layout.size) * (layout.size + 1));
  for (int row = 0; row < layout.size; ++row) modules.append(layout.size, '0') += '\n';
  // The grid starts light and modules are only darkened, so these three steps don't depend on
  // their order.
  for (const int module : layout.darkModules) SetDark(modules, layout, module);
  Place(modules, layout, layout.modeMessageModules, BuildModeMessage(symbol));
  Place(modules, layout, layout.dataModules,
        GenerateCheckWords(symbol.dataWords, AztecDataBits(symbol.compact, symbol.layers),
                           AztecWordSize(symbol.layers)));
  return modules;
}

}  // namespace korvo::generator
