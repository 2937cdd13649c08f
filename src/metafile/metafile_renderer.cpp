#include "metafile/metafile_renderer.h"

#include "metafile/emf/emf_playback_host.h"
#include "metafile/emf/emf_plus_playback_host.h"

namespace korvo::metafile {
namespace {

using drawing::MetafileKind;

[[noreturn]] void Refuse(const char* what) {
  throw NotSupportedException(std::string(what) + " images are not supported.");
}

template <typename Player>
MetafileRenderer::Scene Play(const MetafileHeaderReader& header, MetafileRenderContext& context,
                             bool stopOnIncomplete, bool emulateRasterOps) {
  context.failed = false;
  context.failure.clear();
  return Player(header, context).Play(stopOnIncomplete, emulateRasterOps);
}

// EMF+ records come first. Where some of them cannot be drawn, the EMF records of the same file
// take over, as far as there are any that draw.
MetafileRenderer::Scene PlayDual(const MetafileHeaderReader& header, MetafileRenderContext& context,
                                 const scene::MetafileRenderOptions& options,
                                 bool stopOnIncomplete) {
  const bool hasChoice = options.emfPlusMode == scene::EmfPlusMode::kElseEmf;
  if (options.AllowsEmfPlus()) {
    const auto scene = Play<EmfPlusPlaybackHost>(header, context, stopOnIncomplete || hasChoice,
                                                 options.emulateRasterOps);
    if (!context.failed || !hasChoice) return scene;
  }
  const auto scene =
      Play<EmfPlaybackHost>(header, context, stopOnIncomplete, options.emulateRasterOps);
  if (!hasChoice || (scene && !scene->children.empty())) return scene;
  return Play<EmfPlusPlaybackHost>(header, context, stopOnIncomplete, options.emulateRasterOps);
}

}  // namespace

MetafileRenderer::Scene MetafileRenderer::Render(const MetafileHeaderReader& header,
                                                 MetafileRenderContext& context,
                                                 const scene::MetafileRenderOptions& options) {
  if (!header.IsEmf()) Refuse("WMF");
  const bool stopOnIncomplete = options.playbackMode == scene::PlaybackMode::kVectorElseRaster;
  if (header.Kind() == MetafileKind::EmfPlusDual) {
    return PlayDual(header, context, options, stopOnIncomplete);
  }
  return header.Kind() == MetafileKind::EmfPlusOnly
             ? Play<EmfPlusPlaybackHost>(header, context, stopOnIncomplete,
                                         options.emulateRasterOps)
             : Play<EmfPlaybackHost>(header, context, stopOnIncomplete, options.emulateRasterOps);
}

void MetafileRenderer::ApplyFrameTransform(const MetafileHeaderReader& header,
                                           scene::ContainerNode& scene, SizeF target) {
  scene.transform.Multiply(
      AffineMatrix::RectToRect(header.BoundsF(), {0, 0, target.width, target.height}),
      MatrixOrder::kAppend);
}

}  // namespace korvo::metafile
