/*
 * Runs the whole scan pipeline on drawn pictures of PDF417, truncated PDF417 and MicroPDF417 and
 * compares what it finds. Most tests draw a symbol with Zint, then turn, tilt, blur or cover it or
 * set it on a page, and match the lines from Tell; others look at the results of Scan for corners,
 * macro fields or the texts of many symbols. Sizes, angles and seeds are fixed, so a failure comes
 * back with the same picture. One test measures SymbolAngle on bare corners without any picture.
 */
#include "scanner/stacked/stacked_recognizer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <set>

#include "common/numbers.h"
#include "extras/generator/more_renderers.h"
#include "scanner/scan_pipeline.h"
#include "scanner/stacked/symbol_frame.h"
#include "tests/support/pages.h"
#include "tests/support/pattern_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;
using enum BarCodeReadType;

constexpr int kPdf417 = 55, kTruncated = 56, kMicroPdf417 = 84;

DecodeResultList Scan(const GrayPicture& picture, BarCodeReadType types = AllSupportedTypes) {
  ScanContext context(GrayImage(picture.pixels, picture.width), types);
  // The pipeline is built from the types that the context reports, so that both work with the same
  // choice.
  ScanPipeline(context.ReadTypeMask()).Process(context);
  return context.Results();
}

// Types and texts, one a line.
std::string Tell(const GrayPicture& picture, BarCodeReadType types = AllSupportedTypes) {
  // Every result adds a line, so comparing the whole string also catches wrong types, symbols read
  // twice and finds that are not there.
  std::string lines;
  for (const DecodeResult& result : Scan(picture, types)) {
    lines += std::string(NameOf(result.readType)) + " " + ToUtf8(result.Text()) + "\n";
  }
  return lines;
}

TEST(StackedRecognizer, ReadsAllSizesAtAnyTurn) {
  for (int columns = 1; columns <= 30; ++columns) {
    for (const int symbology : {kPdf417, kTruncated}) {
      // 52 degrees a column give 30 different angles: 7 columns are turned by 364 % 360 = 4
      // degrees. Truncated symbols get quarter turns only.
      const int degrees = symbology == kPdf417 ? columns * 52 % 360 : columns % 4 * 90;
      const GrayPicture picture =
          peers::DrawZint({.symbology = symbology, .option2 = columns}, "Korvo reads 417", 2, 2);
      EXPECT_EQ(Tell(peers::Turn(picture, degrees), Pdf417), "Pdf417 Korvo reads 417\n")
          << symbology << " with " << columns << " columns at " << degrees;
    }
  }
  // Text mode puts two letters into a codeword, so 1200 letters need at least 600 of them: 55 rows
  // or more in 11 columns.
  const std::string longest(1200, 'x');
  for (const int columns : {11, 16, 30}) {
    EXPECT_EQ(Tell(peers::DrawZint({.symbology = kPdf417, .option2 = columns}, longest, 2)),
              "Pdf417 " + longest + "\n");
  }
}

// The lowest levels leave no room for a single error.
TEST(StackedRecognizer, ReadsAllLevelsInFewAndManyRows) {
  for (int level = 0; level <= 8; ++level) {
    for (const auto& [rows, columns] : {std::pair{3, 30}, {45, 15}, {90, 8}}) {
      // A level has 2 << level check codewords, and sizes that hold less than twice as many are
      // left out. Three rows of 30 columns hold 90: enough at level 4, which asks for 64, but not
      // at level 5, which asks for 128.
      if (rows * columns < 4 << level) continue;
      const GrayPicture picture = peers::DrawZint(
          {.symbology = kPdf417, .option1 = level, .option2 = columns, .option3 = rows}, "417", 2);
      EXPECT_EQ(Tell(picture, Pdf417), "Pdf417 417\n") << level << " in " << rows << " rows";
    }
  }
}

// The few lines that a symbol is first judged by must meet rows of all three kinds.
TEST(StackedRecognizer, ReadsAnyNumberOfRows) {
  for (int rows = 8; rows <= 90; ++rows) {
    for (const int symbology : {kPdf417, kTruncated}) {
      const GrayPicture picture = peers::DrawZint(
          {.symbology = symbology, .option1 = 1, .option2 = 2, .option3 = rows}, "417", 2);
      EXPECT_EQ(Tell(picture, Pdf417), "Pdf417 417\n") << symbology << " of " << rows << " rows";
    }
  }
}

// Some modules are a pixel wider than others. Nothing tells at the far end of truncated symbols how
// they add up.
TEST(StackedRecognizer, ReadsTruncatedSymbolsOfWholePixels) {
  for (const double module : {2.03, 2.1, 2.3, 2.82, 4.1}) {
    for (const int rows : {3, 4, 13}) {
      for (const int columns : {3, 5, 8, 12}) {
        // The symbol is drawn at one pixel a module and enlarged afterwards, so that the uneven
        // widths come from the enlarging.
        const GrayPicture modules = peers::DrawZint(
            {.symbology = kTruncated, .option1 = 1, .option2 = columns, .option3 = rows}, "417", 1);
        EXPECT_EQ(Tell(peers::ResizeRounded(modules, module), Pdf417), "Pdf417 417\n")
            << module << " pixels a module, " << rows << " rows, " << columns << " columns";
      }
    }
  }
}

