// folvane draw FILE OUT.png
#pragma once

#include "apps/folvane/arguments.h"

struct DrawOptions {
  int page = 1;
  int dots_per_inch = 72;
};

// False when an option has a value that it can't have.
bool ReadDrawOptions(const Arguments& arguments, DrawOptions& options);
// Draws a page of the first file as the second; all pages when that name has a %d. Answers the
// program's exit status.
int DrawPages(const Arguments& arguments, const DrawOptions& options);
