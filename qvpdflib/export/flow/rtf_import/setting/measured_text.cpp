/*
 * Joins the runs of a paragraph into one string, with a width for each UTF-16 unit and a span for
 * each stretch of one format, so that breaking, aligning and showing lines can share one index.
 * All measuring happens in the constructor, where text, widths and spans grow together and the
 * spans follow each other without gaps. There is one span at least, even for an empty paragraph.
 * Later calls only look up ranges, or turn them back into text objects.
 */
#include "export/flow/rtf_import/setting/measured_text.h"

#include <algorithm>

#include "report/text/layout/format_text.h"
#include "report/text/layout/visual_order.h"

namespace rtf_import {

namespace {

// Points * 10000.
std::int32_t ShownSize(const CharacterFormat& format) {
  // The size is in half points: 24 gives 120000, which is 12 points, and 78000 when it is shifted
  // up or down.
  return format.size * (format.shift == CharacterFormat::Shift::None ? 5000 : 3250);
}

TextFormat ToTextFormat(const CharacterFormat& format) {
  using enum TextAttribute;
  // The face, the scale and the spacing have no place in here, which is why GoTogether wants them
  // to be equal.
  TextFormat result;
  result.Set(Colour, static_cast<std::int32_t>(format.color));
  result.Set(Size, ShownSize(format));
  if (format.bold) result.Set(Bold, 1);
  if (format.italic) result.Set(Italic, 1);
  if (format.underline) result.Set(Underline, 1);
  if (format.strike_out) result.Set(StrikeOut, 1);
  if (format.highlight != qvNoColor)
    result.Set(Highlight, static_cast<std::int32_t>(format.highlight));
  return result;
}

qvString MakeKey(const Content& content, const CharacterFormat& format) {
  return qvString::FromWide(qvMakeFontKey(qvFontRecord{.face_name = content.faces[format.face],
                                                       .size = ShownSize(format),
                                                       .weight = format.bold ? 700 : 400,
                                                       .italic = format.italic}));
}

// Without the characters that only steer other programs.
std::u16string KeepShown(std::u16string_view text) {
  std::u16string shown;
  shown.reserve(text.size());
  for (const char16_t character : text) {
    const bool is_control = character < u' ' && character != u'\t' && character != u'\n';
    const bool has_no_width = character == 0xAD || (character >= 0x200B && character <= 0x200F) ||
                              (character >= 0x202A && character <= 0x202E) || character == 0xFEFF;
    // The sign for a picture is dropped from typed text, so that in the joined text it stands for
    // nothing but a picture. The character right behind it is kept.
    if (is_control || has_no_width || character >= MeasuredText::object_sign + 2 ||
        character == MeasuredText::object_sign)
      continue;
    shown += character == 0x2028 || character == 0x2029 ? u'\n' : character;
  }
  return shown;
}

}  // namespace

bool IsBlank(const Paragraph& paragraph) {
  // Underlined blanks show a line, so they count as content, and so does a line break. A paragraph
  // without runs is blank.
  return std::ranges::all_of(paragraph.runs, [](const Run& run) {
    return !run.picture && !run.format.underline &&
           run.text.find_first_not_of(u" \t") == run.text.npos;
  });
}

MeasuredText::MeasuredText(Setting& setting, const Paragraph& paragraph, std::int32_t width)
    : setting_(setting) {
  for (const Run& run : paragraph.runs) {
    if (run.picture) {
      AddPicture(run, width);
    } else if (const std::u16string shown = KeepShown(run.text); !shown.empty()) {
      const bool runs_left = std::ranges::any_of(shown, qvIsRightToLeft);
      has_right_to_left_ |= runs_left;
      // Letters are joined before they are measured, so that the widths belong to the forms that
      // are shown.
      AddText(runs_left ? qvJoinArabic(shown) : shown, run.format);
    }
  }
  const auto letter = std::ranges::find_if(text_, [](char16_t c) { return c >= u'A'; });
  // Where there is a right-to-left letter the search has found something, so the first condition
  // also guards the access.
  is_from_right_ =
      has_right_to_left_ && (paragraph.format.is_from_right || qvIsRightToLeft(*letter));
  // The empty line at the end needs a height too. It comes from the paragraph mark, as a span
  // without characters.
  if (text_.empty() || text_.back() == u'\n') AddText({}, paragraph.mark);
}

// To measure a text takes far more room than the text, and a file may be a single line.
void MeasuredText::AddText(std::u16string_view text, const CharacterFormat& format) {
  constexpr std::size_t longest = 1 << 18;
  while (text.size() > longest) {
    // A cut between the halves of a surrogate pair moves one unit back, so both are measured
    // together.
    const bool parts_a_pair = (text[longest] & 0xFC00) == 0xDC00;
    const std::u16string_view piece = text.substr(0, longest - (parts_a_pair ? 1 : 0));
    AddPiece(piece, format);
    text.remove_prefix(piece.size());
  }
  AddPiece(text, format);
}

void MeasuredText::AddPiece(std::u16string_view text, const CharacterFormat& format) {
  setting_.allowance.Take(text.size() * sizeof(float));
  // A blank stands in for empty text, only to get the heights of the font. Its width isn't stored.
  const qvFormatText line(qvString::FromWide(text.empty() ? u" " : text), 0,
                          {&setting_.document, MakeKey(setting_.content, format)},
                          {.character_spacing = static_cast<float>(format.spacing) * 10,
                           .horizontal_scale = static_cast<float>(format.scale),
                           .single_line = true});
  // A negative width, as from tight spacing, would let the edges of a line run backwards.
  for (std::size_t at = 0; at < text.size(); ++at)
    widths_.push_back(std::max(line.GetCharWidth(at), 0.0f));
  using enum CharacterFormat::Shift;
  // In twips: a size of 24 makes an em of 240, so a superscript rises by 72 and a subscript sinks
  // by 24, besides any rise of its own.
  const float em = static_cast<float>(format.size) * 10;
  spans_.push_back({.range = {text_.size(), text_.size() + text.size()},
                    .format = format,
                    .picture = nullptr,
                    .heights = {line.GetAscent(), line.GetTallestHeight() - line.GetAscent()},
                    .rise = static_cast<float>(format.rise) + em * (format.shift == Up     ? 0.3f
                                                                    : format.shift == Down ? -0.1f
                                                                                           : 0)});
  text_ += text;
}

void MeasuredText::AddPicture(const Run& run, std::int32_t width) {
  const auto own_width = static_cast<float>(run.picture->width);
  const auto own_height = static_cast<float>(run.picture->height);
  // Pictures only shrink, and keep their proportions: 12000 by 6000 in a width of 9000 becomes
  // 9000 by 4500, if the body is high enough.
  const float scale = std::min({1.0f, static_cast<float>(width) / own_width,
                                static_cast<float>(setting_.body.Height()) / own_height});
  widths_.push_back(own_width * scale);
  spans_.push_back(
      {{text_.size(), text_.size() + 1}, run.format, run.picture, {own_height * scale}});
  text_ += object_sign;
}

std::span<const MeasuredText::Span> MeasuredText::GetSpans(Range range) const {
  // The last span is left out of the search, so a range at the very end of the text still finds
  // it. As the second search starts one further on, even an empty range gets a span, and callers
  // can read the first one unchecked.
  const auto first = std::partition_point(spans_.begin(), spans_.end() - 1, [&](const Span& span) {
    return span.range.end <= range.start;
  });
  const auto end = std::partition_point(
      first + 1, spans_.end(), [&](const Span& span) { return span.range.start < range.end; });
  return {first, end};
}

Heights MeasuredText::GetHeights(Range range) const {
  Heights most;
  for (const Span& span : GetSpans(range)) {
    // A rise adds above the baseline and takes away below it: heights of 200 and 50 with a rise of
    // 30 need 230 and 20.
    most.above = std::max(most.above, span.heights.above + span.rise);
    most.below = std::max(most.below, span.heights.below - span.rise);
  }
  return most;
}

bool MeasuredText::GoTogether(const Span& a, const Span& b) {
  return !a.picture && !b.picture && a.format.face == b.format.face && a.rise == b.rise &&
         a.format.scale == b.format.scale && a.format.spacing == b.format.spacing;
}

bool MeasuredText::IsUniform(Range range) const {
  const std::span<const Span> spans = GetSpans(range);
  const std::u16string_view text =
      std::u16string_view(text_).substr(range.start, range.end - range.start);
  // Comparing the first span with itself isn't idle: it refuses a range that is a single picture.
  return !has_right_to_left_ && spans[0].rise == 0 && text.find(u'\t') == text.npos &&
         std::ranges::all_of(spans, [&](const Span& span) { return GoTogether(spans[0], span); });
}

FString MeasuredText::GetRichText(Range range) const {
  FString all;
  for (const Span& span : GetSpans(range)) {
    const std::size_t start = std::max(span.range.start, range.start);
    std::u16string text = text_.substr(start, std::min(span.range.end, range.end) - start);
    // One unit replaces one, so the line starts that MakeWholeText compares still agree.
    std::ranges::replace(text, u'\n', u'\r');
    all.AppendText(FString(qvString::FromWide(text), ToTextFormat(span.format)));
  }
  return all;
}

// A format can add to the style of the font key, but take nothing from it.
qvTextStyle MeasuredText::GetStyle(Range range) const {
  const std::span<const Span> spans = GetSpans(range);
  CharacterFormat format = spans[0].format;
  for (const Span& span : spans) {
    // Bold beside plain text gives a plain key, and the bold span adds its weight in the rich
    // text. Size, face and colour come from the first span.
    format.bold &= span.format.bold;
    format.italic &= span.format.italic;
  }
  return {.font = MakeKey(setting_.content, format),
          .font_name = {},
          .color = format.color,
          .horizontal_alignment = 1,
          .vertical_alignment = 1,
          .character_spacing = format.spacing * 10};
}

qvRef<qvText> MeasuredText::MakeText(Range range, const qvTextStyle& style,
                                     const std::optional<std::u16string>& shown) const {
  setting_.CountObject();
  const auto text = qvMakeRef<qvText>(&setting_.document);
  if (const std::int32_t scale = GetSpans(range)[0].format.scale; scale != 100)
    text->SetAttribute(u"Horizontal Scale", AttributeValue(static_cast<float>(scale)));
  text->SetTextStyle(style);
  text->SetFill(qvFill::Solid(style.color));
  // Replaced text has a single format, that of the first span, so the range must be of one look.
  text->SetRichText(
      shown ? FString(qvString::FromWide(*shown), ToTextFormat(GetSpans(range)[0].format))
            : GetRichText(range));
  return text;
}

}  // namespace rtf_import
