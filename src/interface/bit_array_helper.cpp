/*
 * Takes rows off a matrix of bits and builds bit arrays and matrices from texts of 0 and 1. The
 * C++ helpers that pop change the matrix they are given, while their exported forms work on a copy
 * of the caller's.
 */
#include "interface/bit_array_helper.h"

#include "common/numbers.h"
#include "interface/export.h"

namespace korvo::interface {

BitArray BitArrayHelper::PopFront(BitMatrix& matrix) {
  // The row is copied out first, because erase destroys it and moves the later rows forward.
  BitArray row = At(matrix, 0);
  matrix.erase(matrix.begin());
  return row;
}

BitArray BitArrayHelper::PopBack(BitMatrix& matrix) {
  // std::ssize is signed, so an empty matrix gives index -1 and not a huge unsigned number.
  BitArray row = At(matrix, std::ssize(matrix) - 1);
  matrix.pop_back();
  return row;
}

BitArray BitArrayHelper::ToBitArray(TextView text) {
  BitArray bits;
  for (const char16_t c : text) {
    if (c != u'0' && c != u'1') {
      // One bit is stored for each character passed, so the size is the position, counted from 0:
      // "10x1" reports 2.
      throw ArgumentException("The character at position " + std::to_string(bits.size()) +
                              " of the bits is neither 0 nor 1.");
    }
    bits.push_back(c == u'1');
  }
  return bits;
}

BitMatrix BitArrayHelper::ToBitMatrix(const std::vector<Text>& rows) {
  BitMatrix matrix;
  // Rows may differ in length; one bad character in any row abandons the whole matrix.
  for (const Text& row : rows) matrix.push_back(ToBitArray(row));
  return matrix;
}

template <>
const Members& MembersOf<BitArray>() {
  return ArrayMembers<BitArray>();
}
template <>
const Members& MembersOf<BitMatrix>() {
  return ArrayMembers<BitMatrix>();
}

// The matrix behind the caller's handle stays as it is, so that a second call gives the same row.

KORVO_EXPORT Handle BitArrayHelper_PopFront(Handle matrix, ErrorSlot error) {
  return Call(error, [&] {
    // Copies all rows to return one; the shortened copy is then dropped.
    BitMatrix copy = *ResolveObject<BitMatrix>(matrix);
    return BitArrayHelper::PopFront(copy);
  });
}

KORVO_EXPORT Handle BitArrayHelper_PopBack(Handle matrix, ErrorSlot error) {
  return Call(error, [&] {
    BitMatrix copy = *ResolveObject<BitMatrix>(matrix);
    return BitArrayHelper::PopBack(copy);
  });
}

KORVO_EXPORT Handle BitArrayHelper_ToBitArray(const char* bits, ErrorSlot error) {
  return Call(error, [&] { return BitArrayHelper::ToBitArray(PtrToString(bits)); });
}

KORVO_EXPORT IntPtrArray BitArrayHelper_ToBitMatrix(const char* const* rows, int32_t count,
                                                    ErrorSlot error) {
  return Call(error, [&] {
    return GetIntPtrArray(BitArrayHelper::ToBitMatrix(PtrToStringArray(rows, count)));
  });
}

}  // namespace korvo::interface
