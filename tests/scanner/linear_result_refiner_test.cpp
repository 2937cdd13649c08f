/*
 * Checks which scan results survive when several claim the same bars, repeat each other or are too
 * doubtful to tell. Results are mostly made by hand with At; Refine draws bars under them, puts
 * them into a ScanContext, lets Process change that list in place and writes what is left as one
 * string. Whether two equal texts are one symbol or two depends on the pixels between them, so
 * those tests scan whole pictures or look at the corners instead.
 */
#include "scanner/linear_result_refiner.h"

#include <gtest/gtest.h>

#include "scanner/barcode_scanner.h"
#include "scanner/context/scan_context.h"
#include "tests/support/read_picture.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

// Makes a result 50 pixels high whose corners run clockwise from the top left. At(0, ...) spans
// columns 100 to 300 and rows 10 to 60, so results with the same x and width share one place. It
// votes for its own text until it has the number asked for.
DecodeResult At(int x, BarCodeReadType type, const char* text, float confidence = 95,
                int width = 200, int votes = 2) {
  DecodeResult result(FromUtf8(text), type);
  x += 100;  // from the image's border
  result.points = {{x, 10}, {x + width, 10}, {x + width, 60}, {x, 60}};
  result.confidence = confidence;
  while (result.VoteCount() < votes) result.AddVote(result.storedText);
  return result;
}

// Bars where the results are, and nothing else.
GrayImage Draw(const DecodeResultList& results) {
  // Results have to fit into 1200 by 100 pixels, the 100 that At adds included. The farthest one
  // used here ends at 950.
  GrayImage image(1200, 100, 255);
  for (const DecodeResult& result : results) {
    const Rectangle box = result.BoundingBox();
    for (int y = box.y; y < box.Bottom(); ++y) {
      // Stripes are 5 pixels wide and counted from the image's edge, not from the box: 100 to 104
      // is dark, 105 to 109 light. Overlapping results therefore draw the same bars and don't
      // spoil each other's.
      for (int x = box.x; x < box.Right(); ++x) image.SetPixel(x, y, x / 5 % 2 == 0 ? 0 : 255);
    }
  }
  return image;
}

// "Type text" of what stays, in order.
std::string Refine(DecodeResultList results, BarCodeReadType asked = AllSupportedTypes) {
  // The image has to be drawn before the results are moved into the context, as the list is empty
  // afterwards.
  ScanContext context(Draw(results), asked);
  context.Results() = std::move(results);
  LinearResultRefiner::Process(context, context.Gray());
  std::string left;
  for (const DecodeResult& result : context.Results()) {
    if (!left.empty()) left += ", ";
    left += std::string(NameOf(result.readType)) + " " + ToUtf8(result.Text());
  }
  return left;
}

// The winner comes first; it must win in either order.
TEST(Refiner, KeepsTheMostTellingResultOfOnePlace) {
  // A higher confidence doesn't help the loser where the winner's type says more or covers more:
  // MSI with 99 loses to Code 39 with 95.
  const std::pair<DecodeResult, DecodeResult> pairs[] = {
      {At(0, UPCA, "12345678901"), At(0, EAN13, "012345678901")},
      {At(0, EAN13, "978316148410"), At(0, ISBN, "978316148")},
      {At(0, VIN, "1M8GDM9AXKP042788"), At(0, Code39Standard, "1M8GDM9AXKP042788")},
      {At(0, SSCC18, "(00)123"), At(0, GS1Code128, "(00)123")},
      {At(0, GS1Code128, "(10)A"), At(0, Code128, "]C110A")},
      {At(0, ITF14, "12345678901231"), At(0, Interleaved2of5, "12345678901231")},
      {At(0, Interleaved2of5, "123456789012"), At(0, DeutschePostIdentcode, "12345678901")},
      {At(0, Code39Standard, "AB"), At(0, MSI, "123", 99)},
      // Part of a symbol may look like another one.
      {At(0, Code128, "Korvo"), At(10, Interleaved2of5, "1234", 100, 90)},
      {At(0, EAN13, "400638133393"), At(120, Supplement, "12", 100, 40)},
      {At(0, DataMatrix, "x"), At(20, Code128, "Korvo", 100, 90)},
      {At(0, Code128, "Korvo", 90), At(0, Code128, "Kxrvo", 80)},
  };
  for (const auto& [winner, loser] : pairs) {
    const std::string expected = Refine({winner});
    // If the winner were dropped even by itself, the two comparisons below would pass with nothing
    // left at all.
    EXPECT_NE(expected, "") << winner.ToString();
    EXPECT_EQ(Refine({winner, loser}), expected) << loser.ToString();
    EXPECT_EQ(Refine({loser, winner}), expected) << loser.ToString();
  }
}

// One way to read the bars of a symbol. Readings of a case start at the same x, so a width of 100
// covers the left half of one of 200.
struct Reading {
  const char* text;
  int votes;
  float confidence = 95;
  int width = 200;
};

TEST(Refiner, SettlesWhatLinesReadDifferently) {
  // The two MSI cases mark the limit: the long text beats nine votes for its half once it has two
  // votes, but not with one. In the last case one control character among three beats three among
  // four, despite the lower confidence.
  const struct {
    const char* what;
    BarCodeReadType type;
    Reading winner, loser;
  } cases[] = {
      {"votes before confidence", Code128, {"right", 2, 80}, {"wrong", 1, 99}},
      {"half of the bars", MSI, {"12345678", 2}, {"1234", 9, 95, 100}},
      {"a long text that one line made up", MSI, {"1234", 9, 95, 100}, {"12345678", 1}},
      {"control characters are noise", Code128, {"a\1b", 1, 80}, {"a\1\2\3", 1, 82}},
  };
  for (const auto& [what, type, winner, loser] : cases) {
    const auto result = [type = type](const Reading& reading) {
      return At(0, type, reading.text, reading.confidence, reading.width, reading.votes);
    };
    const std::string expected = std::string(NameOf(type)) + " " + winner.text;
    EXPECT_EQ(Refine({result(winner), result(loser)}), expected) << what;
    EXPECT_EQ(Refine({result(loser), result(winner)}), expected) << what;
  }
}

