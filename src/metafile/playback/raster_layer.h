#pragma once

#include <memory>

#include "common/geometry.h"
#include "metafile/playback/layer_builder.h"
#include "raster/canvas.h"
#include "raster/pixels.h"
#include "scene/scene_renderer.h"

namespace korvo::metafile {

// The raster operations that are known here, as records name them.
enum class RasterOperation : uint32_t {
  kBlackness = 0x00000042,
  kPatInvert = 0x005A0049,
  kPatAnd = 0x00A000C9,
  kKeep = 0x00AA0029,
  kPatCopy = 0x00F00021,
  kWhiteness = 0x00FF0062,
  kSrcCopy = 0x00CC0020,
  // These combine an image with the picture.
  kSrcErase = 0x00440328,
  kSrcInvert = 0x00660046,
  kSrcAnd = 0x008800C6,
  kMergePaint = 0x00BB0226,
  kSrcPaint = 0x00EE0086
};

// Above the operation, records may carry flags for screens.
inline RasterOperation ToRasterOperation(uint32_t value) {
  return static_cast<RasterOperation>(value & 0xFFFFFF);
}

// The picture as pixels, for records that combine something with what was drawn before. Nodes are
// drawn only when somebody looks. What is combined shows at once here, and goes into the scene as
// one image when the next node is to lie above it.
class RasterLayer : public SceneOutput {
 public:
  // Both sources must outlive the layer, and not be changed after it. The layer has the pixels that
  // the picture will have, so that what it combines needs no scaling; very many are halved.
  RasterLayer(ClipSource& clip, TransformSource& mapping, const RectangleF& bounds, Size pixels);

  void Reset() override;
  void AddNode(std::shared_ptr<scene::SceneNode> node) override {
    pending_.AddNode(std::move(node));
  }
  void AddTransformedNode(std::shared_ptr<scene::SceneNode> node) override {
    pending_.AddTransformedNode(std::move(node));
  }

  void DrawScene(std::shared_ptr<scene::SceneNode> scene);
  // Both in the coordinates of the records; nothing of the node may lie outside the area.
  void Combine(scene::SceneNode& node, const RectangleF& area, RasterOperation operation);
  // The pixels that were changed since it was asked last, in device units; null where none were.
  std::shared_ptr<scene::ImageNode> TakeCombined();

 private:
  void Flush();

  ClipSource& clip_;
  TransformSource& mapping_;
  raster::Pixels pixels_, combined_;
  Rectangle combinedArea_;
  AffineMatrix transform_;  // from device units to pixels
  LayerBuilder pending_;
  scene::SceneRenderer renderer_, sourceRenderer_;
};

// Colours are 0xAARRGGBB and opaque, but for the result 0: the source leaves the backdrop as it is.
uint32_t CombineColors(RasterOperation operation, uint32_t source, uint32_t backdrop);

}  // namespace korvo::metafile
