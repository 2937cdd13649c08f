// sheets COUNT [FIRST [photographed]]: pages full of labels, as offices scan them, or as telephones
// see them in warehouses: askew, in uneven light, with some blur and noise. COUNT pages of
// random symbologies, columns, rows, sizes and resolutions, with our scanner, zxing-cpp and zbar:
// how many labels each reads, wrong texts, and processor time. On some pages a few labels are
// damaged; those count apart. Each page on which we miss a clean label or read a wrong text gets a
// line; FIRST is the number of the first page. SAVE=folder in the environment keeps those pages.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "bench/dice.h"
#include "bench/random_symbols.h"
#include "bench/reader_race.h"
#include "common/geometry.h"
#include "scanner/context/read_types.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

struct Label {
  const Symbology* symbology;
  std::string text;
  bool isDamaged = false;
  Point cell;  // its top left corner
};

struct Sheet {
  std::string name;
  GrayPicture page;
  std::vector<Label> labels;
};

// Those that zxing-cpp reads without aborting.
std::vector<const Symbology*> LinearSymbologies() {
  std::vector<const Symbology*> linear;
  for (const Symbology& symbology : Symbologies()) {
    const bool isKnown = symbology.zxing && *symbology.zxing;
    if (isKnown && scanner::ReadTypeMask::IsLinear(symbology.type)) linear.push_back(&symbology);
  }
  return linear;
}

GrayPicture Damage(const GrayPicture& label, Dice& dice) {
  switch (dice.Seed() % 4) {
    case 0:
      return peers::Defocus(label, dice.Next(1, 2));
    case 1:
      return peers::AddNoise(label, dice.Next(20, 50), dice.Seed());
    case 2:
      return peers::DropRows(label, dice.Next(0.05, 0.3), dice.Seed());
    default:
      return peers::Compress(label, static_cast<int>(dice.Next(8, 30)));
  }
}

// Bars as high as their place on the page has room for, and on some pages letters below them.
void Print(GrayPicture& page, const Rectangle& cell, const GrayPicture& symbol, int margin,
           bool hasLetters) {
  static const GrayPicture letters = peers::TextPage(3500, 60);
  GrayPicture bars(symbol.width, std::min(symbol.height - 2 * margin, cell.height * 3 / 5));
  peers::Paste(bars, symbol, 0, -margin);
  const int left = cell.x + (cell.width - bars.width) / 2, top = cell.y + cell.height / 10;
  if (hasLetters && cell.height > 60) {
    GrayPicture line(bars.width - 2 * margin, 18);
    peers::Paste(line, letters, -20 - cell.y % 997, -20);
    peers::Paste(page, line, left + margin, top + bars.height + 3);
  }
  peers::Paste(page, bars, left, top);
}

Sheet MakeSheet(int number) {
  static const auto symbologies = LinearSymbologies();
  constexpr double kLeastModule = 1.6, kMostModule = 5;  // in pixels
  constexpr int kQuietZone = 10;                         // in modules, as drawn
  Dice dice(number);
  const auto next = [&](int low, int high) { return static_cast<int>(dice.Next(low, high + 1)); };
  const int width = next(600, 2480), height = width * 297 / 210;
  const int rows = next(12, 27);
  const int columns = next(1, std::clamp(width / 300, 1, 5));
  const int cellWidth = width / columns, cellHeight = height / rows;
  const bool isMixed = dice.Once(3), hasLetters = dice.Once(3), hasDamage = dice.Once(4);
  const Symbology* symbology = symbologies[dice.Seed() % symbologies.size()];
  Sheet sheet{{}, GrayPicture(width, height), {}};
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      if (isMixed) symbology = symbologies[dice.Seed() % symbologies.size()];
      Label label{.symbology = symbology, .text = symbology->text(dice.Engine()), .cell = {}};
      const int modules = Draw(*symbology, label.text, 1).width;
      const double most = std::min(kMostModule, static_cast<double>(cellWidth) / modules);
      if (most < kLeastModule) continue;
      const double module = dice.Next(kLeastModule, most);
      GrayPicture symbol = Draw(*symbology, label.text, module);
      label.isDamaged = hasDamage && dice.Once(8);
      if (label.isDamaged) symbol = Damage(symbol, dice);
      Print(sheet.page, {column * cellWidth, row * cellHeight, cellWidth, cellHeight}, symbol,
            static_cast<int>(std::ceil(kQuietZone * module)), hasLetters);
      label.cell = {column * cellWidth, row * cellHeight};
      sheet.labels.push_back(std::move(label));
    }
  }
  sheet.name = std::to_string(number) + " " + (isMixed ? "mixed" : symbology->name) + ", " +
               std::to_string(columns) + " x " + std::to_string(rows) + " on " +
               std::to_string(width) + " pixels" + (hasLetters ? ", letters" : "");
  return sheet;
}

