// stages FOLDER [COUNT]: reads every picture of a folder COUNT times (3 unless told) with all types
// asked for, nothing else in the process, and prints where the processor time goes: to the file,
// and to the readers of each family in turn. Run it under a profiler to see more.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <limits>
#include <vector>

#include "common/stream.h"
#include "drawing/image.h"
#include "scanner/recognizers.h"
#include "scanner/scan_pipeline.h"

namespace korvo::bench {
namespace {

constexpr const char* kStages[] = {
    "file",         "QR Code", "Data Matrix",         "Aztec",           "stacked",
    "linear",       "postal",  "Data Matrix, harder", "QR Code, harder", "stacked, harder",
    "Aztec, harder"};

// The time that passes from one call to the next, in milliseconds.
class Watch {
 public:
  double Next() {
    const std::clock_t before = std::exchange(last_, std::clock());
    return 1e3 * static_cast<double>(last_ - before) / CLOCKS_PER_SEC;
  }

 private:
  std::clock_t last_ = std::clock();
};

std::vector<double> Measure(const std::string& path) {
  std::vector<double> times;
  Watch watch;
  FileStream file(path, FileAccess::Read);
  scanner::GrayImage gray(drawing::ImageLoader::ToGray(file).values);
  times.push_back(watch.Next());
  scanner::ScanContext context(std::move(gray));
  for (const scanner::Recognizer& recognizer : scanner::Recognizers()) {
    const size_t known = context.Results().size();
    const auto turn = context.BeginTurn();
    recognizer.process(context);
    if (recognizer.covers) context.CoverResults(known);
    times.push_back(watch.Next());
  }
  return times;
}

void Run(const std::string& folder, int count) {
  std::vector<double> totals(std::size(kStages));
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    if (entry.path().extension() == ".json" || !entry.is_regular_file()) continue;
    // The quickest: others may be busy on the same machine.
    std::vector<double> best(totals.size(), std::numeric_limits<double>::max());
    for (int i = 0; i < count; ++i) {
      const std::vector<double> times = Measure(entry.path());
      for (size_t k = 0; k < best.size(); ++k) best[k] = std::min(best[k], times.at(k));
    }
    for (size_t k = 0; k < best.size(); ++k) totals[k] += best[k];
  }
  double all = 0;
  for (size_t k = 0; k < totals.size(); ++k) {
    std::printf("%-19s %7.0f ms\n", kStages[k], totals[k]);
    all += totals[k];
  }
  std::printf("%-19s %7.0f ms\n", "all", all);
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "usage: stages FOLDER [COUNT]\n");
    return 2;
  }
  korvo::bench::Run(argv[1], argc > 2 ? std::atoi(argv[2]) : 3);
}
