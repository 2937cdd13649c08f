#include "interface/shims/cultures.h"

#include <functional>

#include "interface/export.h"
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
  Member member = Field(name, field);
  member.write = [write = member.write](const Object& self, const Object& value) {
    if (self.As<Format>()->isReadOnly) {
      throw InvalidOperationException("InvalidOperation_ReadOnly");
    }
    write(self, value);
  };
  return member;
}

int32_t HashOf(const CultureInfo& culture) {
  const auto hash = [](const Text& text) { return static_cast<int64_t>(std::hash<Text>()(text)); };
  return HashCode(hash(culture.Name()), hash(culture.Comparison()->name));
}

}  // namespace

#define KORVO_CULTURE_PROPERTIES(P)                                      \
  P(CultureInfo, char*, Name, Name)                                      \
  P(CultureInfo, char*, DisplayName, DisplayName)                        \
  P(CultureInfo, char*, NativeName, NativeName)                          \
  P(CultureInfo, char*, EnglishName, EnglishName)                        \
  P(CultureInfo, char*, TwoLetterISOLanguageName, TwoLetterLanguage)     \
  P(CultureInfo, char*, ThreeLetterISOLanguageName, ThreeLetterLanguage) \
  P(CultureInfo, char*, ThreeLetterWindowsLanguageName, WindowsLanguage) \
  P(CultureInfo, char*, IetfLanguageTag, Name)                           \
  P(CultureInfo, int32_t, LCID, Identifier)                              \
  P(CultureInfo, int32_t, KeyboardLayoutId, Identifier)                  \
  P(CultureInfo, int32_t, CultureTypes, Types)                           \
  P(CultureInfo, uint8_t, IsNeutralCulture, IsNeutral)                   \
  P(CultureInfo, uint8_t, UseUserOverride, UsesUserOverride)             \
  P(CultureInfo, uint8_t, IsReadOnly, IsReadOnly)                        \
  P(CultureInfo, Handle, Parent, Parent)                                 \
  P(CultureInfo, Handle, CompareInfo, Comparison)                        \
  P(CultureInfo, Handle, TextInfo, Casing)

KORVO_CULTURE_PROPERTIES(KORVO_OBJECT_GETTER)
KORVO_OBJECT_GETTER(CultureInfo, Handle, NumberFormat, Numbers)
KORVO_OBJECT_GETTER(CultureInfo, Handle, DateTimeFormat, Dates)

template <>
const Members& MembersOf<CultureInfo>() {
  static const Members members = {
      Property("NumberFormat", &CultureInfo::Numbers, &CultureInfo::SetNumbers),
      Property("DateTimeFormat", &CultureInfo::Dates, &CultureInfo::SetDates),
      Method("Equals", EqualsValue<CultureInfo>),
      Method("GetHashCode", HashOf),
      Method("ToString", &CultureInfo::FullName),
      KORVO_CULTURE_PROPERTIES(KORVO_PROPERTY)};
  return members;
}

template <>
const Members& MembersOf<CompareInfo>() {
  static const Members members = {Property("Name", &CompareInfo::name)};
  return members;
}

template <>
const Members& MembersOf<TextInfo>() {
  static const Members members = {Property("CultureName", &TextInfo::cultureName),
                                  Property("IsReadOnly", &TextInfo::isReadOnly)};
  return members;
}

