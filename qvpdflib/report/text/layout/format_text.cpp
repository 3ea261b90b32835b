// The layout itself: measuring, breaking lines, aligning them.
#include "report/text/layout/format_text.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "dc/text/text_line.h"
#include "fonts/glyph_text.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/document/engine_state.h"
#include "report/text/layout/ideographs.h"
#include "report/text/layout/visual_order.h"

namespace {

constexpr char16_t no_break_space = 0xA0;
constexpr char16_t soft_hyphen = 0xAD;
// Stands for what isn't drawn: the second letter of a ligature, a hyphen within a line. It counts
// as Arabic itself.
constexpr char16_t not_drawn = 0xFE75;

bool IsBlank(char16_t character) {
  return character == u' ' || character == u'\t';
}

bool IsLetter(char16_t unit) {
  return ToUpper(unit) != ToLower(unit);
}

bool IsSecondUnit(char16_t unit) {
  return unit >= 0xDC00 && unit <= 0xDFFF;
}

FString InColor(const qvString& text, COLORREF color) {
  TextFormat format;
  format.Set(TextAttribute::Colour, static_cast<std::int32_t>(color));
  return FString(text, format);
}

// For a matrix without a shift the center stays where it is: it is moved to the origin, the matrix
// applied, and the move taken back.
qvMatrix About(qvPointF center, const qvMatrix& matrix) {
  return qvMatrix::Translation(-center.x, -center.y)
      .Then(matrix)
      .Then(qvMatrix::Translation(center.x, center.y));
}

qvPointF CenterOf(const qvRectF& box) {
  return {(box.left + box.right) / 2, (box.top + box.bottom) / 2};
}

// Counter-clockwise, and exact.
qvMatrix QuarterTurns(int count) {
  qvMatrix turns;
  // The mask brings negative counts into range too: -1 becomes 3, and three turns one way are one
  // turn the other.
  for (int i = count & 3; i > 0; --i)
    turns = turns.Then({0, -1, 1, 0, 0, 0});
  return turns;
}

}  // namespace

// The shape is applied before the rotation, both around origin. The angle comes in tenths of a
// degree, counter-clockwise, and the rotation is given degrees of the opposite sign.
qvMatrix qvTurnText(qvPointF origin, float angle, const qvMatrix& shape) {
  if (angle == 0 && shape.IsIdentity()) return {};
  return About(origin, shape.Then(qvMatrix::Rotation(-angle / 10)));
}

// Not in a number, nor between blanks.
bool qvIsBehindHyphen(std::u16string_view text, std::size_t index) {
  // The index is that of the character after the hyphen, so the smallest that can do is 2.
  // IsLetter needs a difference between upper and lower case, which rules out digits: "12-13"
  // doesn't break, and neither does a hyphen at the very end.
  if (index < 2 || index >= text.size()) return false;
  const char16_t hyphen = text[index - 1];
  return (hyphen == u'-' || hyphen == soft_hyphen) && IsLetter(text[index - 2]) &&
         IsLetter(text[index]);
}

void qvReadAsTyped(qvTextLayout& layout, const qvString& text) {
  // The two flags exclude each other here. TakeText drops orders_words again when the text has
  // nothing that is read from the right.
  layout.right_to_left = text.IsUnicode() && qvIsReadFromRight(text.ToWide());
  layout.orders_words = !layout.right_to_left;
}

qvFormatText::qvFormatText(const FString& text, const qvTextFont& font, const qvTextLayout& layout)
    : layout_(layout), font_key_(font.GetKey()) {
  // Has to come first: it fills shown_ and settles the direction flags, on which the choice of
  // joining below depends.
  TakeText(text);
  const bool joins = NeedsJoining(font);
  if (joins) {
    // With neither flag set the letters already stand in the order in which they are seen, so they
    // are joined in that order. Either way shown_ must keep its length, because it shares its
    // indexes with text_.
    const bool is_seen = !layout_.right_to_left && !layout_.orders_words;
    shown_ = is_seen ? qvJoinSeenArabic(shown_, not_drawn) : qvJoinArabic(shown_, not_drawn);
  }
  const auto make_parts = [&](bool has_ligatures) {
    std::u16string needed;  // the characters that the fonts must have
    if (has_ligatures) needed = shown_;
    // No font is to be asked for the placeholder. The character before it is asked for a second
    // time instead, so both units of a ligature need the same thing.
    for (std::size_t at = 1; at < needed.size(); ++at) {
      if (needed[at] == not_drawn) needed[at] = needed[at - 1];
    }
    qvTextFont with_key = font;
    with_key.key = font_key_;
    return qvMakeTextParts(rich_text_, has_ligatures ? needed : shown_, with_key);
  };
  std::vector<qvTextPart> parts = make_parts(joins);
  // FindLigatures changes shown_, so the fonts are chosen anew for what it holds now. Where the
  // word still falls to another font, SpellLigatures puts the letters back.
  if (!joins && font.own && FindLigatures(parts, *font.own)) {
    parts = make_parts(true);
    SpellLigatures(parts);
  }
  if (font.own && !layout_.right_to_left && !layout_.orders_words) TurnBrackets(parts, *font.own);
  TakeParts(std::move(parts));
}

