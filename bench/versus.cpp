// versus SECONDS LIBRARY... [FOLDER] [SCENE] [SURROUNDING] [TYPE]: shows this build's library and
// others pictures that nobody chose, until the time is over, and prints what only some of them
// read. Each library runs in a process of its own and is asked as its callers ask it. FOLDER holds
// photographs and an index.json (README.md shows one), which are shown at random sizes in place of
// drawn pictures. SCENE asks for one kind of these: drawn, crossed, office, telephone, damaged,
// shelf or thing. SURROUNDING and TYPE are those of `sharp`.
//
// Each run has new seeds. SEED=4711 in the environment shows that picture alone and tells all
// texts; the other arguments must be the same. SAVE=folder keeps the pictures that are told, ALL=1
// tells more than a few of each kind, and JOBS=8 shows eight pictures at once instead of three.

#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <limits>
#include <map>
#include <memory>
#include <mutex>
#include <random>
#include <stdexcept>
#include <string>
#include <thread>

#include "bench/exhibits.h"
#include "bench/library_reader.h"
#include "bench/reader_race.h"

namespace korvo::bench {
namespace {

using Clock = std::chrono::steady_clock;
using Texts = std::vector<std::string>;

struct Wishes {
  int seconds = 0;
  std::vector<std::string> libraries = {KORVO_LIBRARY};
  std::string folder = {};
  Choice choice = {};
};

// ---- What they read ----

// Of one library on one kind of picture.
struct Score {
  int read = 0, onlyThere = 0, surelyThere = 0, onlyHere = 0, wrong = 0, twice = 0;
  double seconds = 0;
};
struct Row {
  int pictures = 0, texts = 0;
  std::vector<Score> scores;
};

Texts OnlyIn(const Texts& lost, const Texts& others) {
  Texts rest;
  std::ranges::set_difference(lost, others, std::back_inserter(rest));
  return rest;
}
int CountOnlyIn(const Texts& lost, const Texts& others) {
  return static_cast<int>(OnlyIn(lost, others).size());
}

// In how many further pictures of the same thing each library reads the texts that only another one
// read at first: chance reads some that it does not read again.
struct Again {
  int pictures = 0;
  std::map<std::string, std::vector<int>> read = {};

