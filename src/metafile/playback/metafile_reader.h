#pragma once

#include <cstdint>
#include <vector>

#include "common/binary_reader.h"
#include "common/geometry.h"
#include "common/matrix.h"
#include "common/text.h"
#include "drawing/colors.h"

namespace korvo::metafile {

// What the records that scale an extent hold.
struct ScaleFactors {
  int32_t yDenom = 1, yNum = 1, xDenom = 1, xNum = 1;

  // Throws InvalidOperationException for a denominator of 0.
  SizeF Apply(SizeF size) const;
};

struct RecordReader : BinaryReaderHelper {
  using BinaryReaderHelper::BinaryReaderHelper;
  // Throws IOException unless `count` values of `size` bytes are left: to be asked before anything
  // is allocated for them.
  void Require(int64_t count, int64_t size) const;
};

// Reads the fields of one EMF or EMF+ record. It is made over the bytes of that record alone, so
// nothing reads on into the next one. A record that is too short for its fields, or holds a number
// that is not finite, throws IOException, and whoever plays the records goes on with the next.
// Coordinates stick to +-1e9.
class MetafileReader : public RecordReader {
 public:
  using RecordReader::RecordReader;

  float ReadSingle();

  std::vector<int32_t> ReadInt32Array(int64_t count);
  std::vector<int32_t> ReadInt16Array(int64_t count);
  std::vector<float> ReadFloatArray(int64_t count);
  std::vector<uint8_t> ReadPointTypes(int64_t count);

  // Both texts end early where the record does. NULs are part of them.
  Text ReadUnicodeString(int64_t count);
  Text ReadAnsiString(int64_t count);  // Latin-1

  PointF ReadPointL();
  PointF ReadPointS();  // 16-bit
  PointF ReadPointF();
  SizeF ReadSizeL();
  RectangleF ReadRectL();  // stored as edges; its size is never negative
  RectangleF ReadRectF();  // stored with its size, which may be negative
  std::vector<PointF> ReadPointLArray(int64_t count);
  std::vector<PointF> ReadPointSArray(int64_t count);
  std::vector<PointF> ReadPointFArray(int64_t count);
  std::vector<std::vector<PointF>> ReadPolyPointLArrays();
  std::vector<std::vector<PointF>> ReadPolyPointSArrays();

  drawing::ArgbColor ReadRgbColor();  // red first, always opaque
  drawing::ArgbColor ReadArgbColor();
  AffineMatrix ReadXForm();
  ScaleFactors ReadScaleFactors();

 private:
  float ReadCoordinate();  // 32-bit integer

  template <typename T>
  std::vector<T> ReadArray(int64_t count, int64_t size, T (MetafileReader::*read)());
  std::vector<std::vector<PointF>> ReadPolyPoints(
      std::vector<PointF> (MetafileReader::*read)(int64_t));
};

}  // namespace korvo::metafile
