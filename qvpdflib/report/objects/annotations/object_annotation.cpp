// qvPDFObject as an annotation. An object that came from one is compared with what it was when it
// had just been read: only the keys in which the two differ are written, and the picture that it
// came with stays as long as that is still true.
#include <algorithm>
#include <cmath>

#include "colorspace/ext_gstate.h"
#include "pdf/document/annotations/annot_ex.h"
#include "pdf/document/annotations/annot_move.h"
#include "pdf/document/annotations/appearance_forms.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/document/pages/own_content.h"
#include "pdf/syntax/reading/content_lexer.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/model/factory.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/objects/annotations/appearance.h"
#include "report/objects/annotations/standard_appearance.h"
#include "report/objects/pdf_object_rows.h"
#include "report/text/layout/text_parts.h"

namespace {

using BorderStyle = qvObjectBorder::Style;
constexpr std::string_view border_styles[] = {"S", "D", "B", "I", "U"};  // in the order of those

// Keys that say how an annotation looks, beside its points.
constexpr std::string_view look_keys[] = {"Subtype", "C", "IC", "CA", "BS", "Q"};

// Objects hold some places in whole twips.
bool IsNear(float a, float b) {
  // A twip is 0.05 points, so two edges that are each off by one twip differ by 0.1 and still
  // count as equal.
  return std::fabs(a - b) < 0.11f;
}

qvVariant MakeBorder(std::int32_t width, BorderStyle style) {
  return qvVariant::Dictionary({{"W", qvVariant::Integer(width)},
                                {"S", qvVariant::Name(border_styles[static_cast<int>(style)])}});
}

qvObjectBorder ReadBorder(const qvAnnotationKeys& keys, qvObjectBorder border) {
  const qvAnnotationKeys style = keys.GetPart("BS");
  // Without a border style in the file, the border passed in comes back unchanged.
  if (style.GetAll().IsEmpty()) return border;
  const qvPen pen = keys.GetPen();
  const auto known = std::ranges::find(border_styles, style.Get("S").Bytes());
  border.width = static_cast<std::int32_t>(std::lround(qvTwipsToPoints(pen.GetWidth())));
  border.color = pen.GetColor();
  // The position in the list is the value of the style, so "B" at index 2 becomes the third one. A
  // missing or unknown name counts as solid.
  border.style = known == std::end(border_styles) ? BorderStyle::Solid
                                                  : BorderStyle(known - std::begin(border_styles));
  // Dashes without lengths can't be drawn as such.
  if (border.style == BorderStyle::Dashed && pen.GetDashArray().empty()) {
    border.style = BorderStyle::Solid;
  }
  return border;
}

// Takes the one rectangle to the other; a side without length is only moved.
qvMatrix MoveBetween(const qvRectF& from, const qvRectF& to) {
  const auto scale = [](float before, float now) {
    // Sizes that differ by rounding give exactly 1, so that a mere shift doesn't stretch the
    // points a little. A width or height of 0 can't be scaled and gives 1 as well.
    return IsNear(before, now) || before <= 0 ? 1.0 : double{now} / before;
  };
  const double x = scale(from.Width(), to.Width());
  const double y = scale(from.Height(), to.Height());
  // The scale works from the origin, and the shift makes up for it: from left 10 and width 100 to
  // left 30 and width 200, x is 2 and the shift 10, so 10 goes to 30 and 110 to 230.
  const qvMatrix move{x, 0, 0, y, to.left - from.left * x, to.top - from.top * y};
  const bool stays = x == 1 && y == 1 && std::fabs(move.e) + std::fabs(move.f) < 0.002;
  // An exact identity, because callers ask IsIdentity to learn whether anything moved.
  return stays ? qvMatrix() : move;
}

// An object's quadrilaterals shift when it is moved, but not when its edges are set. Unless they
// were given another shape, it is the rectangle that says where they are.
void LeaveQuadsToTheMove(const qvAnnotationKeys& before, qvAnnotationKeys& now) {
  const std::vector<qvPointF> from = before.GetPoints("QuadPoints");
  const std::vector<qvPointF> to = now.GetPoints("QuadPoints");
  const auto is_shifted = [&](qvPointF a, qvPointF b) {
    return IsNear(b.x - a.x, to[0].x - from[0].x) && IsNear(b.y - a.y, to[0].y - from[0].y);
  };
  // Lists of different length are unequal before a corner is looked at, so to[0] exists where it
  // is used. With the former points put back, the key no longer counts as changed, and the move
  // alone carries the quadrilaterals along.
  if (!from.empty() && std::ranges::equal(from, to, is_shifted))
    now.Set("QuadPoints", before.Get("QuadPoints"));
}

bool MayBlend(const qvResourceMap& resources) {
  // Only states and nested forms can change the blending, so a picture without either is spared
  // the reading of its content.
  return std::ranges::any_of(resources.GetLinks(), [](const auto& link) {
    return link.first.type == ResourceType::ExtGState || link.first.type == ResourceType::XObject;
  });
}

// What the states say that a picture calls, and the forms inside of it. Lists name others, too.
void ReadBlending(qvPDFImage& form, int& calls, BlendMode& mode, double& opacity) {
  // Follows the content operator by operator and enters nested forms where they are called. The
  // count of calls is shared by all levels, so forms that call each other in a circle come to an
  // end. The results are gathered in mode and opacity, which the caller has to set beforehand.
  const qvResourceMap& resources = form.GetResources();
  const std::optional<Bytes> content =
      MayBlend(resources) ? qvReadOwnContent(form) : std::optional<Bytes>();
  if (!content) return;
  qvContentLexer lexer(*content);
  std::string name;
  for (PDFToken token; calls > 0 && (token = lexer.NextToken()) != PDFToken::End;) {
    // The operand stands before its operator, so the last name seen is the one that "gs" or "Do"
    // refers to.
    if (token == PDFToken::Name) name = lexer.GetText();
    if (token != PDFToken::Keyword) continue;
    if (lexer.GetText() == "gs") {
      --calls;
      const auto* const state =
          dynamic_cast<const qvPDFExtGState*>(resources.Lookup(name, ResourceType::ExtGState));
      if (!state) continue;
      if (state->GetBlendMode() != BlendMode::Normal) mode = state->GetBlendMode();
      // The lowest opacity counts, not the product: states of 0.5 and 0.8 give 0.5. Of the blend
      // modes, the last one other than Normal wins.
      opacity = std::min(opacity, state->ca);
    } else if (lexer.GetText() == "Do") {
      --calls;
      auto* const inner = dynamic_cast<qvPDFImage*>(resources.Lookup(name, ResourceType::XObject));
      if (inner && inner->IsForm()) ReadBlending(*inner, calls, mode, opacity);
    }
  }
}

struct Blending {
  explicit Blending(const qvPDFAnnot& annotation) {
    int calls = 20;
    const auto picture = annotation.FindAppearanceByState();
    auto* const form = dynamic_cast<qvPDFImage*>(picture.get());
    // Without a picture, or with one that is no form, the values stay at Normal and fully opaque.
    if (form) ReadBlending(*form, calls, mode, opacity);
  }
  BlendMode mode = BlendMode::Normal;
  double opacity = 1;
};

// Some programs say only in the picture how much shows through.
double ReadOpacity(const qvAnnotationKeys& keys, const qvPDFAnnot& annotation) {
  static constexpr std::string_view marks[] = {"Square", "Circle", "Polygon",  "PolyLine",
                                               "Line",   "Ink",    "Highlight"};
  const bool has_key = !keys.Get("CA").IsEmpty();
  // The key has the last word where it exists. For kinds outside the list a missing key means
  // opaque, without a look at the picture.
  if (has_key || std::ranges::find(marks, annotation.Subtype.View()) == std::end(marks))
    return std::clamp(keys.Get("CA").ToDouble(1), 0.0, 1.0);
  return std::clamp(Blending(annotation).opacity, 0.0, 1.0);
}

// What the keys don't say of a picture that is drawn anew. Readers draw the ends of a mark without
// one round, as a felt pen leaves them; one that came with its picture ends where its words do.
qvStandardLook LookOf(const qvPen& pen, const qvAnnotationKeys& keys,
                      const qvAnnotationSource& source) {
  // Asked of the annotation as it was read, because while writing, the current one has already
  // lost its picture.
  const qvPDFAnnot& as_read = source.AsRead();
  qvStandardLook look{pen, BlendMode::Normal};
  if (keys.Get("Subtype").IsName("Highlight"))
    look.corners.SetLineCap(as_read.AP.IsEmpty() ? LineCap::Round : LineCap::Butt);
  if (!as_read.AP.IsEmpty()) look.blend_mode = Blending(as_read).mode;
  return look;
}

// The form of that state, in any case; without a state the first one.
qvRef<qvPDFResource> ChooseForm(const qvAppearanceForms& forms, std::string_view state) {
  // The exact name goes first, so that of two states which differ only in case the right one is
  // found.
  if (qvRef<qvPDFResource> exact = forms.FindState(state)) return exact;
  const qvString wanted = qvString::FromBytes(state);
  return forms.Find(
      [&](std::string_view own) { return state.empty() || wanted.IsEqualA(own, false); });
}

// An annotation that keeps its size does so around its upper left corner.
qvMatrix WithoutZoom(const qvAnnotationKeys& keys, const qvMatrix& to_page, const qvDC& dc) {
  if (!(keys.Get("F").ToInteger() & AnnotationFlag::NoZoom) || dc.ShowsPaper() || dc.zoom <= 0) {
    return to_page;
  }
  const qvRectF rect = keys.GetRect();
  // At a zoom of 200 the annotation is drawn at half size, which looks like 100. With y upwards,
  // rect.bottom is the upper edge, and the shift holds that corner: a left edge at 40 goes to 20 +
  // 20.
  const double scale = 100.0 / dc.zoom;
  return qvMatrix{scale, 0, 0, scale, rect.left * (1 - scale), rect.bottom * (1 - scale)}.Then(
      to_page);
}

BlendMode ReadBlendMode(const qvAnnotationKeys& keys) {
  qvVariant name = keys.Get("BM");
  if (name.IsEmpty()) return BlendMode::Normal;
  // The name is lent to a graphics state, so that it is understood in the same way as one from a
  // picture's content.
  const auto state = qvMakeRef<qvPDFExtGState>();
  state->BM = std::move(name);
  return state->GetBlendMode();
}

}  // namespace

