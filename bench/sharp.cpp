// sharp COUNT [SEED [TYPE [SURROUNDING]]]: COUNT pictures with symbols as a computer draws them,
// sharp and clean, in all that stands around them on paper: how many we miss, asked for all types
// and for theirs alone, and which wrong texts we read, also where somebody asks for another type.
// Each picture comes from its own seed, SEED and those after it; "-" stands for every type. Type
// and surrounding come from the seed, too, where they are not asked for. A line for each picture
// with a fault tells what zxing-cpp and zbar read of what we miss. SAVE=folder in the environment
// keeps those pictures, EACH=1 asks for each other type instead of one, which takes seven times as
// long and finds the rarest wrong texts.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <set>
#include <stdexcept>
#include <string>

#include "bench/dice.h"
#include "bench/reader_race.h"
#include "bench/sharp_scenes.h"
#include "common/text.h"

namespace korvo::bench {
namespace {

// Most of them as usual, for large ones take long.
double ChooseModule(double least, Dice& dice) {
  constexpr double kUsual = 5, kLargest = 60;
  const double most = dice.Once(6) ? kLargest : kUsual;
  return least * std::pow(most / least, dice.Next(0, 1));
}

struct Count {
  int drawn = 0, lost = 0, wrong = 0;
};

class Tally {
 public:
  void Add(uint32_t seed, const SharpKind& kind, const Surrounding& surrounding, Dice& dice);
  void Print() const;

 private:
  std::map<std::pair<std::string, std::string>, Count> counts_;   // by type and surrounding
  std::map<std::string, std::map<std::string_view, int>> names_;  // types told, by type drawn
  int lostToOthers_ = 0;
};

void Tally::Add(uint32_t seed, const SharpKind& kind, const Surrounding& surrounding, Dice& dice) {
  const double least = surrounding.leastModule, module = ChooseModule(least, dice);
  Scene scene = surrounding.make(kind, ChoosePrint(module, least, dice), dice);
  Turn(scene, dice);
  std::string story;
  std::set<std::string> missed;
  for (const Label& label : scene.labels) {
    if (!label.isHidden) ++counts_[{label.kind->name, surrounding.name}].drawn;
  }
  const auto tellWrong = [&](const Verdict& verdict, const std::string& asked) {
    for (const Found& wrong : verdict.wrong) {
      ++counts_[{kind.name, surrounding.name}].wrong;
      story += "\n  WRONG " + std::string(NameOf(wrong.type)) + " '" + wrong.text + "'" + asked;
    }
  };
  for (const bool isOwnTypeOnly : {false, true}) {
    const auto found = Scan(scene.page, isOwnTypeOnly ? kind.type : kEveryType);
    const Verdict verdict = Judge(scene, found, isOwnTypeOnly);
    const char* asked = isOwnTypeOnly ? " (asked for alone)" : "";
    for (const auto& [label, text] : verdict.lost) {
      if (missed.insert(text.text).second) ++counts_[{label->kind->name, surrounding.name}].lost;
      story += "\n  lost " + label->kind->name + " '" + text.text + "'" + asked;
    }
    tellWrong(verdict, asked);
    if (isOwnTypeOnly || scene.labels.size() > 1) continue;
    for (const Found& one : found) ++names_[kind.name][NameOf(one.type)];
  }
  const auto askFor = [&](const SharpKind& other) {
    tellWrong(Judge(scene, Scan(scene.page, other.type), true), " (asked for " + other.name + ")");
  };
  if (std::getenv("EACH")) {
    std::ranges::for_each(SharpKinds(), askFor);
  } else {
    askFor(AnyKind(dice));
  }
  if (story.empty()) return;
  const auto readings = Race(scene.page, kind.type);
  for (size_t i = 1; i < readings.size(); ++i) {
    int read = 0;
    for (const std::string& text : missed) {
      const auto tells = [&](const std::string& reading) { return Tells(reading, "", {text}); };
      read += std::ranges::any_of(readings[i].texts, tells);
    }
    if (read) story += "\n  " + std::string(kReaders[i]) + " reads " + std::to_string(read);
  }
  std::printf("%u %s %s, %.2f pixels a module, %.0f degrees, %d x %d:%s\n", seed, kind.name.c_str(),
              surrounding.name, scene.labels[0].module, scene.degrees, scene.page.width,
              scene.page.height, story.c_str());
  std::fflush(stdout);
  Save(scene.page, "sharp-" + std::to_string(seed));
}

void Tally::Print() const {
  std::printf("%-17s", "lost + wrong");
  for (const Surrounding& surrounding : Surroundings()) std::printf(" %9s", surrounding.name);
  std::printf("\n");
  Count all;
  for (const SharpKind& kind : SharpKinds()) {
    std::string row;
    bool hasFault = false;
    for (const Surrounding& surrounding : Surroundings()) {
      const auto found = counts_.find({kind.name, surrounding.name});
      const Count count = found == counts_.end() ? Count{} : found->second;
      all.drawn += count.drawn;
      all.lost += count.lost;
      all.wrong += count.wrong;
      hasFault |= count.lost || count.wrong;
      std::string cell =
          count.lost ? std::to_string(count.lost) + "/" + std::to_string(count.drawn) : "";
      if (count.wrong) cell += "+" + std::to_string(count.wrong);
      if (cell.empty()) cell = count.drawn ? "." : "";
      row += std::string(10 - std::min<size_t>(cell.size(), 9), ' ') + cell;
    }
    if (hasFault) std::printf("%-17s%s\n", kind.name.c_str(), row.c_str());
  }
  std::printf("told as:\n");
  for (const auto& [kind, types] : names_) {
    std::printf("  %s:", kind.c_str());
    for (const auto& [type, count] : types) std::printf(" %s %d", std::string(type).c_str(), count);
    std::printf("\n");
  }
  std::printf("%d symbols, %d lost, %d wrong texts\n", all.drawn, all.lost, all.wrong);
}

void Run(int count, uint32_t first, std::string_view type, std::string_view around) {
  Tally tally;
  for (uint32_t seed = first; seed < first + count; ++seed) {
    Dice dice(seed);
    // Thrown in any case: a picture is the same whether it was asked for or came by chance.
    const SharpKind* kind = &AnyKind(dice);
    const Surrounding* surrounding = &Surroundings()[dice.Seed() % Surroundings().size()];
    if (!type.empty() && type != "-") kind = &Find(SharpKinds(), type);
    if (!around.empty()) surrounding = &Find(Surroundings(), around);
    tally.Add(seed, *kind, *surrounding, dice);
  }
  tally.Print();
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "usage: sharp COUNT [SEED [TYPE [SURROUNDING]]]\n");
    return 2;
  }
  try {
    korvo::bench::Run(std::atoi(argv[1]), argc > 2 ? std::atoi(argv[2]) : 1,
                      argc > 3 ? argv[3] : "", argc > 4 ? argv[4] : "");
  } catch (const std::invalid_argument& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
  }
}
