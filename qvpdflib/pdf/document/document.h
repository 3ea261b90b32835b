// A PDF document: the file that it was opened from, its catalog and its pages. Opening reads the
// table of objects, the catalog and the page tree; everything else is read when it is asked for.
//
// The report document has one of these (a subclass whose hooks, at the end of the class, ask
// their owner); tools and tests use it as it is. One thread at a time uses a document with all
// that belongs to it. The longer strands stand in files of their own: open.cpp, received.cpp,
// page_list.cpp, encryption.cpp, save*.cpp, merge.cpp, navigation.cpp, attachments.cpp.
#pragma once

#include <array>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/filters/coder.h"
#include "core/settings/page_format.h"
#include "pdf/document/kept_documents.h"
#include "pdf/document/metadata/private_data.h"
#include "pdf/document/opening/open_result.h"
#include "pdf/document/saving/save_settings.h"
#include "pdf/syntax/objects/owner.h"
#include "pdf/syntax/objects/resource.h"

struct IStream;
class IqvPDFCipher;
class qvIOBasic;
class qvPDFBookmark;
class qvPDFCatalog;
class qvPDFCoreDocument;
class qvPDFEncryptInfo;
class qvPDFFileSpecification;
class qvPDFFont;
class qvPDFPage;
class qvPDFPageList;
class qvPDFSource;
enum class FontEmbedding;
enum class PDFPermission : std::uint32_t;

class qvPDFDocument : public IqvPDFOwner, public qvWeakTarget {
 public:
  // An empty document without pages.
  explicit qvPDFDocument(const qvPDFClassTable& classes);
  ~qvPDFDocument() override;
  qvPDFDocument(const qvPDFDocument&) = delete;
  qvPDFDocument& operator=(const qvPDFDocument&) = delete;

  // ---- Opening ----
  // Takes the place of what the document held. The stream stays with the document, which goes on
  // reading from it. When it fails the document is empty.
  PDFOpenResult OpenFile(const std::filesystem::path& path, std::string_view password = {});
  virtual PDFOpenResult Open(std::shared_ptr<qvIOBasic> stream, std::string_view password = {});
  virtual void ClearContent();

  // For documents that arrive piece by piece (received.cpp): keeps the text of one object, and
  // makes the last page the newest page that arrived. False when that makes no sense.
  bool AddObjectData(ByteView data);
  bool LoadPendingPage();

  // The file; null for a new document. After other documents were appended there are more.
  qvPDFSource* GetSource() const { return sources_.empty() ? nullptr : sources_[0].get(); }
  std::vector<std::shared_ptr<qvPDFSource>>& GetSources() { return sources_; }
  // Of all its files.
  std::uint32_t CountLostReads() const;
  // Documents whose objects this one uses; they live until this one is cleared at most.
  qvKeptDocuments& GetKeptDocuments() { return kept_; }
  // The keys of the newest trailer, as they stand in the file.
  const qvDictionary& GetTrailer() const { return trailer_; }

  // ---- Saving (save.cpp) ----
  // Settings of the save that is going on, or of the next one. Opening a document sets them back.
  qvPDFSaveSettings& GetSaveSettings() { return save_settings_; }
  // Writes a file so that the one that was there stays until the new one is complete, also when
  // it is the document's own. Pipes and devices are written directly.
  qvPDFSaveResult Save(const std::filesystem::path& path);
  // From the stream's position on. A host's stream that the document still reads from is refused.
  qvPDFSaveResult SaveToStream(std::shared_ptr<qvIOBasic> stream);
  qvPDFSaveResult SaveToIStream(IStream& stream);
  // Sends the file to a server, with a password when it asks for one.
  qvPDFSaveResult Post(const std::string& url, const std::string& user = {},
                       const std::string& password = {});
  // When the save that is going on began, or the last one: seconds since 1970.
  std::int64_t GetSaveTime() const { return save_time_; }
  // Objects that are signatures (signature.h) and have to be made by the next saves.
  void AddSignature(qvRef<qvPDFCoreObject> signature);
  void RemoveSignature(const qvPDFCoreObject* signature);
  const std::vector<qvRef<qvPDFCoreObject>>& GetSignatures() const { return signatures_; }

