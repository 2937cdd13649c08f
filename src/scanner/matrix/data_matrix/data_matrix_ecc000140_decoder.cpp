/*
 * Decode() takes the modules through steps that depend on their order: it checks the size, cuts
 * off the border, puts the bits in sequence and undoes their randomizing. Only then can
 * DetectEccLevel() find the pattern in front that tells which convolutional code follows. What
 * that code yields goes to DecodeBits(), which reads a header and then the text. Both come through
 * one Reader that moves on with each call, so the order of the calls is the layout of the data.
 */
#include "scanner/matrix/data_matrix/data_matrix_ecc000140_decoder.h"

#include <algorithm>
#include <string>

#include "scanner/coding/bits.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/data_matrix/ecc000140_convolution.h"
#include "scanner/matrix/data_matrix/ecc000140_placement.h"

namespace korvo::scanner::DataMatrixEcc000140Decoder {
namespace {

// Several characters share a number, whose lowest digit is the first of them.
struct Format {
  std::string_view characters;
  // The entries left at 0 mark counts that do not occur, so those above 0 tell how many characters
  // a full group has. Two characters out of 11 need 7 bits, as 11 * 11 = 121 fits into 128.
  std::array<int, 6> bits;  // of a number for 1, 2, ... characters
};

constexpr Format kFormats[] = {
    {" 0123456789", {4, 7, 11, 14, 18, 21}},
    {" ABCDEFGHIJKLMNOPQRSTUVWXYZ", {5, 10, 15, 20, 24}},
    {" ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.,-/", {6, 11, 17, 22}},
    {" ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789", {6, 11, 16, 21}},
    {"", {7}},  // ASCII
    {"", {8}},  // bytes
};

class Reader {
 public:
  explicit Reader(std::span<const uint8_t> bits) : bits_(bits) {}

  int HighFirst(int count) {
    int value = 0;
    for (const uint8_t bit : Take(count)) value = value << 1 | bit;
    return value;
  }
  // The first bit weighs least: 1, 0, 1, 1 gives 1 + 4 + 8 = 13, where HighFirst() gives 11.
  int LowFirst(int count) {
    int value = 0, weight = 1;
    for (const uint8_t bit : Take(count)) value += bit * std::exchange(weight, 2 * weight);
    return value;
  }

 private:
  std::span<const uint8_t> Take(int count) {
    // A misread length may ask for more bits than there are. Decode() turns the exception into
    // none.
    if (count > std::ssize(bits_)) throw UnreadableException("The symbol's data is cut off.");
    const auto taken = bits_.first(count);
    bits_ = bits_.subspan(count);
    return taken;
  }

  std::span<const uint8_t> bits_;
};

// The code that the bits begin with the pattern of, one wrong bit allowed.
const ConvolutionalCode* DetectEccLevel(std::span<const uint8_t> bits) {
  const auto isLike = [&](const ConvolutionalCode& code) {
    int wrong = 0;
    for (size_t i = 0; i < code.pattern.size(); ++i) wrong += bits[i] != code.pattern[i] - '0';
    return wrong <= 1;
  };
  // The pattern of ECC 000 is short, and so the last to be taken for one.
  const auto codes = ConvolutionalCode::All();
  for (const ConvolutionalCode& code : codes.subspan(1)) {
    if (isLike(code)) return &code;
  }
  return isLike(codes[0]) ? &codes[0] : nullptr;
}

std::string ReadText(Reader& reader, const Format& format, int length) {
  const int group = static_cast<int>(std::ranges::count_if(format.bits, std::identity()));
  const int base = static_cast<int>(format.characters.size());
  std::string text;
  while (length > 0) {
    const int count = std::min(length, group);
    length -= count;
    // Only the last group can be shorter, and it takes fewer bits: 8 digits are 21 bits for six
    // and 7 for two. If those 7 hold 35 = 2 + 3 * 11, they stand for "12".
    int number = reader.LowFirst(format.bits[count - 1]);
    if (base == 0) text += static_cast<char>(number);
    for (int i = 0; i < count && base > 0; ++i, number /= base) {
      text += format.characters[number % base];
    }
  }
  return text;
}

std::optional<EciBytes> DecodeBits(std::span<const uint8_t> bits) {
  Reader reader(bits);
  const int pattern = reader.HighFirst(5), check = reader.HighFirst(16),
            length = reader.LowFirst(9);
  int format = 0;
  // The nearest index wins, the lower one on a tie. A wrong guess is left to the check sum, which
  // covers the format as well.
  for (int i = 1; i < static_cast<int>(std::size(kFormats)); ++i) {
    const auto distance = [&](int f) { return GrayImageOps::BitDistance(f, pattern); };
    if (distance(i) < distance(format)) format = i;
  }
  const std::string text = ReadText(reader, kFormats[format], length);
  if (text.empty() || Crc16(format + 1, text) != check) return std::nullopt;
  EciBytes bytes;
  bytes.Add(EciBytes::kNoEci, text);
  return bytes;
}

}  // namespace

int Crc16(int format, std::string_view text) {
  std::string bytes = {static_cast<char>(format), '\0'};
  bytes += text;
  int value = 0;
  for (const char byte : bytes) {
    // The lowest bit of each byte counts first.
    for (int bit = 0; bit < 8; ++bit) {
      // A negative char shifts in copies of its sign, which does not matter, as one bit is kept.
      const int carry = (value >> 15 ^ byte >> bit) & 1;
      value = (value << 1 & 0xFFFF) ^ (carry ? 0x1021 : 0);
    }
  }
  return value;
}

std::optional<EciBytes> Decode(const GrayImage& modules) {
  const int side = modules.Width();
  if (side != modules.Height() || side % 2 == 0 || side < kLeastSide || side > kMostSide) {
    return std::nullopt;
  }
  std::vector<uint8_t> bits =
      Ecc000140Placement::Unplace(GrayImageOps::Crop(modules, {1, 1, side - 2, side - 2}));
  Ecc000140Randomizer::Derandomize(bits);
  const ConvolutionalCode* code = DetectEccLevel(bits);
  if (!code) return std::nullopt;
  const auto data = code->Decode(std::span(bits).subspan(code->pattern.size()));
  if (!data) return std::nullopt;
  try {
    return DecodeBits(*data);
  } catch (const UnreadableException&) {
    return std::nullopt;
  }
}

}  // namespace korvo::scanner::DataMatrixEcc000140Decoder
