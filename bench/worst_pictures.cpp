// worst_pictures MEGAPIXELS [NAME]: how long pictures take that are full of what readers look for,
// and how much memory. None should need more than a tenth of a second for a megapixel, however
// large, nor more than five bytes for a pixel from 20 megapixels on.
//
// worst_pictures MEGAPIXELS COUNT [SEED]: the same for COUNT pages that come from SEED and those
// after it, the costliest at the end. SAVE=folder in the environment keeps these.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "bench/hostile_pages.h"
#include "bench/reader_race.h"
#include "tests/support/pages.h"
#include "tests/support/peak_memory.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

// Random, but always the same at one place.
unsigned At(unsigned x, unsigned y) {
  unsigned value = x * 2654435761u ^ y * 2246822519u;
  value = (value ^ value >> 15) * 2246822519u;
  value = (value ^ value >> 13) * 3266489917u;
  return value ^ value >> 16;
}

template <typename IsDark>
GrayPicture Fill(int side, IsDark isDark) {
  GrayPicture page(side, side);
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) page.At(x, y) = isDark(x, y) ? 0 : 255;
  }
  return page;
}

GrayPicture Tile(int side, const GrayPicture& tile) {
  GrayPicture page(side, side);
  for (int y = 0; y < side; y += tile.height) {
    for (int x = 0; x < side; x += tile.width) peers::Paste(page, tile, x, y);
  }
  return page;
}

GrayPicture Slanted(int side, int patch) {
  return Fill(side, [=](int x, int y) {
    const double angle = At(x / patch, y / patch) % 180 / 57.3;
    return At(static_cast<int>(x * std::cos(angle) + y * std::sin(angle) + side) / 3, 1) % 2;
  });
}

// Bars that a program moved to whole pixels, with what may be a quiet zone behind every third one:
// between any two of these may be a symbol. The longer the line, the more of them.
GrayPicture RoundedBars(int side) {
  constexpr int kSlender = 8, kQuietZone = 22;
  GrayPicture page(kSlender * side, side / kSlender);
  int x = 0;
  for (unsigned bar = 1; x < page.width; ++bar) {
    const int width = 2 + At(bar, 1) % 2, space = bar % 3 == 0 ? kQuietZone : 2 + At(bar, 2) % 2;
    peers::Paste(page, GrayPicture(width, page.height, 0), x, 0);
    x += width + space;
  }
  return page;
}

// Finder patterns of QR Codes, with nothing between them.
GrayPicture Finders(int side, int module) {
  return Fill(side, [=](int x, int y) {
    const int column = x / module % 9 - 3, row = y / module % 9 - 3;
    const int ring = std::max(std::abs(column), std::abs(row));
    return ring <= 3 && ring != 2;
  });
}

// The middles of Aztec symbols, side by side.
GrayPicture Bullseyes(int side) {
  return Fill(side, [](int x, int y) {
    const int ring = std::max(std::abs(x / 2 % 11 - 5), std::abs(y / 2 % 11 - 5));
    return ring < 5 && ring % 2 == 0;
  });
}

// The start and stop patterns of PDF417, with nothing between them.
GrayPicture Guards(int side) {
  constexpr std::string_view kGuards = "11111111010101000000111111101000101001000";
  return Fill(side,
              [=](int x, int y) { return y % 20 < 17 && kGuards[x % kGuards.size()] == '1'; });
}

GrayPicture PostalRows(int side) {
  return Fill(side, [](int x, int y) {
    const int row = y % 40, bar = At(x / 6, y / 40) % 4;
    return x % 6 < 3 && row >= (bar & 1 ? 0 : 10) && row < (bar & 2 ? 30 : 20);
  });
}

// As fine as bars can be, and as short as codes.
GrayPicture FinePostalRows(int side) {
  return Fill(side, [](int x, int y) {
    const int row = y % 14, bar = At(x / 2, y / 14) % 4;
    return x % 160 < 140 && x % 2 == 0 && row >= (bar & 1 ? 0 : 3) && row < (bar & 2 ? 8 : 5);
  });
}

// Large Aztec symbols that tell their size, and nothing else.
GrayPicture DamagedAztec(int side) {
  constexpr int kModule = 4, kCore = 12 * kModule;
  GrayPicture symbol = peers::DrawZint({.symbology = 92}, std::string(1500, 'x'), kModule, 4);
  const int middle = symbol.width / 2;
  for (int y = 0; y < symbol.height; ++y) {
    for (int x = 0; x < symbol.width; ++x) {
      const bool isCore = std::max(std::abs(x - middle), std::abs(y - middle)) < kCore;
      if (!isCore && At(x / kModule, y / kModule) % 3 == 0) symbol.At(x, y) ^= 255;
    }
  }
  return Tile(side, symbol);
}

