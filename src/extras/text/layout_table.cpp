/*
 * Parses the parts that OpenType's layout tables have in common: scripts, features, lookup
 * headers, coverage, classes and context rules. Offsets in the font count from the start of the
 * structure that holds them, so the functions pass such a start along and add to it. The reader
 * has a single position, so a function reads all its own offsets before it follows one of them.
 * LayoutReader also keeps two budgets, of records and of bytes, which the reads here draw on.
 */
#include "extras/text/layout_table.h"

#include <algorithm>
#include <string>

#include "common/errors.h"

namespace korvo::text {

void ThrowUnsupportedFormat(const char* what, int format) {
  throw NotSupportedException("The font has a " + std::string(what) + " of the unknown format " +
                              std::to_string(format) + ".");
}

// Offsets may lead to the same data again and again, so a small table could unfold into a huge
// one. Checking each against the size of the table would not notice; the running totals do. Both
// are tested before either is lowered.
void LayoutReader::Charge(size_t records, size_t bytes) {
  if (records > recordsLeft_ || bytes > bytesLeft_) {
    throw InvalidOperationException("The font's layout tables refer to the same data too often.");
  }
  recordsLeft_ -= records;
  bytesLeft_ -= bytes;
}

void LayoutReader::SetPosition(size_t position) {
  // A jump costs a record, so that tables with next to nothing in them use up the budget as well.
  Charge(1, 0);
  reader_.SetPosition(position);
}

uint16_t LayoutReader::ReadUInt16() {
  Charge(0, 2);
  return reader_.ReadUInt16();
}

uint32_t LayoutReader::ReadUInt32() {
  Charge(0, 4);
  return reader_.ReadUInt32();
}

std::vector<uint16_t> LayoutReader::ReadUInt16Array(size_t count) {
  // Charged before the array is read, so a count beyond the budget throws first.
  Charge(count, 2 * count);
  return reader_.ReadUInt16Array(count);
}

void LayoutReader::ExpectRecords(size_t count, size_t size) {
  // Divides instead of multiplying, so a large count cannot overflow: with 20 bytes left and
  // records of 6, 3 pass and 4 throw. The bytes are charged later, as the fields are read.
  if (size > 0 && count > reader_.Remaining() / size) {
    throw IOException("The font's layout table ends before its " + std::to_string(count) +
                      " records.");
  }
  Charge(count, 0);
}

CoverageTable CoverageTable::Read(LayoutReader& reader, size_t position) {
  reader.SetPosition(position);
  CoverageTable table;
  const uint16_t format = reader.ReadUInt16();
  if (format == 1) {
    uint16_t index = 0;
    for (const uint16_t glyph : reader.ReadCountedArray()) {
      // Joins neighbours into one range: glyphs 5, 6, 7 and 10 become 5 to 7 from index 0, and 10
      // from index 3. The sum is an int, so a range that ends at 65535 does not wrap round to
      // glyph 0.
      if (!table.ranges_.empty() && table.ranges_.back().end + 1 == glyph) {
        ++table.ranges_.back().end;
      } else {
        table.ranges_.push_back({glyph, glyph, index});
      }
      ++index;
    }
    return table;
  }
  if (format != 2) ThrowUnsupportedFormat("coverage table", format);
  // Three fields for each range: first glyph, last glyph and the coverage index of the first.
  const std::vector<uint16_t> fields = reader.ReadUInt16Array(size_t{3} * reader.ReadUInt16());
  for (size_t i = 0; i < fields.size(); i += 3) {
    table.ranges_.push_back({fields[i], fields[i + 1], fields[i + 2]});
  }
  return table;
}

std::vector<CoverageTable> CoverageTable::ReadArray(LayoutReader& reader, size_t base,
                                                    const std::vector<uint16_t>& offsets) {
  std::vector<CoverageTable> tables;
  for (const uint16_t offset : offsets) tables.push_back(Read(reader, base + offset));
  return tables;
}

int CoverageTable::GetCoverageIndex(uint16_t glyph) const {
  // Finds the first range that does not end before the glyph, which needs ranges in ascending
  // order. With 5 to 7 from index 0 and 10 from index 3, glyph 6 gives 1, while 8 lands on the
  // range of 10, lies before its start and gives -1.
  const auto range = std::ranges::lower_bound(ranges_, glyph, {}, &Range::end);
  if (range == ranges_.end() || glyph < range->start) return -1;
  return glyph - range->start + range->startIndex;
}

ClassDefTable ClassDefTable::Read(LayoutReader& reader, size_t position) {
  reader.SetPosition(position);
  ClassDefTable table;
  const uint16_t format = reader.ReadUInt16();
  if (format == 1) {
    uint16_t glyph = reader.ReadUInt16();
    for (const uint16_t value : reader.ReadCountedArray()) {
      // Values stand for consecutive glyphs: from glyph 20 on, the values 1, 1, 2 give 20 and 21
      // the class 1 and 22 the class 2.
      table.ranges_.push_back({glyph, glyph, value});
      ++glyph;
    }
    return table;
  }
  if (format != 2) ThrowUnsupportedFormat("class definition", format);
  const std::vector<uint16_t> fields = reader.ReadUInt16Array(size_t{3} * reader.ReadUInt16());
  for (size_t i = 0; i < fields.size(); i += 3) {
    table.ranges_.push_back({fields[i], fields[i + 1], fields[i + 2]});
  }
  return table;
}

int ClassDefTable::GetClass(uint16_t glyph) const {
  const auto range = std::ranges::lower_bound(ranges_, glyph, {}, &Range::end);
  return range == ranges_.end() || glyph < range->start ? -1 : range->value;
}

namespace {

struct TagRecord {
  uint32_t tag;
  size_t position;
};

// Tags with offsets from `base`, behind their count.
std::vector<TagRecord> ReadTagRecords(LayoutReader& reader, size_t base) {
  const size_t count = reader.ReadUInt16();
  // Tag and offset take 4 + 2 bytes. The check comes before the vector is allocated.
  reader.ExpectRecords(count, 6);
  std::vector<TagRecord> records(count);
  for (TagRecord& record : records) {
    record.tag = reader.ReadUInt32();
    record.position = base + reader.ReadUInt16();
  }
  return records;
}

LangSysTable ReadLangSys(LayoutReader& reader, const TagRecord& record) {
  reader.SetPosition(record.position);
  reader.ReadUInt16();  // reserved
  const uint16_t required = reader.ReadUInt16();
  return {record.tag, required, reader.ReadCountedArray()};
}

ScriptTable ReadScript(LayoutReader& reader, size_t position) {
  reader.SetPosition(position);
  ScriptTable script;
  const uint16_t defaultOffset = reader.ReadUInt16();
  // Read in full before any language system, since ReadLangSys moves the reader away from the
  // list.
  const std::vector<TagRecord> records = ReadTagRecords(reader, position);
  if (defaultOffset != 0)
    script.defaultLangSys = ReadLangSys(reader, {0, position + defaultOffset});
  for (const TagRecord& record : records) {
    script.langSystems.push_back(ReadLangSys(reader, record));
  }
  return script;
}

ScriptList ReadScripts(LayoutReader& reader, size_t position) {
  reader.SetPosition(position);
  ScriptList scripts;
  for (const TagRecord& record : ReadTagRecords(reader, position)) {
    // The script is parsed before its tag is looked up, so a second one is read, and charged,
    // before it is refused.
    if (!scripts.emplace(record.tag, ReadScript(reader, record.position)).second) {
      throw ArgumentException("The font describes a script twice.");
    }
  }
  return scripts;
}

FeatureList ReadFeatures(LayoutReader& reader, size_t position) {
  reader.SetPosition(position);
  FeatureList features;
  for (const TagRecord& record : ReadTagRecords(reader, position)) {
    reader.SetPosition(record.position);
    reader.ReadUInt16();  // parameters
    // Order and repeated tags are kept, because language systems refer to features by their place
    // in this list.
    features.push_back({record.tag, reader.ReadCountedArray()});
  }
  return features;
}

std::vector<LookupHeader> ReadLookupHeaders(LayoutReader& reader, size_t position) {
  constexpr uint16_t kUseMarkFilteringSet = 0x10;
  reader.SetPosition(position);
  std::vector<LookupHeader> lookups;
  for (const uint16_t offset : reader.ReadCountedArray()) {
    const size_t start = position + offset;
    reader.SetPosition(start);
    // Braces evaluate from left to right, so the type is read before the flag, as they stand in
    // the font.
    LookupHeader lookup{reader.ReadUInt16(), reader.ReadUInt16(), 0, {}};
    for (const uint16_t subtable : reader.ReadCountedArray()) {
      // Counts from the lookup, not from the list: a list at 100 with a lookup at offset 20 and a
      // subtable at offset 8 gives 128.
      lookup.positions.push_back(start + subtable);
    }
    // This field stands right behind the subtable offsets, and only if the flag says so. Without
    // it the member stays 0, so the flag has to be asked before the set is used.
    if (lookup.flag & kUseMarkFilteringSet) lookup.markFilteringSet = reader.ReadUInt16();
    lookups.push_back(std::move(lookup));
  }
  return lookups;
}

}  // namespace

// Offset 0 means that a list is not there.
std::vector<LookupHeader> LayoutTable::ReadLists(LayoutReader& reader) {
  const size_t start = reader.Position();
  reader.ReadUInt32();  // version
  const uint16_t scriptList = reader.ReadUInt16(), featureList = reader.ReadUInt16();
  const uint16_t lookupList = reader.ReadUInt16();
  if (scriptList != 0) scripts = ReadScripts(reader, start + scriptList);
  if (featureList != 0) features = ReadFeatures(reader, start + featureList);
  // Scripts and features are filled all the same. The lookups go back to the caller as positions,
  // because how a subtable is read depends on its type.
  if (lookupList == 0) return {};
  return ReadLookupHeaders(reader, start + lookupList);
}

std::pair<uint16_t, size_t> ReadExtension(LayoutReader& reader, size_t position, uint16_t ownType) {
  reader.SetPosition(position);
  reader.ReadUInt16();  // format
  const uint16_t type = reader.ReadUInt16();
  // The number of the extension type differs between GSUB and GPOS, so the caller passes it.
  // Refusing it here means that one step always leads to the real subtable.
  if (type == ownType) throw NotSupportedException("The font extends an extension.");
  // The offset has 32 bits and counts from the extension itself, so it reaches data that a 16-bit
  // offset could not.
  return {type, position + reader.ReadUInt32()};
}

namespace {

// An input sequence leaves out its first glyph, which the coverage tells.
std::vector<uint16_t> ReadInput(LayoutReader& reader, size_t count) {
  // For 0 the subtraction below would wrap round to an enormous count. A rule for 3 glyphs reads
  // 2.
  if (count == 0) throw IOException("The font has a rule for an empty sequence of glyphs.");
  return reader.ReadUInt16Array(count - 1);
}

std::vector<SequenceLookupRecord> ReadSequenceLookups(LayoutReader& reader, size_t count) {
  const std::vector<uint16_t> fields = reader.ReadUInt16Array(2 * count);
  std::vector<SequenceLookupRecord> records;
  for (size_t i = 0; i < fields.size(); i += 2) records.push_back({fields[i], fields[i + 1]});
  return records;
}

SequenceRule ReadRule(LayoutReader& reader, size_t position, bool isChained) {
  reader.SetPosition(position);
  SequenceRule rule;
  if (isChained) {
    // In a chained rule each count stands right before its own array.
    rule.backtrack = reader.ReadCountedArray();
    rule.input = ReadInput(reader, reader.ReadUInt16());
    rule.lookahead = reader.ReadCountedArray();
    rule.lookups = ReadSequenceLookups(reader, reader.ReadUInt16());
  } else {
    // Here both counts stand before both arrays, so the number of lookups must be taken before the
    // input.
    const uint16_t glyphs = reader.ReadUInt16(), lookups = reader.ReadUInt16();
    rule.input = ReadInput(reader, glyphs);
    rule.lookups = ReadSequenceLookups(reader, lookups);
  }
  return rule;
}

}  // namespace

ContextSubtable ContextSubtable::Read(LayoutReader& reader, size_t position, bool isChained) {
  reader.SetPosition(position);
  ContextSubtable table;
  table.format = reader.ReadUInt16();
  if (table.format == 3) {
    std::vector<uint16_t> before, after;
    if (isChained) before = reader.ReadCountedArray();
    const uint16_t inputs = reader.ReadUInt16();
    // Without chaining the number of lookups stands before the input offsets; with it, behind the
    // lookahead, where it is read below.
    const uint16_t lookups = isChained ? 0 : reader.ReadUInt16();
    const std::vector<uint16_t> input = reader.ReadUInt16Array(inputs);
    if (isChained) after = reader.ReadCountedArray();
    table.lookups = ReadSequenceLookups(reader, isChained ? reader.ReadUInt16() : lookups);
    // Coverage tables come last, since reading them moves the reader out of the subtable. The
    // input here has a coverage for each glyph, the first included.
    table.backtrack = CoverageTable::ReadArray(reader, position, before);
    table.input = CoverageTable::ReadArray(reader, position, input);
    table.lookahead = CoverageTable::ReadArray(reader, position, after);
    return table;
  }
  if (table.format != 1 && table.format != 2) ThrowUnsupportedFormat("context", table.format);
  const uint16_t coverage = reader.ReadUInt16();
  // Format 1 compares glyphs and needs no classes. Format 2 has one definition for the input or,
  // when chained, three: backtrack, input and lookahead.
  const size_t classTables = table.format == 1 ? 0 : isChained ? 3 : 1;
  const std::vector<uint16_t> classes = reader.ReadUInt16Array(classTables);
  const std::vector<uint16_t> sets = reader.ReadCountedArray();
  table.coverage = CoverageTable::Read(reader, position + coverage);
  for (const uint16_t offset : classes) {
    // An offset of 0 still adds an entry, without ranges, so that the others keep their places.
    table.classes.push_back(offset == 0 ? ClassDefTable()
                                        : ClassDefTable::Read(reader, position + offset));
  }
  for (const uint16_t offset : sets) {
    // Added before the offset is tested: sets are found by coverage index or by class, and a
    // missing one must not shift those behind it.
    std::vector<SequenceRule>& rules = table.ruleSets.emplace_back();
    if (offset == 0) continue;
    reader.SetPosition(position + offset);
    for (const uint16_t rule : reader.ReadCountedArray()) {
      // Rule offsets count from their set: a subtable at 200, a set at offset 12 and a rule at
      // offset 6 give 218.
      rules.push_back(ReadRule(reader, position + offset + rule, isChained));
    }
  }
  return table;
}

}  // namespace korvo::text
