// Dates and times as forms name their formats: read from what a user typed, and written anew.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// By the numbers that AFDate_Format and AFTime_Format take. Other programs know the first 14.
// clang-format off
inline constexpr std::string_view AFDatePsfNames[] = {
    "m/d", "m/d/yy", "mm/dd/yy", "mm/yy", "d-mmm", "d-mmm-yy", "dd-mmm-yy", "yy-mm-dd", "mmm-yy",
    "mmmm-yy", "mmm d, yyyy", "mmmm d, yyyy", "m/d/yy h:MM tt", "m/d/yy HH:MM",
    "mmm-yy", "mmm-yyyy", "mmmm-yy", "mmmm-yyyy", "mmm d, yyyy", "mmmm d, yyyy", "m/d/yy h:MM tt",
    "m/d/yyyy h:MM tt", "m/d/yy HH:MM", "m/d/yyyy HH:MM", "yyyy mm dd", "yyyy-mm-dd"};
// clang-format on
inline constexpr std::string_view AFTimeFormats[] = {"HH:MM", "h:MM tt", "HH:MM:ss", "h:MM:ss tt"};

inline constexpr std::string_view af_date_separators = " /-:.";

bool AFKnowsDateFormat(std::string_view format);
// Has it nothing but mm, dd, yy, yyyy and separators, so that each character has its place?
bool AFHasFixedPlaces(std::string_view format);

// Nothing for a format without a date or time, and for a value that is none. The parts of a date
// stand in the order of the format, with any separators; it may name its month in English, wherever
// that stands.
std::optional<std::string> AFDateReformat(std::string_view value, std::string_view format);
std::optional<std::string> AFTimeReformat(std::string_view value, std::string_view format);
