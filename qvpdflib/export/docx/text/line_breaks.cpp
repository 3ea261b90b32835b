// What a paragraph's setting has between the runs: tabs, blanks, and the breaks that keep lines
// which their writer has ended.
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/paragraph_setting.h"
#include "export/docx/text/typed_order.h"
#include "report/text/layout/format_text.h"

namespace {

// A blank or tab in such a run would be seen, or be clicked on.
bool ShowsWhiteSpace(const zwDocxTextWriter& run) {
  return run.underline != 0 || run.strike || run.highlight || run.hyperlink || run.script != 0;
}

// Lines that are centred or end at the right don't show where their margins were.
int GetAvailableWidth(const zwDocxParagraph& paragraph) {
  const zwDocxSectionWriter& page = paragraph.layout->page_section;
  const int body = page.GetContentRight() - page.GetContentLeft();
  return std::max(paragraph.Width(), body / (paragraph.IsInColumns() ? 3 : 2));
}

// A few words on each line, with nothing beside them that would have left no room for more.
bool IsNarrowDisplay(const zwDocxParagraph& paragraph) {
  return 2 * paragraph.Width() < GetAvailableWidth(paragraph) && !paragraph.IsInColumns() &&
         !paragraph.OverlapsShapesGroup(DocxGroupTag::Undecided);
}

bool HasColon(const zwDocxTextLine& line) {
  return std::ranges::any_of(line.runs,
                             [](auto* run) { return run->text.find(u':') != run->text.npos; });
}

}  // namespace

// ---- Between the runs ------------------------------------------------------------------

// For each of its lines, where it stands.
int zwDocxParagraphSetting::GetRoomOfLines() const {
  const zwDocxPageLayout& page = *paragraph.layout;
  const zwDocxSectionWriter& section = page.page_section;
  const int left_end = section.GetContentLeft(), right_end = section.GetContentRight();
  if (!paragraph.IsInColumns()) {
    return paragraph.alignment == DocxAlignment::Left && !is_from_right
               ? FindFreeRightEdge() - paragraph.bounds.left
               : right_end - left_end;
  }
  const std::span<const int> gutters = page.SeparatorsAt(paragraph.bounds.CenterY());
  const auto gutter = std::ranges::upper_bound(gutters, paragraph.bounds.left);
  return (gutter == gutters.end() ? right_end : *gutter) -
         (gutter == gutters.begin() ? left_end : *std::prev(gutter));
}

// Addresses, titles and verse: after each line there was room for more.
bool zwDocxParagraphSetting::HasLinesOfItsWriter() const {
  if (line_count < 2 || paragraph.rotation != 0 || paragraph.tocEntry ||
      paragraph.GetWrapType() == DocxWrapType::Square ||
      paragraph.alignment == DocxAlignment::Justified)
    return false;
  const int room = GetRoomOfLines();
  const bool keeps_to_left = paragraph.alignment == DocxAlignment::Left && !is_from_right;
  bool goes_on = false;
  for (std::size_t i = 1; i < paragraph.lines.size(); ++i) {
    const zwDocxTextLine &above = paragraph.lines[i - 1], &line = paragraph.lines[i];
    const int indent = keeps_to_left ? above.bounds.left - paragraph.bounds.left : 0;
    // Long items may end a line early for the sake of what can't be parted.
    if (above.wrap || (paragraph.HasMarker() && 3 * above.Width() > 2 * room) ||
        indent + above.Width() + line.GetFirstWordWidth(Way()) + 6 * paragraph.averageSpaceWidth >
            room)
      return false;
    goes_on = goes_on || zwDocxIsLower(line.runs[0]->text[0]);
  }
  return !goes_on || EndAtWill();
}

// Narrow text that a program has broken fills its lines as far as they go. In verse, some end
// before that, or most of them with a pause.
bool zwDocxParagraphSetting::EndAtWill() const {
  int longest = 0;
  for (const zwDocxTextLine& line : paragraph.lines)
    longest = std::max(longest, line.Width());
  std::size_t pauses = 0;
  for (std::size_t i = 1; i < paragraph.lines.size(); ++i) {
    const zwDocxTextLine &above = paragraph.lines[i - 1], &line = paragraph.lines[i];
    if (above.Width() + line.GetFirstWordWidth(Way()) + 2 * paragraph.averageSpaceWidth < longest)
      return true;
    pauses += zwDocxEndsInPause(above.runs.back()->text) || !zwDocxIsLower(line.runs[0]->text[0]);
  }
  return 2 * pauses > paragraph.lines.size() - 1 || StandsAmongWiderProse();
}

