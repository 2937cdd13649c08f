/*
 * Reads the size of a metafile, draws one into pixels or plays one into a scene, each time from
 * the raw bytes. No call shares a header or a context with another. Drawing takes the longest
 * path: play into a scene, fit that to the pixel size, spend the budget for the bitmap, then
 * render.
 */
#include <span>

#include "common/errors.h"
#include "drawing/metafile_door.h"
#include "metafile/metafile_renderer.h"
#include "raster/canvas.h"
#include "scene/budget.h"
#include "scene/metafile_door.h"
#include "scene/scene_renderer.h"

// Metafiles as images: what the folders below need of the players.
namespace korvo {

drawing::ImageInfo drawing::ReadMetafileInfo(std::span<const uint8_t> file) {
  // Stands before the header reader, so it exists while the header is read and is destroyed after
  // it.
  const scene::Budget::Metafile budget;
  const metafile::MetafileHeaderReader header(file);
  const Rectangle& bounds = header.Bounds();
  return ImageInfo::FromBounds(bounds.x, bounds.y, bounds.Right(), bounds.Bottom(),
                               header.GetDpiX(), header.GetDpiY());
}

raster::Pixels drawing::RenderMetafile(std::span<const uint8_t> file) {
  const scene::Budget::Metafile budget;
  const metafile::MetafileHeaderReader header(file);
  metafile::MetafileRenderContext context;
  const scene::MetafileRenderOptions options;
  const auto scene = metafile::MetafileRenderer::Render(header, context, options);
  if (!scene) throw ArgumentException("The metafile cannot be played: " + context.failure);

  const auto [width, height] = header.PixelSize();
  // The scene still lies in the header's bounds; this makes it fill the bitmap.
  metafile::MetafileRenderer::ApplyFrameTransform(
      header, *scene, {static_cast<float>(width), static_cast<float>(height)});
  // Spent before the bitmap is made, and widened first: 50000 * 50000 = 2,500,000,000 does not fit
  // in a 32-bit int.
  scene::Budget::Spend(scene::Cost::kPixels, int64_t{width} * height);
  raster::Pixels pixels(width, height);
  raster::Canvas canvas(pixels);
  scene::SceneRenderer renderer(options);
  renderer.SetImageAntiAlias(false);
  renderer.SetFallbackOnImageError(false);
  renderer.Render(*scene, canvas);
  scene::Budget::Check();
  return pixels;
}

std::shared_ptr<scene::ContainerNode> scene::PlayMetafile(std::span<const uint8_t> file,
                                                          SizeF frame,
                                                          const MetafileRenderOptions& options) {
  const Budget::Metafile budget;
  const metafile::MetafileHeaderReader header(file);
  metafile::MetafileRenderContext context;
  const auto scene = metafile::MetafileRenderer::Render(header, context, options);
  // Null goes on to the caller without the reason, which ends with the local context.
  if (scene) metafile::MetafileRenderer::ApplyFrameTransform(header, *scene, frame);
  return scene;
}

}  // namespace korvo
