#pragma once

#include <array>
#include <span>
#include <vector>

#include "scanner/context/scan_context.h"
#include "scanner/imaging/collections.h"
#include "scanner/imaging/oriented_box.h"
#include "scanner/linear/linear_symbology.h"

namespace korvo::scanner {

class ReadTypeResultGroups;

// A line across the bars of a symbol, as its dark and light runs. Readers walk the runs and report
// what they found.
class ScanLine {
 public:
  // Runs are measured between the pixels, too: their widths count in these parts of a pixel.
  static constexpr int kPartsOfPixel = 64;

  // Reads the strip of the context's image between `corners`, which go round from where the line
  // begins: first and second along the line, third and fourth back along the strip's other edge.
  // A strip without height is a single line. What is reported goes to `groups`. Narrow elements
  // have less contrast than wide ones where the image is blurred; so have the seams that sharpening
  // leaves beside an edge. Elements with less than `leastContrast` of the one before are no runs.
  ScanLine(ScanContext& context, ReadTypeResultGroups& groups, const std::array<PointD, 4>& corners,
           double leastContrast = kClear);
  static constexpr double kClear = 0.2, kFaint = 0.1;

  ScanContext& Context() const { return *context_; }

  // Light and dark in turn. The first run and the last are light, so that bars stand at the odd
  // places; either may be 0 where a bar touches the line's end.
  const RunLengthList& GetRuns() const { return runs_; }
  // Where run `index` begins on the line, in parts of a pixel; one more than there are runs gives
  // the end.
  int Offset(int index) const { return offsets_[index]; }
  const std::vector<int>& Offsets() const { return offsets_; }
  // Nobody knows what follows beyond the image: no quiet zone is asked for there.
  bool IsEnd(int run) const {
    return (run <= 0 && beginsAtBorder_) ||
           (run + 1 >= static_cast<int>(runs_.size()) && endsAtBorder_);
  }

  // The grey values of the line; none where only its runs are known.
  const std::vector<uint8_t>& Samples() const { return samples_; }

  // The same line from its other end. Every reader sees each line from both.
  ScanLine Turned() const;
  bool IsTurned() const { return turned_; }

  // Gives the result its corners and angle, by its first and last runs, and hands it on.
  void Report(DecodeResult result);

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

 private:
  void SetRuns(RunLengthList runs);
  // On one of the strip's two edges.
  Point PointAt(int offset, bool secondEdge) const;

  ScanContext* context_;
  ReadTypeResultGroups* groups_;
  std::array<PointD, 4> corners_;
  std::vector<uint8_t> samples_;
  RunLengthList runs_;
  std::vector<int> offsets_;
  bool turned_ = false;
  bool beginsAtBorder_ = false, endsAtBorder_ = false;
  std::vector<std::pair<const LinearSymbology*, DecodeResultList>> matched_;
};

// The dark and light runs of a line of grey values, as ScanLine::GetRuns() gives them. `noise` is
// the standard deviation of theirs.
RunLengthList FindRuns(std::span<const uint8_t> samples, double noise, double leastContrast);

}  // namespace korvo::scanner
