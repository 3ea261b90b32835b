// The calendar of script dates. A time is a number of milliseconds since the beginning of 1970,
// UTC; NaN stands for an invalid date. Fields are local time in the process's zone, daylight
// saving included, unless the environment variable DISABLE_DST is "YES".
#pragma once

#include <array>
#include <string>
#include <string_view>

// From the year (a full one) to the milliseconds; months count from 0, days from 1. On the way
// to a time they may lie outside their usual range and carry over.
enum JSDateField { JSYear, JSMonth, JSDay, JSHours, JSMinutes, JSSeconds, JSMilliseconds };
using JSDateFields = std::array<double, 7>;

// Only for valid times.
JSDateFields JSLocalFields(double time);
int JSLocalWeekday(double time);  // 0 is Sunday
// NaN when a field isn't a number, or the time is beyond the last one that a date can hold.
double JSTimeFromLocalFields(const JSDateFields& fields);
// The nearest time that a date can hold: whole milliseconds; NaN beyond the last one.
double JSClipTime(double time);

// "Thu Jan 01 1970 01:00:00 GMT+0100 (+0100)"
std::string JSDateToText(double time);
// Reads what JSDateToText writes (the zone is ignored: it is local time), and "12/31/1999",
// "12-31-1999 23:59" or "12/31/1999 23:59:59". NaN for anything else.
double JSDateFromText(std::string_view text);

// The present time as strftime would write it with this pattern, English names included; "%#m"
// leaves out a leading zero.
std::string JSFormatNow(std::string_view pattern);
