/*
 * Keeps a text object in one of two states: glyphs as a page had them, held in glyphs_, or a
 * layout made from the text and options in settings_. Settings come into being when NeedSettings
 * is first called, and they then describe the glyphs, so a question about style or text doesn't
 * change the picture. While glyphs_ is set, drawing, turning and scaling work on the glyphs. An
 * edit goes through SetRichText to LayOutAnew, which drops the glyphs, keeps the old baseline and
 * lets FitTo find a new rectangle. For text in a page's own font, FitTo tries to tighten,
 * condense, wrap or shift the line so that it respects its column, its row and the paper.
 */
#include "report/text/object/text.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/text/item_label.h"
#include "core/text/text_scan.h"
#include "core/text/written_number.h"
#include "fonts/appearance_fonts.h"
#include "fonts/glyph_gaps.h"
#include "fonts/spaced_letters.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/content/targets/content_drawing.h"
#include "report/document/editing/long_line.h"
#include "report/document/editing/rest_of_line.h"
#include "report/document/editing/room_below.h"
#include "report/document/report_doc.h"
#include "report/objects/outline_change.h"
#include "report/text/layout/ideographs.h"
#include "report/text/layout/visual_order.h"
#include "report/text/object/editable_text.h"
#include "report/text/object/kept_lines.h"
#include "report/text/object/kept_places.h"
#include "report/text/object/text_glyphs.h"
#include "report/text/object/text_settings.h"
#include "report/text/text_stream.h"

