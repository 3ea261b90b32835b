/*
 * Tells which glyphs of a text put something on the page, cuts a text into pieces at wide gaps,
 * and checks whether a text can be set again from its characters with the same glyphs. The last
 * two first ask whether a glyph is blank, which takes both its characters and what the font draws
 * for it. Drawing is tested by outline, or by letting the font lay out one glyph into a target
 * that only notes whether there is anything to paint.
 */
#include "report/content/writing/glyph_cutting.h"

#include <algorithm>

#include "core/text/text_scan.h"
#include "fonts/font.h"
#include "fonts/glyph_gaps.h"
#include "fonts/glyph_text.h"
#include "pdf/syntax/objects/core_object.h"
#include "pdf/syntax/reading/content_lexer.h"
#include "platform/text.h"

namespace {

// Does a font put anything on the page?
class PaintFinder : public IqvGlyphTarget {
 public:
  bool HasFound() const { return has_found_; }

  void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& /*em_to_page*/,
                  std::span<const qvPlacedGlyph> glyphs) override {
    has_found_ |= std::ranges::any_of(glyphs, [&](const qvPlacedGlyph& placed) {
      return !face->Outline(placed.glyph)->IsEmpty();
    });
  }
  // The procedure is only scanned, not run: the first painting operator or inline image settles
  // it, wherever it would paint. A body whose data can't be had counts as painting nothing.
  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* /*resources*/,
                          const qvMatrix& /*glyph_to_page*/) override {
    constexpr std::string_view paints[] = {"f", "F",  "f*", "B",  "B*", "b", "b*", "S",
                                           "s", "sh", "Do", "Tj", "TJ", "'", "\""};
    const Bytes bytes = content.GetBody().GetData().value_or(Bytes());
    qvContentLexer lexer(bytes);
    for (PDFToken token; !has_found_ && (token = lexer.NextToken()) != PDFToken::End;) {
      has_found_ = token == PDFToken::ImageData ||
                   (token == PDFToken::Keyword && std::ranges::count(paints, lexer.GetText()) > 0);
    }
  }

 private:
  bool has_found_ = false;
};

}  // namespace

// The box that another face shows for a missing glyph is nothing that the document shows.
bool qvIsSeen(const qvPDFFont& font, std::uint32_t code) {
  const std::uint32_t glyph_index = font.GetGlyphIndex(code);
  // Glyph 0 of a font that isn't embedded is unseen at once. In an embedded font it may be a real
  // drawing, so it goes on to the layout below, as do fonts without a face.
  if (font.GetFace() && (glyph_index != 0 || !font.IsEmbedded()))
    return glyph_index != 0 && !font.GetFace()->Outline(glyph_index)->IsEmpty();
  PaintFinder finder;
  const IqvLineFont::Code glyph{.code = code};
  const qvPointF place;
  font.LayoutGlyphRun(finder, {}, {&glyph, 1}, {&place, 1});
  return finder.HasFound();
}

namespace {

// Some fonts call all that they can't name a blank.
bool IsBlankGlyph(const qvPDFFont& font, std::uint32_t code, std::u16string& text) {
  text.clear();
  font.AppendText(code, text);
  // Others also show the end of each line.
  const auto is_blank = [](char16_t character) {
    return qvIsBlankChar(character) ||
           std::u16string_view(u"\t\r\n").find(character) != std::u16string_view::npos;
  };
  // A code without characters may be blank if it is 32 or the font is embedded; otherwise it
  // counts as text, without a look at its drawing. On false the characters stay in `text` for the
  // caller.
  const bool may_be_blank =
      text.empty() ? code == ' ' || font.IsEmbedded() : std::ranges::all_of(text, is_blank);
  if (!may_be_blank) return false;
  return !qvIsSeen(font, code);
}

}  // namespace

// Another code will do if it has the same glyph and the same advance. Glyph 0 is ruled out, since
// unrelated missing characters share it.
bool qvShowsAgain(const qvPDFFont& font, char32_t character, std::uint32_t code) {
  const std::optional<char16_t> shown = font.FindShownCode(character);
  return shown && (shown == code || (font.GetFace() && font.GetGlyphIndex(code) != 0 &&
                                     font.GetGlyphIndex(*shown) == font.GetGlyphIndex(code) &&
                                     font.GetAdvance(*shown) == font.GetAdvance(code)));
}