// In words for which the font lacks a letter that it shows in ligatures only.
bool qvFormatText::FindLigatures(const std::vector<qvTextPart>& parts, const qvPDFFont& font) {
  bool has_any = false;
  std::size_t start = 0;
  for (const qvTextPart& part : parts) {
    const std::size_t end = std::min(start + part.length, shown_.size());
    // Only parts that another font shows in place of the text's own one are looked at; elsewhere
    // that font already does.
    const bool lacks_letters = part.stands_for && &part.stands_for->GetRoot() == &font.GetRoot();
    for (std::size_t at = start; lacks_letters && at + 1 < end; ++at) {
      const char16_t sign = qvSignOfLigature(shown_[at], shown_[at + 1]);
      // The sign is taken only if the font has it and lacks at least one of the two letters. Both
      // units must lie in the same part, which the loop's condition sees to.
      if (sign == 0 || !font.FindShownCode(sign) ||
          (font.FindShownCode(shown_[at]) && font.FindShownCode(shown_[at + 1])))
        continue;
      // The sign takes the place of the first letter and the placeholder that of the second, so
      // the length stays the same.
      shown_[at] = sign;
      shown_[++at] = not_drawn;
      has_any = true;
    }
    start = end;
  }
  return has_any;
}

// Where another font shows the word all the same.
void qvFormatText::SpellLigatures(const std::vector<qvTextPart>& parts) {
  std::size_t start = 0;
  for (const qvTextPart& part : parts) {
    const std::size_t end = std::min(start + part.length, shown_.size());
    for (std::size_t at = start; part.stands_for && at < end; ++at) {
      // The letters come from text_, which never held the sign that FindLigatures put in.
      if (!qvIsSignOfLigature(shown_[at])) continue;
      shown_[at] = text_[at];
      shown_[at + 1] = text_[at + 1];
    }
    start = end;
  }
}

// The text has the brackets of Hebrew and Arabic lines as its own font calls them. Another one that
// shows them may do otherwise.
void qvFormatText::TurnBrackets(const std::vector<qvTextPart>& parts, const qvPDFFont& font) {
  // Nothing is to be turned in a text without such letters, or if its own font already names
  // brackets as they are typed.
  if (std::ranges::none_of(text_, qvIsRightToLeft) || !qvNamesBracketsAsTyped(font)) return;
  std::size_t start = 0;
  for (const qvTextPart& part : parts) {
    const std::size_t end = std::min(start + part.length, shown_.size());
    const bool turns = part.font && &part.font->GetRoot() != &font.GetRoot() &&
                       !qvNamesBracketsAsTyped(*part.font);
    for (std::size_t at = start; turns && at < end; ++at) {
      // A character that brings its own codes isn't looked up by its name, so it is left as it is.
      if (GetCodesOf(part, at).empty()) shown_[at] = qvWithMirroredBrackets({shown_[at]}).front();
    }
    start = end;
  }
}

qvFormatText::qvFormatText(const qvString& text, COLORREF color, const qvTextFont& font,
                           const qvTextLayout& layout)
    : qvFormatText(InColor(text, color), font, layout) {}

qvFormatText::qvFormatText(std::u16string text, std::vector<qvTextPart> parts,
                           const qvTextLayout& layout)
    : layout_(layout) {
  // The parts come with their fonts chosen, so joining, ligatures and brackets are passed over,
  // and only the text and its layout are prepared.
  TakeText(FString(qvString::FromWide(text)));
  TakeParts(std::move(parts));
}

// A font that was read has a glyph for each form of a letter, or for some of them.
bool qvFormatText::NeedsJoining(const qvTextFont& font) const {
  // Without an own font only the direction tells. With one, joining is needed if the text has
  // letters to join, or if words are to be ordered and the font lacks one of their letters as it
  // stands.
  if (!font.own) return layout_.right_to_left || layout_.orders_words;
  if (qvHasLettersToJoin(shown_)) return true;
  return layout_.orders_words && std::ranges::any_of(shown_, [&](char16_t character) {
           return qvIsRightToLeft(character) && !font.own->FindShownCode(character);
         });
}

void qvFormatText::TakeText(const FString& text) {
  rich_text_ = text;
  // Hidden before anything else sees them, so that neither a break nor a device gives them away.
  for (int i = 0; layout_.masked && i < text.GetLength(); ++i)
    rich_text_.SetCharAt(i, u'*');
  // For a masked text both strings hold the stars from here on, breaks included, so such a text
  // has no breaks to find.
  shown_ = text_ = rich_text_.GetPlainText().ToWide();
  for (char16_t& character : shown_) {
    // Breaks, tabs and other controls are measured and drawn as blanks. What they are is still
    // asked of text_, where a no-break space also stays distinct and so doesn't let a line break.
    if (character < u' ' || character == no_break_space) character = u' ';
  }
  // From here on the flag means that there is something to order, and it is never set together
  // with right_to_left.
  layout_.orders_words &= !layout_.right_to_left && std::ranges::any_of(shown_, qvIsRightToLeft);
  // Codes belong to places in the text, which ordering changes.
  if (layout_.right_to_left || layout_.orders_words || layout_.masked) rich_text_.SetCodes({});
  layout_.breaks_at_hyphens &= !layout_.right_to_left && !layout_.orders_words;
  for (std::size_t at = 0; layout_.breaks_at_hyphens && at < text_.size(); ++at) {
    if (text_[at] != soft_hyphen) continue;
    // Shown as a hyphen for now, so that the fonts are chosen for one. The list is filled in the
    // order of the text, which the binary search in GetHyphenWidth and the single pass in
    // ShowSoftHyphensAtLineEnds rely on.
    shown_[at] = u'-';
    soft_hyphens_.push_back({at, 0});
  }
}

