/*
 * Reads Data Matrix symbols from whole pictures. Read runs ReadAll and joins the texts, each with
 * a line break, so that a comparison also fails on a symbol found twice or a wrong one beside it.
 * The tests go through sizes, turns and module widths, then wear, pale prints, large pages, lines
 * nearby and fat painting; ReadHard is called directly for single pale symbols. The last test
 * bounds the time spent on a picture full of edges that holds no symbol.
 */
#include "scanner/matrix/data_matrix/data_matrix_reader.h"

#include <gtest/gtest.h>

#include <ctime>
#include <functional>

#include "tests/support/ecc000140_symbols.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

constexpr int kDataMatrix = 71;

std::string Read(const GrayPicture& picture) { return TextsOf(picture, DataMatrixReader::ReadAll); }

TEST(DataMatrixReader, ReadsEverySizeAtAnyTurn) {
  for (int size = 1; size <= 30; ++size) {
    const GrayPicture picture =
        peers::DrawZint({.symbology = kDataMatrix, .option2 = size}, "A1", 3, 4);
    for (const int degrees : {0, 20, 45, 90, 135, 200, 290}) {
      EXPECT_EQ(Read(peers::Turn(picture, degrees)), "A1\n") << size << " at " << degrees;
    }
  }
}

// All modules beside a solid edge may be dark.
TEST(DataMatrixReader, ReadsEveryNumber) {
  for (const char* text : {"098531", "001431", "123456"}) {
    EXPECT_EQ(Read(peers::DrawZint({.symbology = kDataMatrix}, text, 5, 2)),
              text + std::string("\n"));
  }
}

// A standard fax has twice as many dots across as down.
TEST(DataMatrixReader, ReadsSqueezedSymbolsOfEverySize) {
  for (int size = 1; size <= 30; ++size) {
    const GrayPicture symbol =
        peers::DrawZint({.symbology = kDataMatrix, .option2 = size}, "A1", 4, 4);
    // Modules of 4 rows become 2.4 or 1.92 rows high. Rows are copied whole or left out, so that
    // modules of one column can differ in height by a row.
    for (const double height : {0.6, 0.48}) {
      GrayPicture squeezed(symbol.width, ToInt(symbol.height * height));
      for (int y = 0; y < squeezed.height; ++y) {
        for (int x = 0; x < symbol.width; ++x) squeezed.At(x, y) = symbol.At(x, ToInt(y / height));
      }
      EXPECT_EQ(Read(squeezed), "A1\n") << size << " at " << height;
      // Turned, the symbol is squeezed across instead of down.
      EXPECT_EQ(Read(peers::Turn(squeezed, 90)), "A1\n") << size << " at " << height;
    }
  }
}

TEST(DataMatrixReader, ReadsTheOlderKindToo) {
  for (const int length : {1, 5, 20, 60, 120}) {
    const std::string text(length, 'Q');
    const GrayImage modules = peers::DrawEcc000140(3, 4, text);
    // One pixel for each module, with 4 of paper on each side; enlarged below to 3 pixels.
    GrayPicture picture(modules.Width() + 8, modules.Height() + 8);
    for (int y = 0; y < modules.Height(); ++y) {
      for (int x = 0; x < modules.Width(); ++x) picture.At(x + 4, y + 4) = modules.Row(y)[x];
    }
    for (const int degrees : {0, 30, 90, 225}) {
      EXPECT_EQ(Read(peers::Turn(peers::Resize(picture, 3), degrees)), text + "\n")
          << length << " at " << degrees;
    }
  }
}

