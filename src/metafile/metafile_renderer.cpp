#include "metafile/metafile_renderer.h"

#include "metafile/emf/emf_playback_host.h"

namespace korvo::metafile {
namespace {

using drawing::MetafileKind;

[[noreturn]] void Refuse(const char* what) {
  throw NotSupportedException(std::string(what) + " images are not supported.");
}

}  // namespace

MetafileRenderer::Scene MetafileRenderer::Render(const MetafileHeaderReader& header,
                                                 MetafileRenderContext& context,
                                                 const scene::MetafileRenderOptions& options) {
  if (!header.IsEmf()) Refuse("WMF");
  if (header.Kind() == MetafileKind::EmfPlusOnly) Refuse("EMF+");
  const bool stopOnIncomplete = options.playbackMode == scene::PlaybackMode::kVectorElseRaster;
  const Scene scene =
      EmfPlaybackHost(header, context).Play(stopOnIncomplete, options.emulateRasterOps);
  const bool drawsNothing = scene && scene->children.empty();
  if (header.Kind() == MetafileKind::EmfPlusDual && drawsNothing) Refuse("EMF+");
  return scene;
}

void MetafileRenderer::ApplyFrameTransform(const MetafileHeaderReader& header,
                                           scene::ContainerNode& scene, SizeF target) {
  scene.transform.Multiply(
      AffineMatrix::RectToRect(header.BoundsF(), {0, 0, target.width, target.height}),
      MatrixOrder::kAppend);
}

}  // namespace korvo::metafile
