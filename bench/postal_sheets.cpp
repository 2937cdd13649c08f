// postal_sheets COUNT [FIRST]: COUNT pages of address labels with postal codes, A4 and A3 at 200 to
// 600 dots an inch, upright, turned or photographed, with bars of 1.5 to 8 pixels: how many codes
// we read, wrong texts, and processor time. Neither zxing-cpp nor zbar reads any. Each page on
// which we miss a code or read a wrong text gets a line; FIRST is the number of the first page.
// SAVE=folder in the environment keeps those pages.

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>

#include "bench/dice.h"
#include "bench/reader_race.h"
#include "common/numbers.h"
#include "common/text.h"
#include "tests/support/pages.h"
#include "tests/support/postal_symbols.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

enum Way { kUpright, kTurned, kPhotographed };

struct Sheet {
  std::string name;
  GrayPicture page;
  std::vector<std::string> texts;
};

// Seen from a little aside.
GrayPicture Photograph(const GrayPicture& page, Dice& dice) {
  const int width = page.width, height = page.height;
  const auto off = [&] { return dice.Next(0, 0.03 * width); };
  GrayPicture seen = peers::Tilt(page, width, height,
                                 {{{off(), off()},
                                   {width - off(), off()},
                                   {width - off(), height - off()},
                                   {off(), height - off()}}});
  seen = peers::Shade(peers::Blur(seen, dice.Next(0.3, 0.8)), dice.Next(0.5, 1));
  return peers::Compress(peers::AddNoise(seen, dice.Next(0, 6), dice.Seed()), 85);
}

// Labels with an address and the code below it. All codes have bars of the same width.
Sheet PrintSheet(int width, int height, double dpi, double bar, Dice& dice) {
  Sheet sheet{{}, GrayPicture(width, height), {}};
  const GrayPicture letters = peers::Resize(peers::TextPage(900, 130), dpi / 250);
  const int labelWidth = ToInt(std::max(2.6 * dpi, 170 * bar));
  const int labelHeight = ToInt(std::max(1.4 * dpi, letters.height + 30 * bar));
  const size_t post = dice.Seed() % 6;  // the last stands for all of them
  for (int y = 0; y + labelHeight <= height; y += labelHeight) {
    for (int x = 0; x + labelWidth <= width; x += labelWidth) {
      const auto symbols = scanner::RandomPostalSymbols(dice.Engine());
      const auto& symbol = symbols[post < symbols.size() ? post : dice.Seed() % symbols.size()];
      const GrayPicture code = peers::DrawZint({.symbology = symbol.zint}, symbol.text, bar, 4);
      GrayPicture address(std::min(letters.width, labelWidth * 3 / 4), letters.height);
      peers::Paste(address, letters, -ToInt(dice.Next(0, letters.width / 3.0)), 0);
      peers::Paste(sheet.page, address, x + labelWidth / 20, y);
      peers::Paste(sheet.page, code, x + ToInt(dice.Next(0, labelWidth - code.width)),
                   y + letters.height);
      sheet.texts.push_back(symbol.expected);
    }
  }
  return sheet;
}

Sheet MakeSheet(int number) {
  constexpr double kInches[] = {8.27, 11.69};
  constexpr const char *kPapers[] = {"A4", "A3"}, *kWays[] = {"upright", "turned", "photographed"};
  Dice dice(number);
  const size_t paper = dice.Once(3);
  const double dpi = dice.Next(200, 600);
  const int width = ToInt(kInches[paper] * dpi), height = width * 297 / 210;
  const auto way = static_cast<Way>(dice.Seed() % 3);
  // As many sheets have bars of 2 to 4 pixels as of 4 to 8.
  const double bar = (way == kUpright ? 1.5 : 1.8) * std::pow(2, dice.Next(0, 2.2));
  Sheet sheet = PrintSheet(width, height, dpi, bar, dice);
  if (way == kTurned) {
    sheet.page = peers::Turn(sheet.page, dice.Once(2) ? dice.Next(-4, 4) : dice.Next(0, 360));
  }
  if (way == kPhotographed) sheet.page = Photograph(sheet.page, dice);
  sheet.name = std::to_string(number) + " " + kPapers[paper] + ", " + std::to_string(ToInt(dpi)) +
               " dots an inch, " + kWays[way] + ", bars of " + std::to_string(bar) + " pixels";
  return sheet;
}

std::vector<std::string> Read(const GrayPicture& page) {
  std::vector<std::string> texts;
  for (const auto& result : scanner::ScanPicture(page, kEveryType))
    texts.push_back(ToUtf8(result.Text()));
  return texts;
}

void Run(int first, int count) {
  int all = 0, read = 0, wrong = 0;
  double milliseconds = 0;
  for (int number = first; number < first + count; ++number) {
    const Sheet sheet = MakeSheet(number);
    std::vector<std::string> left = sheet.texts;
    const std::clock_t start = std::clock();
    const auto texts = Read(sheet.page);
    const double time = 1e3 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    std::string story;
    for (const std::string& text : texts) {
      const auto label = std::ranges::find(left, text);
      if (label != left.end()) {
        left.erase(label);
      } else {
        ++wrong;
        story += " WRONG '" + text + "'";
      }
    }
    const size_t found = sheet.texts.size() - left.size();
    all += sheet.texts.size();
    read += found;
    milliseconds += time;
    if (story.empty() && left.empty()) continue;
    std::printf("%s: %zu of %zu, %.0f ms%s\n", sheet.name.c_str(), found, sheet.texts.size(), time,
                story.c_str());
    Save(sheet.page, "postal-" + std::to_string(number));
  }
  std::printf("%d of %d codes, %d wrong, %.0f ms\n", read, all, wrong, milliseconds);
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "usage: postal_sheets COUNT [FIRST]\n");
    return 2;
  }
  korvo::bench::Run(argc > 2 ? std::atoi(argv[2]) : 1, std::atoi(argv[1]));
}
