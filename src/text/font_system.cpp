#include "text/font_system.h"

#include "text/font_names.h"

namespace korvo::text {
FontSystem& FontSystem::Instance() {
  static FontSystem system;
  return system;
}

std::shared_ptr<const FontFace> FontSystem::Find(TextView familyName, int style) {
  if (auto face = registry_.FindFamily(familyName, style)) return face;
  return FontSubstitutionTable::Lookup(familyName, style, registry_);
}

std::shared_ptr<const FontFace> FontSystem::FindFace(TextView familyName, int style) {
  const std::lock_guard lock(mutex_);
  return Find(familyName, style);
}

std::shared_ptr<const FontFace> FontSystem::GetFace(TextView familyName, int style) {
  const std::lock_guard lock(mutex_);
  for (const TextView candidate : {familyName, kDefaultFamilyName}) {
    if (auto face = Find(candidate, style)) return face;
  }
  return registry_.GetFamily(familyName, style);
}

}  // namespace korvo::text
