#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "metafile/emfplus/emf_plus_objects.h"
#include "metafile/emfplus/emf_plus_units.h"
#include "metafile/playback/metafile_header.h"

namespace korvo::metafile {

// Puts the objects of EmfPlusObject records together, which may be spread over several, and stores
// them. A damaged object is left out, and its number keeps what it had.
class EmfPlusObjectRecord {
 public:
  // All must outlive it.
  EmfPlusObjectRecord(EmfPlusObjectTable& objects, const EmfPlusUnitConverter& units,
                      MetafileRenderContext& context)
      : objects_(objects), units_(units), context_(context) {}

  void Handle(uint16_t flags, std::span<const uint8_t> data);

 private:
  void Complete(std::span<const uint8_t> data);

  EmfPlusObjectTable& objects_;
  const EmfPlusUnitConverter& units_;
  MetafileRenderContext& context_;

  // Of the object that is being put together.
  std::vector<uint8_t> collected_;
  size_t totalSize_ = 0;  // 0 where there is none
  uint16_t flags_ = 0;
};

}  // namespace korvo::metafile
