// The number that a document prints on its pages: "Page 3 of 10". One object serves all pages, and
// draws the number of the one that it is said to lie on; the document keeps it in its attribute
// "PageNumbers".
#pragma once

#include "core/vocabulary.h"
#include "report/objects/pdf_object.h"

class qvPageNumbers : public qvPDFObject {
 public:
  using Position = Varkel::Folvane::IqvPageNumbersPosition;

  explicit qvPageNumbers(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;

  bool IsShown() const;
  // Empty on pages without a number. Pages count from 0.
  std::u16string GetTextForPage(std::size_t page, std::size_t page_count) const;
  void DrawForPage(qvDC& dc, std::size_t page);

  // Stands in the marks around a number in a file, where it is part of the page's content.
  static constexpr std::string_view mark = "FolvaneNumber";

 protected:
  void DrawContent(qvDC& dc) override;

 private:
  qvString font_;
  Position position_ = Position::qvPageNumbersPositionNoPageNumbers;
  COLORREF color_ = 0;
  // The first page with a number, from 1. That is number 1; of a negative one, its real number.
  std::int32_t first_page_ = 1;
  qvString format_;
  std::int32_t horizontal_margin_ = 0;
  std::int32_t vertical_margin_ = 0;
};
