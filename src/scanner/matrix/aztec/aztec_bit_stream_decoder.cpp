#include "scanner/matrix/aztec/aztec_bit_stream_decoder.h"

#include <algorithm>
#include <array>
#include <string>

#include "scanner/coding/bits.h"

namespace korvo::scanner {
namespace {

// Where the header ends that numbers a symbol of several: the name of them all between blanks, if
// they have one, and two letters, the symbol's place and how many there are. 0 where it is not
// there, or not yet.
size_t HeaderEnd(std::string_view text) {
  const size_t name = text.starts_with(' ') ? text.find(' ', 1) : 0;
  if (name == text.npos) return 0;
  const size_t end = (name > 0 ? name + 1 : 0) + 2;
  if (text.size() < end) return 0;
  const char place = text[end - 2], count = text[end - 1];
  return 'A' <= place && place <= count && count <= 'Z' ? end : 0;
}

}  // namespace

int AztecBitStreamDecoder::Read(int bits) {
  if (!Has(bits)) throw UnreadableException("data that ends too early");
  int value = 0;
  for (; bits > 0; --bits) value = 2 * value + bits_[position_++];
  return value;
}

void AztecBitStreamDecoder::Add(std::string_view bytes) {
  if (!isHeader_) return text_.Add(eci_, bytes);
  header_ += bytes;
  if (const size_t end = HeaderEnd(header_)) EndHeader(end);
}

void AztecBitStreamDecoder::EndHeader(size_t length) {
  isHeader_ = false;
  Add(header_.substr(length));
}

bool AztecBitStreamDecoder::IsOneOfSeveral() const {
  // To another mode and back at once, for nothing.
  constexpr std::array<uint8_t, 10> kMark = {1, 1, 1, 0, 1, 1, 1, 1, 0, 1};
  return bits_.size() > kMark.size() && std::equal(kMark.begin(), kMark.end(), bits_.begin());
}

EciBytes AztecBitStreamDecoder::Decode() {
  constexpr int kFlag = 0;  // among punctuation
  isHeader_ = IsOneOfSeveral();
  while (Has(AztecCodeBits(mode_))) {
    const int code = Read(AztecCodeBits(mode_));
    if (mode_ == Mode::Punct && code == kFlag) {
      // Less than a whole flag is padding.
      if (!Has(3)) break;
      ReadFlag();
      mode_ = latched_;
    } else if (code == symbology::kAztecBinaryShift && mode_ != Mode::Punct) {
      latched_ = mode_;
      ReadBinaryShift();
    } else if (!ApplyLatchOrShift(code)) {
      AddCharacter(code);
      mode_ = latched_;
    }
  }
  if (isHeader_) EndHeader(0);
  return std::move(text_);
}

bool AztecBitStreamDecoder::ApplyLatchOrShift(int code) {
  for (const symbology::AztecLatch& latch : symbology::kAztecLatches) {
    if (latch.from != mode_ || latch.code != code) continue;
    mode_ = latched_ = latch.to;
    return true;
  }
  for (const Mode to : {Mode::Punct, Mode::Upper}) {
    if (symbology::AztecShiftCode(mode_, to) != code) continue;
    latched_ = mode_;
    mode_ = to;
    return true;
  }
  return false;
}

void AztecBitStreamDecoder::AddCharacter(int code) {
  const size_t pair = code - symbology::kFirstAztecPairCode;
  if (mode_ == Mode::Punct && pair < std::size(symbology::kAztecPairs)) {
    Add(ToUtf8(symbology::kAztecPairs[pair]));
    return;
  }
  const char character =
      static_cast<char>(symbology::kAztecCharacters[static_cast<size_t>(mode_)].at(code));
  Add({&character, 1});
}

void AztecBitStreamDecoder::ReadBinaryShift() {
  // The ones that fill up the last codeword look like the start of many bytes.
  const auto skipPadding = [&] { position_ = static_cast<int>(bits_.size()); };
  if (!Has(5)) return skipPadding();
  int length = Read(5);
  if (length == 0 && !Has(11)) return skipPadding();
  if (length == 0) length = Read(11) + 31;
  if (!Has(8 * length)) return skipPadding();
  std::string bytes(length, 0);
  for (char& byte : bytes) byte = static_cast<char>(Read(8));
  Add(bytes);
}

// FNC1, or the number of a character set in so many digits.
void AztecBitStreamDecoder::ReadFlag() {
  constexpr int kFirstDigit = 2, kReserved = 7;  // the code of 0, and a flag without meaning
  const int digits = Read(3);
  if (digits == 0) return Add("\x1D");
  if (digits == kReserved) throw UnreadableException("a reserved flag");
  int eci = 0;
  for (int i = 0; i < digits; ++i) {
    const int digit = Read(AztecCodeBits(Mode::Digit)) - kFirstDigit;
    if (digit < 0 || digit > 9) {
      throw UnreadableException("a character set that is named in no digits");
    }
    eci = 10 * eci + digit;
  }
  if (isHeader_) EndHeader(0);
  eci_ = eci;
}

}  // namespace korvo::scanner
