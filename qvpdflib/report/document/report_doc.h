// The editable document: pages with objects that know their attributes, are drawn, changed,
// undone and written. It is a drawable object itself; forms, patterns and tables own documents
// of their own, which share what belongs to the whole with the top one.
//
// Its PDF part is the document as a file knows it, made on first use: doc->Pdf() leads one way,
// pdf->Report() the other. One thread at a time uses a top document with all that it owns.
//
// This class is a front door. A strand with state or helpers of its own is a class in its own
// folder; each heading below says where the bodies stand, seen from this folder or else from
// report/.
#pragma once

#include <cstddef>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "report/document/as_its_file_says.h"
#include "report/document/attributes/setting_key.h"
#include "report/document/editing/selection_state.h"
#include "report/document/errors/document_errors.h"
#include "report/document/host/container_ref.h"
#include "report/document/names/object_names.h"
#include "report/document/report_pdf_document.h"
#include "report/model/records/shared_objects.h"
#include "report/objects/actions/stored_action.h"
#include "report/objects/pdf_object.h"
#include "report/tables/document_tables.h"

class IqvDocumentServices;
class qvAppearanceFonts;
class qvCanvas;
class qvDocumentActions;
class qvDocumentFormulas;
class qvDocumentLayers;
class qvDocumentOptimizer;
class qvDocumentSignatures;
class qvFieldEx;
class qvForm;
class qvPageNumbers;
class qvPageRecognizer;
class qvPDFAction;
class qvPDFBookmark;
class qvPDFClassTable;
class qvPDFObjectWrapper;
class qvPDFProperties;
class qvReportFont;
class qvReportPage;
class qvSaveJob;
class qvTextSearch;
class qvUndoManager;
class zwDocxSettings;
struct qvDocumentFile;
struct qvFieldEvent;
struct qvObjectRequest;
struct qvVisibility;
struct qvPageParts;
struct qvRendering;
struct qvSignatureRequest;
enum class qvDesignReading;

// What a document is there for. Numbers as files know them.
enum class DocumentUsage : std::int32_t {
  Top = 0,
  Form = 1,
  Interpreted = 2,
  SoftMask = 3,
  PatternCell = 4,
  TableCell = 5,
  PostScript = 8,
};

class qvReportDoc : public qvPDFObject {
 public:
  using ReportState = Varkel::Folvane::IqvReportState;
  using Reason = Varkel::Folvane::qvRefreshEventReasons;

  explicit qvReportDoc(const qvPDFClassTable& classes);
  // The content of an object in another document.
  qvReportDoc(qvReportDoc& parent, DocumentUsage usage);

  const qvRef<qvDocumentLink>& GetLink() const { return own_link_; }
  qvReportPdfDocument& Pdf() const;
  bool HasPdf() const { return pdf_ != nullptr; }
  const qvPDFClassTable& GetClasses() const { return classes_; }
  DocumentUsage GetUsage() const { return usage_; }

  // ---- The documents around it ----
  qvReportDoc* GetParentDocument() const { return GetDocument(); }
  qvReportDoc& topDocument();
  // Sets the document right around this one; null ends the link.
  void setTopDocument(qvReportDoc* parent) { SetDocument(parent); }
  // The view of the document, or of those around it. Null without any.
  qvReportView* ResolveView() const;
  void SetView(qvReportView* view) { view_ = view; }
  qvContainerRef& GetContainer() { return container_; }
  // The services of the top document. What is set lives as long as the process.
  const IqvDocumentServices& GetServices();
  void SetServices(const IqvDocumentServices& services) { services_ = &services; }
  qvSharedObjectsManager& GetSharedObjects() { return shared_objects_; }

