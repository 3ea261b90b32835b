/*
 * Keeps other documents alive in one list while something may still read from them. An entry with
 * a file can be found again by that file's bytes, so an equal file needn't be opened twice; an
 * entry without one is never found that way. Whether a resource is still in use shows in a weak
 * pointer that turns null.
 */
#include "pdf/document/kept_documents.h"

#include <algorithm>
#include <iterator>

#include "core/streams/stream.h"
#include "pdf/document/document.h"
#include "pdf/syntax/objects/resource.h"
#include "pdf/syntax/reading/source.h"

struct qvKeptDocuments::Entry {
  std::unique_ptr<qvPDFDocument> document;
  std::shared_ptr<qvBasicStream> file = {};  // null when the document isn't for one resource
  qvWeak<qvPDFResource> resource = {};
};

// Both stand here because the vector needs the whole Entry to destroy its elements, and the header
// only declares it.
qvKeptDocuments::qvKeptDocuments() = default;

qvKeptDocuments::~qvKeptDocuments() = default;

void qvKeptDocuments::Add(std::unique_ptr<qvPDFDocument> document) {
  entries_.push_back({std::move(document)});
}

void qvKeptDocuments::Add(std::unique_ptr<qvPDFDocument> document,
                          std::shared_ptr<qvBasicStream> file, qvPDFResource& resource) {
  // Single entries are dropped only here, so GetCount may include outdated ones until the next
  // call: with one outdated and one live entry, it is 2 before and after.
  std::erase_if(entries_, [](const Entry& entry) { return entry.file && !entry.resource; });
  // Its users alone hold it from now on. Parts of other resources may be in use without them.
  if (resource.GetResourceType() == ResourceType::Font && resource.GetSource())
    resource.GetSource()->RemoveObject(resource.GetSourceNumber());
  entries_.push_back({std::move(document), std::move(file), &resource});
}

qvKeptDocuments::Found qvKeptDocuments::Find(ByteView file) const {
  const auto is_equal = [&](const Entry& entry) {
    return entry.file && entry.resource && std::ranges::equal(entry.file->Data(), file);
  };
  const auto found = std::ranges::find_if(entries_, is_equal);
  if (found == entries_.end()) return {};
  return {found->resource.get(), found->document->GetPagePtr(0)};
}

void qvKeptDocuments::TakeAll(qvKeptDocuments& other) {
  std::ranges::move(other.entries_, std::back_inserter(entries_));
  other.entries_.clear();
}

void qvKeptDocuments::Clear() {
  entries_.clear();
}

std::size_t qvKeptDocuments::GetCount() const {
  return entries_.size();
}
