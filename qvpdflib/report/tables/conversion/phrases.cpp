/*
 * Gathers the pieces of text on a page into phrases and makes of phrases what a cell holds.
 * qvFindPhrases sorts the pieces by their left edges and hands them to a PhraseFinder, which adds
 * each to a phrase that ends near it or begins a new one. Phrases only point to the pieces, so the
 * material has to outlive them unchanged. qvJoinPhrases picks a model piece for the style, then
 * appends piece after piece and keeps a list of places in step with the characters. Places and
 * font are dropped at the end if they don't hold for the whole text.
 */
#include "report/tables/conversion/phrases.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "core/text/text_scan.h"
#include "fonts/appearance_fonts.h"
#include "fonts/glyph_gaps.h"
#include "fonts/rich_text/rich_text_names.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/optimizer/face_list.h"
#include "report/optimizer/reading_order.h"
#include "report/tables/conversion/shown_lines.h"
#include "report/text/layout/text_parts.h"
#include "report/text/layout/visual_order.h"
#include "report/text/object/text_glyphs.h"

namespace {

// The boxes of a host's texts say where they belong, however close they are.
bool FlowsIntoNeighbours(const qvTextPiece& piece) {
  return piece.IsLine() && (piece.glyphs || piece.text->GetTextFont().own);
}

bool SaysSomething(const qvTextPiece& piece) {
  return piece.kind != qvTextPiece::Kind::Turned && !qvIsAllBlanks(*piece.text->GetText());
}

// Several lines stand beside it.
bool IsInitialOf(const qvTextPiece& large, const qvTextPiece& small) {
  // A capital is told by ToLower changing it, so a large digit or sign is no initial. Beside an em
  // of 300, the small one has to be below 120.
  const char16_t first = large.text->GetText()->GetAt(0);
  return small.em < 0.4f * large.em && ToLower(first) != first;
}

bool AreOnOneLine(const qvTextPiece& a, const qvTextPiece& b) {
  // The larger em sets the tolerance: two pieces of 200 may be 50 apart, but one of 120 beside one
  // of 200 is below 180 and may be 110 off, as raised marks are. Beside an initial, only a quarter
  // of the small em is allowed, or each of the lines next to it could be taken for its own.
  const auto [small, large] = std::ranges::minmax(a, b, {}, &qvTextPiece::em);
  const auto distance = static_cast<float>(std::abs(a.baseline - b.baseline));
  if (IsInitialOf(large, small)) return distance <= 0.25f * small.em;
  return distance <= (small.em < 0.9f * large.em ? 0.55f : 0.25f) * large.em;
}

// Of a line that goes on behind its clip (shown_lines.h).
bool IsHidden(const qvTextPiece& piece) {
  // A box without width says nothing of gaps or rules, so callers either measure the text anew or
  // pass over that test.
  return piece.box.Width() == 0;
}

// Joins greedily: a piece goes to the first phrase that accepts it and is never moved later. This
// relies on Add being called in the order of left edges, as the right end of a phrase is what the
// next piece is held against.
class PhraseFinder {
 public:
  explicit PhraseFinder(const qvTableMaterial& material) : material_(material) {}

  // From left to right.
  void Add(const qvTextPiece& piece) {
    const bool flows = FlowsIntoNeighbours(piece);
    // A piece that doesn't flow gets a phrase of its own. It isn't entered in last_on_baseline_
    // either, so no later piece can join it.
    const std::size_t number = flows ? FindPhraseBefore(piece) : phrases.size();
    if (number == phrases.size()) phrases.push_back({{}, &piece, piece.box});
    qvPhrase& phrase = phrases[number];
    phrase.pieces.push_back(&piece);
    if (piece.em > phrase.largest->em) phrase.largest = &piece;
    // The left edge stays that of the first piece. The right one is a maximum, because a wide
    // piece may reach beyond a later one that begins inside it. Top and bottom change only when a
    // larger piece comes.
    phrase.box = {phrase.box.left, phrase.largest->box.top,
                  std::max(phrase.box.right, piece.box.right), phrase.largest->box.bottom};
    // A later phrase on the same baseline takes the place of the former one. A raised mark adds a
    // second entry for its phrase, so text after it can find that phrase by either baseline.
    if (flows) last_on_baseline_[piece.baseline] = number;
  }

