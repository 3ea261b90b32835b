/*
 * Looks up the forms behind one kind of an annotation's appearance and leaves each unread until
 * Load is asked for it. The constructor settles value_ and has_states_ once, and the searches in
 * the header then walk what value_ points to. Without a source, references stay as they are and
 * lead to no form.
 */
#include "pdf/document/annotations/appearance_forms.h"

#include <algorithm>

#include "pdf/syntax/reading/source.h"

namespace {

// More than 64 entries count as many, in the dictionary or in one directly inside it: a lone N
// with 65 states does. The inner call passes false, so the look ends one level down.
bool HoldsManyForms(const qvVariant& value, bool with_parts = true) {
  constexpr std::size_t many = 64;
  const qvDictionary* const keys = value.GetDictionary();
  return keys && (keys->GetCount() > many ||
                  (with_parts && std::any_of(keys->begin(), keys->end(), [](const auto& entry) {
                     return HoldsManyForms(entry.value, false);
                   })));
}

// What is large is kept, so that the next annotation doesn't read it again.
const qvVariant& ResolveForms(const qvVariant& value, qvPDFSource* source, qvVariant& room) {
  if (!source) return value;
  const qvVariant& found = source->Resolve(value, room);
  if (&found == &room && HoldsManyForms(found)) source->LoadObject(value.GetNumber());
  return found;
}

}  // namespace

std::string_view qvAppearanceForms::KeyOf(PDFAppearance kind) {
  switch (kind) {
    case PDFAppearance::Normal:
      return "N";
    case PDFAppearance::Rollover:
      return "R";
    case PDFAppearance::Down:
      return "D";
  }
  return {};
}

bool qvAppearanceForms::HasStates(const qvVariant& value, qvPDFSource* source) {
  if (value.GetDictionary()) return true;
  if (!value.IsReference() || !source) return false;
  // An object that is loaded already is asked itself, as it may differ from the file by now.
  if (auto* known = dynamic_cast<qvPDFCoreObject*>(source->GetObject(value.GetNumber())))
    return !known->IsStream();
  qvPDFContent content;
  return source->ReadContent(value.GetNumber(), content) && !content.body;
}

qvAppearanceForms::qvAppearanceForms(const qvPDFAnnot& annotation, PDFAppearance kind)
    : source_(annotation.GetSource()) {
  static const qvVariant missing{};
  const qvDictionary* const kinds = ResolveForms(annotation.AP, source_, room_).GetDictionary();
  // This can point into room_, so the states are resolved into a second room.
  value_ = kinds ? &(*kinds)[KeyOf(kind)] : &missing;
  has_states_ = HasStates(*value_, source_);
  if (has_states_) value_ = &ResolveForms(*value_, source_, room_of_states_);
}

qvRef<qvPDFResource> qvAppearanceForms::Load(const qvVariant& form) const {
  if (qvPDFObjBase* const object = form.GetObject())
    return qvRef<qvPDFResource>(dynamic_cast<qvPDFResource*>(object));
  if (!form.IsReference() || !source_) return {};
  // Pictures and forms are one class.
  qvRef<qvPDFResource> loaded = source_->Load<qvPDFResource>(form.GetNumber(), "Image");
  return loaded && loaded->IsStream() ? loaded : nullptr;
}
