#include "scanner/postal/postal_recognizer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>

#include "scanner/context/read_types.h"
#include "scanner/context/scan_context.h"
#include "scanner/postal/bar_row.h"
#include "scanner/postal/bar_row_finder.h"
#include "scanner/postal/grey_plane.h"
#include "scanner/postal/postal_decoders.h"
#include "scanner/scan_pipeline.h"
#include "tests/support/pages.h"
#include "tests/support/postal_symbols.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using R = BarCodeReadType;

DecodeResultList Read(const peers::GrayPicture& picture) {
  ScanContext context(GrayImage(picture.pixels, picture.width), ReadTypeMask::kPostal);
  ScanPipeline(context.ReadTypeMask()).Process(context);
  return std::move(context.Results());
}

TEST(PostalRecognizer, ReadsWornSymbolsAtAnyAngle) {
  // In pixels, but `darkest`: what is left of the light at the right end.
  const struct {
    double bar, blur, noise, darkest;
  } wears[] = {{1.3, 0.1, 0, 1},  {1.5, 0.1, 4, 1},  {1.7, 0.8, 30, 1}, {2.3, 1.4, 0, 1},
               {2.3, 0.1, 40, 1}, {2.5, 1, 5, 0.25}, {4, 3, 0, 1},      {6, 2, 20, 0.4}};
  std::mt19937 random(1);
  int read = 0, all = 0;
  for (const auto& [bar, blur, noise, darkest] : wears) {
    for (int i = 0; i < 4; ++i) {
      for (const PostalSymbol& code : RandomPostalSymbols(random)) {
        peers::GrayPicture worn = peers::DrawZint({.symbology = code.zint}, code.text, bar);
        if (i % 2) worn = peers::Turn(worn, random() % 360);
        worn = peers::AddNoise(peers::Shade(peers::Blur(worn, blur), darkest), noise, random());
        const DecodeResultList results = Read(worn);
        ++all;
        for (const DecodeResult& result : results) {
          EXPECT_EQ(ToUtf8(result.Text()), code.expected) << bar << " " << blur;
          EXPECT_EQ(result.readType, code.type);
        }
        read += results.size() == 1;
      }
    }
  }
  EXPECT_GE(read, all * 97 / 100) << "of " << all;
}

// A printer left rows out, and an office made dots of its greys.
TEST(PostalRecognizer, ReadsBrokenAndDottedBars) {
  std::mt19937 random(2);
  int broken = 0, dotted = 0, all = 0;
  for (int i = 0; i < 20; ++i) {
    for (const PostalSymbol& code : RandomPostalSymbols(random)) {
      const auto symbol = peers::DrawZint({.symbology = code.zint}, code.text, 1.7);
      const auto isRead = [&](const peers::GrayPicture& worn) {
        const DecodeResultList results = Read(worn);
        for (const auto& result : results) EXPECT_EQ(ToUtf8(result.Text()), code.expected);
        return results.size() == 1;
      };
      broken += isRead(peers::DropRows(symbol, 0.15, random()));
      dotted += isRead(peers::Scatter(peers::Recolor(peers::Blur(symbol, 0.5), 40, 220)));
      ++all;
    }
  }
  EXPECT_GE(broken, all * 90 / 100) << "of " << all;
  EXPECT_GE(dotted, all * 90 / 100) << "of " << all;
}

// Where such bars lie between the pixels there is an even grey, for many bars in a row: the hardly
// wider than a pixel they are, the more. Some of these nobody can tell apart.
TEST(PostalRecognizer, ReadsBarsOfOnePixel) {
  std::mt19937 random(1);
  int read = 0, all = 0;
  for (const double bar : {1.0, 1.02, 1.03, 1.08, 1.3}) {
    for (int i = 0; i < 12; ++i) {
      for (const PostalSymbol& code : RandomPostalSymbols(random)) {
        // The first bar begins at any part of a pixel.
        const auto modules = peers::DrawZint({.symbology = code.zint}, code.text, 1, 0);
        peers::GrayPicture page(modules.width + 60, modules.height + 20);
        peers::Paste(page, modules, 10 + static_cast<int>(random() % 40), 10);
        const auto symbol = peers::Resize(page, bar);
        const DecodeResultList results = Read(peers::Turn(symbol, i % 4 * 90));
        ++all;
        read += !results.empty();
        for (const DecodeResult& result : results) EXPECT_EQ(ToUtf8(result.Text()), code.expected);
      }
    }
  }
  EXPECT_GE(read, all * 98 / 100) << "of " << all;
}

