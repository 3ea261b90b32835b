/*
 * Brings what the catalog of one document says into the catalog of another. JoinAll goes through a
 * table of keys and calls the method of each row, in an order that the methods rely on. Where the
 * own document lacks a form, layers or structure, the other's object is taken whole; otherwise
 * entries are added, and names that clash are changed along with what calls them. References mean
 * nothing outside their file, so TakeOver turns them into objects first. New names of places
 * gather in links_, and log_ collects what the caller should tell.
 */
#include "pdf/document/joining/catalog_join.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "pdf/document/catalog.h"
#include "pdf/document/forms/field_renaming.h"
#include "pdf/document/joining/joined_scripts.h"
#include "pdf/document/joining/new_name.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/document/structure/structure.h"
#include "pdf/syntax/reading/source.h"

namespace {

// What a value of another file leads to, as an object that goes on reading from there. Names,
// texts and numbers are the same everywhere.
qvVariant TakeOver(const qvVariant& value, qvPDFSource* source, std::string_view type_name) {
  if (!value.IsReference() && !value.GetArray() && !value.GetDictionary()) return value;
  // The link gets the source first, since an object number such as 12 stands for another object in
  // each file. What can't be loaded becomes an empty value instead of a reference into the wrong
  // file.
  qvPDFLink<qvPDFObjBase> link;
  link.SetOrigin(source, type_name);
  link.SetValue(value);
  return link.Get() ? qvVariant::Object(qvRef<qvPDFObjBase>(link.Get())) : qvVariant();
}

// The same for the items of an array, and of those inside it.
qvVariant TakeOverItems(const qvVariant& value, qvPDFSource* source, std::string_view type_name) {
  if (!value.GetArray()) return TakeOver(value, source, type_name);
  // Works on a copy, so the other document's array keeps its references. Only arrays that stand
  // here directly are entered; a reference to one goes to TakeOver as a single object.
  CVariantArray items = *value.GetArray();
  for (qvVariant& item : items)
    item = TakeOverItems(item, source, type_name);
  return qvVariant::Array(std::move(items));
}

qvVariant Resolve(const qvPDFCoreObject& holder, const qvVariant& value) {
  // A holder without a source has no file in which a reference could be looked up, so its value is
  // given back as it is.
  return holder.GetSource() ? holder.GetSource()->Resolve(value) : value;
}

qvPDFNamesDict& GetNames(qvPDFCatalog& catalog) {
  if (!catalog.Names.Get()) catalog.Names.Set(qvMakeRef<qvPDFNamesDict>());
  return *catalog.Names.Get();
}

}  // namespace

// ---- The table -------------------------------------------------------------------------

struct qvPDFCatalogJoin::Row {
  std::string_view key;
  void (qvPDFCatalogJoin::*join)() = nullptr;  // null: what the own document says stays
  bool needs_pages = false;                    // those that are only drawn on others bring none
};

// In the order in which they are joined: what leads to something by its name comes behind it.
std::span<const qvPDFCatalogJoin::Row> qvPDFCatalogJoin::GetRows() {
  using Join = qvPDFCatalogJoin;
  // JoinPlaces and JoinOldPlaces fill the table of new names before JoinBookmarks uses it.
  // JoinForms has to run before JoinScripts and JoinActions: it renames fields in the scripts of
  // each catalog separately, and once those are mixed, a name such as "price" no longer tells
  // whose field it means. KeepView comes before JoinLayers, which may set PageMode again.
  static constexpr Row rows[] = {
      {"PageMode", &Join::KeepView},
      // With that one, or as the own document has them.
      {"PageLayout"},
      {"ViewerPreferences"},
      {"Lang"},
      {"Names/Dests", &Join::JoinPlaces},
      {"Dests", &Join::JoinOldPlaces},
      {"Outlines", &Join::JoinBookmarks, true},
      {"Names/EmbeddedFiles", &Join::JoinAttachments},
      {"AF", &Join::JoinAssociatedFiles},
      {"AcroForm", &Join::JoinForms},
      {"Names/JavaScript", &Join::JoinScripts},
      {"AA", &Join::JoinActions},
      {"OCProperties", &Join::JoinLayers},
      {"StructTreeRoot", &Join::JoinStructure, true},
      {"Threads", &Join::JoinThreads, true},
      {"Extensions", &Join::JoinExtensions},
      // With those above, or by the save.
      {"Names"},
      {"MarkInfo"},
      {"PageLabels"},
      {"Pages"},
      {"Version"},
      {"Metadata"},
      {"OutputIntents"},
      // What is done with the whole document, and where it comes from.
      {"Type"},
      {"OpenAction"},
      {"URI"},
      {"FDF"},
      {"Names/Pages"},
      {"Perms"},
  };
  return rows;
}

