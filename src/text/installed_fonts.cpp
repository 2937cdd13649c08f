/*
 * Lists the font files of some sources and reads families from them on demand. A request first
 * indexes just the files whose names begin like the family's, and falls back to an index of all
 * files, which is then kept. From the records found, one per style is chosen and loaded, and
 * families with faces are cached. A single mutex covers the full index and the cache, while the
 * file list is fixed after construction.
 */
#include "text/installed_fonts.h"

#include <algorithm>
#include <exception>
#include <string>
#include <string_view>
#include <utility>

#include "common/string_compare.h"

namespace korvo::text {
namespace {

// Of two faces of one name and style: the higher priority, the collection, TrueType outlines, and
// else the one that was found later.
const FontFaceRecord* PreferRecord(const FontFaceRecord* examined, const FontFaceRecord* kept) {
  // Priority outweighs the rest: a face with CFF outlines from a source of priority 1 beats a
  // TrueType one of priority 0.
  if (examined->priority != kept->priority) {
    return examined->priority > kept->priority ? examined : kept;
  }
  if (examined->fromCollection != kept->fromCollection) {
    return examined->fromCollection ? examined : kept;
  }
  if (examined->hasCffOutlines != kept->hasCffOutlines) {
    return examined->hasCffOutlines ? kept : examined;
  }
  return examined;
}

// Keeps one record per style, so two regular faces and a bold one give two records. A record
// listed twice, because two of its names fold alike, also collapses here.
std::vector<const FontFaceRecord*> GroupByStyle(const std::vector<const FontFaceRecord*>& records) {
  std::vector<const FontFaceRecord*> chosen;
  for (const FontFaceRecord* record : records) {
    const auto same = std::find_if(chosen.begin(), chosen.end(), [&](const FontFaceRecord* other) {
      return other->style == record->style;
    });
    if (same == chosen.end()) {
      chosen.push_back(record);
    } else {
      *same = PreferRecord(record, *same);
    }
  }
  return chosen;
}

// In capitals, without what file names leave out or write otherwise.
std::string Squeeze(std::string_view name) {
  std::string squeezed;
  for (const char c : name) {
    // "DejaVuSans-Bold.ttf" becomes "DEJAVUSANSBOLD.TTF", which starts with the "DEJAVUSANS" made
    // from "DejaVu Sans". Only ASCII letters are raised; other bytes stay as they are.
    if (c == ' ' || c == '-' || c == '_') continue;
    squeezed += c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
  }
  return squeezed;
}

}  // namespace

InstalledFonts::Index::Index(const std::vector<ListedFile>& files) {
  for (const auto& [file, priority] : files) {
    try {
      SfntFontParser::DescribeFaces(records_, file, priority);
    } catch (const std::exception&) {
      // A broken file costs its own faces, not the others'.
    }
  }
  // The maps point into records_, so they are filled only after the last record is in: a growing
  // vector would move its elements. For the same reason an Index cannot be copied.
  for (const FontFaceRecord& record : records_) {
    for (const Text& name : record.familyNames) {
      familyNames_[StringCompare::FoldCase(name)].push_back(&record);
    }
    for (const Text& name : record.fullNames) {
      fullNames_[StringCompare::FoldCase(name)].push_back(&record);
    }
  }
}

// The pointers are valid only as long as this index lives.
std::vector<const FontFaceRecord*> InstalledFonts::Index::Find(const Text& foldedName) const {
  for (const Names* names : {&familyNames_, &fullNames_}) {
    if (const auto found = names->find(foldedName); found != names->end()) return found->second;
  }
  return {};
}

InstalledFonts::InstalledFonts(const std::vector<std::shared_ptr<const FontSource>>& sources) {
  for (const auto& source : sources) {
    for (auto& file : source->GetFiles()) files_.push_back({std::move(file), source->Priority()});
  }
}

std::shared_ptr<InstalledFonts> InstalledFonts::System() {
  static const auto fonts = std::make_shared<InstalledFonts>(
      std::vector<std::shared_ptr<const FontSource>>{std::make_shared<FontFolderScanner>()});
  return fonts;
}

// "DejaVuSans-Bold.ttf" is one of those for "DejaVu Sans".
std::vector<InstalledFonts::ListedFile> InstalledFonts::FilesNamedAfter(
    const Text& foldedName) const {
  // A cheap guess that may take too much: "DejaVuSansMono.ttf" passes for "DejaVu Sans" as well.
  // That does no harm, since the names inside the files decide afterwards.
  const std::string wanted = Squeeze(ToUtf8(foldedName));
  std::vector<ListedFile> files;
  for (const ListedFile& listed : files_) {
    const auto* file = dynamic_cast<const FontFileSource*>(listed.file.get());
    // Files without a path have no name to go by; their faces are found through AllFaces.
    if (!file) continue;
    const std::string_view path = file->Path();
    // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole path is taken as the
    // file name.
    if (Squeeze(path.substr(path.rfind('/') + 1)).starts_with(wanted)) files.push_back(listed);
  }
  return files;
}

// Call with mutex_ held. The index is never replaced once built, which is why Records may hand out
// a reference that is used after the lock is gone.
const InstalledFonts::Index& InstalledFonts::AllFaces() {
  if (!allFaces_) allFaces_ = std::make_unique<const Index>(files_);
  return *allFaces_;
}

const std::vector<FontFaceRecord>& InstalledFonts::Records() {
  const std::lock_guard lock(mutex_);
  return AllFaces().Records();
}

std::shared_ptr<const FontFamily> InstalledFonts::ReadFamily(const Text& foldedName) {
  // Declared out here because records points into it until the faces are loaded.
  std::unique_ptr<const Index> some;
  std::vector<const FontFaceRecord*> records;
  if (!allFaces_) {
    some = std::make_unique<const Index>(FilesNamedAfter(foldedName));
    records = some->Find(foldedName);
  }
  if (records.empty()) records = AllFaces().Find(foldedName);
  std::vector<std::shared_ptr<const FontFace>> faces;
  for (const FontFaceRecord* record : GroupByStyle(records)) {
    // Only the chosen faces are loaded. An exception from here leaves LoadFamily before anything
    // is cached, so the next request tries again.
    faces.push_back(SfntFontParser::LoadFace(record->file, record->faceIndex));
  }
  return std::make_shared<const FontFamily>(std::move(faces));
}

std::shared_ptr<const FontFamily> InstalledFonts::LoadFamily(const Text& foldedName) {
  const std::lock_guard lock(mutex_);
  if (const auto known = families_.find(foldedName); known != families_.end()) return known->second;
  auto family = ReadFamily(foldedName);
  // Callers may ask for any number of names that do not exist.
  if (family->GetFace(kRegular)) families_.emplace(foldedName, family);
  // A family without faces is returned but not kept. Asking again costs little, since the first
  // miss has built the full index and no file needs to be indexed again.
  return family;
}

}  // namespace korvo::text
