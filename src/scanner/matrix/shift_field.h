#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "common/geometry.h"
#include "scanner/imaging/four_places.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// How far the modules of a symbol lie from where they should be, along one axis: known at places a
// few modules apart, and changing evenly between them. It follows folds that no polynomial does.
class ShiftField {
 public:
  struct Shift {
    float x, y;  // in modules
    float value, weight;
  };
  // Shifts that are still left, for a symbol of so many modules: each place takes the mean of those
  // around it.
  void Add(Size modules, std::span<const Shift> shifts);

  bool IsEmpty() const { return places_.IsEmpty(); }

  // All places that have the same y.
  class Line {
   public:
    Line(const ShiftField& field, float y);
    float At(float x) const {
      const float place = Clamp(x, last_);
      const int i = static_cast<int>(place);
      return values_[i] + (place - i) * (values_[i + 1] - values_[i]);
    }
    FourFloats At(FourFloats x) const { return FourFloats{At(x[0]), At(x[1]), At(x[2]), At(x[3])}; }

   private:
    float last_;
    std::array<float, 64> values_;  // enough for 177 modules, the most in a row
  };

 private:
  static constexpr float kStep = 3;  // modules from one place to the next
  // A place between two others, of which `last` is the last one.
  static float Clamp(float modules, float last) {
    return std::min(std::max(modules / kStep, 0.0f), last - 0.001f);
  }

  FloatImage places_;
};

}  // namespace korvo::scanner