  std::vector<qvPhrase> phrases;

 private:
  bool Continues(const qvPhrase& phrase, const qvTextPiece& next) const {
    const qvTextPiece& larger = next.em > phrase.largest->em ? next : *phrase.largest;
    // An overlap counts like a gap of the same size, so a piece that begins far back inside the
    // phrase is as distant as one that begins far behind it.
    const auto gap = static_cast<float>(std::abs(next.box.left - phrase.box.right));
    const std::int32_t y = next.box.top + next.box.Height() / 2;
    // A piece that goes on from the one before is near whatever the gap is; the other tests still
    // apply to it.
    const bool is_near = next.goes_on || !qvIsWideGap(gap, larger.em, larger.blank_width);
    // Two clips may show the halves of one text.
    const bool is_column = phrase.pieces.back()->ends_column
                               ? !next.begins_column || gap > 0.1f * larger.em
                               : next.begins_column;
    // Rules are looked for at half the height of the next piece, between the end of the phrase and
    // its left edge. With a hidden piece on either side that stretch means nothing, so no rule can
    // part the two.
    const bool is_in_cell = IsHidden(*phrase.pieces.back()) || IsHidden(next) ||
                            material_.FindRules(phrase.box.right, next.box.left, y).empty();
    // The next piece is held against the largest one, not the last, so that text behind a raised
    // mark is compared with the words and not with the mark.
    return is_near && !is_column && is_in_cell && AreOnOneLine(*phrase.largest, next);
  }

  // The count of phrases when there is none.
  std::size_t FindPhraseBefore(const qvTextPiece& piece) const {
    const std::int32_t reach = qvRounded(piece.em);
    // Two iterators start at the baseline of the piece and move away from it, one to higher keys
    // and one to lower, so that the nearest baselines are asked first.
    auto below = last_on_baseline_.lower_bound(piece.baseline);
    auto above = std::make_reverse_iterator(below);
    const auto distance = [&](const auto& entry, const auto& end) {
      // An exhausted side is farther than any reach, so the loop goes on with the other side and
      // ends when both are done.
      return entry == end ? INT32_MAX : std::abs(entry->first - piece.baseline);
    };
    for (int left = most_looks; left > 0; --left) {
      const std::int32_t down = distance(below, last_on_baseline_.end());
      const std::int32_t up = distance(above, last_on_baseline_.rend());
      if (std::min(down, up) > reach) break;
      // With baselines at 1000, 1040 and 1100, a piece at 1030 with an em of 60 asks 1040 first,
      // then 1000, and stops at 1100, which is 70 away. Of two equally near ones, the higher key
      // is first.
      const std::size_t number = down <= up ? below++->second : above++->second;
      if (Continues(phrases[number], piece)) return number;
    }
    return phrases.size();
  }

