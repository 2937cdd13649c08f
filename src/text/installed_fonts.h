#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "text/font_family_registry.h"

namespace korvo::text {

// The faces of some sources, and the families made from them: shared by registries and threads.
// Files are opened as late as can be: a family is looked for in those that are named after it, and
// only a name that none of them has makes all others be read.
class InstalledFonts {
 public:
  explicit InstalledFonts(const std::vector<std::shared_ptr<const FontSource>>& sources);

  // Those of the system's font folders, listed on the first call in the process.
  static std::shared_ptr<InstalledFonts> System();

  // Every face there is.
  const std::vector<FontFaceRecord>& Records();

  // The family of a name, which may have no faces. Throws where one of its faces is broken.
  std::shared_ptr<const FontFamily> LoadFamily(const Text& foldedName);

 private:
  struct ListedFile {
    std::shared_ptr<const FontFile> file;
    int priority;
  };

  // What files say of their faces.
  class Index {
   public:
    explicit Index(const std::vector<ListedFile>& files);
    Index(const Index&) = delete;
    Index& operator=(const Index&) = delete;

    const std::vector<FontFaceRecord>& Records() const { return records_; }
    // By a family's name; where there is none, by a face's full name.
    std::vector<const FontFaceRecord*> Find(const Text& foldedName) const;

   private:
    using Names = std::unordered_map<Text, std::vector<const FontFaceRecord*>>;  // folded

    std::vector<FontFaceRecord> records_;
    Names familyNames_, fullNames_;
  };

  std::vector<ListedFile> FilesNamedAfter(const Text& foldedName) const;
  const Index& AllFaces();
  std::shared_ptr<const FontFamily> ReadFamily(const Text& foldedName);

  std::vector<ListedFile> files_;
  std::mutex mutex_;  // beside what follows
  std::unique_ptr<const Index> allFaces_;
  std::unordered_map<Text, std::shared_ptr<const FontFamily>> families_;
};

}  // namespace korvo::text