  // ---- Opening (files/opening.cpp, files/clearing.cpp) ----
  // Why the last file's conversion ended early, with the pages made by then; else empty.
  const std::string& GetOpenFailure();
  // Takes the place of what the document held; it has one empty page when that fails. Pages are
  // read from the stream when they are needed; one that isn't kept is copied first.
  enum class KeepStream { No, Yes };
  PDFOpenResult Open(std::shared_ptr<qvIOBasic> stream, std::string_view password = {},
                     KeepStream keep = KeepStream::Yes);
  // With "UseHTTPForOpenOrSave" also an address on the web.
  PDFOpenResult OpenFile(const std::filesystem::path& path, std::string_view password = {});
  // The document gets one empty page.
  void InitBlank();
  // No page at all. Whoever still holds an object finds it on none.
  void ClearContent();
  // After a failed Open: one empty page, and the errors that say why.
  void ClearAllButErrors();
  // For documents that arrive piece by piece: the text of one object, and the end of a page.
  bool DataReceived(ByteView data);
  bool PageReceived();
  bool IsLoading() const;
  // The pages that the host has heard of stay, no more follow.
  void CancelLoading();
  // 8-4-4-4-12 digits, made on first use.
  const std::string& GetDocumentId();
  std::filesystem::path GetFilePath() const;  // empty unless it was opened from a file
  qvDocumentFile& File();                     // made on first use

  // The PDF part's own objects, for scripts and tools (wrappers/); listed anew by each call.
  qvRef<qvPDFObjectWrapper> GetCoreDocument();

  // ---- Joining (files/joining.cpp) ----
  // The other document stays as it is. False when it can't be read.
  bool Append(qvReportDoc& other);
  bool Append(std::shared_ptr<qvIOBasic> stream);
  // Draws the pages on those of the other one (PDFMergeOption); form data goes into the fields.
  bool Merge(qvReportDoc& other, std::uint32_t options);
  bool Merge(std::shared_ptr<qvIOBasic> stream, std::uint32_t options);

  // ---- Saving (saving/) ----
  // In the form that the document's attributes ask for.
  qvPDFSaveResult SaveFile(const std::filesystem::path& path);
  qvPDFSaveResult SaveToStream(std::shared_ptr<qvIOBasic> stream);
  // A save that goes page by page; several can go on side by side (saving/save_job.h).
  std::unique_ptr<qvSaveJob> StartSave(std::shared_ptr<qvIOBasic> stream);
  // Encrypts the next saves, as EncryptInit of the PDF part says. False as well for who opened an
  // encrypted document without its owner's password.
  bool Encrypt(std::string_view owner_password, std::string_view user_password,
               std::uint32_t permissions, int key_length);
  bool HasOwnerAccess() const;
  int GetCopies() const;
  void SetCopies(int copies);
  // What the strands hold goes into the PDF part. False when the picture of a widget can't be made.
  bool PrepareSave();

  // ---- Signatures (signing/) ----
  // Adds the field "Signature", which the next save signs. Page 0 is the first, -1 the last; an
  // empty place shows nothing. "Log" says why it failed.
  HRESULT DigitalSignature(const qvSignatureRequest& request, int page_number, const qvRect& place);
  qvDocumentSignatures& GetSignatures();

  // ---- Is it as its file says? (as_its_file_says.h) ----
  qvAsItsFileSays& AsItsFileSays() { return as_its_file_says_; }
  const qvAsItsFileSays& AsItsFileSays() const { return as_its_file_says_; }
  // Since it was saved. A host may say so as well.
  bool IsModified() const override { return !as_its_file_says_.IsAsSaved(); }
  void SetModified(bool modified) override {
    modified ? as_its_file_says_.Changed() : as_its_file_says_.Saved();
    changes_ += modified;
  }

  // ---- Exports (export/) ----
  // Each is a function of its own, beside its device (report/export/raster_export.h).
  // Why the last export failed; empty when it didn't.
  const std::string& GetExportError();
  void SetExportError(std::string cause);
  zwDocxSettings& GetDocxSettings();
  // Product, version, revision and edition, as exported files name them.
  static std::string GetVersionText();

  // ---- Recognition of text (ocr/) ----
  // Adds a text for each word that the page shows and doesn't have yet, as one step of undo. Fails
  // as an export does.
  HRESULT OCRSelectedPage(std::size_t page, bool visible_text);
  qvPageRecognizer& GetRecognizer();

