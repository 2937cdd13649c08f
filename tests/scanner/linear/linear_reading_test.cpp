/*
 * Draws symbols with known texts, wears them by blur, noise, tilt, shadow or dust, and checks that
 * scanning still finds them. Most tests go through Read, which searches a whole picture and turns
 * the results into lines of type and text for one comparison. The last ones go lower: they lay a
 * single scan line through the middle of a picture and ask it whether it sees stripes or bars, or
 * hand it to one reader.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "scanner/barcode_scanner.h"
#include "scanner/context/scan_context.h"
#include "scanner/linear/matching/linear_scan_engine.h"
#include "scanner/linear/matching/region_scan_line.h"
#include "scanner/linear/readers/codabar_reader.h"
#include "scanner/linear/readers/code128_reader.h"
#include "scanner/linear/readers/code39_readers.h"
#include "scanner/linear/readers/ean13_reader.h"
#include "tests/support/pages.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

// One line for each result, so that a missing, doubled or additional symbol fails the comparison
// as a wrong text does. Nothing found gives an empty string.
std::string Read(const GrayPicture& picture, BarCodeReadType types) {
  std::string found;
  for (const DecodeResult& result : ReadPicture(picture, types)) {
    found += std::string(NameOf(result.readType)) + " " + ToUtf8(result.Text()) + "\n";
  }
  return found;
}

TEST(LinearReading, ReadsCode128AndEan13) {
  // Zint numbers its symbologies: 20 is Code128 and 13 is EAN13. The last argument is the width of
  // a module in pixels.
  const auto code128 = peers::DrawZint({.symbology = 20}, "Hello 123456", 2.5);
  const auto ean13 = peers::DrawZint({.symbology = 13}, "4006381333931", 1.7);
  EXPECT_EQ(Read(code128, BarCodeReadType::Code128), "Code128 Hello 123456\n");
  EXPECT_EQ(Read(peers::Turn(code128, 180), BarCodeReadType::Code128), "Code128 Hello 123456\n");
  // The result leaves out the check digit: of 4006381333931 the first twelve digits remain.
  EXPECT_EQ(Read(ean13, BarCodeReadType::AllSupportedTypes), "EAN13 400638133393\n");
}

// Backwards it is a symbol, too, but for its start pattern.
TEST(LinearReading, ReadsTinySymbolsForwards) {
  const auto drawn = peers::DrawZint({.symbology = 4, .height = 40}, "6330217", 1.2);
  EXPECT_EQ(Read(drawn, BarCodeReadType::IATA2of5), "IATA2of5 633021\n");
}

// Between pixels, narrow bars turn grey.
TEST(LinearReading, ReadsTinySymbolsWhereverTheirBarsFall) {
  for (const std::string text : {"4228599012259", "3118711129006", "6487898504409"}) {
    // At 1.03 pixels each module starts 0.03 pixels further into its pixel than the one before.
    // Over the 95 modules of an EAN13 that adds up to 2.85 pixels, so edges fall everywhere within
    // a pixel.
    const auto drawn = peers::DrawZint({.symbology = 13, .height = 40}, text, 1.03);
    EXPECT_EQ(Read(drawn, BarCodeReadType::AllSupportedTypes),
              "EAN13 " + text.substr(0, 12) + "\n");
  }
}

// However few pixels its modules have, and whatever dust a scanner drew into its quiet zones.
TEST(LinearReading, ReadsWhateverAComputerDrew) {
  const struct {
    int symbology;
    const char *text, *found;
    BarCodeReadType type = BarCodeReadType::AllSupportedTypes;
  } symbols[] = {{3, "31415926", "Interleaved2of5 31415926\n"},
                 {8, "KORVO-39", "Code39Standard KORVO-39\n", BarCodeReadType::Code39Standard},
                 {18, "A31415926B", "Codabar 31415926\n"},
                 {20, "Korvo-4711", "Code128 Korvo-4711\n"},
                 {25, "WRMGO", "Code93Standard WRMGO\n"},
                 {47, "34127734906", "MSI 34127734906\n"}};
  for (const auto& [symbology, text, found, type] : symbols) {
    for (const double module : {1.03, 1.11, 1.2, 1.8, 2.64}) {
      auto drawn = peers::DrawZint({.symbology = symbology, .height = 40}, text, module);
      EXPECT_EQ(Read(drawn, type), found) << module;
      // Eight modules from the left edge: a dark column at about pixel 8 for modules of 1.03 and
      // about 21 for 2.64. It runs over the full height, so no scan line can pass above or below
      // it.
      const int dust = ToInt(8 * module);
      for (int y = 0; y < drawn.height; ++y) drawn.At(dust, y) = 90;
      EXPECT_EQ(Read(drawn, type), found) << module << " with dust";
    }
  }
}

// What touches all bars above and below, as on cartons, is no part of them.
TEST(LinearReading, TellsBarsFromTheFrameThatHoldsThem) {
  constexpr int kFrame = 4, kBars = 16, kRoom = 12;
  const auto drawn = peers::DrawZint({.symbology = 3, .height = 40}, "10798944592923", 1);
  // The frame is black (0) and four pixels thick on all sides. Pasted directly against the bars,
  // it leaves no white above or below them.
  GrayPicture bars(drawn.width, kBars), frame(drawn.width + 2 * kFrame, kBars + 2 * kFrame, 0);
  // The negative offset puts the middle row of the drawing on top, so the 16 rows taken are bars
  // over their full height.
  peers::Paste(bars, drawn, 0, -drawn.height / 2);
  peers::Paste(frame, bars, kFrame, kFrame);
  GrayPicture page(frame.width + 2 * kRoom, frame.height + 2 * kRoom);
  peers::Paste(page, frame, kRoom, kRoom);
  const auto results = ReadPicture(page, BarCodeReadType::Interleaved2of5);
  ASSERT_EQ(results.size(), 1);
  EXPECT_EQ(results[0].Text(), u"10798944592923");
  // The bars run from 16 to 32 and the frame from 12 to 36. With a tolerance of 1, corners that
  // take in the frame fail.
  EXPECT_NEAR(results[0].points[0].y, kRoom + kFrame, 1);
  EXPECT_NEAR(results[0].points[3].y, kRoom + kFrame + kBars, 1);
}

// Their bars and spaces are so wide that some are wider than the symbol is high.
TEST(LinearReading, ReadsLowSymbolsOfWideBars) {
  // An EAN13 has bars and spaces up to four modules wide: at 16 pixels each, 64 pixels against a
  // height of 24.
  const struct {
    int symbology;
    const char* text;
    double module;
    int height;
    const char* found;
  } symbols[] = {{13, "9523018328122", 8, 56, "EAN13 952301832812\n"},
                 {13, "9523018328122", 16, 24, "EAN13 952301832812\n"},
                 {29, "5891739666022", 5.3, 27, "DatabarOmniDirectional (01)5891739666022\n"},
                 {20, "Korvo-4711", 11, 32, "Code128 Korvo-4711\n"},
                 {8, "KORVO47", 16, 32, "Code39Standard KORVO47\n"}};
  // An ordinary symbol on the same page must be found as well, and listed after the low one above
  // it.
  const auto other = peers::DrawZint({.symbology = 20, .height = 30}, "other", 2);
  for (const auto& [symbology, text, module, height, found] : symbols) {
    const auto drawn = peers::DrawZint({.symbology = symbology, .height = 40}, text, module);
    GrayPicture low(drawn.width, height), page(drawn.width, 300);
    peers::Paste(low, drawn, 0, -drawn.height / 2);
    peers::Paste(page, low, 0, 40);
    peers::Paste(page, other, 0, 180);
    EXPECT_EQ(Read(page, BarCodeReadType::AllSupportedTypes),
              found + std::string("Code128 other\n"))
        << module << " x " << height;
  }
}

TEST(LinearReading, ReadsWhereAShadowFalls) {
  const auto drawn = peers::DrawZint({.symbology = 20, .height = 40}, "Korvo-4711", 2.5);
  for (const double degrees : {0, 30, 100, 170, 180, 260, 320}) {
    EXPECT_EQ(Read(peers::CastShadow(drawn, 0.35, degrees), BarCodeReadType::Code128),
              "Code128 Korvo-4711\n")
        << degrees;
  }
}

// Narrow bars at the dark end have less contrast than the light loses along the quiet zone.
TEST(LinearReading, ReadsWhereTheLightFades) {
  const struct {
    int symbology;
    BarCodeReadType type;
    const char* found;
  } symbols[] = {{8, BarCodeReadType::Code39Standard, "Code39Standard 34127734906\n"},
                 {20, BarCodeReadType::Code128, "Code128 34127734906\n"},
                 {47, BarCodeReadType::MSI, "MSI 34127734906\n"}};
  for (const auto& [symbology, type, found] : symbols) {
    const auto drawn = peers::DrawZint({.symbology = symbology, .height = 40}, "34127734906", 2.3);
    // Noise comes last; added earlier, it would be smoothed by the blur and weakened with the
    // light.
    const auto faded = peers::AddNoise(peers::Shade(peers::Blur(drawn, 1), 0.15), 4, 1);
    EXPECT_EQ(Read(faded, type), found);
  }
}

// They leave light slits down the bars.
// Nearly black bars of a page in black and white, whose greys became dots.
TEST(LinearReading, ReadsBarsWithAFewWhiteDots) {
  // The path is relative, so the test has to run from the directory that holds tests.
  EXPECT_EQ(BarcodeScanner::Scan(std::string("tests/scanner/data/white-dots.png")),
            (std::vector<Text>{u"11939677351", u"25621800342"}));
}

// The line of a table beside them is longer than all bars together.
TEST(LinearReading, ReadsLowBarsBesideALine) {
  const struct {
    double module, degrees;
    int height;
  } symbols[] = {{2.3, 3, 13}, {2, 87, 13}, {1.8, 33, 11}, {1.8, 57, 13}};
  for (const auto& [module, degrees, height] : symbols) {
    const auto drawn = peers::DrawZint({.symbology = 47, .height = 40}, "3766033198", module);
    GrayPicture bars(drawn.width, height), page(drawn.width + 100, 220);
    peers::Paste(bars, drawn, 0, -drawn.height / 2);
    peers::Paste(page, bars, 50, 100);
    // The line spans the page, 100 pixels more than the drawing. It starts three rows below the
    // bars: with 13 rows from 100 on, rows 113 to 115 stay white and the line takes 116 and 117.
    peers::Paste(page, GrayPicture(page.width, 2, 0), 0, 103 + height);
    const auto seen = peers::AddNoise(peers::Blur(peers::Turn(page, degrees), 0.6), 4, 1);
    EXPECT_EQ(Read(seen, BarCodeReadType::AllSupportedTypes), "MSI 3766033198\n") << degrees;
  }
}

// A few lines across them are too noisy.
TEST(LinearReading, ReadsFineBarsByAllLinesAcrossThem) {
  const struct { double module, degrees; } symbols[] = {{1.6, 41}, {1.6, 60}, {1.8, 41}, {2, 7}};
  for (const auto& [module, degrees] : symbols) {
    const auto drawn = peers::DrawZint({.symbology = 20, .height = 40}, "Korvo-4711", module);
    GrayPicture bars(drawn.width, 20), page(drawn.width + 60, 90);
    peers::Paste(bars, drawn, 0, -drawn.height / 2);
    peers::Paste(page, bars, 30, 40);
    // Black and white become 40 and 190, which leaves 150 grey levels of contrast instead of 255
    // to stand out from the noise.
    const auto turned = peers::Turn(peers::Recolor(page, 40, 190), degrees);
    EXPECT_EQ(Read(peers::AddNoise(peers::Blur(turned, 0.7), 9, 1), BarCodeReadType::Code128),
              "Code128 Korvo-4711\n")
        << module << " " << degrees;
  }
}

TEST(LinearReading, ReadsWhatPrintersWithDeadDotsPrint) {
  for (uint32_t seed = 1; seed <= 20; ++seed) {
    const auto label = peers::DrawZint({.symbology = 20, .height = 40}, "Korvo-4711", 2.5);
    const auto tag = peers::DrawZint({.symbology = 13, .height = 40}, "4006381333931", 2.5);
    EXPECT_EQ(Read(peers::DropColumns(label, 0.02, seed), BarCodeReadType::Code128),
              "Code128 Korvo-4711\n");
    EXPECT_EQ(Read(peers::DropColumns(tag, 0.02, seed), BarCodeReadType::EAN13),
              "EAN13 400638133393\n");
  }
}

// Telephones sharpen: fat bars get dark edges and a light middle.
TEST(LinearReading, ReadsFatBarsWithLightMiddles) {
  const auto drawn = peers::DrawZint({.symbology = 3, .height = 20}, "0984922000000127834705", 3);
  auto fat = drawn;
  for (int y = 0; y < drawn.height; ++y) {
    // Starts at 1 because each pixel is compared with its left neighbour in the unchanged drawing.
    for (int x = 1; x < drawn.width; ++x) {
      const int both = drawn.At(x - 1, y) + drawn.At(x, y);
      // 510 is white beside white and becomes 120, 0 is black beside black and becomes 35, and an
      // edge becomes 2. Black columns 10 to 12 thus turn into 2, 35, 35 and, at 13, another 2: the
      // middle is lighter than the edges and the bar one pixel wider.
      fat.At(x, y) = both == 510 ? 120 : both == 0 ? 35 : 2;
    }
  }
  EXPECT_EQ(Read(fat, BarCodeReadType::Interleaved2of5),
            "Interleaved2of5 0984922000000127834705\n");
}

// Blur makes narrow bars as wide as wide ones: only their grey tells them apart.
TEST(LinearReading, ReadsThinBars) {
  const struct {
    int symbology;
    const char *text, *found;
  } symbols[] = {{3, "31415926", "Interleaved2of5 31415926\n"},
                 {8, "KORVO-39", "Code39Standard KORVO-39\n"},
                 {18, "A31415926B", "Codabar 31415926\n"}};
  constexpr int kModule = 10, kLost = 6;
  for (const auto& [symbology, text, found] : symbols) {
    const auto drawn = peers::DrawZint({.symbology = symbology, .height = 40}, text, kModule);
    auto thin = drawn;
    for (int y = 0; y < drawn.height; ++y) {
      for (int x = kLost; x < drawn.width; ++x) {
        // The larger value is the lighter one: a pixel stays black only if the one six to the left
        // is black, too. Each bar loses its left six columns, and a narrow one shrinks from 10
        // pixels to 4.
        thin.At(x, y) = std::max(drawn.At(x, y), drawn.At(x - kLost, y));
      }
    }
    // A narrow bar is now 4 x 0.18 = 0.72 pixels wide, while a whole module has 1.8. Blur comes
    // after shrinking, so its 0.6 counts in final pixels.
    const auto seen = peers::Blur(peers::Resize(thin, 0.18), 0.6);
    EXPECT_EQ(Read(seen, BarCodeReadType::AllSupportedTypes), found);
  }
}

// Old scanners and faxes.
TEST(LinearReading, ReadsThroughDust) {
  const struct {
    peers::ZintSettings settings;
    const char *text, *found;
  } symbols[] = {{{.symbology = 20, .height = 30}, "Korvo-4711", "Code128 Korvo-4711\n"},
                 {{.symbology = 13, .height = 30}, "4006381333931", "EAN13 400638133393\n"},
                 {{.symbology = 8, .height = 30}, "KORVO-39", "Code39Standard KORVO-39\n"},
                 {{.symbology = 3, .height = 30}, "31415926", "Interleaved2of5 31415926\n"},
                 {{.symbology = 47, .height = 30}, "31415926", "MSI 31415926\n"}};
  // One generator serves all symbols, so the dust of each depends on the ones before it. Adding or
  // moving a row changes the dust of those behind it.
  std::mt19937 random(4);
  for (const auto& [settings, text, found] : symbols) {
    auto dusty = peers::DrawZint(settings, text, 3);
    for (uint8_t& pixel : dusty.pixels) {
      // About four of a hundred pixels are hit, half of them black and half white, so dust makes
      // specks between the bars and holes within them.
      if (random() % 100 < 4) pixel = random() % 2 ? 0 : 255;
    }
    const auto type = settings.symbology == 8 ? BarCodeReadType::Code39Standard
                                              : BarCodeReadType::AllSupportedTypes;
    EXPECT_EQ(Read(dusty, type), found);
  }
}

// Blur makes an even grey of narrow bars, and may leave no white between the wide ones.
TEST(LinearReading, ReadsSymbolsWhoseNarrowBarsAreGrey) {
  const struct {
    int symbology;
    const char *text, *found;
    // Close to the module of 3.7 pixels used below; the rows with 3.7 or 4.1 blur by a full module
    // or more.
    double blur = 3.3;
  } symbols[] = {{2, "31415926", "Matrix2of5 31415926\n"},
                 {3, "31415926", "Interleaved2of5 31415926\n"},
                 {4, "31415927", "IATA2of5 3141592\n"},
                 {7, "31415926", "Standard2of5 31415926\n"},
                 {8, "KORVO-39", "Code39Standard KORVO-39\n"},
                 {13, "4006381333931", "EAN13 400638133393\n"},
                 {18, "A31415926B", "Codabar 31415926\n"},
                 {25, "KORVO-93", "Code93Standard KORVO-93\n"},
                 // More blurred than it seems at first.
                 {2, "867975091656", "Matrix2of5 867975091656\n"},
                 // White beside the grey middle.
                 {13, "4451403688375", "EAN13 445140368837\n"},
                 // Both ends tell how blurred the rest is.
                 {8, "KORVO-39", "Code39Standard KORVO-39\n", 3.7},
                 {13, "4006381333931", "EAN13 400638133393\n", 4.1},
                 {20, "Korvo-4711", "Code128 Korvo-4711\n", 4.1},
                 {25, "KORVO-93", "Code93Standard KORVO-93\n", 4.1}};
  for (const auto& [symbology, text, found, blur] : symbols) {
    const auto drawn = peers::DrawZint({.symbology = symbology, .height = 40}, text, 3.7);
    EXPECT_EQ(Read(peers::Blur(drawn, blur), BarCodeReadType::AllSupportedTypes), found);
  }
}

// The modules of the far end are a quarter smaller, and blur leaves no runs to measure.
TEST(LinearReading, ReadsBlurredSymbolsOnTiltedLabels) {
  const auto blurred = [](int symbology, const char* text, bool isLeftNear) {
    const auto drawn = peers::DrawZint({.symbology = symbology, .height = 40}, text, 3);
    const double width = drawn.width * 0.8, height = drawn.height * 0.8;
    // The far end runs from 0.07 to 0.93 of the height, so it is 0.86 times as high as the near
    // one. In perspective, modules shrink by the square of that, 0.74, which is the quarter named
    // above.
    const double left = isLeftNear ? 0 : 0.07 * height, right = isLeftNear ? 0.07 * height : 0;
    const auto tilted =
        peers::Tilt(drawn, static_cast<int>(width), static_cast<int>(height),
                    {{{0, left}, {width, right}, {width, height - right}, {0, height - left}}});
    return peers::AddNoise(peers::Blur(tilted, 1.3), 3, 1);
  };
  for (const bool isLeftNear : {false, true}) {
    EXPECT_EQ(Read(blurred(20, "Korvo-4711", isLeftNear), BarCodeReadType::Code128),
              "Code128 Korvo-4711\n");
    EXPECT_EQ(Read(blurred(13, "4006381333931", isLeftNear), BarCodeReadType::EAN13),
              "EAN13 400638133393\n");
  }
}

// Seen from below, bars lean to the left at one end and to the right at the other.
TEST(LinearReading, ReadsBlurredSymbolsWhoseBarsRunTogether) {
  const auto drawn = peers::DrawZint({.symbology = 20, .height = 40}, "Korvo-4711", 1.6);
  const double width = drawn.width, height = drawn.height;
  // The top is narrower by this much at either side. At 0.3 the outer bars move 0.3 pixels
  // sideways per row, one module of 1.6 pixels in about five rows, so rows added straight down
  // would blend neighbouring bars.
  for (const double in : {0.2 * height, 0.3 * height}) {
    const auto tilted = peers::Tilt(drawn, drawn.width, drawn.height,
                                    {{{in, 0}, {width - in, 0}, {width, height}, {0, height}}});
    EXPECT_EQ(Read(peers::AddNoise(peers::Blur(tilted, 0.8), 3, 1), BarCodeReadType::Code128),
              "Code128 Korvo-4711\n")
        << in;
  }
}

TEST(LinearReading, ReadsASymbolBesideOneThatIsEasierToRead) {
  const auto draw = [](const char* text, double module) {
    // Height counts in modules, so 100 / module makes both symbols 100 pixels high: 50 modules for
    // the easy one and about 91 for the hard one.
    return peers::DrawZint({.symbology = 20, .height = static_cast<float>(100 / module)}, text,
                           module);
  };
  const GrayPicture easy = draw("Korvo", 2), hard = draw("4711-0815", 1.1);
  GrayPicture page(easy.width + hard.width, easy.height);
  peers::Paste(page, easy, 0, 0);
  peers::Paste(page, hard, easy.width, 10);
  const std::string found = Read(page, BarCodeReadType::Code128);
  // Searches for each text by itself, because the order of the two is left open.
  EXPECT_NE(found.find("Korvo"), std::string::npos) << found;
  EXPECT_NE(found.find("4711-0815"), std::string::npos) << found;
}

// A line through the middle of a picture.
RegionScanLine LineAcross(const GrayPicture& picture, ScanContext& context) {
  // Half a pixel in from either side is the centre of the outermost column. The strip covers the
  // middle 40 percent of the height.
  const double left = 0.5, right = picture.width - 0.5, top = picture.height * 0.3,
               bottom = picture.height * 0.7;
  return {context,
          {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}},
          RegionScanLine::kClear,
          true};
}

// Nobody looks for blurred symbols in blinds or cloth, where that would take longest.
TEST(LinearReading, TellsStripesFromSymbols) {
  const auto isStriped = [](const GrayPicture& picture) {
    ScanContext context(GrayImage(picture.pixels, picture.width));
    return LineAcross(picture, context).IsStriped();
  };
  // The phase 0.9x - 0.00015x² grows by 0.9 - 0.0003x per pixel: a period of about 7 pixels at the
  // left end and, with 0.36, about 17 at the right end. Growth reaches zero only at 3000, beyond
  // the 1800 pixels drawn, so the stripes widen steadily.
  GrayPicture blinds(1800, 20);
  for (int y = 0; y < blinds.height; ++y) {
    // They seem narrower where they are farther away.
    for (int x = 0; x < blinds.width; ++x)
      blinds.At(x, y) = std::sin(x * (0.9 - 1.5e-4 * x)) > 0 ? 0 : 255;
  }
  EXPECT_TRUE(isStriped(blinds));
  // Eighty equal characters repeat one pattern over and over, much as stripes do, and must still
  // not count as such.
  const std::string text(80, '0');
  for (const int symbology : {3, 8, 20}) {
    const auto drawn = peers::DrawZint({.symbology = symbology, .height = 20}, text, 2);
    EXPECT_FALSE(isStriped(peers::Blur(drawn, 1))) << symbology;
  }
}

// So that no reader looks for symbols of many bars between letters.
TEST(LinearReading, TellsLettersFromBars) {
  const auto hasManyBars = [](const GrayPicture& picture) {
    ScanContext context(GrayImage(picture.pixels, picture.width));
    return LineAcross(picture, context).HasManyBars();
  };
  EXPECT_FALSE(hasManyBars(peers::TextPage(600, 60)));
  const GrayPicture symbol = peers::DrawZint({.symbology = 47, .height = 20}, "1", 1);
  EXPECT_TRUE(hasManyBars(symbol)) << "An MSI code of one digit is the shortest.";
  EXPECT_TRUE(hasManyBars(peers::AddNoise(symbol, 20, 1)));
}

// What one line through the middle of a blurred symbol tells.
template <typename Reader>
std::string ReadLine(const GrayPicture& picture, Reader read) {
  // Hands one line straight to one reader, so no other line can make up for a poor one. Only texts
  // are returned, not types.
  ScanContext context(GrayImage(picture.pixels, picture.width));
  RegionScanLine line = LineAcross(picture, context);
  std::string found;
  for (const DecodeResult& result : read(line)) found += ToUtf8(result.Text()) + "\n";
  return found;
}

TEST(LinearReading, ReadsWhatHasNoRunsToMeasure) {
  // The rows in turn: modules hardly wider than a pixel, small modules with noise, blur, blur with
  // some noise, and strong noise alone.
  const struct {
    double module, blur, noise;
  } pictures[] = {{1.03, 0, 0}, {1.2, 0, 10}, {2.3, 1.6, 0}, {3.7, 3, 3}, {2.3, 0, 40}};
  for (const auto& [module, blur, noise] : pictures) {
    SCOPED_TRACE(module);
    const auto worn = [&](int symbology, const char* text) {
      const auto drawn = peers::DrawZint({.symbology = symbology, .height = 40}, text, module);
      return peers::AddNoise(blur > 0 ? peers::Blur(drawn, blur) : drawn, noise, 1);
    };
    EXPECT_EQ(ReadLine(worn(20, "Korvo-4711"), Code128Reader::Read), "Korvo-4711\n");
    EXPECT_EQ(ReadLine(worn(13, "4006381333931"), Ean13Reader::Read), "400638133393\n");
    EXPECT_EQ(ReadLine(worn(8, "KORVO-39"), Code39StandardReader::Read), "KORVO-39\n");
    // Its colon and slash are wider than the rest.
    EXPECT_EQ(ReadLine(worn(18, "A12:34/56B"), CodabarReader::Read), "12:34/56\n");
  }
}

}  // namespace
}  // namespace korvo::scanner
