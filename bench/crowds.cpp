// crowds [NAME [COUNT]]: pages full of matrix or stacked symbols, as close together as their quiet
// zones allow: upright, turned and blurred, at 2, 3 and 5 pixels a module, COUNT on each. How many
// we read, wrong texts, and processor time for each symbol. SAVE=folder in the environment keeps
// the pages on which we miss one.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>

#include "bench/dice.h"
#include "bench/random_symbols.h"
#include "bench/reader_race.h"
#include "common/geometry.h"
#include "common/numbers.h"
#include "tests/support/random_texts.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

// One line of the table to be: a kind of symbol and how tightly it is packed. Each kind stands in
// kCrowds twice, with a wider and a narrower gap.
struct Crowd {
  const char* name;
  int zint;
  int gap;  // between two symbols, in modules
};
constexpr Crowd kCrowds[] = {
    {"QRCode", 58, 4},  {"QRCode", 58, 2},  {"DataMatrix", 71, 2},  {"DataMatrix", 71, 1},
    {"Pdf417", 55, 4},  {"Pdf417", 55, 2},  {"MicroPdf417", 84, 2}, {"MicroPdf417", 84, 1},
    {"MicroQR", 97, 4}, {"MicroQR", 97, 2}, {"Aztec", 92, 2},       {"Aztec", 92, 0},
};

struct Way {
  const char* name;
  double degrees, blur;  // blur in modules
};
constexpr Way kWays[] = {
    {"upright", 0, 0}, {"3 degrees", 3, 0}, {"30 degrees", 30, 0}, {"blurred", 0, 0.35}};

struct Page {
  GrayPicture picture;
  std::vector<std::string> texts;
};

// In rows, each as high as its highest symbol.
Page Print(const Crowd& crowd, int count, int module, Dice& dice) {
  // Ten letters out of these 36 make it very unlikely that two symbols of a page carry the same
  // text.
  constexpr std::string_view kLetters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  Page page;
  std::vector<GrayPicture> symbols;
  double area = 0;
  for (int i = 0; i < count; ++i) {
    page.texts.push_back(RandomText(dice.Engine(), 10, kLetters));
    symbols.push_back(peers::DrawZint({.symbology = crowd.zint}, page.texts.back(), module, 0));
    // Each symbol counts with one gap beside it and one below, so the sum is about the room that
    // the rows will take.
    area +=
        (symbols.back().width + crowd.gap * module) * (symbols.back().height + crowd.gap * module);
  }
  const int margin = 10 * module, gap = crowd.gap * module;
  // Makes the page roughly square. With 200 symbols of 42 pixels and gaps of 8, the area is 200 *
  // 50 * 50 = 500000, its root 707, the width 749: 15 symbols fit into a row and 14 rows are
  // needed. It reads symbols[0], so count has to be at least 1.
  const int width = ToInt(std::sqrt(area)) + symbols[0].width;
  int x = 0, y = 0, high = 0;
  std::vector<Point> places;
  for (const GrayPicture& symbol : symbols) {
    // The gap behind the last symbol of a row does not count, as x already includes the gap before
    // this one.
    if (x + symbol.width > width) {
      y += high + gap;
      x = high = 0;
    }
    places.push_back({x + margin, y + margin});
    x += symbol.width + gap;
    high = std::max(high, symbol.height);
  }
  // Here y is the top of the last row and high its height, both without the margin, which is added
  // on each side.
  page.picture = GrayPicture(width + 2 * margin, y + high + 2 * margin);
  for (int i = 0; i < count; ++i) peers::Paste(page.picture, symbols[i], places[i].x, places[i].y);
  return page;
}

void Run(const std::string& name, int count) {
  for (const Crowd& crowd : kCrowds) {
    if (!name.empty() && name != crowd.name) continue;
    for (const int module : {2, 3, 5}) {
      std::printf("%-11s gap %d, %d pixels:", crowd.name, crowd.gap, module);
      for (const Way& way : kWays) {
        // Thrown anew from the same seed for every way, so that all four show the same page and
        // differ by the turn or blur alone.
        Dice dice(module);
        Page page = Print(crowd, count, module, dice);
        if (way.degrees != 0) page.picture = peers::Turn(page.picture, way.degrees);
        if (way.blur != 0) page.picture = peers::Blur(page.picture, way.blur * module);
        const std::clock_t start = std::clock();
        const auto texts = ReadKorvo(page.picture, kEveryType);
        const double time = 1e3 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
        int wrong = 0;
        // Each text read strikes out one that was printed. A text reported twice for one symbol
        // therefore counts as wrong the second time, and what is left at the end was missed.
        for (const std::string& text : texts) {
          const auto found = std::ranges::find(page.texts, text);
          if (found == page.texts.end()) {
            ++wrong;
          } else {
            page.texts.erase(found);
          }
        }
        std::printf("  %s %zu", way.name, count - page.texts.size());
        if (wrong) std::printf(" (%d wrong)", wrong);
        std::printf(" %.1f ms;", time / count);
        std::fflush(stdout);
        // Pages with wrong texts are kept as well. Two letters of the way are enough to tell the
        // files apart: "up", "3 ", "30" and "bl".
        if (!page.texts.empty() || wrong) {
          Save(page.picture, std::string(crowd.name) + "-" + std::to_string(crowd.gap) + "-" +
                                 std::to_string(module) + "-" + std::string(way.name).substr(0, 2));
        }
      }
      std::printf("\n");
    }
  }
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  korvo::bench::Run(argc > 1 ? argv[1] : "", argc > 2 ? std::atoi(argv[2]) : 200);
}