// Lines down it have none beside them. The sanitizers tell who looks there.
TEST(BarRowFinder, StaysWithinPicturesOfOnePixelsWidth) {
  GrayImage image(1, 200, 255);
  for (int y = 0; y < image.Height(); y += 4) image.SetPixel(0, y, 0);
  EXPECT_TRUE(BarRowFinder(ImageView(std::move(image))).FindSeeds(90, 3).empty());
}

// Programs that draw no grey make all bars equally wide and their gaps not. Some printers paint
// every pixel that a bar touches. Such a picture may have been enlarged.
TEST(PostalRecognizer, ReadsBarsOfWholePixels) {
  constexpr int kMargin = 20;
  const struct {
    int bar, row;
    double pitch, scale;
  } prints[] = {
      {1, 1, 2.4, 1}, {1, 1, 2.6, 1}, {3, 2, 4.3, 1}, {2, 2, 3.3, 1.9}, {2, 2, 3.3, 2.24}};
  std::mt19937 random(7);
  for (const auto& [width, height, pitch, scale] : prints) {
    for (int i = 0; i < 8; ++i) {
      for (const PostalSymbol& code : RandomPostalSymbols(random)) {
        const auto modules = peers::DrawZint({.symbology = code.zint}, code.text, 1, 0);
        const int bars = (modules.width + 1) / 2;
        peers::GrayPicture page(static_cast<int>(bars * pitch) + 2 * kMargin,
                                modules.height * height + 2 * kMargin);
        for (int bar = 0; bar < bars; ++bar) {
          const int x = kMargin + static_cast<int>(bar * pitch);
          for (int y = 0; y < modules.height; ++y) {
            if (modules.At(2 * bar, y) > 0) continue;
            peers::Paste(page, peers::GrayPicture(width, height, 0), x, kMargin + y * height);
          }
        }
        const DecodeResultList results = Read(peers::Turn(peers::Resize(page, scale), i % 4 * 90));
        ASSERT_EQ(results.size(), 1) << code.expected << ", " << pitch << " times " << scale;
        EXPECT_EQ(ToUtf8(results[0].Text()), code.expected);
      }
    }
  }
}

// Some are a pixel wider than others then, the last one among them. Posts print 5, 9 or 11 digits,
// but others can be drawn, too.
TEST(PostalRecognizer, ReadsAnyNumberOfDigitsWhoseBarsWereRoundedToPixels) {
  const std::string digits = "71802083461";
  for (size_t count = 5; count <= digits.size(); ++count) {
    for (const double width : {1.2, 1.8, 2.6}) {
      auto symbol = peers::DrawZint({.symbology = 40}, digits.substr(0, count), width);
      for (uint8_t& pixel : symbol.pixels) pixel = pixel < 128 ? 0 : 255;
      const DecodeResultList results = Read(symbol);
      ASSERT_EQ(results.size(), 1) << count << " digits, " << width;
      EXPECT_EQ(ToUtf8(results[0].Text()), digits.substr(0, count));
    }
  }
}

// The ends of such bars must not seem to lie on a curve.
TEST(PostalRecognizer, FollowsLongRowsOfUnevenBars) {
  const auto modules = peers::DrawZint({.symbology = 82}, "87709891378", 1, 5);
  const DecodeResultList results = Read(peers::Turn(peers::ResizeRounded(modules, 3.82), 180));
  ASSERT_EQ(results.size(), 1);
  EXPECT_EQ(results[0].Text(), u"87709891378");
}

// A picture that is scaled to whole pixels may end one of them before its last bar does.
TEST(PostalRecognizer, ReadsSymbolsWhoseLastBarLacksAPixel) {
  std::mt19937 random(3);
  for (const bool isPlanet : {false, true}) {
    for (const int bar : {2, 3}) {
      const std::string digits = RandomText(random, 11, std::string_view("0123456789"));
      auto symbol = peers::DrawZint({.symbology = isPlanet ? 82 : 40}, digits, bar, 10);
      const int lastPixel = symbol.width - 10 * bar - 1;
      peers::Paste(symbol, peers::GrayPicture(1, symbol.height), lastPixel, 0);
      for (const int degrees : {0, 90, 180, 270}) {
        const DecodeResultList results = Read(peers::Turn(symbol, degrees));
        ASSERT_EQ(results.size(), 1) << digits << ", " << bar << " pixels, " << degrees;
        EXPECT_EQ(ToUtf8(results[0].Text()), digits);
      }
    }
  }
}

