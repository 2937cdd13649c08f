#pragma once

#include "scanner/context/decode_result.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Removes linear results that no check character proves, unless the picture around their bars and
// other lines across them look as they do for a whole symbol. `asked` is the scan's set of types.
void CheckNeighbourProfiles(const GrayImage& image, BarCodeReadType asked,
                            DecodeResultList& results);

}  // namespace korvo::scanner
