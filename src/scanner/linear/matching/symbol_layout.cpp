/*
 * Draws the patterns of each part of a symbol as blurred ink, once for each blur, and strings the
 * parts together into layouts of whole symbols. A request for a family's layouts appends its parts
 * in order, and each append fetches the part's drawings, which are made on first use. Layouts and
 * drawings are kept for good under the address of their symbology or matcher, so these objects
 * must live on and not change.
 */
#include "scanner/linear/matching/symbol_layout.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <utility>

namespace korvo::scanner {
namespace {

constexpr int kSteps = BlurredPart::kStepsOfModule;

// Bars as they look behind blur.
class BlurredBar {
 public:
  explicit BlurredBar(float blur) {
    const float scale = 1 / (blur * std::sqrt(2.f) * kSteps);
    // A sharp edge behind Gaussian blur, whose standard deviation is `blur` modules. The half puts
    // each value in the middle of its step, so the two beside the edge add up to 1.
    for (int i = 0; i < 2 * kMost; ++i) ink_[i] = (1 + std::erf((i - kMost + 0.5f) * scale)) / 2;
  }

  // One between two steps.
  void AddTo(std::span<float> ink, int begin, int end) const {
    // An edge at `begin` less one at `end` is a bar. Moving the pointers lines the middle of the
    // table up with each edge, which works only while all steps stay within the table: with the
    // margins, a part may have up to 48 modules.
    const float *fromBegin = &ink_[kMost - begin], *fromEnd = &ink_[kMost - end];
    for (size_t i = 0; i < ink.size(); ++i) ink[i] += fromBegin[i] - fromEnd[i];
  }

 private:
  static constexpr int kMost = 100;  // steps of a part
  // At each step where all is dark from the middle one on.
  std::array<float, 2 * kMost> ink_;
};

BlurredPart Blur(const SymbolCharacterMatcher& part, float blur) {
  BlurredPart blurred;
  const BarPatternList& patterns = part.Patterns();
  const int count = blurred.count = static_cast<int>(patterns.size());
  // Eleven modules make 22 steps, and 30 with both margins.
  const int length = blurred.length = part.ModuleCount() * kSteps + 2 * BlurredPart::kMargin;
  const int stride = blurred.stride =
      (count + BlurredPart::kLanes - 1) / BlurredPart::kLanes * BlurredPart::kLanes;
  // The extra row takes the mean of all patterns, which `Ink` returns for a negative index.
  blurred.rows.assign((count + 1) * length, 0);
  blurred.columns.assign(length * stride, 0);
  blurred.squares.assign(stride, 0);
  const BlurredBar blurredBar(blur);
  for (int p = 0; p < count; ++p) {
    const std::span ink = std::span(blurred.rows).subspan(p * length, length);
    int edge = BlurredPart::kMargin;
    bool isBar = part.FirstIsBar();
    for (int e = 0; e < part.ElementCount(); ++e, isBar = !isBar) {
      const int next = edge + kSteps * symbology::ElementWidth(patterns[p].widths, e);
      // Blur is linear, so bars simply add up where they run into each other, and spaces need no
      // drawing.
      if (isBar) blurredBar.AddTo(ink, edge, next);
      edge = next;
    }
    for (int i = 0; i < length; ++i) {
      // The same ink a second time, with all patterns of one step side by side. Places beyond
      // `count` stay 0.
      blurred.columns[i * stride + p] = ink[i];
      blurred.rows[count * length + i] += ink[i] / count;
      blurred.squares[p] += ink[i] * ink[i];
    }
  }
  return blurred;
}

// Makes each value once and keeps it.
template <typename Key, typename Value, typename Make>
const Value& Kept(const Key& key, Make make) {
  // These statics exist once for each instantiation, and as `Make` is a lambda, each place that
  // calls this has a map and a mutex of its own. The lock is held while a value is made, so other
  // threads wait for it instead of making it twice.
  static std::recursive_mutex mutex;
  static std::map<Key, std::unique_ptr<const Value>> values;
  const std::lock_guard lock(mutex);
  // Values are never removed and lie behind pointers, so the returned references stay valid as the
  // map grows. If `make` throws, the entry stays empty and the next call tries again.
  auto& value = values[key];
  if (!value) value = std::make_unique<const Value>(make());
  return *value;
}

SymbolLayout LayOut(const MultiWidthSymbology& symbology, int characters) {
  SymbolLayout layout;
  layout.Append(symbology.StartPatterns(), false);
  for (int i = 0; i < characters; ++i) layout.Append(symbology.DataPatterns(), true);
  layout.Append(symbology.StopPatterns(), false);
  return layout;
}

template <typename Make>
const SymbolLayout::List& KeptFor(const LinearSymbology& symbology, Make make) {
  return Kept<const LinearSymbology*, SymbolLayout::List>(&symbology, make);
}

}  // namespace

const PartInAllBlurs& DrawingsOf(const SymbolCharacterMatcher& part) {
  return Kept<const SymbolCharacterMatcher*, PartInAllBlurs>(&part, [&] {
    PartInAllBlurs drawings;
    for (size_t i = 0; i < kBlurs.size(); ++i) drawings[i] = Blur(part, kBlurs[i]);
    return drawings;
  });
}

void SymbolLayout::Append(const SymbolCharacterMatcher& part, bool isData) {
  // Must come before the steps grow, as the slot begins where the last one ended: after a start
  // pattern of 11 modules the next slot is at step 22. Margins are not counted, so the drawings of
  // neighbours overlap there.
  slots.push_back({&part, &DrawingsOf(part), steps, isData});
  steps += part.ModuleCount() * kSteps;
  elements += part.ElementCount();
}

const SymbolLayout::List& SymbolLayout::AllOf(const MultiWidthSymbology& symbology) {
  return KeptFor(symbology, [&] {
    List list;
    const int count = symbology.Rules().characterCount;
    // A family without a fixed count gets a layout for each length from 2 to 48 characters, 47 in
    // all; otherwise the list holds just one.
    const int least = count > 0 ? count : 2, most = count > 0 ? count : 48;
    for (int i = least; i <= most; ++i) list.push_back(LayOut(symbology, i));
    return list;
  });
}

const SymbolLayout::List& SymbolLayout::AllOf(const EanUpcSymbology& symbology) {
  return KeptFor(symbology, [&] {
    // Both halves get equally many characters: 12 make six slots on each side and, with the three
    // guards, 15 in all.
    const int half = symbology.Rules().characterCount / 2;
    SymbolLayout layout;
    layout.Append(symbology.StartPatterns(), false);
    for (int i = 0; i < half; ++i) layout.Append(symbology.LeftHalfPatterns(), true);
    layout.Append(symbology.CentreGuardPatterns(), false);
    for (int i = 0; i < half; ++i) layout.Append(symbology.RightHalfPatterns(), true);
    layout.Append(symbology.StopPatterns(), false);
    return List{layout};
  });
}

}  // namespace korvo::scanner
