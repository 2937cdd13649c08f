/*
 * Checks how color matrices are collected and applied to a pixel together with a remap table and a
 * threshold. In elements[from][to] the row is the channel read and the column the one written; row
 * 4 adds constants.
 */
#include "extras/drawing/color_matrix.h"

#include <gtest/gtest.h>

#include "tests/support/changed_pixel.h"

namespace korvo::drawing {
namespace {

TEST(ColorMatrixHolder, AddsUpWhatItIsGiven) {
  ColorMatrix doubledRed, redToGreen;
  doubledRed.elements[0][0] = 2;
  redToGreen.elements[0][0] = 0;
  redToGreen.elements[0][1] = 3;
  ColorMatrixHolder holder;
  EXPECT_FALSE(holder.Matrix());
  holder.SetMatrix(doubledRed);
  holder.SetMatrix(doubledRed);
  holder.SetMatrix(redToGreen);
  // Matrices are multiplied in the order given: 2 * 2 * 3 = 12.
  EXPECT_EQ(holder.Matrix()->elements[0][1], 12);
  EXPECT_FALSE(holder.Matrix()->IsIdentity());
}

TEST(ColorMatrixApplier, ChangesColors) {
  const auto threshold = [](float level) {
    return [=](raster::Pixels& p) { ColorMatrixApplier::ApplyThreshold(p, level); };
  };
  // One channel at the threshold is enough to turn the pixel white: 0x80 is 128 / 255 = 0.502. The
  // alpha stays. A negative level changes nothing.
  EXPECT_EQ(After(0xC8800A0A, threshold(0.5f)), 0xC8FFFFFF);
  EXPECT_EQ(After(0xFF7F7F7F, threshold(0.5f)), 0xFF000000);
  EXPECT_EQ(After(0xFF7F7F7F, threshold(-1)), 0xFF7F7F7F);

  ColorMatrix matrix;
  matrix.elements[3][3] = 0.5f;  // half the alpha
  matrix.elements[0][0] = 0;     // red becomes green
  matrix.elements[0][1] = 1;
  matrix.elements[4][2] = 1;  // full blue
  ColorMatrixHolder attributes;
  const auto apply = [&](raster::Pixels& p) { ColorMatrixApplier::Apply(p, attributes); };
  EXPECT_EQ(After(0xFFFF0000, apply), 0xFFFF0000);
  attributes.SetMatrix(matrix);
  EXPECT_EQ(After(0xFFFF0000, apply), 0x8000FFFF);
  attributes.remapTable = {{0xFFFF0000, 0xFF000000}};
  // The table comes first: red turns black, so the matrix has no red left to move to green.
  EXPECT_EQ(After(0xFFFF0000, apply), 0x800000FF);
  attributes.threshold = 1;
  // The threshold comes last and sees the full blue that the matrix added.
  EXPECT_EQ(After(0xFFFF0000, apply), 0x80FFFFFF);
}

}  // namespace
}  // namespace korvo::drawing
