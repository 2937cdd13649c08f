/*
 * Turns the grey modules of QR and Micro QR symbols into corrected data codewords. Both ways take
 * the mask off each module in reading order, collect codewords, correct them with one shared
 * Reed-Solomon decoder and cut off the check words. A Micro QR symbol needs ReadFormat first,
 * since its format tells the mask and where data bits end. Results that rest on weak proof are
 * marked as doubtful.
 */
#include "scanner/matrix/qr/qr_codeword_decoder.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>
#include <span>

#include "common/errors.h"
#include "scanner/coding/reed_solomon_decoder.h"
#include "symbology/galois_field.h"
#include "symbology/micro_qr_tables.h"
#include "symbology/qr_layout.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner {
namespace {

using symbology::MicroQrRecord;
using symbology::MicroQrTable;
using symbology::QrBlockRecord;
using symbology::QrBlockTable;

// The modules that a data mask inverts; all masks repeat after 12 rows and columns.
class DataMask {
 public:
  explicit DataMask(int mask) {
    for (int row = 0; row < kPeriod; ++row) {
      for (int column = 0; column < kPeriod; ++column) {
        inverts_[row][column] = symbology::QrMaskInverts(mask, row, column);
      }
    }
  }
  // Takes the mask off a module.
  uint8_t ApplyMask(uint8_t module, int column, int row) const {
    // Mirrors the shade and does not round it: 200 becomes 55, just as far from the middle.
    return inverts_[row % kPeriod][column % kPeriod] ? 255 - module : module;
  }

 private:
  static constexpr int kPeriod = 12;  // after so many rows or columns all masks begin anew
  std::array<std::array<bool, kPeriod>, kPeriod> inverts_;
};

const ReedSolomonDecoder& Decoder() {
  // Built at the first call and then shared by both kinds of symbol.
  static const ReedSolomonDecoder decoder(symbology::QrField(), 0);
  return decoder;
}

// Check words that the smallest symbols keep as proof (ISO/IEC 18004, table 9).
int SparedCheckWords(int version, int level) {
  // `level` is an index here and must be from 0 to 3.
  if (version == 1) return std::array{3, 2, 1, 1}[level];
  if (level != 0) return 0;
  return version == 2 ? 2 : version == 3 ? 1 : 0;
}

// Codewords are dealt out to the blocks in turn; the shorter blocks miss the last round of data.
std::vector<CodewordBlock> Deinterleave(const Codewords& codewords, const QrBlockRecord& shape) {
  std::vector<CodewordBlock> blocks(shape.Blocks());
  const size_t shortData = shape.group1DataCodewords;
  size_t next = 0;
  for (size_t i = 0; i < shortData; ++i) {
    for (auto& block : blocks) block.Add(codewords, next++);
  }
  // The shorter blocks come first, so the extra round starts behind them. With two blocks of 15
  // data codewords and two of 16, codewords 0 to 59 go round all four, 60 and 61 to the last two,
  // and check words start at 62.
  for (int i = shape.group1Blocks; i < shape.Blocks(); ++i) blocks[i].Add(codewords, next++);
  for (int i = 0; i < shape.ecCodewordsPerBlock; ++i) {
    for (auto& block : blocks) block.Add(codewords, next++);
  }
  return blocks;
}

}  // namespace

Codewords QrCodewordDecoder::ReadCodewords(const GrayImage& modules, const QrSymbolInfo& info) {
  const symbology::QrLayout& layout = symbology::QrLayout::Of(info.version);
  const DataMask mask(info.mask);
  CodewordCollector codewords;
  const int bits = 8 * QrBlockTable::TotalCodewords(info.version);
  // Whole codewords only: version 2 has 44 of them, or 352 bits, but room for 359. The grid must
  // have the size of `info.version`.
  for (const auto [row, column] : std::span(layout.dataOrder).first(bits)) {
    codewords.Add(mask.ApplyMask(modules.Row(row)[column], column, row));
  }
  return codewords.Take();
}

