// A whole PNG of every type that can be drawn, beside libzint's, with and without its text.
#include <benchmark/benchmark.h>
#include <zint.h>

#include <cstdio>
#include <cstring>
#include <string>

#include "korvo/korvo_barcode.h"

namespace {

// Registers Google Benchmark timings that draw the same symbology through Korvo and through
// libzint, once with bars alone and once with the text. A table pairs each Korvo type and its data
// with the libzint symbology to set against it. An initializer below the table walks it while the
// program starts and hands every entry to two drawing functions. Both write a complete PNG to the
// same path in memory, build their objects anew for each picture and delete the file when their
// loop is over.
struct Type {
  const char* name;
  int32_t type;
  std::string data;
  int zint;  // the same symbology, or one that draws as many bars
  // Left empty where libzint takes the same data. It is filled where the notation differs: Codabar
  // needs its start and stop letters spelled out, and GS1 identifiers stand in square brackets
  // instead of round ones.
  std::string zintData = {};
};

// Repeats a sentence of 32 characters until there is enough, then cuts it: 20 gives "Korvo draws
// and read", and 1200 takes 38 copies, 1216 characters, of which the last 16 go.
std::string Letters(size_t length) {
  std::string text;
  while (text.size() < length) text += "Korvo draws and reads barcodes. ";
  return text.substr(0, length);
}

// Must stay above kAreRegistered: the strings are built at run time, and within one source file
// such objects are initialized from top to bottom. Ean8 and Ean13 share BARCODE_EANX, since
// libzint tells them apart by the number of digits.
const Type kTypes[] = {
    {"Codabar", KORVO_CODABAR, "12345678", BARCODE_CODABAR, "A12345678A"},
    {"Code11", KORVO_CODE11, "12345678", BARCODE_CODE11},
    {"Code25", KORVO_CODE25, "12345678", BARCODE_C25IATA},
    {"Interleaved25", KORVO_INTERLEAVED25, "12345678", BARCODE_C25INTER},
    {"Code39", KORVO_CODE39, "KORVO 1234", BARCODE_CODE39},
    {"Code39Extended", KORVO_CODE39_EXTENDED, "Korvo 1234", BARCODE_EXCODE39},
    {"Code93", KORVO_CODE93, "KORVO 1234", BARCODE_CODE93},
    {"Code93Extended", KORVO_CODE93_EXTENDED, "Korvo 1234", BARCODE_CODE93},
    {"Code128", KORVO_CODE128, "Korvo 1234567890", BARCODE_CODE128},
    {"Ean8", KORVO_EAN8, "1234567", BARCODE_EANX},
    {"Ean13", KORVO_EAN13, "400638133393", BARCODE_EANX},
    {"Ean128", KORVO_EAN128, "(01)04012345123456", BARCODE_GS1_128, "[01]04012345123456"},
    {"Ean14", KORVO_EAN14, "0401234512345", BARCODE_EAN14},
    {"Scc14", KORVO_SCC14, "0401234512345", BARCODE_EAN14},
    {"Sscc18", KORVO_SSCC18, "34012345000000000", BARCODE_NVE18},
    {"Itf14", KORVO_ITF14, "0401234512345", BARCODE_ITF14},
    {"Itf6", KORVO_ITF6, "123456", BARCODE_C25INTER},
    {"UpcA", KORVO_UPCA, "03600029145", BARCODE_UPCA},
    {"UpcE", KORVO_UPCE, "123456", BARCODE_UPCE},
    {"Postnet", KORVO_POSTNET, "12345", BARCODE_POSTNET},
    {"Planet", KORVO_PLANET, "12345678901", BARCODE_PLANET},
    {"Msi", KORVO_MSI, "123456", BARCODE_MSI_PLESSEY},
    {"DataMatrixSmall", KORVO_DATA_MATRIX, Letters(20), BARCODE_DATAMATRIX},
    {"DataMatrixLarge", KORVO_DATA_MATRIX, Letters(1200), BARCODE_DATAMATRIX},
    {"QrCodeSmall", KORVO_QR_CODE, Letters(20), BARCODE_QRCODE},
    {"QrCodeLarge", KORVO_QR_CODE, Letters(1200), BARCODE_QRCODE},
    {"Pdf417Small", KORVO_PDF417, Letters(20), BARCODE_PDF417},
    {"Pdf417Large", KORVO_PDF417, Letters(315), BARCODE_PDF417},
    {"Pdf417Macro", KORVO_PDF417_MACRO, Letters(20), BARCODE_PDF417},
    {"Rss14", KORVO_RSS14, "0401234512345", BARCODE_DBAR_OMN},
    {"Rss14Truncated", KORVO_RSS14_TRUNCATED, "0401234512345", BARCODE_DBAR_OMN},
    {"RssLimited", KORVO_RSS_LIMITED, "0401234512345", BARCODE_DBAR_LTD},
    {"RssExpanded", KORVO_RSS_EXPANDED, "(01)04012345123456", BARCODE_DBAR_EXP,
     "[01]04012345123456"},
    {"Usps", KORVO_USPS, "01234567094987654321", BARCODE_USPS_IMAIL},
    {"SwissPostParcel", KORVO_SWISS_POST_PARCEL, "991234567890123456", BARCODE_CODE128},
    {"Pzn", KORVO_PZN, "123456", BARCODE_PZN},
    {"Opc", KORVO_OPC, "123456789", BARCODE_C25INTER, "1234567890"},
    {"Identcode", KORVO_DEUTSCHE_POST_IDENTCODE, "56310243031", BARCODE_DPIDENT},
    {"Leitcode", KORVO_DEUTSCHE_POST_LEITCODE, "2104012345678", BARCODE_DPLEIT},
    {"RoyalMail", KORVO_ROYAL_MAIL_4_STATE, "BX11LT1A", BARCODE_RM4SCC},
    {"SingaporePost", KORVO_SINGAPORE_POST_4_STATE, "123456", BARCODE_RM4SCC},
    {"AztecSmall", KORVO_AZTEC, Letters(20), BARCODE_AZTEC},
    {"AztecLarge", KORVO_AZTEC, Letters(1200), BARCODE_AZTEC},
};

// A file in memory, so that the disk does not count.
constexpr char kFile[] = "/dev/shm/korvo_types_bench.png";

// Settings, generator, file and release are all inside the loop, so the time is that of a caller
// who draws a single picture from nothing.
void DrawPng(benchmark::State& state, const Type& type, bool showText) {
  for (auto _ : state) {
    char* error = nullptr;
    const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(&error);
    BarcodeSettings_set_Type(settings, type.type, &error);
    BarcodeSettings_set_Data(settings, type.data.c_str(), &error);
    BarcodeSettings_set_ShowText(settings, showText, &error);
    const KorvoHandle generator = BarCodeGenerator_CreateBarCodeGeneratorS(settings, &error);
    const IntPtrArray png = BarCodeGenerator_GenerateImageBytes(generator, &error);
    if (error) state.SkipWithError(error);
    std::FILE* file = std::fopen(kFile, "wb");
    // The first element of data holds the address of the PNG as an integer, and count is its
    // length in bytes.
    std::fwrite(reinterpret_cast<const void*>(png.data[0]), 1, png.count, file);
    std::fclose(file);
    // Comes after the write, which still reads the picture's bytes. It is timed too, as
    // ZBarcode_Delete is on the other side.
    Korvo_FreeAllAllocated();
  }
  std::remove(kFile);
}

void DrawPngZint(benchmark::State& state, const Type& type, bool showText) {
  // A reference suffices, because type outlives the loop; choosing here keeps the choice out of
  // the timing.
  const std::string& data = type.zintData.empty() ? type.data : type.zintData;
  for (auto _ : state) {
    zint_symbol* symbol = ZBarcode_Create();
    symbol->symbology = type.zint;
    symbol->show_hrt = showText;
    // libzint takes the file format from the ending of this name, hence the .png in kFile.
    std::strcpy(symbol->outfile, kFile);
    const auto* text = reinterpret_cast<const unsigned char*>(data.data());
    // Codes below ZINT_ERROR are warnings, with which the picture is still drawn, so they count as
    // success. The last argument is the rotation.
    if (ZBarcode_Encode_and_Print(symbol, text, static_cast<int>(data.size()), 0) >= ZINT_ERROR) {
      state.SkipWithError(symbol->errtxt);
    }
    // The error text is an array within the symbol, so it has to be reported before this.
    ZBarcode_Delete(symbol);
  }
  std::remove(kFile);
}

// Only the side effect of the initializer matters: the benchmarks are registered before main
// begins, and the value itself is not read.
[[maybe_unused]] const bool kAreRegistered = [] {
  for (const Type& type : kTypes) {
    for (const bool showText : {false, true}) {
      // With the library appended, an entry yields four names, such as Png/Ean8/bars/korvo and
      // Png/Ean8/bars/zint, so that a filter can pick a type, a variant or a library.
      const std::string name = std::string("Png/") + type.name + (showText ? "/text" : "/bars");
      benchmark::RegisterBenchmark((name + "/korvo").c_str(), DrawPng, type, showText);
      benchmark::RegisterBenchmark((name + "/zint").c_str(), DrawPngZint, type, showText);
    }
  }
  return true;
}();

}  // namespace