TEST(PostalRecognizer, ReadsSymbolsSeenFromAside) {
  // By how much each edge of the picture is shorter than the one that faces it.
  const struct {
    double left, right, top, bottom, bar, degrees;
  } views[] = {{0.08, 0, 0, 0, 1.5, 0},  {0, 0.08, 0, 0, 2, 4},   {0, 0, 0.08, 0, 2.5, 0},
               {0, 0, 0, 0.08, 4, 0},    {0.16, 0, 0, 0, 4, 0},   {0, 0.16, 0, 0, 3, -11},
               {0, 0, 0.16, 0, 1.5, 11}, {0, 0, 0, 0.16, 3, -11}, {0.08, 0, 0.08, 0, 2.5, 4}};
  std::mt19937 random(5);
  for (const auto& view : views) {
    for (int i = 0; i < 2; ++i) {
      for (const PostalSymbol& code : RandomPostalSymbols(random)) {
        const auto drawn = peers::DrawZint({.symbology = code.zint}, code.text, view.bar);
        const double w = drawn.width, h = drawn.height;
        const auto seen = peers::Tilt(drawn, drawn.width, drawn.height,
                                      {{{w * view.top / 2, h * view.left / 2},
                                        {w - w * view.top / 2, h * view.right / 2},
                                        {w - w * view.bottom / 2, h - h * view.right / 2},
                                        {w * view.bottom / 2, h - h * view.left / 2}}});
        const DecodeResultList results = Read(peers::Turn(seen, view.degrees));
        ASSERT_EQ(results.size(), 1) << code.expected << " in view " << &view - views;
        EXPECT_EQ(ToUtf8(results[0].Text()), code.expected);
      }
    }
  }
}

// Sharp as a computer draws them, as close to the edges of the picture as their bars reach.
TEST(PostalRecognizer, ReadsSharpSymbolsCutToTheirBars) {
  std::mt19937 random(2);
  for (const double bar : {1.0, 2.0, 3.0, 4.5}) {
    for (const int degrees : {0, 45, 90, 135, 180, 225, 270, 315}) {
      if (degrees % 90 != 0 && bar < 2) continue;
      for (const PostalSymbol& code : RandomPostalSymbols(random)) {
        // The shortest of Royal Mail's have few bars to be found by.
        const std::string text = code.type == R::RM4SCC ? code.text.substr(0, 5) : code.text;
        const std::string expected = code.type == R::RM4SCC ? text : code.expected;
        const auto symbol = peers::DrawZint({.symbology = code.zint}, text, bar, 0);
        const int side = static_cast<int>(std::ceil(3 * bar));
        peers::GrayPicture cut(symbol.width + 2 * side, symbol.height);
        peers::Paste(cut, symbol, side, 0);
        const DecodeResultList results = Read(peers::Turn(cut, degrees));
        ASSERT_EQ(results.size(), 1) << expected << ", " << bar << " pixels, " << degrees;
        EXPECT_EQ(ToUtf8(results[0].Text()), expected);
      }
    }
  }
}

// A tenth of all parts of a POSTNET or PLANET code have the right check digit.
TEST(PostalRecognizer, TakesNoPartForAWholeCode) {
  constexpr int kPitch = 6;
  // 158041 is a code itself.
  const std::string whole = "217158041";
  const auto symbol = peers::DrawZint({.symbology = 40}, whole, kPitch / 2, 10);
  int parts = 0;
  for (int gap = 0; gap < symbol.width; gap += kPitch) {
    for (const int covered : {kPitch, 2 * kPitch}) {
      peers::GrayPicture torn = symbol;
      peers::Paste(torn, peers::GrayPicture(covered, symbol.height), gap, 0);
      for (const DecodeResult& result : Read(torn)) {
        EXPECT_EQ(ToUtf8(result.Text()), whole) << "torn at " << gap;
        ++parts;
      }
    }
  }
  EXPECT_GT(parts, 0);
}

