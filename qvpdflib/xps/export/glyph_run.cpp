/*
 * Collects glyphs, measured in em from the run's origin, and turns them into markup whose advances
 * and offsets lead each one back to its place. Add takes a glyph only if it goes on along the
 * line, and puts a blank where a gap calls for one; after false the run is as it was, and the
 * glyph needs a new run. Finish cuts the items by direction, and MakeGlyphs orders each piece,
 * works out its numbers and has NameGlyphs tie characters to glyphs.
 */
#include "xps/export/glyph_run.h"

#include <algorithm>

#include "fonts/glyph_gaps.h"
#include "platform/text.h"
#include "report/text/layout/visual_order.h"

namespace xps {
namespace {

bool ReadsBackwards(std::u16string_view text) {
  return std::ranges::any_of(text, qvIsRightToLeft);
}

bool ReadsForwards(std::u16string_view text) {
  // Digits run from the left even within right-to-left text, and so do letters with two cases.
  // Blanks and punctuation are neither, so they stay with the piece they are in.
  return std::ranges::any_of(text, [](char16_t c) {
    const bool is_digit = (c >= u'0' && c <= u'9') || (c >= 0x0660 && c <= 0x0669);
    return is_digit || ToUpper(c) != ToLower(c);
  });
}

bool IsNearlyIdentity(const qvMatrix& m) {
  constexpr double unseen = 0.002;
  return std::max({std::fabs(m.a - 1), std::fabs(m.b), std::fabs(m.c), std::fabs(m.d - 1)}) <
         unseen;
}

}  // namespace

GlyphRun::GlyphRun(const Style& style, Point2D origin)
    : style_(style),
      to_em_(qvMatrix::Translation(-origin.x, -origin.y)
                 .Then(style.em_to_units.Inverse().value_or(qvMatrix()))) {}

bool GlyphRun::Add(FontPart::Glyph glyph, std::u16string_view text, Point2D place, float advance) {
  constexpr float same_line = 0.4f;
  constexpr float most_overlap = 1;  // an accent steps back over its letter
  constexpr float widest_blank = 4;
  constexpr std::size_t longest = 1000;
  const bool is_vowel_sign = advance < 0.02f;  // which stands somewhere over its letter
  const Point2D at = to_em_.Apply(place);
  const float gap = at.x - end_;
  if (!items_.empty()) {
    const bool follows = std::fabs(at.y) < same_line && gap > -most_overlap && gap < widest_blank;
    if (!follows || items_.size() >= longest) return false;
    if (!is_vowel_sign && qvIsBlankGap(gap, 1) && !text.starts_with(u' ') &&
        !items_.back().text.ends_with(u' ')) {
      const auto blank =
          style_.color ? style_.font->UseBlank() : style_.font->UseStretched(U' ', 0.25f);
      if (!blank) return false;
      // The blank begins at the last end, and MakeGlyphs takes its advance from the place of the
      // next glyph, so it fills the gap whatever its own width is.
      items_.push_back({*blank, u" ", {end_, at.y}});
    }
  }
  items_.push_back({glyph, std::u16string(text), at});
  // A sign over a letter leaves the end where the letter put it, or the next gap would be measured
  // from the sign. The first glyph has to set it in any case.
  if (!is_vowel_sign || items_.size() == 1) end_ = at.x + advance;
  return true;
}

std::vector<std::shared_ptr<Glyphs>> GlyphRun::Finish(bool with_directions) const {
  const auto backwards = [](const Item& item) { return ReadsBackwards(item.text); };
  std::vector<std::shared_ptr<Glyphs>> runs;
  for (auto from = items_.begin(); from != items_.end();) {
    const auto first = with_directions ? std::find_if(from, items_.end(), backwards) : items_.end();
    if (first != from) runs.push_back(MakeGlyphs({from, first}, false));
    // The item at first reads backwards, so each round moves on. Blanks between backward words
    // stay with them: "ab", Hebrew, blank, Hebrew, "12" give three runs.
    from = std::find_if(first, items_.end(), [](const Item& item) {
      return ReadsForwards(item.text) && !ReadsBackwards(item.text);
    });
    if (first != from) runs.push_back(MakeGlyphs({first, from}, true));
  }
  return runs;
}

// A glyph without a text joins the cluster before it, or else the one after it.
void GlyphRun::NameGlyphs(std::span<const Item> items,
                          std::span<GlyphSpecification> entries) const {
  const auto next_text = [&](std::size_t from) {
    while (from < items.size() && items[from].text.empty())
      ++from;
    return from;
  };
  // Readers disagree on how a pair of surrogates counts, and would pick wrong glyphs after it.
  bool trusts_map = true;
  for (std::size_t i = 0; i < items.size(); ++i)
    entries[i].index = items[i].glyph.number;
  // Each cluster is described at its first glyph. For the texts "", "fi", "", "a", entry 0 gets 2
  // code units and 3 glyphs, and entry 3 gets one of each.
  for (std::size_t first = 0, speaker = next_text(0); speaker < items.size();) {
    const std::u16string& text = items[speaker].text;
    speaker = next_text(speaker + 1);
    GlyphSpecification& entry = entries[first];
    entry.code_units = static_cast<std::int32_t>(text.size());
    entry.glyphs = static_cast<std::int32_t>(speaker - first);
    trusts_map &= std::ranges::none_of(text, [](char16_t c) { return c >= 0xD800 && c < 0xE000; });
    if (entry.code_units == 1 && entry.glyphs == 1 && style_.font->Maps(text[0], *entry.index) &&
        trusts_map) {
      entry.index.reset();
    }
    first = speaker;
  }
}

// Where several glyphs show one text, the first of them from the left has it. It goes to the one
// that comes first in the markup. A letter and its vowel sign say one character each.
void GlyphRun::ReadBackwards(std::vector<Item>& items) {
  std::ranges::reverse(items);
  for (std::size_t first = 0, end = 0; first < items.size(); first = end) {
    while (end + 1 < items.size() && items[end].text.empty())
      ++end;
    // After the reversal the glyph with the text comes last in its cluster, so the text moves to
    // the first.
    std::swap(items[first].text, items[end++].text);
    std::u16string& text = items[first].text;
    if (end == first + 2 && text.size() == 2 && !qvIsRightToLeft(text[1])) {
      items[first + 1].text = text[1];
      text.pop_back();
    }
  }
}

std::shared_ptr<Glyphs> GlyphRun::MakeGlyphs(std::vector<Item> items, bool runs_backwards) const {
  if (runs_backwards) {
    ReadBackwards(items);
    for (Item& item : items)
      item.place.x += item.glyph.width;
  }
  const auto run = std::make_shared<Glyphs>();
  const qvMatrix& em = style_.em_to_units;
  // The height of an em across the baseline: a = 20 and d = -10 give 200 / 20 = 10, and the
  // doubled width is left to the shape.
  const double size =
      std::max(AsWritten(std::fabs(em.Determinant()) / std::hypot(em.a, em.b)), 0.01);
  const qvMatrix to_units = to_em_.Inverse().value_or(qvMatrix());
  const Point2D origin = to_units.Apply(items.front().place);
  run->FontRenderingEmSize = static_cast<float>(size);
  run->OriginX = static_cast<float>(AsWritten(origin.x));
  run->OriginY = static_cast<float>(AsWritten(origin.y));

  // Turning, slant, widening and mirroring happen about the origin.
  const qvMatrix from_origin = qvMatrix::Translation(-origin.x, -origin.y);
  qvMatrix shape = qvMatrix::Scale(1 / size, -1 / size).Then(em);
  if (IsNearlyIdentity(shape)) {
    shape = {};
  } else {
    // The origin as written is taken away and the exact one put back, so its rounding doesn't
    // shift the text.
    run->RenderTransform = qvMatrix::Translation(-run->OriginX, -run->OriginY)
                               .Then(shape)
                               .Then(qvMatrix::Translation(origin.x, origin.y));
  }
  const qvMatrix to_hundredths =
      to_units.Then(from_origin)
          .Then(shape.Inverse().value_or(qvMatrix()))
          .Then(qvMatrix::Scale((runs_backwards ? -100 : 100) / size, -100 / size));

  // Each number goes on from what was written, so that nothing adds up.
  std::vector<GlyphSpecification> entries(items.size());
  std::u16string text;
  double way = 0;
  for (std::size_t i = 0; i < items.size(); ++i) {
    constexpr double unseen = 0.02;
    const auto offset = [](double length) {
      return std::fabs(length) < unseen ? 0 : static_cast<float>(length);
    };
    const Point2D at = to_hundredths.Apply(items[i].place);
    const double next = i + 1 < items.size() ? to_hundredths.Apply(items[i + 1].place).x
                                             : at.x + items[i].glyph.width * 100;
    // An advance can't be negative. With the way at 50 and the next glyph at 40 it is 0, and that
    // glyph's offset of -10 then brings it back.
    const double advance = std::max(AsWritten(next - way), 0.0);
    entries[i] = {.advance = advance, .u_offset = offset(at.x - way), .v_offset = offset(at.y)};
    way += advance;
    text += items[i].text;
  }
  // This has to follow the loop, which replaces whole entries.
  NameGlyphs(items, entries);
  run->BuildIndices(entries);
  run->UnicodeString = WideToUTF8(text);
  run->BidiLevel = runs_backwards;
  run->FontUri = style_.font->GetName().GetValue();
  if (style_.font->NeedsBoldSimulation()) run->StyleSimulations = ST_StyleSimulations::Bold;
  const auto fill = SolidColorBrush::Create(style_.color.value_or(ST_RscRefColor()));
  // Hidden text stays in the markup, where it can be selected, but leaves no trace on the page.
  if (!style_.color) run->Opacity = fill->Opacity = 0;
  run->Fill = fill;
  return run;
}

}  // namespace xps
