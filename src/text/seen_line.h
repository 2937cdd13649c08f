#pragma once

#include <functional>
#include <vector>

#include "common/text.h"

namespace korvo::text {

// Hebrew and Arabic are typed in the order in which they are read, but seen from right to left,
// with numbers and Latin words among them from left to right; and an Arabic letter changes its form
// with its neighbours. What is drawn from left to right is
//
//   InSeenOrder(line, JoinLetters(line, canDraw))
//
// Where a line may break is found between the two: each part is then put in order by itself.

struct LineCharacter {
  char32_t codePoint = 0;
  size_t position = 0;  // in the line as typed; of the first one where two letters became one
  bool isMark = false;  // drawn over the letter before it; only told where IsSeenAsTyped is false
};

// Steers order and joining, and takes no room.
bool IsNeverDrawn(char32_t codePoint);

// True for lines of Latin, Greek and Cyrillic letters, which cost nothing here.
bool IsSeenAsTyped(TextView line);

// Whether a typed letter can be drawn in another form.
using CanDrawForm = std::function<bool(char32_t letter, char32_t form)>;

// The characters as typed, Arabic letters in their joined forms where those can be drawn. What only
// steers order and joining is left out.
std::vector<LineCharacter> JoinLetters(TextView line, const CanDrawForm& canDraw);

// Puts what JoinLetters gave for a line in order from left to right. The first letter tells which
// way the line runs. Marks still follow their letter; brackets open towards what they hold.
std::vector<LineCharacter> InSeenOrder(TextView line, std::vector<LineCharacter> characters);

}  // namespace korvo::text
