// The text of drawable objects: how it is kept in step with their font, colour and link, and how
// it is laid out in their rectangle.
#include <numbers>

#include "fonts/rich_text/rich_text_names.h"
#include "platform/rounding.h"
#include "platform/units.h"
#include "report/document/editing/text_editor.h"
#include "report/document/files/document_file.h"
#include "report/document/files/rights.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/objects/pdf_object.h"
#include "report/text/object/editable_text.h"
#include "report/text/tagged_text.h"

namespace {

// The range includes its last character, hence the length less one.
void SetEverywhere(FString& text, TextAttribute attribute, std::int32_t value, bool on = true) {
  text.SetAttribute(0, text.GetLength() - 1, attribute, value, on);
}

void Scale(FString& text, qvTextStyle& style, const qvString& font_key, float scale) {
  const auto scaled = [=](std::int32_t value) {
    return qvRounded(static_cast<float>(value) * scale);
  };
  // The runs are read from a copy, because setting a size can change the runs of the text itself.
  const FString before = text;
  for (int i = 0; i < before.GetRunCount(); ++i) {
    const FormatInfo run = before.GetRun(i);
    // A run without a size of its own follows the style's font, which is scaled below.
    if (!run.format.Has(TextAttribute::Size)) continue;
    text.SetAttribute(run.first, run.last, TextAttribute::Size,
                      scaled(run.format.Get(TextAttribute::Size)));
  }
  // An empty key, or one that cannot be parsed, leaves the font as it is; the spacings are scaled
  // all the same.
  if (std::optional<qvFontRecord> font = qvParseFontKey(font_key.ToWide());
      font && !font_key.IsEmpty()) {
    font->size = scaled(font->size);
    style.font = qvString::FromWide(qvMakeFontKey(*font));
  }
  style.character_spacing = scaled(style.character_spacing);
  style.word_spacing = scaled(style.word_spacing);
}

}  // namespace

// ---- Reading ----

const FString* qvPDFObject::ReadFormattedText() const {
  // GetFormattedText is not const. The cast is kept to this one place, and the const result keeps
  // readers from changing the text.
  return const_cast<qvPDFObject*>(this)->GetFormattedText();
}

// Null means that there is no formatted text at all, which is not the same as an empty one;
// HasValidText refuses both.
const qvString* qvPDFObject::GetText() const {
  const FString* const text = ReadFormattedText();
  return text ? &text->GetPlainText() : nullptr;
}

bool qvPDFObject::HasValidText() const {
  const qvString* const text = GetText();
  return text && !text->IsEmpty();
}

// That of characters of which nobody says anything else.
TextFormat qvPDFObject::GetUsualFormat() const {
  TextFormat format;
  const qvString key = GetTextFont().GetKey();
  const auto font = qvParseFontKey(key.ToWide());
  // The size is left out if the font key is empty, unreadable or without a positive size, while
  // the colour is always given.
  if (!key.IsEmpty() && font && font->size > 0) format.Set(TextAttribute::Size, font->size);
  format.Set(TextAttribute::Colour, static_cast<std::int32_t>(GetTextStyle().color));
  return format;
}

qvString qvPDFObject::GetTaggedText() const {
  const FString* const text = ReadFormattedText();
  // SetTaggedText parses with the same usual format, so what the tags leave unsaid reads back
  // alike as long as font and colour stay the same.
  return text ? qvBuildTaggedText(*text, GetUsualFormat()) : qvString();
}

std::vector<FormatTag> qvPDFObject::GetTextSegments() const {
  const FString* const text = ReadFormattedText();
  std::vector<FormatTag> segments;
  if (text) segments = text->CollectRunSegments(false, true);
  if (segments.empty()) {
    // Callers always get at least one segment: the whole text in the style's colour. Without a
    // text it runs from 0 to -1, which is an empty range.
    segments.push_back({TextAttribute::Colour, static_cast<std::int32_t>(GetTextStyle().color),
                        true, 0, text ? text->GetLength() - 1 : -1});
  }
  return segments;
}

qvTextFont qvPDFObject::GetTextFont() const {
  return {GetDocument(), GetTextStyle().font};
}