// Sentences that begin at the same edge go on to more than twice its width.
bool zwDocxParagraphSetting::StandsAmongWiderProse() const {
  constexpr int most_lines = 4, reach = 20;  // lines
  if (line_count > most_lines || paragraph.alignment != DocxAlignment::Left || is_from_right)
    return false;
  const DocxBox& box = paragraph.bounds;
  const int height = reach * line_pitch;
  return paragraph.layout->runs.Any(
      {box.left, box.top - height, box.left, box.bottom + height}, [&](const auto& other) {
        return other.paragraph != &paragraph && other.line && other.line->is_wrapped &&
               zwDocxIsNear(other.line->box.left, box.left, 20) &&
               other.line->box.Width() > 2 * box.Width();
      });
}

// Somebody may write on in it, too; what has a few words on each line is better left as it is.
bool zwDocxParagraphSetting::IsPlacedProse() const {
  constexpr int least_characters_of_line = 25;
  return paragraph.rotation == 0 && !is_from_right && !paragraph.tocEntry &&
         paragraph.alignment != DocxAlignment::Center &&
         paragraph.characterCount > least_characters_of_line * line_count;
}

// The next word would have fitted, so the writer has ended the line above himself.
bool zwDocxParagraphSetting::HasRoomBefore(std::size_t index) const {
  const zwDocxTextLine &above = paragraph.lines[index - 1], &line = paragraph.lines[index];
  if (paragraph.alignment == DocxAlignment::Justified || above.wrap) return false;
  const bool keeps_to_start =
      paragraph.alignment == (is_from_right ? DocxAlignment::Right : DocxAlignment::Left);
  const int room = keeps_to_start && !(paragraph.IsFlowTag() && IsNarrowDisplay(paragraph))
                       ? GetSpaceAfter(above)
                       : GetAvailableWidth(paragraph) - above.Width();
  return room > line.GetFirstWordWidth(Way()) + 3 * paragraph.averageSpaceWidth;
}

// Programs that weigh all lines of a paragraph end a few of them early.
bool zwDocxParagraphSetting::HasWeighedLines() const {
  constexpr int least_lines_for_each = 3;
  int early = 0;
  for (std::size_t i = 1; i < paragraph.lines.size(); ++i)
    early += HasRoomBefore(i);
  return early * least_lines_for_each <= line_count;
}

// Up to the edge of the paragraph, or to a picture that its lines go around.
int zwDocxParagraphSetting::GetSpaceAfter(const zwDocxTextLine& line) const {
  DocxBox room = paragraph.bounds;
  if (paragraph.GetWrapType() == DocxWrapType::Square) {
    const DocxBox picture = paragraph.wrap->box.Inflated(line_pitch / 2);
    if (picture.MeetsVertically(line.bounds) && picture.right < line.bounds.left)
      room.left = std::max(room.left, picture.right);
    if (picture.MeetsVertically(line.bounds) && picture.left > line.bounds.right)
      room.right = std::min(room.right, picture.left);
  }
  return is_from_right ? line.bounds.left - room.left : room.right - line.bounds.right;
}

bool zwDocxParagraphSetting::BreaksLineBefore(std::size_t index) const {
  if (paragraph.tocEntry) return true;
  if (!paragraph.GetSettings().UseLineBreaks) return false;
  const zwDocxTextLine &above = paragraph.lines[index - 1], &line = paragraph.lines[index];
  const zwDocxTextWriter& previous = *above.runs.back();
  // Tabs lead to their stops only on the line that they were made for, or to the indent of all.
  const bool keeps_tabs =
      above.runs[0]->HasMarker() || (index == 1 && paragraph.HangsBehindLabel());
  if (line.runs[0]->tabBefore || line.HasTabs() || (above.HasTabs() && !keeps_tabs)) return true;
  if (breaks_each_line_ || !(paragraph.IsFlowTag() || IsPlacedProse())) return true;
  const int space_left = GetSpaceAfter(above);
  const int first_word = line.GetFirstWordWidth(Way());
  if (paragraph.alignment == DocxAlignment::Justified && line_count > 3) return false;
  if (paragraph.alignment == DocxAlignment::Center && space_left > 3 * line_pitch) return true;
  if (HasRoomBefore(index) && !(zwDocxIsLower(line.runs[0]->text[0]) && has_weighed_lines_))
    return true;
  if (paragraph.HasMarker() || paragraph.FirstRun().HasMarker()) return false;
  // With more room than it had, the line would take in the next word.
  if (is_widened_ && right - previous.bounds.right > first_word) return true;
  if (zwDocxIsDashLine(previous.text) || space_left > 8 * line_pitch) return true;
  if (previous.EndsSentence() && space_left > 5 * line_pitch) return true;
  // Lines of "name: value"; a colon somewhere in prose says nothing of its other lines.
  return HasColon(above) && (HasColon(line) || previous.text.ends_with(u':')) &&
         paragraph.GetWrapType() != DocxWrapType::Square;
}

