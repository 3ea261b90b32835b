// The commands of the program; main.cpp has their table. Each answers the exit status, or throws
// UsageError or Failure.
#pragma once

#include "apps/folvane/arguments.h"

// What the document is, as one JSON object.
int ShowInfo(const Arguments& arguments);

// A page as a PNG file; all pages when its name has a %d.
int DrawPages(const Arguments& arguments);

// The text of a page, or of all, with a form feed after each.
int ShowText(const Arguments& arguments);

// "PAGE LEFT TOP RIGHT BOTTOM" in twips for each line of each match; status 1 when
// there is none.
int ShowMatches(const Arguments& arguments);

// Saves a copy in which each match is removed and blacked out, or no file at all.
int RedactText(const Arguments& arguments);

// Enters values as a user would, and saves a copy; or no file at all when one is refused.
int FillForm(const Arguments& arguments);

int SaveCopy(const Arguments& arguments);

// Saves a copy in which the words of scanned pages can be found.
int RecognizeText(const Arguments& arguments);

int SignDocument(const Arguments& arguments);

// Through the spooler, or into a PDF file.
int PrintDocument(const Arguments& arguments);

// Into another format; export.cpp has their table.
int ExportDocument(const Arguments& arguments);
// Whether there is one for that extension.
bool CanExport(std::string_view extension);
