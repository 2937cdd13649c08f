/*
 * Draws Aztec symbols, wears them as printers, cameras and scaling do, and checks that their texts
 * come back. Read runs ReadAll by itself, one test runs ReadBlurred, and two go through
 * ScanPicture with Aztec as the only type asked for. The texts are joined with a line break after
 * each, so comparing the strings also checks how many were read and in what order. Where single
 * misses are tolerated, a test counts its hits over many sizes or seeds and sets a floor. ReadAll
 * also changes the picture in its context, which one test looks at afterwards.
 */
#include "scanner/matrix/aztec/aztec_reader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "tests/support/pages.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

// The number by which Zint knows the symbology.
constexpr int kAztec = 92;

std::string Read(const GrayPicture& picture) { return TextsOf(picture, AztecReader::ReadAll); }

TEST(AztecReader, ReadsEverySizeAtAnyTurn) {
  // Zint counts the compact sizes as 1 to 4 and the full ones as 5 to 36, so both kinds of rings
  // are turned. That makes 36 sizes at 7 angles each.
  for (int size = 1; size <= 36; ++size) {
    const GrayPicture picture = peers::DrawZint({.symbology = kAztec, .option2 = size}, "A1", 3, 4);
    for (const int degrees : {0, 20, 45, 90, 135, 200, 290}) {
      EXPECT_EQ(Read(peers::Turn(picture, degrees)), "A1\n") << size << " at " << degrees;
    }
  }
}

TEST(AztecReader, ReadsWornSymbols) {
  // The module size belongs to the case, because each kind of wear needs its own number of pixels
  // to remain readable. A case that names no quiet zone gets 4 modules.
  const struct {
    const char* name;
    double moduleSize;
    std::function<GrayPicture(const GrayPicture&)> wear;
    int quietZone = 4;
  } cases[] = {
      {"small", 1.5, [](const auto& p) { return p; }},
      {"without a quiet zone", 3, [](const auto& p) { return p; }, 0},
      {"shaded", 4, [](const auto& p) { return peers::Shade(p, 0.15); }},
      {"noisy", 3, [](const auto& p) { return peers::AddNoise(p, 40, 1); }},
      {"blurred", 4, [](const auto& p) { return peers::Blur(p, 1.5); }},
      {"printed too thick", 4,
       [](const auto& p) {
         GrayPicture thick = p;
         for (int y = 1; y < p.height; ++y) {
           for (int x = 1; x < p.width; ++x) {
             // Each pixel takes the darkest of itself and its neighbours to the left and above, so
             // dark grows by one pixel to the right and down: at 4 pixels a module, a single dark
             // one becomes 5 wide and a light one 3. It reads from p, not from thick, or the dark
             // would spread on across the whole picture.
             thick.At(x, y) = std::min({p.At(x, y), p.At(x - 1, y), p.At(x, y - 1)});
           }
         }
         return thick;
       }},
      {"round a bottle", 4, [](const auto& p) { return peers::Bend(p, 120); }},
      {"on a bag", 4, [](const auto& p) { return peers::Crumple(p, 2, 100, 1); }},
      {"half in the shadow", 3, [](const auto& p) { return peers::CastShadow(p, 0.3, 60); }},
      {"tilted", 5,
       [](const auto& p) {
         const double w = p.width, h = p.height;
         // The corners are where the top left, top right, bottom right and bottom left of the
         // picture go, so no two sides stay parallel.
         return peers::Tilt(p, p.width, p.height,
                            {{{0.2 * w, 0.1 * h}, {0.9 * w, 0}, {w, 0.9 * h}, {0, h}}});
       }},
  };
  for (const auto& c : cases) {
    const std::string text = "worn, but not out";
    // 0 leaves the size to Zint, which picks a small symbol for this text, while 12 forces a large
    // one.
    for (const int size : {0, 12}) {
      const GrayPicture picture =
          peers::DrawZint({.symbology = kAztec, .option2 = size}, text, c.moduleSize, c.quietZone);
      EXPECT_EQ(Read(c.wear(picture)), text + "\n") << c.name << " of size " << size;
    }
  }
}