  static constexpr int most_looks = 64;  // whatever a page piles up on one spot
  const qvTableMaterial& material_;
  // From a baseline to the index of the phrase that last got a piece there. Indices stay valid
  // while the vector of phrases grows; pointers into it would not.
  std::map<std::int32_t, std::size_t> last_on_baseline_;
};

bool HasBlankBetween(const qvTextPiece& a, const qvTextPiece& b) {
  const qvString &first = *a.text->GetText(), &second = *b.text->GetText();
  const char16_t last = first.GetAt(first.GetLength() - 1), next = second.GetAt(0);
  // The mark of a footnote must not become one more digit of a number.
  const bool are_numbers = qvIsAsciiDigit(last) && qvIsAsciiDigit(next);
  // "12" with a raised "3" becomes "12 3" however close they are. Digits whose baselines differ by
  // no more than a tenth of the em are left to the gap below.
  if (are_numbers && static_cast<float>(std::abs(a.baseline - b.baseline)) > 0.1f * a.em)
    return true;
  return qvIsBlankGap(static_cast<float>(b.box.left - a.box.right), std::max(a.em, b.em),
                      qvIsBlankChar(last) || qvIsBlankChar(next) || qvFindBlankBetween(a, b));
}

// With what the clip hides, which may be all of it.
qvTextPiece WithAllLetters(qvTextPiece piece) {
  // The copy gets the new box, and the piece of the material keeps its clipped one.
  piece.box = qvMeasureText(piece.text).box;
  return piece;
}

std::u16string GetFaceName(const qvTextPiece& piece) {
  // A key that can't be parsed gives the face name of a default record, so the letters of all such
  // pieces are counted together.
  return qvParseFontKey(piece.text->GetTextFont().GetKey().ToWide())
      .value_or(qvFontRecord())
      .face_name;
}

// Of the face that has most of the letters. Formats can make a font bold or italic, but not plain;
// so the plainest of its longer pieces.
const qvTextPiece& ChooseModel(std::span<const qvPhrase* const> phrases) {
  // All letters are counted before any piece is ranked, as the rank of a piece depends on the
  // total of its face over all phrases.
  std::map<std::u16string, int> letters;
  for (const qvPhrase* const phrase : phrases) {
    for (const qvTextPiece* const piece : phrase->pieces)
      letters[GetFaceName(*piece)] += piece->text->GetText()->GetLength();
  }
  const auto rank = [&](const qvTextPiece* piece) {
    const FString& text = *piece->text->GetFormattedText();
    const TextFormat& format = text.GetFormatAt(0);
    // Compared from left to right: with 30 letters in one face and 12 in another, a bold italic
    // piece of the first still wins. Within a face, each of the three attributes costs one, so
    // plain is 0 and bold italic is -2; length decides only between equals. The format is that of
    // the first character.
    return std::tuple(letters[GetFaceName(*piece)],
                      -format.Has(TextAttribute::Bold) - format.Has(TextAttribute::Italic) -
                          format.Has(TextAttribute::Underline),
                      text.GetLength());
  };
  const qvTextPiece* model = phrases.front()->largest;
  for (const qvPhrase* const phrase : phrases) {
    for (const qvTextPiece* const piece : phrase->pieces) {
      // Only a higher rank replaces the model, so on a tie the largest piece of the first phrase
      // stays, or else the earlier piece.
      if (piece != model && rank(piece) > rank(model)) model = piece;
    }
  }
  return *model;
}

// As makers of books set a line that has a bit too much room.
float GetStretch(const qvTextPiece& piece) {
  // The scale is in percent: 95 gives 0.95. Pieces without glyphs count as unstretched.
  return piece.glyphs ? piece.glyphs->GetHorizontalScale() / 100 : 1;
}

bool HasSeveralFaces(std::span<const qvPhrase* const> phrases) {
  // Fonts are told apart by the address of their root, so two font objects with the same root are
  // one face. Pieces without a font of their own share null.
  const auto font_of = [](const qvTextPiece* piece) {
    const qvRef<qvPDFFont> font = piece->text->GetTextFont().own;
    return font ? &font->GetRoot() : nullptr;
  };
  const auto* const first = font_of(phrases.front()->pieces.front());
  return std::ranges::any_of(phrases, [&](const qvPhrase* phrase) {
    return std::ranges::any_of(phrase->pieces, [&](const qvTextPiece* piece) {
      // A single stretched piece is enough, even if all have the same font, because the stretch
      // goes into the face list along with the font.
      return font_of(piece) != first || piece->text->GetTextFont().faces || GetStretch(*piece) != 1;
    });
  });
}

// Fonts of procedures have sizes in any unit, and a cell shows an installed face for them.
std::optional<std::int32_t> FindApparentSize(const qvTextPiece& piece) {
  const qvRef<qvPDFFont> font = piece.text->GetTextFont().own;
  if (!font || font->GetKind() != FontKind::Type3) return std::nullopt;
  // The size is in ten-thousandths of a point: an em of 240 twips is 12 points and gives 120000.
  return qvRounded(qvTwipsToPoints(piece.em) * 10'000);
}

// Glyphs tell their letters from the left, and cells hold them as they are read. The formats go
// with their letters.
FString InReadingOrder(const FString& line) {
  std::u16string characters = line.GetPlainText().ToWide();
  // Most lines end here unchanged. What follows is needed only if at least one character is read
  // from the right.
  if (!line.IsUnicode() || std::ranges::none_of(characters, qvIsRightToLeft)) return line;
  int typed_bracket_pairs = 0;
  characters = qvWithSeenBrackets(std::move(characters), typed_bracket_pairs);
  const std::u16string ordered = qvInReadingOrder(characters);
  // Tells for each character in reading order where it stood in the line, which is how its format
  // is found again.
  const std::vector<std::size_t> order = qvFindReadingOrder(characters);
  // The whole text starts with the format of the first character, so a line with a single run
  // needs no loop.
  FString read(qvString::FromWide(ordered), line.GetFormatAt(0));
  for (std::size_t first = 0, end = 0; line.GetRunCount() > 1 && first < order.size();
       first = end) {
    const int run = line.FindRun(static_cast<int>(order[first]));
    // Neighbours in reading order that come from one run are formatted in one go. With runs over 0
    // to 1 and 2 to 4, the order 4, 3, 2, 0, 1 gives two stretches: 0 to 2 and 3 to 4.
    while (end < order.size() && line.FindRun(static_cast<int>(order[end])) == run)
      ++end;
    const TextFormat& format = line.GetFormatAt(static_cast<int>(order[first]));
    for (int number = 0; number < kTextAttributes; ++number) {
      const auto attribute = static_cast<TextAttribute>(number);
      // Attributes that the run lacks are passed on as well, or those of the first character would
      // remain on letters that never had them.
      read.SetAttribute(static_cast<int>(first), static_cast<int>(end) - 1, attribute,
                        format.Get(attribute), format.Has(attribute));
    }
  }
  return read;
}

// Appends those of its characters, without the blanks at its ends. False when it doesn't tell.
bool AppendPlaces(const qvTextPiece& piece, int length, std::vector<float>& places) {
  const qvString& text = *piece.text->GetText();
  const std::vector<float> offsets =
      piece.glyphs ? piece.glyphs->GetTextOffsets() : std::vector<float>();
  // There has to be one offset for each character and one for the end; with any other count,
  // places and letters can't be matched.
  if (offsets.size() != static_cast<std::size_t>(text.GetLength()) + 1) return false;
  std::size_t first = 0;
  // The length is that of the trimmed text, so its first character is behind the leading blanks.
  while (first + 1 < offsets.size() && qvIsBlankChar(text.GetAt(static_cast<int>(first))))
    ++first;
  const auto end = first + static_cast<std::size_t>(length);
  if (end >= offsets.size()) return false;
  // The end is included, which makes one place more than characters. For " 12 " with a length of
  // 2, the offsets 1, 2 and 3 are taken: where "1" and "2" begin and where "2" ends.
  for (std::size_t at = first; at <= end; ++at)
    places.push_back(piece.glyphs->GetOrigin().x + offsets[at]);
  return true;
}

float GetBaseline(const qvTextPiece& piece) {
  return piece.glyphs ? piece.GetLetters().places[0].y : static_cast<float>(piece.baseline);
}

// The words of a line stand on it, signs may be above.
float FindBaseline(const qvPhrase& line) {
  // The piece with the most characters decides, the first of them on a tie. In "Total" with a
  // raised "1" that is the word, and Raise then lifts the mark from its baseline.
  return GetBaseline(**std::ranges::max_element(line.pieces, {}, [](const qvTextPiece* piece) {
    return piece->text->GetText()->GetLength();
  }));
}

// Its letters and signs stay in their own font, which may be the only one that has them.
void KeepFace(FString& text, const qvTextPiece& piece, qvFaceList& faces) {
  const qvTextFont font = piece.text->GetTextFont();
  // Text without a font of its own, or that the list doesn't take, keeps its format. So does a
  // font that has faces already, though it is added to the list first.
  if (!font.own || text.IsEmpty() || !faces.Add(font, GetStretch(piece), text) || font.faces)
    return;
  const std::size_t style = qvStyleOf(qvDescribeFont(*font.own));
  const int last = text.GetLength() - 1;
  // Both attributes are written for the whole text, also where the font has neither, so that they
  // follow the font and not the former format.
  text.SetAttribute(0, last, TextAttribute::Bold, 1, (style & 1) != 0);
  text.SetAttribute(0, last, TextAttribute::Italic, 1, (style & 2) != 0);
}

qvTextColors FindColors(std::span<const qvPhrase* const> phrases) {
  std::vector<qvTextColor> colors;
  for (const qvPhrase* const phrase : phrases) {
    for (const qvTextPiece* const piece : phrase->pieces) {
      const qvDocumentColorRef& color = piece->text->GetFillColor();
      const COLORREF look = piece->GetColor();
      // One entry for each look: where two document colors look the same, the first one met stands
      // for both.
      if (color && std::ranges::find(colors, look, &qvTextColor::look) == colors.end())
        colors.push_back({look, color});
    }
  }
  return colors.empty() ? nullptr
                        : std::make_shared<const std::vector<qvTextColor>>(std::move(colors));
}

// That of all its letters.
float FindOutline(std::span<const qvPhrase* const> phrases) {
  float width = 0;
  for (const qvPhrase* const phrase : phrases) {
    for (const qvTextPiece* const piece : phrase->pieces) {
      const qvPen& pen = piece->text->GetPen();
      // One piece that is only filled, or stroked in another color, makes the result 0 for all.
      // Otherwise the widest pen counts: 4 and 6 give 6.
      if (piece->text->GetRenderingMode() != TextRenderMode::FillAndStroke ||
          pen.GetColor() != piece->GetColor())
        return 0;
      width = std::max(width, pen.GetWidth());
    }
  }
  return width;
}

// With what the clip hides.
qvRect FindLetters(const qvTextPiece& piece) {
  // At the edge of a column or behind a clip the box may be narrower than the text, so it is
  // measured again.
  return piece.begins_column || piece.ends_column || IsHidden(piece) ? qvMeasureText(piece.text).box
                                                                     : piece.box;
}

// Empty without a clip that takes something away.
qvRectF FindShownArea(std::span<const qvPhrase* const> phrases) {
  qvRectF area;
  bool is_cut = false;
  for (const qvPhrase* const phrase : phrases) {
    for (const qvTextPiece* const piece : phrase->pieces) {
      const qvRectF room = qvInFloats(piece->box).Inflated(piece->em, piece->em);
      const bool is_all = !piece->text->GetClip() || qvIsUnclipped(qvMeasureText(piece->text));
      // A piece that is cut adds only what its clip shows near it; one that isn't adds its box
      // with an em of room around it. Without that room, a clip on one piece could trim the edges
      // of its neighbours.
      area = area.United(is_all ? room : qvFindShownArea(piece->text->GetClip()).Intersected(room));
      is_cut |= !is_all;
    }
  }
  return is_cut ? area : qvRectF();
}

void Raise(FString& text, const qvTextPiece& piece, float baseline) {
  constexpr float unseen = 2;
  // Positions grow downwards, so a piece above the line gets a positive rise. It is stored as a
  // share of the em: 60 above the line with an em of 120 is 0.5.
  const float rise = baseline - GetBaseline(piece);
  if (!piece.glyphs || std::fabs(rise) <= unseen) return;
  TextFormat format = text.GetFormatAt(0);
  format.SetRise(rise / piece.glyphs->GetEm());
  // The text is made anew with a single format, that of its first character, so whatever is to
  // stay has to be set for the whole text before.
  text = FString(text.GetPlainText(), format);
}

}  // namespace

std::vector<qvPhrase> qvFindPhrases(const qvTableMaterial& material) {
  std::vector<const qvTextPiece*> pieces;
  for (const qvTextPiece& piece : material.pieces) {
    if (SaysSomething(piece)) pieces.push_back(&piece);
  }
  // Stable, so pieces with the same left edge keep the order of the material, and the same page
  // gives the same phrases.
  std::ranges::stable_sort(pieces, {}, [](const qvTextPiece* piece) { return piece->box.left; });
  PhraseFinder finder(material);
  for (const qvTextPiece* const piece : pieces)
    finder.Add(*piece);
  return std::move(finder.phrases);
}

void qvSortInLines(std::vector<qvPhrase>& phrases) {
  std::size_t line = 0;
  qvSortInRows(
      phrases.begin(), phrases.end(), [](const qvPhrase& phrase) { return phrase.box; },
      [&](auto phrase, auto end) {
        // The callback gets one row at a time, and all phrases in it share a number. The count
        // starts at 0 and goes up once a row.
        for (; phrase != end; ++phrase)
          phrase->line = line;
        ++line;
      });
}

bool qvCanBeWritten(const qvPhrase& phrase, qvBarFonts& bar_fonts) {
  return std::ranges::all_of(phrase.pieces, [&](const qvTextPiece* piece) {
    // Pieces without glyphs pass at once. The others must not be of a Type3 font or shown as bars,
    // and must allow a new layout or have a letter read from the right. One piece that fails is
    // enough to refuse the phrase.
    return !piece->glyphs ||
           (piece->glyphs->GetFont()->GetKind() != FontKind::Type3 &&
            !bar_fonts.Show(*piece->glyphs->GetFont(), piece->GetLetters().codes) &&
            (piece->CanLayOutAgain(qvLigatures::MayDissolve) ||
             std::ranges::any_of(piece->text->GetText()->ToWide(), qvIsRightToLeft)));
  });
}

// All but its words.
static qvCellContent DescribeContent(std::span<const qvPhrase* const> phrases,
                                     const qvTextPiece& model, bool needs_places) {
  qvCellContent content;
  content.style = model.text->GetTextStyle();
  content.font = model.text->GetTextFont().own;
  content.style.font = model.text->GetTextFont().GetKey();
  if (const auto size = FindApparentSize(model)) {
    // The key is rebuilt with the apparent size, and of the old style only the color is kept. The
    // font is cleared with it, so the cell doesn't use the procedures at a size meant for an
    // installed face.
    qvFontRecord font = qvParseFontKey(content.style.font.ToWide()).value_or(qvFontRecord());
    font.size = *size;
    content.style = {.font = qvString::FromWide(qvMakeFontKey(font)),
                     .font_name = {},
                     .color = content.style.color};
    content.font = nullptr;
  }
  // A paragraph can stand for the cell only if no other phrase goes into it.
  if (phrases.size() == 1 && model.kind == qvTextPiece::Kind::Lines) content.paragraph = model.text;
  if (!needs_places) return content;
  content.shown = FindShownArea(phrases);
  content.colors = FindColors(phrases);
  content.outline = FindOutline(phrases);
  return content;
}

static FString GetTextForCell(const qvTextPiece& piece) {
  FString text = qvGetTrimmedText(piece);
  // Characters are replaced one for one, so the length stays that of the trimmed text, which
  // AppendPlaces relies on.
  text.ReplaceChar(u'\t', u' ');  // it leads to no stop
  // What a font calls soft is seen all the same, and often is a minus.
  if (piece.glyphs) text.ReplaceChar(u'\u00AD', u'-');
  const int last = text.GetLength() - 1;
  if (const auto size = FindApparentSize(piece))
    text.SetAttribute(0, last, TextAttribute::Size, *size);
  if (!piece.link.IsEmpty())
    text.SetAttribute(0, last, TextAttribute::Name, qvRegisterFontName(piece.link.ToWide()));
  return text;
}

// Needs at least one phrase, as the model is sought from the first one on. The model gives the
// style of the cell; pieces that differ carry their difference in the format of their own text.
qvCellContent qvJoinPhrases(std::span<const qvPhrase* const> phrases, bool needs_places) {
  const qvTextPiece& model = ChooseModel(phrases);
  qvCellContent content = DescribeContent(phrases, model, needs_places);
  const bool has_faces = needs_places && content.font && HasSeveralFaces(phrases);
  qvFaceList faces;
  bool shows_its_letters = true, knows_places = needs_places;
  const qvPhrase* former = nullptr;
  for (const qvPhrase* const phrase : phrases) {
    const bool is_new_line = former && !AreOnOneLine(*former->largest, *phrase->largest);
    if (former) content.text.AppendPlain(qvString::FromBytes(is_new_line ? "\r" : " "));
    // The separator just appended counts as a blank, so the end of the former phrase stays in the
    // places as the place of that blank.
    bool has_blank_before = former != nullptr;
    content.is_single_line &= phrase->IsSingleLine() && !is_new_line;
    const qvTextPiece* before = nullptr;
    FString line;
    const float baseline = FindBaseline(*phrase);
    for (const qvTextPiece* const piece : phrase->pieces) {
      const qvRect letters = FindLetters(*piece);
      // Only the first piece of the first phrase sets the start, while the end grows with each
      // line.
      if (!former && !before) content.start = {static_cast<float>(letters.left), baseline};
      content.end = std::max(content.end, static_cast<float>(letters.right));
      if (before && (IsHidden(*before) || IsHidden(*piece)
                         ? HasBlankBetween(WithAllLetters(*before), WithAllLetters(*piece))
                         : HasBlankBetween(*before, *piece))) {
        line.AppendPlain(qvString::FromBytes(" "));
        has_blank_before = true;
      }
      FString text = GetTextForCell(*piece);
      // A blank goes from the end of what is before it up to the next word.
      if (!std::exchange(has_blank_before, false) && !content.places.empty())
        content.places.pop_back();
      // "12" and "34" without a blank give 3 places, less the popped end, plus 3: 5 for four
      // characters and the end. With a blank nothing is popped, and 6 fit its five characters.
      // After one failure no more are added, and the list is cleared below.
      knows_places = knows_places && AppendPlaces(*piece, text.GetLength(), content.places);
      // Before Raise, which takes over the format that is set here.
      if (has_faces) KeepFace(text, *piece, faces);
      // The kerning of one face is nonsense in another.
      if (piece != &model || !content.font) text.CopyFloatArrayFrom({});
      Raise(text, *piece, baseline);
      line.AppendText(text);
      shows_its_letters =
          shows_its_letters && (!piece->glyphs || piece->CanLayOutAgain(qvLigatures::MayDissolve));
      before = piece;
    }
    // What a host has written stands as it is read.
    const bool is_as_seen = FlowsIntoNeighbours(*phrase->largest) &&
                            !phrase->largest->text->GetTextLayout().right_to_left;
    // The whole line is put in order at once, because words of several pieces may change places
    // with each other.
    content.text.AppendText(is_as_seen ? InReadingOrder(line) : line);
    former = phrase;
  }
  // Places were gathered from left to right and for one line, so they fit neither several lines
  // nor text that is read from the right.
  if (!knows_places || !content.is_single_line ||
      std::ranges::any_of(content.text.GetPlainText().ToWide(), qvIsRightToLeft))
    content.places.clear();
  // The box may begin with a blank that was trimmed; the first place is that of the first letter
  // in the cell.
  if (!content.places.empty()) content.start.x = content.places.front();
  // Its glyphs would come back in other forms: unjoined, or as the small capitals that say the
  // same.
  if (!shows_its_letters || qvIsReadFromRight(content.text.GetPlainText().ToWide())) {
    content.font = nullptr;
    content.style.font_name = {};
  }
  // The faces only add to the font of the cell, so they go when it was dropped above.
  if (has_faces && content.font) content.faces = faces.MakeFont(nullptr, content.text).faces;
  return content;
}
