// camera COUNT [SYMBOLOGY [DAMAGE]]: takes pictures of zint's symbols the way cameras do, COUNT of
// each symbology and kind of damage, and prints how many our scanner, zxing-cpp and zbar read
// ("!2": two wrong texts), with their processor time for a picture. "mix" takes several kinds at
// once, "snapshot" a little of most. With a symbology (part of its name; "" for all) it also lists
// each picture that we miss and another reads, and all wrong texts of ours. SAVE=folder in the
// environment keeps those pictures.

#include <cstdio>
#include <cstdlib>

#include "bench/dice.h"
#include "bench/random_symbols.h"
#include "bench/reader_race.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

GrayPicture Tilt(const GrayPicture& picture, Dice& dice) {
  const double width = picture.width, height = picture.height, most = std::min(width, height) / 4;
  const auto in = [&] { return dice.Next(0, most); };
  return peers::Tilt(
      picture, picture.width, picture.height,
      {{{in(), in()}, {width - in(), in()}, {width - in(), height - in()}, {in(), height - in()}}});
}

// On a page with text or things, beside another symbol.
GrayPicture PutOnPage(const GrayPicture& picture, Dice& dice) {
  const int width = std::max(640, picture.width * 3 / 2), height = picture.height + 400;
  GrayPicture page =
      dice.Once(2) ? peers::TextPage(width, height) : peers::PhotoPage(width, height);
  const auto place = [&](int room) { return static_cast<int>(dice.Next(0, room)); };
  peers::Paste(page, picture, place(width - picture.width), place(height - picture.height));
  return page;
}

struct Damage {
  const char* name;
  GrayPicture (*apply)(const GrayPicture& picture, Dice& dice);
};

// In the order in which they happen: the printer, the thing, the light, the camera, the file.
constexpr Damage kDamages[] = {
    {"rows",
     [](const GrayPicture& p, Dice& d) { return DropRows(p, d.Next(0.05, 0.3), d.Seed()); }},
    {"columns",
     [](const GrayPicture& p, Dice& d) { return DropColumns(p, d.Next(0.005, 0.03), d.Seed()); }},
    {"colours",
     [](const GrayPicture& p, Dice& d) {
       const int dark = static_cast<int>(d.Next(20, 110));
       return Recolor(p, dark, dark + static_cast<int>(d.Next(30, 120)));
     }},
    {"inverted", [](const GrayPicture& p, Dice&) { return Recolor(p, 240, 15); }},
    {"bent", [](const GrayPicture& p, Dice& d) { return Bend(p, d.Next(60, 150)); }},
    {"crumpled", [](const GrayPicture& p,
                    Dice& d) { return Crumple(p, d.Next(1, 4), d.Next(50, 200), d.Seed()); }},
    {"finger",
     [](const GrayPicture& p, Dice& d) {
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
                           for (const Damage& damage : kDamages) {
                             if (dice.Once(5)) result = damage.apply(result, dice);
                           }
                           return Compress(AddNoise(result, 3, dice.Seed()), 70);
                         }};

// What most people send: a telephone held over a thing, not quite still, not quite near enough.
constexpr Damage kSnapshot = {
    "snapshot", [](const GrayPicture& picture, Dice& dice) {
      GrayPicture result = Recolor(picture, static_cast<int>(dice.Next(10, 60)),
                                   static_cast<int>(dice.Next(140, 235)));
      result = Turn(Tilt(result, dice), dice.Next(-15, 15));
      result = Shade(Resize(result, dice.Next(0.4, 1)), dice.Next(0.5, 1));
      result = Move(Defocus(result, dice.Next(0.5, 1.7)), dice.Next(0, 2), dice.Next(0, 180));
      return Compress(AddNoise(result, dice.Next(2, 10), dice.Seed()),
                      static_cast<int>(dice.Next(50, 90)));
    }};

struct Score {
  int read = 0, wrong = 0;
  double milliseconds = 0;
};
using Scores = std::array<Score, kReaders.size()>;

// Takes one picture and adds what became of it.
void Shoot(const Symbology& symbology, const Damage& damage, int number, bool tells,
           Scores& scores) {
  Dice dice(number);
  const std::string text = symbology.text(dice.Engine());
  const GrayPicture picture = damage.apply(Draw(symbology, text, dice.Next(2, 4)), dice);
  const auto readings = Race(picture);
  std::array<bool, kReaders.size()> read{};
  std::string wrong;
  for (size_t i = 0; i < scores.size(); ++i) {
    for (const std::string& told : readings[i].texts) {
      if (Says(told, symbology, text)) {
        read[i] = true;
        continue;
      }
      ++scores[i].wrong;
      if (i == 0) wrong += " '" + told + "'";
    }
    scores[i].read += read[i];
    scores[i].milliseconds += readings[i].milliseconds;
  }
  const bool isBehind = !read[0] && (read[1] || read[2]);
  if (!tells || (!isBehind && wrong.empty())) return;
  const std::string name =
      std::string(symbology.name) + "-" + damage.name + "-" + std::to_string(number);
  std::printf("%s: %s%s '%s'\n", name.c_str(), isBehind ? "missed" : "",
              wrong.empty() ? "" : (" WRONG" + wrong + " for").c_str(), text.c_str());
  Save(picture, name);
}

std::string Cell(const Scores& scores) {
  std::string cell;
  for (const Score& score : scores) {
    cell += (cell.empty() ? "" : "/") + std::to_string(score.read);
    if (score.wrong) cell += "!" + std::to_string(score.wrong);
  }
  return cell;
}

void Run(int count, const std::string& symbologies, const std::string& damages, bool tells) {
  std::vector<Damage> chosen;
  for (const Damage& damage : kDamages) {
    if (std::string(damage.name).find(damages) != std::string::npos) chosen.push_back(damage);
  }
  for (const Damage& several : {kMix, kSnapshot}) {
    if (damages.empty() || damages == several.name) chosen.push_back(several);
  }
  std::string table = "of " + std::to_string(count) + ": ";
  for (const char* reader : kReaders)
    table += std::string(reader) + (reader == kReaders.back() ? "\n" : "/");
  char text[100];
  const auto add = [&](const char* format, const auto&... values) {
    std::snprintf(text, sizeof text, format, values...);
    table += text;
  };
  add("%-16s", "");
  for (const Damage& damage : chosen) add(" %10s", damage.name);
  add("%18s\n", "ms");
  for (const Symbology& symbology : Symbologies()) {
    if (std::string(symbology.name).find(symbologies) == std::string::npos) continue;
    add("%-16s", symbology.name);
    std::array<double, kReaders.size()> times{};
    for (const Damage& damage : chosen) {
      Scores scores;
      for (int i = 1; i <= count; ++i) Shoot(symbology, damage, i, tells, scores);
      add(" %10s", Cell(scores).c_str());
      for (size_t i = 0; i < times.size(); ++i) times[i] += scores[i].milliseconds;
    }
    const double pictures = static_cast<double>(count) * static_cast<double>(chosen.size());
    add("    %.1f/%.1f/%.1f\n", times[0] / pictures, times[1] / pictures, times[2] / pictures);
  }
  std::printf("%s", table.c_str());
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "usage: camera COUNT [SYMBOLOGY [DAMAGE]]\n");
    return 2;
  }
  korvo::bench::Run(std::atoi(argv[1]), argc > 2 ? argv[2] : "", argc > 3 ? argv[3] : "", argc > 2);
}
