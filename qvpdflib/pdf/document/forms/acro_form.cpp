/*
 * Holds the form of a document and its fields, a tree that is linked downwards by Kids and upwards
 * by Parent. What a field lacks is looked up through its parents, and in some cases in the form at
 * last; full names are built by walking down from the top. Both walks have limits, because a file
 * can link its fields in a ring. Importing matches fields of two trees by full name and hands each
 * value to the field, which then adjusts its widgets. Splitting and cloning separate what belongs
 * to a field from what belongs to its widget, relying on the same lookups.
 */
#include "pdf/document/forms/acro_form.h"

#include <algorithm>
#include <memory>
#include <unordered_set>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/forms/fdf.h"
#include "pdf/document/joining/key_join.h"
#include "pdf/document/long_text.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/stream_wrapper.h"

namespace {
constexpr std::size_t any_number = static_cast<std::size_t>(-1);
constexpr int most_levels = 256;  // of fields below each other; parents may form a ring
// All full names together: a long one stands in those of all fields below it.
constexpr std::size_t most_name_bytes = std::size_t{64} << 20;
constexpr std::size_t most_option_bytes = std::size_t{16} << 20;

// Of a text, or of those in a list.
std::size_t CountTextBytes(const qvVariant& value) {
  // Wide texts count two bytes for each unit, so a list of a 3-byte text and a wide one of 4 units
  // gives 3 + 8 = 11.
  std::size_t count = value.Bytes().size() + value.Wide().size() * sizeof(char16_t);
  for (std::size_t i = 0; value.GetArray() && i < value.GetArray()->GetCount(); ++i)
    count += CountTextBytes((*value.GetArray())[i]);
  return count;
}
}  // namespace

// ---- The form --------------------------------------------------------------------------

std::span<const DictionaryEntries> qvPDFAcroFormDictionary::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Objects, &qvPDFAcroFormDictionary::Fields>(
          1, "Fields",
          {.object_type = "AcroFormField", .always = true, .since = 12, .help = u"Fields"}),
      Key<Boolean, &qvPDFAcroFormDictionary::NeedAppearances>(
          2, "NeedAppearances", {.since = 12, .help = u"Shall viewers draw the fields?"}),
      Key<Integer, &qvPDFAcroFormDictionary::SigFlags>(3, "SigFlags",
                                                       {.since = 13, .help = u"Signatures"}),
      Key<Objects, &qvPDFAcroFormDictionary::CO>(
          4, "CO", {.object_type = "AcroFormField", .since = 13, .help = u"Order of calculation"}),
      SpecialKey(5, "DR", {.since = 12, .help = u"Resources"}),
      Key<Text, &qvPDFAcroFormDictionary::DA>(6, "DA",
                                              {.since = 12, .help = u"Font and colour of texts"}),
      Key<Integer, &qvPDFAcroFormDictionary::Q>(7, "Q", {.since = 12, .help = u"Alignment"}),
      Key<Value, &qvPDFAcroFormDictionary::XFA>(8, "XFA",
                                                {.since = 15, .help = u"The form in XML"}),
  };
  return keys;
}

void qvPDFAcroFormDictionary::Clear() {
  qvPDFCoreObject::Clear();
  // The key table binds no member to DR, so it is emptied by hand.
  DR.RemoveAll();
}

bool qvPDFAcroFormDictionary::ReadSpecialKey(const DictionaryEntries&, qvVariant& value) {
  DR.SetValue(std::move(value), GetSource());
  return true;
}

bool qvPDFAcroFormDictionary::WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) {
  // Without a value not even the name is written, since a name alone would break the pairs of the
  // dictionary.
  if (!DR.HasValue()) return true;
  stream.WriteName(key.name);
  stream.WriteString(" ");
  if (!DR.Write(stream)) return false;
  stream.WriteString("\n");
  return !stream.Failed();
}

