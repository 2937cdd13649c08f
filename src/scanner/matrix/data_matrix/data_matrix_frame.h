#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"
#include "scanner/matrix/data_matrix/data_matrix_finder.h"

namespace korvo::scanner {

// What surrounds the data of a Data Matrix: the solid edges, those that alternate, and the paper
// beside them.
struct DataMatrixFrame {
  Size modules;
  PointQuad corners;  // as ModuleGrid takes them
  float likeness;     // of the picture there to such edges, at most 1
  float alternation;  // of the modules that should: DataMatrixTimingReader tells it

  // The modules that all symbols of a size share, as ModuleGrid::Fit takes them.
  static GrayImage FixedModules(Size modules);

  // Whether all four sides are solid, as those of the squares in QR Codes are.
  static bool IsSquareOutline(const GrayImage& image, const DataMatrixFinderL& finder);

  // One of each size that the solid edges may belong to, as if seen from above. The one that looks
  // best comes first.
  static std::vector<DataMatrixFrame> GuessAll(const GrayImage& image,
                                               const DataMatrixFinderL& finder);
  // Moves them to where the picture looks most like them, also where no single module can be told.
  // Gives the one or two that may be a symbol, the one whose modules alternate best first.
  static std::vector<DataMatrixFrame> FitAll(const GrayImage& image,
                                             std::vector<DataMatrixFrame> guesses);
};

}  // namespace korvo::scanner
