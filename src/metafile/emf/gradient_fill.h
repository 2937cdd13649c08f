#pragma once

#include <memory>
#include <vector>

#include "metafile/playback/metafile_reader.h"
#include "scene/nodes.h"

namespace korvo::metafile {

// The areas of an EMR_GRADIENTFILL, whose colours run between its vertices.
class GradientFill {
 public:
  enum class Mode : uint32_t { kHorizontal, kVertical, kTriangle };

  // The reader stands behind the bounds of the record. Another mode than the three throws
  // InvalidOperationException, an area with a vertex that is not there IndexOutOfRangeException.
  static std::shared_ptr<scene::ContainerNode> Read(MetafileReader& record);

 private:
  struct Vertex {
    PointF point;
    drawing::ArgbColor color;
  };

  void ReadVertices(MetafileReader& record, int64_t count);
  const Vertex& ReadCorner(MetafileReader& record) const;
  void AddRectangle(const Vertex& from, const Vertex& to, bool isVertical);
  void AddTriangle(const Vertex& a, const Vertex& b, const Vertex& c);

  std::vector<Vertex> vertices_;
  std::shared_ptr<scene::ContainerNode> areas_ = std::make_shared<scene::ContainerNode>();
};

}  // namespace korvo::metafile