  // ---- Printing (printing/), as IqvDocumentPrinter says ----
  // E_FAIL for a document inside of another.
  HRESULT Print(const qvString& printer, bool prompt);
  HRESULT PrintRange(const qvString& printer, bool prompt, std::int32_t first, std::int32_t last,
                     std::uint32_t copies_and_layout);
  HRESULT StartPrint(const qvString& printer, bool prompt);
  HRESULT PrintPage(std::int32_t page_number);
  HRESULT EndPrint();
  HRESULT PrinterSetup();
  int GetPrintCopies() const;
  std::string GetPrintError() const;

  // ---- The template (template.cpp) ----
  // A second document whose pages lie beneath those of this one, like a printed form. It is shown
  // and printed with them, but never saved with them.
  struct Template {
    bool mode = false;  // what is opened or received goes into the template
    bool visible = true;
    bool prints = true;
    bool repeats = false;  // its pages begin anew when they have run out
  };
  Template& GetTemplate() { return template_; }
  qvReportDoc* GetTemplateDocument() const { return template_document_.get(); }
  // The template's page beneath that page; null when there is none.
  qvReportPage* GetTemplatePage(std::size_t index);

  // ---- What went wrong (errors/) ----
  AttributeValue::Objects GetErrors() const { return errors_.GetAll(); }
  qvDocumentErrors& GetErrorList() { return errors_; }
  // The error joins the attribute "Errors", and sets bits of the warning level.
  void AddError(std::int32_t object_id, const qvString& object_name, const qvString& attribute_name,
                std::int32_t code, const qvString& information, std::int64_t position);
  // While it lives, errors are those of that page.
  class PageReading {
   public:
    PageReading(qvReportDoc& document, std::int32_t page)
        : errors_(document.errors_), before_(errors_.ExchangePage(page)) {}
    ~PageReading() { errors_.ExchangePage(before_); }
    PageReading(const PageReading&) = delete;
    PageReading& operator=(const PageReading&) = delete;

   private:
    qvDocumentErrors& errors_;
    std::int32_t before_;
  };

  // ---- Pages (editing/pages.cpp) ----
  // Pages count from 0; null beyond the last one. What changes pages can be undone.
  std::size_t GetPageCount() const;
  qvReportPage* GetPage(std::size_t index);
  // The pages that somebody has asked for, in their order; no other page has objects yet.
  std::vector<qvRef<qvReportPage>> GetKnownPages() const;
  qvReportPage* PeekPage(std::size_t index) const;  // null unless it is one of these
  qvReportPage* GetCurrentPage();
  std::size_t GetCurrentPageIndex() const { return pdf_ ? pdf_->GetCurrentPageIndex() : 0; }
  // Whether others hear of a change: the host, and the actions of the pages.
  enum class Tell { Nobody, All };
  void SetCurrentPage(std::size_t index, Tell tell = Tell::All);
  // Adds a page at that index or the end, in the format of the current page. Answers where it is.
  std::size_t AddPage(std::size_t index);
  // The copy stands behind the page.
  HRESULT DuplicatePage(std::size_t index);
  enum class Undoable { No, Yes };
  // False for the only page, and for one that isn't there. Bookmarks that lead to it go too; those
  // that have others below them only with "DeleteBookmarksOfDeletedPages", and then these move up.
  bool DeletePage(std::size_t index, Undoable undoable);
  bool DeletePages(std::size_t first, std::size_t last, Undoable undoable);
  // The first of them has the index `destination` afterwards, or they stand at the end.
  HRESULT MovePages(std::size_t first, std::size_t count, std::size_t destination);
  // Clockwise, by whole quarters: from where it stands now, and from upright.
  HRESULT RotatePage(std::size_t index, int degrees);
  HRESULT SetPageRotation(std::size_t index, int degrees);
  // What lies on the page stays on its spot of the paper.
  HRESULT SetPageFormat(std::size_t index, const qvPageFormat& format);
  qvPageNumbering& GetPageNumbering() { return numbering_; }
  // While it lives, somebody walks the pages, and scripts can't take any away.
  class PageLock {
   public:
    explicit PageLock(qvReportDoc& document);
    ~PageLock();
    PageLock(const PageLock&) = delete;
    PageLock& operator=(const PageLock&) = delete;

