/*
 * Takes the fields of unwritten pages out of the form and lists the objects that a save must skip.
 * The annotations of the written pages are gathered first, because pruning the field tree and
 * going through all pages both ask for them. The lists and the XFA value that were replaced are
 * kept and put back by the destructor.
 */
#include "pdf/document/saving/left_out.h"

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/page.h"

qvPDFLeftOut::qvPDFLeftOut(qvPDFDocument& document, std::span<qvPDFPage* const> written)
    : form_(document.GetCatalog().AcroForm.Get()) {
  const bool has_structure = !document.GetCatalog().StructTreeRoot.IsEmpty();
  if (!form_ && !has_structure) return;
  for (qvPDFPage* const page : written) {
    for (std::size_t i = 0; i < page->GetAnnotCount(); ++i)
      shown_.insert(page->GetAnnot(i));
  }
  if (form_) {
    Prune(form_->Fields, 0);
    Prune(form_->CO, 0);
    // It holds all values once more.
    if (!objects_.empty()) xfa_ = std::exchange(form_->XFA, {});
  }
  for (std::size_t index = 0; has_structure && index < document.GetPageCount(); ++index) {
    qvPDFPage* const page = document.GetPagePtr(index);
    for (std::size_t i = 0; page && i < page->GetAnnotCount(); ++i) {
      qvPDFAnnot* const annotation = page->GetAnnot(i);
      // A widget that pruning has listed already can come in a second time here.
      if (annotation && !shown_.contains(annotation)) objects_.emplace_back(annotation);
    }
  }
}

qvPDFLeftOut::~qvPDFLeftOut() {
  for (auto& [list, values] : whole_lists_)
    list->SetValues(std::move(values));
  if (!xfa_.IsEmpty()) form_->XFA = std::move(xfa_);
}

void qvPDFLeftOut::Prune(Fields& fields, int level) {
  CVariantArray kept;
  for (std::size_t i = 0; i < fields.GetCount(); ++i) {
    qvPDFAcroFormField* const field = fields.Get(i);
    if (!field || Stays(*field, level)) kept.Add(fields.GetValues()[i]);
  }
  if (kept.GetCount() == fields.GetCount()) return;
  whole_lists_.emplace_back(&fields, fields.GetValues());
  fields.SetValues(std::move(kept));
}

// A field that never had a widget belongs to the document, not to a page.
bool qvPDFLeftOut::Stays(qvPDFAcroFormField& field, int level) {
  constexpr int most_levels = 256;
  // The entry is made before the kids are visited, so a field that is its own descendant ends the
  // recursion.
  if (const auto [known, is_new] = stays_.emplace(&field, false); !is_new) return known->second;
  bool stays = field.Kids.IsEmpty() && field.Subtype != "Widget";
  if (level < most_levels) Prune(field.Kids, level + 1);
  // The kids are pruned by now, so a parent stays when one of them does.
  stays |= shown_.contains(&field) || !field.Kids.IsEmpty();
  if (!stays) objects_.emplace_back(&field);
  return stays_[&field] = stays;
}
