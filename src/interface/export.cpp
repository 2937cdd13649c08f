/*
 * Carries values across the C boundary in both directions. Incoming addresses and counts are
 * checked and copied, so no result points into the caller's memory. Outgoing lists become a count
 * with either the handles themselves or the address of a recorded block. Failures are thrown and
 * turned into error text by ReportFailure, which must run while the exception is being handled.
 */
#include "interface/export.h"

#include <exception>
#include <new>

namespace korvo::interface {
namespace {

// For failures that leave no memory to tell of them.
char outOfMemory[] = "Arg_OutOfMemoryException:";

// Rethrows the exception in flight to learn its class, so it may run only inside a handler: with
// none active, a bare throw ends the process. Derived classes must be caught before
// std::exception.
std::string CurrentMessage() {
  try {
    throw;
  } catch (const std::bad_alloc&) {
    return "Arg_OutOfMemoryException";
  } catch (const std::length_error&) {
    return "Arg_OutOfMemoryException";
  } catch (const std::exception& failure) {
    return failure.what();
  } catch (...) {
    return "Arg_SystemException";
  }
}

// Counts travel as signed 32 bits: 2147483647 passes, 2147483648 throws instead of turning
// negative.
int32_t CheckedCount(size_t size) {
  if (size > INT32_MAX) {
    throw OverflowException("An array of " + std::to_string(size) +
                            " bytes or entries is above 2147483647.");
  }
  return static_cast<int32_t>(size);
}

IntPtrArray InBlock(size_t count, const void* block) {
  IntPtrArray array{};
  array.count = CheckedCount(count);
  array.data[0] = reinterpret_cast<uintptr_t>(block);
  return array;
}

void CheckArray(const void* items, int32_t count) {
  if (count < 0) throw OverflowException("Arg_OverflowException");
  if (!items && count > 0) {
    throw ArgumentNullException("ArgumentNull_Generic Arg_ParamName_Name, source");
  }
}

}  // namespace

void ReportFailure(ErrorSlot error) noexcept {
  if (!error) return;
  try {
    // Callers split at the colon; what may stand behind it is kept empty on purpose.
    // File names in it may be anything; the caller gets UTF-8.
    *error = StringToPtr(FromUtf8(CurrentMessage() + ":"));
  } catch (...) {
    *error = outOfMemory;
  }
}

Text PtrToString(const char* text) { return text ? FromUtf8(text) : Text(); }

Text PtrToValidString(const char* text) {
  Text valid = PtrToString(text);
  // FromUtf8 replaces bad bytes, so encoding the result again no longer gives the input.
  if (text && ToUtf8(valid) != text) throw ArgumentException("The text is not UTF-8.");
  return valid;
}

std::vector<Text> PtrToStringArray(const char* const* texts, int32_t count) {
  CheckArray(texts, count);
  std::vector<Text> result;
  for (int32_t i = 0; i < count; ++i) result.push_back(PtrToString(texts[i]));
  return result;
}

std::vector<uint8_t> PtrToByteArray(const uint8_t* bytes, int32_t count) {
  CheckArray(bytes, count);
  return count > 0 ? std::vector<uint8_t>(bytes, bytes + count) : std::vector<uint8_t>();
}

IntPtrArray GetIntPtrArray(const std::vector<Object>& objects) {
  IntPtrArray array{};
  array.count = CheckedCount(objects.size());
  // Up to the capacity of `data` the handles lie in the record itself; with one more, data[0] is
  // the address of a block of handles. Only the count tells the two apart.
  if (objects.size() <= std::size(array.data)) {
    for (size_t i = 0; i < objects.size(); ++i) array.data[i] = ObjectToPtr(objects[i]);
    return array;
  }
  auto* handles = static_cast<Handle*>(NewBlock(objects.size() * sizeof(Handle)));
  for (size_t i = 0; i < objects.size(); ++i) handles[i] = ObjectToPtr(objects[i]);
  return InBlock(objects.size(), handles);
}

IntPtrArray GetIntPtrArray(const std::vector<Text>& texts) {
  // Unlike objects, even a single text goes through a block, and each text is a further block of
  // its own.
  auto** pointers = static_cast<char**>(NewBlock(texts.size() * sizeof(char*)));
  for (size_t i = 0; i < texts.size(); ++i) pointers[i] = StringToPtr(texts[i]);
  return InBlock(texts.size(), pointers);
}

IntPtrArray GetIntPtrArray(const std::vector<uint8_t>& bytes) {
  // Checked before the copy, so an oversized array costs no block.
  CheckedCount(bytes.size());
  auto* copy = static_cast<uint8_t*>(NewBlock(bytes.size()));
  std::copy(bytes.begin(), bytes.end(), copy);
  return InBlock(bytes.size(), copy);
}

}  // namespace korvo::interface
