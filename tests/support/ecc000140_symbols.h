/*
 * Draws a Data Matrix ECC 000-140 symbol from a text and can damage it bit by bit. The text
 * becomes a row of bits with a header of format, checksum and length; these are convolved, padded
 * to a square, randomized and laid out by the scanner's own placement map. InvertBit goes through
 * the same map, so its bit numbers are those of the final stream.
 */
#pragma once

#include <algorithm>
#include <string_view>
#include <vector>

#include "scanner/matrix/data_matrix/data_matrix_ecc000140_decoder.h"
#include "scanner/matrix/data_matrix/ecc000140_convolution.h"
#include "scanner/matrix/data_matrix/ecc000140_placement.h"

// Nobody writes Data Matrix ECC 000-140 any more: these symbols are drawn here.
namespace korvo::peers {

// Inverts the module that holds a bit of the symbol's stream.
inline void InvertBit(scanner::GrayImage& modules, int bit) {
  const int side = modules.Width() - 2;
  const scanner::IntImage map = scanner::Ecc000140Placement::GetMap(side);
  // The bit must occur in the map. Its index there gives row and column, and the + 1 steps over
  // the border.
  const int at = static_cast<int>(std::ranges::find(map.Data(), bit) - map.Data().begin());
  modules.Row(at / side + 1)[at % side + 1] ^= 255;
}

// The smallest symbol for a text; `level` counts from ECC 000 to ECC 140, formats from 1.
inline scanner::GrayImage DrawEcc000140(int level, int format, std::string_view text) {
  constexpr std::string_view kCharacters = " ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.,-/";
  constexpr int kBases[] = {11, 27, 41, 37};
  // Bits for a group, by its length. Six characters of format 1 need 21, as 11^6 = 1771561 is
  // below 2^21.
  constexpr int kNumberBits[][7] = {
      {0, 4, 7, 11, 14, 18, 21}, {0, 5, 10, 15, 20, 24}, {0, 6, 11, 17, 22}, {0, 6, 11, 16, 21}};
  constexpr size_t kGroups[] = {6, 5, 4, 4};
  const int length = static_cast<int>(text.size());
  std::vector<uint8_t> bits;
  const auto add = [&](int value, int count) {
    while (count-- > 0) bits.push_back(value >> count & 1);
  };
  // Lowest bit first, whereas `add` puts the highest first; the header fields differ in this.
  const auto addReversed = [&](int value, int count) {
    for (int i = 0; i < count; ++i) bits.push_back(value >> i & 1);
  };
  add(format - 1, 5);
  add(scanner::DataMatrixEcc000140Decoder::Crc16(format, text), 16);
  addReversed(length, 9);
  if (format > 4) {
    for (const char c : text) addReversed(static_cast<uint8_t>(c), format + 2);
  } else {
    for (size_t i = 0; i < text.size(); i += kGroups[format - 1]) {
      const std::string_view group = text.substr(i, kGroups[format - 1]);
      int number = 0;
      // Runs backwards so that the first character is the lowest digit: "12" in format 1 has the
      // values 2 and 3 and gives 3 * 11 + 2 = 35, in 7 bits.
      for (size_t j = group.size(); j-- > 0;) {
        const int value = format == 1 ? (group[j] == ' ' ? 0 : group[j] - '0' + 1)
                                      : static_cast<int>(kCharacters.find(group[j]));
        number = number * kBases[format - 1] + value;
      }
      addReversed(number, kNumberBits[format - 1][group.size()]);
    }
  }

  const scanner::ConvolutionalCode& code = scanner::ConvolutionalCode::All()[level];
  std::vector<uint8_t> stream;
  for (const char bit : code.pattern) stream.push_back(bit - '0');
  // The last bits count for some steps more.
  if (level > 0) bits.resize(bits.size() + code.inputs * code.memory);
  const std::vector<uint8_t> encoded = code.Encode(bits);
  stream.insert(stream.end(), encoded.begin(), encoded.end());
  // The side stays odd: 50 bits no longer fit 7 * 7 and take 9 * 9, with zeros behind them.
  int side = 7;
  while (side * side < std::ssize(stream)) side += 2;
  stream.resize(side * side);
  // Comes after the padding, so that the added zeros go through it too.
  scanner::Ecc000140Randomizer::Derandomize(stream);

  const scanner::IntImage map = scanner::Ecc000140Placement::GetMap(side);
  scanner::GrayImage modules(side + 2, side + 2, 0);
  // The left column and the bottom row stay black; the top row and the right column alternate.
  for (int i = 0; i <= side; ++i) {
    if (i % 2) modules.Row(0)[i] = modules.Row(i)[side + 1] = 255;
  }
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) modules.Row(y + 1)[x + 1] = stream[map.Row(y)[x]] ? 0 : 255;
  }
  return modules;
}

}  // namespace korvo::peers
