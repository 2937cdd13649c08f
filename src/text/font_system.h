#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "common/text.h"
#include "text/font_family_registry.h"

namespace korvo::text {

// The door to the installed faces, for all threads. A well-known family that is not installed gets
// a face that looks like it; only captions take the default family at once (Font::FromFamily).
class FontSystem {
 public:
  static FontSystem& Instance();

  // Null where there is no face for this name. The style is made of FontStyle bits.
  std::shared_ptr<const FontFace> FindFace(TextView familyName, int style);
  // Never null: takes the default family or any face there is. InvalidOperationException where
  // there is none.
  std::shared_ptr<const FontFace> GetFace(TextView familyName, int style);

  // A face with a character that another one lacks: of a family for its script, else any that has
  // it.
  // Null where there is none.
  std::shared_ptr<const FontFace> FindFaceWith(char32_t codePoint, const FontFace& current);

 private:
  using FacesByCharacter = std::unordered_map<char32_t, std::shared_ptr<const FontFace>>;

  FontSystem() = default;
  std::shared_ptr<const FontFace> Find(TextView familyName, int style);
  std::shared_ptr<const FontFace> FindOfScript(char32_t codePoint, const FontFace& current);
  std::shared_ptr<const FontFace> FindAnyFaceWith(char32_t codePoint);

  std::mutex mutex_;  // beside the registry and the known characters
  FontFamilyRegistry registry_;
  FacesByCharacter knownCharacters_[2];  // for faces without and with serifs
};

}  // namespace korvo::text
