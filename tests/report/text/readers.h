// What independent readers make of the first page of a file, beside what we draw.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "report/document/report_doc.h"
#include "tests/support/readers.h"

// How dark each square of three points is in red, green and blue: coarse enough for the smoothing
// of glyphs not to count, fine enough to tell where they stand.
struct Ink {
  static Ink Of(qvReportDoc& document);
  static Ink By(Reader reader, const std::filesystem::path& file);

  // From 0 for the same to 1 for nothing in common, and for no ink at all.
  double DifferenceFrom(const Ink& other) const;

  std::vector<double> squares;
};