bool qvPDFCatalogJoin::Knows(std::string_view key) {
  // Also true for rows without a method, since leaving the own value alone is a decision about
  // that key too.
  return std::ranges::find(GetRows(), key, &Row::key) != GetRows().end();
}

qvPDFCatalogJoin::qvPDFCatalogJoin(qvPDFDocument& own, qvPDFDocument& other)
    : own_document_(own),
      other_document_(other),
      own_(own.GetCatalog()),
      other_(other.GetCatalog()) {}

std::string qvPDFCatalogJoin::JoinAll(std::optional<qvPDFPagesInstead> pages,
                                      qvPDFDocument::FieldNames names) {
  // With pages given, the other document is only drawn on the own pages. Bookmarks, structure and
  // threads are then skipped, and KeepView and JoinForms act differently.
  are_drawn_ = pages.has_value();
  if (pages) pages_ = *std::move(pages);
  names_ = names;
  for (const Row& row : GetRows()) {
    if (row.join && !(are_drawn_ && row.needs_pages)) (this->*row.join)();
  }
  return std::move(log_);
}

// ---- How the document is shown ---------------------------------------------------------

// Who draws a document on the pages of another one goes on with the first, as it was set up.
void qvPDFCatalogJoin::KeepView() {
  if (!are_drawn_) return;
  const auto keep = [](auto& own, const auto& other) {
    if (!other.IsEmpty()) own = other;
  };
  const bool has_layers = own_.OCProperties.Get() && !own_.OCProperties->OCGs.IsEmpty();
  // An own document with layers keeps its PageMode; without any it takes the other's, unless that
  // is empty.
  if (!has_layers) keep(own_.PageMode, other_.PageMode);
  keep(own_.PageLayout, other_.PageLayout);
  // Starts empty, so that the result has only the other document's preferences, with its
  // references taken over. They replace the own ones as a whole and aren't mixed with them.
  qvVariant preferences;
  AddMissingKeys(preferences, other_.ViewerPreferences);
  keep(own_.ViewerPreferences, preferences);
  if (other_.Lang.IsEmpty()) return;
  // Has to happen before Lang is overwritten in the last line: the own elements still need the old
  // language, which from then on is no longer that of the document.
  if (qvPDFStructTreeRoot* const root = own_.StructTreeRoot.Get())
    KeepLanguage(*root, own_.Lang, other_.Lang);
  own_.Lang = other_.Lang;
}

// ---- Named places ----------------------------------------------------------------------

// Places lead to where their pages are from now on.
qvVariant qvPDFCatalogJoin::TakeAlong(const qvVariant& value, qvPDFSource* source,
                                      std::string_view type_name) {
  qvVariant taken = TakeOver(value, source, type_name);
  // Only destinations are changed; files and structure elements pass through as they were taken.
  if (auto* const place = dynamic_cast<qvPDFDestination*>(taken.GetObject())) links_.Follow(*place);
  return taken;
}

void qvPDFCatalogJoin::JoinTrees(qvPDFTree& own, qvPDFTree& other, std::string_view type_name,
                                 NewNames& new_names) {
  // Starts with the names of the own tree and also learns each one given out here, so that two
  // entries of the other tree can't end up under one name.
  qvTakenNames taken(own);
  const bool has_files = type_name == "FileSpecification";
  for (const auto& [key, value] : other.GetEntries()) {
    const std::string name = has_files ? taken.TakeFile(key.name) : taken.Take(key.name);
    // Only changed names are noted. A name that is missing from the table therefore means that
    // links may keep it.
    if (name != key.name) new_names[key.name] = name;
    own.Set(std::string_view(name), TakeAlong(value, other.GetSource(), type_name));
  }
}

