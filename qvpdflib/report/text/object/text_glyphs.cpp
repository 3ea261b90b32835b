/*
 * Works out where a run of glyphs lies as a line, and which characters it reads as. Construction
 * finds the line first (axes, then ends, then heights), because reading the text measures
 * distances from the origin along the direction. Reading joins the glyphs' letters and notes in
 * gaps_ where a space had to be added; the methods that answer per unit of text walk the glyphs
 * again and count those gaps in. Moved or stretched copies find their line anew but keep the text
 * and gaps as first read.
 */
#include "report/text/object/text_glyphs.h"

#include <algorithm>
#include <map>
#include <numbers>
#include <utility>

#include "fonts/glyph_gaps.h"
#include "fonts/rich_text/rich_text.h"
#include "fonts/spaced_letters.h"
#include "platform/text.h"
#include "report/content/writing/glyph_cutting.h"
#include "report/text/layout/text_parts.h"
#include "report/text/layout/visual_order.h"

// Places and codes are indexed together, so there must be as many of one as of the other, and at
// least one, because the search for the ends begins at the first place.
qvTextGlyphs::qvTextGlyphs(const qvContentText& shown, qvGlyphWords words)
    : font_(const_cast<qvPDFFont*>(&shown.font)),
      codes_(shown.codes.begin(), shown.codes.end()),
      places_(shown.places.begin(), shown.places.end()),
      end_(shown.end),
      em_to_page_(shown.em_to_page),
      words_(std::move(words)) {
  FindLine();
  ReadText();
}

// ---- Elsewhere ----

std::shared_ptr<const qvTextGlyphs> qvTextGlyphs::Transformed(const qvMatrix& matrix) const {
  // The text isn't read again: text_ and gaps_ come with the copy, so a change of scale can't add
  // or drop a space.
  const auto moved = std::make_shared<qvTextGlyphs>(*this);
  moved->Apply(matrix);
  moved->FindLine();
  return moved;
}

std::shared_ptr<const qvTextGlyphs> qvTextGlyphs::Stretched(const Stretch& stretch) const {
  // Maps line coordinates (along, across) to the page. Going through its inverse, the scale and
  // then back leaves the origin where it is and scales along the line, however it is turned.
  const qvMatrix line{direction_.x, direction_.y, -direction_.y,
                      direction_.x, origin_.x,    origin_.y};
  const auto stretched = std::make_shared<qvTextGlyphs>(*this);
  stretched->Apply(line.Inverse()
                       .value_or(qvMatrix())
                       .Then(qvMatrix::Scale(stretch.along, stretch.across))
                       .Then(line));
  // Grows from glyph to glyph. With 10 after glyphs and 5 after blanks, the glyphs of "a b" move
  // by 0, 10 and 25, and the end by 35.
  float more = 0;
  const auto move_on = [&](qvPointF& place) {
    place = {place.x + direction_.x * more, place.y + direction_.y * more};
  };
  for (std::size_t i = 0; i < codes_.size(); ++i) {
    // A gap is a space without a glyph, so it adds what a glyph and a blank would add, before the
    // next glyph is placed.
    if (HasGapBefore(i)) more += stretch.after_glyphs + stretch.after_blanks;
    move_on(stretched->places_[i]);
    more += stretch.after_glyphs + (TextOf(i) == u" " ? stretch.after_blanks : 0);
  }
  move_on(stretched->end_);
  stretched->FindLine();
  return stretched;
}

// Leaves origin, width and angle as they were, so FindLine has to follow. The em matrix drops its
// translation, as the places already say where glyphs stand.
void qvTextGlyphs::Apply(const qvMatrix& matrix) {
  for (qvPointF& place : places_)
    place = matrix.Apply(place);
  end_ = matrix.Apply(end_);
  em_to_page_ = em_to_page_.Then(matrix).WithoutTranslation();
}

// ---- As a line ----

void qvTextGlyphs::FindLine() {
  // The order matters: the ends need direction_ and along_, and the heights need height_, all of
  // which come from the axes.
  FindAxes();
  FindEnds();
  const qvLineHeights heights = qvGetLineHeights(*font_);
  ascent_ = heights.ascent * GetEm();
  descent_ = heights.descent * GetEm();
}

