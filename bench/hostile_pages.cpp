/*
 * Draws a square page of damaged symbols that depends only on its side and seed. A few kinds of
 * symbols are drawn as modules, damaged, enlarged to tiles and laid in rows until the page is
 * full; then the whole page may be turned, blurred, recolored and made noisy. One Dice runs
 * through all steps, so a further roll changes everything after it.
 */
#include "bench/hostile_pages.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <vector>

#include "bench/dice.h"
#include "bench/sharp_symbols.h"
#include "common/geometry.h"
#include "common/numbers.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

// As often between 1 and 2 as between 10 and 20.
int Around(Dice& dice, double least, double most) {
  // The roll is an exponent: a roll of 0.5 between 1 and 60 gives about 7.7, not 30. `least` must
  // be above zero.
  return ToInt(least * std::pow(most / least, dice.Next(0, 1)));
}

GrayPicture DrawModules(const SharpKind& kind, Dice& dice) {
  while (true) {
    try {
      const GrayPicture modules = kind.draw(dice.Engine()).modules;
      // A `lowest` of zero marks symbols that are not made of bars; they stay as drawn.
      if (!kind.lowest) return modules;
      GrayPicture bars(modules.width, Around(dice, kind.lowest, 60));
      // The middle row, repeated below, makes bars of the chosen height. The division must come
      // before the multiplication, or the copy could start in the middle of a row.
      const auto row = modules.pixels.begin() + (modules.height - 1) / 2 * modules.width;
      for (int y = 0; y < bars.height; ++y) std::copy_n(row, bars.width, &bars.At(0, y));
      return bars;
    } catch (const std::runtime_error&) {
      // Another text has a symbol.
    }
  }
}

// Bars are flipped as a whole.
void FlipModules(GrayPicture& modules, bool areBars, Dice& dice) {
  // Between 0.3 and 32 percent of the modules, with small shares as likely as large ones.
  const double share = std::pow(10, dice.Next(-2.5, -0.5));
  for (int y = 0; y < modules.height; ++y) {
    for (int x = 0; x < modules.width; ++x) {
      // The first row is finished by now, and the others copy it, so each bar keeps one color over
      // its height.
      if (areBars && y > 0) {
        modules.At(x, y) = modules.At(x, 0);
      } else if (dice.Next(0, 1) < share) {
        modules.At(x, y) ^= 255;
      }
    }
  }
}

// The size is chosen first and the place from what is left, so the part stays inside: 8 of 21
// columns can start at 0 to 13.
Rectangle ChoosePart(const GrayPicture& modules, Dice& dice) {
  const int width = ToInt(dice.Next(1, modules.width));
  const int height = ToInt(dice.Next(1, modules.height));
  return {ToInt(dice.Next(0, modules.width - width)), ToInt(dice.Next(0, modules.height - height)),
          width, height};
}

GrayPicture CutOut(const GrayPicture& modules, const Rectangle& part) {
  GrayPicture cut(part.width, part.height);
  peers::Paste(cut, modules, -part.x, -part.y);
  return cut;
}

// Half of the rows, or of the columns, change places with the others.
void Exchange(GrayPicture& modules, bool areRows, Dice& dice) {
  const GrayPicture old = modules;
  // All rows or columns move round by `offset`: of ten rows with offset 3, row 0 shows the old row
  // 3 and row 9 the old row 2. The copy is needed as the modules are overwritten meanwhile.
  const int count = areRows ? old.height : old.width, offset = dice.Seed() % count;
  for (int y = 0; y < old.height; ++y) {
    for (int x = 0; x < old.width; ++x) {
      modules.At(x, y) =
          areRows ? old.At(x, (y + offset) % count) : old.At((x + offset) % count, y);
    }
  }
}

