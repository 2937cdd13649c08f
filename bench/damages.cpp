/*
 * Spoils a clean picture of a symbol in ways that can be repeated. Each damage is a plain function
 * from a picture to a new one that throws its own strength with the caller's Dice, so the state of
 * the dice decides the result. The mix walks through the table of single damages and feeds each
 * chosen one the result of the one before, while the snapshot is a fixed chain of mild ones.
 * Callers get references to constant tables, which stay valid as long as the program runs.
 */
#include "bench/damages.h"

#include <algorithm>

#include "tests/support/pages.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

GrayPicture Tilt(const GrayPicture& picture, Dice& dice) {
  // Corners move inwards by up to a quarter of the shorter side, so left ones stay left of right
  // ones: at 200 x 100 pixels by at most 25.
  const double width = picture.width, height = picture.height, most = std::min(width, height) / 4;
  const auto in = [&] { return dice.Next(0, most); };
  return peers::Tilt(
      picture, picture.width, picture.height,
      {{{in(), in()}, {width - in(), in()}, {width - in(), height - in()}, {in(), height - in()}}});
}

// On a page with text or things, beside another symbol.
GrayPicture PutOnPage(const GrayPicture& picture, Dice& dice) {
  // Wider and higher than the symbol in any case, so that neither room below gets negative. A
  // symbol 500 pixels wide gets a page of 750 and starts somewhere from 0 to 250.
  const int width = std::max(640, picture.width * 3 / 2), height = picture.height + 400;
  GrayPicture page =
      dice.Once(2) ? peers::TextPage(width, height) : peers::PhotoPage(width, height);
  const auto place = [&](int room) { return static_cast<int>(dice.Next(0, room)); };
  peers::Paste(page, picture, place(width - picture.width), place(height - picture.height));
  return page;
}

// In the order in which they happen: the printer, the thing, the light, the camera, the file.
constexpr Damage kDamages[] = {
    {"rows",
     [](const GrayPicture& p, Dice& d) { return DropRows(p, d.Next(0.05, 0.3), d.Seed()); }},
    {"columns",
     [](const GrayPicture& p, Dice& d) { return DropColumns(p, d.Next(0.005, 0.03), d.Seed()); }},
    {"colours",
     [](const GrayPicture& p, Dice& d) {
       // The second shade is made from the first, so it is at least 30 lighter, and it stays below
       // 230, within a byte.
       const int dark = static_cast<int>(d.Next(20, 110));
       return Recolor(p, dark, dark + static_cast<int>(d.Next(30, 120)));
     }},
    {"inverted", [](const GrayPicture& p, Dice&) { return Recolor(p, 240, 15); }},
    {"bent", [](const GrayPicture& p, Dice& d) { return Bend(p, d.Next(60, 150)); }},
    {"crumpled", [](const GrayPicture& p,
                    Dice& d) { return Crumple(p, d.Next(1, 4), d.Next(50, 200), d.Seed()); }},
    {"finger",
     [](const GrayPicture& p, Dice& d) {
       // Measured by the width of the picture, so that small and large symbols lose a similar
       // share.
       return CoverWithFinger(p, p.width * d.Next(0.2, 0.7), d.Next(0.3, 0.7));
     }},
    {"turned", [](const GrayPicture& p, Dice& d) { return Turn(p, d.Next(0, 360)); }},
    {"tilted", [](const GrayPicture& p, Dice& d) { return Tilt(p, d); }},
    {"busy", PutOnPage},
    {"shadow",
     [](const GrayPicture& p, Dice& d) { return CastShadow(p, d.Next(0.2, 0.6), d.Next(0, 360)); }},
    {"glare",
     [](const GrayPicture& p, Dice& d) {
       return Glare(p, d.Next(0, p.width), d.Next(0, p.height), p.height * d.Next(0.2, 0.6));
     }},
    {"defocus", [](const GrayPicture& p, Dice& d) { return Defocus(p, d.Next(1, 3)); }},
    {"moved", [](const GrayPicture& p, Dice& d) { return Move(p, d.Next(2, 8), d.Next(0, 180)); }},
    {"tiny", [](const GrayPicture& p, Dice& d) { return Resize(p, d.Next(0.35, 0.7)); }},
    {"enlarged", [](const GrayPicture& p, Dice& d) { return LoseDetail(p, d.Next(1.5, 3)); }},
    {"noisy", [](const GrayPicture& p, Dice& d) { return AddNoise(p, d.Next(10, 50), d.Seed()); }},
    {"jpeg",
     [](const GrayPicture& p, Dice& d) { return Compress(p, static_cast<int>(d.Next(8, 40))); }},
};

constexpr Damage kMix = {"mix", [](const GrayPicture& picture, Dice& dice) {
                           GrayPicture result = picture;
                           // With 18 damages and a chance of one in five for each, 3.6 come
                           // together on average. The order of the table matters, as each works on
                           // what the earlier ones left.
                           for (const Damage& damage : kDamages) {
                             if (dice.Once(5)) result = damage.apply(result, dice);
                           }
                           // Happens even if no damage was thrown, so that a mix is never a clean
                           // drawing.
                           return Compress(AddNoise(result, 3, dice.Seed()), 70);
                         }};

// What most people send: a telephone held over a thing, not quite still, not quite near enough.
constexpr Damage kSnapshot = {
    "snapshot", [](const GrayPicture& picture, Dice& dice) {
      // The ranges do not meet: the two shades differ by about 80 at least.
      GrayPicture result = Recolor(picture, static_cast<int>(dice.Next(10, 60)),
                                   static_cast<int>(dice.Next(140, 235)));
      // Tilt with two arguments is the one above, which throws its own corners; the other
      // functions are found in peers through the type of the picture.
      result = Turn(Tilt(result, dice), dice.Next(-15, 15));
      // A module of 2 pixels can shrink to 0.8 here, before the blur that follows.
      result = Shade(Resize(result, dice.Next(0.4, 1)), dice.Next(0.5, 1));
      result = Move(Defocus(result, dice.Next(0.5, 1.7)), dice.Next(0, 2), dice.Next(0, 180));
      return Compress(AddNoise(result, dice.Next(2, 10), dice.Seed()),
                      static_cast<int>(dice.Next(50, 90)));
    }};

}  // namespace

std::span<const Damage> Damages() { return kDamages; }
const Damage& Mix() { return kMix; }
const Damage& Snapshot() { return kSnapshot; }

}  // namespace korvo::bench