// Where something covers bars in the middle, what is left on one side may be as long as a code and
// have the right check digit. The bars behind the gap tell, and so does half a bar.
TEST(PostalRecognizer, TakesNoPartBesideAGapForAWholeCode) {
  constexpr int kPitch = 6;
  std::mt19937 random(9);
  for (int i = 0; i < 500; ++i) {
    const bool isPlanet = i % 2;
    const std::string digits =
        RandomText(random, isPlanet ? 13 : 11, std::string_view("0123456789"));
    auto torn = peers::DrawZint({.symbology = isPlanet ? 82 : 40}, digits, kPitch / 2, 10);
    // The bars that are left on one side are as many as a shorter code has.
    const int bars = isPlanet ? 72 : 62, left = isPlanet ? 62 : random() % 2 ? 32 : 52;
    const int hidden = 1 + static_cast<int>(random() % (bars - left - 1));
    const int cut = random() % 3 == 0 ? kPitch / 4 : 0;
    const int first = 30 + (random() % 2 ? left : bars - left - hidden) * kPitch;
    peers::Paste(torn, peers::GrayPicture(hidden * kPitch + cut, torn.height), first, 0);
    for (const DecodeResult& result : Read(torn)) {
      EXPECT_EQ(ToUtf8(result.Text()), digits) << hidden << " bars hidden from " << first;
    }
  }
}

// Of a neighbour that is a little lower, the first tall bar may stand just where the last one of a
// torn code would.
TEST(PostalRecognizer, TakesNoOtherCodeForTheRestOfATornOne) {
  constexpr int kPitch = 6, kQuiet = 10 * kPitch / 2, kBarsOfFive = 32;
  const auto left = peers::DrawZint({.symbology = 40}, "29650", kPitch / 2, 10);
  const auto right = peers::DrawZint({.symbology = 40}, "12345", kPitch / 2, 10);
  peers::GrayPicture page(2 * left.width + 30 * kPitch, left.height + 4 * kPitch);
  peers::Paste(page, left, 0, 0);
  peers::Paste(page, right, (kBarsOfFive - 1 + 30) * kPitch, 4 * kPitch);
  const GrayImage image(page.pixels, page.width);
  const GreyPlane plane(image);
  const auto bar = [&](int i) {
    return PointD{kQuiet + i * kPitch + kPitch / 4.0, left.height - kQuiet - 9.0};
  };
  const auto walked = WalkBarRow(plane, {bar(10), bar(15)}, kLeastBarContrast);
  ASSERT_EQ(walked.size(), kBarsOfFive);
  const BarRow row = MeasureBarRow(plane, walked);
  EXPECT_EQ(row.lookAround({row.MeasureEnds().up.reach, row.common}).behind, 0);
}

// Beside those that reflected light made pale there may have been more.
TEST(PostalRecognizer, TakesNoBarsThatFadeForAWholeCode) {
  std::mt19937 random(11);
  for (int i = 0; i < 200; ++i) {
    const std::string digits = RandomText(random, 13, std::string_view("0123456789"));
    const auto symbol = peers::DrawZint({.symbology = 82}, digits, 3, 10);
    const double radius = symbol.width * (0.2 + 0.002 * i);
    for (const DecodeResult& result : Read(peers::Glare(symbol, 0, symbol.height / 2.0, radius))) {
      EXPECT_EQ(ToUtf8(result.Text()), digits) << radius;
    }
  }
}

// Read from their other ends, the tall bars of this neighbour say 394248234.
TEST(PostalRecognizer, TakesNoTallBarsOfANeighbourForItsOwn) {
  constexpr int kMargin = 40, kGap = 4;
  const std::string texts[] = {"988182883", "086948982"};
  const auto upper = peers::DrawZint({.symbology = 40}, texts[0], 4, 0);
  const auto lower = peers::DrawZint({.symbology = 40}, texts[1], 4, 0);
  peers::GrayPicture page(upper.width + 2 * kMargin, 2 * upper.height + kGap + 2 * kMargin);
  peers::Paste(page, upper, kMargin, kMargin);
  peers::Paste(page, lower, kMargin, kMargin + upper.height + kGap);
  for (const double blur : {1, 3}) {
    const DecodeResultList results = Read(peers::Turn(peers::Blur(page, blur), 180));
    ASSERT_EQ(results.size(), 2) << blur;
    for (int i : {0, 1}) EXPECT_EQ(ToUtf8(results[i].Text()), texts[1 - i]) << blur;
  }
}

