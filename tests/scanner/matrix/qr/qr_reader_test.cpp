/*
 * Reads QR and Micro QR symbols from pictures that were worn on purpose. A test draws with zint,
 * blurs, turns, curls or combines the pictures, and gives the pixels to QrReader::ReadAll in a
 * fresh ScanContext; some run ScanPipeline or ScanPicture instead, to check the results as a
 * caller gets them. ReadAll also changes the context's grey image, covering symbols it has dealt
 * with, so a context serves for one reading and each call of Read makes its own.
 */
#include "scanner/matrix/qr/qr_reader.h"

#include <gtest/gtest.h>

#include <functional>
#include <set>

#include "scanner/scan_pipeline.h"
#include "tests/support/pages.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

constexpr int kQrCode = 58, kMicroQr = 97;

GrayPicture DrawQr(const std::string& text, double moduleSize, int version = 0) {
  return peers::DrawZint({.symbology = kQrCode, .option2 = version}, text, moduleSize, 4);
}

// What is read, one text a line.
std::string Read(const GrayPicture& picture, bool qr = true, bool micro = false) {
  // The texts keep the order in which ReadAll gives them, and tests with several symbols expect
  // just that order.
  std::string texts;
  ScanContext context(GrayImage(picture.pixels, picture.width));
  for (const QrSymbol& s : QrReader::ReadAll(context, qr, micro)) {
    texts += ToUtf8(s.text) + "\n";
  }
  return texts;
}

GrayPicture Negative(GrayPicture picture) {
  for (uint8_t& pixel : picture.pixels) pixel = 255 - pixel;
  return picture;
}

GrayPicture Mirror(const GrayPicture& picture) {
  // The result is a picture of its own because mirroring in place would read pixels already
  // overwritten.
  GrayPicture result = picture;
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) result.At(picture.width - 1 - x, y) = picture.At(x, y);
  }
  return result;
}

// As paper that rolls up: rows move by a sine along the columns.
GrayPicture Curl(const GrayPicture& picture, double height) {
  GrayPicture result(picture.width, picture.height + static_cast<int>(2 * height));
  for (int x = 0; x < picture.width; ++x) {
    // The sine runs from 0 to 3, short of pi, so it is one hump that does not go below 0. With a
    // height of 12, columns move down by 12 at the left, 24 near the middle and 13 at the right,
    // which the extra 2 * height rows can hold.
    const int down = static_cast<int>(height + height * std::sin(3.0 * x / picture.width));
    for (int y = 0; y < picture.height; ++y) result.At(x, y + down) = picture.At(x, y);
  }
  return result;
}

// Round a bottle, of which so many radians are seen on each side of the middle.
GrayPicture Wrap(const GrayPicture& picture, double radians) {
  GrayPicture result(picture.width, picture.height);
  const double half = picture.width / 2.0;
  for (int x = 0; x < picture.width; ++x) {
    // Taking the middle of the pixel keeps the angle within the radians asked for, so from stays
    // inside the picture. With 1.0 radian, modules in the middle get about 1.19 times as wide and
    // those at the sides shrink to about 0.64.
    const double angle = std::asin((x + 0.5 - half) / half * std::sin(radians));
    const int from = static_cast<int>(half + half * angle / radians);
    for (int y = 0; y < picture.height; ++y) result.At(x, y) = picture.At(from, y);
  }
  return result;
}

// From the last finder pattern of one it is as far to the first of the next as that one's side is
// long.
TEST(QrReader, KeepsNeighboursApart) {
  // Counted in modules, the last finder centre of version 8 is at 4 + 49 - 3.5 = 49.5 and the
  // first of the next symbol at 60 + 4 + 3.5 = 67.5. The 18 between them equal the distance within
  // version 2, so patterns of different symbols can seem to belong together.
  constexpr int kModule = 4, kApart = 60 * kModule;
  const GrayPicture first = DrawQr("one", kModule, 8), second = DrawQr("another", kModule, 2);
  GrayPicture beside(second.width + kApart, first.height),
      below(first.width, second.width + kApart);
  for (GrayPicture* page : {&beside, &below}) {
    peers::Paste(*page, first, 0, 0);
    peers::Paste(*page, second, page == &beside ? kApart : 0, page == &beside ? 0 : kApart);
    EXPECT_EQ(Read(*page), "another\none\n");
  }
}

