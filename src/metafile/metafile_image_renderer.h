#pragma once

#include "metafile/playback/metafile_player_base.h"

namespace korvo::metafile {

// Plays a metafile into pixels, and gives these as a scene of one picture.
class MetafileImageRenderer : public MetafilePlayerBase {
 public:
  using MetafilePlayerBase::MetafilePlayerBase;

 protected:
  std::shared_ptr<scene::ContainerNode> Run() override;
};

}  // namespace korvo::metafile
