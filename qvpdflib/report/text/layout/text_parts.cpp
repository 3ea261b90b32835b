#include "report/text/layout/text_parts.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <tuple>

#include "fonts/appearance_fonts.h"
#include "fonts/sign_fonts.h"
#include "fonts/similar_family.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/content/reading/content_context.h"
#include "report/document/report_doc.h"

namespace {

constexpr std::int32_t bold_weight = 700;

// Makers of bitmap fonts choose any unit, and their texts may be set in a tenth of a point.
std::int32_t GetVisibleSize(std::int32_t size, const qvPDFFont& font) {
  constexpr std::int32_t point = 10'000;
  const float apparent = size < point ? font.GetApparentEm() : 1;
  return apparent > 1 ? static_cast<std::int32_t>(static_cast<float>(size) * apparent) : size;
}

// How much larger the letters of a Type 3 font are than those of a face at the same size: its maker
// chooses any unit. 1 where that could as well be their shape.
float CompareLetters(const qvPDFFont& font, const qvPDFFont& face) {
  if (font.GetKind() != FontKind::Type3) return 1;
  float own = 0, others = 0;
  for (char32_t letter = U'0'; letter <= U'z'; ++letter) {
    std::uint32_t code = 0, other = 0;
    if (!font.LookupCharCode(letter, code) || font.GetAdvance(code) <= 0 ||
        !face.LookupCharCode(letter, other))
      continue;
    own += font.GetAdvance(code);
    others += face.GetAdvance(other);
  }
  const float larger = own > 0 && others > 0 ? own / others : 1;
  return larger > 0.75f && larger < 1.3f ? 1 : larger;
}

// The fonts of the formats in one text, each made once.
class FormatFonts {
 public:
  struct Fonts {
    qvFontRecord record;
    qvRef<qvPDFFont> own;
    qvRef<qvPDFFont> installed;
    qvRef<qvPDFFont> replaced;  // the text's own font, where the format asks for another style
    qvRef<qvPDFFont> former;    // the same, where the key does
    float stretch = 1;
  };

  explicit FormatFonts(const qvTextFont& source)
      : source_(source), base_(qvParseFontKey(source.GetKey().ToWide()).value_or(qvFontRecord())) {}

  Fonts& Of(const TextFormat& format) {
    const std::int32_t size =
        format.Has(TextAttribute::Size) ? format.Get(TextAttribute::Size) : base_.size;
    TextFormat level = format;
    level.SetRise(0);
    const auto [known, is_new] = known_.try_emplace({size, level.set});
    if (is_new) known->second = Make(format, size);
    return known->second;
  }

