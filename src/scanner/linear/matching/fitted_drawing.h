#pragma once

#include <vector>

#include "scanner/linear/matching/module_place.h"
#include "scanner/linear/matching/paper_light.h"

namespace korvo::scanner {

// Bars as somebody believes that they are, drawn half module by half module beside the picture of
// them, with some paper on both sides. It learns from the picture how light, blurred and wide they
// are and where they lie, so that what is still different speaks against the belief.
class FittedDrawing {
 public:
  static constexpr int kSteps = 2;            // of a module
  static constexpr int kMargin = 2 * kSteps;  // what blur carries beyond the bars

  // Where the middle of the step lies.
  static float ModuleAt(size_t step) {
    return (static_cast<float>(step) + 0.5f - kMargin) / kSteps;
  }

  virtual ~FittedDrawing() = default;

  void FitToPicture();
  const ModulePlace& Place() const { return place_; }
  // Whether the last fit found that the picture is sharper or more blurred than was believed.
  bool HasNewBlur() const { return blur_ != lastBlur_; }

 protected:
  // Of so many steps, the first of which lies kMargin before `place`. `blurs` are known, the first
  // one the sharpest; it begins with `blur`. `hasInkSpread` tells whether to look for bars that are
  // wider than they should be.
  FittedDrawing(const SampleSequence& picture, const ModulePlace& place, size_t steps, size_t blurs,
                size_t blur, bool hasInkSpread);

  // What is believed, as ink from 0 to 1.
  virtual void Draw(size_t blur, std::vector<float>& target) const = 0;

  // To be called once there is something to draw.
  void MeasureInk();
  // The same where the bars were moved.
  void Resample();
  // Moves and stretches the bars, but does not bend them.
  void FitEnds();
  // One of the two next to it, if that is more like the picture.
  void ChooseBlur();
  // Squared, of the steps from `first` to the one before `last`.
  float ErrorOf(const std::vector<float>& drawn, size_t first, size_t last) const;

  const SampleSequence& picture_;
  ModulePlace place_;
  PaperLight light_{0, 255};
  size_t blur_, lastBlur_;
  std::vector<float> ink_, drawn_;  // in the picture and in the drawing

 private:
  void FitPlace();

  const size_t blurs_;
  const bool hasInkSpread_;
  float spread_ = 0;  // in modules, on each side of a bar
  std::vector<float> grey_;
};

}  // namespace korvo::scanner
