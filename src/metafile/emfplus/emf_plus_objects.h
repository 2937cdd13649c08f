#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "common/errors.h"
#include "common/matrix.h"
#include "drawing/region.h"
#include "scene/nodes.h"
#include "text/text_layouter.h"

// What EMF+ records draw with. Objects are made once, under a number by which the records name
// them, and never change.
namespace korvo::metafile {

struct EmfPlusPenObject {
  scene::SharedPen pen;
  bool hasUnsupportedCap = false;
};

// Rectangles and paths, and how they are combined, in the coordinates of the records. It becomes
// polygons only where it is used, as those of a region neither reach far nor are very fine.
struct EmfPlusRegion {
  struct Node {
    enum Kind : uint32_t {
      kAnd = 1,
      kOr = 2,
      kXor = 3,
      kExclude = 4,
      kComplement = 5,
      kRectangle = 0x10000000,
      kPath = 0x10000001,
      kEmpty = 0x10000002,
      kInfinite = 0x10000003
    };
    Kind kind = kInfinite;
    VectorPath path;  // of a rectangle too

    bool IsCombined() const { return kind >= kAnd && kind <= kComplement; }
  };
  // A combined one stands before its left operand, which the right one follows.
  std::vector<Node> nodes;

  drawing::PolygonRegion ToPolygons(const AffineMatrix& transform) const;
};

// An image file of any kind, metafiles too.
struct EmfPlusImageObject {
  scene::SharedBytes file;
  mutable std::shared_ptr<scene::SceneNode> node;  // made when it is first drawn
};

struct EmfPlusFontObject {
  Text familyName;
  float emSize = 0;
  int unit = 0;
  int style = 0;  // FontStyle bits
  bool isUnderlined = false;
};

using EmfPlusStringFormat = text::StringFormat;
using SharedEmfPlusRegion = std::shared_ptr<const EmfPlusRegion>;

using EmfPlusObject =
    std::variant<std::monostate, scene::SharedBrush, EmfPlusPenObject, scene::SharedPath,
                 SharedEmfPlusRegion, EmfPlusImageObject, EmfPlusFontObject, EmfPlusStringFormat>;

class EmfPlusObjectTable {
 public:
  void Set(uint8_t id, EmfPlusObject object) { objects_[id] = std::move(object); }

  // Null where nothing has the number. Throws InvalidCastException where something else has it.
  template <typename T>
  const T* Find(uint32_t id) const {
    if (id >= objects_.size() || objects_[id].index() == 0) return nullptr;
    if (const T* object = std::get_if<T>(&objects_[id])) return object;
    throw InvalidCastException("The EMF+ object " + std::to_string(id) + " is of another kind.");
  }

 private:
  std::array<EmfPlusObject, 256> objects_;
};

}  // namespace korvo::metafile