void qvPDFCatalogJoin::JoinPlaces() {
  qvPDFNamesDict* const names = other_.Names.Get();
  if (names && names->Dests.Get())
    JoinTrees(GetNames(own_).GetDests(), names->GetDests(), "Destination", links_.new_names);
}

// The older form: a dictionary. Links call its places by a name instead of a text.
void qvPDFCatalogJoin::JoinOldPlaces() {
  const qvVariant others = Resolve(other_, other_.Dests);
  if (others.GetDictionary() && !others.GetDictionary()->IsEmpty()) {
    qvVariant places = Resolve(own_, own_.Dests);
    if (!places.GetDictionary()) places = qvVariant::Dictionary({});
    std::unordered_set<std::string> taken;
    for (const auto& [key, value] : *places.GetDictionary())
      taken.emplace(key.View());
    for (const auto& [key, value] : *others.GetDictionary()) {
      const std::string old_name(key.View());
      const std::string name =
          qvMakeNewName(old_name, [&](const std::string& text) { return taken.contains(text); });
      taken.insert(name);
      // The slash keeps the two kinds apart in one table: the text "intro" may lead to an entry of
      // the name tree and the name /intro to one of this dictionary, and each can get a different
      // new name.
      if (name != old_name) links_.new_names['/' + old_name] = name;
      places.GetDictionary()->Append(std::string_view(name),
                                     TakeAlong(value, other_.GetSource(), "Destination"));
    }
    own_.Dests = std::move(places);
  }
  // Also runs when the other document has no such dictionary, because the names that JoinPlaces
  // changed have to reach the links on the pages too. Before this point the table of new names
  // would be incomplete.
  links_.Follow(other_document_.GetPageList());
}

void qvPDFCatalogJoin::JoinBookmarks() {
  qvPDFBookmark* const other = other_.Outlines.Get();
  if (!other) return;
  links_.Follow(*other);
  // The root itself can be taken only when there is no own one and FindBody finds nothing in the
  // other; in all other cases its bookmarks move one by one.
  if (!own_.Outlines.Get() && !other->FindBody())
    return own_.Outlines.Set(qvRef<qvPDFBookmark>(other));
  // These references keep the bookmarks alive between RemoveChildren, which takes them from the
  // old root, and AddChild, which gives them a new one.
  const std::vector<qvRef<qvPDFBookmark>> bookmarks = other->GetChildren();
  if (bookmarks.empty()) return;
  other->RemoveChildren();
  qvPDFBookmark& root = own_.NeedOutlines();
  for (const qvRef<qvPDFBookmark>& bookmark : bookmarks)
    root.AddChild(bookmark);
}

void qvPDFCatalogJoin::JoinAttachments() {
  qvPDFNamesDict* const names = other_.Names.Get();
  // JoinTrees wants a place for changed names, but nothing reads them here.
  NewNames ignored;
  if (names && names->EmbeddedFiles.Get())
    JoinTrees(GetNames(own_).GetEmbeddedFiles(), names->GetEmbeddedFiles(), "FileSpecification",
              ignored);
}

void qvPDFCatalogJoin::JoinLists(std::string_view key, std::string_view type_name) {
  const qvVariant others = Resolve(other_, other_.Get(key));
  if (!others.GetArray()) return;
  qvVariant all = Resolve(own_, own_.Get(key));
  // A missing own list starts empty. The other's items come behind the own ones, and duplicates
  // aren't looked for.
  if (!all.GetArray()) all = qvVariant::Array({});
  for (const qvVariant& item : *others.GetArray())
    all.GetArray()->Add(TakeOver(item, other_.GetSource(), type_name));
  own_.Set(key, std::move(all));
}

void qvPDFCatalogJoin::JoinExtensions() {
  qvVariant extensions = own_.Get("Extensions");
  AddMissingKeys(extensions, other_.Get("Extensions"));
  // Without extensions on either side the key isn't written, so no empty one appears.
  if (!extensions.IsEmpty()) own_.Set("Extensions", std::move(extensions));
}

// ---- Forms -----------------------------------------------------------------------------

