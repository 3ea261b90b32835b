// Small PDF files for tests, written as their objects.
#pragma once

#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

// The objects are numbered from 1 on; the first one is the catalog.
inline std::string MakePDF(const std::vector<std::string>& objects,
                           std::string_view trailer_keys = "") {
  std::string text = "%PDF-1.4\n";
  std::string rows = "0000000000 65535 f \n";
  for (std::size_t i = 0; i < objects.size(); ++i) {
    char row[32];
    std::snprintf(row, sizeof row, "%010zu 00000 n \n", text.size());
    rows += row;
    text += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  }
  const std::size_t xref = text.size();
  const std::string count = std::to_string(objects.size() + 1);
  return text + "xref\n0 " + count + "\n" + rows + "trailer\n<</Size " + count + "/Root 1 0 R" +
         std::string(trailer_keys) + ">>\nstartxref\n" + std::to_string(xref) + "\n%%EOF\n";
}

inline std::string MakeStream(std::string_view data, std::string_view keys = "") {
  return "<<" + std::string(keys) + "/Length " + std::to_string(data.size()) + ">>\nstream\n" +
         std::string(data) + "\nendstream";
}
