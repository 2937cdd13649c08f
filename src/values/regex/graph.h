#pragma once

#include <vector>

#include "values/regex/syntax.h"

// A pattern as a graph of all ways through it. Nothing is counted and nothing remembered on the
// way, so that what follows a node depends on the place in the text alone.
namespace korvo::values::regex {

struct GraphNode {
  enum class Kind : uint8_t {
    kEnd,
    kTake,       // a unit of `set`
    kAnchor,     // holds here
    kSplit,      // `next` is preferred to `other`
    kOpen,       // notes the place for `capture`
    kClose,      // `group` is what lies between there and here
    kLook,       // `part` fits here, or not if `isNegative`
    kCondition,  // `next` follows where the part fits here, else `other`
    kAtomic,     // takes what the part prefers; `next` follows where that is nothing, else `other`
  };

  Kind kind;
  int next = -1, other = -1;
  const CharacterSet* set = nullptr;
  Anchor anchor{};
  int capture = -1, group = -1;
  int part = -1;
  bool isNegative = false;
};

// The whole pattern, or what is in a group that looks around, an atomic one or a condition.
struct GraphPart {
  std::vector<GraphNode> nodes;  // each behind those that it leads to without taking a unit
  int start = -1;
  bool isBackward = false;
  bool hasCaptures = false;
};

struct Graph {
  // Each behind those that it contains; the last is the whole.
  std::vector<GraphPart> parts;
  int captures = 0;
  // Otherwise the graph fits wherever the pattern does, and elsewhere, too: what depends on
  // captures cannot be told by place.
  bool isExact = true;
};

// For texts of up to `length` units. Without parts where it would have more than `mostNodes` nodes.
Graph MakeGraph(const Syntax& syntax, bool rightToLeft, int length, size_t mostNodes);

}  // namespace korvo::values::regex
