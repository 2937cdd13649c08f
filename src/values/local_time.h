#pragma once

#include "values/date_time.h"

// The time zone of the machine, or of TZ where that is set, with the rules of the C library: they
// follow the system's updates.
namespace korvo::values {

struct ZoneOffset {
  int64_t ticks = 0;  // from UTC, positive to the east
  bool isDaylight = false;
  bool operator==(const ZoneOffset&) const = default;
};

ZoneOffset OffsetAtUtc(int64_t utcTicks);
Text ZoneAbbreviation(int64_t utcTicks);
// Of an hour that comes twice the one without daylight saving is meant, unless the kind tells. In
// one that is skipped the offset from before it holds.
ZoneOffset OffsetAtLocal(const DateTime& local);

DateTime UtcNow();

// Unspecified times are taken for UTC here, for local ones in the other two. Results stop at the
// ends of the calendar.
DateTime ToLocalTime(const DateTime& time);
DateTime ToUniversalTime(const DateTime& time);
bool IsDaylightSavingTime(const DateTime& time);

// Windows file times count ticks since 1601. The local ones take an unspecified time for local.
DateTime FromFileTimeUtc(int64_t fileTime);
int64_t ToFileTimeUtc(const DateTime& time);
int64_t ToFileTime(const DateTime& time);

// One number for ticks and kind, in which local times stand as UTC.
int64_t ToBinary(const DateTime& time);
DateTime FromBinary(int64_t binary);

// The zone is read once and kept until this.
void ReadZoneAgain();

}  // namespace korvo::values
