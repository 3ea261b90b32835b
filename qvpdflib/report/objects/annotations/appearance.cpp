/*
 * Makes the pictures of annotations, shows them, and translates between DA strings and the
 * program's own fonts and colours. For writing, a drawing function fills a content stream, which
 * becomes a form with a box, a matrix and a matching Rect. For showing, the form is fitted to its
 * rectangle and run through the content interpreter. Both start from the document's page matrix,
 * which leads from user space to twips of the page.
 */
#include "report/objects/annotations/appearance.h"

#include <algorithm>
#include <cmath>

#include "colorspace/images/image.h"
#include "colorspace/spaces/color_values.h"
#include "dc/pdf/pdf_dc.h"
#include "fonts/appearance_fonts.h"
#include "pdf/document/catalog.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/syntax/stream_wrapper.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "report/content/reading/content_interpreter.h"
#include "report/content/targets/content_drawing.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/annotation_keys.h"

// ---- Places ----

qvMatrix qvUprightMatrix(const qvMatrix& to_page, qvPointF corner) {
  // Only the scale of the page's matrix is kept, not its turn, and the shift is chosen so that the
  // corner stays where it was. If the scale is 20 and the corner 10, 30 falls on 600, 200, the
  // shift is 400, 800: 10 * 20 + 400 = 600 and 800 - 30 * 20 = 200.
  const qvPointF on_page = to_page.Apply(corner);
  const double twips = std::hypot(to_page.a, to_page.b);
  return {twips, 0, 0, -twips, on_page.x - corner.x * twips, on_page.y + corner.y * twips};
}

qvMatrix qvAnnotationMatrix(const qvAnnotationKeys& keys, const qvMatrix& to_page) {
  if (!keys.IsUpright()) return to_page;
  const qvRectF rect = keys.GetRect();
  // User space has y upwards, so "bottom" is the upper edge here.
  return qvUprightMatrix(to_page, {rect.left, rect.bottom});
}

// ---- Writing ----

namespace {

bool IsNearlySame(const qvRectF& a, const qvRectF& b) {
  return a.DistanceOfEdges(b) < 0.005f;
}

// From the page to the annotation's user space.
qvMatrix ToFile(const qvPDFObject& object, qvPDFAnnot& annotation, const qvRectF& area) {
  // A matrix that can't be inverted counts as the identity. For an upright annotation the area's
  // upper left corner is first taken to user space, since that is the point it hangs from.
  const qvMatrix to_page = object.GetDocument()->GetPageMatrix(object.GetPage());
  const qvMatrix to_file = to_page.Inverse().value_or(qvMatrix());
  if (!qvAnnotationKeys(annotation).IsUpright()) return to_file;
  return qvUprightMatrix(to_page, to_file.Apply({area.left, area.top})).Inverse().value_or(to_file);
}

}  // namespace

// The form is drawn as the page shows it; its matrix turns it to where the file has it.
bool qvWriteAppearance(qvPDFObject& object, qvPDFAnnot& annotation, const qvRectF& area,
                       const std::function<void(qvDC&)>& draw, PDFAppearance kind,
                       std::string_view state) {
  if (!object.GetDocument()) return false;
  const auto whole = [](float edge) { return qvRounded(std::trunc(edge)); };
  // The origin is a point of whole twips, so fractions of the area are cut off here; they come
  // back in the box, which is worked out from the area itself.
  const qvPoint origin{whole(area.left), whole(area.bottom)};
  StreamWrapper stream;
  qvResourceMap resources;
  qvRectF box;
  stream.WriteString("/Tx BMC ");
  {
    // The block ends the life of the dc before EMC is written, so whatever it still writes at its
    // end stays inside of the marked content.
    qvPdfDC dc(stream, 0, resources);
    dc.SetViewportOrigin(origin);
    dc.SetOwner(&object);
    // This has to follow SetViewportOrigin, as the box must be in the same coordinates as the
    // drawing.
    box = dc.GetPageMatrix().BoundsOf(area);
    draw(dc);
  }
  stream.WriteString("EMC");
  if (stream.Failed()) return false;
  stream.Rewind(StreamAccess::Read);
  qvIOBasic& content = stream.GetStream();
  const qvRef<qvPDFResource> written = annotation.SetAppearanceStream(
      object.GetDocument()->GetClasses(), kind, state,
      content.ReadAll(static_cast<std::uint64_t>(content.GetLength())), resources);
  auto* const form = dynamic_cast<qvPDFImage*>(written.get());
  if (!form) return false;

  const qvMatrix to_file = ToFile(object, annotation, area);
  // This leads from the stream's points, with y upwards, to twips with y downwards and on to user
  // space. On an unturned page to_file scales by 0.05 and -0.05, so a and d are both 1 and no
  // matrix is needed.
  const qvMatrix turn = qvMatrix::Scale(20, -20).Then(to_file);
  form->BBox = {box.left, box.top, box.right, box.bottom};
  // Rounding leaves pure quarter turns, such as 0 1 -1 0. The shift can be 0 because whoever shows
  // the form moves its turned box onto Rect, as qvFitAppearance does.
  if (std::round(turn.a) != 1) {
    form->Matrix = {
        std::round(turn.a), std::round(turn.b), std::round(turn.c), std::round(turn.d), 0, 0};
  }
  const qvRectF rect = to_file.BoundsOf(area);
  // Differences within rounding leave the old numbers alone; otherwise a mere redraw would count
  // as a change of Rect.
  if (IsNearlySame(rect, annotation.GetRect())) return true;
  annotation.Rect.RemoveAll();
  for (const float edge : {rect.left, rect.top, rect.right, rect.bottom})
    annotation.Rect.AddFloat(edge);
  return true;
}