void qvFormatText::TakeParts(std::vector<qvTextPart> parts) {
  parts_ = std::move(parts);
  if (parts_.empty()) parts_.emplace_back();
  using Across = qvTextLayout::Across;
  const bool is_joined_paragraph = layout_.breaks_at_hyphens;
  // An indentation counts only where lines begin at the left: in left-aligned text, and in
  // justified text that breaks at hyphens.
  if (layout_.horizontal != Across::Left &&
      !(layout_.horizontal == Across::Justify && is_joined_paragraph))
    layout_.indentation = layout_.hanging = 0;
  given_box_ = layout_.box;
  if (layout_.quarter_turns % 2 != 0) {
    // For an odd number of quarter turns the text is laid out in a box with its sides exchanged
    // around the same center: 0, 0 to 400, 100 becomes 150, -150 to 250, 250. PlaceOnPage turns
    // the result back into the given box.
    layout_.box = About(CenterOf(given_box_), QuarterTurns(1)).BoundsOf(given_box_);
  }
  LayOut();
}

void qvFormatText::StartWithParts() {
  part_ends_.clear();
  part_numbers_.clear();
  std::size_t end = 0;
  for (const qvTextPart& part : parts_) {
    end = std::min(end + part.length, text_.size());
    // Ranges and parts go one for one here. TurnWords may later split them into more ranges, so
    // this is done afresh for each layout.
    part_numbers_.push_back(part_ends_.size());
    part_ends_.push_back(end);
  }
  part_ends_.back() = text_.size();
}

std::size_t qvFormatText::FindPart(std::size_t index) const {
  // Finds the range, not the part, and passes over empty ones. The index must be that of a
  // character: for the end of the text the answer lies behind the last range.
  return static_cast<std::size_t>(std::upper_bound(part_ends_.begin(), part_ends_.end(), index) -
                                  part_ends_.begin());
}

void qvFormatText::LayOut() {
  // An earlier layout may have put shown_ into the order in which it is seen. Lines have to be
  // broken in reading order, so that order is restored first; FitFontSize lays out many times
  // over.
  if (!unordered_.empty()) shown_ = unordered_;
  StartWithParts();
  tab_gaps_.clear();
  // Comes before the lines are broken, since the height of a line says how many of them the box
  // can have.
  MeasureHeights();
  soft_hyphens_.empty() ? MeasureWidths() : MeasureWithoutSoftHyphens();
  // An entry for each character, and no entries at all in a text without tabs; other methods tell
  // by that whether there are columns.
  if (HasTabs()) tab_gaps_.resize(text_.size());
  BreakLines();
  ShowSoftHyphensAtLineEnds();
  if (!tab_gaps_.empty()) MakeRoomForTabs();
  // Words are ordered within their lines, so the lines must be known by then.
  if ((layout_.right_to_left || layout_.orders_words) && !text_.empty()) OrderLines();
  PlaceLines();
  PlaceOnPage();
}

void qvFormatText::MeasureWithoutSoftHyphens() {
  // Measured twice: once as hyphens to learn their widths, then as nothing, so that within a line
  // they take no room. Breaking adds the width only where a line would end with one.
  for (const SoftHyphen& hyphen : soft_hyphens_)
    shown_[hyphen.index] = u'-';
  MeasureWidths();
  for (auto& [index, width] : soft_hyphens_) {
    width = GetCharWidth(index);
    shown_[index] = not_drawn;
  }
  MeasureWidths();
}

void qvFormatText::ShowSoftHyphensAtLineEnds() {
  if (soft_hyphens_.empty()) return;
  auto line = lines_.begin();
  // Hyphens and lines both go forward, so the search goes on from the line of the hyphen before.
  for (const SoftHyphen& hyphen : soft_hyphens_) {
    line =
        std::find_if(line, lines_.end(), [&](const Line& one) { return one.end > hyphen.index; });
    const bool ends_line = line != lines_.end() && line->end == hyphen.index + 1;
    // A hyphen at index 5 is seen only if its line ends at 6 with letters at 4 and 6. One before
    // an explicit break or at the end of the text stays unseen.
    if (ends_line && IsBehindHyphen(line->end)) shown_[hyphen.index] = u'-';
  }
  MeasureWidths();
}

void qvFormatText::OrderLines() {
  // Keeps the reading order for the next layout. shown_at_ tells for each character of the text
  // where it stands in shown_; breaks, which lie in no line, keep their own index.
  unordered_ = shown_;
  shown_at_.resize(text_.size());
  std::iota(shown_at_.begin(), shown_at_.end(), std::size_t{0});
  layout_.right_to_left ? SetFromRight() : TurnWords();
  // Characters have changed places, so the sums of their advances no longer hold.
  MeasureWidths();
}

// Such lines are set from the right, character by character: numbers and Latin words are turned
// beforehand.
void qvFormatText::SetFromRight() {
  for (const Line& line : lines_) {
    const std::u16string words = shown_.substr(line.start, line.end - line.start);
    const std::u16string seen = qvInVisualOrder(words, true);
    const std::vector<std::size_t> order = qvFindVisualOrder(words, true);
    // The order lists characters from left to right as they are seen, while shown_ runs from the
    // right. In a line from 10 to 15 the leftmost one therefore gets place 14.
    for (std::size_t i = 0; i < order.size(); ++i)
      shown_at_[line.start + order[i]] = line.end - 1 - i;
    std::ranges::reverse_copy(seen, &shown_[line.start]);
    for (std::size_t at = line.start; at + 1 < line.end; ++at) {
      // Turning the line around put the second unit of a pair before the first. They are exchanged
      // back, and the pair is stepped over so that it isn't exchanged again.
      if (IsSecondUnit(shown_[at])) std::swap(shown_[at], shown_[at + 1]), ++at;
    }
  }
}

