#include "export/flow/rtf_export/markup/rtf_text_writer.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "export/flow/rtf_export/markup/rtf_words.h"
#include "platform/rounding.h"
#include "report/text/layout/format_text.h"

namespace {

constexpr float kTwipsInHalfPoint = 10;

std::string WidenedBlank(std::int32_t twips) {
  constexpr std::int32_t most = 31680;
  return '{' + qvRtfWord("expndtw", std::clamp(twips, -most, most)) + "  }";
}

// Without the blanks: drawn on the page, and in the named face.
struct LetterWidths {
  float drawn = 0, natural = 0;

  void Add(const qvDrawnRun& run) {
    for (std::size_t first = 0; first < run.text.size();) {
      const std::size_t end = std::min(run.text.find(u' ', first), run.text.size());
      drawn += run.places[end] - run.places[first];
      natural += run.MeasureNaturally(first, end);
      first = end + 1;
    }
  }
  float GetRatio() const { return natural > 0 && drawn > 0 ? drawn / natural : 1; }
};

float MeasureLetterRatio(const qvDrawnRun& run) {
  LetterWidths widths;
  widths.Add(run);
  return widths.GetRatio();
}

qvDrawnLine WithoutLastUnit(qvDrawnLine line) {
  qvDrawnRun& last = line.runs.back();
  last.text.pop_back();
  last.places.pop_back();
  return line;
}

// What a reader finds between two rows of a text that it wraps anew.
enum class RowJoint { Blank, Nothing, WithoutHyphen, Break };

// The row isn't the last one of the block.
RowJoint JointAfter(const qvTextBlock& block, const qvTextBlock::Row& row,
                    const qvKnownWords& words) {
  using enum qvTextBlock::Row::End;
  const qvTextBlock::Row& next = (&row)[1];
  if (row.end == Break) return RowJoint::Break;
  if (row.end == SoftHyphen && !row.pieces.empty() && row.pieces.back().GetText().ends_with(u'-'))
    return RowJoint::WithoutHyphen;
  if (row.end == Nothing || row.pieces.empty() || next.pieces.empty())
    return row.end == Blank ? RowJoint::Blank : RowJoint::Nothing;
  const std::u16string text = row.pieces.back().GetText();
  const std::u16string following = next.pieces.front().GetText();
  const char16_t last = text.empty() ? u' ' : text.back();
  const char16_t first = following.empty() ? u' ' : following.front();
  if (last == u'-' && text.size() > 1 && text[text.size() - 2] != u' ') {
    const bool is_ragged = block.alignment != qvTextBlock::Alignment::Justified;
    return words.IsSoftHyphen(text, following, is_ragged) ? RowJoint::WithoutHyphen
                                                          : RowJoint::Nothing;
  }
  if (qvEndsWithinWord(text, following)) return RowJoint::Nothing;
  return qvIsIdeograph(last) && qvIsIdeograph(first) ? RowJoint::Nothing : RowJoint::Blank;
}

// The letters of India, Thailand and their neighbours have a font, size and style of their own in
// readers, as those do that are read from the right.
bool IsComplex(char16_t c) {
  return (c >= 0x0900 && c < 0x10A0) || (c >= 0x1780 && c < 0x18B0);
}

constexpr std::int32_t kSameStop = 40;

float GapBetween(const qvDrawnLine& before, const qvDrawnLine& next) {
  return next.origin.x - before.origin.x - before.GetWidth();
}

// A gap that was typed as one; else one in a row that is no part of a longer line, or a wide one in
// the first row: what stands before these keeps its length when the text is wrapped anew.
bool IsTab(const qvTextBlock& block, std::size_t row, std::size_t piece) {
  using enum qvTextBlock::Row::End;
  if (piece == 0 || block.alignment != qvTextBlock::Alignment::Left || block.hanging != 0)
    return false;
  const qvTextBlock::Row& own = block.rows[row];
  const qvDrawnLine &before = own.pieces[piece - 1], &next = own.pieces[piece];
  if (before.IsRightToLeft() || next.IsRightToLeft()) return false;
  const bool begins = row == 0 || block.rows[row - 1].end == Break;
  const bool ends = row + 1 == block.rows.size() || own.end == Break;
  return (begins && ends) || own.has_tabs ||
         (row == 0 && GapBetween(before, next) >= 2 * before.runs.back().style.size);
}

}  // namespace

