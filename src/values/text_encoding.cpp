/*
 * Hands out encodings by code page or name and turns text into bytes and back through the
 * converter that each one wraps. The lookups end in one cache, so callers who ask for the same
 * page share one read-only object; a change of fallback needs a Clone first. A small table holds
 * what is known of the pages that are there from the start, and the other pages need
 * RegisterLegacyPages before they are found.
 */
#include "values/text_encoding.h"

#include <unicode/unorm2.h>

#include <algorithm>
#include <atomic>
#include <limits>
#include <map>
#include <mutex>

#include "common/errors.h"

namespace korvo::values {

// The constructor takes windowsCodePage 1200 as the sign of a Unicode encoding, so a new row with
// that value also gets U+FFFD as its replacement.
struct KnownEncoding {
  int codePage;
  std::string_view displayName;
  int windowsCodePage;
  bool isBrowserDisplay, isBrowserSave, isMailNews;
};

namespace {

constexpr int kUtf7 = 65000, kUtf8 = 65001;

constexpr KnownEncoding kKnown[] = {
    {1200, "Unicode", 1200, false, true, false},
    {1201, "Unicode (Big-Endian)", 1200, false, false, false},
    {12000, "Unicode (UTF-32)", 1200, false, false, false},
    {12001, "Unicode (UTF-32 Big-Endian)", 1200, false, false, false},
    {20127, "US-ASCII", 1252, false, false, true},
    {28591, "Western European (ISO)", 1252, true, true, true},
    {kUtf7, "Unicode (UTF-7)", 1200, false, false, true},
    {kUtf8, "Unicode (UTF-8)", 1200, true, true, true},
};

Text Ascii(std::string_view text) { return Text(text.begin(), text.end()); }

// Atomic because Of reads it before taking its mutex. It only ever turns true, so a page once
// given out does not become unknown again.
std::atomic<bool> hasLegacyPages = false;

bool IsKnown(int codePage) {
  return std::ranges::find(kKnown, codePage, &KnownEncoding::codePage) != std::end(kKnown);
}

[[noreturn]] void RefusePage(const std::string& page) {
  throw NotSupportedException("NotSupported_NoCodepageData, " + page);
}

// Reckons with one unit more than asked for: 10 units of up to 3 bytes give (10 + 1) * 3 = 33. The
// product is made in 64 bits, so the largest int cannot wrap before the comparison. A count of -1
// gives 0, which is why the sign is tested by itself.
int CheckedProduct(int64_t count, int64_t factor, const char* name) {
  const int64_t product = (count + 1) * factor;
  if (count < 0 || product > std::numeric_limits<int32_t>::max()) {
    throw ArgumentOutOfRangeException("ArgumentOutOfRange_NeedNonNegNum Arg_ParamName_Name, " +
                                      std::string(name) + "\nArgumentOutOfRange_ActualValue, " +
                                      std::to_string(count));
  }
  return static_cast<int>(product);
}

// The instances belong to ICU and must not be deleted. Callers may cast any number to the enum, so
// a value outside the four cases falls through to the exception.
const UNormalizer2* NormalizerOf(NormalizationForm form) {
  UErrorCode error = U_ZERO_ERROR;
  switch (form) {
    case NormalizationForm::C:
      return unorm2_getNFCInstance(&error);
    case NormalizationForm::D:
      return unorm2_getNFDInstance(&error);
    case NormalizationForm::KC:
      return unorm2_getNFKCInstance(&error);
    case NormalizationForm::KD:
      return unorm2_getNFKDInstance(&error);
  }
  throw ArgumentException("Argument_InvalidNormalizationForm, " +
                          std::to_string(static_cast<int>(form)) + " Arg_ParamName_Name, form");
}

}  // namespace

TextEncoding::TextEncoding(int codePage, bool hasMark) : converter_(codePage), hasMark_(hasMark) {
  // Unicode can write everything but halves of characters.
  if (IsKnown(codePage) && WindowsCodePage() == 1200) encoderFallback_.replacement = u'\uFFFD';
}

TextEncoding::Shared TextEncoding::Default() {
  static const Shared encoding(new TextEncoding(kUtf8, false));
  return encoding;
}

// The one way to UTF-7, since Of refuses its page and so also a name that leads to it.
TextEncoding::Shared TextEncoding::Utf7() {
  static const Shared encoding(new TextEncoding(kUtf7, false));
  return encoding;
}

TextEncoding::Shared TextEncoding::Of(int codePage) {
  if (codePage == 0) return Default();
  if (codePage < 0 || codePage > 65535) {
    throw ArgumentOutOfRangeException(
        "ArgumentOutOfRange_Range, 0, 65535 Arg_ParamName_Name, codepage\n"
        "ArgumentOutOfRange_ActualValue, " +
        std::to_string(codePage));
  }
  // The pages "of the system", "of the thread" and "of symbols" are no encodings.
  if (codePage <= 3 || codePage == 42) {
    throw ArgumentException("Argument_CodepageNotSupported, " + std::to_string(codePage) +
                            " Arg_ParamName_Name, codepage");
  }
  // A refused page leaves nothing in the cache, so the same call can succeed once the legacy pages
  // are registered.
  const bool isThere = IsKnown(codePage) || (hasLegacyPages && text::Encoding::IsKnown(codePage));
  if (codePage == kUtf7 || !isThere) RefusePage(std::to_string(codePage));

  static std::mutex mutex;
  static std::map<int, Shared> encodings;
  const std::lock_guard lock(mutex);
  Shared& encoding = encodings[codePage];
  // Page 65001 has the mark while page 0 gives Default() without it, so the two compare unequal.
  // An entry left null by a constructor that threw is tried again on the next call.
  if (!encoding) encoding.reset(new TextEncoding(codePage, codePage == kUtf8));
  return encoding;
}

TextEncoding::Shared TextEncoding::Of(const std::string& name) {
  return Of(text::Encoding(name).CodePage());
}

void TextEncoding::RegisterLegacyPages() { hasLegacyPages = true; }

// The copy keeps the fallback of its source but never enters the cache, so changing it does not
// reach other callers.
TextEncoding::Shared TextEncoding::Clone() const {
  Shared copy(new TextEncoding(*this));
  copy->isReadOnly_ = false;
  return copy;
}

const KnownEncoding* TextEncoding::Known() const {
  const auto* known = std::ranges::find(kKnown, CodePage(), &KnownEncoding::codePage);
  return known == std::end(kKnown) ? nullptr : known;
}

Text TextEncoding::Name() const { return Ascii(converter_.Name()); }

Text TextEncoding::DisplayName() const { return Known() ? Ascii(Known()->displayName) : Name(); }

int TextEncoding::WindowsCodePage() const {
  return Known() ? Known()->windowsCodePage : CodePage();
}

bool TextEncoding::IsBrowserDisplay() const { return Known() && Known()->isBrowserDisplay; }
bool TextEncoding::IsBrowserSave() const { return Known() && Known()->isBrowserSave; }
bool TextEncoding::IsMailNews() const { return Known() && Known()->isMailNews; }
bool TextEncoding::IsSingleByte() const { return converter_.MaxBytesPerUnit() == 1; }

// The form is looked up first, so that a wrong one throws for multi-byte encodings too, which
// otherwise just give false. The rest decodes all 256 bytes and tests each character alone: page
// 28591 fails form D, for example, because U+00E9 splits into a letter and an accent.
bool TextEncoding::IsAlwaysNormalized(NormalizationForm form) const {
  const UNormalizer2* normalizer = NormalizerOf(form);
  if (!IsSingleByte()) return false;
  std::string bytes;
  for (int byte = 0; byte < 256; ++byte) bytes += static_cast<char>(byte);
  // A character that nothing in front of it changes is normalized in every text.
  return std::ranges::all_of(converter_.Decode(bytes), [&](char16_t c) {
    // Fresh for each character, as ICU functions do nothing when handed a status that already
    // holds a failure.
    UErrorCode error = U_ZERO_ERROR;
    return unorm2_hasBoundaryBefore(normalizer, c) &&
           unorm2_isNormalized(normalizer, &c, 1, &error);
  });
}

void TextEncoding::SetEncoderFallback(EncoderFallback fallback) {
  if (isReadOnly_) throw InvalidOperationException("InvalidOperation_ReadOnly");
  encoderFallback_ = fallback;
}

// Nothing is stored, as the type has no state, but a read-only encoding refuses the call just as
// it does for the encoder.
void TextEncoding::SetDecoderFallback(DecoderFallback) {
  if (isReadOnly_) throw InvalidOperationException("InvalidOperation_ReadOnly");
}

std::string TextEncoding::Encode(TextView text) const {
  return converter_.Encode(text, encoderFallback_.replacement);
}

Text TextEncoding::Decode(std::string_view bytes) const { return converter_.Decode(bytes); }

int TextEncoding::MaxByteCount(int units) const {
  return CheckedProduct(units, converter_.MaxBytesPerUnit(), "charCount");
}

// In UTF-16 and UTF-32 a unit takes at least two bytes: 10 bytes give 10 / 2 + 1 = 6, where the
// other pages give 11. Negative counts are not halved, because -1 / 2 is 0 and would slip past the
// check.
int TextEncoding::MaxCharCount(int bytes) const {
  constexpr int kWide[] = {1200, 1201, 12000, 12001};
  const bool isWide = std::ranges::find(kWide, CodePage()) != std::end(kWide);
  return CheckedProduct(isWide && bytes > 0 ? bytes / 2 : bytes, 1, "byteCount");
}

bool TextEncoding::operator==(const TextEncoding& other) const {
  return converter_ == other.converter_ && hasMark_ == other.hasMark_ &&
         encoderFallback_ == other.encoderFallback_;
}

}  // namespace korvo::values
