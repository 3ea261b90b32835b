// Other documents whose objects a document uses, such as those of copies that came from elsewhere:
// values and streams of these objects may still be waiting in their files.
#pragma once

#include <memory>
#include <vector>

#include "core/filters/coder.h"
#include "platform/base.h"

class qvBasicStream;
class qvPDFDocument;
class qvPDFPage;
class qvPDFResource;

class qvKeptDocuments {
 public:
  qvKeptDocuments();
  ~qvKeptDocuments();

  // It lives until all are cleared.
  void Add(std::unique_ptr<qvPDFDocument> document);
  // One that was opened from that file for the sake of a single resource. With a font, which can be
  // large, it goes once nobody uses that any more.
  void Add(std::unique_ptr<qvPDFDocument> document, std::shared_ptr<qvBasicStream> file,
           qvPDFResource& resource);
  // What an equal file was opened for, and the page that has it; null when there is none.
  struct Found {
    qvPDFResource* resource = nullptr;
    qvPDFPage* page = nullptr;
  };
  Found Find(ByteView file) const;

  void TakeAll(qvKeptDocuments& other);
  void Clear();
  std::size_t GetCount() const;

 private:
  struct Entry;

  std::vector<Entry> entries_;
};
