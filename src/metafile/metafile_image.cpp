#include <algorithm>
#include <span>

#include "common/errors.h"
#include "common/numbers.h"
#include "drawing/metafile_door.h"
#include "metafile/metafile_renderer.h"
#include "raster/canvas.h"
#include "scene/budget.h"
#include "scene/metafile_door.h"
#include "scene/scene_renderer.h"

// Metafiles as images: what the folders below need of the players.
namespace korvo {
namespace {

// One pixel for each of the header's, scaled down where they are too many.
SizeF PixelSize(const Rectangle& bounds) {
  constexpr double kWidest = 2048, kHighest = 16384;
  const double scale = std::min({1.0, kWidest / bounds.width, kHighest / bounds.height});
  const auto side = [&](int32_t length) {
    return static_cast<float>(std::max(ToInt(length * scale), 1));
  };
  return {side(bounds.width), side(bounds.height)};
}

}  // namespace

drawing::ImageInfo drawing::ReadMetafileInfo(std::span<const uint8_t> file) {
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

  const SizeF size = PixelSize(header.Bounds());
  metafile::MetafileRenderer::ApplyFrameTransform(header, *scene, size);
  const int width = ToInt(size.width), height = ToInt(size.height);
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
  if (scene) metafile::MetafileRenderer::ApplyFrameTransform(header, *scene, frame);
  return scene;
}

}  // namespace korvo