qvRtfTextWriter::Format qvRtfTextWriter::FormatOf(const qvDrawnRun& run) const {
  const qvDrawnStyle& style = run.style;
  const std::int32_t half_points = std::max(qvRounded(style.size / kTwipsInHalfPoint), 2);
  const float enlarged = static_cast<float>(half_points) * kTwipsInHalfPoint / style.size;
  const float natural = run.MeasureNaturally();
  const auto of_block = ratios_.find(LookOf(style));
  const bool is_whole = fit_ == Fit::Runs || run.has_right_to_left;
  const float ratio = is_whole                    ? (natural > 0 ? run.GetWidth() / natural : 1)
                      : of_block != ratios_.end() ? narrowed_ * of_block->second
                                                  : MeasureLetterRatio(run);
  // Letters bear to be narrowed better than to be widened; the rest is room between them.
  const float widened = std::clamp(ratio, 0.6f, 1.2f);
  const float room = std::min((ratio - widened) * natural / static_cast<float>(run.text.size()),
                              0.4f * style.size);
  return {.font = static_cast<std::int32_t>(resources_.GetFontIndex(*style.font)),
          .half_points = half_points,
          .color = static_cast<std::int32_t>(resources_.GetColorIndex(style)),
          .scale = std::clamp(qvRounded(100 * style.stretch * widened / enlarged), 1, 600),
          .spacing = run.text.size() > 2 ? std::max(qvRounded(room), 0) : 0,
          .rise = qvRounded(run.rise / kTwipsInHalfPoint),
          .bold = style.bold,
          .italic = style.italic,
          .underline = style.underline,
          .strike_out = style.strike_out};
}

void qvRtfTextWriter::ChangeFormat(const Format& format) {
  const std::size_t length = text_.size();
  const auto number = [&](std::int32_t Format::*member, std::string_view word) {
    if (format.*member != format_.*member) text_ += qvRtfWord(word, format.*member);
  };
  const auto flag = [&](bool Format::*member, std::string_view on, std::string_view off) {
    if (format.*member != format_.*member) text_ += format.*member ? on : off;
  };
  number(&Format::font, "f");
  number(&Format::half_points, "fs");
  number(&Format::color, "cf");
  number(&Format::scale, "charscalex");
  number(&Format::spacing, "expndtw");
  if (format.rise != format_.rise)
    text_ += qvRtfWord(format.rise < 0 ? "dn" : "up", std::abs(format.rise));
  flag(&Format::bold, "\\b", "\\b0");
  flag(&Format::italic, "\\i", "\\i0");
  flag(&Format::underline, "\\ul", "\\ulnone");
  flag(&Format::strike_out, "\\strike", "\\strike0");
  if (text_.size() > length) text_ += ' ';
  format_ = format;
}

float qvRtfTextWriter::MeasureAsWritten(const qvDrawnRun& run, std::size_t first,
                                        std::size_t end) const {
  const float em =
      static_cast<float>(format_.half_points * format_.scale) * kTwipsInHalfPoint / 100;
  return run.MeasureNaturally(first, end) * em / (run.style.size * run.style.stretch) +
         static_cast<float>(format_.spacing) * static_cast<float>(end - first);
}

void qvRtfTextWriter::AddRun(const qvDrawnRun& run) {
  ChangeFormat(FormatOf(run));
  const bool has_other_format = run.has_right_to_left || std::ranges::any_of(run.text, IsComplex);
  if (has_other_format) {
    text_ += "{\\rtlch" + qvRtfWord("af", format_.font) + qvRtfWord("afs", format_.half_points) +
             (format_.bold ? "\\ab" : "") + (format_.italic ? "\\ai" : "") +
             (run.is_from_right ? " " : "\\ltrch ");
  }
  if (run.has_right_to_left) {
    text_ += qvEscapeRtf(run.text);
    reached_ = run.places.back();
  } else if (fit_ == Fit::Words) {
    AddFittedWords(run);
  } else {
    text_ += qvEscapeRtf(run.text);
  }
  if (has_other_format) text_ += '}';
}

