// The text of an object as the editor and Replace get it, with all that it takes to lay it out as
// the object would.
#pragma once

#include "report/text/object/kept_places.h"

struct qvEditableText {
  FString text;
  qvTextFont font;
  qvTextLayout layout;  // its box is where the text is edited
  COLORREF color = 0;   // of the first character of an empty text
  COLORREF background = qvNoColor;
  bool is_rich = true;          // parts of it may be bold, italic or underlined
  bool grows = false;           // the box follows the text
  bool fits_font = false;       // the text gets smaller until it fits
  bool keeps_places = false;    // a line from a page's content (kept_places.h)
  std::int32_t max_length = 0;  // characters; 0 = any number
  // Its letters say from which side it is read, also while they change.
  bool follows_letters = false;
  void FollowLetters();

  // Pages have Hebrew and Arabic from the left, and so has a text that was read from one.
  bool IsAsSeen() const { return !layout.right_to_left && !layout.orders_words; }
  // What somebody types or wants to put in, as this text has it; and a part of it as it is read.
  std::u16string ToOwnOrder(std::u16string typed) const;
  std::u16string ToReadingOrder(std::u16string own) const;

  // As its font does (text_parts.h).
  bool NamesBracketsAsTyped() const;

  // For a text that is to take the place of this one.
  void KeepPlaces(FString& changed, const qvTextOrigins* origins = nullptr) const;
};

// A text that is read from the left, with its Hebrew and Arabic words as they are seen.
FString qvTurnWords(const FString& typed);
