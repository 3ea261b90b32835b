// Dates and times written after a pattern of letters, in English: "mmmm d, yyyy h:MM tt".
#pragma once

#include <string>
#include <string_view>

#include "platform/system/clock.h"

inline constexpr std::string_view qvMonthNames[] = {
    "January", "February", "March",     "April",   "May",      "June",
    "July",    "August",   "September", "October", "November", "December"};

// yy, yyyy; m, mm, and the month's name as mmm, mmmm; d, dd, and the weekday as ddd, dddd; H, HH
// and h, hh for 24 and 12 hours; M, MM; s, ss; t, tt for "p" and "pm". Runs of other lengths write
// nothing. All else is copied, as is a letter behind a backslash.
std::string qvWriteDate(std::string_view pattern, const qvDateTime& date);