// Each character keeps its look, and each column its place.
void qvFormatText::TurnWords() {
  std::vector<std::size_t> given;  // the part of each character
  // Spreads the parts over the characters: the ends 3 and 5 with the numbers 0 and 1 become 0, 0,
  // 0, 1, 1.
  for (std::size_t i = 0; i < part_ends_.size(); ++i)
    given.resize(part_ends_[i], part_numbers_[i]);
  std::vector<std::size_t> parts = given;
  for (const Line& line : lines_) {
    for (std::size_t start = line.start, end; start < line.end; start = end + 1) {
      // With tabs, each stretch between two of them is ordered by itself, so no word moves into
      // another column. Without a further tab the search answers the largest number, and the end
      // of the line is taken.
      end = tab_gaps_.empty() ? line.end : std::min(text_.find(u'\t', start), line.end);
      // A line goes by its first letter, so a Latin one is lent to it.
      const std::u16string words = u'A' + shown_.substr(start, end - start);
      // The lent letter sits at index 0 here and in the ordered words, so what belongs to the line
      // begins at 1. That is why the replacement copies from 1 and the loop below takes 1 off
      // again.
      const std::vector<std::size_t> order = qvFindVisualOrder(words);
      shown_.replace(start, end - start, qvInVisualOrder(words), 1);
      for (std::size_t i = 1; i < order.size(); ++i) {
        parts[start + i - 1] = given[start + order[i] - 1];
        shown_at_[start + order[i] - 1] = start + i - 1;
      }
    }
  }
  // Neighbours of the same part are gathered into ranges again: 0, 0, 1, 1, 0 gives the ends 2, 4,
  // 5 with the numbers 0, 1, 0. A part may thus own several ranges.
  part_ends_.clear();
  part_numbers_.clear();
  for (std::size_t at = 0; at < parts.size(); ++at) {
    if (at + 1 < parts.size() && parts[at + 1] == parts[at]) continue;
    part_ends_.push_back(at + 1);
    part_numbers_.push_back(parts[at]);
  }
}

// ---- Measuring ----

void qvFormatText::MeasureWidths() {
  // Counts the blanks before each character, so that those of a range are the difference of two
  // entries. Tabs and breaks count as well, since shown_ has them as blanks.
  blanks_.assign(1, 0);
  for (const char16_t character : shown_)
    blanks_.push_back(blanks_.back() + (character == u' '));
  places_.assign(text_.size() + 1, 0);
  std::size_t start = 0;
  for (std::size_t i = 0; i < part_ends_.size(); start = part_ends_[i++])
    MeasurePart(PartOf(i), start, part_ends_[i]);
  AddUpParts();
}

void qvFormatText::AddUpParts() {
  // Sums of the ranges' widths, each cut to whole twips: 10.7 and 5.6 give 0, 10, 15. GetWidth
  // reads them for ranges it covers whole, so they must be renewed whenever places_ changes.
  part_places_.assign(1, 0);
  std::size_t start = 0;
  for (const std::size_t end : part_ends_) {
    part_places_.push_back(part_places_.back() + std::trunc(places_[end] - places_[start]));
    start = end;
  }
}

void qvFormatText::MeasureHeights() {
  tallest_ = 0;
  float deepest = 0;
  const qvPDFFont* last = nullptr;
  const auto note = [&](const qvTextPart& part, std::size_t, std::size_t) {
    // The font that was asked for sets the height, not the one that shows letters in its place, so
    // a substitute doesn't move the lines.
    const qvPDFFont* const font = part.stands_for ? part.stands_for.get() : part.font.get();
    if (!font || std::exchange(last, font) == font) return;
    const qvLineHeights heights = qvGetLineHeights(*font);
    const float em = qvPointsToTwips(font->GetSize());
    // Raising a part takes from its descent and adds to its ascent. With 0.8 and 0.2 of an em of
    // 200, a rise of 50 leaves no descent and a height of 210, against 40 and 200 without it.
    const float descent = std::max(heights.descent * em - part.rise, 0.0f);
    tallest_ = std::max(tallest_, heights.ascent * em + part.rise + descent);
    deepest = std::max(deepest, descent);
  };
  text_.empty() ? note(parts_[0], 0, 0) : ForEachPart(0, text_.size(), note);
  ascent_ = std::max(tallest_ - deepest, 0.0f);
  line_height_ = tallest_;
  if (!text_.empty()) line_height_ += tallest_ * qvEngineState().line_spacing / 100;
  // A height given by the layout replaces the measured one together with its spacing.
  if (layout_.line_height > 0) line_height_ = layout_.line_height;
}

// Empty where the font is asked.
std::u16string_view qvFormatText::GetCodesOf(const qvTextPart& part, std::size_t index) const {
  return part.has_codes ? std::u16string_view(rich_text_.GetCodes()[index]) : std::u16string_view();
}

