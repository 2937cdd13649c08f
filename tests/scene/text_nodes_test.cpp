#include "scene/text_nodes.h"

#include <gtest/gtest.h>

#include <cmath>

#include "raster/canvas.h"
#include "scene/scene_renderer.h"
#include "text/font_system.h"

namespace korvo::scene {
namespace {

// The columns that have ink in one row: from the first to the last.
std::pair<int, int> InkOfRow(const raster::Pixels& pixels, int y) {
  int first = -1, last = -1;
  for (int x = 0; x < pixels.Width(); ++x) {
    if (pixels.Row(y)[4 * x + 3] < 128) continue;
    if (first < 0) first = x;
    last = x;
  }
  return {first, last};
}

TEST(TextNodes, CharactersAndUnderlineFillTheirWidth) {
  text::TextLayoutRequest request;
  request.text = u"III";
  request.font = std::make_shared<const text::Font>(
      text::kRegular, text::FontSystem::Instance().GetFace(u"Liberation Mono", text::kRegular),
      100.0f);
  request.format = {.leadingMargin = 0, .trailingMargin = 0, .tracking = 2};
  request.isUnderlined = true;
  const text::TextLayoutBox box{{400, 200}, {20, 10}, {400, 200}};
  const auto runs = text::TextLayouter::Layout(request, box);

  raster::Pixels pixels(420, 200);
  raster::Canvas canvas(pixels);
  SceneRenderer().Render(*BuildResult(request, runs), canvas);
  const float baseline = 10 + request.font->GetMeasurer().Ascent();
  // A character is 60 wide, as much follows it, and the stem is in its middle.
  const auto [first, last] = InkOfRow(pixels, static_cast<int>(baseline) - 30);
  EXPECT_NEAR((first + last) / 2.0, 20 + 120 + 30, 1);
  EXPECT_NEAR(last - first, 2 * 120 + 9, 2);
  const auto [begin, end] = InkOfRow(pixels, static_cast<int>(std::lround(baseline + 10.8f)));
  EXPECT_NEAR(begin, 20, 1);
  EXPECT_NEAR(end, 20 + 360, 1);
}

}  // namespace
}  // namespace korvo::scene