namespace {

// What most of the values are, in whole numbers; 0 when they don't agree, as kerning doesn't.
std::int32_t CommonValue(std::vector<float> values) {
  // One value alone shows no agreement, so it gives no spacing.
  if (values.size() < 2) return 0;
  const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
  std::ranges::nth_element(values, middle);
  const float median = *middle;
  // With 20, 21, 20 and 95 the median is 21 and three of the four lie within 3 of it. As 2 * 3 >
  // 4, the result is 21 and the outlier is ignored; exactly half would not be enough.
  const auto agreeing =
      std::ranges::count_if(values, [=](float value) { return std::fabs(value - median) < 3; });
  // The bound on the median keeps the rounded value well inside 32 bits.
  const bool is_common = 2 * agreeing > std::ssize(values) && std::fabs(median) < 1e6f;
  return is_common ? static_cast<std::int32_t>(std::lround(median)) : 0;
}

// The size is in ten-thousandths of a point, which is why callers divide by 10'000 before they
// convert to twips. A key that can't be parsed gives the size of a default font record.
float SizeOf(const qvString& font_key) {
  return static_cast<float>(qvParseFontKey(font_key.ToWide()).value_or(qvFontRecord()).size);
}

// Line heights count between lines and the last one adds the tallest height: three lines with a
// line height of 240 and a tallest height of 230 give 2 * 240 + 230 = 710. A layout without lines
// counts as one line.
float HeightOf(const qvFormatText& laid_out) {
  const auto lines = static_cast<float>(std::max<std::size_t>(laid_out.GetLines().size(), 1));
  return (lines - 1) * laid_out.GetLineHeight() + laid_out.GetTallestHeight();
}

// As large as its letters look.
float GetApparentEm(const qvTextFont& font) {
  const float em = qvPointsToTwips(SizeOf(font.GetKey()) / 10'000);
  return font.own ? em * font.own->GetApparentEm() : em;
}

// The width that a column must have at least, so that no word has to be broken. StayInColumn and
// HasToMove hand it to the search for a place.
float GetWidestWord(const qvString& text, const qvFormatText& laid_out) {
  // The parts of an amount or a date must not come apart.
  if (qvIsNumberInTable(text.ToWide())) return laid_out.GetTextWidth();
  float widest = 0, width = 0;
  char16_t before = u' ';
  for (std::size_t at = 0; at < static_cast<std::size_t>(text.GetLength()); ++at) {
    const char16_t character = text.GetAt(static_cast<int>(at));
    // The exchange passes the former character and remembers this one for the next round. The
    // width is reset before this character is added, so an ideograph after a possible break starts
    // a new word with its own width.
    if (qvMayBreakBetweenIdeographs(std::exchange(before, character), character)) width = 0;
    width = qvIsBlankChar(character) ? 0 : width + laid_out.GetCharWidth(at);
    widest = std::max(widest, width);
  }
  return widest;
}

// Some files show the cells of a row as one text. These keep their places. Here are the blanks
// before the last of them, from the first one to behind the last one; none in other texts.
std::pair<std::size_t, std::size_t> FindLastGap(const qvString& text, const qvFormatText& laid_out,
                                                float em) {
  // Goes from the end to the front, one run of blanks at a time. In "Total   12 EUR" the blank at
  // 10 is tried first; if it isn't wide, the search goes on from 9 and finds the blanks 5 to 7,
  // returned as {5, 8}. Blanks at the very end are passed over, and blanks at the very beginning
  // end the search, as no word stands before them.
  const std::u16string words = text.ToWide();
  for (std::size_t end = words.find_last_not_of(u' '); end != words.npos && end > 0;) {
    const std::size_t blank = words.rfind(u' ', end);
    const std::size_t word = blank == words.npos ? blank : words.find_last_not_of(u' ', blank);
    if (word == words.npos) break;
    float width = 0;
    for (std::size_t at = word + 1; at <= blank; ++at)
      width += laid_out.GetCharWidth(at);
    if (qvIsWideGap(width, em)) return {word + 1, blank + 1};
    end = word;
  }
  // An end of 0 can't belong to a real gap, so callers test the second value to see whether there
  // is one.
  return {};
}

bool HasLineEnds(const FString& text) {
  return text.GetPlainText().ToWide().find_first_of(u"\r\n") != std::u16string::npos;
}

// Up to the first word behind a number or a bullet.
float GetWidthOfLabel(const qvString& text, const qvFormatText& laid_out) {
  // StayInColumn uses this width as the hanging indent of a wrapped list item. If the label takes
  // two characters and two blanks follow, the widths of these four are added up.
  const std::u16string characters = text.ToWide();
  const std::optional<qvItemLabel> label = qvReadItemLabel(characters);
  if (!label || (!label->IsBullet() && label->behind.empty())) return 0;
  const std::size_t end = label->GetLength(),
                    word = characters.find_first_not_of(u" \t\u00A0", end);
  // A word that touches the label, or a label with no word behind it, gives no place to which
  // later lines could be indented.
  if (word == end || word == characters.npos) return 0;
  float width = 0;
  for (std::size_t at = 0; at < word; ++at)
    width += laid_out.GetCharWidth(at);
  return width;
}

}  // namespace

qvText::qvText(qvReportDoc* document) : qvPDFObject(qvObjectTypeText, document) {}

qvText::~qvText() = default;

// ---- Read from content ----

void qvText::SetRun(const qvContentContextRef& context, const qvContentText& text,
                    TextRenderMode mode, qvGlyphWords words) {
  // The former settings are dropped with the former glyphs, so that the next call of NeedSettings
  // describes the new ones.
  glyphs_ = std::make_shared<const qvTextGlyphs>(text, std::move(words));
  context_ = context;
  mode_ = mode;
  settings_ = nullptr;
  SetBoundRect(glyphs_->GetBox());
}

// Needs glyphs, because it starts from their text and not from the text in the settings. The
// advances are emptied last: they were found for the order as seen and would fall on the wrong
// letters after the reversal.
void qvText::MarkRightToLeft() {
  Settings& settings = NeedSettings();
  settings.right_to_left = true;
  SetRichTextFromText(qvString::FromWide(Reversed(glyphs_->GetText().ToWide())));
  settings.text.CopyFloatArrayFrom({});
}

// Const methods call this too, so a mere question can create the settings. SetRun takes them away
// again, so a reference to them must not be kept across that call.
qvText::Settings& qvText::NeedSettings() const {
  if (settings_) return *settings_;
  // The member has to be set before anything below runs: GetTextStyle calls this method again, and
  // without settings in place that would never end.
  settings_ = std::make_unique<Settings>();
  // Only what was true of the object all along is written down.
  qvText& self = const_cast<qvText&>(*this);
  qvTextStyle style = GetTextStyle();
  style.horizontal_alignment = std::max<std::int16_t>(style.horizontal_alignment, 1);
  style.vertical_alignment = std::max<std::int16_t>(style.vertical_alignment, 1);
  self.SetTextStyle(style);
  if (GetBorder().width == 0) self.SetBorder({.color = 0});
  // GetTextLayout hands this on inverted as turns_with_box: a text read from glyphs turns with its
  // box, any other about its text.
  settings_->turns_about_text = !glyphs_;
  if (glyphs_) self.DescribeGlyphs();
  return *settings_;
}

// Runs from NeedSettings, which has made sure that both the settings and the glyphs exist. It
// writes down font, scale, shape, colour and angle first and the characters last, since the places
// of the characters are measured in a layout with those values.
void qvText::DescribeGlyphs() {
  Settings& settings = *settings_;
  settings.own_font = glyphs_->GetFont();
  settings.horizontal_scale = glyphs_->GetHorizontalScale();
  settings.shape = glyphs_->GetShape();
  // These two make the object a line whose rectangle follows its text. KeepsPlaces, FitTo and
  // StayInColumn depend on them, and a line that has to wrap later loses the first.
  settings.single_line = settings.auto_resize = true;

  constexpr float largest_size = 100'000;   // points; what a key can hold
  constexpr float smallest_size = 0.0001F;  // none at all would stand for the usual one
  const float size = std::clamp(qvTwipsToPoints(glyphs_->GetEm()), smallest_size, largest_size);
  qvTextStyle style = GetTextStyle();
  style.font = qvString::FromWide(qvMakeFontKey(*settings.own_font->AtSize(size)));
  // Remembered so that IsOwnFont can answer with a comparison of keys as long as the font isn't
  // changed.
  settings.key_of_own_font = style.font;
  style.font_name = qvString::FromBytes(settings.own_font->GetId());
  // Letters that are only stroked show the colour of the pen, not that of the fill.
  style.color = mode_ == TextRenderMode::Stroke ? GetPen().GetColor() : GetFill().color;
  style.angle = glyphs_->GetAngle();
  SetTextStyle(style);
  // A line known as it was typed replaces the text of the glyphs if it has the same letters. Codes
  // and advances are left out then, because they belong to the order of the glyphs.
  const auto& typed = glyphs_->typed_line;
  if (typed && qvHaveSameLetters(glyphs_->GetText().ToWide(), *typed)) {
    settings.right_to_left = true;
    return SetRichTextFromText(qvString::FromWide(*typed));
  }
  SetRichTextFromText(glyphs_->GetText());
  if (!knows_positions_) return;
  // Codes have to be there before the positions are taken, as TakePlaces uses them to find the
  // letters that a ligature shows.
  settings.text.SetCodes(glyphs_->FindCodes());
  TakeGlyphPositions(true);
}

// Its layout then stands where the glyphs do.
void qvText::TakeGlyphPositions(bool find_spacing) {
  // Advances are stored as shares of the em, so without an em there is nothing to divide by.
  if (glyphs_->GetEm() > 0) TakePlaces(glyphs_->GetTextOffsets(), find_spacing);
}

// Gives the text advances with which its characters have these places. What all characters, or all
// blanks, have in common is spacing, and so outlasts a change of the text.
void qvText::TakePlaces(std::span<const float> places, bool find_spacing) {
  // Expects the place of each character and, as one value more, the end of the last. Any other
  // number of places, or a scale that isn't positive, leaves the text as it is. With find_spacing
  // set, the settings must also have an own font.
  FString& text = settings_->text;
  const float scale = settings_->horizontal_scale / 100;
  const auto length = static_cast<std::size_t>(text.GetLength());
  if (places.size() != length + 1 || !(scale > 0)) return;
  // Empties the advances first, so that the layout shows the widths of font and spacing alone. The
  // rest is the gap, freed from the horizontal scale: 70 twips between two places, a width of 60
  // and a scale of 0.5 give (70 - 60) / 0.5 = 20.
  const auto find_gaps = [&] {
    text.CopyFloatArrayFrom({});
    const qvFormatText laid_out = FormatText();
    std::vector<float> gaps;
    for (std::size_t i = 0; i < length; ++i)
      gaps.push_back((places[i + 1] - places[i] - laid_out.GetCharWidth(i)) / scale);
    // What follows a ligature follows its last letter.
    const auto codes = text.GetCodes();
    // With gaps of 5 and 0 for the two letters of one glyph, the 5 moves to the second letter. In
    // a ligature of three letters it moves on once more, since the loop goes from left to right.
    for (std::size_t i = 1; i < codes.size(); ++i) {
      if (FString::IsShownByFormer(codes[i])) gaps[i] += std::exchange(gaps[i - 1], 0.0f);
    }
    return gaps;
  };
  const auto key_size = static_cast<std::int32_t>(SizeOf(GetTextStyle().font));
  const qvTextFont font = GetTextFont();
  const auto em_at = [&](std::size_t index) { return qvGetEmAlong(text, index, key_size, font); };

  std::vector<float> gaps = find_gaps();
  if (find_spacing) {
    std::vector<float> after_letters;
    std::vector<float> after_blanks;
    // The gaps between columns may be alike, but a new blank is not one of them.
    const std::u16string characters = text.GetPlainText().ToWide();
    // Where there is no blank, the index is npos and so not below the length; the blank's width is
    // then given as 0. Otherwise its own gap is taken off, which leaves the width that the font
    // gives it.
    const std::size_t blank = characters.find(u' ');
    const std::vector<bool> is_wide = qvFindWideGaps(
        characters, places, em_at(0) * scale * settings_->own_font->GetApparentEm(),
        blank < length ? places[blank + 1] - places[blank] - gaps[blank] * scale : 0);
    // The last character is left out: nothing follows it, so its gap says nothing about spacing.
    // Spacing is counted in tenths of a twip, hence the factor of 10.
    for (std::size_t i = 0; i + 1 < length; ++i) {
      if (!is_wide[i])
        (characters[i] == u' ' ? after_blanks : after_letters).push_back(gaps[i] * 10);
    }
    qvTextStyle style = GetTextStyle();
    style.character_spacing = CommonValue(std::move(after_letters));
    // Letter spacing applies behind blanks as well, so only what goes beyond it is word spacing.
    // Letters at 20 and blanks at 50 give a character spacing of 20 and a word spacing of 30.
    for (float& gap : after_blanks)
      gap -= static_cast<float>(style.character_spacing);
    style.word_spacing = CommonValue(std::move(after_blanks));
    SetTextStyle(style);
    // Measured again with the new style, so that the advances hold only what the spacing doesn't
    // explain. Otherwise the same distance would count twice.
    if (style.character_spacing != 0 || style.word_spacing != 0) gaps = find_gaps();
  }
  constexpr float nothing = 0.01f;  // twips
  // The advances are still empty here from the last measuring, and they stay so for a text that
  // the font and its spacing place correctly.
  if (std::ranges::all_of(gaps, [](float gap) { return std::fabs(gap) < nothing; })) return;
  // A share of the em grows with the letters: a gap of 12 twips at an em of 240 is kept as 0.05
  // and becomes 24 twips at twice the size.
  for (std::size_t i = 0; i < length; ++i)
    gaps[i] /= em_at(i);
  text.CopyFloatArrayFrom(gaps);
}

// ---- Its text ----

FString* qvText::GetFormattedText() {
  return &NeedSettings().text;
}

const qvString* qvText::GetText() const {
  // The text of untouched glyphs can be read without creating settings. A typed line is the
  // exception, because the settings may then hold it in place of what the glyphs say.
  const bool is_as_seen = glyphs_ && !settings_ && !glyphs_->typed_line;
  return is_as_seen ? &glyphs_->GetText() : &NeedSettings().text.GetPlainText();
}

// The call comes first because describing the glyphs writes their font, colour and angle into the
// style that the base class returns.
const qvTextStyle& qvText::GetTextStyle() const {
  NeedSettings();
  return qvPDFObject::GetTextStyle();
}

// The font of the page is passed as own while the style's key still describes it, and as former
// once another font has been chosen.
qvTextFont qvText::GetTextFont() const {
  qvTextFont font = qvPDFObject::GetTextFont();
  font.colors = NeedSettings().colors;
  if (!IsOwnFont(font.key)) {
    font.former = settings_->own_font;
    font.former_faces = settings_->faces;
    return font;
  }
  font.own = settings_->own_font;
  font.faces = settings_->faces;
  return font;
}

// Remembers one key that matched and one that didn't, because the font is asked for again and
// again during layout. An empty key is never answered from these two.
bool qvText::IsOwnFont(const qvString& key) const {
  Settings& settings = NeedSettings();
  if (!settings.own_font) return false;
  if (!key.IsEmpty() && key.IsEqual(settings.key_of_own_font)) return true;
  if (!key.IsEmpty() && key.IsEqual(settings.key_of_other_font)) return false;
  const bool is_own = qvDescribesFont(key.ToWide(), *settings.own_font);
  (is_own ? settings.key_of_own_font : settings.key_of_other_font) = key;
  return is_own;
}

bool qvText::MayOverflow() const {
  return !glyphs_ && !NeedSettings().single_line;
}

// Starts with the layout of the base class and replaces what the settings know better. It reads
// the settings afresh at each call, so a change to leading, scale or alignment takes effect with
// the next layout.
qvTextLayout qvText::GetTextLayout() const {
  const Settings& settings = NeedSettings();
  qvTextLayout layout = qvPDFObject::GetTextLayout();
  // Glyphs don't give way to a border.
  if (glyphs_) layout.box = GetBoundRect().Normalized();
  layout.indentation = static_cast<float>(settings.indentation);
  layout.hanging = static_cast<float>(settings.hanging);
  layout.horizontal_scale = settings.horizontal_scale;
  layout.angle = static_cast<float>(GetTextStyle().angle);
  // Leading is a share of the em: 1.2 at a key size of 100'000, which is 10 points, gives 12
  // points or 240 twips. Without leading, the line height of the base class stays.
  if (settings.leading > 0)
    layout.line_height =
        qvPointsToTwips(settings.leading * SizeOf(GetTextFont().GetKey()) / 10'000);
  // Only joined lines know which of their hyphens are soft: many fonts call any hyphen so.
  layout.breaks_at_hyphens = settings.leading > 0;
  layout.line_places = settings.line_places;
  if (settings.own_font) layout.tab_width = 0;  // as in the file
  layout.turns_with_box = !settings.turns_about_text;
  layout.single_line = settings.single_line;
  layout.breaks_words = settings.breaks_words;
  layout.limited_to_box = !settings.auto_resize;
  layout.right_to_left = settings.right_to_left;
  layout.orders_words = false;  // the text can be in the order of a page that was read
  layout.quarter_turns = settings.vertical ? 1 : 0;
  layout.flip_horizontal = settings.flip_horizontal;
  layout.flip_vertical = settings.flip_vertical;
  layout.shape = settings.shape;
  return layout;
}

// The origin has to be taken before the text changes, since LayOutAnew puts the new baseline
// there. The former text is kept only during that call: the page was laid out around those words,
// so the searches for a place ask with them.
void qvText::SetRichText(const FString& text) {
  const qvPointF origin = GetOrigin();
  Settings& settings = NeedSettings();
  settings.former_text = std::exchange(settings.text, text);
  LayOutAnew(origin);
  settings.former_text = {};
}

// Doesn't create settings, as a text without them can't be a joined paragraph. A leading above 0
// is what tells such a paragraph from other texts with several lines.
bool qvText::IsJoinedParagraph() const {
  return settings_ && settings_->leading > 0 && settings_->auto_resize && !settings_->single_line &&
         !settings_->vertical;
}

bool qvText::KeepsPlaces() const {
  return NeedSettings().own_font && settings_->single_line && !settings_->right_to_left;
}

bool qvText::GetEditableText(qvEditableText& text) {
  // Glyphs that say nothing would be lost.
  if (glyphs_ && !HasValidText()) return false;
  text = DescribeRichText();
  text.background = settings_->background;
  text.grows = settings_->auto_resize;
  text.fits_font &= !text.grows;
  text.keeps_places = KeepsPlaces();
  text.follows_letters = false;
  if (IsEditedAsTyped()) text.FollowLetters();
  return true;
}

// What has no letters from the right yet, and is no line of a page, can be in any order.
bool qvText::IsEditedAsTyped() const {
  // KeepsPlaces has to stay first, because it creates the settings that the other conditions read.
  return !KeepsPlaces() && !settings_->right_to_left &&
         std::ranges::none_of(settings_->text.GetPlainText().ToWide(), qvIsRightToLeft);
}

bool qvText::SetEditableText(const FString& text) {
  // The area is marked while the object still covers its old place, which is unknown after the new
  // layout.
  if (GetDocument()) GetDocument()->InvalidateArea(GetCoveredRect(), GetPage());
  FString changed = text;
  // The direction is decided from the new text as a whole: if it is read from the right, the
  // setting says so and the characters stay as typed; if not, qvTurnWords prepares them.
  if (IsEditedAsTyped()) {
    settings_->right_to_left = qvIsReadFromRight(text.GetPlainText().ToWide());
    if (!settings_->right_to_left) changed = qvTurnWords(text);
  }
  // Compares the old text in its old layout with the new one, so it must run before SetRichText
  // replaces the text.
  if (IsJoinedParagraph()) qvKeepLines(settings_->text, changed, GetTextFont(), GetTextLayout());
  // Made before the edit and told to follow after it, so that it knows the object in both states.
  const qvOutlineChange outline(*this);
  SetRichText(changed);
  outline.Follow();
  OnTextEdited();
  return true;
}

// Appends characters from the stream until the box is full, and returns how many were added. Text
// that was there before is never cut, even if it is already too long.
int qvText::Pour(qvTextStream& stream) {
  FString text = NeedSettings().text;
  const int had = text.GetLength();
  qvTextLayout layout = GetTextLayout();
  // The layout has to show the lines beyond the box too, or the overflow couldn't be noticed.
  layout.limited_to_box = false;
  // Twice as much each time, so that neither a long stream nor a large box makes it slow.
  for (int count = 256; !stream.IsAtEnd(); count = std::max(count, text.GetLength())) {
    FString more;
    stream.Read(count, more);
    text.AppendText(more);
    const qvFormatText laid_out(text, GetTextFont(), layout);
    const std::size_t room = laid_out.GetMaxLines();
    if (laid_out.GetLines().size() <= room) continue;
    // The text ends where the first line without room begins, and the surplus goes back to the
    // stream. With 10 characters at first, 256 read and that line starting at 200, 66 go back and
    // 190 is returned.
    const int end = std::max(static_cast<int>(laid_out.GetLines()[room].start), had);
    stream.Skip(text.GetLength() - end, false);
    text = text.Mid(0, end);
    break;
  }
  SetRichText(text);
  return text.GetLength() - had;
}

// ---- Its place ----

qvPointF qvText::GetOrigin() const {
  // A layout knows its own pivot. For glyphs the origin is the left end of the baseline in the
  // unturned box, at the ascent below its top.
  if (!glyphs_) return FormatText().GetPivot();
  const qvRectF box = GetBoundRect().Normalized();
  return {box.left, box.top + glyphs_->GetAscent()};
}

qvPoint qvText::MeasureTextHeight() const {
  if (!HasValidText()) return {};
  const qvPointF origin = GetOrigin();
  return {qvRounded(origin.x), qvRounded(origin.y)};
}

qvMatrix qvText::GetTurn() const {
  const bool is_as_read = glyphs_ && !settings_;
  // For glyphs without settings, the answer comes from the glyphs and no settings are created. In
  // the other case GetTextStyle makes sure that they exist, so it has to come before the shape is
  // read.
  const auto angle = static_cast<float>(is_as_read ? glyphs_->GetAngle() : GetTextStyle().angle);
  const qvMatrix shape = is_as_read ? glyphs_->GetShape() : settings_->shape;
  return angle == 0 && shape.IsIdentity() ? qvMatrix() : qvTurnText(GetOrigin(), angle, shape);
}

// The glyphs stay as they were read; rectangle and angle say where they have gone since.
qvMatrix qvText::GetGlyphMove() const {
  // Angles are in tenths of a degree, and both remainders drop whole turns: glyphs read at 100
  // with a style of 3700 give 0. Without settings no one can have changed the angle.
  const std::int32_t turn =
      settings_ ? (GetTextStyle().angle % 3600 - glyphs_->GetAngle()) % 3600 : 0;
  const qvRectF now = GetBoundRect().Normalized();
  const qvRectF then = glyphs_->GetBox();
  // The turn about the glyphs' own origin comes first and the shift second, because the shift is
  // measured between two unturned rectangles.
  return qvTurnText(glyphs_->GetOrigin(), static_cast<float>(turn), {})
      .Then(qvMatrix::Translation(now.left - then.left, now.top - then.top));
}

// The rectangle stays unturned: its origin goes along, and the angle does the rest.
void qvText::Transform(const qvMatrix& matrix) {
  // Origin, rectangle and glyph move are all taken before the base class applies the matrix, as
  // they describe the old place.
  const qvPointF origin = GetOrigin();
  const qvRectF from_origin = GetBoundRect().Normalized().Offset(-origin.x, -origin.y);
  // The move so far is built into the new glyphs together with the matrix. From then on their box
  // and the object's rectangle start at the same corner.
  const auto glyphs = glyphs_ ? glyphs_->Transformed(GetGlyphMove().Then(matrix)) : nullptr;
  qvPDFObject::Transform(matrix);

  const double scale = matrix.MeanScale();
  const qvPointF moved = matrix.Apply(origin);
  // The rectangle is scaled around the origin and put down at its new place. At a scale of 2, one
  // that reaches from 200 above the origin to 50 below it then reaches from 400 above to 100
  // below.
  const qvRectF rect = qvMatrix::Scale(scale, scale).BoundsOf(from_origin).Offset(moved.x, moved.y);
  if (!glyphs) return SetBoundRect(rect);
  // They know better, also where the matrix does more than turn and scale.
  glyphs_ = glyphs;
  const qvRectF box = glyphs->GetBox();
  SetBoundRect(qvRectF{box.left, box.top, box.left + rect.Width(), box.top + rect.Height()});
  if (!settings_) return;
  // Angle and shape have to be those of the new glyphs, or GetGlyphMove would turn them a second
  // time.
  settings_->shape = glyphs->GetShape();
  qvTextStyle style = GetTextStyle();
  style.angle = glyphs->GetAngle();
  SetTextStyle(style);
}

void qvText::TransformText(const qvMatrix& matrix) {
  if (!settings_) return;  // the glyphs will tell
  qvPDFObject::TransformText(matrix);
  // Leading needs no such step, since it is a share of the em and grows with the font.
  for (std::int32_t* const indent : {&settings_->indentation, &settings_->hanging})
    *indent = qvRounded(static_cast<float>(*indent * matrix.MeanScale()));
}

// Ligatures, joined letters and glyphs whose characters nobody knows would not come back from a
// layout.
void qvText::StretchGlyphs(const Before& before) {
  const qvTextStyle& style = GetTextStyle();
  const float size = SizeOf(style.font) / SizeOf(before.style.font);
  const float scale = settings_->horizontal_scale;
  // The spacing that they had has grown with them, and shouldn't.
  const auto added = [&](std::int32_t now, std::int32_t former) {
    return (static_cast<float>(now) - static_cast<float>(former) * size) / 10 * scale / 100;
  };
  const qvTextGlyphs::Stretch stretch{
      .along = size * scale / before.horizontal_scale,
      .across = size,
      .after_glyphs = added(style.character_spacing, before.style.character_spacing),
      .after_blanks = added(style.word_spacing, before.style.word_spacing)};
  // A former size or scale of 0 makes the quotient infinite or undefined, and a new one of 0 makes
  // it vanish. None of these can stretch a glyph.
  if (!std::isnormal(stretch.along) || stretch.along < 0 || size < 0)
    return LayOutAnew(before.origin);
  const auto stretched = glyphs_->Transformed(GetGlyphMove())->Stretched(stretch);
  if (HasToMove(before, stretched->GetBox().Width())) return LayOutAnew(before.origin);
  glyphs_ = stretched;
  settings_->shape = glyphs_->GetShape();
  const qvRectF rect = GetBoundRect().Normalized();
  const qvRectF box = glyphs_->GetBox();
  // A rectangle with a fixed size keeps it, and only its corner goes along with the glyphs.
  SetBoundRect(settings_->auto_resize ? box
                                      : rect.Offset(box.left - rect.left, box.top - rect.top));
}

// A line that doesn't simply end further to the right.
bool qvText::HasToMove(const Before& before, float width) const {
  // A rectangle that doesn't follow its text has no reason to move. Otherwise columns, too long a
  // line after a change of font, or a column that the new width would leave call for a new layout.
  if (!settings_->auto_resize || !HasValidText()) return false;
  const qvRectF former = GetBoundRect().Normalized();
  return before.columns.HasAny() ||
         (settings_->changes_font &&
          qvFindExcessOfLine(*this, former, width - former.Width()) > 0) ||
         qvFindPlaceForLongLine(*this, *GetText(), width, GetWidestWord(*GetText(), FormatText()));
}

// What came from a page's content stays on its baseline, whatever heights its font has now.
void qvText::LayOutAnew(qvPointF former_origin) {
  // The glyphs go first, because FitTo does nothing while they exist, and origin and layout box
  // would still be taken from them.
  glyphs_ = nullptr;
  SetModified(true);
  if (!settings_->own_font && !settings_->auto_resize) return;
  // Has to come before the layout, as it can change leading, alignment and rectangle.
  settings_->TakeGivenLines(*this);
  const qvFormatText laid_out = FormatText();
  // Moves the rectangle so that the new pivot meets the old baseline: if the pivot is at 1012 and
  // the baseline was at 1000, it goes up by 12. The layout made above remains usable, since FitTo
  // takes only sizes from it.
  if (settings_->own_font) {
    const qvPointF origin = laid_out.GetPivot();
    const qvRectF rect = GetBoundRect().Normalized();
    // Lines that are centred, or end at the right, begin elsewhere when they get longer.
    const auto across = GetTextLayout().horizontal;
    const bool keeps_box = GetTurn().IsIdentity() && (across == qvTextLayout::Across::Center ||
                                                      across == qvTextLayout::Across::Right);
    SetBoundRect(
        rect.Offset(keeps_box ? 0 : former_origin.x - origin.x, former_origin.y - origin.y));
  }
  FitTo(laid_out);
}

void qvText::Settings::TakeGivenLines(qvText& owner) {
  const float em = qvPointsToTwips(SizeOf(owner.GetTextFont().GetKey()) / 10'000);
  // Applies to text in a page's font that has line ends of its own and isn't bound to a single
  // line or a fixed box. With the leading set below, such a text counts as a joined paragraph.
  if (!own_font || single_line || !auto_resize || vertical || !HasLineEnds(text) || !(em > 0))
    return;
  // The distance comes from the page where it can be found, and else from the layout. A distance
  // of 288 at an em of 240 is kept as 1.2.
  if (leading == 0) {
    const float distance = qvFindLineDistance(owner);
    leading = (distance > 0 ? distance : owner.FormatText().GetLineHeight()) / em;
    has_given_lines = true;
  }
  // A paragraph that had its leading already, without having got it here, keeps its sides and lets
  // its lines break anew.
  if (!has_given_lines) return;
  qvTextLayout layout = owner.GetTextLayout();
  constexpr float endless = 1e6f;
  // In a box this wide, lines end only where the text says so, and the widest of them gives the
  // width that the paragraph wants.
  layout.box.right = layout.box.left + endless;
  layout.horizontal = qvTextLayout::Across::Left;
  const qvFormatText unbroken(text, owner.GetTextFont(), layout);
  float width = std::ranges::max(unbroken.GetLines(), {}, &qvFormatText::Line::width).width + 1;
  const qvString& words = *owner.GetText();
  qvRectF rect = owner.GetBoundRect().Normalized();
  // Also where it gets no wider, its place says how its lines are aligned.
  const auto place =
      qvFindPlaceForLongLine(owner, former_text.IsEmpty() ? words : former_text.GetPlainText(),
                             std::max(width, rect.Width() + 2), GetWidestWord(words, unbroken));
  const auto across = place ? place->alignment : qvTextLayout::Across::Left;
  // A line wider than its column wraps there instead of widening the paragraph beyond it.
  if (place) width = std::min(width, place->right - place->left);
  // The side that the alignment holds stays in place. With a growth of 40, a right-aligned
  // paragraph moves its left side by 40, a centred one both sides by 20, and any other its right
  // side by 40. A negative growth draws the sides in likewise.
  const float growth = width - rect.Width();
  if (across == qvTextLayout::Across::Right) rect.left -= growth;
  if (across == qvTextLayout::Across::Center) rect = rect.Inflated(growth / 2, 0);
  if (across == qvTextLayout::Across::Left) rect.right += growth;
  owner.SetBoundRect(rect);
  qvTextStyle style = owner.GetTextStyle();
  style.horizontal_alignment = static_cast<std::int16_t>(across);
  owner.SetTextStyle(style);
}

// Between a paragraph's new sides, its lines may be more or fewer.
void qvText::ConstrainRect(qvRectF& rect) const {
  qvPDFObject::ConstrainRect(rect);
  // Widths are compared without their sign, since a rectangle that is being dragged can be turned
  // over. The layout box is widened by the difference, which leaves its margins as they are.
  const float wider = std::fabs(rect.Width()) - std::fabs(GetBoundRect().Width());
  if (std::fabs(wider) < 1 || !IsJoinedParagraph()) return;
  rect = rect.Normalized();
  qvTextLayout layout = GetTextLayout();
  layout.box.right += wider;
  rect.bottom = rect.top + HeightOf(qvFormatText(settings_->text, GetTextFont(), layout));
}

// Words in another look had room on their line before.
bool qvText::Settings::Tighten(float excess, const qvText& owner) {
  if (excess <= 0) return false;
  // The present spacing is put on record before it is changed.
  KeepOwnSpacing(owner.GetTextStyle().font);
  return qvTightenLine(text, 0, static_cast<std::size_t>(text.GetLength()), excess,
                       owner.GetTextFont(), owner.GetTextLayout(), qvMostTightening);
}

// Returns by how much the line got shorter, which FitTo takes off the width; 0 means that nothing
// was changed.
float qvText::Settings::GiveWay(float excess, float width, const qvText& owner) {
  constexpr float most = 0.3f, least_to_wrap = 0.1f;
  if (excess <= 0) return 0;
  // What goes on with larger letters may also take a line more, where the page has that.
  const bool is_larger =
      !own_spacing || SizeOf(own_spacing->font_key) < SizeOf(owner.GetTextStyle().font);
  // Comes after is_larger has been worked out, because Tighten can fill own_spacing and so change
  // that answer.
  if (Tighten(excess, owner)) return excess;
  // With a width of 1000, an excess of 50 that can't be tightened away condenses the line to 0.95.
  // An excess of 150 is left for wrapping if the letters are larger and there is room below, and
  // one of 350 is left alone.
  const bool wraps = is_larger && excess >= least_to_wrap * width && excess < most * width &&
                     qvHasRoomBelow(owner, 1.05f * owner.GetBoundRect().Normalized().Height());
  return !wraps && excess < most * width && Condense(1 - excess / width, owner) ? excess : 0;
}

// The part is the share of the present width that remains: 0.9 turns a scale of 100 into 90. A
// part below the limit changes nothing, and the caller has to find another way.
bool qvText::Settings::Condense(float part, const qvText& owner) {
  constexpr float least = 0.7f;
  if (part < least) return false;
  KeepOwnSpacing(owner.GetTextStyle().font);
  horizontal_scale *= part;
  return true;
}

// Takes one small step each time and returns false once neither scale nor leading may get smaller,
// so a caller can repeat it until the paragraph fits.
bool qvText::Squeeze() {
  constexpr float narrower = 0.95f, narrowest = 0.7f, closer = 0.98f, closest = 1.02f;
  if (!IsJoinedParagraph() || !settings_->own_font) return false;
  settings_->KeepOwnSpacing(GetTextStyle().font);
  const qvTextFont font = GetTextFont();
  // The limit depends on the scale on record in own_spacing. If that is 100, a present scale of 75
  // may still go to 71.25, but one of 73 may not go to 69.35.
  const float least_scale = narrowest * settings_->own_spacing->horizontal_scale;
  // Leading and apparent em are both shares of the em and can be compared directly; lines may come
  // no closer than the letters look tall.
  const float least_leading = closest * (font.own ? font.own->GetApparentEm() : 1);
  const bool gets_narrower = settings_->horizontal_scale * narrower >= least_scale;
  const bool gets_closer = settings_->leading * closer >= least_leading;
  if (gets_narrower) settings_->horizontal_scale *= narrower;
  if (gets_closer) settings_->leading *= closer;
  if (!gets_narrower && !gets_closer) return false;
  qvRectF rect = GetBoundRect().Normalized();
  // The height is measured after both changes, and the top stays where it was.
  rect.bottom = rect.top + HeightOf(FormatText());
  SetBoundRect(rect);
  return true;
}

void qvText::FitTo(const qvFormatText& laid_out) {
  if (!settings_->auto_resize || settings_->vertical || glyphs_) return;
  const qvTextLayout layout = GetTextLayout();
  qvRectF rect = GetBoundRect().Normalized();
  // The margin is the gap plus the distance between rectangle and layout box, on both sides: a gap
  // of 20 and a distance of 10 give 60.
  const float margins = 2 * (layout.gap + layout.box.left - rect.left);
  const qvRectF former = rect;
  rect.bottom = rect.top + margins + HeightOf(laid_out);
  if (layout.single_line) {
    // The new height is set before the steps below, which look at the object's rectangle.
    SetBoundRect(rect);
    float width = margins + layout.indentation + laid_out.GetTextWidth() + 1;
    if (settings_->own_font && settings_->changes_font)
      width -= settings_->GiveWay(qvFindExcessOfLine(*this, former, width - former.Width()), width,
                                  *this);
    // Each of these sets the final rectangle itself when it returns true. The end of a row is
    // tried only when no column was found.
    if (settings_->own_font && (StayInColumn(laid_out, width) || KeepEndOfRow(former, width)))
      return;
    // Other alignments need the box that they were given, but joined lines are justified only by
    // name: a shorter one has no wider blanks.
    const bool is_left =
        layout.horizontal == qvTextLayout::Across::Left ||
        (settings_->own_font && layout.horizontal == qvTextLayout::Across::Justify);
    rect.right = is_left ? rect.left + width : std::max(rect.right, rect.left + width);
  }
  SetBoundRect(rect);
  if (!settings_->own_font) return;  // a host knows what it wants
  // What stands below a paragraph gives way first.
  if (settings_->changes_font && IsJoinedParagraph()) return;
  // The way says how far the object would have to move to lie on the paper. It is found only after
  // the rectangle is set, as the object itself is looked at.
  qvPointF way = qvFindWayOntoPaper(*this, former);
  const bool may_condense = layout.single_line && settings_->changes_font;
  // A line that would have to go left is made narrower instead: at a width of 1000 and a way of
  // -50, it is condensed to 0.95 and ends 50 earlier. The loop ends when the line fits or would
  // become too narrow; what then remains is done by moving it.
  while (may_condense && way.x < 0 && settings_->Condense(1 + way.x / rect.Width(), *this)) {
    rect.right += way.x;
    SetBoundRect(rect);
    way = qvFindWayOntoPaper(*this, former);
  }
  if (way != qvPointF()) SetBoundRect(rect.Offset(way.x, way.y));
}

// What stands behind a wide gap ends where it did if that is the edge of the page's words, and else
// on the paper, as far as the gap has room.
bool qvText::KeepEndOfRow(const qvRectF& former, float width) {
  const auto size = static_cast<std::int32_t>(SizeOf(GetTextFont().GetKey()));
  const float em = GetApparentEm(GetTextFont());
  const float scale = settings_->horizontal_scale / 100;
  if (!(em > 0) || !(scale > 0)) return false;
  const qvFormatText laid_out = FormatText();
  const auto [first, end] = FindLastGap(*GetText(), laid_out, em);
  qvRectF rect = GetBoundRect().Normalized();
  rect.right = rect.left + width;
  float gap = 0;
  for (std::size_t at = first; at < end; ++at)
    gap += laid_out.GetCharWidth(at);
  // Positive where the line has to end earlier. If it ends at 5100, the row at 5000, and the gap
  // is 300 at an em of 240, it is min(100, 300 - 60) = 100, so a quarter of an em always remains.
  // A negative value widens the gap.
  const float less = std::min(rect.right - qvFindEndOfRow(*this, former, rect.right), gap - em / 4);
  constexpr float nothing = 1;  // twip
  if (end == 0 || std::fabs(less) < nothing) return false;
  // The advances may be empty; the resize gives each character one, with 0 for those that had
  // none.
  std::vector<float> advances(settings_->text.GetAdvances().begin(),
                              settings_->text.GetAdvances().end());
  advances.resize(static_cast<std::size_t>(GetText()->GetLength()));
  const qvTextFont font = GetTextFont();
  for (std::size_t at = first; at < end; ++at) {
    // Spread evenly over the blanks and turned into shares of the unscaled em, as TakePlaces
    // stores them: 100 twips on 4 blanks at a scale of 1 and an em of 250 take 0.1 from each.
    advances[at] -= less / static_cast<float>(end - first) / scale /
                    qvGetEmAlong(settings_->text, at, size, font);
  }
  settings_->text.CopyFloatArrayFrom(advances);
  rect.right -= less;
  SetBoundRect(rect);
  const qvPointF way = qvFindWayOntoPaper(*this, former);
  SetBoundRect(rect.Offset(way.x, way.y));
  return true;
}

// A line that has to wrap is a paragraph like those that are joined from lines from then on.
bool qvText::StayInColumn(const qvFormatText& laid_out, float width) {
  using Across = qvTextLayout::Across;
  // The difference between width and text width is margin and indent, which the widest word needs
  // as well.
  const float word = GetWidestWord(*GetText(), laid_out) + width - laid_out.GetTextWidth();
  const float em = qvPointsToTwips(SizeOf(GetTextFont().GetKey()) / 10'000);
  if (!(em > 0)) return false;
  // A line with a wide gap is a row of cells. Wrapping would tear it apart, so it is left to
  // KeepEndOfRow.
  if (FindLastGap(*GetText(), laid_out, GetApparentEm(GetTextFont())).second > 0) return false;
  const FString& former = settings_->former_text;
  const qvString& words = former.IsEmpty() ? *GetText() : former.GetPlainText();
  const auto place = qvFindPlaceForLongLine(*this, words, width, word);
  if (!place) return false;
  qvRectF rect = GetBoundRect().Normalized();
  rect.left = place->left;
  rect.right = place->right;
  // Negative when the line is wider than its column. The steps below try in turn to bring this to
  // 0: tightening, wrapping, condensing and a shift of the left side.
  float spare = rect.Width() - width;
  const auto length = static_cast<std::size_t>(GetText()->GetLength());
  if (settings_->changes_font
          ? settings_->Tighten(-spare, *this)
          : qvTightenLine(settings_->text, 0, length, -spare, GetTextFont(), GetTextLayout()))
    spare = 0;
  const float distance = place->line_distance > 0 ? place->line_distance : laid_out.GetLineHeight();
  // Set for a trial, because HasRoomToWrap lays the text out with it. The former value comes back
  // below if the line stays single.
  const float leading = std::exchange(settings_->leading, distance / em);
  const bool has_to_wrap = spare < 0 && HasRoomToWrap(rect);
  if (spare < 0 && !has_to_wrap && settings_->changes_font &&
      settings_->Condense(rect.Width() / width, *this))
    spare = 0;
  if (spare < 0 && !has_to_wrap && !place->fits_paper) {
    // A line of 2300 that ends at 3000 would begin at 700. If it may begin no further left than
    // 800, a spare of -100 remains and it has to wrap after all.
    rect.left = std::max(place->farthest_left, std::min(rect.left, rect.right - width));
    spare = rect.Width() - width;
  }
  if (has_to_wrap || (spare < 0 && !place->fits_paper)) {
    settings_->single_line = false;
    ReadFromRight();
    // The later lines of a list item then begin under its first word and not under its number.
    if (place->alignment == Across::Left)
      settings_->hanging = qvRounded(GetWidthOfLabel(*GetText(), laid_out));
  } else {
    settings_->leading = leading;
    // What is left over goes to the free side: with 60 to spare, the left side moves in by 60,
    // both sides by 30, or the right side by 60. A negative rest lets the line reach beyond the
    // column in the same way.
    if (place->alignment == Across::Right) rect.left += spare;
    if (place->alignment == Across::Center) rect = rect.Inflated(-spare / 2, 0);
    if (place->alignment == Across::Left) rect.right -= spare;
  }
  SetBoundRect(rect);
  // A single line may be called justified, which only several lines can be.
  if (place->alignment != Across::Left || !settings_->single_line) {
    qvTextStyle style = GetTextStyle();
    style.horizontal_alignment = static_cast<std::int16_t>(place->alignment);
    SetTextStyle(style);
  }
  // Gives the wrapped lines their height. This call can't come back here, since FitTo looks for a
  // column only for single lines.
  if (!settings_->single_line) FitTo(FormatText());
  return true;
}

// Tries the wrapped text in a copy of the layout, so the object doesn't change. Only the
// additional height is asked for: 520 in place of 240 needs 520 - 240 + 20 = 300 below.
bool qvText::HasRoomToWrap(const qvRectF& box) const {
  qvTextLayout layout = GetTextLayout();
  layout.single_line = false;
  layout.box = box;
  const qvFormatText wrapped(settings_->text, GetTextFont(), layout);
  constexpr float rounding = 20;  // another font may set the line a little higher or lower
  return qvHasRoomBelow(*this, HeightOf(wrapped) - box.Height() + rounding);
}

// Pages have Hebrew and Arabic from the left, but lines break in the order of reading.
void qvText::ReadFromRight() {
  FString& text = settings_->text;
  const std::u16string seen = text.GetPlainText().ToWide();
  if (settings_->right_to_left || !qvIsShownFromRight(seen)) return;
  settings_->right_to_left = true;
  FString read;
  // Takes the characters over one by one as pieces of formatted text, so that each keeps its look.
  for (const std::size_t at : qvFindReadingOrder(seen))
    read.AppendText(text.Mid(static_cast<int>(at), 1));
  // The advances were measured between neighbours as seen, and these have changed.
  read.CopyFloatArrayFrom({});
  text = read;
}

// ---- Drawing ----

void qvText::DrawContent(qvDC& dc) {
  if (const float opacity = static_cast<float>(GetOpacity()) / 100; opacity < 1) {
    // The opacity, in percent, multiplies what is already in force: 50 on an alpha of 0.8 gives
    // 0.4. It is set before the background, which fades with the text.
    qvTransparency transparency = dc.State().transparency;
    transparency.fill_alpha *= std::max(opacity, 0.0f);
    transparency.stroke_alpha *= std::max(opacity, 0.0f);
    dc.SetTransparency(transparency);
  }
  DrawBackground(dc);
  const bool is_in_editor = IsActive() && dc.purpose == DrawingPurpose::View;  // it draws the text
  if (!is_in_editor) DrawCharacters(dc);
}

void qvText::DrawCharacters(qvDC& dc) const {
  if (glyphs_) return DrawGlyphs(dc);
  // A clip of its glyphs would be that of other objects.
  dc.SetTextRenderMode(qvWithoutClipping(mode_));
  dc.SelectPen(GetPen());
  dc.SelectBrush(GetFill());
  FormatText().DrawInPresentMode(dc);
}

void qvText::DrawBackground(qvDC& dc) const {
  // Looks at the settings without creating them, so drawing untouched glyphs stays cheap; without
  // settings there is no background.
  if (!settings_ || settings_->background == qvNoColor) return;
  qvFillArea(dc, GetBoundRect().Normalized(), GetTurn(), settings_->background);
}

void qvText::DrawGlyphs(qvDC& dc) const {
  const qvMatrix move = GetGlyphMove();
  // The shared glyphs are used directly as long as the object hasn't moved. Otherwise a moved copy
  // is drawn and the stored ones stay unchanged.
  const auto placed = move.IsIdentity() ? glyphs_ : glyphs_->Transformed(move);
  const qvContentText shown = placed->AsShown();
  const auto draw = [&](std::size_t first, std::size_t end) {
    if (first == end) return;
    // Each part is told where the next glyph begins, or where the whole text ends, so that it
    // connects with what follows.
    const qvPointF next = end < shown.places.size() ? shown.places[end] : shown.end;
    qvDrawText(dc,
               {shown.font, shown.codes.subspan(first, end - first),
                shown.places.subspan(first, end - first), next, shown.em_to_page},
               mode_, GetFill(), GetPen());
  };
  // This span encloses no glyphs; it only carries the line as typed, ahead of the words below.
  if (placed->typed_line) {
    dc.BeginActualText(*placed->typed_line);
    dc.EndActualText();
  }
  std::size_t done = 0;
  const qvGlyphWords& words = placed->GetWords();
  // Joins entries whose glyphs follow each other into one span, and so needs them in ascending
  // order. With entries at 3, 4, 5 and 9, glyphs 0 to 2 are drawn without text, 3 to 5 as one
  // span, 6 to 8 without text and 9 as a span.
  for (auto word = words.begin(); word != words.end();) {
    const std::size_t first = word->first;
    draw(done, first);
    std::u16string text;
    for (done = first; word != words.end() && word->first == done; ++word, ++done) {
      // A blank is added only inside a span, where the glyphs leave a gap but no character stands
      // for it.
      if (done > first && placed->HasGapBefore(done)) text += u' ';
      text += word->second;
    }
    // Glyphs tell their letters from the left, and words are said as they are read.
    if (std::ranges::any_of(text, qvIsRightToLeft)) text = qvInVisualOrder(std::move(text));
    dc.BeginActualText(text);
    draw(first, done);
    dc.EndActualText();
  }
  // Glyphs behind the last word, or all of them if there are no words, still have to be drawn.
  draw(done, shown.codes.size());
}

bool qvText::InterpretContent(qvDC& dc, qvPDFCoreObject& stream, qvPDFCoreObject* resources,
                              const qvMatrix& matrix) {
  // The context is what SetRun stored; without one, nothing is drawn and the result is false.
  return context_ && qvDrawGlyphContent(context_, dc, stream, resources, matrix);
}
