#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "scanner/imaging/vectors.h"
#include "scanner/stacked/symbol_frame.h"

namespace korvo::scanner {

// What may be a piece of a symbol's left or right end, as one line shows it.
struct Sighting {
  enum Kind { kStart, kStop, kLeftAddress, kRightAddress, kSegment, kRow };
  static constexpr double kSegmentModules = 60;  // about as many as MicroPDF417 symbols have

  Kind kind;
  PointD place;          // where its first module begins, as the symbol is read
  PointD module;         // from there to the next one
  int address = 0;       // of a row, or its number
  int bars = 0;          // of a segment
  bool isSharp = false;  // all elements of a start or stop pattern can be told apart
};

// What neighbouring lines show of the same end, from line to line.
using SightingChain = std::vector<Sighting>;

// Puts them together.
class SightingChains {
 public:
  // Lines are numbered one by one.
  void Add(int line, const Sighting& sighting);
  void EndLine(int line);
  // Others run another way.
  void EndAll();
  // Those that more than one line shows.
  std::vector<SightingChain> Take();

 private:
  struct Chain {
    int lastLine;
    double along;  // the place on `axis_`
    SightingChain sightings;
  };

  // Those that earlier lines show come first, in order along the lines, so that a sighting is
  // compared with its neighbours alone.
  std::vector<Chain> open_;
  size_t sorted_ = 0;
  PointD axis_;
  std::vector<SightingChain> closed_;
};

// The parts of a chain that belong to one symbol each: others may stand below it, hardly apart.
// hasGap(one, next) tells whether paper lies between two neighbouring lines.
template <typename HasGap>
std::vector<SightingChain> SplitAtGaps(const SightingChain& chain, HasGap hasGap) {
  std::vector<SightingChain> parts;
  for (const Sighting& sighting : chain) {
    if (parts.empty() || hasGap(parts.back().back(), sighting)) parts.emplace_back();
    parts.back().push_back(sighting);
  }
  return parts;
}

// Whether isPaper(place) holds for pixel after pixel on the way, as between two symbols. The
// needles of a printer leave up to a third of a module blank within a symbol.
template <typename IsPaper>
bool IsPaperBetween(PointD from, PointD to, double module, IsPaper isPaper) {
  const int steps = static_cast<int>(Length(to - from));
  for (int i = 1, blank = 0; i < steps; ++i) {
    blank = isPaper(Between(from, to, static_cast<double>(i) / steps)) ? blank + 1 : 0;
    if (3 * blank > module) return true;
  }
  return false;
}

// What lies between the places so many modules from those of two chains, from the uppermost of them
// to the lowest. Rows run square to both sides, as far as one can tell.
SymbolFrame FrameBetween(std::span<const Sighting> left, double leftModules,
                         std::span<const Sighting> right, double rightModules);

}  // namespace korvo::scanner
