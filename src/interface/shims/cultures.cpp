/*
 * Connects cultures and their number, date, text and comparison formats to the functions and
 * members that callers use. Small functions choose an overload or fix a purpose, so that the rows
 * of KORVO_CULTURE_FUNCTIONS can name them. The formats have no such rows here: each has a table
 * of members, built on first use and shared by its objects. Texts of the number and date formats
 * go through Setting, which refuses a write while the object is read-only.
 */
#include "interface/shims/cultures.h"

#include <functional>

#include "interface/shims/functions.h"
#include "interface/shims/hash.h"
#include "values/time_zone.h"

namespace korvo::interface {
namespace {

using values::CompareInfo;
using values::DateTimeFormat;
using values::NumberFormat;
using values::TextInfo;

// A text of a format, which can be set where its culture can be changed.
template <typename Format>
Member Setting(std::string_view name, Text Format::*field) {
  // Starts from an ordinary field member, so reading needs nothing more, and then replaces its
  // writer.
  Member member = Field(name, field);
  // The capture copies the old writer before the new one takes its place, so the call at the end
  // reaches the plain write and not this lambda again.
  member.write = [write = member.write](const Object& self, const Object& value) {
    // Asked at each write and not when the table is built, because one table serves read-only and
    // changeable objects alike. The throw comes before the write, so a refused text leaves the old
    // one in place.
    if (self.As<Format>()->isReadOnly) {
      throw InvalidOperationException("InvalidOperation_ReadOnly");
    }
    write(self, value);
  };
  return member;
}

// Rests on two names, the culture's and its comparison's. Cultures that differ just in their
// number or date formats therefore share a hash, and changing such a format does not move a
// culture to another hash.
int32_t HashOf(const CultureInfo& culture) {
  const auto hash = [](const Text& text) { return static_cast<int64_t>(std::hash<Text>()(text)); };
  return HashCode(hash(culture.Name()), hash(culture.Comparison()->name));
}

// This and the next two functions each settle on one form of CultureInfo::Get, by number, by name
// or by two names, since a row cannot name an overload by itself.
Culture ByIdentifier(int32_t identifier) { return CultureInfo::Get(identifier); }
// Serves two rows, GetCultureInfo by name and GetCultureInfoByIetfLanguageTag, which thus treat a
// name alike.
Culture ByName(const Text& name) { return CultureInfo::Get(name); }
Culture ByNames(const Text& name, const Text& alternate) {
  return CultureInfo::Get(name, alternate);
}

Culture ReadOnly(const Culture& culture) {
  // Refuses a missing culture here, so CultureInfo::ReadOnly is reached with a real one.
  if (!culture) throw NullReferenceException("Arg_NullReferenceException");
  return CultureInfo::ReadOnly(culture);
}

// The purpose is a template argument, so one body gives two functions without parameters: kFormats
// serves CurrentCulture and kInterface serves CurrentUICulture. Getter and setter in a row must
// use the same purpose, or a culture that was set would not be the one read back.
template <CultureInfo::Purpose purpose>
Culture Current() {
  return CultureInfo::Current(purpose);
}
template <CultureInfo::Purpose purpose>
void SetCurrent(const Culture& culture) {
  CultureInfo::SetCurrent(purpose, culture);
}
// The same pairing for DefaultThreadCurrentCulture and DefaultThreadCurrentUICulture, kept apart
// from the current cultures by the CultureInfo functions it calls.
template <CultureInfo::Purpose purpose>
Culture Default() {
  return CultureInfo::Default(purpose);
}
template <CultureInfo::Purpose purpose>
void SetDefault(const Culture& culture) {
  CultureInfo::SetDefault(purpose, culture);
}

// Nothing makes a handle of a kind of format.
Object GetFormat(const CultureInfo&, const Object&) { return {}; }

// The culture it is called on plays no part, as both calls are static and concern shared data. The
// local time zone is forgotten along with the cultures, so one call covers both.
void ClearCachedData(const CultureInfo&) {
  CultureInfo::ClearCachedData();
  values::LocalTimeZone::Forget();
}

}  // namespace

// The third column must differ between overloads, hence GetCultureInfo, GetCultureInfoN and
// GetCultureInfoNA for the number, the name and the two names; the fourth is the name they share.
// Some rows give the same answer under two names: IetfLanguageTag repeats Name, and
// KeyboardLayoutId repeats LCID.
#define KORVO_CULTURE_FUNCTIONS(P)                                                                 \
  P(Getter, CultureInfo, Name, char*, &CultureInfo::Name)                                          \
  P(Getter, CultureInfo, DisplayName, char*, &CultureInfo::DisplayName)                            \
  P(Getter, CultureInfo, NativeName, char*, &CultureInfo::NativeName)                              \
  P(Getter, CultureInfo, EnglishName, char*, &CultureInfo::EnglishName)                            \
  P(Getter, CultureInfo, TwoLetterISOLanguageName, char*, &CultureInfo::TwoLetterLanguage)         \
  P(Getter, CultureInfo, ThreeLetterISOLanguageName, char*, &CultureInfo::ThreeLetterLanguage)     \
  P(Getter, CultureInfo, ThreeLetterWindowsLanguageName, char*, &CultureInfo::WindowsLanguage)     \
  P(Getter, CultureInfo, IetfLanguageTag, char*, &CultureInfo::Name)                               \
  P(Getter, CultureInfo, LCID, int32_t, &CultureInfo::Identifier)                                  \
  P(Getter, CultureInfo, KeyboardLayoutId, int32_t, &CultureInfo::Identifier)                      \
  P(Getter, CultureInfo, CultureTypes, int32_t, &CultureInfo::Types)                               \
  P(Getter, CultureInfo, IsNeutralCulture, uint8_t, &CultureInfo::IsNeutral)                       \
  P(Getter, CultureInfo, UseUserOverride, uint8_t, &CultureInfo::UsesUserOverride)                 \
  P(Getter, CultureInfo, IsReadOnly, uint8_t, &CultureInfo::IsReadOnly)                            \
  P(Getter, CultureInfo, Parent, Handle, &CultureInfo::Parent)                                     \
  P(Getter, CultureInfo, CompareInfo, Handle, &CultureInfo::Comparison)                            \
  P(Getter, CultureInfo, TextInfo, Handle, &CultureInfo::Casing)                                   \
  P(Property, CultureInfo, NumberFormat, Handle, &CultureInfo::Numbers, &CultureInfo::SetNumbers)  \
  P(Property, CultureInfo, DateTimeFormat, Handle, &CultureInfo::Dates, &CultureInfo::SetDates)    \
  P(StaticGetter, CultureInfo, InvariantCulture, Handle, &CultureInfo::Invariant)                  \
  P(StaticGetter, CultureInfo, InstalledUICulture, Handle, &CultureInfo::OfUser)                   \
  P(StaticProperty, CultureInfo, CurrentCulture, Handle, Current<CultureInfo::kFormats>,           \
    SetCurrent<CultureInfo::kFormats>)                                                             \
  P(StaticProperty, CultureInfo, CurrentUICulture, Handle, Current<CultureInfo::kInterface>,       \
    SetCurrent<CultureInfo::kInterface>)                                                           \
  P(StaticProperty, CultureInfo, DefaultThreadCurrentCulture, Handle,                              \
    Default<CultureInfo::kFormats>, SetDefault<CultureInfo::kFormats>)                             \
  P(StaticProperty, CultureInfo, DefaultThreadCurrentUICulture, Handle,                            \
    Default<CultureInfo::kInterface>, SetDefault<CultureInfo::kInterface>)                         \
  P(Static, CultureInfo, GetCultureInfo, GetCultureInfo, Handle, ByIdentifier, int32_t)            \
  P(Static, CultureInfo, GetCultureInfoN, GetCultureInfo, Handle, ByName, const char*)             \
  P(Static, CultureInfo, GetCultureInfoNA, GetCultureInfo, Handle, ByNames, const char*,           \
    const char*)                                                                                   \
  P(Static, CultureInfo, GetCultureInfoByIetfLanguageTag, GetCultureInfoByIetfLanguageTag, Handle, \
    ByName, const char*)                                                                           \
  P(Static, CultureInfo, GetCultures, GetCultures, IntPtrArray, &CultureInfo::All, int32_t)        \
  P(Static, CultureInfo, CreateSpecificCulture, CreateSpecificCulture, Handle,                     \
    &CultureInfo::CreateSpecific, const char*)                                                     \
  P(Method, CultureInfo, Clone, Clone, Handle, &CultureInfo::Clone)                                \
  P(Static, CultureInfo, ReadOnly, ReadOnly, Handle, ReadOnly, Handle)                             \
  P(Method, CultureInfo, GetConsoleFallbackUICulture, GetConsoleFallbackUICulture, Handle,         \
    &CultureInfo::ConsoleFallback)                                                                 \
  P(Method, CultureInfo, GetFormat, GetFormat, Handle, GetFormat, Handle)                          \
  P(Method, CultureInfo, Equals, Equals, uint8_t, EqualsValue<CultureInfo>, Handle)                \
  P(Method, CultureInfo, GetHashCode, GetHashCode, int32_t, HashOf)                                \
  P(Method, CultureInfo, ToString, ToString, char*, &CultureInfo::FullName)                        \
  P(Method, CultureInfo, ClearCachedData, ClearCachedData, void, ClearCachedData)
KORVO_CLASS(CultureInfo, KORVO_CULTURE_FUNCTIONS)

template <>
const Members& MembersOf<std::vector<Culture>>() {
  // A list of cultures has the members of arrays in general, so it needs no table of its own.
  return ArrayMembers<std::vector<Culture>>();
}

template <>
const Members& MembersOf<CompareInfo>() {
  // A static local is built on the first call, once even when threads race for it, so the returned
  // reference stays good for later calls.
  static const Members members = {Property("Name", &CompareInfo::name)};
  return members;
}

template <>
const Members& MembersOf<TextInfo>() {
  // These are plain properties without the check in Setting; IsReadOnly here just reports the
  // flag.
  static const Members members = {Property("CultureName", &TextInfo::cultureName),
                                  Property("IsReadOnly", &TextInfo::isReadOnly)};
  return members;
}

template <>
const Members& MembersOf<NumberFormat>() {
  // IsReadOnly shows the same flag that the Setting rows test on each write. Callers' names differ
  // from the fields in places: NaNSymbol stands for notANumber, and PositiveInfinitySymbol for
  // infinity.
  static const Members members = {
      Property("IsReadOnly", &NumberFormat::isReadOnly),
      Setting("NegativeSign", &NumberFormat::negativeSign),
      Setting("PositiveSign", &NumberFormat::positiveSign),
      Setting("NumberDecimalSeparator", &NumberFormat::decimalSeparator),
      Setting("NumberGroupSeparator", &NumberFormat::groupSeparator),
      Setting("NaNSymbol", &NumberFormat::notANumber),
      Setting("PositiveInfinitySymbol", &NumberFormat::infinity),
  };
  return members;
}

template <>
const Members& MembersOf<DateTimeFormat>() {
  // Setting finds isReadOnly by name in the format's type, so a type without that field would not
  // compile here. The patterns and both separators are guarded alike.
  static const Members members = {
      Property("IsReadOnly", &DateTimeFormat::isReadOnly),
      Setting("ShortDatePattern", &DateTimeFormat::shortDate),
      Setting("LongDatePattern", &DateTimeFormat::longDate),
      Setting("ShortTimePattern", &DateTimeFormat::shortTime),
      Setting("LongTimePattern", &DateTimeFormat::longTime),
      Setting("MonthDayPattern", &DateTimeFormat::monthDay),
      Setting("YearMonthPattern", &DateTimeFormat::yearMonth),
      Setting("DateSeparator", &DateTimeFormat::dateSeparator),
      Setting("TimeSeparator", &DateTimeFormat::timeSeparator),
  };
  return members;
}

}  // namespace korvo::interface
