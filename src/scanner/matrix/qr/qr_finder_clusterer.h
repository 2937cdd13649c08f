#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/qr/finder_records.h"

// Finds the square targets that mark three corners of a QR Code and the one of a Micro QR Code. On
// every line through their centre dark, light, dark, light and dark runs are 1, 1, 3, 1 and 1
// modules long, however the symbol is turned or tilted.
namespace korvo::scanner::QrFinderClusterer {

// What is looked at as a finder pattern: its middle is so many tenths as wide as the widest of the
// runs around it, which has a third of its modules.
enum LeastMiddle : int {
  kUsual = 16,  // textures are full of others
  kTiny = 15,   // modules of hardly more than a pixel, some of which were rounded to two
};

// All of a thresholded picture that are not among `candidates` yet, dark on light and light on
// dark, from top to bottom. In an enlarged picture no module has less than two pixels.
void FindCandidates(const GrayImage& binary, std::vector<FinderCandidate>& candidates,
                    bool isEnlarged = false, LeastMiddle leastMiddle = kUsual);

}  // namespace korvo::scanner::QrFinderClusterer
