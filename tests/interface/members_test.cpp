/*
 * Checks the access to members by name, where the arguments come as one text such as "int : 3, int
 * : 5". The first tests cover how that text becomes typed values; the later ones use those values
 * to choose among overloads on real handles. One test compares the member tables with exports.txt,
 * so that an exported function without a member of its name is noticed.
 */
#include "interface/members.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <map>

#include "interface/shims/color.h"
#include "interface/shims/cultures.h"
#include "interface/shims/date_time.h"
#include "interface/shims/encodings.h"
#include "interface/shims/geometry.h"
#include "interface/shims/regex.h"
#include "interface/shims/streams.h"
#include "interface/shims/time_zone.h"
#include "tests/interface/caller.h"
#include "values/date_time_text.h"
#include "values/number_text.h"

namespace korvo {
namespace {

using interface::Object;

// A parameter text's values, each with a letter for its type.
std::string Parsed(TextView text) {
  // The letters make the chosen type visible: the texts "5" and "i5" would otherwise look alike
  // for a string and an int. A null object matches none of the types and is written as "null".
  std::string result;
  for (const Object& value : interface::ParseParaValues(text)) {
    if (!result.empty()) result += "|";
    if (const auto* number = value.As<int32_t>()) result += "i" + std::to_string(*number);
    if (const auto* number = value.As<int64_t>()) result += "l" + std::to_string(*number);
    if (const auto* number = value.As<double>()) result += "d" + ToUtf8(values::ToText(*number));
    if (const auto* flag = value.As<bool>()) result += *flag ? "true" : "false";
    if (const auto* string = value.As<Text>()) result += "s" + ToUtf8(*string);
    if (const auto* time = value.As<values::DateTime>()) {
      result += "t" + ToUtf8(values::FormatDateTime(*time, u"s"));
    }
    if (!value) result += "null";
  }
  return result;
}

TEST(ParameterText, GivesTypedValues) {
  // Values are split at a comma with a space, so "1,000" stays whole. Type names ignore case, and
  // a value that does not fit its type stays a string: 2147483648 is one more than an int holds.
  // Without a known type the whole piece is kept, and only a plain integer such as 42 becomes a
  // number. A prefix in ${ } replaces the separators: ";" parts the values and the sign behind ":"
  // parts type and value. "${:=}" names no separator for values, so "5, 6" remains one piece and
  // is no int.
  const struct {
    TextView text;
    std::string values;
  } cases[] = {
      {u"", ""},
      {u"int : 5, string : abc", "i5|sabc"},
      {u"int : x, INT : -3, long : 5000000000", "sx|i-3|l5000000000"},
      {u"double :  1,234.5e1 , bool : tRUE, boolean : no", "d12345|true|sno"},
      {u"int : 2147483648", "s2147483648"},
      {u"42, 4.5, 1,000, abc, , a : b : c", "i42|s4.5|s1,000|sabc|s|sa : b : c"},
      {u"word : 5,  : 5", "sword : 5|s : 5"},
      {u"datetime : 12/31/2026 15:30, datetime : never", "t2026-12-31T15:30:00|snever"},
      {u"intptr : 0, intptr : x", "null|sx"},
      {u"${;:=}int=5;bool=true", "i5|true"},
      {u"${;}int : 5;7", "i5|i7"},
      {u"${:=}int=5, 6", "s5, 6"},
      {u"${;int : 5", "s${;int : 5"},
  };
  for (const auto& c : cases) EXPECT_EQ(Parsed(c.text), c.values) << ToUtf8(c.text);
}

TEST(ParameterText, KnowsNumbers) {
  // Commas must part groups of three digits, which admits "1,000" and not "1,00"; an exponent
  // needs digits on both sides of its letter.
  for (const TextView number : {u"1,000", u"-2.5e3", u" 7 ", u".5", u"+1", u"1E+5"}) {
    EXPECT_TRUE(values::IsNumber(number)) << ToUtf8(number);
  }
  for (const TextView other :
       {u"", u" ", u"1,00", u"-", u".", u"e5", u"1e", u"1e+", u"1.5.2", u"1-2", u"1e5e5", u"0x1"}) {
    EXPECT_FALSE(values::IsNumber(other)) << ToUtf8(other);
  }
}

TEST(Members, AreReachedByNameAndType) {
  const KorvoHandle rectangle = Rectangle_CreateXYWH(1, 2, 3, 4, nullptr);
  // Bottom is Y plus Height, 2 + 4. The next line shows that names are case-sensitive and that an
  // unknown one gives 0.
  EXPECT_EQ(Korvo_GetIntValue(rectangle, "Bottom", ""), 6);
  EXPECT_EQ(Korvo_GetIntValue(rectangle, "bottom", ""), 0);
  EXPECT_TRUE(Korvo_GetBoolValue(rectangle, "Contains", "int : 3, int : 5"));
  // No overload of Contains takes zero arguments, so the result is the default and not an answer
  // about the rectangle.
  EXPECT_FALSE(Korvo_GetBoolValue(rectangle, "Contains", ""));
  EXPECT_EQ(Taken(Korvo_GetStringValue(rectangle, "ToString", nullptr)),
            "{X=1,Y=2,Width=3,Height=4}");
  EXPECT_EQ(Korvo_GetStringValue(rectangle, "ToString", "5"), nullptr);
  EXPECT_EQ(Korvo_GetStringValue(0, "ToString", ""), nullptr);

  const KorvoHandle size = Korvo_GetIntPtr(rectangle, "Size", "");
  EXPECT_EQ(Size_get_Height(size, nullptr), 4);
  // A handle travels inside the text as its decimal number. The point (1, 2) is the corner itself,
  // which counts as contained.
  const std::string point =
      "intptr : " + std::to_string(Korvo_GetIntPtr(rectangle, "Location", ""));
  EXPECT_TRUE(Korvo_GetBoolValue(rectangle, "Contains", point.c_str()));

  Korvo_SetIntValue(rectangle, "X", "", 9);  // values only change by being replaced
  EXPECT_EQ(Korvo_GetIntValue(rectangle, "X", ""), 1);

  const KorvoHandle stream = Korvo_CreateStream(reinterpret_cast<const uint8_t*>("abcd"), 4);
  // Origin 2 is the end, so -1 leads from 4 to position 3.
  Korvo_GetIntPtr(stream, "Seek", "long : -1, int : 2");
  EXPECT_EQ(Stream_get_Position(stream, nullptr), 3);
  // This handle keeps the number 3 as it was read and does not follow the stream. Setting it back
  // after the move to 0 therefore restores 3, and the two calls that do not fit leave it there.
  const KorvoHandle position = Korvo_GetIntPtr(stream, "Position", "");
  Stream_set_Position(stream, 0, nullptr);
  Korvo_SetIntPtr(stream, "Position", position);
  Korvo_SetIntPtr(stream, "Position", size);  // does not fit
  Korvo_SetIntPtr(stream, "Position", 0);
  EXPECT_EQ(Stream_get_Position(stream, nullptr), 3);
}

// The members of a family's class.
const interface::Members& MembersOfFamily(const std::string& family) {
  using namespace interface;
  // Functions instead of the tables themselves, so a family's members are fetched only when asked
  // for.
  static const std::map<std::string, const Members& (*)()> families = {
      {"Color", MembersOf<Color>},
      {"Point", MembersOf<Point>},
      {"PointF", MembersOf<PointF>},
      {"Size", MembersOf<Size>},
      {"SizeF", MembersOf<SizeF>},
      {"Rectangle", MembersOf<Rectangle>},
      {"RectangleF", MembersOf<RectangleF>},
      {"DateTime", MembersOf<DateTime>},
      {"TimeSpan", MembersOf<TimeSpan>},
      {"TimeZone", MembersOf<TimeZone>},
      {"CultureInfo", MembersOf<CultureInfo>},
      {"Encoding", MembersOf<Encoding>},
      {"Regex", MembersOf<Regex>},
      {"Stream", MembersOf<Stream>},
  };
  // Static because a reference to it is returned; being empty, it makes the caller skip families
  // that are not in the map.
  static const Members none;
  return families.contains(family) ? families.at(family)() : none;
}

// Letters behind the name tell overloads apart.
TEST(Members, AreAllThatIsExportedOfValues) {
  std::ifstream file("tests/interface/exports.txt");
  int functions = 0;
  for (std::string line; std::getline(file, line);) {
    // Cuts the line down to its function: "shims/points.cpp: void Point_Offset(..." becomes
    // "Point_Offset".
    line.erase(line.find('('));
    line.erase(0, line.find_last_of(" *") + 1);
    const size_t end = line.find('_');
    std::string name = line.substr(end + 1);
    const auto& members = MembersOfFamily(line.substr(0, end));
    // Constructors are no members to be called on a handle. CreateSpecificCulture only shares
    // their prefix and has to be checked.
    const bool isConstructor = name.starts_with("Create") && name != "CreateSpecificCulture";
    if (members.empty() || isConstructor) continue;
    ++functions;
    if (name.starts_with("get_") || name.starts_with("set_")) name.erase(0, 4);
    EXPECT_TRUE(std::ranges::any_of(members, [&](const interface::Member& member) {
      // What follows the member's name may only be capitals, so GetBytesS counts as an overload of
      // GetBytes.
      return name.starts_with(member.name) &&
             std::all_of(name.begin() + member.name.size(), name.end(), isupper);
    })) << line;
  }
  // Guards against a missing or shortened list, with which the loop would pass without checking
  // much.
  EXPECT_GT(functions, 500);
}

TEST(Members, WorkWithoutTheirExportedFunctions) {
  const auto argument = [](KorvoHandle handle) { return "intptr : " + std::to_string(handle); };
  const KorvoHandle regex = Regex_CreateRegexP("\\d+", nullptr);
  EXPECT_TRUE(Korvo_GetBoolValue(regex, "IsMatch", "string : a1"));
  // The int is a start position here, and nothing is left of "a1" from 2 on. With three arguments
  // below, the second string is a pattern of its own and option 1 ignores case.
  EXPECT_FALSE(Korvo_GetBoolValue(regex, "IsMatch", "string : a1, int : 2"));
  EXPECT_TRUE(Korvo_GetBoolValue(regex, "IsMatch", "string : b, string : B, int : 1"));
  EXPECT_EQ(Taken(Korvo_GetStringValue(regex, "Replace", "string : a12b, string : -")), "a-b");
  const KorvoHandle pieces = Korvo_GetIntPtr(regex, "Split", "string : a1b");
  EXPECT_EQ(Taken(Korvo_GetStringValue(pieces, "Get", "int : 1")), "b");
  // The cache size belongs to all expressions of the process, so the old value is put back at the
  // end.
  const int32_t size = Regex_get_CacheSize(nullptr);
  Korvo_SetIntValue(regex, "CacheSize", "", 7);
  EXPECT_EQ(Korvo_GetIntValue(regex, "CacheSize", ""), 7);
  Regex_set_CacheSize(size, nullptr);

  const KorvoHandle stream = Stream_Create(nullptr);
  // A method with one argument can be called through a setter, which passes the new value as that
  // argument.
  Korvo_SetIntValue(stream, "WriteByte", "", 65);
  Korvo_SetIntValue(stream, "WriteByte", "", 256);  // is no byte
  const KorvoHandle bytes = Korvo_GetIntPtr(stream, "ToArray", "");
  EXPECT_EQ(Korvo_GetIntValue(bytes, "Length", ""), 1);
  const KorvoHandle utf8 = Encoding_get_UTF8(nullptr);
  EXPECT_EQ(Taken(Korvo_GetStringValue(utf8, "GetString", argument(bytes).c_str())), "A");
  EXPECT_EQ(Korvo_GetIntValue(utf8, "GetByteCount", "string : \u00E4"), 2);

  const KorvoHandle date = DateTime_CreateDateTime(2026, 3, 9, 0, 0, 0, 0, nullptr);
  // The text is read with the month first, so it means March 10, one day after the date.
  EXPECT_EQ(Korvo_GetIntValue(date, "CompareTo", "datetime : 3/10/2026"), -1);
  EXPECT_EQ(Korvo_GetIntValue(date, "DaysInMonth", "int : 2024, int : 2"), 29);
  const KorvoHandle zone = TimeZone_get_CurrentTimeZone(nullptr);
  const KorvoHandle offset = Korvo_GetIntPtr(zone, "GetUtcOffset", argument(date).c_str());
  EXPECT_EQ(TimeSpan_get_Ticks(offset, nullptr), 0);
  EXPECT_EQ(Taken(Korvo_GetStringValue(Korvo_GetIntPtr(date, "MaxValue", ""), "ToString",
                                       "string : yyyy")),
            "9999");
  // Static members are reached through any value of the class, even the empty colour.
  const KorvoHandle red = Korvo_GetIntPtr(Color_Empty(nullptr), "Red", "");
  EXPECT_EQ(Taken(Color_get_Name(red, nullptr)), "Red");
}

}  // namespace
}  // namespace korvo
