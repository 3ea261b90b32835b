/*
 * Ties the keys of an annotation to its members, handles its place and appearances, and turns
 * entries of a page's list into objects. AP stays as it was read: the methods that list or find
 * forms look into it anew at each call, through qvAppearanceForms, while SetAppearanceStream
 * changes it. That method takes the size of Rect and the font given to SetDefaultAppearance, so
 * both must be set before it. Loading asks TypeNameOf for the class, then leaves a numbered object
 * to the source, while one that stands in place must first pass HoldCopies.
 */
#include "pdf/document/annotations/annot.h"

#include "pdf/document/annotations/appearance_forms.h"
#include "pdf/syntax/objects/class_table.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/stream_wrapper.h"
#include "platform/units.h"

// While this constructor runs, virtual calls reach the key table of this class and not that of a
// derived one. A class with more keys therefore calls SetDefaults again, as qvPDFAnnotEx does.
// Subtype is set last so that no default can replace it.
qvPDFAnnot::qvPDFAnnot(std::string_view subtype, PDFAnnotKind kind) : kind_(kind) {
  SetDefaults();
  Subtype = subtype;
}

std::span<const DictionaryEntries> qvPDFAnnot::GetKeyTable() const {
  using enum KeyType;
  // A RareKey reaches its member through figure, which exists only on demand; the others have a
  // plain member. AP is read as a bare value, so its forms are not loaded along with the
  // annotation. Derived tables are joined to this one and need other numbers: qvPDFAnnotEx begins
  // at 100.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &qvPDFAnnot::Type>(1, "Type",
                                            {.standard = "Annot", .since = 13, .help = u"Type"}),
      Key<KeyType::Name, &qvPDFAnnot::Subtype>(2, "Subtype", {.since = 13, .help = u"Subtype"}),
      Key<Values, &qvPDFAnnot::Rect>(4, "Rect",
                                     {.numbers = true, .since = 13, .help = u"Place on the page"}),
      Key<Date, &qvPDFAnnot::M>(5, "M", {.since = 13, .help = u"Last change"}),
      Key<Integer, &qvPDFAnnot::F>(6, "F", {.since = 13, .help = u"Flags"}),
      Key<Values, &qvPDFAnnot::Border>(7, "Border", {.since = 13, .help = u"Border"}),
      Key<Object, &qvPDFAnnot::BS>(
          8, "BS",
          {.object_type = "Border", .in_place = true, .since = 13, .help = u"Border style"}),
      Key<Value, &qvPDFAnnot::AP>(9, "AP", {.since = 13, .help = u"Appearances"}),
      Key<KeyType::Name, &qvPDFAnnot::AS>(10, "AS", {.since = 13, .help = u"Shown appearance"}),
      Key<Values, &qvPDFAnnot::C>(11, "C", {.numbers = true, .since = 13, .help = u"Colour"}),
      Key<String, &qvPDFAnnot::T>(12, "T", {.since = 13, .help = u"Author, or name of a field"}),
      Key<Object, &qvPDFAnnot::Popup>(
          13, "Popup", {.object_type = "Annotation", .since = 13, .help = u"Its window"}),
      Key<Object, &qvPDFAnnot::A>(14, "A",
                                  {.object_type = "Action", .since = 13, .help = u"Action"}),
      Key<Object, &qvPDFAnnot::AA>(
          15, "AA",
          {.object_type = "AdditionalActions", .since = 13, .help = u"Actions of its events"}),
      RareKey<Values, &qvPDFAnnot::figure, &Figure::QuadPoints>(
          17, "QuadPoints", {.numbers = true, .since = 16, .help = u"Corners of marked text"}),
      Key<String, &qvPDFAnnot::Contents>(20, "Contents", {.since = 13, .help = u"Text"}),
      Key<Boolean, &qvPDFAnnot::Open>(21, "Open", {.since = 13, .help = u"Is it open?"}),
      Key<KeyType::Name, &qvPDFAnnot::Name>(22, "Name", {.since = 13, .help = u"Icon"}),
      Key<KeyType::Text, &qvPDFAnnot::DA>(51, "DA",
                                          {.since = 13, .help = u"Font and colour of the text"}),
      Key<Integer, &qvPDFAnnot::Q>(52, "Q", {.since = 14, .help = u"Alignment"}),
      RareKey<Values, &qvPDFAnnot::figure, &Figure::L>(
          61, "L", {.numbers = true, .since = 13, .help = u"Ends of a line"}),
      RareKey<Values, &qvPDFAnnot::figure, &Figure::Vertices>(
          62, "Vertices", {.numbers = true, .since = 13, .help = u"Corners"}),
      Key<String, &qvPDFAnnot::NM>(63, "NM", {.since = 14, .help = u"Name"}),
  };
  return keys;
}

