/*
 * Keeps the files attached to a document: it adds, finds, removes, associates and extracts them.
 * They live in the catalog's tree of embedded files, and FindKey turns a caller's name into the
 * key that the tree really uses. Removal is the work of qvRemovedAttachment, whose constructor
 * takes the entry out and remembers what PutBack needs; adding under a taken name goes through the
 * same removal first. The catalog's AF list names files too, so removal and association keep it in
 * step with the tree.
 */
#include <algorithm>
#include <unordered_set>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/joining/new_name.h"
#include "pdf/document/metadata/files_of_pages.h"
#include "pdf/document/metadata/removed_attachment.h"
#include "pdf/document/tree.h"
#include "pdf/syntax/reading/source.h"

namespace {

// The tree's key for a name. Files write the same text in several ways, and some have several files
// of one name: all but the first are called by it with a number.
std::optional<std::string> FindKey(qvPDFTree& files, const qvString& name) {
  // The exact keys come first, narrow bytes and then wide ones, as they need no walk through the
  // tree.
  qvString narrow = name;
  narrow.NarrowIfPossible();
  for (const qvString& one : {narrow, qvString::FromWide(name.ToWide())}) {
    const std::string bytes = one.GetBytes();
    if (files.GetEntries().contains(std::string_view(bytes))) return bytes;
  }
  // Then texts are compared, whatever bytes they were written in. TakeFile must see each key in
  // the tree's order, since the number that a repeated name gets depends on those before it.
  const std::string text = name.ToUTF8();
  qvTakenNames taken;
  for (const auto& [key, value] : files.GetEntries()) {
    if (qvString::FromPDFText(taken.TakeFile(key.name)).ToUTF8() == text) return key.name;
  }
  return {};
}

// A name out of a document must not lead anywhere else.
std::string MakeFileName(const qvString& name) {
  std::string text = name.ToUTF8();
  // Without a separator find_last_of gives npos, and npos + 1 wraps to 0, so nothing is erased.
  // "a/b\c.txt" becomes "c.txt".
  text.erase(0, text.find_last_of("/\\") + 1);
  std::erase(text, '\0');
  // Empty stands for a name that can't be used; ExtractAttachment gives up on it.
  return text == "." || text == ".." ? std::string() : text;
}

// The files that the catalog says belong to the document.
CVariantArray ListAssociated(const qvPDFCatalog& catalog) {
  const qvVariant& value = catalog.Get("AF");
  const qvVariant list = catalog.GetSource() ? catalog.GetSource()->Resolve(value) : value;
  if (list.GetArray()) return *list.GetArray();
  // A single file counts as a list of one. The value goes in unresolved, so that a reference stays
  // a reference when the list is written back.
  return list.IsEmpty() ? CVariantArray() : CVariantArray{value};
}

// Files are compared by address, so a reference is first turned into the source's object of that
// number.
const qvPDFObjBase* FindLoaded(const qvPDFCatalog& catalog, const qvVariant& value) {
  const bool is_in_file = value.IsReference() && catalog.GetSource();
  return is_in_file ? catalog.GetSource()->GetObject(value.GetNumber()) : value.GetObject();
}

// Takes out the first entry for the file and writes the list back. AF stays untouched when the
// file is null or isn't listed.
void Dissociate(qvPDFCatalog& catalog, const qvPDFObjBase* file) {
  CVariantArray list = ListAssociated(catalog);
  for (std::size_t i = 0; file && i < list.GetCount(); ++i) {
    if (FindLoaded(catalog, list[i]) != file) continue;
    list.RemoveAt(i);
    return catalog.Set("AF", qvVariant::Array(std::move(list)));
  }
}

}  // namespace

qvRef<qvPDFFileSpecification> qvPDFDocument::AddEmbeddedFile(const qvString& name,
                                                             const std::filesystem::path& path,
                                                             const qvString& description,
                                                             const qvString& file_name,
                                                             std::string_view mime_type) {
  // The file is read before the document changes, so when that fails an older attachment of the
  // name stays.
  qvRef<qvPDFFileSpecification> file =
      AreAttachmentsLocked() ? nullptr : qvEmbedFile(path, description, file_name, mime_type);
  if (!file) return {};
  qvPDFCatalog& catalog = GetCatalog();
  if (!catalog.Names.Get()) catalog.Names.Set(qvMakeRef<qvPDFNamesDict>());
  qvPDFTree& files = catalog.Names->GetEmbeddedFiles();
  // The key must be looked up before the removal: the new file then takes the very key of the one
  // it replaces. Only a new name makes a key of its own bytes.
  const std::string key = FindKey(files, name).value_or(name.GetBytes());
  RemoveNamedObject(name);
  files.Set(std::string_view(key), qvVariant::Object(file));
  return file;
}