   private:
    qvWeak<qvReportDoc> document_;
  };
  bool ArePagesLocked() const { return page_locks_ != 0; }
  // In twips, of the current page, or of the first one that will be made.
  std::int32_t GetPageWidth();
  std::int32_t GetPageLength();
  HRESULT SetPageWidth(std::int32_t width);
  HRESULT SetPageLength(std::int32_t length);

  // ---- Objects (editing/objects.cpp) ----
  // The object joins the top of the page, and gets a name when it has none.
  void AddObject(qvRef<qvPDFObject> object, std::size_t page);
  // Gives the object to the caller; null when it doesn't lie on a page.
  qvRef<qvPDFObject> DeleteObject(const qvPDFObject& object, Undoable undoable = Undoable::No);
  // Deletes the objects with those places in the page's list, as it was before the call.
  void DeleteObjectsAt(std::size_t page, std::span<const std::size_t> places);
  // Makes an object of that type, on no page yet; like the template where one is given.
  qvRef<qvObject> CreateObject(ObjectTypeConstants type, qvObject* like = nullptr);
  // Names it, gives it the document's default attributes and puts it on its page. E_ABORT when the
  // host doesn't want it there.
  HRESULT CreateObject(const qvObjectRequest& request, qvRef<qvObject>& object);
  void ApplyDefaultAttributes(qvObject& object);
  // The objects of all pages; with Interpret also those of content that nobody has read yet.
  enum class Collect { Known, Interpret };
  std::vector<qvPDFObject*> CollectAllObjects(Collect collect);
  enum class SortOrder { Columns = 0, Rows = 1 };
  void SortObjects(std::size_t page, SortOrder order);
  void LockAllObjects(bool locked);
  // The object's record with the shared objects that it needs; what is read back joins the page
  // that it came from, or the current one. Null when the bytes are no such record.
  std::string WriteObject(qvPDFObject& object);
  qvRef<qvPDFObject> AddObjectFromStream(std::string_view bytes);

  // ---- What the user points at (editing/selection.cpp) ----
  // What is meant there (showing/pointed_object.h), the template's first; `handle` says by what.
  qvPDFObject* ObjectFromPoint(std::size_t page, qvPoint point, int* handle = nullptr);
  // The topmost object's place in the page's list, locked or not; no_object when there is none.
  static constexpr std::size_t no_object = static_cast<std::size_t>(-1);
  std::size_t GetObjectXY(std::size_t page, qvPoint point);
  std::vector<qvPDFObject*> GetObjectsInRect(const qvRect& rect,
                                             Varkel::Folvane::IqvGetRectObjectsConstants flags,
                                             std::size_t page);
  // The object that was selected last comes last.
  std::vector<qvPDFObject*> GetSelectedObjects();
  void SelectObject(qvPDFObject& object, bool keep_others);
  // Selects the objects of the current page, or deselects those of all pages.
  void SelectAllObjects(bool select);
  void SelectAllOnPage(std::size_t page, bool select);
  // Objects without such an attribute are passed over; E_FAIL when none has it.
  HRESULT SetAttributeForMultipleSelection(std::u16string_view name, const VARIANT& value,
                                           Undoable undoable);
  // False when there are none, or the host refuses.
  bool DeleteSelectedObjects();
  void BringSelectionToFront();
  void SendSelectionToBack();
  qvPDFObject* GetActiveObject();
  void DisactivateAllObjects(const qvPDFObject* but = nullptr);
  // The object whose frame the view marks as the first of several selected ones.
  qvPDFObject* GetPrimarySelectedObject() const { return selection_.GetPrimary(); }
  int GetSelectedObjectCount() const { return selection_.GetCount(); }
  qvSelectionState& GetSelectionState() { return selection_; }

