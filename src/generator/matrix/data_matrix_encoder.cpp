/*
 * Turns a text into the modules of a Data Matrix symbol. Encode picks one encodation for the whole
 * text, makes the codewords, settles the size, pads, appends the check codewords and draws the
 * result. The order matters: AppendEcc and BuildSymbol expect codewords that fill the size
 * exactly, and the padding depends on the place where it stands. One vector of codewords grows
 * through the steps.
 */
#include "generator/matrix/data_matrix_encoder.h"

#include <algorithm>

#include "common/errors.h"
#include "symbology/data_matrix_layout.h"
#include "symbology/function_characters.h"
#include "symbology/reed_solomon_encoder.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

using symbology::DataMatrixSize;
using symbology::DataMatrixSizeTable;

constexpr size_t kMaxCodewords = 1558;
constexpr size_t kMaxBytes = kMaxCodewords - 2;  // without latch and length

constexpr uint16_t kFirstPad = 129, kLatchToBase256 = 231, kFnc1Codeword = 232;

[[noreturn]] void ThrowTooLong(size_t length, const char* unit, size_t limit,
                               const std::string& where) {
  throw InvalidCodeException("The data takes " + std::to_string(length) + " " + unit + "; " +
                             where + " holds at most " + std::to_string(limit) + ".");
}

// Annex B: what is hidden depends on the place, counted from 1.
int PseudoRandom(size_t place, int modulus) { return static_cast<int>(149 * place % modulus) + 1; }

}  // namespace

DataMatrixEncodation DataMatrixEcc200Encoder::ChooseEncodation(TextView text) {
  const auto isAscii = [](char16_t c) { return c < 0x80 || c == symbology::kFnc1; };
  // One character outside ASCII sends the whole text to Base256. An empty text counts as ASCII and
  // yields no codewords but padding.
  return std::ranges::all_of(text, isAscii) ? DataMatrixEncodation::Ascii
                                            : DataMatrixEncodation::Base256;
}

std::vector<uint16_t> DataMatrixEcc200Encoder::EncodeAscii(TextView text) {
  std::vector<uint16_t> codewords;
  for (size_t i = 0; i < text.size(); ++i) {
    // At the end substr gives a single character, which may be a digit too; the second test keeps
    // it from being read as a pair. "12" becomes 130 + 12 = 142 in one codeword, while "A" becomes
    // 65 + 1 = 66.
    if (symbology::IsAllDigits(text.substr(i, 2)) && i + 1 < text.size()) {
      codewords.push_back(static_cast<uint16_t>(130 + (text[i] - u'0') * 10 + text[i + 1] - u'0'));
      ++i;
    } else {
      codewords.push_back(text[i] == symbology::kFnc1 ? kFnc1Codeword : text[i] + 1);
    }
  }
  return codewords;
}

std::vector<uint16_t> DataMatrixEcc200Encoder::EncodeBase256(TextView text) {
  const size_t length = text.size();
  if (length > kMaxBytes) ThrowTooLong(length, "bytes", kMaxBytes, "the largest Data Matrix");
  std::vector<uint16_t> codewords{kLatchToBase256};
  // Latch, zero and 1556 bytes make 1558 codewords. One byte less leaves room for a length in two
  // codewords.
  if (length == kMaxBytes) {
    codewords.push_back(0);  // up to the end of the symbol; a length of two bytes has no room
  } else if (length < 250) {
    codewords.push_back(static_cast<uint16_t>(length));
  } else {
    // 300 bytes are written as 300 / 250 + 249 = 250 and 300 % 250 = 50. The first is at least
    // 250, which tells it from a length in one codeword.
    codewords.push_back(static_cast<uint16_t>(length / 250 + 249));
    codewords.push_back(static_cast<uint16_t>(length % 250));
  }
  codewords.insert(codewords.end(), text.begin(), text.end());
  // The latch at index 0 stays readable, while the length is hidden along with the bytes. At place
  // 2 the number is 298 % 255 + 1 = 44, so a length of 5 becomes 49.
  for (size_t i = 1; i < codewords.size(); ++i) {
    codewords[i] = (codewords[i] + PseudoRandom(i + 1, 255)) % 256;
  }
  return codewords;
}

const DataMatrixSize& DataMatrixEcc200Encoder::ChooseSize(size_t codewords) {
  // Takes the first square with enough room, so the result is the smallest as long as the table
  // lists squares in rising order.
  for (int i = 0; i < DataMatrixSizeTable::kSquares; ++i) {
    const DataMatrixSize& size = DataMatrixSizeTable::kSizes[i];
    if (codewords <= static_cast<size_t>(size.dataCodewords)) return size;
  }
  ThrowTooLong(codewords, "codewords", kMaxCodewords, "the largest Data Matrix");
}

