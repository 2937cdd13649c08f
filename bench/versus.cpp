// versus SECONDS LIBRARY... [FOLDER] [SCENE] [TYPE]: shows this build's library and others pictures
// that nobody chose, until the time is over, and prints what only one of them reads. Each library
// runs in a process of its own and is asked as its callers ask it. FOLDER holds photographs and an
// index.json (README.md shows one), which are shown at random sizes in place of drawn pictures.
// SCENE and TYPE ask for one kind of picture and of symbol.
//
// Each run has new seeds. SEED=4711 in the environment shows that picture alone and tells all
// texts; the other arguments must be the same. SAVE=folder keeps the pictures that are told, ALL=1
// tells more than a few of each kind, and JOBS=8 shows eight pictures at once instead of three.

#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <limits>
#include <map>
#include <mutex>
#include <random>
#include <stdexcept>
#include <string>
#include <thread>

#include "bench/damages.h"
#include "bench/library_reader.h"
#include "bench/photograph_index.h"
#include "bench/reader_race.h"
#include "bench/sharp_scenes.h"
#include "common/numbers.h"
#include "korvo/korvo_barcode.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;
using Clock = std::chrono::steady_clock;
using Texts = std::vector<std::string>;

struct Wishes {
  double seconds = 0;
  std::vector<std::string> libraries = {KORVO_LIBRARY};
  std::string folder = {}, scene = {}, type = {}, surrounding = {};
};

// What one library made of a picture.
struct Outcome {
  Texts lost;   // in order
  Texts wrong;  // with their types
  int twice = 0;
  double milliseconds = 0;
  std::string fault = {};  // what became of its process
};

struct Exhibit {
  GrayPicture page;
  std::string scene, widths, story = {};
  int texts = 0;     // that it shows
  int32_t type = 0;  // to ask for
  std::function<Outcome(std::vector<Found>)> judge = {};
};

std::string Told(const Found& found) {
  return std::string(NameOf(found.type)) + " '" + found.text + "'";
}

// ---- Drawn pictures ----

constexpr double kMostPixels = 50e6, kLargestModule = 60;

// What a scene is made of. Some scenes need larger modules.
struct Subject {
  const SharpKind& kind;
  const Surrounding& surrounding;
  double module;
};

Scene Put(const Subject& subject, double leastModule, Dice& dice,
          decltype(Print::ink) ink = nullptr) {
  const double least = std::max(leastModule, subject.surrounding.leastModule);
  Print print = ChoosePrint(std::max(subject.module, least), least, dice);
  print.most = kMostPixels / 4;
  print.ink = ink;
  return subject.surrounding.make(subject.kind, print, dice);
}

Scene Drawn(const Subject& subject, Dice& dice) {
  Scene scene = Put(subject, 1, dice);
  Turn(scene, dice);
  return scene;
}

// A telephone held over it: not quite straight, a little out of focus or moved, in uneven light.
Scene Telephone(const Subject& subject, Dice& dice) {
  Scene scene = Put(subject, 1.5, dice);
  Turn(scene, dice);
  GrayPicture& page = scene.page;
  const double softness = std::min(dice.Next(0.15, 0.5) * scene.labels[0].module, 4.0);
  if (dice.Once(2)) {
    const double width = page.width, height = page.height, most = std::min(width, height) / 8;
    const auto in = [&] { return dice.Next(0, most); };
    page = peers::Tilt(page, page.width, page.height,
                       {{{in(), in()},
                         {width - in(), in()},
                         {width - in(), height - in()},
                         {in(), height - in()}}});
  }
  if (dice.Once(2)) page = peers::Turn(page, dice.Next(-20, 20));
  page = peers::Blur(page, softness);
  page = peers::Recolor(page, ToInt(dice.Next(10, 70)), ToInt(dice.Next(140, 245)));
  page = peers::Shade(page, dice.Next(0.5, 1));
  page = peers::AddNoise(page, dice.Next(1, 10), dice.Seed());
  page = peers::Compress(page, ToInt(dice.Next(60, 95)));
  return scene;
}

