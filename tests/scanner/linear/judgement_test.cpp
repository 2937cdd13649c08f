#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "scanner/barcode_scanner.h"
#include "tests/support/pages.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

// Texts that no check character proves are told wherever their bars stand, and only where the
// picture shows whole symbols.
namespace korvo::scanner {
namespace {

using enum BarCodeReadType;
using peers::GrayPicture;

const struct {
  int zint;
  BarCodeReadType type;
  const char *drawn, *read;
} kUnproved[] = {
    {1, Code11, "31415926", "31415926"},
    {2, Matrix2of5, "31415926", "31415926"},
    {3, Interleaved2of5, "31415926", "31415926"},
    {7, Standard2of5, "31415926", "31415926"},
    {8, Code39Standard, "KORVO39", "KORVO39"},
    {18, Codabar, "A31415926B", "31415926"},
    {47, MSI, "31415926", "31415926"},
};

void Fill(GrayPicture& page, int x, int y, int width, int height, uint8_t shade) {
  peers::Paste(page, GrayPicture(width, height, shade), x, y);
}

std::string Told(const GrayPicture& page, BarCodeReadType asked) {
  std::string texts;
  for (const DecodeResult& result : ScanPicture(page, asked)) {
    // Code 11 has one check character or two.
    texts += ToUtf8(result.Text() + result.checkText).substr(0, 8) + " ";
  }
  return texts;
}

// Places are counted from the first bar, whose quiet zone is 10 modules of 3 pixels wide.
constexpr int kMargin = 100, kQuietZone = 30, kHeight = 90;

struct Page {
  GrayPicture picture;
  int width;  // of the bars
};

Page Put(int zint, const char* text) {
  const auto symbol = peers::DrawZint({.symbology = zint, .height = 30}, text, 3);
  Page page{GrayPicture(symbol.width - 2 * kQuietZone + 2 * kMargin, kHeight + 2 * kMargin),
            symbol.width - 2 * kQuietZone};
  peers::Paste(page.picture, symbol, kMargin - kQuietZone, kMargin - kQuietZone);
  return page;
}

TEST(Judgement, LetsLinesStandAroundSymbols) {
  for (const auto& symbol : kUnproved) {
    const auto expect = [&](const char* what, const GrayPicture& page) {
      const std::string text = symbol.read + std::string(" ");
      EXPECT_EQ(Told(page, AllSupportedTypes), text) << NameOf(symbol.type) << " " << what;
      EXPECT_EQ(Told(page, symbol.type), text)
          << "asked for " << NameOf(symbol.type) << " " << what;
    };
    const Page plain = Put(symbol.zint, symbol.drawn);
    const int behind = kMargin + plain.width + kQuietZone;
    GrayPicture page = plain.picture;
    Fill(page, behind, kMargin, 3, kHeight, 0);
    expect("beside a line as high as the bars", page);
    page = plain.picture;
    for (const int x : {0, 9}) Fill(page, behind + x, kMargin + 2, 3, kHeight, 0);
    expect("beside letters hardly lower than the bars", page);
    page = plain.picture;
    Fill(page, 60, 90, behind - 60, 3, 0);
    Fill(page, 60, 197, behind - 60, 3, 0);
    Fill(page, 60, 90, 3, 110, 0);
    Fill(page, behind, 90, 3, 110, 0);
    expect("in a frame", page);
    page = plain.picture;
    for (int x = 0; x < page.width; x += 50) Fill(page, x, 0, 2, page.height, 0);
    Fill(page, kMargin - kQuietZone, 0, plain.width + 2 * kQuietZone, page.height, 255);
    peers::Paste(page, plain.picture, 0, 0);
    expect("cut out of a table", page);
    page = plain.picture;
    for (int y = 0; y < page.height; ++y) {
      uint8_t& pixel = page.At(kMargin + plain.width / 2, y);
      pixel = std::min<uint8_t>(pixel, 150);
    }
    expect("under dust on a scanner", page);
  }
}

// As many digits with the right check digit are no part of a longer symbol.
TEST(Judgement, TellsItf14CutOutAtItsBars) {
  for (const int margin : {0, 2, 12}) {
    const auto symbol = peers::DrawZint({.symbology = 3, .height = 40}, "15400141288763", 3, 0);
    GrayPicture page(symbol.width + 2 * margin, symbol.height);
    peers::Paste(page, symbol, margin, 0);
    for (const auto asked : {AllSupportedTypes, ITF14}) {
      EXPECT_EQ(Told(page, asked), "15400141 ") << margin;
    }
  }
}

// Their bars are a Pharmacode's, too, but for the width of its spaces.
TEST(Judgement, TellsShortSymbolsThatAreAskedForAlone) {
  const struct {
    int zint;
    BarCodeReadType asked;
    const char* text;
  } cases[] = {{7, Standard2of5, "4"}, {7, Standard2of5, "49"}, {47, MSI, "2"}, {47, MSI, "11"}};
  for (const auto& [zint, asked, text] : cases) {
    for (const double scale : {1.0, 2.5, 3.0}) {
      const GrayPicture picture = peers::ResizeRounded(
          peers::DrawZint({.symbology = zint, .height = 40}, text, 1, 12), scale);
      EXPECT_EQ(Describe(ScanPicture(picture, asked)),
                std::string(NameOf(asked)) + " " + text + "|\n")
          << scale << " pixels a module";
    }
  }
}

// It shows its grid beside the bars, too, so that only few lines read them.
TEST(Judgement, TellsAPatchCodeOnADisplay) {
  EXPECT_EQ(BarcodeScanner::Scan(std::string("tests/scanner/data/patch-code-on-display.png")),
            std::vector<Text>{u"3"});
}

// White dots in small bars leave few lines that read them.
TEST(Judgement, TellsDitheredSymbols) {
  EXPECT_EQ(BarcodeScanner::Scan(std::string("tests/scanner/data/dithered-upce.png")),
            std::vector<Text>{u"1241504"});
  EXPECT_EQ(BarcodeScanner::Scan(std::string("tests/scanner/data/dithered-pharmacode.png")),
            std::vector<Text>{u"191"});
}

// Their bars often stand in line with its own, and are no strokes across them.
TEST(Judgement, LetsOtherSymbolsStandTwoPixelsAway) {
  for (const auto& symbol : kUnproved) {
    const auto above = peers::DrawZint({.symbology = symbol.zint, .height = 40}, symbol.drawn, 1);
    const auto below = peers::DrawZint({.symbology = 20, .height = 40}, "Korvo Barcode", 1);
    for (int aside = 0; aside < 12; ++aside) {
      GrayPicture page(std::max(above.width, below.width) + aside, 62);
      for (int y = 0; y < page.height; ++y) {
        const GrayPicture& label = y < 30 ? above : below;
        const int left = y < 30 ? aside : 0;
        if (y == 30 || y == 31) continue;
        for (int x = 0; x < label.width; ++x) page.At(left + x, y) = label.At(x, label.height / 2);
      }
      const std::string told = Told(page, AllSupportedTypes);
      EXPECT_NE(told.find(symbol.read), std::string::npos)
          << NameOf(symbol.type) << " " << aside << ": " << told;
    }
  }
}

TEST(Judgement, TellsNothingThatAStrokeOrALabelMayHaveChanged) {
  for (const auto& symbol : kUnproved) {
    const Page plain = Put(symbol.zint, symbol.drawn);
    for (int x = kMargin + 8; x < kMargin + plain.width; x += 11) {
      for (const auto& [width, shade] : {std::pair{3, 0}, {12, 190}}) {
        GrayPicture page = plain.picture;
        Fill(page, x, 40, width, kHeight + 120, shade);
        const std::string told = Told(page, AllSupportedTypes);
        EXPECT_TRUE(told.empty() || told == symbol.read + std::string(" "))
            << NameOf(symbol.type) << " with a stroke of " << shade << " at " << x << ": " << told;
      }
    }
  }
}

// What is still clear of a worn symbol may have a whole one's bars.
TEST(Judgement, TellsNothingOfBarsThatFade) {
  for (const auto& symbol : kUnproved) {
    const Page plain = Put(symbol.zint, symbol.drawn);
    for (const int clear : {98, 105}) {
      GrayPicture page = plain.picture;
      for (int y = 0; y < page.height; ++y) {
        for (int x = kMargin + clear; x < page.width; ++x) {
          const double ink = std::max(1 - (x - kMargin - clear) / 150.0, 0.0);
          page.At(x, y) = static_cast<uint8_t>(255 - ink * (255 - page.At(x, y)));
        }
      }
      const std::string told = Told(page, AllSupportedTypes);
      EXPECT_TRUE(told.empty() || told == symbol.read + std::string(" "))
          << NameOf(symbol.type) << " clear up to " << clear << ": " << told;
    }
  }
}

// Where every bar is as wide as it should be, a stroke has changed none.
TEST(Judgement, TellsWhatAStrokeAlongABarHasNotChanged) {
  for (const auto& [zint, type, drawn, read] : kUnproved) {
    if (type != Code39Standard && type != Interleaved2of5 && type != Codabar) continue;
    GrayPicture page = Put(zint, drawn).picture;
    int x = page.width / 2;
    while (page.At(x, kMargin + 20) > 0) ++x;
    while (page.At(x - 1, kMargin + 20) == 0) --x;
    Fill(page, x, 40, 3, kHeight + 120, 0);
    const GrayPicture photograph = peers::AddNoise(peers::Blur(page, 0.7), 4, 1);
    EXPECT_EQ(Told(photograph, AllSupportedTypes), read + std::string(" ")) << NameOf(type);
  }
}

// It may make a wide bar of a narrow one and the space beside it.
TEST(Judgement, TellsNothingElseUnderDust) {
  const auto symbol = peers::DrawZint({.symbology = 47, .height = 30}, "3213441", 2);
  for (int x = 20; x < symbol.width - 20; ++x) {
    GrayPicture page = symbol;
    for (int y = 0; y < page.height; ++y) page.At(x, y) = std::min<uint8_t>(page.At(x, y), 125);
    const std::string told = Told(page, AllSupportedTypes);
    EXPECT_TRUE(told.empty() || told == "3213441 ") << x << ": " << told;
  }
}

// A printer left out some lines of a stacked symbol: what is left of its squares looks like bars.
TEST(Judgement, TellsNothingOfTornSquares) {
  const std::string text = "worn, but not out";
  const struct {
    double share;
    uint32_t seed;
    BarCodeReadType asked;
  } cases[] = {{0.4, 1, AllSupportedTypes},   {0.4, 73, AllSupportedTypes},
               {0.3, 139, AllSupportedTypes}, {0.4, 383, AllSupportedTypes},
               {0.4, 515, AllSupportedTypes}, {0.3, 40, Pharmacode}};
  for (const auto& c : cases) {
    const GrayPicture symbol = peers::DrawZint({.symbology = 84}, text, 3);
    const std::string told = Told(peers::DropRows(symbol, c.share, c.seed), c.asked);
    EXPECT_TRUE(told.empty() || told == text.substr(0, 8) + " ") << c.seed << " " << told;
  }
}

// Some lines across a hatched page read as the same character all along.
TEST(Judgement, TellsNothingOfHatching) {
  for (const int pitch : {3, 5, 8}) {
    EXPECT_EQ(Told(peers::HatchingPage(585, 459, pitch), AllSupportedTypes), "") << pitch;
  }
}

// Its rows cross each wide bar like stripes, which lines along the bar read as one digit.
TEST(Judgement, TellsNothingOfTheRowsOfANeedlePrinter) {
  EXPECT_EQ(BarcodeScanner::Scan(std::string("tests/scanner/data/rows-of-needles.png")),
            std::vector<Text>{u"979069018808"});
  // Three columns of dots make a bar here.
  EXPECT_EQ(BarcodeScanner::Scan(std::string("tests/scanner/data/dotted-postal-code.png")),
            std::vector<Text>());
}

// White dots make a 3 of its 7 in two lines, and something else in others.
TEST(Judgement, TellsNothingThatMoreLinesReadOtherwise) {
  EXPECT_EQ(BarcodeScanner::Scan(std::string("tests/scanner/data/dithered-msi.png")),
            std::vector<Text>());
}

// Each grey of a smooth letter may be a bar that is narrower than a pixel.
TEST(Judgement, TellsNothingOfTheGreysOfLetters) {
  EXPECT_EQ(BarcodeScanner::Scan(std::string("tests/scanner/data/letters.png")),
            std::vector<Text>());
  EXPECT_EQ(BarcodeScanner::Scan({"tests/scanner/data/small-letters.png", Codabar}),
            std::vector<Text>());
}

// A line at its lower end also crosses the bars of the next symbol.
TEST(Judgement, TellsASymbolOnceThatStandsCloseToAnother) {
  EXPECT_EQ(BarcodeScanner::Scan({"tests/scanner/data/cut-off-upce.png", UPCE}),
            std::vector<Text>{u"0303735"});
}

// The picture ends aslant across its bars, and the left half alone has the patterns of a UPC-E.
TEST(Judgement, TellsNothingOfHalfAnEan13) {
  EXPECT_EQ(BarcodeScanner::Scan(std::string("tests/scanner/data/cut-off-ean13.png")),
            std::vector<Text>());
}

}  // namespace
}  // namespace korvo::scanner