// What happened to an object since it was read.
struct qvPDFObject::AnnotationChange {
  enum class Look {
    AsRead,    // its picture, or what its keys say where it has none
    FromKeys,  // the picture is out of date
    Own,       // only the object can draw it
  };

  void ApplyTo(qvAnnotationKeys& keys) const {
    // The move comes first and takes every point of the annotation along, also those that the
    // object doesn't know. Follow then sets the keys in which the two descriptions differ.
    if (!move.IsIdentity()) keys.Transform(move);
    keys.Follow(before.keys, now.keys);
    const auto text = [](const qvAnnotationDescription& of) { return of.keys.Get("Contents"); };
    if (!(text(before) == text(now))) keys.Set("RC", {});  // the same text with formats
    // The other keys with text formats would still name the former font or colour.
    if (!(before.keys.Get("DA") == now.keys.Get("DA"))) {
      for (const char* const of_former_font : {"DS", "RC"})
        keys.Set(of_former_font, {});
    }

    // A colour of the border itself would hide the new one.
    qvAnnotationKeys border = keys.GetPart("BS");
    // A border colour stays as long as the annotation's own colour hasn't changed.
    if (border.Get("C").IsEmpty() || before.keys.GetColor("C") == now.keys.GetColor("C")) return;
    border.Set("C", {});
    keys.Set("BS", qvVariant::Dictionary(border.GetAll()));
  }

