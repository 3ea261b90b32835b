// What is shown, so far as somebody could say it in words, as a number: the letters of texts
// without blanks and hyphens, one after the other, and each picture like a letter. So the lines of
// a paragraph show the same when they have become one text.
#pragma once

#include <cstdint>

class qvPDFObject;

class qvShownContent {
 public:
  qvShownContent() = default;
  explicit qvShownContent(const qvPDFObject& object);

  void Append(const qvShownContent& next);
  bool IsEmpty() const { return count_ == 0; }
  bool operator==(const qvShownContent&) const = default;

 private:
  void Append(std::uint64_t letter);

  std::uint64_t hash_ = 0;
  std::uint32_t count_ = 0;
};
