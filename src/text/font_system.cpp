#include "text/font_system.h"

namespace korvo::text {

FontSystem& FontSystem::Instance() {
  static FontSystem system;
  return system;
}

std::shared_ptr<const FontFace> FontSystem::FindFace(TextView familyName, int style) {
  const std::lock_guard lock(mutex_);
  return registry_.FindFamily(familyName, style);
}

std::shared_ptr<const FontFace> FontSystem::GetFace(TextView familyName, int style) {
  const std::lock_guard lock(mutex_);
  return registry_.GetFamily(familyName, style);
}

}  // namespace korvo::text
