#pragma once

#include <cstdint>
#include <functional>

namespace korvo::peers {

// How many bytes of memory something takes at its height, in a process of its own. 0 where that
// failed.
int64_t PeakMemoryOf(const std::function<void()>& work);

}  // namespace korvo::peers