  // Whether a picture that was moved along still shows the object.
  bool KeepsLook() const {
    qvAnnotationKeys moved = before.keys;
    moved.Transform(move);
    // Each key that differs is judged alone: those of the look speak against the picture, and
    // points do so unless they lie where the move takes them. Others, such as the name, can't be
    // seen.
    return std::ranges::all_of(before.keys.Differences(now.keys), [&](std::string_view key) {
      // Elsewhere it is the look of the comment, which stands in a window of its own.
      if (key == "DA") return !now.keys.Get("Subtype").IsName("FreeText");
      if (std::ranges::find(look_keys, key) != std::end(look_keys)) return false;
      return !qvAnnotationKeys::HoldsPoints(key) ||
             std::ranges::equal(moved.GetNumbers(key), now.keys.GetNumbers(key), IsNear);
    });
  }

  qvAnnotationDescription before;
  qvAnnotationDescription now;
  qvMatrix move;
  Look look = Look::Own;
};

// ---- Reading ----

HRESULT qvPDFObject::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  // What is read from here on has its counterpart in DescribeAnnotation. Changes are found by
  // describing a freshly read copy, so a value that is read but not described would never count as
  // changed.
  SetSourceAnnotation(qvRef<qvPDFAnnot>(&annotation));
  ForgetActions();
  const qvAnnotationKeys keys(annotation);
  SetBorder(ReadBorder(keys, GetBorder()));
  qvTextStyle text = GetTextStyle();
  // The file counts from 0 to 2, the object from 1 to 3: centred is 1 there and 2 here.
  // DescribeAnnotation takes the 1 off again.
  text.horizontal_alignment =
      static_cast<std::int16_t>(std::clamp(annotation.GetJustification(), 0, 2) + 1);
  const qvVariant look = annotation.Subtype == "Widget" ? qvVariant() : keys.Get("DA");
  if (GetDocument() && !look.Bytes().empty()) {
    const qvDefaultAppearance said = qvReadDefaultAppearance(*GetDocument(), look.Bytes());
    text.font = said.font_key;
    text.color = said.color;
  }
  SetTextStyle(text);
  SetAlpha(static_cast<float>(ReadOpacity(keys, annotation)));
  flags_.visible = (annotation.F & AnnotationFlag::Printed) != 0;
  // Either flag hides the object. Which of them it was is not kept here; DescribeAnnotation asks
  // the flags as read.
  SetHidden(annotation.F & (AnnotationFlag::Hidden | AnnotationFlag::NoView) ? always_hidden : 0);
  SetLocked((annotation.F & AnnotationFlag::ReadOnly) != 0);

  const qvMatrix to_page = qvAnnotationMatrix(keys, GetPageMatrix());
  // The place and the quadrilaterals are brought into the page's units here, and derived classes
  // take their own places from them after this call.
  rect_ = to_page.BoundsOf(keys.GetRect());
  std::vector<qvPoint> quads;
  for (const qvPointF& corner : keys.GetPoints("QuadPoints")) {
    const qvPointF point = to_page.Apply(corner);
    quads.push_back({static_cast<std::int32_t>(std::lround(point.x)),
                     static_cast<std::int32_t>(std::lround(point.y))});
  }
  SetQuadPoints(std::move(quads));
  flags_.annotation = GetAnnotationFlags() != 0;
  const auto layer = qvLoadOptionalContent(annotation.Get("OC"), annotation.GetSource());
  if (layer && GetDocument()) layer_ = GetDocument()->GetLayerId(*layer);
  // A name that the object already has stays; else the annotation's unique name is used, and its
  // icon name where that is missing.
  if (GetName().IsEmpty()) {
    SetName(annotation.NM.IsEmpty() ? qvString::FromBytes(annotation.Name) : annotation.NM);
  }
  // Comes last, as what was set above is the state of the file and not a change to it.
  SetModified(false);
  return S_OK;
}

