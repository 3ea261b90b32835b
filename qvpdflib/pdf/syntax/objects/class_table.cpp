/*
 * Keeps type names with their constructors in a vector sorted without regard to case, and finds
 * out from a dictionary's own keys which name fits it. Create looks up a row and makes the object.
 * CreateFor does this for a value from a file; under "Unknown" and "Action" it first asks
 * qvPDFDetectTypeName, which turns the kind found by qvPDFGetObjectType and LookUpKind into a type
 * name.
 */
#include "pdf/syntax/objects/class_table.h"

#include <algorithm>

#include "pdf/syntax/streams/decode_params.h"
#include "platform/text.h"

// ---- Making objects ----------------------------------------------------------------

qvPDFClassTable::qvPDFClassTable() {
  // CreateFor falls back on this row, so it has to be there from the start.
  Add<qvPDFCoreObject>("PDFCoreObject");
  Add<qvPDFDecodeParams>("DecodeParams");
}

void qvPDFClassTable::Add(std::string_view type_name, Constructor constructor) {
  const auto place = std::lower_bound(rows_.begin(), rows_.end(), type_name,
                                      [](const Row& row, std::string_view name) {
                                        return CompareIgnoringCase(row.type_name, name) < 0;
                                      });
  // The whole row is replaced, spelling included, so a name has one row however its case varies.
  if (place != rows_.end() && IsEqualIgnoringCase(place->type_name, type_name))
    *place = {type_name, constructor};
  else
    rows_.insert(place, {type_name, constructor});
}

const qvPDFClassTable::Row* qvPDFClassTable::Find(std::string_view type_name) const {
  const auto place = std::lower_bound(rows_.begin(), rows_.end(), type_name,
                                      [](const Row& row, std::string_view name) {
                                        return CompareIgnoringCase(row.type_name, name) < 0;
                                      });
  // The search ends at the first row that is not less, which may be another name: with only the
  // two rows of the constructor, "Font" lands on "PDFCoreObject" and is refused here.
  const bool found = place != rows_.end() && IsEqualIgnoringCase(place->type_name, type_name);
  return found ? &*place : nullptr;
}

qvRef<qvPDFCoreObject> qvPDFClassTable::Create(std::string_view type_name) const {
  const Row* row = Find(type_name);
  if (!row) return {};
  qvRef<qvPDFCoreObject> object = row->constructor();
  // The row's name is a literal that outlives the object, while the caller's may be a temporary
  // string, as in CreateFor.
  object->SetTypeName(row->type_name);
  return object;
}

// Where a damaged file has a text or a number in place of one of these, there is none: whatever was
// added to it would be lost.
static bool HasOnlyKeys(std::string_view type_name) {
  constexpr std::string_view types[] = {"AcroForm",  "AdditionalActions",      "Bookmark",
                                        "NamesDict", "OCPropertiesDictionary", "StructTreeRoot",
                                        "Tree"};
  return std::ranges::find(types, type_name) != std::end(types);
}

qvRef<qvPDFCoreObject> qvPDFClassTable::CreateFor(std::string_view type_name,
                                                  const qvVariant& value,
                                                  std::uint32_t number) const {
  // A number under "Tree" gives null, but an empty value passes, so that a new tree can still be
  // made.
  if (!value.IsEmpty() && !value.GetDictionary() && HasOnlyKeys(type_name)) return {};
  if (type_name != "Unknown" && type_name != "Action") return Create(type_name);
  static const qvDictionary none;
  const qvDictionary* dictionary = value.GetDictionary();
  qvRef<qvPDFCoreObject> object =
      Create(qvPDFDetectTypeName(dictionary ? *dictionary : none, number));
  // A detected name without a row, such as an action type that nobody has added, still gives a
  // plain object.
  return object ? object : Create("PDFCoreObject");
}

// ---- Detecting types ---------------------------------------------------------------