// A blank is widened or narrowed when the word after it would otherwise be visibly off its place.
void qvRtfTextWriter::AddFittedWords(const qvDrawnRun& run) {
  constexpr float visible = 10;
  const std::u16string_view text = run.text;
  for (std::size_t first = 0; first < text.size();) {
    const std::size_t end = std::min(text.find(u' ', first), text.size());
    text_ += qvEscapeRtf(text.substr(first, end - first));
    reached_ += MeasureAsWritten(run, first, end);
    if (end == text.size()) break;
    const float blank = MeasureAsWritten(run, end, end + 1);
    const float wanted = std::max(run.places[end + 1] - reached_, 0.2f * run.style.size);
    const std::int32_t more = std::fabs(wanted - blank) > visible ? qvRounded(wanted - blank) : 0;
    text_ += more == 0 ? " " : WidenedBlank(format_.spacing + more);
    reached_ += blank + static_cast<float>(more);
    first = end + 1;
  }
}

void qvRtfTextWriter::AddLine(const qvDrawnLine& line) {
  reached_ = 0;
  if (!line.IsRightToLeft()) {
    for (const qvDrawnRun& run : line.runs)
      AddRun(run);
    return;
  }
  const Fit fit = std::exchange(fit_, Fit::Runs);
  for (const qvDrawnRun& run : line.runs | std::views::reverse)
    AddRun(run);
  fit_ = fit;
}

// Beside others in a paragraph that is read from the left.
void qvRtfTextWriter::AddEmbeddedLine(const qvDrawnLine& line) {
  if (!line.IsRightToLeft()) return AddLine(line);
  text_ += qvEscapeRtf(u"\u202B");
  AddLine(line);
  text_ += qvEscapeRtf(u"\u202C");
}

// One wide blank: readers differ in what they make of several.
void qvRtfTextWriter::AddGap(const qvDrawnLine& before, const qvDrawnLine& next) {
  const qvDrawnStyle& style = before.runs.back().style;
  const float gap = GapBetween(before, next);
  // Justified lines have gaps that mean nothing once they are wrapped anew.
  const float more = fit_ == Fit::Letters && gap < 2 * style.size
                         ? 0
                         : gap - style.font->GetAdvance(' ') * style.size * style.stretch;
  text_ += more >= 1 ? WidenedBlank(qvRounded(more)) : " ";
}

// As many as there are stops on the way. None where the text before them ends so near to one that
// readers may differ in whether it is passed.
bool qvRtfTextWriter::AddTabs(const qvDrawnLine& before, const qvDrawnLine& next,
                              std::span<const std::int32_t> stops) {
  const std::int32_t end = qvRounded(before.origin.x + before.GetWidth());
  const std::int32_t start = qvRounded(next.origin.x);
  std::size_t count = 0;
  for (const std::int32_t stop : stops) {
    if (std::abs(stop - end) <= kSameStop) return false;
    count += stop > end && stop <= start + kSameStop;
  }
  for (std::size_t i = 0; i < count; ++i)
    AddTab();
  return count > 0;
}

void qvRtfTextWriter::MeasureBlock(const qvTextBlock& block) {
  std::map<Look, LetterWidths> widths;
  for (const qvTextBlock::Row& row : block.rows) {
    for (const qvDrawnLine& line : row.pieces) {
      for (const qvDrawnRun& run : line.runs)
        widths[LookOf(run.style)].Add(run);
    }
  }
  for (const auto& [look, width] : widths)
    ratios_[look] = width.GetRatio();
}

