// Dates as PDF files and ISO texts write them. A moment is in seconds since the beginning of
// 1970 (UTC); 0 stands for "no date".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// "D:20210302130509+01'00'". A text without its zone is UTC, one without all six fields from
// year to second is no date.
std::int64_t qvParsePDFDate(std::string_view text);

enum class DateStyle { PDF, ISO };
// The moment in local time, with the zone as it is on that date.
std::string qvFormatPDFDate(std::int64_t moment, DateStyle style = DateStyle::PDF);
