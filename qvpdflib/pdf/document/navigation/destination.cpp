/*
 * Reads and edits the array that says where a link leads: the page in slot 0, the kind in slot 1,
 * the parameters from slot 2 on. The methods work on copies: GetValues hands one out, and an edit
 * counts only once SetValues has put it back. A page that the program sets is kept apart in a weak
 * pointer and goes before slot 0; it enters the array only while WriteContent runs. The functions
 * at the end find destinations by name, in the name tree first and then in the older dictionary of
 * the catalog.
 */
#include "pdf/document/navigation/destination.h"

#include <algorithm>
#include <cmath>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/page.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/document/tree.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/stream_wrapper.h"
#include "platform/page_work.h"
#include "platform/units.h"

namespace {
constexpr std::size_t first_parameter = 2;  // before it stand the page and the kind
}  // namespace

// ---- The array -------------------------------------------------------------------------

// Named destinations may have it in a dictionary.
CVariantArray qvPDFDestination::GetValues() const {
  // Both the array and its D entry may be references. What is found may lie in room, so the array
  // is copied out before room goes. Content of another kind gives an empty array, which callers
  // have to expect.
  const qvVariant& value = GetContent().GetDictionary() ? Get("D") : GetContent();
  qvVariant room;
  const qvVariant& found = GetSource() ? GetSource()->Resolve(value, room) : value;
  return found.GetArray() ? *found.GetArray() : CVariantArray();
}

// Keeps the form that GetValues reads: under D in a dictionary, else as the whole content. A
// reference that stood there gives way to the array itself.
void qvPDFDestination::SetValues(CVariantArray values) {
  if (GetContent().GetDictionary())
    qvPDFCoreObject::Set("D", qvVariant::Array(std::move(values)));
  else
    SetBareValue(qvVariant::Array(std::move(values)));
}

void qvPDFDestination::Set(qvPDFPage* page, std::string_view kind, Parameters parameters) {
  // The page slot stays empty, since SetPage keeps the page outside the array. A missing parameter
  // becomes null, so "XYZ" with 10, none and 0 gives [null /XYZ 10 null 0].
  CVariantArray values{qvVariant(), qvVariant::Name(kind)};
  for (const std::optional<double>& parameter : parameters)
    values.Add(parameter ? qvVariant::Double(*parameter) : qvVariant());
  SetValues(std::move(values));
  SetPage(page);
}

// ---- The page --------------------------------------------------------------------------

qvPDFPage* qvPDFDestination::GetPage() const {
  // A page that was set and has gone since gives null; slot 0 isn't asked in its place.
  if (has_page_) return page_.get();
  const CVariantArray values = GetValues();
  auto* const document =
      GetSource() ? dynamic_cast<qvPDFDocument*>(&GetSource()->GetOwner()) : nullptr;
  return document && !values.IsEmpty() ? document->FindPage(GetSource(), values[0]) : nullptr;
}

void qvPDFDestination::SetPage(qvPDFPage* page) {
  page_ = page;
  has_page_ = true;
}

void qvPDFDestination::ReferToPage() {
  // A page set by the program needs no conversion, as slot 0 doesn't count then.
  CVariantArray values = has_page_ || !GetSource() ? CVariantArray() : GetValues();
  if (values.IsEmpty() || !values[0].IsNumber()) return;
  auto* const document = dynamic_cast<qvPDFDocument*>(&GetSource()->GetOwner());
  if (!document) return;
  const std::vector<std::uint32_t>& pages = document->GetPageList().ListAsInFile(*GetSource());
  // The number counts from 0 in the order of the file, not in the present one. With pages 5, 9, 12
  // and 20 there, [3 /Fit] comes to refer to object 20. A negative number turns into a huge one
  // here and fails the next test, so the array stays as it was.
  const auto place = static_cast<std::size_t>(values[0].ToInteger64(-1));
  if (place >= pages.size()) return;
  values[0] = qvVariant::Reference(pages[place]);
  SetValues(std::move(values));
}

qvVariant qvPDFDestination::GetPageValue() const {
  if (has_page_) return page_ ? qvVariant::Object(qvRef<qvPDFObjBase>(page_.get())) : qvVariant();
  const CVariantArray values = GetValues();
  return values.IsEmpty() ? qvVariant() : values[0];
}

bool qvPDFDestination::CopyFrom(qvPDFCoreObject& other) {
  if (!qvPDFCoreObject::CopyFrom(other)) return false;
  const auto* const destination = dynamic_cast<const qvPDFDestination*>(&other);
  // When the other has no page of its own, page_ may keep an old value, which has_page_ hides.
  has_page_ = destination && destination->has_page_;
  if (has_page_) page_ = destination->page_;
  return true;
}

