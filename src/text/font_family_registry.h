#pragma once

#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "common/text.h"
#include "text/font_face.h"
#include "text/sfnt_font_parser.h"

namespace korvo::text {

// The family that stands in for every name that is not installed.
inline constexpr TextView kDefaultFamilyName = u"DejaVu Sans";

// The faces found under one requested name, by their style.
class FontFamily {
 public:
  // A later face replaces an earlier one of the same style.
  explicit FontFamily(std::vector<std::shared_ptr<const FontFace>> faces);

  // The face of a style, else the nearest one: bold counts more than italic. Null without faces.
  std::shared_ptr<const FontFace> GetFace(int style) const;

 private:
  std::shared_ptr<const FontFace> Find(int style) const;

  std::vector<std::shared_ptr<const FontFace>> faces_;
};

class InstalledFonts;

// Turns a family name, as a caller writes it, into a face of an installed font. Case does not
// matter, and a face's full name serves as well as its family's.
//
// A registry is for one thread at a time. What is expensive is shared by all of them: the folders
// are listed when the first registry of the process is made, each family is read once.
class FontFamilyRegistry {
 public:
  // The calling thread's own registry.
  static FontFamilyRegistry& GetInstance();

  FontFamilyRegistry();  // over the system's font folders
  explicit FontFamilyRegistry(const std::vector<std::shared_ptr<const FontSource>>& sources);

  // Tries the name, then the fallback name, the default family, and any face there is.
  // InvalidOperationException where no font is installed.
  std::shared_ptr<const FontFace> GetFamily(TextView name, int style, TextView fallbackName = {});

  // Tries the name, names that mean the same font, and the name without its last word; a thread's
  // own registry then takes the default family. Null where nothing fits.
  std::shared_ptr<const FontFace> FindFamily(TextView name, int style);

  std::shared_ptr<const FontFace> GetFirstFamilyFace();

 private:
  std::shared_ptr<const FontFace> FindInstalled(TextView name, int style);
  std::shared_ptr<const FontFace> FindCached(TextView name, int style);

  std::shared_ptr<InstalledFonts> fonts_;
  std::unordered_map<Text, std::shared_ptr<const FontFamily>> familyCache_;  // by folded name
  int unknownNames_ = 0;                                                     // in the cache
  bool allowThreadDefault_ = false;
};

}  // namespace korvo::text
