// The words of a document, as far as it was read. They tell what the hyphen at a line's end is:
// part of the word ("long-term"), or only a sign that it goes on ("docu-ment").
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

class qvKnownWords {
 public:
  // Its lines are parted by line feeds. A word that goes on in the next line isn't known by that.
  void Read(std::u16string_view text);
  // Does a word go on there that was met nowhere else, neither with the hyphen nor without it?
  bool IsNewWord(std::u16string_view line, std::u16string_view next_line) const;
  // Whether the hyphen that ends the line is to go when the text is written without a break. Where
  // the document doesn't have the word elsewhere, it may have its halves. But ragged lines mostly
  // end in words that have a hyphen of their own: there, the document must have the word without,
  // or have parted others, too.
  bool IsSoftHyphen(std::u16string_view line, std::u16string_view next_line, bool is_ragged) const;

 private:
  struct Places {
    int all = 0;
    int for_certain = 0;  // as a word; what begins a line may be the rest of one
  };
  void NoteParted(std::u16string_view word);
  Places Find(std::uint64_t hash) const;
  bool IsWord(std::u16string_view half) const;
  // How much more often the halves stand there as one word than with a hyphen.
  int CompareJoined(const std::u16string& before, const std::u16string& after) const;

  // Do the lines read so far end in parts of words more often than in hyphens that belong there?
  bool PartsWords() const;

  std::unordered_map<std::uint64_t, Places> places_;  // by the hash of the word in small letters
  // Words that went on in the next line, as they would be without their hyphen and with it.
  std::vector<std::pair<std::uint64_t, std::uint64_t>> parted_;
};

// Whether a line ends in the midst of what has no blanks: "pages 306-", "https://", so that the
// next one goes on without one.
bool qvEndsWithinWord(std::u16string_view line, std::u16string_view next_line);
