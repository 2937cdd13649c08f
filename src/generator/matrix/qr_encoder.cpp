/*
 * Takes a text to the codewords of a QR Code, in steps that the caller runs one after another.
 * ChooseMode comes first, since the lengths depend on the mode; CheckCapacity must pass before
 * ChooseVersion, which doesn't report a text that is too long. BuildBitStream then fills the
 * version with data codewords, and Interleave adds the check codewords. The steps share no state,
 * so mode, version, level and isGs1 have to be the same throughout.
 */
#include "generator/matrix/qr_encoder.h"

#include <algorithm>
#include <bit>
#include <string>

#include "common/errors.h"
#include "symbology/qr_tables.h"
#include "symbology/reed_solomon_encoder.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

using symbology::QrBlockRecord;
using symbology::QrBlockTable;
using symbology::QrVersionTable;

constexpr int kLargestVersion = QrVersionTable::kVersions;

// The modes' numbers are their indicators in the symbol: one bit each.
int CharCountBits(int version, QRCodeDataMode mode) {
  // The place of the single bit serves as an index: 1, 2 and 4 give 0, 1 and 2.
  return symbology::QrCharCountBits(version, std::countr_zero(static_cast<unsigned>(mode)));
}

int DataBits(int version, QRCodeECL level) {
  return 8 * QrBlockTable::Get(version, static_cast<int>(level)).DataCodewords();
}

size_t TextBits(QRCodeDataMode mode, size_t length) {
  switch (mode) {
    case QRCodeDataMode::Numeric:
      // Three digits take 10 bits, two left over take 7 and one takes 4: five digits need 10 + 7 =
      // 17.
      return length / 3 * 10 + (length % 3 == 0 ? 0 : length % 3 * 3 + 1);
    case QRCodeDataMode::AlphaNumber:
      // A pair takes 11 bits and a single character 6, so five characters need 28.
      return length / 2 * 11 + length % 2 * 6;
    case QRCodeDataMode::Byte:
    default:
      return length * 8;
  }
}

// Mode indicators: of the text, and FNC1 before that of GS1 data.
constexpr int kIndicatorBits = 4, kFnc1First = 5;
int IndicatorBits(bool isGs1) { return isGs1 ? 2 * kIndicatorBits : kIndicatorBits; }

std::string NameOf(QRCodeDataMode mode) {
  return mode == QRCodeDataMode::Numeric       ? "digits"
         : mode == QRCodeDataMode::AlphaNumber ? "alphanumeric characters"
                                               : "bytes";
}

// Codewords that are filled from their highest bit.
class BitStream {
 public:
  void Append(int value, int width) {
    for (int bit = width - 1; bit >= 0; --bit) {
      // Opens a new codeword when the last one is full; a value may run across several.
      if (size_ % 8 == 0) codewords_.push_back(0);
      codewords_.back() |= (value >> bit & 1) << (7 - size_ % 8);
      ++size_;
    }
  }
  int Size() const { return size_; }
  // Leaves the stream without its codewords, so it has to be the last call.
  std::vector<uint16_t> TakeCodewords() { return std::move(codewords_); }

 private:
  std::vector<uint16_t> codewords_;
  int size_ = 0;
};

void EncodeNumeric(TextView text, BitStream& bits) {
  for (size_t i = 0; i < text.size(); i += 3) {
    const TextView group = text.substr(i, 3);
    int value = 0;
    for (const char16_t digit : group) value = value * 10 + (digit - u'0');
    // The width comes from the number of digits, which keeps leading zeros: "012" is 12 in 10
    // bits, "07" is 7 in 7 bits.
    bits.Append(value, static_cast<int>(group.size()) * 3 + 1);
  }
}

void EncodeAlphanumeric(TextView text, BitStream& bits) {
  size_t i = 0;
  for (; i + 1 < text.size(); i += 2) {
    // The largest pair is 44 * 45 + 44 = 2024, which fits into 11 bits. "AB" gives 10 * 45 + 11 =
    // 461.
    bits.Append(QrVersionTable::AlphanumericValue(text[i]) * 45 +
                    QrVersionTable::AlphanumericValue(text[i + 1]),
                11);
  }
  if (i < text.size()) bits.Append(QrVersionTable::AlphanumericValue(text[i]), 6);
}

void EncodeBytes(TextView text, BitStream& bits) {
  // Append would keep just the lower 8 bits of a character above 255.
  for (const char16_t byte : text) bits.Append(byte, 8);
}

}  // namespace