// Seen from a little aside, half of the pages also turned.
GrayPicture Photograph(const GrayPicture& page, Dice& dice) {
  const int width = page.width, height = page.height;
  const double most = 0.06 * width;
  const auto off = [&] { return dice.Next(0, most); };
  GrayPicture seen = peers::Tilt(page, width, height,
                                 {{{off(), off()},
                                   {width - off(), off()},
                                   {width - off(), height - off()},
                                   {off(), height - off()}}});
  if (dice.Once(2)) seen = peers::Turn(seen, dice.Next(0, 360));
  seen = peers::Blur(seen, dice.Next(0.3, 0.8));
  seen = peers::Shade(seen, dice.Next(0.4, 1));
  const double noise = dice.Next(0, 10);
  return peers::Compress(peers::AddNoise(seen, noise, dice.Seed()), 80);
}

struct Score {
  int clean = 0, damaged = 0, wrong = 0;
  double milliseconds = 0;
};

Score Judge(const Reading& reading, const std::vector<Label>& labels, std::string& story) {
  Score score{.milliseconds = reading.milliseconds};
  std::vector<bool> isRead(labels.size());
  for (const std::string& text : reading.texts) {
    size_t i = 0;
    while (i < labels.size() && (isRead[i] || !Says(text, *labels[i].symbology, labels[i].text))) {
      ++i;
    }
    if (i == labels.size()) {
      ++score.wrong;
      story += " WRONG '" + text + "'";
      continue;
    }
    isRead[i] = true;
    ++(labels[i].isDamaged ? score.damaged : score.clean);
  }
  for (size_t i = 0; i < labels.size(); ++i) {
    if (!isRead[i] && !labels[i].isDamaged) {
      const Label& label = labels[i];
      story += std::string(" ") + label.symbology->name + " '" + label.text + "' at " +
               std::to_string(label.cell.x) + "," + std::to_string(label.cell.y);
    }
  }
  return score;
}

void Run(int first, int count, bool isPhotographed) {
  Score all;
  std::array<Score, kReaders.size()> totals;
  for (int number = first; number < first + count; ++number) {
    Sheet sheet = MakeSheet(number);
    Dice dice(number);
    if (isPhotographed) sheet.page = Photograph(sheet.page, dice);
    for (const Label& label : sheet.labels) ++(label.isDamaged ? all.damaged : all.clean);
    const auto readings = Race(sheet.page, kEveryType, "", 1, false);
    std::array<std::string, kReaders.size()> stories;
    for (size_t i = 0; i < totals.size(); ++i) {
      const Score score = Judge(readings[i], sheet.labels, stories[i]);
      totals[i].clean += score.clean;
      totals[i].damaged += score.damaged;
      totals[i].wrong += score.wrong;
      totals[i].milliseconds += score.milliseconds;
    }
    if (stories[0].empty()) continue;
    constexpr size_t kMostTold = 200;
    if (stories[0].size() > kMostTold) stories[0] = stories[0].substr(0, kMostTold) + "...";
    std::printf("%s:%s\n", sheet.name.c_str(), stories[0].c_str());
    Save(sheet.page, "sheet-" + std::to_string(number));
  }
  std::printf("%-8s %6d clean %6d damaged  wrong        ms\n", "", all.clean, all.damaged);
  for (size_t i = 0; i < totals.size(); ++i) {
    const Score& score = totals[i];
    std::printf("%-8s %6d       %6d          %5d %9.0f\n", kReaders[i], score.clean, score.damaged,
                score.wrong, score.milliseconds);
  }
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "usage: sheets COUNT [FIRST [photographed]]\n");
    return 2;
  }
  korvo::bench::Run(argc > 2 ? std::atoi(argv[2]) : 1, std::atoi(argv[1]), argc > 3);
}