// Walks the tree with a stack of its own instead of recursion. A field "b" below "a" is entered as
// "a.b"; a nameless field gets no entry and passes the name from above on to its kids unchanged. A
// field that is reached twice counts once, under the name by which it was reached first.
qvPDFFieldMap qvCollectFields(const qvPDFObjArray<qvPDFAcroFormField>& fields,
                              std::string_view name_before) {
  struct Waiting {
    qvPDFAcroFormField* field;
    // Shared by all kids of one field, so that a long name isn't copied for each of them.
    std::shared_ptr<const std::string> above;  // the name of that one, with a point behind it
    int level;
  };
  qvPDFFieldMap names;
  std::unordered_set<const qvPDFAcroFormField*> known;
  std::vector<Waiting> waiting;
  std::size_t name_bytes = 0;
  const auto add = [&](const auto& kids, std::string name, int level) {
    const auto above = std::make_shared<const std::string>(std::move(name));
    // The stack gives back the last one first, so kids are pushed in reverse to be visited in
    // their order in the file.
    for (std::size_t i = kids.GetCount(); i-- > 0 && level < most_levels;) {
      if (qvPDFAcroFormField* const kid = kids.Get(i)) waiting.push_back({kid, above, level});
    }
  };
  add(fields, std::string(name_before), 0);
  while (!waiting.empty()) {
    // Moved out before the entry is destroyed; adding kids below can also move the whole stack.
    const auto [field, above, level] = std::move(waiting.back());
    waiting.pop_back();
    if (!known.insert(field).second) continue;
    std::string name = *above;
    if (!field->T.IsEmpty()) {
      name += field->T.ToUTF8();
      name_bytes += name.size();
      // The sum counts full names, not just their last parts. Once it is exceeded the search ends,
      // and the names found so far are the result.
      if (name_bytes > most_name_bytes) break;
      names.emplace(name, field);
      name += '.';
    }
    if (!field->Kids.IsEmpty()) add(field->Kids, std::move(name), level + 1);
  }
  return names;
}

qvPDFAcroFormField* qvPDFAcroFormDictionary::FindField(const qvString& full_name) const {
  // The whole map is built anew for each call. For many names it is cheaper to collect once, as
  // Import does.
  const qvPDFFieldMap names = qvCollectFields(Fields);
  const auto field = names.find(full_name.ToUTF8());
  return field != names.end() ? field->second : nullptr;
}

std::size_t qvPDFAcroFormDictionary::Import(const qvFDFDocument& data) {
  const qvPDFFieldMap names = qvCollectFields(Fields);
  std::size_t count = 0;
  for (const auto& [name, values] : qvCollectFields(data.Fields)) {
    const auto field = names.find(name);
    // Names that this form doesn't have, and data without a value, are passed over and not
    // counted.
    if (field == names.end() || !field->second->ImportValue(*values)) continue;
    ++count;
    // ImportValue drops the appearances of these fields, so viewers have to draw them. Buttons
    // only switch between appearances they already have.
    if (field->second->GetFieldType() != "Btn") NeedAppearances = true;
  }
  return count;
}

// ---- Fields ----------------------------------------------------------------------------

qvPDFAcroFormField::qvPDFAcroFormField(std::string_view subtype)
    : qvPDFAnnot(subtype, PDFAnnotKind::FormField) {
  // This empties Type, so it has to come before Type is set for a widget.
  SetDefaults();
  Subtype = subtype;
  if (!subtype.empty()) Type = "Annot";
}