  // ---- Before a save (embed_fonts.cpp, conformance.cpp) ----
  // Says how much of all fonts of that name, and of the given ones, goes with the document. False
  // when there is no such font, or one that can't be saved that way.
  bool EmbedFont(const qvString& name, FontEmbedding embedding,
                 std::vector<qvRef<qvPDFFont>> fonts);
  // Prepares the next save for archives; see conformance.h. The log gets a line for each change and
  // each error. The document itself stays as it is.
  std::uint32_t ConvertToPdfA(std::uint32_t options, std::string& log);
  // For programs that know no newer version than 1.4.
  void ConvertToPdf14(std::string& log);

  // ---- Joining documents (merge.cpp) ----
  // What happens to the forms, when fields of both have the same name: nothing; the fields of this
  // document, of the other one or of both get a common name in front (A and B); or those that
  // clash get other names.
  enum class FieldNames { Keep, PrefixOwn, PrefixOther, PrefixBoth, RenameOwn, RenameOther };
  // Adds the pages of the other document with all that belongs to them: bookmarks, fields, layers,
  // structure, named places, scripts, attachments. The other document is empty afterwards. False
  // for the document itself. The log gets a line for whatever can't stay as it was.
  bool AppendDocument(qvPDFDocument& other, FieldNames names = FieldNames::RenameOther,
                      std::string* log = nullptr);
  // Draws the pages of this document on those of the other one, which take their place; see
  // PDFMergeOption (page_overlay.h). Of form data, the values go into the fields.
  bool MergeDocument(qvPDFDocument& other, std::uint32_t options,
                     FieldNames names = FieldNames::RenameOther, std::string* log = nullptr);

  // ---- What went wrong ----
  std::uint32_t GetWarningLevel() const { return warning_level_; }
  // 0 clears it, all else adds bits.
  void SetWarningLevel(std::uint32_t bits) { warning_level_ = bits ? warning_level_ | bits : 0; }
  void SetParseErrorFlags(std::uint32_t flags) override { warning_level_ |= flags; }

  // ---- The document's own objects ----
  qvPDFCatalog& GetCatalog() { return *catalog_; }
  // The information dictionary: Title, Author ... Made when the document has none.
  qvPDFCoreObject& GetInfo();
  // "1.7": of the header, or a newer one in the catalog.
  const std::string& GetVersion() const { return version_; }
  void SetVersion(std::string_view version) { version_ = version; }
  // The one that the next file gets.
  const std::string& GetSavedVersion() const {
    return save_settings_.version.empty() ? version_ : save_settings_.version;
  }
  // The two parts of the trailer's ID; the first never changes.
  const std::string& GetFileIdentifier(int part) const { return identifier_[part]; }
  void SetFileIdentifier(std::string_view first, std::string_view second);
  void MakeFileIdentifier();  // a new one
  // The document's objects as lists that hosts can walk, made anew with each call.
  qvPDFCoreDocument& GetCoreDocument();

  // ---- Encryption (encryption.cpp) ----
  // Reads the Encrypt dictionary of the trailer, checks the password, and gives the source its
  // cipher. Opened as well when there is nothing to decrypt.
  PDFOpenResult ReadEncryptDictionary(qvPDFSource& source, std::string_view password);
  bool IsEncrypted() const { return encryption_ != nullptr; }
  qvPDFEncryptInfo* GetEncryption() const { return encryption_.get(); }
  // May whoever opened the document do this? Everything, without encryption or with the owner's
  // password.
  bool Permits(PDFPermission permission) const;
  // The document was opened without the password that only attachments need: none can be read or
  // added.
  bool AreAttachmentsLocked() const;
  // Saved copies get these passwords, and a key of 40 (RC4), 128 or 256 bits (AES); false for other
  // lengths. Without an owner's password the user's one gives all rights; two empty ones end the
  // encryption.
  bool EncryptInit(std::string_view owner_password, std::string_view user_password,
                   std::uint32_t permissions, int key_length);
  // For all passes of one save; null when the file is not encrypted. The dictionary that
  // GetEncryption gives belongs to it, and is never encrypted itself.
  std::shared_ptr<IqvPDFCipher> MakeSaveCipher();

