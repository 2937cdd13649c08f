#pragma once

#include <optional>
#include <vector>

#include "values/date_time.h"
#include "values/date_time_format.h"
#include "values/patterns.h"

namespace korvo::values {

// Reads one text by one pattern.
class DateTimeReader {
 public:
  // Leniently, blanks and zeros in front do not count, years may have two digits, and an offset
  // from UTC may follow.
  enum Manner { kExact, kLenient };
  DateTimeReader(TextView text, const DateTimeFormat& format, Manner manner)
      : text_(text), format_(format), isLenient_(manner == kLenient) {}

  // Nothing where the text is not written so, or tells of no moment.
  std::optional<DateTime> Read(const std::vector<PatternPiece>& pattern);

 private:
  using Field = std::optional<int32_t>;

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