// A line is given for its stretch. A character has one code, whatever its number of units, unless
// the text knows its codes.
qvFormatText::Piece qvFormatText::MakePiece(const qvTextPart& part, std::size_t start,
                                            std::size_t end, const Line* line) const {
  const qvPDFFont& font = *part.font;
  const std::u16string_view characters = std::u16string_view(shown_).substr(0, end);
  const std::span<const float> advances = rich_text_.GetAdvances();
  const bool takes_text = font.TakesText();
  const bool is_stretched = line && line->extra_spacing != 0;
  Piece piece;
  std::u16string codes;
  if (takes_text) {
    // A font that takes text gets the characters themselves, less the placeholders, which it would
    // otherwise be asked to draw.
    codes = characters.substr(start);
    std::erase(codes, not_drawn);
    piece.codes = qvString::FromWide(codes);
  }
  // Without stretch, given advances or tabs the font's own widths will do, so no adjustments are
  // built.
  if (takes_text && !is_stretched && advances.empty() && tab_gaps_.empty()) return piece;

  const float em = std::max(qvPointsToTwips(font.GetSize()), 1e-3f);
  // Only the blank of a font that takes text is sure to be known as one by devices.
  const float word_spacing = takes_text ? 0 : layout_.word_spacing / 10 / em;
  // Adjustments are scaled along with the glyphs, so lengths on the page are divided by the scaled
  // em: 30 twips at an em of 200 and a scale of 150 are 30 / 300 = 0.1.
  const float scaled_em = em * part.stretch * layout_.horizontal_scale / 100;
  const float stretch = is_stretched && scaled_em != 0 ? line->extra_spacing / scaled_em : 0;
  const bool has_tabs = !tab_gaps_.empty() && scaled_em != 0;
  for (std::size_t next = start; next < end;) {
    const std::size_t at = next;
    const char32_t character = NextCharacter(characters, next);
    if (character == not_drawn) {
      // A ligature is one sign for two letters, so it also takes the advance given to the second;
      // otherwise what follows would move. A soft hyphen that isn't seen adds nothing.
      const bool ends_ligature = at > start && text_[at] != soft_hyphen;
      if (ends_ligature && at < advances.size()) piece.adjustments.back() += advances[at];
      continue;
    }
    const std::u16string_view own_codes = GetCodesOf(part, at);
    if (FString::IsShownByFormer(own_codes)) {
      if (!piece.adjustments.empty() && at < advances.size())
        piece.adjustments.back() += advances[at];
      continue;
    }
    float adjustment = at < advances.size() ? advances[at] : 0;
    if (has_tabs) adjustment += tab_gaps_[at] / scaled_em;
    if (character == u' ') {
      // Blanks from visible_end on hang over the end of a broken line, and stretching them would
      // not help to fill it.
      adjustment += word_spacing + (is_stretched && at < line->visible_end ? stretch : 0);
    }
    if (!own_codes.empty()) {
      codes += own_codes;
      // Of several codes for one character only the last carries the adjustment, so no gap opens
      // between them: two codes with 0.1 give 0 and 0.1.
      piece.adjustments.resize(codes.size());
      piece.adjustments.back() = adjustment;
      continue;
    }
    piece.adjustments.push_back(adjustment);
    // A character that the font lacks becomes code 0 and isn't left out, so codes and adjustments
    // stay in step.
    if (!takes_text) codes += font.FindShownCode(character).value_or(0);
  }
  if (!takes_text) piece.codes = qvString::FromWide(codes);
  return piece;
}

qvTextRun qvFormatText::MakeRun(const qvTextPart& part, const Piece& piece) const {
  // The run points to the codes of the piece, so the piece has to live as long as the run is used.
  return {.text = &piece.codes,
          .horizontal_scale = layout_.horizontal_scale * part.stretch,
          .character_spacing = layout_.character_spacing,
          .word_spacing = part.font->TakesText() ? layout_.word_spacing : 0,
          .adjustments = piece.adjustments,
          .rise = part.rise};
}

// Without any font only the spacing counts.
void qvFormatText::MeasureGaps(const qvTextPart& part, std::size_t start, std::size_t end) {
  constexpr float blank = 0.3f;  // em; wide enough for all readers to see two words
  const float em = part.stands_for ? qvPointsToTwips(part.stands_for->GetSize()) : 0;
  const float scale = part.stretch * layout_.horizontal_scale / 100;
  const std::span<const float> advances = rich_text_.GetAdvances();
  for (std::size_t at = start; at < end; ++at) {
    const float spacing =
        layout_.character_spacing + (shown_[at] == u' ' ? layout_.word_spacing : 0);
    // Each character is taken for a blank plus its given advance: at an em of 200 that is 60
    // twips, and a character spacing of 20 tenths adds 2. Without stands_for em is 0.
    const float width = (blank + (at < advances.size() ? advances[at] : 0)) * em + spacing / 10;
    places_[at + 1] = places_[at] + (IsBreak(at) ? 0 : width * scale);
  }
}

void qvFormatText::MeasurePart(const qvTextPart& part, std::size_t start, std::size_t end) {
  if (!part.font) return MeasureGaps(part, start, end);
  const Piece piece = MakePiece(part, start, end, nullptr);
  const qvTextLine line(*part.font, MakeRun(part, piece));
  const std::u16string_view characters = std::u16string_view(shown_).substr(0, end);
  std::size_t at = start;
  // Units that no code of their own shows get the place already reached, so they have no width.
  const auto pass_ligature = [&] {
    for (; at < end && (shown_[at] == not_drawn || FString::IsShownByFormer(GetCodesOf(part, at)));
         ++at)
      places_[at + 1] = places_[at];
  };
  double former = 0;  // codes of the same character
  std::size_t codes = 0;
  for (const float advance : line.Advances()) {
    pass_ligature();
    // If a character has several codes, their advances are gathered and only the last one moves on
    // to the next character. Without own codes the size is 0, and each advance counts at once.
    if (++codes < GetCodesOf(part, at).size()) {
      former += advance;
      continue;
    }
    codes = 0;
    const double behind = places_[at] + std::exchange(former, 0) + (IsBreak(at) ? 0 : advance);
    std::size_t next = at;
    NextCharacter(characters, next);
    // Both units of a pair end behind the glyph: a pair at 4 that is 10 wide and starts at 100
    // gives 110 for the entries 5 and 6, so the first unit has the whole width.
    while (at < next)
      places_[++at] = behind;
  }
  pass_ligature();
}

