#pragma once

#include <cstdint>

#include "tests/support/gray_picture.h"

namespace korvo::bench {

// A page full of symbols that look whole and say nothing, as somebody makes it who wants to keep a
// scanner busy. Types, sizes, distances and what is wrong with them come from the seed.
peers::GrayPicture DrawHostilePage(int side, uint32_t seed);

}  // namespace korvo::bench
