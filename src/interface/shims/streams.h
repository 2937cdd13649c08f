#pragma once

#include <memory>
#include <vector>

#include "common/stream.h"
#include "interface/object.h"

namespace korvo::interface {

template <>
const Members& MembersOf<Stream>();

// What an asynchronous function returns: the work is done when it does.
struct Task {};
template <>
const Members& MembersOf<Task>();

// Nothing makes one yet; functions that take one accept 0.
struct CancellationToken {};
template <>
const Members& MembersOf<CancellationToken>();

// Holds these bytes and never more than as many.
std::shared_ptr<Stream> NewMemoryStream(std::vector<uint8_t> bytes);

}  // namespace korvo::interface