namespace {

using Fields = qvPDFObjArray<qvPDFAcroFormField>;

void PutBelow(Fields& fields, std::string_view name) {
  auto parent = qvMakeRef<qvPDFAcroFormField>();
  parent->T = qvString::FromBytes(name);
  for (std::size_t i = 0; i < fields.GetCount(); ++i) {
    // The field objects stay the same and only their full names change: below "A", the field
    // "price" becomes "A.price". Lists that point to them, such as the order of calculation,
    // therefore remain valid.
    if (fields.Get(i)) parent->AddKid(qvRef<qvPDFAcroFormField>(fields.Get(i)));
  }
  fields.RemoveAll();
  fields.Add(std::move(parent));
}

void RenameClashing(Fields& fields, const Fields& others) {
  std::unordered_set<std::string> other_names;
  std::unordered_set<std::string> all_names;
  for (std::size_t i = 0; i < others.GetCount(); ++i) {
    if (others.Get(i)) other_names.insert(others.Get(i)->T.ToUTF8());
  }
  // A new name has to be free on both sides, or it would solve one clash and cause another. Only
  // the names at the top are compared, since the names below begin with them and change along.
  all_names = other_names;
  for (std::size_t i = 0; i < fields.GetCount(); ++i) {
    if (fields.Get(i)) all_names.insert(fields.Get(i)->T.ToUTF8());
  }
  for (std::size_t i = 0; i < fields.GetCount(); ++i) {
    qvPDFAcroFormField* const field = fields.Get(i);
    if (!field || !other_names.contains(field->T.ToUTF8())) continue;
    const std::string name = qvMakeNewName(
        field->T.ToUTF8(), [&](const std::string& text) { return all_names.contains(text); });
    // Noted at once, so that a second field with the same old name gets a different new one.
    all_names.insert(name);
    field->T = qvString::FromUTF8(name);
  }
}

void ResolveFieldNames(Fields& own, Fields& other, qvPDFDocument::FieldNames names) {
  using enum qvPDFDocument::FieldNames;
  // Own and other mean the first and the second list here, which JoinForms may pass the other way
  // round. PrefixBoth meets the first two conditions and puts both lists below a new field.
  if (names == PrefixOwn || names == PrefixBoth) PutBelow(own, "A");
  if (names == PrefixOther || names == PrefixBoth) PutBelow(other, "B");
  if (names == RenameOwn) RenameClashing(own, other);
  if (names == RenameOther) RenameClashing(other, own);
}

// "/Helv 12 Tf 0 g" with another font.
void RenameFont(std::string& appearance, std::string_view old_name, std::string_view new_name) {
  const std::string old_word = '/' + std::string(old_name);
  const std::size_t place = appearance.find(old_word);
  const std::size_t end = place + old_word.size();
  // Must be tested first, because end has no meaning when nothing was found. The character behind
  // has to end the name, so that a search for /Helv doesn't change the front part of /HelvBold.
  // The slash itself stays in place.
  if (place == appearance.npos ||
      (end < appearance.size() &&
       !qvPDFLexer::IsDelimiter(static_cast<std::uint8_t>(appearance[end]))))
    return;
  appearance.replace(place + 1, old_name.size(), new_name);
}

}  // namespace

// What the texts of fields call by name. A font of another kind than the one that has the name
// already gets a new one.
void qvPDFCatalogJoin::JoinFonts(qvPDFAcroFormDictionary& own, qvPDFAcroFormDictionary& other) {
  const auto base_font = [](qvPDFResource& font) {
    const qvPDFContent content = font.CopyContent();
    return content.value.GetDictionary() ? (*content.value.GetDictionary())["BaseFont"]
                                         : qvVariant();
  };
  for (const auto& [key, link] : other.DR.GetLinks()) {
    qvRef<qvPDFResource> resource(link.Get());
    if (!resource) continue;
    qvPDFResource* const known = own.DR.Lookup(key.name, key.type);
    // A name that is free in the own form can be used unchanged, and no field has to be touched.
    if (!known) {
      own.DR.SetAt(key.name, std::move(resource));
      continue;
    }
    // Under the same name, fonts with an equal BaseFont count as the same one, and the own font
    // serves both forms. Of other kinds of resources the own one also stays.
    if (key.type != ResourceType::Font || base_font(*known) == base_font(*resource)) continue;
    const std::string name = own.DR.MakeName(key.type);
    own.DR.SetAt(name, std::move(resource));
    // Reaches all levels of the other form, since each field may have a DA of its own. At this
    // time the two lists of fields are still separate, so own fields that use the same font name
    // aren't changed.
    qvForEachField(other.Fields, [&, &old_name = key.name](qvPDFAcroFormField& field) {
      RenameFont(field.DA, old_name, name);
    });
  }
}