namespace {

struct KnownType {
  std::string_view type;
  std::string_view subtype;
  PDFObjectKind kind;
};

using enum PDFObjectKind;

// The first row that fits counts.
constexpr KnownType known_types[] = {
    {"Catalog", "", Catalog},
    {"Page", "", Page},
    {"Font", "", Font},
    {"FontDescriptor", "", FontDescriptor},
    {"Pages", "", Pages},
    {"Action", "*", Action},  // * stands for all action types
    {"A", "*", Action},
    {"Annot", "Widget", Widget},
    {"Annot", "Text", MarkupAnnotation},
    {"Annot", "Link", Link},
    {"Annot", "Highlight", Highlight},
    {"Annot", "FreeText", MarkupAnnotation},
    {"Annot", "Line", MarkupAnnotation},
    {"Annot", "Square", MarkupAnnotation},
    {"Annot", "Circle", MarkupAnnotation},
    {"Annot", "Polyline", MarkupAnnotation},
    {"Annot", "Polygon", MarkupAnnotation},
    {"Annot", "Stamp", MarkupAnnotation},
    {"Annot", "Sig", Signature},
    {"Annot", "Underline", Annotation},
    {"Annot", "Squiggly", Annotation},
    {"Annot", "StrikeOut", Annotation},
    {"Annot", "Caret", Annotation},
    {"Annot", "Ink", Annotation},
    {"Annot", "Popup", Annotation},
    {"Annot", "FileAttachment", Annotation},
    {"Annot", "Sound", Annotation},
    {"Annot", "Movie", Annotation},
    {"Annot", "Screen", Annotation},
    {"Annot", "PrinterMark", Annotation},
    {"Annot", "TrapNet", Annotation},
    {"Annot", "Watermark", Annotation},
    {"Annot", "3D", Annotation},
};

constexpr std::string_view action_types[] = {
    "GoTo",       "GoToR",      "GoToE",     "Launch", "Thread",      "URI",
    "Sound",      "Movie",      "Hide",      "Named",  "SubmitForm",  "ResetForm",
    "ImportData", "JavaScript", "Rendition", "Trans",  "SetOCGState", "GoTo3DView"};

bool FitsSubtype(std::string_view known, std::string_view subtype) {
  // Without a subtype the first row of the type counts, so an Annot that says nothing more is
  // taken for a Widget.
  if (subtype.empty()) return true;
  if (known != "*") return IsEqualIgnoringCase(known, subtype);
  return std::any_of(std::begin(action_types), std::end(action_types),
                     [&](std::string_view name) { return IsEqualIgnoringCase(name, subtype); });
}

PDFObjectKind LookUpKind(std::string_view type, std::string_view subtype) {
  // Two empty names would fit the first row and make a Catalog of any dictionary without these
  // keys.
  if (type.empty() && subtype.empty()) return NotFound;
  for (const KnownType& known : known_types) {
    // A missing type fits each row, so the order of the table decides: Sound alone is an Action,
    // as those rows come first, while Sound with the type Annot is an Annotation.
    if ((type.empty() || IsEqualIgnoringCase(known.type, type)) &&
        FitsSubtype(known.subtype, subtype))
      return known.kind;
  }
  return NotFound;
}

}  // namespace

qvPDFDetectedType qvPDFGetObjectType(const qvDictionary& dictionary, std::uint32_t number,
                                     bool with_subtype) {
  const std::string_view type = dictionary["Type"].Bytes();
  std::string_view subtype;
  // The row for Page has an empty subtype, which no actual subtype fits; a page with an S key
  // would no longer be found.
  if (with_subtype && type != "Page") {
    subtype = dictionary["Subtype"].Bytes();
    if (subtype.empty()) subtype = dictionary["S"].Bytes();
  }
  const PDFObjectKind kind = LookUpKind(type, subtype);
  if (kind != NotFound) return {kind, std::string(subtype.empty() ? type : subtype)};
  // Nodes of the page tree are recognized by their kids when the names above have led to nothing.
  if (dictionary.Find("Kids")) return {Pages, {}};
  // Documents that arrive object by object begin with these two.
  if (number == 1) return {Info, {}};
  if (number == 4) return {Encrypt, {}};
  return {Other, {}};
}

std::string qvPDFDetectTypeName(const qvDictionary& dictionary, std::uint32_t number) {
  const qvPDFDetectedType detected = qvPDFGetObjectType(dictionary, number, true);
  switch (detected.kind) {
    case Action:
      // An S of URI gives "ActionURI". The case is that of the file, which does no harm, since
      // Find ignores it.
      return "Action" + detected.name;
    case Widget:
    case MarkupAnnotation:
    case Link:
    case Highlight:
    case Annotation:
      return "Annotation";
    // Catalogs, pages and fonts end here too, and so does Signature; a class of their own has to
    // come from the key under which they are found.
    default:
      return "PDFCoreObject";
  }
}