// The middles of large Aztec symbols, which tell a size that there is no room for.
GrayPicture CutOffAztec(int side) {
  constexpr int kModule = 2, kKept = 30 * kModule;
  const GrayPicture symbol = peers::DrawZint({.symbology = 92}, std::string(1500, 'x'), kModule);
  GrayPicture middle(kKept, kKept);
  peers::Paste(middle, symbol, (kKept - symbol.width) / 2, (kKept - symbol.height) / 2);
  return Tile(side, middle);
}

// A large QR Code without its middle, on grey paper, as a camera sees it in bad light.
GrayPicture UnreadableQrCode(int side) {
  GrayPicture page(side, side);
  const GrayPicture symbol = peers::DrawZint({.symbology = 58}, std::string(1500, 'x'), 3);
  peers::Paste(page, symbol, 0, 0);
  const int third = symbol.width / 3;
  peers::Paste(page, Fill(third, [](int x, int y) { return At(x / 3, y / 3) % 2; }), third, third);
  return peers::AddNoise(peers::Recolor(page, 60, 190), 10, 1);
}

// Large ones whose guards and row indicators are whole, and too many of their codewords are not.
GrayPicture DamagedPdf417(int side) {
  constexpr int kModule = 2, kQuiet = 10, kEnds = 36, kEvery = 100;
  const auto symbol =
      peers::DrawZint({.symbology = 55, .option1 = 1, .option2 = 16}, std::string(900, 'x'), 1, 0);
  const int width = symbol.width + kQuiet, height = symbol.height + 2;
  return Fill(side, [=](int x, int y) {
    const int column = x / kModule % width, row = y / kModule % height;
    if (column >= symbol.width || row >= symbol.height) return false;
    const bool isInside = column >= kEnds && column < symbol.width - kEnds;
    const bool isFlipped = isInside && At(x / kModule, y / kModule / 3) % kEvery == 0;
    return (symbol.At(column, row) == 0) != isFlipped;
  });
}

// Small symbols side by side, each with other modules flipped: all look like one, hardly any is.
GrayPicture NearlySymbols(int side, int symbology, int module) {
  constexpr int kQuiet = 10, kEvery = 15;
  const auto symbol = peers::DrawZint({.symbology = symbology, .height = 16}, "Korvo", 1, 0);
  const int width = (symbol.width + kQuiet) * module, height = (symbol.height + 2) * module;
  return Fill(side, [=](int x, int y) {
    const int column = x % width / module, row = y % height / module;
    if (column >= symbol.width || row >= symbol.height) return false;
    // Bars are flipped as a whole.
    const bool isLinear = symbology == 20;
    const bool isFlipped = At(x / module, isLinear ? y / height : y / module) % kEvery == 0;
    return (symbol.At(column, row) == 0) != isFlipped;
  });
}

