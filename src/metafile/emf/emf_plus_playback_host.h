#pragma once

#include <optional>

#include "metafile/emf/emf_playback_host.h"
#include "metafile/emfplus/emf_plus_player.h"

namespace korvo::metafile {

// Plays the EMF+ records of a file, and those EMF records to which they leave the drawing.
class EmfPlusPlaybackHost : public MetafilePlaybackHost {
 public:
  using MetafilePlaybackHost::MetafilePlaybackHost;

 protected:
  void Begin() override;
  void PlayRecord(EmfRecordType type, MetafileReader& record) override;
  std::shared_ptr<scene::ContainerNode> GetResult() override;

 private:
  void MoveEmfScene();

  std::optional<EmfPlusPlayer> emfPlus_;
  std::optional<SceneDevice> device_;
  std::optional<EmfPlayer> emf_;
};

}  // namespace korvo::metafile