const qvRef<qvPDFAnnot>& qvPDFObject::GetSourceAnnotation() const {
  // Gives the method something lasting to refer to when the object came from no annotation.
  static const qvRef<qvPDFAnnot> none;
  const qvAnnotationSource* const source = GetAnnotationSource();
  return source ? source->Get() : none;
}

void qvPDFObject::SetSourceAnnotation(qvRef<qvPDFAnnot> annotation) {
  SetAnnotationSource(annotation ? std::make_shared<qvAnnotationSource>(std::move(annotation))
                                 : nullptr);
}

// ---- What it is now ----

qvMatrix qvPDFObject::GetPageMatrix() const {
  // Without a document, a point is 20 twips and y is turned over, so 10, 10 in the file becomes
  // 200, -200.
  return GetDocument() ? GetDocument()->GetPageMatrix(GetPage()) : qvMatrix::Scale(20, -20);
}

qvMatrix qvPDFObject::GetMatrixToAnnotation() const {
  const qvMatrix to_page = GetPageMatrix();
  const qvMatrix to_file = to_page.Inverse().value_or(qvMatrix());
  if (!StaysUpright()) return to_file;
  const qvRectF place = GetAnnotatedRect();
  const qvPointF corner = to_file.Apply({place.left, place.top});
  // On a turned page an upright annotation is turned back around its upper left corner, so the
  // matrix depends on where the object stands now. If a matrix has no inverse, the plain way back
  // to the file is used.
  return qvUprightMatrix(to_page, corner).Inverse().value_or(to_file);
}

