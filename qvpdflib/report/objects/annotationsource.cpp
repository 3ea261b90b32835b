/*
 * Lets an annotation be changed and put back, and copied as it was read. Change compares the keys
 * before and after a change and keeps the old values in replaced_; Restore plays these back. Clone
 * copies the annotation and its popup window without their links to others, then ties the two
 * copies to each other.
 */
#include "report/objects/annotationsource.h"

#include <ranges>

#include "pdf/document/annotex.h"
#include "pdf/syntax/classtable.h"

namespace {

// What says where the annotation stands among others.
constexpr std::string_view ties[] = {"P", "Parent", "Popup", "IRT", "RT", "NM", "StructParent"};

qvRef<qvPDFAnnot> CopyWithoutTies(qvPDFAnnot& annotation, const qvPDFClassTable& classes) {
  const qvRef<qvPDFCoreObject> alike = classes.Create(annotation.GetTypeName());
  qvRef<qvPDFAnnot> copy(dynamic_cast<qvPDFAnnot*>(alike.get()));
  // The class table may give nothing, or an object that is no annotation; a general one then takes
  // the keys.
  if (!copy) copy = qvMakeRef<qvPDFAnnotEx>();
  qvAnnotationKeys keys(annotation);
  for (const std::string_view key : ties)
    keys.Set(key, {});
  keys.PutInto(*copy);
  return copy;
}

void PutBack(const qvDictionary& values, qvPDFAnnot& annotation) {
  qvAnnotationKeys keys(annotation);
  for (const auto& [key, value] : values)
    keys.Set(key, value);
  keys.PutInto(annotation);
}

}  // namespace

std::shared_ptr<qvAnnotationSource> qvAnnotationSource::MakeNew(std::string_view subtype) {
  auto source = std::make_shared<qvAnnotationSource>(qvMakeRef<qvPDFAnnotEx>(subtype));
  source->is_new_ = true;
  return source;
}

std::shared_ptr<qvAnnotationSource> qvAnnotationSource::Clone(
    const qvPDFClassTable& classes) const {
  // One from MakeNew was never read from a file, so there is nothing to copy.
  if (is_new_) return nullptr;
  const auto clone = std::make_shared<qvAnnotationSource>(CopyWithoutTies(AsRead(), classes));
  qvPDFAnnot* const window = AsRead().Popup.Get();
  if (!window) return clone;
  const qvRef<qvPDFAnnot> popup = CopyWithoutTies(*window, classes);
  for (const Replaced& replaced : replaced_) {
    if (replaced.annotation == window) PutBack(replaced.values, *popup);
  }
  // Both copies lost Parent and Popup with their other ties, so the links are set anew.
  if (auto* const child = dynamic_cast<qvPDFAnnotEx*>(popup.get())) {
    child->Parent.Set(clone->annotation_.get());
  }
  clone->annotation_->Popup.Set(popup);
  return clone;
}

void qvAnnotationSource::Change(qvPDFAnnot& annotation, const std::function<void()>& change) {
  const qvAnnotationKeys before(annotation);
  // Set aside once, before the first change to the annotation itself; the type name is carried
  // over separately from the keys.
  if (&annotation == annotation_.get() && !as_read_) {
    as_read_ = qvMakeRef<qvPDFAnnotEx>();
    before.PutInto(*as_read_);
    as_read_->SetTypeName(annotation.GetTypeName());
  }
  change();
  const qvAnnotationKeys now(annotation);
  Replaced& replaced = replaced_.emplace_back(Replaced{qvRef<qvPDFAnnot>(&annotation), {}});
  for (const auto& [key, value] : before.GetAll()) {
    if (!(value == now.GetAll()[key])) replaced.values.Append(key, value);
  }
  for (const auto& [key, value] : now.GetAll()) {
    // An empty value stands for a key that wasn't there. If a change adds C, an empty C is kept,
    // and putting it back removes the key.
    if (!before.GetAll().Find(key)) replaced.values.Append(key, {});
  }
}

void qvAnnotationSource::Restore() {
  // Newest first: after A to B and B to C, this puts back B and then A. The other way round would
  // end at B.
  for (const Replaced& replaced : replaced_ | std::views::reverse)
    PutBack(replaced.values, *replaced.annotation);
  replaced_.clear();
  as_read_ = nullptr;
}