// ---- Showing ----

void qvDrawAppearance(qvPDFObject& object, qvPDFResource& form, const qvRectF& area, qvDC& dc) {
  if (!object.GetDocument()) return;
  // The area is taken back to user space, where the form is fitted, and the same matrix then leads
  // to the page again.
  const qvMatrix to_page = object.GetDocument()->GetPageMatrix(object.GetPage());
  qvDrawAppearance(object, form, to_page.Inverse().value_or(qvMatrix()).BoundsOf(area), to_page,
                   dc);
}

void qvDrawAppearance(qvPDFObject& object, qvPDFResource& form, const qvRectF& rect,
                      const qvMatrix& to_page, qvDC& dc) {
  auto* const picture = dynamic_cast<qvPDFImage*>(&form);
  qvPDFDocument* const document = object.GetPdfDocument();
  if (!picture || !document) return;
  // An object that is on no page borrows the current one, because the interpreter needs a page for
  // its context and resources.
  qvPDFPage* const page = object.GetPage() == qvPDFObject::no_page
                              ? document->GetCurrentPage()
                              : document->GetPagePtr(static_cast<std::size_t>(object.GetPage()));
  if (!page) return;

  qvContentState state;
  state.ctm = qvFitAppearance(*picture, rect).Then(to_page);
  // The form starts with the clip that is in force. That clip is set again afterwards and
  // transparency and colours are reset, so that what the form did doesn't reach later drawing.
  state.clip = dc.State().clip;
  const auto context = std::make_shared<qvContentContext>(*page);
  qvContentDrawing drawing(dc, context);
  qvContentInterpreter(context, drawing, page->GetResourceMap(), state).DrawForm(*picture);
  dc.SetClipPath(state.clip);
  dc.SetTransparency({});
  dc.SetColors(nullptr, nullptr);
}

// The box is measured after the form's matrix has turned it. If it runs from 10 to 60 and the
// rectangle from 100 to 200, the scale is 2 and the shift 100 - 10 * 2 = 80, so 10 lands on 100
// and 60 on 200. An empty box is only moved, as it would mean dividing by zero.
qvMatrix qvFitAppearance(const qvPDFImage& form, const qvRectF& rect) {
  const qvRectF box = form.GetMatrix().BoundsOf(form.GetBBox());
  if (box.IsEmpty()) return qvMatrix::Translation(rect.left, rect.top);
  const double x = rect.Width() / box.Width();
  const double y = rect.Height() / box.Height();
  return {x, 0, 0, y, rect.left - box.left * x, rect.top - box.top * y};
}

// ---- The look of text ----

