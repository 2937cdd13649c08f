/*
 * Walks over the records of an EMF and plays them one by one. Run calls Begin first, as it creates
 * what PlayRecord and GetResult work on. In the plain host the device must be created before the
 * player, which keeps a reference to it.
 */
#include "metafile/emf/emf_playback_host.h"

namespace korvo::metafile {

std::shared_ptr<scene::ContainerNode> MetafilePlaybackHost::Run() {
  constexpr int kRecordHeader = 8;
  Begin();
  MetafileReader file(header_.File());
  file.SetPosition(header_.RecordsOffset());
  while (file.Remaining() >= kRecordHeader && !MustStop()) {
    const auto type = static_cast<EmfRecordType>(file.ReadUInt32());
    // The size includes the header: 20 leaves 12 bytes of fields. In 64 bits a size of 4 becomes
    // -4 and ends the walk, where unsigned numbers would wrap round to a huge one.
    const int64_t size = int64_t{file.ReadUInt32()} - kRecordHeader;
    if (size < 0 || type == EmfRecordType{} || type == EmfRecordType::kEof) break;
    // Must be asked before the read, which uses up the bytes it compares with.
    const bool isWhole = size <= file.Remaining();
    MetafileReader record(file.ReadUpTo(size));
    SkipDamaged(isWhole, [&] { PlayRecord(type, record); });
  }
  return GetResult();
}

void EmfPlaybackHost::Begin() {
  device_.emplace(header_, context_.fonts);
  player_.emplace(*device_, emulateRasterOps_);
}

void EmfPlaybackHost::PlayRecord(EmfRecordType type, MetafileReader& record) {
  player_->PlayRecord(type, record);
  context_.failed |= player_->IsIncomplete();
}

}  // namespace korvo::metafile