// It is darker than bars that lie between the pixels.
TEST(PostalRecognizer, ReadsFineBarsInABlackFrame) {
  constexpr int kFrame = 5, kAbove = 2, kAside = 10;
  std::mt19937 random(3);
  for (int i = 0; i < 20; ++i) {
    for (const PostalSymbol& code : RandomPostalSymbols(random)) {
      const auto symbol = peers::DrawZint({.symbology = code.zint}, code.text, 1.3, 2);
      const int width = symbol.width + 2 * kAside, height = symbol.height + 2 * kAbove;
      peers::GrayPicture page(width + 60, height + 60);
      peers::Paste(page, peers::GrayPicture(width + 2 * kFrame, height + 2 * kFrame, 0), 20, 20);
      peers::Paste(page, peers::GrayPicture(width, height), 20 + kFrame, 20 + kFrame);
      peers::Paste(page, symbol, 20 + kFrame + kAside, 20 + kFrame + kAbove);
      const DecodeResultList results = Read(page);
      ASSERT_EQ(results.size(), 1) << code.expected;
      EXPECT_EQ(ToUtf8(results[0].Text()), code.expected);
    }
  }
}

// Their gaps are hardly lighter than the bars, and far from white.
TEST(PostalRecognizer, ReadsFineBarsOnDarkPaper) {
  std::mt19937 random(4);
  int read = 0, all = 0;
  for (int i = 0; i < 20; ++i) {
    for (const PostalSymbol& code : RandomPostalSymbols(random)) {
      const auto symbol = peers::DrawZint({.symbology = code.zint}, code.text, 2);
      const auto fine = peers::ResizeSmoothly(peers::Recolor(symbol, 35, 107), 0.6);
      const DecodeResultList results = Read(fine);
      for (const auto& result : results) EXPECT_EQ(ToUtf8(result.Text()), code.expected);
      read += results.size() == 1;
      ++all;
    }
  }
  EXPECT_GE(read, all * 90 / 100) << "of " << all;
}

// Lines that meet them lie close to each other, and at about the angle of the row.
TEST(PostalRecognizer, ReadsTheFinestBarsAtAnyAngle) {
  constexpr double kBar = 1.2;
  std::mt19937 random(10);
  int read = 0, all = 0;
  for (int i = 0; i < 20; ++i) {
    for (const PostalSymbol& code : RandomPostalSymbols(random)) {
      const auto symbol = peers::DrawZint({.symbology = code.zint}, code.text, 2, 5);
      const auto fine = peers::ResizeSmoothly(symbol, kBar / 2);
      const DecodeResultList results = Read(peers::Turn(fine, random() % 360));
      for (const auto& result : results) EXPECT_EQ(ToUtf8(result.Text()), code.expected);
      read += results.size() == 1;
      ++all;
    }
  }
  EXPECT_GE(read, all * 95 / 100) << "of " << all;
}

// What is lightest nearby is not their paper: the edge of a shadow runs along the bars or across
// them, or a photographed display shows its grid.
TEST(PostalRecognizer, ReadsBarsOnUnevenPaper) {
  std::mt19937 random(9);
  for (int i = 0; i < 5; ++i) {
    for (const PostalSymbol& code : RandomPostalSymbols(random)) {
      const auto symbol = peers::DrawZint({.symbology = code.zint}, code.text, 4, 20);
      const auto grid = [](int place) { return place % 4 == 0 ? 0.5 : 1.0; };
      const struct {
        const char* name;
        std::function<double(int x, int y)> light;
        int degrees;
      } papers[] = {
          {"along", [&](int x, int y) { return 30 * y > 14 * symbol.height + x ? 0.5 : 1; }, 0},
          {"across", [](int x, int) { return x > 60 ? 0.35 : 1; }, 0},
          {"display", [&](int x, int y) { return grid(x) * grid(y); }, 15},
      };
      for (const auto& [name, light, degrees] : papers) {
        peers::GrayPicture page = symbol;
        for (int y = 0; y < page.height; ++y) {
          for (int x = 0; x < page.width; ++x) {
            page.At(x, y) = static_cast<uint8_t>(page.At(x, y) * light(x, y));
          }
        }
        const DecodeResultList results = Read(peers::Turn(page, degrees));
        ASSERT_EQ(results.size(), 1) << code.expected << ", " << name;
        EXPECT_EQ(ToUtf8(results[0].Text()), code.expected);
      }
    }
  }
}

