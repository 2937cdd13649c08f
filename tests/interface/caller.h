#pragma once

#include <string>

#include "korvo/korvo_barcode.h"

// Calls exported functions as a binding would, and frees what they hand out.
namespace korvo {

// The text a function returned.
inline std::string Taken(char* text) {
  const std::string copy = text ? text : "(null)";
  Korvo_FreeHGlobal(text);
  return copy;
}

// A copy: the record does not align its entries, so nothing may refer to them in place.
inline uint64_t Entry(const IntPtrArray& array, int index) { return array.data[index]; }

// An error slot; its text up to the colon.
class Error {
 public:
  operator char**() { return &slot_; }
  std::string Text() {
    std::string text = slot_ ? Taken(slot_) : "none:";
    slot_ = nullptr;
    text.pop_back();
    return text;
  }

 private:
  char* slot_ = nullptr;
};

}  // namespace korvo
