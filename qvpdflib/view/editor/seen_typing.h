// How somebody types into a line that was read from a page. Such a line has Hebrew and Arabic as
// they are seen, from the left: the next letter often goes before the last one, and a number behind
// it. So what was typed since the caret was placed is kept as it is read, and set anew at each key.
// Lines without such letters are typed into as ever.
#pragma once

#include <optional>

#include "view/editor/edit_buffer.h"

class qvSeenTyping {
 public:
  using Range = qvEditBuffer::Range;

  explicit qvSeenTyping(bool names_brackets_as_typed)
      : names_brackets_as_typed_(names_brackets_as_typed) {}

  // The text is as it is read, in one format.
  void Replace(qvEditBuffer& buffer, Range range, const FString& text);
  // Takes a letter that is read before the caret, or behind it. False where there is none.
  enum class Side { Before, Behind };
  bool Erase(qvEditBuffer& buffer, Side side);
  // The letter that is read behind the caret; empty where there is none.
  static Range FindNext(const qvEditBuffer& buffer);
  // Where the first line begins, or the last one ends.
  static int FindEnd(const qvEditBuffer& buffer, Side side);
  // The caret has gone there.
  void StartAtEnd(const qvEditBuffer& buffer, Side side);

 private:
  // The line around the caret without what was typed. Its places are counted in the order in which
  // it is read, its units as they stand from the left.
  struct Line {
    int start = 0;  // in the text
    std::u16string seen;
    std::u16string read = {};
    std::vector<std::size_t> units = {};  // at each place
    bool is_from_right = false;
  };
  struct Unit {
    int at;  // before that unit of the line
    char16_t character;
    bool is_last;  // of what was typed
  };
  using Units = std::vector<Unit>;

  bool Goes(const qvEditBuffer& buffer) const;
  void Begin(const qvEditBuffer& buffer, std::optional<std::size_t> place = {});
  void ReadLine();
  std::u16string WithOwnBrackets(std::u16string text) const;
  std::optional<Units> FindUnits(std::size_t place, std::u16string_view typed) const;
  Units SetApart(std::u16string_view typed) const;
  Units SetTyped(std::u16string_view typed) const;
  std::optional<std::size_t> FindPlace(char16_t typed) const;
  std::optional<std::size_t> FindPlaceBeside(Side side) const;
  Range FindLetter(Side side) const;
  void Write(qvEditBuffer& buffer);

  bool names_brackets_as_typed_;        // qvEditableText::NamesBracketsAsTyped
  std::optional<qvEditBuffer> before_;  // what was typed
  bool was_from_right_ = false;         // before a selection went
  Line line_;
  int caret_ = 0;  // in the line, as it stands from the left
  std::optional<std::size_t>
      place_;  // of the caret; unknown in the midst of a word from the other side
  std::u16string typed_;
  TextFormat format_;
  int change_ = 0;  // of the buffer, after which nobody else has done anything
};
