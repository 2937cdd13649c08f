/*
 * Times how long it takes to get Arial and measure a short text, from a new registry that scans
 * the font folders, from one made after the font was already in use, and through Font::FromFamily.
 * Fontconfig's search for the same family stands beside them for comparison.
 */
#include <benchmark/benchmark.h>
#include <fontconfig/fontconfig.h>

#include "text/font.h"
#include "text/installed_fonts.h"

namespace korvo::text {
namespace {

constexpr TextView kCaption = u"4006381333931";

// What the first text of a process costs: the folders are scanned and a family is read.
void FirstText(benchmark::State& state) {
  // Registry and scanner are made anew in each round, so neither carries anything over.
  for (auto _ : state) {
    FontFamilyRegistry registry({std::make_shared<FontFolderScanner>()});
    const Font font(kRegular, registry.GetFamily(u"Arial", kRegular), 10);
    benchmark::DoNotOptimize(font.MeasureString(kCaption));
  }
}
// Real time includes waiting for files, which CPU time would leave out.
BENCHMARK(FirstText)->Unit(benchmark::kMicrosecond)->UseRealTime();

// The same task for fontconfig, which finds its fonts in cache files.
void FirstMatchOfFontconfig(benchmark::State& state) {
  for (auto _ : state) {
    FcConfig* config = FcInitLoadConfigAndFonts();
    FcPattern* pattern = FcNameParse(reinterpret_cast<const FcChar8*>("Arial"));
    // Both substitutions must come before FcFontMatch, which expects a completed pattern.
    FcConfigSubstitute(config, pattern, FcMatchPattern);
    FcDefaultSubstitute(pattern);
    FcResult result = FcResultNoMatch;
    FcPatternDestroy(FcFontMatch(config, pattern, &result));
    FcPatternDestroy(pattern);
    FcConfigDestroy(config);
  }
}
BENCHMARK(FirstMatchOfFontconfig)->Unit(benchmark::kMicrosecond)->UseRealTime();

void LaterText(benchmark::State& state) {
  // Asked for once outside the loop, so the first load is not timed.
  Font::FromFamily(u"Arial", kRegular, 10);
  for (auto _ : state) {
    const Font font = Font::FromFamily(u"Arial", kRegular, 10);
    benchmark::DoNotOptimize(font.MeasureString(kCaption));
  }
}
BENCHMARK(LaterText)->Unit(benchmark::kMicrosecond);

void FirstTextOfASecondThread(benchmark::State& state) {
  Font::FromFamily(u"Arial", kRegular, 10);
  for (auto _ : state) {
    FontFamilyRegistry registry;
    const Font font(kRegular, registry.GetFamily(u"Arial", kRegular), 10);
    benchmark::DoNotOptimize(font.MeasureString(kCaption));
  }
}
BENCHMARK(FirstTextOfASecondThread)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace korvo::text
