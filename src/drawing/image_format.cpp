#include "drawing/image_format.h"

namespace korvo::drawing {

ImageInfo ImageInfo::FromBounds(int32_t left, int32_t top, int32_t right, int32_t bottom,
                                double horizontalDpi, double verticalDpi) {
  ImageInfo info;
  info.left = left;
  info.top = top;
  info.width = right - left;
  info.height = bottom - top;
  info.defaultResolution = horizontalDpi == 0 || verticalDpi == 0;
  if (info.defaultResolution) return info;
  info.horizontalResolution = horizontalDpi;
  info.verticalResolution = verticalDpi;
  return info;
}

ImageInfo ImageInfo::FromExtent(int32_t left, int32_t top, int32_t right, int32_t bottom,
                                int64_t horizontalExtent, int64_t verticalExtent) {
  const auto resolution = [](double pixels, int64_t extent) {
    return extent == 0 ? 0 : pixels / (static_cast<double>(extent) / 914400);
  };
  return FromBounds(left, top, right, bottom,
                    resolution(static_cast<double>(right) - left, horizontalExtent),
                    resolution(static_cast<double>(bottom) - top, verticalExtent));
}

}  // namespace korvo::drawing
