// The characters of a longer text on which a link of a file lies. When somebody edits the text, or
// its lines break elsewhere, the link goes with them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "report/objects/pdf_object.h"
#include "report/text/layout/format_text.h"

class qvLinkedCharacters {
 public:
  // A text as it was when links on it were noted; they share it.
  class Text {
   public:
    explicit Text(const qvPDFObject& words);
    bool IsOf(const qvPDFObject& words) const { return words_ == &words; }
    // Line by line those whose middle lies in the area, with the part of it that is on them.
    struct Line {
      std::shared_ptr<const qvLinkedCharacters> characters;
      qvRectF area;
    };
    std::vector<Line> FindIn(const qvRectF& area) const;
    // Is there anything else to be read?
    bool IsMoreThan(const std::vector<Line>& lines) const;

   private:
    const qvPDFObject* words_;
    qvPointF corner_;
    qvFormatText layout_;
    std::shared_ptr<const std::u16string> text_;
  };

  qvLinkedCharacters(std::shared_ptr<const std::u16string> text, qvFormatText::Range range,
                     const qvRectF& place)
      : text_(std::move(text)), range_(range), place_(place) {}

  // In the text as it was when they were found.
  qvFormatText::Range GetRange() const { return range_; }
  // Where a link on them is, line by line; nothing while they stand in the text where they stood.
  // The link's former area is given from the corner of the text.
  std::optional<std::vector<qvRectF>> FindAreas(const qvPDFObject& words,
                                                const qvRectF& former) const;

 private:
  std::optional<qvFormatText::Range> FindRange(const std::u16string& text) const;
  bool HasMostOf(std::size_t start, std::size_t end) const;

  std::shared_ptr<const std::u16string> text_;
  qvFormatText::Range range_;
  qvRectF place_;  // from the corner of the text
};