  // Looking for a face costs time, so it waits until a character needs one.
  const qvRef<qvPDFFont>& Installed(Fonts& fonts) const {
    if (fonts.installed || !source_.document) return fonts.installed;
    qvFontRecord record = fonts.record;
    const qvRef<qvPDFFont>& model = fonts.own      ? fonts.own
                                    : fonts.former ? fonts.former
                                                   : source_.own;
    const std::int32_t size = record.size;
    if (model) {
      record.face_name = qvFindSimilarFamily(*model, record.face_name);
      record.size = GetVisibleSize(size, *model);
    }
    fonts.installed =
        source_.document->CreateAppearanceFont(qvString::FromWide(qvMakeFontKey(record)));
    const bool has_its_unit = model && (model != fonts.former || HasFamilyOfFormer());
    const float larger =
        has_its_unit && fonts.installed ? CompareLetters(*model, *fonts.installed) : 1;
    if (larger != 1)
      fonts.installed = fonts.installed->AtSize(static_cast<float>(size) / 10'000 * larger);
    return fonts.installed;
  }

  bool IsOfText(const qvRef<qvPDFFont>& font) const {
    const qvRef<qvPDFFont>& own = source_.own ? source_.own : source_.former;
    return font && own && &font->GetRoot() == &own->GetRoot();
  }

  qvDocumentColorRef FindDocumentColor(COLORREF look) const {
    if (!source_.colors) return nullptr;
    const auto found = std::ranges::find(*source_.colors, look, &qvTextColor::look);
    return found == source_.colors->end() ? nullptr : found->color;
  }

  void ReportMissing(const qvPDFFont* font, std::u16string_view characters) const {
    if (!source_.document || !Misses(font, characters)) return;
    const auto problem = font ? qvContentProblem::MissingGlyph : qvContentProblem::MissingFont;
    source_.document->AddError(0, qvString::FromUTF8("Text"), qvString::FromWide(base_.face_name),
                               static_cast<int>(problem), qvString::FromUTF8(qvDescribe(problem)),
                               0);
  }

 private:
  static bool Misses(const qvPDFFont* font, std::u16string_view characters) {
    if (!font) return characters.find_first_not_of(u' ') != characters.npos;
    constexpr char16_t behind_latin = 0x100;
    return font->TakesText() &&
           std::ranges::any_of(characters, [](char16_t c) { return c >= behind_latin; }) &&
           font->FirstMissesGlyph(font->ReadCodes(qvString::FromWide(characters)));
  }

  Fonts Make(const TextFormat& format, std::int32_t size) const {
    qvFontRecord record = base_;
    record.size = std::max(size, 0);
    if (format.Has(TextAttribute::Bold)) record.weight = bold_weight;
    if (format.Has(TextAttribute::Italic) && !record.italic) record.italic = 1;
    if (format.Has(TextAttribute::Underline)) record.underline = 1;
    if (format.Has(TextAttribute::StrikeOut)) record.strike_out = 1;

    Fonts fonts{record, nullptr, nullptr, nullptr, nullptr, source_.GetStretch(format)};
    if (!source_.own) {
      TakeFormer(format, fonts);
      return fonts;
    }
    const bool is_own_style = record.weight == base_.weight && record.italic == base_.italic;
    const qvTextFace* const face = FindFace(format, record);
    if (face) fonts.record.face_name = face->look.face_name;
    qvRef<qvPDFFont>& sized =
        face || is_own_style || !source_.document ? fonts.own : fonts.replaced;
    sized = (face ? face->font : source_.own)->AtSize(static_cast<float>(record.size) / 10'000);
    sized->SetLines(record.underline, record.strike_out);
    return fonts;
  }

  // Whoever names another face gives its size in points.
  bool HasFamilyOfFormer() const {
    return qvDescribeFont(*source_.former).face_name == base_.face_name;
  }

  // Words in another face than the others keep their kind when all of them get bold.
  void TakeFormer(const TextFormat& format, Fonts& fonts) const {
    fonts.former = source_.former;
    const std::size_t index = format.GetFace() - 1;
    if (source_.former_faces && index < source_.former_faces->size()) {
      const qvTextFace& face = (*source_.former_faces)[index];
      if (face.font && HasFamilyOfFormer()) fonts.record.face_name = face.look.face_name;
      if (face.font) fonts.former = face.font;
    }
    if (fonts.former)
      fonts.former = fonts.former->AtSize(static_cast<float>(fonts.record.size) / 10'000);
  }

  // Null where it is the text's own font, or none of the document.
  const qvTextFace* FindFace(const TextFormat& format, const qvFontRecord& record) const {
    if (!source_.faces) return nullptr;
    const std::vector<qvTextFace>& faces = *source_.faces;
    const auto has_style = [](const qvTextFace& face, const qvFontRecord& wanted) {
      return face.font && qvStyleOf(face.look) == qvStyleOf(wanted);
    };
    // A word that has become bold since needs another one.
    const std::size_t index = format.GetFace() - 1;
    if (index < faces.size() && has_style(faces[index], format.GetFont())) return &faces[index];
    if (qvStyleOf(record) == qvStyleOf(base_)) return nullptr;
    const auto found =
        std::ranges::find_if(faces, [&](const auto& face) { return has_style(face, record); });
    return found == faces.end() ? nullptr : &*found;
  }

  const qvTextFont& source_;
  qvFontRecord base_;
  std::map<std::tuple<std::int32_t, std::uint32_t>, Fonts> known_;
};

// In em, of a font with a face.
qvRectF GetBoxOfGlyph(const qvPDFFont& font, std::uint32_t code) {
  const double em = font.GetFace()->UnitsPerEm();
  const qvPathRef figure = font.GetFace()->Outline(font.GetGlyphIndex(code));
  return qvMatrix::Scale(1 / em, 1 / em).BoundsOf(figure->Bounds());
}

// Does the installed font draw as the other one does, of which a file may hold a part only?
bool LooksLike(const qvPDFFont& installed, const qvPDFFont& own) {
  if (!installed.GetFace() || !own.GetFace()) return false;
  constexpr float rounding = 0.004f;
  bool is_compared = false;
  for (char16_t letter = u'!'; letter <= u'z'; ++letter) {
    const std::optional<char16_t> code = own.FindShownCode(letter);
    if (!code) continue;
    std::uint32_t other = 0;
    if (!installed.LookupCharCode(letter, other) ||
        std::fabs(installed.GetAdvance(other) - own.GetAdvance(*code)) > rounding ||
        GetBoxOfGlyph(installed, other).DistanceOfEdges(GetBoxOfGlyph(own, *code)) > rounding) {
      return false;
    }
    is_compared = true;
  }
  return is_compared;
}

using Codes = std::span<const std::u16string>;

bool HasCodes(Codes codes) {
  return std::ranges::any_of(codes, [](const std::u16string& own) { return !own.empty(); });
}

// For each unit: does the font show it? Not where it lacks another letter of the word: a word stays
// one piece, also for those who read the file. But no other font has what only codes tell.
std::vector<bool> FindShown(const qvPDFFont& font, std::u16string_view text, Codes codes) {
  std::vector<bool> shown;
  for (std::size_t next = 0; next < text.size();) {
    const std::size_t at = next;
    const char32_t character = NextCharacter(text, next);
    const bool has_codes = at < codes.size() && !codes[at].empty();
    shown.resize(next, has_codes || font.FindShownCode(character).has_value());
  }
  // Ideographs make no words that could be told. Among them stand ligatures and the forms of
  // Arabic.
  constexpr char16_t first_ideograph = 0x2E80, first_form = 0xFB00, last_form = 0xFEFF;
  const auto ends_word = [](char16_t c) {
    return c == u' ' || (c >= first_ideograph && (c < first_form || c > last_form));
  };
  for (std::size_t start = 0, end; start < text.size(); start = end + 1) {
    end = static_cast<std::size_t>(
        std::find_if(text.begin() + static_cast<std::ptrdiff_t>(start), text.end(), ends_word) -
        text.begin());
    const auto begin = shown.begin() + static_cast<std::ptrdiff_t>(start);
    const auto behind = shown.begin() + static_cast<std::ptrdiff_t>(end);
    const bool has_codes = !codes.empty() && HasCodes(codes.subspan(start, end - start));
    if (!has_codes && std::find(begin, behind, false) != behind) std::fill(begin, behind, false);
  }
  // Blanks between two words of the other font are set in that as well, so that these stay one
  // text.
  for (std::size_t start = text.find(u' '), end; start != text.npos; start = text.find(u' ', end)) {
    end = std::min(text.find_first_not_of(u' ', start), text.size());
    const bool is_among_others = (start == 0 || !shown[start - 1]) &&
                                 (end == text.size() || !shown[end]) && end - start < text.size();
    if (is_among_others)
      std::fill_n(shown.begin() + static_cast<std::ptrdiff_t>(start), end - start, false);
  }
  return shown;
}

// Is there more to see than the character? Signs that nobody has named go with the letter before
// them, and some files call a ligature by its last letter.
bool ShowsMore(const qvPDFFont& own, char32_t character, Codes codes) {
  if (codes.empty() || codes[0].empty()) return false;
  if (character == U' ' || codes[0].size() > 1) return true;
  if (codes.size() > 1 && FString::IsShownByFormer(codes[1])) return false;
  constexpr float much_wider = 1.3f;
  const std::optional<char16_t> usual = own.FindShownCode(character);
  return usual && own.GetAdvance(codes[0][0]) > much_wider * own.GetAdvance(*usual);
}

// Fonts of signs often give these the names of letters, which look quite different.
bool IsOtherFigure(const qvPDFFont& own, std::uint32_t code, const qvPDFFont& installed,
                   char32_t character) {
  std::uint32_t other = 0;
  if (!own.GetFace() || !installed.GetFace() || !installed.LookupCharCode(character, other))
    return false;
  constexpr float most = 0.5f;  // em
  return GetBoxOfGlyph(own, code).DistanceOfEdges(GetBoxOfGlyph(installed, other)) > most;
}

// For each unit: does the document's own font have to go on showing it, because the installed one
// that takes its place has no such letter?
std::vector<bool> FindKept(const qvPDFFont& own, const qvPDFFont* installed,
                           std::u16string_view text, Codes codes) {
  const bool shows_signs = qvIsFontOfSigns(qvSkipSubsetPrefix(UTF8ToWide(own.GetBaseName())));
  std::vector<bool> kept;
  for (std::size_t next = 0; next < text.size();) {
    const std::size_t at = next;
    const char32_t character = NextCharacter(text, next);
    bool is_kept = false;
    if (at < codes.size() && FString::IsShownByFormer(codes[at])) {
      is_kept = at > 0 && kept[at - 1];
    } else {
      const Codes own_codes = codes.subspan(std::min(at, codes.size()));
      const std::optional<char16_t> code = own_codes.empty() || own_codes[0].empty()
                                               ? own.FindShownCode(character)
                                               : own_codes[0][0];
      const bool is_missing = shows_signs || !installed || installed->GetGlyphIndex(character) == 0;
      is_kept = ShowsMore(own, character, own_codes) ||
                (code && character != U' ' &&
                 (is_missing || IsOtherFigure(own, *code, *installed, character)));
    }
    kept.resize(next, is_kept);
  }
  return kept;
}

// Of units that are alike.
template <class Add>
void ForEachRun(const std::vector<bool>& units, Add add) {
  for (std::size_t start = 0, end; start < units.size(); start = end) {
    end = start + 1;
    while (end < units.size() && units[end] == units[start])
      ++end;
    add(end - start, units[start]);
  }
}

void AddParts(std::vector<qvTextPart>& parts, FormatFonts& all, const TextFormat& format,
              std::u16string_view characters, Codes codes = {}) {
  FormatFonts::Fonts& fonts = all.Of(format);
  const qvRef<qvPDFFont>& former = fonts.replaced ? fonts.replaced : fonts.former;
  if (!all.IsOfText(fonts.own ? fonts.own : former)) codes = {};
  const float em = qvPointsToTwips(static_cast<float>(fonts.record.size) / 10'000);
  const auto color = static_cast<COLORREF>(format.Get(TextAttribute::Colour));
  const auto add = [&](std::size_t length, qvRef<qvPDFFont> font, qvRef<qvPDFFont> stands_for) {
    all.ReportMissing(font.get(), characters.substr(0, length));
    parts.push_back({.length = length,
                     .font = std::move(font),
                     .color = color,
                     .document_color = all.FindDocumentColor(color),
                     .background = static_cast<COLORREF>(format.Get(TextAttribute::Highlight)),
                     .link = format.Get(TextAttribute::Name),
                     .stands_for = std::move(stands_for),
                     .rise = format.GetRise() * em,
                     .stretch = fonts.stretch});
    characters.remove_prefix(length);
  };
  if (!fonts.own) {
    const qvRef<qvPDFFont>& installed = all.Installed(fonts);
    const std::vector<bool> kept =
        former ? FindKept(*former, installed.get(), characters, codes) : std::vector<bool>();
    if (std::ranges::find(kept, true) == kept.end())
      return add(characters.size(), installed, fonts.replaced);
    return ForEachRun(kept, [&](std::size_t length, bool is_kept) {
      add(length, is_kept ? former : installed, is_kept ? nullptr : fonts.replaced);
      parts.back().has_codes = is_kept && HasCodes(codes);
    });
  }
  if (fonts.own->TakesText() || characters.empty()) {
    return add(characters.size(), fonts.own, nullptr);
  }
  const bool has_codes = HasCodes(codes);
  const std::vector<bool> shown = FindShown(*fonts.own, characters, codes);
  // Many subsets have no blank, and need none: a gap does, unless a line runs through it.
  const bool needs_blanks = fonts.record.underline || fonts.record.strike_out;
  const auto is_missing = [&](std::size_t i) {
    return !shown[i] && (needs_blanks || characters[i] != u' ');
  };
  const auto units = std::views::iota(std::size_t{0}, characters.size());
  if (!has_codes && std::ranges::any_of(units, is_missing) && all.Installed(fonts) &&
      LooksLike(*all.Installed(fonts), *fonts.own)) {
    return add(characters.size(), all.Installed(fonts), fonts.own);
  }
  ForEachRun(shown, [&](std::size_t length, bool is_shown) {
    if (is_shown) {
      add(length, fonts.own, nullptr);
      parts.back().has_codes = has_codes;
    } else {
      const bool is_gap =
          !needs_blanks && characters.substr(0, length).find_first_not_of(u' ') == characters.npos;
      add(length, is_gap ? nullptr : all.Installed(fonts), fonts.own);
    }
  });
}

}  // namespace

qvTextFaces qvMakeTextFaces(std::vector<qvTextFace> faces) {
  for (qvTextFace& face : faces)
    face.look = face.font ? qvDescribeFont(*face.font) : qvFontRecord();
  if (faces.empty()) return nullptr;
  return std::make_shared<const std::vector<qvTextFace>>(std::move(faces));
}

qvString qvTextFont::GetKey() const {
  if (!key.IsEmpty()) return key;
  if (own) return qvString::FromWide(qvMakeFontKey(*own));
  return document ? document->GetDefaultFontKey() : qvString();
}

float qvTextFont::GetStretch(const TextFormat& format) const {
  const std::size_t index = format.GetFace() - 1;
  return faces && index < faces->size() ? (*faces)[index].stretch : 1;
}

float qvGetEmAt(const FString& text, std::size_t index, std::int32_t key_size) {
  const TextFormat& format = text.GetFormatAt(static_cast<int>(index));
  const std::int32_t size =
      format.Has(TextAttribute::Size) ? format.Get(TextAttribute::Size) : key_size;
  return qvPointsToTwips(static_cast<float>(size) / 10'000);
}

float qvGetEmAlong(const FString& text, std::size_t index, std::int32_t key_size,
                   const qvTextFont& font) {
  return qvGetEmAt(text, index, key_size) *
         font.GetStretch(text.GetFormatAt(static_cast<int>(index)));
}

std::vector<qvTextPart> qvMakeTextParts(const FString& text, std::u16string_view characters,
                                        const qvTextFont& font) {
  FormatFonts fonts(font);
  std::vector<qvTextPart> parts;
  const Codes codes = text.GetCodes();
  for (int i = 0; i < text.GetRunCount(); ++i) {
    const FormatInfo run = text.GetRun(i);
    const auto first = static_cast<std::size_t>(run.first);
    const auto length = static_cast<std::size_t>(run.last - run.first + 1);
    AddParts(parts, fonts, run.format, characters.substr(first, length),
             codes.empty() ? codes : codes.subspan(first, length));
  }
  if (parts.empty()) AddParts(parts, fonts, TextFormat(), characters);
  return parts;
}

// A "(" reaches farthest to the left in its middle.
bool qvNamesBracketsAsTyped(const qvPDFFont& font) {
  const std::optional<char16_t> code = font.FindShownCode(u'(');
  const qvPathRef shape =
      code && font.GetFace() ? font.GetFace()->Outline(font.GetGlyphIndex(*code)) : nullptr;
  if (!shape || shape->IsEmpty()) return false;
  const qvRectF& box = shape->Bounds();
  const auto [left, right] = std::ranges::minmax_element(shape->Points(), {}, &qvPointF::x);
  const auto from_middle = [&](qvPointF point) {
    return std::fabs(point.y - (box.top + box.bottom) / 2);
  };
  return from_middle(*left) > from_middle(*right);
}

qvLineHeights qvGetLineHeights(const qvPDFFont& font) {
  if (font.IsUpright()) return {0.5f, 0.5f};
  const float ascent = font.GetAscent();
  // Fonts of procedures often don't say.
  return ascent > 0 ? qvLineHeights{ascent, font.GetDescent()} : qvLineHeights{0.8f, 0.2f};
}
