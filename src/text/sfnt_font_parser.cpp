/*
 * Reads font files through a directory of tables, either for a short record of each face or for
 * one complete face. SfntTableDirectory reads the start of the file and finds the faces;
 * SelectFace must then choose one before tables can be found. DescribeFace and BuildFace take
 * their common part from BasicTables, so style and names agree between a scan and a loaded face.
 * Broken input ends in an exception, while a file that is no font simply has no faces.
 */
#include "text/sfnt_font_parser.h"

#include <algorithm>
#include <string>

#include "common/errors.h"
#include "common/limits.h"
#include "common/string_compare.h"

namespace korvo::text {
namespace {

// The first character lands in the highest byte: "OTTO" gives 0x4F54544F. Exactly four characters
// are read, so a shorter tag must be filled up with spaces.
constexpr uint32_t TagOf(const char* tag) {
  uint32_t value = 0;
  for (int i = 0; i < 4; ++i) value = value << 8 | static_cast<uint8_t>(tag[i]);
  return value;
}

// One read takes any table directory and the header of any collection. Fonts have some 20 tables.
constexpr size_t kHeaderBytes = 12, kMaxTables = 256;
// 12 + 16 * 256 = 4108 bytes, which also hold the header and offsets of up to 1024 faces of a
// collection.
constexpr size_t kDirectoryBytes = kHeaderBytes + 16 * kMaxTables;
static_assert(kDirectoryBytes >= kHeaderBytes + 4 * limits::kMaxCollectionFaces);

bool IsFontVersion(uint32_t version) { return version == 0x00010000 || version == TagOf("OTTO"); }

// The tables that both the description of a face and the face itself are made from.
struct BasicTables {
  // Members are read in the order of their declaration, so a face that lacks several of these
  // tables is reported for the first: head, name, then OS/2.
  HeadTable head;
  FontNameStore names;
  Os2Table os2;

  explicit BasicTables(SfntTableDirectory& directory)
      : head(HeadTable::Read(Reader(directory.ReadTableBytes("head", 54)))),
        // 65,535 records and as many bytes of strings behind them.
        names(FontNameStore::Read(Reader(directory.ReadTableBytes("name", size_t{1} << 20)))),
        os2(Os2Table::Read(Reader(directory.ReadTableBytes("OS/2", 100)))) {}

  // The bits of the tables, and what the style's name tells besides.
  int ComputeStyle() const {
    // The bits of head count only where OS/2 has none set. The name below can add bold or italic
    // but never takes a bit away.
    int style = os2.fsSelection != 0 ? os2.StyleFromSelection() : head.StyleFromMacStyle();
    const Text name = StringCompare::FoldCase(names.GetRequiredName(NameId::Subfamily));
    if (name.find(u"BOLD") != Text::npos) style |= kBold;
    if (name.find(u"ITALIC") != Text::npos) style |= kItalic;
    return style;
  }

