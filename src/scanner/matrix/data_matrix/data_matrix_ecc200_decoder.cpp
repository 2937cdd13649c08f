/*
 * Decode() first finds a size for the dimensions, then has Validate() look at the border, which
 * costs little and spares most of the work on other images. ReadCodewords() collects the codewords
 * in the order of the layout, and ReadCorrectedData() spreads them over their blocks, corrects
 * these and joins the data again. The modes are decoded last, from corrected data alone.
 */
#include "scanner/matrix/data_matrix/data_matrix_ecc200_decoder.h"

#include "scanner/matrix/data_matrix/data_matrix_modes.h"
#include "symbology/data_matrix_layout.h"
#include "symbology/galois_field.h"

namespace korvo::scanner::DataMatrixEcc200Decoder {
namespace {

using symbology::DataMatrixSize;

// How many codewords the check words are shifted against the blocks, which get codewords in turn.
std::optional<std::vector<uint8_t>> Correct(const Codewords& codewords, const DataMatrixSize& size,
                                            int checkShift) {
  static const ReedSolomonDecoder decoder(symbology::DataMatrixField(), 1);
  const int data = size.dataCodewords, all = data + size.ecCodewords;
  // Codewords are dealt out in turn: with 4 blocks, data codeword 9 goes to block 1 as its value
  // 2, which is where the loop at the end finds it. This holds because data is added before check
  // words.
  const auto blockOf = [&](int i) { return (i < data ? i : i + checkShift) % size.blocks; };
  std::vector<CodewordBlock> blocks(size.blocks);
  for (int i = 0; i < all; ++i) blocks[blockOf(i)].Add(codewords, i);
  const int checkWords = size.ecCodewords / size.blocks;
  for (CodewordBlock& block : blocks) {
    if (!block.Correct(decoder, checkWords) && !block.CorrectDoubtful(decoder, checkWords)) {
      return std::nullopt;
    }
  }
  std::vector<uint8_t> corrected(data);
  for (int i = 0; i < data; ++i) {
    corrected[i] = static_cast<uint8_t>(blocks[blockOf(i)].values[i / size.blocks]);
  }
  return corrected;
}

}  // namespace

bool Validate(const GrayImage& modules) {
  constexpr double kLeastShare = 0.7;  // by photographs
  const int width = modules.Width(), height = modules.Height();
  int left = 0, right = 0, top = 0, bottom = 0;
  for (int y = 0; y < height; ++y) {
    const uint8_t* row = modules.Row(y);
    left += row[0] < 128;
    // Counted from the bottom, where the edge begins dark, so that odd heights fit, too. An all
    // dark image of 10 by 10 modules has 10 right on the left but 5 here, and fails.
    right += (row[width - 1] < 128) == ((height - 1 - y) % 2 == 0);
  }
  for (int x = 0; x < width; ++x) {
    top += (modules.Row(0)[x] < 128) == (x % 2 == 0);
    bottom += modules.Row(height - 1)[x] < 128;
  }
  return std::min(left, right) >= kLeastShare * height &&
         std::min(top, bottom) >= kLeastShare * width;
}

Codewords ReadCodewords(const GrayImage& modules, const DataMatrixSize& size) {
  CodewordCollector codewords;
  // Each entry is an index into the pixels, row after row, so the image must have just the
  // dimensions of `size`.
  for (const uint16_t module : symbology::DataMatrixLayout::Of(size).codewordModules) {
    codewords.Add(modules.Data()[module]);
  }
  return codewords.Take();
}

std::optional<std::vector<uint8_t>> ReadCorrectedData(const Codewords& codewords,
                                                      const DataMatrixSize& size) {
  if (auto data = Correct(codewords, size, 0)) return data;
  // Of 144 x 144 modules the data does not go evenly into the blocks: some writers begin anew with
  // the check words.
  const int rest = size.dataCodewords % size.blocks;
  // With 1558 data codewords in 10 blocks the rest is 8, and a shift of 2 puts the first check
  // word into block 0 instead of 8. Without a rest a second try would only repeat the first.
  return rest == 0 ? std::nullopt : Correct(codewords, size, size.blocks - rest);
}

std::optional<EciBytes> Decode(const GrayImage& modules, std::string* why) {
  const DataMatrixSize* size =
      symbology::DataMatrixSizeTable::Find(modules.Height(), modules.Width());
  if (!size || !Validate(modules)) return std::nullopt;
  auto data = ReadCorrectedData(ReadCodewords(modules, *size), *size);
  if (!data) return std::nullopt;
  try {
    EciBytes text = DataMatrixModeDispatcher(std::move(*data)).Decode();
    // Empty text gives none, too, but leaves `why` as it was.
    if (!text.GetText().empty()) return text;
  } catch (const UnreadableException& error) {
    if (why) *why = error.what();
  }
  return std::nullopt;
}

}  // namespace korvo::scanner::DataMatrixEcc200Decoder
