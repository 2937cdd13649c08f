#include "scanner/stacked/pdf417_high_level_decoder.h"

#include <algorithm>
#include <utility>

#include "common/big_integer.h"

namespace korvo::scanner {
namespace {

constexpr int kBase = 900;  // codewords from here on are no data

// The digits of a number to the base of 900, without the 1 that stands before them.
Text DigitsOf(std::span<const int> codewords) {
  BigInteger number;
  for (const int codeword : codewords) number = number * kBase + codeword;
  return number.Sign() == 0 ? Text() : number.ToString().substr(1);
}

int32_t ToField(const Text& digits) {
  if (digits.empty()) return -1;
  return BigInteger::ParseDigits(digits).TryToInt32().value_or(-1);
}

// Each codeword holds three digits, of which the first one's may be fewer. Above 898 they take two.
int32_t FileIdOf(std::span<const int> codewords) {
  Text digits;
  for (size_t i = 0; i < codewords.size(); ++i) {
    int number = codewords[i];
    if (number > 898 && i + 1 < codewords.size()) number += codewords[++i];
    const Text group = FromUtf8(std::to_string(number));
    if (!digits.empty() && group.size() < 3) digits.append(3 - group.size(), u'0');
    digits += group;
  }
  return ToField(digits);
}

}  // namespace

Pdf417Text Pdf417HighLevelDecoder::Decode(std::span<const int> data) {
  Pdf417HighLevelDecoder decoder(data);
  decoder.Run();
  return std::move(decoder.result_);
}

void Pdf417HighLevelDecoder::Run() {
  while (!data_.empty()) {
    const auto stretch = TakeStretch();
    if (mode_ == Codeword::kTextLatch) {
      AddText(stretch);
    } else if (mode_ == Codeword::kNumericLatch) {
      AddDigits(stretch);
    } else {
      AddBytes(stretch);
    }
    if (!data_.empty()) Obey(Take());
  }
}

void Pdf417HighLevelDecoder::Latch(int codeword) {
  mode_ = codeword;
  latched_ = current_ = kAlpha;
}

void Pdf417HighLevelDecoder::Obey(int codeword) {
  current_ = latched_;
  switch (codeword) {
    case Codeword::kTextLatch:
    case Codeword::kByteLatch:
    case Codeword::kFullByteLatch:
    case Codeword::kNumericLatch:
      return Latch(codeword);
    case Codeword::kReaderInitialisation:
      return Latch(Codeword::kTextLatch);
    case Codeword::kByteShift:
      if (mode_ != Codeword::kTextLatch) Latch(Codeword::kTextLatch);
      if (!data_.empty()) AddByte(Take());
      return;
    case Codeword::kCharacterSet:
      eci_ = Take();
      return;
    case Codeword::kUserInterpretation:
      Take();
      return;
    case Codeword::kGeneralInterpretation:
      TakeSome(2);
      return;
    case Codeword::kMacroControlBlock:
      ReadMacroBlock();
      data_ = {};  // no text follows
      return;
    default:
      return;  // reserved
  }
}

std::span<const int> Pdf417HighLevelDecoder::TakeStretch() {
  return TakeSome(std::ranges::find_if(data_, [](int c) { return c >= kBase; }) - data_.begin());
}

std::span<const int> Pdf417HighLevelDecoder::TakeSome(size_t count) {
  count = std::min(count, data_.size());
  const auto taken = data_.first(count);
  data_ = data_.subspan(count);
  return taken;
}

void Pdf417HighLevelDecoder::AddByte(int byte) {
  const char value = static_cast<char>(byte);
  result_.text.Add(eci_, {&value, 1});
}

void Pdf417HighLevelDecoder::AddText(std::span<const int> codewords) {
  for (const int codeword : codewords) {
    AddTextValue(codeword / 30);
    AddTextValue(codeword % 30);
  }
}

void Pdf417HighLevelDecoder::AddTextValue(int value) {
  static constexpr TextView kCharacters[] = {symbology::kPdf417Alpha, symbology::kPdf417Lower,
                                             symbology::kPdf417Mixed,
                                             symbology::kPdf417Punctuation};
  const SubMode subMode = std::exchange(current_, latched_);
  const TextView characters = kCharacters[subMode];
  const auto latch = [&](SubMode to) { latched_ = current_ = to; };
  if (value < static_cast<int>(characters.size()) && characters[value] != 0) {
    AddByte(characters[value]);
  } else if (subMode == kPunctuation) {
    latch(kAlpha);
  } else if (value == 25) {
    latch(kPunctuation);
  } else if (value == 27 && subMode == kLower) {
    current_ = kAlpha;
  } else if (value == 27) {
    latch(kLower);
  } else if (value == 28) {
    latch(subMode == kMixed ? kAlpha : kMixed);
  } else {
    current_ = kPunctuation;
  }
}

// Five codewords hold six bytes, and those behind the last five one each. kByteLatch tells that the
// bytes are no multiple of six, so that there is a rest: five codewords at the end are five bytes.
// Some writers use it for any number of bytes, but then the codewords are hardly all this small.
void Pdf417HighLevelDecoder::AddBytes(std::span<const int> codewords) {
  constexpr size_t kGroup = 5;  // codewords for six bytes
  const auto isRest = [&] {
    return codewords.size() == kGroup && mode_ == Codeword::kByteLatch &&
           std::ranges::all_of(codewords, [](int c) { return c < 256; });
  };
  while (codewords.size() >= kGroup && !isRest()) {
    int64_t number = 0;
    for (const int codeword : codewords.first(kGroup)) number = number * kBase + codeword;
    for (int shift = 40; shift >= 0; shift -= 8) AddByte(static_cast<int>(number >> shift & 0xFF));
    codewords = codewords.subspan(kGroup);
  }
  for (const int codeword : codewords) AddByte(codeword);
}

void Pdf417HighLevelDecoder::AddDigits(std::span<const int> codewords) {
  constexpr size_t kGroup = 15;  // codewords for 44 digits
  while (!codewords.empty()) {
    const auto group = codewords.first(std::min(kGroup, codewords.size()));
    for (const char16_t digit : DigitsOf(group)) AddByte(digit);
    codewords = codewords.subspan(group.size());
  }
}

void Pdf417HighLevelDecoder::ReadMacroBlock() {
  constexpr int kSegmentCount = 1;  // the number of that field
  auto& [segmentIndex, fileId, segmentCount] = result_.macroFields;
  segmentIndex = ToField(DigitsOf(TakeSome(2)));
  fileId = FileIdOf(TakeStretch());
  while (!data_.empty()) {
    if (Take() != Codeword::kMacroOptionalField || data_.empty()) continue;
    const int field = Take();
    const auto value = TakeStretch();
    if (field == kSegmentCount) segmentCount = ToField(DigitsOf(value));
  }
}

}  // namespace korvo::scanner
