/*
 * Ties each linear symbology to its reader and to the traits by which its texts are judged. The
 * constants at the top are traits that similar types share, kPlugins joins them with the readers,
 * and the functions at the end look up one row or walk the list for a set of types. The table is
 * built at compile time, so references from PluginOf() stay valid. The order of kPlugins matters:
 * CreateReaderSet() adds readers in it, and sees that types have a common reader only where they
 * follow each other.
 */
#include "scanner/linear/reader_registry.h"

#include <algorithm>
#include <array>
#include <bit>
#include <limits>

#include "scanner/context/read_types.h"
#include "scanner/linear/readers/codabar_reader.h"
#include "scanner/linear/readers/code11_reader.h"
#include "scanner/linear/readers/code128_reader.h"
#include "scanner/linear/readers/code16k_reader.h"
#include "scanner/linear/readers/code39_readers.h"
#include "scanner/linear/readers/code93_reader.h"
#include "scanner/linear/readers/databar_expanded_reader.h"
#include "scanner/linear/readers/databar_gtin_readers.h"
#include "scanner/linear/readers/ean13_reader.h"
#include "scanner/linear/readers/ean_number_readers.h"
#include "scanner/linear/readers/ean_upc_readers.h"
#include "scanner/linear/readers/gs1_code128_reader.h"
#include "scanner/linear/readers/interleaved_readers.h"
#include "scanner/linear/readers/parcel_readers.h"
#include "scanner/linear/readers/patch_code_reader.h"
#include "scanner/linear/readers/pharmacode_reader.h"
#include "scanner/linear/readers/supplement_reader.h"
#include "scanner/linear/readers/two_of_five_readers.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

// For textOfPart: however long a text is, it may still come from a part of another symbol.
constexpr size_t kAnyLength = std::numeric_limits<size_t>::max();
// The bars are two for each digit and those of the guards: 12 * 2 + 6 = 30 for EAN13, 8 * 2 + 6 =
// 22 for EAN8, 6 * 2 + 5 = 17 for UPCE.
constexpr SymbolTraits Ean(int bars) {
  return {.bars = Bars::EanUpc, .fewestBars = bars, .hasAddOns = true, .family = EAN13};
}
constexpr SymbolTraits kEan = Ean(30);
// It has no clearance, which is how IsAddOnAt() tells add-ons from the other types of few bars.
constexpr SymbolTraits kAddOn = {.bars = Bars::EanUpc, .isOfFewBars = true, .isAddOn = true};
// Start, one character and check have three bars each and the stop has four, which makes 13.
constexpr SymbolTraits kCode128 = {.fewestBars = 13, .family = Code128};
// Start, one character, two checks and stop have three bars each, and one more bar ends the
// symbol: 16.
constexpr SymbolTraits kCode93 = {.fewestBars = 16, .family = Code93Standard};
constexpr SymbolTraits kDataBar = {.family = DatabarOmniDirectional};
constexpr SymbolTraits kStacked = {.bars = Bars::Others};
constexpr SymbolTraits OfFewBars(const Clearance& clearance) {
  return {.bars = Bars::Few, .textOfPart = kAnyLength, .isOfFewBars = true, .clearance = clearance};
}
// atBorder isn't set and so takes the value of quietZone: the whole quiet zone is needed even
// where the picture ends.
constexpr SymbolTraits kPharmacode =
    OfFewBars({.leastHeight = 8, .mostHeight = 150, .quietZone = PharmacodeSymbology::kQuietZone});
// Printed along the edge of a sheet.
constexpr SymbolTraits kPatchCode =
    OfFewBars({.leastHeight = 5, .mostHeight = 150, .quietZone = 9.5, .atBorder = 2.5});

constexpr SymbolTraits kCodabar = {
    .bars = Bars::NarrowAndWide, .isProved = false, .isSelfChecking = true, .shortText = 3};
