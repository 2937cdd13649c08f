#pragma once

#include <array>
#include <span>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

// Where the modules of a symbol lie in a picture. Module (x, y) covers x to x + 1 and y to y + 1.
class ModuleGrid {
 public:
  // The symbol's outer corners: those of module (0, 0) first, then clockwise for a symbol that is
  // not mirrored. Throws ArgumentException when three of them lie on a line.
  ModuleGrid(Size modules, const PointQuad& corners);
  // The grid that has the module coordinates `known` at the places `image`.
  ModuleGrid(Size modules, const PointQuad& known, const PointQuad& image);

  Size Modules() const { return modules_; }
  PointF At(float x, float y) const;
  PointQuad Corners() const;

  // The grey value of each module around its middle.
  GrayImage Sample(const GrayImage& image) const;

  // What is known of the modules, one pixel each.
  enum Module : uint8_t { kDark = 0, kUnknown = 128, kLight = 255 };

  // Moves the grid so that the edges between dark and light modules of `pattern` fall on edges of
  // the picture. Returns the share of the edges that were there already.
  float Fit(const GrayImage& image, const GrayImage& pattern);
  // The same for a symbol on a surface that is not flat. Takes edges all over the symbol.
  float Bend(const GrayImage& image, const GrayImage& pattern);

  // What stands at `place` in the grid was found `offset` modules from there.
  struct Shift {
    PointF place, offset;
  };
  void Bend(std::span<const Shift> shifts);

 private:
  // Up to the fourth degree in x and y.
  static constexpr int kTerms = 15;
  using Terms = std::array<double, kTerms>;

  static Terms TermsAt(PointF normal);
  // Module coordinates from -1 to 1.
  PointF Normal(float x, float y) const;
  void AddBend(const Terms& x, const Terms& y);

  Size modules_;
  PerspectiveTransform transform_;
  bool bent_ = false;
  Terms bendX_{}, bendY_{};  // what is added to module coordinates before the transform
};

// The samples of a blurred picture as they would be without it, if each module shares this much of
// its grey with each neighbour.
GrayImage Sharpen(const GrayImage& samples, float shared);

// What the modules are by their grey values, each judged by those around it: dark below 128, light
// from there on, and the further from it the plainer.
GrayImage DecideModules(const GrayImage& samples);

}  // namespace korvo::scanner
