/*
 * Edits a run of characters and compares it with its neighbours on the page. Text, advances and
 * natural advances run in parallel, one entry for each UTF-16 unit, and the edits keep them
 * equally long so that an index means the same in all three. Trimming, splitting and appending
 * also move the edges of the box, so that the advances still add up to its width. The searches by
 * place rely on this: they start at the left edge and add up advances.
 */
#include "export/docx/text/text_writer.h"

#include <cmath>
#include <numeric>
#include <ranges>

#include "core/text/written_number.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/text/characters.h"
#include "fonts/sign_fonts.h"
#include "report/text/layout/format_text.h"

namespace {

// Dots and dashes that lead the eye are spaced at will.
bool IsLeaderText(std::u16string_view text) {
  // Only the two ends are compared, so "..." and ". . ." both count.
  return text.size() >= 3 && text.front() == text.back() &&
         (text.front() == u'.' || zwDocxIsDashChar(text.front()));
}

// Marks and the second half of a surrogate pair belong to the unit before them, so a cut in front
// of one would tear a character apart.
bool ContinuesCharacter(char16_t unit) {
  return zwDocxIsMark(unit) || (unit >= 0xDC00 && unit <= 0xDFFF);
}

bool IsNoBlank(char16_t character) {
  return character != u' ';
}

}  // namespace

void zwDocxTextWriter::RegisterRunStyle() {
  // The face name is asked for with the text, so a change of the text can call for another style
  // just as a change of the format does.
  runStyle = layout->package.Styles().FindOrAdd({.face_name = fontWriter->FaceName(text),
                                                 .size = fontSize,
                                                 .color = textColor,
                                                 .italic = italic,
                                                 .bold = bold,
                                                 .strike = strike,
                                                 .underline = underline,
                                                 .underline_color = underlineColor,
                                                 .highlighted = highlight,
                                                 .highlight_color = highlightColor});
}

void zwDocxTextWriter::SpellSigns() {
  if (std::ranges::none_of(text, qvIsPrivateSign) || fontWriter->IsEmbedded()) return;
  const qvSigns signs = qvSignsOfFace(UTF8ToWide(fontWriter->FaceName(text)));
  if (signs == qvSigns::None || signs == qvSigns::OtherDingbats) return;
  std::u16string spelled;
  for (const char16_t unit : text) {
    // The cast keeps the low byte: 0xF0B7 is looked up as 0xB7. One sign that can't be spelled as
    // a single unit leaves the whole text as it was; a text that is replaced keeps its length, and
    // so its advances still fit.
    const std::u16string sign = qvIsPrivateSign(unit)
                                    ? qvTextOfSign(signs, static_cast<unsigned char>(unit))
                                    : std::u16string(1, unit);
    // A dingbat without a character of its own would become a bullet.
    if (sign.size() != 1 || (signs != qvSigns::Symbol && sign == u"\u2022")) return;
    spelled += sign;
  }
  text = spelled;
  RegisterRunStyle();
}

DocxRunExtras zwDocxTextWriter::GetExtras() const {
  return {.spacing = characterSpacing,
          .script = script,
          .position = position,
          .outline = outline,
          .scale = scale,
          .highlighted = highlight,
          .highlight_color = highlightColor,
          .from_right = is_from_right};
}

// ---- Editing ---------------------------------------------------------------------------

int zwDocxTextWriter::RemoveChars(std::size_t start, std::size_t count) {
  // The range must lie inside the text, as the iterators aren't checked. Callers move an edge of
  // the box by the width they get back.
  const auto first = advances.begin() + start;
  const int width = std::accumulate(first, first + count, 0);
  advances.erase(first, first + count);
  naturalAdvances.erase(naturalAdvances.begin() + start, naturalAdvances.begin() + start + count);
  text.erase(start, count);
  return width;
}

void zwDocxTextWriter::TrimOuterBlanks() {
  const std::size_t first = text.find_first_not_of(u' ');
  if (first == text.npos) return;
  const std::size_t end = text.find_last_not_of(u' ') + 1;
  // The end is cut first, since cutting the front would make `end` point too far. For " ab " with
  // advances 50, 100, 100 and 40, the right edge moves in by 40 and then the left by 50.
  if (end < text.size()) {
    const int width = RemoveChars(end, text.size() - end);
    bounds.right -= width;
    // At least 1 is added, so that a blank drawn without any width is still noticed by the tests
    // for a width above 0.
    trailingBlankWidth += std::max(width, 1);
  }
  if (first > 0) {
    const int width = RemoveChars(0, first);
    bounds.left += width;
    leadingBlankWidth += std::max(width, 1);
  }
}