// The reader verifies check characters, but isProved is false, so IsClear() still wants the symbol
// to be clearly read.
constexpr SymbolTraits kCode11 = {
    .bars = Bars::NarrowAndWide, .isProved = false, .isEverywhere = true};
constexpr SymbolTraits kCode39 = {.bars = Bars::NarrowAndWide,
                                  .fewestBars = 15,
                                  .isProved = false,
                                  .isSelfChecking = true,
                                  .family = Code39Standard};
// isProved keeps its default, true, so IsClear() is content with one reading.
constexpr SymbolTraits kCheckedCode39 = {
    .bars = Bars::NarrowAndWide, .fewestBars = 15, .family = Code39Standard};
// Two of five, and MSI.
constexpr SymbolTraits Digits(bool isEverywhere, BarCodeReadType family = {}) {
  return {.bars = Bars::NarrowAndWide,
          .isProved = false,
          .shortText = 3,
          .textOfPart = 3,
          .isEverywhere = isEverywhere,
          .family = family};
}
constexpr SymbolTraits kInterleaved = [] {
  SymbolTraits traits = Digits(false, Interleaved2of5);
  traits.isSelfChecking = true;
  return traits;
}();
// So many digits with the right check digit are no part of anything.
constexpr SymbolTraits kItf14 = [] {
  SymbolTraits traits = kInterleaved;
  traits.textOfPart = 0;
  return traits;
}();
constexpr SymbolTraits kMsi = [] {
  SymbolTraits traits = Digits(true);
  traits.textOfPart = kAnyLength;
  return traits;
}();
constexpr SymbolTraits WithAddOns(SymbolTraits traits) {
  traits.hasAddOns = true;
  return traits;
}

// All linear symbologies, in the order in which their readers see a line. This list is the only
// place that knows them.
constexpr ReaderPlugin kPlugins[] = {
    {Codabar, CodabarReader::Read, kCodabar},
    {Code11, Code11Reader::Read, kCode11},
    {Code39Standard, Code39StandardReader::Read, kCode39, MSI},
    {Code39Extended, Code39ExtendedReader::Read, kCode39, MSI},
    {Code93Standard, Code93Reader::Read, kCode93},
    {Code93Extended, Code93ExtendedReader::Read, kCode93},
    {Code128, Code128Reader::Read, kCode128},
    {GS1Code128, Gs1Code128FamilyReader::Read, kCode128, Code128},
    {EAN14, Gs1Code128FamilyReader::Read, kCode128, GS1Code128 | Code128},
    {SCC14, Gs1Code128FamilyReader::Read, kCode128, GS1Code128 | Code128},
    {SSCC18, Gs1Code128FamilyReader::Read, kCode128, GS1Code128 | Code128},
    {SwissPostParcel, SwissPostParcelReader::Read, kCode128, Code128},
    {AustralianPosteParcel, AustralianPosteParcelReader::Read, kCode128, Code128},
    {EAN13, Ean13Reader::Read, kEan, EAN8},
    {ISBN, IsbnReader::Read, kEan},
    {ISSN, IssnReader::Read, kEan},
    {ISMN, IsmnReader::Read, kEan},
    {EAN8, Ean8Reader::Read, Ean(22)},
    {UPCA, UpcaReader::Read, kEan, EAN8, EAN13},
    {UPCE, UpceReader::Read, Ean(17)},
    {Supplement, SupplementReader::Read, kAddOn, Pharmacode | PatchCode},
    {Standard2of5, Standard2of5Reader::Read, WithAddOns(Digits(true))},
    {Interleaved2of5, Interleaved2of5Reader::Read, WithAddOns(kInterleaved), ItalianPost25},
    {Matrix2of5, Matrix2of5Reader::Read, Digits(true)},
    {ItalianPost25, ItalianPost25Reader::Read, kInterleaved},
    {IATA2of5, Iata2of5Reader::Read, Digits(true)},
    {ITF14, Itf14Reader::Read, kItf14, ItalianPost25 | Interleaved2of5},
    {ITF6, Itf6Reader::Read, kInterleaved, Interleaved2of5},
    {MSI, MsiReader::Read, kMsi},
    {VIN, VinReader::Read, kCheckedCode39, Code39Standard | Code39Extended},
    {DeutschePostIdentcode, DeutschePostIdentcodeReader::Read, kInterleaved},
    {DeutschePostLeitcode, DeutschePostLeitcodeReader::Read, kInterleaved},
    {OPC, OpcReader::Read, kInterleaved},
    {PZN, PznReader::Read, kCheckedCode39, Code39Standard | Code39Extended},
    {DatabarOmniDirectional, DataBarOmniReader::Read, kDataBar},
    {DatabarTruncated, DataBarOmniReader::Read, kDataBar},
    {DatabarLimited, DataBarLimitedReader::Read, {.lowest = 0.12}},
    {DatabarExpanded, DataBarExpandedReader::Read, {}},
    {Code16K, Code16KReader::Read, kStacked},
    {Pharmacode, PharmacodeReader::Read, kPharmacode},
    {PatchCode, PatchCodeReader::Read, kPatchCode, Pharmacode},
};

