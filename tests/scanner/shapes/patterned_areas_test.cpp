/*
 * Paints chequered patches on even gray images and checks which rectangles FindPatternedAreas
 * makes of their block contrasts, including none for faint, narrow, even or tiny input.
 */
#include "scanner/shapes/patterned_areas.h"

#include <gtest/gtest.h>

namespace korvo::scanner {
namespace {

void Chequer(GrayImage& image, const Rectangle& area, int contrast) {
  for (int y = area.y; y < area.Bottom(); ++y) {
    for (int x = area.x; x < area.Right(); ++x) {
      // Cells are 2 by 2 pixels, either 200 or darker by the contrast.
      image.Row(y)[x] = static_cast<uint8_t>((x / 2 + y / 2) % 2 ? 200 : 200 - contrast);
    }
  }
}

TEST(PatternedAreas, HoldWhatMayBeSymbolsWithSomeOfWhatIsAround) {
  GrayImage image(404, 300, 200);
  Chequer(image, {40, 48, 32, 40}, 100);
  Chequer(image, {376, 272, 28, 28}, 100);
  Chequer(image, {200, 48, 60, 60}, 15);  // noise
  Chequer(image, {120, 0, 3, 300}, 100);  // an edge, all the way down
  const GrayFilters::BlockContrast contrast(image);
  // Each area grows by 8 pixels a side: x 40 and width 32 become 32 and 48. The second patch
  // touches the right and bottom edges, so it grows only left and up, and 368 + 36 ends at the
  // image width of 404.
  const std::vector<Rectangle> expected{{32, 40, 48, 56}, {368, 264, 36, 36}};
  EXPECT_EQ(FindPatternedAreas(contrast, image.Size()), expected);
}

TEST(PatternedAreas, AreAllOfATextureAndNothingOfAnEvenOrTinyImage) {
  GrayImage image(120, 90, 200);
  EXPECT_TRUE(FindPatternedAreas(GrayFilters::BlockContrast(image), image.Size()).empty());
  Chequer(image, {0, 0, 120, 90}, 100);
  EXPECT_EQ(FindPatternedAreas(GrayFilters::BlockContrast(image), image.Size()),
            std::vector{Rectangle(0, 0, 120, 90)});
  const GrayImage tiny(3, 2, 0);
  EXPECT_TRUE(FindPatternedAreas(GrayFilters::BlockContrast(tiny), tiny.Size()).empty());
}

}  // namespace
}  // namespace korvo::scanner
