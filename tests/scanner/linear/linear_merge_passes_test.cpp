/*
 * Checks the passes that thin out a list of linear readings, without drawing or scanning a
 * picture. Each case of a table describes readings in short form; they become decode results, one
 * pass edits the list in place, and the texts that remain are compared as one string. Several
 * cases come in pairs, one on each side of a limit.
 */
#include <gtest/gtest.h>

#include "scanner/linear/linear_recognizer.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

struct Reading {
  BarCodeReadType type;
  const char* text;
  // Two votes unless a case says otherwise, since a single vote is what some passes distrust.
  int votes = 2;
  float confidence = 95;
  // By default all readings lie on the same bars; a case moves or narrows one to part them.
  int left = 0, right = 200;
};

DecodeResult ToResult(const Reading& reading) {
  DecodeResult result(FromUtf8(reading.text), reading.type);
  // Corners go round from the upper left; with fixed heights, only left and right decide what
  // overlaps.
  result.points = {
      {reading.left, 10}, {reading.right, 10}, {reading.right, 60}, {reading.left, 60}};
  result.confidence = reading.confidence;
  for (int i = 0; i < reading.votes; ++i) result.votes.Add(result.storedText);
  return result;
}

using Pass = void (*)(DecodeResultList&);

// The texts that stay, in order.
std::string After(Pass pass, const std::vector<Reading>& readings) {
  DecodeResultList results;
  std::ranges::transform(readings, std::back_inserter(results), ToResult);
  pass(results);
  std::string left;
  // The space shows where each text ends, so a lost, doubled or reordered reading changes the
  // string.
  for (const DecodeResult& result : results) left += ToUtf8(result.Text()) + " ";
  return left;
}

TEST(MergePasses, LeaveWhatIsMostLikelyThere) {
  // Limits lie between neighbours: three control characters of four go while three of five stay,
  // confidence 64 with one vote goes while 65 stays, and two votes save even 10.
  const struct {
    const char* what;
    Pass pass;
    std::vector<Reading> readings;
    const char* left;
  } cases[] = {
      {"control characters are noise",
       LinearRecognizer::DropNoisyCode128,
       {{Code128, "a\1\2\3", 1, 80}, {Code128, "a\1\2\3b", 1, 90}, {Code128, "a\1b", 1, 80}},
       "a\1\2\3b a\1b "},
      {"but not where nothing else was read",
       LinearRecognizer::DropNoisyCode128,
       {{Code128, "a\1\2\3", 1, 80}},
       "a\1\2\3 "},
      {"half of the bars",
       LinearRecognizer::ResolveHalfLengthDuplicates,
       {{MSI, "1234", 9, 95, 0, 100}, {MSI, "12345678", 2, 90}},
       "12345678 "},
      {"a long text that one line made up",
       LinearRecognizer::ResolveHalfLengthDuplicates,
       {{MSI, "1234", 9, 95, 0, 100}, {MSI, "12345678", 1, 90}},
       "1234 12345678 "},
      {"poor readings of one line",
       LinearRecognizer::SelectPerLine,
       {{Code128, "a", 1, 64}, {Code128, "b", 1, 65}, {Code128, "c", 2, 10}},
       "b c "},
      {"a poor reading alone", LinearRecognizer::SelectPerLine, {{Code128, "a", 1, 64}}, "a "},
      {"Pharmacodes beside others",
       LinearRecognizer::DropPharmacodeAmongOthers,
       {{Pharmacode, "7"}, {Codabar, "1", 2, 95, 300, 400}, {Pharmacode, "9"}},
       "1 "},
      {"Pharmacodes alone",
       LinearRecognizer::DropPharmacodeAmongOthers,
       {{Pharmacode, "7"}, {Pharmacode, "9"}},
       "7 9 "},
      {"votes before confidence",
       LinearRecognizer::ResolveStripOverlaps,
       {{Code128, "wrong", 1, 99}, {Code128, "right", 2, 80}, {Code128, "right", 2, 80, 300, 500}},
       "right right "},
      {"bars of another symbology",
       LinearRecognizer::ResolveOverlaps,
       {{Interleaved2of5, "1234", 9, 99, 50, 150}, {Code128, "Korvo", 2, 80}},
       "Korvo "},
      {"an add-on in a symbol",
       LinearRecognizer::ResolveOverlaps,
       {{Supplement, "12", 9}, {Code128, "Korvo", 2}},
       "Korvo "},
      {"other names of the same bars",
       LinearRecognizer::ResolveOverlaps,
       {{EAN13, "012345678901"}, {UPCA, "12345678901"}},
       "012345678901 12345678901 "},
  };
  for (const auto& [what, pass, readings, left] : cases)
    EXPECT_EQ(After(pass, readings), left) << what;
}

}  // namespace
}  // namespace korvo::scanner
