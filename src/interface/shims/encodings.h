#pragma once

#include "interface/object.h"
#include "values/text_encoding.h"

namespace korvo::interface {

using Encoding = values::TextEncoding;

template <>
const Members& MembersOf<Encoding>();
template <>
const Members& MembersOf<values::EncoderFallback>();
template <>
const Members& MembersOf<values::DecoderFallback>();

// Reads the bytes of one text piece by piece. No exported function goes on from here.
struct Decoder {
  Encoding::Shared encoding;
};
template <>
const Members& MembersOf<Decoder>();

}  // namespace korvo::interface