// Most pixels hold the mean of two modules.
TEST(QrReader, ReadsWhatAComputerDrewWithHardlyMoreThanAPixelForEachModule) {
  const struct {
    int symbology, size;
    const char* text;
  } kinds[] = {{kQrCode, 1, "TINY"},
               {kQrCode, 9, "TINY"},
               {kMicroQr, 1, "0"},
               {kMicroQr, 2, "25545"},
               {kMicroQr, 4, "TINY"}};
  for (const double module : {1.0, 1.19, 1.24, 1.29, 1.5}) {
    for (const int quietZone : {0, 4}) {  // what is drawn with it begins anywhere in a pixel
      for (const auto& [symbology, size, text] : kinds) {
        // Drawn at one pixel a module and then resized, so that edges fall between pixels. With a
        // quiet zone of 4 and 1.24 pixels a module the symbol begins at 4.96.
        const GrayPicture drawn =
            peers::DrawZint({.symbology = symbology, .option2 = size}, text, 1, quietZone);
        const GrayPicture small = peers::Resize(drawn, module);
        GrayPicture page(small.width + 150, small.height + 150);
        peers::Paste(page, small, 10, 10);
        for (const int degrees : {0, 90, 180, 270}) {
          const auto results = ScanPicture(peers::Turn(page, degrees), ReadTypeMask::kQr);
          ASSERT_EQ(results.size(), 1u)
              << symbology << " of size " << size << " with " << module << " pixels a module at "
              << degrees << ", quiet zone " << quietZone;
          EXPECT_EQ(ToUtf8(results[0].Text()), text);
        }
      }
    }
  }
}

// As programs do that know no greys: the finder patterns look a pixel smaller than they are, or
// half a pixel aside, which is much across so many modules.
TEST(QrReader, ReadsLargeVersionsWithModulesRoundedToWholePixels) {
  for (const auto& [version, module] :
       {std::pair{26, 2.09}, {29, 2.12}, {32, 2.06}, {36, 2.13}, {39, 2.08}}) {
    // At 2.09 pixels most modules are 2 wide and about one in eleven is 3. Over the 121 modules of
    // version 26 that adds some 11 pixels, so a size taken from one finder pattern alone leads far
    // astray.
    EXPECT_EQ(Read(peers::ResizeRounded(DrawQr("Rounded", 1, version), module)), "Rounded\n")
        << version;
  }
}