// As a reader breaks them.
std::size_t qvRtfTextWriter::CountLines(const qvTextBlock& block, float width) const {
  std::size_t count = 1;
  float reached = 0, word = 0;
  const auto end_word = [&](float blank) {
    if (reached > 0 && reached + word > width) {
      ++count;
      reached = 0;
    }
    reached += std::exchange(word, 0) + blank;
  };
  for (const qvTextBlock::Row& row : block.rows) {
    float blank = 0;
    for (const qvDrawnLine& line : row.pieces) {
      if (&line == &row.pieces.front())
        word += &row == &block.rows.front()
                    ? line.origin.x - static_cast<float>(block.box.left + block.hanging)
                    : 0;
      for (const qvDrawnRun& run : line.runs) {
        const auto ratio = ratios_.find(LookOf(run.style));
        const float scale =
            narrowed_ * (ratio != ratios_.end() ? std::clamp(ratio->second, 0.6f, 1.2f) : 1);
        blank = run.style.font->GetAdvance(' ') * run.style.size * run.style.stretch * scale;
        for (std::size_t first = 0; first <= run.text.size();) {
          const std::size_t end = std::min(run.text.find(u' ', first), run.text.size());
          word += scale * run.MeasureNaturally(first, end);
          if (end == run.text.size()) break;
          end_word(blank);
          first = end + 1;
        }
      }
    }
    if (&row == &block.rows.back()) break;
    const RowJoint joint = JointAfter(block, row, resources_.GetKnownWords());
    if (joint != RowJoint::WithoutHyphen) end_word(joint == RowJoint::Blank ? blank : 0);
    if (joint == RowJoint::Break) {
      ++count;
      reached = 0;
    }
  }
  end_word(0);
  return count;
}

void qvRtfTextWriter::AddBlock(const qvTextBlock& block, std::int32_t width,
                               std::span<const std::int32_t> tab_stops) {
  narrowed_ = 1;
  if (fit_ == Fit::Letters) MeasureBlock(block);
  constexpr float least = 0.92f;
  while (width > 0 && fit_ == Fit::Letters && narrowed_ > least &&
         CountLines(block, static_cast<float>(width)) > block.rows.size())
    narrowed_ -= 0.01f;
  for (const qvTextBlock::Row& row : block.rows) {
    const bool is_last = &row == &block.rows.back();
    const RowJoint joint = is_last ? RowJoint::Nothing
                           : fit_ == Fit::Letters
                               ? JointAfter(block, row, resources_.GetKnownWords())
                               : RowJoint::Break;
    for (std::size_t i = 0; i < row.pieces.size(); ++i) {
      const bool is_tab = IsTab(block, static_cast<std::size_t>(&row - block.rows.data()), i) &&
                          AddTabs(row.pieces[i - 1], row.pieces[i], tab_stops);
      if (i > 0 && !is_tab) AddGap(row.pieces[i - 1], row.pieces[i]);
      if (joint == RowJoint::WithoutHyphen && i + 1 == row.pieces.size())
        AddLine(WithoutLastUnit(row.pieces[i]));
      else
        AddLine(row.pieces[i]);
    }
    text_ += joint == RowJoint::Break ? "\\line " : joint == RowJoint::Blank ? " " : "";
  }
  ratios_.clear();
}

std::string qvRtfDirection(const qvDrawnLine& line) {
  return line.IsRightToLeft() ? "\\rtlpar" : "";
}

std::string qvRtfDirection(const qvTextBlock& block) {
  const bool has_text = !block.rows.empty() && !block.rows[0].pieces.empty();
  return has_text ? qvRtfDirection(block.rows[0].pieces[0]) : "";
}

std::string qvRtfAlignment(qvTextBlock::Alignment alignment) {
  using enum qvTextBlock::Alignment;
  return alignment == Center      ? "\\qc"
         : alignment == Right     ? "\\qr"
         : alignment == Justified ? "\\qj"
                                  : "\\ql";
}

std::vector<std::int32_t> qvFindTabStops(const qvTextBlock& block) {
  std::vector<std::int32_t> stops;
  for (std::size_t row = 0; row < block.rows.size(); ++row) {
    for (std::size_t i = 1; i < block.rows[row].pieces.size(); ++i) {
      if (IsTab(block, row, i)) stops.push_back(qvRounded(block.rows[row].pieces[i].origin.x));
    }
  }
  std::ranges::sort(stops);
  const auto same = std::ranges::unique(
      stops, [](std::int32_t one, std::int32_t next) { return next - one <= kSameStop; });
  stops.erase(same.begin(), same.end());
  return stops;
}

std::string qvRtfFirstIndent(const qvTextBlock& block) {
  using enum qvTextBlock::Alignment;
  if (!block.is_paragraph || block.alignment == Center || block.alignment == Right) return {};
  const std::int32_t indent =
      qvRounded(block.rows[0].pieces[0].origin.x) - block.box.left - block.hanging;
  return indent > 0 || block.hanging > 0 ? qvRtfWord("fi", indent) : std::string();
}