  // ---- Tables (tables/) ----
  // In place of what the document held: one page, long enough for so many rows of empty cells.
  HRESULT InitTable(std::size_t rows, std::size_t columns);
  // The rows, with all that is done to them, of the document inside of a table and of a table
  // document's current page. Null for others.
  qvTableGrid* GetGrid() { return tables_.GetGrid(); }
  // The document inside of the table that is being edited, or else this one.
  qvReportDoc& GetActiveDocument();
  // The rows of the table that has selected cells; null when none has.
  qvTableGrid* FindSelectedCells() { return tables_.FindSelectedCells(); }
  // Selects the cells of a table document, or deselects those of all tables.
  void SelectAllCells(bool select) { tables_.SelectAllCells(select); }
  qvDocumentTables& GetTables() { return tables_; }
  // The texts and rules of the page, or the selected ones, become a table, in one step of undo
  // (tables/conversion). S_FALSE when there is nothing to make one of.
  enum class TableScope { Page, Selection, Report };
  HRESULT ConvertToTable(std::size_t page, TableScope scope);

  // Has the objects that were read work out again what depends on others, while the document runs.
  void EvaluateObjects();

  // ---- Formulas (formulas.cpp) ----
  // What a text that begins with "=" stands for; any other stays as it is. The host is asked first.
  // Names are looked for in this document, then in those around it.
  qvString EvaluateExpression(qvPDFObject& context, const qvString& text);
  // The result in the format of a cell.
  qvString EvaluateExpressionText(qvPDFObject& context, const qvString& text,
                                  const qvString& format, int data_type);

  // ---- Joining texts (optimizer/) ----
  // Joins texts into lines, and from level 2 on into paragraphs, in one step of undo; no_page
  // stands for all pages. Nothing happens up to the level that the whole document has reached.
  HRESULT OptimizeDocument(int level, std::int32_t page = no_page, const qvRect* area = nullptr);
  qvDocumentOptimizer& GetOptimizer();

  // ---- Commands (editing/commands.cpp) ----
  // The view's come first. Without a view those answer E_NOTIMPL and are disabled.
  virtual HRESULT DoCommandTool(Varkel::Folvane::IqvCommandTool command);
  virtual Varkel::Folvane::IqvCommandToolStatus GetCommandStatus(
      Varkel::Folvane::IqvCommandTool command);

  // ---- Contents of pages (editing/contents.cpp) ----
  HRESULT ScalePageContents(std::size_t index, int percent,
                            Varkel::Folvane::IqvScalePageOption option);
  // The content becomes one picture in full colour (pages/rasterize.cpp).
  HRESULT FlattenPageContents(std::size_t index, int resolution);
  // The members of groups take their places; no_page stands for all pages. A group stays where the
  // page would look different without it.
  void RemoveGroupObjects(std::int32_t page);

  // ---- Form fields (fields/document_form.cpp) ----
  // "order.address.street"; null when there is none.
  qvFieldEx* FindFieldByFullName(const qvString& name);
  qvForm& GetForm();
  // Widgets and fields below it go too. Fields that no page shows don't come back by an undo.
  bool DeleteField(qvFieldEx& field, Undoable undoable);

  // The script changes the event. False when it didn't run: a plain document knows no scripts.
  virtual bool ExecuteFieldScript(const qvString& /*source*/, qvFieldEvent& /*event*/) {
    return false;
  }
  // From the destructor of a field or a widget, whose address is all that may still be used.
  virtual void OnFormObjectDestroyed(qvPDFObject& /*object*/) {}

  // ---- Layers (layers/) ----
  // Answers the id of the new layer.
  qvString AddLayer(const qvString& name);
  // Answers its place in "LayerConfigs"; the first one is the default.
  std::size_t AddLayerConfiguration(const qvString& name);
  void ClearLayers();
  // Documents inside objects use those of the one around them.
  qvDocumentLayers& GetLayers();
  // The ids that objects carry: of a group or a membership (empty for other properties), of what
  // lies in both of two, and the way back (null for an id that nobody knows).
  qvString GetLayerId(const qvPDFProperties& properties);
  qvString JoinLayerIds(const qvString& outer, const qvString& inner);
  qvRef<qvPDFResource> FindLayerGroup(const qvString& id);
  // On a screen, on paper or in an export, as the device says.
  bool IsLayerShown(const qvString& id, DrawingPurpose purpose);
  bool IsLayerShown(const qvPDFProperties& layer, DrawingPurpose purpose);
  // The group in which a file shows what has these values (objects/visibility.h).
  const qvRef<qvPDFProperties>& GetVisibilityGroup(const qvVisibility& visibility);

