// Compares two PDF files through the eyes of an independent program: from the catalog, the
// information dictionary and each page on, they must hold the same keys, values and encoded
// streams, whatever the numbers of their objects.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

struct PDFFile {
  std::filesystem::path path;
  std::string password = {};
};

// What differs, each with the way that leads there; empty when the files say the same. Passed
// over is what every save writes anew: the page tree, dates, Producer, Length and ProcSet.
std::vector<std::string> ComparePDF(const PDFFile& a, const PDFFile& b, std::size_t most = 10);
