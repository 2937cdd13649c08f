/*
 * Converts between UTC, the local time of the machine's zone, file times and the binary form. The
 * C library is only asked for the offset at a moment in UTC; OffsetAtLocal() finds the way back by
 * trying the offsets on both sides of a change. Where a local hour comes twice, the kind
 * kOtherLocal marks the less usual reading, so that a conversion to local time can be undone.
 */
#include "values/local_time.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <limits>

#include "common/errors.h"

namespace korvo::values {
namespace {

constexpr int64_t kFileTimeEpoch = 504'911'232'000'000'000;
constexpr int64_t kTicksMask = (int64_t{1} << 62) - 1;  // of a binary form; the kind stands above

DateTime Held(int64_t ticks, DateTime::Kind kind) {
  return {std::clamp(ticks, int64_t{0}, DateTime::kMaxTicks), kind};
}

void CheckBinary(int64_t ticks) {
  if (ticks < 0 || ticks > DateTime::kMaxTicks) {
    throw ArgumentException("Argument_DateTimeBadBinaryData");
  }
}

tm LocalCalendar(int64_t utcTicks) {
  using Ticks = std::chrono::duration<int64_t, std::ratio<1, kTicksPerSecond>>;
  const auto sinceEpoch = Ticks(utcTicks - DateTime::kUnixEpoch);
  // Rounds toward the past, also before 1970: half a second before it belongs to second -1, not 0.
  const time_t seconds = std::chrono::floor<std::chrono::seconds>(sinceEpoch).count();
  tm local{};
  localtime_r(&seconds, &local);
  return local;
}

}  // namespace

ZoneOffset OffsetAtUtc(int64_t utcTicks) {
  const tm local = LocalCalendar(utcTicks);
  // The C library gives the offset in seconds east of UTC, and a negative tm_isdst where it does
  // not know.
  return {local.tm_gmtoff * kTicksPerSecond, local.tm_isdst > 0};
}

Text ZoneAbbreviation(int64_t utcTicks) { return FromUtf8(LocalCalendar(utcTicks).tm_zone); }

ZoneOffset OffsetAtLocal(const DateTime& local) {
  // No place is further than this from UTC, and no zone changes twice within the time between.
  constexpr int64_t kFar = 16 * kTicksPerHour;
  const ZoneOffset before = OffsetAtUtc(local.ticks - kFar);
  const ZoneOffset after = OffsetAtUtc(local.ticks + kFar);
  if (before == after) return before;
  // An offset fits if the moment in UTC that it leads to really has it. With a change from +2 to
  // +1 at 01:00 UTC, 02:30 fits both: 00:30 UTC still has +2, and 01:30 UTC has +1.
  const bool fitsBefore = OffsetAtUtc(local.ticks - before.ticks) == before;
  const bool fitsAfter = OffsetAtUtc(local.ticks - after.ticks) == after;
  // In a skipped hour neither fits, and the offset from before is used.
  if (!fitsBefore || !fitsAfter) return fitsAfter ? after : before;
  const bool isUsuallyAfter = before.isDaylight || !after.isDaylight;
  // In the example +1 is the usual one, and kOtherLocal picks +2.
  return isUsuallyAfter == (local.kind != DateTime::kOtherLocal) ? after : before;
}

DateTime UtcNow() {
  timespec now{};
  clock_gettime(CLOCK_REALTIME, &now);
  return {DateTime::kUnixEpoch + now.tv_sec * kTicksPerSecond + now.tv_nsec / 100, DateTime::kUtc};
}

DateTime ToLocalTime(const DateTime& time) {
  if (time.IsLocal()) return time;
  const ZoneOffset offset = OffsetAtUtc(time.ticks);
  DateTime local = Held(time.ticks + offset.ticks, DateTime::kLocal);
  const bool isHeld = local.ticks != time.ticks + offset.ticks;
  // A plain local time would be read back with the usual offset. If that is not the one just used,
  // the kind has to say so. A time cut off at the end of the calendar is left plain.
  if (!isHeld && OffsetAtLocal(local) != offset) local.kind = DateTime::kOtherLocal;
  return local;
}

DateTime ToUniversalTime(const DateTime& time) {
  if (time.kind == DateTime::kUtc) return time;
  return Held(time.ticks - OffsetAtLocal(time).ticks, DateTime::kUtc);
}

bool IsDaylightSavingTime(const DateTime& time) {
  return time.kind != DateTime::kUtc && OffsetAtLocal(time).isDaylight;
}

DateTime FromFileTimeUtc(int64_t fileTime) {
  // Compared before adding, so that the sum cannot overflow.
  if (fileTime < 0 || fileTime > DateTime::kMaxTicks - kFileTimeEpoch) {
    throw ArgumentOutOfRangeException("ArgumentOutOfRange_FileTimeInvalid");
  }
  return {fileTime + kFileTimeEpoch, DateTime::kUtc};
}

int64_t ToFileTimeUtc(const DateTime& time) {
  const int64_t ticks = time.IsLocal() ? ToUniversalTime(time).ticks : time.ticks;
  if (ticks < kFileTimeEpoch) {
    throw ArgumentOutOfRangeException("ArgumentOutOfRange_FileTimeInvalid");
  }
  return ticks - kFileTimeEpoch;
}

int64_t ToFileTime(const DateTime& time) { return ToFileTimeUtc(ToUniversalTime(time)); }

int64_t ToBinary(const DateTime& time) {
  if (!time.IsLocal()) return time.ticks | int64_t{time.kind} << 62;
  // Not cut off at the calendar's start as in ToUniversalTime(), because FromBinary() must get the
  // same local time back.
  const int64_t utc = time.ticks - OffsetAtLocal(time).ticks;
  // The top bit marks local times. One hour before the year 1 is stored as 2^62 less an hour,
  // which FromBinary() recognizes as lying within the last day below 2^62.
  return (utc & kTicksMask) | std::numeric_limits<int64_t>::min();
}

DateTime FromBinary(int64_t binary) {
  int64_t ticks = binary & kTicksMask;
  if (binary >= 0) {
    CheckBinary(ticks);
    return {ticks, binary >> 62 ? DateTime::kUtc : DateTime::kUnspecified};
  }
  // East of Greenwich, the first hours of the year 1 lie before it in UTC.
  if (ticks > kTicksMask + 1 - kTicksPerDay) ticks -= kTicksMask + 1;
  // Only the question to the zone is kept within the calendar; the sum below uses the ticks as
  // they are.
  const ZoneOffset offset = OffsetAtUtc(std::clamp(ticks, int64_t{0}, DateTime::kMaxTicks));
  DateTime local{ticks + offset.ticks, DateTime::kLocal};
  // Under another offset than at writing, the time may fall before the calendar. A day is added,
  // which keeps the time of day.
  if (local.ticks < 0) local.ticks += kTicksPerDay;
  CheckBinary(local.ticks);
  // The binary form does not store which of two equal hours was meant; the offset at its UTC time
  // tells.
  if (OffsetAtLocal(local) != offset) local.kind = DateTime::kOtherLocal;
  return local;
}

void ReadZoneAgain() { tzset(); }

}  // namespace korvo::values