TEST(QrReader, ReadsWornSymbols) {
  struct Case {
    const char* name;
    double moduleSize;
    int version;
    std::function<GrayPicture(const GrayPicture&)> wear;
  };
  const auto tilt = [](const GrayPicture& p) {
    const double w = p.width, h = p.height;
    // The top edge ends up half as long as the bottom one, so modules there are half as wide.
    return peers::Tilt(p, p.width, p.height,
                       {{{0.25 * w, 0.1 * h}, {0.75 * w, 0.1 * h}, {w, 0.9 * h}, {0, 0.9 * h}}});
  };
  const Case cases[] = {
      {"small", 1.5, 2, [](const auto& p) { return peers::Turn(p, 33); }},
      {"one pixel a module", 1, 5, [](const auto& p) { return p; }},
      {"large", 10, 1, [](const auto& p) { return peers::Turn(p, 200); }},
      {"largest version", 3, 40, [](const auto& p) { return peers::Turn(p, 3); }},
      {"tilted", 5, 3, [&](const auto& p) { return peers::Turn(tilt(p), 70); }},
      {"tilted, no alignment pattern", 5, 1, [&](const auto& p) { return tilt(p); }},
      {"blurred", 4, 4, [](const auto& p) { return peers::Blur(peers::Turn(p, 10), 2); }},
      {"noisy", 4, 4, [](const auto& p) { return peers::AddNoise(peers::Turn(p, 10), 40, 1); }},
      {"very blurred", 4, 4, [](const auto& p) { return peers::Blur(peers::Turn(p, 10), 2.8); }},
      {"very noisy", 5, 4,
       [](const auto& p) { return peers::AddNoise(peers::Turn(p, 10), 90, 1); }},
      {"with rows left out", 3, 4, [](const auto& p) { return peers::DropRows(p, 0.2, 1); }},
      {"shaded", 4, 4, [](const auto& p) { return peers::Shade(p, 0.15); }},
      {"across a shadow's edge", 3, 3,
       [](const auto& p) { return peers::CastShadow(p, 0.25, 45); }},
      {"light on dark", 3, 4, [](const auto& p) { return Negative(peers::Turn(p, 10)); }},
      {"mirrored", 3, 4, [](const auto& p) { return Mirror(peers::Turn(p, 10)); }},
      {"without a finder pattern", 4, 4,
       [](const auto& p) {
         GrayPicture covered = p;
         // The quiet zone takes 16 pixels and the pattern 7 * 4 = 28, so it lies from 16 to 44.
         // The grey patch from 10 to 50 hides all of it with its light border, and the other two
         // have to suffice.
         peers::Paste(covered, GrayPicture(40, 40, 90), 10, 10);
         return peers::Turn(covered, 25);
       }},
      {"crumpled", 4, 7, [](const auto& p) { return peers::Crumple(p, 3, 150, 1); }},
      {"moved", 4, 3, [](const auto& p) { return peers::Move(p, 6, 30); }},
      {"round a bottle", 4, 7, [](const auto& p) { return peers::Bend(peers::Turn(p, 90), 130); }},
      {"curled", 3, 20, [](const auto& p) { return Curl(p, 12); }},
      {"curled, one alignment pattern", 6, 6, [](const auto& p) { return Curl(p, 12); }},
      {"round a bottle", 5, 4, [](const auto& p) { return Wrap(p, 1.0); }},
  };
  for (const auto& [name, moduleSize, version, wear] : cases) {
    const std::string text = "Version " + std::to_string(version);
    EXPECT_EQ(Read(wear(DrawQr(text, moduleSize, version))), text + "\n") << name;
  }
}

// Its data looks like the words in which only larger symbols tell their size.
TEST(QrReader, CountsModulesWhereDataSeemsToTellTheirNumber) {
  const std::string text = "ryugwzdamsbzcsuucmsfq";
  // Version 6 is the largest without version information. From 7 on that stands beside two finder
  // patterns, where this symbol has data; believing it would give a wrong number of modules.
  const GrayPicture symbol =
      peers::DrawZint({.symbology = kQrCode, .option1 = 3, .option2 = 6}, text, 3, 4);
  EXPECT_EQ(Read(peers::Turn(symbol, 36)), text + "\n");
}

// As the symbol itself stands: the corner between its finder patterns, then along its first row.
TEST(QrReader, TellsTheCornersOfMirroredSymbols) {
  GrayPicture page(300, 200);
  peers::Paste(page, Mirror(DrawQr("Korvo", 4)), 50, 60);
  ScanContext context(GrayImage(page.pixels, page.width));
  const auto symbols = QrReader::ReadAll(context, true, false);
  ASSERT_EQ(symbols.size(), 1u);
  // 16 is the quiet zone, 4 modules of 4 pixels, equal on both sides and so unmoved by the mirror;
  // version 1 has 21 modules. The corner between the patterns is now at the top right, so the
  // expected list starts there and goes left.
  const int left = 50 + 16, top = 60 + 16, side = 21 * 4;
  const PointF expected[] = {
      {left + side, top}, {left, top}, {left, top + side}, {left + side, top + side}};
  for (int i = 0; i < 4; ++i) {
    EXPECT_NEAR(symbols[0].corners[i].x, expected[i].x, 0.5) << i;
    EXPECT_NEAR(symbols[0].corners[i].y, expected[i].y, 0.5) << i;
  }
}

