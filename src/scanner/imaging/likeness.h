#pragma once

#include <span>

namespace korvo::scanner {

// How much two lines of grey values look alike, however light they are and however strong their
// contrast: 1 is the same, 0 has nothing in common, -1 is the opposite. They are equally long.
// Standard deviations below `noise` count as that much.
float Likeness(std::span<const float> a, std::span<const float> b, float noise = 1e-3f);

}  // namespace korvo::scanner
