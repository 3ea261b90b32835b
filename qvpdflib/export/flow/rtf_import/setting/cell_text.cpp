/*
 * Tries to express a whole cell as one formatted text with one style, and gives up with no value
 * where that would lose too much. The paragraphs are joined in a single face, with tabs and
 * indents turned into blanks, and the result is measured. It is then laid out as the cell would do
 * it; if lines come out too wide, a version with breaks of its own takes its place. The checks run
 * in an order where later steps rely on earlier ones, above all that some block has words.
 */
#include "export/flow/rtf_import/setting/cell_text.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "export/flow/rtf_import/setting/line_breaker.h"
#include "report/text/layout/format_text.h"

namespace rtf_import {

namespace {

constexpr std::int32_t kGapUnit = 20;

// A block that isn't a paragraph counts as words, so a cell with a table inside isn't taken for an
// empty one. Blanks and tabs alone don't count.
bool HasWords(const Block& block) {
  const auto* const paragraph = std::get_if<Paragraph>(&block);
  const auto has_story = [](const auto& shape) { return !shape->story.empty(); };
  const auto has_letters = [](const Run& run) {
    return run.text.find_first_not_of(u" \t") != run.text.npos;
  };
  return !paragraph || std::ranges::any_of(paragraph->runs, has_letters) ||
         std::ranges::any_of(paragraph->shapes, has_story);
}

// One text has one alignment and no place for shapes, borders or pictures. A blank paragraph shows
// no alignment, so its own doesn't matter.
bool IsPlain(const Paragraph& paragraph, Alignment alignment) {
  const auto is_picture = [](const Run& run) { return run.picture != nullptr; };
  return paragraph.shapes.empty() && paragraph.format.borders.sides == 0 &&
         std::ranges::none_of(paragraph.runs, is_picture) &&
         (IsBlank(paragraph) || paragraph.format.alignment == alignment);
}

// That of the longest run.
std::size_t FindMainFace(const Story& story) {
  // Needs a story of paragraphs only, with at least one run. Single runs are compared, not sums:
  // one of 12 letters wins over two of 10 in another face, and of equal ones the first wins.
  const Run* longest = nullptr;
  for (const Block& block : story) {
    for (const Run& run : std::get<Paragraph>(block).runs) {
      if (!longest || run.text.size() > longest->text.size()) longest = &run;
    }
  }
  return longest->format.face;
}

// ---- Blanks in the place of tabs and indents ----

std::int32_t GetIndent(const ParagraphFormat& format, bool is_first_line) {
  constexpr std::int32_t slight = 120;
  // With a left indent of 400 and a first one of -400, the first line gets 0 and the others 400.
  // Up to 120, or in centered and right-aligned text, there is none.
  const std::int32_t indent = format.left_indent + (is_first_line ? format.first_indent : 0);
  const bool shows = format.alignment == Alignment::Left || format.alignment == Alignment::Justify;
  return shows && indent > slight ? indent : 0;
}

bool NeedsBlanks(const Paragraph& paragraph) {
  const auto has_tab = [](const Run& run) { return run.text.find(u'\t') != run.text.npos; };
  return GetIndent(paragraph.format, true) > 0 || GetIndent(paragraph.format, false) > 0 ||
         std::ranges::any_of(paragraph.runs, has_tab);
}

void AppendPiece(std::vector<Run>& runs, const MeasuredText& text, Range piece) {
  for (const MeasuredText::Span& span : text.GetSpans(piece)) {
    // Spans can reach beyond the piece and are cut to it: for a piece from 5 to 12, spans of 0 to
    // 8 and 8 to 20 give 5 to 8 and 8 to 12.
    const std::size_t start = std::max(span.range.start, piece.start);
    const std::size_t end = std::min(span.range.end, piece.end);
    runs.push_back({text.GetText().substr(start, end - start), span.format});
  }
}

// Each piece comes as near to its place as it can without leaving the room.
void AppendWithBlanks(std::vector<Run>& runs, Setting& setting, const MeasuredText& text,
                      const TextLine& line) {
  float reached = 0;
  // Pieces are what lies between tabs; the step of one beyond the end skips the tab.
  for (Range piece{line.range.start, 0}; piece.start < line.range.end;
       piece.start = piece.end + 1) {
    for (piece.end = piece.start; piece.end < line.range.end && text.GetText()[piece.end] != u'\t';)
      ++piece.end;
    // Tabs in a row leave empty pieces. They need no blanks, since the edge of the next piece
    // already includes their widths.
    if (piece.end == piece.start) continue;
    Paragraph blank;
    CharacterFormat& format = blank.runs.emplace_back(u" ", text.GetSpans(piece)[0].format).format;
    // Otherwise the gap would show as a line.
    format.underline = format.strike_out = false;
    // The least step keeps the divisions below from zero and the number of blanks within bounds.
    const float step = std::max(MeasuredText(setting, blank, line.room.right).GetWidth(0), 10.0f);
    const float width = line.GetEdge(piece.end) - line.GetEdge(piece.start);
    // For a piece 900 wide that belongs at 1000, with 420 reached and blanks of 60, 580 / 60
    // rounds to 10 blanks. A room of 2000 would allow 11, so 10 it is.
    const float wanted = std::round((line.GetEdge(piece.start) - reached) / step);
    const float most = std::floor((static_cast<float>(line.room.right) - width - reached) / step);
    // Behind another piece at least one blank stays, even without room, so that words don't run
    // together.
    const float count = std::max(std::min(wanted, most), reached > 0 ? 1.0f : 0.0f);
    setting.allowance.Take(sizeof(Run) + 2 * static_cast<std::size_t>(count));
    runs.push_back({std::u16string(static_cast<std::size_t>(count), u' '), format});
    AppendPiece(runs, text, piece);
    // Counts from where the piece really ends, so rounding errors don't add up along the line.
    reached += count * step + width;
  }
}

std::vector<Run> ReplaceTabsAndIndents(Setting& setting, const Paragraph& paragraph,
                                       std::int32_t room) {
  const MeasuredText text(setting, paragraph, room);
  std::vector<Run> runs;
  // Includes the end itself, so an empty text still gets its one line.
  for (std::size_t start = 0; start <= text.GetText().size();) {
    // At least half of the room is left for the text.
    const std::int32_t indent = std::min(GetIndent(paragraph.format, start == 0), room / 2);
    const TextLine line = BreakLine(setting, paragraph.format, text, start, {indent, room, 0});
    // The blanks suit only the lines as broken here, so these breaks have to become fixed ones.
    if (start > 0) runs.push_back({u"\n", text.GetSpans(line.range)[0].format});
    AppendWithBlanks(runs, setting, text, line);
    start = line.next;
  }
  return runs;
}

// ---- The whole cell ----

// In one face, with a line break for each end of a paragraph.
std::optional<Paragraph> JoinParagraphs(Setting& setting, const Story& story, std::int32_t room) {
  // Some block must have words, which the caller has checked; otherwise there is nothing to point
  // to.
  const auto* const first = std::get_if<Paragraph>(&*std::ranges::find_if(story, HasWords));
  const auto is_plain = [first](const Block& block) {
    const auto* const paragraph = std::get_if<Paragraph>(&block);
    return paragraph && IsPlain(*paragraph, first->format.alignment);
  };
  if (!first || !std::ranges::all_of(story, is_plain)) return std::nullopt;

  const std::size_t face = FindMainFace(story);
  // The first paragraph with words has a run: it is plain, so its words can't be in a shape.
  Paragraph joined{first->format, first->runs.back().format, {}, {}};
  joined.mark.face = face;
  for (const Block& block : story) {
    // A copy, since the story must stay whole in case the cell can't be expressed this way.
    Paragraph paragraph = std::get<Paragraph>(block);
    paragraph.mark.face = face;
    // Comes before the blanks are counted, as their number depends on widths in the final face.
    for (Run& run : paragraph.runs)
      run.format.face = face;
    if (NeedsBlanks(paragraph)) paragraph.runs = ReplaceTabsAndIndents(setting, paragraph, room);
    // The break takes the format of the text before it; a paragraph without runs keeps the one
    // from before.
    if (!paragraph.runs.empty()) joined.mark = paragraph.runs.back().format;
    std::ranges::move(paragraph.runs, std::back_inserter(joined.runs));
    if (&block != &story.back()) joined.runs.push_back({u"\n", joined.mark});
  }
  return joined;
}

// A cell breaks its lines at its very edges. Where that isn't the same, they get breaks of their
// own.
std::optional<FString> BreakInside(Setting& setting, const MeasuredText& text, std::int32_t room) {
  const float height = text.GetHeights({0, text.GetText().size()}).above;
  FString broken;
  for (std::size_t start = 0; start <= text.GetText().size();) {
    const TextLine line = BreakLine(setting, {}, text, start, {0, room, 0});
    // Gives up when a line is much lower than the highest: with 240 for the whole text, a line of
    // 180 is below the limit of 192.
    if (text.GetHeights(line.range).above < height * 0.8f) return std::nullopt;
    if (start > 0) broken.AppendPlain(qvString::FromWide(u"\r"));
    broken.AppendText(text.GetRichText(line.range));
    start = line.next;
  }
  return broken;
}

}  // namespace

// An empty result stands for a cell without words, no value for one that can't be expressed as a
// single text.
std::optional<CellText> MakeCellText(Setting& setting, const Cell& cell, std::int32_t width,
                                     std::int32_t padding) {
  if (std::ranges::none_of(cell.story, HasWords)) return CellText();
  // Whole units, one or two: a padding of 30 gives 20, one of 108 gives 40.
  const std::int32_t gap = std::clamp(padding / kGapUnit, 1, 2) * kGapUnit;
  const std::optional<Paragraph> paragraph = JoinParagraphs(setting, cell.story, width - 2 * gap);
  if (!paragraph) return std::nullopt;
  const MeasuredText text(setting, *paragraph, width);
  const Range all{0, text.GetText().size()};
  // A cell would take a text that begins with "=" for a formula.
  if (text.GetText().starts_with(u'=') || !text.IsUniform(all) ||
      text.GetSpans(all)[0].format.scale != 100)
    return std::nullopt;

  CellText result{text.GetRichText(all), text.GetStyle(all)};
  const Alignment alignment = cell.format.alignment.value_or(paragraph->format.alignment);
  // The number of the alignment goes into the style as it is, so both must count alike. Justified
  // text is set to the left.
  result.style.horizontal_alignment =
      static_cast<std::int16_t>(alignment == Alignment::Justify ? Alignment::Left : alignment);
  result.style.vertical_alignment = cell.format.vertical_alignment;
  result.style.gap = static_cast<std::int16_t>(gap / kGapUnit);
  // Made even if the cell's own breaks turn out to do, because its failure rules the cell out as
  // well.
  const std::optional<FString> broken = BreakInside(setting, text, width - 2 * gap);
  if (!broken) return std::nullopt;

  const qvTextFont font{&setting.document, result.style.font};
  const qvTextLayout layout{
      .box = {0, 0, static_cast<float>(width), 0},
      .character_spacing = static_cast<float>(result.style.character_spacing)};
  qvFormatText laid_out(result.text, font, layout);
  // The layout has the full width, but text should keep out of the gaps: at a width of 2000 and a
  // gap of 40, a line of 1950 exceeds 1920.
  const auto sticks_out = [&](const qvFormatText::Line& line) {
    return line.width > static_cast<float>(width - 2 * gap);
  };
  if (std::ranges::any_of(laid_out.GetLines(), sticks_out)) {
    result.text = *broken;
    // Laid out again, so that the height below is that of the text with its new breaks.
    laid_out = qvFormatText(result.text, font, layout);
  }
  if (laid_out.GetTextHeight() > static_cast<float>(setting.body.Height()) / 2) return std::nullopt;
  const ParagraphFormat& format = paragraph->format;
  // A text 500.3 high with 60 before and 60 after gives 501 + 120 = 621. The space is at least one
  // gap and at most 480.
  result.height = static_cast<std::int32_t>(std::ceil(laid_out.GetTextHeight())) +
                  std::clamp(format.space_before + format.space_after, gap, 24 * kGapUnit);
  return result;
}

}  // namespace rtf_import