bool qvPDFObject::StaysUpright() const {
  const qvAnnotationSource* const source = GetAnnotationSource();
  // The flag is asked as it was read, as the object has no field for it.
  return GetAnnotationSubtype() == "Text" ||
         (source && (source->GetFlagsAsRead() & AnnotationFlag::NoRotate) != 0);
}

qvMatrix qvPDFObject::AsItMoves(const qvMatrix& turn) const {
  if (!flags_.annotation || !StaysUpright()) return turn;
  const qvRectF place = GetAnnotatedRect();
  // Only the upper left corner follows the turn, and the rest keeps its size and direction around
  // it. A plain object, or an annotation that turns with its page, gets the matrix as it is.
  const qvPointF corner = turn.Apply({place.left, place.top});
  return qvMatrix::Translation(corner.x - place.left, corner.y - place.top);
}

void qvPDFObject::DescribeAnnotation(qvAnnotationDescription& description) const {
  using namespace AnnotationFlag;
  qvAnnotationKeys& keys = description.keys;
  keys.Set("Subtype", qvVariant::Name(GetAnnotationSubtype()));
  keys.SetText("NM", GetName());
  keys.Set("BS", MakeBorder(GetBorder().width, GetBorder().style));
  // Full opacity is left out, as it is what a missing key means.
  if (GetAlpha() < 1) keys.Set("CA", qvVariant::Real(GetAlpha()));

  if (const auto layer = layer_.IsEmpty() ? nullptr : GetDocument()->FindLayerGroup(layer_)) {
    keys.Set("OC", qvVariant::Object(layer));
  }

  const qvTextStyle& text = GetTextStyle();
  // Other values, such as 0, have no counterpart in the file, and the key is left out.
  if (text.horizontal_alignment >= 1 && text.horizontal_alignment <= 3) {
    keys.Set("Q", qvVariant::Integer(text.horizontal_alignment - 1));
  }
  // Free text gets this key in any case, as its look depends on it. For other kinds it appears
  // once a font or a colour other than black is set.
  if (GetAnnotationSubtype() == "FreeText") {
    keys.Set("DA", qvVariant::ByteString(qvMakeDefaultAppearance(text.font, text.color)));
  } else if (!text.font.IsEmpty() || text.color != 0) {
    keys.Set("DA",
             qvVariant::ByteString(qvMakeDefaultAppearance(GetTextFont().GetKey(), text.color)));
  }

  const qvAnnotationSource* const source = GetAnnotationSource();
  // Starts from the flags as read, so that those the object doesn't know survive. Printing and
  // locking are taken from the object alone.
  std::int32_t flags = (source ? source->GetFlagsAsRead() : 0) & ~(Printed | ReadOnly);
  if (flags_.visible) flags |= Printed;
  if (!IsHidden()) flags &= ~(Hidden | NoView);
  // An object that came with Hidden keeps that flag; one that was hidden since gets NoView
  // instead.
  if (IsHidden() && !(flags & Hidden)) flags |= NoView;
  if (flags_.locked || (rect_.Width() == 0 && rect_.Height() == 0)) flags |= ReadOnly;
  keys.Set("F", qvVariant::Integer(flags));

  const std::vector<qvPoint>& quads = GetQuadPoints();
  // Points that don't make up whole quadrilaterals are left out.
  if (quads.size() % 4 != 0) return;
  std::vector<qvPointF> corners;
  for (const qvPoint& point : quads)
    corners.push_back({static_cast<float>(point.x), static_cast<float>(point.y)});
  keys.SetPoints("QuadPoints", corners, GetMatrixToAnnotation());
}