  // ---- Bookmarks and links (navigation.cpp) ----
  // Pages are numbered from 1; places are in twips, counted from the upper left corner of the page.
  // False for pages that aren't there.
  void ClearBookmarks();
  // The root of all bookmarks; made when the document has none.
  qvPDFBookmark& NeedOutlines();
  // The level counts from the last one that was added: 0 beside it, 1 below it, -1 beside the one
  // above it, and so on.
  bool AddBookmark(std::uint32_t page_number, const qvString& title, int level, std::int32_t x,
                   std::int32_t y);
  bool AddDestinationLink(std::uint32_t page_number, const qvRect& rect,
                          std::uint32_t target_number, std::int32_t x, std::int32_t y);
  bool AddURLLink(std::uint32_t page_number, const qvRect& rect, const qvString& url);
  // Removes the links to addresses from all pages.
  virtual void PurgeAnnotations();
  // What viewers do with the document first: a place to show, or actions in their order.
  std::vector<qvRef<qvPDFCoreObject>> CollectOpenActions();
  // Viewers show this page first; null ends all that they would do.
  void SetOpenActionPage(qvPDFPage* page);

  // ---- Attachments (attachments.cpp) ----
  // Puts a file into the document, in place of one of that name. Null when it can't be read.
  qvRef<qvPDFFileSpecification> AddEmbeddedFile(const qvString& name,
                                                const std::filesystem::path& path,
                                                const qvString& description = {},
                                                const qvString& file_name = {},
                                                std::string_view mime_type = {});
  qvRef<qvPDFFileSpecification> FindEmbeddedFile(const qvString& name);
  bool RemoveNamedObject(const qvString& name);
  // The "AF" of the next file's catalog names all of them, beside what it names already.
  void AssociateAttachments();
  // Writes it to the folder, under the last part of its name.
  bool ExtractAttachment(const qvString& name, const std::filesystem::path& folder);

  // ---- Pages ----
  std::size_t GetPageCount() const;
  // The page is read when somebody asks for it first. Null beyond the last one.
  qvPDFPage* GetPagePtr(std::size_t index);
  static constexpr std::size_t no_page = static_cast<std::size_t>(-1);
  std::size_t GetPageIndex(const qvPDFPage* page) const;
  // By the object's number in a file, without reading pages.
  std::size_t GetPageIndexByObjectNumber(const qvPDFSource& source, std::uint32_t number) const;
  // The page that a destination or annotation refers to.
  qvPDFPage* FindPage(qvPDFSource* source, const qvVariant& value);
  // Cuts the list, or adds new pages.
  void SetPageCount(std::size_t count);
  void InsertPage(std::size_t index, qvRef<qvPDFPage> page);
  void RemovePage(std::size_t index);
  void MovePage(std::size_t from, std::size_t to);
  // For who writes or joins page lists.
  qvPDFPageList& GetPageList() { return *pages_; }

