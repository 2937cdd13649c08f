/*
 * Times how long Korvo and zint take to encode the same text as a QR Code, Aztec or PDF417 symbol.
 * The benchmark's argument is the text length, and both sides build a fresh encoder in each round,
 * so setting up is part of the time.
 */
#include <benchmark/benchmark.h>
#include <zint.h>

#include <string>

#include "generator/renderer_factory.h"

namespace korvo::generator {
namespace {

// `length` letters: a symbol of one segment in byte mode for both.
std::string Letters(int64_t length) {
  std::string text;
  // As 7 and 26 share no factor, all letters come before one repeats: a, h, o, v, c.
  for (int i = 0; i < length; ++i) text += static_cast<char>('a' + i * 7 % 26);
  return text;
}

void Korvo(benchmark::State& state, SymbologyType symbology) {
  GeneratorSettings settings;
  settings.symbology = symbology;
  settings.SetData(FromUtf8(Letters(state.range(0))));
  for (auto _ : state) {
    const auto renderer = SymbologyFactory::Create(settings);
    // The pattern is fetched only after this step, and handed on so that the compiler cannot drop
    // the work.
    renderer->PrepareEncoding();
    benchmark::DoNotOptimize(renderer->GetPattern().data());
  }
}

void Zint(benchmark::State& state, int symbology) {
  const std::string text = Letters(state.range(0));
  for (auto _ : state) {
    zint_symbol* symbol = ZBarcode_Create();
    symbol->symbology = symbology;
    const auto* bytes = reinterpret_cast<const unsigned char*>(text.data());
    // Codes below ZINT_ERROR are warnings, with which the symbol is still made.
    if (ZBarcode_Encode(symbol, bytes, static_cast<int>(text.size())) >= ZINT_ERROR) {
      state.SkipWithError(symbol->errtxt);
    }
    benchmark::DoNotOptimize(symbol->encoded_data);
    ZBarcode_Delete(symbol);
  }
}

// A short text, and one that takes about the largest symbol.
BENCHMARK_CAPTURE(Korvo, QrCode, SymbologyType::QR)->Arg(100)->Arg(2953);
BENCHMARK_CAPTURE(Zint, QrCode, BARCODE_QRCODE)->Arg(100)->Arg(2953);
BENCHMARK_CAPTURE(Korvo, Aztec, SymbologyType::Aztec)->Arg(100)->Arg(3000);
BENCHMARK_CAPTURE(Zint, Aztec, BARCODE_AZTEC)->Arg(100)->Arg(3000);
BENCHMARK_CAPTURE(Korvo, Pdf417, SymbologyType::Pdf417)->Arg(100)->Arg(1000);
BENCHMARK_CAPTURE(Zint, Pdf417, BARCODE_PDF417)->Arg(100)->Arg(1000);

}  // namespace
}  // namespace korvo::generator
