#pragma once

#include <span>

#include "bench/dice.h"
#include "tests/support/gray_picture.h"

// What printers, things, light and cameras do to symbols with modules of 2 to 4 pixels.
namespace korvo::bench {

struct Damage {
  const char* name;
  peers::GrayPicture (*apply)(const peers::GrayPicture& picture, Dice& dice);
};

// One by one, in the order in which they happen.
std::span<const Damage> Damages();
// Several of them at once.
const Damage& Mix();
// What most people send: a little of most.
const Damage& Snapshot();

}  // namespace korvo::bench
