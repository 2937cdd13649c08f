#include "scanner/linear/reader_registry.h"

#include "scanner/failures.h"
#include "scanner/linear/code128_reader.h"
#include "scanner/linear/code16k_reader.h"
#include "scanner/linear/code93_reader.h"
#include "scanner/linear/databar_expanded_reader.h"
#include "scanner/linear/databar_gtin_readers.h"
#include "scanner/linear/ean13_reader.h"
#include "scanner/linear/ean_number_readers.h"
#include "scanner/linear/ean_upc_readers.h"
#include "scanner/linear/gs1_code128_reader.h"
#include "scanner/linear/parcel_readers.h"
#include "scanner/linear/pharmacode_reader.h"
#include "scanner/linear/supplement_reader.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

constexpr ReaderPlugin kPlugins[] = {
    {Code93Standard, Code93Reader::Read},
    {Code93Extended, Code93ExtendedReader::Read},
    {Code128, Code128Reader::Read},
    {GS1Code128 | EAN14 | SCC14 | SSCC18, Gs1Code128FamilyReader::Read},
    {SwissPostParcel, SwissPostParcelReader::Read},
    {AustralianPosteParcel, AustralianPosteParcelReader::Read},
    {EAN13, Ean13Reader::Read},
    {ISBN, IsbnReader::Read},
    {ISSN, IssnReader::Read},
    {ISMN, IsmnReader::Read},
    {EAN8, Ean8Reader::Read},
    {UPCA, UpcaReader::Read},
    {UPCE, UpceReader::Read},
    {Supplement, SupplementReader::Read},
    {DatabarOmniDirectional | DatabarTruncated, DataBarOmniReader::Read},
    {DatabarLimited, DataBarLimitedReader::Read},
    {DatabarExpanded, DataBarExpandedReader::Read},
    {Code16K, Code16KReader::Read},
    {Pharmacode, PharmacodeReader::Read},
};

}  // namespace

std::span<const ReaderPlugin> ReaderRegistry::Plugins() { return kPlugins; }

ReaderSet::ReaderSet(BarCodeReadType types) {
  for (const ReaderPlugin& plugin : ReaderRegistry::Plugins()) {
    if (Contains(types, plugin.types)) readers_.push_back(plugin.read);
  }
}

void ReaderSet::DecodeLine(ScanLine& line) const {
  Failures failures;
  for (const auto read : readers_) failures.Guard([&] { read(line); });
}

}  // namespace korvo::scanner