// Many labels have a line around them that comes closer than posts allow.
TEST(PostalRecognizer, ReadsBarsBetweenTheLinesOfALabel) {
  constexpr int kBar = 4, kAbove = 5, kBeside = 30, kLine = 3;
  std::mt19937 random(5);
  for (int i = 0; i < 5; ++i) {
    for (const PostalSymbol& code : RandomPostalSymbols(random)) {
      const auto bars = peers::DrawZint({.symbology = code.zint}, code.text, kBar, 0);
      peers::GrayPicture label(bars.width + 2 * kBeside, bars.height + 2 * kAbove);
      peers::Paste(label, bars, kBeside, kAbove);
      peers::GrayPicture frame(label.width + 2 * kLine, label.height + 2 * kLine, 0);
      peers::Paste(frame, label, kLine, kLine);
      peers::GrayPicture page(frame.width + 60, frame.height + 60);
      peers::Paste(page, frame, 30, 30);
      const DecodeResultList results = Read(page);
      ASSERT_EQ(results.size(), 1) << code.expected;
      EXPECT_EQ(ToUtf8(results[0].Text()), code.expected);
    }
  }
}

// A code of which a part is missing says nothing, or what the whole one says.
TEST(PostalRecognizer, ReadsNothingElseFromPieces) {
  std::mt19937 random(8);
  for (int i = 0; i < 30; ++i) {
    for (const PostalSymbol& code : RandomPostalSymbols(random)) {
      const auto whole = peers::DrawZint({.symbology = code.zint}, code.text, 2.5, 2);
      peers::GrayPicture piece(whole.width - static_cast<int>(random() % 80), whole.height);
      peers::Paste(piece, whole, -static_cast<int>(random() % 80), 0);
      for (const DecodeResult& result : Read(piece)) {
        EXPECT_EQ(ToUtf8(result.Text()), code.expected);
      }
    }
  }
}

// Where many tall bars follow each other, a line may meet them above the short ones. The row must
// not seem to stand on its head then.
TEST(PostalRecognizer, TakesNoTallBarsForTheWholeRow) {
  constexpr int kBar = 3, kPitch = 2 * kBar, kTop = 12;
  const std::string bars = "HHHLLHLHHLHLLHHHHHHHLLLLHHHHLHLHHLLHHHLHHLLHLHHHLHHHLHLHHLLHHLH";
  GrayImage image(static_cast<int>(bars.size()) * kPitch + 60, 60, 255);
  for (size_t i = 0; i < bars.size(); ++i) {
    for (int y = bars[i] == 'H' ? kTop : kTop + 12; y < kTop + 24; ++y) {
      std::fill_n(image.Row(y) + 30 + i * kPitch, kBar, uint8_t{0});
    }
  }
  const auto bar = [&](size_t i, double y) { return PointD{30 + i * kPitch + kBar / 2.0, y}; };
  const GreyPlane plane(image);
  for (double y = kTop + 1; y < kTop + 12; ++y) {
    const auto walked = WalkBarRow(plane, {bar(13, y), bar(18, y)}, kLeastBarContrast);
    ASSERT_EQ(walked.size(), bars.size()) << y;
    const BarRow::Ends ends = MeasureBarRow(plane, walked).MeasureEnds();
    EXPECT_TRUE(ends.up.varies && !ends.down.varies) << y;
  }
}

// Each code of a page once, where it stands. Large pages are looked at in a smaller picture, which
// does not show thin bars.
TEST(PostalRecognizer, FindsSymbolsOnAPage) {
  std::mt19937 random(3);
  for (const auto& [width, bar] : {std::pair{1200, 3.0}, {3700, 3.0}, {3700, 1.5}}) {
    peers::GrayPicture page = peers::TextPage(width, 1000);
    const std::vector<PostalSymbol> codes = RandomPostalSymbols(random);
    const auto placeOf = [](size_t i) { return 40 + 180 * static_cast<int>(i); };
    for (size_t i = 0; i < codes.size(); ++i) {
      const auto symbol = peers::DrawZint({.symbology = codes[i].zint}, codes[i].text, bar);
      peers::Paste(page, symbol, width - 1140, placeOf(i));
    }
    const DecodeResultList results = Read(page);
    ASSERT_EQ(results.size(), codes.size());
    for (size_t i = 0; i < codes.size(); ++i) {
      const auto found = std::ranges::find(results, codes[i].type, &DecodeResult::readType);
      ASSERT_NE(found, results.end());
      EXPECT_EQ(ToUtf8(found->Text()), codes[i].expected);
      EXPECT_NEAR(found->points[0].x, width - 1140 + 10 * bar, 3);
      EXPECT_NEAR(found->points[0].y, placeOf(i) + 10 * bar, 3);
    }
  }
}

