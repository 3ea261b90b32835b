/*
 * Gathers the formats of an export into shared styles and writes them as WordprocessingML. A
 * format goes to FindOrAdd, which looks for the very same one, then for a near one, and adds a
 * style only when both fail; the pointer it returns stays good, because the styles stand in a
 * deque that only grows at its end. Runs then name their style with WriteRunStyleReference, and
 * Write puts the full properties into the styles part. It has to come after the last FindOrAdd, or
 * runs would name styles that the part lacks.
 */
#include "export/docx/package/styles.h"

#include <algorithm>
#include <cmath>

#include "dc/drawing/pen.h"
#include "export/docx/package/docx_writer.h"
#include "platform/text.h"
#include "platform/units.h"

namespace {

// In the order of DocxStyleKind.
constexpr std::string_view kKindNames[] = {"paragraph", "character", "table", "numbering"};

// Sizes less than this apart count as one: 10 and 10.05 do, 10 and 10.2 don't.
constexpr float kSameSize = 0.1f;  // points
constexpr int kSameColor = 5;      // of 255

// Two entries differ by more than 10 in some channel, so with a tolerance of 5 a colour is near to
// one of them at most, and their order doesn't matter.
constexpr std::pair<std::string_view, COLORREF> kHighlights[] = {
    {"black", qvRGB(0, 0, 0)},          {"blue", qvRGB(0, 0, 255)},
    {"cyan", qvRGB(0, 255, 255)},       {"darkBlue", qvRGB(0, 0, 0x8B)},
    {"darkCyan", qvRGB(0, 0x8B, 0x8B)}, {"darkGray", qvRGB(0xA9, 0xA9, 0xA9)},
    {"darkGreen", qvRGB(0, 0x64, 0)},   {"darkMagenta", qvRGB(0x80, 0, 0x80)},
    {"darkRed", qvRGB(0x8B, 0, 0)},     {"darkYellow", qvRGB(0x80, 0x80, 0)},
    {"green", qvRGB(0, 255, 0)},        {"lightGray", qvRGB(0xD3, 0xD3, 0xD3)},
    {"magenta", qvRGB(255, 0, 255)},    {"red", qvRGB(255, 0, 0)},
    {"white", qvRGB(255, 255, 255)},    {"yellow", qvRGB(255, 255, 0)},
};

// The properties of a run have a fixed order, in which those of the style and the extras take
// turns.
void WriteSpacingExtras(zwDocxWriter& out, const DocxRunExtras& extras) {
  // What equals the default is left out, so a plain run stays short.
  if (extras.spacing != 0) out.WriteValue("w:spacing", extras.spacing);
  // The format allows no more than 600 percent here.
  if (extras.scale != 100) out.WriteValue("w:w", std::clamp(extras.scale, 1, 600));
  // From twips to half-points, of which each has ten twips: 60 becomes 6.
  if (extras.position != 0) out.WriteValue("w:position", extras.position / 10);
}

void WriteHighlight(zwDocxWriter& out, const DocxRunExtras& extras) {
  const std::string_view name = zwDocxHighlightName(extras.highlight_color);
  if (extras.highlighted && !name.empty()) out.WriteValue("w:highlight", name);
}

// Markers have few colours, and the ground of a run any.
void WriteGround(zwDocxWriter& out, const DocxRunExtras& extras) {
  // The exact counterpart of WriteHighlight, so a run gets a marker or a ground but not both:
  // (255, 255, 3) is near enough to yellow for a marker, (255, 200, 0) becomes a w:shd.
  if (!extras.highlighted || !zwDocxHighlightName(extras.highlight_color).empty()) return;
  out.WriteEmptyElement("w:shd",
                        {{"w:val", "clear"}, {"w:fill", zwDocxRunColor(extras.highlight_color)}});
}

void WriteScript(zwDocxWriter& out, const DocxRunExtras& extras) {
  if (extras.script != 0)
    out.WriteValue("w:vertAlign", extras.script > 0 ? "superscript" : "subscript");
  if (extras.from_right) out.WriteEmptyElement("w:rtl");
}

std::string HalfPoints(float size, bool has_decimals) {
  constexpr float smallest = 2, largest = 1638;
  // Clamped before doubling, so the result lies between 4 and 3276.
  const float points = std::clamp(size, smallest, largest);
  const float halves = std::round(2 * points);
  // Only a measure with its unit may have decimals.
  if (has_decimals && std::fabs(halves - 2 * points) >= 0.01f)
    return zwDocxPoints(qvPointsToTwips(points));
  return std::to_string(static_cast<int>(halves));
}

}  // namespace

