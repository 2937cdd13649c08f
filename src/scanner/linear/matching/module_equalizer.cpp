#include "scanner/linear/matching/module_equalizer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/linear/matching/fitted_drawing.h"

namespace korvo::scanner {
namespace {

constexpr int kSteps = FittedDrawing::kSteps;
constexpr int kReach = FittedDrawing::kMargin / kSteps;  // modules that blur carries ink to
constexpr int kWindow = 2 * kReach + 1;                  // those that have ink in the middle one
constexpr int kWindows = 1 << kWindow;                   // ways to darken these
constexpr int kStates = kWindows / 2;                    // the same without the first one

// Standard deviations, in modules.
constexpr std::array kBlurs = {0.25f, 0.3f, 0.36f, 0.42f, 0.5f, 0.58f, 0.68f, 0.8f, 0.93f, 1.1f};
constexpr size_t kFirstBlur = 5;  // by photographs

// The ink, 0 to 1, at the samples of the module in the middle of each window of modules; the
// highest bit is the first module.
using InkTable = std::array<std::array<float, kWindows>, kSteps>;

InkTable DrawWindows(float blur) {
  const float scale = 1 / (blur * std::sqrt(2.f));
  InkTable table{};
  for (int sample = 0; sample < kSteps; ++sample) {
    const float place = kReach + (sample + 0.5f) / kSteps;
    for (int module = 0; module < kWindow; ++module) {
      const float ink =
          (std::erf((place - module) * scale) - std::erf((place - module - 1) * scale)) / 2;
      for (int window = 0; window < kWindows; ++window) {
        if (window >> (kWindow - 1 - module) & 1) table[sample][window] += ink;
      }
    }
  }
  return table;
}

const InkTable& InkOf(size_t blur) {
  static const auto tables = [] {
    std::array<InkTable, kBlurs.size()> all;
    std::ranges::transform(kBlurs, all.begin(), DrawWindows);
    return all;
  }();
  return tables[blur];
}

constexpr float kNever = 1e9f;  // more than any row costs
// The last modules of a row, and what the cheapest row costs that ends in them.
using States = std::array<float, kStates>;

// Adds a module to all rows; `left` gets the module that leaves the window of the cheapest ones.
KORVO_VECTORIZED void AddModule(const InkTable& table, const float* samples, States& costs,
                                std::array<uint8_t, kStates>& left) {
  float windowCosts[kWindows] = {};
  for (int i = 0; i < kSteps; ++i) {
    for (int window = 0; window < kWindows; ++window) {
      const float off = samples[i] - table[i][window];
      windowCosts[window] += off * off;
    }
  }
  float before[kWindows];  // a window begins with one state and ends with another
  for (int window = 0; window < kWindows; ++window) before[window] = costs[window / 2];
  for (int state = 0; state < kStates; ++state) {
    const float white = before[state] + windowCosts[state];
    const float dark = before[state + kStates] + windowCosts[state + kStates];
    costs[state] = std::min(white, dark);
    left[state] = dark < white;
  }
}

// One symbol in the picture, with some white around it.
class Equalization final : public FittedDrawing {
 public:
  using Module = ModuleEqualizer::Module;

  Equalization(const SampleSequence& picture, std::span<const Module> symbol, double begin,
               double end)
      : FittedDrawing(picture, {begin, (end - begin) / symbol.size(), 0},
                      (symbol.size() + 2 * kReach) * kSteps, kBlurs.size(), kFirstBlur, false),
        symbol_(symbol),
        modules_(symbol.size() + 2 * kReach) {
    MeasureInk();
  }

  // False when nothing changes.
  bool ChooseModules();

  // What the picture is off by, as a part of its contrast.
  float Error() const { return std::sqrt(ErrorOf(drawn_, 0, drawn_.size()) / drawn_.size()); }
  // What it takes to mistake the place of an edge by one module.
  float Certainty() const;
  std::vector<uint8_t> Modules() const {
    return {modules_.begin() + kReach, modules_.end() - kReach};
  }

 private:
  void Draw(size_t blur, std::vector<float>& target) const override;

  const std::span<const Module> symbol_;  // white surrounds it
  std::vector<uint8_t> modules_;
};

// The cheapest way through all rows of modules (Viterbi): a state is the last modules of a row, and
// a module is compared once those that darken it are known.
bool Equalization::ChooseModules() {
  const int count = static_cast<int>(modules_.size());
  States costs;
  costs.fill(kNever);
  costs[0] = 0;
  std::vector<std::array<uint8_t, kStates>> left(count + kReach);
  for (int next = kReach; next < count + kReach; ++next) {
    AddModule(InkOf(blur_), &ink_[(next - kReach) * kSteps], costs, left[next]);
    const Module known = next < count - kReach ? symbol_[next - kReach] : Module::Light;
    if (known == Module::Unknown) continue;
    for (int state = known == Module::Dark ? 0 : 1; state < kStates; state += 2) {
      costs[state] = kNever;
    }
  }
  bool changed = false;
  int state = 0;
  for (int i = count + kReach; i-- > kReach;) {
    if (i < count) {
      changed |= modules_[i] != (state & 1);
      modules_[i] = state & 1;
    }
    state = state >> 1 | left[i][state] << (kWindow - 2);
  }
  Draw(blur_, drawn_);
  return changed;
}

void Equalization::Draw(size_t blur, std::vector<float>& target) const {
  const InkTable& ink = InkOf(blur);
  const size_t count = modules_.size();
  int window = 0;
  for (size_t i = 0; i < count + kReach; ++i) {
    window = (window << 1 | (i < count ? modules_[i] : 0)) & (kWindows - 1);
    if (i < kReach) continue;
    for (int step = 0; step < kSteps; ++step) {
      target[(i - kReach) * kSteps + step] = ink[step][window];
    }
  }
}

float Equalization::Certainty() const {
  float difference = 0;  // between drawings with and without a module
  for (int module = 0; module < kWindow; ++module) {
    for (const auto& ink : InkOf(blur_)) difference += ink[1 << module] * ink[1 << module];
  }
  return std::sqrt(difference) / 2 / std::max(Error(), 0.001f);
}

}  // namespace

float ModuleEqualizer::Likeness(std::span<const Module> symbol, double begin, double end) const {
  const double size = (end - begin) / static_cast<double>(symbol.size());
  WorkLimit::Count(3 * std::ssize(symbol));
  std::array<float, 3> light{}, count{};
  for (size_t i = 0; i < symbol.size(); ++i) {
    if (symbol[i] == Module::Unknown) continue;
    const auto colour = static_cast<size_t>(symbol[i]);
    light[colour] += line_.Interpolate(begin + (static_cast<double>(i) + 0.5) * size - 0.5);
    ++count[colour];
  }
  return light[0] / std::max(count[0], 1.f) - light[1] / std::max(count[1], 1.f);
}

std::optional<ModuleEqualizer::Reading> ModuleEqualizer::Read(std::span<const Module> symbol,
                                                              double begin, double end) const {
  if (line_.Size() < 2 || symbol.empty() || !(end - begin > symbol.size() / 2.0)) {
    return std::nullopt;
  }
  Equalization drawing(line_, symbol, begin, end);
  for (int i = 0; i < 8 && drawing.ChooseModules(); ++i) drawing.FitToPicture();
  if (drawing.Error() > 0.25f) return std::nullopt;
  return Reading{drawing.Modules(), drawing.Certainty()};
}

}  // namespace korvo::scanner
