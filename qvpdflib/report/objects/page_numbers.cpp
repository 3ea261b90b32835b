/*
 * Works out the text of a page number and draws it in one of six places on the page. The object's
 * own page decides which number is drawn, so DrawForPage sets it before drawing. DrawContent then
 * gets the text from GetTextForPage, and an empty one means that nothing is drawn. The values come
 * from attributes that a host can set.
 */
#include "report/objects/page_numbers.h"

#include <cstdlib>

#include "report/content/reading/page_content.h"
#include "report/document/report_doc.h"
#include "report/objects/pdf_object_rows.h"
#include "report/pages/report_page.h"
#include "report/text/layout/box_text.h"

qvPageNumbers::qvPageNumbers(qvReportDoc* document)
    : qvPDFObject(qvObjectTypePageNumbers, document) {
  qvPageNumbers::Init();
  SetPage(0);
}

const AttributeTable& qvPageNumbers::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  using This = qvPageNumbers;
  using enum AttributeType;
  constexpr std::u16string_view positions =
      u"/0qvPageNumbersPositionNoPageNumbers/1qvPageNumbersPositionTopLeft"
      u"/2qvPageNumbersPositionTopCenter/3qvPageNumbersPositionTopRight"
      u"/4qvPageNumbersPositionBottomLeft/5qvPageNumbersPositionBottomCenter"
      u"/6qvPageNumbersPositionBottomRight";
  constexpr const char16_t* format = u"Page #page";
  // Format and FormatW share one field. Only FormatW is saved, so the value isn't written twice.
  constexpr std::uint32_t older_name = AttributeIsHidden | AttributeIsNotSaved;
  // clang-format off
  static constexpr Attribute rows[] = {
      Rows::WithDefault(Rows::Name, u"PageNumbers"),
      {.Id = 1, .Category = '*', .Name = u"Font", .Type = Font, .Default = u"Courier New,10,400,0,0", .HelpString = u"Text font", .Access = qvAccessMember<&This::font_>()},
      {.Id = 2, .Category = '*', .Name = u"Position", .Type = Enum, .HelpString = u"Position of page numbers", .Values = positions, .Access = qvAccessMember<&This::position_>()},
      {.Id = 3, .Category = '*', .Name = u"Color", .Type = Color, .HelpString = u"Border color", .Access = qvAccessMember<&This::color_>()},
      {.Id = 4, .Category = '*', .Name = u"StartWithPage", .Type = Int32, .Default = 1, .HelpString = u"Start with page number", .Access = qvAccessMember<&This::first_page_>()},
      {.Id = 5, .Name = u"Format", .Type = NarrowString, .Default = format, .Options = older_name, .HelpString = u"Page number format", .Access = qvAccessMember<&This::format_>()},
      {.Id = 6, .Category = '*', .Name = u"ExtraMarginHorz", .Type = Int32, .HelpString = u"Extra margin", .Access = qvAccessMember<&This::horizontal_margin_>()},
      {.Id = 7, .Category = '*', .Name = u"ExtraMarginVert", .Type = Int32, .HelpString = u"Extra margin", .Access = qvAccessMember<&This::vertical_margin_>()},
      {.Id = 8, .Category = '*', .Name = u"FormatW", .Type = PlainString, .Default = format, .HelpString = u"Page number format", .Access = qvAccessMember<&This::format_>()},
      Rows::ObjectTypeOf(qvObjectTypePageNumbers)};
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

bool qvPageNumbers::IsShown() const {
  // Both ends are checked, as an attribute may bring a number outside of the enumeration.
  // DrawContent depends on this for its arithmetic with places.
  return position_ > Position::qvPageNumbersPositionNoPageNumbers &&
         position_ <= Position::qvPageNumbersPositionBottomRight;
}

std::u16string qvPageNumbers::GetTextForPage(std::size_t page, std::size_t page_count) const {
  const std::int64_t real_number = static_cast<std::int64_t>(page) + 1;
  // In 64 bits, so that the absolute value of the smallest 32-bit number doesn't overflow.
  const std::int64_t first = first_page_;
  if (!IsShown() || std::abs(first) > real_number) return {};
  // With 3, the fifth page gets 5 + 1 - 3 = 3, and with -3 it gets its real number 5. In both
  // cases the first two pages have none.
  const std::int64_t number = first >= 0 ? real_number + 1 - first : real_number;

  std::u16string text;
  const std::u16string format = format_.ToWide();
  std::u16string_view left = format;
  const auto take = [&](std::u16string_view word, std::int64_t value) {
    if (!left.starts_with(word)) return false;
    const std::string digits = std::to_string(value);
    text.append(digits.begin(), digits.end());
    left.remove_prefix(word.size());
    return true;
  };
  while (!left.empty()) {
    // The longer word has to be tried first, because "#page" is also the beginning of "#pages" and
    // would leave an "s" behind. "Page #page of #pages" becomes "Page 3 of 10" for index 2 of 10
    // pages. A "#" that starts neither word is copied like any other character.
    if (take(u"#pages", static_cast<std::int64_t>(page_count)) || take(u"#page", number)) continue;
    text += left.front();
    left.remove_prefix(1);
  }
  return text;
}

void qvPageNumbers::DrawForPage(qvDC& dc, std::size_t page) {
  // The page stays set after drawing, so a later Draw shows the same number again.
  SetPage(static_cast<std::int32_t>(page));
  Draw(dc);
}

void qvPageNumbers::DrawContent(qvDC& dc) {
  qvReportDoc* const document = GetDocument();
  if (!document) return;
  const auto index = static_cast<std::size_t>(GetPage());
  const qvReportPage* const page = document->GetPage(index);
  const qvString text = qvString::FromWide(GetTextForPage(index, document->GetPageCount()));
  // The text is also empty for a position that isn't shown, so below this line the position is
  // from 1 to 6.
  if (!page || text.IsEmpty()) return;

  // Without a place of its own, anywhere on what is shown of the page.
  qvTextLayout layout;
  layout.box = GetBoundRect().IsEmpty() ? qvShownAreaOf(*page->Pdf()) : GetBoundRect();
  // Three places at the top from left to right, then three at the bottom.
  const int place = static_cast<int>(position_) - 1;
  const auto across = static_cast<float>(horizontal_margin_);
  const auto down = static_cast<float>(vertical_margin_);
  layout.horizontal = qvTextLayout::Across(place % 3 + 1);
  // Margins move the edge that the text leans on inwards. Centred text has no such edge across, so
  // the horizontal margin doesn't affect it.
  if (place % 3 == 0) layout.box.left += across;
  if (place % 3 == 2) layout.box.right -= across;
  const bool at_top = place < 3;
  layout.vertical = at_top ? qvTextLayout::Down::Top : qvTextLayout::Down::Bottom;
  (at_top ? layout.box.top : layout.box.bottom) += at_top ? down : -down;
  // Marks the number as a pagination artifact, which PDF readers can tell from the real content.
  // The key from mark tells these numbers from other artifacts. Each beginning needs its end
  // below.
  dc.BeginMarkedContent("Artifact", "<</Type/Pagination/" + std::string(mark) + " true>>");
  qvDrawBoxText(dc, *document, {text, font_, u"DefaultFont", color_}, layout);
  dc.EndMarkedContent();
}
