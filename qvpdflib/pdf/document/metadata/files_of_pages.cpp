/*
 * Works out which attachments belong to pages, by the page's AF key or by an icon on it, and keeps
 * that in step with the document's tree. qvGiveFilesToPages writes the other attachments into the
 * pages before documents are joined. qvNoteFilesOfLostPage remembers the files of a page before it
 * goes, and qvLeaveOutFilesOfPages uses these notes at a save to drop attachments whose pages
 * aren't written. Files are compared by address, so references are held while addresses are in
 * use, and qvLoadAttachment gives entries objects of their own.
 */
#include "pdf/document/metadata/files_of_pages.h"

#include <algorithm>
#include <iterator>
#include <unordered_set>

#include "pdf/document/annotations/annot_ex.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/document/tree.h"
#include "pdf/syntax/reading/source.h"

namespace {

constexpr const char* files_key = "AF";

qvPDFTree* FindAttachments(qvPDFDocument& document) {
  qvPDFNamesDict* const names = document.GetCatalog().Names.Get();
  // EmbeddedFiles is asked first, so that a mere look doesn't call for a tree where there is none.
  return names && names->EmbeddedFiles.Get() ? &names->GetEmbeddedFiles() : nullptr;
}

using Files = std::vector<qvRef<qvPDFObjBase>>;

// The files that the value lists: one, or an array of them, in place or as an object.
Files ReadFiles(const qvVariant& value, qvPDFSource* source) {
  if (value.IsEmpty()) return {};
  // An array can be an object of its own, as the one that qvGiveFilesToPages shares among pages.
  // It is unpacked with its own source, since its references count there.
  const auto* const shared = dynamic_cast<const qvPDFCoreObject*>(value.GetObject());
  if (shared && shared->GetContent().GetArray())
    return ReadFiles(shared->GetContent(), shared->GetSource());
  const qvVariant list = source ? source->Resolve(value) : value;
  const CVariantArray values = list.GetArray() ? *list.GetArray() : CVariantArray{value};
  Files files;
  for (const qvVariant& file : values) {
    // An entry that can't be loaded may give a null here; ReadFilesOf takes such entries out.
    files.push_back(file.IsReference() && source
                        ? source->LoadObject(file.GetNumber(), "FileSpecification")
                        : qvRef<qvPDFObjBase>(file.GetObject()));
  }
  return files;
}

Files ReadFilesWithIcons(qvPDFPage& page) {
  Files files;
  for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
    const auto* const icon = dynamic_cast<const qvPDFAnnotEx*>(page.GetAnnot(i));
    // An icon without a file adds a null.
    if (icon && icon->Subtype == "FileAttachment") files.emplace_back(icon->comment->FS.Get());
  }
  return files;
}

// Those that the page names as its own, and those whose icons it shows.
Files ReadFilesOf(qvPDFPage& page) {
  Files files = ReadFiles(page.Get(files_key), page.GetSource());
  std::ranges::move(ReadFilesWithIcons(page), std::back_inserter(files));
  std::erase(files, nullptr);
  return files;
}

bool MayHaveFiles(qvPDFPageList& pages) {
  // Asked before pages are gone through one by one, so that this can be skipped when neither key
  // turns up.
  return pages.LookThrough(files_key) || pages.LookThrough("Annots");
}

}  // namespace

qvRef<qvPDFCoreObject> qvLoadAttachment(qvPDFTree& attachments, const qvPDFTree::Key& key) {
  const qvRef<qvPDFCoreObject> file = attachments.Load(key);
  // Only a file written in place needs the change. One that is an object already, or has no
  // source, is returned as it is.
  if (!file || !file->StandsInPlace() || !file->GetSource()) return file;
  file->Read(file->CopyContent(), *file->GetSource(), 0);
  // The tree now names the object itself, so that pages and the catalog can point to the same one.
  attachments.Set(key, qvVariant::Object(file));
  return file;
}

