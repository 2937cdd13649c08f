/*
 * Times the way from a text to a Code 128 in a PNG file, once with this generator and once with
 * zint. Both write the same path in each round and remove the file at the end.
 */
#include <benchmark/benchmark.h>
#include <zint.h>

#include <cstdio>
#include <cstring>

#include "generator/generate.h"

namespace korvo::generator {
namespace {

// A file in memory, so that the disk does not count.
constexpr char kFile[] = "/dev/shm/korvo_bench.png";

void Code128Png(benchmark::State& state) {
  for (auto _ : state) {
    GeneratorSettings settings;
    settings.SetData(u"Korvo 1234567890");
    const std::vector<uint8_t> png = GeneratePng(settings);
    std::FILE* file = std::fopen(kFile, "wb");
    std::fwrite(png.data(), 1, png.size(), file);
    std::fclose(file);
  }
  std::remove(kFile);
}
BENCHMARK(Code128Png);

// The same symbol, as wide and as high.
void Code128PngZint(benchmark::State& state) {
  for (auto _ : state) {
    zint_symbol* symbol = ZBarcode_Create();
    symbol->symbology = BARCODE_CODE128;
    symbol->height = 28;
    symbol->whitespace_width = 7;
    // zint takes the format from the ending of this name.
    std::strcpy(symbol->outfile, kFile);
    const auto* text = reinterpret_cast<const unsigned char*>("Korvo 1234567890");
    // Length 0 lets zint measure the text itself. Codes below ZINT_ERROR are warnings and pass.
    if (ZBarcode_Encode_and_Print(symbol, text, 0, 0) >= ZINT_ERROR) state.SkipWithError("zint");
    ZBarcode_Delete(symbol);
  }
  std::remove(kFile);
}
BENCHMARK(Code128PngZint);

}  // namespace
}  // namespace korvo::generator
