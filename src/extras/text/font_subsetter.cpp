/*
 * Builds font files from a face, with the glyphs that were asked for or with all of them. Callers
 * first map characters and glyphs, which fills glyphs_ and codes_; WriteTo then reads these maps
 * and leaves them as they are. Rewriter is the common ground of the writers: it reads tables from
 * the chosen face and collects the new ones until they are written out. TrueType glyphs get new
 * numbers, so the tables that refer to them are rewritten, while the CFF subset keeps its numbers
 * and most tables.
 */
#include "extras/text/font_subsetter.h"

#include "common/binary_writer.h"
#include "common/errors.h"
#include "extras/text/face_tables.h"
#include "extras/text/glyf_table_processor.h"
#include "extras/text/more_sfnt_tables.h"
#include "extras/text/sfnt_writer.h"
#include "extras/text/table_subsets.h"
#include "text/sfnt_font_parser.h"
#include "text/typeface_factory.h"

namespace korvo::text {
namespace {

using Bytes = std::vector<uint8_t>;

// The tables of a face, and a font that is made of them.
class Rewriter {
 public:
  explicit Rewriter(const FontFace& face)
      : stream_(face.fontFile->OpenRead()), directory_(*stream_) {
    directory_.SelectFace(face.faceIndex);
    // Only after SelectFace, since the version is that of the chosen face.
    writer_ = SfntWriter(directory_.Version());
  }

  Bytes Read(const char* tag) { return directory_.ReadTableBytes(tag); }
  std::vector<std::string> Tags() const { return directory_.Tags(); }

  void Add(const char* tag, Bytes table) { writer_.AddTable(tag, std::move(table)); }
  // As they are, where the face has them.
  void Copy(std::initializer_list<const char*> tags) {
    for (const char* tag : tags) {
      if (directory_.HasTable(tag)) Add(tag, Read(tag));
    }
  }
  void AddOs2(bool fix) {
    if (directory_.HasTable("OS/2")) Add("OS/2", fix ? FixOs2Version(Read("OS/2")) : Read("OS/2"));
  }

  void WriteTo(Stream& stream) const { writer_.WriteTo(stream); }

