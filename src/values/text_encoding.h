#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "common/text.h"
#include "text/encoding.h"

namespace korvo::values {

// What stands in the place of a character that an encoding cannot write, or of bytes that it cannot
// read.
struct EncoderFallback {
  char16_t replacement = u'?';
  bool operator==(const EncoderFallback&) const = default;
};
// Bytes always become U+FFFD.
struct DecoderFallback {};

// Numbered as callers know them.
enum class NormalizationForm { C = 1, D = 2, KC = 5, KD = 6 };

// An encoding as callers of the library get it: shared and read-only, or a copy that they may
// change.
class TextEncoding {
 public:
  using Shared = std::shared_ptr<TextEncoding>;

  // UTF-8 without a byte-order mark.
  static Shared Default();
  static Shared Utf7();
  // The encoding of a code page; 0 is the default one. UTF-7 is not had this way.
  static Shared Of(int codePage);
  static Shared Of(const std::string& name);
  // The code pages of old systems are unknown until somebody draws or reads a barcode.
  static void RegisterLegacyPages();

  Shared Clone() const;

  Text Name() const;
  Text DisplayName() const;
  int CodePage() const { return converter_.CodePage(); }
  // The page of single bytes, or 1200, that programs for Windows use beside it.
  int WindowsCodePage() const;
  // Fit for pages that are shown or saved by browsers, and for mails.
  bool IsBrowserDisplay() const;
  bool IsBrowserSave() const;
  bool IsMailNews() const;
  bool IsSingleByte() const;
  bool IsReadOnly() const { return isReadOnly_; }
  // Whether all texts that it can hold are in this form.
  bool IsAlwaysNormalized(NormalizationForm form) const;

  EncoderFallback GetEncoderFallback() const { return encoderFallback_; }
  DecoderFallback GetDecoderFallback() const { return {}; }
  void SetEncoderFallback(EncoderFallback fallback);
  void SetDecoderFallback(DecoderFallback fallback);

  // Without a byte-order mark in front.
  std::string Encode(TextView text) const;
  Text Decode(std::string_view bytes) const;
  // The most that so many UTF-16 units, or bytes, can become.
  int MaxByteCount(int units) const;
  int MaxCharCount(int bytes) const;

  // A writable copy equals what it was made of.
  bool operator==(const TextEncoding& other) const;

 private:
  TextEncoding(int codePage, bool hasMark);
  // Of the encodings that are always there; null for the others.
  const struct KnownEncoding* Known() const;

  text::Encoding converter_;
  bool hasMark_;
  bool isReadOnly_ = true;
  EncoderFallback encoderFallback_;
};

}  // namespace korvo::values
