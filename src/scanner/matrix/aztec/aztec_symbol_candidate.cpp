#include "scanner/matrix/aztec/aztec_symbol_candidate.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <span>

#include "common/errors.h"
#include "scanner/matrix/aztec/aztec_bit_stream_decoder.h"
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

// In each corner of the core three modules tell which it is.
std::optional<int> FindRotation(const GrayImage& core) {
  constexpr int kUpright = 0b111'011'100'000, kMostWrong = 2;
  const int last = core.Width() - 1;
  int seen = 0;
  for (const Point p : {Point{0, 1},
                        {0, 0},
                        {1, 0},
                        {last - 1, 0},
                        {last, 0},
                        {last, 1},
                        {last, last - 1},
                        {last, last},
                        {last - 1, last},
                        {1, last},
                        {0, last},
                        {0, last - 1}}) {
    seen = 2 * seen + (core.Row(p.y)[p.x] < 128);
  }
  for (int turns = 0; turns < 4; ++turns) {
    const int turned = (kUpright >> 3 * turns | kUpright << (12 - 3 * turns)) & 0xFFF;
    if (std::popcount(static_cast<unsigned>(seen ^ turned)) <= kMostWrong) return turns;
  }
  return std::nullopt;
}

std::vector<uint8_t> ModeMessageModules(const GrayImage& core, bool isCompact, int rotation) {
  const AztecLayout& layout = AztecLayout::Of(isCompact, 1);
  const int edge = (layout.size - core.Width()) / 2;
  std::vector<uint8_t> modules;
  for (const uint16_t place : layout.modeMessageModules) {
    modules.push_back(core.Row(place / layout.size - edge)[place % layout.size - edge]);
  }
  std::rotate(modules.begin(), modules.begin() + modules.size() / 4 * rotation, modules.end());
  return modules;
}

}  // namespace

std::optional<AztecSymbolCandidate> AztecSymbolCandidate::Read(const GrayImage& core) {
  AztecSymbolCandidate symbol;
  symbol.isCompact = core.Width() == kCompactCore;
  const auto rotation = FindRotation(core);
  if (!rotation) return std::nullopt;
  symbol.rotation = *rotation;

  const auto message = symbology::AztecModeMessage::Of(symbol.isCompact);
  const int wordSize = symbology::AztecWordSize(0);
  const int informationBits = message.layerBits + message.codewordBits;
  CodewordBlock block =
      ReadWords(ModeMessageModules(core, symbol.isCompact, symbol.rotation), wordSize);
  if (!block.Correct(DecoderFor(wordSize), (message.totalBits - informationBits) / wordSize)) {
    return std::nullopt;
  }
  int value = 0;
  for (int i = 0; i < informationBits / wordSize; ++i) value = value << wordSize | block.values[i];
  symbol.layers = (value >> message.codewordBits) + 1;
  symbol.dataWords = value % message.MaxDataCodewords() + 1;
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
  if (!block.Correct(decoder, checkWords) && !block.CorrectDoubtful(decoder, checkWords)) {
    return std::nullopt;
  }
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

std::optional<EciBytes> AztecSymbolCandidate::Decode(const GrayImage& modules) const {
  auto bits = ReadDataBits(modules);
  if (!bits) return std::nullopt;
  try {
    EciBytes text = AztecBitStreamDecoder(std::move(*bits)).Decode();
    if (!std::ranges::all_of(text.GetText(), values::IsBlank)) return text;
  } catch (const IndexOutOfRangeException&) {
  }
  return std::nullopt;
}

}  // namespace korvo::scanner