bool zwDocxParagraphSetting::EndsInSoftHyphen(const zwDocxTextWriter& line_end,
                                              const zwDocxTextWriter& next) const {
  return paragraph.layout->package.known_words.IsSoftHyphen(line_end.text, next.text,
                                                            !looks_justified_);
}

// After a line that ends with this item.
bool zwDocxParagraphSetting::GoesOnWithBlank(const Item& item, const zwDocxTextWriter& next) {
  std::u16string text = item.run->text;
  if (item.run->is_from_right) std::ranges::reverse(text);
  const char16_t before = item.has_blank ? u' ' : u'x';
  return !qvIsIdeograph(text.back()) && !qvEndsWithinWord(before + text, next.text);
}

void zwDocxParagraphSetting::CollectItems() {
  const auto get_stop = [&](const zwDocxTextWriter& run) {
    const auto cell = cells_.find(&run);
    return cell != cells_.end() ? cell->second
                                : TabStop{is_from_right ? run.bounds.right : run.bounds.left};
  };
  for (std::size_t index = 0; index < paragraph.lines.size(); ++index) {
    const zwDocxTextWriter* previous = nullptr;
    const int line_left = left + (index == 0 ? std::min(first_line_indent, 0) : 0);
    int passed = is_from_right ? right : line_left;
    for (const auto& [run, follows_tab, follows_blank] :
         zwDocxInTypedOrder(paragraph.lines[index], is_from_right)) {
      if (run->IsLeader()) continue;
      const bool follows_plain = !items.empty() && !ShowsWhiteSpace(*items.back().run);
      Item item{run, follows_plain ? items.back().run : run, previous == nullptr};
      if (previous && run->tocPart == DocxTocPart::PageNumber) {
        item.tabs = 1;
      } else if (previous && follows_tab && run->GetWrapType() != DocxWrapType::Inline) {
        passed = is_from_right ? previous->bounds.left : std::max(passed, previous->bounds.right);
        item.tabs = CountTabs(passed, get_stop(*run));
      } else if (previous) {
        item.has_blank = follows_blank || follows_tab;
      } else if (index == 0) {
        // The label of an item has its own, and the rows of a table need one.
        if (cells_.contains(run) && !paragraph.HasMarker() && paragraph.lines[0].HasTabs())
          item.tabs = CountTabs(line_left, get_stop(*run));
      } else if (BreaksLineBefore(index)) {
        item.breaks_line = true;
        if (cells_.contains(run)) item.tabs = CountTabs(left, get_stop(*run));
      } else {
        zwDocxTextWriter& line_end = *items.back().run;
        item.has_blank = GoesOnWithBlank(items.back(), *run);
        if (!line_end.is_from_right && EndsInSoftHyphen(line_end, *run)) {
          line_end.removedHyphenWidth = std::max(line_end.advances.back(), 1);
          ++soft_hyphens;
        }
      }
      items.push_back(item);
      if (item.tabs > 0 && !is_from_right) passed = get_stop(*run).place;
      previous = run;
    }
  }
}

// Some files name the bracket that was typed, others the one that is seen. Where they are read from
// the right, these are not the same, and the right ones make pairs.
void zwDocxParagraphSetting::MendBrackets() {
  constexpr std::u16string_view brackets = u"()[]{}";
  int pairs[2] = {}, open[2] = {};
  for (const Item& item : items) {
    if (!item.run->is_from_right) continue;
    for (std::size_t i = item.run->text.size(); i-- > 0;) {
      const std::size_t kind = brackets.find(item.run->text[i]);
      if (kind == brackets.npos) continue;
      const std::size_t opened_by = kind % 2;
      ++open[opened_by];
      if (open[1 - opened_by] > 0) {
        --open[1 - opened_by];
        ++pairs[1 - opened_by];
      }
    }
  }
  // Turning the text is going to change those that are seen into those that are typed.
  int& all_pairs = paragraph.layout->package.typed_bracket_pairs;
  all_pairs += pairs[0] - pairs[1];
  if (pairs[0] == pairs[1] ? all_pairs <= 0 : pairs[0] < pairs[1]) return;
  for (const Item& item : items) {
    if (!item.run->is_from_right) continue;
    for (char16_t& character : item.run->text) {
      const std::size_t kind = brackets.find(character);
      if (kind != brackets.npos) character = brackets[kind ^ 1];
    }
  }
}
