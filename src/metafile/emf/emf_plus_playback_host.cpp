/*
 * Plays files that mix EMF+ and EMF records into one scene. The EMF records draw on a device of
 * their own, whose nodes are moved to the EMF+ player before its next record and once more at the
 * end, so that the order of drawing is kept.
 */
#include "metafile/emf/emf_plus_playback_host.h"

namespace korvo::metafile {

void EmfPlusPlaybackHost::Begin() {
  emfPlus_.emplace(header_, context_);
  device_.emplace(header_, context_.fonts);
  emf_.emplace(*device_, emulateRasterOps_);
}

void EmfPlusPlaybackHost::PlayRecord(EmfRecordType type, MetafileReader& record) {
  if (type == EmfRecordType::kComment && EmfPlusPlayer::IsEmfPlus(record)) {
    MoveEmfScene();
    emfPlus_->Play(record, stopOnIncomplete_);
  } else if (emfPlus_->WaitsForEmf()) {
    // Reached only while the EMF+ player waits for EMF records. At other times they are dropped,
    // as they may repeat what the EMF+ records draw.
    emf_->PlayRecord(type, record);
    context_.failed |= emf_->IsIncomplete();
  }
}

std::shared_ptr<scene::ContainerNode> EmfPlusPlaybackHost::GetResult() {
  MoveEmfScene();
  return emfPlus_->GetScene();
}

void EmfPlusPlaybackHost::MoveEmfScene() {
  if (device_->GetScene()->children.empty()) return;
  emfPlus_->AddEmfScene(device_->GetScene());
  // The nodes now belong to the EMF+ scene. Without fresh outputs the next move would hand over
  // the same ones again.
  device_->context.ResetOutputs();
}

}  // namespace korvo::metafile
