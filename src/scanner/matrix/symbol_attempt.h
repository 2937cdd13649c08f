#pragma once

#include <optional>

#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

// What comes of trying to read a symbol.
template <typename Symbol>
struct SymbolAttempt {
  std::optional<Symbol> symbol;
  // The corners of one whose modules are all clear to see: if they say nothing now, they never
  // will, to no reader.
  std::optional<PointQuad> unreadable;
};

}  // namespace korvo::scanner
