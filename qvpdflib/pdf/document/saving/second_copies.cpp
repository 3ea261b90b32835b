/*
 * Takes out of a save what would repeat content that has left the pages. Both entry points change
 * the objects that this save writes, which may be alternates already, and register how each change
 * is undone. What goes depends on whether a page of the document's own file is missing and whether
 * there are resources no longer named. The signature pictures are judged first and by themselves,
 * from the form as it is now and as its file had it.
 */
#include "pdf/document/saving/second_copies.h"

#include <algorithm>
#include <unordered_set>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/document/saving/lost_places.h"
#include "pdf/document/tree.h"
#include "pdf/syntax/reading/source.h"

namespace {

// The object that this save writes. It may be an alternate already.
template <class Object>
Object& WrittenFor(Object& object) {
  return static_cast<Object&>(object.GetAlternate());
}

// Removes a key until the alternates put it back. An empty value registers nothing, so a second
// call can't replace the remembered value with an empty one. The closure holds a reference, which
// keeps the object alive until then.
void LeaveOut(qvPDFCoreObject& object, const char* key, qvPDFAlternates& alternates) {
  const qvRef<qvPDFCoreObject> written(&object.GetAlternate());
  const qvVariant value = written->Get(key);
  if (value.IsEmpty()) return;
  written->Remove(key);
  alternates.PutBackLater([written, key, value] { written->Set(key, value); });
}

// One of those that stood in the document's own file. What was deleted may have come back, and what
// came from other documents isn't repeated here.
bool LacksPage(qvPDFDocument& document, std::span<const std::size_t> pages) {
  qvPDFSource* const source = document.GetCatalog().GetSource();
  if (!source || qvPDFLostPlaces(document, pages).IsEmpty()) return false;
  qvPDFPageList& list = document.GetPageList();
  std::unordered_set<std::size_t> written(pages.begin(), pages.end());
  // A page that the list can't find must count as missing, even if the given indices contain such
  // an entry. With three pages in the file and 0 and 2 given, index 1 isn't among them and the
  // answer is true.
  written.erase(list.none);
  return std::ranges::any_of(list.ListAsInFile(*source), [&](std::uint32_t number) {
    return !written.contains(list.Find(source, number));
  });
}

// ---- Signatures ----

// In the fields as their file has them.
bool HadSignature(const qvPDFAcroFormDictionary& form, const qvPDFCatalog& catalog) {
  // Walks the raw objects of the source, since the form in memory may have lost the signature. The
  // stack holds lists still to be looked through, and each numbered field is let in once, so that
  // Kids leading in a ring end. What isn't a dictionary or a list counts as empty, which ends that
  // branch.
  qvPDFSource* const source = form.GetSource();
  if (!source || !catalog.GetSource()) return false;
  const auto find = [&](const qvVariant& object, const char* key) {
    const qvVariant found = source->Resolve(object);
    return found.GetDictionary() ? (*found.GetDictionary())[key] : qvVariant();
  };
  std::vector<qvVariant> open{
      find(find(qvVariant::Reference(catalog.GetSourceNumber()), "AcroForm"), "Fields")};
  std::unordered_set<std::uint32_t> known;
  while (!open.empty()) {
    const qvVariant fields = source->Resolve(open.back());
    open.pop_back();
    for (const qvVariant& field : fields.GetArray() ? *fields.GetArray() : CVariantArray()) {
      if (!field.IsReference() || !known.insert(field.GetNumber()).second) continue;
      if (find(field, "FT").IsName("Sig") && !find(field, "V").IsEmpty()) return true;
      open.push_back(find(field, "Kids"));
    }
  }
  return false;
}

// A form that nobody has read has lost nothing, and goes back as it is.
bool IsRead(const qvPDFLinkBase& link) {
  const qvVariant& value = link.GetValue();
  return value.GetObject() || (value.IsReference() && link.GetSource() &&
                               link.GetSource()->GetObject(value.GetNumber()));
}

bool HasSignature(const qvPDFAcroFormDictionary& form) {
  bool has_one = false;
  qvForEachField(form.Fields, [&](const qvPDFAcroFormField& field) {
    has_one = has_one || (field.GetFieldType() == "Sig" && !field.V.IsEmpty());
  });
  return has_one;
}

// Some programs list it there, too. Other pictures may be those of buttons.
void LeaveOutSignatureLooks(qvPDFDocument& document, std::span<const std::size_t> pages) {
  const auto& link = document.GetCatalog().AcroForm;
  // IsRead is asked first so that Get doesn't load a form for nothing.
  qvPDFAcroFormDictionary* const form = IsRead(link) ? link.Get() : nullptr;
  if (!form) return;
  const qvRef<qvPDFAcroFormDictionary> written(&WrittenFor(*form));
  const qvResourceMap::Links links = written->DR.GetLinks();
  const auto is_picture = [](const auto& one) { return one.first.type == ResourceType::XObject; };
  // Work is needed when there are pictures, no signed field is left, and the file once had one.
  // The walk through the file comes last, as the costliest.
  if (std::ranges::none_of(links, is_picture) || HasSignature(*form) ||
      !HadSignature(*form, document.GetCatalog())) {
    return;
  }
  qvResourceList listed;
  for (const auto& one : links) {
    if (is_picture(one) && one.second.Get()) listed.emplace_back(one.second.Get());
  }
  const qvResourceList uncalled = qvFindUncalled(document, pages, listed);
  // The copy of the whole map has to be taken before the first removal.
  document.GetSaveSettings().alternates.PutBackLater(
      [written, all = written->DR] { written->DR = all; });
  // The links are a copy of their own, so removing from DR doesn't disturb the loop.
  for (const auto& [key, link] : links) {
    if (std::ranges::find(uncalled, link.Get(), &qvRef<qvPDFResource>::get) != uncalled.end())
      written->DR.RemoveResource(key.name, key.type);
  }
}

}  // namespace

void qvLeaveOutFormDescription(qvPDFDocument& document) {
  qvPDFAlternates& alternates = document.GetSaveSettings().alternates;
  qvPDFAcroFormDictionary* const form = document.GetCatalog().AcroForm.Get();
  // Looks at the written form, so a second call in the same save finds nothing left to do.
  if (!form || WrittenFor(*form).XFA.IsEmpty()) return;
  const qvRef<qvPDFAcroFormDictionary> written(&WrittenFor(*form));
  alternates.PutBackLater([written, description = written->XFA] { written->XFA = description; });
  written->XFA = {};
  LeaveOut(document.GetCatalog(), "NeedsRendering", alternates);
}

void qvLeaveOutSecondCopies(qvPDFDocument& document, std::span<const std::size_t> pages,
                            const qvResourceList& uncalled) {
  LeaveOutSignatureLooks(document, pages);
  const bool lacks_page = LacksPage(document, pages);
  if (lacks_page) qvLeaveOutFormDescription(document);
  // Captured web content goes for a missing page as well as for resources out of use, while the
  // form's XML goes for a missing page alone.
  if (!lacks_page && uncalled.empty()) return;
  qvPDFAlternates& alternates = document.GetSaveSettings().alternates;
  LeaveOut(document.GetCatalog(), "SpiderInfo", alternates);
  if (qvPDFNamesDict* const names = document.GetCatalog().Names.Get()) {
    LeaveOut(*names, "IDS", alternates);
    LeaveOut(*names, "URLS", alternates);
  }
}