// Upright lines run down the glyphs, so there -y is "along" and x is "up". Page y grows downwards:
// an em matrix of 240, 0, 0, -240 gives direction (1, 0), height 240 and slant 0 for a level line.
void qvTextGlyphs::FindAxes() {
  const bool is_upright = font_->IsUpright();
  const qvPointF along = em_to_page_.ApplyVector(is_upright ? qvPointF{0, -1} : qvPointF{1, 0});
  const qvPointF up = em_to_page_.ApplyVector(is_upright ? qvPointF{1, 0} : qvPointF{0, 1});
  const float length = std::hypot(along.x, along.y);
  // A matrix that squeezes the line to nothing, or isn't finite, gives no direction. The fields
  // then keep their values: the defaults in a new object, the source's in a copy.
  if (!std::isnormal(length) || !std::isfinite(up.x + up.y)) return;
  along_ = length;
  direction_ = {along.x / length, along.y / length};
  height_ = up.x * direction_.y - up.y * direction_.x;
  slant_ = up.x * direction_.x + up.y * direction_.y;
  const double tenths = std::atan2(-direction_.y, direction_.x) * 1800 / std::numbers::pi;
  // The arc tangent gives -1800 to 1800 tenths; adding 3600 before the remainder keeps it from
  // being negative. A line straight down the page gives -900, which becomes 2700.
  angle_ = static_cast<std::int32_t>(std::lround(tenths) + 3600) % 3600;
}

// Contents may step backwards between glyphs, so the first one needn't be the first on the line.
void qvTextGlyphs::FindEnds() {
  // Offsets count from origin_, so it stands at the first glyph until all are measured, and only
  // then moves back. Offsets 0, 100 and -50 with widths of 40 give first -50, last 140 and width
  // 190.
  origin_ = places_.front();
  float first = 0;
  float last = 0;
  for (std::size_t i = 0; i < codes_.size(); ++i) {
    const float offset = OffsetOf(places_[i]);
    first = std::min(first, offset);
    last = std::max(last, offset + codes_[i].advance * along_);
  }
  origin_ = {origin_.x + direction_.x * first, origin_.y + direction_.y * first};
  width_ = last - first;
}

// Projects onto the direction, so a shift across the line, as of a raised glyph, doesn't count.
float qvTextGlyphs::OffsetOf(qvPointF place) const {
  return (place.x - origin_.x) * direction_.x + (place.y - origin_.y) * direction_.y;
}

qvRectF qvTextGlyphs::GetBox() const {
  return {origin_.x, origin_.y - ascent_, origin_.x + width_, origin_.y + descent_};
}

qvMatrix qvTextGlyphs::GetShape() const {
  if (height_ == 0) return {};
  constexpr float rounding = 1e-4f;
  // Leaning as a part of the em: a slant_ of 48 at an em of 240 gives -0.2. Tiny values count as
  // 0, so that rounding doesn't make straight text slanted.
  const float slant = -slant_ / GetEm();
  return {1, 0, std::fabs(slant) < rounding ? 0 : slant, height_ < 0 ? -1.0 : 1.0, 0, 0};
}

