// Opens a sound PDF file for tests of the layer below the document: the newest cross-reference
// section and those before it.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "pdf/syntax/objects/class_table.h"
#include "pdf/syntax/objects/owner.h"
#include "pdf/syntax/reading/source.h"

// Keeps what reading reports.
class TestOwner : public IqvPDFOwner {
 public:
  TestOwner() : IqvPDFOwner(Classes()) {}
  void OnParseError(const qvPDFParseError& error) override {
    errors.push_back(std::to_string(error.code) + ' ' + std::string(error.message));
  }
  void SetParseErrorFlags(std::uint32_t flags) override { warnings |= flags; }

  static qvPDFClassTable& Classes() {
    static qvPDFClassTable classes;
    return classes;
  }

  std::vector<std::string> errors;
  std::uint32_t warnings = 0;
};

struct TestPDF {
  void OpenFile(const std::filesystem::path& path);
  // A file with these objects, numbered from 1 on.
  void OpenObjects(const std::vector<std::string>& objects);
  void Open(std::shared_ptr<qvIOBasic> stream);

  TestOwner owner;
  std::unique_ptr<qvPDFSource> source;
  qvDictionary trailer;
  bool is_open = false;
};
