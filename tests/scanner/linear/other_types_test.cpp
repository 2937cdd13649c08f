/*
 * Scans pictures for one type at a time and compares the results with the expected text. The first
 * test asks for types other than the one in the picture and expects nothing; the second asks for
 * the drawn type itself, in symbols of only one or two digits. So they hold the readers from both
 * sides: accepting too much fails the first, refusing too much the second.
 */
#include "scanner/linear/other_types.h"

#include <gtest/gtest.h>

#include <string>

#include "common/text.h"
#include "scanner/barcode_scanner.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

// Whoever asks for one type alone is not told the bars of others as such.
namespace korvo::scanner {
namespace {

using enum BarCodeReadType;
using peers::DrawZint, peers::GrayPicture;

TEST(OtherTypes, AreNotToldAsTheTypeThatIsAskedFor) {
  const struct {
    const char* what;
    GrayPicture picture;
    BarCodeReadType asked;
  } cases[] = {
      {"a Pharmacode whose bars are two digits", DrawZint({.symbology = 51}, "533", 1),
       Interleaved2of5},
      {"the same, told as Interleaved 2 of 5", DrawZint({.symbology = 51}, "533", 1),
       DeutschePostLeitcode},
      {"a Pharmacode with narrow and wide bars", DrawZint({.symbology = 51}, "3628", 3),
       Standard2of5},
      {"a part of ITF-14",
       peers::ResizeRounded(DrawZint({.symbology = 89, .height = 20}, "4018071652161", 1), 1.8),
       Code39Standard},
      {"a part of EAN-13 with the right check character",
       DrawZint({.symbology = 13, .height = 20}, "979088862474", 1.82), DatabarLimited},
      {"a part of EAN-13, leaning",
       peers::Turn(DrawZint({.symbology = 13, .height = 30}, "498842665362+62279", 3), 170), UPCE},
  };
  // Describe writes a line for each result, so an empty string means that there was none, not that
  // one had no text.
  for (const auto& [what, picture, asked] : cases) {
    EXPECT_EQ(Describe(ScanPicture(picture, asked)), "") << what;
  }
  // Rows of a stack.
  EXPECT_EQ(BarcodeScanner::Scan({"tests/scanner/data/code-16k.png", Matrix2of5}),
            std::vector<Text>());
}

// Their bars are a Pharmacode's, too, but for the width of its spaces.
TEST(OtherTypes, LeaveShortSymbolsToTheirs) {
  const struct {
    int zint;
    BarCodeReadType asked;
    const char* text;
  } cases[] = {{7, Standard2of5, "4"}, {7, Standard2of5, "49"}, {47, MSI, "2"}, {47, MSI, "11"}};
  for (const auto& [zint, asked, text] : cases) {
    // At 2.5 pixels a module, edges can't all fall between pixels: three modules take 7.5.
    for (const double scale : {1.0, 2.5, 3.0}) {
      const GrayPicture picture =
          peers::ResizeRounded(DrawZint({.symbology = zint, .height = 40}, text, 1, 12), scale);
      // Nothing may follow the "|", behind which check characters go: were the 9 of "49" taken for
      // one, this would read "4|9".
      EXPECT_EQ(Describe(ScanPicture(picture, asked)),
                std::string(NameOf(asked)) + " " + text + "|\n")
          << scale << " pixels a module";
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
