#pragma once

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Whether a module is dark, in an image that has one pixel for each.
inline bool IsDark(const GrayImage& modules, int column, int row) {
  return modules.Row(row)[column] < 128;
}

}  // namespace korvo::scanner
