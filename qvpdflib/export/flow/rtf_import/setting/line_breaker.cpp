/*
 * Fills a line from the left with the widths that MeasuredText holds until a character passes the
 * limit, then goes back to the last place where a break is allowed. A LineBreaker serves one line
 * only, because a tab stop can widen its limit on the way. AlignLine comes afterwards and shifts
 * the edges found, so it needs edges, range and is_wrapped as Break left them.
 */
#include "export/flow/rtf_import/setting/line_breaker.h"

#include <algorithm>

#include "report/text/layout/ideographs.h"

namespace rtf_import {

namespace {

// Where no stop was asked for; a narrower one would glue the words.
constexpr std::int32_t kNarrowestTab = 60;

bool MayBreakBetween(char16_t before, char16_t next) {
  if (qvStayOnOneLine(before, next)) return false;
  const auto stands_alone = [](char16_t c) {
    return qvIsIdeograph(c) || c == MeasuredText::object_sign;
  };
  return before == u' ' || before == u'\t' || stands_alone(before) || stands_alone(next);
}

class LineBreaker {
 public:
  LineBreaker(const Setting& setting, const ParagraphFormat& format, const MeasuredText& text,
              const LineRoom& room)
      : setting_(setting),
        format_(format),
        text_(text),
        characters_(text.GetText()),
        room_(room),
        limit_(static_cast<float>(room.right)) {}

  TextLine Break(std::size_t start) {
    TextLine line;
    line.room = room_;
    line.edges = {static_cast<float>(room_.left)};
    std::size_t end = start, last_chance = start;
    for (; end < characters_.size() && characters_[end] != u'\n'; ++end) {
      const char16_t character = characters_[end];
      if (end > start && MayBreakBetween(characters_[end - 1], character)) last_chance = end;
      const float x = line.edges.back();
      const float right = character == u'\t' ? FollowTab(x, end + 1) : x + text_.GetWidth(end);
      const bool is_second_unit = character >= 0xDC00 && character <= 0xDFFF;
      // Half a unit is left for the rounding of summed widths: with a limit of 1000, a right edge
      // at 1000.5 still fits. Blanks may hang over, and the second half of a surrogate pair
      // doesn't start a line.
      line.is_wrapped =
          right > limit_ + 0.5f && end > start && character != u' ' && !is_second_unit;
      if (line.is_wrapped) break;
      line.edges.push_back(right);
    }
    // A tab that doesn't fit starts the next line itself. A word with no chance before it is cut
    // where the room ends.
    if (line.is_wrapped && last_chance > start && characters_[end] != u'\t') end = last_chance;
    // For the last line this is the size of the text plus one, by which AppendLines knows that
    // nothing follows. A text that ends in a break gets one more, empty line.
    line.next = line.is_wrapped ? end : end + 1;
    while (end > start && characters_[end - 1] == u' ' &&
           (line.is_wrapped || line.edges[end - start] > limit_))
      --end;
    line.range = {start, end};
    line.edges.resize(end - start + 1);
    return line;
  }

 private:
  // Where the text behind it begins.
  float FollowTab(float x, std::size_t next) {
    const TabStop stop = FindStop(static_cast<std::int32_t>(x + 0.5f) - room_.origin);
    const auto place = static_cast<float>(room_.origin + stop.position);
    if (stop.alignment == Alignment::Left) return place;
    // With a stop at 5000 and 1200 of text up to the next tab, that text begins at 3800 when
    // right-aligned and at 4400 when centred, but not left of the tab.
    float width = 0;
    for (; next < characters_.size() && characters_[next] != u'\t' && characters_[next] != u'\n';
         ++next)
      width += text_.GetWidth(next);
    return std::max(x, place - (stop.alignment == Alignment::Center ? width / 2 : width));
  }

  // A hanging indent is one too. The paragraph's own may stand in the right margin of the page.
  TabStop FindStop(std::int32_t behind) {
    const auto own = std::ranges::upper_bound(format_.tabs, behind, {}, &TabStop::position);
    const bool has_own = own != format_.tabs.end();
    if (behind < format_.left_indent && (!has_own || format_.left_indent < own->position))
      return {format_.left_indent};
    if (!has_own) {
      const std::int32_t distance = setting_.content.tab_distance;
      // With a distance of 720, a tab at 650 leads to 720, but one at 660 leads to 1440.
      return {behind < 0 ? 0 : ((behind + kNarrowestTab) / distance + 1) * distance};
    }
    const bool is_on_page = room_.right + format_.right_indent >= setting_.body.right;
    // In the body of the page, a stop beyond the right margin lets this line run on to the edge of
    // the paper.
    if (is_on_page && room_.origin + own->position > room_.right)
      limit_ = std::max(limit_, static_cast<float>(setting_.paper.right));
    if (own->alignment == Alignment::Left) return *own;
    return {std::min(own->position, static_cast<std::int32_t>(limit_) - room_.origin),
            own->alignment};
  }

  const Setting& setting_;
  const ParagraphFormat& format_;
  const MeasuredText& text_;
  const std::u16string& characters_;
  LineRoom room_;
  float limit_;
};

// Three blanks share a free width of 300 as 100 each, and an edge moves by what the blanks before
// it have added. Text up to the last tab stays, or it would leave its stop.
void Justify(TextLine& line, std::u16string_view characters, float free_width) {
  const std::size_t first = characters.rfind(u'\t') + 1;
  const auto blanks = std::ranges::count(characters.substr(first), u' ');
  if (blanks == 0) return;
  line.word_spacing = free_width / static_cast<float>(blanks);
  float added = 0;
  for (std::size_t at = first; at < characters.size(); ++at) {
    if (characters[at] == u' ') added += line.word_spacing;
    line.edges[at + 1] += added;
  }
}

}  // namespace

TextLine BreakLine(const Setting& setting, const ParagraphFormat& format, const MeasuredText& text,
                   std::size_t start, const LineRoom& room) {
  return LineBreaker(setting, format, text, room).Break(start);
}

void AlignLine(TextLine& line, const MeasuredText& text, Alignment alignment) {
  const float free_width = static_cast<float>(line.room.right) - line.edges.back();
  // The last line of justified text isn't stretched, but text from the right still has to end at
  // the right margin.
  if (alignment == Alignment::Justify && !line.is_wrapped && text.IsFromRight())
    alignment = Alignment::Right;
  if (free_width <= 0 || alignment == Alignment::Left) return;
  if (alignment != Alignment::Justify) {
    for (float& edge : line.edges)
      edge += alignment == Alignment::Center ? free_width / 2 : free_width;
  } else if (line.is_wrapped) {
    const std::u16string_view characters = text.GetText();
    Justify(line, characters.substr(line.range.start, line.range.end - line.range.start),
            free_width);
  }
}

}  // namespace rtf_import
