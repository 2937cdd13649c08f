/*
 * Picks the player for a metafile by its kind and the options, and makes further attempts where
 * one fails. Render tries vector playback through PlayByKind first and can fall back to pixels;
 * PlayWmf calls Render again for an EMF inside a WMF. The attempts share one
 * MetafileRenderContext, whose failed flag helps to decide whether another follows.
 */
#include "metafile/metafile_renderer.h"

#include "metafile/emf/emf_playback_host.h"
#include "metafile/emf/emf_plus_playback_host.h"
#include "metafile/metafile_image_renderer.h"
#include "metafile/wmf/embedded_emf_extractor.h"

namespace korvo::metafile {
namespace {

using drawing::MetafileKind;

// Clears what an earlier attempt left in the context. Otherwise a good second attempt would still
// look failed to Render.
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
    // With a choice, this attempt is asked to stop at what it cannot draw, as its scene is then
    // given up for the EMF records.
    const auto scene = Play<EmfPlusPlaybackHost>(header, context, stopOnIncomplete || hasChoice,
                                                 options.emulateRasterOps);
    if (!context.failed || !hasChoice) return scene;
  }
  const auto scene =
      Play<EmfPlaybackHost>(header, context, stopOnIncomplete, options.emulateRasterOps);
  if (!hasChoice || (scene && !scene->children.empty())) return scene;
  // The EMF records drew nothing, so EMF+ plays again, now stopping early only if the caller wants
  // that: a part of the drawing is better than none.
  return Play<EmfPlusPlaybackHost>(header, context, stopOnIncomplete, options.emulateRasterOps);
}

// A WMF that carries an EMF is drawn by that, laid on the bounds of the WMF. One that cannot be
// played takes the WMF down with it.
MetafileRenderer::Scene PlayWmf(const MetafileHeaderReader& header, MetafileRenderContext& context,
                                const scene::MetafileRenderOptions& options,
                                bool stopOnIncomplete) {
  std::vector<uint8_t> embedded;
  if (options.tryEmbeddedEmf) embedded = EmbeddedEmfExtractor::Extract(header);
  if (embedded.empty()) {
    return Play<WmfPlayer>(header, context, stopOnIncomplete, options.emulateRasterOps);
  }
  const scene::Budget::Metafile budget;
  const MetafileHeaderReader emf(embedded);
  // Goes through the whole choice again for the inner EMF, raster fallback included.
  const auto scene = MetafileRenderer::Render(emf, context, options);
  if (scene) {
    // Appended, so it acts after the scene's own transform: inner bounds 200 wide on WMF bounds
    // 100 wide halve the width of what the EMF drew.
    scene->transform.Multiply(AffineMatrix::RectToRect(emf.BoundsF(), header.BoundsF()),
                              MatrixOrder::kAppend);
  }
  return scene;
}

MetafileRenderer::Scene PlayByKind(const MetafileHeaderReader& header,
                                   MetafileRenderContext& context,
                                   const scene::MetafileRenderOptions& options) {
  // In this mode Render drops a failed vector scene, so finishing it would be wasted work.
  const bool stopOnIncomplete = options.playbackMode == scene::PlaybackMode::kVectorElseRaster;
  if (!header.IsEmf()) return PlayWmf(header, context, options, stopOnIncomplete);
  if (header.Kind() == MetafileKind::EmfPlusDual) {
    return PlayDual(header, context, options, stopOnIncomplete);
  }
  return header.Kind() == MetafileKind::EmfPlusOnly
             ? Play<EmfPlusPlaybackHost>(header, context, stopOnIncomplete,
                                         options.emulateRasterOps)
             : Play<EmfPlaybackHost>(header, context, stopOnIncomplete, options.emulateRasterOps);
}

}  // namespace

MetafileRenderer::Scene MetafileRenderer::Render(const MetafileHeaderReader& header,
                                                 MetafileRenderContext& context,
                                                 const scene::MetafileRenderOptions& options) {
  if (options.AllowsVectorPlayback()) {
    const Scene scene = PlayByKind(header, context, options);
    // In kVector mode a failed scene goes back as it is, null or incomplete, and the context still
    // holds the failure.
    if (!context.failed || options.playbackMode == scene::PlaybackMode::kVector) return scene;
  }
  return Play<MetafileImageRenderer>(header, context, false, options.emulateRasterOps);
}

void MetafileRenderer::ApplyFrameTransform(const MetafileHeaderReader& header,
                                           scene::ContainerNode& scene, SizeF target) {
  scene.transform.Multiply(
      AffineMatrix::RectToRect(header.BoundsF(), {0, 0, target.width, target.height}),
      MatrixOrder::kAppend);
}

}  // namespace korvo::metafile
