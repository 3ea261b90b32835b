// Small documents to print, and what other programs find on the sheets.
#pragma once

#include "tests/managed/host.h"

// Page N says "pN" in 20 points of Courier, whose baseline begins at (72, 720). Each has the keys
// that are given for it, and is 595 by 842 points unless they begin with a MediaBox.
std::string MakePdfToPrint(const std::vector<std::string>& page_keys, const std::string& info = {});
IqvDocument OpenToPrint(const std::vector<std::string>& page_keys, const std::string& info = {});

// "595x842 p1@72,122*100 | ...": for each sheet its size and its words, with the point at which
// they begin and their size in percent.
std::string DescribeSheets(const std::filesystem::path& file);
// Only the words: "p1 p2|p3||p1".
std::string WordsOnSheets(const std::filesystem::path& file);

// What Print makes of the document.
SavedFile PrintToFile(IqvDocument& document);