  // ---- Bookmarks (navigation/navigation.cpp) ----
  // A bookmark that is in no list yet. Without a target it leads to what was selected last, or to
  // the current page; without a title it has the target's text.
  qvRef<qvPDFBookmark> MakeBookmark(const qvString& title, const qvString& target);
  // A name as FindObject takes it. A page stays the target when it moves.
  qvString GetBookmarkTarget(qvPDFBookmark& bookmark);
  void SetBookmarkTarget(qvPDFBookmark& bookmark, const qvString& name);
  // The destinations of all become the places where their targets are now.
  void PrepareBookmarks();
  // The first one with that title; null when there is none.
  qvPDFBookmark* FindBookmark(const qvString& title);
  HRESULT ReachBookmark(qvPDFBookmark& bookmark);
  // Adds a bookmark for each heading from that page on, which counts from 1. The fonts are keys
  // between semicolons, one for each level; without any, the sizes above that of the body are the
  // levels.
  HRESULT AutoBookmarks(int levels, const qvString& fonts, int first_page);

  // ---- Links (navigation/hyperlinks.cpp) ----
  // Words that begin with one of the prefixes, which stand between semicolons, become links.
  HRESULT AutoHyperlinks(const qvString& prefixes, bool clear_existing);
  // All links that lead to addresses, whether pages or objects have them.
  void DeleteAllHyperlinks();

  // ---- Drawing (showing/drawing.cpp) ----
  // From below: the template's page, the content, what was added, the annotations, the page's
  // number, the marks of the selection. What lies outside of the device's visible area is passed
  // over, and content that nobody has asked for stays without objects.
  void DrawPageObjects(qvDC& dc, std::size_t page);
  void DrawPageObjects(qvDC& dc, std::size_t page, const qvPageParts& parts);
  // Whether the device shows the object in the present state of the document.
  bool IsShown(const qvDC& dc, const qvPDFObject& object);
  void DrawObject(qvDC& dc, qvPDFObject& object);
  // Null when there is no such page, or the picture would be too large.
  std::unique_ptr<qvCanvas> RenderPageToImage(std::size_t page, const qvRendering& rendering);
  // UTF-8, in the order in which it is drawn: with annotations and fields.
  std::string GetPageText(std::size_t page);

  // ---- Finding text, and removing it (search/, redaction/) ----
  qvTextSearch& GetSearch();  // that of the top document
  // On the current page, and for good (redaction/README.md). The rectangles are then filled, unless
  // there is no colour. Nothing has changed when it fails.
  HRESULT RedactObjectsInRect(std::span<const qvRect> rects,
                              Varkel::Folvane::IqvRedactOptions options, COLORREF color);

  // ---- Fonts and page numbers (texts.cpp) ----
  qvString GetDefaultFontKey();
  // A font for the text of objects, made by a font key or shared; null when there is none. An
  // empty key stands for the document's default font.
  qvRef<qvPDFFont> CreateAppearanceFont(const qvString& font_key, int angle = 0,
                                        int horizontal_scale = 100);
  // The font that the current page calls so (a "TextFontId"), or else the one for that key.
  qvRef<qvPDFFont> FindFont(const qvString& name);
  // The fonts of all pages and of the form, then those that the texts of objects have used.
  std::vector<qvRef<qvPDFFont>> CollectFonts();
  // One of the collected fonts, by its name with or without the tag of a subset; null when there is
  // none.
  qvRef<qvReportFont> GetFontByName(const qvString& name);
  // As qvPDFDocument::EmbedFont, also for the fonts that texts of objects have used.
  bool EmbedFont(const qvString& name, FontEmbedding embedding);
  // Shows numbers on the pages; the values are those of the attributes of qvPageNumbers.
  HRESULT SetPageNumbering(Varkel::Folvane::IqvPageNumbersPosition position,
                           const qvString& font_key, std::int32_t horizontal_margin,
                           std::int32_t vertical_margin, COLORREF color, std::int32_t first_page,
                           const qvString& format);
  qvPageNumbers& GetPageNumbers();
  void SetPageNumbers(qvRef<qvObject> numbers);  // any other object: none are shown
  bool HasPageNumbers() const;
  // What draws the number of that page, until the next call; null when the page has none.
  qvRef<qvPDFObject> GetPageNumber(std::size_t page);

