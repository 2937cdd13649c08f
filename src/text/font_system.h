#pragma once

#include <memory>
#include <mutex>

#include "common/text.h"
#include "text/font_family_registry.h"

namespace korvo::text {

// The one resolver of family names for metafiles and scenes, for all threads.
class FontSystem {
 public:
  static FontSystem& Instance();

  // The face of an installed family; null where there is none for this name.
  std::shared_ptr<const FontFace> FindFace(TextView familyName, int style);
  // Never null: takes the default family or any face there is. InvalidOperationException where no
  // font is installed.
  std::shared_ptr<const FontFace> GetFace(TextView familyName, int style);

 private:
  FontSystem() = default;

  std::mutex mutex_;  // beside the registry
  FontFamilyRegistry registry_;
};

}  // namespace korvo::text
