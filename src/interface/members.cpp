/*
 * Finds members of an object by name and reads, writes or calls them, with arguments given as
 * text. GetMember and SetMember turn the handle into a shared object and try the members of that
 * name in list order. For a method the parameter text is split and parsed into typed objects,
 * which must match the declared parameters before the call. A candidate that does not fit is
 * passed over, so overloads work by type and number of arguments. The member lists of plain values
 * are defined here as well.
 */
#include "interface/members.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "interface/shims/date_time.h"
#include "interface/shims/functions.h"
#include "values/date_time_text.h"
#include "values/number_text.h"

namespace korvo::interface {

using namespace values;
namespace {

// The spaces count: by default "int : 5" is a pair, while "int:5" is one item without a type and
// stays text.
struct Separators {
  Text item = u", ";
  Text pair = u" : ";
};

// Empty parts are kept; an empty separator leaves the text whole.
std::vector<TextView> Split(TextView text, TextView separator) {
  // The parts are views into `text`, which must outlive them.
  std::vector<TextView> parts;
  size_t start = 0;
  while (!separator.empty()) {
    const size_t end = text.find(separator, start);
    if (end == TextView::npos) break;
    parts.push_back(text.substr(start, end - start));
    start = end + separator.size();
  }
  // There is at least one part: "a, " split at ", " gives "a" and "", and an empty text gives one
  // empty part.
  parts.push_back(text.substr(start));
  return parts;
}

Separators TakeHeader(TextView& text) {
  Separators separators;
  const size_t end = text.starts_with(u"${") ? text.find(u'}') : TextView::npos;
  if (end == TextView::npos) return separators;
  const TextView header = text.substr(2, end - 2);
  text.remove_prefix(end + 1);
  const auto parts = Split(header, u":");
  // "${;:=}" has the header ";:=", so items end at ";" and pairs split at "=". With any other
  // number of parts the whole header separates items and the default pair separator stays: "${;}"
  // changes only the item separator, and "${}" leaves the rest as a single item.
  separators.item = parts.size() == 2 ? parts[0] : header;
  if (parts.size() == 2) separators.pair = parts[1];
  return separators;
}

Text ToLower(TextView text) {
  Text lower(text);
  for (char16_t& c : lower) c = static_cast<char16_t>(u_tolower(c));
  return lower;
}

std::optional<bool> ParseBool(TextView text) {
  const auto isPadding = [](char16_t c) { return c == 0 || u_isUWhiteSpace(c); };
  while (!text.empty() && isPadding(text.front())) text.remove_prefix(1);
  while (!text.empty() && isPadding(text.back())) text.remove_suffix(1);
  // Case does not matter, but only the two words count: "1" gives no value and ends up as text.
  const Text lower = ToLower(text);
  if (lower == u"true") return true;
  if (lower == u"false") return false;
  return std::nullopt;
}

template <typename T>
Object BoxOrText(const std::optional<T>& value, TextView text) {
  // The fallback changes the type, not just the value: "int : abc" gives the text "abc", which
  // then fits a text parameter and not an int one.
  return value ? Box(*value) : Box(Text(text));
}

Object ParseValue(TextView item, TextView pairSeparator) {
  const auto parts = Split(item, pairSeparator);
  if (parts.size() != 2) {
    // No type, or more than one pair separator: a number becomes an int where ParseInt takes it,
    // and anything else is kept whole, as "string : a : b" is.
    return BoxOrText(IsNumber(item) ? ParseInt(item) : std::nullopt, item);
  }
  // Only the case is evened out; spaces are not trimmed, so "int  : 5" has the unknown type "int
  // ".
  const Text type = ToLower(parts[0]);
  const TextView value = parts[1];
  if (type == u"int") return BoxOrText(ParseInt(value), value);
  if (type == u"long") return BoxOrText(ParseLong(value), value);
  if (type == u"double") return BoxOrText(ParseDouble(value), value);
  if (type == u"bool" || type == u"boolean") return BoxOrText(ParseBool(value), value);
  if (type == u"datetime") return BoxOrText(values::TryParseDateTime(value), value);
  if (type == u"string") return Box(Text(value));
  if (type == u"intptr") {
    const auto handle = ParseLong(value);
    // A 0 or freed handle gives no object, which IsTypeEq later refuses, so the method is not
    // called.
    return handle ? GetIntPtrObject(static_cast<Handle>(*handle)) : Box(Text(value));
  }
  // With an unknown type the whole item is kept, type name included.
  return Box(Text(item));
}

// Calls `use` with the members of that name until one does the work.
template <typename Use>
void FindMember(const Object& object, std::string_view name, Use use) {
  if (!object) return;
  for (const Member& member : object.type->members()) {
    // `use` returns false for a member that does not fit, which moves the search on to the next of
    // that name.
    if (member.name == name && use(member)) return;
  }
}

}  // namespace

// Plain values get handles too, where a caller reads a member without naming its type.

template <typename T>
const Members& NumberMembers() {
  static const Members members = {
      Method("ToString", [](const T& number) { return ToText(number); })};
  return members;
}
template <>
const Members& MembersOf<int32_t>() {
  return NumberMembers<int32_t>();
}
template <>
const Members& MembersOf<int64_t>() {
  return NumberMembers<int64_t>();
}
template <>
const Members& MembersOf<float>() {
  return NumberMembers<float>();
}
template <>
const Members& MembersOf<double>() {
  return NumberMembers<double>();
}
template <>
const Members& MembersOf<bool>() {
  // The stated return type makes a Text of the literals; without it the member would be declared
  // as a character pointer.
  static const Members members = {
      Method("ToString", [](const bool& value) -> Text { return value ? u"True" : u"False"; })};
  return members;
}
template <>
const Members& MembersOf<Text>() {
  // Length counts UTF-16 units, so a character outside the basic plane counts as two.
  static const Members members = {
      Property("Length", [](const Text& text) { return static_cast<int32_t>(text.size()); }),
      Method("ToString", [](const Text& text) { return text; })};
  return members;
}
template <>
const Members& MembersOf<std::vector<Text>>() {
  return ArrayMembers<std::vector<Text>>();
}
// Parameters of any class are declared so; no object is.
template <>
const Members& MembersOf<Object>() {
  static const Members members;
  return members;
}

std::vector<Object> ParseParaValues(TextView text) {
  // Without this, Split would give one empty part, and a method without parameters would be
  // offered one empty text.
  if (text.empty()) return {};
  // Must come before Split, as it also cuts the header off `text`.
  const Separators separators = TakeHeader(text);
  std::vector<Object> values;
  for (const TextView item : Split(text, separators.item)) {
    values.push_back(ParseValue(item, separators.pair));
  }
  return values;
}

bool IsTypeEqType(const Type& wanted, const Type& declared) {
  // Types are compared by address. An enumeration takes an int32_t whatever its size, and
  // otherwise what shares its number type: a long fits one of 8 bytes but not one of 4.
  return &wanted == &declared || &declared == &TypeOf<Object>() ||
         (declared.isEnum && (&wanted == &TypeOf<int32_t>() || wanted.members == declared.members));
}

bool IsTypeEq(const std::vector<Object>& values, const std::vector<const Type*>& parameters) {
  // Given both ends, std::equal also refuses lists of different length. An empty value has no type
  // to look at, so it fits nothing, not even a parameter of any class.
  return std::equal(values.begin(), values.end(), parameters.begin(), parameters.end(),
                    [](const Object& value, const Type* parameter) {
                      return value && IsTypeEqType(*value.type, *parameter);
                    });
}

Object GetMember(Handle handle, std::string_view name, TextView parameters, const Type* wanted) {
  // This share keeps the object alive through the call, even if another thread frees the handle.
  const Object self = GetIntPtrObject(handle);
  Object result;
  FindMember(self, name, [&](const Member& member) {
    // With a type wanted, a method that returns nothing is passed over and so not run.
    if (wanted && !(member.type && IsTypeEqType(*wanted, *member.type))) return false;
    const auto values = member.isMethod ? ParseParaValues(parameters) : std::vector<Object>();
    // Has to come before the read, which takes its arguments by index without checking how many
    // there are.
    if (!IsTypeEq(values, member.parameters)) return false;
    result = member.read(self, values);
    return true;
  });
  return result;
}

void SetMember(Handle handle, std::string_view name, TextView parameters, const Object& value) {
  const Object self = GetIntPtrObject(handle);
  FindMember(self, name, [&](const Member& member) {
    if (!member.isMethod) {
      // No object at all may be stored where a class allows it; the field knows.
      if (!member.write || (value && !IsTypeEqType(*value.type, *member.type))) return false;
      member.write(self, value);
      return true;
    }
    auto values = ParseParaValues(parameters);
    // The list is never empty after this, so a method without parameters cannot be called from
    // here; GetMember can call it.
    if (values.empty()) values.push_back(value);
    if (!IsTypeEq(values, member.parameters)) return false;
    member.read(self, values);
    return true;
  });
}

}  // namespace korvo::interface
