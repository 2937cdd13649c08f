#include "symbology/types.h"

#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo {
namespace {

TEST(Types, EveryTypeMapsToItsFlagAndBack) {
  for (int64_t value = 1; value <= 40; ++value) {
    const auto type = static_cast<BarCodeType>(value);
    EXPECT_EQ(FromSymbologyFlag(ToSymbologyFlag(type)), type);
  }
  for (int64_t value : {int64_t{0}, int64_t{41}, int64_t{-1}, int64_t{0x100000009}}) {
    const auto type = static_cast<BarCodeType>(value);
    EXPECT_EQ(ToSymbologyFlag(type), SymbologyType::Codabar);
    EXPECT_THROW(ToReadTypeFlag(type), Exception);
  }
  EXPECT_EQ(FromSymbologyFlag(SymbologyType::GS1Code128), BarCodeType::Codabar);
}

TEST(Types, ReadFlagsHaveBitsOfTheirOwn) {
  EXPECT_EQ(static_cast<int64_t>(ToReadTypeFlag(BarCodeType::Code25)), 1 << 16);
  EXPECT_EQ(static_cast<int64_t>(ToSymbologyFlag(BarCodeType::Code25)), 1 << 18);
  EXPECT_FALSE(Contains(BarCodeReadType::AllSupportedTypes, ToReadTypeFlag(BarCodeType::MicroQR)));
  EXPECT_THROW(ToReadTypeFlag(BarCodeType::EAN128), Exception);
  EXPECT_THROW(ToReadTypeFlag(BarCodeType::SingaporePost4State), Exception);
  EXPECT_EQ(NameOf(BarCodeReadType::Code128), "Code128");
}

}  // namespace
}  // namespace korvo
