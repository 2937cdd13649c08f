#include <benchmark/benchmark.h>
#include <zint.h>

#include <string>

#include "generator/renderer_factory.h"

namespace korvo::generator {
namespace {

// `length` letters: a symbol of one segment in byte mode for both.
std::string Letters(int64_t length) {
  std::string text;
  for (int i = 0; i < length; ++i) text += static_cast<char>('a' + i * 7 % 26);
  return text;
}

void QrCode(benchmark::State& state) {
  GeneratorSettings settings;
  settings.symbology = SymbologyType::QR;
  settings.SetData(FromUtf8(Letters(state.range(0))));
  for (auto _ : state) {
    const auto renderer = CreateRenderer(settings);
    renderer->PrepareEncoding();
    benchmark::DoNotOptimize(renderer->GetPattern().data());
  }
}
BENCHMARK(QrCode)->Arg(100)->Arg(2953);

void QrCodeZint(benchmark::State& state) {
  const std::string text = Letters(state.range(0));
  for (auto _ : state) {
    zint_symbol* symbol = ZBarcode_Create();
    symbol->symbology = BARCODE_QRCODE;
    const auto* bytes = reinterpret_cast<const unsigned char*>(text.data());
    if (ZBarcode_Encode(symbol, bytes, static_cast<int>(text.size())) >= ZINT_ERROR) {
      state.SkipWithError(symbol->errtxt);
    }
    benchmark::DoNotOptimize(symbol->encoded_data);
    ZBarcode_Delete(symbol);
  }
}
BENCHMARK(QrCodeZint)->Arg(100)->Arg(2953);

}  // namespace
}  // namespace korvo::generator
