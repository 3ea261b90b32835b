// Runs a program, and keeps all that its client is given.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "psinterpreter/execution/instance.h"
#include "psinterpreter/output/records.h"

// The constructor runs the whole program, so a finished Job can be read at once and its fields no
// longer change.
struct Job : psClient {
  explicit Job(std::string_view program, const psSettings& settings = {},
               psMode mode = psMode::Document) {
    psInstance instance;
    instance.client = this;
    instance.settings = settings;
    instance.mode = mode;
    if (psiCreate(instance) == 0) {
      psiAddInput(instance,
                  {reinterpret_cast<const std::uint8_t*>(program.data()), program.size()});
      psiRun(instance);
      psiDestroy(instance);
    }
    // This is read even if psiCreate failed, so a failed start shows up in Outcome() as well.
    failure = instance.failure.value_or(psFailure());
  }

  void OnOutputRecord(const psOutputRecord& record) override { records.push_back(record); }
  void OnPage(const psPageRecord& page, const psDSCInfo& comments) override {
    pages.push_back(page);
    // Each page overwrites the comments, so info ends up with those of the last page.
    info = comments;
  }
  void OnCatalogText(std::string_view text) override { catalog_texts.emplace_back(text); }
  void OnStandardOutput(std::string_view text) override { printed += text; }

  // What was printed, with blanks for line ends; then "!" and the error, if there was one.
  std::string Outcome() const {
    std::string text = printed + (failure.name.empty() ? "" : "!" + failure.name);
    for (char& character : text)
      character = character == '\n' ? ' ' : character;
    // If nothing but blanks is left, find_last_not_of gives npos, and npos + 1 wraps to 0, which
    // yields an empty text.
    return text.substr(0, text.find_last_not_of(' ') + 1);
  }
  template <class Record>
  const Record& At(std::size_t index) const {
    // A wrong index or a record of another type throws, which fails the test.
    return std::get<Record>(records.at(index));
  }

  std::string printed;
  psFailure failure;  // without a name: none
  std::vector<psOutputRecord> records;
  std::vector<psPageRecord> pages;
  psDSCInfo info;
  std::vector<std::string> catalog_texts;
};

// Both are views, so the text must outlive the case; literals do.
struct ProgramCase {
  std::string_view program;
  std::string_view outcome;
};