// Most pixels hold the mean of two modules, and lines may touch the symbol on both sides.
TEST(AztecReader, ReadsWhatAComputerDrewWithHardlyMoreThanAPixelForEachModule) {
  for (const double module : {1.0, 1.07, 1.13, 1.19, 1.3, 1.5}) {
    for (const int size : {1, 3, 4, 7, 9, 14}) {
      // One pixel a module and no quiet zone: Resize then mixes neighbouring modules into greys,
      // and the symbol's edge meets the lines directly.
      const GrayPicture drawn =
          peers::DrawZint({.symbology = kAztec, .option2 = size}, "tiny", 1, 0);
      const GrayPicture small = peers::Resize(drawn, module);
      GrayPicture page(small.width + 40, small.height + 40);
      // A black band 2 rows higher than the symbol is covered with white from its second row on,
      // which leaves a single black line above and one below. For a symbol of 15 rows the band
      // covers rows 19 to 35 and the white 20 to 34, so the lines are rows 19 and 35.
      peers::Paste(page, GrayPicture(page.width, small.height + 2, 0), 0, 19);
      peers::Paste(page, GrayPicture(page.width, small.height), 0, 20);
      peers::Paste(page, small, 20, 20);
      for (const int degrees : {0, 90, 180, 270}) {
        const auto results = ScanPicture(peers::Turn(page, degrees), BarCodeReadType::Aztec);
        // Stops the test here if nothing was read, since the next line takes the first result.
        ASSERT_EQ(results.size(), 1u)
            << size << " with " << module << " pixels a module at " << degrees;
        EXPECT_EQ(results[0].Text(), u"tiny");
      }
    }
  }
}

// Its mode message and data make one more dark ring, but for a few modules.
TEST(AztecReader, ReadsACompactSymbolWithDataLikeAFullOnesRings) {
  EXPECT_EQ(Read(peers::DrawZint({.symbology = kAztec}, "Q", 3, 4)), "Q\n");
}

// No module can be told by itself there: each of them shares its grey with those around.
TEST(AztecReader, ReadsWhatOnlyLooksLikeASymbol) {
  const struct {
    const char* name;
    double moduleSize;
    std::function<GrayPicture(const GrayPicture&)> wear;
  } cases[] = {
      {"a pixel for each module", 1.03, [](const auto& p) { return p; }},
      {"small and turned", 1.35, [](const auto& p) { return peers::Turn(p, 25); }},
      {"blurred", 2.3, [](const auto& p) { return peers::Blur(p, 1.6); }},
      {"large, blurred, turned and shaded", 5,
       [](const auto& p) { return peers::Shade(peers::Blur(peers::Turn(p, 250), 3), 0.5); }},
      {"out of focus", 4, [](const auto& p) { return peers::Defocus(p, 4); }},
      {"small and noisy", 1.7,
       [](const auto& p) { return peers::AddNoise(peers::Blur(p, 0.7), 20, 1); }},
  };
  const auto read = [](const GrayPicture& picture) {
    // Calls ReadBlurred directly, so a case can't pass because the ordinary way of reading managed
    // it.
    return TextsOf(picture, AztecReader::ReadBlurred);
  };
  for (const auto& c : cases) {
    for (const int size : {1, 3, 6, 10}) {
      // The smallest symbol has little room, so it gets the short text.
      const std::string text = size < 3 ? "dim" : "dim, but there";
      const GrayPicture picture =
          peers::DrawZint({.symbology = kAztec, .option2 = size}, text, c.moduleSize, 4);
      EXPECT_EQ(read(c.wear(picture)), text + "\n") << c.name << " of size " << size;
    }
  }
}

// Their modules cross like rings in many places.
TEST(AztecReader, ReadsPagesFullOfLargeSymbols) {
  const std::string text(1500, 'x');
  const GrayPicture symbol = peers::DrawZint({.symbology = kAztec}, text, 4, 4);
  GrayPicture page(4 * symbol.width, 4 * symbol.height);
  std::string all;
  // The symbols are all alike, so the comparison says nothing about their order, only that there
  // are exactly 16.
  for (int i = 0; i < 16; ++i) {
    peers::Paste(page, symbol, i % 4 * symbol.width, i / 4 * symbol.height);
    all += text + "\n";
  }
  EXPECT_EQ(Read(page), all);
}

// Wherever it stands on a page, however small it is there.
TEST(AztecReader, ReadsSmallSymbolsOnLargePages) {
  for (const int module : {1, 3}) {
    const GrayPicture symbol = peers::DrawZint({.symbology = kAztec}, "A1", module, 4);
    // Eight rows in a sequence give each remainder of a division by 8. A search that skips rows or
    // works on a picture shrunk by 2, 4 or 8 thus meets the symbol at each offset.
    for (int y = 3000; y < 3008; ++y) {
      GrayPicture page(500, 3500);
      peers::Paste(page, symbol, 100, y);
      EXPECT_EQ(Read(page), "A1\n") << y << ", " << module << " pixels a module";
    }
  }
}

