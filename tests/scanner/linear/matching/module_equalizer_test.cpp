/*
 * Checks that the equalizer recovers a symbol's modules from one row of pixels in which the bars
 * can't simply be measured. zint gives both the picture and the list of modules behind it, so each
 * reading is compared with what was really drawn. Places that can't hold a symbol must yield no
 * reading at all.
 */
#include "scanner/linear/matching/module_equalizer.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

// Bars are blurred over a module and more, a pixel wide, or deep in noise.
TEST(ModuleEqualizer, TellsModulesThatHaveNoRuns) {
  const struct {
    double module, blur, noise;
  } wears[] = {{2.3, 2, 0}, {3.7, 3.3, 0}, {1.5, 0.1, 0}, {1.2, 0.1, 0}, {2.3, 0.1, 25}, {2, 1, 8}};
  std::mt19937 random(2);
  for (const auto& [module, blur, noise] : wears) {
    for (int i = 0; i < 20; ++i) {
      const std::string text = std::to_string(100000 + random() % 900000);
      const auto modules = peers::ZintModules({}, text)[0];
      const auto picture =
          peers::AddNoise(peers::Blur(peers::DrawZint({}, text, module), blur), noise, random());
      const ModuleEqualizer equalizer({picture.pixels.data() + picture.height / 2 * picture.width,
                                       static_cast<size_t>(picture.width)});
      const int count = static_cast<int>(modules.size());
      // The ends are known to a third of a module.
      const double begin = (10 + random() % 7 / 10.0 - 0.3) * module;
      // Only the two outermost modules are told; those between must come from the samples. Begin
      // and end shift together by up to 0.3 module, which is 0.6 pixels where a module has 2.
      std::vector<ModuleEqualizer::Module> symbol(count, ModuleEqualizer::Module::Unknown);
      symbol.front() = symbol.back() = ModuleEqualizer::Module::Dark;
      const auto reading = equalizer.Read(symbol, begin, begin + count * module);
      ASSERT_TRUE(reading);
      EXPECT_TRUE(std::ranges::equal(reading->modules, modules)) << module << " " << blur;
    }
  }
}

TEST(ModuleEqualizer, RefusesPlacesWithoutRoom) {
  const std::vector<uint8_t> samples(40, 200);
  const ModuleEqualizer equalizer(samples);
  const std::vector<ModuleEqualizer::Module> symbol(95, ModuleEqualizer::Module::Unknown);
  // 95 modules in 20 pixels would get about a fifth of a pixel each. The next calls give no
  // modules, an end that lies before the beginning, and no samples.
  EXPECT_FALSE(equalizer.Read(symbol, 10, 30));
  EXPECT_FALSE(equalizer.Read({}, 10, 30));
  EXPECT_FALSE(equalizer.Read({symbol.data(), 10}, 30, 10));
  EXPECT_FALSE(ModuleEqualizer({}).Read({symbol.data(), 10}, 0, 40));
}

}  // namespace
}  // namespace korvo::scanner