  // ---- Names (names/) ----
  // "Document", "Pages[2]", "Attachments[1]", the name of an object or of a field, "Pages[2].name",
  // "Document.Pages[2].Objects[1]", "table.Cells[1,3]", "table.Rows[2]", and in a table document
  // "Cells[1,3]"; numbers count from 1. Null when there is none.
  qvObject* FindObject(const qvString& name);
  // The name stays when no other object has it. Otherwise, and without one, the first free number
  // makes it unique: "qvLine3". Objects that were read get theirs when somebody asks for it.
  void MakeUniqueObjectName(qvObject& object) { names_.MakeUnique(object); }
  qvObjectNames& GetNames() { return names_; }

  // ---- State ----
  // Who is handed the document over (hand_over.h) finds it in use, whatever state was chosen.
  ReportState GetReportState() const {
    return hand_overs_ > 0 ? ReportState::qvReportStateRun : state_;
  }
  ReportState GetChosenState() const { return state_; }
  HRESULT SetReportState(ReportState state);
  void CountHandOver(int change) { hand_overs_ += change; }
  // Why the host has to show the document anew.
  Reason GetRefreshEventReason() const { return refresh_reason_; }
  void SetRefreshEventReason(Reason reason, bool add);
  // Tells view and host; without automatic refresh the reason waits for the next time.
  void RefreshContainerEx(Reason reason);
  // In which objects show their frames and answer to the mouse as things to edit.
  bool IsEditing() const {
    return GetReportState() == ReportState::qvReportStateDesign ||
           GetReportState() == ReportState::qvReportStateAnnotate;
  }

  // Called before a change, while undo is on.
  void RecordUndo(qvPDFObject& object);
  // The host's undo manager; null without one, with "UndoRedoEnabled" off, and inside of objects.
  qvUndoManager* GetUndoManager();
  // Called after a change: the document is modified, pictures of the object's page are old.
  void ObjectChanged(qvObject& object);
  // The same for an object of which it is known where it painted, and paints now.
  void ObjectMoved(qvPDFObject& object, const qvRectF& from, const qvRectF& to);
  // Has a place on a page drawn anew, where a view shows it; no_page = the current one.
  void InvalidateArea(const qvRectF& area, std::int32_t page) const;
  // Has all of the object's page drawn anew; all pages when it lies on none.
  void InvalidatePageCache(const qvObject& object) const;
  // From a page's user space, in points, to the twips in which its objects stand.
  qvMatrix GetPageMatrix(std::int32_t page) const;
  // Counts the changes; whoever keeps a picture of a page keeps this number with it.
  std::uint32_t GetChangeCount() const { return changes_; }
  // Whether hosts want to hear of every attribute that changes.
  bool RaisesAttributeEvents() const { return raises_attribute_events_; }
  void SetRaisesAttributeEvents(bool raises) { raises_attribute_events_ = raises; }

  // ---- Actions (actions/) ----
  using ActionCategories = Varkel::Folvane::IqvActionCategoriesConstants;
  ActionCategories GetAllowedActions() const { return allowed_actions_; }
  void SetAllowedActions(ActionCategories allowed) { allowed_actions_ = allowed; }
  qvDocumentActions& GetActions();
  // Runs what the document does then. False when the host doesn't want it to go on.
  bool FireDocumentEvent(qvDocumentEvent event);
  // Where relative addresses begin; empty when the file doesn't say.
  std::string GetBaseAddress();
  // Actions and scripts answer false when nothing was done: a plain document knows no scripts,
  // starts no programs and sends nothing.
  virtual bool PerformAction(qvPDFAction& action, qvObject* target);
  virtual bool ExecuteScript(const qvString& /*source*/, qvObject* /*target*/,
                             const char* /*event*/) {
    return false;
  }

