// The fonts of a file by their numbers: which face shows each, and what its bytes mean.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "export/flow/rtf_import/reading/word_table.h"
#include "platform/code_page.h"

namespace rtf_import {

class FontTable {
 public:
  // The faces that are asked for join the list.
  explicit FontTable(std::vector<std::u16string>& faces) : faces_(faces) {}

  // Of fonts that have none of their own.
  void SetCodePage(int number) { code_page_ = number; }

  // ---- Inside of the table ----
  void TakeWord(std::string_view word, Number number);
  void TakeName(std::u16string_view part);
  std::u16string DecodeName(std::string_view bytes);

  // ---- For the text ----
  bool Has(std::int32_t font) const { return fonts_.contains(font); }
  // The first of the list for a number that the table doesn't have.
  std::size_t GetFace(std::int32_t font);
  std::u16string Decode(std::int32_t font, std::string_view bytes);
  // Fonts of signs number theirs from U+F000, or some writers as bytes do.
  std::u16string Decode(std::int32_t font, char16_t character);

 private:
  struct Font {
    std::u16string name;
    bool is_named = false;
    int code_page = 0;
    std::optional<std::size_t> face;
  };

  const qvCodePage& GetCodePage(const Font* font);
  const Font* Find(std::int32_t font) const;

  std::vector<std::u16string>& faces_;
  std::map<std::int32_t, Font> fonts_;
  Font* entry_ = nullptr;
  int code_page_ = 1252;
  std::map<int, qvCodePage> code_pages_;
};

}  // namespace rtf_import
