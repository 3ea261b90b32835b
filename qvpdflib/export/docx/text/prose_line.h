// Lines of words as they stand on a page, before anybody knows which of them make a paragraph. The
// page owns them, and each run knows its own.
#pragma once

#include <span>

#include "export/docx/model/box.h"

class zwDocxTextWriter;

// How most lines end that go on in the next one.
enum class DocxLineEnds { Unknown, Even, Ragged };

// Places in the way in which text is read: what comes later is more, also in Hebrew and Arabic.
struct zwDocxReadingWay {
  bool is_from_right = false;

  int Start(const DocxBox& box) const { return is_from_right ? -box.right : box.left; }
  int End(const DocxBox& box) const { return is_from_right ? -box.left : box.right; }
};

// Of the word with which a line begins, which may go on in other runs. These come from the left.
int zwDocxMeasureFirstWord(std::span<zwDocxTextWriter* const> runs, zwDocxReadingWay way);

struct zwDocxProseLine {
  DocxBox box;  // without what stands beyond a wide gap
  int baseline = 0;
  float font_size = 0;
  int first_word = 0;  // the width of the word with which it begins
  bool starts_sentence = false;
  bool starts_item = false;  // of a list
  bool has_letters = false;
  bool is_read_from_right = false;
  // From which side it is filled. Some letters in Hebrew and Arabic keep to the left.
  zwDocxReadingWay way;
  int edge = 0;  // the furthest end among it and the lines that go on below it
  // A sentence goes on from it to the line below, or to it from the one above.
  bool is_wrapped = false;

  // What ends closer than this was meant to end at one place: readers round to less.
  static constexpr int same_end = 20;
  int text_start = 0;  // behind the label of an item
};
