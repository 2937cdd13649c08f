#include "scanner/linear/matching/profile_decoder.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "common/vectorized.h"
#include "scanner/imaging/likeness.h"
#include "scanner/linear/matching/fitted_drawing.h"

namespace korvo::scanner {
namespace {

constexpr int kSteps = FittedDrawing::kSteps, kMargin = FittedDrawing::kMargin;
static_assert(kSteps == BlurredPart::kStepsOfModule && kMargin == BlurredPart::kMargin);
constexpr int kLanes = BlurredPart::kLanes;
constexpr int kMostPatterns = 128;  // as many as SymbolCharacterMatcher holds
constexpr int kMostSteps = 64;      // both margins and 28 modules; no character has more than 18
constexpr int kMostRounds = 6;      // what was read took at most three
constexpr size_t kFirstBlur = 2;    // until the ends of the symbol tell; by photographs
// Most places are none: a look at a few characters at both ends tells.
constexpr size_t kBlurOfGuards = 3;
constexpr int kStepsOfEnd = 62;                                     // or a character more
constexpr float kMostErrorOfEnd = 0.25f, kMostErrorOfEnds = 0.28f;  // by photographs
constexpr float kMostError = 0.14f, kLeastLead = 25;                // by photographs
// Modules around the symbol that must be light, and how much ink each may have. The first has some
// of the symbol's own.
constexpr int kQuietModules = 4;         // by photographs
constexpr float kMostInkAround = 0.25f;  // by photographs

// How far each pattern is from the wanted samples, squared, but for the sum of their own squares.
KORVO_VECTORIZED void Compare(const float* __restrict columns, const float* __restrict squares,
                              int stride, int length, const float* __restrict wanted,
                              float* __restrict costs) {
  for (int first = 0; first < stride; first += kLanes) {
    float sums[kLanes] = {};
    for (int i = 0; i < length; ++i) {
      for (int lane = 0; lane < kLanes; ++lane) {
        sums[lane] += wanted[i] * columns[i * stride + first + lane];
      }
    }
    for (int lane = 0; lane < kLanes; ++lane) {
      costs[first + lane] = squares[first + lane] - 2 * sums[lane];
    }
  }
}

// A symbol as it looks in the picture, character by character.
class Drawing final : public FittedDrawing {
 public:
  Drawing(const SampleSequence& picture, std::span<const SymbolSlot> slots, int steps,
          const ModulePlace& place, size_t blur)
      : FittedDrawing(picture, place, steps + 2 * kMargin, kBlurs.size(), blur, true),
        slots_(slots),
        count_(steps + 2 * kMargin),
        chosen_(slots.size(), -1) {
    Draw(blur_, drawn_);
    MeasureInk();
  }

  // Chooses each character again, the others as they stand. False when nothing changes.
  bool ChooseCharacters() {
    bool changed = false;
    leastLead_ = std::numeric_limits<float>::max();
    for (size_t slot = 0; slot < slots_.size(); ++slot) changed |= Choose(slot);
    return changed;
  }

  using FittedDrawing::ChooseBlur;
  using FittedDrawing::FitEnds;
  size_t Blur() const { return blur_; }

  // The ends belong to the neighbours, too.
  float Error() const {
    return std::sqrt(ErrorOf(drawn_, kMargin, count_ - kMargin) / (count_ - 2 * kMargin));
  }
  float LeastLead() const { return leastLead_; }
  // Whether nothing is far off: another symbol shares most of its looks with this one, but not the
  // guards, and the bars of a longer one go on beyond its ends.
  bool FitsEverywhere() const {
    for (size_t slot = 0; slot < slots_.size(); ++slot) {
      const int first = FirstStep(slot) + kMargin;
      const int last = FirstStep(slot) + Part(slot, blur_).length - kMargin;
      // Where modules are as wide as pixels, a guard may be grey.
      if (std::sqrt(ErrorOf(drawn_, first, last) / (last - first)) > 0.25f) return false;
    }
    const int steps = count_ - 2 * kMargin;
    for (int i = 1; i < kQuietModules; ++i) {
      if (InkAt(-(i + 1) * kSteps) > kMostInkAround) return false;
      if (InkAt(steps + i * kSteps) > kMostInkAround) return false;
    }
    return true;
  }
  uint16_t Character(size_t slot) const {
    return slots_[slot].part->Patterns()[chosen_[slot]].character;
  }

 private:
  int FirstStep(size_t slot) const { return slots_[slot].firstStep - slots_[0].firstStep; }
  const BlurredPart& Part(size_t slot, size_t blur) const { return (*slots_[slot].drawings)[blur]; }

  void Draw(size_t blur, std::vector<float>& target) const override {
    std::ranges::fill(target, 0.f);
    for (size_t slot = 0; slot < slots_.size(); ++slot) {
      const float* ink = Part(slot, blur).Ink(chosen_[slot]);
      float* first = target.data() + FirstStep(slot);
      for (int i = 0; i < Part(slot, blur).length; ++i) first[i] += ink[i];
    }
  }

  bool Choose(size_t slot) {
    const BlurredPart& part = Part(slot, blur_);
    // The mean of one pattern is the same.
    if (part.count == 1) return std::exchange(chosen_[slot], 0) != 0;
    const int first = FirstStep(slot);
    // What the picture has here besides the other characters.
    float wanted[kMostSteps], costs[kMostPatterns];
    const float* own = part.Ink(chosen_[slot]);
    for (int i = 0; i < part.length; ++i) {
      drawn_[first + i] -= own[i];
      wanted[i] = ink_[first + i] - drawn_[first + i];
    }
    Compare(part.columns.data(), part.squares.data(), part.stride, part.length, wanted, costs);
    int best = 0;
    float bestCost = std::numeric_limits<float>::max(), nextCost = bestCost;
    for (int p = 0; p < part.count; ++p) {
      const float cost = costs[p];
      if (cost >= nextCost) continue;
      nextCost = std::max(cost, bestCost);
      if (cost >= bestCost) continue;
      bestCost = cost;
      best = p;
    }
    leastLead_ = std::min(leastLead_, nextCost - bestCost);
    const bool changed = best != chosen_[slot];
    chosen_[slot] = best;
    own = part.Ink(best);
    for (int i = 0; i < part.length; ++i) drawn_[first + i] += own[i];
    return changed;
  }