static_assert(
    [] {
      // Works both ways: a linear type without a row stops the build, and so does a row whose type
      // isn't in kLinear.
      BarCodeReadType all{};
      for (const ReaderPlugin& plugin : kPlugins) all = all | plugin.type;
      return all == ReadTypeMask::kLinear;
    }(),
    "Add the new symbology to kPlugins, or say in scanner/context/read_types.h that it is not "
    "linear.");

}  // namespace

const ReaderPlugin& ReaderRegistry::PluginOf(BarCodeReadType type) {
  static constexpr ReaderPlugin kNone{};
  static constexpr auto kByBit = [] {
    // One entry for each of 64 bits and one more: countr_zero() of an empty type is 64, which
    // leads to kNone, as do bits without a row. Of several types in one value only the lowest bit
    // counts, so pass a single type.
    std::array<const ReaderPlugin*, 65> plugins;
    plugins.fill(&kNone);
    for (const ReaderPlugin& plugin : kPlugins) {
      plugins[std::countr_zero(static_cast<uint64_t>(plugin.type))] = &plugin;
    }
    return plugins;
  }();
  return *kByBit[std::countr_zero(static_cast<uint64_t>(type))];
}

// EAN13 and UPCA are related, as both have the family EAN13. Types without a family, such as
// Codabar, are related to nothing, not even to themselves.
bool ReaderRegistry::AreRelated(BarCodeReadType a, BarCodeReadType b) {
  const BarCodeReadType family = TraitsOf(a).family;
  return family != BarCodeReadType{} && family == TraitsOf(b).family;
}

// EAN13 and EAN8 give min(30, 22) = 22. A type that states no count has 0 and takes the result
// down to 0. With no linear type among them the result is the largest int.
int ReaderRegistry::FewestBars(BarCodeReadType types) {
  int fewest = std::numeric_limits<int>::max();
  for (const ReaderPlugin& plugin : kPlugins) {
    if (Contains(types, plugin.type)) fewest = std::min(fewest, plugin.traits.fewestBars);
  }
  return fewest;
}

ReaderSet ReaderRegistry::CreateReaderSet(BarCodeReadType types, std::optional<Bars> bars) {
  ReaderSet readers;
  const ReaderPlugin* last = nullptr;
  for (const ReaderPlugin& plugin : kPlugins) {
    if (!Contains(types, plugin.type) || (bars && plugin.traits.bars != *bars)) continue;
    // For EAN14 and SSCC18 the set gets their common reader once, with the row of EAN14; a second
    // entry would read each line twice. `last` is the last row that was asked for, so SCC14
    // between them doesn't matter.
    if (!last || plugin.read != last->read) readers.Add(plugin);
    last = &plugin;
  }
  return readers;
}

}  // namespace korvo::scanner