float qvFormatText::GetWidth(std::size_t start, std::size_t end) const {
  if (start >= end) return 0;
  const std::size_t first = FindPart(start);
  if (end <= part_ends_[first])
    return static_cast<float>(std::trunc(places_[end] - places_[start]));
  const std::size_t last = FindPart(end - 1);
  // The rest of the first range, the whole ones between from their sums, and the beginning of the
  // last. With the ends 3, 6 and 10, a width from 1 to 8 is made of 1 to 3, 3 to 6 and 6 to 8,
  // each cut to whole twips.
  return static_cast<float>(std::trunc(places_[part_ends_[first]] - places_[start]) +
                            part_places_[last] - part_places_[first + 1] +
                            std::trunc(places_[end] - places_[part_ends_[last - 1]]));
}

float qvFormatText::GetAdvance(const Line& line, std::size_t from, std::size_t to) const {
  // Blanks behind visible_end are left out on both sides, so only those that were stretched in
  // justifying add extra spacing.
  const std::uint32_t blanks =
      blanks_[std::min(to, line.visible_end)] - blanks_[std::min(from, line.visible_end)];
  return static_cast<float>(places_[to] - places_[from]) +
         line.extra_spacing * static_cast<float>(blanks);
}

// ---- Lines ----

std::size_t qvFormatText::GetMaxLines() const {
  // The last line needs no space below it.
  const float count = (line_height_ - tallest_ + std::fabs(layout_.box.Height())) / line_height_;
  constexpr float most = 1e9f;
  // A line height of 0 makes the count infinite or not a number. Neither is below the bound, so
  // the bound is the answer and the conversion stays in range.
  return static_cast<std::size_t>(count < most ? std::max(count, 1.0f) : most);
}

bool qvFormatText::IsWordBreak(char16_t character) const {
  if (IsBlank(character) || EndsLine(character)) return true;
  return layout_.breaks_words &&
         std::u16string_view(u";()+-*{}[]\u00A7").find(character) != std::u16string_view::npos;
}

bool qvFormatText::IsBehindHyphen(std::size_t index) const {
  return layout_.breaks_at_hyphens && qvIsBehindHyphen(text_, index);
}

// What a line that ends there needs for the soft hyphen that is seen then.
float qvFormatText::GetHyphenWidth(std::size_t end) const {
  // The end must be at least 1. The hyphen counts only if it is the last character before that
  // end.
  const auto hyphen = std::ranges::lower_bound(soft_hyphens_, end - 1, {}, &SoftHyphen::index);
  return hyphen != soft_hyphens_.end() && hyphen->index + 1 == end ? hyphen->width : 0;
}

bool qvFormatText::MayCutWord(std::size_t start, std::size_t end, float width) const {
  constexpr float little = 2;  // boxes
  const bool was_cut = start > 0 && !IsWordBreak(text_[start - 1]);
  // In a box with room for one line, a word that is a little too wide runs over the edge in one
  // piece: in a box of 100, one of 150 stays whole and one of 210 is cut. The rest of a cut word
  // may always be cut again.
  return was_cut || !layout_.limited_to_box || GetMaxLines() > 1 ||
         width > little * layout_.box.Width() || qvIsIdeograph(text_[start]) ||
         qvIsIdeograph(text_[end - 1]);
}

// How far a word goes that is wider than its line: one character at least.
std::size_t qvFormatText::FitWord(std::size_t start, std::size_t end, float room) const {
  std::size_t fits = start + 1;
  std::size_t beyond = end;
  // The first length is known or granted to fit and the last one isn't, and the gap between them
  // is halved until they touch. For two units or more the answer stays below the end, so
  // text_[fits] exists.
  while (fits + 1 < beyond) {
    const std::size_t middle = fits + (beyond - fits) / 2;
    (GetWidth(start, middle) <= room ? fits : beyond) = middle;
  }
  // Takes one unit more where the cut would fall between the two units of a pair.
  return fits + IsSecondUnit(text_[fits]);
}

// Where the places of the characters are given, a tab is one of them.
bool qvFormatText::HasTabs() const {
  return layout_.tab_width > 0 && !layout_.right_to_left && rich_text_.GetAdvances().empty() &&
         text_.find(u'\t') != std::u16string::npos;
}

// To the next stop before which half a blank has room, so that columns never touch. Answers the
// width.
float qvFormatText::WidenTab(std::size_t index, double x) {
  const double blank = places_[index + 1] - places_[index];
  // With stops every 100 and a blank of 20, a tab at 85 ends at 100, but one at 92 goes on to 200,
  // as less than half a blank would be left.
  const double stop = (std::floor((x + blank / 2) / layout_.tab_width) + 1) * layout_.tab_width;
  // What the tab needs beyond the blank it was measured as. This can be negative: from 85 to 100
  // it is -5.
  tab_gaps_[index] = static_cast<float>(stop - x - blank);
  return static_cast<float>(stop - x);
}

void qvFormatText::MakeRoomForTabs() {
  double shift = 0;
  for (std::size_t at = 0; at < tab_gaps_.size(); ++at) {
    // A gap moves all that stands behind its tab, so the gaps add up along the text.
    shift += tab_gaps_[at];
    places_[at + 1] += shift;
  }
  AddUpParts();
}

