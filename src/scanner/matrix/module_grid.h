#pragma once

#include <array>
#include <optional>
#include <span>

#include "scanner/imaging/four_places.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"
#include "scanner/matrix/shift_field.h"

namespace korvo::scanner {

// Where the modules of a symbol lie in a picture. Module (x, y) covers x to x + 1 and y to y + 1.
class ModuleGrid {
  // Three rows that act on the column (x, y, 1).
  using Projection = std::array<float, 9>;
  template <typename T>  // float or FourFloats
  static BasicPoint<T> Project(const Projection& m, T x, T y) {
    const T w = 1 / (m[6] * x + m[7] * y + m[8]);
    return {(m[0] * x + m[1] * y + m[2]) * w, (m[3] * x + m[4] * y + m[5]) * w};
  }

 public:
  // The symbol's outer corners: those of module (0, 0) first, then clockwise for a symbol that is
  // not mirrored. Throws ArgumentException when three of them lie on a line.
  ModuleGrid(Size modules, const PointQuad& corners);
  // The grid that has the module coordinates `known` at the places `image`.
  ModuleGrid(Size modules, const PointQuad& known, const PointQuad& image);

  Size Modules() const { return modules_; }
  PointF At(float x, float y) const {
    return isBent_ ? Line(*this, y).At(x) : Project(projection_, x, y);
  }
  FourPlaces At(FourFloats x, FourFloats y) const;
  PointQuad Corners() const;

  // All places that have the same y: quicker to ask for than one by one.
  class Line {
   public:
    Line(const ModuleGrid& grid, float y);

    template <typename T>  // float or FourFloats
    BasicPoint<T> At(T x) const {
      T y = T{} + y_;
      if (isBent_) {
        const T normal = x * scale_ - 1;
        y += Bend(bendY_, normal);
        x += Bend(bendX_, normal);
      }
      if (folds_) {
        const T fromX = x;
        x += folds_->x.At(fromX);
        y += folds_->y.At(fromX);
      }
      return Project(projection_, x, y);
    }

   private:
    using Polynomial = std::array<float, 5>;
    template <typename T>
    static T Bend(const Polynomial& p, T x) {
      return p[0] + x * (p[1] + x * (p[2] + x * (p[3] + x * p[4])));
    }

    float y_, scale_;
    bool isBent_;
    Polynomial bendX_, bendY_;
    struct Folds {
      ShiftField::Line x, y;
    };
    std::optional<Folds> folds_;
    Projection projection_;
  };

  // What is known of the modules, one pixel each.
  enum Module : uint8_t { kDark = 0, kUnknown = 128, kLight = 255 };

  // Moves the grid so that the edges between dark and light modules of `pattern` fall on edges of
  // the picture. Returns the share of the edges that were there already.
  float Fit(const GrayImage& image, const GrayImage& pattern);
  // That share alone.
  float ShareOfEdges(const GrayImage& image, const GrayImage& pattern) const;
  // Fits the grid to a symbol on a surface that is not flat. Takes edges all over the symbol.
  float Bend(const GrayImage& image, const GrayImage& pattern);

  // What stands at `place` in the grid was found `offset` modules from there.
  struct Shift {
    PointF place, offset;
  };
  void Bend(std::span<const Shift> shifts);
  // Parabolas for sides: so many modules beside the line between two corners lies the middle of the
  // upright ones and of the others.
  void BendSides(PointF offset);

 private:
  // Up to the fourth degree in x and y.
  static constexpr int kTerms = 15;
  using Terms = std::array<double, kTerms>;

  static Terms TermsAt(PointF normal);
  // Module coordinates from -1 to 1.
  PointF Normal(float x, float y) const;
  void AddBend(const Terms& x, const Terms& y);
  // Throws as the constructors do.
  void MapTo(const PointQuad& known, const PointQuad& image);

  Size modules_;
  Projection projection_;
  bool isBent_ = false;
  // What is added to module coordinates before they are projected.
  Terms bendX_{}, bendY_{};
  ShiftField foldsX_, foldsY_;
};

}  // namespace korvo::scanner
