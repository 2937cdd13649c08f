#pragma once

#include <vector>

namespace korvo::values::regex {

// UTF-16 units of the input.
struct Span {
  int start, length;
  int End() const { return start + length; }
  bool operator==(const Span&) const = default;
};

// By the group's place among the numbers: everything that it took, the last being what counts.
using Captures = std::vector<std::vector<Span>>;

}  // namespace korvo::values::regex
