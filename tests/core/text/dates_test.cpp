/*
 * Writes moments as PDF and ISO dates and reads PDF dates back, with 0 standing for no date in
 * both directions.
 */
#include "core/text/dates.h"

#include <gtest/gtest.h>

#include "tests/support/zone.h"

namespace {

TEST(Dates, TheZoneIsThatOfTheDate) {
  // A fixed rule with summer time: the offset must follow the date being written, not the day the
  // test runs. March 2 gets one hour, July 2 gets two.
  const ZoneScope zone("CET-1CEST,M3.5.0,M10.5.0/3");
  const struct {
    std::int64_t moment;
    const char* pdf;
    const char* iso;
  } rows[] = {{1614686709, "D:20210302130509+01'00'", "2021-03-02T13:05:09+01:00"},
              {1625223909, "D:20210702130509+02'00'", "2021-07-02T13:05:09+02:00"},
              {1, "D:19700101010000+01'00'", "1970-01-01T01:00:00+01:00"},  // as for 0 seconds
              {0, "", ""}};
  for (const auto& row : rows) {
    EXPECT_EQ(qvFormatPDFDate(row.moment), row.pdf);
    EXPECT_EQ(qvFormatPDFDate(row.moment, DateStyle::ISO), row.iso);
    // The start of 1970 itself is read as 1, because 0 is taken.
    EXPECT_EQ(qvParsePDFDate(row.pdf), row.moment);
  }
}

TEST(Dates, TextsOfAllKindsAreRead) {
  // A text without a zone gives the same moment as one ending in Z, and offsets are read with or
  // without apostrophes. A year alone or a missing D: gives 0.
  const struct {
    const char* text;
    std::int64_t moment;
  } rows[] = {{"D:20210302130509", 1614690309},
              {"D:20210302130509Z", 1614690309},
              {"D:20210302130509-05'30'", 1614710109},
              {"D:20210302130509+00'30'", 1614690309},
              {"D:20210302130509+0100", 1614686709},
              {"D:2021", 0},
              {"20210302130509", 0},
              {"", 0}};
  for (const auto& row : rows)
    EXPECT_EQ(qvParsePDFDate(row.text), row.moment) << row.text;
}

}  // namespace
