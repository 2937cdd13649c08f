#pragma once

#include <limits>
#include <optional>
#include <utility>

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

// An engine follows one symbol along a line, part by part from its first bar on, and learns about
// its print as it goes. A part that does not match leaves it where it was.
namespace korvo::scanner {

class ScanEngine {
 public:
  // The run behind all parts that matched.
  int Position() const { return position_; }
  // Whether that run, or any other, is a quiet zone of so many modules.
  bool VerifyRange(int run, float modules) const {
    return line_.IsEnd(run) || line_.GetRuns()[run] >= modules * module_;
  }
  // The confidence, 0 to 100: how much the runs are like those of an ideal symbol, but for the ink
  // that makes all bars wider or narrower.
  float Refine() const;
  // The width of a module, or of narrow elements, in pixels.
  float Module() const { return module_ / ScanLineBase::kPartsOfPixel; }
  // See SymbologyRules.
  float Certainty() const;

 protected:
  ScanEngine(const ScanLineBase& line, int first, const LinearSymbology& symbology)
      : line_(line), symbology_(symbology), position_(first) {}

  bool HasElements(int count) const {
    return position_ + count < static_cast<int>(line_.GetRuns().size());
  }
  int WidthOf(int elements) const {
    return line_.Offset(position_ + elements) - line_.Offset(position_);
  }
  PatternMatch MatchPart(const SymbolCharacterMatcher& patterns,
                         const SymbolCharacterMatcher::WidthSequence& widths) const {
    return patterns.MatchPart(widths, inkSpread_);
  }
  // Goes on behind the part where it matches well, and better than anything else. `scale` is what 1
  // stands for in its widths.
  std::optional<BarPattern> Accept(const PatternMatch& match, int elements, float scale);
  // What bars that were rounded to whole pixels may be off by for that, as a squared part of
  // `scale`: so many square pixels.
  float Rounding(float squarePixels, float scale) const;

  const ScanLineBase& line_;
  const LinearSymbology& symbology_;
  int position_;
  float module_ = 0;  // or a narrow element; 0 where nothing matched yet
  float cost_ = 0, elements_ = 0;
  float inkSpread_ = 0;  // how much wider than printed bars are, in what 1 stands for in widths

 private:
  float off_ = 0, total_ = 0;
  float leastLead_ = std::numeric_limits<float>::max();
};

// Elements are whole numbers of modules.
class MultiWidthScanEngine : public ScanEngine {
 public:
  MultiWidthScanEngine(const ScanLineBase& line, int first, const LinearSymbology& symbology);

  std::optional<BarPattern> MatchCharacter(PatternPart part);
  std::optional<BarPattern> MatchData(size_t) { return MatchCharacter(PatternPart::Data); }
  bool SkipGap() { return true; }
  bool IsLikely() const { return true; }

 private:
  // The size of a module, by the part's whole width; 0 where it differs too much from that before.
  float EstimateModule(const SymbolCharacterMatcher& patterns, float missing) const;
  // `missing` of the element `cut` isn't in the picture.
  std::optional<BarPattern> MatchElements(const SymbolCharacterMatcher& patterns, int cut = 0,
                                          float missing = 0);
  // The same where a part of the outermost bar is missing: programs that place pictures of barcodes
  // on a page now and then cut them a little.
  std::optional<BarPattern> MatchCut(const SymbolCharacterMatcher& patterns, int outermost);
};

// Two halves of digits, each from patterns of its own.
class EanUpcScanEngine : public MultiWidthScanEngine {
 public:
  using MultiWidthScanEngine::MultiWidthScanEngine;

  // The digit of this number, behind the centre guard where that stands before it.
  std::optional<BarPattern> MatchData(size_t index);
};

// Elements are narrow or wide.
class TwoWidthScanEngine : public ScanEngine {
 public:
  TwoWidthScanEngine(const ScanLineBase& line, int first, const LinearSymbology& symbology)
      : ScanEngine(line, first, symbology) {}

  std::optional<BarPattern> MatchCharacter(PatternPart part);
  std::optional<BarPattern> MatchData(size_t) { return MatchCharacter(PatternPart::Data); }
  // False where something else than a narrow space follows the character.
  bool SkipGap();
  // Two widths make symbols of many things. Few elements must be right, many may be worn.
  bool IsLikely() const;

 private:
  // Whether these may be the widths of the next character's elements.
  bool IsPossible(float narrow, float wide) const;

  float wide_ = 0;
  // Of a guard without wide elements: only the next character tells whether they are narrow.
  float widestOfGuard_ = 0;
  float mostJump_ = 0;  // of the narrow elements from one character to the next
};

}  // namespace korvo::scanner
