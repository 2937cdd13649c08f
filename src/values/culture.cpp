/*
 * Maps culture names and numeric identifiers to CultureInfo objects built on ICU locales, and
 * decides which culture a thread works with. A name passes through LocaleOf, which looks it up in
 * ICU's list, to OfLocale, which keeps one object for each ICU name. An empty ICU name stands for
 * the invariant culture throughout. The maps, the process defaults and the user's culture share
 * one lock, while each culture has its own lock for its formats, which are read when first asked
 * for. Shared cultures are read-only, so whoever wants to change one works on a copy.
 */
#include "values/culture.h"

#include <unicode/dcfmtsym.h>
#include <unicode/locid.h>
#include <unicode/uenum.h>
#include <unicode/uloc.h>

#include <algorithm>
#include <map>
#include <optional>

#include "common/errors.h"
#include "common/string_compare.h"
#include "text/code_pages.h"
#include "values/icu_text.h"

namespace korvo::values {
namespace {

constexpr char kInvariantLocale[] = "en_US_POSIX";
constexpr int32_t kInvariantIdentifier = 127;
constexpr int32_t kNoIdentifier = 4096;

// The sort orders that a name can end with, and ICU's names of them.
constexpr struct {
  TextView suffix;
  std::string_view keyword;
} kSortOrders[] = {
    {u"_phoneb", "@collation=phonebook"}, {u"_tradnl", "@collation=traditional"},
    {u"_stroke", "@collation=stroke"},    {u"_pronun", "@collation=zhuyin"},
    {u"_radstr", "@collation=unihan"},
};

// Cuts off ICU's keywords: "de_DE@collation=phonebook" becomes "de_DE". Without an '@', find gives
// npos and substr takes the whole string.
std::string Base(const std::string& locale) { return locale.substr(0, locale.find('@')); }

Text NameOf(const std::string& locale) {
  Text name = FromUtf8(Base(locale));
  std::replace(name.begin(), name.end(), u'_', u'-');
  return name;
}

// ICU opens any name, so that only its list tells what is a culture.
using Locales = std::map<Text, std::string, IgnoreCaseStringComparer>;
// Built on the first call and not changed afterwards, so threads can read it without a lock. Keys
// are hyphenated names, values are ICU's own spelling: "de-DE" leads to "de_DE".
const Locales& KnownLocales() {
  static const Locales locales = [] {
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<UEnumeration, decltype(&uenum_close)> names(
        uloc_openAvailableByType(ULOC_AVAILABLE_WITH_LEGACY_ALIASES, &status), uenum_close);
    CheckIcu(status);
    Locales known;
    while (const char* name = uenum_next(names.get(), nullptr, &status)) {
      // The POSIX locale stays out, which OfUser relies on. Of names with equal keys, emplace
      // keeps the first.
      if (std::string_view(name) != kInvariantLocale) known.emplace(NameOf(name), name);
    }
    return known;
  }();
  return locales;
}

[[noreturn]] void FailNotFound(const std::string& name) {
  throw ArgumentException("Argument_CultureNotSupported, " + name);
}

// Nothing for a name that no culture has.
std::optional<std::string> LocaleOf(TextView name) {
  if (name.empty()) return "";
  std::string keyword;
  for (const auto& order : kSortOrders) {
    if (!name.ends_with(order.suffix)) continue;
    // "de-DE_phoneb" is looked up as "de-DE" and comes back as "de_DE@collation=phonebook".
    name.remove_suffix(order.suffix.size());
    keyword = order.keyword;
    break;
  }
  const auto known = KnownLocales().find(name);
  if (known == KnownLocales().end()) return std::nullopt;
  return known->second + keyword;
}

// Calls one of ICU's functions (locale, buffer, size, status) that give a piece of a name.
template <typename Function>
std::string Piece(Function function, const std::string& locale) {
  char buffer[ULOC_FULLNAME_CAPACITY];
  UErrorCode status = U_ZERO_ERROR;
  const int32_t length = function(locale.c_str(), buffer, sizeof buffer, &status);
  // This must come before the length is used: when the buffer is too small, ICU returns the length
  // it would have needed, which is more than the buffer holds.
  CheckIcu(status);
  return std::string(buffer, length);
}

struct Cultures {
  Culture purposes[2];
};
// Indexed by Purpose. An entry is null until SetCurrent fills it on this thread.
thread_local Cultures threadCultures;

// What all threads share.
struct Shared {
  // Guards the members below. It is not recursive, so OfLocale and the Get overloads must not be
  // called while it is held.
  std::mutex lock;
  std::map<std::string, Culture> cultures;  // by ICU's names
  // The key is the full name of the main culture, then that of the one which compares texts.
  std::map<std::pair<Text, Text>, Culture> mixed;
  Cultures defaults;
  Culture user;
};
Shared& TheShared() {
  static auto* shared = new Shared;  // threads may outlive the end of main
  return *shared;
}

NumberFormat NumbersOf(const std::string& name) {
  if (name.empty()) return {};
  UErrorCode status = U_ZERO_ERROR;
  icu::Locale locale(name.c_str());
  // A locale's symbols can differ between its digit systems, so the system has to be chosen before
  // the symbols are read.
  locale.setKeywordValue("numbers", "latn", status);  // the digits that we write
  const icu::DecimalFormatSymbols symbols(locale, status);
  // ICU's calls do nothing once the status holds a failure, so one check covers both steps above.
  CheckIcu(status);
  const auto symbol = [&](icu::DecimalFormatSymbols::ENumberFormatSymbol which) {
    return ToText(symbols.getConstSymbol(which));
  };
  NumberFormat format;
  format.negativeSign = symbol(icu::DecimalFormatSymbols::kMinusSignSymbol);
  format.positiveSign = symbol(icu::DecimalFormatSymbols::kPlusSignSymbol);
  format.decimalSeparator = symbol(icu::DecimalFormatSymbols::kDecimalSeparatorSymbol);
  format.groupSeparator = symbol(icu::DecimalFormatSymbols::kGroupingSeparatorSymbol);
  format.notANumber = symbol(icu::DecimalFormatSymbols::kNaNSymbol);
  format.infinity = symbol(icu::DecimalFormatSymbols::kInfinitySymbol);
  return format;
}

template <typename Format>
std::shared_ptr<Format> CopyOf(const Format& original, bool isReadOnly) {
  auto copy = std::make_shared<Format>(original);
  copy->isReadOnly = isReadOnly;
  return copy;
}

}  // namespace

// The members are initialized in the order of their declaration, so name_ can be built from
// locale_ and textInfo_ from name_. From "de_DE@collation=phonebook" come the name "de-DE" and the
// sort suffix "_phoneb".
CultureInfo::CultureInfo(std::string locale)
    : locale_(std::move(locale)),
      name_(NameOf(locale_)),
      compareInfo_(std::make_shared<CompareInfo>()),
      textInfo_(std::make_shared<TextInfo>(TextInfo{name_, true})) {
  for (const auto& order : kSortOrders) {
    if (locale_.ends_with(order.keyword)) sortSuffix_ = order.suffix;
  }
  // FullName() reads sortSuffix_, so this has to wait for the loop.
  compareInfo_->name = FullName();
}

Culture CultureInfo::OfLocale(const std::string& locale) {
  Shared& shared = TheShared();
  const std::lock_guard guard(shared.lock);
  // A missing entry is inserted as null and filled under the same lock. If the constructor throws,
  // the null stays and the next call tries again.
  Culture& culture = shared.cultures[locale];
  // The constructor is private, so std::make_shared could not reach it.
  if (!culture) culture = Culture(new CultureInfo(locale));
  return culture;
}

Culture CultureInfo::Invariant() { return OfLocale(""); }

Culture CultureInfo::Get(const Text& name) {
  const auto locale = LocaleOf(name);
  if (!locale) FailNotFound(ToUtf8(name));
  return OfLocale(*locale);
}

Culture CultureInfo::Get(int32_t identifier) {
  if (identifier == kInvariantIdentifier) return Invariant();
  char locale[ULOC_FULLNAME_CAPACITY];
  UErrorCode status = U_ZERO_ERROR;
  const int32_t length = uloc_getLocaleForLCID(identifier, locale, sizeof locale, &status);
  // For identifiers that it does not know, ICU gives a language or nothing at all.
  if (U_SUCCESS(status) && KnownLocales().contains(NameOf(std::string(locale, length)))) {
    const Culture culture = OfLocale(std::string(locale, length));
    // The culture must give back the identifier that was asked for. That refuses a mere language
    // or neighbour which ICU offered instead.
    if (culture->Identifier() == identifier) return culture;
  }
  FailNotFound(std::to_string(identifier));
}

Culture CultureInfo::Get(const Text& name, const Text& alternate) {
  // Both lookups take the shared lock themselves, so they come before the guard.
  const Culture culture = Get(name), other = Get(alternate);
  Shared& shared = TheShared();
  const std::lock_guard guard(shared.lock);
  Culture& mixed = shared.mixed[{culture->FullName(), other->FullName()}];
  if (!mixed) {
    // A new object is needed, because changing `culture` itself would change it for everybody who
    // holds it. Name and formats come from the first culture, comparison and letter case from the
    // second.
    mixed = Culture(new CultureInfo(culture->locale_));
    mixed->compareInfo_ = other->compareInfo_;
    mixed->textInfo_ = other->textInfo_;
  }
  return mixed;
}

std::vector<Culture> CultureInfo::All(int32_t types) {
  if (types < 1 || types > 127) {
    throw ArgumentOutOfRangeException("ArgumentOutOfRange_Range, 1, 127");
  }
  std::vector<Culture> cultures;
  // The invariant culture is listed with the neutral ones, although its IsNeutral() is false.
  // Other bits select nothing: 4 alone gives an empty list.
  if (types & kNeutral) cultures.push_back(Invariant());
  for (const auto& [name, locale] : KnownLocales()) {
    const Culture culture = OfLocale(locale);
    if (types & (culture->IsNeutral() ? kNeutral : kSpecific)) cultures.push_back(culture);
  }
  return cultures;
}

Culture CultureInfo::OfUser() {
  Shared& shared = TheShared();
  {
    // The lock is held just for this look and not while the system and ICU are asked below.
    const std::lock_guard guard(shared.lock);
    if (shared.user) return shared.user;
  }
  std::string locale = text::UsersLocale();
  while (!locale.empty() && !KnownLocales().contains(NameOf(locale))) {
    // Goes up one step at a time until a known name or the empty one is reached. The POSIX locale
    // goes straight to the invariant culture; its parent "en_US" would otherwise be found.
    locale = locale == kInvariantLocale ? "" : Piece(uloc_getParent, locale);
  }
  // Not taken from OfLocale, since the flag set next must not show on the shared culture of the
  // same name.
  const Culture user(new CultureInfo(locale));
  user->usesUserOverride_ = true;
  const std::lock_guard guard(shared.lock);
  // Another thread may have been quicker; its culture is kept, so that all callers get the same
  // object.
  if (!shared.user) shared.user = user;
  return shared.user;
}

Culture CultureInfo::CreateSpecific(const Text& name) {
  Culture culture = Get(name);
  if (culture->IsNeutral()) {
    // Fills in what ICU thinks likely: "de" becomes "de_Latn_DE", which yields "de-DE". If neither
    // form below is known, the neutral culture itself is cloned.
    const std::string likely = Piece(uloc_addLikelySubtags, culture->locale_);
    const Text language = FromUtf8(Piece(uloc_getLanguage, likely));
    const Text script = u"-" + FromUtf8(Piece(uloc_getScript, likely));
    const Text region = u"-" + FromUtf8(Piece(uloc_getCountry, likely));
    // "de-DE" is enough, unless the script was asked for: "sr-Latn-RS".
    const Text full = language + script + region, common = language + region;
    if (!culture->name_.ends_with(script) && LocaleOf(common)) {
      culture = Get(common);
    } else if (LocaleOf(full)) {
      culture = Get(full);
    }
  }
  Culture copy = culture->Clone();
  copy->usesUserOverride_ = true;
  return copy;
}

// Formats and letter case are copied, so that changes to the copy do not reach the original; the
// comparison is shared. It has to be passed on, because the constructor makes one from locale_ and
// would lose that of a mixed culture.
Culture CultureInfo::Copy(bool isReadOnly) const {
  Culture copy(new CultureInfo(locale_));
  copy->isReadOnly_ = isReadOnly;
  copy->usesUserOverride_ = usesUserOverride_;
  copy->compareInfo_ = compareInfo_;
  copy->textInfo_ = CopyOf(*textInfo_, isReadOnly);
  // Numbers() and Dates() load what was not yet read, where the bare members could still be null.
  copy->numbers_ = CopyOf(*Numbers(), isReadOnly);
  copy->dates_ = CopyOf(*Dates(), isReadOnly);
  return copy;
}

Culture CultureInfo::Clone() const { return Copy(false); }

Culture CultureInfo::ReadOnly(const Culture& culture) {
  // The copy is a snapshot: a later SetNumbers on the original does not reach it.
  return culture->isReadOnly_ ? culture : culture->Copy(true);
}

Culture CultureInfo::Current(Purpose purpose) {
  if (const Culture& own = threadCultures.purposes[purpose]) return own;
  // Default hands out its own reference, so the culture stays alive even if another thread
  // replaces the default meanwhile.
  const Culture common = Default(purpose);
  return common ? common : OfUser();
}

void CultureInfo::SetCurrent(Purpose purpose, Culture culture) {
  // Since null is refused, a thread that has set a culture cannot return to the default through
  // this method.
  if (!culture) throw ArgumentNullException("ArgumentNull_Generic Arg_ParamName_Name, value");
  threadCultures.purposes[purpose] = std::move(culture);
}

Culture CultureInfo::Default(Purpose purpose) {
  const std::lock_guard guard(TheShared().lock);
  return TheShared().defaults.purposes[purpose];
}

// Null is allowed and removes the default, after which Current falls back to the user's culture.
void CultureInfo::SetDefault(Purpose purpose, Culture culture) {
  const std::lock_guard guard(TheShared().lock);
  TheShared().defaults.purposes[purpose] = std::move(culture);
}

// Cultures already handed out live on with their holders, and the defaults and the threads' own
// cultures stay set. A later Get makes a new object, so compare cultures with ==, not by pointer.
void CultureInfo::ClearCachedData() {
  Shared& shared = TheShared();
  const std::lock_guard guard(shared.lock);
  shared.cultures.clear();
  shared.mixed.clear();
  shared.user = nullptr;
}

Text CultureInfo::NameIn(const std::string& displayLocale) const {
  if (locale_.empty()) return u"Invariant Language (Invariant Country)";
  icu::UnicodeString name;
  // The locale is empty when the thread's interface culture is the invariant one; names are then
  // shown in English.
  const icu::Locale shown(displayLocale.empty() ? "en" : displayLocale.c_str());
  return ToText(icu::Locale(locale_.c_str()).getDisplayName(shown, name));
}

Text CultureInfo::DisplayName() const { return NameIn(Current(kInterface)->locale_); }
Text CultureInfo::NativeName() const { return NameIn(locale_); }
Text CultureInfo::EnglishName() const { return NameIn("en"); }

Text CultureInfo::TwoLetterLanguage() const {
  return locale_.empty() ? u"iv" : FromUtf8(Piece(uloc_getLanguage, locale_));
}

Text CultureInfo::ThreeLetterLanguage() const {
  return locale_.empty() ? u"ivl" : FromUtf8(uloc_getISO3Language(locale_.c_str()));
}

Text CultureInfo::WindowsLanguage() const {
  // The rule below would give "ENG" here and "SPA" for the next one.
  if (name_ == u"en-US") return u"ENU";
  if (name_ == u"es-ES") return u"ESN";
  Text language = ThreeLetterLanguage();
  // Shifts by 32, from 'd' (100) to 'D' (68), which holds for the letters a to z alone.
  for (char16_t& c : language) c -= u'a' - u'A';
  return language;
}

int32_t CultureInfo::Identifier() const {
  if (locale_.empty()) return kInvariantIdentifier;
  // A culture without an identifier gets that of its language or of a neighbour.
  const uint32_t identifier = uloc_getLCID(locale_.c_str());
  char owner[ULOC_FULLNAME_CAPACITY] = "";
  UErrorCode status = U_ZERO_ERROR;
  uloc_getLocaleForLCID(identifier, owner, sizeof owner, &status);
  // Turns the identifier back into a locale and compares language and region; the script is left
  // out. The status comes first, so that `owner` is read after a success only.
  const bool isOwn = U_SUCCESS(status) &&
                     Piece(uloc_getLanguage, owner) == Piece(uloc_getLanguage, locale_) &&
                     Piece(uloc_getCountry, owner) == Piece(uloc_getCountry, locale_);
  return isOwn ? static_cast<int32_t>(identifier) : kNoIdentifier;
}

bool CultureInfo::IsNeutral() const {
  // "de" has no region and is neutral, "de_DE" is not. The invariant culture has none either but
  // does not count as neutral.
  return !locale_.empty() && Piece(uloc_getCountry, locale_).empty();
}

int32_t CultureInfo::Types() const { return kInstalled | (IsNeutral() ? kNeutral : kSpecific); }

Culture CultureInfo::Parent() const {
  // Dropping the keywords first makes the parent of "de-DE_phoneb" plain "de". The loop steps up
  // at least once, so a culture is not its own parent, except the invariant one.
  std::string parent = Base(locale_);
  do {
    if (!parent.empty()) parent = Piece(uloc_getParent, parent);
  } while (!parent.empty() && !KnownLocales().contains(NameOf(parent)));
  return OfLocale(parent);
}

// A terminal writes from left to right.
Culture CultureInfo::ConsoleFallback() const {
  // CreateSpecific returns a changeable culture, hence the ReadOnly around it.
  return ReadOnly(CreateSpecific(uloc_isRightToLeft(locale_.c_str()) ? u"en-US" : FullName()));
}

std::shared_ptr<NumberFormat> CultureInfo::Numbers() const {
  const std::lock_guard guard(lock_);
  // The format takes over the culture's read-only flag. Loading under the lock gives threads that
  // ask at the same time one and the same object.
  if (!numbers_) numbers_ = CopyOf(NumbersOf(locale_), isReadOnly_);
  return numbers_;
}

std::shared_ptr<DateTimeFormat> CultureInfo::Dates() const {
  const std::lock_guard guard(lock_);
  if (!dates_) {
    dates_ = CopyOf(locale_.empty() ? DateTimeFormat() : DateTimeFormat(locale_), isReadOnly_);
  }
  return dates_;
}

void CultureInfo::CheckChange(const void* format) const {
  // Null is reported first, even on a read-only culture.
  if (!format) throw ArgumentNullException("ArgumentNull_Generic Arg_ParamName_Name, value");
  if (isReadOnly_) throw InvalidOperationException("InvalidOperation_ReadOnly");
}

void CultureInfo::SetNumbers(std::shared_ptr<NumberFormat> format) {
  CheckChange(format.get());
  const std::lock_guard guard(lock_);
  // Keeps the caller's object, not a copy, so later changes to it show in this culture.
  numbers_ = std::move(format);
}

void CultureInfo::SetDates(std::shared_ptr<DateTimeFormat> format) {
  CheckChange(format.get());
  const std::lock_guard guard(lock_);
  dates_ = std::move(format);
}

std::shared_ptr<const NumberFormat> CurrentNumberFormat() {
  return CultureInfo::Current()->Numbers();
}

}  // namespace korvo::values
