#pragma once

#include <optional>
#include <vector>

#include "values/date_time.h"
#include "values/date_time_format.h"
#include "values/patterns.h"

namespace korvo::values {

// What a reader takes: a text without the signs that nobody sees, marks of writing direction among
// them, and with the digits of every script as 0 to 9.
Text AsSeen(TextView text);

// Reads one text once.
class DateTimeReader {
 public:
  // Leniently, blanks and zeros in front do not count, years may have two digits, and an offset
  // from UTC may follow.
  enum Manner { kExact, kLenient };
  DateTimeReader(TextView text, const DateTimeFormat& format, Manner manner)
      : text_(text), format_(format), isLenient_(manner == kLenient) {}

  // Nothing where the text is not written so, or tells of no moment.
  std::optional<DateTime> Read(const std::vector<PatternPiece>& pattern);

  // Takes a date as people write it, from the front of the text: its numbers in the order in which
  // the culture writes them or with a year of four digits first, whatever stands between; or a day
  // and a year beside the name of the month. Read() goes on behind it. `weekdayFirst` settles names
  // like "mar", which is Tuesday and March.
  bool TakeDate(bool weekdayFirst);

 private:
  using Field = std::optional<int32_t>;
  struct Number {
    int32_t value;
    size_t digits;
  };

  bool TakeMonthName();
  bool TakeTypedMonth();
  bool TakeShortenedMonth();
  bool TakeWeekday();
  bool TakeBetween();
  bool TakeDateWord();
  bool SetDate(const std::vector<Number>& numbers);
  bool TakePiece(const PatternPiece& piece);
  bool TakeLiteral(TextView literal);
  bool TakeNumber(Field& field, size_t count, int32_t last);
  bool TakeYear(size_t count);
  bool TakeFraction(const PatternPiece& piece);
  // The names of the first list stand for `first` and the numbers after it, as do the others'.
  bool TakeName(Field& field, int32_t first, const std::vector<const std::vector<Text>*>& lists);
  bool TakeHalf(size_t count);
  bool TakeOffset();
  bool TakeWord(TextView word);
  void SkipBlanks();
  std::optional<DateTime> Moment();

  TextView text_;
  const DateTimeFormat& format_;
  bool isLenient_;
  Field year_, month_, day_, weekday_, hour_, half_, minute_, second_, fraction_;
  std::optional<int64_t> offset_;
};

}  // namespace korvo::values
