#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "text/font_family_registry.h"

namespace korvo::text {

// The faces of some sources, and the families made from them: shared by registries and threads.
class InstalledFonts {
 public:
  explicit InstalledFonts(const std::vector<std::shared_ptr<const FontSource>>& sources);

  // Those of the system's font folders, scanned on the first call in the process.
  static std::shared_ptr<InstalledFonts> System();

  const std::vector<FontFaceRecord>& Records() const { return records_; }

  // The family of a name, which may have no faces. Throws where one of its faces is broken.
  std::shared_ptr<const FontFamily> LoadFamily(const Text& foldedName);

 private:
  using Index = std::unordered_map<Text, std::vector<const FontFaceRecord*>>;  // by folded name

  std::vector<const FontFaceRecord*> RecordsForName(const Text& foldedName) const;

  std::vector<FontFaceRecord> records_;
  Index familyIndex_, fullNameIndex_;

  std::mutex mutex_;  // beside the families
  std::unordered_map<Text, std::shared_ptr<const FontFamily>> families_;
};

}  // namespace korvo::text