// Such a description has all fields of its form, and readers that know it show no others.
void qvPDFCatalogJoin::JoinXFA(qvPDFAcroFormDictionary& own, qvPDFAcroFormDictionary& other) {
  if (own.XFA.IsEmpty() && other.XFA.IsEmpty()) return;
  if (other.Fields.IsEmpty()) return;
  if (own.Fields.IsEmpty()) {
    // Only the other form has fields, so its description is the one that fits. It may be an array
    // of names and streams, which is why each item is taken over.
    own.XFA = TakeOverItems(Resolve(other, other.XFA), other.GetSource(), "PDFCoreObject");
    return;
  }
  own.XFA = {};
  log_ += "The XFA description of a form is left out: the document has the fields of two forms\n";
}

void qvPDFCatalogJoin::JoinForms() {
  qvPDFAcroFormDictionary* const other = other_.AcroForm.Get();
  if (!other) return;
  qvPDFAcroFormDictionary* const own = own_.AcroForm.Get();
  // Without an own form nothing can clash: the other one moves as it is, with its names, fonts and
  // defaults.
  if (!own) return own_.AcroForm.Set(qvRef<qvPDFAcroFormDictionary>(other));
  // What the fields inherit from their form goes with them.
  for (std::size_t i = 0; i < other->Fields.GetCount(); ++i) {
    qvPDFAcroFormField* const field = other->Fields.Get(i);
    // Has to come before JoinFonts, which renames fonts only in the fields' own DA. A field that
    // still relied on its form would afterwards fall back on the DA of the own form and its fonts.
    if (field && field->DA.empty()) field->DA = other->DA;
    // If the other form has Q 0 and the own one 2, a field that says nothing would jump from left
    // to right, so 0 is written into it. Fields further down inherit it from the top ones, and
    // with equal values nothing needs to be said.
    if (field && !field->GetKeyState("Q") && other->Q != own->Q) field->SetJustification(other->Q);
  }
  JoinFonts(*own, *other);
  JoinXFA(*own, *other);
  // Both note the old names now, before the next step changes any.
  qvPDFFieldRenaming own_names(own->Fields);
  qvPDFFieldRenaming other_names(other->Fields);
  if (are_drawn_)
    ResolveFieldNames(other->Fields, own->Fields, names_);
  else
    ResolveFieldNames(own->Fields, other->Fields, names_);
  // Each renaming follows only its own catalog, and before the fields come together. Afterwards
  // this walk would also meet the other document's fields, and change a "price" in their actions
  // that means a different field.
  own_names.Follow(own_);
  other_names.Follow(other_);
  for (std::size_t i = 0; i < other->Fields.GetCount(); ++i) {
    if (other->Fields.Get(i)) own->Fields.Add(qvRef<qvPDFAcroFormField>(other->Fields.Get(i)));
  }
  // The other's calculations come behind the own ones, so the order within each document is kept.
  for (std::size_t i = 0; i < other->CO.GetCount(); ++i) {
    if (other->CO.Get(i)) own->CO.Add(qvRef<qvPDFAcroFormField>(other->CO.Get(i)));
  }
  own->NeedAppearances |= other->NeedAppearances;
  // The flags are bits: a form with signatures (1) and one that may only be appended to (2) give
  // 3.
  own->SigFlags |= other->SigFlags;
}

// ---- Scripts ---------------------------------------------------------------------------

void qvPDFCatalogJoin::JoinScripts() {
  qvJoinNamedScripts(own_, other_document_, log_);
}