std::span<const DictionaryEntries> qvPDFAcroFormField::GetKeyTable() const {
  using enum KeyType;
  static const auto keys = qvJoinKeys(
      qvPDFAnnot::GetKeyTable(),
      {Key<Name, &qvPDFAcroFormField::FT>(100, "FT", {.since = 12, .help = u"What it is"}),
       SpecialKey(101, "Parent", {.since = 12, .help = u"The field above"}),
       Key<Objects, &qvPDFAcroFormField::Kids>(
           102, "Kids",
           {.object_type = "AcroFormField", .since = 12, .help = u"Fields or widgets below"}),
       Key<String, &qvPDFAcroFormField::TU>(103, "TU", {.since = 13, .help = u"Name for people"}),
       Key<String, &qvPDFAcroFormField::TM>(104, "TM",
                                            {.since = 13, .help = u"Name in exported data"}),
       Key<Value, &qvPDFAcroFormField::Ff>(105, "Ff",
                                           {.always = true, .since = 12, .help = u"Flags"}),
       Key<Value, &qvPDFAcroFormField::V>(106, "V",
                                          {.always = true, .since = 12, .help = u"Value"}),
       Key<Value, &qvPDFAcroFormField::DV>(
           107, "DV", {.always = true, .since = 12, .help = u"Value after a reset"}),
       Key<Values, &qvPDFAcroFormField::Opt>(108, "Opt",
                                             {.since = 12, .help = u"What can be chosen"}),
       Key<Values, &qvPDFAcroFormField::I>(109, "I", {.since = 14, .help = u"What is chosen"}),
       Key<Integer, &qvPDFAcroFormField::TI>(110, "TI",
                                             {.since = 12, .help = u"The first one that is shown"}),
       Key<Integer, &qvPDFAcroFormField::MaxLen>(111, "MaxLen",
                                                 {.since = 12, .help = u"Most characters"}),
       Key<Object, &qvPDFAcroFormField::MK>(112, "MK",
                                            {.object_type = "Characteristics",
                                             .in_place = true,
                                             .since = 12,
                                             .help = u"How it looks"}),
       Key<Name, &qvPDFAcroFormField::H>(113, "H", {.since = 12, .help = u"How a click looks"}),
       Key<String, &qvPDFAcroFormField::DS>(114, "DS",
                                            {.since = 15, .help = u"Style of rich text"}),
       Key<Value, &qvPDFAcroFormField::RV>(115, "RV",
                                           {.since = 15, .help = u"Value as rich text"})});
  return keys;
}

// A field without a widget is no annotation.
void qvPDFAcroFormField::SetDefaults() {
  qvPDFAnnot::SetDefaults();
  Type = {};
}

void qvPDFAcroFormField::Clear() {
  qvPDFAnnot::Clear();
  Parent.Clear();
}

bool qvPDFAcroFormField::ReadSpecialKey(const DictionaryEntries&, qvVariant& value) {
  Parent.Read(std::move(value), GetSource(), "AcroFormField");
  return true;
}

bool qvPDFAcroFormField::WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) {
  Parent.Write(key.name, stream);
  return !stream.Failed();
}

// A row leaves out a 0 that the file didn't have, and that would then be inherited.
bool qvPDFAcroFormField::WriteContent(StreamWrapper& stream) {
  if (Q == 0 && GetKeyState("Q")) Set("Q", qvVariant::Integer(0));
  return qvPDFAnnot::WriteContent(stream);
}

void qvPDFAcroFormField::AddKid(qvRef<qvPDFAcroFormField> kid) {
  // Both directions of the link are set here. The parent comes first, because the move below gives
  // the reference away.
  kid->Parent.Set(this);
  Kids.Add(std::move(kid));
}

// ---- What is inherited -----------------------------------------------------------------

// The nearest field, from this one upwards, for which the question is answered with yes; null
// when none is.
template <class Question>
const qvPDFAcroFormField* qvPDFAcroFormField::FindUpwards(const Question& question) const {
  const qvPDFAcroFormField* field = this;
  // The field itself is the first level. A ring of parents ends after 256 steps with null, as if
  // nobody had the key.
  for (int level = 0; field && level < most_levels; ++level) {
    if (question(*field)) return field;
    field = field->Parent.Get();
  }
  return nullptr;
}

std::string_view qvPDFAcroFormField::GetFieldType() const {
  const auto* const field = FindUpwards([](auto& one) { return !one.FT.IsEmpty(); });
  return field ? field->FT.View() : std::string_view();
}

std::uint32_t qvPDFAcroFormField::GetFieldFlags() const {
  const auto* const field = FindUpwards([](auto& one) { return !one.Ff.IsEmpty(); });
  // The flags may be a reference, so the field that holds them resolves them with its own source.
  return field ? static_cast<std::uint32_t>(field->Resolve(field->Ff).ToInteger64()) : 0;
}

