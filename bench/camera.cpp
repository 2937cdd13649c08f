// camera COUNT [SYMBOLOGY [DAMAGE]]: takes pictures of zint's symbols the way cameras do, COUNT of
// each symbology and kind of damage, and prints how many our scanner, zxing-cpp and zbar read
// ("!2": two wrong texts), with their processor time for a picture. "mix" takes several kinds at
// once, "snapshot" a little of most. With a symbology (part of its name; "" for all) it also lists
// each picture that we miss and another reads, and all wrong texts of ours. SAVE=folder in the
// environment keeps those pictures.

#include <cstdio>
#include <cstdlib>

#include "bench/damages.h"
#include "bench/dice.h"
#include "bench/random_symbols.h"
#include "bench/reader_race.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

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
  for (const Damage& damage : Damages()) {
    if (std::string(damage.name).find(damages) != std::string::npos) chosen.push_back(damage);
  }
  for (const Damage& several : {Mix(), Snapshot()}) {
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