std::unique_ptr<zwDocxTextWriter> zwDocxTextWriter::SplitOffFront(std::size_t index) {
  while (index < text.size() && ContinuesCharacter(text[index]))
    ++index;
  // A trimmed run begins and ends with something other than a blank, so an index strictly inside
  // it leaves a character for both parts.
  if (index == 0 || index >= text.size() || rotation != 0) return nullptr;
  auto front = std::make_unique<zwDocxTextWriter>(*this);
  front->RemoveChars(index, text.size() - index);
  // For "ab cd" from 100 with advances 50, 50, 20, 60 and 60, index 3 cuts at 220. Trimming then
  // ends the front at 200 and notes a trailing blank of 20.
  const int cut = std::min(bounds.left + RemoveChars(0, index), bounds.right);
  front->bounds.right = bounds.left = cut;
  // The widths at the cut start from zero because trimming adds to them. The outer ones stay: the
  // front keeps the leading blank, this run the trailing one.
  front->trailingBlankWidth = leadingBlankWidth = front->innerGapWidth = 0;
  front->TrimOuterBlanks();
  TrimOuterBlanks();
  front->firstBounds.right = front->bounds.right;
  firstBounds.left = bounds.left;
  // What marks the beginning goes with it.
  names.clear();
  marker.reset();
  lineStart = tabBefore = false;
  tabStopX = tabGap = 0;
  // The copy already points to the partner; the partner must now point back to the front, and this
  // run lets go of it.
  if (dropCapPartner) std::exchange(dropCapPartner, nullptr)->dropCapPartner = front.get();
  return front;
}

std::size_t zwDocxTextWriter::CountCharactersBefore(int x) const {
  std::size_t count = 0;
  // The smaller of the two advances gives the middle, so a gap behind a letter doesn't push it to
  // the right. From 100 with advances of 60, the middles are 130, 190 and 250, and x = 200 gives
  // 2.
  for (int place = bounds.left; count < text.size(); place += advances[count++]) {
    if (place + std::min(advances[count], naturalAdvances[count]) / 2 >= x) break;
  }
  return count;
}

std::size_t zwDocxTextWriter::FindWordAt(int x) const {
  constexpr int tolerance = 20;
  const std::size_t index = CountCharactersBefore(x);
  if (index == 0 || index >= text.size() || text[index - 1] != u' ') return 0;
  const auto end = advances.begin() + static_cast<std::ptrdiff_t>(index);
  const int start = std::accumulate(advances.begin(), end, bounds.left);
  return zwDocxIsNear(start, x, tolerance) ? index : 0;
}

std::size_t zwDocxTextWriter::FindBlankAround(const DocxBox& box) const {
  const int tolerance = metrics.blank / 3;
  if (box.left < bounds.left || box.right > bounds.right) return 0;
  int left = bounds.left;
  // Blanks in a row are measured as one, other characters one at a time. With a tolerance of 20, a
  // box from 300 to 400 is matched by a blank from 310 to 385.
  for (std::size_t first = 0, end = 0; first < text.size() && left < box.left + tolerance;
       first = end) {
    int right = left;
    do {
      right += advances[end++];
    } while (end < text.size() && text[first] == u' ' && text[end] == u' ');
    if (text[first] == u' ' && left <= box.left + tolerance && right >= box.right - tolerance)
      return first;
    left = right;
  }
  return 0;
}

int zwDocxTextWriter::GetFirstWordWidth() const {
  const bool has_blanks = text.empty() || !qvIsIdeograph(text[0]);
  // Before an ideograph no blank is looked for: the first character counts as a word. Otherwise,
  // min turns a search that finds no blank into the whole length.
  const std::size_t length = has_blanks ? std::min(text.find(u' '), text.size()) : 1;
  return std::accumulate(advances.begin(), advances.begin() + length, 0);
}

int zwDocxTextWriter::GetLastWordWidth() const {
  // Without a blank, npos + 1 wraps to 0 and the whole text is measured.
  return std::accumulate(advances.begin() + static_cast<std::ptrdiff_t>(text.rfind(u' ') + 1),
                         advances.end(), 0);
}