// ---- Place -----------------------------------------------------------------------------

qvRectF qvPDFAnnot::GetRect() const {
  // The second number goes to top, and PDF counts upwards, so in the result top is the lower edge
  // on the page and bottom the upper one. MoveUpright relies on this.
  if (Rect.GetCount() < 4) return {};
  return qvRectF{Rect.GetFloat(0), Rect.GetFloat(1), Rect.GetFloat(2), Rect.GetFloat(3)}
      .Normalized();
}

void qvPDFAnnot::SetRect(const qvRectF& points) {
  Rect.RemoveAll();
  for (const float edge : {points.left, points.top, points.right, points.bottom})
    Rect.AddFloat(edge);
}

// The height of the page must be in twips too, as it is subtracted before the conversion. With a
// page of 15840 and a rectangle of left 1440, top 1440, right 4320, bottom 2880, Rect becomes 72,
// 648, 216, 720: bottom gives the lower y and therefore comes first.
void qvPDFAnnot::SetRectFromTwips(const qvRectF& rect, double page_height) {
  Rect.RemoveAll();
  for (const double corner :
       {double{rect.left}, page_height - rect.bottom, double{rect.right}, page_height - rect.top})
    Rect.Add(qvVariant::Double(qvTwipsToPoints(corner)));
}

// ---- Appearances -----------------------------------------------------------------------

void qvPDFAnnot::SetDefaultAppearance(std::string_view text, qvRef<qvPDFResource> font) {
  // Appearances that AP already has keep their own resources. SetAppearanceStream enters the font
  // under its GetId(), so the text has to select it by that name; a null font adds nothing.
  DA = text;
  font_ = std::move(font);
}

static constexpr const char* form_type_name = "Image";  // pictures and forms are one class

// A form that cannot be loaded is left out, so this list can be shorter than that of
// GetAppearanceStates. The callback returns false to go on to the next form.
std::vector<qvPDFAnnot::Appearance> qvPDFAnnot::GetAppearances(PDFAppearance kind) const {
  std::vector<Appearance> appearances;
  const qvAppearanceForms forms(*this, kind);
  forms.Any([&](std::string_view state, const qvVariant& form) {
    if (auto loaded = forms.Load(form))
      appearances.push_back({std::string(state), std::move(loaded)});
    return false;
  });
  return appearances;
}

std::vector<std::string> qvPDFAnnot::GetAppearanceStates(PDFAppearance kind) const {
  std::vector<std::string> names;
  const qvAppearanceForms forms(*this, kind);
  // A single form has no state to name, so the list stays empty for it, just as it does for a kind
  // without appearances.
  forms.Any([&](std::string_view state, const qvVariant&) {
    if (forms.HasStates()) names.emplace_back(state);
    return false;
  });
  return names;
}

// Rebuilds AP from the forms that load; a kind without any is left out. The result is a dictionary
// even when nothing was found, and TurnPictures relies on that when it walks through it unchecked.
qvVariant qvPDFAnnot::LoadAppearances() const {
  using enum PDFAppearance;
  qvDictionary kinds;
  for (const PDFAppearance kind : {Normal, Rollover, Down}) {
    qvDictionary states;
    for (const Appearance& appearance : GetAppearances(kind))
      states.Append(qvName(std::string_view(appearance.state)), qvVariant::Object(appearance.form));
    if (states.IsEmpty()) continue;
    // The shape of the kind is kept: named states stay a dictionary, even when only one of them
    // could be loaded, and a single form stands directly under its kind.
    const bool has_states = qvAppearanceForms(*this, kind).HasStates();
    kinds.Set(qvAppearanceForms::KeyOf(kind),
              has_states ? qvVariant::Dictionary(std::move(states)) : states[""]);
  }
  return qvVariant::Dictionary(std::move(kinds));
}

