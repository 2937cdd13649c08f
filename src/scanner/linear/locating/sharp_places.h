#pragma once

#include <vector>

#include "scanner/shapes/region_finder.h"

namespace korvo::scanner {

struct SharpPlaces {
  std::vector<BarPlace> symbols;
  bool areAll = true;       // but for what is much lower, nothing else is there
  bool isSearched = false;  // so that without symbols there are no sharp bars
};

// Where a computer drew the picture, bars end together and paper follows. That tells the places of
// symbols apart that share one, above or beside each other or among letters, and finds the rest of
// a symbol of which a place holds a part. None where the place is that of one symbol, and in
// photographs.
SharpPlaces FindSharpPlaces(const GrayImage& image, const BarPlace& place);

}  // namespace korvo::scanner
