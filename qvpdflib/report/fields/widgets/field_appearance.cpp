/*
 * Makes the pictures of widgets and decides when a widget needs new ones. An update first asks
 * whether the present picture will do, then draws one form for each state, and hands them over
 * only when all were made. The mark in the widget's drawn member steers this: Outdated asks for a
 * new picture, ByUs for none, and with ByOthers the form has a say. A kept hint works around such
 * a change: it copies the marked text out of the old picture and later sets it into a new box.
 */
#include "report/fields/widgets/field_appearance.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "colorspace/images/image.h"
#include "dc/pdf/pdf_dc.h"
#include "fonts/loose_letters.h"
#include "fonts/missing_face.h"
#include "pdf/document/annotations/appearance_forms.h"
#include "pdf/document/pages/own_content.h"
#include "pdf/syntax/reading/lexer.h"
#include "pdf/syntax/stream_wrapper.h"
#include "platform/page_work.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/content/reading/content_context.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/widgets/widget_painter.h"

namespace {

using Keys = qvPDFAcroFormField;

// Null for push buttons, and for all other fields.
const qvButtonField* AsSwitch(const qvFieldEx& field) {
  const auto* const button = dynamic_cast<const qvButtonField*>(&field);
  return button && button->GetKind() != qvButtonField::Kind::PushButton ? button : nullptr;
}

// Only these have their value put between the /Tx marks, where a hint is looked for as well.
bool HasText(const qvFieldEx& field) {
  return field.GetType() == qvObjectTypeTextFormField ||
         field.GetType() == qvObjectTypeChoiceFormField;
}

// Typesetters write the words of a button on the page below it, where its frame lets them through.
// Its picture says them once more.
bool IsOnlyFrame(const qvPDFAppearanceMK& look) {
  return !look.BC.IsEmpty() && look.BG.IsEmpty() && look.CA.IsEmpty() && look.I.IsEmpty();
}

// In points, before it is turned.
qvRectF GetUprightSize(const Keys& widget, int rotation) {
  qvRectF size{0, 0, widget.GetRect().Width(), widget.GetRect().Height()};
  // A widget of 100 by 20 points that is turned by 90 degrees is drawn 20 wide and 100 high.
  // MakeForm turns the finished form back by its matrix.
  if (rotation % 180 != 0) std::swap(size.right, size.bottom);
  return size;
}

// The device counts downwards from 0, the form upwards.
qvWidgetPainter MakePainter(const qvFieldEx& field, Keys& widget, const qvRectF& size) {
  // A widget 20 points high reaches from -400 to 0, as a point has 20 twips.
  return {field, widget, {0, -qvPointsToTwips(size.bottom), qvPointsToTwips(size.right), 0}};
}

// In place of the value, it may show a content that uses the resources.
qvRef<qvPDFResource> MakeForm(const qvFieldEx& field, Keys& widget, PDFAppearance when, bool on,
                              std::string_view shown = {}, qvResourceMap resources = {}) {
  // The box comes first and the value or the shown content after it, so that the box lies below.
  // Null without a document, and when the stream or the form fails.
  qvReportDoc* const document = field.GetDocument();
  if (!document) return nullptr;
  const int rotation = qvWidgetLook(document, widget).GetRotation();
  const qvRectF size = GetUprightSize(widget, rotation);

  StreamWrapper stream;
  const qvWidgetPainter painter = MakePainter(field, widget, size);
  {
    // The block ends this device before the marks are written straight to the stream.
    qvPdfDC dc(stream, 0, resources);
    painter.DrawBox(dc);
  }
  // Readers that fill the field later replace what is marked so.
  const bool has_text = HasText(field);
  if (has_text) stream.WriteString("/Tx BMC\n");
  if (shown.empty()) {
    qvPdfDC dc(stream, 0, resources);
    painter.DrawValue(dc, when, on);
  } else {
    // This is copied as it is and finds its fonts by name, so the same resources have to go with
    // the form below.
    stream.WriteString(shown);
  }
  if (has_text) stream.WriteString("EMC\n");
  if (stream.Failed()) return nullptr;
  stream.Rewind(StreamAccess::Read);
  qvIOBasic& content = stream.GetStream();

  // A passing annotation takes the new form, so the widget keeps its own pictures until a caller
  // replaces them.
  qvPDFAnnot holder;
  holder.SetRect(size);
  qvRef<qvPDFResource> made = holder.SetAppearanceStream(
      document->GetClasses(), PDFAppearance::Normal, {},
      content.ReadAll(static_cast<std::uint64_t>(content.GetLength())), resources);
  auto* const form = dynamic_cast<qvPDFImage*>(made.get());
  if (!form) return nullptr;
  if (rotation != 0) {
    // Sine and cosine of a quarter turn aren't exact in floating point; rounded, they are 0, 1 or
    // -1. This holds only for multiples of 90 degrees. No shift is needed, because readers fit the
    // turned box into the widget's rectangle.
    const qvMatrix turn = qvMatrix::Rotation(rotation);
    form->Matrix = {
        std::round(turn.a), std::round(turn.b), std::round(turn.c), std::round(turn.d), 0, 0};
  }
  return made;
}

// The flag is only ever cleared here, so the caller has to start with true. After a failure the
// dictionary has a gap and must not be used.
qvDictionary MakeForms(const qvFieldEx& field, Keys& widget, bool& is_complete) {
  using enum PDFAppearance;
  const auto make = [&](PDFAppearance when, bool on) {
    const qvRef<qvPDFResource> form = MakeForm(field, widget, when, on);
    if (!form) is_complete = false;
    return qvVariant::Object(form);
  };
  if (AsSwitch(field)) {
    const std::string on = qvButtonField::GetOnState(widget);
    // A switch has a picture for each of its two states, and AS names the one to show.
    return {{"N", qvVariant::Dictionary({{std::string_view(on), make(Normal, true)},
                                         {qvButtonField::off, make(Normal, false)}})}};
  }
  qvDictionary forms{{"N", make(Normal, false)}};
  // Rollover and down pictures are made just for push buttons, and only where a caption of their
  // own is set.
  if (field.GetType() != qvObjectTypeButtonFormField) return forms;
  const qvWidgetLook look(field.GetDocument(), widget);
  if (!look.GetCaption(Rollover).IsEmpty()) forms.Set("R", make(Rollover, false));
  if (!look.GetCaption(Down).IsEmpty()) forms.Set("D", make(Down, false));
  return forms;
}

// The field must have a document; qvUpdateAppearance returns early for one that hasn't.
void TellProblem(const qvFieldEx& field, qvContentProblem problem) {
  field.GetDocument()->AddError(0, field.GetName(), {}, static_cast<int>(problem),
                                qvString::FromUTF8(qvDescribe(problem)), 0);
}

}  // namespace