qvVariant qvPDFAcroFormField::GetValue() const {
  const auto* const field = FindUpwards([](auto& one) { return !one.V.IsEmpty(); });
  return field ? field->ResolveTexts(field->V) : qvVariant();
}

qvVariant qvPDFAcroFormField::GetDefaultValue() const {
  const auto* const field = FindUpwards([](auto& one) { return !one.DV.IsEmpty(); });
  return field ? field->ResolveTexts(field->DV) : qvVariant();
}

qvVariant qvPDFAcroFormField::GetWidgetValue() const {
  // A nameless entry without kids below a parent can carry a V of its own, which is then the text
  // of this widget and not the value of the field. For anything else, and for types other than the
  // two below, the result is empty.
  const bool is_mere_widget = !V.IsEmpty() && T.IsEmpty() && Kids.IsEmpty() && Parent.Get();
  const bool shows_text = is_mere_widget && (GetFieldType() == "Tx" || GetFieldType() == "Ch");
  return shows_text ? ResolveTexts(V) : qvVariant();
}

CVariantArray qvPDFAcroFormField::GetOptions() const {
  const auto* const field = FindUpwards([](auto& one) { return !one.Opt.IsEmpty(); });
  if (!field) return {};
  CVariantArray options;
  std::size_t text_bytes = 0;
  for (const qvVariant& option : field->Opt) {
    // One level of arrays is let through, so an option may be a text or a list of texts.
    options.Add(field->ResolveTexts(option, 1));
    // Many may share one long text.
    text_bytes += CountTextBytes(options[options.GetCount() - 1]);
    // The option that passes the limit is still in the list; those after it are left out.
    if (text_bytes > most_option_bytes) break;
  }
  return options;
}

std::int32_t qvPDFAcroFormField::GetMaxLength() const {
  // A 0 counts as not given and the search goes on. A negative number does end it, and is then
  // returned as 0.
  const auto* const field = FindUpwards([](auto& one) { return one.MaxLen != 0; });
  return field ? std::max(field->MaxLen, 0) : 0;
}

std::int32_t qvPDFAcroFormField::GetJustification() const {
  const auto* const field =
      FindUpwards([](auto& one) { return one.GetKeyState("Q") || one.Q != 0; });
  if (field) return field->Q;
  const qvPDFAcroFormDictionary* const form = GetForm();
  return form ? form->Q : 0;
}

void qvPDFAcroFormField::SetJustification(std::int32_t justification) {
  Q = justification;
  // The number alone can't tell a chosen 0 from a missing key, so the key is marked too.
  SetKeyModified("Q");
}

const std::string& qvPDFAcroFormField::GetDefaultAppearance() const {
  const auto* const field = FindUpwards([](auto& one) { return !one.DA.empty(); });
  if (field) return field->DA;
  const qvPDFAcroFormDictionary* const form = GetForm();
  // The result is a reference and needs something that outlives the call. The search began at this
  // field, so its own DA is known to be empty here.
  return form ? form->DA : DA;
}

const qvPDFAcroFormDictionary* qvPDFAcroFormField::GetForm() const {
  // A field without a source, or whose source belongs to something other than a document, has no
  // form; callers then use their own fallback.
  auto* const document =
      GetSource() ? dynamic_cast<qvPDFDocument*>(&GetSource()->GetOwner()) : nullptr;
  return document ? document->GetCatalog().AcroForm.Get() : nullptr;
}

qvVariant qvPDFAcroFormField::Resolve(const qvVariant& value) const {
  return GetSource() ? GetSource()->Resolve(value) : value;
}