// One of the damages that `camera` knows, at any size.
Scene Damaged(const Subject& subject, Dice& dice) {
  constexpr double kLeast = 2, kMost = 4;
  const double before = std::clamp(subject.module, kLeast, kMost);
  Scene scene = Drawn({subject.kind, subject.surrounding, before}, dice);
  const size_t damage = dice.Seed() % (Damages().size() + 2);
  const Damage& chosen = damage < Damages().size()    ? Damages()[damage]
                         : damage == Damages().size() ? Mix()
                                                      : Snapshot();
  scene.page = chosen.apply(scene.page, dice);
  const double pixels = static_cast<double>(scene.page.pixels.size());
  const double factor = std::min(subject.module / before, std::sqrt(kMostPixels / pixels));
  if (factor != 1) scene.page = peers::ResizeSmoothly(scene.page, factor);
  for (Label& label : scene.labels) label.module *= factor;
  return scene;
}

// Dots that hardly touch, or rows of them.
GrayPicture ByNeedles(const GrayPicture& symbol, double module, Dice& dice) {
  const double pitch = std::max(2.0, module / (1 + dice.Seed() % 3));
  const double radius = pitch * dice.Next(0.35, 0.6);
  const bool areRows = dice.Once(2);
  const auto off = [&](int place) { return std::fmod(place + 0.5, pitch) - pitch / 2; };
  GrayPicture dots = symbol;
  for (int y = 0; y < dots.height; ++y) {
    for (int x = 0; x < dots.width; ++x) {
      if (std::hypot(areRows ? 0 : off(x), off(y)) > radius) dots.At(x, y) = 255;
    }
  }
  return dots;
}

// The dark grid between the pixels of a display, or between its rows alone.
void ShowOnDisplay(GrayPicture& page, double module, Dice& dice) {
  const double pitch = std::max(2.5, module / (1 + dice.Seed() % 4));
  const double line = pitch * dice.Next(0.15, 0.4), light = dice.Next(0.2, 0.8);
  const bool areRows = dice.Once(2);
  std::vector<bool> isColumn(page.width);
  for (int x = 0; x < page.width; ++x) isColumn[x] = !areRows && std::fmod(x, pitch) < line;
  for (int y = 0; y < page.height; ++y) {
    const bool isRow = std::fmod(y, pitch) < line;
    for (int x = 0; x < page.width; ++x) {
      uint8_t& pixel = page.At(x, y);
      if (isRow || isColumn[x]) pixel = static_cast<uint8_t>(pixel * light);
    }
  }
  page = peers::Blur(page, pitch * dice.Next(0.1, 0.3));
}

// Bars crossed by regular lines, as needles print them and cameras see them on displays.
Scene Crossed(const Subject& subject, Dice& dice) {
  const bool isDisplay = dice.Once(2);
  Scene scene = Put(subject, 2, dice, isDisplay ? nullptr : ByNeedles);
  if (isDisplay) ShowOnDisplay(scene.page, scene.labels[0].module, dice);
  Turn(scene, dice);
  return scene;
}

// A page of an office in black and white, its greys scattered as dots.
Scene Office(const Subject& subject, Dice& dice) {
  Scene scene = Put(subject, 1.5, dice);
  GrayPicture& page = scene.page;
  page = peers::Blur(page, dice.Next(0.3, 0.6));
  page = peers::Recolor(page, ToInt(dice.Next(0, 70)), ToInt(dice.Next(190, 256)));
  page = peers::Scatter(std::move(page));
  Turn(scene, dice);
  return scene;
}

struct Setting {
  const char* name;
  Scene (*make)(const Subject& subject, Dice& dice);
};
constexpr Setting kSettings[] = {{"drawn", Drawn},
                                 {"telephone", Telephone},
                                 {"damaged", Damaged},
                                 {"crossed", Crossed},
                                 {"office", Office}};

std::string ClassOf(double module) {
  constexpr double kClasses[] = {1, 2, 5, 15, 30};
  const auto* next = std::ranges::upper_bound(kClasses, module);
  const int below = next == std::begin(kClasses) ? 0 : ToInt(next[-1]);
  const int above = next == std::end(kClasses) ? 60 : ToInt(*next);
  char text[40];
  std::snprintf(text, sizeof text, "%2d to %d px", below, above);
  return text;
}