std::optional<QrData> QrCodewordDecoder::Correct(const Codewords& codewords,
                                                 const QrInfoCandidate& info) {
  const QrBlockRecord shape = QrBlockTable::Get(info.version, info.level);
  // Version 1 at level 0 has 7 check words and spares 3, so 4 are certain: two errors pass, a
  // third makes the data doubtful.
  const int certain = shape.ecCodewordsPerBlock - SparedCheckWords(info.version, info.level);
  QrData data;
  for (CodewordBlock& block : Deinterleave(codewords, shape)) {
    const auto errors = block.Correct(Decoder(), shape.ecCodewordsPerBlock);
    // Not for everything that looks a little like a symbol: it takes time.
    const bool isSymbol = info.errors <= 1;
    // One block that cannot be corrected discards the whole symbol. The second attempt leaves
    // `errors` empty, which marks the data as doubtful below.
    if (!errors && !(isSymbol && block.CorrectDoubtful(Decoder(), shape.ecCodewordsPerBlock))) {
      return std::nullopt;
    }
    if (!errors || 2 * *errors > certain) data.doubtful = true;
    data.codewords.insert(data.codewords.end(), block.values.begin(),
                          block.values.end() - shape.ecCodewordsPerBlock);
  }
  return data;
}

std::optional<MicroQrFormat> MicroQrDecoder::ReadFormat(const GrayImage& modules) {
  const int size = modules.Width();
  if (size != modules.Height() || size < MicroQrTable::Size(1)) return std::nullopt;
  int read = 0;
  for (int bit = 0; bit < 15; ++bit) {
    const auto [column, row] = MicroQrTable::FormatInfoPosition(bit);
    // Dark is 1; a shade of exactly 128 counts as light.
    read |= (modules.Row(row)[column] < 128) << bit;
  }
  const auto [index, errors] = QrVersionEstimator::MatchWord(read, QrTables::MicroFormatWords());
  // Each symbol number has four masks in a row: index 13 is symbol number 3 with mask 1.
  const MicroQrFormat format{index / 4, index % 4};
  const int version = MicroQrTable::Records()[format.symbolNumber].version;
  if (errors > (version == 1 ? 0 : 3)) return std::nullopt;
  // ReadCodewords takes the size from the format, so a format for another size would lead it
  // astray in this grid.
  if (MicroQrTable::Size(version) != size) return std::nullopt;
  return format;
}

// All modules but the finder pattern with its separator and format information, and the timing
// patterns along the upper and left edge.
Codewords MicroQrDecoder::ReadCodewords(const GrayImage& modules, const MicroQrFormat& format) {
  const MicroQrRecord& record = MicroQrTable::Records()[format.symbolNumber];
  const DataMask mask(MicroQrTable::ToQrMask(format.mask));
  const int size = MicroQrTable::Size(record.version);
  CodewordCollector codewords;
  int bits = 0;
  bool upward = true;
  // The size is odd, so the pairs of columns end with 2 and 1, and the timing pattern in column 0
  // is left out. Rows start at 1 for the same reason.
  for (int right = size - 1; right > 0; right -= 2, upward = !upward) {
    for (int i = 1; i < size; ++i) {
      const int row = upward ? size - i : i;
      for (const int column : {right, right - 1}) {
        if (column < 9 && row < 9) continue;
        codewords.Add(mask.ApplyMask(modules.Row(row)[column], column, row));
        // Data may end within a codeword: M1 has 20 bits, two codewords of 8 and one of 4. The
        // check words must begin a new one.
        if (++bits == record.dataBits) codewords.Finish();
      }
    }
  }
  return codewords.Take();
}

std::optional<MicroQrCodewords> MicroQrDecoder::Correct(const Codewords& codewords,
                                                        const MicroQrFormat& format) {
  const MicroQrRecord& record = MicroQrTable::Records()[format.symbolNumber];
  CodewordBlock block{{codewords.values.begin(), codewords.values.end()}, codewords.certainties};
  const auto errors = block.Correct(Decoder(), record.ecCodewords);
  // The decoder may manage more errors than the symbol allows; those results are refused, as too
  // few check words are left to prove them.
  if (!errors || *errors > record.correctableErrors) return std::nullopt;
  // M1 has only two check words.
  const bool isDoubtful = record.correctableErrors == 0;
  // The number of bits goes along because the last data codeword may be only half filled.
  return MicroQrCodewords{
      {{block.values.begin(), block.values.end() - record.ecCodewords}, isDoubtful},
      record.dataBits};
}

}  // namespace korvo::scanner
