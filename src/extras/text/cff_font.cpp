/*
 * Takes a CFF table apart and puts it together again, so that outlines can be dropped in between.
 * Read() picks the subclass by the top dictionary, keeps most parts as raw bytes or indexes, and
 * parses only the dictionaries that hold offsets. ToBytes() works with placeholders:
 * PrepareTopDict() gives the top dictionary its final length, WriteBody() lays out the rest and
 * enters the real offsets, and only then is the dictionary written.
 */
#include "extras/text/cff_font.h"

#include <algorithm>
#include <string>

#include "common/binary_reader.h"
#include "common/errors.h"

namespace korvo::text {
namespace {

constexpr int32_t kMaxDictBytes = 65535;
// One byte per glyph or range selects the font dictionary, so no more than 256 can be named.
constexpr int kMaxFontDicts = 256;

[[noreturn]] void Fail(const std::string& what) {
  throw InvalidOperationException("The font's CFF table " + what + ".");
}

size_t RequireOffset(const CffDict& dict, int op, size_t operand = 0) {
  const int32_t offset = dict.GetInteger(op, operand);
  // GetInteger() gives 0 for an absent operator, and 0 is no valid place either, as the header
  // stands there.
  if (offset <= 0) Fail("lacks the offset of the operator " + std::to_string(op));
  return static_cast<size_t>(offset);
}

BigEndianBinaryReader ReaderAt(std::span<const uint8_t> table, size_t offset) {
  BigEndianBinaryReader reader(table);
  reader.SetPosition(offset);
  return reader;
}

std::vector<uint8_t> CopyBytes(std::span<const uint8_t> table, size_t offset, size_t count) {
  const auto bytes = ReaderAt(table, offset).ReadBytes(count);
  return {bytes.begin(), bytes.end()};
}

void Append(std::vector<uint8_t>& out, const std::vector<uint8_t>& bytes) {
  out.insert(out.end(), bytes.begin(), bytes.end());
}

CffPrivate ReadPrivate(std::span<const uint8_t> table, const CffDict& owner) {
  const int32_t size = owner.GetInteger(kCffPrivate);
  const size_t offset = RequireOffset(owner, kCffPrivate, 1);
  if (size < 0 || size > kMaxDictBytes) {
    Fail("has a private dictionary of " + std::to_string(size) + " bytes");
  }
  CffPrivate result;
  result.dict = CffDictCodec::Parse(CopyBytes(table, offset, size));
  const int32_t subrs = result.dict.GetInteger(kCffSubrs);
  if (subrs < 0) Fail("has subroutines before their dictionary");
  if (subrs > 0) {
    // Subroutines are located from the start of their private dictionary, not from that of the
    // table.
    BigEndianBinaryReader reader = ReaderAt(table, offset + subrs);
    result.subrs = CffIndex::Read(reader);
  } else {
    // An explicit 0 goes, so that the operator is present only where there are subroutines to
    // write.
    result.dict.Remove(kCffSubrs);
  }
  return result;
}

// The subroutines follow their dictionary at once.
void WritePrivate(std::vector<uint8_t>& out, CffPrivate& data) {
  if (data.subrs) {
    // The placeholder is as long as the real value. If the other entries take 20 bytes, this one
    // adds 5 + 1, so the length is 26 both times and the subroutines begin at 26.
    data.dict.Set(kCffSubrs, {0});
    const size_t length = CffDictCodec::Encode(data.dict).size();
    data.dict.Set(kCffSubrs, {static_cast<int32_t>(length)});
  }
  Append(out, CffDictCodec::Encode(data.dict));
  if (data.subrs) data.subrs->Write(out);
}

// Size and offset, as the owner of a private dictionary names it.
std::vector<CffOperand> PrivateOperands(const CffPrivate& data, uint32_t offset) {
  // Only the length is wanted. It matches what WritePrivate() has appended as long as the
  // dictionary is not changed in between.
  const size_t length = CffDictCodec::Encode(data.dict).size();
  return {static_cast<int32_t>(length), static_cast<int32_t>(offset)};
}

// Codes or ranges, then supplements, where the format's highest bit is set.
std::vector<uint8_t> ReadEncoding(std::span<const uint8_t> table, size_t offset) {
  BigEndianBinaryReader reader = ReaderAt(table, offset);
  const int format = reader.ReadByte(), kind = format & 0x7F;
  if (kind > 1) Fail("has an encoding of the unknown format " + std::to_string(kind));
  // Format byte and count, then one byte per code or two per range: 10 codes take 2 + 10 = 12
  // bytes, 4 ranges 2 + 4 * 2 = 10.
  size_t length = 2 + size_t{reader.ReadByte()} * (kind + 1);
  // A count and three bytes for each supplement: two of them add 1 + 6 = 7.
  if (format & 0x80) length += 1 + 3 * size_t{ReaderAt(table, offset + length).ReadByte()};
  return CopyBytes(table, offset, length);
}

}  // namespace

std::unique_ptr<CffFont> CffFont::Read(std::span<const uint8_t> table) {
  BigEndianBinaryReader reader(table);
  reader.ReadUInt16();  // version
  const size_t headerSize = reader.ReadByte();
  // The header states its own length, so it may be longer than the fields known here.
  reader.SetPosition(headerSize);
  // The four indexes follow each other without offsets of their own. Each read starts where the
  // last one ended, so their order must stay.
  const CffIndex names = CffIndex::Read(reader), topDicts = CffIndex::Read(reader);
  if (names.Count() != 1 || topDicts.Count() != 1) Fail("holds more or less than one font");
  if (topDicts.GetItem(0).size() > kMaxDictBytes) Fail("has too large a dictionary");
  const CffDict topDict = CffDictCodec::Parse(topDicts.GetItem(0));
  CffIndex strings = CffIndex::Read(reader), globalSubrs = CffIndex::Read(reader);

  std::unique_ptr<CffFont> font;
  // The constructors get the table and the dictionary as arguments because the members of the base
  // are filled in only after them.
  if (topDict.Has(kCffRos)) {
    font = std::make_unique<CffCidFont>(table, topDict);
  } else {
    font = std::make_unique<CffNameKeyedFont>(table, topDict);
  }
  font->topDict_ = topDict;
  font->header_ = CopyBytes(table, 0, headerSize);
  font->names_ = names;
  font->strings_ = std::move(strings);
  font->globalSubrs_ = std::move(globalSubrs);
  BigEndianBinaryReader glyphs = ReaderAt(table, RequireOffset(topDict, kCffCharStrings));
  font->charStrings_ = CffIndex::Read(glyphs);
  constexpr int kPredefinedCharsets = 3;
  const int32_t charset = topDict.GetInteger(kCffCharset);
  // Values below 3 are numbers of predefined charsets and not offsets. For these charset_ is not
  // filled here.
  if (charset >= kPredefinedCharsets) font->ReadCharset(table, charset);
  return font;
}

void CffFont::ReadCharset(std::span<const uint8_t> table, size_t offset) {
  BigEndianBinaryReader reader = ReaderAt(table, offset);
  const int format = reader.ReadByte();
  if (format > 2) Fail("has a charset of the unknown format " + std::to_string(format));
  const auto glyphs = static_cast<size_t>(GlyphCount());
  // The table leaves out glyph 0, whose entry is 0, so the loop starts with glyph 1.
  charset_ = {0};
  while (charset_.size() < glyphs) {
    const uint16_t first = reader.ReadUInt16();
    // The number of glyphs that follow the first in its range: 34 with 2 more stands for 34, 35,
    // 36. Format 0 lists single glyphs.
    const size_t more = format == 0 ? 0 : format == 1 ? reader.ReadByte() : reader.ReadUInt16();
    for (size_t i = 0; i <= more; ++i) charset_.push_back(static_cast<uint16_t>(first + i));
  }
  // Kept as it was read, for WriteCharset(); the position of the reader tells its length.
  charsetBytes_ = CopyBytes(table, offset, reader.Position() - offset);
}

void CffFont::SubsetCharStrings(std::span<const int> glyphs) {
  constexpr uint8_t kEndChar = 14;
  std::vector<std::vector<uint8_t>> kept;
  for (int glyph = 0; glyph < GlyphCount(); ++glyph) {
    const auto outline = charStrings_.GetItem(glyph);
    // `glyphs` must be sorted in ascending order. What is not in it keeps its number and gets an
    // empty outline of one byte, so charset, encoding and font dictionary selection still fit.
    if (std::ranges::binary_search(glyphs, glyph)) {
      kept.emplace_back(outline.begin(), outline.end());
    } else {
      kept.push_back({kEndChar});
    }
  }
  charStrings_ = CffIndex(kept);
}

uint32_t CffFont::WriteCharset(std::vector<uint8_t>& out, uint32_t start) {
  // Returns the position behind the charset, which is `start` itself if nothing is written.
  if (charsetBytes_.empty()) return start;  // a predefined one keeps its number
  topDict_.Set(kCffCharset, {static_cast<int32_t>(start)});
  Append(out, charsetBytes_);
  return start + static_cast<uint32_t>(charsetBytes_.size());
}

// Offsets have a fixed length, so the dictionary is as long before they are known as after.
std::vector<uint8_t> CffFont::ToBytes() {
  // Must come before the size is taken, since it adds or removes operators.
  PrepareTopDict();
  const auto topDicts = [this] { return CffIndex({CffDictCodec::Encode(topDict_)}); };
  const size_t start =
      header_.size() + names_.Size() + topDicts().Size() + strings_.Size() + globalSubrs_.Size();
  // Has to run before the top dictionary is written below, as it enters the offsets there.
  const std::vector<uint8_t> body = WriteBody(static_cast<uint32_t>(start));
  std::vector<uint8_t> out = header_;
  names_.Write(out);
  topDicts().Write(out);
  strings_.Write(out);
  globalSubrs_.Write(out);
  Append(out, body);
  return out;
}

CffNameKeyedFont::CffNameKeyedFont(std::span<const uint8_t> table, const CffDict& topDict)
    : private_(ReadPrivate(table, topDict)) {
  const int32_t encoding = topDict.GetInteger(kCffEncoding);
  if (encoding < 0) Fail("has an encoding before its start");
  // 0 and 1 name predefined encodings. encoding_ stays empty then, and WriteBody() goes by that.
  if (encoding <= 1) {
    predefinedEncoding_ = encoding;
  } else {
    encoding_ = ReadEncoding(table, encoding);
  }
}

void CffNameKeyedFont::PrepareTopDict() {
  // Adds the operators even where the font had none, with as many operands as they get later: 5 +
  // 1 bytes for the encoding, 5 + 5 + 1 for the private dictionary.
  topDict_.Set(kCffEncoding, {0});
  topDict_.Set(kCffPrivate, {0, 0});
}

std::vector<uint8_t> CffNameKeyedFont::WriteBody(uint32_t start) {
  std::vector<uint8_t> out = encoding_;
  // The encoding opens the body, so its offset is `start`; a predefined one is named by its
  // number.
  topDict_.Set(kCffEncoding,
               {encoding_.empty() ? predefinedEncoding_ : static_cast<int32_t>(start)});
  WriteCharset(out, start + static_cast<uint32_t>(out.size()));
  topDict_.Set(kCffCharStrings, {static_cast<int32_t>(start + out.size())});
  charStrings_.Write(out);
  // Remembered before WritePrivate() makes `out` longer.
  const auto offset = static_cast<uint32_t>(start + out.size());
  WritePrivate(out, private_);
  topDict_.Set(kCffPrivate, PrivateOperands(private_, offset));
  return out;
}

CffCidFont::CffCidFont(std::span<const uint8_t> table, const CffDict& topDict) {
  const size_t select = RequireOffset(topDict, kCffFdSelect);
  BigEndianBinaryReader glyphs = ReaderAt(table, RequireOffset(topDict, kCffCharStrings));
  BigEndianBinaryReader reader = ReaderAt(table, select);
  const int format = reader.ReadByte();
  if (format != 0 && format != 3) {
    Fail("assigns dictionaries in the unknown format " + std::to_string(format));
  }
  const size_t length =
      format == 0 ? 1 + size_t{glyphs.ReadUInt16()} : 5 + 3 * size_t{reader.ReadUInt16()};
  fdSelect_ = CopyBytes(table, select, length);

  BigEndianBinaryReader array = ReaderAt(table, RequireOffset(topDict, kCffFdArray));
  const CffIndex dicts = CffIndex::Read(array);
  if (dicts.Count() > kMaxFontDicts) {
    Fail("has " + std::to_string(dicts.Count()) + " font dictionaries");
  }
  for (int i = 0; i < dicts.Count(); ++i) {
    if (dicts.GetItem(i).size() > kMaxDictBytes) Fail("has too large a dictionary");
    CffDict dict = CffDictCodec::Parse(dicts.GetItem(i));
    CffPrivate privateDict = ReadPrivate(table, dict);
    // WriteBody() would not update these offsets, and they would point to the wrong place in the
    // new table.
    dict.Remove(kCffCharset);
    dict.Remove(kCffEncoding);
    fontDicts_.push_back({std::move(dict), std::move(privateDict)});
  }
}

void CffCidFont::PrepareTopDict() {
  // Nothing is written for these two in a font of this kind, so offsets left over from reading
  // would lead astray.
  topDict_.Remove(kCffEncoding);
  topDict_.Remove(kCffPrivate);
}

std::vector<uint8_t> CffCidFont::WriteBody(uint32_t start) {
  std::vector<uint8_t> out;
  // The font dictionary selection begins where the charset ends, which is what WriteCharset()
  // returns.
  topDict_.Set(kCffFdSelect, {static_cast<int32_t>(WriteCharset(out, start))});
  Append(out, fdSelect_);
  topDict_.Set(kCffCharStrings, {static_cast<int32_t>(start + out.size())});
  charStrings_.Write(out);
  topDict_.Set(kCffFdArray, {static_cast<int32_t>(start + out.size())});

  // The font dictionaries name the private ones, which stand behind all of them.
  const auto encode = [this] {
    std::vector<std::vector<uint8_t>> items;
    for (const FontDict& font : fontDicts_) items.push_back(CffDictCodec::Encode(font.dict));
    return CffIndex(items);
  };
  // Gives each entry its final length, so that the size measured below still holds for the index
  // written at the end.
  for (FontDict& font : fontDicts_) font.dict.Set(kCffPrivate, {0, 0});
  std::vector<uint8_t> privates;
  // With a start of 1000, 500 bytes so far and an index of 60, the first private dictionary begins
  // at 1560. If it takes 40 bytes with its subroutines, the second begins at 1600.
  const size_t privateStart = start + out.size() + encode().Size();
  for (FontDict& font : fontDicts_) {
    const auto offset = static_cast<uint32_t>(privateStart + privates.size());
    WritePrivate(privates, font.privateDict);
    font.dict.Set(kCffPrivate, PrivateOperands(font.privateDict, offset));
  }
  // Encoded anew, now with the real sizes and offsets in place of the zeros.
  encode().Write(out);
  Append(out, privates);
  return out;
}

}  // namespace korvo::text