// The same where the start pattern has lost a pixel or won one: it does not tell quite how large
// modules are.
TEST(StackedRecognizer, ReadsTruncatedSymbolsWithAnUnevenStart) {
  for (const double module : {1.82, 2.32, 4.96}) {
    for (const int rows : {3, 4, 6, 11}) {
      for (const int columns : {1, 3, 5, 8}) {
        // Without a margin the enlarging begins at the first bar, so its rounding falls on the
        // start pattern itself. The page then gives back the 20 white pixels round the symbol that
        // the drawing lacks.
        const GrayPicture symbol = peers::ResizeRounded(
            peers::DrawZint(
                {.symbology = kTruncated, .option1 = 1, .option2 = columns, .option3 = rows}, "417",
                1, 0),
            module);
        GrayPicture page(symbol.width + 40, symbol.height + 40);
        peers::Paste(page, symbol, 20, 20);
        EXPECT_EQ(Tell(page, Pdf417), "Pdf417 417\n")
            << module << " pixels a module, " << rows << " rows, " << columns << " columns";
      }
    }
  }
}

// Where colours change as often down the picture as across, nothing seems to be bars; and few lines
// meet three rows of a pixel each.
// Lines every 45 degrees meet less than a row of them.
TEST(StackedRecognizer, ReadsLongSymbolsOfThreeRowsAtAnyTurn) {
  const std::string text =
      "THREE ROWS OF TWENTY COLUMNS EACH ARE TEN TIMES AS LONG AS THEY ARE HIGH AND MORE AT ANY "
      "TURN";
  constexpr int kRowHeight = 3;
  const peers::ZintSettings settings{.symbology = kTruncated, .option1 = 1, .option2 = 20};
  // Makes sure that Zint still puts this text into three rows; with a fourth the symbol would be
  // read more easily and the test would no longer try what it is for.
  ASSERT_EQ(peers::DrawZint(settings, text, 1, 0).height, 3 * kRowHeight);
  for (const double module : {2.0, 3.0, 4.0}) {
    const GrayPicture symbol = peers::DrawZint(settings, text, module, 4);
    // Starting at 3 in steps of 16, the angles up to 355 never fall on a multiple of 45 degrees.
    for (int degrees = 3; degrees < 360; degrees += 16) {
      EXPECT_EQ(Tell(peers::Turn(symbol, degrees)), "Pdf417 " + text + "\n")
          << module << " at " << degrees;
    }
  }
}

TEST(StackedRecognizer, ReadsSymbolsWithRowsOfOneModule) {
  // Takes one line of modules for each row of the symbol and paints every module as one pixel,
  // which makes rows exactly as high as a module is wide. Ten white pixels surround the symbol.
  const auto draw = [](const peers::ZintSettings& settings, const std::string& text) {
    const auto rows = peers::ZintModules(settings, text);
    const int width = static_cast<int>(rows[0].size()), height = static_cast<int>(rows.size());
    GrayPicture page(width + 20, height + 20);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) page.At(x + 10, y + 10) = rows[y][x] ? 0 : 255;
    }
    return page;
  };
  for (int columns = 2; columns <= 5; ++columns) {
    const std::string text = "rows as low as a module";
    const GrayPicture page = draw({.symbology = kTruncated, .option2 = columns}, text);
    EXPECT_EQ(Tell(peers::Resize(page, 2), Pdf417), "Pdf417 " + text + "\n") << columns;
  }
  // These are not enlarged: a module is a single pixel, and the whole symbol is three pixels high.
  for (int columns = 4; columns <= 8; ++columns) {
    const GrayPicture page =
        draw({.symbology = kPdf417, .option1 = 1, .option2 = columns, .option3 = 3}, "417");
    EXPECT_EQ(Tell(page, Pdf417), "Pdf417 417\n") << columns << " columns of three rows";
  }
}