TEST(DataMatrixReader, ReadsWornSymbols) {
  // The wear is done to a picture that includes its quiet zone, which is 4 modules wide where a
  // case names no other.
  const struct {
    const char* name;
    double moduleSize;
    std::function<GrayPicture(const GrayPicture&)> wear;
    int quietZone = 4;
  } cases[] = {
      {"small", 1.5, [](const auto& p) { return p; }},
      {"without a quiet zone", 3, [](const auto& p) { return p; }, 0},
      {"across a shadow's edge", 3, [](const auto& p) { return peers::CastShadow(p, 0.4, 45); }},
      {"of single pixels", 1.03, [](const auto& p) { return p; }},
      {"small, blurred", 2.3, [](const auto& p) { return peers::Blur(p, 1.6); }},
      {"small, noisy", 1.7,
       [](const auto& p) { return peers::AddNoise(peers::Blur(p, 0.8), 30, 1); }},
      {"small, turned", 1.6,
       [](const auto& p) { return peers::AddNoise(peers::Blur(peers::Turn(p, 34), 0.7), 15, 1); }},
      {"round a bottle", 4, [](const auto& p) { return peers::Bend(p, 130); }, 10},
      {"shaded", 4, [](const auto& p) { return peers::Shade(p, 0.15); }},
      {"noisy", 3, [](const auto& p) { return peers::AddNoise(p, 40, 1); }},
      {"blurred", 4, [](const auto& p) { return peers::Blur(p, 1.5); }},
      {"tilted", 5,
       [](const auto& p) {
         const double w = p.width, h = p.height;
         // The corners go to new places, clockwise from the top left. No two opposite sides stay
         // parallel, so the grid has to be read in perspective.
         return peers::Tilt(p, p.width, p.height,
                            {{{0.2 * w, 0.1 * h}, {0.9 * w, 0}, {w, 0.9 * h}, {0, h}}});
       }},
  };
  for (const auto& c : cases) {
    const std::string text = "worn, but not out";
    const GrayPicture picture =
        peers::DrawZint({.symbology = kDataMatrix}, text, c.moduleSize, c.quietZone);
    EXPECT_EQ(Read(c.wear(picture)), text + "\n") << c.name;
  }
}

// As on the bottoms of vials: their paper is darker than all that surrounds them.
TEST(DataMatrixReader, ReadsPaleSymbolsOnGreyThings) {
  const auto vial = [](const char* text) {
    const GrayPicture symbol = peers::DrawZint({.symbology = kDataMatrix}, text, 3, 2);
    // Dark modules of 70 and paper of 110 leave a contrast of 40 instead of 255.
    return peers::Recolor(symbol, 70, 110);
  };
  const auto see = [](const GrayPicture& picture) {
    return peers::AddNoise(peers::Blur(picture, 0.8), 3, 1);
  };
  GrayPicture one(400, 200, 150), rack(400, 200, 150);
  peers::Paste(one, vial("4711"), 40, 110);
  peers::Paste(rack, peers::DrawZint({.symbology = kDataMatrix}, "rack", 3, 2), 20, 20);
  for (const int x : {40, 150, 260}) peers::Paste(rack, vial("4711"), x, 110);
  EXPECT_EQ(TextsOf(see(one), DataMatrixReader::ReadHard), "4711\n");
  // Equal texts in different places are separate symbols and must all be reported.
  EXPECT_EQ(Read(see(rack)), "rack\n4711\n4711\n4711\n");
}

// On a square of paper that does not fill the area that it stands out in.
TEST(DataMatrixReader, ReadsPaleSymbolsOnTurnedVials) {
  const GrayPicture symbol = peers::DrawZint({.symbology = kDataMatrix}, "4711", 4, 2);
  for (const int turn : {15, 30, 40, 60}) {
    GrayPicture tube(240, 240, 30), seen(110, 110);
    // The symbol is 10 + 2 * 2 modules of 4 pixels, 56 in all, and 92 + 56 + 92 = 240: it lies in
    // the middle and stays there when turned.
    peers::Paste(tube, peers::Recolor(symbol, 95, 125), 92, 92);
    const GrayPicture turned = peers::Turn(tube, turn);
    // Both offsets are negative, so that only the middle 110 by 110 pixels of the turned picture
    // are kept. The symbol's diagonal of about 79 fits into them at any turn.
    peers::Paste(seen, turned, (seen.width - turned.width) / 2, (seen.height - turned.height) / 2);
    const GrayPicture noisy = peers::AddNoise(peers::Blur(seen, 1), 5, turn);
    EXPECT_EQ(TextsOf(noisy, DataMatrixReader::ReadHard), "4711\n") << turn;
  }
}

// There fewer rows are looked at.
TEST(DataMatrixReader, ReadsSmallSymbolsOfLargePictures) {
  GrayPicture page(2400, 1800);
  const GrayPicture symbol = peers::DrawZint({.symbology = kDataMatrix}, "found", 3, 4);
  peers::Paste(page, peers::Turn(symbol, 20), 1150, 850);
  EXPECT_EQ(Read(page), "found\n");
  EXPECT_EQ(Read(peers::CastShadow(page, 0.4, 45)), "found\n");
}

