#pragma once

#include <cstddef>
#include <span>

#include "common/text.h"

namespace korvo::interface {

// Memory handed to callers: texts, arrays, error texts. Every block is recorded until the caller
// frees it by its address, or all at once. Any number of threads may call at once.

// At least one byte, not cleared.
void* NewBlock(size_t size);

// NUL-terminated UTF-8.
char* StringToPtr(TextView text);
char* Utf8ToPtr(std::string_view text);

// Null for no bytes.
void* ByteArrayToPtr(std::span<const uint8_t> bytes);

// Does nothing for an address that no block has (any more).
void FreeBlock(void* block);
void FreeAllBlocks();

}  // namespace korvo::interface
