#pragma once

#include "bench/dice.h"
#include "scanner/imaging/perspective.h"
#include "tests/support/gray_picture.h"

// What a telephone makes of something flat, quickly enough for pictures of 50 megapixels.
namespace korvo::bench {

scanner::PointQuad CornersOf(const Rectangle& place);

struct Shot {
  Size size = {};
  scanner::PointQuad corners = {};  // where those of the scene lie in the photograph
  double softness = 0.6;            // of the lens, in pixels
  uint8_t around = 60;              // the shade of what the scene does not cover
};

// With uneven light, noise, the sharpening that telephones do, and what JPEG loses.
peers::GrayPicture TakePhotograph(const peers::GrayPicture& scene, const Shot& shot, Dice& dice);

// Puts something on a page, its corners at these places.
void Lay(peers::GrayPicture& page, const peers::GrayPicture& thing,
         const scanner::PointQuad& corners);

// A rectangle that is turned about its middle, then each corner moved by up to `most`, as
// perspective does.
scanner::PointQuad Place(PointF middle, SizeF size, double degrees, double most, Dice& dice);

// Where the places of a picture are seen whose corners lie at these.
scanner::PointQuad Seen(const Rectangle& place, Size picture, const scanner::PointQuad& corners);

}  // namespace korvo::bench
