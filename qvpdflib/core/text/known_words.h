// The words of a document, as far as it was read. They tell what the hyphen at a line's end is:
// part of the word ("long-term"), or only a sign that it goes on ("docu-ment").
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

class qvKnownWords {
 public:
  // Its lines are parted by line feeds. A word that goes on in the next line isn't known by that.
  void Read(std::u16string_view text);
  // Whether the hyphen that ends the line is to go when the text is written without a break. Where
  // the document doesn't have the word elsewhere, it may have its halves. But ragged lines mostly
  // end in words that have a hyphen of their own: there, the document must have the word without.
  bool IsSoftHyphen(std::u16string_view line, std::u16string_view next_line, bool is_ragged) const;

 private:
  int Count(std::u16string_view word) const;
  // How much more often the halves stand there as one word than with a hyphen.
  int CompareJoined(const std::u16string& before, const std::u16string& after) const;

  std::unordered_map<std::uint64_t, int> counts_;  // by the hash of the word in small letters
};

// Whether a line ends in the midst of what has no blanks: "pages 306-", "https://", so that the
// next one goes on without one.
bool qvEndsWithinWord(std::u16string_view line, std::u16string_view next_line);