// They lie between those rows, and all their edges are short.
TEST(DataMatrixReader, ReadsSymbolsOfSinglePixelsWhereverTheyStand) {
  // Zint numbers its 24 squares first, so the first oblong has number 25.
  constexpr int k8By18 = 25;
  const GrayPicture symbol =
      peers::DrawZint({.symbology = kDataMatrix, .option2 = k8By18}, "2468", 1, 1);
  for (int turn = 0; turn < 360; turn += 90) {
    const GrayPicture turned = peers::Turn(symbol, turn);
    // Each step moves the symbol one pixel right and down, which changes how it lies to the rows
    // that are looked at.
    for (int place = 0; place < 20; ++place) {
      // The size of an A4 page at 300 dots per inch.
      GrayPicture page(3508, 2480);
      peers::Paste(page, turned, 1000 + place, 500 + place);
      EXPECT_EQ(Read(page), "2468\n") << turn << " at " << place;
    }
  }
}

// As in a table: with one row of paper between its edge and a line.
TEST(DataMatrixReader, ReadsSymbolsOfSinglePixelsBesideLines) {
  const GrayPicture symbol = peers::DrawZint({.symbology = kDataMatrix}, "a line", 1, 0);
  GrayPicture cell(symbol.width + 20, symbol.height + 20);
  peers::Paste(cell, symbol, 10, 10);
  // The symbol ends at row 9 + height; row 10 + height stays paper, and the line is the row after
  // it.
  for (int x = 0; x < cell.width; ++x) cell.At(x, 11 + symbol.height) = 0;
  for (int turn = 0; turn < 360; turn += 90) EXPECT_EQ(Read(peers::Turn(cell, turn)), "a line\n");
}

// Their edges were rounded: all modules seem to be wider than they are.
TEST(DataMatrixReader, ReadsTheSmallestSymbolsWithFractionsOfPixels) {
  // Edges due at 2.55, 5.1 and 7.65 pixels cannot lie evenly on whole ones.
  for (const double module : {1.6, 2.55, 3.4}) {
    EXPECT_EQ(Read(peers::DrawZint({.symbology = kDataMatrix}, "9052", module, 2)), "9052\n")
        << module;
  }
}

// As software without antialiasing paints them: black wherever a module touches a pixel, so that
// light modules lack one. A frame stands a module away, which is a pixel less, too.
TEST(DataMatrixReader, ReadsSymbolsThatArePaintedTooFatInTheirFrames) {
  constexpr int k10By10 = 1, k8By18 = 25, kModule = 3, kAround = 8;
  for (const int size : {k10By10, k8By18}) {
    const auto modules = peers::ZintModules({.symbology = kDataMatrix, .option2 = size}, "31");
    const int columns = static_cast<int>(modules[0].size()),
              rows = static_cast<int>(modules.size());
    GrayPicture picture(columns * kModule + 2 * kAround, rows * kModule + 2 * kAround);
    const auto paint = [&](int x, int y, int width, int height) {
      for (int i = 0; i < width * height; ++i) picture.At(x + i % width, y + i / width) = 0;
    };
    for (int y = 0; y < rows; ++y) {
      for (int x = 0; x < columns; ++x) {
        if (!modules[y][x]) continue;
        // A dark module covers 4 pixels at a step of 3, so that a single light one between two
        // dark ones keeps 2.
        paint(kAround + x * kModule, kAround + y * kModule, kModule + 1, kModule + 1);
      }
    }
    // With 10 columns the lines stand at 5 and 41. Modules cover 8 to 38 at most, which leaves 2
    // pixels of paper at either side.
    const int near = kAround - kModule, right = columns * kModule + kAround + kModule;
    const int bottom = rows * kModule + kAround + kModule;
    paint(near, near, right - near, 1);
    paint(near, bottom, right - near, 1);
    paint(near, near, 1, bottom - near);
    // One pixel longer, for the corner that the bottom line stops short of.
    paint(right, near, 1, bottom - near + 1);
    for (int turn = 0; turn < 360; turn += 90) {
      EXPECT_EQ(Read(peers::Turn(picture, turn)), "31\n") << size << " at " << turn;
    }
  }
}

// The ends of all bars lie on the same long edge.
TEST(DataMatrixReader, LooksAtLongRowsOfBarsInNoTime) {
  GrayPicture bars(70'000, 24);
  for (int y = 2; y < bars.height - 2; ++y) {
    // Two dark columns and a light one in turn make some 23,000 bars. Comparing each with all
    // others would take over 500 million steps.
    for (int x = 2; x < bars.width; ++x) bars.At(x, y) = x % 3 ? 0 : 255;
  }
  // Counts processor time, so that other programs running meanwhile hardly matter.
  const std::clock_t start = std::clock();
  EXPECT_EQ(Read(bars), "");
  EXPECT_LT(std::clock() - start, 6 * CLOCKS_PER_SEC);
}

}  // namespace
}  // namespace korvo::scanner