bool zwDocxTextWriter::IsCellBefore(const zwDocxTextWriter& next) const {
  const std::u16string_view own = text, other = next.text;
  // The gap must be wider than one and a half blanks: with a blank of 60, 90 is too little and 91
  // is enough.
  return 2 * (next.bounds.left - bounds.right) > 3 * metrics.blank &&
         qvIsNumberInTable(own.substr(own.rfind(u' ') + 1)) &&
         qvIsNumberInTable(other.substr(0, other.find(u' ')));
}

bool zwDocxTextWriter::IsBelowTabStop(int x) const {
  if (rotation != 0) return false;
  constexpr int tolerance = 5;
  return layout->runs.Any(
      {x - tolerance, bounds.top - 3 * textHeight, x + tolerance, bounds.top},
      [&](const zwDocxTextWriter& above) {
        // The match has to lie wholly above this run, within three text heights, and differ by no
        // more than a tenth in height.
        return above.splitDone && above.rotation == 0 && above.baseline < bounds.top &&
               zwDocxIsNear(above.bounds.left, x, tolerance) &&
               zwDocxIsNear(above.textHeight, textHeight, zwDocxPercentOf(textHeight, 10));
      });
}

void zwDocxTextWriter::Append(const zwDocxTextWriter& next, bool with_blank) {
  // The gap goes into the new blank or into the last advance, which needs a text that isn't empty.
  // Runs from 100 to 300 and from 360 to 500 thus give 200 + 60 + 140 = 400, the width of the
  // joined box.
  const int gap = next.bounds.left - bounds.right;
  if (with_blank) {
    text += u' ';
    advances.push_back(gap);
    naturalAdvances.push_back(metrics.blank);
  } else {
    advances.back() += gap;
  }
  text += next.text;
  advances.insert(advances.end(), next.advances.begin(), next.advances.end());
  naturalAdvances.insert(naturalAdvances.end(), next.naturalAdvances.begin(),
                         next.naturalAdvances.end());
  // Only what exceeds two blanks counts as unusual: with a blank of 60, a gap of 200 adds 80.
  innerGapWidth += next.innerGapWidth + std::max(gap - 2 * metrics.blank, 0);
  trailingBlankWidth = next.trailingBlankWidth;
  tightening = std::max(tightening, next.tightening);
  bounds.right = next.bounds.right;
  firstBounds.right = next.firstBounds.right;
}

void zwDocxTextWriter::RemoveBlank(std::size_t index) {
  // The index must be at least 1. The sum of the advances stays the same, so the box needs no
  // change.
  advances[index - 1] += advances[index];
  const auto place = static_cast<std::ptrdiff_t>(index);
  advances.erase(advances.begin() + place);
  naturalAdvances.erase(naturalAdvances.begin() + place);
  text.erase(index, 1);
}

void zwDocxTextWriter::Offset(int dx, int dy) {
  bounds = bounds.Moved(dx, dy);
  firstBounds = firstBounds.Moved(dx, dy);
}

// ---- Among its neighbours --------------------------------------------------------------

bool zwDocxTextWriter::IsSameBaseline(const zwDocxTextWriter& other) const {
  return zwDocxIsNear(baseline, other.baseline, zwDocxPercentOf(textHeight, 5));
}

bool zwDocxTextWriter::IsScriptOf(const zwDocxTextWriter& other) const {
  constexpr float largest = 24;
  if (script != 0 || fontSize > largest || other.fontSize > largest) return false;
  // The boxes of some fonts, like those of formulas, have little to do with their size.
  const float size = other.script == 0 ? fontSize / other.fontSize : 1;
  // The larger shortfall decides, that of the box or that of the font size. A script already has
  // the font size of its base, so beside one only the boxes are compared.
  const int shortfall = std::max((other.textHeight - textHeight) * 100 / other.textHeight,
                                 static_cast<int>(std::lround(100 * (1 - size))));
  const int rise = other.baseline - baseline;
  const int percent = std::abs(rise) * 100 / other.textHeight;
  // Those of browsers are only a sixth smaller than the text, but clearly raised or lowered.
  const int least_shortfall = percent >= 15 ? 15 : 20;
  // A run 160 high whose baseline is 60 above that of one 240 high falls short by 33 percent and
  // rises by 25, so it is a superscript. With the same baseline, percent is 0 and neither range
  // fits.
  return shortfall >= least_shortfall && shortfall <= 60 &&
         (rise > 0 ? percent >= 10 && percent <= 60 : percent >= 3 && percent <= 40);
}