bool IsShown(const Found& found, const Scene& scene) {
  return std::ranges::any_of(scene.labels, [&](const Label& label) {
    return std::ranges::any_of(
        label.texts, [&](const SharpText& text) { return Tells(found.text, found.check, text); });
  });
}

// Behind the number of an address stand a customer's own bars, which callers get as bars.
void CutAsTold(std::string& text, BarCodeReadType type) {
  constexpr size_t kAddress = 10;
  if (type == BarCodeReadType::AustraliaPost) text.resize(std::min(text.size(), kAddress));
}

Exhibit Draw(const Wishes& wishes, Dice& dice) {
  // Thrown in any case: a picture is the same whether it was asked for or came by chance.
  const Setting* setting = &kSettings[dice.Seed() % std::size(kSettings)];
  const SharpKind* kind = &AnyKind(dice);
  const Surrounding* surrounding = &Surroundings()[dice.Seed() % Surroundings().size()];
  const double module = std::pow(kLargestModule, dice.Next(0, 1));
  if (!wishes.scene.empty()) setting = &Find(kSettings, wishes.scene);
  if (!wishes.type.empty()) kind = &Find(SharpKinds(), wishes.type);
  if (!wishes.surrounding.empty()) surrounding = &Find(Surroundings(), wishes.surrounding);
  auto scene = std::make_shared<Scene>(setting->make({*kind, *surrounding, module}, dice));
  // Who wants Micro QR Codes asks for them.
  const bool isAlone = kind->type == BarCodeReadType::MicroQR;
  Exhibit exhibit{std::move(scene->page), setting->name, ClassOf(scene->labels[0].module)};
  exhibit.type = isAlone ? KORVO_MICRO_QR : 0;
  for (Label& label : scene->labels) {
    label.isHidden |= (label.kind->type == BarCodeReadType::MicroQR) != isAlone;
    for (SharpText& text : label.texts) {
      CutAsTold(text.text, label.kind->type);
      CutAsTold(text.other, label.kind->type);
    }
    if (!label.isHidden) exhibit.texts += static_cast<int>(label.texts.size());
  }
  char story[100];
  std::snprintf(story, sizeof story, "%s %s %s, %.1f px", setting->name, kind->name.c_str(),
                surrounding->name, scene->labels[0].module);
  exhibit.story = story;
  exhibit.judge = [scene](std::vector<Found> found) {
    for (Found& one : found) CutAsTold(one.text, one.type);
    const Verdict verdict = Judge(*scene, found, false);
    Outcome outcome;
    for (const auto& [label, text] : verdict.lost) outcome.lost.push_back(text.text);
    for (const Found& wrong : verdict.wrong) {
      if (IsShown(wrong, *scene)) {
        ++outcome.twice;
      } else {
        outcome.wrong.push_back(Told(wrong));
      }
    }
    std::ranges::sort(outcome.lost);
    return outcome;
  };
  return exhibit;
}

// ---- Photographs ----

Exhibit Show(const std::string& folder, const std::vector<Photograph>& photographs, Dice& dice) {
  constexpr double kLeast = 0.5, kMost = 8;
  const Photograph& photograph = photographs[dice.Seed() % photographs.size()];
  const GrayPicture picture = Load(folder + "/" + photograph.file);
  const double wanted = kLeast * std::pow(kMost / kLeast, dice.Next(0, 1));
  const double most = std::sqrt(kMostPixels / static_cast<double>(picture.pixels.size()));
  const double scale = std::min(wanted, most);
  char text[40];
  const int exponent = ToInt(std::floor(std::log2(scale)));
  std::snprintf(text, sizeof text, "%g to %g times", std::exp2(exponent), std::exp2(exponent + 1));
  Exhibit exhibit{peers::ResizeSmoothly(picture, scale), "photographs", text};
  std::snprintf(text, sizeof text, ", %.2f times", scale);
  exhibit.story = photograph.file + text;
  exhibit.texts = static_cast<int>(photograph.texts.size());
  exhibit.judge = [&photograph](const std::vector<Found>& found) {
    Texts texts;
    for (const Found& one : found) texts.push_back(one.text);
    Outcome outcome;
    for (const std::string& text : photograph.texts) {
      if (Judge(texts, {photograph.file, photograph.symbology, {text}}).read == 0) {
        outcome.lost.push_back(text);
      }
    }
    std::ranges::sort(outcome.lost);
    // Which of them is wrong, nobody knows.
    const int wrong = Judge(texts, photograph).wrong;
    for (int i = 0; i < wrong; ++i) outcome.wrong.push_back(i == 0 ? Told(found.back()) : "...");
    return outcome;
  };
  return exhibit;
}