// A printer's coarse dots may hide the same finder pattern of all symbols in a table.
TEST(QrReader, ReadsPagesOfDamagedSymbols) {
  // A symbol of 21 modules takes 63 pixels, which leaves 27, or 9 modules, to the next one.
  constexpr int kModule = 3, kRows = 6, kColumns = 8, kPitch = 90;
  GrayPicture page(kColumns * kPitch + 20, kRows * kPitch + 20);
  std::multiset<std::string> texts, read;
  for (int i = 0; i < kRows * kColumns; ++i) {
    texts.insert("ROW " + std::to_string(100 + i));
    GrayPicture symbol =
        peers::DrawZint({.symbology = kQrCode}, "ROW " + std::to_string(100 + i), kModule, 0);
    // Blanks 5 of the 7 modules of the top right finder pattern both ways. Two patterns are left
    // to each symbol, with those of its neighbours close by.
    peers::Paste(symbol, GrayPicture(5 * kModule, 5 * kModule), symbol.width - 5 * kModule, 0);
    peers::Paste(page, symbol, 20 + i % kColumns * kPitch, 20 + i / kColumns * kPitch);
  }
  ScanContext context(GrayImage(page.pixels, page.width));
  for (const QrSymbol& s : QrReader::ReadAll(context, true, false)) read.insert(ToUtf8(s.text));
  EXPECT_EQ(read, texts);
}

TEST(QrReader, ReadsAtEveryTurn) {
  const GrayPicture qr = DrawQr("At every turn", 2.5);
  const GrayPicture micro = peers::DrawZint({.symbology = kMicroQr}, "TURN", 3, 2);
  for (int degrees = 0; degrees < 360; degrees += 15) {
    EXPECT_EQ(Read(peers::Turn(qr, degrees)), "At every turn\n") << degrees;
    EXPECT_EQ(Read(peers::Turn(micro, degrees), false, true), "TURN\n") << degrees;
  }
}

TEST(QrReader, ReadsWornMicroQr) {
  const GrayPicture symbol = peers::DrawZint({.symbology = kMicroQr}, "Micro", 5, 4);
  const double w = symbol.width, h = symbol.height;
  // With one finder pattern, a Micro QR symbol has no three centres to tell the tilt from.
  const GrayPicture tilted =
      peers::Tilt(symbol, symbol.width, symbol.height,
                  {{{0.25 * w, 0.1 * h}, {0.75 * w, 0.1 * h}, {w, 0.9 * h}, {0, 0.9 * h}}});
  EXPECT_EQ(Read(tilted, false, true), "Micro\n");
  EXPECT_EQ(Read(peers::Blur(symbol, 2.8), false, true), "Micro\n");
  EXPECT_EQ(Read(peers::AddNoise(symbol, 40, 1), false, true), "Micro\n");
}

// As programs do that know no greys: the finder pattern looks tilted there.
TEST(QrReader, ReadsMicroQrWithModulesRoundedToWholePixels) {
  const GrayPicture modules = peers::DrawZint({.symbology = kMicroQr}, "404", 1, 4);
  // Edges moved to whole pixels make most modules 2 wide and about one in eight 1 wide.
  EXPECT_EQ(Read(peers::ResizeRounded(modules, 1.88), false, true), "404\n");
}

