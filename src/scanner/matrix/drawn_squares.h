#pragma once

#include <functional>
#include <span>
#include <vector>

#include "common/geometry.h"
#include "scanner/context/image_view.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Finds squares around each other, upright, as a computer draws them with modules of one or two
// pixels. No threshold shows them all: a pixel that covers half a dark and half a light one is
// neither. But along its sides each square is even, as hardly anything in a photograph is.
class DrawnSquares {
 public:
  struct Place {
    PointF centre;
    float module;  // pixels
  };

  // Whether each square is dark, from the middle module outwards, and between which sizes modules
  // are sought: none has less than a pixel a side.
  explicit DrawnSquares(std::span<const bool> areDark, float leastModule = 1,
                        float largestModule = 2.5f);
  ~DrawnSquares();

  // Calls see(place) for each, and perhaps again where pixels lie around its centre, until that
  // returns false.
  void FindAll(const ImageView& view, const std::function<bool(const Place&)>& see) const;

 private:
  class Profile;
  struct Cross;

  // Where they are around a point in this pixel, if they are; no module where not.
  Place MeasureAt(const GrayImage& image, Point pixel, const Cross& cross) const;
  // How much all around a place looks like them, not only the row and the column there: 1 at best.
  float LikenessAt(const GrayImage& image, const Place& place) const;

  std::vector<bool> areDark_;
  std::vector<Profile> profiles_;
};

}  // namespace korvo::scanner
