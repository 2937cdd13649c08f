#pragma once

#include <cstdint>
#include <vector>

#include "common/path.h"
#include "metafile/playback/metafile_reader.h"

namespace korvo::metafile {

// Reads points and paths of EMF+ records and objects.
class EmfPlusPathReader {
 public:
  // Flags of records and paths that tell how points are stored; floats without either.
  static constexpr uint32_t kRelative = 0x0800, kCompressed = 0x4000;

  explicit EmfPlusPathReader(MetafileReader& reader) : reader_(reader) {}

  std::vector<PointF> ReadPoints(int64_t count, uint32_t flags);

  // Throws ArgumentOutOfRangeException for points of an unknown type, and NotSupportedException
  // where the types are run-length encoded.
  VectorPath ReadPath();
  // A path of this many bytes, whatever it holds.
  VectorPath ReadSizedPath(int64_t size);
  // One closed polygon.
  VectorPath ReadBoundaryPoints();

 private:
  std::vector<PointF> ReadRelativePoints(int64_t count);
  int ReadInteger();
  static VectorPath BuildFigures(const std::vector<PointF>& points,
                                 const std::vector<uint8_t>& types);

  MetafileReader& reader_;
};

}  // namespace korvo::metafile
