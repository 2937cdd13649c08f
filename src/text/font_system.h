#pragma once

#include <memory>
#include <mutex>

#include "common/text.h"
#include "text/fallback_font_table.h"
#include "text/font_family_registry.h"

namespace korvo::text {

// The one resolver of family names for metafiles and scenes, for all threads. A well-known family
// that is not installed gets a face that looks like it.
class FontSystem : public FontFamilySource {
 public:
  static FontSystem& Instance();

  std::shared_ptr<const FontFace> FindFace(TextView familyName, int style) override;
  // Takes the default family or any face there is.
  std::shared_ptr<const FontFace> GetFace(TextView familyName, int style) override;
  const FallbackFontTable& FallbackTable() const override { return fallbackTable_; }

 private:
  FontSystem() = default;
  std::shared_ptr<const FontFace> Find(TextView familyName, int style);

  std::mutex mutex_;  // beside the registry
  FontFamilyRegistry registry_;
  FallbackFontTable fallbackTable_{*this};
};

}  // namespace korvo::text