float qvGetBlankWidth(const qvPDFFont& font) {
  std::uint32_t code = 0;
  const float width = font.LookupCharCode(u' ', code) ? font.GetAdvance(code) : 0;
  // Subsets give the codes that they lack any width.
  const float em = font.GetApparentEm();
  return width > 0 && width < 0.7f * em ? width : em / 4;
}

std::vector<qvContentText> qvCutAtWideGaps(const qvContentText& text,
                                           std::span<const float> rules) {
  const qvPointF along =
      text.em_to_page.ApplyVector(text.font.IsUpright() ? qvPointF{0, -1} : qvPointF{1, 0});
  const float square = along.x * along.x + along.y * along.y;
  // Offsets are divided by this, so a collapsed or infinite matrix gives the text back uncut,
  // blanks included.
  if (!std::isnormal(square)) return {text};
  const auto offset_of = [&](std::size_t glyph) {  // in em
    const qvPointF place = text.places[glyph], origin = text.places[0];
    // With `along` (10, 0), a glyph 25 to the right of the first is at 25 * 10 / 100 = 2.5 em.
    return ((place.x - origin.x) * along.x + (place.y - origin.y) * along.y) / square;
  };
  const bool has_gaps = text.codes.size() > 1;
  const float em = has_gaps ? text.font.GetApparentEm() : 1;
  const float blank = has_gaps ? qvGetBlankWidth(text.font) : 0;

  std::vector<qvContentText> pieces;
  std::size_t first = 0, end = 0;
  const auto end_piece = [&] {
    if (first == end) return;
    const float advance = text.codes[end - 1].advance;
    const qvPointF last = text.places[end - 1];
    pieces.push_back({text.font,
                      text.codes.subspan(first, end - first),
                      text.places.subspan(first, end - first),
                      {last.x + along.x * advance, last.y + along.y * advance},
                      text.em_to_page});
  };
  float left = 0, right = 0;  // of the piece
  const auto has_rule_before = [&](float from) {
    const float origin = text.places[0].x;
    // The rules must be sorted by x. With the origin at 100, 10 per em, `right` 2 and `from` 3, a
    // rule at 125 lies between 120 and 130.
    const auto rule = std::ranges::lower_bound(rules, origin + right * along.x);
    return rule != rules.end() && *rule <= origin + from * along.x &&
           qvIsBlankGap(from - right, em);
  };
  std::u16string scratch;
  for (std::size_t glyph = 0; glyph < text.codes.size(); ++glyph) {
    // Blanks neither begin nor end a piece, but those between its glyphs stay in it. A text of
    // blanks alone gives no pieces.
    if (IsBlankGlyph(text.font, text.codes[glyph].code, scratch)) continue;
    const float from = offset_of(glyph), to = from + text.codes[glyph].advance;
    // Contents may also step backwards.
    if (first == end || qvIsWideGap(std::max(from - right, left - to), em, blank) ||
        has_rule_before(from)) {
      end_piece();
      first = glyph;
      left = from;
      right = to;
    }
    left = std::min(left, from);
    right = std::max(right, to);
    end = glyph + 1;
  }
  end_piece();
  return pieces;
}

// True for an empty text. Each glyph that isn't blank must be found again from its characters.
bool qvCanLayOutAgain(const qvContentText& text, qvLigatures ligatures) {
  const qvPDFFont& font = text.font;
  std::u16string characters;
  return std::ranges::all_of(text.codes, [&](const IqvLineFont::Code& glyph) {
    if (IsBlankGlyph(font, glyph.code, characters)) return true;
    if (characters.empty() || characters[0] <= u' ' || qvIsBlankChar(characters[0])) return false;
    std::size_t end = 0;
    const char32_t character = NextCharacter(characters, end);
    // One character, which may be a surrogate pair.
    if (end == characters.size()) return qvShowsAgain(font, character, glyph.code);
    const bool can_dissolve = std::ranges::all_of(characters, [&](char16_t letter) {
      return qvIsAsciiLetter(letter) && font.FindShownCode(letter);
    });
    // Letters such as "fi" that each have a code of their own would come back as separate glyphs,
    // so the caller decides.
    if (can_dissolve) return ligatures == qvLigatures::MayDissolve;
    const char16_t sign =
        characters.size() == 2 ? qvSignOfLigature(characters[0], characters[1]) : u'\0';
    return sign != 0 && font.FindShownCode(sign) == glyph.code;
  });
}