// Whoever reads one of them knows how the others stand.
TEST(PostalRecognizer, FindsAllSymbolsOfAPageSeenFromAside) {
  std::mt19937 random(6);
  peers::GrayPicture page(700, 1000);
  const std::vector<PostalSymbol> codes = RandomPostalSymbols(random);
  for (int i = 0; i < 15; ++i) {
    const PostalSymbol& code = codes[i % codes.size()];
    peers::Paste(page, peers::DrawZint({.symbology = code.zint}, code.text, 2), 50, 60 * i + 20);
  }
  page = peers::Tilt(page, 900, 1100, {{{150, 20}, {850, 350}, {750, 1080}, {20, 800}}});
  EXPECT_EQ(Read(page).size(), 15);
}

// The label was cut along its bars, and it is dark beside it: some seem to be longer at that end.
TEST(PostalRecognizer, ReadsBarsOfTwoHeightsAtADarkEdge) {
  constexpr int kTop = 50;
  for (const int zint : {40, 82}) {
    const auto bars = peers::DrawZint({.symbology = zint}, "12345678901", 3, 0);
    const int foot = kTop + bars.height;
    for (const int lower : {3, 9}) {
      peers::GrayPicture page(bars.width + 100, 150);
      peers::Paste(page, bars, 50, kTop);
      for (int x = 0; x < page.width; ++x) {
        for (int y = foot + 1 + lower * x / page.width; y < page.height; ++y) page.At(x, y) = 60;
      }
      const DecodeResultList results = Read(page);
      ASSERT_EQ(results.size(), 1);
      EXPECT_EQ(results[0].Text(), u"12345678901");
      EXPECT_NEAR(results[0].points[2].y, foot, 2);
    }
  }
}

