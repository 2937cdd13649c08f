#pragma once

#include <optional>
#include <utility>

#include "scene/nodes.h"

namespace korvo::scene {

// Programs draw thick curves and symbols piece by piece. Filled one after another, their smooth
// edges leave a thin line of paper between them: so pieces of one colour that touch are filled as
// one path.
class JoinedFill {
 public:
  // Takes a shape that is filled with one colour and nothing else. False where it takes another
  // kind of shape, or one that does not go on with those that wait: these are to be filled first.
  bool Add(const ShapeNode& shape);

  struct Fill {
    VectorPath path;
    SharedBrush brush;
  };
  // What waits, and nothing after that.
  std::optional<Fill> Take() { return std::exchange(waiting_, std::nullopt); }

 private:
  std::optional<Fill> waiting_;
  drawing::ArgbColor color_;
  RectangleF bounds_;
  double turns_ = 0;
};

}  // namespace korvo::scene