void qvFormatText::BreakLines() {
  lines_.clear();
  const std::size_t length = text_.size();
  std::size_t behind_tab = 0;  // or behind the start of the line
  double x_there = layout_.indentation;
  const auto pass_tab = [&](std::size_t at) {
    // places_ doesn't have the gaps yet, so x is counted from behind the last tab or the start of
    // the line, where it is known: 200 there and 35 of text since make 235.
    const double x = x_there + places_[at] - places_[behind_tab];
    const float width = WidenTab(at, x);
    behind_tab = at + 1;
    x_there = x + width;
    return width;
  };
  if (layout_.single_line) {
    for (std::size_t at = 0; at < tab_gaps_.size(); ++at) {
      if (text_[at] == u'\t') pass_tab(at);
    }
    if (length > 0) lines_.push_back({.start = 0, .end = length});
    return;
  }
  const std::size_t most =
      layout_.limited_to_box ? GetMaxLines() : std::numeric_limits<std::size_t>::max();
  // Breaks at the very end make no lines beyond the box, but all that says something is shown.
  const std::size_t shown_end = text_.find_last_not_of(u"\r\n") + 1;
  // What has no width, like an upright line with a label, breaks between paragraphs alone.
  const float width_of_box = layout_.box.Width();
  const bool has_width = width_of_box > 0 || !layout_.limited_to_box;
  const float box = has_width ? width_of_box : std::numeric_limits<float>::max();
  std::size_t start = 0;
  std::size_t word_end = 0;  // kept, so that a word that is cut again and again is read once
  float x = layout_.indentation - 1;
  bool is_empty = true;  // but for blanks
  const auto end_line = [&](std::size_t end, std::size_t next) {
    lines_.push_back({.start = start, .end = end});
    start = behind_tab = next;
    x = layout_.hanging;
    x_there = layout_.hanging;
  };

  const auto is_between_ideographs = [&](std::size_t at) {
    return layout_.breaks_at_hyphens && qvMayBreakBetweenIdeographs(text_[at - 1], text_[at]);
  };
  for (std::size_t at = 0; at < length && (lines_.size() < most || at < shown_end);) {
    if (EndsLine(text_[at])) {
      // At the last character the index is that of the string's closing zero, which may be read
      // and is no line feed.
      const bool is_pair = text_[at] == u'\r' && text_[at + 1] == u'\n';
      const std::size_t next = at + (is_pair ? 2 : 1);
      end_line(at, next);
      is_empty = true;
      at = next;
      continue;
    }
    word_end = std::max(word_end, at);
    // The first character is taken before hyphens and ideographs are asked about. So the check has
    // a character before it to look at, and the word behind a break doesn't end where it begins.
    while (word_end < length && !IsWordBreak(text_[word_end]) &&
           (word_end == at || !(IsBehindHyphen(word_end) || is_between_ideographs(word_end))))
      ++word_end;
    const float width = GetWidth(at, word_end);
    const float room = box - (lines_.empty() ? 0 : layout_.hanging);
    const bool is_too_wide = word_end - at >= 2 && width > room && MayCutWord(at, word_end, width);
    const std::size_t end = is_too_wide ? FitWord(at, word_end, room) : word_end;
    // Only something with characters can start a new line, so blanks that pass the edge stay where
    // they are. The soft hyphen's width counts, as it would be seen if the line ended here.
    if (end > at && x + width + GetHyphenWidth(end) > box && !is_empty) end_line(at, at);
    if (end > at) is_empty = false;
    // For a cut word this adds the width of the whole word, not of the piece, so its rest starts
    // the next line.
    x += width;
    at = end;
    // What separates words stays on the line of the word before it.
    if (at == word_end && at < length && !EndsLine(text_[at]) && IsWordBreak(text_[at])) {
      const bool is_tab = text_[at] == u'\t' && !tab_gaps_.empty();
      x += is_tab ? pass_tab(at) : GetWidth(at, at + 1);
      ++at;
    }
  }
  if (start < length && (lines_.size() < most || start < shown_end))
    lines_.push_back({.start = start, .end = length});
}

void qvFormatText::AlignLine(std::size_t index, float top) {
  using Across = qvTextLayout::Across;
  Line& line = lines_[index];
  const bool is_last = index + 1 == lines_.size();
  // If the next line starts right where this one ends, there was no explicit break between them.
  // Only then are the blanks at the end left out of the width, so they don't shift centered or
  // right-aligned text.
  const bool is_broken = !is_last && lines_[index + 1].start == line.end;
  line.visible_end = line.end;
  while (is_broken && line.visible_end > line.start && IsBlank(text_[line.visible_end - 1]))
    --line.visible_end;
  line.width = GetWidth(line.start, line.visible_end);

  const float free_width = layout_.box.Width() - line.width;
  const float indent = index == 0 ? layout_.indentation : layout_.hanging;
  float x = layout_.gap + indent;
  if (layout_.horizontal == Across::Center) x = free_width / 2;
  if (layout_.horizontal == Across::Right) x = free_width - 1 - layout_.gap;
  if (layout_.horizontal == Across::Justify) {
    x = indent;
    const std::uint32_t blanks = blanks_[line.visible_end] - blanks_[line.start];
    const bool has_tab =
        !tab_gaps_.empty() &&
        std::u16string_view(text_).substr(0, line.visible_end).find(u'\t', line.start) !=
            text_.npos;
    // A stretched blank would move the columns of a line with tabs, so such lines keep their
    // width. The last line is left alone too, unless it is the only one and the text doesn't break
    // at hyphens.
    if (!has_tab && blanks > 0 && free_width > x &&
        (!is_last || (index == 0 && !layout_.breaks_at_hyphens))) {
      // Uses the exact width, since the one cut to twips would leave the line short of the edge.
      // With a box of 400, no indentation, 340 twips of text and 4 blanks, each blank gets 15
      // more.
      const float exact_width = GetAdvance(line, line.start, line.visible_end);
      line.extra_spacing = (layout_.box.Width() - x - exact_width) / static_cast<float>(blanks);
    }
  }
  line.origin = {layout_.box.left + std::max(x, 0.0f), top};
}