// As PostScript printers and faxes draw: each pixel that a bar touches is black, so that bars are
// wider than spaces.
TEST(StackedRecognizer, ReadsSymbolsWithFatBars) {
  constexpr int kMargin = 20;
  const std::string text = "Each pixel that a bar touches";
  for (const int symbology : {kPdf417, kTruncated}) {
    const GrayPicture modules = peers::DrawZint({.symbology = symbology, .option2 = 4}, text, 1, 0);
    for (const double module : {2.15, 2.35, 2.6, 2.85}) {
      // Moves the modules against the grid of pixels, because the place where a bar begins within
      // a pixel decides how much it gains.
      for (const double first : {kMargin + 0.1, kMargin + 0.4, kMargin + 0.7}) {
        GrayPicture page(ToInt(modules.width * module) + 2 * kMargin,
                         ToInt(modules.height * module) + 2 * kMargin);
        // Rounding down at the beginning and up at the end takes in each pixel that is touched.
        // With 2.15 pixels a module from 20.1 on, a bar in place 0 covers 20.1 to 22.25 and is
        // painted from 20 to 23, three pixels; the next bar in place 2 begins at 24, which leaves
        // a single pixel for the space between.
        const auto begin = [&](int place) { return ToInt(std::floor(first + place * module)); };
        const auto end = [&](int place) { return ToInt(std::ceil(first + (place + 1) * module)); };
        for (int y = 0; y < modules.height; ++y) {
          for (int x = 0; x < modules.width; ++x) {
            // Only ink is pasted. White modules pasted in turn would take away again what the bars
            // have gained on them.
            if (modules.At(x, y) != 0) continue;
            const GrayPicture ink(end(x) - begin(x), end(y) - begin(y), 0);
            peers::Paste(page, ink, begin(x), begin(y));
          }
        }
        EXPECT_EQ(Tell(page, Pdf417), "Pdf417 " + text + "\n")
            << symbology << " with " << module << " pixels a module from " << first << " on";
      }
    }
  }
}

// Where modules are hardly more than a pixel, many lines show a row's ends in a wrong place.
TEST(StackedRecognizer, ReadsFineMicroPdf417BesideEachOther) {
  constexpr struct {
    double module;
    int columns[2];
    const char* texts[2];
  } kCases[] = {{1.02, {3, 1}, {"199", "86270767928104940692"}},
                {1.06, {1, 3}, {"032525032809", "0725"}},
                {1.04, {1, 2}, {"261485379554648786524969652090161925", "0535262045729648509515"}},
                {1.03, {3, 1}, {"524854176986320", "11654080776"}}};
  for (const auto& [module, columns, texts] : kCases) {
    GrayPicture page(260, 110);
    // The symbols have no margins of their own, so just 5 white pixels part them, and 2 lie
    // between them and the top and left edges of the page.
    for (int i = 0, x = 2; i < 2; ++i) {
      const GrayPicture symbol =
          peers::DrawZint({.symbology = kMicroPdf417, .option2 = columns[i]}, texts[i], module, 0);
      peers::Paste(page, symbol, x, 2);
      x += symbol.width + 5;
    }
    const std::string found = Tell(page, MicroPdf417);
    // Both texts have to appear, in whatever order; further lines do not matter here.
    for (const char* text : texts) EXPECT_THAT(found, testing::HasSubstr(text)) << module;
  }
}

TEST(StackedRecognizer, ReadsMicroPdf417OfAllSizes) {
  for (int columns = 1; columns <= 4; ++columns) {
    // The step grows with the length, from one letter at first to about an eighth of the text, so
    // that 240 is reached in few pictures.
    for (size_t length = 1; length < 240; length += length / 8 + 1) {
      const std::string text(length, 'x');
      GrayPicture picture;
      try {
        picture = peers::DrawZint({.symbology = kMicroPdf417, .option2 = columns}, text, 3, 2);
      } catch (const std::runtime_error&) {
        break;  // so much does not fit
      }
      EXPECT_EQ(Tell(picture, MicroPdf417), "MicroPdf417 " + text + "\n") << columns << " columns";
    }
  }
}

// The long lines of frames count for more than few rows of bars, wherever these stand.
TEST(StackedRecognizer, ReadsLowMicroPdf417InFrames) {
  constexpr int kLine = 1;
  for (const double module : {1.3, 2.0}) {
    const GrayPicture symbol =
        peers::DrawZint({.symbology = kMicroPdf417, .option2 = 4}, "540895241520", module, 0);
    for (const int gap : {3, 8}) {
      const int width = symbol.width + 2 * gap, height = symbol.height + 2 * gap;
      for (const int margin : {12, 20, 25, 40}) {
        GrayPicture page(width + 2 * margin, height + 2 * margin);
        // The frame comes of two rectangles: a black one, and a white one that is smaller by kLine
        // on each side and leaves only its rim. Each paste covers what lies below, so the symbol
        // has to come last.
        peers::Paste(page, GrayPicture(width + 2 * kLine, height + 2 * kLine, 0), margin - kLine,
                     margin - kLine);
        peers::Paste(page, GrayPicture(width, height), margin, margin);
        peers::Paste(page, symbol, margin + gap, margin + gap);
        EXPECT_EQ(Tell(page), "MicroPdf417 540895241520\n")
            << module << " pixels a module, " << gap << " to the frame, " << margin << " behind it";
      }
    }
  }
}

// Lines in even parts of their height would run between two rows each.
TEST(StackedRecognizer, ReadsMicroPdf417OfAnyNumberOfRows) {
  constexpr double kModule = 3.39;  // rounded to whole pixels
  for (int columns = 1; columns <= 4; ++columns) {
    for (size_t length = 1; length < 60; length += 6) {
      const std::string text = std::string(length, 'x') + "417";
      GrayPicture modules;
      try {
        modules = peers::DrawZint({.symbology = kMicroPdf417, .option2 = columns}, text, 1);
      } catch (const std::runtime_error&) {
        break;  // so much does not fit
      }
      EXPECT_EQ(Tell(peers::ResizeRounded(modules, kModule), MicroPdf417),
                "MicroPdf417 " + text + "\n")
          << columns << " columns";
    }
  }
}