namespace {

// What forms call the standard fonts, often without having them.
struct ShortName {
  std::string_view name;
  std::string_view font;
};
constexpr ShortName short_names[] = {
    {"Helv", "Helvetica"},   {"HeBo", "Helvetica-Bold"},   {"HeOb", "Helvetica-Oblique"},
    {"TiRo", "Times-Roman"}, {"TiBo", "Times-Bold"},       {"TiIt", "Times-Italic"},
    {"Cour", "Courier"},     {"CoBo", "Courier-Bold"},     {"CoOb", "Courier-Oblique"},
    {"Symb", "Symbol"},      {"TiBI", "Times-BoldItalic"}, {"ZaDb", "ZapfDingbats"},
};

// Short names are spelled out first, and no name at all means Helvetica. What follows the last
// dash or comma is searched for style words: Helvetica-BoldOblique gives the face Helvetica with
// weight 700 and italic.
qvFontRecord FontByName(std::string_view name) {
  const auto known = std::ranges::find(short_names, name, &ShortName::name);
  if (known != std::end(short_names)) name = known->font;
  if (name.empty()) name = "Helvetica";
  const std::size_t dash = name.find_last_of("-,");
  const std::string_view style = dash == name.npos ? "" : name.substr(dash + 1);
  const auto has = [&](std::string_view word) { return style.find(word) != style.npos; };
  qvFontRecord font;
  font.weight = has("Bold") ? 700 : 400;
  font.italic = has("Italic") || has("Oblique");
  // The ending is cut off only when it was understood as a style; another one is taken for a part
  // of the face name.
  if (has("Bold") || has("Roman") || font.italic) name = name.substr(0, dash);
  font.face_name = qvString::FromUTF8(name).ToWide();
  return font;
}

// Operands are gathered until an operator comes, and are dropped after it. From "/Helv 12 Tf 0 0 1
// rg" come the font Helv, size 12 and the components 0, 0 and 1. When an operator is repeated the
// last one counts, and those for stroking are ignored.
void ReadOperators(std::string_view text, qvDefaultAppearance& look) {
  qvPDFLexer lexer(text);
  std::string name;
  CVariantArray numbers;
  for (PDFToken token = lexer.NextToken(); token != PDFToken::End; token = lexer.NextToken()) {
    if (token == PDFToken::Name) name = lexer.GetText();
    if (token == PDFToken::Integer || token == PDFToken::Real) numbers.Add(lexer.GetNumber());
    if (token != PDFToken::Keyword) continue;
    const std::string_view word = lexer.GetText();
    const bool fills = word == "g" || word == "rg" || word == "k" || word == "sc" || word == "scn";
    if (word == "Tf") {
      look.font_name = name;
      // A negative size counts by its amount. The upper limit keeps the size in ten-thousandths of
      // a point, 1e8 at most, within 32 bits.
      look.size = std::min(std::fabs(numbers.GetFloat(0)), 10000.0f);
    } else if (fills && qvColorToCOLORREF(numbers) != qvNoColor) {
      look.color = qvColorToCOLORREF(numbers);
      look.components.clear();
      for (std::size_t i = 0; i < numbers.GetCount(); ++i)
        look.components.push_back(numbers.GetFloat(i));
    }
    numbers.RemoveAll();
  }
}

}  // namespace

qvDefaultAppearance qvReadDefaultAppearance(qvReportDoc& document, std::string_view text) {
  const qvPDFAcroFormDictionary* const form = document.Pdf().GetCatalog().AcroForm.Get();
  qvDefaultAppearance look;
  // Without a text and without a form nothing is read, and the defaults of the structure stay.
  ReadOperators(text.empty() && form ? form->DA : text, look);
  qvPDFResource* const named = form ? form->DR.Lookup(look.font_name, ResourceType::Font) : nullptr;
  look.font = qvRef<qvPDFFont>(dynamic_cast<qvPDFFont*>(named));

  // A font found in the form describes itself; only when there is none does its name have to do.
  qvFontRecord font = look.font ? qvParseFontKey(qvMakeFontKey(*look.font)).value_or(qvFontRecord())
                                : FontByName(look.font_name);
  // Font records count in ten-thousandths of a point, so 12 points are 120000. The size in the
  // result stays 0, by which callers still see that the text is to be fitted.
  font.size = static_cast<std::int32_t>(std::lround((look.size > 0 ? look.size : 12) * 10000));
  look.font_key = qvString::FromWide(qvMakeFontKey(font));
  return look;
}

std::string qvMakeDefaultAppearance(const qvString& font_key, COLORREF color) {
  const qvFontRecord font = qvParseFontKey(font_key.ToWide()).value_or(qvFontRecord());
  std::string name = qvString::FromWide(qvMakePSFontName(font.face_name)).ToUTF8();
  if (name.empty()) name = "Helvetica";
  // The name has only bold or not, so weights from 600 on become bold. The endings are ones that
  // FontByName takes apart again, such as -BoldItalic.
  const bool is_bold = font.weight >= 600;
  if (is_bold || font.italic) name += '-';
  if (is_bold) name += "Bold";
  if (font.italic) name += "Italic";

  // The name goes through the stream's own writer to get the syntax of a PDF name, and is then
  // read back as text.
  StreamWrapper stream;
  stream.WriteName(name);
  stream.Rewind(StreamAccess::Read);
  const Bytes written = stream.GetStream().ReadAll(4096);
  std::string text(written.begin(), written.end());
  text += ' ';
  WriteNumber(text, font.size / 10000.0);
  text += " Tf";
  // The operator rg takes three operands, so the colour has to come as red, green and blue.
  for (const qvVariant& component : qvCOLORREFToColor(color & 0xFFFFFF)) {
    text += ' ';
    WriteNumber(text, component.ToDouble());
  }
  return text + " rg";
}
