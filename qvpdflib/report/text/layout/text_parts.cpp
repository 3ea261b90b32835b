#include "report/text/layout/text_parts.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "fonts/appearance_fonts.h"
#include "fonts/similar_family.h"
#include "platform/text.h"
#include "report/content/reading/content_context.h"
#include "report/document/report_doc.h"

namespace {

constexpr std::int32_t bold_weight = 700;

// The fonts of the formats in one text, each made once.
class FormatFonts {
 public:
  struct Fonts {
    qvFontRecord record;
    qvRef<qvPDFFont> own;
    qvRef<qvPDFFont> installed;
    qvRef<qvPDFFont> replaced;  // the text's own font, where the format asks for another style
  };

  explicit FormatFonts(const qvTextFont& source)
      : source_(source), base_(qvParseFontKey(source.GetKey().ToWide()).value_or(qvFontRecord())) {}

  Fonts& Of(const TextFormat& format) {
    const std::int32_t size =
        format.Has(TextAttribute::Size) ? format.Get(TextAttribute::Size) : base_.size;
    const auto [known, is_new] = known_.try_emplace({size, format.set});
    if (is_new) known->second = Make(format, size);
    return known->second;
  }

  // Looking for a face costs time, so it waits until a character needs one.
  const qvRef<qvPDFFont>& Installed(Fonts& fonts) const {
    if (fonts.installed || !source_.document) return fonts.installed;
    qvFontRecord record = fonts.record;
    if (source_.own) record.face_name = qvFindSimilarFamily(*source_.own, record.face_name);
    fonts.installed =
        source_.document->CreateAppearanceFont(qvString::FromWide(qvMakeFontKey(record)));
    return fonts.installed;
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

    const bool is_own_style = record.weight == base_.weight && record.italic == base_.italic;
    Fonts fonts{record, nullptr, nullptr, nullptr};
    if (!source_.own) return fonts;
    qvRef<qvPDFFont>& sized = is_own_style || !source_.document ? fonts.own : fonts.replaced;
    sized = source_.own->AtSize(static_cast<float>(record.size) / 10'000);
    sized->SetLines(record.underline, record.strike_out);
    return fonts;
  }

  const qvTextFont& source_;
  qvFontRecord base_;
  std::map<std::tuple<std::int32_t, std::uint32_t>, Fonts> known_;
};

// How many units at the front of the text the font can show, or can't.
std::size_t CountAlike(const qvPDFFont& font, std::u16string_view text, bool shown) {
  std::size_t count = 0;
  for (std::size_t next = 0; count < text.size(); count = next) {
    if (font.FindShownCode(NextCharacter(text, next)).has_value() != shown) break;
  }
  return count;
}

void AddParts(std::vector<qvTextPart>& parts, FormatFonts& all, const TextFormat& format,
              std::u16string_view characters) {
  FormatFonts::Fonts& fonts = all.Of(format);
  const auto add = [&](std::size_t length, qvRef<qvPDFFont> font, qvRef<qvPDFFont> stands_for) {
    all.ReportMissing(font.get(), characters.substr(0, length));
    parts.push_back({.length = length,
                     .font = std::move(font),
                     .color = static_cast<COLORREF>(format.Get(TextAttribute::Colour)),
                     .background = static_cast<COLORREF>(format.Get(TextAttribute::Highlight)),
                     .link = format.Get(TextAttribute::Name),
                     .stands_for = std::move(stands_for)});
    characters.remove_prefix(length);
  };
  if (!fonts.own) return add(characters.size(), all.Installed(fonts), fonts.replaced);
  if (fonts.own->TakesText() || characters.empty()) {
    return add(characters.size(), fonts.own, nullptr);
  }
  for (bool shown = true; !characters.empty(); shown = !shown) {
    const std::size_t length = CountAlike(*fonts.own, characters, shown);
    if (length == 0) continue;
    if (shown) {
      add(length, fonts.own, nullptr);
      continue;
    }
    // Many subsets have no blank, and need none: a gap does, unless a line runs through it.
    const bool is_gap = characters.substr(0, length).find_first_not_of(u' ') == characters.npos &&
                        !fonts.record.underline && !fonts.record.strike_out;
    add(length, is_gap ? nullptr : all.Installed(fonts), fonts.own);
  }
}

}  // namespace

qvString qvTextFont::GetKey() const {
  if (!key.IsEmpty()) return key;
  if (own) return qvString::FromWide(qvMakeFontKey(*own));
  return document ? document->GetDefaultFontKey() : qvString();
}

std::vector<qvTextPart> qvMakeTextParts(const FString& text, std::u16string_view characters,
                                        const qvTextFont& font) {
  FormatFonts fonts(font);
  std::vector<qvTextPart> parts;
  for (int i = 0; i < text.GetRunCount(); ++i) {
    const FormatInfo run = text.GetRun(i);
    AddParts(parts, fonts, run.format,
             characters.substr(static_cast<std::size_t>(run.first),
                               static_cast<std::size_t>(run.last - run.first + 1)));
  }
  if (parts.empty()) AddParts(parts, fonts, TextFormat(), characters);
  return parts;
}

qvLineHeights qvGetLineHeights(const qvPDFFont& font) {
  if (font.IsUpright()) return {0.5f, 0.5f};
  const float ascent = font.GetAscent();
  // Fonts of procedures often don't say.
  return ascent > 0 ? qvLineHeights{ascent, font.GetDescent()} : qvLineHeights{0.8f, 0.2f};
}
