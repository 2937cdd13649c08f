/*
 * Reads the lookups of a GSUB table into plain structs. Read walks the lookup headers, and
 * ReadSubtable turns each subtable position into one alternative of the variant, with ReadSingle
 * and ReadLigature for the parts. They share one LayoutReader whose position moves with each read,
 * so the order of reads and seeks matters.
 */
#include "extras/text/substitution_table.h"

#include "common/errors.h"

namespace korvo::text {
namespace {

enum LookupType : uint16_t {
  kSingle = 1,
  kMultiple = 2,
  kAlternate = 3,
  kLigature = 4,
  kContext = 5,
  kChainedContext = 6,
  kExtension = 7,
  kReverseChained = 8
};

SingleSubstitution ReadSingle(LayoutReader& reader, size_t position, uint16_t format) {
  if (format != 1 && format != 2) ThrowUnsupportedFormat("single substitution", format);
  const uint16_t coverage = reader.ReadUInt16();
  SingleSubstitution substitution;
  if (format == 1) {
    substitution.delta = reader.ReadUInt16();
  } else {
    substitution.substitutes = reader.ReadCountedArray();
  }
  // The coverage offset stands first in the data, but its table lies elsewhere, so it is followed
  // only when the fields here have been read.
  substitution.coverage = CoverageTable::Read(reader, position + coverage);
  return substitution;
}

Ligature ReadLigature(LayoutReader& reader, size_t position) {
  reader.SetPosition(position);
  const uint16_t glyph = reader.ReadUInt16(), components = reader.ReadUInt16();
  // The count includes the first glyph, which the coverage tells: three components leave two to
  // read, and zero would ask for minus one.
  if (components == 0) throw IOException("The font has a ligature of no glyphs.");
  return {glyph, reader.ReadUInt16Array(components - 1)};
}

SubstitutionSubtable ReadSubtable(LayoutReader& reader, size_t position, uint16_t type) {
  if (type == kExtension) {
    const auto [extendedType, extended] = ReadExtension(reader, position, kExtension);
    return ReadSubtable(reader, extended, extendedType);
  }
  if (type == kContext || type == kChainedContext) {
    return ContextSubtable::Read(reader, position, type == kChainedContext);
  }
  // These types give a placeholder, not an exception, which would end the reading of all later
  // lookups.
  if (type < kSingle || type >= kReverseChained) return UnsupportedSubtable{type, 0};
  reader.SetPosition(position);
  const uint16_t format = reader.ReadUInt16();
  if (type == kSingle) return ReadSingle(reader, position, format);
  if (format != 1) ThrowUnsupportedFormat("substitution", format);
  const CoverageTable coverage = [&] {
    const size_t offset = reader.ReadUInt16(), next = reader.Position();
    CoverageTable table = CoverageTable::Read(reader, position + offset);
    // Reading the coverage moves the reader, while the array of set offsets stands right behind
    // the coverage offset.
    reader.SetPosition(next);
    return table;
  }();
  const std::vector<uint16_t> offsets = reader.ReadCountedArray();
  if (type != kLigature) {
    SetSubstitution substitution{coverage, {}, type == kAlternate};
    for (const uint16_t offset : offsets) {
      reader.SetPosition(position + offset);
      substitution.sets.push_back(reader.ReadCountedArray());
    }
    return substitution;
  }
  LigatureSubstitution substitution{coverage, {}};
  for (const uint16_t offset : offsets) {
    reader.SetPosition(position + offset);
    std::vector<Ligature>& ligatures = substitution.sets.emplace_back();
    for (const uint16_t ligature : reader.ReadCountedArray()) {
      // A ligature's offset counts from its set: subtable 100, set 20 and ligature 6 give 126.
      ligatures.push_back(ReadLigature(reader, position + offset + ligature));
    }
  }
  return substitution;
}

}  // namespace

OpenTypeSubstitutionTable OpenTypeSubstitutionTable::Read(std::span<const uint8_t> table) {
  OpenTypeSubstitutionTable result;
  LayoutReader reader(table);
  try {
    for (const LookupHeader& header : result.ReadLists(reader)) {
      SubstitutionLookup lookup{header.flag, header.markFilteringSet, {}};
      for (const size_t position : header.positions) {
        lookup.subtables.push_back(ReadSubtable(reader, position, header.type));
      }
      // Only a complete lookup is added. An exception ends the loop instead of skipping one, so
      // the kept lookups have the same indexes as their headers.
      result.lookups_.push_back(std::move(lookup));
    }
  } catch (const Exception&) {
    // Nothing that is drawn depends on the rest.
  }
  return result;
}

}  // namespace korvo::text