QRCodeDataMode QrEncoderCore::ChooseMode(TextView text, QRCodeDataMode asked) {
  const bool numeric = symbology::IsAllDigits(text);
  const bool alphanumeric = symbology::IsCode39Text(text, false);
  // Bytes hold any text, and alphanumeric is kept for digits too if it was asked for. Numeric
  // needs no line of its own: for digits it is the most compact anyway, and for "AB" it gives way
  // to alphanumeric.
  if (asked == QRCodeDataMode::Byte) return asked;
  if (asked == QRCodeDataMode::AlphaNumber && alphanumeric) return asked;
  if (numeric) return QRCodeDataMode::Numeric;
  return alphanumeric ? QRCodeDataMode::AlphaNumber : QRCodeDataMode::Byte;
}

int QrEncoderCore::Capacity(QRCodeDataMode mode, QRCodeECL level, bool isGs1) {
  const int bits = DataBits(kLargestVersion, level) - IndicatorBits(isGs1) -
                   CharCountBits(kLargestVersion, mode);
  // More than fits, then back to what does.
  int length = bits / 3;
  while (TextBits(mode, length) > static_cast<size_t>(bits)) --length;
  return length;
}

void QrEncoderCore::CheckCapacity(QRCodeDataMode mode, QRCodeECL level, TextView text, bool isGs1) {
  const int capacity = Capacity(mode, level, isGs1);
  if (text.size() <= static_cast<size_t>(capacity)) return;
  // The characters stand in the order of the level's numbers.
  throw InvalidCodeException("The data has " + std::to_string(text.size()) + " " + NameOf(mode) +
                             "; a QR Code of error correction level " +
                             "LMQH"[static_cast<int>(level)] + " takes at most " +
                             std::to_string(capacity) + ".");
}

int QrEncoderCore::ChooseVersion(QRCodeDataMode mode, size_t length, QRCodeECL level, bool isGs1) {
  int version = 1;
  // The count field is measured anew each time because its width grows with the version. The last
  // version is returned untested.
  while (version < kLargestVersion &&
         IndicatorBits(isGs1) + CharCountBits(version, mode) + TextBits(mode, length) >
             static_cast<size_t>(DataBits(version, level))) {
    ++version;
  }
  return version;
}

std::vector<uint16_t> QrEncoderCore::BuildBitStream(QRCodeDataMode mode, int version,
                                                    QRCodeECL level, TextView text, bool isGs1) {
  BitStream bits;
  if (isGs1) bits.Append(kFnc1First, kIndicatorBits);
  bits.Append(static_cast<int>(mode), kIndicatorBits);
  bits.Append(static_cast<int>(text.size()), CharCountBits(version, mode));
  if (mode == QRCodeDataMode::Numeric) {
    EncodeNumeric(text, bits);
  } else if (mode == QRCodeDataMode::AlphaNumber) {
    EncodeAlphanumeric(text, bits);
  } else {
    EncodeBytes(text, bits);
  }
  const int capacity = DataBits(version, level);
  // Shorter than four bits, or absent, where the data leaves less room.
  bits.Append(0, std::min(4, capacity - bits.Size()));  // the terminator
  // Fills up the codeword that was begun: 45 bits get 3 more, 48 get none.
  bits.Append(0, -bits.Size() & 7);
  // The exclusive or switches between 0xEC and 0x11, so the two alternate until the version is
  // full.
  for (int pad = 0xEC; bits.Size() < capacity; pad ^= 0xEC ^ 0x11) bits.Append(pad, 8);
  return bits.TakeCodewords();
}

std::vector<uint16_t> QrEncoderCore::Interleave(const std::vector<uint16_t>& data, int version,
                                                QRCodeECL level) {
  static const symbology::ReedSolomonEncoder encoder(symbology::QrField(), 0);
  const QrBlockRecord record = QrBlockTable::Get(version, static_cast<int>(level));
  const int blocks = record.Blocks();
  std::vector<uint16_t> codewords(QrBlockTable::TotalCodewords(version));
  std::vector<uint16_t> check(record.ecCodewordsPerBlock);
  auto next = data.begin();
  for (int block = 0; block < blocks; ++block) {
    // The blocks of the second group come last and hold one data codeword more.
    const bool isLonger = block >= record.group1Blocks;
    const int length = record.group1DataCodewords + (isLonger ? 1 : 0);
    encoder.Encode({next, next + length}, check);
    for (int i = 0; i < length; ++i) {
      // The last codewords of the longer blocks stand alone.
      const int column = i < record.group1DataCodewords ? block : block - record.group1Blocks;
      codewords[i * blocks + column] = *next++;
    }
    for (size_t i = 0; i < check.size(); ++i)
      codewords[data.size() + i * blocks + block] = check[i];
  }
  return codewords;
}

}  // namespace korvo::generator