qvRef<qvPDFFileSpecification> qvPDFDocument::FindEmbeddedFile(const qvString& name) {
  qvPDFNamesDict* const names = GetCatalog().Names.Get();
  if (!names || !names->EmbeddedFiles.Get()) return {};
  qvPDFTree& files = names->GetEmbeddedFiles();
  const std::optional<std::string> key = FindKey(files, name);
  if (!key) return {};
  // Null as well when the entry holds something other than a file specification.
  return qvRef<qvPDFFileSpecification>(
      dynamic_cast<qvPDFFileSpecification*>(files.Load(std::string_view(*key)).get()));
}

bool qvPDFDocument::RemoveNamedObject(const qvString& name) {
  return bool(qvRemovedAttachment(*this, name));
}

qvRemovedAttachment::qvRemovedAttachment(qvPDFDocument& document, const qvString& name) {
  qvPDFCatalog& catalog = document.GetCatalog();
  qvPDFNamesDict* const names = catalog.Names.Get();
  if (!names || !names->EmbeddedFiles.Get()) return;
  qvPDFTree& files = names->GetEmbeddedFiles();
  const std::optional<std::string> key = FindKey(files, name);
  if (!key) return;
  was_there_ = true;
  key_ = *key;
  // The object and the raw value are both fetched while the entry still stands. PutBack writes the
  // raw value, and the comparison below needs it too.
  const qvRef<qvPDFCoreObject> object = files.Load(std::string_view(key_));
  value_ = files.Find(std::string_view(key_));
  files.Remove(std::string_view(key_));
  // Equal files are one object, which may have other names.
  if (std::ranges::any_of(files.GetEntries(),
                          [&](const auto& entry) { return entry.second == value_; }))
    return;
  // Kept before Dissociate changes the list, so that PutBack can restore it whole.
  associated_ = catalog.Get("AF");
  Dissociate(catalog, object.get());
  file_ = qvRef<qvPDFFileSpecification>(dynamic_cast<qvPDFFileSpecification*>(object.get()));
  // An icon still opens this file, so its contents must stay. With file_ null, PutBack leaves them
  // alone as well.
  if (file_ && qvHasIconOnPage(document, *file_)) file_ = nullptr;
  if (!file_) return;
  // Whoever else holds the specification is left with one that has no bytes, names or description.
  bytes_ = std::exchange(file_->EF, {});
  file_name_ = std::exchange(file_->F, {});
  wide_name_ = std::exchange(file_->UF, {});
  description_ = std::exchange(file_->Desc, {});
}

// Needs a record that did remove something: Names is used without a check, and key_ is only set
// when the file was found.
void qvRemovedAttachment::PutBack(qvPDFDocument& document) {
  if (file_) {
    file_->EF = bytes_;
    file_->F = file_name_;
    file_->UF = wide_name_;
    file_->Desc = description_;
  }
  document.GetCatalog().Names->GetEmbeddedFiles().Set(std::string_view(key_), value_);
  if (!associated_.IsEmpty()) document.GetCatalog().Set("AF", associated_);
}

void qvPDFDocument::AssociateAttachments() {
  qvPDFNamesDict* const names = GetCatalog().Names.Get();
  if (!names || !names->EmbeddedFiles.Get()) return;
  std::vector<qvRef<qvPDFFileSpecification>> files;
  for (const qvPDFTree::Key& key : names->GetEmbeddedFiles().GetKeys()) {
    const qvRef<qvPDFCoreObject> object = qvLoadAttachment(names->GetEmbeddedFiles(), key);
    if (auto* const file = dynamic_cast<qvPDFFileSpecification*>(object.get()))
      files.emplace_back(file);
  }
  qvPDFAlternates& alternates = save_settings_.alternates;
  // The list is read from and written to the catalog that the alternates of the save give, not the
  // document's own.
  qvPDFCatalog& catalog = alternates.Of(GetCatalog());
  CVariantArray list = ListAssociated(catalog);
  std::unordered_set<const qvPDFObjBase*> listed;
  for (const qvVariant& value : list)
    listed.insert(FindLoaded(catalog, value));
  for (const qvRef<qvPDFFileSpecification>& file : files) {
    // The insertion fails for a file that is already listed and for one that the tree has under a
    // second name, so neither is added again.
    if (!listed.insert(file.get()).second) continue;
    if (file->AFRelationship.IsEmpty()) alternates.Of(*file).AFRelationship = "Unspecified";
    list.Add(qvVariant::Object(file));
  }
  if (!list.IsEmpty()) catalog.Set("AF", qvVariant::Array(std::move(list)));
}

bool qvPDFDocument::ExtractAttachment(const qvString& name, const std::filesystem::path& folder) {
  if (AreAttachmentsLocked()) return false;
  const qvRef<qvPDFFileSpecification> file = FindEmbeddedFile(name);
  // The name on disk comes from the caller's name, not from the one inside the specification. An
  // existing path in the folder is handled by SaveEmbeddedFile.
  const std::string file_name = MakeFileName(name);
  return file && !file_name.empty() && file->SaveEmbeddedFile(folder / file_name);
}
