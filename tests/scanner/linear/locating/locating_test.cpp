#include <gtest/gtest.h>

#include <cmath>
#include <ctime>
#include <numbers>
#include <random>

#include "extras/scanner/more_gray_image_ops.h"
#include "scanner/linear/locating/linear_region_locator.h"
#include "scanner/scan_pipeline.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

// Pages with several linear symbols: each is found once, and where it is.
namespace korvo::scanner {
namespace {

using peers::GrayPicture;

struct Symbol {
  int zint;
  std::string text, read;
};

const std::vector<Symbol> kMixed = {
    {20, "Parcel 17", "Code128 Parcel 17"},
    {13, "4006381333931", "EAN13 400638133393"},
    {25, "CODE93", "Code93Standard CODE93"},
    {8, "CODE39", "Code39Standard CODE39"},
    {3, "20261231", "Interleaved2of5 20261231"},
    {18, "A1234567B", "Codabar 1234567"},
    {34, "01234567890", "UPCA 01234567890"},
    {13, "9638507", "EAN8 9638507"},
    {29, "0950110153001", "DatabarOmniDirectional (01)0950110153001"},
    {16, "[10]LOT42", "GS1Code128 (10)LOT42"},
};

using Corners = std::array<std::pair<double, double>, 4>;

// The corners of the outermost bars, once the picture is turned about its centre, which comes to
// (x, y).
Corners BarCorners(const GrayPicture& picture, double degrees, double x, double y) {
  int left = picture.width, right = 0, top = picture.height, bottom = 0;
  for (int row = 0; row < picture.height; ++row) {
    for (int column = 0; column < picture.width; ++column) {
      if (picture.At(column, row) > 127) continue;
      left = std::min(left, column), right = std::max(right, column + 1);
      top = std::min(top, row), bottom = std::max(bottom, row + 1);
    }
  }
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  const auto turn = [&](int column, int row) {
    const double dx = column - picture.width / 2.0, dy = row - picture.height / 2.0;
    return std::pair{x + dx * c - dy * s, y + dx * s + dy * c};
  };
  return {turn(left, top), turn(right, top), turn(right, bottom), turn(left, bottom)};
}

struct Page {
  GrayPicture picture;
  std::vector<Corners> corners;  // of each symbol, from where it begins
};

// The mixed symbols in three columns, each turned by `step` more than the one before.
Page DrawPage(GrayPicture ground, double degrees, double step) {
  constexpr int kCell = 330;
  Page page{std::move(ground), {}};
  for (size_t i = 0; i < kMixed.size(); ++i, degrees += step) {
    const auto symbol = peers::DrawZint(
        {.symbology = kMixed[i].zint, .inputMode = kMixed[i].zint == 16 ? 2 : 1, .height = 30},
        kMixed[i].text, 2.3);
    const auto turned = peers::Turn(symbol, degrees);
    const int x = i % 3 * kCell + (kCell - turned.width) / 2;
    const int y = i / 3 * kCell + (kCell - turned.height) / 2;
    peers::Paste(page.picture, turned, x, y);
    page.corners.push_back(
        BarCorners(symbol, degrees, x + turned.width / 2.0, y + turned.height / 2.0));
  }
  return page;
}

DecodeResultList Read(const GrayPicture& picture) {
  ScanContext context(GrayImage(picture.pixels, picture.width));
  ScanPipeline(context.ReadTypeMask()).Process(context);
  return context.Results();
}

std::string Describe(const DecodeResult& result) {
  return std::string(NameOf(result.readType)) + " " + ToUtf8(result.Text());
}

double FarthestCorner(const DecodeResult& result, const Corners& corners) {
  double farthest = 0;
  for (size_t i = 0; i < 4; ++i) {
    farthest = std::max(farthest, std::hypot(result.points[i].x - corners[i].first,
                                             result.points[i].y - corners[i].second));
  }
  return farthest;
}

void ExpectEachOnce(const Page& page, const std::string& what) {
  const DecodeResultList results = Read(page.picture);
  EXPECT_EQ(results.size(), kMixed.size()) << what;
  for (size_t i = 0; i < kMixed.size(); ++i) {
    const auto found = std::ranges::find(results, kMixed[i].read, Describe);
    ASSERT_NE(found, results.end()) << what << ": " << kMixed[i].read;
    EXPECT_LT(FarthestCorner(*found, page.corners[i]), 5) << what << ": " << kMixed[i].read;
  }
}

TEST(Locating, FindsEachSymbolOfAPageOnceAtEveryTurn) {
  for (int degrees = 0; degrees < 360; degrees += 7) {
    ExpectEachOnce(DrawPage(GrayPicture(990, 1320), degrees, 0), std::to_string(degrees));
  }
}

// Whole numbers stand between pixels. Were they the middles, all corners would be half a pixel off.
TEST(Locating, CountsCoordinatesFromTheEdgesOfPixels) {
  double x = 0, y = 0;
  int count = 0;
  for (const double degrees : {0, 40, 160, 280}) {
    const Page page = DrawPage(GrayPicture(990, 1320), degrees, 0);
    for (const DecodeResult& result : Read(page.picture)) {
      const auto symbol = std::ranges::find(kMixed, Describe(result), &Symbol::read);
      ASSERT_NE(symbol, kMixed.end());
      const Corners& corners = page.corners[symbol - kMixed.begin()];
      for (size_t i = 0; i < 4; ++i, ++count) {
        x += result.points[i].x - corners[i].first;
        y += result.points[i].y - corners[i].second;
      }
    }
  }
  EXPECT_NEAR(x / count, 0, 0.15);
  EXPECT_NEAR(y / count, 0, 0.15);
}

// At its dark end the paper is darker than most of the line.
TEST(Locating, FollowsBarsToTheirEndsWhereTheLightFades) {
  for (const Symbol& symbol : kMixed) {
    const auto drawn = peers::DrawZint(
        {.symbology = symbol.zint, .inputMode = symbol.zint == 16 ? 2 : 1, .height = 30},
        symbol.text, 2.3);
    const Corners corners = BarCorners(drawn, 0, drawn.width / 2.0, drawn.height / 2.0);
    const auto results = Read(peers::AddNoise(peers::Shade(peers::Blur(drawn, 1), 0.15), 4, 1));
    ASSERT_EQ(results.size(), 1) << symbol.read;
    EXPECT_LT(FarthestCorner(results[0], corners), 5) << symbol.read;
  }
}

TEST(Locating, FindsSymbolsThatAreTurnedEveryWayOnBusyPages) {
  for (int degrees = 0; degrees < 36; degrees += 7) {
    const std::string turn = " " + std::to_string(degrees);
    ExpectEachOnce(DrawPage(peers::TextPage(990, 1320), degrees, 36), "text" + turn);
    ExpectEachOnce(DrawPage(peers::PhotoPage(990, 1320), degrees, 36), "photograph" + turn);
  }
}

// Bars may be so wide that each is a place of its own. Nobody looks at one that stands alone.
TEST(Locating, CountsTheBarsBesideAHighOne) {
  constexpr int kBar = 20, kHeight = 300;
  const auto countAround = [&](int bars) {
    GrayImage image(800, kHeight, 255);
    for (int x = 0; x < bars * 2 * kBar; ++x) {
      if (x / kBar % 2 == 1) continue;
      for (int y = 0; y < kHeight; ++y) image.Row(y)[x + 100] = 0;
    }
    // The first bar, its positions across counted to the left.
    constexpr double kUpright = std::numbers::pi / 2;
    return LinearRegionLocator::CountChanges(image, {{kUpright, 0, kHeight, -100.0 - kBar, -100}});
  };
  EXPECT_EQ(countAround(1), 2);
  EXPECT_GE(countAround(8), 9);
}

// What lies outside a slender picture would be nearly all that is looked at.
TEST(Locating, CountsChangesInSlenderPicturesInNoTime) {
  constexpr int kLong = 300'000;
  GrayImage image(kLong, 2, 255);
  for (int x = 0; x < kLong; x += 2) image.Row(0)[x] = image.Row(1)[x] = 0;
  const std::clock_t start = std::clock();
  EXPECT_EQ(LinearRegionLocator::CountChanges(image, {{0, 0, kLong - 1, 0, 1}}), 2);
  EXPECT_LT(std::clock() - start, 3 * CLOCKS_PER_SEC);
}

// Blades that lean more or less one way, drawn larger and made smaller, so that their edges do,
// too.
GrayPicture Grass(int width, int height) {
  constexpr int kScale = 4, kBlade = 60 * kScale;
  constexpr double kMostLean = 0.4;
  GrayPicture picture(kScale * width, kScale * height);
  std::minstd_rand dice(1);
  for (int i = 0; i < width * height / 60; ++i) {
    const double lean = kMostLean * (static_cast<double>(dice() % 201) / 100 - 1);
    const auto x = static_cast<int>(dice() % picture.width);
    const auto y = static_cast<int>(dice() % picture.height) - kBlade / 2;
    const GrayPicture part(2 * kScale, 1, static_cast<uint8_t>(dice() % 256));
    for (int down = 0; down < kBlade; ++down) {
      peers::Paste(picture, part, x + static_cast<int>(std::lround(lean * down)), y + down);
    }
  }
  return peers::Resize(picture, 1.0 / kScale);
}

// Narrow and wide bars and spaces, two pixels and four, as a computer draws them.
GrayPicture DrawBars(int width, int height, int seed) {
  GrayPicture bars(width, height);
  std::mt19937 random(seed);
  for (int x = 0; x < width;) {
    const int bar = x + 4 < width - 4 ? 2 + 2 * static_cast<int>(random() % 2) : width - x;
    peers::Paste(bars, GrayPicture(bar, height, 0), x, 0);
    x += bar + 2 + 2 * static_cast<int>(random() % 2);
  }
  return bars;
}

TEST(Locating, TellsPlacesApartWhereBarsAreSharp) {
  struct Case {
    const char* what;
    GrayPicture page;
    std::vector<Rectangle> bars;
  };
  const Case cases[] = {
      {"a row of labels of unequal heights",
       GrayPicture(560, 140),
       {{20, 20, 150, 14}, {200, 20, 150, 100}, {380, 20, 150, 40}}},
      {"low labels right above each other",
       GrayPicture(300, 120),
       {{30, 20, 200, 14}, {50, 37, 200, 30}, {40, 70, 200, 14}}},
      {"low bars between lines of text", peers::TextPage(500, 300), {{140, 120, 210, 14}}},
  };
  for (const Case& one : cases) {
    GrayPicture page = one.page;
    int seed = 0;
    for (const Rectangle& bars : one.bars) {
      peers::Paste(page, GrayPicture(bars.width + 40, bars.height + 6), bars.x - 20, bars.y - 3);
    }
    for (const Rectangle& bars : one.bars) {
      peers::Paste(page, DrawBars(bars.width, bars.height, ++seed), bars.x, bars.y);
    }
    for (const bool isLying : {false, true}) {
      const GrayPicture seen = isLying ? peers::Turn(page, 90) : page;
      const ImageView view(GrayImage(seen.pixels, seen.width));
      const std::vector<BarPlace> places = LinearRegionLocator::Locate(view);
      for (const Rectangle& bars : one.bars) {
        const PointD middle{bars.x + bars.width / 2.0, bars.y + bars.height / 2.0};
        const auto isThere = [&](const BarPlace& place) {
          const Point found = place.Middle();
          const double x = isLying ? page.height - middle.y : middle.x;
          const double y = isLying ? middle.x : middle.y;
          return std::abs(found.x - x) < 5 && std::abs(found.y - y) < 5 &&
                 std::abs(place.Width() - bars.width) < 10 &&
                 std::abs(place.Length() - bars.height) < 5;
        };
        EXPECT_TRUE(std::ranges::any_of(places, isThere))
            << one.what << (isLying ? ", lying" : "") << ", at " << bars.x << ", " << bars.y;
      }
    }
  }
}

// Each place that is handed on costs a hundred looks. Noise scatters the edges of bars, too.
TEST(Locating, TellsGrassFromNoisyBars) {
  const auto locate = [](const GrayPicture& picture) {
    return LinearRegionLocator::Locate(ImageView(GrayImage(picture.pixels, picture.width)));
  };
  EXPECT_TRUE(locate(Grass(640, 480)).empty());
  const auto symbol = peers::DrawZint({.height = 30}, "Korvo 2026", 2);
  EXPECT_FALSE(locate(peers::AddNoise(symbol, 50, 1)).empty());
}

// Blurred ones are as low, and no sharper.
TEST(Locating, TellsLettersFromLowBars) {
  constexpr int kHigh = 16;
  const auto drawn = peers::DrawZint({.height = 40}, "REGION 123", 2);
  GrayPicture low(drawn.width, kHigh + 20);
  peers::Paste(low, drawn, 0, -drawn.height / 2);
  for (const int y : {0, kHigh + 10}) peers::Paste(low, GrayPicture(low.width, 10), 0, y);
  low = peers::Blur(low, 1);
  for (int y = 0; y < 8; ++y) {
    GrayPicture page = peers::TextPage(800, 600);
    peers::Paste(page, low, 300, 200 + y);
    const ImageView view(GrayImage(page.pixels, page.width));
    const std::vector<BarPlace> places = LinearRegionLocator::Locate(view);
    // Letters beside it may share its place.
    const int middle = 200 + y + low.height / 2;
    const auto isSymbol = [&](const BarPlace& place) {
      return place.Width() > low.width - 60 && std::abs(place.Middle().y - middle) < 10;
    };
    EXPECT_TRUE(std::ranges::any_of(places, isSymbol)) << y;
    EXPECT_LT(places.size(), view.BarPlaces().size() / 3) << y;
  }
}

// In black and white, dark grey ink becomes dots, and no line across the bars is like the next.
TEST(Locating, TellsDottedBarsFromLetters) {
  for (const float height : {8, 10, 12}) {
    const auto bars = peers::DrawZint({.symbology = 13, .height = height}, "400638133393", 1.5);
    const auto dots = peers::Scatter(peers::Recolor(peers::Blur(bars, 0.4), 50, 255));
    const ImageView view(GrayImage(dots.pixels, dots.width));
    EXPECT_FALSE(LinearRegionLocator::Locate(view).empty()) << height;
  }
}

// So that who looks for symbols of many bars need not look at each word.
TEST(Locating, LeavesOutWhatHasFewerChangesThanAskedFor) {
  constexpr int kBarsOfEan = 30;
  GrayPicture page = peers::TextPage(800, 600);
  peers::Paste(page, peers::DrawZint({.symbology = 13}, "400638133393", 2), 200, 200);
  const ImageView view(GrayImage(page.pixels, page.width));
  const auto places = LinearRegionLocator::Locate(view, kBarsOfEan);
  const auto isSymbol = [](const BarPlace& place) {
    return std::abs(place.Width() - 190) < 12 && place.Length() > 80;
  };
  EXPECT_EQ(std::ranges::count_if(places, isSymbol), 1);
  EXPECT_LT(places.size(), LinearRegionLocator::Locate(view).size() / 3);

  // Blur hides bars.
  const auto blurred = peers::Blur(peers::DrawZint({.symbology = 13}, "400638133393", 2), 2.2);
  const ImageView seen(GrayImage(blurred.pixels, blurred.width));
  const BarPlace symbol = seen.BarPlaces().at(0);
  EXPECT_LT(LinearRegionLocator::CountChanges(seen.Image(), symbol, kBarsOfEan), kBarsOfEan);
  EXPECT_FALSE(LinearRegionLocator::Locate(seen, kBarsOfEan).empty());
}

TEST(Locating, FindsNothingOnPagesWithoutSymbols) {
  EXPECT_TRUE(Read(peers::TextPage(1200, 900)).empty());
  // The modules of one line make a number whose check character is right.
  EXPECT_TRUE(Read(peers::TextPage(571, 870)).empty());
  EXPECT_TRUE(Read(peers::PhotoPage(1200, 900)).empty());
  EXPECT_TRUE(Read(peers::HalftonePage(1200, 900)).empty());
  EXPECT_TRUE(Read(peers::HatchingPage(1200, 900)).empty());
}

// Few bars are found in many things.
TEST(Locating, TakesNoGridForAPharmacode) {
  for (const int pitch : {8, 11, 14}) {
    GrayPicture grid(200, 400);
    for (int x = 50; x < 50 + 5 * pitch; x += pitch)
      peers::Paste(grid, GrayPicture(3, 300, 0), x, 50);
    for (int y = 55; y < 350; y += 20) peers::Paste(grid, GrayPicture(5 * pitch, 3, 0), 48, y);
    EXPECT_TRUE(Read(peers::Turn(grid, 60)).empty()) << pitch;
  }
}

// The stop pattern of Interleaved 2 of 5 and its kin occurs in the middle, too.
TEST(Locating, ReadsNoPartsOfSymbols) {
  for (const int symbology : {3, 7, 47}) {
    const auto symbol =
        peers::DrawZint({.symbology = symbology, .height = 30}, "7417852096302581", 2);
    for (int width = 60; width < symbol.width; width += 7) {
      GrayPicture part(width, symbol.height);
      peers::Paste(part, symbol, 0, 0);
      for (const DecodeResult& result : Read(part)) {
        EXPECT_EQ((result.Text() + result.checkText).substr(0, 16), u"7417852096302581") << width;
      }
    }
  }
}

// Both sides of a glare may look like short symbols.
TEST(Locating, ReadsNoHalvesOfSymbols) {
  for (const int symbology : {2, 3, 47}) {
    const auto symbol = peers::DrawZint({.symbology = symbology, .height = 30}, "34127734", 2);
    // Where a single bar is left behind it, that may as well be a line of a table.
    for (int x = 30; x + 68 < symbol.width; x += 5) {
      GrayPicture covered = symbol;
      peers::Paste(covered, GrayPicture(40, symbol.height), x, 0);
      for (const DecodeResult& result : Read(covered)) {
        EXPECT_EQ((result.Text() + result.checkText).substr(0, 8), u"34127734") << x;
      }
    }
  }
}

// A part may end like a whole symbol, but not in the middle of a narrow bar.
TEST(Locating, ReadsNothingThatIsCutWithinABar) {
  const auto symbol = peers::DrawZint({.symbology = 47, .height = 30}, "298342", 4);
  const int y = 40;
  for (int x = 60; x + 60 < symbol.width; ++x) {
    const auto isDark = [&](int at) { return symbol.At(at, y) < 128; };
    if (isDark(x - 3) || !isDark(x - 2) || !isDark(x + 1) || isDark(x + 2)) continue;
    GrayPicture cut = symbol;
    peers::Paste(cut, GrayPicture(symbol.width, symbol.height), x, 0);
    for (const DecodeResult& result : Read(cut))
      EXPECT_EQ(result.readType, BarCodeReadType::Pharmacode) << x;
  }
}

// Dirt may make another bar of two. No check character tells.
TEST(Locating, ReadsNothingElseBelowStrokesAndLabels) {
  for (const int symbology : {2, 3, 8, 18, 47}) {
    const std::string text = symbology == 18 ? "A34127734B" : "34127734";
    const auto symbol = peers::DrawZint({.symbology = symbology, .height = 30}, text, 2);
    for (const auto& [width, shade] : {std::pair{2, 0}, {4, 0}, {60, 170}}) {
      for (int x = 20; x + width < symbol.width; x += 17) {
        GrayPicture covered = symbol;
        peers::Paste(covered, GrayPicture(width, symbol.height, shade), x, 0);
        for (const DecodeResult& result : Read(covered)) {
          if (result.readType == BarCodeReadType::Pharmacode) continue;
          EXPECT_EQ((result.Text() + result.checkText).substr(0, 8), u"34127734")
              << symbology << " " << shade << " " << x;
        }
      }
    }
  }
}

// The sides of a box look like bars of a longer symbol. Thin ones lie between two pixels here and
// there.
TEST(Locating, ReadsLabelsInBoxes) {
  for (const int symbology : {2, 3, 18, 47}) {
    const std::string text = symbology == 18 ? "A34127734B" : "34127734";
    const auto symbol = peers::DrawZint({.symbology = symbology, .height = 30}, text, 2);
    const int width = symbol.width + 12, height = symbol.height + 12;
    for (const auto& [line, margin] : {std::pair{4, 20}, {1, 20}, {1, 32}, {1, 47}, {1, 60}}) {
      GrayPicture page(width + 2 * margin, height + 2 * margin);
      peers::Paste(page, GrayPicture(width + 2 * line, height + 2 * line, 0), margin - line,
                   margin - line);
      peers::Paste(page, GrayPicture(width, height), margin, margin);
      peers::Paste(page, symbol, margin + 6, margin + 6);
      EXPECT_EQ(Read(page).size(), 1) << symbology << ", " << line << " and " << margin << " wide";
    }
  }
}

// Grey labels whose bars nearly touch the edge, on tables that end nearby.
TEST(Locating, ReadsLabelsOnTables) {
  for (const Symbol& symbol : kMixed) {
    const auto drawn = peers::DrawZint(
        {.symbology = symbol.zint, .inputMode = symbol.zint == 16 ? 2 : 1, .height = 30},
        symbol.text, 2);
    const auto label = peers::Blur(peers::Recolor(drawn, 20, 130), 1);
    for (const uint8_t table : {0, 90, 220}) {
      GrayPicture page(label.width + 100, label.height + 100);
      peers::Paste(page, GrayPicture(label.width + 60, label.height + 60, table), 20, 20);
      peers::Paste(page, label, 50, 50);
      const DecodeResultList results = Read(page);
      ASSERT_EQ(results.size(), 1) << symbol.read << " on " << int{table};
      EXPECT_EQ(Describe(results[0]), symbol.read);
    }
  }
}

// The same label again is another symbol.
TEST(Locating, TellsEqualSymbolsApart) {
  const auto symbol = peers::DrawZint({.height = 20}, "Twin", 2);
  GrayPicture page(2 * symbol.width, 3 * symbol.height + 12);
  for (int i = 0; i < 5; ++i) {
    peers::Paste(page, symbol, i % 2 * symbol.width, i / 2 * (symbol.height + 6));
  }
  EXPECT_EQ(Read(page).size(), 5);
}

// Their outer bars seem to go on in those of the next one.
TEST(Locating, EndsSymbolsAtNarrowGaps) {
  constexpr int kLow = 12, kGap = 2;
  const auto draw = [](int symbology, const char* text, int height) {
    const auto symbol = peers::DrawZint({.symbology = symbology, .height = 100}, text, 1, 0);
    GrayPicture bars(symbol.width, height);
    peers::Paste(bars, symbol, 0, 0);
    return bars;
  };
  const GrayPicture low = draw(20, "Low, and wider than it", kLow);
  for (int height = 30; height < 50; ++height) {
    const GrayPicture high = draw(8, "NARROW GUARDS", height);
    GrayPicture page(low.width + 40, height + kGap + kLow + 40);
    peers::Paste(page, high, 2 * height, 20);
    peers::Paste(page, low, 20, 20 + height + kGap);
    const DecodeResultList results = Read(page);
    ASSERT_EQ(results.size(), 2) << height;
    for (const DecodeResult& result : results) {
      const int bottom = std::ranges::max(result.points, {}, &Point::y).y;
      const bool isHigh = result.readType == BarCodeReadType::Code39Standard;
      EXPECT_NEAR(bottom, isHigh ? 20 + height : page.height - 20, 1.5) << height;
    }
  }
}

// They fill little of the picture, and have long edges above and below their bars.
TEST(Locating, FindsLowSymbolsThatAreTurned) {
  for (const Symbol& symbol : kMixed) {
    const auto drawn = peers::DrawZint(
        {.symbology = symbol.zint, .inputMode = symbol.zint == 16 ? 2 : 1, .height = 100},
        symbol.text, 5);
    GrayPicture low(drawn.width, 60);
    peers::Paste(low, drawn, 0, -drawn.height / 2);
    peers::Paste(low, GrayPicture(drawn.width, 20), 0, 0);
    peers::Paste(low, GrayPicture(drawn.width, 20), 0, 40);
    for (int degrees = 15; degrees < 180; degrees += 30) {
      const DecodeResultList results = Read(peers::Turn(low, degrees));
      ASSERT_EQ(results.size(), 1) << symbol.read << ", " << degrees;
      EXPECT_EQ(Describe(results[0]), symbol.read) << degrees;
    }
  }
}

// The widest space of a DataBar symbol has nine modules, which may be more than its bars are high.
TEST(Locating, KeepsLowSymbolsTogetherOverWideSpaces) {
  const auto symbol = peers::DrawZint({.symbology = 29, .height = 30}, "7850874246067", 3);
  GrayPicture low(symbol.width, 16);
  peers::Paste(low, symbol, 0, -symbol.height / 2);
  for (int y = 0; y < 8; ++y) {
    GrayPicture page(symbol.width + 80, 80);
    peers::Paste(page, low, 40, 20 + y);
    EXPECT_EQ(Read(page).size(), 1) << y;
  }
}

// Gradients of so few pixels are two degrees off.
TEST(Locating, FollowsLowSymbolsOfFewPixels) {
  constexpr int kHeight = 12, kMargin = 20;
  const auto symbol = peers::DrawZint({.symbology = 3, .height = 50}, "11408609834808", 2);
  GrayPicture low(symbol.width, kHeight + 2 * kMargin);
  peers::Paste(low, symbol, 0, -symbol.height / 2);
  for (const int y : {0, kMargin + kHeight}) {
    peers::Paste(low, GrayPicture(low.width, kMargin), 0, y);
  }
  for (int degrees = 5; degrees < 180; degrees += 3) {
    EXPECT_EQ(Read(peers::Turn(low, degrees)).size(), 1) << degrees;
  }
}

// With bars hardly wider than a pixel, lines across them must keep to the rows of pixels.
TEST(Locating, FollowsLowSymbolsAlongThePixels) {
  constexpr int kAbove = 64;
  const auto modules = peers::DrawZint({.symbology = 25, .height = 50}, "ZVOIBLGC398H3P", 1);
  const auto symbol = peers::Resize(modules, 1.0043);
  for (int left = 40; left < 80; ++left) {
    for (int height = 13; height < 20; ++height) {
      GrayPicture page(left + symbol.width, kAbove + height);
      peers::Paste(page, symbol, left, kAbove - 15);
      peers::Paste(page, GrayPicture(page.width, kAbove), 0, 0);
      for (const BarPlace& place :
           LinearRegionLocator::Locate(ImageView(GrayImage(page.pixels, page.width)))) {
        EXPECT_NEAR(std::cos(place.angle), 0, 0.002) << left << ", " << height;
      }
    }
  }
}

// A fax machine's dots are twice as tall as wide, which slants whatever is turned.
TEST(Locating, ReadsSlantedSymbols) {
  for (int degrees = 0; degrees < 360; degrees += 15) {
    const auto drawn = peers::Turn(peers::DrawZint({.height = 25}, "Korvo 2026", 4), degrees);
    ScanContext context(GrayImageOps::ResizeBilinear(GrayImage(drawn.pixels, drawn.width),
                                                     drawn.width, drawn.height / 2));
    ScanPipeline(context.ReadTypeMask()).Process(context);
    ASSERT_EQ(context.Results().size(), 1) << degrees;
    EXPECT_EQ(Describe(context.Results()[0]), "Code128 Korvo 2026");
  }
}

// A label with numbers that begin and end alike, photographed from aside: the box around each row
// holds parts of the others.
TEST(Locating, ReadsLowRowsThatLieAslant) {
  constexpr int kRows = 6, kModule = 2, kPitch = 44;
  GrayPicture label(320, kRows * kPitch + 40);
  for (int i = 0; i < kRows; ++i) {
    const std::string text = "SN" + std::to_string(290426 + 7919 * i);
    peers::Paste(label, peers::DrawZint({.height = 9}, text, kModule, 0), 40, 40 + i * kPitch);
  }
  const double width = label.width, height = label.height;
  for (const int degrees : {-20, -14, -8, 8, 14, 20}) {
    const double down = width * std::tan(degrees * std::numbers::pi / 180);
    const double left = std::max(-down, 0.0), right = std::max(down, 0.0);
    const GrayPicture seen =
        peers::Tilt(label, label.width, ToInt(height + std::abs(down)),
                    {{{0, left}, {width, right}, {width, right + height}, {0, left + height}}});
    const GrayPicture photograph = peers::AddNoise(peers::Blur(seen, 0.6), 3, 1);
    ScanContext context(GrayImage(photograph.pixels, photograph.width));
    ScanPipeline(context.ReadTypeMask()).Process(context);
    EXPECT_EQ(context.Results().size(), kRows) << degrees;
  }
}

}  // namespace
}  // namespace korvo::scanner
