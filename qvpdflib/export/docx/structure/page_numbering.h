// Which words of the running heads and feet are the numbers of their pages. They become fields, so
// they stay right when somebody types a page more. Only numbers that count on with the pages are
// some: a year or a section in the same place says the same on the next page.
#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <string>
#include <vector>

class zwDocxPageLayout;
class zwDocxParagraph;
class zwDocxTextWriter;
class zwDocxWriter;

enum class DocxNumberFormat : std::uint8_t { Decimal, LowerRoman, UpperRoman };

// What a run shows that a reader computes.
enum class DocxPageField : std::uint8_t { None, Number, Count };

struct DocxPageNumber {
  int value = 0;  // 0 is none
  DocxNumberFormat format = DocxNumberFormat::Decimal;

  bool operator==(const DocxPageNumber&) const = default;
};

// How readers count a page, whether it shows that or not.
struct DocxPageCount {
  DocxPageNumber number;
  int start = 0;  // where it doesn't count on from the page before it, its number

  void WriteProperties(zwDocxWriter& out, bool starts_page) const;
};

class zwDocxPageNumbering {
 public:
  // The next pages of the document, all of those together that are known. Sets their counts, and
  // makes fields of the numbers in their zones and margins.
  void Follow(std::span<zwDocxPageLayout* const> pages);

  // It holds the number of its page, and little else.
  static bool IsNumber(const zwDocxParagraph& paragraph);

 private:
  // A word that may be the number of its page.
  struct Word {
    DocxPageNumber number;
    std::u16string text;  // of its whole paragraph
    std::size_t start = 0;
    std::size_t length = 0;
    int baseline = 0;
    std::optional<std::size_t> total_start = {};  // of the count of all pages, where that follows
    bool is_label = false;                        // the paragraph says nothing else
    bool is_at_edge = false;                      // of a text in the margin

    bool IsSameText(const Word& other) const { return start == other.start && text == other.text; }
    bool IsSameApartFromNumber(const Word& other) const;
  };
  struct PageWords {
    int page_index = 0;
    std::vector<Word> words = {};
  };
  static std::vector<Word> ReadWords(const zwDocxParagraph& paragraph);
  static PageWords Collect(const zwDocxPageLayout& page);
  bool StandsOnNeighbours(const Word& word, int page_index) const;
  int CountSupport(const Word& word, int page_index) const;
  DocxPageNumber ChooseNumber(const PageWords& page) const;
  void MakeFields(zwDocxPageLayout& page);
  static void MakeField(zwDocxParagraph& paragraph, const Word& word);

  std::deque<PageWords> known_;  // of the last pages, and of those that are followed
  DocxPageCount last_;
  bool has_numbers_ = false;
  int last_baseline_ = 0;
};