// Hardly any line that runs another way meets both ends of these.
TEST(StackedRecognizer, ReadsLowMicroPdf417AtAnyTurn) {
  const GrayPicture picture =
      peers::DrawZint({.symbology = kMicroPdf417, .option2 = 4}, "417", 2.3, 2);
  // The angles run from 3 to 343 in steps of 17 and never meet a multiple of 45 degrees.
  for (int degrees = 3; degrees < 360; degrees += 17) {
    EXPECT_EQ(Tell(peers::Turn(picture, degrees), MicroPdf417), "MicroPdf417 417\n") << degrees;
  }
}

// Its rows don't run square to its sides.
TEST(StackedRecognizer, ReadsLowMicroPdf417SeenFromAside) {
  for (int columns = 2; columns <= 4; ++columns) {
    const GrayPicture flat =
        peers::DrawZint({.symbology = kMicroPdf417, .option2 = columns}, "sR0.E", 4, 2);
    const double w = flat.width, h = flat.height;
    for (const double aside : {0.1, 0.2}) {
      const double far = aside * h;
      // The upper edge moves to the right by `far` and the lower one stays, which makes a slanted
      // shape whose rows are still level. A symbol 100 pixels high moves by 20 at 0.2, and the
      // picture is widened by as much so that nothing is cut off.
      const GrayPicture tilted = peers::Tilt(flat, ToInt(w + far), flat.height,
                                             {{{far, 0}, {w + far, 0}, {w, h}, {0, h}}});
      EXPECT_EQ(Tell(tilted), "MicroPdf417 sR0.E\n") << columns << " columns, " << aside;
    }
  }
}

// As dark as ink in places, and with edges in all directions.
GrayPicture Gravel(int width, int height, uint32_t seed) {
  constexpr int kMean = 128, kContrast = 9;
  // Blurring turns single noisy pixels into soft blots but leaves them all near the middle grey;
  // the contrast then drives them apart again. A grey of 110 becomes 128 - 9 * 18 = -34 and so 0,
  // while 130 becomes 146. Without the clamp such values would wrap round in eight bits.
  GrayPicture gravel =
      peers::Blur(peers::AddNoise(GrayPicture(width, height, kMean), 100, seed), 2);
  for (uint8_t& grey : gravel.pixels) {
    grey = static_cast<uint8_t>(std::clamp(kMean + kContrast * (grey - kMean), 0, 255));
  }
  return gravel;
}

// A telephone turned and tilted: bars don't stand at right angles to their rows.
TEST(StackedRecognizer, ReadsMicroPdf417WithLeaningBars) {
  constexpr double kLean = 8, kMargin = 10;
  const std::string text = "Lot 08/15 of 4711";
  const GrayPicture flat = peers::DrawZint({.symbology = kMicroPdf417}, text, 3, 4);
  for (const double degrees : {12, 17, 25}) {
    const double along = degrees * std::numbers::pi / 180;
    const double aside = (degrees + kLean) * std::numbers::pi / 180;
    // Rows run at `along`, but the sides lean by kLean degrees more; with equal angles this would
    // be a plain turn. Taking flat.height - y rather than -y keeps all places to the right of the
    // margin, since the lower left corner then lies exactly on it.
    const auto place = [&](double x, double y) {
      return std::pair(kMargin + x * std::cos(along) + (flat.height - y) * std::sin(aside),
                       kMargin + x * std::sin(along) + y * std::cos(aside));
    };
    // The upper right corner lies farthest to the right and the lower right one farthest down, so
    // these two give the size of the picture.
    const auto [right, bottom] =
        std::pair(place(flat.width, 0).first, place(flat.width, flat.height).second);
    const GrayPicture picture = peers::Tilt(
        flat, ToInt(right + kMargin), ToInt(bottom + kMargin),
        {place(0, 0), place(flat.width, 0), place(flat.width, flat.height), place(0, flat.height)});
    EXPECT_EQ(Tell(picture), "MicroPdf417 " + text + "\n") << degrees;
  }
}

TEST(StackedRecognizer, ReadsMicroPdf417OnGravelAtAnyTurn) {
  const GrayPicture label =
      peers::DrawZint({.symbology = kMicroPdf417}, "A LABEL THAT LIES ON GRAVEL", 2, 2);
  for (int degrees = 10; degrees < 360; degrees += 25) {
    const GrayPicture turned = peers::Turn(label, degrees);
    // A black sheet of the label's size, turned in the same way, tells which pixels belong to the
    // label. Copying the whole turned picture would also lay its white corners over the gravel.
    const GrayPicture outline = peers::Turn(GrayPicture(label.width, label.height, 0), degrees);
    // The angle serves as the seed, so each turn has gravel of its own.
    GrayPicture page = Gravel(700, 600, degrees);
    for (int y = 0; y < turned.height; ++y) {
      for (int x = 0; x < turned.width; ++x) {
        if (outline.At(x, y) < 128) page.At(200 + x, 150 + y) = turned.At(x, y);
      }
    }
    EXPECT_EQ(Tell(page), "MicroPdf417 A LABEL THAT LIES ON GRAVEL\n") << degrees;
  }
}