TEST(PostalRecognizer, FindsSymbolsAtTheEndOfVeryLongPictures) {
  const auto symbol = peers::DrawZint({.symbology = 40}, "123456789", 2, 5);
  peers::GrayPicture strip(60'000, symbol.height);
  peers::Paste(strip, symbol, strip.width - symbol.width, 0);
  const DecodeResultList results = Read(strip);
  ASSERT_EQ(results.size(), 1);
  EXPECT_EQ(results[0].Text(), u"123456789");
}

// Two letters may go to one place.
TEST(PostalRecognizer, FindsTheSameCodeTwice) {
  constexpr int kApart = 150;
  const auto symbol = peers::DrawZint({.symbology = 85}, "01234567094987654321", 2);
  peers::GrayPicture page(symbol.width + 100, 350);
  for (const int y : {50, 50 + kApart}) peers::Paste(page, symbol, 50, y);
  const DecodeResultList results = Read(page);
  ASSERT_EQ(results.size(), 2);
  EXPECT_EQ(results[0].Text(), results[1].Text());
  EXPECT_NEAR(std::abs(results[0].points[0].y - results[1].points[0].y), kApart, 1);
}

// A row that is too long for any code is soon left alone, but not what stands beside it.
TEST(PostalRecognizer, FindsSymbolsBesideARuler) {
  std::mt19937 random(4);
  for (const PostalSymbol& code : RandomPostalSymbols(random)) {
    peers::GrayPicture page(1800, 100);
    peers::Paste(page, peers::DrawZint({.symbology = code.zint}, code.text, 1.5), 100, 26);
    for (int x = 0; x < page.width; ++x) {
      const int top = x / 6 % 5 == 0 ? 4 : 14, foot = x / 6 % 2 == 0 ? 34 : 24;
      for (int y = top; y < foot && x % 6 < 3; ++y) page.At(x, y) = 0;
    }
    const DecodeResultList results = Read(page);
    ASSERT_EQ(results.size(), 1) << code.expected;
    EXPECT_EQ(ToUtf8(results[0].Text()), code.expected);
  }
}

// The page is lighter than the paper around the bars.
TEST(PostalRecognizer, FindsSymbolsAtTheEdgeOfAGreyLabel) {
  std::mt19937 random(5);
  for (const PostalSymbol& code : RandomPostalSymbols(random)) {
    const auto label = peers::DrawZint({.symbology = code.zint}, code.text, 2, 2);
    for (const int grey : {200, 165}) {
      peers::GrayPicture page(label.width + 100, 200, 255);
      peers::Paste(page, peers::GrayPicture(label.width, 60, grey), 50, 50);
      peers::Paste(page, peers::Recolor(label, 0, grey), 50, 110 - label.height);
      const DecodeResultList results = Read(page);
      ASSERT_EQ(results.size(), 1) << code.expected << " on " << grey;
      EXPECT_EQ(ToUtf8(results[0].Text()), code.expected);
    }
  }
}

// Where another code was read, only upright codes and those that stand like it are looked for.
TEST(PostalRecognizer, FindsCodesThatStandLikeOthers) {
  peers::GrayPicture page(500, 400);
  peers::Paste(page, peers::DrawZint({.height = 30}, "Parcel 12", 2), 30, 20);
  peers::Paste(page, peers::DrawZint({.symbology = 85}, "01234567094987654321", 3), 20, 200);
  const peers::GrayPicture turned = peers::Turn(page, 33);
  ScanContext context(GrayImage(turned.pixels, turned.width));
  ScanPipeline(context.ReadTypeMask()).Process(context);
  ASSERT_EQ(context.Results().size(), 2);
  EXPECT_EQ(context.Results()[0].Text(), u"Parcel 12");
  EXPECT_EQ(context.Results()[1].Text(), u"01234567094987654321");
}

// Without the lower halves of its bars this one is a Matrix 2 of 5.
TEST(PostalRecognizer, SettlesWhatLinesAcrossItsUpperEndsRead) {
  const auto symbol = peers::DrawZint({.symbology = 70}, "8J8QJY", 3, 20);
  ScanContext context(GrayImage(symbol.pixels, symbol.width), R::AllSupportedTypes);
  ScanPipeline(context.ReadTypeMask()).Process(context);
  ASSERT_EQ(context.Results().size(), 1);
  EXPECT_EQ(context.Results()[0].Text(), u"8J8QJY");
}

TEST(PostalRecognizer, FindsNothingWhereNothingIs) {
  for (const peers::GrayPicture& page :
       {peers::TextPage(800, 800), peers::PhotoPage(800, 800), peers::HalftonePage(800, 800),
        peers::HatchingPage(800, 800)}) {
    EXPECT_TRUE(Read(page).empty());
  }
}

// What is left where a symbol was covered.
TEST(PostalRecognizer, FindsNoBarsInASpeck) {
  GrayImage image(100, 100, 255);
  image.SetPixel(70, 37, 0);
  const BarRowFinder finder(ImageView(std::move(image)));
  for (int degrees = 0; degrees < 180; ++degrees) {
    EXPECT_TRUE(finder.FindSeeds(degrees, 4).empty()) << degrees;
  }
}

TEST(PostalRecognizer, RefusesDamagedCodes) {
  const std::string mail = "ATTFATTDTTADTAATTDTDTATTDAFDDFADFDFTFFFFFTATFAAAATDFFTDAADFTFDTDT";
  EXPECT_EQ(IntelligentMailDecoder::DecodeOriented(mail)->text, u"01234567094987654321");
  EXPECT_TRUE(IntelligentMailDecoder::DecodeOriented(TurnFourState(mail))->isUpsideDown);
  for (size_t i = 0; i < mail.size(); ++i) {
    for (const char bar : {'F', 'A', 'D', 'T'}) {
      std::string damaged = mail;
      damaged[i] = bar;
      if (damaged != mail) {
        EXPECT_FALSE(IntelligentMailDecoder::DecodeOriented(damaged)) << i << bar;
      }
    }
  }
  // 12345 with its check digit 5, then with another first digit.
  const std::string postnet = "HLLLHHLLHLHLLHHLLHLLHLHLHLLHLHLH";
  EXPECT_EQ(PostnetDigitTables::Decode(postnet, false)->text, u"12345");
  EXPECT_FALSE(PostnetDigitTables::Decode("HHHLLL" + postnet.substr(6), false));
}

// A bar is sought where the others of its row are, which may be as far up or down as one can see.
TEST(PostalRecognizer, SeeksNoBarBeyondWhatItSees) {
  const BarColumn paper{};
  for (const int sign : {-1, 1}) {
    for (const int near : {-BarColumn::kReach, 0, BarColumn::kReach}) {
      EXPECT_LT(std::abs(paper.End(sign, near)) * BarColumn::kSteps, BarColumn::kReach);
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