qvRef<qvPDFFont> qvPDFObject::GetFont() const {
  // An empty text is split just to learn its font; front counts on at least one part coming back.
  return qvMakeTextParts({}, {}, GetTextFont()).front().font;
}

bool qvPDFObject::IsEditable() {
  AttributeValue editable;
  // An attribute that cannot be read counts as not editable.
  return SUCCEEDED(GetAttribute(u"Editable", editable)) && editable.ToInteger() != 0;
}

// ---- Changing ----

void qvPDFObject::SetRichTextFromText(const qvString& plain) {
  FString* const text = GetFormattedText();
  if (!text) return;
  // The characters must be there first, since font, colour and link are then set over their whole
  // range. An empty link is skipped, as there is nothing to mark.
  text->SetPlainText(plain);
  RefreshBoundText();
  ApplyTextColor();
  if (!GetHyperLink().IsEmpty()) ApplyHyperLink();
}

void qvPDFObject::SetTaggedText(const qvString& tagged) {
  FString* const text = GetFormattedText();
  if (!text) return;
  *text = qvParseTaggedText(tagged.ToWide(), GetUsualFormat());
  // Linked characters are noted at the file of the top document. Without a document the text is
  // set just the same, but nothing is noted.
  if (!GetDocument() || !text->UsesAttribute(TextAttribute::Name)) return;
  qvDocumentFile& file = GetDocument()->topDocument().File();
  file.has_page_links = file.calls_objects = true;
}

void qvPDFObject::RefreshBoundText() {
  FString* const text = GetFormattedText();
  if (!text || text->IsEmpty()) return;
  const qvString key = GetTextFont().GetKey();
  const std::optional<qvFontRecord> font = qvParseFontKey(key.ToWide());
  // A font that is not known must not wipe out the styles that the text has.
  if (key.IsEmpty() || !font) return;
  // A style that only some words have is theirs, not the former font's.
  const auto apply = [&](TextAttribute style, bool on) {
    if (on || text->HasAttributeInRange(style, 0, text->GetLength() - 1)) {
      SetEverywhere(*text, style, 1, on);
    }
  };
  apply(TextAttribute::StrikeOut, font->strike_out);
  apply(TextAttribute::Underline, font->underline);
  apply(TextAttribute::Italic, font->italic);
  // Only a weight of exactly 700 is bold here; 600 counts as not bold.
  apply(TextAttribute::Bold, font->weight == 700);
  text->SetSize(font->size);
}

void qvPDFObject::ApplyTextColor() {
  if (FString* const text = GetFormattedText()) {
    SetEverywhere(*text, TextAttribute::Colour, static_cast<std::int32_t>(GetTextStyle().color));
  }
}

void qvPDFObject::ApplyHyperLink() {
  FString* const text = GetFormattedText();
  const std::u16string link = GetHyperLink().ToWide();
  // The characters carry a number instead of the link itself: the string is registered, and
  // GetHyperLinkAt turns the number back. For an empty link the attribute is switched off.
  if (text) SetEverywhere(*text, TextAttribute::Name, qvRegisterFontName(link), !link.empty());
}

// Brings the text in step after one of the object's attributes has changed; those not named here
// do not touch it.
void qvPDFObject::OnTextAttributeChanged(const Attribute& attribute) {
  if (attribute.Id == AttributeId::HyperLink) {
    ApplyHyperLink();
  } else if (attribute.Name == u"TextColor") {
    ApplyTextColor();
  } else if (attribute.Name == u"TextFont" || attribute.Name == u"Font") {
    RefreshBoundText();
  }
}

// The first records held the characters alone.
void qvPDFObject::OnAttributeLoaded(const Attribute& attribute) {
  constexpr int first_with_formats = 4;
  // From version 4 on the formats read with the text stand. Setting them again from the attributes
  // would override words that have a colour or size of their own.
  if (GetVersion() < first_with_formats) OnTextAttributeChanged(attribute);
}