TEST(Refiner, KeepsAMatrixSymbolOnceAndTheOneInsideIt) {
  // The first two share a place, so the more confident "b" stays. "c" spans 150 to 250 inside
  // their 100 to 300 and is kept as a symbol of its own, even with the lowest confidence.
  EXPECT_EQ(Refine({At(0, QR, "a", 90), At(0, QR, "b", 95), At(50, QR, "c", 80, 100)}),
            "QR b, QR c");
}

TEST(Refiner, LeavesResultsOfDifferentPlaces) {
  // The same text 100 pixels farther right is another label. The add-on starts 10 pixels after the
  // EAN ends, at 910, which is what lets it stay.
  EXPECT_EQ(Refine({At(0, Code128, "a"), At(300, Code128, "a"), At(600, EAN13, "400638133393"),
                    At(810, Supplement, "12", 95, 40)}),
            "Code128 a, Code128 a, EAN13 400638133393, Supplement 12");
}

// A scratch across the bars parts them; another label stands farther away.
TEST(Refiner, UnitesThePartsOfAScratchedSymbol) {
  // The upper part ends at row 60 and the lower one starts at 60 + gap. The lower comes first in
  // the list, so the order can't be what unites them.
  const auto refine = [](int gap) {
    DecodeResult upper = At(0, Code128, "a"), lower = At(0, Code128, "a");
    for (Point& p : lower.points) p.y += 50 + gap;
    ScanContext context(GrayImage(400, 200, 255));
    context.Results() = {lower, upper};
    LinearResultRefiner::Process(context, context.Gray());
    return context.Results();
  };
  const DecodeResultList one = refine(6);
  ASSERT_EQ(one.size(), 1);
  // The union takes the top corners of the upper part and the bottom corners of the lower: 110 + 6
  // is 116.
  EXPECT_EQ(one[0].points, (std::vector<Point>{{100, 10}, {300, 10}, {300, 116}, {100, 116}}));
  EXPECT_EQ(refine(20).size(), 2);
}

// However near: they end level, which a scratch does not.
TEST(Refiner, KeepsLabelsThatSayTheSame) {
  const auto label = peers::DrawZint({.symbology = 20, .height = 40}, "Korvo", 2);
  const int height = label.height;
  // Repeats the label's middle row down the page, apart from a white gap of 6 rows that sinks by
  // slope from left to right. With a slope of 6 it starts 5 rows lower at the right end. The row
  // given is drawn even inside the gap; the default 0 lies above it and changes nothing.
  const auto count = [&](int slope, int row = 0) {
    peers::GrayPicture page(label.width, 2 * height + 6);
    for (int x = 0; x < page.width; ++x) {
      const int gap = height + x * slope / page.width;
      for (int y = 0; y < page.height; ++y) {
        if (y < gap || y >= gap + 6 || y == row) page.At(x, y) = label.At(x, height / 2);
      }
    }
    return ScanPicture(page, AllSupportedTypes).size();
  };
  EXPECT_EQ(count(0), 2);
  EXPECT_EQ(count(6), 1);
  // Nor is it paper where a printer left out some rows.
  EXPECT_EQ(count(0, height + 3), 1);
}

// Their outer bars are longer than the others, with digits between them.
TEST(Refiner, KeepsEanLabelsThatSayTheSame) {
  constexpr int kLabels = 4;  // each with an add-on
  // The path is relative, so the test has to run from the directory that holds tests.
  EXPECT_EQ(BarcodeScanner::Scan(std::string("tests/scanner/data/ean-13-labels.png")).size(),
            2 * kLabels);
}

TEST(Refiner, DropsWhatIsHardlyASymbol) {
  EXPECT_EQ(Refine({At(0, Supplement, "12")}), "");
  // The same lone add-on is told once the caller asks for that type by name.
  EXPECT_EQ(Refine({At(0, Supplement, "12")}, Supplement), "Supplement 12");
  // Not where an add-on stands.
  EXPECT_EQ(Refine({At(0, Supplement, "12", 95, 40), At(300, EAN13, "400638133393")}),
            "EAN13 400638133393");
  // Two characters with a confidence of 80 are too little for bars.
  EXPECT_EQ(Refine({At(0, Code11, "12", 80)}), "");
  // Short texts are fine where the modules are two-dimensional.
  EXPECT_EQ(Refine({At(0, QR, "42", 0), At(300, Code128, "Korvo")}), "QR 42, Code128 Korvo");
  DecodeResult line = At(0, Code128, "Korvo");
  // Moves the bottom corners to row 12, which leaves a symbol 2 pixels high. Text and confidence
  // are as good as elsewhere, so only the height can drop it.
  line.points[2].y = line.points[3].y = 12;
  EXPECT_EQ(Refine({line}), "");
}

// Matrix readers may tell fewer corners.
TEST(Refiner, TakesResultsWithoutCorners) {
  DecodeResult result = At(0, QR, "42");
  // With its corners the QR would share the place of the Code 128, and one of them would have to
  // go. Without them it has no place to compare, and both stay.
  result.points.clear();
  EXPECT_EQ(Refine({result, At(0, Code128, "Korvo")}), "QR 42, Code128 Korvo");
}

}  // namespace
}  // namespace korvo::scanner
