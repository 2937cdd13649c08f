/*
 * Checks how a one-dimensional darkness profile becomes run patterns, and that these patterns
 * contain the true bars of a worn symbol. Patterns are written as digits for run lengths or as
 * letters for single columns, so expected values can be read directly. The last test compares the
 * candidates with the module row of the symbol drawn.
 */
#include "extras/scanner/profile_analysis.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "extras/scanner/more_gray_filters.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using namespace ProfileAnalysis;

// Digits are the lengths of runs, dark first.
Pattern Runs(std::string_view lengths) {
  Pattern pattern;
  for (size_t i = 0; i < lengths.size(); ++i) {
    pattern.insert(pattern.end(), lengths[i] - '0', i % 2 == 0 ? 0 : 255);
  }
  return pattern;
}

TEST(ProfileAnalysis, WidensThinRuns) {
  EXPECT_EQ(WidenLightRuns(Runs("3152")), Runs("3353"));
  // Dark runs can grow too: the leading dark 1 becomes 2 along with both light ones.
  EXPECT_EQ(WidenLightRuns(Runs("1141")), Runs("2242"));
  EXPECT_EQ(NormalizePattern(Runs("1141")), Runs("1141"));          // three of four are thin
  EXPECT_EQ(NormalizePattern(Runs("31333333")), Runs("33333333"));  // one of eight
  // A pattern of one colour is replaced by 200 light columns, whatever its length was.
  EXPECT_EQ(NormalizePattern(Pattern(5, 255)), Pattern(200, 255));  // nothing to compare with
}

TEST(ProfileAnalysis, GivesHalfDarkColumnsToEitherBar) {
  const struct {
    std::vector<float> columns;    // with light ones around them
    std::string_view left, right;  // D is dark
  } cases[] = {
      {{0.3f, 1, 1, 0.3f}, "-DDD", "DDD-"}, {{0.7f, 1, 1, 0.3f}, "DDDD", "DDD-"},
      {{0.2f, 0.6f, 0.6f}, "-DD", "DD-"},   {{1, 1, 0.2f, 1, 1}, "DDDDD", "DDDDD"},
      {{0.5f, 0.15f}, "--", "--"},          {{0.5f, 0.5f}, "DD", "DD"},
  };
  for (const auto& c : cases) {
    std::vector<float> profile(5, 0.0f);
    profile.insert(profile.end(), c.columns.begin(), c.columns.end());
    profile.insert(profile.end(), 5, 0.0f);
    std::vector<std::string> found;
    // Two readings come back, the left one first. For 0.3, 1, 1, 0.3 each reading makes one of the
    // faint columns dark, so the bar is three wide in both.
    for (const Pattern& pattern : SegmentPatterns(profile)) {
      found.emplace_back();
      // Skips the five light columns put on each side.
      for (size_t i = 5; i + 5 < pattern.size(); ++i) found.back() += pattern[i] == 0 ? 'D' : '-';
    }
    if (c.left == "--") found[0].resize(2), found[1].resize(2);  // all light, which grows
    EXPECT_EQ(found, (std::vector<std::string>{std::string(c.left), std::string(c.right)}));
  }
}

TEST(ProfileAnalysis, CandidatesHoldTheTrueModules) {
  const auto modules = peers::ZintModules({}, "Korvo 128").front();
  for (const double size : {2.0, 2.5, 3.3}) {
    const auto worn = peers::AddNoise(
        peers::Blur(peers::DrawZint({.height = 30}, "Korvo 128", size), 0.7), 12, 7);
    const GrayImage binary = GrayFilters::BinarizeOtsu(GrayImage(worn.pixels, worn.width));
    const std::vector<Pattern> candidates = CandidateRuns(binary);
    // Each pattern may occur once, so later decoding does not repeat work on equal ones.
    for (size_t i = 0; i < candidates.size(); ++i) {
      EXPECT_EQ(std::count(candidates.begin(), candidates.end(), candidates[i]), 1);
    }
    const auto matches = [&](const Pattern& pattern) {
      const std::vector<PixelRun> runs = RunTools::Runs(pattern);
      size_t run = 1, at = 0;  // behind the quiet zone
      for (; run + 1 < runs.size() && at < modules.size(); ++run) {
        size_t length = 1;
        while (at + length < modules.size() && modules[at + length] == modules[at]) ++length;
        // Half a module plus half a pixel is allowed: at size 2, a bar of two modules may measure
        // 3 to 5 pixels instead of 4.
        if (std::abs(runs[run].length - size * length) > size / 2 + 0.5) return false;
        at += length;
      }
      // All modules must be used up with exactly one run left, the closing quiet zone; otherwise a
      // pattern with extra bars would match.
      return at == modules.size() && run + 1 == runs.size();
    };
    EXPECT_TRUE(std::any_of(candidates.begin(), candidates.end(), matches)) << size;
  }
  // Even an empty image yields one candidate, so callers cannot take an empty list as the sign for
  // it.
  EXPECT_EQ(CandidateRuns(GrayImage()).size(), 1u);
}

}  // namespace
}  // namespace korvo::scanner