  std::size_t GetCurrentPageIndex() const { return current_page_; }
  // Nothing happens for a page that isn't there.
  bool SetCurrentPageIndex(std::size_t index);
  bool SetCurrentPage(const qvPDFPage* page) { return SetCurrentPageIndex(GetPageIndex(page)); }
  qvPDFPage* GetCurrentPage() { return GetPagePtr(current_page_); }
  // In twips; 0 without a page. The height is what a place on the page is subtracted from to count
  // it from the top of what is shown, and so not always the height of that.
  std::int32_t GetCurrentPageWidth();
  std::int32_t GetCurrentPageHeight();
  // The size of any page, by the same rule as that height; the angle in tenths of a degree.
  struct PageDimensions {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::int32_t rotation = 0;
  };
  PageDimensions GetPageDimensions(std::size_t index);
  // What new pages begin with.
  qvPageFormat& GetPageFormat() { return page_format_; }

  // ---- Resources ----
  // By the names of the current page, then by those that AddPageResource gave.
  qvPDFResource* FindResource(std::string_view name, ResourceType type, bool only_page = false);
  qvRef<qvPDFCoreObject> FindNamedObject(std::string_view category, std::string_view name) override;
  // Makes a resource usable on the current page, or an equal one that was added before, and gives
  // the name by which the page calls it. Answers the one that is used.
  qvRef<qvPDFResource> AddPageResource(qvRef<qvPDFResource> resource, std::string& name);
  // Everything that pages call by name, each once. Reads all pages.
  std::vector<qvRef<qvPDFResource>> CollectResources();

  // ---- Hooks for the report document ----
  // Asked for each page of a save, in order.
  enum class PageChoice { Save, LeaveOut, Stop };
  virtual PageChoice ChoosePage(std::size_t /*index*/) { return PageChoice::Save; }
  virtual qvRef<qvPDFPage> CreatePage();
  // Whether pages that are read now count as no larger than a word processor takes them.
  virtual bool LimitPageSizeToDOCXMax() const { return false; }
  // Called at the end of AppendDocument and MergeDocument.
  virtual void OnAppended(qvPDFDocument& /*other*/) {}
  virtual void OnMerged(qvPDFDocument& /*other*/) {}
  // The owner's private data from the file, when there is any and it wants it; false when it can't
  // be read.
  virtual bool WantsPrivateData() const { return false; }
  virtual bool ReadPrivateData(const qvPDFPrivateData& /*data*/) { return true; }
  // What a save writes beside the pages; nothing leaves it out.
  virtual std::optional<qvPDFPrivateData> MakePrivateData() { return {}; }

 private:
  friend class qvPDFOpener;
  friend class qvPDFSaver;

  void TakeSources(qvPDFDocument& other);

  qvPDFSaveSettings save_settings_;
  std::vector<qvRef<qvPDFCoreObject>> signatures_;
  std::int64_t save_time_ = 0;
  std::int64_t longest_in_stream_ = 0;  // of the files saved to a host's stream
  std::vector<std::shared_ptr<qvPDFSource>> sources_;
  qvKeptDocuments kept_;
  std::shared_ptr<qvPDFSource> received_;
  std::uint32_t received_page_ = 0;  // complete, but not in the list yet
  qvDictionary trailer_;
  std::uint32_t warning_level_ = 0;
  std::string version_ = "1.4";
  std::string identifier_[2];
  qvRef<qvPDFCatalog> catalog_;
  qvRef<qvPDFCoreObject> info_;
  qvRef<qvPDFEncryptInfo> encryption_;
  std::unique_ptr<qvPDFPageList> pages_;
  std::size_t current_page_ = 0;
  qvPageFormat page_format_;
  // What AddPageResource added, by name and by category.
  struct AddedResources {
    std::vector<qvRef<qvPDFResource>> list;
    std::uint32_t last_number = 0;
  };
  qvResourceMap resources_;
  std::array<AddedResources, 7> added_resources_;
  qvRef<qvPDFCoreDocument> core_document_;
  qvWeak<qvPDFBookmark> last_bookmark_;
};

// Saves the pages of both files as one document; false when one of them can't be opened or written.
bool qvPDFConcatenateFiles(const qvPDFClassTable& classes, const std::filesystem::path& first,
                           const std::filesystem::path& second,
                           const std::filesystem::path& output);
