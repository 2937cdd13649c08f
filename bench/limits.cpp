// limits [COUNT [SEED]]: how small, turned, blurred and slanted symbols of each type may be. For
// each step from easy to hard it shows COUNT symbols with new texts, alone on paper, and prints the
// last step at which nine of ten are read where all types are asked for.

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ranges>
#include <string>
#include <utility>
#include <vector>

#include "bench/dice.h"
#include "bench/reader_race.h"
#include "bench/sharp_scenes.h"
#include "common/numbers.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

// Wide enough to see what a step itself does.
constexpr double kClearModule = 4;

struct Limit {
  const char* name;
  std::vector<double> steps;  // the hardest comes last
  double (*moduleAt)(double step);
  GrayPicture (*show)(const GrayPicture& page, double step, Dice& dice);
};

// A telephone that stands aside at this angle, three times as far away as the page is long.
GrayPicture SeeFromAside(const GrayPicture& page, double degrees, Dice& dice) {
  const double angle = degrees * M_PI / 180, turn = dice.Next(0, 2 * M_PI);
  const double distance = 3 * std::max(page.width, page.height);
  std::array<std::pair<double, double>, 4> corners;
  for (int i = 0; i < 4; ++i) {
    const double x = (i == 1 || i == 2 ? 0.5 : -0.5) * page.width;
    const double y = (i >= 2 ? 0.5 : -0.5) * page.height;
    // Away from the telephone, and to its side.
    const double away = x * std::cos(turn) + y * std::sin(turn);
    const double side = y * std::cos(turn) - x * std::sin(turn);
    const double scale = distance / (distance + away * std::sin(angle));
    corners[i] = {away * std::cos(angle) * scale, side * scale};
  }
  const auto [left, right] = std::ranges::minmax(std::views::keys(corners));
  const auto [top, bottom] = std::ranges::minmax(std::views::values(corners));
  for (auto& [x, y] : corners) {
    x -= left;
    y -= top;
  }
  return peers::Tilt(page, ToInt(std::ceil(right - left)), ToInt(std::ceil(bottom - top)), corners);
}

double Itself(double step) { return step; }
double Clear(double) { return kClearModule; }

const std::vector<double> kModules = {4, 3, 2.5, 2.2, 2, 1.8, 1.6, 1.4, 1.25, 1.1, 1.05, 1};
const Limit kLimits[] = {
    {"drawn", kModules, Itself, [](const GrayPicture& page, double, Dice&) { return page; }},
    {"turned", kModules, Itself,
     [](const GrayPicture& page, double, Dice& dice) {
       return peers::Turn(page, dice.Next(0, 360));
     }},
    {"photo", kModules, Itself,
     [](const GrayPicture& page, double, Dice& dice) {
       const GrayPicture soft = peers::Blur(peers::Turn(page, dice.Next(0, 360)), 0.7);
       return peers::AddNoise(soft, 10, dice.Seed());
     }},
    {"blur",
     {0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 1, 1.1, 1.2},
     Clear,
     [](const GrayPicture& page, double step, Dice& dice) {
       return peers::AddNoise(peers::Blur(page, step * kClearModule), 3, dice.Seed());
     }},
    {"aside", {10, 20, 30, 40, 50, 60, 65, 70, 75, 80}, Clear, SeeFromAside}};

// Whether nine of ten are read.
bool AreRead(const SharpKind& kind, const Limit& limit, double step, int count, Dice& dice) {
  int lost = 0;
  for (int i = 0; i < count && 10 * lost <= count; ++i) {
    Scene scene = Surroundings()[0].make(kind, {limit.moduleAt(step), false}, dice);
    scene.page = limit.show(scene.page, step, dice);
    lost += !Judge(scene, Scan(scene.page, kEveryType), false).lost.empty();
  }
  return 10 * lost <= count;
}

void Run(int count, uint32_t seed) {
  std::printf("%-20s", "");
  for (const Limit& limit : kLimits) std::printf(" %7s", limit.name);
  for (const SharpKind& kind : SharpKinds()) {
    std::printf("\n%-20s", kind.name.c_str());
    for (const Limit& limit : kLimits) {
      Dice dice(seed);
      double last = 0;
      for (const double step : limit.steps) {
        if (!AreRead(kind, limit, step, count, dice)) break;
        last = step;
      }
      std::printf(" %7s", last == 0 ? "-" : std::to_string(last).substr(0, 4).c_str());
      std::fflush(stdout);
    }
  }
  std::printf("\n");
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  korvo::bench::Run(argc > 1 ? std::atoi(argv[1]) : 40, argc > 2 ? std::atoi(argv[2]) : 1);
}