// No module of these can be told by itself.
TEST(QrReader, ReadsSmallBlurredSymbols) {
  struct Case {
    const char* name;
    double moduleSize;
    std::function<GrayPicture(const GrayPicture&)> wear;
  };
  const Case cases[] = {
      {"small", 1.3, [](const auto& p) { return p; }},
      {"small and blurred", 1.2, [](const auto& p) { return peers::Blur(p, 0.7); }},
      {"small and turned", 1.4, [](const auto& p) { return peers::Turn(p, 25); }},
      {"scattered as dots", 1.8, [](const auto& p) { return peers::Scatter(peers::Blur(p, 0.5)); }},
      {"blurred", 2.3, [](const auto& p) { return peers::Blur(p, 1.6); }},
      {"noisy", 2.3, [](const auto& p) { return peers::AddNoise(peers::Blur(p, 0.8), 30, 1); }},
      {"light on dark", 2.3, [](const auto& p) { return Negative(peers::Blur(p, 1.6)); }},
  };
  for (const auto& [name, moduleSize, wear] : cases) {
    const auto draw = [&](int symbology, const char* text) {
      return wear(peers::DrawZint({.symbology = symbology}, text, moduleSize, 6));
    };
    const GrayPicture symbol = draw(kQrCode, "Read it");
    EXPECT_EQ(Read(symbol), "Read it\n") << name;
    EXPECT_EQ(Read(draw(kMicroQr, "MICRO"), false, true), "MICRO\n") << name;
    // A larger picture is looked at as closely once nothing else was read there.
    GrayPicture page(400, 300, symbol.At(0, 0));
    // The page is filled with the colour of the symbol's own corner, so that light on dark stays
    // so and the pasted picture gets no frame.
    peers::Paste(page, symbol, 200, 120);
    ScanContext context(GrayImage(page.pixels, page.width));
    ScanPipeline(context.ReadTypeMask()).Process(context);
    ASSERT_EQ(context.Results().size(), 1u) << name;
    EXPECT_EQ(context.Results()[0].Text(), u"Read it") << name;
  }
}

TEST(QrReader, ReadsSeveralSymbolsOfAPageOnceEach) {
  GrayPicture page = peers::TextPage(900, 700);
  peers::Paste(page, DrawQr("first", 3), 50, 60);
  peers::Paste(page, peers::Turn(DrawQr("second", 4), 90), 400, 50);
  peers::Paste(page, DrawQr("third", 2, 10), 100, 400);
  peers::Paste(page, peers::DrawZint({.symbology = kMicroQr}, "1234", 5, 4), 600, 450);
  // The same page is read three times, each in a context of its own, so what one reading covers is
  // there again for the next. Kinds not asked for are left out.
  EXPECT_EQ(Read(page, true, true), "first\nsecond\nthird\n1234\n");
  EXPECT_EQ(Read(page, false, true), "1234\n");
  EXPECT_EQ(Read(page, false, false), "");
}

// From a larger symbol to the next it is less far than from one of its sides to the other.
TEST(QrReader, ReadsWholeSheetsOfLabels) {
  for (const int version : {1, 3}) {
    // With its quiet zones version 3 takes 29 + 8 = 37 modules. Its finder centres are 22 apart,
    // but from its right one to the left one of the next label it is 37 - 22 = 15. In version 1
    // the two distances are 14 and 15.
    const GrayPicture label = DrawQr("A label", 2, version);
    constexpr int kAcross = 30, kDown = 20;
    GrayPicture sheet(kAcross * label.width, kDown * label.height);
    std::string expected;
    for (int i = 0; i < kAcross * kDown; ++i) {
      peers::Paste(sheet, label, i % kAcross * label.width, i / kAcross * label.height);
      expected += "A label\n";
    }
    EXPECT_EQ(Read(sheet), expected) << version;
  }
}

// The noise hides its finder patterns at first.
TEST(QrReader, ReadsASymbolBesideOneThatIsEasierToRead) {
  const GrayPicture easy = DrawQr("easy", 4), hard = peers::AddNoise(DrawQr("hard", 4), 90, 1);
  GrayPicture page(easy.width + hard.width, hard.height);
  peers::Paste(page, easy, 0, 0);
  peers::Paste(page, hard, easy.width, 0);
  // Success with the easy symbol must not end the search.
  EXPECT_EQ(Read(page), "easy\nhard\n");
}