qvRef<qvPDFResource> qvPDFAnnot::FindAppearanceByState(PDFAppearance kind) const {
  return qvAppearanceForms(*this, kind).FindState(AS.View());
}

// The form is finished before AP is touched, so a failure returns null and leaves the appearances
// as they were. AS is not changed here: a caller who adds a state and wants it shown has to set AS
// as well.
qvRef<qvPDFResource> qvPDFAnnot::SetAppearanceStream(const qvPDFClassTable& classes,
                                                     PDFAppearance kind, std::string_view state,
                                                     Bytes content,
                                                     const qvResourceMap& resources) {
  qvDictionary categories;
  // Makes the dictionary of a category when its first resource comes, so that two fonts end up in
  // one Font dictionary and unused categories are not written.
  const auto add = [&](ResourceType type, std::string_view name, qvPDFResource* resource) {
    const std::string_view category = qvResourceCategoryName(type);
    if (!categories.Find(category)) categories.Set(category, qvVariant::Dictionary({}));
    categories.Find(category)->GetDictionary()->Set(
        name, qvVariant::Object(qvRef<qvPDFObjBase>(resource)));
  };
  for (const auto& [key, link] : resources.GetLinks()) {
    if (qvPDFResource* resource = link.Get()) add(key.type, key.name, resource);
  }
  // Goes in last, so that the font which DA names wins over one of the same name in the given
  // resources.
  if (font_) add(ResourceType::Font, font_->GetId(), font_.get());

  // Only the size of Rect counts, not its place: a Rect of 72, 648, 216, 720 gives a BBox of 0, 0,
  // 144, 72. A later change of Rect leaves this box as it is.
  const qvRectF rect = GetRect();
  const auto zero = qvVariant::Integer(0);
  qvDictionary keys{{"Type", qvVariant::Name("XObject")},
                    {"Subtype", qvVariant::Name("Form")},
                    {"BBox", qvVariant::Array({zero, zero, qvVariant::Double(rect.Width()),
                                               qvVariant::Double(rect.Height())})},
                    {"Resources", qvVariant::Dictionary(std::move(categories))}};
  const qvRef<qvPDFCoreObject> object = classes.Create(form_type_name);
  qvRef<qvPDFResource> form(dynamic_cast<qvPDFResource*>(object.get()));
  if (!form || !form->ReadValue(qvVariant::Dictionary(std::move(keys)))) return {};
  form->GetBody().SetData(std::move(content));

  qvPDFSource* const source = GetSource();
  // AP may be a reference, and a form can only be entered into a dictionary. Whatever turns out
  // not to be one gives way to an empty dictionary.
  if (source) AP = source->Resolve(AP);
  if (!AP.GetDictionary()) AP = qvVariant::Dictionary({});
  qvDictionary& kinds = *AP.GetDictionary();
  if (state.empty()) {
    kinds.Set(qvAppearanceForms::KeyOf(kind), qvVariant::Object(form));
    return form;
  }
  // Only a dictionary of states is resolved and extended. A single form that stood here is no such
  // dictionary, so the first named state takes its place.
  qvVariant states = kinds[qvAppearanceForms::KeyOf(kind)];
  states =
      qvAppearanceForms::HasStates(states, source) && source ? source->Resolve(states) : states;
  if (!states.GetDictionary()) states = qvVariant::Dictionary({});
  states.GetDictionary()->Set(state, qvVariant::Object(form));
  kinds.Set(qvAppearanceForms::KeyOf(kind), std::move(states));
  return form;
}

// ---- Loading ---------------------------------------------------------------------------