// The frame joins the symbol to the lines of text.
TEST(StackedRecognizer, ReadsSmallMicroPdf417InsideTheFrameOfAPage) {
  constexpr int kLine = 6;
  const GrayPicture symbol = peers::DrawZint({.symbology = kMicroPdf417}, "IN A FRAME", 1.5, 2);
  for (const int degrees : {0, 8, 40}) {
    // The page starts out black, and the page of text laid on it leaves a rim of kLine pixels as
    // the frame.
    GrayPicture page(420, 420, 0);
    peers::Paste(page, peers::TextPage(page.width - 2 * kLine, page.height - 2 * kLine), kLine,
                 kLine);
    // Clears the text from the upper left corner before the symbol is put there. The symbol stands
    // 6 pixels from the frame, besides its own margin of two modules.
    peers::Paste(page, GrayPicture(symbol.width + 20, symbol.height + 20), kLine, kLine);
    peers::Paste(page, symbol, kLine + 6, kLine + 6);
    EXPECT_EQ(Tell(peers::Turn(page, degrees), MicroPdf417), "MicroPdf417 IN A FRAME\n") << degrees;
  }
}

// Half dark, the squares of the picture along the paper's edge would join what stands beside it.
TEST(StackedRecognizer, ReadsMicroPdf417AtTheEdgeOfPaperOnADarkTable) {
  constexpr int kTable = 60, kHeight = 500;
  const GrayPicture symbol = peers::DrawZint({.symbology = kMicroPdf417}, "AT THE EDGE", 3, 2);
  GrayPicture paper(500, kHeight);
  peers::Paste(paper, symbol, 2, 200);
  for (const int degrees : {10, 35, 45, 80}) {
    GrayPicture page = peers::Turn(paper, degrees);
    // Turned together with the paper, the black sheet stays black where there is paper. What is
    // light in it lies outside and gets the grey of the table. Both pictures have the same size,
    // so one index serves for both.
    const GrayPicture outline = peers::Turn(GrayPicture(paper.width, kHeight, 0), degrees);
    for (size_t i = 0; i < page.pixels.size(); ++i) {
      if (outline.pixels[i] > 128) page.pixels[i] = kTable;
    }
    EXPECT_EQ(Tell(page, MicroPdf417), "MicroPdf417 AT THE EDGE\n") << degrees;
  }
}

// White lines between what single needles print are no gaps between symbols.
TEST(StackedRecognizer, ReadsMicroPdf417PrintedByNeedles) {
  for (const auto& [module, white] : {std::pair{3, 1}, {9, 2}}) {
    GrayPicture page = peers::DrawZint({.symbology = kMicroPdf417}, "BY NEEDLES", module, 20);
    for (int y = 0; y < page.height; ++y) {
      // Whitens the first lines of every row of modules: one in three, or two in nine. The margin
      // is a whole number of modules high, so these lines begin where modules do.
      if (y % module < white) std::fill_n(&page.At(0, y), page.width, uint8_t{255});
    }
    EXPECT_EQ(Tell(page, MicroPdf417), "MicroPdf417 BY NEEDLES\n") << module;
  }
}

// As a rhomb it fills few squares of the picture.
TEST(StackedRecognizer, ReadsSmallMicroPdf417TurnedByHalfARightAngle) {
  for (const double module : {2.0, 2.2, 2.6}) {
    const GrayPicture picture = peers::DrawZint({.symbology = kMicroPdf417, .option2 = 1},
                                                "85812909881086185479984", module, 20);
    EXPECT_EQ(Tell(peers::Turn(picture, 45), MicroPdf417), "MicroPdf417 85812909881086185479984\n")
        << module;
  }
}

// Each row shows a quarter of its neighbours' grey.
TEST(StackedRecognizer, ReadsRowsThatRunIntoEachOther) {
  const std::string all = "blurred so much that the rows run into each other";
  for (const size_t length : {20, 23, 35}) {
    const std::string text = all.substr(0, length);
    const GrayPicture picture = peers::DrawZint({.symbology = kMicroPdf417}, text, 4, 2);
    EXPECT_EQ(Tell(peers::Blur(picture, 3.6), MicroPdf417), "MicroPdf417 " + text + "\n");
  }
}

