#pragma once

#include <string>
#include <vector>

#include "tests/support/gray_picture.h"

namespace korvo::peers {

// All symbols that zxing-cpp finds. `formats` is a list of its format names ("Code128|EAN13"),
// empty for all. Debian's build aborts now and then where it may look at the picture in smaller
// sizes too, and on some photographs even without.
std::vector<Reading> ReadZxing(const GrayPicture& picture, const std::string& formats = "",
                               bool tryDownscale = false);

// Their texts in a row.
inline std::string ReadTexts(const GrayPicture& picture) {
  std::string texts;
  for (const Reading& reading : ReadZxing(picture)) texts += reading.text;
  return texts;
}

}  // namespace korvo::peers
