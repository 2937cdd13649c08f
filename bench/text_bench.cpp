/*
 * Times ToUtf8 on a text of 1000 letters that each need two bytes.
 */
#include <benchmark/benchmark.h>

#include "common/text.h"

namespace korvo {
namespace {

void TextToUtf8(benchmark::State& state) {
  const Text text(1000, u'é');
  for (auto _ : state) benchmark::DoNotOptimize(ToUtf8(text));
}
BENCHMARK(TextToUtf8);

}  // namespace
}  // namespace korvo