// One line that has changed moves all of them, so that they are in step again.
bool qvFormatText::KeepsLinePlaces() const {
  // The starts must agree one by one and in number; otherwise none of the given places is used.
  return layout_.line_places &&
         std::ranges::equal(*layout_.line_places, lines_, {}, &qvLinePlace::start, &Line::start);
}

void qvFormatText::PlaceLines() {
  using Down = qvTextLayout::Down;
  const float free_height = layout_.box.Height() - GetTextHeight();
  const float offset = layout_.vertical == Down::Center   ? free_height / 2
                       : layout_.vertical == Down::Bottom ? free_height - 1 - layout_.gap
                                                          : layout_.gap;
  const float top = layout_.box.top + std::max(offset, 0.0f);
  const bool keeps_places = KeepsLinePlaces();
  for (std::size_t i = 0; i < lines_.size(); ++i) {
    const qvLinePlace place = keeps_places ? (*layout_.line_places)[i] : qvLinePlace();
    AlignLine(i, top + (static_cast<float>(i) + place.down) * line_height_);
    Line& line = lines_[i];
    line.origin.x += place.along * line_height_;
    const std::uint32_t blanks = blanks_[line.visible_end] - blanks_[line.start];
    // With kept places, a stretch that comes to less than a quarter of the line height is dropped:
    // at a height of 240, four blanks of 12 more make 48, which is below 60.
    if (keeps_places && line.extra_spacing * static_cast<float>(blanks) < line_height_ / 4)
      line.extra_spacing = 0;
  }
}

void qvFormatText::PlaceOnPage() {
  const qvMatrix mirror =
      qvMatrix::Scale(layout_.flip_horizontal ? -1 : 1, layout_.flip_vertical ? -1 : 1);
  const int quarters = layout_.quarter_turns & 3;
  const qvMatrix in_box = mirror.Then(QuarterTurns(quarters));
  const qvMatrix to_place = About(CenterOf(given_box_), in_box);
  const bool is_of_box = layout_.turns_with_box || lines_.empty();
  // The text's own angle turns around this point: the left edge of the box at the height of the
  // first baseline, or the start of that baseline after mirroring and quarter turns.
  pivot_ = is_of_box ? qvPointF{given_box_.left, given_box_.top + ascent_}
                     : to_place.Apply({lines_[0].origin.x, lines_[0].origin.y + ascent_});
  to_page_ = to_place.Then(qvTurnText(pivot_, layout_.angle, layout_.shape));
  // The quarter turns are taken out of the shape again and go into the angle: one of them with an
  // angle of 50 gives 950. Mirroring and the given shape stay in the matrix.
  glyph_shape_ = in_box.Then(layout_.shape).Then(QuarterTurns(-quarters));
  glyph_angle_ = layout_.angle + static_cast<float>(quarters) * 900;
}

// ---- Fitting ----

float qvFormatText::FitFontSize() {
  const float height = layout_.box.Height() + 1;
  const auto on_line =
      std::ranges::find_if(parts_, [](const qvTextPart& part) { return part.rise == 0; });
  // Raised parts may be smaller than the rest, so a part on the line gives the size to start from,
  // if there is one.
  const qvTextPart& usual = on_line != parts_.end() ? *on_line : parts_[0];
  const qvRef<qvPDFFont> first = usual.stands_for ? usual.stands_for : usual.font;
  if (layout_.box.IsEmpty() || !first) return 0;
  const EngineState& state = qvEngineState();
  const qvTextLayout asked = layout_;
  // A limit to the box would affect how lines are made, and a single line wouldn't wrap; the trial
  // needs the true height. The settings are put back from the copy before the last layout.
  layout_.single_line = layout_.limited_to_box = false;
  LayOut();
  float size = first->GetSize();
  float reached = 0;
  const auto resize = [](qvRef<qvPDFFont>& font, float points) {
    if (!font) return;
    // The lines under and through the text are set again on the font of the new size.
    const qvRef<qvPDFFont> before = std::exchange(font, font->AtSize(points));
    font->SetLines(before->IsUnderlined(), before->IsStruckOut());
  };
  // Never below 0.1, so that the loop has an end to reach even with a minimum of 0.
  const float smallest = std::max<float>(state.minimum_fit_size, 0.1f);
  while (GetTextHeight() > height && size > smallest) {
    const float former = std::exchange(size, std::max(smallest, size * state.fit_step / 100));
    reached = size;
    for (qvTextPart& part : parts_) {
      // Raised signs stay as much smaller than the others as they were.
      const qvRef<qvPDFFont>& sign = part.stands_for ? part.stands_for : part.font;
      // When the size goes from 10 to 9, a raised sign of 6 points goes to 5.4 and its rise
      // shrinks by the same factor. The size is worked out before resize replaces the font that
      // sign refers to.
      const float points = part.rise != 0 && sign ? sign->GetSize() * size / former : size;
      part.rise *= size / former;
      resize(part.font, points);
      resize(part.stands_for, points);
    }
    LayOut();
  }
  // The rich text follows the size reached; if nothing shrank, it keeps its own sizes.
  if (reached > 0) rich_text_.SetSize(static_cast<std::int32_t>(reached * 10'000));
  layout_ = asked;
  LayOut();
  return reached;
}
