/*
 * Reads a locale's date names, patterns and separators from ICU and rewrites the patterns in this
 * program's own letters. Split cuts an ICU pattern into Pieces, fields already translated and
 * literal text, and Joined puts them together again with the quotes they need. The separators have
 * to be found between these two steps, because Joined compares literal text with them.
 */
#include "values/date_time_format.h"

#include <unicode/dtfmtsym.h>
#include <unicode/dtptngen.h>
#include <unicode/smpdtfmt.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <memory>

#include "values/characters.h"
#include "values/icu_text.h"

namespace korvo::values {
namespace {

using icu::DateFormat;
using icu::DateFormatSymbols;

// A blank that keeps lines together is a plain one to everybody who types a date.
char16_t PlainBlank(char16_t c) { return c == 0xA0 || c == 0x202F ? u' ' : c; }

// What a run of one of ICU's letters is in ours.
Text Field(char16_t letter, size_t count) {
  switch (letter) {
    case u'E':
    case u'c':
      return count > 3 ? u"dddd" : u"ddd";
    case u'L':
      return Text(count, u'M');
    case u'y':
      // Whatever the run's length, so that "yy" also becomes a year of four digits.
      return u"yyyy";
    case u'a':
    case u'B':
      return u"tt";
    case u'G':
      return u"g";
    case u'K':
      return Text(count, u'h');
    case u'k':
      return Text(count, u'H');
    default:
      return Text(count, letter);
  }
}

struct Piece {
  bool isField;
  Text text;             // in our letters, or as it is written
  bool isAlone = false;  // a weekday in the form that it has alone
};

// Neighbouring literal characters gather in one piece, quoted or not: "d 'de' MMMM" gives the
// field "d", the text " de " and the field "MMMM".
std::vector<Piece> Split(const icu::UnicodeString& pattern) {
  std::vector<Piece> pieces;
  const auto addLiteral = [&](char16_t c) {
    if (pieces.empty() || pieces.back().isField) pieces.push_back({false, {}});
    pieces.back().text += PlainBlank(c);
  };
  bool isQuoted = false;
  for (int32_t i = 0; i < pattern.length(); ++i) {
    const char16_t c = pattern[i];
    if (c == u'\'') {
      // Two quotes in a row mean one written quote, inside quoted text as well as outside. Looking
      // one past the end is allowed, as ICU's string then gives 0xFFFF.
      if (pattern[i + 1] == u'\'') {
        addLiteral(c);
        ++i;
      } else {
        isQuoted = !isQuoted;
      }
    } else if (isQuoted || !IsLetter(c)) {
      addLiteral(c);
    } else {
      const int32_t start = i;
      while (pattern[i + 1] == c) ++i;
      // `i` now stands on the last letter of the run, and the loop's own step moves past it.
      pieces.push_back({true, Field(c, i + 1 - start), c == u'c'});
    }
  }
  return pieces;
}

// What stands between the first two numbers, unless that is a word.
Text SeparatorOf(const std::vector<Piece>& pieces, const Text& otherwise) {
  // The bounds leave out text before the first field and after the last.
  for (size_t i = 1; i + 1 < pieces.size(); ++i) {
    const Text& text = pieces[i].text;
    // In "tt h:mm" the blank after "tt" is passed over, and ":" is found.
    if (pieces[i].isField || pieces[i - 1].text == u"tt") continue;
    // The first text that qualifies decides. If it has a letter in it, the fallback is taken and
    // the search ends.
    return std::any_of(text.begin(), text.end(), u_isalpha) ? otherwise : text;
  }
  return otherwise;
}

// Puts in quotes what our patterns would not take as it stands.
Text Joined(const std::vector<Piece>& pieces, const DateTimeFormat& format) {
  Text pattern;
  for (const Piece& piece : pieces) {
    if (piece.isField) {
      pattern += piece.text;
      continue;
    }
    bool isQuoted = false;
    for (const char16_t c : piece.text) {
      // '/' and ':' stay bare where they are the format's own separators; elsewhere they are
      // quoted.
      const bool isSeparator = (c == u'/' && format.dateSeparator == u"/") ||
                               (c == u':' && format.timeSeparator == u":");
      const bool hasMeaning = IsLetter(c) || TextView(u"/:%\"'\\").find(c) != TextView::npos;
      // A quote is written where the need for one changes, so " de " becomes " 'de' " with its
      // blanks outside.
      if (isQuoted != (hasMeaning && !isSeparator)) pattern += u'\'';
      isQuoted = hasMeaning && !isSeparator;
      if (c == u'\'' || c == u'\\') pattern += u'\\';
      pattern += c;
    }
    // Closes the quotes before the next field, which would otherwise be taken as text.
    if (isQuoted) pattern += u'\'';
  }
  return pattern;
}

// Collects the runs of literal text between blanks and punctuation. Words do not reach across
// fields, and a word met twice is added twice.
void AddWords(const std::vector<Piece>& pieces, std::vector<Text>& words) {
  for (const Piece& piece : pieces) {
    bool isWithin = false;
    for (const char16_t c : piece.isField ? Text() : piece.text) {
      const bool isPart = !IsBlank(c) && !u_ispunct(c);
      if (isPart && !isWithin) words.emplace_back();
      if (isPart) words.back() += c;
      isWithin = isPart;
    }
  }
}

std::vector<Text> Names(const icu::UnicodeString* names, int32_t count) {
  std::vector<Text> texts;
  for (int32_t i = 0; i < count; ++i) texts.push_back(ToText(names[i]));
  return texts;
}

void TakeNames(const icu::Locale& locale, DateTimeFormat& format) {
  UErrorCode status = U_ZERO_ERROR;
  const DateFormatSymbols symbols(locale, status);
  CheckIcu(status);
  int32_t count = 0;
  const auto months = [&](auto context, auto width) {
    const auto* names = symbols.getMonths(count, context, width);
    return Names(names, count);
  };
  const auto days = [&](auto context, auto width) {
    const auto* names = symbols.getWeekdays(count, context, width);
    // ICU counts weekdays from 1 for Sunday. Without the empty entry, index 0 is Sunday, as in
    // DateTime::DayOfWeek.
    return Names(names + 1, count - 1);  // the first is empty
  };
  format.months = months(DateFormatSymbols::FORMAT, DateFormatSymbols::WIDE);
  format.monthsAlone = months(DateFormatSymbols::STANDALONE, DateFormatSymbols::WIDE);
  format.shortMonths = months(DateFormatSymbols::FORMAT, DateFormatSymbols::ABBREVIATED);
  format.shortMonthsAlone = months(DateFormatSymbols::STANDALONE, DateFormatSymbols::ABBREVIATED);
  format.days = days(DateFormatSymbols::FORMAT, DateFormatSymbols::WIDE);
  format.otherDays = days(DateFormatSymbols::STANDALONE, DateFormatSymbols::WIDE);
  format.shortDays = days(DateFormatSymbols::FORMAT, DateFormatSymbols::ABBREVIATED);
  const auto* halves = symbols.getAmPmStrings(count);
  format.halves = Names(halves, 2);
  const auto* eras = symbols.getEras(count);
  // The last era is the present one, as AD after BC.
  format.era = ToText(eras[count - 1]);
}

// Gives no pieces if there is no format or it is of another class, since the pattern then stays
// empty.
std::vector<Piece> PatternOf(std::unique_ptr<DateFormat> format) {
  icu::UnicodeString pattern;
  if (const auto* simple = dynamic_cast<icu::SimpleDateFormat*>(format.get())) {
    simple->toPattern(pattern);
  }
  return Split(pattern);
}

}  // namespace

// Takes English names and leaves patterns and separators at their initial values.
// CultureInfo::Dates uses it for the invariant culture.
DateTimeFormat::DateTimeFormat() { TakeNames(icu::Locale::getEnglish(), *this); }

DateTimeFormat::DateTimeFormat(const std::string& name) {
  icu::Locale locale(name.c_str());
  UErrorCode status = U_ZERO_ERROR;
  // DateTime counts in the Gregorian calendar, while some locales prefer another.
  locale.setKeywordValue("calendar", "gregorian", status);
  const std::unique_ptr<icu::DateTimePatternGenerator> generator(
      icu::DateTimePatternGenerator::createInstance(locale, status));
  CheckIcu(status);
  TakeNames(locale, *this);

  const auto date = [&](DateFormat::EStyle style) {
    return PatternOf(std::unique_ptr<DateFormat>(DateFormat::createDateInstance(style, locale)));
  };
  const auto time = [&](DateFormat::EStyle style) {
    return PatternOf(std::unique_ptr<DateFormat>(DateFormat::createTimeInstance(style, locale)));
  };
  const auto ofFields = [&](const char16_t* fields) {
    // A failure stays in `status`, and the check at the end of the constructor reports it.
    return Split(generator->getBestPattern(fields, status));
  };
  const auto numeric = date(DateFormat::kShort), clock = time(DateFormat::kShort);
  const auto full = date(DateFormat::kFull);
  // Field turns both of ICU's weekday letters into the same one, so the form that stands alone has
  // to be moved into `days`, where the other one was.
  if (std::ranges::any_of(full, &Piece::isAlone)) std::swap(days, otherDays);
  dateWords = {era};
  for (const auto& pieces : {numeric, date(DateFormat::kMedium), date(DateFormat::kLong), full}) {
    AddWords(pieces, dateWords);
  }
  // Both separators must be set before the first call of Joined, which reads them from this
  // object.
  dateSeparator = SeparatorOf(numeric, u"/");
  timeSeparator = SeparatorOf(clock, u":");
  shortDate = Joined(numeric, *this);
  longDate = Joined(full, *this);
  monthDay = Joined(ofFields(u"MMMMd"), *this);
  yearMonth = Joined(ofFields(u"yMMMM"), *this);
  shortTime = Joined(clock, *this);
  longTime = Joined(time(DateFormat::kMedium), *this);
  CheckIcu(status);
}

}  // namespace korvo::values