  bool IsSure(const std::string& text, size_t library) const {
    const std::vector<int>& counts = read.at(text);
    return 4 * counts[library] >= 3 * pictures && 2 * counts[0] < pictures;
  }
  std::string Told() const {
    std::string story;
    for (const auto& [text, counts] : read) {
      for (const int& count : counts) {
        story += (&count == counts.data() ? "; again " : ", ") + std::to_string(count);
      }
    }
    return story.empty() ? story : story + " of " + std::to_string(pictures);
  }
};

class Tally {
 public:
  explicit Tally(const std::vector<std::string>& libraries);
  // The first of the libraries is this build's.
  void Add(uint32_t seed, const Exhibit& exhibit, const std::vector<Outcome>& outcomes,
           const Again& again);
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

void Tally::Add(uint32_t seed, const Exhibit& exhibit, const std::vector<Outcome>& outcomes,
                const Again& again) {
  const std::lock_guard lock(mutex_);
  for (Row* row : {&scenes_[exhibit.scene], &widths_[exhibit.widths], &all_}) {
    ++row->pictures;
    row->texts += exhibit.texts;
    row->scores.resize(outcomes.size());
    for (size_t i = 0; i < outcomes.size(); ++i) {
      Score& score = row->scores[i];
      score.read += exhibit.texts - static_cast<int>(outcomes[i].lost.size());
      for (const std::string& text : OnlyIn(outcomes[0].lost, outcomes[i].lost)) {
        ++score.onlyThere;
        score.surelyThere += again.IsSure(text, i);
      }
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
  std::printf("%u %s, %d x %d: of %d%s%s\n", seed, exhibit.story.c_str(), exhibit.page.width,
              exhibit.page.height, exhibit.texts, story.c_str(), again.Told().c_str());
  std::fflush(stdout);
  Save(exhibit.page, "versus-" + std::to_string(seed));
}

void Tally::PrintRow(const std::string& name, const Row& row) const {
  std::printf("%-14s %5d %6d", name.c_str(), row.pictures, row.texts);
  for (size_t i = 0; i < row.scores.size(); ++i) {
    const Score& score = row.scores[i];
    std::printf(" | %7d", score.read);
    if (i > 0) std::printf(" %+5d %5d %+5d", score.onlyThere, score.surelyThere, -score.onlyHere);
    std::printf(" %5d %5d %6.1f", score.wrong, score.twice, score.seconds);
  }
  std::printf("\n");
}

void Tally::Print() {
  const std::lock_guard lock(mutex_);
  if (untold_) std::printf("and %d more like these (ALL=1 tells them)\n", untold_);
  std::printf("%-14s %5s %6s", "", "shown", "texts");
  for (size_t i = 0; i < names_.size(); ++i) {
    std::printf(" | %7s", names_[i].substr(0, 7).c_str());
    if (i > 0) std::printf(" %5s %5s %5s", "more", "sure", "less");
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
        end_(Clock::now() + std::chrono::seconds(wishes.seconds)),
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
  Again ShowAgainWhatIsLost(const Readers& readers, const Exhibit& exhibit,
                            const std::vector<Outcome>& outcomes) const;
  Exhibit Make(uint32_t seed) const {
    Dice dice(seed);
    return photographs_.empty() ? Draw(wishes_.choice, dice)
                                : Show(wishes_.folder, photographs_, dice);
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
constexpr std::chrono::milliseconds kGrace(4'000), kLongestScan(60'000);

Again Run::ShowAgainWhatIsLost(const Readers& readers, const Exhibit& exhibit,
                               const std::vector<Outcome>& outcomes) const {
  Again again;
  for (const Outcome& other : outcomes) {
    for (const std::string& text : OnlyIn(outcomes[0].lost, other.lost)) {
      again.read[text].resize(readers.size());
    }
  }
  if (again.read.empty()) return again;
  SharedPicture file;
  for (const auto& picture : ShowAgain(exhibit)) {
    ++again.pictures;
    file.Store(picture);
    for (size_t i = 0; i < readers.size(); ++i) {
      const auto answer = readers[i]->Read(file.Path(), exhibit.type, kLongestScan);
      const Texts lost = exhibit.judge(answer.found).lost;
      for (auto& [text, counts] : again.read) counts[i] += !std::ranges::binary_search(lost, text);
    }
  }
  return again;
}

void Run::ShowUntilEnd() {
  const Readers readers = MakeReaders();
  SharedPicture file;
  while (Clock::now() < end_) {
    const uint32_t seed = ++seed_;
    const Exhibit exhibit = Make(seed);
    file.Store(exhibit.page);
    std::vector<Outcome> outcomes(readers.size());
    for (size_t i = 0; i < readers.size(); ++i) {
      // Another one comes first each time.
      const size_t next = (i + seed) % readers.size();
      const auto left = std::chrono::ceil<std::chrono::milliseconds>(end_ + kGrace - Clock::now());
      const auto limit = std::clamp(left, std::chrono::milliseconds(0), kLongestScan);
      const auto answer = readers[next]->Read(file.Path(), exhibit.type, limit);
      if (answer.isLate && limit < kLongestScan) return;
      outcomes[next] = exhibit.judge(answer.found);
      outcomes[next].milliseconds = answer.milliseconds;
      outcomes[next].fault = answer.fault;
    }
    tally_.Add(seed, exhibit, outcomes, ShowAgainWhatIsLost(readers, exhibit, outcomes));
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
  paper.Store(peers::GrayPicture(100, 100));
  const std::string fault = LibraryReader(library).Read(paper.Path(), 0, kLongestScan).fault;
  if (!fault.empty()) throw std::runtime_error(library + " cannot be asked: " + fault);
}

Wishes Understand(int argc, char** argv) {
  Wishes wishes{.seconds = std::atoi(argv[1])};
  for (int i = 2; i < argc; ++i) {
    const std::string word = argv[i];
    if (std::filesystem::is_directory(word)) {
      wishes.folder = word;
    } else if (std::filesystem::exists(word)) {
      wishes.libraries.push_back(std::filesystem::absolute(word));
    } else if (word.find('/') != std::string::npos) {
      throw std::runtime_error("There is no " + word);
    } else {
      wishes.choice.Add(word);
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
    std::fprintf(stderr,
                 "usage: versus SECONDS LIBRARY... [FOLDER] [SCENE] [SURROUNDING] [TYPE]\n");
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
