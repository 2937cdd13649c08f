#include "drawing/colors.h"

#include <gtest/gtest.h>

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
  EXPECT_EQ(holder.Matrix()->elements[0][1], 12);
  EXPECT_FALSE(holder.Matrix()->IsIdentity());
}

TEST(ArgbColor, ClampsItsChannels) {
  const ArgbColor color(300, -5, 128, 256);
  EXPECT_EQ(color.argb, 0xFF0080FFu);
  EXPECT_EQ(color.Green(), 128);
}

}  // namespace
}  // namespace korvo::drawing
