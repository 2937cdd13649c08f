// sheets COUNT [FIRST [photographed|labels|shelf|close|snapshot]]: pages full of labels, as offices
// scan them. COUNT pages of random symbologies, columns, rows, sizes and resolutions, with our
// scanner, zxing-cpp and zbar: how many labels each reads, wrong texts, and processor time. On some
// pages a few labels are damaged; those count apart. Each page on which we miss a clean label or
// read a wrong text gets a line; FIRST is the number of the first page. SAVE=folder in the
// environment keeps those pages, SAVE=folder ALL=1 every one, PEERS=0 leaves out the others, and
// PEERS=one.so:other.so lets other builds of the library read in their place.
//
// "photographed" shows what telephones see, up to 50 megapixels: such pages askew, in uneven light,
// with some blur and noise; shelves of price labels; things with a few symbols, close and somewhere
// on a table. The other words ask for one of these alone.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "bench/dice.h"
#include "bench/random_symbols.h"
#include "bench/reader_race.h"
#include "bench/telephone_scenes.h"
#include "scanner/context/read_types.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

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

struct Sizes {
  int leastWidth, mostWidth;       // of a page
  double leastModule, mostModule;  // in pixels
};
constexpr Sizes kScanned = {600, 2480, 1.6, 5};
constexpr Sizes kSeenByTelephones = {600, 5400, 1.5, 10};

Sheet MakeSheet(const Sizes& sizes, Dice& dice) {
  static const auto symbologies = LinearSymbologies();
  constexpr int kQuietZone = 10;  // in modules, as drawn
  const auto next = [&](int low, int high) { return static_cast<int>(dice.Next(low, high + 1)); };
  const int width = next(sizes.leastWidth, sizes.mostWidth), height = width * 297 / 210;
  const int rows = next(12, 27);
  const int columns = next(1, std::clamp(width / 300, 1, 5));
  const int cellWidth = width / columns, cellHeight = height / rows;
  const bool isMixed = dice.Once(3), hasLetters = dice.Once(3), hasDamage = dice.Once(4);
  const Symbology* symbology = symbologies[dice.Seed() % symbologies.size()];
  Sheet sheet{{}, GrayPicture(width, height), {}};
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      if (isMixed) symbology = symbologies[dice.Seed() % symbologies.size()];
      SheetLabel label{.symbology = symbology, .text = symbology->text(dice.Engine())};
      const int modules = Draw(*symbology, label.text, 1).width;
      const double most = std::min(sizes.mostModule, static_cast<double>(cellWidth) / modules);
      if (most < sizes.leastModule) continue;
      const double module = dice.Next(sizes.leastModule, most);
      GrayPicture symbol = Draw(*symbology, label.text, module);
      label.isDamaged = hasDamage && dice.Once(8);
      if (label.isDamaged) symbol = Damage(symbol, dice);
      label.place = {column * cellWidth, row * cellHeight, cellWidth, cellHeight};
      Print(sheet.page, label.place, symbol, static_cast<int>(std::ceil(kQuietZone * module)),
            hasLetters);
      sheet.labels.push_back(std::move(label));
    }
  }
  sheet.name = std::string(isMixed ? "mixed" : symbology->name) + ", " + std::to_string(columns) +
               " x " + std::to_string(rows) + " on " + std::to_string(width) + " pixels" +
               (hasLetters ? ", letters" : "");
  return sheet;
}

Sheet MakeLabels(Dice& dice) { return PhotographPage(MakeSheet(kSeenByTelephones, dice), dice); }
Sheet MakeCloseup(Dice& dice) { return PhotographThing(true, dice); }
Sheet MakeSnapshot(Dice& dice) { return PhotographThing(false, dice); }

struct View {
  std::string_view name;
  Sheet (*make)(Dice& dice);
};
constexpr View kViews[] = {{"labels", MakeLabels},
                           {"shelf", PhotographShelf},
                           {"close", MakeCloseup},
                           {"snapshot", MakeSnapshot}};

// `view` is one of them, "photographed" for any, or empty for a scanned page.
Sheet Make(int number, std::string_view view) {
  Dice dice(number);
  if (view.empty()) return MakeSheet(kScanned, dice);
  const View* chosen = &kViews[number % std::size(kViews)];
  if (view != "photographed") chosen = std::ranges::find(kViews, view, &View::name);
  return chosen->make(dice);
}

struct Score {
  int clean = 0, damaged = 0, wrong = 0;
  double milliseconds = 0;
};

Score Judge(const Reading& reading, const std::vector<SheetLabel>& labels, std::string& story) {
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
      const SheetLabel& label = labels[i];
      story += std::string(" ") + label.symbology->name + " '" + label.text + "' at " +
               std::to_string(label.place.x) + "," + std::to_string(label.place.y);
    }
  }
  return score;
}

void Run(int first, int count, std::string_view view) {
  const size_t readers = Readers().size();
  Score all;
  std::vector<Score> totals(readers);
  for (int number = first; number < first + count; ++number) {
    const Sheet sheet = Make(number, view);
    for (const SheetLabel& label : sheet.labels) ++(label.isDamaged ? all.damaged : all.clean);
    const auto readings = Race(sheet.page, kEveryType, "", 1, false);
    std::vector<std::string> stories(readers);
    for (size_t i = 0; i < readers; ++i) {
      const Score score = Judge(readings[i], sheet.labels, stories[i]);
      totals[i].clean += score.clean;
      totals[i].damaged += score.damaged;
      totals[i].wrong += score.wrong;
      totals[i].milliseconds += score.milliseconds;
    }
    if (std::getenv("ALL")) Save(sheet.page, "sheet-" + std::to_string(number));
    if (stories[0].empty()) continue;
    constexpr size_t kMostTold = 200;
    if (stories[0].size() > kMostTold) stories[0] = stories[0].substr(0, kMostTold) + "...";
    std::printf("%d %s:%s\n", number, sheet.name.c_str(), stories[0].c_str());
    Save(sheet.page, "sheet-" + std::to_string(number));
  }
  std::printf("%-8s %6d clean %6d damaged  wrong        ms\n", "", all.clean, all.damaged);
  for (size_t i = 0; i < readers; ++i) {
    const Score& score = totals[i];
    std::printf("%-8s %6d       %6d          %5d %9.0f\n", Readers()[i].c_str(), score.clean,
                score.damaged, score.wrong, score.milliseconds);
  }
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  korvo::bench::AdmitBuilds(argc, argv);
  using korvo::bench::kViews, korvo::bench::View;
  const std::string_view view = argc > 3 ? argv[3] : "";
  const bool isKnown = view.empty() || view == "photographed" ||
                       std::ranges::find(kViews, view, &View::name) != std::end(kViews);
  if (argc < 2 || !isKnown) {
    std::fprintf(stderr,
                 "usage: sheets COUNT [FIRST [photographed|labels|shelf|close|snapshot]]\n");
    return 2;
  }
  korvo::bench::Run(argc > 2 ? std::atoi(argv[2]) : 1, std::atoi(argv[1]), view);
}