template <>
const Members& MembersOf<NumberFormat>() {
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

KORVO_EXPORT Handle CultureInfo_get_InvariantCulture(ErrorSlot error) {
  return Call(error, [] { return CultureInfo::Invariant(); });
}

KORVO_EXPORT Handle CultureInfo_get_InstalledUICulture(ErrorSlot error) {
  return Call(error, [] { return CultureInfo::OfUser(); });
}

KORVO_EXPORT Handle CultureInfo_GetCultureInfo(int32_t identifier, ErrorSlot error) {
  return Call(error, [&] { return CultureInfo::Get(identifier); });
}

KORVO_EXPORT Handle CultureInfo_GetCultureInfoN(const char* name, ErrorSlot error) {
  return Call(error, [&] { return CultureInfo::Get(PtrToString(name)); });
}

KORVO_EXPORT Handle CultureInfo_GetCultureInfoNA(const char* name, const char* alternate,
                                                 ErrorSlot error) {
  return Call(error, [&] { return CultureInfo::Get(PtrToString(name), PtrToString(alternate)); });
}

KORVO_EXPORT Handle CultureInfo_GetCultureInfoByIetfLanguageTag(const char* tag, ErrorSlot error) {
  return CultureInfo_GetCultureInfoN(tag, error);
}

KORVO_EXPORT IntPtrArray CultureInfo_GetCultures(int32_t types, ErrorSlot error) {
  return Call(error, [&] { return GetIntPtrArray(CultureInfo::All(types)); });
}

KORVO_EXPORT Handle CultureInfo_CreateSpecificCulture(const char* name, ErrorSlot error) {
  return Call(error, [&] { return CultureInfo::CreateSpecific(PtrToString(name)); });
}

KORVO_EXPORT Handle CultureInfo_Clone(Handle culture, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<CultureInfo>(culture)->Clone(); });
}

KORVO_EXPORT Handle CultureInfo_ReadOnly(Handle culture, ErrorSlot error) {
  return Call(error, [&] { return CultureInfo::ReadOnly(ResolveObject<CultureInfo>(culture)); });
}

KORVO_EXPORT Handle CultureInfo_GetConsoleFallbackUICulture(Handle culture, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<CultureInfo>(culture)->ConsoleFallback(); });
}

#define KORVO_CURRENT_CULTURE(name, Function, purpose)                                         \
  KORVO_EXPORT Handle CultureInfo_get_##name(ErrorSlot error) {                                \
    return Call(error, [] { return CultureInfo::Function(CultureInfo::purpose); });            \
  }                                                                                            \
  KORVO_EXPORT void CultureInfo_set_##name(Handle culture, ErrorSlot error) {                  \
    Call(error, [&] {                                                                          \
      CultureInfo::Set##Function(CultureInfo::purpose, ResolveOptional<CultureInfo>(culture)); \
    });                                                                                        \
  }
KORVO_CURRENT_CULTURE(CurrentCulture, Current, kFormats)
KORVO_CURRENT_CULTURE(CurrentUICulture, Current, kInterface)
KORVO_CURRENT_CULTURE(DefaultThreadCurrentCulture, Default, kFormats)
KORVO_CURRENT_CULTURE(DefaultThreadCurrentUICulture, Default, kInterface)

KORVO_EXPORT char* CultureInfo_ToString(Handle culture, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<CultureInfo>(culture)->FullName(); });
}

KORVO_EXPORT void CultureInfo_set_NumberFormat(Handle culture, Handle format, ErrorSlot error) {
  Call(error, [&] {
    ResolveObject<CultureInfo>(culture)->SetNumbers(ResolveOptional<NumberFormat>(format));
  });
}

KORVO_EXPORT void CultureInfo_set_DateTimeFormat(Handle culture, Handle format, ErrorSlot error) {
  Call(error, [&] {
    ResolveObject<CultureInfo>(culture)->SetDates(ResolveOptional<DateTimeFormat>(format));
  });
}

KORVO_EXPORT Handle CultureInfo_GetFormat(Handle culture, Handle, ErrorSlot error) {
  return Call(error, [&] {
    ResolveObject<CultureInfo>(culture);
    return Object();
  });
}

KORVO_EXPORT uint8_t CultureInfo_Equals(Handle culture, Handle other, ErrorSlot error) {
  return Call(error, [&] {
    return EqualsValue(*ResolveObject<CultureInfo>(culture), GetIntPtrObject(other));
  });
}

KORVO_EXPORT int32_t CultureInfo_GetHashCode(Handle culture, ErrorSlot error) {
  return Call(error, [&] { return HashOf(*ResolveObject<CultureInfo>(culture)); });
}

KORVO_EXPORT void CultureInfo_ClearCachedData(Handle culture, ErrorSlot error) {
  Call(error, [&] {
    ResolveObject<CultureInfo>(culture);
    CultureInfo::ClearCachedData();
    values::LocalTimeZone::Forget();
  });
}

}  // namespace korvo::interface
