/*
 * Turns the bytes of a GPOS table into lookups of typed subtables and answers kerning queries from
 * them. OpenTypePositioningTable::Read takes the lookup positions from ReadLists and sends each
 * through ReadSubtable, which picks a reader by type. They all share one LayoutReader, and with it
 * one position and one allowance of work. Whatever follows a header directly is therefore read
 * before the code jumps to a coverage, class or anchor table. Queries look only at the
 * PairAdjustment subtables.
 */
#include "extras/text/positioning_table.h"

#include <algorithm>
#include <bit>

#include "common/errors.h"

namespace korvo::text {
namespace {

// Lookup types of GPOS. A type without a name here, such as 3 for cursive attachment, ends up as
// an UnsupportedSubtable.
enum LookupType : uint16_t {
  kSingle = 1,
  kPair = 2,
  kMarkToBase = 4,
  kMarkToMark = 6,
  kContext = 7,
  kChainedContext = 8,
  kExtension = 9
};

// Fields stand in the order of the format's bits; those of device tables are passed over.
ValueRecord ReadValue(LayoutReader& reader, uint16_t format) {
  ValueRecord value;
  int16_t* const fields[] = {&value.xPlacement, &value.yPlacement, &value.xAdvance,
                             &value.yAdvance};
  // Format 0x0005 reads two fields, xPlacement for bit 0 and xAdvance for bit 2. Bits 4 to 7 must
  // be read although they are dropped, or the next record would start too early.
  for (int bit = 0; bit < 8; ++bit) {
    if (!(format >> bit & 1)) continue;
    const int16_t field = reader.ReadInt16();
    if (bit < 4) *fields[bit] = field;
  }
  return value;
}

// The bytes that ReadValue consumes, 4 for format 0x0005. Both must heed the same eight bits,
// since the checks before allocations rely on this size.
size_t ValueSize(uint16_t format) {
  return 2 * std::popcount(static_cast<unsigned>(format & 0xFF));
}

// The advance that counts: the first glyph's, where the pair has a value for it at all.
int16_t ReadPairAdvance(LayoutReader& reader, uint16_t firstFormat, uint16_t secondFormat) {
  // Both values are read, in this order, even where one of them is ignored, because the reader has
  // to end up behind the whole pair.
  const ValueRecord first = ReadValue(reader, firstFormat);
  const ValueRecord second = ReadValue(reader, secondFormat);
  return firstFormat != 0 ? first.xAdvance : second.xAdvance;
}

SingleAdjustment ReadSingle(LayoutReader& reader, size_t position, uint16_t format) {
  if (format != 1 && format != 2) ThrowUnsupportedFormat("single adjustment", format);
  const uint16_t coverage = reader.ReadUInt16(), valueFormat = reader.ReadUInt16();
  const size_t count = format == 1 ? 1 : reader.ReadUInt16();
  // Even with a value format of 0, where a value takes no bytes, the 16-bit count limits the
  // vector to 65,535 entries.
  reader.ExpectRecords(count, ValueSize(valueFormat));
  SingleAdjustment adjustment;
  for (size_t i = 0; i < count; ++i) {
    adjustment.values.push_back(ReadValue(reader, valueFormat));
  }
  // Comes last because it moves the reader away from the values. The offset counts from the start
  // of the subtable, as do the others in its header.
  adjustment.coverage = CoverageTable::Read(reader, position + coverage);
  return adjustment;
}

// Formats 1 to 3 all begin with x and y. What formats 2 and 3 add behind them is left unread, so
// callers must set the position anew.
AnchorTable ReadAnchor(LayoutReader& reader, size_t position) {
  reader.SetPosition(position);
  const uint16_t format = reader.ReadUInt16();
  if (format < 1 || format > 3) ThrowUnsupportedFormat("anchor", format);
  const int16_t x = reader.ReadInt16();
  return {x, reader.ReadInt16()};
}

MarkAttachment ReadMarks(LayoutReader& reader, size_t position) {
  // Behind the format stand the offsets of the mark and base coverages, the class count, and the
  // offsets of the mark and base arrays.
  const std::vector<uint16_t> header = reader.ReadUInt16Array(5);
  const size_t classCount = header[2], marks = position + header[3], bases = position + header[4];
  MarkAttachment attachment;
  attachment.marks = CoverageTable::Read(reader, position + header[0]);
  attachment.bases = CoverageTable::Read(reader, position + header[1]);
  reader.SetPosition(marks);
  // Each record is a class and an anchor offset that counts from the mark array. All are read at
  // once, since ReadAnchor moves the reader.
  const std::vector<uint16_t> records = reader.ReadUInt16Array(size_t{2} * reader.ReadUInt16());
  for (size_t i = 0; i < records.size(); i += 2) {
    attachment.markClasses.push_back(records[i]);
    attachment.markAnchors.push_back(ReadAnchor(reader, marks + records[i + 1]));
  }
  reader.SetPosition(bases);
  // The anchor of base b for class c lies at b * classCount + c: with 3 classes, base 2 and class
  // 1 give 7. An offset of 0 still adds an empty entry, which keeps this numbering intact.
  for (const uint16_t offset : reader.ReadUInt16Array(classCount * reader.ReadUInt16())) {
    auto& anchor = attachment.baseAnchors.emplace_back();
    if (offset != 0) anchor = ReadAnchor(reader, bases + offset);
  }
  return attachment;
}

PositioningSubtable ReadSubtable(LayoutReader& reader, size_t position, uint16_t type) {
  if (type == kExtension) {
    const auto [extendedType, extended] = ReadExtension(reader, position, kExtension);
    // The extended position becomes the base, so the offsets inside that subtable count from there
    // and not from the extension.
    return ReadSubtable(reader, extended, extendedType);
  }
  if (type == kContext || type == kChainedContext) {
    return ContextSubtable::Read(reader, position, type == kChainedContext);
  }
  // The readers below expect to start just behind the format and need the position only as the
  // base of offsets.
  reader.SetPosition(position);
  const uint16_t format = reader.ReadUInt16();
  if (type == kSingle) return ReadSingle(reader, position, format);
  if (type == kPair && (format == 1 || format == 2)) {
    return PairAdjustment::Read(reader, position, format);
  }
  if ((type == kMarkToBase || type == kMarkToMark) && format == 1) {
    return ReadMarks(reader, position);
  }
  return UnsupportedSubtable{type, format};
}

}  // namespace

PairAdjustment PairAdjustment::Read(LayoutReader& reader, size_t position, uint16_t format) {
  PairAdjustment table;
  const uint16_t coverage = reader.ReadUInt16();
  const uint16_t firstFormat = reader.ReadUInt16(), secondFormat = reader.ReadUInt16();
  const size_t valuesSize = ValueSize(firstFormat) + ValueSize(secondFormat);
  if (format == 1) {
    for (const uint16_t offset : reader.ReadCountedArray()) {
      reader.SetPosition(position + offset);
      const size_t count = reader.ReadUInt16();
      // A record is the second glyph and both values, 4 bytes for formats 0x0004 and 0. The check
      // precedes the allocation of the pairs.
      reader.ExpectRecords(count, 2 + valuesSize);
      std::vector<Pair>& pairs = table.pairSets_.emplace_back(count);
      for (Pair& pair : pairs) {
        pair.second = reader.ReadUInt16();
        pair.advance = ReadPairAdvance(reader, firstFormat, secondFormat);
      }
    }
  } else {
    const uint16_t firstClasses = reader.ReadUInt16(), secondClasses = reader.ReadUInt16();
    const size_t rows = reader.ReadUInt16();
    table.secondClassCount_ = reader.ReadUInt16();
    reader.ExpectRecords(rows * table.secondClassCount_, valuesSize);
    // Without values every advance would be 0, so no cells are kept. Otherwise a few bytes could
    // ask for 65,535 * 65,535 of them.
    table.advances_.resize(valuesSize == 0 ? 0 : rows * table.secondClassCount_);
    for (int16_t& advance : table.advances_) {
      advance = ReadPairAdvance(reader, firstFormat, secondFormat);
    }
    // An offset of 0 leaves the class table empty, which puts every glyph into class 0.
    if (firstClasses) table.firstClasses_ = ClassDefTable::Read(reader, position + firstClasses);
    if (secondClasses) table.secondClasses_ = ClassDefTable::Read(reader, position + secondClasses);
  }
  table.coverage_ = CoverageTable::Read(reader, position + coverage);
  return table;
}

int PairAdjustment::GetPairAdjustment(uint16_t first, uint16_t second) const {
  const int index = coverage_.GetCoverageIndex(first);
  if (index < 0) return 0;
  // Only format 1 fills the pair sets. An index beyond them there goes on to the class code and
  // gets 0, as secondClassCount_ is still 0.
  if (static_cast<size_t>(index) < pairSets_.size()) {
    const auto& pairs = pairSets_[index];
    const auto pair = std::ranges::find(pairs, second, &Pair::second);
    return pair == pairs.end() ? 0 : pair->advance;
  }
  // Glyphs without a class are class 0.
  const size_t row = std::max(0, firstClasses_.GetClass(first));
  const size_t column = std::max(0, secondClasses_.GetClass(second));
  // Without this check a column too large would hit a later row: row 1, column 5 of 4 is cell 9,
  // which belongs to row 2, column 1.
  if (column >= secondClassCount_) return 0;
  const size_t cell = row * secondClassCount_ + column;
  return cell < advances_.size() ? advances_[cell] : 0;
}

OpenTypePositioningTable OpenTypePositioningTable::Read(std::span<const uint8_t> table) {
  OpenTypePositioningTable result;
  LayoutReader reader(table);
  try {
    for (const LookupHeader& header : result.ReadLists(reader)) {
      PositioningLookup lookup{header.flag, header.markFilteringSet, {}};
      for (const size_t position : header.positions) {
        lookup.subtables.push_back(ReadSubtable(reader, position, header.type));
      }
      // A lookup is added only when all its subtables are read, so one that throws takes the
      // earlier subtables of its lookup with it.
      result.lookups_.push_back(std::move(lookup));
    }
  } catch (const Exception&) {
    // A font without some of its kerning still draws text.
  }
  return result;
}

int OpenTypePositioningTable::GetPairAdjustment(uint16_t first, uint16_t second) const {
  for (const PositioningLookup& lookup : lookups_) {
    for (const PositioningSubtable& subtable : lookup.subtables) {
      const auto* pairs = std::get_if<PairAdjustment>(&subtable);
      if (!pairs) continue;
      if (const int adjustment = pairs->GetPairAdjustment(first, second)) return adjustment;
    }
  }
  return 0;
}

}  // namespace korvo::text
