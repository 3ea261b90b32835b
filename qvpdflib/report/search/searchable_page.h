// The text of one page as it is searched: joined as GetPageText joins it, with a blank for each gap
// and each new line, and with the place of every character. It is taken from the drawing, so it has
// what lies in forms, fields and annotations, and the page needs no objects for it.
#pragma once

#include <string>
#include <vector>

#include "report/content/targets/glyph_place.h"
#include "report/objects/pdf_object.h"

struct qvTextMatch {
  struct Character {
    char16_t unit = 0;  // as search_text.h writes it
    qvPointF middle;
    // The innermost one that drew it, and the one that lies on the page; null in content that has
    // no objects yet.
    qvWeak<qvPDFObject> object;
    qvWeak<qvPDFObject> outer_object;
  };

  std::size_t page = 0;
  // One for each line, and for each column in it. Where everything is looked for, slanted glyphs
  // and large initials have their own, since redactions take what lies in them.
  std::vector<qvRectF> rects;
  std::vector<Character> characters;  // but for the blanks between glyphs; one at least
  bool takes_whole_glyphs = true;     // none of them says more than what is looked for
  qvRef<qvPDFFont> font;              // of the first one, at its size
  // Where it begins and ends in the order of the drawing: the run, and the character in that.
  using Position = std::pair<std::uint32_t, std::uint32_t>;
  Position first;
  Position last;
  // Where it is set again, a little to the side, to look bold or to have a shadow.
  std::vector<qvTextMatch> copies;
};

class qvSearchablePage {
 public:
  enum class Extent { Paper, Everything };

  qvSearchablePage(qvReportDoc& document, std::size_t page, Extent extent = Extent::Paper);
  ~qvSearchablePage();

  // In the order of the drawing. Text that is set twice at one place is found once.
  std::vector<qvTextMatch> Find(std::u16string_view text, bool case_sensitive) const;
  // Is it a scan, as far as one can tell, whose words nobody has recognised?
  bool IsPictureOfText() const;
  // Is it one whose words were recognised, but not all of them?
  bool HasUnreadWords(qvReportDoc& document) const;
  // What the page says at the first of them, with some words around it; empty without any.
  std::u16string Quote(std::u16string_view text, bool case_sensitive) const;
  // What begins at the end of this page and ends at the start of the next one, perhaps between
  // running heads and feet: each match is followed by its other half.
  std::vector<qvTextMatch> FindAcross(const qvSearchablePage& next, std::u16string_view text,
                                      bool case_sensitive) const;

 private:
  class Reading;

  std::size_t page_;
  std::unique_ptr<Reading> as_meant_;  // with what marked content says its glyphs stand for
  std::unique_ptr<Reading> as_shown_;  // without; null where that is the same
};
