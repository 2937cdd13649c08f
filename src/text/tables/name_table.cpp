/*
 * Reads the family, style, full and PostScript names of a font and looks them up by platform and
 * language. FontNameStore::Read decodes each usable record and files it in one of three maps, from
 * which the getters answer in a fixed order of platforms. Records that cannot be used are skipped,
 * so only a wrong format of the table itself is refused here.
 */
#include "text/tables/name_table.h"

#include <algorithm>

#include "common/errors.h"
#include "common/limits.h"

namespace korvo::text {
namespace {

enum class Encoding { None, Utf16, Windows1252 };

// Macintosh names are read as Windows-1252, which agrees with Mac Roman in ASCII.
Encoding EncodingOf(int platform, int encoding) {
  if (platform == 0) return Encoding::Utf16;
  if (platform == 1) {
    // Names in other Macintosh encodings are left out, since reading them as Windows-1252 would
    // give wrong letters.
    return encoding <= 3 || encoding == 25 ? Encoding::Windows1252 : Encoding::None;
  }
  const bool unicode = encoding == 0 || encoding == 1 || encoding == 10;
  return platform == 3 && unicode ? Encoding::Utf16 : Encoding::None;
}

Text Decode(std::span<const uint8_t> bytes, Encoding encoding) {
  Text text;
  if (encoding == Encoding::Windows1252) {
    for (const uint8_t byte : bytes) text.push_back(DecodeWindows1252(byte));
    return text;
  }
  // Takes two bytes at a time, the high one first: 0x00 0x41 gives "A". An odd byte at the end is
  // dropped, so 5 bytes give 2 units.
  for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
    text.push_back(static_cast<char16_t>(bytes[i] << 8 | bytes[i + 1]));
  }
  return text;
}

// Must agree with NameId, as Read casts these numbers to it and they index an array of 7. An ID
// above 6 would need a larger one.
bool IsUsed(int id) { return id == 1 || id == 2 || id == 4 || id == 6; }

}  // namespace

const Text* PlatformNameMap::GetName(NameId id) const {
  const Names& names = names_[static_cast<size_t>(id)];
  for (const auto& [language, name] : names) {
    // Languages are read as unsigned words, so the -1 of the Unicode map matches none and its
    // first name is taken.
    if (language == preferredLanguage_) return &name;
  }
  return names.empty() ? nullptr : &names.front().second;
}

std::vector<Text> PlatformNameMap::GetAllNames(NameId id) const {
  std::vector<Text> all;
  for (const auto& [language, name] : names_[static_cast<size_t>(id)]) all.push_back(name);
  return all;
}

// A second name for the same language replaces the first but keeps its place, which matters where
// the first entry is the fallback.
void PlatformNameMap::Set(NameId id, int language, Text name) {
  Names& names = names_[static_cast<size_t>(id)];
  const auto same = std::find_if(names.begin(), names.end(),
                                 [&](const auto& entry) { return entry.first == language; });
  if (same != names.end()) {
    same->second = std::move(name);
  } else {
    names.emplace_back(language, std::move(name));
  }
}

FontNameStore FontNameStore::Read(BigEndianBinaryReader reader) {
  if (const int format = reader.ReadUInt16(); format != 0) {
    throw InvalidOperationException("The font's name table has format " + std::to_string(format) +
                                    ", not 0.");
  }
  const int count = reader.ReadUInt16();
  const int64_t storage = reader.ReadUInt16();
  FontNameStore store;
  // The limit counts decoded strings and not records, so many unused records do not keep later
  // names out.
  for (int i = 0, decoded = 0; i < count && decoded < limits::kMaxNameStrings; ++i) {
    const int platform = reader.ReadUInt16();
    const Encoding encoding = EncodingOf(platform, reader.ReadUInt16());
    const int language = reader.ReadUInt16();
    const int id = reader.ReadUInt16();
    const int64_t length = reader.ReadUInt16();
    // Offsets count from the start of the string storage, which itself counts from the start of
    // the table.
    const int64_t offset = storage + reader.ReadUInt16();
    // All six words are read before this test, so the next turn starts at the next record. A
    // string that begins behind the table is skipped without an error.
    if (encoding == Encoding::None || !IsUsed(id) || offset >= reader.Length()) continue;

    // A copy goes to the string, while the first reader stays among the records.
    BigEndianBinaryReader strings = reader;
    strings.SetPosition(offset);
    Text name =
        Decode(strings.ReadUpTo(std::min<int64_t>(length, limits::kMaxNameBytes)), encoding);
    ++decoded;
    // An empty name would otherwise replace a good one or hide those of the platforms that are
    // asked later.
    if (name.empty()) continue;
    // EncodingOf lets only the platforms 0, 1 and 3 through, so what is left here is 0.
    PlatformNameMap& map = platform == 3   ? store.windows_
                           : platform == 1 ? store.macintosh_
                                           : store.unicode_;
    map.Set(static_cast<NameId>(id), language, std::move(name));
  }
  return store;
}

const PlatformNameMap* FontNameStore::ForPlatform(int platform) const {
  return platform == 3   ? &windows_
         : platform == 1 ? &macintosh_
         : platform == 0 ? &unicode_
                         : nullptr;
}

const Text* FontNameStore::GetName(NameId id) const {
  // The platform goes before the language: a font with only a German Windows name and an English
  // Macintosh name gives the German one.
  for (const PlatformNameMap* map : {&windows_, &macintosh_, &unicode_}) {
    if (const Text* name = map->GetName(id)) return name;
  }
  return nullptr;
}

const Text& FontNameStore::GetRequiredName(NameId id) const {
  if (const Text* name = GetName(id)) return *name;
  throw InvalidOperationException("The font has no name with the ID " +
                                  std::to_string(static_cast<int>(id)) + ".");
}

std::vector<Text> FontNameStore::GetAllNames(NameId id) const {
  // Names of several platforms are never mixed, as they would mostly repeat each other.
  for (const PlatformNameMap* map : {&windows_, &macintosh_, &unicode_}) {
    if (std::vector<Text> names = map->GetAllNames(id); !names.empty()) return names;
  }
  return {};
}

}  // namespace korvo::text
