// What counts as the label before an item of a list or a line of a form: "1.", "(a)", "iv)", "2.3",
// a bullet. Whoever asks "does an item begin here?" asks here.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

struct qvItemLabel {
  enum class Kind : std::uint8_t {
    Bullet,
    Sign,     // one that isn't a letter: the code of a bullet in many a font
    Counted,  // "2.", "b)", "(iv)", "1.3"
    Bare,     // "12", "b" and "9a": a label only where it stands apart from its words
  };

  std::size_t GetLength() const { return before.size() + sign.size() + behind.size(); }
  bool IsBullet() const { return kind == Kind::Bullet || kind == Kind::Sign; }
  bool IsNumber() const;
  bool IsLetter() const;
  // As "b)" follows "a)"; both are counted.
  bool IsFollowedBy(const qvItemLabel& next) const;

  Kind kind;
  std::u16string_view before;  // "(", and of a number with several levels all but the last one
  std::u16string_view sign;    // what counts on, or the bullet
  std::u16string_view behind;  // ")", "." or "-"
};

// Parts of the text; nothing when it begins with a word.
std::optional<qvItemLabel> qvReadItemLabel(std::u16string_view text);

// Up to a blank, also one that doesn't break, or a tab.
std::u16string_view qvFirstWord(std::u16string_view text);