bool qvPDFObject::LeavesLook(const Attribute& attribute) {
  using Rows = qvPDFObjectRows;
  static constexpr std::u16string_view names[] = {
      Rows::Name.Name,       Rows::Locked.Name,  Rows::Hidden.Name,      Rows::Visible.Name,
      Rows::Annotation.Name, Rows::LayerID.Name, Rows::CanActivate.Name, Rows::HyperLink.Name};
  // Compared by name, because the ids of these rows differ between classes. Edges count too: a
  // moved object can take its picture along.
  return IsEdge(attribute) || std::ranges::find(names, attribute.Name) != std::end(names);
}

qvAnnotationDescription qvPDFObject::Describe() const {
  qvAnnotationDescription description;
  // In the annotation's own coordinates, so that places as read and as they are now can be
  // compared directly.
  description.place = GetMatrixToAnnotation().BoundsOf(GetAnnotatedRect());
  DescribeAnnotation(description);
  return description;
}

qvPDFObject::AnnotationChange qvPDFObject::FindAnnotationChange() const {
  // The object has to have a source by now; WriteToPDFAnnotation makes one where it is missing,
  // and DrawForms turns back without it.
  qvAnnotationSource& source = *GetAnnotationSource();
  AnnotationChange change;
  change.now = Describe();
  if (source.IsNew()) {
    // For a new annotation the rest of the former state is empty, so whatever the object describes
    // gets written, except a solid border of width 1. The look stays Own.
    change.before.keys.Set("BS", MakeBorder(1, BorderStyle::Solid));  // goes without saying
    return change;
  }
  if (!source.described_as_read) {
    // The original is read into a second object of the same type and described from there. Both
    // sides then carry the same rounding, and what reading loses doesn't pass for a change. The
    // result is kept for later calls.
    const qvRef<qvPDFObject> as_read = MakeUnread();
    // The page comes first, because reading turns coordinates with the matrix of that page.
    as_read->SetPage(GetPage());
    as_read->ReadFromPDFAnnotation(source.AsRead());
    source.described_as_read = as_read->Describe();
  }
  change.before = *source.described_as_read;
  change.move = MoveBetween(change.before.place, change.now.place);
  // After a move or stretch the quadrilaterals would otherwise be moved twice, by their new points
  // and by the move.
  if (!change.move.IsIdentity()) LeaveQuadsToTheMove(change.before.keys, change.now.keys);

  using enum AnnotationChange::Look;
  const bool is_resized = !IsNear(change.before.place.Width(), change.now.place.Width()) ||
                          !IsNear(change.before.place.Height(), change.now.place.Height());
  // No annotation comes with these.
  const bool is_restyled = clip_ || pen_.GetLineCap() != LineCap::Butt ||
                           pen_.GetLineJoin() != LineJoin::Miter || pen_.GetMiterLimit() != 0;
  const bool keeps_look = !is_restyled && change.KeepsLook() &&
                          (!is_resized || StretchesAppearance() || source.stretches_look);
  // If the keys can't tell how the object looks, Own stays.
  if (!KeysTellLook()) return change;
  // A kind for which there is no standard drawing keeps the picture that it came with, even where
  // that is out of date.
  change.look = keeps_look || !qvHasStandardAppearance(GetAnnotationSubtype()) ? AsRead : FromKeys;
  return change;
}

qvRef<qvPDFObject> qvPDFObject::MakeUnread() const {
  const qvRef<qvObject> alike = qvCreateByType(GetType(), GetDocument());
  return qvRef<qvPDFObject>(static_cast<qvPDFObject*>(alike.get()));
}

