/*
 * Draws one page on others by way of a form XObject. The first merge packs the page's content,
 * shown box, resources and group into the form; a target then gets a short piece of content that
 * places and calls it. GetPlace works out the matrix for each target. MergePage has to move the
 * annotations before it records the first placement and sets is_used_, because MergeAnnotations
 * reads both to tell a first merge from a later one.
 */
#include "pdf/document/pages/page_overlay.h"

#include <algorithm>

#include "pdf/document/annotations/annot_move.h"
#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/syntax/objects/class_table.h"
#include "platform/text.h"
#include "platform/units.h"

namespace {

// The name by which the page calls the resource.
std::string NameOn(qvPDFPage& page, const qvRef<qvPDFResource>& resource) {
  // A resource that the page already lists under this type keeps its name, so one form merged
  // twice on a page takes a single entry.
  qvResourceMap& names = page.GetResourceMap();
  const ResourceType type = resource->GetResourceType();
  for (const auto& [key, link] : names.GetLinks()) {
    if (key.type == type && link.GetValue().GetObject() == resource.get()) return key.name;
  }
  std::string name = names.MakeName(type);
  names.SetAt(name, resource);
  return name;
}

}  // namespace

// The corners that are seen meet, and the page keeps the size that it has on paper.
qvMatrix qvPDFPageOverlay::GetPlace(const qvPDFPage& page, const qvPDFPage& target,
                                    std::uint32_t options) {
  const qvPageFormat below = target.GetFormatInFile();
  qvPageFormat own = page.GetFormatInFile();
  // With the target's rotation, the page turns along with it. Under MergeTurned it keeps its own,
  // and so stands upright as shown.
  if (!(options & MergeTurned)) own.Rotation = below.Rotation;
  const double scale = page.GetUserUnit() / target.GetUserUnit();
  // Shown space counts down from the top, so 0 lets the upper edges meet. Otherwise the height
  // left over is the shift: a target 800 high and a page 300 high at scale 2 leave 200.
  const double free_above =
      options & MergeAtTop ? 0 : below.GetShownSize().y - own.GetShownSize().y * scale;
  qvMatrix place = own.GetMatrixToShown()
                       .Then({scale, 0, 0, scale, 0, free_above})
                       .Then(below.GetMatrixToShown().Inverse().value_or(qvMatrix()));
  // Page formats count in twips, content in points. The factors a to d are ratios and stay as they
  // are.
  place.e /= qvTwipsPerPoint;
  place.f /= qvTwipsPerPoint;
  return place;
}

void qvPDFPageOverlay::MakeForm() {
  Bytes content = page_->GetContent();
  // form_ stays null then, and MergePage brings over the annotations alone.
  if (content.size() < 2 || !page_->GetDocument()) return;
  const auto [left, bottom, right, top] = page_->GetFormatInFile().GetShownBox();
  CVariantArray box;
  for (const std::int32_t corner : {left, bottom, right, top})
    box.Add(qvVariant::Double(corner / qvTwipsPerPoint));

  qvDictionary resources;
  for (const auto& [key, link] : page_->GetResourceMap().GetLinks()) {
    const std::string_view category = qvResourceCategoryName(key.type);
    if (!resources.Find(category)) resources.Append(category, qvVariant::Dictionary({}));
    resources.Find(category)->GetDictionary()->Append(std::string_view(key.name), link.GetValue());
  }
  qvDictionary keys{{"Type", qvVariant::Name("XObject")},
                    {"Subtype", qvVariant::Name("Form")},
                    {"BBox", qvVariant::Array(std::move(box))},
                    {"Resources", qvVariant::Dictionary(std::move(resources))}};
  if (!page_->Get("Group").IsEmpty()) keys.Append("Group", page_->Get("Group"));

  const qvRef<qvPDFCoreObject> object =
      page_->GetDocument()->GetClassTable().Create("Image");  // pictures and forms are one class
  form_ = qvRef<qvPDFResource>(dynamic_cast<qvPDFResource*>(object.get()));
  if (!form_ || !form_->ReadValue(qvVariant::Dictionary(std::move(keys)), page_->GetSource()))
    return form_.reset();
  form_->GetBody().SetData(std::move(content));
}

void qvPDFPageOverlay::MergeAnnotations(qvPDFPage& target, const qvMatrix& place) {
  // Later merges copy annotations that the first one has already moved, so that move is undone
  // first: after a first shift by 10, a copy meant for 30 moves by 20.
  qvAnnotMove move(moved_by_.Inverse().value_or(qvMatrix()).Then(place));
  for (std::size_t i = 0; i < page_->GetAnnotCount(); ++i) {
    qvRef<qvPDFAnnot> annotation(page_->GetAnnot(i));
    if (!annotation) continue;
    if (is_used_) {
      if (dynamic_cast<qvPDFAcroFormField*>(annotation.get())) continue;
      const qvRef<qvPDFCoreObject> copy =
          page_->GetDocument()->GetClassTable().Create(annotation->GetTypeName());
      if (!copy || !copy->CopyFrom(*annotation)) continue;
      annotation = qvRef<qvPDFAnnot>(dynamic_cast<qvPDFAnnot*>(copy.get()));
    }
    annotation->Remove("P");  // the page that it was on
    move.Move(*annotation);
    target.AddAnnot(std::move(annotation));
  }
}

qvRef<qvPDFResource> qvPDFPageOverlay::MergePage(qvPDFPage& target, std::uint32_t options,
                                                 const qvRef<qvPDFOptionalContentGroup>& layer) {
  const qvMatrix place = GetPlace(*page_, target, options);
  MergeAnnotations(target, place);
  if (!std::exchange(is_used_, true)) {
    moved_by_ = place;
    MakeForm();
  }
  if (!form_) return {};

  // A shift by 10 and 20 gives "q 1 0 0 1 10 20 cm /name Do Q". The q and Q keep the matrix from
  // what follows.
  std::string text = "\nq";
  if (!place.IsIdentity()) {
    for (const double number : {place.a, place.b, place.c, place.d, place.e, place.f}) {
      text += ' ';
      WriteNumber(text, number);
    }
    text += " cm";
  }
  text += " /" + NameOn(target, form_) + " Do Q\n";
  if (layer) text = "\n/OC /" + NameOn(target, layer) + " BDC" + text + "EMC\n";
  // The old content goes between q and Q, since a matrix or clip that it leaves behind would also
  // apply to the form.
  if (options & MergeOver)
    target.AddContent(ToBytes("q\n"), ToBytes("\nQ" + text));
  else
    target.AddContent(ToBytes(text), {});
  return form_;
}

void qvWrapContentInLayer(qvPDFPage& page, const qvRef<qvPDFOptionalContentGroup>& layer) {
  page.AddContent(ToBytes("/OC /" + NameOn(page, layer) + " BDC\n"), ToBytes("\nEMC"));
}
