#pragma once

#include <optional>
#include <vector>

#include "values/date_time.h"

// Texts of dates as the calling thread's culture has them.
//
// A format is one standard letter or a pattern. The letters: d and D the short and long date, t and
// T the short and long time, g and G the short date with either, f and F the long date with either,
// U the same in UTC, m the month and day, y the year and month; the same everywhere are o, r, s and
// u. In patterns stand
//
//   y to yyyyy year    M MM month, MMM MMMM its name    d dd day, ddd dddd its name    g era
//   H HH hour    h hh hour of half a day    t tt which half    m mm minute    s ss second
//   f to fffffff fraction of a second, F without zeros at its end    K z zz zzz offset from UTC
//
// and "/" and ":" for the culture's separators.
namespace korvo::values {

// An empty format is "G".
Text FormatDateTime(const DateTime& time, TextView format);
// Every text that a standard letter gives.
std::vector<Text> AllStandardTexts(const DateTime& time);

// Reads what the standard letters write and dates as people write them: numbers in the culture's
// order or with a year of four digits first, whatever stands between them, or a day and a year
// beside the name of the month. A date in English that names the month is read everywhere. A text
// that names an offset or UTC becomes local time; what is missing of a date comes from today.
DateTime ParseDateTime(TextView text);
std::optional<DateTime> TryParseDateTime(TextView text);
// Only what the format writes.
DateTime ParseDateTimeExact(TextView text, TextView format);

}  // namespace korvo::values