void qvPDFCatalogJoin::JoinActions() {
  // Where both documents have a form, JoinForms has already put the new field names into these
  // actions.
  qvJoinDocumentActions(own_, other_);
}

// ---- Layers ----------------------------------------------------------------------------

void qvPDFCatalogJoin::JoinLayers() {
  using Groups = qvPDFObjArray<qvPDFOptionalContentGroup>;
  qvPDFOptionalContentPropertiesDictionary* const other = other_.OCProperties.Get();
  if (!other || other->OCGs.IsEmpty()) return;
  own_.PageMode = "UseOC";
  qvPDFOptionalContentPropertiesDictionary* const own = own_.OCProperties.Get();
  if (!own) return own_.OCProperties.Set(qvRef<qvPDFOptionalContentPropertiesDictionary>(other));

  qvPDFOptionalContentConfigurationDictionary& own_view = own->GetConfiguration();
  qvPDFOptionalContentConfigurationDictionary& other_view = other->GetConfiguration();
  // Each layer stays as it was, whatever state is the usual one in the two documents.
  const bool is_off = other_view.BaseState == "OFF";
  std::unordered_set<const qvPDFOptionalContentGroup*> exceptions;
  // The list that matters is the one against the usual state: ON where layers are usually off, OFF
  // otherwise. A BaseState other than "OFF" counts as on.
  const Groups& switched = is_off ? other_view.ON : other_view.OFF;
  for (std::size_t i = 0; i < switched.GetCount(); ++i)
    exceptions.insert(switched.Get(i));
  const bool is_own_off = own_view.BaseState == "OFF";
  for (std::size_t i = 0; i < other->OCGs.GetCount(); ++i) {
    const qvRef<qvPDFOptionalContentGroup> group(other->OCGs.Get(i));
    if (!group) continue;
    own->OCGs.Add(group);
    // Off is a layer that is listed while on is usual, or not listed while off is usual. It is
    // then noted in the own view only if that differs from the usual state there: a layer that was
    // off without being listed goes into OFF when the own layers are usually on.
    const bool is_group_off = exceptions.contains(group.get()) != is_off;
    if (is_group_off != is_own_off) (is_own_off ? own_view.ON : own_view.OFF).Add(group);
  }
  for (std::size_t i = 0; i < other_view.Locked.GetCount(); ++i) {
    if (auto* const group = other_view.Locked.Get(i))
      own_view.Locked.Add(qvRef<qvPDFOptionalContentGroup>(group));
  }
  for (std::size_t i = 0; i < other_view.AS.GetCount(); ++i) {
    if (auto* const rule = other_view.AS.Get(i))
      own_view.AS.Add(qvRef<qvPDFUsageApplicationDictionary>(rule));
  }
  // Order can have arrays inside arrays, with texts as labels; TakeOverItems keeps that shape and
  // replaces just the groups.
  for (const qvVariant& item : other_view.Order)
    own_view.Order.Add(TakeOverItems(item, other_view.GetSource(), "OCG"));
  for (const qvVariant& item : other_view.RBGroups)
    own_view.RBGroups.Add(TakeOverItems(item, other_view.GetSource(), "OCG"));
}

// ---- Structure -------------------------------------------------------------------------

void qvPDFCatalogJoin::AddMissingKeys(qvVariant& own, const qvVariant& other) {
  const qvVariant others = Resolve(other_, other);
  if (!others.GetDictionary()) return;
  // Only now is the own value touched, so it stays as it was when the other has no dictionary. If
  // it was a reference, the dictionary itself takes its place. Keys that both have keep the own
  // value.
  own = Resolve(own_, own);
  if (!own.GetDictionary()) own = qvVariant::Dictionary({});
  for (const auto& [name, value] : *others.GetDictionary()) {
    if (!own.GetDictionary()->Find(name))
      own.GetDictionary()->Append(name, TakeOver(value, other_.GetSource(), "PDFCoreObject"));
  }
}

namespace {

// Pages, forms, pictures and annotations name their entries in the parent tree by number.
class KeyChanger {
 public:
  explicit KeyChanger(const std::map<std::int64_t, std::int32_t>& new_keys) : new_keys_(new_keys) {}