// Texts, names and so many levels of arrays of them. Other dictionaries than streams stay what they
// are: a signature.
qvVariant qvPDFAcroFormField::ResolveTexts(const qvVariant& value, int levels) const {
  qvVariant direct = Resolve(value);
  // Only the type tells the cases apart: under a signature field the dictionary is returned as it
  // is, under others it is read as a long text.
  if (direct.GetDictionary() && GetFieldType() != "Sig")
    return qvVariant::Text(qvReadLongText(value, GetSource()));
  CVariantArray* const items = direct.GetArray();
  if (!items) return direct;
  // Arrays below the allowed depth become empty values, which also ends arrays that contain
  // themselves. With one level, [a, [b, c]] becomes a list of a and an empty value.
  if (levels == 0) return {};
  for (qvVariant& item : *items)
    item = ResolveTexts(item, levels - 1);
  return direct;
}

// ---- Moving and copying ----------------------------------------------------------------

void qvPDFAcroFormField::TakeInherited() {
  if (!Parent.Get()) return;
  FT = GetFieldType();
  if (Ff.IsEmpty() && GetFieldFlags() != 0) Ff = qvVariant::Integer(GetFieldFlags());
  // For a signature field the value isn't taken from above.
  if (V.IsEmpty() && FT != "Sig") V = GetValue();
  if (DV.IsEmpty()) DV = GetDefaultValue();
  if (Opt.IsEmpty()) Opt = GetOptions();
  MaxLen = GetMaxLength();
  // Only the fields above are asked. GetDefaultAppearance would also bring in the text of the
  // form, which isn't a parent's.
  if (const auto* const field = FindUpwards([](auto& one) { return !one.DA.empty(); }))
    DA = field->DA;
  if (Q != GetJustification()) SetJustification(GetJustification());
}

void qvPDFAcroFormField::CopyFieldKeys(const qvPDFAcroFormField& other) {
  // What counts is the value after inheritance. If both fields already come to the same flags, Ff
  // is left alone and a field without its own goes on inheriting.
  if (GetFieldFlags() != other.GetFieldFlags()) Ff = qvVariant::Integer(other.GetFieldFlags());
  if (GetMaxLength() != other.GetMaxLength()) MaxLen = other.GetMaxLength();
  TU = other.TU;
  TM = other.TM;
  // Value, default and options of a signature field are not carried over.
  if (GetFieldType() == "Sig") return;
  if (qvVariant value = other.GetValue(); value != GetValue()) V = std::move(value);
  if (qvVariant value = other.GetDefaultValue(); value != GetDefaultValue()) DV = std::move(value);
  if (CVariantArray options = other.GetOptions(); options != GetOptions()) Opt = std::move(options);
  // Rich text is compared without a search through the parents, unlike the value above.
  if (qvVariant rich = other.ResolveTexts(other.RV); rich != ResolveTexts(RV)) RV = std::move(rich);
  I = other.I;
  TI = other.TI;
  DS = other.DS;
}

namespace {

// These belong to the field and not to its widget: SplitOffField moves them to the new field, and
// CloneWidget leaves them out. A new key of fields has to be added here, or it stays with the
// widget.
constexpr std::string_view field_keys[] = {"FT", "T",  "TU", "TM",     "Ff", "V",  "DV",   "Opt",
                                           "I",  "TI", "DS", "MaxLen", "RV", "SV", "Lock", "Kids"};
// Of the additional actions, these go with the field; others stay with the widget.
constexpr std::string_view field_events[] = {"K", "F", "V", "C"};

qvRef<qvPDFAcroFormField> MakeFrom(qvDictionary keys, qvPDFSource* source) {
  auto made = qvMakeRef<qvPDFAcroFormField>();
  qvPDFContent content{qvVariant::Dictionary(std::move(keys)), nullptr};
  if (source) {
    made->Read(std::move(content), *source, 0);
  } else {
    // One that was read as a value would be written inside of whatever refers to it.
    qvPDFAcroFormField read;
    read.ReadValue(std::move(content.value));
    made->CopyFrom(read);
  }
  return made;
}

}  // namespace

