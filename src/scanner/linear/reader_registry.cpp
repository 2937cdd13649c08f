#include "scanner/linear/reader_registry.h"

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
#include "scanner/linear/readers/pharmacode_reader.h"
#include "scanner/linear/readers/supplement_reader.h"
#include "scanner/linear/readers/two_of_five_readers.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

constexpr ReaderPlugin kPlugins[] = {
    {Codabar, CodabarReader::Read},
    {Code11, Code11Reader::Read},
    {Code39Standard, Code39StandardReader::Read},
    {Code39Extended, Code39ExtendedReader::Read},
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
    {Standard2of5, Standard2of5Reader::Read},
    {Interleaved2of5, Interleaved2of5Reader::Read},
    {Matrix2of5, Matrix2of5Reader::Read},
    {ItalianPost25, ItalianPost25Reader::Read},
    {IATA2of5, Iata2of5Reader::Read},
    {ITF14, Itf14Reader::Read},
    {ITF6, Itf6Reader::Read},
    {MSI, MsiReader::Read},
    {VIN, VinReader::Read},
    {DeutschePostIdentcode, DeutschePostIdentcodeReader::Read},
    {DeutschePostLeitcode, DeutschePostLeitcodeReader::Read},
    {OPC, OpcReader::Read},
    {PZN, PznReader::Read},
    {DatabarOmniDirectional | DatabarTruncated, DataBarOmniReader::Read},
    {DatabarLimited, DataBarLimitedReader::Read},
    {DatabarExpanded, DataBarExpandedReader::Read},
    {Code16K, Code16KReader::Read},
    {Pharmacode, PharmacodeReader::Read},
};

}  // namespace

std::span<const ReaderPlugin> ReaderRegistry::Plugins() { return kPlugins; }

ReaderSet ReaderRegistry::CreateReaderSet(BarCodeReadType types) {
  ReaderSet readers;
  for (const ReaderPlugin& plugin : kPlugins) {
    if (Contains(types, plugin.types)) readers.Add(plugin);
  }
  return readers;
}

}  // namespace korvo::scanner