float qvTextGlyphs::GetHorizontalScale() const {
  // Rounded to thousandths of a percent: 192 along at an em of 240 gives 80. Without a height
  // there is nothing to compare with, hence 100.
  return height_ == 0 ? 100 : std::round(along_ / GetEm() * 100'000) / 1000;
}

// ---- As text ----

qvGlyphWords qvTextGlyphs::GetWords(std::size_t first, std::size_t count) const {
  qvGlyphWords words;
  for (const auto& [glyph, text] : words_) {
    // The first test guards the unsigned subtraction from wrapping. From glyph 3 on, with a count
    // of 2, words of glyphs 3 and 4 come out as 0 and 1.
    if (glyph >= first && glyph - first < count) words.emplace_back(glyph - first, text);
  }
  return words;
}

// Given words go before what the font says, even when they are empty. The binary search needs
// words_ in rising order of glyphs.
void qvTextGlyphs::AppendTextOf(std::size_t glyph, std::u16string& text) const {
  const auto own = std::ranges::lower_bound(words_, glyph, {}, &qvGlyphWords::value_type::first);
  if (own != words_.end() && own->first == glyph) {
    text += own->second;
    return;
  }
  const std::size_t length = text.size();
  font_->AppendText(codes_[glyph].code, text);
  // Fonts tell a ligature as it is typed, and glyphs stand from the left.
  if (text.size() > length + 1 && std::any_of(text.begin() + static_cast<std::ptrdiff_t>(length),
                                              text.end(), qvIsRightToLeft)) {
    text.replace(length, text.npos, qvInVisualOrder(text.substr(length)));
  }
}

std::u16string qvTextGlyphs::TextOf(std::size_t glyph) const {
  std::u16string text;
  AppendTextOf(glyph, text);
  return text;
}

// ReadText adds gaps from left to right, which keeps them in the order that this search needs.
bool qvTextGlyphs::HasGapBefore(std::size_t glyph) const {
  return std::ranges::binary_search(gaps_, glyph);
}

// Before each glyph but the first one.
std::vector<qvLetterGap> qvTextGlyphs::MeasureGaps(
    float em, std::span<const std::u16string_view> letters) const {
  std::vector<qvLetterGap> gaps;
  for (std::size_t i = 1; i < codes_.size(); ++i) {
    // Entry i - 1 describes the room between glyphs i - 1 and i, in ems; it is negative where they
    // overlap.
    const float end = OffsetOf(places_[i - 1]) + codes_[i - 1].advance * along_;
    gaps.push_back({.room = (OffsetOf(places_[i]) - end) / em,
                    .holds_blank = codes_[i - 1].blank || codes_[i].blank,
                    .before = letters[i - 1].empty() ? u'\0' : letters[i - 1].back(),
                    .behind = letters[i].empty() ? u'\0' : letters[i].front()});
  }
  return gaps;
}

void qvTextGlyphs::ReadText() {
  std::u16string all;
  std::vector<std::size_t> starts{0};
  for (std::size_t i = 0; i < codes_.size(); ++i) {
    AppendTextOf(i, all);
    starts.push_back(all.size());
  }
  // Views into the joined string can be taken only now: while it grew, its buffer might have
  // moved.
  std::vector<std::u16string_view> letters;  // of each glyph
  for (std::size_t i = 0; i < codes_.size(); ++i)
    letters.emplace_back(all.data() + starts[i], starts[i + 1] - starts[i]);

  const float em = codes_.size() > 1 ? along_ * font_->GetApparentEm() : along_;
  // Without an em, nothing is measured, as the room is divided by it.
  const std::vector<qvLetterGap> letter_gaps =
      em > 0 ? MeasureGaps(em, letters) : std::vector<qvLetterGap>(codes_.size());
  const float tightening = qvTighteningOf(letter_gaps) * em;
  const std::vector<bool> is_spacing = qvFindSpacedLetters(letter_gaps);
  const auto is_blank = [](char16_t c) { return c == u' ' || c == u'\u00A0'; };
  std::u16string text;
  float last_start = 0, end = 0;  // of the last glyph that says something
  for (std::size_t i = 0; i < codes_.size(); ++i) {
    if (letters[i].empty()) continue;
    const float start = OffsetOf(places_[i]);
    // Entry i - 1 exists, as text before this glyph means that i is at least 1. A space is added
    // only between letters, so one that the contents show themselves isn't doubled.
    if (!text.empty() && !is_spacing[i - 1] && qvIsBlankGap(start - end + tightening, em) &&
        !is_blank(text.back()) && !is_blank(letters[i].front())) {
      text += u' ';
      gaps_.push_back(i);
    }
    text += letters[i];
    // An accent that is set back over its letter leaves no gap behind it.
    const float own_end = start + codes_[i].advance * along_;
    // Going forwards, the farther end counts: after a letter from 0 to 50, a mark of no width at
    // 30 leaves the end at 50.
    end = start >= last_start ? std::max(end, own_end) : own_end;
    last_start = start;
  }
  text_ = qvString::FromWide(text);
  // With given words, the letters needn't be what the font says of its codes, so nothing is learnt
  // from them.
  if (words_.empty() && qvHasLettersToJoin(text)) TellFormsOfLetters();
}

// Many files name an Arabic letter alike in all its forms. Which of them a glyph is, its neighbours
// tell; whoever types in that font needs to know.
void qvTextGlyphs::TellFormsOfLetters() const {
  constexpr char16_t filler = 0xFFFF;
  const std::u16string text = text_.ToWide();
  if (text.size() == 1) return;  // its word goes on in other texts
  // One index serves both strings, so they must match unit by unit; the filler holds the place of
  // a unit that a ligature has swallowed.
  const std::u16string joined = qvJoinSeenArabic(text, filler);
  std::size_t at = 0;
  for (std::size_t i = 0; i < codes_.size(); ++i) {
    const std::size_t length = TextOf(i).size();
    if (length == 0) continue;
    // Steps over the added space, which has no glyph.
    at += HasGapBefore(i);
    const bool is_ligature = at + 1 < joined.size() && joined[at + 1] == filler;
    // A form is learnt only if joining changed the letter and the glyph bears just the units of
    // that form: two for a ligature, otherwise one.
    if (joined[at] != text[at] && joined[at] != filler && length == (is_ligature ? 2 : 1))
      font_->LearnLetterForm(joined[at], codes_[i].code);
    at += length;
  }
}

// Nobody knows what it says, but a reader sees it.
bool qvTextGlyphs::IsUnknownFigure(std::size_t glyph) const {
  // Where the font has a face, glyph 0 stands for a missing glyph and doesn't count as a figure.
  const std::uint32_t code = codes_[glyph].code;
  const bool is_missing = font_->GetFace() && font_->GetGlyphIndex(code) == 0;
  return !is_missing && qvIsSeen(*font_, code);
}

// Gives an entry for each unit of the text, empty where a layout would find the code by itself. If
// all would be empty, the whole answer is.
std::vector<std::u16string> qvTextGlyphs::FindCodes() const {
  if (font_->TakesText()) return {};
  std::vector<std::u16string> codes;
  bool has_any = false;
  std::u16string usual;   // that of the last character
  std::u16string before;  // of signs that nobody has named, at the beginning
  std::map<char16_t, bool> seen_blanks;
  const auto is_seen_blank = [&](char32_t character, char16_t code) {
    if (character > u' ' && character != u'\u00A0') return false;
    const auto [known, is_new] = seen_blanks.try_emplace(code);
    if (is_new) known->second = qvIsSeen(*font_, code);
    return known->second;
  };
  for (std::size_t i = 0; i < codes_.size(); ++i) {
    const std::u16string text = TextOf(i);
    // Each code has to fit into one UTF-16 unit below 0xFFFF; a single larger one gives up the
    // whole answer.
    if (codes_[i].code >= 0xFFFF) return {};
    const auto code = static_cast<char16_t>(codes_[i].code);
    if (text.empty()) {
      if (!IsUnknownFigure(i)) continue;
      if (codes.empty()) {
        before += code;
        continue;
      }
      // Further units of a ligature only point back, so a sign without text joins the entry of the
      // glyph's first unit. If that is empty, the letter's own code is written out first, or the
      // sign would replace it.
      auto shown = codes.rbegin();
      while (FString::IsShownByFormer(*shown))
        ++shown;
      if (shown->empty()) *shown = usual;
      if (!shown->empty()) *shown += code;
      has_any = true;
      continue;
    }
    if (HasGapBefore(i)) codes.emplace_back();
    std::size_t end = 0;
    const char32_t character = NextCharacter(text, end);
    // Arabic letters take the form that their neighbours ask for.
    const bool comes_back =
        before.empty() && !is_seen_blank(character, code) &&
        (character <= u' ' || character == u'\u00A0' || qvHasLettersToJoin(text) ||
         (end == text.size() && qvShowsAgain(*font_, character, code)));
    usual = code;
    codes.push_back(comes_back ? u"" : std::exchange(before, {}) + usual);
    // Keeps entries in step with units: a glyph with code 7 that reads "ffi" gives 7 and two that
    // are shown by the former.
    codes.resize(codes.size() + text.size() - 1,
                 comes_back ? u"" : std::u16string(FString::kShownByFormer));
    has_any |= !comes_back;
  }
  return has_any ? codes : std::vector<std::u16string>();
}

std::vector<float> qvTextGlyphs::GetTextOffsets() const {
  // Holds one offset more than there are units. The last is the end so far, and becomes the start
  // of the next unit once a glyph follows.
  std::vector<float> offsets{0};
  bool begins_with_sign = false;  // which belongs to the first letter
  for (std::size_t i = 0; i < codes_.size(); ++i) {
    const std::u16string text = TextOf(i);
    const float start = OffsetOf(places_[i]);
    if (text.empty()) {
      if (!IsUnknownFigure(i)) continue;
      if (offsets.size() == 1)
        begins_with_sign = true;
      else
        offsets.back() = std::max(offsets.back(), start + codes_[i].advance * along_);
      continue;
    }
    if (HasGapBefore(i)) offsets.emplace_back();
    if (offsets.size() > 1 || !begins_with_sign) offsets.back() = start;
    // The letters of a ligature share its width; the second unit of a character has none.
    const float share = codes_[i].advance * along_ / static_cast<float>(text.size());
    for (std::size_t at = 0, next = 0; at < text.size(); at = next) {
      NextCharacter(text, next);
      // A glyph "fi" at 100 with a width of 60 gives 100, 130 and 160. For a surrogate pair the
      // end goes in twice, so its second unit has no width.
      offsets.insert(offsets.end(), next - at, start + share * static_cast<float>(next));
    }
  }
  return offsets;
}
