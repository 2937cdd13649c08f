#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <span>

#include "symbology/types.h"

namespace korvo::scanner {

class ScanContext;

// One step of a scan: reads from the context what it needs and leaves its results there.
using ScanStage = std::function<void(ScanContext& context)>;

// Readers of one family. Their stage looks at the context's grey image, reads those of `types`
// that were asked for, and appends what it found to the context's results.
struct Recognizer {
  BarCodeReadType types;
  ScanStage process;
  // What was read is covered, so that nobody looks for bars in it.
  bool covers = false;
  // Also looks at smaller copies of the picture, down to so many pixels: at large symbols, and at
  // those that fine lines cross.
  int64_t leastCopy = std::numeric_limits<int64_t>::max();
};

// All there are, in the order in which they run. This list is the only place that knows them.
std::span<const Recognizer> Recognizers();

}  // namespace korvo::scanner