// Nobody else need search one that is plain to see and says nothing.
TEST(QrReader, CoversWhatNobodyCanRead) {
  constexpr int kQuietZone = 4;
  for (const int module : {1, 4}) {
    GrayPicture wrong = DrawQr("Wrong", module, 5);
    // From 9 to 26 the loops stay clear of the finder and timing patterns and of the alignment
    // pattern, which begins at 28, so the symbol still looks like one. The condition holds for 72
    // of the 324 modules, and the test counts on that being too many to repair.
    for (int y = 9; y < 27; ++y) {
      for (int x = 9; x < 27; ++x) {
        if ((7 * x + 5 * y + x * y) % 3 != 0) continue;
        const int left = (x + kQuietZone) * module, top = (y + kQuietZone) * module;
        const uint8_t other = 255 - wrong.At(left, top);
        peers::Paste(wrong, GrayPicture(module, module, other), left, top);
      }
    }
    const GrayPicture right = DrawQr("Right", module, 5);
    GrayPicture page(wrong.width + right.width, right.height);
    peers::Paste(page, wrong, 0, 0);
    peers::Paste(page, right, wrong.width, 0);
    ScanContext context(GrayImage(page.pixels, page.width));
    ASSERT_EQ(QrReader::ReadAll(context, true, false).size(), 1u);
    // No pixel of the page may still be quite black: the symbol that could not be read is wiped as
    // well as the one that was.
    EXPECT_EQ(std::ranges::count(context.Gray().Data(), 0), 0) << module << " pixels a module";
  }
}

// As designers and engravers like them, finder patterns and all.
TEST(QrReader, ReadsModulesDrawnAsSeparateDots) {
  for (const std::string text : {"DOTS", "https://example.com/dots?apart=1234567890"}) {
    const GrayPicture modules = DrawQr(text, 1);
    for (const int pitch : {6, 8, 12, 20, 37}) {
      for (const double share : {0.6, 0.7, 0.8}) {
        for (const int degrees : {0, 10, 90}) {
          // The last argument is the width of a dot: 0.6 of a pitch of 6 is 3.6 pixels with a gap
          // of 2.4, so not even the bars of the finder patterns hold together.
          const GrayPicture dots = peers::DrawDots(modules, pitch, share * pitch);
          const auto results = ScanPicture(peers::Turn(dots, degrees), BarCodeReadType::QR);
          EXPECT_EQ(Describe(results), "QR " + text + "|\n")
              << share << " of " << pitch << " at " << degrees;
        }
      }
    }
  }
}

TEST(QrReader, ReportsTypeCornersAndAngle) {
  const GrayPicture symbol = DrawQr("Corners", 4, 1);
  ScanContext context(GrayImage(symbol.pixels, symbol.width), BarCodeReadType::QR);
  ScanPipeline(context.ReadTypeMask()).Process(context);
  ASSERT_EQ(context.Results().size(), 1u);
  const DecodeResult& result = context.Results()[0];
  EXPECT_EQ(result.readType, BarCodeReadType::QR);
  EXPECT_EQ(result.Text(), u"Corners");
  // Four modules of quiet zone give 16, and 21 modules of 4 pixels more give 100. The corners run
  // clockwise from the top left.
  EXPECT_EQ(result.points, (std::vector<Point>{{16, 16}, {100, 16}, {100, 100}, {16, 100}}));
  EXPECT_NEAR(result.angle, 0, 0.5);

  // The angle is that of the way from the first point to the second, counted against the clock
  // with y growing downwards: up and right is 45, down and right is 315 and not -45.
  EXPECT_NEAR(QrReader::SymbolAngle({0, 0}, {100, -100}), 45, 1e-6);
  EXPECT_NEAR(QrReader::SymbolAngle({0, 0}, {100, 100}), 315, 1e-6);
  EXPECT_NEAR(QrReader::SymbolAngle({0, 0}, {-100, 0}), 180, 1e-6);
}

TEST(QrReader, ReadsNothingOnOtherPages) {
  // The last two are narrower than the seven modules of a finder pattern even at one pixel each,
  // so they try the search where the picture has no room for one.
  const GrayPicture pages[] = {peers::TextPage(800, 600),
                               peers::PhotoPage(800, 600),
                               peers::HalftonePage(800, 600),
                               peers::HatchingPage(800, 600),
                               peers::DrawZint({.symbology = 71}, "Data Matrix", 3, 4),
                               GrayPicture(1, 1),
                               GrayPicture(5, 900, 0)};
  for (const GrayPicture& page : pages) EXPECT_EQ(Read(page, true, true), "");
}

}  // namespace
}  // namespace korvo::scanner