// Parts a field that is its own widget into two: a new field takes the field keys, and this object
// remains as the widget below it. The list that held this one is not changed here, so putting the
// new field in its place is left to the caller.
qvRef<qvPDFAcroFormField> qvPDFAcroFormField::SplitOffField() {
  // Copied before the loop below removes the keys from this object.
  qvDictionary own = *CopyContent().value.GetDictionary();
  qvDictionary keys;
  for (const std::string_view name : field_keys) {
    if (own.Find(name)) keys.Append(name, own[name]);
    Remove(name);
  }
  const qvRef<qvPDFAcroFormField> field = MakeFrom(std::move(keys), GetSource());
  field->DA = DA;
  field->rank = rank;
  // The place in the calculation moves to the new field, whereas rank is kept by both.
  field->calculation_rank = std::exchange(calculation_rank, 0);
  for (const std::string_view event : field_events) {
    qvPDFAction* const action = AA.Get() ? AA->GetAction(event) : nullptr;
    if (!action) continue;
    field->SetAdditionalAction(event, qvRef<qvPDFAction>(action));
    SetAdditionalAction(event, nullptr);
  }
  // The members are emptied too. Once the parent is set below, the getters find type, flags and
  // value in the new field.
  FT = {};
  T = TU = TM = DS = {};
  Ff = V = DV = RV = {};
  Opt = I = {};
  TI = MaxLen = 0;
  // The new field must get the old parent first. AddKid replaces the Parent of this one, and in
  // the other order the new field would become its own parent.
  field->Parent.Set(Parent.Get());
  field->AddKid(qvRef<qvPDFAcroFormField>(this));
  return field;
}

// Makes a second widget with the same look but without name, value or parent. Whoever places it
// links it to a field, as AddKid does.
qvRef<qvPDFAcroFormField> qvPDFAcroFormField::CloneWidget() {
  qvDictionary keys = *CopyContent().value.GetDictionary();
  for (const std::string_view name : field_keys)
    keys.Remove(name);
  for (const std::string_view name : {"Parent", "P", "StructParent", "NM"})
    keys.Remove(name);
  const qvRef<qvPDFAcroFormField> clone = MakeFrom(std::move(keys), GetSource());
  // V went with the field keys. Only a text that the widget had apart from its field comes back.
  clone->V = GetWidgetValue();
  clone->BS = BS;  // links know their own file
  clone->MK = MK;
  clone->A = A;
  clone->AA = AA;
  // AA is still shared with the original at this point. SetAdditionalAction changes a copy, so the
  // original keeps its actions.
  for (const std::string_view event : field_events)
    clone->SetAdditionalAction(event, nullptr);
  // The clone has no parent to inherit from yet, so it gets what the original comes to, including
  // the defaults of the form.
  clone->DA = GetDefaultAppearance();
  clone->SetJustification(GetJustification());
  clone->drawn = drawn;
  return clone;
}

void qvPDFAcroFormField::SetAdditionalAction(std::string_view event, qvRef<qvPDFAction> action) {
  qvPDFAdditionalActions* const old = AA.Get();
  if ((old ? old->GetAction(event) : nullptr) == action.get()) return;
  // The old set may be shared with another widget, as after CloneWidget, so it is copied, changed
  // and replaced, never changed in place.
  const auto own = qvMakeRef<qvPDFAdditionalActions>();
  if (old) own->CopyFrom(*old);
  own->SetAction(event, std::move(action));
  // If no entry is left, AA is cleared instead of keeping an empty dictionary.
  const qvDictionary* const left = own->GetContent().GetDictionary();
  left && !left->IsEmpty() ? AA.Set(own) : AA.Clear();
}

// ---- Names -----------------------------------------------------------------------------

qvString qvPDFAcroFormField::GetFullName() const {
  constexpr std::size_t longest = 4096;  // long names above many fields would fill the memory
  std::string name;
  // The search serves only as a walk upwards, and its result isn't used. Names are put in front:
  // "c", then "b.c", then "a.b.c". Answering yes ends it once the name is longer than the limit,
  // and the parts further up are then missing.
  FindUpwards([&](auto& field) {
    if (!field.T.IsEmpty()) name = field.T.ToUTF8() + (name.empty() ? "" : ".") + name;
    return name.size() > longest;
  });
  return qvString::FromUTF8(name);
}

