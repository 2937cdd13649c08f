/*
 * Multiplies 5 x 5 colour matrices, rows of a by columns of b, so the order of the operands
 * matters.
 */
#include "drawing/colors.h"

namespace korvo::drawing {

ColorMatrix ColorMatrix::Multiply(const ColorMatrix& a, const ColorMatrix& b) {
  ColorMatrix product;
  for (size_t i = 0; i < 5; ++i) {
    for (size_t j = 0; j < 5; ++j) {
      float sum = 0;
      for (size_t k = 0; k < 5; ++k) sum += a.elements[i][k] * b.elements[k][j];
      product.elements[i][j] = sum;
    }
  }
  return product;
}

}  // namespace korvo::drawing
