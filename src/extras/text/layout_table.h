#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <vector>

#include "common/binary_reader.h"

// What the tables GSUB and GPOS have in common (ISO/IEC 14496-22, 6.2): scripts, features, lookups,
// and the ways in which lookups name glyphs.
namespace korvo::text {

// Reads the structures of one table. They may overlap, so that a small table could ask for any
// amount of work: a read of more than 2,000,000 records or 16 times the table's bytes throws
// InvalidOperationException.
class LayoutReader {
 public:
  explicit LayoutReader(std::span<const uint8_t> table)
      : reader_(table), bytesLeft_(16 * table.size()) {}

  size_t Position() const { return reader_.Position(); }
  void SetPosition(size_t position);
  uint16_t ReadUInt16();
  int16_t ReadInt16() { return static_cast<int16_t>(ReadUInt16()); }
  uint32_t ReadUInt32();
  std::vector<uint16_t> ReadUInt16Array(size_t count);
  // An array behind its own count.
  std::vector<uint16_t> ReadCountedArray() { return ReadUInt16Array(ReadUInt16()); }
  // Throws where so many records do not fit into what is left, before anybody allocates them.
  void ExpectRecords(size_t count, size_t size);

 private:
  void Charge(size_t records, size_t bytes);

  BigEndianBinaryReader reader_;
  size_t recordsLeft_ = 2'000'000, bytesLeft_;
};

// The glyphs that a subtable is about.
class CoverageTable {
 public:
  static CoverageTable Read(LayoutReader& reader, size_t position);
  // One for each offset from `base`.
  static std::vector<CoverageTable> ReadArray(LayoutReader& reader, size_t base,
                                              const std::vector<uint16_t>& offsets);
  // The glyph's place among them; -1 where it is none of them.
  int GetCoverageIndex(uint16_t glyph) const;

 private:
  struct Range {
    uint16_t start, end, startIndex;
  };
  std::vector<Range> ranges_;  // single glyphs are ranges, too
};

// Sorts glyphs into numbered classes.
class ClassDefTable {
 public:
  static ClassDefTable Read(LayoutReader& reader, size_t position);
  // -1 for a glyph that is not in the table.
  int GetClass(uint16_t glyph) const;

 private:
  struct Range {
    uint16_t start, end, value;
  };
  std::vector<Range> ranges_;
};

struct LangSysTable {
  uint32_t tag = 0;  // 0 for the default one
  uint16_t requiredFeatureIndex = 0xFFFF;
  std::vector<uint16_t> featureIndices;
};

struct ScriptTable {
  std::optional<LangSysTable> defaultLangSys;
  std::vector<LangSysTable> langSystems;
};
using ScriptList = std::map<uint32_t, ScriptTable>;  // by tag

struct FeatureTable {
  uint32_t tag;
  std::vector<uint16_t> lookupIndices;
};
using FeatureList = std::vector<FeatureTable>;

// At one place of a sequence, another lookup.
struct SequenceLookupRecord {
  uint16_t sequenceIndex, lookupListIndex;
};

// A sequence of glyphs, or of classes, and what comes before and after it.
struct SequenceRule {
  std::vector<uint16_t> backtrack, input, lookahead;
  std::vector<SequenceLookupRecord> lookups;
};

// Context and chained context, in both tables. Format 1 names glyphs, 2 classes, 3 coverages.
struct ContextSubtable {
  uint16_t format;
  std::optional<CoverageTable> coverage;
  std::vector<ClassDefTable> classes;  // of the input, or of backtrack, input and lookahead
  std::vector<std::vector<SequenceRule>> ruleSets;
  std::vector<CoverageTable> backtrack, input, lookahead;
  std::vector<SequenceLookupRecord> lookups;

  static ContextSubtable Read(LayoutReader& reader, size_t position, bool isChained);
};

// A type or format that is not read; nothing depends on it.
struct UnsupportedSubtable {
  uint16_t lookupType, format;
};

template <typename Subtable>
struct LayoutLookup {
  uint16_t flag = 0, markFilteringSet = 0;
  std::vector<Subtable> subtables;
};

// Where a lookup's subtables are.
struct LookupHeader {
  uint16_t type, flag, markFilteringSet;
  std::vector<size_t> positions;
};

struct LayoutTable {
  std::optional<ScriptList> scripts;
  std::optional<FeatureList> features;

 protected:
  // Reads the two lists, and where the lookups are.
  std::vector<LookupHeader> ReadLists(LayoutReader& reader);
};

// An extension stands for another subtable, which may lie farther away. Returns its type and
// position.
std::pair<uint16_t, size_t> ReadExtension(LayoutReader& reader, size_t position, uint16_t ownType);

[[noreturn]] void ThrowUnsupportedFormat(const char* what, int format);

}  // namespace korvo::text
