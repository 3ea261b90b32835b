// What a field shows where its writer left no result. Word processors leave none to signs, boxes,
// chosen items and prompts: they draw them from the code.
#pragma once

#include <string>
#include <vector>

#include "export/flow/rtf_import/reading/word_table.h"

namespace rtf_import {

class FieldCode {
 public:
  void TakeText(std::u16string_view part) { code_ += part; }
  // About the field of a form; false for one that says nothing about its value.
  bool TakeWord(std::string_view word, Number number);
  void TakeItemText(std::u16string_view part) { items_.back() += part; }

  bool IsPageNumber() const;
  // Empty for all codes that stand for something else.
  std::u16string GetShownText() const;

 private:
  // The number that stands for "as at first".
  static constexpr std::int32_t first_choice = 25;

  std::size_t GetChoice() const {
    return static_cast<std::size_t>(choice_ == first_choice ? preset_ : choice_);
  }

  std::u16string code_;
  std::int32_t choice_ = first_choice;  // of a list; 1 for a box that is ticked
  std::int32_t preset_ = 0;
  std::vector<std::u16string> items_;
};

}  // namespace rtf_import
