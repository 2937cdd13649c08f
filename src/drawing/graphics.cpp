/*
 * Draws pictures onto the pixels of another picture through one canvas. The shorter calls work out
 * the missing rectangle and end in DrawImageRect, which hands the pixels to the canvas.
 */
#include "drawing/graphics.h"

namespace korvo::drawing {

namespace {

RectangleF Bounds(const Image& image) { return ToFloat({0, 0, image.Width(), image.Height()}); }

}  // namespace

Graphics::Graphics(Image& image, bool scaleByResolution) : canvas_(image.Pixels()) {
  if (!scaleByResolution) return;
  // At 192 dots per inch the scale is 2, so the coordinate 96 lands on pixel 192.
  canvas_.SetMatrix(
      {image.GetHorizontalResolution() / 96, 0, 0, image.GetVerticalResolution() / 96, 0, 0});
}

void Graphics::DrawImage(const Image& image, const RectangleF& target) {
  DrawImageRect(image, target, Bounds(image));
}

void Graphics::DrawImageAt(const Image& image, float x, float y) {
  DrawImage(image, {x, y, Bounds(image).width, Bounds(image).height});
}

void Graphics::DrawImageRect(const Image& image, const RectangleF& target,
                             const RectangleF& source) {
  canvas_.DrawPixels(image.Pixels(), source, target, false);
}

}  // namespace korvo::drawing
