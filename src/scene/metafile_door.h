#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "common/geometry.h"
#include "scene/nodes.h"

// What scenes need of the metafile player, which stands above this folder and defines it.
namespace korvo::scene {

// Which records of a file with both EMF+ and EMF records are played.
enum class EmfPlusMode { kElseEmf = 0, kOnly = 1, kNever = 2 };
// Whether a metafile becomes a scene of its parts or one picture.
enum class PlaybackMode { kVectorElseRaster = 0, kVector = 1, kRaster = 2 };

struct MetafileRenderOptions {
  EmfPlusMode emfPlusMode = EmfPlusMode::kElseEmf;
  PlaybackMode playbackMode = PlaybackMode::kVector;
  // A WMF that carries an EMF in its comments is played from that.
  bool tryEmbeddedEmf = true;
  // Pictures that are combined with what lies below them are drawn so, else plainly.
  bool emulateRasterOps = true;

  bool AllowsVectorPlayback() const { return playbackMode != PlaybackMode::kRaster; }
  bool AllowsEmfPlus() const { return emfPlusMode != EmfPlusMode::kNever; }
};

// Plays a WMF or EMF file into a scene whose frame lies at (0, 0) and has this size. Null where it
// cannot be played.
std::shared_ptr<ContainerNode> PlayMetafile(std::span<const uint8_t> file, SizeF frame,
                                            const MetafileRenderOptions& options);

}  // namespace korvo::scene
