/*
 * Evens out rectangles with negative sizes, and does the part of a raster operation that needs no
 * image, so that the caller learns from the result whether to stop, copy the image or combine it
 * with the picture.
 */
#include "metafile/playback/playback_device.h"

#include <algorithm>
#include <cmath>

namespace korvo::metafile {

RectangleF Normalized(const RectangleF& r) {
  // An x of 10 with a width of -4 becomes an x of 6 with a width of 4.
  return {std::min(r.x, r.Right()), std::min(r.y, r.Bottom()), std::abs(r.width),
          std::abs(r.height)};
}

PlaybackDevice::Blit PlaybackDevice::FillByOperation(RasterOperation operation,
                                                     const RectangleF& target) {
  using Operation = RasterOperation;
  switch (operation) {
    case Operation::kKeep:
      return Blit::kDone;
    case Operation::kBlackness:
      FillRectangle(target, drawing::colors::kBlack);
      return Blit::kDone;
    case Operation::kWhiteness:
      FillRectangle(target, drawing::colors::kWhite);
      return Blit::kDone;
    case Operation::kPatCopy:
      FillRectangle(target);
      return Blit::kDone;
    case Operation::kPatInvert:
    case Operation::kPatAnd:
      // The brush simply covers the area here, so the caller is told that the operation is not
      // finished.
      FillRectangle(target);
      return Blit::kIncomplete;
    case Operation::kSrcCopy:
      return Blit::kCopyImage;
    case Operation::kSrcErase:
    case Operation::kSrcInvert:
    case Operation::kSrcAnd:
    case Operation::kMergePaint:
    case Operation::kSrcPaint:
      return Blit::kCombineImage;
  }
  // Numbers that the enum does not name end here, with nothing drawn.
  return Blit::kIncomplete;
}

}  // namespace korvo::metafile
