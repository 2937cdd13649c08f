#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "scanner/context/scan_context.h"
#include "scanner/linear/matching/edge_rhythm.h"
#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/profile_decoder.h"
#include "scanner/shapes/oriented_box.h"

namespace korvo::scanner {

using RunLengthList = std::vector<int32_t>;

// Whether nearly all of so many runs in a row are such, and wide enough for bars and spaces: an
// even grey may seem to have an edge in every pixel.
template <typename IsSuch>
bool HaveStretch(const RunLengthList& runs, size_t count, IsSuch isSuch) {
  constexpr size_t kOthers = 10;           // one of so many; by sharp
  constexpr double kLeastMean = 1.1 * 64;  // in parts of a pixel
  count = std::min(count, runs.size());
  size_t others = 0;
  int width = 0;
  for (size_t i = 0; i < runs.size(); ++i) {
    others += !isSuch(runs[i]);
    width += runs[i];
    if (i >= count) {
      others -= !isSuch(runs[i - count]);
      width -= runs[i - count];
    }
    if (i + 1 >= count && kOthers * others <= count &&
        width > kLeastMean * static_cast<double>(count)) {
      return true;
    }
  }
  return false;
}

// What was measured on a line across the bars of a symbol.
class ScanLineBase {
 public:
  // Runs are measured between the pixels, too: their widths count in these parts of a pixel.
  static constexpr int kPartsOfPixel = 64;

  // Light and dark in turn. The first run and the last are light, so that bars stand at the odd
  // places; either may be 0 where a bar touches the line's end.
  const RunLengthList& GetRuns() const { return runs_; }
  // Where run `index` begins on the line, in parts of a pixel; one more than there are runs gives
  // the end.
  int Offset(int index) const { return offsets_[index]; }
  const std::vector<int>& Offsets() const { return offsets_; }
  // From the begin of one run to the end of another, in pixels.
  float WidthOf(int first, int last) const {
    return static_cast<float>(Offset(last + 1) - Offset(first)) / kPartsOfPixel;
  }
  // Nobody knows what follows beyond the image: no quiet zone is asked for there.
  bool IsEnd(int run) const {
    return (run <= 0 && beginsAtBorder_) ||
           (run + 1 >= static_cast<int>(runs_.size()) && endsAtBorder_);
  }
  // Of all runs but the outermost.
  int NarrowestRun() const { return narrowestRun_; }
  // Whether a computer drew the line, so that its runs are those of MeasureDrawnRuns().
  bool IsDrawn() const { return isDrawn_; }
  // Letters beside the bars of such lines have other runs: so many in a row tell what these are.
  static constexpr size_t kStretch = 20;  // by sharp
  // Whether nearly all runs are whole pixels: a program drew them so, and rounded them to that.
  bool IsWholePixels() const { return isWholePixels_; }
  // Whether it may have moved edges for that: modules are no whole pixels.
  bool IsRounded() const { return isRounded_; }
  // Whether nearly all bars are as far from the next as from the one before, and there are many:
  // those of blinds, cloth and grilles are, those of symbols are not.
  bool IsStriped() const;
  // The grey values, a pixel apart.
  const std::vector<uint8_t>& Samples() const { return samples_; }

 protected:
  void SetRuns(RunLengthList runs);
  // To the same line from its other end.
  void Turn();

  std::vector<uint8_t> samples_;
  bool beginsAtBorder_ = false, endsAtBorder_ = false, isDrawn_ = false;

 private:
  RunLengthList runs_;
  std::vector<int> offsets_;
  int narrowestRun_ = 0;
  bool isWholePixels_ = false, isRounded_ = false;
};

// What tells how blurred bars on a line read.
struct BlurredBars {
  explicit BlurredBars(std::span<const uint8_t> samples) : decoder(samples), rhythm(samples) {}

  ProfileDecoder decoder;
  EdgeRhythm rhythm;
};

// A line in an image. Readers walk its runs and return what they found.
class ScanLine : public ScanLineBase {
 public:
  ScanContext& Context() const { return *context_; }

  // To the same line from its other end. Every reader sees each line from both.
  void Turn();
  bool IsTurned() const { return turned_; }
  // Measures bars by their ink, see WeighRuns().
  void WeighBars();
  // Closes the slits that dead dots of a printer leave in bars, or removes the specks that dust on
  // a scanner leaves between them, all the way down. False where there are none.
  enum class Fault { Slits, Specks };
  bool Mend(Fault fault);

  // Whether bars may run into each other, so that it is worth the time to look for symbols without
  // clear runs.
  bool IsBlurred() const { return isBlurred_; }
  // Worked out once for all symbologies.
  const BlurredBars& Blurred() {
    if (!blurred_) blurred_.emplace(Samples());
    return *blurred_;
  }

  // Gives a result of this line its corners and angle, by its first and last runs.
  void Locate(DecodeResult& result) const;

  // What `match` makes of the line for a family of symbologies, worked out once.
  template <typename Match>
  const DecodeResultList& Remember(const LinearSymbology& family, Match&& match) {
    for (const auto& [known, results] : matched_) {
      if (known == &family) return results;
    }
    return matched_.emplace_back(&family, match()).second;
  }

  // The locator's number for the place that the line crosses; -1 for a line through the whole
  // image.
  int lineNumber = -1;

 protected:
  // Its runs were measured in another way.
  void ChangeRuns(RunLengthList runs) {
    SetRuns(std::move(runs));
    matched_.clear();
  }

  // The line is a strip between `corners`, which go round from where it begins: first and second
  // along the line, third and fourth back along the strip's other edge. The line begins and ends in
  // the middles of pixels.
  ScanLine(ScanContext& context, const std::array<PointD, 4>& corners, bool isBlurred,
           int samplesPerPixel = 1)
      : context_(&context),
        corners_(corners),
        isBlurred_(isBlurred),
        samplesPerPixel_(samplesPerPixel) {}
  const std::array<PointD, 4>& Corners() const { return corners_; }

 private:
  void SetResultCorners(DecodeResult& result) const;
  // In degrees.
  float ComputeAngle() const;

  ScanContext* context_;
  std::array<PointD, 4> corners_;
  bool isBlurred_, turned_ = false;
  int samplesPerPixel_;
  std::optional<BlurredBars> blurred_;
  std::vector<std::pair<const LinearSymbology*, DecodeResultList>> matched_;
};

}  // namespace korvo::scanner
