/*
 * Checks how logical coordinates become device pixels, through window, viewport, map mode and
 * world transform. Each test sets up a mapping, changes it in the order in which records would,
 * and sends a point through GetTransform. DeviceMappingMode works from the sizes of a device,
 * WmfMappingMode from the box of a picture.
 */
#include "metafile/playback/mapping_mode.h"

#include <gtest/gtest.h>

#include <limits>

namespace korvo::metafile {
namespace {

// 1920 pixels on 320 millimetres are 6 pixels a millimetre, and the third size tells the same in
// micrometres.
DeviceMappingMode FullHdDevice() { return {{1920, 1080}, {320, 180}, {320'000, 180'000}}; }

TEST(DeviceMappingMode, PlacesAPointInEachMode) {
  // All but the text and isotropic points are 10 mm long: 100 tenths or 1000 hundredths of a
  // millimetre, or 0.3937 inch, which is 566.9 twips. At 6 pixels a millimetre that makes 60.
  struct Case {
    MapMode mode;
    PointF point;  // that lands 60 pixels to the right and, but for text, 60 up
  } cases[] = {{MapMode::kText, {60, 60}},
               {MapMode::kLoMetric, {100, 100}},
               {MapMode::kHiMetric, {1000, 1000}},
               {MapMode::kLoEnglish, {39.37f, 39.37f}},
               {MapMode::kHiEnglish, {393.7f, 393.7f}},
               {MapMode::kTwips, {566.9f, 566.9f}},
               {MapMode::kIsotropic, {100, 100}}};
  for (const auto& [mode, point] : cases) {
    DeviceMappingMode mapping = FullHdDevice();
    mapping.SetMapMode(static_cast<int>(mode));
    const PointF device = mapping.GetTransform().TransformPoint(point);
    EXPECT_NEAR(device.x, 60, 0.05) << static_cast<int>(mode);
    EXPECT_NEAR(device.y, mode == MapMode::kText ? 60 : -60, 0.05) << static_cast<int>(mode);
  }
}

TEST(DeviceMappingMode, KeepsBothAxesAlikeInIsotropicMode) {
  DeviceMappingMode mapping = FullHdDevice();
  mapping.SetMapMode(8);
  mapping.SetWindowExt({100, 100});
  mapping.SetViewportExt({1000, 1000});
  mapping.SetMapMode(7);
  mapping.SetViewportExt({1000, 1000});
  // Taken as they stand, these extents would scale x by 1000 / 200 = 5 and y by 1000 / 100 = 10.
  // Isotropic mode has to bring both to one size, though their signs may differ.
  mapping.SetWindowExt({200, 100});
  const AffineMatrix transform = mapping.GetTransform();
  EXPECT_FLOAT_EQ(std::abs(transform.m11), std::abs(transform.m22));
}

TEST(DeviceMappingMode, ChangesTheWorldBeforeOrAfterItself) {
  const AffineMatrix move = {1, 0, 0, 1, 10, 0};
  // The world doubles already, and the point is x = 1. Moving first gives (1 + 10) * 2 = 22,
  // moving last 1 * 2 + 10 = 12, the move alone 11, and the identity ignores the matrix it is
  // given.
  for (const auto& [mode, x] : {std::pair{WorldTransformMode::kLeftMultiply, 22.0f},
                                {WorldTransformMode::kRightMultiply, 12.0f},
                                {WorldTransformMode::kSet, 11.0f},
                                {WorldTransformMode::kIdentity, 1.0f}}) {
    DeviceMappingMode mapping = FullHdDevice();
    mapping.ModifyWorldTransform({2, 0, 0, 2, 0, 0}, WorldTransformMode::kSet);
    mapping.ModifyWorldTransform(move, mode);
    EXPECT_EQ(mapping.GetTransform().TransformPoint({1, 0}).x, x);
  }
  EXPECT_THROW(FullHdDevice().ModifyWorldTransform({}, static_cast<WorldTransformMode>(5)),
               InvalidOperationException);
}

TEST(DeviceMappingMode, StaysWhereANewMappingWouldNotBeFinite) {
  DeviceMappingMode mapping = FullHdDevice();
  mapping.SetMapMode(7);
  const AffineMatrix before = mapping.GetTransform();
  EXPECT_THROW(mapping.SetWindowExt({0, 0}), IOException);
  constexpr float kHuge = std::numeric_limits<float>::max();
  // This matrix is finite and accepted; only its product with itself overflows.
  mapping.ModifyWorldTransform({kHuge, 0, 0, 1, 0, 0}, WorldTransformMode::kSet);
  EXPECT_THROW(
      mapping.ModifyWorldTransform({kHuge, 0, 0, 1, 0, 0}, WorldTransformMode::kLeftMultiply),
      IOException);
  mapping.ModifyWorldTransform({}, WorldTransformMode::kIdentity);
  // Equality shows that the refused window left no trace either.
  EXPECT_EQ(mapping.GetTransform(), before);
}

TEST(DeviceMappingMode, RefusesAViewportWithoutSize) {
  DeviceMappingMode mapping = FullHdDevice();
  mapping.SetMapMode(8);
  // The setter takes a viewport without width; the error comes when the transform is asked for.
  mapping.SetViewportExt({0, 1});
  EXPECT_THROW(mapping.GetTransform(), InvalidOperationException);
}

TEST(WmfMappingMode, LaysTheWindowOnThePicture) {
  WmfMappingMode mapping({10, 20, 400, 200}, {1280, 1024}, {1, 1});
  EXPECT_TRUE(mapping.GetTransform().IsIdentity());
  mapping.SetViewportExt({1, 1});
  mapping.SetViewportOrg({7, 7});
  mapping.SetWindowOrg({0, 0});
  mapping.SetWindowExt({800, -400});
  // The window fills the box whatever the viewport was set to: 10 + 400 and 20 + 200.
  EXPECT_EQ(mapping.GetTransform().TransformPoint({800, -400}), (PointF{410, 220}));
  mapping.ScaleViewportExt({.yDenom = 2, .yNum = 1, .xDenom = 4, .xNum = 1});
  // Scaling the viewport does count: a quarter of 400 and half of 200, from the same corner.
  EXPECT_EQ(mapping.GetTransform().TransformPoint({800, -400}), (PointF{110, 120}));

  mapping.Restore(WmfMappingMode({0, 0, 400, 200}, {1280, 1024}, {1, 1}).Save());
  mapping.SetMapMode(7);
  mapping.SetWindowExt({100, 100});
  // Isotropic mode takes the smaller of the scales 400 / 100 and 200 / 100, so both sides become
  // 200.
  EXPECT_EQ(mapping.GetTransform().TransformPoint({100, 100}), (PointF{200, 200}));
}

}  // namespace
}  // namespace korvo::metafile
