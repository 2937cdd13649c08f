#pragma once

#include <memory>

#include "common/text.h"
#include "text/font_face.h"

namespace korvo::text {

class FallbackFontTable;

// Something that turns family names into faces. The style is made of FontStyle bits.
class FontFamilySource {
 public:
  virtual ~FontFamilySource() = default;

  // Null where there is no face for this name.
  virtual std::shared_ptr<const FontFace> FindFace(TextView familyName, int style) = 0;
  // Never null: takes another family where there is none of this name. InvalidOperationException
  // where there is no font at all.
  virtual std::shared_ptr<const FontFace> GetFace(TextView familyName, int style) = 0;
  // Finds the faces for characters that a font lacks.
  virtual const FallbackFontTable& FallbackTable() const = 0;
};

}  // namespace korvo::text