constexpr struct {
  const char* name;
  GrayPicture (*draw)(int side);
} kPictures[] = {
    {"white", [](int side) { return GrayPicture(side, side); }},
    {"noise", [](int side) { return Fill(side, [](int x, int y) { return At(x, y) % 2; }); }},
    {"blocks",
     [](int side) { return Fill(side, [](int x, int y) { return At(x / 3, y / 3) % 2; }); }},
    {"checkerboard",
     [](int side) { return Fill(side, [](int x, int y) { return (x / 5 + y / 5) % 2; }); }},
    {"large checkerboard",
     [](int side) { return Fill(side, [](int x, int y) { return (x / 8 + y / 8) % 2; }); }},
    {"stripes", [](int side) { return Fill(side, [](int x, int) { return x / 2 % 2; }); }},
    {"bars", [](int side) { return Fill(side, [](int x, int) { return At(x / 3, 1) % 2; }); }},
    {"rounded bars", RoundedBars},
    {"slanted bars", [](int side) { return Slanted(side, side); }},
    {"patches of bars", [](int side) { return Slanted(side, 200); }},
    {"blurred bars", [](int side) { return peers::Blur(Slanted(side, 300), 2); }},
    {"rings",
     [](int side) {
       return Fill(side, [=](int x, int y) {
         return static_cast<int>(std::hypot(x - side / 2, y - side / 2)) / 3 % 2;
       });
     }},
    {"tiny finders", [](int side) { return Finders(side, 1); }},
    {"small finders", [](int side) { return Finders(side, 2); }},
    {"finders", [](int side) { return Finders(side, 4); }},
    {"unreadable QR Code", UnreadableQrCode},
    {"bullseyes", Bullseyes},
    {"guards", Guards},
    {"postal rows", PostalRows},
    {"fine postal rows", FinePostalRows},
    {"nearly Code 128", [](int side) { return NearlySymbols(side, 20, 1); }},
    {"nearly PDF417", [](int side) { return NearlySymbols(side, 55, 2); }},
    {"damaged PDF417", DamagedPdf417},
    {"nearly Aztec", [](int side) { return NearlySymbols(side, 92, 1); }},
    {"text", [](int side) { return peers::TextPage(side, side); }},
    {"text and a QR Code",
     [](int side) {
       GrayPicture page = peers::TextPage(side, side);
       peers::Paste(page, peers::DrawZint({.symbology = 58}, "Korvo", 3, 4), side / 2, side / 2);
       return page;
     }},
    {"halftone", [](int side) { return peers::HalftonePage(side, side); }},
    {"QR Codes",
     [](int side) { return Tile(side, peers::DrawZint({.symbology = 58}, "Korvo", 3, 4)); }},
    {"labels", [](int side) { return Tile(side, peers::DrawZint({.height = 30}, "Korvo", 2)); }},
    {"Data Matrix",
     [](int side) {
       return Tile(side, peers::DrawZint({.symbology = 71}, std::string(1500, 'x'), 4));
     }},
    {"tiny Data Matrix",
     [](int side) { return Tile(side, peers::DrawZint({.symbology = 71}, "Korvo", 1, 2)); }},
    {"Aztec",
     [](int side) {
       return Tile(side, peers::DrawZint({.symbology = 92}, std::string(1500, 'x'), 4));
     }},
    {"damaged Aztec", DamagedAztec},
    {"cut-off Aztec", CutOffAztec},
    {"PDF417",
     [](int side) {
       return Tile(side, peers::DrawZint({.symbology = 55}, std::string(500, 'x'), 3));
     }},
    {"tiny PDF417",
     [](int side) { return Tile(side, peers::DrawZint({.symbology = 55}, "Korvo", 1, 2)); }},
};

struct Effort {
  std::string name;
  double seconds = 0;  // of processor time
  size_t texts = 0;
};

Effort Measure(const std::string& name, const GrayPicture& page) {
  const std::clock_t start = std::clock();
  const size_t texts = ReadKorvo(page, kEveryType).size();
  return {name, static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC, texts};
}

void Print(const Effort& effort) {
  std::printf("%-18s %7.2f s %7zu texts", effort.name.c_str(), effort.seconds, effort.texts);
  std::fflush(stdout);
}

void Run(int side, const std::string& name) {
  for (const auto& picture : kPictures) {
    if (std::string(picture.name).find(name) == std::string::npos) continue;
    const GrayPicture page = picture.draw(side);
    const int64_t bytes = peers::PeakMemoryOf([&] { Print(Measure(picture.name, page)); });
    std::printf(" %7.2f bytes a pixel\n", static_cast<double>(bytes) / side / side);
    std::fflush(stdout);  // or the next process would print it, too
  }
}

void Hunt(int side, int count, uint32_t seed) {
  constexpr size_t kKept = 20;
  std::vector<Effort> costliest;
  for (const uint32_t end = seed + count; seed != end; ++seed) {
    costliest.push_back(Measure(std::to_string(seed), DrawHostilePage(side, seed)));
    std::ranges::sort(costliest, std::greater{}, &Effort::seconds);
    if (costliest.size() > kKept) costliest.pop_back();
  }
  for (const Effort& effort : costliest) {
    Print(effort);
    std::printf("\n");
    Save(DrawHostilePage(side, static_cast<uint32_t>(std::stoul(effort.name))), effort.name);
  }
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "usage: worst_pictures MEGAPIXELS [NAME | COUNT [SEED]]\n");
    return 2;
  }
  const int side = static_cast<int>(std::sqrt(1e6 * std::atof(argv[1])));
  const int count = argc > 2 ? std::atoi(argv[2]) : 0;
  if (count > 0) {
    korvo::bench::Hunt(side, count, argc > 3 ? std::strtoul(argv[3], nullptr, 10) : 1);
  } else {
    korvo::bench::Run(side, argc > 2 ? argv[2] : "");
  }
}