void qvGiveFilesToPages(qvPDFDocument& document) {
  qvPDFTree* const files = FindAttachments(document);
  if (!files || files->GetEntries().empty()) return;
  Files named;
  const bool has_named = MayHaveFiles(document.GetPageList());
  // These references also keep the files in memory while their addresses stand in the set below.
  for (std::size_t index = 0; has_named && index < document.GetPageCount(); ++index)
    std::ranges::move(ReadFilesOf(*document.GetPagePtr(index)), std::back_inserter(named));
  std::unordered_set<const qvPDFObjBase*> known;
  for (const qvRef<qvPDFObjBase>& file : named)
    known.insert(file.get());
  CVariantArray others;
  for (const qvPDFTree::Key& key : files->GetKeys()) {
    const qvRef<qvPDFCoreObject> file = qvLoadAttachment(*files, key);
    // Leaves out what a page already names, and a file that the tree has under a second key.
    if (file && known.insert(file.get()).second) others.Add(qvVariant::Object(file));
  }
  if (others.IsEmpty()) return;

  const auto shared = qvMakeRef<qvPDFCoreObject>();  // one for all pages without files of their own
  shared->SetBareValue(qvVariant::Array(others));
  for (std::size_t index = 0; qvPDFPage* const page = document.GetPagePtr(index); ++index) {
    if (page->Get(files_key).IsEmpty()) {
      page->Set(files_key, qvVariant::Object(shared));
      continue;
    }
    // A page with files of its own gets a separate array, as the shared one must not change. With
    // others A and B and its own C it lists A, B and C.
    CVariantArray all = others;
    for (const qvRef<qvPDFObjBase>& file : ReadFiles(page->Get(files_key), page->GetSource()))
      all.Add(qvVariant::Object(file));
    page->Set(files_key, qvVariant::Array(std::move(all)));
  }
}

bool qvHasIconOnPage(qvPDFDocument& document, const qvPDFFileSpecification& file) {
  if (!document.GetPageList().LookThrough("Annots")) return false;
  // The same object must be meant; an equal file in another object doesn't count.
  for (std::size_t index = 0; qvPDFPage* const page = document.GetPagePtr(index); ++index)
    if (std::ranges::count(ReadFilesWithIcons(*page), &file, &qvRef<qvPDFObjBase>::get))
      return true;
  return false;
}

void qvNoteFilesOfLostPage(qvPDFDocument& document, std::size_t index) {
  qvPDFPage* const page = FindAttachments(document) ? document.GetPagePtr(index) : nullptr;
  if (!page) return;
  // The map holds the file as well as its address, so the address can't pass to another object
  // before the save compares it.
  for (const qvRef<qvPDFObjBase>& file : ReadFilesOf(*page))
    document.GetPageList().lost_files.emplace(file.get(), file);
}

void qvLeaveOutFilesOfPages(qvPDFDocument& document, const std::vector<bool>& is_written) {
  qvPDFTree* const files = FindAttachments(document);
  const auto& gone = document.GetPageList().lost_files;
  if (!files || (gone.empty() && !MayHaveFiles(document.GetPageList()))) return;
  Files all;  // stay in memory for as long as they are compared
  // A file can be in both sets at first; one that no page names is in neither, and so stays.
  std::unordered_set<const qvPDFObjBase*> written, lost;
  for (const auto& [file, held] : gone)
    lost.insert(file);
  for (std::size_t index = 0; index < is_written.size(); ++index) {
    qvPDFPage* const page = document.GetPagePtr(index);
    if (!page) continue;
    for (qvRef<qvPDFObjBase>& file : ReadFilesOf(*page)) {
      (is_written[index] ? written : lost).insert(file.get());
      // Moved only after its address was noted in the line before.
      all.push_back(std::move(file));
    }
  }
  // One written page is enough to keep a file: when pages 1 and 2 name it and only page 2 is
  // written, it stays.
  std::erase_if(lost, [&](const qvPDFObjBase* file) { return written.contains(file); });
  if (lost.empty()) return;

  qvPDFAlternates& alternates = document.GetSaveSettings().alternates;
  for (const qvPDFTree::Key& key : files->GetKeys()) {
    if (!lost.contains(files->Load(key).get())) continue;
    // The value is fetched before Remove takes the entry out, and the reference keeps the tree
    // alive until it is put back.
    alternates.PutBackLater(
        [tree = qvRef<qvPDFTree>(files), key, value = files->Find(key)] { tree->Set(key, value); });
    files->Remove(key);
  }
  qvPDFCatalog& catalog = document.GetCatalog();
  if (catalog.Get(files_key).IsEmpty()) return;
  CVariantArray kept;
  for (const qvRef<qvPDFObjBase>& file : ReadFiles(catalog.Get(files_key), catalog.GetSource())) {
    if (file && !lost.contains(file.get())) kept.Add(qvVariant::Object(file));
  }
  // Goes to the alternates, so the document's own catalog keeps its full list. The array is
  // written even when nothing is left in it.
  alternates.Of(catalog).Set(files_key, qvVariant::Array(std::move(kept)));
}
