/*
 * Reduces the machine's time zone to one base offset, two names and at most one daylight period a
 * year, and converts times between UTC and the local clock with them. Current builds the shared
 * zone on first use, and after Forget the next call builds another. Periods are searched for when
 * a year is first asked for and then kept. Both directions of conversion test a time against the
 * period through Place, each on its own clock.
 */
#include "values/time_zone.h"

#include <unicode/locid.h>
#include <unicode/timezone.h>

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "common/errors.h"
#include "values/culture.h"
#include "values/icu_text.h"
#include "values/local_time.h"

namespace korvo::values {
namespace {

struct Shared {
  std::mutex lock;
  std::shared_ptr<LocalTimeZone> zone;
};
Shared& TheShared() {
  static auto* shared = new Shared;  // threads may outlive the end of main
  return *shared;
}

// Where a moment lies in a period; all on one clock.
struct Place {
  // A start behind the end means a period around the new year, so the test becomes "after the
  // start or before the end". The repeated stretch lies where the clock goes back: in the last
  // `delta` of the period if daylight time is ahead, in its first if `delta` is negative.
  Place(int64_t ticks, int64_t start, int64_t end, int64_t delta) {
    isDaylight = start <= end ? ticks >= start && ticks < end : ticks >= start || ticks < end;
    const int64_t repeated = delta > 0 ? end - delta : start;
    isRepeated = isDaylight && ticks >= repeated && ticks < repeated + std::abs(delta);
  }
  bool isDaylight, isRepeated;
};

// The first second in (from, to] with the daylight flag of `to`.
int64_t ChangeBetween(int64_t from, int64_t to) {
  const bool isDaylight = OffsetAtUtc(to).isDaylight;
  while (to - from > kTicksPerSecond) {
    const int64_t middle = from + (to - from) / 2 / kTicksPerSecond * kTicksPerSecond;
    (OffsetAtUtc(middle).isDaylight == isDaylight ? to : from) = middle;
  }
  return to;
}

// The zone's name at a moment. Where ICU does not know the offset of then, it means another zone or
// has old rules, and the abbreviation of the C library has to do.
Text ZoneName(int64_t utcTicks) {
  const std::unique_ptr<icu::TimeZone> zone(icu::TimeZone::detectHostTimeZone());
  const UDate milliseconds =
      static_cast<UDate>(utcTicks - DateTime::kUnixEpoch) / kTicksPerMillisecond;
  int32_t standard = 0, saving = 0;
  UErrorCode status = U_ZERO_ERROR;
  if (zone) zone->getOffset(milliseconds, false, standard, saving, status);
  if (!zone || U_FAILURE(status) ||
      (standard + saving) * kTicksPerMillisecond != OffsetAtUtc(utcTicks).ticks) {
    return ZoneAbbreviation(utcTicks);
  }
  const Text language = CultureInfo::Current(CultureInfo::kInterface)->Name();
  // An empty culture name falls back to English.
  const icu::Locale locale(language.empty() ? "en" : ToUtf8(language).c_str());
  icu::UnicodeString name;
  return ToText(zone->getDisplayName(saving != 0, icu::TimeZone::LONG, locale, name));
}

}  // namespace

bool DaylightPeriod::Contains(const DateTime& local) const {
  if (local.kind == DateTime::kUtc) return false;
  // `start` is the clock just before the change, so `delta` is added: with a start at 02:00 and
  // one hour, daylight time begins at 03:00, and the skipped hour counts as standard time.
  const Place place(local.ticks, start.ticks + delta.ticks, end.ticks, delta.ticks);
  return place.isDaylight && (!place.isRepeated || local.kind == DateTime::kOtherLocal);
}

std::shared_ptr<LocalTimeZone> LocalTimeZone::Current() {
  Shared& shared = TheShared();
  const std::lock_guard guard(shared.lock);
  if (!shared.zone) shared.zone.reset(new LocalTimeZone);
  return shared.zone;
}

void LocalTimeZone::Forget() {
  Shared& shared = TheShared();
  const std::lock_guard guard(shared.lock);
  shared.zone = nullptr;
  // Still under the lock, so that no other thread can build a zone between the reset and the new
  // reading of the rules.
  ReadZoneAgain();
}

// Looks at one moment a week for a year ahead and keeps the first of each kind. The name of a kind
// that is not met stays empty, and without standard time the present offset is the base.
LocalTimeZone::LocalTimeZone() {
  const int64_t now = UtcNow().ticks;
  std::optional<int64_t> standard, daylight;
  for (int week = 0; week < 53; ++week) {
    const int64_t moment = now + week * 7 * kTicksPerDay;
    std::optional<int64_t>& found = OffsetAtUtc(moment).isDaylight ? daylight : standard;
    if (!found) found = moment;
  }
  baseOffset_ = OffsetAtUtc(standard.value_or(now)).ticks;
  if (standard) standardName_ = ZoneName(*standard);
  if (daylight) daylightName_ = ZoneName(*daylight);
}

std::shared_ptr<DaylightPeriod> LocalTimeZone::PeriodOf(int32_t year) {
  if (year < 1 || year > 9999) {
    throw ArgumentOutOfRangeException("ArgumentOutOfRange_Range, 1, 9999");
  }
  // Held during the search too, so two callers never search the same year at once, and both get
  // the same object.
  const std::lock_guard guard(lock_);
  auto& period = periods_[year];
  if (!period) period = std::make_shared<DaylightPeriod>(FindPeriod(year));
  return period;
}

// Walks through the year day by day and compares the offset at both ends of each day; only a day
// with a change is searched to the second.
DaylightPeriod LocalTimeZone::FindPeriod(int32_t year) const {
  const int64_t newYear = DateTime::FromParts(year, 1, 1, 0, 0, 0, 0).ticks;
  const int64_t nextYear = newYear + (DateTime::IsLeapYear(year) ? 366 : 365) * kTicksPerDay;
  std::optional<int64_t> start, end;
  int64_t delta = 0;
  ZoneOffset before = OffsetAtUtc(newYear - baseOffset_);
  const bool isDaylightFirst = before.isDaylight;
  for (int64_t day = newYear; day < nextYear; day += kTicksPerDay) {
    const int64_t utc = day - baseOffset_;
    const ZoneOffset after = OffsetAtUtc(utc + kTicksPerDay);
    // Both must change: a zone that only moves its standard offset starts no period. Of several
    // changes of one kind in a year, the first counts.
    if (after.isDaylight != before.isDaylight && after.ticks != before.ticks) {
      std::optional<int64_t>& change = after.isDaylight ? start : end;
      // Adding the offset from before the change gives what the clock shows as it happens, such as
      // 02:00 at the start and 03:00 at the end.
      if (!change) change = ChangeBetween(utc, utc + kTicksPerDay) + before.ticks;
      if (!delta) delta = (after.ticks - before.ticks) * (after.isDaylight ? 1 : -1);
    }
    before = after;
  }
  // Daylight time that lasts all year shows no change, so its delta comes from the base offset and
  // the period becomes the whole year.
  if (!start && !end && isDaylightFirst) delta = before.ticks - baseOffset_;
  if (!delta) return {};
  // What began earlier or goes on is cut at the ends of the year.
  const int64_t last = std::min(nextYear, DateTime::kMaxTicks);
  return {{start.value_or(newYear)}, {end.value_or(last)}, {delta}};
}

bool LocalTimeZone::IsDaylightSavingTime(const DateTime& time) {
  return PeriodOf(time.Year())->Contains(time);
}

TimeSpan LocalTimeZone::UtcOffset(const DateTime& time) {
  if (time.kind == DateTime::kUtc) return {};
  const auto period = PeriodOf(time.Year());
  return {baseOffset_ + (period->Contains(time) ? period->delta.ticks : 0)};
}

DateTime LocalTimeZone::ToUniversalTime(const DateTime& time) {
  if (time.kind == DateTime::kUtc) return time;
  const int64_t ticks = time.ticks - UtcOffset(time).ticks;
  return {std::clamp(ticks, int64_t{0}, DateTime::kMaxTicks), DateTime::kUtc};
}

DateTime LocalTimeZone::ToLocalTime(const DateTime& time) {
  if (time.IsLocal()) return time;
  const auto period = PeriodOf(time.Year());
  const int64_t delta = period->delta.ticks;
  // Moves both ends to UTC. The start is in standard time and the end in daylight time, so `delta`
  // comes off the end alone: with a base of one hour and a delta of one, 02:00 and 03:00 both
  // become 01:00.
  const Place place(time.ticks, period->start.ticks - baseOffset_,
                    period->end.ticks - baseOffset_ - delta, delta);
  const int64_t ticks = time.ticks + baseOffset_ + (place.isDaylight ? delta : 0);
  const int64_t held = std::clamp(ticks, int64_t{0}, DateTime::kMaxTicks);
  // The mark lets ToUniversalTime tell the first pass of a repeated hour from the second. A time
  // that was clamped is no longer that moment and gets none.
  const bool isMarked = place.isRepeated && held == ticks;
  return {held, isMarked ? DateTime::kOtherLocal : DateTime::kLocal};
}

}  // namespace korvo::values
