#pragma once

#include <string>
#include <vector>

#include "bench/dice.h"
#include "bench/random_symbols.h"
#include "common/geometry.h"
#include "tests/support/gray_picture.h"

// What people hold telephones over, as these see it.
namespace korvo::bench {

struct SheetLabel {
  const Symbology* symbology;
  std::string text;
  Rectangle place = {};    // on the page, with its quiet zone
  bool isDamaged = false;  // or not wholly in the picture
};

struct Sheet {
  std::string name;
  peers::GrayPicture page;
  std::vector<SheetLabel> labels;
  double module = 0;  // of the smallest symbol in a photograph, in pixels
};

// A whole page of labels, from a little aside and often turned.
Sheet PhotographPage(const Sheet& sheet, Dice& dice);

// Price labels on the rails of a shelf full of goods, 12 to 50 megapixels.
Sheet PhotographShelf(Dice& dice);

// A box, letter or label with one to three symbols, 12 megapixels: close, or somewhere on a table
// among others.
Sheet PhotographThing(bool isClose, Dice& dice);

}  // namespace korvo::bench
