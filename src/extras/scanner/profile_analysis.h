#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "extras/scanner/run_tools.h"
#include "scanner/imaging/gray_image.h"

// Guesses at the bars of a linear symbol, from a binary image in which they stand upright.
namespace korvo::scanner::ProfileAnalysis {

// One value for each column: 0 dark, 255 light.
using Pattern = std::vector<uint8_t>;

// All guesses, none twice: first the whole image's, last the same read from the other side.
std::vector<Pattern> CandidateRuns(const GrayImage& image);

// What they are made of. The share of dark pixels in each column of the rows `top` to `bottom` - 1:
std::vector<float> ColumnProfile(const GrayImage& image, int top, int bottom);
// Dark where more than half is dark.
Pattern Binarize(std::span<const float> profile);
// The same for up to eight bands of the image, from the top: a scratch spoils only some.
std::vector<Pattern> BandPatterns(const GrayImage& image);
// Tells bars by their dark cores. A half dark column at the edge of a bar counts with the bar on
// its left in one pattern, and on its right in the other.
std::vector<Pattern> SegmentPatterns(std::span<const float> profile);

Pattern FromRuns(std::span<const PixelRun> runs);
// Widens all runs to 2 columns, and then light ones to the narrowest dark one: ink spreads.
Pattern WidenLightRuns(const Pattern& pattern);
// The same, but single columns stay where there are many of them.
Pattern NormalizePattern(const Pattern& pattern);

}  // namespace korvo::scanner::ProfileAnalysis