TEST(StackedRecognizer, ReadsWornSymbols) {
  const struct {
    const char* name;
    // Pixels a module as drawn, before the wear.
    double moduleSize;
    std::function<GrayPicture(const GrayPicture&)> wear;
    // False for the two cases that wipe out a start or stop pattern: MicroPDF417 has row addresses
    // at its ends instead, which tell the rows as well.
    bool alsoMicro = true;
  } cases[] = {
      {"small", 1.1, [](const auto& p) { return p; }},
      {"shaded", 2.5, [](const auto& p) { return peers::Shade(p, 0.15); }},
      {"noisy", 2.5, [](const auto& p) { return peers::AddNoise(p, 40, 1); }},
      {"blurred", 2.5, [](const auto& p) { return peers::Blur(p, 1.7); }},
      {"turned", 2, [](const auto& p) { return peers::AddNoise(peers::Turn(p, 230), 10, 1); }},
      {"tilted", 4,
       [](const auto& p) {
         const double w = p.width, h = p.height;
         return peers::Tilt(p, p.width, p.height,
                            {{{0.2 * w, 0.1 * h}, {0.9 * w, 0}, {w, 0.9 * h}, {0, h}}});
       }},
      {"without its start", 3,
       [](GrayPicture p) {
         // Covers a strip from pixel 20 to 60 with white over the full height. The picture is
         // taken by value, so the drawing that was handed in stays whole.
         peers::Paste(p, GrayPicture(40, p.height), 20, 0);
         return p;
       },
       false},
      {"without its stop", 3,
       [](GrayPicture p) {
         peers::Paste(p, GrayPicture(60, p.height), p.width - 70, 0);
         return p;
       },
       false},
  };
  for (const auto& c : cases) {
    for (const int symbology : {kPdf417, kMicroPdf417}) {
      if (symbology == kMicroPdf417 && !c.alsoMicro) continue;
      const std::string text = "worn, but not out";
      const GrayPicture picture =
          peers::DrawZint({.symbology = symbology, .option2 = 2}, text, c.moduleSize);
      EXPECT_EQ(Tell(c.wear(picture)),
                (symbology == kPdf417 ? "Pdf417 " : "MicroPdf417 ") + text + "\n")
          << c.name;
    }
  }
}

// Rows that a printer left out make few bars of many, which say a number.
TEST(StackedRecognizer, ReadsSymbolsInWhichFewBarsSeemToStand) {
  const std::string text = "worn, but not out";
  // The seed settles which rows are lost, so these are three particular pictures, the same in each
  // run.
  const struct {
    int module;
    double share;
    uint32_t seed;
  } cases[] = {{3, 0.35, 93}, {4, 0.25, 82}, {4, 0.35, 139}};
  for (const auto& c : cases) {
    const GrayPicture picture = peers::DrawZint({.symbology = kMicroPdf417}, text, c.module);
    EXPECT_EQ(Tell(peers::DropRows(picture, c.share, c.seed)), "MicroPdf417 " + text + "\n")
        << c.seed;
  }
}

// Neither rows nor bars are parallel there, and truncated symbols tell that at one end only.
TEST(StackedRecognizer, ReadsSymbolsWithACornerOutOfPlace) {
  const std::string text = "a corner of this one was moved by a tenth of its sides";
  for (const int symbology : {kPdf417, kTruncated}) {
    const GrayPicture flat = peers::DrawZint({.symbology = symbology, .option2 = 5}, text, 4, 4);
    const double w = flat.width, h = flat.height, far = 0.1;
    for (int corner = 0; corner < 4; ++corner) {
      std::array<std::pair<double, double>, 4> corners{{{0, 0}, {w, 0}, {w, h}, {0, h}}};
      // The corner moves inwards on both axes, so the symbol stays within a picture of the old
      // size: the lower right one goes from (w, h) to (0.9 w, 0.9 h). Corners 0 and 3 are the left
      // ones, 0 and 1 the upper ones.
      corners[corner].first += corner == 0 || corner == 3 ? far * w : -far * w;
      corners[corner].second += corner < 2 ? far * h : -far * h;
      EXPECT_EQ(Tell(peers::Tilt(flat, flat.width, flat.height, corners), Pdf417),
                "Pdf417 " + text + "\n")
          << symbology << ", corner " << corner;
    }
  }
}

// Rows are curves there, and codewords not equally wide.
TEST(StackedRecognizer, ReadsSymbolsOnPaperThatIsNotFlat) {
  const std::string text = "round a bottle or on a bag";
  for (const int symbology : {kPdf417, kTruncated}) {
    const GrayPicture flat = peers::DrawZint({.symbology = symbology, .option2 = 4}, text, 4);
    EXPECT_EQ(Tell(peers::Bend(flat, 65), Pdf417), "Pdf417 " + text + "\n") << symbology;
    EXPECT_EQ(Tell(peers::Crumple(flat, 2, 250, 1), Pdf417), "Pdf417 " + text + "\n") << symbology;
  }
}