// Compares the three colour channels one by one; the top byte, which holds the opacity, is left
// out.
bool zwDocxIsNearColor(std::uint32_t a, std::uint32_t b) {
  return std::ranges::all_of(std::initializer_list<int>{0, 8, 16}, [=](int shift) {
    return std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255)) <=
           kSameColor;
  });
}

std::string_view zwDocxHighlightName(std::uint32_t color) {
  // The comparison below ignores the top byte, so a missing colour has to be sorted out before it.
  if (color == qvNoColor) return {};
  for (const auto& [name, value] : kHighlights) {
    if (zwDocxIsNearColor(color, value)) return name;
  }
  return {};
}

// ---- One style ----

bool zwDocxStylesWriter::IsSameRunFormat(const DocxCharacterFormat& a,
                                         const DocxCharacterFormat& b) {
  // Being the same doesn't carry over from one to the next: 10 matches 10.08 and that matches
  // 10.16, but 10 doesn't match 10.16. The thickness of the underline must be equal, while colours
  // may be near.
  return std::fabs(a.size - b.size) < kSameSize && a.bold == b.bold && a.italic == b.italic &&
         a.strike == b.strike && a.underline == b.underline && a.highlighted == b.highlighted &&
         zwDocxIsNearColor(a.color, b.color) &&
         zwDocxIsNearColor(a.underline_color, b.underline_color) &&
         zwDocxIsNearColor(a.highlight_color, b.highlight_color) && a.face_name == b.face_name;
}

int zwDocxStylesWriter::FormatSizeDifference(const DocxCharacterFormat& a,
                                             const DocxCharacterFormat& b) {
  // This also catches two sizes of zero, which would make the divisor below zero.
  if (std::fabs(a.size - b.size) < kSameSize) return 0;
  // For 8 and 10 the quotient is 80, so the answer is 20.
  return 100 - static_cast<int>(100 * std::min(a.size, b.size) / std::max(a.size, b.size));
}

// Follows the same order as WriteRunProperties, without what the style says already. A new extra
// needs its place in both.
void zwDocxStylesWriter::WriteRunStyleReference(zwDocxWriter& out,
                                                const DocxRunExtras& extras) const {
  out.OpenElement(DocxElement::RunProperties);
  // The schema wants the reference to the style before all other properties.
  out.WriteValue("w:rStyle", id_);
  if (extras.outline) out.WriteEmptyElement("w:outline");
  WriteSpacingExtras(out, extras);
  WriteHighlight(out, extras);
  WriteGround(out, extras);
  WriteScript(out, extras);
  out.CloseElement(DocxElement::RunProperties);
}

void zwDocxStylesWriter::WriteRunProperties(zwDocxWriter& out, const DocxRunExtras& extras) const {
  const std::string& face = format_.face_name;
  out.OpenElement(DocxElement::RunProperties);
  // The same face for all four ranges of characters, or a reader would take another font for some
  // of them.
  out.WriteEmptyElement(
      "w:rFonts", {{"w:ascii", face}, {"w:hAnsi", face}, {"w:cs", face}, {"w:eastAsia", face}});
  // Hebrew and Arabic go by switches of their own.
  if (format_.bold) {
    out.WriteEmptyElement("w:b");
    out.WriteEmptyElement("w:bCs");
  }
  if (format_.italic) {
    out.WriteEmptyElement("w:i");
    out.WriteEmptyElement("w:iCs");
  }
  if (format_.strike) out.WriteEmptyElement("w:strike");
  if (extras.outline) out.WriteEmptyElement("w:outline");
  out.WriteValue("w:color", zwDocxRunColor(format_.color));
  WriteSpacingExtras(out, extras);
  const std::string size = HalfPoints(format_.size, has_decimal_sizes_);
  out.WriteValue("w:sz", size);
  out.WriteValue("w:szCs", size);
  WriteHighlight(out, extras);
  // Up to 20 twips, which is one point, the line is single.
  if (format_.underline > 0) {
    out.WriteEmptyElement("w:u", {{"w:val", format_.underline <= 20 ? "single" : "thick"},
                                  {"w:color", zwDocxRunColor(format_.underline_color)}});
  }
  WriteGround(out, extras);
  WriteScript(out, extras);
  out.CloseElement(DocxElement::RunProperties);
}

