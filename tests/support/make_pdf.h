// Small PDF files for tests and benchmarks, written as their objects. Number 1 is the catalog.
#pragma once

#include <cstdio>
#include <map>
#include <string>
#include <string_view>
#include <vector>

using NumberedObjects = std::map<std::size_t, std::string>;

// Numbers that are left out are free.
inline std::string MakeNumberedPDF(const NumberedObjects& objects,
                                   std::string_view trailer_keys = "") {
  const std::size_t count = objects.empty() ? 1 : objects.rbegin()->first + 1;
  std::string text = "%PDF-1.4\n";
  std::string rows;
  for (std::size_t number = 0; number < count; ++number) {
    const auto object = objects.find(number);
    if (object == objects.end()) {
      rows += "0000000000 65535 f \n";
      continue;
    }
    char row[32];
    std::snprintf(row, sizeof row, "%010zu 00000 n \n", text.size());
    rows += row;
    text += std::to_string(number) + " 0 obj\n" + object->second + "\nendobj\n";
  }
  const std::string size = std::to_string(count);
  return text + "xref\n0 " + size + "\n" + rows + "trailer\n<</Size " + size + "/Root 1 0 R" +
         std::string(trailer_keys) + ">>\nstartxref\n" + std::to_string(text.size()) + "\n%%EOF\n";
}

// The objects are numbered from 1 on.
inline std::string MakePDF(const std::vector<std::string>& objects,
                           std::string_view trailer_keys = "") {
  NumberedObjects numbered;
  for (const std::string& object : objects)
    numbered.emplace(numbered.size() + 1, object);
  return MakeNumberedPDF(numbered, trailer_keys);
}

inline std::string MakeStream(std::string_view data, std::string_view keys = "") {
  return "<<" + std::string(keys) + "/Length " + std::to_string(data.size()) + ">>\nstream\n" +
         std::string(data) + "\nendstream";
}

// With a blank behind it, for lists.
inline std::string MakeReference(std::size_t number) {
  return std::to_string(number) + " 0 R ";
}

// Pages that all show one content, and inherit these keys: a MediaBox and Resources.
inline std::string MakeEqualPages(std::string_view content, std::string_view keys,
                                  std::size_t count = 1) {
  std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "", MakeStream(content)};
  std::string kids;
  for (std::size_t i = 0; i < count; ++i) {
    objects.push_back("<</Type/Page/Parent 2 0 R/Contents 3 0 R>>");
    kids += MakeReference(objects.size());
  }
  objects[1] = "<</Type/Pages" + std::string(keys) + "/Kids[" + kids + "]/Count " +
               std::to_string(count) + ">>";
  return MakePDF(objects);
}
