#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "values/date_time.h"

namespace korvo::values {

// Daylight saving time of one year: where the clock stands when it begins and ends, and by how much
// it is moved. It lies around the new year where the end comes first.
struct DaylightPeriod {
  DateTime start, end;
  TimeSpan delta;

  // Times in UTC never are. Of a repeated hour, only the times that are marked so.
  bool Contains(const DateTime& local) const;
};

// The time zone of the machine as it was when somebody first asked for it, with one period of
// daylight saving time a year and one offset for all years: simpler than local_time.h.
class LocalTimeZone {
 public:
  static std::shared_ptr<LocalTimeZone> Current();
  static void Forget();  // what callers hold stays as it is

  Text StandardName() const { return standardName_; }
  Text DaylightName() const { return daylightName_; }
  std::shared_ptr<DaylightPeriod> PeriodOf(int32_t year);
  TimeSpan UtcOffset(const DateTime& time);
  bool IsDaylightSavingTime(const DateTime& time);
  DateTime ToUniversalTime(const DateTime& time);
  DateTime ToLocalTime(const DateTime& time);

 private:
  LocalTimeZone();
  DaylightPeriod FindPeriod(int32_t year) const;

  int64_t baseOffset_ = 0;
  Text standardName_, daylightName_;
  std::mutex lock_;
  std::map<int32_t, std::shared_ptr<DaylightPeriod>> periods_;
};

}  // namespace korvo::values