void qvPDFObject::TransformText(const qvMatrix& matrix) {
  if (GetPath() && !HasValidText()) return;  // the paths of a map stay light
  FString* const text = GetFormattedText();
  if (!text) return;
  // A copy is changed, and only SetTextStyle at the end makes it count.
  qvTextStyle style = GetTextStyle();
  // Texts count their angle against the clock.
  constexpr int full_turn = 3600;
  // Angles are in tenths of a degree: a matrix with a = 0 and b = 1 gives 900.
  const double turn = std::atan2(matrix.b, matrix.a) * 1800 / std::numbers::pi;
  // Two full turns are added so that the remainder cannot be negative: an angle of 0 turned by 900
  // gives (0 - 900 + 7200) % 3600 = 2700.
  style.angle =
      (style.angle % full_turn - qvRounded(static_cast<float>(turn)) + 2 * full_turn) % full_turn;
  // Float noise in a mere turn must not count as scaling, or sizes and spacings would be rounded
  // anew for nothing.
  if (const auto scale = static_cast<float>(matrix.MeanScale()); std::fabs(scale - 1) > 1e-5f) {
    Scale(*text, style, GetTextFont().GetKey(), scale);
  }
  SetTextStyle(style);
}

void qvPDFObject::NotifyView() {
  qvReportView* const view = GetView();
  if (IqvControlContainer* const container = view ? view->GetContainer() : nullptr) {
    container->Fire_ObjectTextChange(this);
  }
}

// ---- Laid out ----

qvTextLayout qvPDFObject::GetTextLayout() const {
  const qvTextStyle& style = GetTextStyle();
  // Border widths are in points, the box in twips; the text keeps clear of the border on all
  // sides.
  const float border = qvPointsToTwips(static_cast<float>(GetBorder().width));
  const auto known = [](int alignment, int last) {
    // Numbers outside of the known range fall back to 1: a horizontal alignment of 5 becomes 1,
    // and so does a vertical one of 4.
    return static_cast<std::uint8_t>(alignment >= 1 && alignment <= last ? alignment : 1);
  };
  // Quarters come from the page's turns, with which the rectangle has turned as well.
  const bool is_quarter = style.angle % 900 == 0;
  // Angle and quarter turns exclude each other: 900 gives angle 0 and one quarter, 450 gives angle
  // 450 and no quarter. Setting both would turn the text twice.
  qvTextLayout layout{.box = rect_.Normalized().Inflated(-border, -border),
                      .horizontal = qvTextLayout::Across{known(style.horizontal_alignment, 4)},
                      .vertical = qvTextLayout::Down{known(style.vertical_alignment, 3)},
                      .gap = qvPointsToTwips(static_cast<float>(style.gap)),
                      .character_spacing = static_cast<float>(style.character_spacing),
                      .word_spacing = static_cast<float>(style.word_spacing),
                      .angle = is_quarter ? 0 : static_cast<float>(style.angle),
                      .limited_to_box = true,
                      .quarter_turns = is_quarter ? style.angle / 900 : 0};
  if (const qvString* const text = GetText()) qvReadAsTyped(layout, *text);
  return layout;
}

qvFormatText qvPDFObject::FormatText() const {
  if (const FString* const text = ReadFormattedText()) {
    return {*text, GetTextFont(), GetTextLayout()};
  }
  const qvString* const plain = GetText();
  // Without formats the characters all take the colour of the style; without characters an empty
  // text is laid out.
  return {plain ? *plain : qvString(), GetTextStyle().color, GetTextFont(), GetTextLayout()};
}

void qvPDFObject::DrawText(qvDC& dc) {
  // The editor of an active object draws the text.
  if (HasValidText() && !IsActive()) FormatText().Draw(dc);
}

qvRectF qvPDFObject::GetTextArea() const {
  qvRectF area;
  // An object without words has an empty area, which leaves the other area unchanged when united
  // with it.
  if (!HasValidText()) return area;
  const auto length = static_cast<std::size_t>(GetText()->GetLength());
  for (const qvRectF& line : FormatText().GetTextRangeRects({0, length}))
    area = area.United(line);
  return area;
}

qvString qvPDFObject::GetObjectDelimitedText(const qvRectF& rect) const {
  return HasValidText() ? qvString::FromWide(FormatText().GetTextInRect(rect)) : qvString();
}

