// The words of a document whose lines are being joined: they tell which hyphens are only there for
// the lines. Pages that nobody has joined are read when a hyphen asks for a word that none of the
// others has.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "core/text/known_words.h"

class qvReportDoc;

class qvDocumentWords {
 public:
  explicit qvDocumentWords(qvReportDoc& document) : document_(document) {}

  // Before its paragraphs are built. Its lines are parted by line feeds.
  void BeginPage(std::size_t page, std::u16string_view text);
  // Of that page; see qvKnownWords.
  bool IsSoftHyphen(std::u16string_view line, std::u16string_view next_line, bool is_ragged);

 private:
  bool ReadPageNearby();

  qvReportDoc& document_;
  qvKnownWords known_;
  std::size_t page_ = 0;
  std::vector<bool> is_read_;
};
