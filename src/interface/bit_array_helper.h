#pragma once

#include <vector>

#include "interface/object.h"

namespace korvo::interface {

using BitArray = std::vector<bool>;
using BitMatrix = std::vector<BitArray>;  // one array for each row

template <>
const Members& MembersOf<BitArray>();
template <>
const Members& MembersOf<BitMatrix>();

struct BitArrayHelper {
  // Takes the first or the last row out of the matrix; there must be one.
  static BitArray PopFront(BitMatrix& matrix);
  static BitArray PopBack(BitMatrix& matrix);

  // Texts of nothing but 0 and 1.
  static BitArray ToBitArray(TextView text);
  static BitMatrix ToBitMatrix(const std::vector<Text>& rows);
};

}  // namespace korvo::interface
