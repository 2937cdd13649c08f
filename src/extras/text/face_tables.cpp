/*
 * Fetches single tables from a face's file and has them parsed, for PostScript outlines and for
 * pair kerning. ReadTable opens the file anew for each table; PairKerning does this once, when it
 * is made, and then answers from the parsed tables.
 */
#include "extras/text/face_tables.h"

#include <utility>

#include "common/errors.h"
#include "text/sfnt_font_parser.h"

namespace korvo::text {
namespace {

std::optional<std::vector<uint8_t>> ReadTable(const FontFace& face, const char* tag) {
  const std::unique_ptr<Stream> stream = face.fontFile->OpenRead();
  SfntTableDirectory directory(*stream);
  directory.SelectFace(face.faceIndex);
  if (!directory.HasTable(tag)) return std::nullopt;
  return directory.ReadTableBytes(tag);
}

}  // namespace

std::unique_ptr<CffFont> ReadCffFont(const FontFace& face) {
  const auto table = face.hasCffOutlines ? ReadTable(face, "CFF ") : std::nullopt;
  return table ? CffFont::Read(*table) : nullptr;
}

PairKerning::PairKerning(std::shared_ptr<const FontFace> face) : face_(std::move(face)) {
  try {
    // Uses face_ because the parameter has already been moved from.
    if (const auto table = ReadTable(*face_, "GPOS")) {
      positioning_ = OpenTypePositioningTable::Read(*table);
    }
    // Comes second: a damaged GPOS table leaves both members empty, a damaged kern table leaves
    // positioning_ filled.
    if (const auto table = ReadTable(*face_, "kern")) {
      pairs_ = KernTable::Read(BigEndianBinaryReader(*table));
    }
  } catch (const Exception&) {
  }
}

int PairKerning::Between(char32_t first, char32_t second, bool usePositioningTable) const {
  const auto left = static_cast<uint16_t>(face_->glyphMap->GetGlyphOrDefault(first).glyphId);
  const auto right = static_cast<uint16_t>(face_->glyphMap->GetGlyphOrDefault(second).glyphId);
  const int kerning = pairs_ ? pairs_->GetKerning(left, right) : 0;
  // The two tables are never added up: GPOS is asked only where the first gave 0.
  if (kerning != 0 || !usePositioningTable || !positioning_) return kerning;
  return positioning_->GetPairAdjustment(left, right);
}

}  // namespace korvo::text
