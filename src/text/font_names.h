#pragma once

#include <memory>

#include "common/text.h"
#include "text/font_family_registry.h"

namespace korvo::text {

enum class FamilyKind { kUnknown, kSerif, kSansSerif, kMonospace };

// What well-known families look like, whatever the letter case of their names.
FamilyKind KindOfFamily(TextView familyName);

struct FontSubstitutionTable {
  // An installed face of the kind of a well-known family. Null for other families, and where none
  // of that kind is installed.
  static std::shared_ptr<const FontFace> Lookup(TextView familyName, int style,
                                                FontFamilyRegistry& registry);
};

struct FontNameTables {
  // Without the blanks around it, and the at sign that asks for vertical text.
  static TextView Trim(TextView familyName);
  // The family that stands for a name of the old bitmap fonts, as metafiles write it; other names
  // as they are.
  static TextView Canonicalize(TextView familyName);
};

}  // namespace korvo::text
