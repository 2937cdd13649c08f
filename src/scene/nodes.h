#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "common/geometry.h"
#include "common/matrix.h"
#include "common/path.h"
#include "common/text.h"
#include "drawing/brushes.h"
#include "text/font.h"
#include "text/placed_line.h"

// A drawing as a tree of nodes: containers that clip and move, and in them shapes, texts and
// pictures, drawn in the order in which they stand. What several nodes need alike (a clip, a pen,
// a brush, a font) they share, and the nodes themselves may hang in several trees.
namespace korvo::scene {

class ContainerNode;
class ShapeNode;
class TextNode;
class ImageNode;
class ImageEffect;

using SharedPath = std::shared_ptr<const VectorPath>;
using SharedPen = std::shared_ptr<const drawing::Pen>;
using SharedBrush = std::shared_ptr<const drawing::Brush>;
using SharedFont = std::shared_ptr<const text::Font>;

// Walks a tree; a visitor overrides what it needs.
class SceneVisitor {
 public:
  virtual ~SceneVisitor() = default;
  virtual void EnterContainer(ContainerNode&) {}
  virtual void LeaveContainer(ContainerNode&) {}
  virtual void VisitText(TextNode&) {}
  virtual void VisitShape(ShapeNode&) {}
  virtual void VisitImage(ImageNode&) {}
};

// Every node made and every node visited is paid from the thread's budget; see budget.h.
class SceneNode {
 public:
  SceneNode();
  SceneNode(const SceneNode& other);
  SceneNode& operator=(const SceneNode&) = default;
  virtual ~SceneNode() = default;
  virtual void Accept(SceneVisitor& visitor) = 0;
  // With nodes of its own below it. What nodes share is shared with the copy, too.
  virtual std::shared_ptr<SceneNode> Clone() const = 0;
};

// Holds other nodes, in drawing order.
class GroupNode : public SceneNode {
 public:
  std::vector<std::shared_ptr<SceneNode>> children;

  void Accept(SceneVisitor& visitor) override { AcceptChildren(visitor); }
  std::shared_ptr<SceneNode> Clone() const override { return CloneDeep<GroupNode>(*this); }
  // Also visits children that are added meanwhile.
  void AcceptChildren(SceneVisitor& visitor);

  // Makes a node as the last child.
  template <typename Node, typename... Args>
  std::shared_ptr<Node> Add(Args&&... args) {
    auto node = std::make_shared<Node>(std::forward<Args>(args)...);
    children.push_back(node);
    return node;
  }

 protected:
  template <typename Node>
  static std::shared_ptr<SceneNode> CloneDeep(const Node& node) {
    auto copy = std::make_shared<Node>(node);
    for (auto& child : copy->children) child = child->Clone();
    return copy;
  }
};

// The clip of a node lies within its transform: both act on the clip. A clip without figures
// counts as none.
struct TransformAndClip {
  AffineMatrix transform;
  SharedPath clip;
};

class ContainerNode : public GroupNode, public TransformAndClip {
 public:
  void Accept(SceneVisitor& visitor) override;
  std::shared_ptr<SceneNode> Clone() const override { return CloneDeep(*this); }
};

// Filled first, then stroked.
class ShapeNode : public SceneNode, public TransformAndClip {
 public:
  VectorPath path;
  SharedPen pen;      // null: no outline
  SharedBrush brush;  // null: not filled

  explicit ShapeNode(VectorPath shape = {}, SharedPen outline = nullptr, SharedBrush fill = nullptr)
      : path(std::move(shape)), pen(std::move(outline)), brush(std::move(fill)) {}
  void Accept(SceneVisitor& visitor) override;
  std::shared_ptr<SceneNode> Clone() const override { return std::make_shared<ShapeNode>(*this); }
};

// A run of characters on one line.
class TextNode : public SceneNode, public TransformAndClip {
 public:
  SharedFont font;                            // its size is in the units drawn in
  drawing::ArgbColor fillColor, strokeColor;  // kEmpty: not filled, no outline
  Text text;
  PointF origin;      // of the pen, on the baseline
  float spacing = 0;  // behind each letter
  // The text as it was laid out already. Without it, it is laid out as a line of its own.
  std::shared_ptr<const text::PlacedLine> placed;

  TextNode(SharedFont with, drawing::ArgbColor fill, drawing::ArgbColor outline, Text what,
           PointF where)
      : font(std::move(with)),
        fillColor(fill),
        strokeColor(outline),
        text(std::move(what)),
        origin(where) {}
  // Underlines and strikeouts follow as shapes.
  void Accept(SceneVisitor& visitor) override;
  std::shared_ptr<SceneNode> Clone() const override { return std::make_shared<TextNode>(*this); }

  text::PlacedLine Place() const;
  // As the font itself keys its characters.
  Text GetGlyphText() const { return font->Face().ToGlyphString(text); }
  // From the start of the pen to its end, and from the top of a line to its bottom.
  SizeF Measure() const;
  // Slants upright letters about the origin; the identity unless the font asks for an italic that
  // its face is not.
  AffineMatrix TextMatrix() const;

 private:
  void AcceptLine(SceneVisitor& visitor, float y);
};

using SharedBytes = std::shared_ptr<const std::vector<uint8_t>>;

// An image file of any kind, metafiles too, stretched over a rectangle.
class ImageNode : public SceneNode {
 public:
  SharedBytes image;
  PointF location;
  SizeF size;
  std::vector<std::shared_ptr<ImageEffect>> effects;  // in turn; see image_effects.h

  ImageNode(SharedBytes file, PointF where, SizeF extent)
      : image(std::move(file)), location(where), size(extent) {}
  void Accept(SceneVisitor& visitor) override;
  std::shared_ptr<SceneNode> Clone() const override { return std::make_shared<ImageNode>(*this); }
};

}  // namespace korvo::scene