void DataMatrixEcc200Encoder::Pad(std::vector<uint16_t>& codewords, size_t capacity) {
  // The first pad is written plainly and ends the data; those behind it are hidden by their place.
  // A full symbol gets none.
  if (codewords.size() < capacity) codewords.push_back(kFirstPad);
  while (codewords.size() < capacity) {
    // Size plus one is the place of the codeword about to be added. At place 3 this is 129 + 447 %
    // 253 + 1 = 324, and 324 - 254 = 70 is written.
    const int pad = kFirstPad + PseudoRandom(codewords.size() + 1, 253);
    codewords.push_back(static_cast<uint16_t>(pad <= 254 ? pad : pad - 254));
  }
}

void DataMatrixEcc200Encoder::AppendEcc(std::vector<uint16_t>& codewords,
                                        const DataMatrixSize& size) {
  static const symbology::ReedSolomonEncoder encoder(symbology::DataMatrixField(), 1);
  const size_t data = codewords.size();
  codewords.resize(data + size.ecCodewords);
  std::vector<uint16_t> block, check(size.ecCodewords / size.blocks);
  // The blocks take turns, so a block owns every size.blocks-th codeword from `first` on.
  for (int first = 0; first < size.blocks; ++first) {
    block.clear();
    size_t place = first;
    for (; place < data; place += size.blocks) block.push_back(codewords[place]);
    encoder.Encode(block, check);
    // `place` has run past the data and goes on in the same steps. With 1558 codewords in 10
    // blocks, the first eight blocks go on from 1560 to 1567 and the last two from 1558 and 1559,
    // so no two share a place.
    for (const uint16_t codeword : check) {
      codewords[place] = codeword;
      place += size.blocks;
    }
  }
}

std::string DataMatrixEcc200Encoder::BuildSymbol(const std::vector<uint16_t>& codewords,
                                                 const DataMatrixSize& size) {
  const int width = size.columns + 1;  // with the line feed
  std::string symbol(static_cast<size_t>(size.rows) * width, '0');
  // Takes module numbers that count without line feeds, as the layout gives them.
  const auto setDark = [&](int module) {
    symbol[module / size.columns * width + module % size.columns] = '1';
  };

  // Each region has a solid left and lower edge; the others alternate.
  const int regionHeight = size.regionRows + 2, regionWidth = size.regionColumns + 2;
  for (int row = 0; row < size.rows; ++row) {
    for (int column = 0; column < size.columns; ++column) {
      const int y = row % regionHeight, x = column % regionWidth;
      // With ten modules a side, the upper edge is dark in columns 0, 2, 4, 6 and 8, and the right
      // edge in rows 1, 3, 5, 7 and 9.
      const bool dark = y == regionHeight - 1 || x == 0 || (y == 0 && x % 2 == 0) ||
                        (x == regionWidth - 1 && y % 2 == 1);
      if (dark) setDark(row * size.columns + column);
    }
    symbol[row * width + size.columns] = '\n';
  }

  const auto& layout = symbology::DataMatrixLayout::Of(size);
  auto module = layout.codewordModules.begin();
  for (const uint16_t codeword : codewords) {
    // The layout lists modules in the order of the bits, highest first, so the iterator has to
    // move on for light bits too.
    for (int bit = 7; bit >= 0; --bit, ++module) {
      if (codeword >> bit & 1) setDark(*module);
    }
  }
  for (const int corner : layout.darkCornerModules) setDark(corner);
  return symbol;
}

std::string DataMatrixEcc200Encoder::Encode(TextView text, const DataMatrixSize* asked) {
  std::vector<uint16_t> codewords = ChooseEncodation(text) == DataMatrixEncodation::Ascii
                                        ? EncodeAscii(text)
                                        : EncodeBase256(text);
  const DataMatrixSize& size = asked ? *asked : ChooseSize(codewords.size());
  const auto capacity = static_cast<size_t>(size.dataCodewords);
  // Matters for a size that was asked for, since ChooseSize throws by itself. Pad would leave
  // codewords that are too many as they are.
  if (codewords.size() > capacity) {
    ThrowTooLong(codewords.size(), "codewords", capacity,
                 "the Data Matrix of " + std::to_string(size.rows) + " x " +
                     std::to_string(size.columns) + " modules");
  }
  Pad(codewords, capacity);
  AppendEcc(codewords, size);
  return BuildSymbol(codewords, size);
}

}  // namespace korvo::generator