GrayPicture Damage(GrayPicture modules, bool areBars, Dice& dice) {
  // Three of the eight values flip modules, and one leaves the symbol whole.
  switch (dice.Seed() % 8) {
    case 0:
      return modules;
    case 1:
      return CutOut(modules, ChoosePart(modules, dice));
    case 2:
      // The rows of bars are all alike, so exchanging them would change nothing; their columns are
      // exchanged instead.
      Exchange(modules, !areBars, dice);
      return modules;
    case 3: {
      const Rectangle part = ChoosePart(modules, dice);
      const uint8_t shade = dice.Once(2) ? 0 : 255;
      peers::Paste(modules, GrayPicture(part.width, part.height, shade), part.x, part.y);
      return modules;
    }
    case 4: {
      // One bar less.
      const int width = 1 + dice.Seed() % 3;
      peers::Paste(modules, GrayPicture(width, modules.height),
                   dice.Seed() % std::max(1, modules.width - width), 0);
      return modules;
    }
    default:
      FlipModules(modules, areBars, dice);
      return modules;
  }
}

std::vector<GrayPicture> MakeTiles(int side, Dice& dice) {
  std::vector<const SharpKind*> kinds;
  for (int i = dice.Once(2) ? 1 : 1 + dice.Seed() % 4; i > 0; --i) {
    kinds.push_back(&SharpKinds()[dice.Seed() % SharpKinds().size()]);
  }
  const double module = dice.Once(2) ? 1 + dice.Seed() % 4 : dice.Next(1, 4);
  const bool isRounded = dice.Once(2);
  const int largest = Around(dice, 10, side);
  std::vector<GrayPicture> tiles;
  // Counts down to 0 inclusive, which makes 2 to 31 tiles. The kinds take turns.
  for (int i = Around(dice, 1, 30); i >= 0; --i) {
    const SharpKind& kind = *kinds[i % kinds.size()];
    const GrayPicture symbol = Damage(DrawModules(kind, dice), kind.lowest > 0, dice);
    const GrayPicture tile =
        isRounded ? peers::ResizeRounded(symbol, module) : peers::Resize(symbol, module);
    // Large tiles lose their right and lower parts, but the limit is never below 20 pixels.
    tiles.push_back(CutOut(tile, {0, 0, std::min(tile.width, std::max(largest, 20)),
                                  std::min(tile.height, std::max(largest, 20))}));
  }
  return tiles;
}

// In rows, each as high as its highest.
GrayPicture Pave(int side, const std::vector<GrayPicture>& tiles, Dice& dice) {
  GrayPicture page(side, side);
  // Distances go from 0 to 59 pixels; at 0 the tiles touch.
  const int beside = Around(dice, 1, 60) - 1, below = Around(dice, 1, 60) - 1;
  for (int y = 0, highest = 0; y < side; y += highest + below) {
    // Starts at 1 so that each row moves y on.
    highest = 1;
    for (int x = 0; x < side;) {
      const GrayPicture& tile = tiles[dice.Seed() % tiles.size()];
      peers::Paste(page, tile, x, y);
      x += tile.width + beside;
      highest = std::max(highest, tile.height);
    }
  }
  return page;
}

GrayPicture TurnOver(const GrayPicture& page, double degrees) {
  const GrayPicture turned = peers::Turn(page, degrees);
  // Cuts the middle out, so the page keeps its size: from 1414 turned columns for a page of 1000,
  // x starts at 207.
  const int x = (turned.width - page.width) / 2, y = (turned.height - page.height) / 2;
  return CutOut(turned, {x, y, page.width, page.height});
}

}  // namespace

GrayPicture DrawHostilePage(int side, uint32_t seed) {
  Dice dice(seed);
  const std::vector<GrayPicture> tiles = MakeTiles(side, dice);
  GrayPicture page = Pave(side, tiles, dice);
  if (dice.Once(4)) page = TurnOver(page, dice.Once(3) ? 90 : dice.Next(0, 360));
  if (dice.Once(6)) page = peers::Blur(page, dice.Next(0.5, 2.5));
  if (dice.Once(6)) page = peers::Recolor(page, ToInt(dice.Next(0, 255)), ToInt(dice.Next(0, 255)));
  if (dice.Once(6)) page = peers::AddNoise(page, dice.Next(2, 60), seed);
  return page;
}

}  // namespace korvo::bench
