#pragma once

#include <memory>
#include <optional>

#include "metafile/emf/emf_player.h"
#include "metafile/playback/metafile_player_base.h"

namespace korvo::metafile {

// Walks over the records of an EMF, up to its end or to the first one that is no record. Plain EMF
// files and those with EMF+ records differ in who plays them.
class MetafilePlaybackHost : public MetafilePlayerBase {
 public:
  using MetafilePlayerBase::MetafilePlayerBase;

 protected:
  std::shared_ptr<scene::ContainerNode> Run() final;

  virtual void Begin() = 0;
  virtual void PlayRecord(EmfRecordType type, MetafileReader& record) = 0;
  virtual std::shared_ptr<scene::ContainerNode> GetResult() = 0;
};

// Plays the EMF records of a file.
class EmfPlaybackHost : public MetafilePlaybackHost {
 public:
  using MetafilePlaybackHost::MetafilePlaybackHost;

 protected:
  void Begin() override;
  void PlayRecord(EmfRecordType type, MetafileReader& record) override;
  std::shared_ptr<scene::ContainerNode> GetResult() override { return device_->GetScene(); }

 private:
  std::optional<SceneDevice> device_;
  std::optional<EmfPlayer> player_;
};

}  // namespace korvo::metafile
