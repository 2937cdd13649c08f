/*
 * Stores both options before Run, since MustStop reads one of them, and turns a std::exception
 * from Run into the context's failure text and a null scene.
 */
#include "metafile/playback/metafile_player_base.h"

namespace korvo::metafile {

std::shared_ptr<scene::ContainerNode> MetafilePlayerBase::Play(bool stopOnIncomplete,
                                                               bool emulateRasterOps) {
  stopOnIncomplete_ = stopOnIncomplete;
  emulateRasterOps_ = emulateRasterOps;
  try {
    return Run();
  } catch (const std::exception& error) {
    context_.failed = true;
    context_.failure = error.what();
    return nullptr;
  }
}

}  // namespace korvo::metafile