// ---- What they read ----

// Of one library on one kind of picture.
struct Score {
  int read = 0, onlyThere = 0, onlyHere = 0, wrong = 0, twice = 0;
  double seconds = 0;
};
struct Row {
  int pictures = 0, texts = 0;
  std::vector<Score> scores;
};

int CountOnlyIn(const Texts& lost, const Texts& others) {
  Texts rest;
  std::ranges::set_difference(lost, others, std::back_inserter(rest));
  return static_cast<int>(rest.size());
}

class Tally {
 public:
  explicit Tally(const std::vector<std::string>& libraries);
  // The first of the libraries is this build's.
  void Add(uint32_t seed, const Exhibit& exhibit, const std::vector<Outcome>& outcomes);
  void Print();

 private:
  bool IsTold(const Exhibit& exhibit, const std::vector<Outcome>& outcomes);
  void PrintRow(const std::string& name, const Row& row) const;

  std::mutex mutex_;
  std::vector<std::string> names_;
  std::map<std::string, Row> scenes_, widths_;
  Row all_;
  std::map<std::string, int> told_;  // of each kind
  int untold_ = 0;
};

Tally::Tally(const std::vector<std::string>& libraries) {
  for (const std::string& library : libraries) {
    names_.push_back(names_.empty() ? "this" : std::filesystem::path(library).stem().string());
  }
}

// A few of each kind of picture and of difference, and every crash.
bool Tally::IsTold(const Exhibit& exhibit, const std::vector<Outcome>& outcomes) {
  bool isLostHere = false, isWrongHere = false, isCrash = false;
  for (const Outcome& one : outcomes) {
    isLostHere |= CountOnlyIn(outcomes[0].lost, one.lost) > 0;
    isWrongHere |= outcomes[0].wrong.size() > one.wrong.size();
    isCrash |= !one.fault.empty();
  }
  const char* difference = isLostHere ? "lost" : isWrongHere ? "wrong" : "other";
  const int most = isLostHere ? 2 : 1;
  const bool isFew = ++told_[exhibit.scene + exhibit.widths + difference] <= most;
  return isFew || isCrash || std::getenv("ALL");
}

void Tally::Add(uint32_t seed, const Exhibit& exhibit, const std::vector<Outcome>& outcomes) {
  const std::lock_guard lock(mutex_);
  for (Row* row : {&scenes_[exhibit.scene], &widths_[exhibit.widths], &all_}) {
    ++row->pictures;
    row->texts += exhibit.texts;
    row->scores.resize(outcomes.size());
    for (size_t i = 0; i < outcomes.size(); ++i) {
      Score& score = row->scores[i];
      score.read += exhibit.texts - static_cast<int>(outcomes[i].lost.size());
      score.onlyThere += CountOnlyIn(outcomes[0].lost, outcomes[i].lost);
      score.onlyHere += CountOnlyIn(outcomes[i].lost, outcomes[0].lost);
      score.wrong += static_cast<int>(outcomes[i].wrong.size());
      score.twice += outcomes[i].twice;
      score.seconds += outcomes[i].milliseconds / 1e3;
    }
  }
  const auto isSame = [&](const Outcome& one) {
    return one.fault.empty() && one.lost == outcomes[0].lost && one.twice == outcomes[0].twice &&
           one.wrong.size() == outcomes[0].wrong.size();
  };
  if (std::ranges::all_of(outcomes, isSame)) return;
  if (!IsTold(exhibit, outcomes)) {
    ++untold_;
    return;
  }
  std::string story;
  for (size_t i = 0; i < outcomes.size(); ++i) {
    const auto& [lost, wrong, twice, milliseconds, fault] = outcomes[i];
    story += (i ? ", " : " ") + names_[i] + " ";
    story += fault.empty() ? std::to_string(exhibit.texts - std::ssize(lost)) : fault;
    if (twice) story += " and " + std::to_string(twice) + " twice";
    if (!wrong.empty()) story += " WRONG " + wrong[0];
  }
  std::printf("%u %s, %d x %d: of %d%s\n", seed, exhibit.story.c_str(), exhibit.page.width,
              exhibit.page.height, exhibit.texts, story.c_str());
  std::fflush(stdout);
  Save(exhibit.page, "versus-" + std::to_string(seed));
}

