#include "text/installed_fonts.h"

#include <algorithm>
#include <exception>

#include "common/string_compare.h"

namespace korvo::text {
namespace {

// Of two faces of one name and style: the higher priority, the collection, TrueType outlines, and
// else the one that was found later.
const FontFaceRecord* PreferRecord(const FontFaceRecord* examined, const FontFaceRecord* kept) {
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

}  // namespace

InstalledFonts::InstalledFonts(const std::vector<std::shared_ptr<const FontSource>>& sources) {
  for (const auto& source : sources) {
    for (const auto& file : source->GetFiles()) {
      try {
        SfntFontParser::DescribeFaces(records_, file, source->Priority());
      } catch (const std::exception&) {
        // A broken file costs its own faces, not the others'.
      }
    }
  }
  for (const FontFaceRecord& record : records_) {
    for (const Text& name : record.familyNames) {
      familyIndex_[StringCompare::FoldCase(name)].push_back(&record);
    }
    for (const Text& name : record.fullNames) {
      fullNameIndex_[StringCompare::FoldCase(name)].push_back(&record);
    }
  }
}

std::shared_ptr<InstalledFonts> InstalledFonts::System() {
  static const auto fonts = std::make_shared<InstalledFonts>(
      std::vector<std::shared_ptr<const FontSource>>{std::make_shared<FontFolderScanner>()});
  return fonts;
}

std::vector<const FontFaceRecord*> InstalledFonts::RecordsForName(const Text& foldedName) const {
  for (const Index* index : {&familyIndex_, &fullNameIndex_}) {
    if (const auto found = index->find(foldedName); found != index->end()) return found->second;
  }
  return {};
}

std::shared_ptr<const FontFamily> InstalledFonts::LoadFamily(const Text& foldedName) {
  const std::vector<const FontFaceRecord*> records = GroupByStyle(RecordsForName(foldedName));
  if (records.empty()) {
    static const auto none = std::make_shared<const FontFamily>(FontFamily({}));
    return none;
  }
  const std::lock_guard lock(mutex_);
  std::shared_ptr<const FontFamily>& family = families_[foldedName];
  if (!family) {
    std::vector<std::shared_ptr<const FontFace>> faces;
    for (const FontFaceRecord* record : records) {
      faces.push_back(SfntFontParser::LoadFace(record->file, record->faceIndex));
    }
    family = std::make_shared<const FontFamily>(std::move(faces));
  }
  return family;
}

}  // namespace korvo::text
