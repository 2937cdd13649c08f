/*
 * Checks that the barcode type enumerations agree with each other and with the text of the public
 * header. The types are walked from Codabar upwards until one has no name, so their values must
 * follow each other without a gap.
 */
#include "symbology/types.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>
#include <string>

#include "common/errors.h"

namespace korvo {
namespace {

BarCodeType Next(BarCodeType type) {
  return static_cast<BarCodeType>(static_cast<int64_t>(type) + 1);
}

TEST(Types, EveryTypeMapsToItsFlagAndBack) {
  for (auto type = BarCodeType::Codabar; !NameOf(type).empty(); type = Next(type)) {
    EXPECT_EQ(FromSymbologyFlag(ToSymbologyFlag(type)), type);
  }
  // The last value has 9 in its lower 32 bits and would pass for a valid type if it were narrowed
  // to int. Unknown types become Codabar as a symbology flag but throw as a read flag.
  for (int64_t value : {int64_t{0}, int64_t{1000}, int64_t{-1}, int64_t{0x100000009}}) {
    const auto type = static_cast<BarCodeType>(value);
    EXPECT_EQ(ToSymbologyFlag(type), SymbologyType::Codabar);
    EXPECT_THROW(ToReadTypeFlag(type), Exception);
  }
  EXPECT_EQ(FromSymbologyFlag(SymbologyType::GS1Code128), BarCodeType::Codabar);
}

TEST(Types, ReadFlagsHaveBitsOfTheirOwn) {
  // The same type has bit 16 in one flag set and bit 18 in the other, so flags must be converted,
  // not cast.
  EXPECT_EQ(static_cast<int64_t>(ToReadTypeFlag(BarCodeType::Code25)), 1 << 16);
  EXPECT_EQ(static_cast<int64_t>(ToSymbologyFlag(BarCodeType::Code25)), 1 << 18);
  EXPECT_FALSE(Contains(BarCodeReadType::AllSupportedTypes, ToReadTypeFlag(BarCodeType::MicroQR)));
  EXPECT_THROW(ToReadTypeFlag(BarCodeType::EAN128), Exception);
  EXPECT_THROW(ToReadTypeFlag(BarCodeType::SingaporePost4State), Exception);
  EXPECT_EQ(NameOf(BarCodeReadType::Code128), "Code128");
}

TEST(Types, StandInThePublicHeader) {
  std::stringstream file;
  // The path is relative, so the test has to run from the root of the source tree.
  file << std::ifstream("include/korvo/korvo_barcode.h").rdbuf();
  const std::string header = file.str();
  for (auto type = BarCodeType::Codabar; !NameOf(type).empty(); type = Next(type)) {
    // The comma ends the number; without it a search for 1 would also be met by 12.
    const std::string number = " = " + std::to_string(static_cast<int64_t>(type)) + ",";
    EXPECT_NE(header.find(number), std::string::npos)
        << "The header lacks " << NameOf(type) << number;
  }
  // Bit 63 is the sign of int64_t and is left out. A bit must have a name exactly when the header
  // defines it.
  for (int bit = 0; bit < 63; ++bit) {
    const std::string_view name = NameOf(static_cast<BarCodeReadType>(int64_t{1} << bit));
    const std::string value = " (INT64_C(1) << " + std::to_string(bit) + ")";
    EXPECT_EQ(header.find(value) == std::string::npos, name.empty())
        << "The header lacks " << name << value;
  }
}

}  // namespace
}  // namespace korvo