// ---- Edited ----

IqvTextEditor* qvPDFObject::GetTextEditor() const {
  qvReportView* const view = GetView();
  return view ? view->GetTextEditor() : nullptr;
}

HRESULT qvPDFObject::Activate(bool activate) {
  // Scripts run when the focus changes and might let go of the object while this method still
  // works on it.
  const qvRef<qvPDFObject> alive(this);
  if (!activate) {
    SetActive(false);
    return S_OK;
  }
  // Asked afresh each time, as the editor and its object may have changed since the last answer.
  const auto is_edited = [this] {
    return GetTextEditor() && GetTextEditor()->GetEditedObject() == this;
  };
  if (is_edited()) return S_OK;
  // The text got here only shows whether editing is possible; it is thrown away, as scripts may
  // still change it.
  if (qvEditableText text; !GetTextEditor() || !qvMayEditText(*this) || !GetEditableText(text))
    return S_FALSE;
  // The text is read after its scripts have heard of the focus, for they may change it.
  SetSelected(false);
  SetActive(true);
  // SetActive may already have begun the editing, or a script may have made the object inactive
  // again; BeginEdit is called only if neither happened.
  if (is_edited() || (IsActive() && GetTextEditor() && GetTextEditor()->BeginEdit(*this)))
    return S_OK;
  // While active the object leaves its text to the editor, so after a failure it has to be
  // inactive again or DrawText would show nothing.
  SetActive(false);
  return S_FALSE;
}

qvEditableText qvPDFObject::DescribeRichText() const {
  qvEditableText editable;
  // The formatted text is used without a check, so callers must know that there is one.
  editable.text = *ReadFormattedText();
  editable.font = GetTextFont();
  editable.layout = GetTextLayout();
  editable.color = GetTextStyle().color;
  editable.fits_font =
      GetDocument() && GetDocument()->GetSetting(u"AutoAdjustFontSize").ToInteger();
  editable.follows_letters = true;  // as its layout does
  return editable;
}

// Called after the text itself has changed: the object is marked and the document told before the
// redraw is asked for, and the host hears of it last.
void qvPDFObject::OnTextEdited() {
  SetModified(true);
  if (qvReportDoc* const document = GetDocument()) document->ObjectChanged(*this);
  Invalidate(Varkel::Folvane::qvRefreshEventReasons::qvRefreshObjectSetAttributeValue);
  NotifyView();
}

// ---- Links ----

// Texts that were only read have none, and would have to be described to say so.
bool qvPDFObject::HasLinkedCharacters() const {
  const bool is_as_read = source_.end != 0 && !WasSet() && GetHyperLink().IsEmpty();
  const FString* const text = is_as_read ? nullptr : ReadFormattedText();
  return text && !text->IsEmpty() && text->UsesAttribute(TextAttribute::Name);
}

bool qvPDFObject::CheckHyperLinkText() const {
  const FString* const text = ReadFormattedText();
  // False only for an object with a link of which no character carries one.
  return GetHyperLink().IsEmpty() || (text && text->UsesAttribute(TextAttribute::Name));
}

qvString qvPDFObject::GetHyperLinkAt(qvPointF point) const {
  const FString* const text = ReadFormattedText();
  // Without linked characters the object's own link holds for every point, even beside the words.
  if (!text || !text->UsesAttribute(TextAttribute::Name)) return qvFindHyperLink(*this);
  const std::optional<std::size_t> index = FormatText().FindCharAt(point);
  // Once characters have links, a point that meets none of them has no link, and the object's own
  // is not used instead.
  if (!index) return qvString();
  const std::int32_t link = text->GetFormatAt(static_cast<int>(*index)).Get(TextAttribute::Name);
  return qvString::FromWide(qvGetRegisteredFontName(link));
}

void qvPDFObject::TakeHyperLinkAt(qvPointF point) {
  // A point without a link leaves the present one alone instead of clearing it.
  if (const qvString link = GetHyperLinkAt(point); !link.IsEmpty()) SetHyperLink(link);
}
