#include <gmock/gmock.h>

#include "tests/interface/caller.h"
#include "tests/support/zint_peer.h"

namespace korvo {
namespace {

using testing::HasSubstr;

TEST(BarcodeScanner, TellsWhatItCannotScan) {
  Error error;
  EXPECT_EQ(BarcodeScanner_ScanOne("no such file", error), nullptr);
  EXPECT_THAT(error.Text(), HasSubstr("no such file"));
  EXPECT_EQ(BarcodeScanner_ScanF(nullptr, error).count, 0);
  EXPECT_NE(error.Text(), "none");
  EXPECT_EQ(BarcodeScanner_ScanS(0, error).count, 0);
  EXPECT_EQ(error.Text(), "Arg_NullReferenceException");
  EXPECT_EQ(BarcodeScanner_ScanS(Size_Create(error), error).count, 0);
  EXPECT_EQ(error.Text(), "Arg_InvalidCastException");

  const KorvoHandle text = Korvo_CreateStream(reinterpret_cast<const uint8_t*>("no image"), 8);
  EXPECT_EQ(BarcodeScanner_ScanOneS(text, error), nullptr);
  EXPECT_NE(error.Text(), "none");

  // The type is refused before the file is looked for. Only ScanInfo takes 0 for all.
  for (const int32_t type : {0, int32_t{KORVO_EAN128}, int32_t{KORVO_SINGAPORE_POST_4_STATE}, 41}) {
    EXPECT_EQ(BarcodeScanner_ScanFBI("no such file", type, 1, error).count, 0);
    EXPECT_THAT(error.Text(), testing::Not(HasSubstr("no such file"))) << type;
  }
  EXPECT_EQ(BarcodeScanner_ScanInfoFB("no such file", 0, error).count, 0);
  EXPECT_THAT(error.Text(), HasSubstr("no such file"));
}

TEST(BarcodeScanner, ReadsMetafiles) {
  constexpr int kCode39 = 8, kEan13 = 13, kCode128 = 20, kPdf417 = 55, kQr = 58, kDataMatrix = 71;
  Error error;
  for (const int symbology : {kCode39, kEan13, kCode128, kPdf417, kQr, kDataMatrix}) {
    const std::string text = "401234567890";
    const auto file = peers::ZintEmf({.symbology = symbology}, text);
    const auto size = static_cast<int32_t>(file.size());
    EXPECT_EQ(Taken(BarcodeScanner_ScanOneS(Korvo_CreateStream(file.data(), size), error)), text);
  }
  EXPECT_EQ(error.Text(), "none");
}

}  // namespace
}  // namespace korvo
