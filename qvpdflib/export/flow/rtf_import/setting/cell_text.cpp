#include "export/flow/rtf_import/setting/cell_text.h"

#include <algorithm>
#include <cmath>

#include "export/flow/rtf_import/setting/line_breaker.h"
#include "report/text/formattext.h"

namespace rtf_import {

namespace {

constexpr std::int32_t kGapUnit = 20;

bool HasWords(const Block& block) {
  const auto* const paragraph = std::get_if<Paragraph>(&block);
  const auto has_story = [](const auto& shape) { return !shape->story.empty(); };
  const auto has_letters = [](const Run& run) {
    return run.text.find_first_not_of(u" \t") != run.text.npos;
  };
  return !paragraph || std::ranges::any_of(paragraph->runs, has_letters) ||
         std::ranges::any_of(paragraph->shapes, has_story);
}

bool IsPlain(const Paragraph& paragraph, Alignment alignment) {
  const ParagraphFormat& format = paragraph.format;
  constexpr std::int32_t slight_indent = 120;
  return paragraph.shapes.empty() && format.borders.sides == 0 &&
         (paragraph.runs.empty() || format.alignment == alignment) &&
         std::max(format.left_indent, format.left_indent + format.first_indent) <= slight_indent;
}

// With a line break for each end of a paragraph.
std::optional<Paragraph> JoinParagraphs(const Story& story) {
  Paragraph joined;
  const auto* const first = std::get_if<Paragraph>(&*std::ranges::find_if(story, HasWords));
  for (const Block& block : story) {
    const auto* const paragraph = std::get_if<Paragraph>(&block);
    if (!first || !paragraph || !IsPlain(*paragraph, first->format.alignment)) return std::nullopt;
    joined.runs.insert(joined.runs.end(), paragraph->runs.begin(), paragraph->runs.end());
    if (first->runs.empty()) return std::nullopt;
    const CharacterFormat& last = (joined.runs.empty() ? first->runs : joined.runs).back().format;
    if (&block != &story.back()) joined.runs.push_back({u"\n", last});
  }
  joined.format = first->format;
  joined.mark = joined.runs.back().format;
  return joined;
}

// A cell breaks its lines at its very edges. Where that isn't the same, they get breaks of their
// own.
std::optional<FString> BreakInside(Setting& setting, const Paragraph& paragraph,
                                   const MeasuredText& text, std::int32_t room) {
  const float height = text.GetHeights({0, text.GetText().size()}).above;
  FString broken;
  for (std::size_t start = 0; start <= text.GetText().size();) {
    const TextLine line = BreakLine(setting, {}, text, start, {0, room, 0});
    if (text.GetHeights(line.range).above < height * 0.8f) return std::nullopt;
    if (line.is_wrapped && paragraph.format.alignment == Alignment::Justify) return std::nullopt;
    if (start > 0) broken.AppendPlain(qvString::FromWide(u"\r"));
    broken.AppendText(text.GetRichText(line.range));
    start = line.next;
  }
  return broken;
}

}  // namespace

std::optional<CellText> MakeCellText(Setting& setting, const Cell& cell, std::int32_t width,
                                     std::int32_t padding) {
  if (std::ranges::none_of(cell.story, HasWords)) return CellText();
  const std::optional<Paragraph> paragraph = JoinParagraphs(cell.story);
  if (!paragraph) return std::nullopt;
  const MeasuredText text(setting, *paragraph, width);
  const Range all{0, text.GetText().size()};
  // A cell would take a text that begins with "=" for a formula.
  if (text.GetText().starts_with(u'=') || !text.IsUniform(all) ||
      text.GetSpans(all)[0].format.scale != 100)
    return std::nullopt;

  CellText result{text.GetRichText(all), text.GetStyle(all)};
  const Alignment alignment = cell.format.alignment.value_or(paragraph->format.alignment);
  result.style.horizontal_alignment =
      static_cast<std::int16_t>(alignment == Alignment::Justify ? Alignment::Left : alignment);
  result.style.vertical_alignment = cell.format.vertical_alignment;
  result.style.gap = static_cast<std::int16_t>(std::clamp(padding / kGapUnit, 1, 2));
  const std::int32_t gap = result.style.gap * kGapUnit;
  const std::optional<FString> broken = BreakInside(setting, *paragraph, text, width - 2 * gap);
  if (!broken) return std::nullopt;

  const qvTextFont font{&setting.document, result.style.font};
  const qvTextLayout layout{
      .box = {0, 0, static_cast<float>(width), 0},
      .character_spacing = static_cast<float>(result.style.character_spacing)};
  qvFormatText laid_out(result.text, font, layout);
  const auto sticks_out = [&](const qvFormatText::Line& line) {
    return line.width > static_cast<float>(width - 2 * gap);
  };
  if (std::ranges::any_of(laid_out.GetLines(), sticks_out)) {
    result.text = *broken;
    laid_out = qvFormatText(result.text, font, layout);
  }
  if (laid_out.GetTextHeight() > static_cast<float>(setting.body.Height()) / 2) return std::nullopt;
  const ParagraphFormat& format = paragraph->format;
  result.height = static_cast<std::int32_t>(std::ceil(laid_out.GetTextHeight())) +
                  std::clamp(format.space_before + format.space_after, gap, 24 * kGapUnit);
  return result;
}

}  // namespace rtf_import