  void Change(qvPDFSource& source) const {
    // Starts at 1 because number 0 is never an object in a PDF file. Objects in memory are changed
    // there; of the rest only the content is read first, and just those with one of the two keys
    // are loaded, which spares loading a whole file.
    for (std::uint32_t number = 1; number < source.GetXref().GetXrefSize(); ++number) {
      qvRef<qvPDFObjBase> object(source.GetObject(number));
      if (!object) {
        qvPDFContent content;
        if (!source.GetXref().hasOffsetEntry(number) || !source.ReadContent(number, content))
          continue;
        const qvDictionary* const keys = content.value.GetDictionary();
        if (!keys || !(keys->Find("StructParents") || keys->Find("StructParent"))) continue;
        object = source.LoadObject(number);
      }
      if (auto* const page = dynamic_cast<qvPDFPage*>(object.get())) Change(*page);
      if (auto* const core = dynamic_cast<qvPDFCoreObject*>(object.get())) Change(*core);
    }
  }
  template <class Object>
  void Change(Object& object) const {
    // Old and new numbers overlap, so an object may be changed only once: with 0 now 5 and 5 now
    // 10, a second pass would make 10 out of 0. A number without a new one is removed, since it
    // would lead to an entry of the own document.
    for (const char* name : {"StructParents", "StructParent"}) {
      const qvVariant& value = object.Get(name);
      if (!value.IsNumber()) continue;
      const auto found = new_keys_.find(value.ToInteger64());
      if (found != new_keys_.end())
        object.Set(name, qvVariant::Integer(found->second));
      else
        object.Remove(name);
    }
  }

 private:
  const std::map<std::int64_t, std::int32_t>& new_keys_;
};

// Could its kids stand in another document's element as well?
bool IsMereDocument(const qvPDFStructTreeRoot& root, qvPDFStructTreeElement& element) {
  for (std::size_t i = 0; i < element.GetKidCount(); ++i) {
    const qvPDFStructTreeElement* const kid = element.GetKid(i);
    // Content and objects that hang directly on the element need it as their parent, so it can't
    // be dropped.
    if (!kid || kid->IsContent() || kid->IsObject()) return false;
  }
  // The caller moves only the kids, and whatever the element says itself would be lost. Its
  // language is not tested here but by JoinElements.
  return root.GetRole(element) == "Document" && element.ID.empty() && element.A.IsEmpty() &&
         element.C.IsEmpty() && element.T.IsEmpty() && element.Alt.IsEmpty() &&
         element.E.IsEmpty() && element.ActualText.IsEmpty();
}

// Some elements don't say on which page their content is. In a document of one page they need not;
// among others, readers would look for it on all of them.
void NameOnlyPage(qvPDFDocument& document) {
  qvPDFStructTreeRoot* const root = document.GetCatalog().StructTreeRoot.Get();
  if (!root || document.GetPageCount() != 1) return;
  std::vector<qvPDFStructTreeNode*> open{root};
  // Each element is visited once, which also ends the walk when a broken tree leads in a circle.
  std::unordered_set<const qvPDFStructTreeNode*> known{root};
  while (!open.empty()) {
    qvPDFStructTreeNode& node = *open.back();
    open.pop_back();
    bool has_content = false;
    for (std::size_t i = 0; i < node.GetKidCount(); ++i) {
      qvPDFStructTreeElement* const kid = node.GetKid(i);
      if (!kid || kid->IsContent() || kid->IsObject())
        has_content = true;
      else if (known.insert(kid).second)
        open.push_back(kid);
    }
    // The cast gives null for the root, which is no element and gets no page.
    auto* const element = has_content ? dynamic_cast<qvPDFStructTreeElement*>(&node) : nullptr;
    // What it says may lead nowhere, and not every reader asks the elements above.
    if (element && !document.FindPage(element->GetSource(), element->GetPageValue()))
      element->SetPage(document.GetPagePtr(0));
  }
}

void MoveKids(qvPDFStructTreeNode& from, qvPDFStructTreeElement& to) {
  for (std::size_t i = 0; i < from.GetKidCount(); ++i) {
    if (from.GetKid(i)) to.AddKid(qvRef<qvPDFStructTreeElement>(from.GetKid(i)));
  }
}

}  // namespace

