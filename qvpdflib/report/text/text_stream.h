// A rich text with a place up to which it was read. Text objects pour it into their boxes, one
// after the other, each as much as it has room for.
#pragma once

#include <filesystem>

#include "fonts/rich_text/rich_text.h"

class qvTextStream {
 public:
  explicit qvTextStream(FString text) : text_(std::move(text)) {}
  // Each line of the file is tagged text of its own (tagged_text.h), in UTF-8 or else Windows-1252.
  // A file that can't be read gives an empty stream.
  explicit qvTextStream(const std::filesystem::path& file);

  // Answers how many characters there were.
  int Read(int count, FString& text);
  // Both answer the new place; -1, and nothing moves, when no character stands there.
  int Skip(int count, bool forward);
  int Seek(int position);
  void Rewind() { position_ = 0; }
  bool IsAtEnd() const { return position_ == text_.GetLength(); }

 private:
  FString text_;
  int position_ = 0;
};