// For a check box or radio button a picture of the off state alone doesn't count, since it
// couldn't be shown as on.
bool qvHasAppearance(const qvFieldEx& field, const Keys& widget) {
  const bool is_switch = AsSwitch(field);
  const auto counts = [=](std::string_view state) {
    return !is_switch || state != qvButtonField::off;
  };
  return qvAppearanceForms(widget, PDFAppearance::Normal).Find(counts) != nullptr;
}

bool qvShowsStoredText(const Keys& widget) {
  if (widget.drawn != Keys::Drawn::ByOthers) return false;
  const qvRef<qvPDFResource> form = widget.FindAppearanceByState();
  const std::optional<Bytes> content = form ? qvReadOwnContent(*form) : std::nullopt;
  if (!content) return false;
  // One string with anything in it is enough: "(***) Tj" counts, "() Tj" doesn't. Whether an
  // operator really shows the string isn't looked at.
  for (qvPDFLexer lexer{ByteView(*content)}; lexer.NextToken() != PDFToken::End;)
    if (lexer.GetToken() == PDFToken::String && !lexer.GetText().empty()) return true;
  return false;
}

// Password fields are left out, because stars in their picture would pass for a hint while the
// value is empty.
bool qvShowsHint(const qvFieldEx& field, const Keys& widget) {
  const bool is_list =
      field.GetType() == qvObjectTypeChoiceFormField && !field.Has(PDFFieldFlag::Combo);
  return HasText(field) && !is_list && widget.drawn == Keys::Drawn::ByOthers &&
         field.GetValue().IsEmpty() && !field.Has(PDFFieldFlag::Password) &&
         qvShowsStoredText(widget);
}