bool qvPDFDestination::WriteContent(StreamWrapper& stream) {
  if (!has_page_) return qvPDFCoreObject::WriteContent(stream);
  CVariantArray values = GetValues();
  // Without an array there is only the page to show, so it gets the plainest kind.
  if (values.IsEmpty()) values = {qvVariant(), qvVariant::Name("Fit")};
  if (qvPDFPage* const page = page_.get())
    values[0] = qvVariant::Object(qvRef<qvPDFObjBase>(page));
  else
    values[0] = {};
  // The array holds a strong reference to the page from here until the second SetValues. If it
  // stayed, page and link would keep each other alive. The result is kept aside so that the slot
  // is emptied after a failed write too.
  SetValues(values);
  const bool is_written = qvPDFCoreObject::WriteContent(stream);
  values[0] = {};
  SetValues(std::move(values));
  return is_written;
}

// ---- How it is shown -------------------------------------------------------------------

std::string qvPDFDestination::GetKind() const {
  const CVariantArray values = GetValues();
  return values.GetCount() > 1 ? std::string(values[1].Bytes()) : "";
}

std::optional<double> qvPDFDestination::GetParameter(std::size_t index) const {
  const CVariantArray values = GetValues();
  // Index 0 is slot 2: in [page /XYZ 72 null 0], index 0 gives 72, index 1 nothing and index 2
  // gives 0.
  if (index + first_parameter >= values.GetCount()) return {};
  const qvVariant& value = values[index + first_parameter];
  return value.IsNumber() ? std::optional(value.ToDouble()) : std::nullopt;
}

std::int32_t qvPDFDestination::GetXYZ(std::size_t index) const {
  if (GetKind() != "XYZ") return 0;
  // 72 points give 1440 twips. A side that is left open gives 0 as well, so callers can't tell the
  // two apart.
  return static_cast<std::int32_t>(std::lround(qvPointsToTwips(GetParameter(index).value_or(0))));
}

void qvPDFDestination::SetXYZ(std::size_t index, std::int32_t twips) {
  CVariantArray values = GetValues();
  // The index must be 0 or 1, as slot 4 is overwritten with the zoom below.
  const bool is_xyz = GetKind() == "XYZ";
  values.SetCount(first_parameter + 3);
  values[1] = qvVariant::Name("XYZ");
  // Parameters of another kind mean other sides, so they are dropped: SetTop(1440) turns [page
  // /FitH 700] into [page /XYZ null 72 0]. A zoom of 0 leaves that of the viewer as it is.
  if (!is_xyz) values[first_parameter] = values[first_parameter + 1] = {};
  values[first_parameter + index] = qvVariant::Double(twips / qvTwipsPerPoint);
  values[first_parameter + 2] = qvVariant::Integer(0);
  SetValues(std::move(values));
}

void qvPDFDestination::Follow(const qvMatrix& move) {
  struct Kind {
    std::string_view name, turned;
    std::string_view axes;  // of its parameters
  };
  static constexpr Kind kinds[] = {
      {"XYZ", "XYZ", "xy"},  {"FitR", "FitR", "xyxy"}, {"FitH", "FitV", "y"},
      {"FitV", "FitH", "x"}, {"FitBH", "FitBV", "y"},  {"FitBV", "FitBH", "x"},
  };
  const auto* const kind = std::ranges::find(kinds, GetKind(), &Kind::name);
  // "Fit" and "FitB" have no parameters and needn't change. The zoom of XYZ isn't among the axes,
  // so it is never moved.
  if (kind == std::end(kinds)) return;
  const bool turns = move.a == 0;  // by a quarter: what was to the left is above or below then
  const std::size_t count = kind->axes.size();
  CVariantArray values = GetValues();
  values.SetCount(std::max(values.GetCount(), first_parameter + count));
  values[1] = qvVariant::Name(turns ? kind->turned : kind->name);
  // Reads the old parameters through GetParameter, from the stored array and not from values. So
  // the loop below may overwrite slots in any order, as long as SetValues comes last.
  const auto moved = [&](std::size_t i) -> qvVariant {
    const std::optional<double> place = GetParameter(i);
    if (!place) return {};
    if (kind->axes[i] == 'x')
      return qvVariant::Double(turns ? *place * move.b + move.f : *place * move.a + move.e);
    return qvVariant::Double(turns ? *place * move.c + move.e : *place * move.d + move.f);
  };
  for (std::size_t i = 0; i < count; ++i)
    values[first_parameter + (turns && count > 1 ? i ^ 1 : i)] = moved(i);
  // Only FitR has four. A turn or a mirroring can put left beyond right or bottom above top, so
  // each pair is sorted again.
  for (std::size_t i = first_parameter; count == 4 && i < first_parameter + 2; ++i) {
    if (values[i].ToDouble() > values[i + 2].ToDouble()) std::swap(values[i], values[i + 2]);
  }
  SetValues(std::move(values));
}

