// A page of a document. It is made when somebody asks the document for it, and reads its own
// dictionary only; content, resources and annotations stay in the file until they are wanted.
// What nobody changed is written as it was read: every key, every content stream, every
// annotation, also those that no class here understands.
#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <unordered_map>

#include "core/filters/coder.h"
#include "core/settings/page_format.h"
#include "pdf/document/pages/unused_resources.h"
#include "pdf/syntax/objects/link.h"
#include "pdf/syntax/objects/resource.h"

class qvPDFAnnot;
class qvPDFCorePage;
class qvPDFDocument;
class qvPDFTarget;

class qvPDFPage : public qvPDFObjBase {
 public:
  explicit qvPDFPage(qvPDFDocument& document);
  ~qvPDFPage() override;

  int GetObjectType() const override { return 1; }

  // Takes the keys of a page as they stand in a file, with those that it inherits.
  virtual void Read(qvDictionary keys, qvPDFSource& source, std::uint32_t number);
  // Writes the page as an object of that number, below a node of the new page tree. What it
  // refers to is queued in the target.
  virtual bool Write(qvPDFTarget& target, std::uint32_t number, std::uint32_t parent);

  // Becomes a new page with the content that the other one has prepared, but no annotations.
  void CopyFrom(qvPDFPage& other);
  // Adds copies of its annotations, with their windows; replies answer the copies. Answers the copy
  // of each.
  using AnnotCopies = std::unordered_map<const qvPDFAnnot*, qvRef<qvPDFAnnot>>;
  AnnotCopies CopyAnnots(qvPDFPage& other, bool (*is_wanted)(const qvPDFAnnot&));

  // Null once the document is gone.
  qvPDFDocument* GetDocument() const { return document_.get(); }
  void SetDocument(qvPDFDocument* document);
  // The file that it was read from, and its number there; null and 0 for a new page.
  qvPDFSource* GetSource() const { return source_.get(); }
  std::uint32_t GetSourceNumber() const { return source_number_; }

  // ---- Size ----
  // Changes are written; boxes that stay the same keep their exact numbers.
  qvPageFormat& GetPageFormat() { return format_; }
  const qvPageFormat& GetPageFormat() const { return format_; }
  // Below 1 for a page that was shrunk when it was read: format, shown size and all that lies on
  // the page are so much smaller than the file says, and the file stays as it is.
  float GetFitScale() const { return fit_scale_; }
  qvPageFormat GetFormatInFile() const;
  // In points: what is shown of the page, turned as it is shown.
  struct Size {
    double width;
    double height;
  };
  virtual Size GetShownSize() const;
  // How many times larger the page is on paper than its points and twips say.
  double GetUserUnit() const;

  // ---- Keys of the dictionary ----
  // As they stand in the file, references not followed; empty when the key is missing.
  const qvVariant& Get(std::string_view name) const { return keys_[name]; }
  void Set(std::string_view name, qvVariant value) { keys_.Set(name, std::move(value)); }
  bool Remove(std::string_view name) { return keys_.Remove(name); }
  // "Copies", "Duplex", "StructParents" ...; -1 when the key is missing.
  std::int32_t GetInteger(std::string_view name) const;

  // ---- Content ----
  // All content streams, decoded, with a line end between them. One that can't be decoded is
  // left out and reported; it stays in the page nevertheless.
  virtual Bytes GetContent();
  // Can all of the content be read, so that nothing is left out?
  bool IsContentReadable();
  // The content becomes one new stream in place of all.
  void SetContent(Bytes content);
  // New streams before and after those that are there, which stay as they are.
  void AddContent(Bytes before, Bytes after);

  // ---- Resources ----
  // Those that the content calls by name, each read when it is first looked up. Changes are the
  // page's own, also where several pages share one dictionary in the file.
  qvResourceMap& GetResourceMap();

  // ---- Annotations ----
  // Each is read when it is asked for; null for an entry that is none.
  std::size_t GetAnnotCount();
  qvPDFAnnot* GetAnnot(std::size_t index);
  void AddAnnot(qvRef<qvPDFAnnot> annotation);
  void RemoveAnnot(std::size_t index);
  // As the save that is going on has them: without those that it leaves out, and with those that
  // only its file has.
  qvVariant ListWrittenAnnots();

  // The page as hosts walk it, its lists made anew with each call.
  qvPDFCorePage& GetCorePage();

  // Nobody is to change it in a view.
  bool IsLocked() const { return GetInteger("Locked") > 0; }
  void SetLocked(bool locked);

  // ---- For the report document's pages ----
  // Called for all pages of a save before the first is written, for those that make their content
  // from objects: fonts must know all their glyphs by then. False when that failed.
  virtual bool PrepareContent() { return true; }
  // What is written in place of the page's own content and resources, which stay as they are.
  // Streams that GetContent leaves out are written too: another reader may understand them.
  // Resources that only the old content called are left out.
  void PrepareInstead(Bytes content, qvResourceMap resources);
  void PrepareAround(Bytes before, Bytes after, qvResourceMap resources);
  // All streams that a save writes, as GetContent joins them.
  Bytes GetPreparedContent();
  // Null when nothing is prepared.
  const qvResourceMap* GetPreparedResources() const {
    return prepared_ ? &prepared_->resources : nullptr;
  }
  // What the own content calls and the prepared one doesn't. Other lists may name it, too.
  std::span<const qvRef<qvPDFResource>> GetLostResources() const {
    return prepared_ ? prepared_->lost : std::span<const qvRef<qvPDFResource>>();
  }
  void DropPreparedContent() { prepared_ = nullptr; }
  // What that page has prepared, if anything, becomes the own content of this one: of the page
  // itself, or of a copy.
  void TakePreparedContent(const qvPDFPage& page);

 private:
  struct Prepared {
    qvVariant contents;
    qvResourceMap resources;
    qvResourceList lost = {};
  };
  qvVariant ContentWith(Bytes before, Bytes after) const;
  qvVariant Resolve(std::string_view name) const;
  bool ReadBox(std::string_view name, std::array<double, 4>& corners) const;
  qvPageFormat ReadFormat() const;
  void FitFormat();
  void KeepFormat();
  CVariantArray GetContentList() const;
  struct Joined {
    Bytes content;
    CVariantArray before;  // the streams that couldn't be read, up to the first that could
    CVariantArray behind;  // the other ones
  };
  Joined JoinStreams(const CVariantArray& streams);
  qvVariant MakeStream(Bytes data) const;
  qvVariant& MakeOwn(std::string_view name);
  bool HasOtherAnnotsInFile();

  qvWeak<qvPDFDocument> document_;
  qvWeak<qvPDFSource> source_;
  std::uint32_t source_number_ = 0;
  bool has_resources_ = false;  // they moved from the keys to the map
  float fit_scale_ = 1;
  qvPageFormat format_;
  qvDictionary keys_;  // all but Type and Parent
  qvResourceMap resources_;
  std::shared_ptr<const Prepared> prepared_;
  qvRef<qvPDFCorePage> core_page_;
};
