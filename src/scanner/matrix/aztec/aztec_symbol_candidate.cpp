#include "scanner/matrix/aztec/aztec_symbol_candidate.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <span>

#include "scanner/coding/bits.h"
#include "scanner/matrix/aztec/aztec_bit_stream_decoder.h"
#include "scanner/matrix/aztec/aztec_mode_ring.h"
#include "scanner/matrix/codewords.h"
#include "symbology/aztec_tables.h"
#include "symbology/galois_field.h"
#include "values/characters.h"

namespace korvo::scanner {
namespace {

using symbology::AztecLayout;

// The fewest check codewords that a writer may use.
constexpr int kLeastCheckWords = 3;

const ReedSolomonDecoder& DecoderFor(int wordSize) {
  using symbology::AztecField;
  static const ReedSolomonDecoder decoders[] = {{AztecField(4), 1},
                                                {AztecField(6), 1},
                                                {AztecField(8), 1},
                                                {AztecField(10), 1},
                                                {AztecField(12), 1}};
  return decoders[wordSize / 2 - 2];
}

// The places in clockwise order, cut into codewords; what is too little for one more stands first.
template <typename Modules>
CodewordBlock ReadWords(const Modules& modules, int wordSize) {
  CodewordBlock block;
  for (size_t i = modules.size() % wordSize; i < modules.size(); i += wordSize) {
    int value = 0, certainty = 128;
    for (int bit = 0; bit < wordSize; ++bit) {
      const uint8_t module = modules[i + bit];
      value = 2 * value + (module < 128);
      certainty = std::min(certainty, std::abs(2 * module - 255) / 2);
    }
    block.values.push_back(value);
    block.certainties.push_back(static_cast<uint8_t>(certainty));
  }
  return block;
}

// Whether random codewords hardly ever need so few corrections to become a symbol's. With four
// check words of six bits every thirtieth would with two.
bool IsProof(int words, int checkWords, int errors, int wordSize) {
  double chance = std::exp2(-wordSize * (checkWords - errors));
  for (int i = 0; i < errors; ++i) chance *= (words - i) / (i + 1.0);
  return chance < 0.001;
}

// Whether some of the data codewords are check words, too: the mode message was misread then, and
// they would only add to the text.
bool HasMoreCheckWords(CodewordBlock block, int wordSize, int checkWords) {
  constexpr int kProof = 18;  // bits: by chance one symbol in 262,144 looks like that
  const int more = (kProof + wordSize - 1) / wordSize;
  const ReedSolomonDecoder decoder(symbology::AztecField(wordSize), checkWords + 1);
  return more + checkWords < std::ssize(block.values) && block.Correct(decoder, more) == 0;
}

}  // namespace

std::optional<AztecSymbolCandidate> AztecSymbolCandidate::Read(const GrayImage& core) {
  AztecSymbolCandidate symbol;
  symbol.isCompact = core.Width() == kCompactCore;
  const auto ring = AztecModeRing::Read(core, symbol.isCompact);
  if (!ring) return std::nullopt;
  symbol.rotation = ring->rotation;
  const auto message = symbology::AztecModeMessage::Of(symbol.isCompact);
  symbol.layers = (ring->message >> message.codewordBits) + 1;
  symbol.dataWords = ring->message % message.MaxDataCodewords() + 1;
  const int words = symbology::AztecDataBits(symbol.isCompact, symbol.layers) /
                    symbology::AztecWordSize(symbol.layers);
  if (symbol.dataWords + kLeastCheckWords > words) return std::nullopt;
  return symbol;
}

std::optional<std::vector<uint8_t>> AztecSymbolCandidate::ReadDataBits(
    const GrayImage& modules) const {
  const int wordSize = symbology::AztecWordSize(layers);
  std::vector<uint8_t> data;
  for (const uint16_t place : Layout().dataModules) data.push_back(modules.Data()[place]);
  CodewordBlock block = ReadWords(data, wordSize);
  const int checkWords = static_cast<int>(block.values.size()) - dataWords;
  const ReedSolomonDecoder& decoder = DecoderFor(wordSize);
  if (const auto errors = block.Correct(decoder, checkWords)) {
    const int words = static_cast<int>(block.values.size());
    if (!IsProof(words, checkWords, *errors, wordSize)) return std::nullopt;
  } else if (!block.CorrectDoubtful(decoder, checkWords)) {
    return std::nullopt;
  }
  if (HasMoreCheckWords(block, wordSize, checkWords)) return std::nullopt;
  // Blank paper would pass for a text: nothing at all needs no correction.
  if (std::ranges::all_of(std::span(block.values).first(dataWords), [](int w) { return w == 0; })) {
    return std::nullopt;
  }
  std::vector<uint8_t> bits;
  for (int i = 0; i < dataWords; ++i) {
    const int word = block.values[i], upperBits = (1 << wordSize) - 2;
    const bool isStuffed = word == upperBits || word == 1;
    for (int bit = wordSize - 1; bit >= (isStuffed ? 1 : 0); --bit) bits.push_back(word >> bit & 1);
  }
  return bits;
}

std::optional<EciBytes> AztecSymbolCandidate::Decode(const GrayImage& modules,
                                                     std::string* why) const {
  auto bits = ReadDataBits(modules);
  if (!bits) return std::nullopt;
  try {
    EciBytes text = AztecBitStreamDecoder(std::move(*bits)).Decode();
    if (!std::ranges::all_of(text.GetText(), values::IsBlank)) return text;
  } catch (const UnreadableException& error) {
    if (why) *why = error.what();
  }
  return std::nullopt;
}

}  // namespace korvo::scanner
