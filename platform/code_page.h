// 8-bit text in the code pages that documents name by number: those with one byte for a character,
// and the Asian ones with two. One thread at a time uses an object.
#pragma once

#include <memory>
#include <string>
#include <string_view>

class qvCodePage {
 public:
  // A number that the machine doesn't know stands for Windows-1252.
  explicit qvCodePage(int number);

  // Bytes that mean nothing there turn into U+FFFD.
  std::u16string ToWide(std::string_view bytes) const;

 private:
  std::shared_ptr<void> converter_;  // null for Windows-1252
};