  // Of one module beside the symbol.
  float InkAt(int step) const {
    std::array<float, kSteps> grey;
    SampleHalfModules(picture_, place_, step, grey);
    return light_.InkOf((grey[0] + grey[1]) / 2, step < 0 ? -0.5 : 0.5);
  }

  const std::span<const SymbolSlot> slots_;
  int count_;
  std::vector<int> chosen_;  // -1 is the mean of all patterns
  float leastLead_ = 0;
};

// The first or the last characters alone. Where they are off already, the rest needs no look.
struct End {
  float error;
  ModulePlace place;  // where they really lie
  size_t blur;

  End(const SampleSequence& picture, std::span<const SymbolSlot> slots, int steps, double begin,
      double size, size_t likelyBlur) {
    Drawing drawing(picture, slots, steps, {begin, size, 0}, likelyBlur);
    for (const float hopeless : {0.32f, 0.28f}) {
      drawing.ChooseCharacters();
      error = drawing.Error();
      if (error > hopeless) return;
      drawing.FitEnds();
      drawing.ChooseBlur();
    }
    drawing.ChooseCharacters();
    error = drawing.Error();
    place = drawing.Place();
    blur = drawing.Blur();
  }
};

}  // namespace

float ProfileDecoder::LikenessOfGuard(const SymbolSlot& guard, bool isStart,
                                      const ModulePlace& place) const {
  const BlurredPart& part = (*guard.drawings)[kBlurOfGuards];
  // What lies inwards belongs to the next character, but for the edge.
  constexpr int kInside = kMargin - 1;
  const int first = isStart ? 0 : kInside, length = part.length - kInside;
  std::array<float, kMostSteps> samples;
  const std::span grey(samples.data(), static_cast<size_t>(length));
  SampleHalfModules(line_, place, guard.firstStep - kMargin + first, grey);
  float best = 0;
  for (int pattern = 0; pattern < part.count; ++pattern) {
    // Ink is dark.
    best = std::max(best, -Likeness(grey, {part.Ink(pattern) + first, grey.size()}));
  }
  return best;
}

float ProfileDecoder::LikenessOfGuards(const SymbolLayout& layout, const ModulePlace& place) const {
  if (line_.Size() == 0) return 0;
  return (LikenessOfGuard(layout.slots.front(), true, place) +
          LikenessOfGuard(layout.slots.back(), false, place)) /
         2;
}

std::optional<ProfileDecoder::Reading> ProfileDecoder::Decode(const SymbolLayout& layout,
                                                              const ModulePlace& place) const {
  if (line_.Size() == 0) return std::nullopt;
  const std::span slots(layout.slots);
  size_t some = 1;
  while (some + 1 < slots.size() && slots[some].firstStep < kStepsOfEnd) ++some;
  const int head = slots[some].firstStep, tail = slots[slots.size() - some].firstStep;
  const double modules = layout.Modules();
  const auto at = [&](int step) { return PixelAt(place, static_cast<double>(step) / kSteps); };
  double begin = at(0), end = at(layout.steps);
  const End first(line_, slots.first(some), head, begin, (at(head) - begin) * kSteps / head,
                  kFirstBlur);
  if (first.error > kMostErrorOfEnd) return std::nullopt;
  const int length = layout.steps - tail;
  const End last(line_, slots.last(some), length, at(tail), (end - at(tail)) * kSteps / length,
                 kFirstBlur);
  if (std::hypot(first.error, last.error) > kMostErrorOfEnds) return std::nullopt;

  // On a tilted or curved label the modules of one end are larger than those of the other.
  begin = first.place[0];
  end = last.place[0] + length * last.place[1] / kSteps;
  const double square = (last.place[1] - first.place[1]) / (2 * modules);
  return Read(layout, {begin, (end - begin) / modules - square * modules, square},
              (first.blur + last.blur) / 2);
}

std::optional<ProfileDecoder::Reading> ProfileDecoder::Read(const SymbolLayout& layout,
                                                            const ModulePlace& place,
                                                            size_t blur) const {
  Drawing drawing(line_, layout.slots, layout.steps, place, blur);
  for (int i = 0; i < kMostRounds && drawing.ChooseCharacters(); ++i) drawing.FitToPicture();
  const float error = drawing.Error();
  const float lead = drawing.LeastLead() / (error * error);
  if (error > kMostError || lead < kLeastLead || !drawing.FitsEverywhere()) return std::nullopt;

  // Light and place were measured with another blur.
  for (int i = 0; i < kMostRounds && drawing.HasNewBlur(); ++i) drawing.FitToPicture();
  Reading reading{.start = drawing.Character(0),
                  .stop = drawing.Character(layout.slots.size() - 1),
                  .codes = {},
                  .module = static_cast<float>(place[1] + place[2] * layout.Modules()),
                  .error = drawing.Error(),
                  .lead = lead};
  for (size_t slot = 0; slot < layout.slots.size(); ++slot) {
    if (layout.slots[slot].isData) reading.codes += static_cast<char16_t>(drawing.Character(slot));
  }
  return reading;
}

}  // namespace korvo::scanner