// The field is noted last, so each early return leaves the object without a hint and its
// destructor without work. The field and the widget must outlive it.
qvKeptHint::qvKeptHint(qvReportDoc* document, Keys& widget) : widget_(widget) {
  const qvFieldEx* const field = document && widget.drawn == Keys::Drawn::ByOthers
                                     ? document->GetForm().ReadFieldOf(widget)
                                     : nullptr;
  if (!field || !qvShowsHint(*field, widget)) return;
  const qvRef<qvPDFResource> shown = widget.FindAppearanceByState();
  const auto* const form = dynamic_cast<const qvPDFImage*>(shown.get());
  const std::optional<Bytes> read = form ? qvReadOwnContent(*shown) : std::nullopt;
  // The hint is carried over by scale and shift alone, so a form that turns its content is left
  // out. An empty box would lead to a division by zero below.
  if (!read || !form->GetMatrix().IsIdentity() || form->GetBBox().IsEmpty()) return;
  // What isn't marked as the text is the box.
  const std::string all(read->begin(), read->end());
  constexpr std::string_view begin = "/Tx BMC", end = "EMC";
  // The last EMC is taken, so marks nested inside the text stay whole.
  const std::size_t first = all.find(begin), last = all.rfind(end);
  if (first == all.npos || last == all.npos || last < first) return;
  const qvRectF box = form->GetBBox(), rect = widget.GetRect();
  content_ = "q";
  // A box that starts at 10 and is 100 wide, in a widget 50 wide, gives a scale of 0.5 and a shift
  // of -5, which brings its left edge to 0. The rectangle is the one before the change, so a later
  // resize doesn't stretch the hint.
  const float scale_x = rect.Width() / box.Width(), scale_y = rect.Height() / box.Height();
  for (const float number : {scale_x, 0.0f, 0.0f, scale_y, -box.left * scale_x, -box.top * scale_y})
    WriteNumber(content_ += ' ', number);
  // The pair of q and Q keeps the scale from what is written after the hint. The line break keeps
  // Q apart from the last token.
  content_ += " cm " + all.substr(first + begin.size(), last - first - begin.size()) + "\nQ\n";
  resources_ = shown->GetResources();
  field_ = field;
}

// Works only when the look was changed meanwhile, which shows in the mark Outdated. If no form can
// be made, the widget stays outdated and is drawn without its hint.
qvKeptHint::~qvKeptHint() {
  if (!field_ || widget_.drawn != Keys::Drawn::Outdated) return;
  const qvRef<qvPDFResource> form =
      MakeForm(*field_, widget_, PDFAppearance::Normal, false, content_, resources_);
  if (!form) return;
  widget_.AP = qvVariant::Dictionary({{"N", qvVariant::Object(form)}});
  // Left as Outdated, the picture would be drawn anew from the empty value. The mark also lets the
  // hint be found at the next change.
  widget_.drawn = Keys::Drawn::ByOthers;
}

// Measured on the same upright box that MakeForm draws in, so that the count agrees with the
// picture.
int qvCountListRows(const qvFieldEx& list, Keys& widget) {
  const int rotation = qvWidgetLook(list.GetDocument(), widget).GetRotation();
  return MakePainter(list, widget, GetUprightSize(widget, rotation)).CountRows();
}

bool qvHasRoomFor(const qvFieldEx& field, Keys& widget, const qvString& text) {
  const int rotation = qvWidgetLook(field.GetDocument(), widget).GetRotation();
  return MakePainter(field, widget, GetUprightSize(widget, rotation)).HasRoomFor(text);
}

