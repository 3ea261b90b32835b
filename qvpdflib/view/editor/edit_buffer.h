// A text while it is edited, with its caret and its selection. Positions lie between units; none
// parts a character of two units, or the two units of a line end.
#pragma once

#include <algorithm>

#include "report/text/object/kept_places.h"

class qvEditBuffer {
 public:
  struct Range {
    int start = 0;
    int end = 0;
    bool IsEmpty() const { return start == end; }
  };

  // What is typed into an empty text gets that format, until the text has had another one.
  qvEditBuffer(FString text, const TextFormat& format);

  const FString& GetText() const { return text_; }
  int GetLength() const { return text_.GetLength(); }
  // In the text with which it began.
  const qvTextOrigins& GetOrigins() const { return origins_; }

  // ---- Caret and selection, which reaches from the anchor to the caret ----
  int GetCaret() const { return caret_; }
  Range GetSelection() const { return {std::min(anchor_, caret_), std::max(anchor_, caret_)}; }
  enum class Selecting { No, Yes };
  void MoveCaret(int position, Selecting selecting);
  void SelectTo(int anchor) { anchor_ = Whole(anchor), ++changes_; }  // the caret stays

  // ---- Positions ----
  int Before(int position) const { return Whole(position - 1); }
  int Behind(int position) const;
  int WordBefore(int position) const;
  int WordBehind(int position) const;
  // Around the unit there, without the signs that only stand beside it; empty on a blank.
  Range WordAt(int position) const;

  // ---- Changes ----
  // The new text in the format that is in force at the beginning of the range.
  FString InPresentFormat(const qvString& text, Range range) const;
  // Any numbers will do for the range. The caret stands behind the new text then.
  void Replace(Range range, const FString& text);
  bool HasStyle(TextAttribute style) const;  // all of the selection, or the text at the caret
  void SetStyle(TextAttribute style, Range range, bool on);
  // How often the text, the caret or the selection has changed.
  int CountChanges() const { return changes_; }

 private:
  int Whole(int position) const;  // the one at or before it
  bool IsInWord(int index) const { return text_.GetAt(index) > u' '; }

  FString text_;
  qvTextOrigins origins_;
  TextFormat format_;
  int caret_ = 0;
  int anchor_ = 0;
  int changes_ = 0;
};
