#pragma once

#include <memory>

#include "common/errors.h"
#include "metafile/playback/metafile_header.h"
#include "scene/budget.h"
#include "scene/nodes.h"

namespace korvo::metafile {

// Plays one metafile once. What is drawn between two errors is never half a picture: a playback
// that breaks off has no scene.
class MetafilePlayerBase {
 public:
  // Both must outlive the player.
  MetafilePlayerBase(const MetafileHeaderReader& header, MetafileRenderContext& context)
      : header_(header), context_(context) {}
  virtual ~MetafilePlayerBase() = default;
  MetafilePlayerBase(const MetafilePlayerBase&) = delete;
  MetafilePlayerBase& operator=(const MetafilePlayerBase&) = delete;

  // Null where the playback breaks off: the context then tells why. With `stopOnIncomplete` it ends
  // at the first record that cannot be drawn. Without `emulateRasterOps` images that should be
  // combined with the picture are drawn plainly.
  std::shared_ptr<scene::ContainerNode> Play(bool stopOnIncomplete, bool emulateRasterOps);

  // Plays one record. One that ends before its fields do, or holds numbers that are not finite, is
  // skipped; a record that is itself cut off by the end of the file breaks the playback off.
  template <typename Play>
  static void SkipDamaged(bool isWhole, Play play) {
    scene::Budget::Check();
    try {
      play();
    } catch (const IOException&) {
      if (!isWhole) throw;
    }
  }

 protected:
  virtual std::shared_ptr<scene::ContainerNode> Run() = 0;

  bool MustStop() const { return stopOnIncomplete_ && context_.failed; }

  const MetafileHeaderReader& header_;
  MetafileRenderContext& context_;
  bool stopOnIncomplete_ = false;
  bool emulateRasterOps_ = false;
};

}  // namespace korvo::metafile
