#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// A few lines along a strip, added up, the odd ones apart from the even ones: what these have in
// common goes on from one side of the strip to the other.
class StripLines {
 public:
  // For the corners see ScanLine.
  StripLines(const GrayImage& image, const std::array<PointD, 4>& corners);

  // A low strip has but one.
  bool AreMany() const { return odd_.count > 0; }
  // Their mean, which quiets the noise of the image.
  std::vector<uint8_t> Mean() const;
  // What most of them show: dots that a printer left out or a page in black and white has in its
  // greys lie on few.
  std::vector<uint8_t> Median() const;
  // How many samples of the odd lines differ from the even ones by so much, in eighths of a level
  // of grey. Nothing but noise, letters and slanted bars makes them differ.
  std::array<int, 256> Differences() const;
  // How much more ink the even lines have before each sample than the odd ones, in parts of a pixel
  // that is as dark as bars with this `contrast` to their paper. Empty for a single line.
  std::vector<int> MovedInk(int contrast) const;

  using Sums = std::vector<int32_t>;  // of lines, 256 for each level of grey

 private:
  struct Lines {
    Sums sums;
    int count = 0;
  };
  void AddLine(int i, Sums& sums) const;

  const GrayImage& image_;
  const std::array<PointD, 4> corners_;
  Lines even_, odd_;
};

}  // namespace korvo::scanner
