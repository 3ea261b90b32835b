// A text whose last traces are looked for. Capitals, blanks, and the ends of lines make no
// difference, but are told.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/text/string.h"

class qvSearchablePage;

// A text in the order of typing, as a search writes it (search_text.h).
std::u16string qvMakeSearchText(std::u16string_view text);

// What a place says, and whether it does so in the capitals that are looked for.
struct qvQuote {
  std::u16string text;
  bool has_same_capitals = false;
};

class qvWantedText {
 public:
  explicit qvWantedText(const qvString& text);

  bool IsEmpty() const { return text_.find_first_not_of(u' ') == text_.npos; }
  const std::u16string& Get() const { return text_; }

  // Nothing when the text isn't there.
  std::optional<qvQuote> FindIn(std::u16string_view text) const;
  std::optional<qvQuote> FindOn(const qvSearchablePage& page) const;
  std::optional<qvQuote> FindAcross(const qvSearchablePage& before,
                                    const qvSearchablePage& behind) const;

 private:
  std::u16string given_;  // a page turns it into its own order
  std::u16string text_;
};