qvPDFAcroFormField* qvPDFAcroFormField::FindByFullName(const qvString& full_name) {
  const std::string own_name = GetFullName().ToUTF8();
  if (own_name == full_name.ToUTF8()) return this;
  // The names below start with the own one, so that full names can be compared: below "a", the kid
  // "b" is found as "a.b".
  const qvPDFFieldMap names = qvCollectFields(Kids, own_name + '.');
  const auto field = names.find(full_name.ToUTF8());
  return field != names.end() ? field->second : nullptr;
}

// Gives this field if it has a name, otherwise the nearest named one above, or null.
qvPDFAcroFormField* qvPDFAcroFormField::FindNamed() {
  return const_cast<qvPDFAcroFormField*>(FindUpwards([](auto& one) { return !one.T.IsEmpty(); }));
}

// A nameless one with kids only holds what these share, and is looked through.
std::vector<qvPDFAcroFormField*> qvPDFAcroFormField::ListBelow(bool named, std::size_t most) {
  struct Level {
    qvPDFAcroFormField* holder;
    std::size_t next;
  };
  std::vector<qvPDFAcroFormField*> found;
  std::unordered_set<const qvPDFAcroFormField*> holders;
  std::vector<Level> levels{{this, 0}};
  while (!levels.empty() && found.size() < most) {
    Level& level = levels.back();
    if (level.next == level.holder->Kids.GetCount()) {
      levels.pop_back();
      continue;
    }
    // The index moves on before the push below, which can move the levels and leave this reference
    // dangling.
    qvPDFAcroFormField* const kid = level.holder->Kids.Get(level.next++);
    // This field isn't among the known holders, so a kid that leads back to it is caught here.
    if (!kid || kid == this) continue;
    if (kid->T.IsEmpty() && !kid->Kids.IsEmpty()) {
      // Each holder is entered once, which ends rings and keeps a shared one from being listed
      // twice.
      if (holders.insert(kid).second) levels.push_back({kid, 0});
    } else if (kid->T.IsEmpty() != named) {
      found.push_back(kid);
    }
  }
  return found;
}

std::vector<qvPDFAcroFormField*> qvPDFAcroFormField::ListWidgets(std::size_t most) {
  if (!Kids.IsEmpty()) return ListBelow(false, most);
  // A field without kids is its own widget, but only if it has something of an annotation: a
  // subtype, a rectangle or an appearance.
  if (Subtype.IsEmpty() && Rect.IsEmpty() && AP.IsEmpty()) return {};
  return {this};
}

std::vector<qvPDFAcroFormField*> qvPDFAcroFormField::GetWidgets() {
  return ListWidgets(any_number);
}

std::vector<qvPDFAcroFormField*> qvPDFAcroFormField::GetFields() {
  return ListBelow(true, any_number);
}

// ---- Form data -------------------------------------------------------------------------

bool qvPDFAcroFormField::ImportValue(const qvPDFAcroFormField& data) {
  qvVariant value = data.ResolveTexts(data.V);
  // Without a value nothing is changed, and the caller doesn't count the field.
  if (value.IsEmpty()) return false;
  V = std::move(value);
  const qvString rich_text = qvReadLongText(data.RV, data.GetSource());
  // Rich text is replaced even by nothing, or the old one would stand beside the new value.
  RV = rich_text.IsEmpty() ? qvVariant() : qvVariant::Text(rich_text);
  // The old choice belongs to the old value.
  I.RemoveAll();
  const bool is_button = GetFieldType() == "Btn";
  for (qvPDFAcroFormField* const widget : GetWidgets()) {
    if (!is_button) {
      // The old appearance shows the old value.
      widget->AP = {};
      continue;
    }
    // A button is off unless one of its normal appearances bears the name of the value. With the
    // value "2", a widget with the states "Off" and "2" is switched on, and its neighbour with
    // "Off" and "1" stays off.
    widget->AS = "Off";
    for (const Appearance& appearance : widget->GetAppearances(PDFAppearance::Normal)) {
      if (appearance.state == V.Bytes()) widget->AS = V.Bytes();
    }
  }
  return true;
}