// Some modules are a pixel wide there, and others two.
TEST(AztecReader, ReadsModulesRoundedToWholePixels) {
  // Counts hits, because at some sizes the rounding may ruin a symbol: 6 misses out of 200 are
  // allowed.
  int read = 0;
  for (int i = 0; i < 200; ++i) {
    const std::string text = std::to_string(1000 + i) + (i < 100 ? "" : "H0exCGERY9jZVgKq");
    const GrayPicture modules = peers::DrawZint({.symbology = kAztec}, text, 1, 4);
    // Runs from 1.7 to 2.69 pixels twice, first with short texts and then with long ones that need
    // larger symbols.
    const double size = 1.7 + i % 100 * 0.01;
    read += Read(peers::ResizeRounded(modules, size)) == text + "\n";
  }
  EXPECT_GE(read, 194);
}

TEST(AztecReader, ReadsRoundedModulesThatStandOnACorner) {
  int read = 0;
  for (int i = 0; i < 280; ++i) {
    const std::string text = std::to_string(1000 + i);
    const GrayPicture modules = peers::DrawZint({.symbology = kAztec}, text, 1, 4);
    // Four neighbouring values of i share a size, and each takes another corner to stand on: 45,
    // 135, 225 and 315 degrees. That gives 70 sizes from 2 to 2.69 pixels.
    const GrayPicture picture =
        peers::Turn(peers::ResizeRounded(modules, 2 + i / 4 * 0.01), 45 + i % 4 * 90);
    const auto results = ScanPicture(picture, BarCodeReadType::Aztec);
    // The number of results is checked first, so results[0] is only touched where there is one. A
    // second result counts as a miss too.
    read += results.size() == 1 && ToUtf8(results[0].Text()) == text;
  }
  EXPECT_EQ(read, 280);
}

// As printers do that know no greys: light modules lose up to a pixel.
TEST(AztecReader, ReadsModulesThatBlackenEachPixelTheyTouch) {
  int read = 0;
  for (int i = 0; i < 80; ++i) {
    const std::string text = std::to_string(1000 + i) + (i % 2 ? "" : "H0exCGERY9jZVgKq");
    const GrayPicture modules = peers::DrawZint({.symbology = kAztec}, text, 1, 0);
    // Size and start change together, so the module edges fall on ever different fractions of a
    // pixel.
    const double size = 2 + i * 0.01, start = 20 + i * 0.37;
    const int side = static_cast<int>(modules.width * size + start) + 20;
    GrayPicture picture(side, side);
    for (int y = 0; y < modules.height; ++y) {
      for (int x = 0; x < modules.width; ++x) {
        // Only dark modules are printed. A light one is whatever its neighbours leave.
        if (modules.At(x, y) != 0) continue;
        const int left = static_cast<int>(start + x * size),
                  top = static_cast<int>(start + y * size);
        // The left edge is rounded down and the right one up. With a size of 2.01 and a start of
        // 20.37, module 0 covers columns 20 to 22 and module 2 begins at 24, so a light module 1
        // between them keeps just column 23.
        const int right = static_cast<int>(std::ceil(start + (x + 1) * size));
        const int bottom = static_cast<int>(std::ceil(start + (y + 1) * size));
        peers::Paste(picture, GrayPicture(right - left, bottom - top, 0), left, top);
      }
    }
    read += Read(picture) == text + "\n";
  }
  EXPECT_GE(read, 78);
}

// A few can be read as they are, the others once their gaps are filled.
TEST(AztecReader, ReadsAllOfABadlyPrintedTable) {
  constexpr int kColumns = 4, kRows = 3, kPitch = 120, kPages = 10;
  GrayPicture page(kColumns * kPitch, kRows * kPitch);
  for (int i = 0; i < kColumns * kRows; ++i) {
    peers::Paste(page, peers::DrawZint({.symbology = kAztec}, "CELL" + std::to_string(i), 4, 3),
                 i % kColumns * kPitch, i / kColumns * kPitch);
  }
  int64_t read = 0;
  for (uint32_t seed = 1; seed <= kPages; ++seed) {
    // Rows use the seeds 1 to 10 and columns 11 to 20, so no two calls draw on the same seed.
    const GrayPicture rows = peers::DropRows(page, 0.12, seed);
    // Counts line breaks, which is one for each symbol read. Of the 120 on ten pages, 2 may be
    // missed.
    read += std::ranges::count(Read(peers::DropColumns(rows, 0.12, seed + kPages)), '\n');
  }
  EXPECT_GE(read, kColumns * kRows * kPages - 2);
}