TEST(StackedRecognizer, TellsWhereTheSymbolIs) {
  for (const int symbology : {kPdf417, kTruncated, kMicroPdf417}) {
    constexpr int kQuiet = 10, kModule = 3;
    const GrayPicture upright = peers::DrawZint({.symbology = symbology}, "Korvo", kModule, kQuiet);
    for (int degrees = 0; degrees < 360; degrees += 15) {
      const GrayPicture turned = peers::Turn(upright, degrees);
      const DecodeResultList results = Scan(turned);
      ASSERT_EQ(results.size(), 1u) << symbology << " at " << degrees;
      EXPECT_EQ(results[0].rawData, std::vector<int32_t>({'K', 'o', 'r', 'v', 'o'}));
      // Clockwise from the symbol's own top left.
      constexpr int kCorners[][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
      const double angle = degrees * std::numbers::pi / 180;
      for (int i = 0; i < 4; ++i) {
        // The corner's place from the middle of the picture, without the quiet zone of 10 modules
        // on each side. The turn leaves the middle where it was, so the same place is turned by
        // the angle and added to the middle of the larger picture. As y points down, a positive
        // angle turns clockwise.
        const double x = kCorners[i][0] * (upright.width / 2.0 - kQuiet * kModule);
        const double y = kCorners[i][1] * (upright.height / 2.0 - kQuiet * kModule);
        const Point corner = results[0].points[i];
        const double wantedX = turned.width / 2.0 + x * std::cos(angle) - y * std::sin(angle);
        const double wantedY = turned.height / 2.0 + x * std::sin(angle) + y * std::cos(angle);
        // Five pixels are less than two modules. As the corners are compared one by one, a symbol
        // that stands on its head must still begin with its own top left.
        EXPECT_LT(std::hypot(corner.x - wantedX, corner.y - wantedY), 5)
            << symbology << " at " << degrees << ", corner " << i;
      }
    }
  }
}

TEST(StackedRecognizer, MeasuresHowFarTheLeftEdgeLeans) {
  // The first two boxes both have upright left edges, but the second is higher than wide and gives
  // 90. In the third the left edge runs from (10, 0) to (0, 10), at 45 degrees. In the fourth the
  // upper edge sinks by 1 in 20 while the left one is upright, and the angle is 0, so the upper
  // edge does not count.
  const struct {
    std::array<Point, 4> corners;
    float angle;
  } cases[] = {
      {{{{0, 0}, {20, 0}, {20, 10}, {0, 10}}}, 0},    {{{{0, 0}, {10, 0}, {10, 20}, {0, 20}}}, 90},
      {{{{10, 0}, {30, 10}, {20, 20}, {0, 10}}}, 45}, {{{{0, 0}, {20, 1}, {20, 11}, {0, 10}}}, 0},
      {{{{10, 0}, {10, 20}, {0, 21}, {0, 0}}}, 90},
  };
  for (const auto& c : cases) {
    EXPECT_FLOAT_EQ(SymbolAngle(c.corners), c.angle);
  }
}

TEST(StackedRecognizer, ReadsEachSymbolOfAPageOnce) {
  GrayPicture page = peers::TextPage(1000, 800);
  const auto put = [&](int x, int y, const GrayPicture& picture) {
    peers::Paste(page, picture, x, y);
  };
  put(20, 30, peers::DrawZint({.symbology = kPdf417}, "first", 2, 3));
  put(300, 30, peers::DrawZint({.symbology = kPdf417}, "second", 2, 3));
  put(600, 60, peers::Turn(peers::DrawZint({.symbology = kTruncated}, "third", 2, 3), 30));
  put(40, 300, peers::DrawZint({.symbology = kMicroPdf417}, "fourth", 3, 3));
  put(400, 330, peers::DrawZint({.symbology = kMicroPdf417, .option2 = 4}, "fifth", 2, 3));
  put(400, 550, peers::DrawZint({.symbology = 58}, "QR", 4, 4));
  put(40, 550, peers::DrawZint({.height = 40}, "Bars", 2));
  std::vector<std::string> texts;
  for (const DecodeResult& result : Scan(page)) texts.push_back(ToUtf8(result.Text()));
  // Each text must come up exactly once, in any order. The square and the linear symbol belong to
  // other readers, which must still get theirs from among the stacked ones.
  EXPECT_THAT(texts, testing::UnorderedElementsAre("first", "second", "third", "fourth", "fifth",
                                                   "QR", "Bars"));
}

// Truncated symbols end where others still have their right row indicators and a stop pattern.
TEST(StackedRecognizer, ReadsWhatStandsOnTheRightOfTruncatedSymbols) {
  constexpr int kModule = 2, kMargin = 20;
  const struct {
    peers::ZintSettings settings;
    const char* text;
  } neighbours[] = {{{.height = 30}, "Bars"},
                    {{.symbology = kTruncated}, "another"},
                    {{.symbology = kPdf417}, "a whole one"}};
  const GrayPicture left = peers::DrawZint({.symbology = kTruncated}, "left", kModule, 0);
  for (const auto& [settings, text] : neighbours) {
    for (const int gap : {3, 12}) {
      const GrayPicture right = peers::DrawZint(settings, text, kModule, 0);
      // Both symbols are drawn without margins, so `gap` modules are all the white between them. A
      // whole symbol would go on for 35 modules there, with its right indicator and stop pattern,
      // so at 3 and at 12 modules the neighbour stands where these would be.
      GrayPicture page(left.width + right.width + gap * kModule + 2 * kMargin, 120);
      peers::Paste(page, left, kMargin, kMargin);
      peers::Paste(page, right, kMargin + left.width + gap * kModule, kMargin);
      std::vector<std::string> texts;
      for (const DecodeResult& result : Scan(page)) texts.push_back(ToUtf8(result.Text()));
      EXPECT_THAT(texts, testing::UnorderedElementsAre("left", text)) << gap << " modules apart";
    }
  }
}

TEST(StackedRecognizer, ReadsAsManyAsThereAre) {
  constexpr int kColumns = 12, kRows = 25;
  GrayPicture page(kColumns * 250, kRows * 90);
  std::set<std::string> texts, read;
  // Fills 12 by 25 cells of 250 by 90 pixels with 300 different numbers: number 13 goes to the
  // second column of the second row. Comparing sets shows which numbers are missing, whatever the
  // order of the results.
  for (int i = 0; i < kColumns * kRows; ++i) {
    const std::string text = std::to_string(100000 + i);
    texts.insert(text);
    peers::Paste(page, peers::DrawZint({.symbology = kPdf417}, text, 2, 4), i % kColumns * 250,
                 i / kColumns * 90);
  }
  for (const DecodeResult& result : Scan(page, Pdf417)) read.insert(ToUtf8(result.Text()));
  EXPECT_EQ(read, texts);
}

// Whatever else was read: low symbols that lie aslant are the hardest to find.
TEST(StackedRecognizer, ReadsSymbolsOfFewRowsAmongOthers) {
  const struct {
    const char* name;
    peers::ZintSettings settings;
  } cases[] = {
      {"PDF417", {.symbology = kPdf417, .option2 = 8, .option3 = 3}},
      {"truncated", {.symbology = kTruncated, .option2 = 6, .option3 = 4}},
      {"MicroPDF417 in 4 columns", {.symbology = kMicroPdf417, .option2 = 4}},
      {"MicroPDF417 in 2 columns", {.symbology = kMicroPdf417, .option2 = 2}},
  };
  for (const auto& c : cases) {
    const std::string text = "low, and beside others";
    const GrayPicture symbol = peers::DrawZint(c.settings, text, 3, 3);
    for (const int degrees : {0, 20, 90}) {
      GrayPicture page(1000, 900);
      peers::Paste(page, peers::DrawZint({.height = 40}, "Bars", 2), 40, 40);
      peers::Paste(page, peers::DrawZint({.symbology = 58}, "QR", 4, 4), 700, 40);
      // Pasted by its upper left corner, which stays put while the turned picture grows to the
      // right and downwards.
      peers::Paste(page, peers::Turn(symbol, degrees), 60, 220);
      std::vector<std::string> texts;
      for (const DecodeResult& result : Scan(page)) texts.push_back(ToUtf8(result.Text()));
      EXPECT_THAT(texts, testing::UnorderedElementsAre("Bars", "QR", text))
          << c.name << " at " << degrees;
    }
  }
}

// Whichever of both was asked for.
TEST(StackedRecognizer, ReadsMacroSymbolsOfOurOwn) {
  generator::GeneratorSettings settings;
  settings.symbology = SymbologyType::MacroPdf417;
  settings.macroFileIndex = 1005;
  settings.macroSegmentIndex = 2;
  settings.SetData(u"Gr\u00FC\u00DFe, \u041A\u043E\u0440\u0432\u043E");
  generator::CountedPdf417Renderer renderer(settings, 3);
  renderer.PrepareEncoding();
  const GrayPicture picture = generator::DrawPattern(renderer.GetPattern(), 2, 6);
  // Asking for either type finds the symbol, and the result is called Pdf417 both times. That it
  // is part of a series shows only in macroFields: segment 2 of file 1005, which has 3 segments.
  for (const BarCodeReadType type : {Pdf417, MacroPdf417}) {
    const DecodeResultList results = Scan(picture, type);
    ASSERT_EQ(results.size(), 1u);
    EXPECT_EQ(results[0].readType, Pdf417);
    EXPECT_EQ(results[0].Text(), u"Gr\u00FC\u00DFe, \u041A\u043E\u0440\u0432\u043E");
    EXPECT_THAT(results[0].macroFields, testing::ElementsAre(2, 1005, 3));
  }
}

TEST(StackedRecognizer, FindsASymbolAmongThousandsOfGuards) {
  constexpr std::string_view kGuards = "11111111010101000000111111101000101001000";
  GrayPicture page(1500, 1500);
  for (int y = 0; y < page.height; ++y) {
    for (int x = 0; x < page.width; ++x) {
      // The string repeats every 41 pixels, so 36 whole ones fit across the page, in 75 bands of
      // 17 lines with 3 white lines below each: 2700 in all.
      if (y % 20 < 17 && kGuards[x % kGuards.size()] == '1') page.At(x, y) = 0;
    }
  }
  // Comes after the guards, which would otherwise be painted over it. Its margin of 4 modules
  // keeps them 8 pixels away.
  peers::Paste(page, peers::DrawZint({.symbology = kPdf417}, "Korvo", 2, 4), 1000, 1200);
  EXPECT_EQ(Tell(page, Pdf417), "Pdf417 Korvo\n");
}

}  // namespace
}  // namespace korvo::scanner
