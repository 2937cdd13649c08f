#pragma once

#include <memory>
#include <span>

#include "drawing/image.h"
#include "scene/nodes.h"

namespace korvo::scene {

// Changes what an image node shows, before it is drawn: a picture, or the parts of a metafile.
class ImageEffect {
 public:
  virtual ~ImageEffect() = default;
  virtual void ApplyToShape(ShapeNode&) {}
  virtual void ApplyToText(TextNode&) {}
  virtual void ApplyToImage(drawing::Bitmap&) {}
};

// Applies effects, in turn, to every node of a scene.
class ImageEmbeddingVisitor : public SceneVisitor {
 public:
  using Effects = std::span<const std::shared_ptr<ImageEffect>>;

  explicit ImageEmbeddingVisitor(Effects effects) : effects_(effects) {}

  void VisitShape(ShapeNode& shape) override;
  void VisitText(TextNode& text) override;
  // The node gets a picture of its own, that of a broken image where its file cannot be decoded.
  void VisitImage(ImageNode& image) override;

 private:
  Effects effects_;
};

}  // namespace korvo::scene
