/*
 * Draws a metafile into pixels and wraps them, as a PNG, in a scene with one image node.
 */
#include "metafile/metafile_image_renderer.h"

#include "drawing/metafile_door.h"
#include "raster/image_file.h"

namespace korvo::metafile {

std::shared_ptr<scene::ContainerNode> MetafileImageRenderer::Run() {
  // RenderMetafile plays with default options. These must not fall back to this player, or the two
  // would call each other without end.
  const raster::Pixels pixels = drawing::RenderMetafile(header_.File());
  const SizeF size{static_cast<float>(pixels.Width()), static_cast<float>(pixels.Height())};
  auto scene = std::make_shared<scene::ContainerNode>();
  scene->Add<scene::ImageNode>(
      std::make_shared<const std::vector<uint8_t>>(raster::EncodePng(pixels)), PointF(), size);
  // Gives the picture the header's bounds, from which ApplyFrameTransform starts.
  scene->transform = AffineMatrix::RectToRect({0, 0, size.width, size.height}, header_.BoundsF());
  return scene;
}

}  // namespace korvo::metafile