// The order matters: a missing picture is asked for even by a signed field, but a signed field
// that has one keeps it, even when it is marked as outdated.
bool qvNeedsAppearance(const qvFieldEx& field, const Keys& widget) {
  if (!qvHasAppearance(field, widget)) return true;
  // What a signature shows is part of what was signed.
  if (field.GetType() == qvObjectTypeSignatureFormField && !field.GetKeys().GetValue().IsEmpty())
    return false;
  if (widget.drawn != Keys::Drawn::ByOthers) return widget.drawn == Keys::Drawn::Outdated;
  qvReportDoc* const document = field.GetDocument();
  // Only pictures that came with the file get here, and they stay unless the form asks for new
  // ones.
  if (!document || !document->GetForm().NeedsAppearances()) return false;
  // The picture of another button is often all that says how it looks.
  const qvPDFAppearanceMK* const look = widget.MK.Get();
  const bool has_box = look && (!look->BC.IsEmpty() || !look->BG.IsEmpty());
  // Text and choice fields are then drawn anew in any case, check boxes and radio buttons only
  // with a frame or ground, and others only with a bare frame.
  return HasText(field) || (has_box && (AsSwitch(field) || IsOnlyFrame(*look)));
}

qvRef<qvPDFResource> qvFindShownAppearance(const qvFieldEx& field, Keys& widget) {
  if (widget.GetRect().IsEmpty()) return nullptr;
  if (qvNeedsAppearance(field, widget)) return qvMakeAppearance(field, widget);
  const auto* const button = dynamic_cast<const qvButtonField*>(&field);
  // Without a named state, the button itself is asked whether it is on, and the picture is looked
  // up by that name.
  const bool says_state = !widget.AS.IsEmpty() || widget.GetKeyState("AS");
  if (!button || says_state) return widget.FindAppearanceByState();
  const std::string state(button->IsOn(widget) ? button->GetOnState(widget) : button->off);
  return qvAppearanceForms(widget, PDFAppearance::Normal).FindState(state);
}

bool qvHasFaces(const qvFieldEx& field) {
  qvReportDoc* const document = field.GetDocument();
  if (!document || !HasText(field)) return true;
  // Most widgets of a field write alike.
  const std::string* seen = nullptr;
  return std::ranges::all_of(field.GetKeys().GetWidgets(), [&](Keys* widget) {
    // Each widget is compared with the one just before it. A repeated look needs no second test,
    // as all_of would have stopped had the first one failed.
    const std::string* const before = std::exchange(seen, &widget->GetDefaultAppearance());
    if (before && *before == *seen) return true;
    const qvDefaultAppearance text = qvWidgetLook(document, *widget).GetText();
    const qvRef<qvPDFFont> font =
        text.font ? text.font : document->CreateAppearanceFont(text.font_key);
    return font && !qvLacksFace(*font);
  });
}

qvRef<qvPDFResource> qvMakeAppearance(const qvFieldEx& field, Keys& widget) {
  const qvButtonField* const button = AsSwitch(field);
  return MakeForm(field, widget, PDFAppearance::Normal, button && button->IsOn(widget));
}

bool qvUpdateAppearance(const qvFieldEx& field, Keys& widget) {
  // Nothing can be drawn without a document, and that isn't a failure.
  if (!field.GetDocument()) return true;
  const qvButtonField* const button = AsSwitch(field);
  qvName state;
  if (button) {
    state = button->IsOn(widget) ? qvName(qvButtonField::GetOnState(widget))
                                 : qvName(qvButtonField::off);
  }
  if (!qvNeedsAppearance(field, widget)) {
    // Of several pictures, readers show only the one that is named.
    if (button && widget.AS.IsEmpty()) widget.AS = state;
    return true;
  }
  const qvPageWork work;
  bool is_complete = true;
  qvDictionary forms = MakeForms(field, widget, is_complete);
  // After a failure the widget keeps its old pictures and its mark, so the next call tries again.
  if (!is_complete) return false;
  // A picture that lacks something is still used; the document only gets a note of it.
  if (qvPageWork::TakeLoss()) TellProblem(field, qvContentProblem::TooMuch);
  if (HasText(field) && qvHasLooseLetters(field.GetValue().ToWide()))
    TellProblem(field, qvContentProblem::LooseLetters);
  // All of AP is replaced, so an old rollover or down picture goes, too, unless it was made anew.
  widget.AP = qvVariant::Dictionary(std::move(forms));
  // The name is empty for all but check boxes and radio buttons, so no old state stays named.
  widget.AS = state;
  widget.drawn = Keys::Drawn::ByUs;
  return true;
}
