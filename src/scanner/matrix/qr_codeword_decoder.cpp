#include "scanner/matrix/qr_codeword_decoder.h"

#include <algorithm>
#include <array>
#include <span>

#include "common/errors.h"
#include "scanner/coding/reed_solomon_decoder.h"
#include "scanner/matrix/qr_modules.h"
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
class MaskPattern {
 public:
  explicit MaskPattern(int mask) {
    for (int row = 0; row < kPeriod; ++row) {
      for (int column = 0; column < kPeriod; ++column) {
        inverts_[row][column] = symbology::QrMaskInverts(mask, row, column);
      }
    }
  }
  bool Inverts(int column, int row) const { return inverts_[row % kPeriod][column % kPeriod]; }

 private:
  static constexpr int kPeriod = 12;
  std::array<std::array<bool, kPeriod>, kPeriod> inverts_;
};

// Bits into codewords, the highest bit first.
class CodewordCollector {
 public:
  void Add(bool bit) {
    current_ = static_cast<uint8_t>(current_ << 1 | bit);
    if (++bits_ == 8) Finish();
  }
  // Ends a codeword early; the bits that it has are its highest.
  void Finish() {
    if (bits_ == 0) return;
    codewords_.push_back(static_cast<uint8_t>(current_ << (8 - bits_)));
    bits_ = current_ = 0;
  }
  std::vector<uint8_t> Take() { return std::move(codewords_); }

 private:
  std::vector<uint8_t> codewords_;
  uint8_t current_ = 0;
  int bits_ = 0;
};

// Corrects a block in place and tells how many errors it had; none where there are too many.
std::optional<int> CorrectBlock(std::vector<int>& block, int ecCodewords) {
  static const ReedSolomonDecoder decoder(symbology::QrField(), 0);
  try {
    const std::vector<int> corrected = decoder.Decode(block, ecCodewords);
    int errors = 0;
    for (size_t i = 0; i < block.size(); ++i) errors += block[i] != corrected[i];
    block = corrected;
    return errors;
  } catch (const IndexOutOfRangeException&) {
    return std::nullopt;
  }
}

// Check words that the smallest symbols keep as proof (ISO/IEC 18004, table 9).
int SparedCheckWords(int version, int level) {
  if (version == 1) return std::array{3, 2, 1, 1}[level];
  if (level != 0) return 0;
  return version == 2 ? 2 : version == 3 ? 1 : 0;
}

// Codewords are dealt out to the blocks in turn; the shorter blocks miss the last round of data.
std::vector<std::vector<int>> Deinterleave(std::span<const uint8_t> codewords,
                                           const QrBlockRecord& shape) {
  std::vector<std::vector<int>> blocks(shape.Blocks());
  const size_t shortData = shape.group1DataCodewords;
  size_t next = 0;
  for (size_t i = 0; i < shortData; ++i) {
    for (auto& block : blocks) block.push_back(codewords[next++]);
  }
  for (int i = shape.group1Blocks; i < shape.Blocks(); ++i) blocks[i].push_back(codewords[next++]);
  for (int i = 0; i < shape.ecCodewordsPerBlock; ++i) {
    for (auto& block : blocks) block.push_back(codewords[next++]);
  }
  return blocks;
}

}  // namespace

std::vector<uint8_t> QrCodewordDecoder::ReadCodewords(const GrayImage& modules,
                                                      const QrSymbolInfo& info) {
  const symbology::QrLayout& layout = symbology::QrLayout::Of(info.version);
  const MaskPattern mask(info.mask);
  CodewordCollector codewords;
  const int bits = 8 * QrBlockTable::TotalCodewords(info.version);
  for (const auto [row, column] : std::span(layout.dataOrder).first(bits)) {
    codewords.Add(IsDark(modules, column, row) != mask.Inverts(column, row));
  }
  return codewords.Take();
}

std::optional<QrData> QrCodewordDecoder::Correct(const std::vector<uint8_t>& codewords,
                                                 const QrSymbolInfo& info) {
  const QrBlockRecord shape = QrBlockTable::Get(info.version, info.level);
  const int certain = shape.ecCodewordsPerBlock - SparedCheckWords(info.version, info.level);
  QrData data;
  for (std::vector<int>& block : Deinterleave(codewords, shape)) {
    const auto errors = CorrectBlock(block, shape.ecCodewordsPerBlock);
    if (!errors) return std::nullopt;
    if (2 * *errors > certain) data.doubtful = true;
    data.codewords.insert(data.codewords.end(), block.begin(),
                          block.end() - shape.ecCodewordsPerBlock);
  }
  data.bits = 8 * static_cast<int>(data.codewords.size());
  return data;
}

// All modules but the finder pattern with its separator and format information, and the timing
// patterns along the upper and left edge.
std::vector<uint8_t> MicroQrDecoder::ReadCodewords(const GrayImage& modules,
                                                   const MicroQrFormat& format) {
  const MicroQrRecord& record = MicroQrTable::Records()[format.symbolNumber];
  const MaskPattern mask(MicroQrTable::ToQrMask(format.mask));
  const int size = MicroQrTable::Size(record.version);
  CodewordCollector codewords;
  int bits = 0;
  bool upward = true;
  for (int right = size - 1; right > 0; right -= 2, upward = !upward) {
    for (int i = 1; i < size; ++i) {
      const int row = upward ? size - i : i;
      for (const int column : {right, right - 1}) {
        if (column < 9 && row < 9) continue;
        codewords.Add(IsDark(modules, column, row) != mask.Inverts(column, row));
        if (++bits == record.dataBits) codewords.Finish();
      }
    }
  }
  return codewords.Take();
}

std::optional<QrData> MicroQrDecoder::Correct(const std::vector<uint8_t>& codewords,
                                              const MicroQrFormat& format) {
  const MicroQrRecord& record = MicroQrTable::Records()[format.symbolNumber];
  std::vector<int> block(codewords.begin(), codewords.end());
  const auto errors = CorrectBlock(block, record.ecCodewords);
  if (!errors || *errors > record.correctableErrors) return std::nullopt;
  // M1 has only two check words.
  return QrData{{block.begin(), block.end() - record.ecCodewords},
                record.dataBits,
                record.correctableErrors == 0};
}

}  // namespace korvo::scanner
