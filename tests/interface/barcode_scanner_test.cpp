/*
 * Feeds the exported scan functions with missing files, wrong handles, bytes that are no readable
 * picture, and finally real metafiles. Failures show in two places: an empty result and a text in
 * the error slot. Reading that text empties the slot, so each check sees only what was reported
 * since the one before.
 */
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

  // The length 8 leaves out the terminating zero of the literal.
  const KorvoHandle text = Korvo_CreateStream(reinterpret_cast<const uint8_t*>("no image"), 8);
  EXPECT_EQ(BarcodeScanner_ScanOneS(text, error), nullptr);
  EXPECT_NE(error.Text(), "none");

  // The type is refused before the file is looked for. 0 stands for all.
  for (const int32_t type : {int32_t{KORVO_EAN128}, int32_t{KORVO_SINGAPORE_POST_4_STATE}, 1000}) {
    EXPECT_EQ(BarcodeScanner_ScanFBI("no such file", type, 1, error).count, 0);
    EXPECT_THAT(error.Text(), testing::Not(HasSubstr("no such file"))) << type;
  }
  BarcodeScanner_Scan("no such file", KORVO_EAN128, error);
  EXPECT_THAT(error.Text(), HasSubstr("all types"));
  // Both functions share one signature, so a single loop can show that type 0 gets as far as
  // looking for the file.
  for (const auto scan : {BarcodeScanner_Scan, BarcodeScanner_ScanInfoFB}) {
    EXPECT_EQ(scan("no such file", 0, error).count, 0);
    EXPECT_THAT(error.Text(), HasSubstr("no such file"));
  }
}

TEST(BarcodeScanner, NamesWhatIsNoPictureToRead) {
  // Views with explicit lengths keep the zero bytes, at which a plain literal would end. The HEIF
  // literal is split because \x18 would otherwise take the f of ftyp as another hex digit.
  const struct {
    std::string_view file, name;
  } cases[] = {
      {"", "it is empty"},
      {"ab", "no image"},
      {"<?xml version=\"1.0\"?><svg width=\"5\" height=\"5\"></svg>", "SVG"},
      {std::string_view("RIFF\x10\0\0\0WEBPVP8 ", 16), "WebP"},
      {std::string_view("\0\0\0\x18"
                        "ftypheic",
                        12),
       "HEIF"},
      {std::string_view("\0\0\0\xCjP  \r\n\x87\n", 12), "JPEG 2000"},
      {"P5 1 1 255 x", "PNM"},
      {"%PDF-1.4", "PDF"},
      {"only words", "unknown"},
  };
  for (const auto& [file, name] : cases) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(file.data());
    const KorvoHandle stream = Korvo_CreateStream(bytes, static_cast<int32_t>(file.size()));
    Error error;
    EXPECT_EQ(BarcodeScanner_ScanOneS(stream, error), nullptr);
    EXPECT_THAT(error.Text(), HasSubstr(std::string(name)));
  }
}

TEST(BarcodeScanner, ReadsMetafiles) {
  constexpr int kCode39 = 8, kEan13 = 13, kCode128 = 20, kPdf417 = 55, kQr = 58, kDataMatrix = 71;
  Error error;
  for (const int symbology : {kCode39, kEan13, kCode128, kPdf417, kQr, kDataMatrix}) {
    // Twelve digits are what EAN-13 encodes before its check digit, which would be 1 here, as the
    // weighted sum is 89. The expected text has no thirteenth digit.
    const std::string text = "401234567890";
    const auto file = peers::ZintEmf({.symbology = symbology}, text);
    const auto size = static_cast<int32_t>(file.size());
    EXPECT_EQ(Taken(BarcodeScanner_ScanOneS(Korvo_CreateStream(file.data(), size), error)), text);
  }
  // One check after the loop is enough, since nothing empties the slot in between.
  EXPECT_EQ(error.Text(), "none");
}

}  // namespace
}  // namespace korvo
