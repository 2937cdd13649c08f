/*
 * Renders a small black square through RenderFit and checks the scale it returns, the pixels at
 * the square's edge and the refusal of a target without width.
 */
#include "extras/scene/render_fit.h"

#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::scene {
namespace {

TEST(RenderFit, FitsASceneIntoATarget) {
  ShapeNode square(
      VectorPath::FromRectangle({0, 0, 2, 2}), nullptr,
      std::make_shared<const drawing::Brush>(drawing::SolidBrushData{drawing::colors::kBlack}));
  raster::Pixels pixels(9, 9);
  raster::Canvas canvas(pixels);
  SceneRenderer renderer;
  // The scale is the smaller of 8 / 4 and 8 / 2. The square, 2 wide, then covers columns 1 to 4,
  // so column 5 stays clear.
  EXPECT_EQ(RenderFit(renderer, square, canvas, {4, 2}, {1, 0, 8, 8}), 2);
  EXPECT_EQ(raster::ToArgb(pixels.Row(3) + 4 * 4), drawing::colors::kBlack.argb);
  EXPECT_EQ(raster::ToArgb(pixels.Row(3) + 4 * 5), 0u);
  EXPECT_THROW(RenderFit(renderer, square, canvas, {4, 2}, {0, 0, 0, 8}), ArgumentException);
}

}  // namespace
}  // namespace korvo::scene
