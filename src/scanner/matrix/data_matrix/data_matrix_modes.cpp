/*
 * Turns the data codewords of a symbol into bytes, mode by mode. Decode starts in ASCII and calls
 * one handler after another; each reads on in the shared data_ until its mode ends and returns the
 * mode that follows. Bytes go to text_ under the number in eci_, which outlives a change of mode,
 * while shifts are local to a handler and end with it.
 */
#include "scanner/matrix/data_matrix/data_matrix_modes.h"

#include <string>
#include <string_view>
#include <utility>

#include "symbology/function_characters.h"

namespace korvo::scanner {
namespace {

[[noreturn]] void Refuse() { throw UnreadableException("codewords that no writer makes"); }

}  // namespace

// Indexed by Mode, so the order has to be that of the enumeration; kEnd is the size and has no
// handler.
const std::array<DataMatrixModeDispatcher::DataMatrixModeHandler, DataMatrixModeDispatcher::kEnd>
    DataMatrixModeDispatcher::kModeHandlers = {
        &DataMatrixModeDispatcher::DecodeAscii,   &DataMatrixModeDispatcher::DecodeC40,
        &DataMatrixModeDispatcher::DecodeText,    &DataMatrixModeDispatcher::DecodeX12,
        &DataMatrixModeDispatcher::DecodeEdifact, &DataMatrixModeDispatcher::DecodeBase256,
};

EciBytes DataMatrixModeDispatcher::Decode() {
  Mode mode = kAscii;
  while (mode != kEnd && data_.TrimmedLength() > 0) mode = (this->*kModeHandlers[mode])();
  if (hasMacro_) text_.Add(eci_, "\x1E\x04");
  return std::move(text_);
}

void DataMatrixModeDispatcher::Add(int byte) {
  const char character = static_cast<char>(byte);
  text_.Add(eci_, {&character, 1});
}

// The frame of ISO/IEC 15434 that one codeword stands for.
void DataMatrixModeDispatcher::AddMacro(const char* format) {
  text_.Add(eci_, std::string("[)>\x1E") + format + "\x1D");
  hasMacro_ = true;
}

// Reads one to three codewords, in ranges that join without a gap: 127 gives 126, 128 and 1 give
// 127, 191 and 254 give 16382, and 192, 1, 1 give 16383.
int DataMatrixModeDispatcher::ReadEci() {
  const int first = Next();
  if (first < 128) return first - 1;
  const int second = Next();
  if (first < 192) return (first - 128) * 254 + second + 126;
  return (first - 192) * 64516 + (second - 1) * 254 + Next() + 16382;
}

DataMatrixModeDispatcher::Mode DataMatrixModeDispatcher::DecodeAscii() {
  int shift = 0;
  while (data_.TrimmedLength() > 0) {
    // Taken before Next moves on, as a macro codeword counts only at the very start.
    const bool isFirst = data_.Position() == 0;
    const int codeword = Next();
    if (codeword >= 1 && codeword <= 128) {
      Add(codeword - 1 + shift);
      shift = 0;
    } else if (codeword >= 130 && codeword <= 229) {
      // Two digits in one codeword: 142 is 12 above 130 and gives 1 and 2.
      Add('0' + (codeword - 130) / 10);
      Add('0' + (codeword - 130) % 10);
    }
    switch (codeword) {
      case 129:  // padding follows
        return kEnd;
      case 230:
        return kC40;
      case 231:
        return kBase256;
      case 232:
        text_.AddFunction(symbology::kFnc1);
        break;
      case 233:  // structured append: place and file
        for (int i = 0; i < 3; ++i) Next();
        break;
      case 235:
        shift = 128;
        break;
      case 236:
        if (isFirst) AddMacro("05");
        break;
      case 237:
        if (isFirst) AddMacro("06");
        break;
      case 238:
        return kX12;
      case 239:
        return kText;
      case 240:
        return kEdifact;
      case 241:
        eci_ = ReadEci();
        break;
    }
  }
  return kEnd;
}

template <typename Take>
DataMatrixModeDispatcher::Mode DataMatrixModeDispatcher::DecodeTriplets(Take take) {
  constexpr int kUnlatch = 254;
  // A triplet takes two codewords, so a single one left at the end is read as ASCII, without an
  // unlatch.
  while (data_.TrimmedLength() > 8) {
    const int first = Next();
    if (first == kUnlatch) return kAscii;
    const int packed = first * 256 + Next() - 1;
    // Below 64000 each value is 0 to 39, which the takers rely on to index their tables. Codewords
    // 89 and 233 make 23016, thus 14, 15 and 16: ABC in C40.
    if (packed < 0 || packed >= 64000) Refuse();
    for (const int value : {packed / 1600, packed / 40 % 40, packed % 40}) take(value);
  }
  return kAscii;
}

// The characters of C40 and Text that differ; the first three values of the basic set are shifts.
struct DataMatrixModeDispatcher::TripletSets {
  // Values 3 to 39 look into basic and 0 to 31 into shift3, so they need 37 and 32 characters.
  std::string_view basic, shift3;
};

DataMatrixModeDispatcher::Mode DataMatrixModeDispatcher::DecodeTriplets(const TripletSets& sets) {
  constexpr std::string_view kShift2 = "!\"#$%&'()*+,-./:;<=>?@[\\]^_";
  constexpr int kFnc1 = 27, kUpperShift = 30;  // behind these
  // Both live across triplets, as a shift may end one and its character begin the next.
  int set = 0, upper = 0;
  return DecodeTriplets([&](int value) {
    const int from = std::exchange(set, 0);
    if (from == 0 && value < 3) {
      set = value + 1;
      return;
    }
    if (from == 2 && value >= static_cast<int>(kShift2.size())) {
      if (value == kFnc1) text_.AddFunction(symbology::kFnc1);
      if (value == kUpperShift) upper = 128;
      return;
    }
    if (from % 2 == 1 && value >= 32) Refuse();
    const int character = from == 0   ? sets.basic[value - 3]
                          : from == 1 ? value
                          : from == 2 ? kShift2[value]
                                      : sets.shift3[value];
    // The upper shift lasts for one character, whichever set that comes from: values 1, 30 and 14
    // give A + 128 = 193.
    Add(character + std::exchange(upper, 0));
  });
}

DataMatrixModeDispatcher::Mode DataMatrixModeDispatcher::DecodeC40() {
  return DecodeTriplets(
      {" 0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ", "`abcdefghijklmnopqrstuvwxyz{|}~\x7F"});
}

DataMatrixModeDispatcher::Mode DataMatrixModeDispatcher::DecodeText() {
  return DecodeTriplets(
      {" 0123456789abcdefghijklmnopqrstuvwxyz", "`ABCDEFGHIJKLMNOPQRSTUVWXYZ{|}~\x7F"});
}

DataMatrixModeDispatcher::Mode DataMatrixModeDispatcher::DecodeX12() {
  return DecodeTriplets(
      [&](int value) { Add("\r*> 0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ"[value]); });
}

DataMatrixModeDispatcher::Mode DataMatrixModeDispatcher::DecodeEdifact() {
  constexpr int kUnlatch = 31;
  while (data_.TrimmedLength() >= 24) {
    for (int i = 0; i < 4; ++i) {
      const int value = static_cast<int>(data_.ReadBits(6));
      if (value == kUnlatch) {
        // Skips to the next whole codeword: an unlatch as the second value ends after 12 bits, so
        // 4 more are dropped.
        data_.ReadBits((8 - data_.BitOffset()) % 8);
        return kAscii;
      }
      Add(value < kUnlatch ? value + 64 : value);
    }
  }
  return kAscii;
}

// Takes back 149 * position % 255 + 1 and wraps to a byte: codeword 10 at position 2 gives 10 - 44
// = -34, thus 222.
int DataMatrixModeDispatcher::Unrandomize255(int codeword, int position) const {
  return (codeword - 149 * position % 255 - 1) & 0xFF;
}

DataMatrixModeDispatcher::Mode DataMatrixModeDispatcher::DecodeBase256() {
  const auto next = [&] {
    const int position = data_.Position() + 1;
    return Unrandomize255(Next(), position);
  };
  int length = next();
  // Zero stands for all codewords that are left, and 250 or more for a length in two parts: 251
  // and 44 give 544.
  if (length == 0)
    length = data_.Length() - data_.Position();
  else if (length >= 250)
    length = 250 * (length - 249) + next();
  for (; length > 0; --length) Add(next());
  return kAscii;
}

}  // namespace korvo::scanner