 private:
  std::unique_ptr<Stream> stream_;
  // Reads from *stream_, so it must be declared behind it: members are initialized in the order of
  // their declaration.
  SfntTableDirectory directory_;
  SfntWriter writer_;
};

// Takes the table by value, so the caller's bytes stay unchanged.
Bytes WithUInt16(Bytes table, size_t position, size_t value) {
  BinaryWriter(table, ByteOrder::BigEndian).OverwriteUInt16(position, static_cast<uint32_t>(value));
  return table;
}

}  // namespace

void FontSubsetter::AddDefaultGlyph() {
  const int glyph = MapGlyph(0);
  // Does nothing if the code point is already mapped.
  codes_.emplace(face_->glyphMap->GetDefaultGlyph().GetFirstCodePoint(), glyph);
}

int FontSubsetter::MapGlyph(int glyph) {
  // Glyph 0 stands in for numbers the face does not have, so they all share one entry.
  if (glyph < 0 || glyph >= face_->glyphMap->GlyphCount()) glyph = 0;
  const auto known = glyphs_.find(glyph);
  if (known != glyphs_.end()) return known->second;
  // The right side of an assignment is evaluated first. AllocateGlyphId may thus count glyphs_
  // before the new entry is in it: the first glyph gets 0, the next 1.
  return glyphs_[glyph] = AllocateGlyphId(glyph);
}

int FontSubsetter::MapCodePoint(char32_t codePoint) {
  const auto known = codes_.find(codePoint);
  if (known != codes_.end()) return known->second;
  // Several characters may lead to one glyph; each gets an entry here, but the glyph is numbered
  // once.
  return codes_[codePoint] = MapGlyph(face_->glyphMap->GetGlyphOrDefault(codePoint).glyphId);
}

std::map<int, VectorPath> TrueTypeFontSubsetter::GetGlyphOutlines() const {
  std::map<int, VectorPath> outlines;
  const auto typeface = TypefaceFactory::GetTypeface(*face_);
  if (!typeface) return outlines;
  for (const auto& [glyph, number] : glyphs_) {
    outlines[number] = typeface->Outline(static_cast<uint32_t>(glyph), false);
  }
  return outlines;
}

void TrueTypeFontSubsetter::WriteTo(Stream& stream) const {
  // Where the fields lie that tell the number of glyphs.
  constexpr size_t kNumGlyphsInMaxp = 4, kLongMetricsInHhea = 34;

  Rewriter font(*face_);
  const Bytes head = font.Read("head"), hhea = font.Read("hhea"), maxp = font.Read("maxp"),
              glyf = font.Read("glyf"), loca = font.Read("loca"), cmap = font.Read("cmap");
  const bool shortOffsets = HeadTable::Read(BigEndianBinaryReader(head)).indexToLocFormat == 0;
  const LocaTable offsets = LocaTable::Read(BigEndianBinaryReader(loca), shortOffsets);
  const HmtxTable metrics = HmtxTable::Read(
      font.Read("hmtx"), HheaTable::Read(BigEndianBinaryReader(hhea)).longMetricCount,
      MaxpTable::Read(BigEndianBinaryReader(maxp)).numGlyphs);

  std::vector<int> glyphs(glyphs_.size());
  // Turns the map around. This fits because the new numbers run from 0 without gaps.
  for (const auto& [glyph, number] : glyphs_) glyphs[number] = glyph;
  GlyfTableProcessor processor(offsets, glyf, metrics);
  processor.RewriteSubset(glyphs);

  // Taken after the rewrite, since components may have joined: 3 glyphs asked for, one of them
  // composed of 2 others, make 5.
  const size_t count = processor.Glyphs().size();
  font.Add("glyf", processor.Glyf());
  // Keeps the offset width of the face, because the head table that names it is copied below.
  font.Add("loca", processor.Loca(shortOffsets));
  font.Add("hmtx", processor.Hmtx());
  font.Add("maxp", WithUInt16(maxp, kNumGlyphsInMaxp, count));
  // The new hmtx has an advance for each glyph, so all of them count as long metrics.
  font.Add("hhea", WithUInt16(hhea, kLongMetricsInHhea, count));
  font.Add("cmap", WriteCmap(CmapTable::Read(BigEndianBinaryReader(cmap)), codes_));
  font.Add("post", SubsetPost(font.Read("post"), processor.Glyphs()));
  font.Copy({"head", "name", "cvt ", "fpgm", "prep"});
  font.AddOs2(forDocuments);
  font.WriteTo(stream);
}

void CffFontSubsetter::WriteTo(Stream& stream) const {
  const std::unique_ptr<CffFont> cff = ReadCffFont(*face_);
  if (!cff) throw InvalidOperationException("The font has no PostScript outlines.");
  std::vector<int> glyphs;
  // A std::map runs by ascending key, which gives the sorted list that SubsetCharStrings demands.
  for (const auto& [glyph, number] : glyphs_) glyphs.push_back(glyph);
  cff->SubsetCharStrings(glyphs);
  if (forDocuments) return stream.Write(cff->ToBytes());

  Rewriter font(*face_);
  font.Add("CFF ", cff->ToBytes());
  // These can be copied because the glyphs have kept their numbers.
  font.Copy({"head", "name", "hhea", "hmtx", "maxp", "cmap", "post"});
  font.AddOs2(false);
  font.WriteTo(stream);
}

void FullFontSubsetter::WriteTo(Stream& stream) const {
  // A file with a single face is copied byte by byte; one from a collection is put together again
  // from its tables.
  if (!face_->fromCollection) return face_->fontFile->OpenRead()->CopyTo(stream);
  Rewriter font(*face_);
  for (const std::string& tag : font.Tags()) font.Copy({tag.c_str()});
  font.WriteTo(stream);
}

}  // namespace korvo::text
