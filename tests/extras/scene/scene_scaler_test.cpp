/*
 * Builds a small scene whose shapes share a pen and a clip, shrinks its numbers with Rescale and
 * checks that the root's matrix makes up for it.
 */
#include "extras/scene/scene_scaler.h"

#include <gtest/gtest.h>

namespace korvo::scene {
namespace {

std::shared_ptr<const VectorPath> Square(float side) {
  return std::make_shared<const VectorPath>(VectorPath::FromRectangle({0, 0, side, side}));
}

TEST(Rescale, ShrinksNumbersAndLeavesThePictureAsItWas) {
  ContainerNode root;
  root.transform = {2, 0, 0, 2, 30, 40};
  const auto pen = std::make_shared<const drawing::Pen>(drawing::SolidBrushData{}, 8.0f);
  const SharedPath clip = Square(500);
  std::vector<std::shared_ptr<ShapeNode>> shapes;
  for (int i = 0; i < 2; ++i) {
    shapes.push_back(root.Add<ShapeNode>(*Square(1000), pen));
    shapes.back()->clip = clip;
    shapes.back()->transform.dx = 100;
  }
  // A node reached twice must still be scaled once; a second pass would take dx from 25 to 6.25.
  root.children.push_back(shapes[0]);  // once more

  // The largest number, 1000, is within this limit, so nothing changes. The limit of 250 below
  // divides by 4.
  Rescale(root, 2000);
  EXPECT_EQ(shapes[0]->transform.dx, 100);
  Rescale(root, 250);
  // The shared pen is replaced, not changed, and both shapes get the same new one.
  EXPECT_EQ(pen->width, 8);
  EXPECT_EQ(shapes[0]->pen, shapes[1]->pen);
  for (const auto& shape : shapes) {
    EXPECT_EQ(shape->pen->width, 2);
    EXPECT_EQ(shape->transform.dx, 25);
    EXPECT_EQ(PathBoundsVisitor::Measure(shape->path).width, 250);
    EXPECT_EQ(PathBoundsVisitor::Measure(*shape->clip).width, 125);
  }
  EXPECT_EQ(root.transform, (AffineMatrix{8, 0, 0, 8, 30, 40}));
}

}  // namespace
}  // namespace korvo::scene