// Where the joined document as a whole has another language, the elements say theirs.
void qvPDFCatalogJoin::KeepLanguage(qvPDFStructTreeRoot& root, const qvString& language,
                                    const qvString& language_of_all) {
  if (language.IsEmpty() || language.IsEqual(language_of_all)) return;
  for (std::size_t i = 0; i < root.GetKidCount(); ++i) {
    // The topmost elements are enough, as those below inherit the language from them. When a
    // German document joins an English one, its top elements get German, except those that already
    // name a language.
    if (root.GetKid(i) && root.GetKid(i)->Lang.IsEmpty()) root.GetKid(i)->Lang = language;
  }
}

// Readers want one element below the root, so what two documents have there becomes one.
void qvPDFCatalogJoin::JoinElements(qvPDFStructTreeRoot& own, qvPDFStructTreeRoot& other) {
  qvPDFStructTreeElement& document = own.GetDocumentElement();
  qvPDFStructTreeElement* const only = other.GetKidCount() == 1 ? other.GetKid(0) : nullptr;
  // A sole Document element without anything of its own is dropped and its kids move up, so that
  // no Document stands inside another. KeepLanguage has run by now: an element that differs in
  // language is kept, and its language with it.
  const bool is_same = only && IsMereDocument(other, *only) &&
                       (only->Lang.IsEmpty() || only->Lang.IsEqual(document.Lang));
  MoveKids(is_same ? static_cast<qvPDFStructTreeNode&>(*only) : other, document);
}

void qvPDFCatalogJoin::JoinStructure() {
  // Both calls stand before the returns below, because elements of the own document need their
  // page named even if the other has no structure, and those of the other even if its root is
  // taken whole.
  NameOnlyPage(own_document_);
  NameOnlyPage(other_document_);
  qvPDFStructTreeRoot* const other = other_.StructTreeRoot.Get();
  if (!other) return;
  if (own_.MarkInfo.IsEmpty()) own_.MarkInfo = Resolve(other_, other_.MarkInfo);
  KeepLanguage(*other, other_.Lang, own_.Lang);
  qvPDFStructTreeRoot* const own = own_.StructTreeRoot.Get();
  if (!own) return own_.StructTreeRoot.Set(qvRef<qvPDFStructTreeRoot>(other));

  // Has to be done before the loop: a number that has no entry in the other tree by then gets no
  // new key, and KeyChanger removes it from its object.
  own->CompleteParentTree(own_document_);
  other->CompleteParentTree(other_document_);
  std::map<std::int64_t, std::int32_t> new_keys;
  qvPDFTree& parents = other->GetParentTree();
  for (const auto& [key, value] : parents.GetEntries()) {
    // Of a page it is a list, whose numbers mean nothing in the own file.
    const qvVariant list = Resolve(*other, value);
    // Entries get the next place in the own tree, and the map notes where: what was 0 may now be
    // 7. A list is taken over item by item, while a single element goes on as the value that leads
    // to it.
    new_keys[key.number] = own->AddParentTreeEntry(
        TakeOverItems(list.GetArray() ? list : value, parents.GetSource(), "StructTreeElem"));
  }
  const KeyChanger changer(new_keys);
  for (const auto& source : other_document_.GetSources())
    changer.Change(*source);
  qvPDFPageList& pages = other_document_.GetPageList();
  for (std::size_t i = 0; i < pages.GetCount(); ++i) {
    // The walk through the sources goes by object numbers from 1 on. Pages that answer 0 here are
    // changed separately, and the others must not be changed again.
    if (pages.GetSourceNumber(i) == 0) changer.Change(*pages.Get(i));
  }

  JoinElements(*own, *other);
  // Roles and classes that both documents define keep the own definition.
  AddMissingKeys(own->RoleMap, other->RoleMap);
  AddMissingKeys(own->ClassMap, other->ClassMap);
  if (other->IDTree.Get()) {
    if (!own->IDTree.Get()) own->IDTree.Set(qvMakeRef<qvPDFTree>("StructTreeElem"));
    NewNames ignored;
    JoinTrees(*own->IDTree.Get(), *other->IDTree.Get(), "StructTreeElem", ignored);
  }
}