void Tally::PrintRow(const std::string& name, const Row& row) const {
  std::printf("%-14s %5d %6d", name.c_str(), row.pictures, row.texts);
  for (size_t i = 0; i < row.scores.size(); ++i) {
    const Score& score = row.scores[i];
    std::printf(" | %6d", score.read);
    if (i > 0) std::printf(" %+5d %+5d", score.onlyThere, -score.onlyHere);
    std::printf(" %5d %5d %6.1f", score.wrong, score.twice, score.seconds);
  }
  std::printf("\n");
}

void Tally::Print() {
  const std::lock_guard lock(mutex_);
  if (untold_) std::printf("and %d more like these (ALL=1 tells them)\n", untold_);
  std::printf("%-14s %5s %6s", "", "shown", "texts");
  for (size_t i = 0; i < names_.size(); ++i) {
    std::printf(" | %6s", names_[i].substr(0, 6).c_str());
    if (i > 0) std::printf(" %5s %5s", "more", "less");
    std::printf(" %5s %5s %6s", "wrong", "twice", "s");
  }
  std::printf("\n");
  for (const auto& [name, row] : scenes_) PrintRow(name, row);
  for (const auto& [name, row] : widths_) PrintRow(name, row);
  PrintRow("all", all_);
}

// ---- The run ----

class Run {
 public:
  explicit Run(const Wishes& wishes)
      : wishes_(wishes),
        end_(Clock::now() + std::chrono::milliseconds(ToInt(1e3 * wishes.seconds))),
        tally_(wishes.libraries) {
    if (!wishes.folder.empty()) photographs_ = ReadIndex(wishes.folder);
  }

  void ShowAll(int jobs);
  void ShowOne(uint32_t seed);

 private:
  using Readers = std::vector<std::unique_ptr<LibraryReader>>;

  Readers MakeReaders() const {
    Readers readers;
    for (const auto& library : wishes_.libraries) {
      readers.push_back(std::make_unique<LibraryReader>(library));
    }
    return readers;
  }
  Exhibit Make(uint32_t seed) const {
    Dice dice(seed);
    return photographs_.empty() ? Draw(wishes_, dice) : Show(wishes_.folder, photographs_, dice);
  }
  void ShowUntilEnd();

  const Wishes& wishes_;
  Clock::time_point end_;
  std::vector<Photograph> photographs_;
  std::atomic<uint32_t> seed_ = std::random_device()();
  Tally tally_;
  std::mutex mutex_;
  std::condition_variable isDone_;
  int working_ = 0;
};

// What has begun may take a little longer than the time that was asked for.
constexpr std::chrono::seconds kGrace(4), kLongestScan(60);

void Run::ShowUntilEnd() {
  const Readers readers = MakeReaders();
  SharedPicture file;
  while (Clock::now() < end_) {
    const uint32_t seed = ++seed_;
    const Exhibit exhibit = Make(seed);
    file.Store(exhibit.page);
    std::vector<Outcome> outcomes(readers.size());
    bool isWhole = true;
    for (size_t i = 0; i < readers.size() && isWhole; ++i) {
      // Another one comes first each time.
      const size_t next = (i + seed) % readers.size();
      const auto left =
          std::chrono::duration_cast<std::chrono::milliseconds>(end_ + kGrace - Clock::now());
      const auto limit =
          std::clamp<std::chrono::milliseconds>(left, std::chrono::milliseconds(1), kLongestScan);
      const auto answer = readers[next]->Read(file.Path(), exhibit.type, limit);
      isWhole = !answer.isLate || limit == kLongestScan;
      if (!isWhole) break;
      outcomes[next] = exhibit.judge(answer.found);
      outcomes[next].milliseconds = answer.milliseconds;
      outcomes[next].fault = answer.fault;
    }
    if (isWhole) tally_.Add(seed, exhibit, outcomes);
  }
}

