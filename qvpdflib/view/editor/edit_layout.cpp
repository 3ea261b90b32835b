/*
 * Lays out the text of an editor once and answers from that where the caret stands and which
 * position a point means. The constructor copies text and box, and LayOut may then make the font
 * smaller or the box larger before the caret places are read from the result. The lookups only
 * read these stored places, so an object holds for one state of the text. LayOut writes `text_`,
 * `area_` and `fitted_size_` while `laid_out_` is being initialized, so those three must stay
 * declared before it.
 */
#include "view/editor/edit_layout.h"

#include <cmath>

qvEditLayout::qvEditLayout(const qvEditableText& form, const qvEditBuffer& buffer, bool is_modified)
    : text_(buffer.GetText()),
      area_(form.layout.box),
      laid_out_(LayOut(form, buffer.GetOrigins(), is_modified)),
      carets_(laid_out_.GetCaretPositions()),
      places_(laid_out_.GetCaretPlaces()) {
  if (!text_.IsEmpty()) return;
  // The caret stands where the first character will.
  carets_[0] =
      qvFormatText(qvString::FromWide(u" "), 0, form.font, form.layout).GetCharPositions()[0];
}

qvFormatText qvEditLayout::LayOut(const qvEditableText& form, const qvTextOrigins& origins,
                                  bool is_modified) {
  if (is_modified) form.KeepPlaces(text_, &origins);
  qvFormatText laid_out(text_, form.font, form.layout);
  if (is_modified && form.fits_font && !text_.IsEmpty()) {
    fitted_size_ = laid_out.FitFontSize();
    // Sizes are kept in ten-thousandths of a point: 9.5 becomes 95,000.
    if (fitted_size_ > 0) text_.SetSize(static_cast<std::int32_t>(fitted_size_ * 10'000));
  }
  if (!is_modified || !form.grows) return laid_out;

  const char16_t last = text_.GetAt(text_.GetLength() - 1);
  const bool ends_line = !form.layout.single_line && (last == u'\r' || last == u'\n');
  // A break at the end opens a line that has no characters yet; the bool adds 1 for it.
  const auto lines = static_cast<float>(laid_out.GetLines().size() + ends_line);
  const float gaps = 2 * form.layout.gap;
  // Three lines with a line height of 240, a tallest height of 280 and a gap of 20 need 2 * 240 +
  // 280 + 40 = 800.
  const float height = (lines - 1) * laid_out.GetLineHeight() + laid_out.GetTallestHeight() + gaps;
  area_.bottom = std::max(area_.bottom, area_.top + height);
  if (form.layout.single_line) {
    const float width = form.layout.indentation + laid_out.GetTextWidth() + gaps + 1;
    area_.right = std::max(area_.right, area_.left + width);
  }
  // A second layout is only needed where the box has really grown.
  if (area_ == form.layout.box) return laid_out;
  qvTextLayout grown = form.layout;
  grown.box = area_;
  return qvFormatText(text_, form.font, grown);
}

qvRectF qvEditLayout::GetCaret(int position) const {
  const qvPointF top = carets_[std::min(static_cast<std::size_t>(position), carets_.size() - 1)];
  return {top.x, top.y, top.x, top.y + laid_out_.GetTallestHeight()};
}

int qvEditLayout::FindPosition(qvPointF point) const {
  // The first line that reaches below the point, or the last one.
  const auto reaches = std::ranges::partition_point(
      carets_, [&](qvPointF caret) { return caret.y + laid_out_.GetLineHeight() <= point.y; });
  // With lines at 0, 240 and 480, each 240 high, a point at 300 passes the first and stops at the
  // second, so `top` is 240. This needs carets that are sorted by height.
  const float top = (reaches == carets_.end() ? carets_.back() : *reaches).y;
  const qvFormatText::Caret* nearest = nullptr;
  for (const qvFormatText::Caret& place : places_) {
    if (place.top.y == top &&
        (!nearest || std::fabs(place.top.x - point.x) < std::fabs(nearest->top.x - point.x)))
      nearest = &place;
  }
  return nearest ? static_cast<int>(nearest->position) : 0;  // of places that are no numbers
}

std::optional<int> qvEditLayout::FindPositionInNextLine(int position, int direction) const {
  const qvRectF caret = GetCaret(position);
  // Aims at the middle of the next line: with a line height of 240, 120 above the caret's top or
  // 360 below it.
  const float lines = static_cast<float>(direction) + 0.5f;
  const int found = FindPosition({caret.left, caret.top + lines * laid_out_.GetLineHeight()});
  // Beyond the first or last line FindPosition falls back to that line itself. An unchanged top
  // therefore means that there is no next one.
  return GetCaret(found).top != caret.top ? std::optional(found) : std::nullopt;
}