bool zwDocxTextWriter::BecomeScriptOf(const zwDocxTextWriter& other) {
  if (!IsScriptOf(other)) return false;
  // The shift must be taken before the baseline is replaced. The font size becomes that of the
  // base, so the style has to be registered again afterwards.
  script = other.baseline - baseline;
  baselineBeforeShift = std::exchange(baseline, other.baseline);
  fontSize = other.fontSize;
  return true;
}

bool zwDocxTextWriter::HasNoObstacleTo(const zwDocxTextWriter& other) const {
  // The strip is 20 high and stays 10 clear of both runs. When they are less than 20 apart it
  // turns inside out, and nothing can stand between them.
  const DocxBox between{other.bounds.right + 10, other.baseline - 10, bounds.left - 10,
                        other.baseline + 10};
  return between.left > between.right || !layout->HasTextOrShapeOverlapping(between);
}

bool zwDocxTextWriter::HasPictureWordAfter(const zwDocxTextWriter& before) const {
  return rotation == 0 && before.bounds.right < bounds.left &&
         layout->HasPictureWord(
             {before.bounds.right, baseline - ascent / 2, bounds.left, baseline});
}

bool zwDocxTextWriter::StandsApartFrom(const zwDocxTextWriter& before) const {
  // A trimmed blank counts however narrow it was; without one, the gap must exceed half a blank.
  return before.trailingBlankWidth > 0 || leadingBlankWidth > 0 ||
         bounds.left - before.bounds.right > metrics.blank / 2;
}

bool zwDocxTextWriter::IsDuplicateOf(const zwDocxTextWriter& other) const {
  // Where a blank was only a gap, one copy may have it and the other not.
  if (&other == this || !std::ranges::equal(text | std::views::filter(IsNoBlank),
                                            other.text | std::views::filter(IsNoBlank)))
    return false;
  // Widening the first factor makes the product 64 bits wide. The share is taken of this run's own
  // area, so swapping the two runs can change the answer.
  const std::int64_t shared =
      std::int64_t{bounds.HorizontalOverlap(other.bounds)} * bounds.VerticalOverlap(other.bounds);
  return bounds.IsSameWithin(other.bounds, 10) || shared * 100 / bounds.Area() > 50;
}

bool zwDocxTextWriter::OverlapKind(const zwDocxTextWriter& other) const {
  const DocxBox& box = other.bounds;
  if (zwDocxIsNear(bounds.top, box.top, 20) && zwDocxIsNear(bounds.bottom, box.bottom, 20) &&
      (zwDocxIsNear(bounds.left, box.left, 20) || zwDocxIsNear(bounds.right, box.right, 20)))
    return true;
  // Runs that don't share their edges must overlap by more than a quarter of the other's width and
  // height. A blank trimmed from this run rules that out.
  return bounds.HorizontalOverlap(box) > box.Width() / 4 &&
         bounds.VerticalOverlap(box) > box.Height() / 4 && leadingBlankWidth == 0 &&
         trailingBlankWidth == 0;
}

bool zwDocxTextWriter::IsSameFormat(const zwDocxTextWriter& other) const {
  // Each font is asked with its own run's text. Leaders may differ in spacing, but in nothing
  // else.
  return bold == other.bold && italic == other.italic &&
         fontWriter->FaceName(text) == other.fontWriter->FaceName(other.text) &&
         std::fabs(fontSize - other.fontSize) <= 0.5f && strike == other.strike &&
         underline == other.underline && highlight == other.highlight &&
         zwDocxIsNearColor(textColor, other.textColor) &&
         zwDocxIsNearColor(underlineColor, other.underlineColor) &&
         zwDocxIsNearColor(highlightColor, other.highlightColor) &&
         (zwDocxIsNear(characterSpacing, other.characterSpacing, 5) || IsLeaderText(text));
}

bool zwDocxTextWriter::StartsSentence() const {
  // Whatever isn't lower case counts as a beginning, digits and quotation marks included.
  return HasMarker() || dropCapital || text.empty() || !zwDocxIsLower(text.front());
}

bool zwDocxTextWriter::EndsSentence() const {
  return zwDocxEndsSentence(text);
}
