"""Prints where the offset or the daylight flag of zones changes from 2000 to 2037: the zone, the
half-hour, counted from 1970 in UTC, the offset in seconds and the flag from there on; last the end."""
import datetime
import sys
import zoneinfo

DAY = 48


def half_hours_until(year):
    start = datetime.datetime(year, 1, 1, tzinfo=datetime.timezone.utc)
    return int(start.timestamp()) // 1800


def state(zone, half_hour):
    time = datetime.datetime.fromtimestamp(half_hour * 1800, zone)
    return int(time.utcoffset().total_seconds()), int(bool(time.dst()))


for name in sys.argv[1:]:
    zone = zoneinfo.ZoneInfo(name)
    half_hour, end = half_hours_until(2000), half_hours_until(2038)
    known = None
    while half_hour < end:
        if state(zone, half_hour) != known:
            known = state(zone, half_hour)
            print(name, half_hour, *known)
        half_hour += DAY if state(zone, half_hour + DAY) == known else 1
    print(name, end, *known)
