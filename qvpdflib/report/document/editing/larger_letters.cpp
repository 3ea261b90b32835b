/*
 * Measures how far the enlarged letters of a text newly reach into what stands above and below it.
 * CoveredLines works out the band of ink around the first baseline for the former and the present
 * letter size, then compares each object nearby with both bands. The text must already have its
 * new size, since only the former one is passed in. The results keep the largest overlap on either
 * side and the lowest rule reached above.
 */
#include "report/document/editing/larger_letters.h"

#include <algorithm>

#include "core/text/font_names.h"
#include "fonts/rich_text/rich_text.h"
#include "platform/units.h"
#include "report/document/editing/page_figures.h"
#include "report/document/editing/surroundings.h"
#include "report/text/layout/format_text.h"

namespace {

// Where most letters end, in em.
constexpr float height_of_letters = 0.74f;
constexpr float depth_of_letters = 0.22f;
constexpr float hardly_seen = 20;  // twips
constexpr float thickest_rule = 60;

struct Ink {
  float top;
  float bottom;
};

class CoveredLines {
 public:
  CoveredLines(const qvText& text, float former_em)
      : text_(text), box_(text.GetBoundRect().Normalized()) {
    // The cast is there because GetFormattedText isn't const; the text is only read.
    const float em =
        qvGetLargestEm(*const_cast<qvText&>(text).GetFormattedText(), text.GetTextFont());
    const auto first = static_cast<float>(text.MeasureTextHeight().y);
    is_single_ = text.GetTextLayout().single_line;
    former_ = {first - height_of_letters * former_em, first + depth_of_letters * former_em};
    now_ = {first - height_of_letters * em, first + depth_of_letters * em};
    middle_ = first - height_of_letters * former_em / 2;
  }

  void Add(const qvPDFObject& object) {
    const qvRectF rect = object.GetBoundRect().Normalized();
    // Measured against the present band, so whatever even the larger letters don't reach is left
    // out early.
    const bool is_near = rect.left < box_.right - hardly_seen &&
                         rect.right > box_.left + hardly_seen && rect.top < now_.bottom &&
                         rect.bottom > now_.top;
    if (&object == &text_ || !is_near || object.IsAnnotation()) return;
    if (const auto* const text = dynamic_cast<const qvText*>(&object)) {
      if (text->HasValidText() && text->GetTurn().IsIdentity()) Compare(GetInk(*text, rect));
    } else if (object.GetType() == qvObjectTypePicture) {
      Compare({rect.top, rect.bottom});
    } else if (object.GetPen().IsVisible() || rect.Height() <= thickest_rule) {
      AddRules(object, rect);
    }
  }

  qvCovered Get() const { return covered_; }

 private:
  // Of the cell, or of a heading above.
  void AddRules(const qvPDFObject& object, const qvRectF& rect) {
    if (!qvCanStretch(object)) return;
    std::vector<qvRectF> borders = qvGetBorders(object);
    if (borders.empty()) borders = {rect};
    for (const qvRectF& border : borders) {
      const bool is_above = border.left < box_.right - hardly_seen &&
                            border.right > box_.left + hardly_seen &&
                            border.Width() > thickest_rule;
      // A flat border counts with its lower edge, a high box with its top one.
      const float y = border.Height() <= thickest_rule ? border.bottom : border.top;
      // Takes only rules that were clear of the former letters and lie within the present ones.
      // Those touched before are no new harm.
      if (!is_above || y >= former_.top || y <= now_.top) continue;
      Compare({y, y});
      covered_.rule = std::max(covered_.rule, y);
    }
  }

  static Ink GetInk(const qvText& text, const qvRectF& rect) {
    const float em =
        qvGetLargestEm(*const_cast<qvText&>(text).GetFormattedText(), text.GetTextFont());
    const auto first = static_cast<float>(text.MeasureTextHeight().y);
    // Below a single line the letters' depth counts, since its box may be higher; several lines
    // end with their box.
    const float end =
        text.GetTextLayout().single_line ? first + depth_of_letters * em : rect.bottom;
    return {first - height_of_letters * em, end};
  }

  void Compare(const Ink& other) {
    // Only the added overlap counts. With the baseline at 1000 and an em grown from 200 to 300,
    // the top goes from 852 to 778. A line ending at 840 had a gap of 12, taken as 0, and is now
    // covered by 62; one ending at 870 was covered by 18 already, so 92 - 18 = 74 is new.
    const auto more = [](float former, float now) { return now - std::max(former, 0.0f); };
    if (other.bottom < middle_) {
      covered_.above =
          std::max(covered_.above, more(other.bottom - former_.top, other.bottom - now_.top));
    } else if (other.top > middle_ && is_single_) {
      covered_.below =
          std::max(covered_.below, more(former_.bottom - other.top, now_.bottom - other.top));
    }
  }

  const qvText& text_;
  qvRectF box_;
  Ink former_, now_;
  float middle_;  // of the first line
  bool is_single_;
  qvCovered covered_;
};

}  // namespace

float qvGetLargestEm(const FString& text, const qvTextFont& font) {
  const std::int32_t size = qvParseFontKey(font.GetKey().ToWide()).value_or(qvFontRecord()).size;
  // Without runs the font's own size counts, in ten-thousandths of a point: 120000 is 12 points,
  // or 240 twips.
  float largest = text.GetRunCount() == 0 ? qvPointsToTwips(static_cast<float>(size) / 10'000) : 0;
  for (int i = 0; i < text.GetRunCount(); ++i) {
    // The size at the start of a run stands for all of it.
    const auto first = static_cast<std::size_t>(text.GetRun(i).first);
    largest = std::max(largest, qvGetEmAt(text, first, size));
  }
  return font.own ? largest * font.own->GetApparentEm() : largest;
}

qvCovered qvFindCovered(const qvText& text, float former_em, const qvSurroundings& around) {
  CoveredLines lines(text, former_em);
  for (const qvRef<qvPDFObject>& object : around.GetObjects())
    lines.Add(*object);
  return lines.Get();
}
