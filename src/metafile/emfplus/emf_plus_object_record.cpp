/*
 * Collects objects that are split over several records and stores them by id once they are
 * complete. A total size other than zero marks an object in progress, whose id and type come from
 * its first record. An object in a single record is parsed without being copied.
 */
#include "metafile/emfplus/emf_plus_object_record.h"

#include <utility>

#include "metafile/emfplus/emf_plus_object_parser.h"
#include "scene/budget.h"

namespace korvo::metafile {

void EmfPlusObjectRecord::Handle(uint16_t flags, std::span<const uint8_t> data) {
  constexpr uint16_t kContinues = 0x8000;
  constexpr size_t kTotalSize = 4;
  const bool continues = (flags & kContinues) != 0;
  const bool isFirst = totalSize_ == 0;
  if (isFirst) flags_ = flags;
  if (isFirst && !continues) return Complete(data);

  if (continues) {
    const uint32_t totalSize = MetafileReader(data).ReadUInt32();
    if (isFirst) totalSize_ = totalSize;
  }
  // The last record may say the size or not.
  const bool saysSize = continues || collected_.size() + data.size() >= totalSize_ + kTotalSize;
  if (saysSize) data = data.subspan(kTotalSize);
  collected_.insert(collected_.end(), data.begin(), data.end());
  if (continues && collected_.size() < totalSize_) return;
  totalSize_ = 0;
  Complete(std::exchange(collected_, {}));
}

void EmfPlusObjectRecord::Complete(std::span<const uint8_t> data) {
  const auto id = static_cast<uint8_t>(flags_);
  // Flags of 0x8312 give type 3 and id 0x12, as the mask removes the continuation bit.
  const auto type = static_cast<EmfPlusObjectType>(flags_ >> 8 & 0x7F);
  try {
    EmfPlusObject object = EmfPlusObjectParser(data, units_).Parse(type);
    if (object.index() != 0) objects_.Set(id, std::move(object));
  } catch (const NotSupportedException&) {
    context_.failed = true;
    // Clearing the slot keeps later records from drawing with an older object of the same id.
    objects_.Set(id, {});
  } catch (const Exception&) {
    scene::Budget::Check();
  }
}

}  // namespace korvo::metafile