// All above it looks like rings with modules of a pixel or two.
TEST(AztecReader, ReadsASymbolBelowMuchNoise) {
  const GrayPicture symbol = peers::DrawZint({.symbology = kAztec}, "below", 3, 4);
  GrayPicture page = peers::PhotoPage(1000, 750);
  // Near the bottom right corner, so a search that runs from the top has to get through the noisy
  // photo first and must not give up there.
  peers::Paste(page, peers::Turn(symbol, 20), 750, 500);
  for (const uint32_t seed : {1, 2, 3}) {
    EXPECT_EQ(Read(peers::AddNoise(page, 45, seed)), "below\n") << seed;
  }
}

// Some of them torn: each that was read is worth a look at others.
TEST(AztecReader, ReadsAsManyAsThereAre) {
  constexpr int kSide = 30, kPitch = 24;
  GrayPicture page(kSide * kPitch, kSide * kPitch);
  std::string all;
  for (int i = 0; i < kSide * kSide; ++i) {
    const std::string text = std::to_string(100000 + i);
    GrayPicture symbol = peers::DrawZint({.symbology = kAztec}, text, 1, 3);
    // Every tenth symbol loses the right third of its width. With 30 in a row these are columns 0,
    // 10 and 20, so 90 are torn and 810 have to be read.
    if (i % 10 == 0) {
      peers::Paste(symbol, GrayPicture(symbol.width, symbol.height), symbol.width * 2 / 3, 0);
    } else {
      // The texts are added row by row, so the reader has to return them in that order as well.
      all += text + "\n";
    }
    peers::Paste(page, symbol, i % kSide * kPitch, i / kSide * kPitch);
  }
  EXPECT_EQ(Read(page), all);
}

// Its modules are as plain as can be: nobody needs to look at them again.
TEST(AztecReader, WhitesOutWhatIsPlainAndSaysNothing) {
  for (const int module : {4, 5}) {
    GrayPicture torn = peers::DrawZint({.symbology = kAztec}, "torn to pieces", module, 4);
    // The core reaches 6 modules from the middle and is left whole, so the symbol is still found.
    // Only the data around it is torn.
    const int middle = torn.width / 2, core = 6 * module;
    for (int y = 0; y < torn.height; ++y) {
      for (int x = 0; x < torn.width; ++x) {
        const bool isCore = std::max(std::abs(x - middle), std::abs(y - middle)) < core;
        // Whites out two of five modules in each row, shifted from row to row: columns 0, 1, 5 and
        // 6 in row 0, then 3, 4, 8 and 9 in row 1. The quiet zone is a whole number of modules, so
        // the pattern falls on whole modules and leaves no half ones.
        if (!isCore && (x / module + 2 * (y / module)) % 5 < 2) torn.At(x, y) = 255;
      }
    }
    GrayPicture page(3 * torn.width, 2 * torn.height);
    peers::Paste(page, torn, torn.width, 0);
    ScanContext context(GrayImage(page.pixels, page.width));
    EXPECT_TRUE(AztecReader::ReadAll(context).empty());
    // ReadAll has to run before this. It found no text, yet no black pixel may be left, neither in
    // the symbol nor anywhere else on the page.
    EXPECT_EQ(std::ranges::count(context.Gray().Data(), 0), 0) << module << " pixels a module";
  }
}

TEST(AztecReader, ReadsTurnedCrowdsOfSmallModules) {
  constexpr int kSide = 8, kPitch = 42;
  GrayPicture page(kSide * kPitch, kSide * kPitch);
  for (int i = 0; i < kSide * kSide; ++i) {
    peers::Paste(page, peers::DrawZint({.symbology = kAztec}, "CROWD" + std::to_string(i), 2, 2),
                 i % kSide * kPitch, i / kSide * kPitch);
  }
  for (const int degrees : {3, 30}) {
    const std::string texts = Read(peers::Turn(page, degrees));
    // Only the number is checked, since on a turned page the order need not be that of the rows
    // they were pasted in. All 64 are expected at both angles.
    EXPECT_EQ(std::ranges::count(texts, '\n'), kSide * kSide) << degrees;
  }
}

}  // namespace
}  // namespace korvo::scanner
