#include "scanner/matrix/qr/qr_mode_machine.h"

#include <gtest/gtest.h>

#include <optional>

namespace korvo::scanner {
namespace {

// The text of bits written as groups of "0" and "1"; none where they are refused.
std::optional<Text> Read(std::string_view bits, int version = 1, bool micro = false) {
  std::vector<uint8_t> bytes(bits.size() / 8 + 1);
  int count = 0;
  for (const char c : bits) {
    if (c == ' ') continue;
    if (c == '1') bytes[count / 8] |= 0x80 >> count % 8;
    ++count;
  }
  bytes.resize((count + 7) / 8);
  QrModeMachine machine({micro, version}, std::move(bytes), count);
  try {
    machine.Run();
  } catch (const UnreadableException&) {
    return std::nullopt;
  }
  return machine.State().bytes.GetText();
}

TEST(QrModeMachine, ReadsWhatWritersRarelyUse) {
  // FNC1 in second position, for application 5 and for application "a"; then "A%%B%C".
  const std::string capitals = "0010 000000110 00111101000 11010111001 11010111010 ";
  EXPECT_EQ(Read("1001 00000101 " + capitals + "0000"), u"]Q505A%B\u001DC");
  EXPECT_EQ(Read("1001 11000101 " + capitals + "0000"), u"]Q5aA%B\u001DC");
  EXPECT_EQ(Read(capitals + "0000"), u"A%%B%C");
  // Character sets with numbers of two and three bytes, both unknown here.
  EXPECT_EQ(Read("0111 10000000 10000001 0001 0000000001 0111"), u"[ECI 129: 7]");
  EXPECT_EQ(Read("0111 11000001 00000000 00000001 0001 0000000001 0111"), u"[ECI 65537: 7]");
  // The terminator may be cut short, and a symbol may be empty.
  EXPECT_EQ(Read("0001 0000000010 0000111 00"), u"07");
  EXPECT_EQ(Read("0000"), u"");
}

TEST(QrModeMachine, RefusesWhatNoWriterMakes) {
  constexpr std::string_view kCases[] = {
      "0001 0000000011 1111101000 0000",  // the digits 1000
      "0001 0000000010 1100100 0000",     // 100 in two digits
      "0010 000000010 11111111111 0000",  // no pair of characters
      "0010 000000001 101101 0000",       // nor a single one
      "0001 0000000101 0001111011",       // ends within the text
      "0100 00000010 01000001 0000",      // the same in bytes
      "0110 00000000 0000",               // a mode that does not exist
      "0111 11100000 0000000000000000",   // nor this character set
  };
  for (const std::string_view bits : kCases) EXPECT_EQ(Read(bits), std::nullopt) << bits;
  EXPECT_EQ(Read("100 000001 0111 000000000", 4, true), std::nullopt);
}

}  // namespace
}  // namespace korvo::scanner