// The keys of the annotation as a save would write them, but for the picture.
void qvPDFObject::ApplyChange(const AnnotationChange& change, qvAnnotationKeys& keys) const {
  change.ApplyTo(keys);
  // The old picture stays, and its rectangle has already been moved along with the other keys.
  if (change.look == AnnotationChange::Look::AsRead) return;
  keys.SetRect(GetMatrixToAnnotation().BoundsOf(GetAppearanceRect()));
  // Those of the keys follow a change of size, the object's own don't.
  if (const std::vector<qvPointF> quads = keys.GetPoints("QuadPoints"); !quads.empty()) {
    qvPathBuilder corners;
    corners.MoveTo(quads.front());
    for (const qvPointF& corner : quads)
      corners.LineTo(corner);
    keys.SetRect(keys.GetRect().United(corners.Finish()->Bounds()));
  }
  // Lines may reach beyond the points they follow, so the rectangle grows by that much. An object
  // that draws itself needs no such allowance.
  const float reach = change.look == AnnotationChange::Look::Own
                          ? 0
                          : qvStandardReach(keys, LookOf(pen_, keys, *GetAnnotationSource()));
  keys.SetRect(keys.GetRect().Inflated(reach, reach));
  if (std::vector<float> free = change.now.keys.GetNumbers("RD"); !free.empty()) {
    // The distances to the inner box grow with the outer rectangle, so the box stays where it is:
    // with a reach of 2, a distance of 5 becomes 7.
    for (float& side : free)
      side += reach;
    keys.SetNumbers("RD", free);
  }
  // An opacity found only in the old picture is the same before and now, so Follow doesn't write
  // it. With that picture gone, it would be lost.
  if (keys.Get("CA").IsEmpty() && GetAlpha() < 1) keys.Set("CA", qvVariant::Real(GetAlpha()));
  // The new picture won't tell how the text stands.
  if (change.look == AnnotationChange::Look::FromKeys && keys.Get("Subtype").IsName("FreeText")) {
    const int turn = qvFindTurnOfText(GetAnnotationSource()->AsRead());
    if (turn != 0) keys.Set("Rotate", qvVariant::Integer(turn));
  }
  // Cleared so that the outdated picture is not shown; WriteAnnotation puts a new one in its place
  // where the kind has one.
  keys.Set("AP", {});
  keys.Set("AS", {});
}

// ---- Drawing ----

bool qvPDFObject::DrawForms(qvDC& dc) {
  const qvAnnotationSource* const source = GetAnnotationSource();
  // Returning false asks the caller to draw the object itself; true means that the annotation has
  // been dealt with, even if nothing was to be seen.
  if (!source || source->IsNew() || !GetDocument()) return false;
  if (IsModified() && !KeysTellLook()) return false;
  flags_.border_drawn = true;
  qvPDFAnnot& annotation = source->AsRead();
  // True although nothing is drawn, or the caller would put its own mark on the paper.
  if (dc.ShowsPaper() && IsHidden() && (annotation.F & AnnotationFlag::Hidden)) return true;

  qvAnnotationKeys keys(annotation);
  // The changes go into a copy of the keys, so the screen shows what a save would write while the
  // annotation stays as it was. When the picture is out of date the copy loses it, and the
  // standard look is drawn below.
  if (IsModified()) ApplyChange(FindAnnotationChange(), keys);
  const qvMatrix to_page = WithoutZoom(keys, qvAnnotationMatrix(keys, GetPageMatrix()), dc);
  const qvAppearanceForms forms(annotation, PDFAppearance::Normal);
  const bool has_forms =
      keys.GetAll().Find("AP") && forms.Find([](std::string_view) { return true; });
  qvDC::Group blending{.box = to_page.BoundsOf(keys.GetRect())};
  blending.transparency.blend_mode = ReadBlendMode(keys);
  const bool blends = blending.transparency.blend_mode != BlendMode::Normal;
  // The whole annotation is drawn as one group, so that it blends with the page once and not part
  // by part.
  if (blends) dc.BeginGroup(blending);
  if (!has_forms) {
    qvDrawStandardAppearance(dc, *GetDocument(), keys, to_page, LookOf(pen_, keys, *source));
  } else {
    const std::optional<PDFAppearance> kind = GetMouseAppearance();
    qvRef<qvPDFResource> form =
        kind ? ChooseForm(qvAppearanceForms(annotation, *kind), keys.Get("AS").Bytes()) : nullptr;
    // Without a form for the state of the mouse, the normal one is shown.
    if (!form) form = ChooseForm(forms, keys.Get("AS").Bytes());
    if (form) qvDrawAppearance(*this, *form, keys.GetRect(), to_page, dc);
  }
  if (blends) dc.EndGroup();
  return true;
}

qvRectF qvPDFObject::GetAppearanceRect() const {
  qvPathBuilder quads;
  qvAddQuads(quads, GetQuadPoints());
  // The quadrilaterals can lie outside of the annotated rectangle, and the new picture has to hold
  // both.
  return GetAnnotatedRect().United(quads.Finish()->Bounds());
}

void qvPDFObject::DrawAppearance(qvDC& dc) {
  Draw(dc);
  DrawBorder(dc);
}

