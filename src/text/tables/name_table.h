#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "common/binary_reader.h"
#include "common/text.h"

namespace korvo::text {

// The strings of a font's name table that the library uses.
enum class NameId { Family = 1, Subfamily = 2, FullName = 4, PostScript = 6 };

// The names that a font gives for one platform, by language, in the order of the table.
class PlatformNameMap {
 public:
  explicit PlatformNameMap(int preferredLanguage) : preferredLanguage_(preferredLanguage) {}

  // The name in the preferred language, else the first one; null where there is none.
  const Text* GetName(NameId id) const;
  std::vector<Text> GetAllNames(NameId id) const;
  void Set(NameId id, int language, Text name);

 private:
  using Names = std::vector<std::pair<int, Text>>;

  int preferredLanguage_;
  std::array<Names, 7> names_;  // by NameId
};

// All names of a face. Windows names come before Macintosh names, and these before Unicode ones.
class FontNameStore {
 public:
  // InvalidOperationException for a table of format 1.
  static FontNameStore Read(BigEndianBinaryReader reader);

  const PlatformNameMap* ForPlatform(int platform) const;
  const Text* GetName(NameId id) const;
  const Text& GetRequiredName(NameId id) const;  // InvalidOperationException without one
  // In all languages of the first platform that has any.
  std::vector<Text> GetAllNames(NameId id) const;

 private:
  // English (United States), English, and whatever comes first.
  PlatformNameMap windows_{0x0409}, macintosh_{0}, unicode_{-1};
};

}  // namespace korvo::text
