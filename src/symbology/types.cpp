/*
 * Translates between the callers' types, the writers' bits and the readers' bits, and names them.
 * The lists of the header are expanded into two constant tables, and each conversion is a linear
 * search in one of them. What is not found becomes Codabar, 0, an empty name or an exception,
 * depending on the function.
 */
#include "symbology/types.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "common/errors.h"

namespace korvo {
namespace {

struct TypeRow {
  BarCodeType type;
  std::string_view name;
  SymbologyType symbology;
  BarCodeReadType readType;
};

// One symbology name picks the member of both enums, so SingaporePost, without a reader's bit,
// gets read type 0.
#define KORVO_ROW(name, number, symbology) \
  {BarCodeType::name, #name, SymbologyType::symbology, BarCodeReadType::symbology},
constexpr TypeRow kTypes[] = {KORVO_BARCODE_TYPES(KORVO_ROW)};
#undef KORVO_ROW

struct SymbologyRow {
  std::string_view name;
  int64_t writersBit, readersBit;
};

#define KORVO_ROW(name, writers, readers) {#name, Bit(writers), Bit(readers)},
constexpr SymbologyRow kSymbologies[] = {KORVO_SYMBOLOGIES(KORVO_ROW)};
#undef KORVO_ROW

// Bit(kNoBit) is 0 and clashes with nothing, so several rows may lack a bit; a bit used twice
// stops the build.
static_assert(
    [] {
      int64_t ofWriters = 0, ofReaders = 0;
      for (const SymbologyRow& row : kSymbologies) {
        if ((ofWriters & row.writersBit) != 0 || (ofReaders & row.readersBit) != 0) return false;
        ofWriters |= row.writersBit;
        ofReaders |= row.readersBit;
      }
      return true;
    }(),
    "Each symbology needs bits of its own.");

const TypeRow* RowOf(BarCodeType type) {
  const auto* row = std::ranges::find(kTypes, type, &TypeRow::type);
  return row == std::end(kTypes) ? nullptr : row;
}

const SymbologyRow* RowOf(BarCodeReadType type) {
  const auto bit = static_cast<int64_t>(type);
  const auto* row = std::ranges::find(kSymbologies, bit, &SymbologyRow::readersBit);
  // Rows without a reader's bit hold 0, so a search for 0 would hit SingaporePost. A combination
  // of bits equals no row.
  return bit == 0 || row == std::end(kSymbologies) ? nullptr : row;
}

}  // namespace

SymbologyType ToSymbologyFlag(BarCodeType type) {
  const TypeRow* row = RowOf(type);
  return row ? row->symbology : SymbologyType::Codabar;
}

SymbologyType ToSymbologyFlag(BarCodeReadType type) {
  const SymbologyRow* row = RowOf(type);
  return row ? SymbologyType{row->writersBit} : SymbologyType{};
}

BarCodeType FromSymbologyFlag(SymbologyType symbology) {
  // A symbology that no type names, such as ISBN or VIN, ends as Codabar.
  const auto* row = std::ranges::find(kTypes, symbology, &TypeRow::symbology);
  return row == std::end(kTypes) ? BarCodeType::Codabar : row->type;
}

BarCodeReadType ToReadTypeFlag(BarCodeType type) {
  const TypeRow* row = RowOf(type);
  if (!row) {
    throw Exception("The barcode type " + std::to_string(static_cast<int64_t>(type)) +
                    " is not one of the types 1 to " + std::to_string(std::size(kTypes)) + ".");
  }
  // EAN128 has no reader's bit either, so this must precede the general check to give its own
  // message.
  if (type == BarCodeType::EAN128) {
    throw Exception("EAN128 cannot be looked for alone; where 0 asks for all types, it is found.");
  }
  if (row->readType == BarCodeReadType{})
    throw Exception("The barcode type " + std::string(row->name) + " cannot be read.");
  return row->readType;
}

std::string_view NameOf(BarCodeType type) {
  const TypeRow* row = RowOf(type);
  return row ? row->name : std::string_view();
}

std::string_view NameOf(BarCodeReadType type) {
  // This is a union of bits, which no row matches.
  if (type == BarCodeReadType::AllSupportedTypes) return "AllSupportedTypes";
  const SymbologyRow* row = RowOf(type);
  return row ? row->name : std::string_view();
}

}  // namespace korvo