// ---- Writing ----

qvRef<qvPDFAnnot> qvPDFObject::WriteToPDFAnnotation() {
  // Gives null where nothing can be written: without a document, for an object whose class names
  // no kind of annotation, or when writing fails.
  if (!GetDocument()) return nullptr;
  if (!GetAnnotationSource()) {
    if (GetAnnotationSubtype().empty()) return nullptr;
    SetAnnotationSource(qvAnnotationSource::MakeNew(GetAnnotationSubtype()));
  }
  qvAnnotationSource& source = *GetAnnotationSource();
  const qvRef<qvPDFAnnot> annotation = source.Get();
  // Each save starts from the annotation as it was read. The move is measured from there, so
  // without this a second save would shift an annotation again that had already been shifted.
  source.Restore();
  if (!IsModified() && !source.IsNew()) return annotation;
  GetActionReference(qvObjectEvent::MouseUp, false);  // so that what is put back holds the same
  bool is_written = false;
  // Made through the source, so that the next Restore can take the changes back.
  source.Change(*annotation, [&] { is_written = WriteAnnotation(*annotation); });
  return is_written ? annotation : nullptr;
}

bool qvPDFObject::WriteAnnotation(qvPDFAnnot& annotation) {
  const AnnotationChange change = FindAnnotationChange();
  qvAnnotationKeys keys(annotation);
  ApplyChange(change, keys);
  // The keys go in before the picture is drawn; put in later, their empty appearance would remove
  // the new one.
  keys.PutInto(annotation);
  WriteActions(annotation);
  WriteBelongings(change, annotation);

  const qvMatrix to_page = qvAnnotationMatrix(keys, GetPageMatrix());
  const qvRectF area = to_page.BoundsOf(keys.GetRect());
  if (change.look == AnnotationChange::Look::Own)
    return qvWriteAppearance(*this, annotation, area, [this](qvDC& dc) { DrawAppearance(dc); });
  // A picture that still holds stays as it is, and a link is written without one.
  if (change.look != AnnotationChange::Look::FromKeys || annotation.Subtype == "Link") return true;
  // A text note gets its icon in an area of its own, derived from the annotation's rectangle.
  const qvRectF covered = annotation.Subtype == "Text" ? qvStandardNoteIcon(area) : area;
  return qvWriteAppearance(*this, annotation, covered, [&](qvDC& dc) {
    dc.SetClipPath(GetDrawnClip());
    qvDrawStandardAppearance(dc, *GetDocument(), keys, to_page,
                             LookOf(pen_, keys, *GetAnnotationSource()));
  });
}

// Replies move with it; its window follows what the object says of that.
void qvPDFObject::WriteBelongings(const AnnotationChange& change, qvPDFAnnot& annotation) {
  qvAnnotationSource& source = *GetAnnotationSource();
  const auto edit = [&](qvPDFAnnot& other, const auto& change_keys) {
    source.Change(other, [&] {
      qvAnnotationKeys keys(other);
      change_keys(keys);
      keys.PutInto(other);
    });
  };
  const qvRectF& before = change.before.place;
  const qvRectF& now = change.now.place;
  // Replies are shifted, not stretched. The left and, with y upwards, the upper edge set the
  // distance.
  const qvMatrix shift = qvMatrix::Translation(now.left - before.left, now.bottom - before.bottom);
  for (const qvRef<qvPDFAnnot>& reply : source.replies) {
    if (!change.move.IsIdentity()) edit(*reply, [&](auto& keys) { keys.Transform(shift); });
  }

  const qvAnnotationKeys& window = change.now.popup;
  if (change.before.popup.Differences(window).empty()) return;
  if (qvPDFAnnot* const popup = annotation.Popup.Get()) {
    // Only the entries that changed are written, so the others in an existing popup stay.
    return edit(*popup, [&](auto& keys) { keys.Follow(change.before.popup, window); });
  }
  // An annotation that came without a window gets one once it is open. A new annotation gets it
  // even when closed.
  if (!source.IsNew() && !window.Get("Open").ToBoolean()) return;
  const auto popup = qvMakeRef<qvPDFAnnotEx>();
  window.PutInto(*popup);
  qvSetPopup(annotation, popup);
}
