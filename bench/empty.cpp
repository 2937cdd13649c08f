// empty COUNT [SEED]: how long it takes to see that a small picture shows no symbol, as most of
// what a running scanner sees: COUNT ordinary scenes and as many textures, in 640 x 480 pixels,
// with the noise of a camera; and that a page of text shows none. Milliseconds of processor time
// for each picture, ours beside the other readers', for all types and for one alone. Texts that
// somebody reads are counted, and none is right. PEERS=one.so:other.so in the environment lets
// other builds of the library read in their place, always for all types.

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <string>
#include <vector>

#include "bench/dice.h"
#include "bench/reader_race.h"
#include "common/numbers.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

constexpr int kWidth = 640, kHeight = 480;

uint8_t Shade(Dice& dice, double least = 30, double most = 230) {
  return static_cast<uint8_t>(dice.Next(least, most));
}

// Light that falls off to one side.
GrayPicture Wall(Dice& dice) {
  GrayPicture page(kWidth, kHeight);
  const double left = Shade(dice), right = Shade(dice), down = dice.Next(-60, 60);
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      const double grey = left + (right - left) * x / kWidth + down * y / kHeight;
      page.At(x, y) = static_cast<uint8_t>(std::clamp(grey, 0.0, 255.0));
    }
  }
  return page;
}

// Boxes and tins in front of it, some of them with a label.
GrayPicture Shelf(Dice& dice) {
  GrayPicture page = Wall(dice);
  for (int i = 0; i < 12; ++i) {
    const int width = ToInt(dice.Next(30, 220)), height = ToInt(dice.Next(30, 260));
    GrayPicture box(width, height, Shade(dice));
    if (dice.Once(3)) {
      peers::Paste(box, GrayPicture(width * 2 / 3, height / 3, Shade(dice)), width / 6, height / 4);
    }
    peers::Paste(page, box, ToInt(dice.Next(0, kWidth - width)),
                 ToInt(dice.Next(0, kHeight - height)));
  }
  return page;
}

// What a covered lens sees.
GrayPicture Dark(Dice& dice) { return GrayPicture(kWidth, kHeight, Shade(dice, 5, 40)); }

GrayPicture Soft(Dice& dice) {
  return peers::Turn(peers::PhotoPage(kWidth, kHeight), 180 * ToInt(dice.Next(0, 1.99)));
}

// Loops of yarn in rows, `pitch` pixels apart.
GrayPicture Carpet(Dice& dice) {
  GrayPicture page(kWidth, kHeight);
  const double pitch = dice.Next(4, 14), turn = dice.Next(0, 3), depth = dice.Next(20, 70);
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      const double along = (x * std::cos(turn) + y * std::sin(turn)) / pitch;
      const double across = (y * std::cos(turn) - x * std::sin(turn)) / pitch;
      const double loop = std::sin(2 * M_PI * along) * std::sin(M_PI * across + std::floor(along));
      page.At(x, y) = static_cast<uint8_t>(128 + depth * loop);
    }
  }
  return page;
}

// Wires that cross.
GrayPicture Mesh(Dice& dice) {
  const int pitch = ToInt(dice.Next(6, 30)), wire = 1 + pitch / 5;
  GrayPicture page(kWidth, kHeight, Shade(dice, 150, 250));
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      if (x % pitch < wire || y % pitch < wire) page.At(x, y) = 60;
    }
  }
  return peers::Turn(page, dice.Next(0, 45));
}

GrayPicture Text(Dice& dice) { return peers::Turn(peers::TextPage(900, 700), dice.Next(-8, 8)); }

// As a small camera takes it.
GrayPicture Take(const GrayPicture& scene, Dice& dice) {
  GrayPicture picture(kWidth, kHeight, 128);
  peers::Paste(picture, scene, (kWidth - scene.width) / 2, (kHeight - scene.height) / 2);
  return peers::AddNoise(peers::Blur(picture, dice.Next(0.5, 1.5)), dice.Next(1, 5), dice.Seed());
}

constexpr struct {
  const char* name;
  std::array<GrayPicture (*)(Dice&), 4> draw;
} kGroups[] = {{"scenes", {Wall, Shelf, Dark, Soft}}, {"textures", {Carpet, Mesh, Text, Carpet}}};

constexpr struct {
  const char* name;
  BarCodeReadType types;
  const char* zxing;
} kAsked[] = {{"all types", kEveryType, ""},
              {"Aztec", BarCodeReadType::Aztec, "Aztec"},
              {"EAN-13", BarCodeReadType::EAN13, "EAN-13"},
              {"QR Code", BarCodeReadType::QR, "QRCode"}};

// A page of text at 300 dpi, as a computer draws it.
GrayPicture Page(int) { return peers::TextPage(2481, 3508); }

// For each kind of types asked for, over so many pictures.
template <typename Draw>
void Compare(const char* group, int count, Draw&& draw) {
  for (const auto& asked : kAsked) {
    std::vector<Reading> all(Readers().size());
    for (int i = 0; i < count; ++i) {
      const auto readings = Race(draw(i), asked.types, asked.zxing, 3);
      for (size_t k = 0; k < all.size(); ++k) {
        all[k].milliseconds += readings[k].milliseconds / count;
        std::ranges::copy(readings[k].texts, std::back_inserter(all[k].texts));
      }
    }
    std::printf("%-9s %-10s", group, asked.name);
    for (const Reading& reading : all) {
      std::printf(" | %6.1f %5zu", reading.milliseconds, reading.texts.size());
    }
    std::printf("\n");
    std::fflush(stdout);
  }
}

void Run(int count, uint32_t seed) {
  std::printf("%-20s", "ms for a picture");
  for (const std::string& name : Readers()) std::printf(" | %6s texts", name.c_str());
  std::printf("\n");
  for (const auto& group : kGroups) {
    Compare(group.name, count, [&](int i) {
      Dice dice(seed + i);
      return Take(group.draw[i % group.draw.size()](dice), dice);
    });
  }
  Compare("page", 1, Page);
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  korvo::bench::AdmitBuilds(argc, argv);
  if (argc < 2) {
    std::fprintf(stderr, "usage: empty COUNT [SEED]\n");
    return 2;
  }
  korvo::bench::Run(std::atoi(argv[1]), argc > 2 ? std::atoi(argv[2]) : 1);
}