// The class table's name for an annotation.
static std::string_view TypeNameOf(const qvDictionary& keys, qvPDFSource& source) {
  // The order decides: a link with both Dest and A counts as a bookmark, and its action is not
  // looked at. A link whose action is missing or of another type than URI becomes a plain
  // HyperLink.
  const std::string_view subtype = keys["Subtype"].Bytes();
  if (subtype == "Widget") return "AcroFormField";
  if (subtype == "Sig") return "Signature";
  if (subtype != "Link") return "Annotation";
  if (!keys["Dest"].IsEmpty()) return "HyperLinkBookmark";
  qvVariant room;
  const qvDictionary* action = source.Resolve(keys["A"], room).GetDictionary();
  return action && (*action)["S"].IsName("URI") ? "HyperLinkURL" : "HyperLink";
}

// An annotation that stands in place stays with its page, and may share what is long with any
// number of others.
static bool HoldCopies(const qvDictionary& keys, qvPDFSource& source, std::string_view type_name) {
  // Estimates the memory from the raw keys, before an object is made. Each byte of text counts as
  // a 16-bit character, so 3000 bytes in Contents count as 6000 and exceed the small size.
  constexpr std::uint64_t small = 4096;
  std::uint64_t memory = 0;
  qvVariant room;
  for (const char* const key : {"Contents", "T", "Opt"}) {
    const qvVariant& value = source.Resolve(keys[key], room);
    memory += value.Bytes().size() * sizeof(char16_t);
    if (const CVariantArray* const array = value.GetArray())
      memory += 2 * array->GetCount() * sizeof(qvVariant);
  }
  // Up to 4096 bytes pass without being charged to the source. Above that Hold decides, and a
  // refusal is reported and makes qvLoadAnnot skip the annotation.
  if (memory <= small || source.Hold(memory)) return true;
  source.ReportOnce(0, type_name, "Contents", -4, "An object needs more memory than is allowed");
  return false;
}

qvPDFAnnot* qvLoadAnnot(qvVariant& entry, qvPDFSource* source) {
  // An entry that already holds an object needs no source. Without either, or with an object that
  // is no annotation, the result is null.
  if (entry.GetObject() || !source) return dynamic_cast<qvPDFAnnot*>(entry.GetObject());
  const std::uint32_t number = entry.GetNumber();
  if (auto* known = dynamic_cast<qvPDFAnnot*>(source->GetObject(number))) return known;
  qvVariant room;
  const qvDictionary* keys = source->Resolve(entry, room).GetDictionary();
  if (!keys) return nullptr;
  const qvPDFClassTable& classes = source->GetOwner().GetClassTable();
  std::string_view type_name = TypeNameOf(*keys, *source);
  // A class table need not know the special classes; their annotations are then loaded as the
  // general one.
  if (!classes.Knows(type_name)) type_name = "Annotation";
  if (number != 0) return dynamic_cast<qvPDFAnnot*>(source->LoadObject(number, type_name).get());
  if (!HoldCopies(*keys, *source, type_name)) return nullptr;
  const qvRef<qvPDFCoreObject> object = classes.Create(type_name);
  auto* const annotation = dynamic_cast<qvPDFAnnot*>(object.get());
  if (annotation && annotation->ReadValue(entry, source)) entry = qvVariant::Object(object);
  return annotation;
}

// The copy gets the class of the original if the table knows it. Otherwise a widget still becomes
// a form field, and all else the general annotation.
qvRef<qvPDFAnnot> qvCopyAnnot(qvPDFAnnot& annotation, const qvPDFClassTable& classes) {
  std::string_view type_name = annotation.GetTypeName();
  if (!classes.Knows(type_name))
    type_name = annotation.Subtype == "Widget" ? "AcroFormField" : "Annotation";
  qvRef<qvPDFAnnot> copy(dynamic_cast<qvPDFAnnot*>(classes.Create(type_name).get()));
  if (!copy || !copy->CopyFrom(annotation)) return nullptr;
  // The window names one annotation as its Parent, and a StructParent number stands for one object
  // in the structure tree, so neither can be shared. P and StructParent have no members here and
  // are removed by name.
  copy->Popup.Clear();
  copy->Remove("P");
  copy->Remove("StructParent");
  return copy;
}
