/*
 * Looks for finder patterns in drawn pictures and counts or measures the candidates. The clusterer
 * takes a black and white image, so FindCandidates here applies a threshold by local contrast
 * first; tests that need exact pixels skip that step. The clusterer adds to the list it is given
 * and heeds what is already there, and FindTriples and Arrange then make three candidates into a
 * symbol.
 */
#include "scanner/matrix/qr/qr_finder_clusterer.h"

#include <gtest/gtest.h>

#include "scanner/imaging/block_threshold.h"
#include "scanner/matrix/qr/qr_finder_pattern_finder.h"
#include "scanner/matrix/qr/qr_module_estimate.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

constexpr int kQrCode = 58;

std::vector<FinderCandidate> FindCandidates(const GrayImage& image) {
  std::vector<FinderCandidate> candidates;
  QrFinderClusterer::FindCandidates(GrayFilters::BlockContrast(image).Threshold(), candidates);
  return candidates;
}

std::vector<FinderCandidate> FindCandidates(const peers::GrayPicture& picture) {
  return FindCandidates(GrayImage(picture.pixels, picture.width));
}

TEST(QrFinderClusterer, FindsTheCornersAtEveryTurn) {
  const auto symbol = peers::DrawZint({.symbology = kQrCode, .option2 = 5}, "At every turn", 4, 4);
  for (int degrees = 0; degrees < 360; degrees += 15) {
    const auto found = FindCandidates(peers::Turn(symbol, degrees));
    ASSERT_GE(found.size(), 3u) << degrees;
    const auto triples = QrFinderPatternFinder::FindTriples(found);
    ASSERT_FALSE(triples.empty()) << degrees;
    const QrDetectorState state = QrFinderPatternFinder::Arrange(triples[0]).at(0);
    EXPECT_NEAR(QrModuleEstimate::OfFinder(state.a), 4, 0.1);
    // The corner pattern has its neighbours 30 modules away, at right angles.
    const PointF a = state.a.centre, b = state.b.centre, c = state.c.centre;
    // Version 5 has 37 modules a side and finder centres lie 3.5 from the edges, which leaves 37 -
    // 7 = 30, or 120 pixels.
    EXPECT_NEAR(std::hypot(b.x - a.x, b.y - a.y), 30 * 4, 1);
    EXPECT_NEAR(std::hypot(c.x - a.x, c.y - a.y), 30 * 4, 1);
  }
}

// As programs draw it that move edges to the next pixel.
TEST(QrFinderClusterer, FindsTinyPatternsWithAModuleOfTwoPixels) {
  constexpr int kQuietZone = 4;
  const auto symbol = peers::DrawZint({.symbology = 97}, "12", 1, kQuietZone);
  GrayImage binary(symbol.width + 1, symbol.height);
  for (int y = 0; y < binary.Height(); ++y) {
    for (int x = 0; x < binary.Width(); ++x) {
      // Column 4, the first of the symbol, is drawn twice, at x = 4 and x = 5, so the left bar is
      // two pixels wide while the other modules stay at one.
      binary.Row(y)[x] = symbol.At(x > kQuietZone ? x - 1 : x, y);
    }
  }
  std::vector<FinderCandidate> found;
  QrFinderClusterer::FindCandidates(binary, found, false, QrFinderClusterer::kTiny);
  EXPECT_EQ(found.size(), 1u);
}

// Frames and text around a symbol may look like a larger pattern.
TEST(QrFinderClusterer, FindsPatternsBesideTheMiddleOfALargerOne) {
  const auto symbol = peers::DrawZint({.symbology = 97}, "12", 3, 4);
  const GrayImage binary(symbol.pixels, symbol.width);
  std::vector<FinderCandidate> found;
  QrFinderClusterer::FindCandidates(binary, found);
  ASSERT_EQ(found.size(), 1u);
  FinderCandidate larger = found[0];
  const PointF centre = larger.centre;
  // The same centre, but 64 pixels across where the real pattern has 7 * 3 = 21. Such a candidate
  // must not keep the real one out, whereas a pattern already in the list must not be added again.
  larger.crossingAlong = {{centre.x - 32, centre.y}, {centre.x + 32, centre.y}};
  larger.crossingAcross = {{centre.x, centre.y - 32}, {centre.x, centre.y + 32}};
  for (const bool isKnown : {false, true}) {
    std::vector<FinderCandidate> candidates{isKnown ? found[0] : larger};
    QrFinderClusterer::FindCandidates(binary, candidates);
    EXPECT_EQ(candidates.size(), isKnown ? 1u : 2u);
  }
}

TEST(QrFinderClusterer, FindsNothingOnOtherPages) {
  const peers::GrayPicture pages[] = {peers::TextPage(800, 600), peers::PhotoPage(800, 600),
                                      peers::HalftonePage(800, 600), peers::HatchingPage(800, 600),
                                      peers::DrawZint({.symbology = 20}, "Code 128", 2)};
  for (const auto& page : pages) {
    // Chance finds are allowed up to two, one fewer than a QR symbol needs.
    EXPECT_LE(FindCandidates(page).size(), 2u);
  }
  EXPECT_TRUE(FindCandidates(GrayImage()).empty());
}

}  // namespace
}  // namespace korvo::scanner
