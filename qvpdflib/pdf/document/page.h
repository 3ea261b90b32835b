// A page of a document. It is made when somebody asks the document for it, and reads its own
// dictionary only; content, resources and annotations stay in the file until they are wanted.
// What nobody changed is written as it was read: every key, every content stream, every
// annotation, also those that no class here understands.
#pragma once

#include <optional>
#include <string_view>

#include "core/coder.h"
#include "core/pageformat.h"
#include "pdf/syntax/link.h"
#include "pdf/syntax/resource.h"

class qvPDFAnnot;
class qvPDFCorePage;
class qvPDFDocument;
class qvPDFTarget;

class qvPDFPage : public qvPDFObjBase {
 public:
  explicit qvPDFPage(qvPDFDocument& document);
  ~qvPDFPage() override;

  int GetObjectType() const override { return 1; }

  // Reads the page's dictionary. What it lacks of `inherited` (MediaBox, CropBox, Rotate,
  // Resources) it takes from there. False when the object is no page; it is an empty one then.
  virtual bool Read(qvPDFSource& source, std::uint32_t number, const qvDictionary& inherited);
  // Writes the page as an object under its number in that file, with the node above it. What it
  // refers to is queued in the target.
  virtual bool Write(qvPDFTarget& target, std::uint32_t number, std::uint32_t parent);

  // Null once the document is gone, and while the page belongs to none.
  qvPDFDocument* GetDocument() const { return document_.get(); }
  void SetDocument(qvPDFDocument* document);
  // The file that it was read from, and its number there; null and 0 for a new page.
  qvPDFSource* GetSource() const { return source_.get(); }
  std::uint32_t GetSourceNumber() const { return source_number_; }

  // ---- Size ----
  qvPageFormat& GetPageFormat() { return format_; }
  const qvPageFormat& GetPageFormat() const { return format_; }
  std::int32_t Copies = -1;  // -1: the document says how many
  std::int32_t Duplex = -1;
  std::int32_t StructParents = -1;  // its key in the structure's parent tree

  // ---- Keys that have no member here ----
  // Values as they stand in the file, references not followed.
  const qvVariant& Get(std::string_view name) const { return keys_[name]; }
  void Set(std::string_view name, qvVariant value) { keys_.Set(name, std::move(value)); }
  bool Remove(std::string_view name) { return keys_.Remove(name); }

  // ---- Content ----
  // All content streams, decoded, with a line end between them. One that can't be decoded is
  // left out and reported; it stays in the page nevertheless.
  virtual Bytes GetContent();
  // One new stream in place of all.
  void SetContent(Bytes content);
  // New streams before and after those that are there. The old ones stay as they are.
  void AddContent(Bytes before, Bytes after);
  // Has the program changed the content since the page was read?
  bool IsContentNew() const { return content_is_new_; }

  // ---- Resources ----
  // Those that the page's content calls by name. Read when first asked for; changes go through
  // the page, because several pages may share one dictionary in the file.
  const qvResourceMap& GetResourceMap();
  void SetResource(std::string_view name, qvRef<qvPDFResource> resource);
  void RemoveResource(std::string_view name, ResourceType type);

  // ---- Annotations ----
  // Each is read when it is asked for; null for an entry that is none.
  std::size_t GetAnnotCount();
  qvPDFAnnot* GetAnnot(std::size_t index);
  void AddAnnot(qvRef<qvPDFAnnot> annotation);
  void RemoveAnnot(std::size_t index);

  // The page as hosts walk it, made anew with each call.
  qvPDFCorePage& GetCorePage();

  // ---- For the report document's pages ----
  virtual bool IsLocked() const { return false; }
  virtual void SetLocked(bool) {}
  // Asked before the page is written, for pages that make their content from objects.
  virtual void PrepareContent() {}

 private:
  qvWeak<qvPDFDocument> document_;
  qvWeak<qvPDFSource> source_;
  std::uint32_t source_number_ = 0;
  bool content_is_new_ = false;
  bool resources_are_read_ = false;
  bool resources_are_new_ = false;
  bool annotations_are_read_ = false;
  qvPageFormat format_;
  qvDictionary keys_;  // all but Type and Parent
  qvResourceMap resources_;
  CVariantArray annotations_;  // references until somebody asks for them
  qvRef<qvPDFCorePage> core_page_;
};