 private:
  // The bytes handed in are temporaries that end with the initializer they stand in, so the reader
  // must not be kept any longer.
  static BigEndianBinaryReader Reader(const std::vector<uint8_t>& bytes) {
    return BigEndianBinaryReader(bytes);
  }
};

std::vector<Text> SortedNames(const FontNameStore& names, NameId id) {
  std::vector<Text> sorted = names.GetAllNames(id);
  std::stable_sort(sorted.begin(), sorted.end(), IgnoreCaseStringComparer());
  // Equal names have to be neighbours for this. As the sort is stable, the spelling that came
  // first in the font is the one that stays.
  sorted.erase(std::unique(sorted.begin(), sorted.end(), StringCompare::EqualsIgnoreCase),
               sorted.end());
  return sorted;
}

LineMetrics ComputeTypoMetrics(const Os2Table& os2) {
  // The descender is negative below the baseline, the descent positive: 800, -200 and a gap of 90
  // give 800, 200 and a line height of 1090.
  return {os2.sTypoAscender, -os2.sTypoDescender,
          os2.sTypoAscender - os2.sTypoDescender + os2.sTypoLineGap};
}

// The line gap counts only as far as the Windows ascent and descent do not cover it already.
LineMetrics ComputeWinMetrics(const Os2Table& os2, const HheaTable& hhea, bool hasCff) {
  const int height = os2.usWinAscent + os2.usWinDescent;
  // With hhea at 900, -210 and a gap of 30, a Windows height of 1110 leaves a gap of 30 and a line
  // of 1140. A Windows height of 1200 would leave -60, which counts as 0.
  const int gap = hasCff ? 0 : hhea.lineGap + hhea.ascender - hhea.descender - height;
  return {os2.usWinAscent, os2.usWinDescent, height + std::max(gap, 0)};
}

std::vector<CodePointAlternates> MakeAlternatesList(const FontFace& face) {
  std::vector<CodePointAlternates> list = {Windows1252Alternates};
  // Where codes are Unicode, the bytes of Hebrew letters are those of accented Latin ones.
  if (face.isSymbolFont) {
    list.insert(list.end(), {Windows1255Alternates, SymbolFontAlternates});
  }
  list.push_back(SpaceAlternates);
  list.push_back(UnixGlyphAlternates);
  return list;
}

std::unique_ptr<const CharToGlyphMap> BuildGlyphMap(SfntTableDirectory& directory,
                                                    const HheaTable& hhea, FontFace& face) {
  const auto read = [&](const char* tag) { return directory.ReadTableBytes(tag); };
  const int numGlyphs = MaxpTable::Read(BigEndianBinaryReader(read("maxp"))).numGlyphs;
  // Checked before hmtx is read, as the count of widths decides how that table is divided. As many
  // widths as glyphs are allowed.
  if (hhea.longMetricCount > numGlyphs) {
    throw InvalidOperationException("The font has " + std::to_string(hhea.longMetricCount) +
                                    " widths for " + std::to_string(numGlyphs) + " glyphs.");
  }
  HmtxTable hmtx = HmtxTable::Read(read("hmtx"), hhea.longMetricCount, numGlyphs);
  std::optional<VmtxTable> vmtx;
  // Vertical metrics are optional, but vmtx can't be read without the count in vhea. A vmtx alone
  // is ignored.
  if (directory.HasTable("vhea")) {
    const VheaTable vhea = VheaTable::Read(BigEndianBinaryReader(read("vhea")));
    if (directory.HasTable("vmtx")) {
      vmtx = VmtxTable::Read(read("vmtx"), vhea.longMetricCount, numGlyphs);
    }
  }
  const CmapTable cmap = CmapTable::Read(BigEndianBinaryReader(read("cmap")));
  // Adds to what OS/2 said and must come before MakeAlternatesList, which chooses by this flag.
  face.isSymbolFont |= cmap.IsSymbolEncoded();
  return std::make_unique<const CharToGlyphMap>(cmap, std::move(hmtx), std::move(vmtx),
                                                MakeAlternatesList(face));
}

std::shared_ptr<FontFace> BuildFace(SfntTableDirectory& directory) {
  const BasicTables tables(directory);
  const Os2Table& os2 = tables.os2;
  const HheaTable hhea = HheaTable::Read(BigEndianBinaryReader(directory.ReadTableBytes("hhea")));
  const std::vector<uint8_t> post = directory.ReadTableBytes("post", 32);
  BigEndianBinaryReader postReader(post);
  PostTable::Read(postReader);  // a face without a valid one is refused

  auto face = std::make_shared<FontFace>();
  face->style = tables.ComputeStyle();
  face->SetNames(tables.names);
  face->hasCffOutlines = directory.HasTable("CFF ");
  face->unitsPerEm = tables.head.unitsPerEm;
  face->typoLineMetrics = ComputeTypoMetrics(os2);
  face->winLineMetrics = ComputeWinMetrics(os2, hhea, face->hasCffOutlines);
  // Bit 7 of fsSelection asks for the typographic metrics. Faces with CFF outlines use the Windows
  // metrics in spite of it.
  const bool useTypoMetrics = (os2.fsSelection & 0x80) != 0 && !face->hasCffOutlines;
  face->lineMetrics = useTypoMetrics ? face->typoLineMetrics : face->winLineMetrics;
  // Bits 52 to 56, 58, 59 and 61: blocks of Chinese, Japanese and Korean.
  face->isEastAsian = (os2.unicodeRange.words[1] & 0x2DF00000) != 0;
  // Needs lineMetrics and unitsPerEm set above. An ascent of 880 and a descent of 300 at 1000
  // units per em give a leading of 180.
  if (face->isEastAsian) {
    face->eastAsianLeading =
        face->lineMetrics.ascent + face->lineMetrics.descent - face->unitsPerEm;
  }
  face->strikeoutSize = os2.yStrikeoutSize;
  face->strikeoutPosition = os2.yStrikeoutPosition;
  face->averageCharWidth = os2.xAvgCharWidth;
  face->unicodeRanges = os2.unicodeRange;
  face->weightAtMost600 = os2.usWeightClass <= 600;
  // Must stay ahead of BuildGlyphMap, which reads the flag and may set it. Assigned afterwards, it
  // would wipe out what cmap told.
  face->isSymbolFont = (os2.codePageRange.range1 & CodePageRange::SymbolBit) != 0;
  face->glyphMap = BuildGlyphMap(directory, hhea, *face);
  return face;
}

FontFaceRecord DescribeFace(SfntTableDirectory& directory) {
  const BasicTables tables(directory);
  FontFaceRecord record;
  record.style = tables.ComputeStyle();
  // A face without a family name is still described; the name just stays empty.
  if (const Text* name = tables.names.GetName(NameId::Family)) record.familyName = *name;
  record.familyNames = SortedNames(tables.names, NameId::Family);
  record.fullNames = SortedNames(tables.names, NameId::FullName);
  record.unicodeRanges = tables.os2.unicodeRange;
  record.hasCffOutlines = directory.HasTable("CFF ");
  return record;
}

}  // namespace

SfntTableDirectory::SfntTableDirectory(Stream& stream) : stream_(stream) {
  start_ = ReadBytes(0, kDirectoryBytes);
  // Too short for any header: there are no faces, and this is not an error.
  if (start_.size() < kHeaderBytes) return;
  BigEndianBinaryReader reader(start_);
  // The second number is a version only behind "ttcf". In a single font other fields stand there,
  // so it is ignored.
  const uint32_t tag = reader.ReadUInt32(), version = reader.ReadUInt32();
  // A single font is treated as one face whose directory starts at 0.
  if (IsFontVersion(tag)) faceOffsets_ = {0};
  if (tag != TagOf("ttcf") || (version != 0x00010000 && version != 0x00020000)) return;
  isCollection_ = true;
  const uint32_t count = reader.ReadUInt32();
  // Refused before the loop, so the offsets asked for never reach beyond what one read of the
  // start can hold.
  if (count > limits::kMaxCollectionFaces) {
    throw InvalidOperationException("The font collection has " + std::to_string(count) +
                                    " faces, more than " +
                                    std::to_string(limits::kMaxCollectionFaces) + ".");
  }
  for (uint32_t i = 0; i < count; ++i) faceOffsets_.push_back(reader.ReadUInt32());
}

std::vector<std::string> SfntTableDirectory::Tags() const {
  std::vector<std::string> tags;
  for (const Record& record : records_) {
    std::string& tag = tags.emplace_back();
    // Undoes TagOf, from the highest byte to the lowest.
    for (int shift = 24; shift >= 0; shift -= 8) tag += static_cast<char>(record.tag >> shift);
  }
  return tags;
}

void SfntTableDirectory::SelectFace(int index) {
  if (index < 0 || index >= FaceCount()) {
    throw InvalidOperationException("The font file has " + std::to_string(FaceCount()) +
                                    " faces, none with the index " + std::to_string(index) + ".");
  }
  const uint32_t offset = faceOffsets_[static_cast<size_t>(index)];
  // Must outlive the reader below. The directory at offset 0 is already in start_ and is not read
  // again.
  const std::vector<uint8_t> other =
      offset == 0 ? std::vector<uint8_t>() : ReadBytes(offset, kDirectoryBytes);
  BigEndianBinaryReader reader(offset == 0 ? start_ : other);
  version_ = reader.ReadUInt32();
  const size_t count = reader.ReadUInt16();
  if (!IsFontVersion(version_) || count == 0 || count > kMaxTables) {
    throw InvalidOperationException("No TrueType or OpenType font starts at the offset " +
                                    std::to_string(offset) + " of the file.");
  }
  // Skips the rest of the header: version and count took 6 of its 12 bytes.
  reader.SetPosition(kHeaderBytes);
  records_.resize(count);
  for (Record& record : records_) {
    record.tag = reader.ReadUInt32();
    reader.ReadUInt32();  // check sum
    // Counted from the start of the file, not of this directory, so faces of a collection can
    // share a table.
    record.offset = reader.ReadUInt32();
    record.length = reader.ReadUInt32();
  }
  const auto before = [](const Record& a, const Record& b) { return a.tag < b.tag; };
  const auto same = [](const Record& a, const Record& b) { return a.tag == b.tag; };
  // Find searches by halves and depends on this order. It also brings equal tags together for the
  // check below.
  std::sort(records_.begin(), records_.end(), before);
  if (std::adjacent_find(records_.begin(), records_.end(), same) != records_.end()) {
    throw ArgumentException("The font has two tables of one name.");
  }
}

std::vector<uint8_t> SfntTableDirectory::ReadBytes(int64_t offset, size_t count) {
  // Most fonts have the small tables right behind the directory.
  const size_t end = static_cast<size_t>(offset) + count;
  // While the constructor fills start_, it is still empty, so that first call goes on to the
  // stream.
  if (end <= start_.size()) return {start_.begin() + offset, start_.begin() + offset + count};
  std::vector<uint8_t> bytes(count);
  stream_.SetPosition(offset);
  // Fewer bytes are left where the file ends early. The constructor and ReadTableBytes compare the
  // size with what they need.
  bytes.resize(stream_.ReadFully(bytes));
  return bytes;
}

// Null where the face lacks the table. Before a face is selected there are no records, so nothing
// is found.
const SfntTableDirectory::Record* SfntTableDirectory::Find(const char* tag) const {
  const auto found =
      std::lower_bound(records_.begin(), records_.end(), TagOf(tag),
                       [](const Record& record, uint32_t value) { return record.tag < value; });
  return found != records_.end() && found->tag == TagOf(tag) ? &*found : nullptr;
}

std::vector<uint8_t> SfntTableDirectory::ReadTableBytes(const char* tag, size_t most) {
  const Record* record = Find(tag);
  if (!record) {
    throw InvalidOperationException("The font has no table '" + std::string(tag) + "'.");
  }
  const size_t count = std::min<size_t>(record->length, most);
  std::vector<uint8_t> bytes;
  // A short table shows by reading it that it lies in the file; asking for the length takes longer.
  const bool isShort = record->length <= std::min<size_t>(most, 0x10000);
  // Added in 64 bits, as an offset and a length of 32 bits each could wrap around.
  if (isShort || int64_t{record->offset} + record->length <= stream_.Length()) {
    // A table above the limit leaves `bytes` empty and so ends in the same exception as one
    // outside the file.
    if (record->length <= kMaxTableBytes) bytes = ReadBytes(record->offset, count);
  }
  if (bytes.size() < count) {
    throw InvalidOperationException("The font's table '" + std::string(tag) + "' of " +
                                    std::to_string(record->length) + " bytes from " +
                                    std::to_string(record->offset) + " on is not in the file.");
  }
  return bytes;
}

void SfntFontParser::DescribeFaces(std::vector<FontFaceRecord>& records,
                                   const std::shared_ptr<const FontFile>& file, int priority) {
  const std::unique_ptr<Stream> stream = file->OpenRead();
  SfntTableDirectory directory(*stream);
  size_t names = 0;
  for (int i = 0; i < directory.FaceCount(); ++i) {
    directory.SelectFace(i);
    FontFaceRecord record = DescribeFace(directory);
    // Counted over all faces together, so a collection can't get round the limit by spreading its
    // names. Records added before a throw stay in the caller's list.
    names += record.familyNames.size() + record.fullNames.size();
    if (names > limits::kMaxNamesOfFile) {
      throw InvalidOperationException("The faces of a font file have more than " +
                                      std::to_string(limits::kMaxNamesOfFile) + " names.");
    }
    record.file = file;
    record.faceIndex = i;
    record.priority = priority;
    record.fromCollection = directory.IsCollection();
    records.push_back(std::move(record));
  }
}

std::shared_ptr<const FontFace> SfntFontParser::LoadFace(
    const std::shared_ptr<const FontFile>& file, int faceIndex) {
  // The directory keeps a reference to the stream, so the stream is declared first and destroyed
  // last.
  const std::unique_ptr<Stream> stream = file->OpenRead();
  SfntTableDirectory directory(*stream);
  // Throws for a file that is no font as well, since no index is valid among zero faces.
  directory.SelectFace(faceIndex);
  std::shared_ptr<FontFace> face = BuildFace(directory);
  // The face can be changed until it is returned; callers get it as const.
  face->fromCollection = directory.IsCollection();
  face->fontFile = file;
  face->faceIndex = faceIndex;
  return face;
}

}  // namespace korvo::text
