#pragma once

#include <string>
#include <vector>

#include "common/text.h"

namespace korvo::values {

// How a culture writes dates and times. The letters of its patterns are those of FormatDateTime.
struct DateTimeFormat {
  // Of the invariant culture, as the patterns below are.
  DateTimeFormat();
  // `locale` as ICU names it.
  explicit DateTimeFormat(const std::string& locale);

  bool isReadOnly = false;

  Text shortDate = u"MM/dd/yyyy";
  Text longDate = u"dddd, dd MMMM yyyy";
  Text shortTime = u"HH:mm";
  Text longTime = u"HH:mm:ss";
  Text monthDay = u"MMMM dd";
  Text yearMonth = u"yyyy MMMM";
  Text dateSeparator = u"/";
  Text timeSeparator = u":";

  // A month beside a day often takes another form than alone.
  std::vector<Text> months, monthsAlone;
  std::vector<Text> shortMonths, shortMonthsAlone;
  std::vector<Text> days, shortDays;  // from Sunday on
  std::vector<Text> otherDays;        // forms that are only read: "on Monday" in Finnish
  std::vector<Text> halves;           // before and after noon
  Text era;
  std::vector<Text> dateWords;  // that stand between the parts of a date, like "de"
};

}  // namespace korvo::values