void Run::ShowAll(int jobs) {
  working_ = jobs;
  for (int i = 0; i < jobs; ++i) {
    std::thread([this] {
      ShowUntilEnd();
      const std::lock_guard lock(mutex_);
      --working_;
      isDone_.notify_one();
    }).detach();
  }
  std::unique_lock lock(mutex_);
  isDone_.wait_until(lock, end_ + kGrace, [this] { return working_ == 0; });
  tally_.Print();
  std::fflush(stdout);
  // Whoever still draws a large picture is not waited for.
  _exit(0);
}

void Run::ShowOne(uint32_t seed) {
  const Exhibit exhibit = Make(seed);
  SharedPicture file;
  file.Store(exhibit.page);
  Save(exhibit.page, "versus-" + std::to_string(seed));
  std::printf("%s, %d x %d, %d texts\n", exhibit.story.c_str(), exhibit.page.width,
              exhibit.page.height, exhibit.texts);
  const Readers readers = MakeReaders();
  for (size_t i = 0; i < readers.size(); ++i) {
    const auto answer = readers[i]->Read(file.Path(), exhibit.type, kLongestScan);
    std::printf("%s: %.0f ms %s\n", wishes_.libraries[i].c_str(), answer.milliseconds,
                answer.fault.c_str());
    const Outcome outcome = exhibit.judge(answer.found);
    for (const Found& found : answer.found) std::printf("  reads %s\n", Told(found).c_str());
    for (const std::string& text : outcome.lost) std::printf("  lost '%s'\n", text.c_str());
    for (const std::string& text : outcome.wrong) std::printf("  WRONG %s\n", text.c_str());
  }
}

// Throws where it cannot be asked.
void Try(const std::string& library) {
  SharedPicture paper;
  paper.Store(GrayPicture(100, 100));
  const std::string fault = LibraryReader(library).Read(paper.Path(), 0, kLongestScan).fault;
  if (!fault.empty()) throw std::runtime_error(library + " cannot be asked: " + fault);
}

Wishes Understand(int argc, char** argv) {
  Wishes wishes{.seconds = std::atof(argv[1])};
  for (int i = 2; i < argc; ++i) {
    const std::string word = argv[i];
    if (std::filesystem::is_directory(word)) {
      wishes.folder = word;
    } else if (std::filesystem::exists(word)) {
      wishes.libraries.push_back(std::filesystem::absolute(word));
    } else if (std::ranges::any_of(kSettings, [&](const auto& one) { return one.name == word; })) {
      wishes.scene = word;
    } else if (std::ranges::any_of(Surroundings(),
                                   [&](const auto& one) { return one.name == word; })) {
      wishes.surrounding = word;
    } else if (word.find('/') != std::string::npos) {
      throw std::runtime_error("There is no " + word);
    } else {
      wishes.type = Find(SharpKinds(), word).name;
    }
  }
  std::ranges::for_each(wishes.libraries, Try);
  return wishes;
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  korvo::bench::AnswerIfAsked(argc, argv);
  // Memory that one picture needed serves the next: to get it anew takes as long as to draw it.
  mallopt(M_ARENA_MAX, 1);
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
  if (argc < 3) {
    std::fprintf(stderr, "usage: versus SECONDS LIBRARY... [FOLDER] [SCENE] [TYPE]\n");
    return 2;
  }
  try {
    const auto wishes = korvo::bench::Understand(argc, argv);
    korvo::bench::Run run(wishes);
    const char *seed = std::getenv("SEED"), *jobs = std::getenv("JOBS");
    if (seed) {
      run.ShowOne(static_cast<uint32_t>(std::strtoul(seed, nullptr, 10)));
    } else {
      run.ShowAll(jobs ? std::max(1, std::atoi(jobs)) : 3);
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
  }
}