  // ---- Attributes (attributes/) ----
  const AttributeTable& GetAttributeTable() const override;
  // The value of an attribute of the top document.
  AttributeValue GetSetting(const qvSettingKey& key);
  // Property lists show no advanced attributes from here on, of whatever document.
  static void HideAdvancedProperties();
  // Settings that are only kept: one, null while nobody has set it; and all of them by id.
  const AttributeValue* FindSetting(const qvSettingKey& key) const;
  void KeepSetting(const qvSettingKey& key, AttributeValue value);
  std::map<std::uint16_t, AttributeValue>& GetSettings() { return settings_; }
  const std::map<std::uint16_t, AttributeValue>& GetSettings() const { return settings_; }

  qvPDFDocument* GetPdfDocument() const override;
  int GetPageHeight() const override;

 protected:
  ~qvReportDoc() override;
  // After the last script of the former content has run.
  virtual void OnContentForgotten() {}
  bool KeepsValue(const Attribute& row, const AttributeValue& value) override;
  HRESULT OnGetAttribute(const Attribute& attribute) override;
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;

 private:
  PDFOpenResult OpenFrom(std::shared_ptr<qvIOBasic> stream, std::string_view password,
                         const std::filesystem::path& path);
  void ForgetContent();
  void ForgetStrands();
  qvRef<qvReportDoc> OpenBeside(std::shared_ptr<qvIOBasic> stream, qvDesignReading design);
  bool AppendOpened(const qvRef<qvReportDoc>& other);
  void Joined(const std::string& log);
  // What is opened or received goes into this document, or in the template's mode into that: null
  // where there is none yet, or else made.
  qvReportDoc* FindLoadTarget();
  qvReportDoc& GetLoadTarget();
  void FollowTemplate();
  void DeleteSavedPageNumbers();
  qvDocumentFormulas& GetFormulas();

  // ---- What it is, and what stands around it ----
  const qvPDFClassTable& classes_;
  qvRef<qvDocumentLink> own_link_;
  mutable std::unique_ptr<qvReportPdfDocument> pdf_;
  DocumentUsage usage_ = DocumentUsage::Top;
  qvReportView* view_ = nullptr;  // outlives the document
  qvContainerRef container_;
  const IqvDocumentServices* services_ = nullptr;

  // ---- State ----
  ReportState state_ = ReportState::qvReportStateRun;
  int hand_overs_ = 0;  // that go on
  Reason refresh_reason_ = Reason::qvRefreshReasonUnknown;
  ActionCategories allowed_actions_ = ActionCategories::qvActionCategoryAll;
  Template template_;
  std::uint32_t changes_ = 0;
  int page_locks_ = 0;
  qvAsItsFileSays as_its_file_says_;
  bool has_bookmark_targets_ = false;  // otherwise a save need not read any
  bool raises_attribute_events_ = false;
  std::map<std::uint16_t, AttributeValue> settings_;

  // ---- Strands that every document has; they allocate nothing while they are empty ----
  qvSharedObjectsManager shared_objects_;
  qvObjectNames names_;
  qvPageNumbering numbering_;
  qvSelectionState selection_;
  qvDocumentErrors errors_;
  qvDocumentTables tables_{*this};

  // ---- Strands that are made on first use, so that a document inside of an object stays cheap
  // ----
  std::unique_ptr<qvDocumentFile> file_;
  qvRef<qvReportDoc> template_document_;
  std::shared_ptr<qvDocumentFormulas> formulas_;
  std::unique_ptr<qvDocumentOptimizer> optimizer_;
  std::unique_ptr<qvForm> form_;
  std::unique_ptr<qvDocumentLayers> layers_;
  std::unique_ptr<qvDocumentActions> actions_;
  std::shared_ptr<qvTextSearch> search_;
  std::unique_ptr<qvAppearanceFonts> fonts_;  // of the top document
  qvRef<qvObject> page_numbers_;              // a qvPageNumbers
};