// ---- Names -----------------------------------------------------------------------------

// What stands there in place lives on as the object that it becomes.
static qvRef<qvPDFDestination> LoadPlace(qvVariant& value, qvPDFSource* source) {
  qvPDFLink<qvPDFDestination> link;
  link.SetOrigin(source, "Destination");
  link.SetValue(value);
  qvRef<qvPDFDestination> destination(link.Get());
  // An object made from a value in place is put into value, and the caller has to store that where
  // it came from. A reference stays a reference.
  if (link.GetValue().GetObject()) value = link.GetValue();
  return destination;
}

// In the older form, names stand in a dictionary of the catalog, which may be an object.
static qvRef<qvPDFCoreObject> LoadOldPlaces(qvPDFDocument& document) {
  const qvVariant& dests = document.GetCatalog().Dests;
  qvPDFSource* const source = document.GetSource();
  // A dictionary that stands in the catalog itself gives null here; callers then look into Dests
  // directly.
  if (!dests.IsReference() || !source) return {};
  return source->Load<qvPDFCoreObject>(dests.GetNumber(), "PDFCoreObject");
}

static qvRef<qvPDFDestination> FindInCatalog(qvPDFDocument& document, std::string_view name) {
  // Each search looks through all names, and a page may have as many links.
  if (qvPageWork::IsOver()) return {};
  const qvRef<qvPDFCoreObject> object = LoadOldPlaces(document);
  qvDictionary* const names = document.GetCatalog().Dests.GetDictionary();
  if (!object && !names) return {};
  qvVariant place = object ? object->Get(name) : (*names)[name];
  // Asked before LoadPlace, which may change place. Only an object made just now has to be stored;
  // the next search then finds the same one, with the changes made to it.
  const bool was_object = place.GetObject() != nullptr;
  const qvRef<qvPDFDestination> destination = LoadPlace(place, document.GetSource());
  if (was_object || !place.GetObject()) return destination;
  if (object)
    object->Set(name, std::move(place));
  else
    names->Set(name, std::move(place));
  return destination;
}

qvRef<qvPDFDestination> qvFindDestination(qvPDFDocument& document, std::string_view name) {
  qvPDFNamesDict* const names = document.GetCatalog().Names.Get();
  if (names && names->Dests.Get()) {
    const qvRef<qvPDFCoreObject> found = names->GetDests().Load(name);
    if (auto* const destination = dynamic_cast<qvPDFDestination*>(found.get()))
      return qvRef<qvPDFDestination>(destination);
  }
  // Reached also when the tree has the name but what it loads is no destination.
  return FindInCatalog(document, name);
}

std::vector<qvRef<qvPDFDestination>> qvFindNamedDestinations(qvPDFDocument& document) {
  std::vector<qvRef<qvPDFDestination>> found;
  const auto add = [&](const qvRef<qvPDFCoreObject>& object) {
    if (auto* const place = dynamic_cast<qvPDFDestination*>(object.get()))
      found.emplace_back(place);
  };
  qvPDFCatalog& catalog = document.GetCatalog();
  if (qvPDFNamesDict* const names = catalog.Names.Get(); names && names->Dests.Get()) {
    qvPDFTree& places = names->GetDests();
    for (const qvPDFTree::Key& key : places.GetKeys()) {
      add(places.Load(key));
      // One that stands in the tree itself is written with it.
      const qvVariant value = places.Find(key);
      if (value.GetObject()) places.Set(key, value);
    }
  }
  const auto add_all = [&](qvVariant& places) {
    if (!places.GetDictionary()) return;
    for (auto& [name, value] : *places.GetDictionary())
      add(LoadPlace(value, document.GetSource()));
  };
  if (const qvRef<qvPDFCoreObject> object = LoadOldPlaces(document)) {
    // The entries are changed in a copy of the content, so it has to go back as a whole, or the
    // objects made on the way would not be written.
    qvVariant places = object->GetContent();
    add_all(places);
    object->SetBareValue(std::move(places));
  } else {
    add_all(catalog.Dests);
  }
  return found;
}