// ---- All of them ----

const zwDocxStylesWriter* zwDocxStylesDataBase::FindOrAdd(const DocxCharacterFormat& wanted,
                                                          DocxStyleKind kind) {
  // Relies on Paragraph and Character being the first two kinds. The others are looked up by a
  // default format, so each of them ends up with a single style.
  const bool has_format = kind <= DocxStyleKind::Character;
  const DocxCharacterFormat& format = has_format ? wanted : DocxCharacterFormat();
  auto& [styles, by_format, by_face_and_size] = kinds_[static_cast<std::size_t>(kind)];
  // A new format gets a null entry here, which the last line fills. A format that was matched to a
  // near style thus finds it at once the next time.
  const zwDocxStylesWriter*& known = by_format[format];
  if (known) return known;
  // A map may have thousands of colours; then not every near one is found.
  int tries = 256;
  auto& by_size = by_face_and_size[format.face_name];
  // As long as it equals the number of styles, nothing near was found.
  std::size_t first = styles.size();
  // The map is sorted by size, so for 10 points the walk covers just 9.9 to 10.1.
  for (auto near = by_size.lower_bound(format.size - kSameSize);
       near != by_size.end() && near->first <= format.size + kSameSize && tries-- > 0; ++near) {
    // Of several near styles the oldest wins, whatever their order by size.
    if (near->second < first &&
        zwDocxStylesWriter::IsSameRunFormat(styles[near->second].Format(), format))
      first = near->second;
  }
  if (first == styles.size()) {
    const std::string name =
        std::string("zwStyle").append(kKindNames[static_cast<std::size_t>(kind)]);
    // The number is the index within the kind, and the kind is part of the name, so ids don't
    // collide between kinds.
    styles.emplace_back(format, zwDocxNumberedName(name, static_cast<int>(first)),
                        has_decimal_sizes_);
    by_size.emplace(format.size, first);
  }
  return known = &styles[first];
}

std::set<std::string> zwDocxStylesDataBase::GetFaceNames() const {
  std::set<std::string> names;
  // The other kinds hold only a default format, whose face name is empty.
  for (const DocxStyleKind kind : {DocxStyleKind::Paragraph, DocxStyleKind::Character}) {
    for (const zwDocxStylesWriter& style : kinds_[static_cast<std::size_t>(kind)].styles)
      names.insert(style.Format().face_name);
  }
  return names;
}

void zwDocxStylesDataBase::Write(zwDocxWriter& out) const {
  out.WriteDeclaration();
  out.OpenRoot(DocxElement::Styles, DocxPartKind::Styles);
  // Without a default one, some readers paint frames over what lies behind them.
  out.OpenElement(DocxElement::Style,
                  {{"w:type", "paragraph"}, {"w:default", 1}, {"w:styleId", "Normal"}});
  out.WriteValue("w:name", "Normal");
  out.CloseElement(DocxElement::Style);
  // The index serves as the DocxStyleKind and as the place in kKindNames, so both must keep one
  // order.
  for (std::size_t kind = 0; kind < kinds_.size(); ++kind) {
    for (const zwDocxStylesWriter& style : kinds_[kind].styles) {
      out.OpenElement(
          DocxElement::Style,
          {{"w:type", kKindNames[kind]}, {"w:customStyle", 1}, {"w:styleId", style.Id()}});
      out.WriteValue("w:name", style.Id());
      if (kind <= static_cast<std::size_t>(DocxStyleKind::Character)) style.WriteRunProperties(out);
      out.CloseElement(DocxElement::Style);
    }
  }
  out.CloseElement(DocxElement::Styles);
}

void zwDocxStyleVote::Add(const zwDocxStylesWriter* style, std::int64_t characters) {
  // The map gives the index into votes_, which keeps the order of arrival; null is a key like any
  // other.
  const auto [place, is_new] = places_.try_emplace(style, votes_.size());
  if (is_new) votes_.emplace_back(style, 0);
  votes_[place->second].second += characters;
}

// max_element answers the first of equals, so a tie goes to the style that was added first. Null
// may also mean that text without a style has won.
const zwDocxStylesWriter* zwDocxStyleVote::Winner() const {
  const auto most =
      std::ranges::max_element(votes_, {}, [](const auto& vote) { return vote.second; });
  return most == votes_.end() || most->second == 0 ? nullptr : most->first;
}
