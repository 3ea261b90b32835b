// The editable document: pages with objects that know their attributes, are drawn, changed,
// undone and written. It is a drawable object itself; forms, patterns and tables own documents
// of their own, which share what belongs to the whole with the top one.
//
// Its PDF part is the document as a file knows it, made on first use: doc->Pdf() leads one way,
// pdf->Report() the other. One thread at a time uses a top document with all that it owns.
//
// The bodies of the longer strands stand in files of their own.
#pragma once

#include <array>
#include <cstddef>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/document/document.h"
#include "report/document/containerref.h"
#include "report/model/sharedobjects.h"
#include "report/objects/pdfobject.h"

class qvAppearanceFonts;
class qvCanvas;
class qvDocumentLayers;
class qvFieldEx;
class qvPDFAction;
class qvPDFBookmark;
class qvPDFClassTable;
class qvPDFProperties;
class qvReportDoc;
class qvReportPage;
struct qvRendering;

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

class qvReportPdfDocument : public qvPDFDocument {
 public:
  qvReportPdfDocument(const qvPDFClassTable& classes, qvReportDoc& report)
      : qvPDFDocument(classes), report_(report) {}

  qvReportDoc& Report() const { return report_; }
  qvRef<qvPDFPage> CreatePage() override;

 private:
  qvReportDoc& report_;  // owns this part
};

// Records objects before they change. The undo manager is one.
class IqvUndoRecorder {
 public:
  virtual void RecordObject(qvPDFObject& object) = 0;

 protected:
  ~IqvUndoRecorder() = default;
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
  // Null ends the link.
  void setTopDocument(qvReportDoc* parent) { SetDocument(parent); }
  // Of the document, or of those around it. Null without any.
  qvReportView* ResolveView() const;
  void SetView(qvReportView* view) { view_ = view; }
  qvContainerRef& GetContainer() { return container_; }
  qvSharedObjectsManager& GetSharedObjects() { return shared_objects_; }

  // ---- Opening and saving (files.cpp) ----
  // Takes the place of what the document held; it is empty when that fails.
  PDFOpenResult Open(std::shared_ptr<qvIOBasic> stream, std::string_view password = {});
  PDFOpenResult OpenFile(const std::filesystem::path& path, std::string_view password = {});
  // One empty page.
  void InitBlank();
  // In the form that the document's attributes ask for.
  qvPDFSaveResult SaveFile(const std::filesystem::path& path);
  qvPDFSaveResult SaveToStream(std::shared_ptr<qvIOBasic> stream);

  // ---- What went wrong (errors.cpp) ----
  // Joins the attribute "Errors", and sets bits of the warning level.
  void AddError(std::int32_t object_id, const qvString& object_name, const qvString& attribute_name,
                std::int32_t code, const qvString& information, std::int64_t position);

  // ---- Pages (pages.cpp) ----
  // Pages count from 0; null beyond the last one.
  std::size_t GetPageCount() const;
  qvReportPage* GetPage(std::size_t index);
  qvReportPage* GetCurrentPage();
  // Whether others hear of a change: the host, and the actions of the pages.
  enum class Tell { Nobody, All };
  void SetCurrentPage(std::size_t index, Tell tell = Tell::All);
  // At that index, or at the end; in the format of the current page. Answers where it stands.
  std::size_t AddPage(std::size_t index);
  // The copy stands behind the page.
  HRESULT DuplicatePage(std::size_t index);
  enum class Undoable { No, Yes };
  // False for the only page, and for one that isn't there.
  bool DeletePage(std::size_t index, Undoable undoable);
  HRESULT MovePages(std::size_t first, std::size_t count, std::size_t destination);
  HRESULT RotatePage(std::size_t index, int degrees);

  // ---- Objects (objects.cpp) ----
  // "Document", "Pages[2]", the name of an object or of a field. Null when there is none.
  qvObject* FindObject(const qvString& name);
  // The object joins the top of the page, and gets a name when it has none.
  void AddObject(qvRef<qvPDFObject> object, std::size_t page);
  // Gives the object to the caller; null when it doesn't lie on a page.
  qvRef<qvPDFObject> DeleteObject(const qvPDFObject& object);
  // One of that type, on no page yet; like the template where one is given.
  qvRef<qvObject> CreateObject(ObjectTypeConstants type, qvObject* like = nullptr);
  // Of all pages; with Interpret also those whose content nobody has read yet.
  enum class Collect { Known, Interpret };
  std::vector<qvPDFObject*> CollectAllObjects(Collect collect);

  // From a page's user space, in points, to the twips in which its objects stand.
  qvMatrix GetPageMatrix(std::int32_t page) const;

  // ---- Contents of pages (contents.cpp) ----
  HRESULT ScalePageContents(std::size_t index, int percent,
                            Varkel::Folvane::IqvScalePageOption option);

  // ---- Form fields (form.cpp) ----
  // "order.address.street"; null when there is none.
  qvFieldEx* FindFieldByFullName(const qvString& name);

  // ---- Layers (layers.cpp) ----
  // Answers the id of the new layer.
  qvString AddLayer(const qvString& name);
  // Answers its place in "LayerConfigs"; the first one is the default.
  std::size_t AddLayerConfiguration(const qvString& name);
  void ClearLayers();
  // Those of the top document.
  qvDocumentLayers& GetLayers();
  // The ids that objects carry: of a group or a membership (empty for other properties), of what
  // lies in both of two, and the way back (null for an id that nobody knows).
  qvString GetLayerId(const qvPDFProperties& properties);
  qvString JoinLayerIds(const qvString& outer, const qvString& inner);
  qvRef<qvPDFResource> FindLayerGroup(const qvString& id);
  // On a screen, on paper or in an export, as the device says.
  bool IsLayerShown(const qvString& id, const qvDC& dc);

  // ---- Bookmarks (navigation.cpp) ----
  // One that is in no list yet. Without a target it leads to what was selected last, or to the
  // current page; without a title it has the target's text.
  qvRef<qvPDFBookmark> MakeBookmark(const qvString& title, const qvString& target);
  // A name as FindObject takes it. A page stays the target when it moves.
  qvString GetBookmarkTarget(qvPDFBookmark& bookmark);
  void SetBookmarkTarget(qvPDFBookmark& bookmark, const qvString& name);
  // Its destination becomes the place where its target is now; PrepareBookmarks does so for all.
  void ProcessBookmarkBeforeSave(qvPDFBookmark& bookmark);
  void PrepareBookmarks();
  // The first one with that title; null when there is none.
  qvPDFBookmark* FindBookmark(const qvString& title);
  HRESULT ReachBookmark(qvPDFBookmark& bookmark);
  // Adds one for each heading from that page on, which counts from 1. The fonts are keys between
  // semicolons, one for each level; without any, the sizes above that of the body are the levels.
  HRESULT AutoBookmarks(int levels, const qvString& fonts, int first_page);

  // ---- Links (hyperlinks.cpp) ----
  // Words that begin with one of the prefixes, which stand between semicolons, become links.
  HRESULT AutoHyperlinks(const qvString& prefixes, bool clear_existing);
  // Those that lead to addresses, whether pages or objects have them.
  void DeleteAllHyperlinks();

  // ---- Drawing (drawing.cpp) ----
  // From below: the template's page, the content, what was added, the annotations, the page's
  // number, the marks of the selection. What lies outside of the device's visible area is passed
  // over, and content that nobody has asked for stays without objects.
  void DrawPageObjects(qvDC& dc, std::size_t page);
  void DrawAllObjects(qvDC& dc);  // the current page
  // As the state of the document wants it.
  void DrawObject(qvDC& dc, qvPDFObject& object);
  // Onto a host's surface. A prepared one shows twips * zoom / 2000 pixels, the document's own
  // zoom for one below 0; otherwise its matrix counts as it is.
  HRESULT DrawCurrentPage(qvCanvas& canvas, bool prepare, int zoom = -1);
  // At the document's zoom times the scale; the pixel that is scrolled to lies in the corner.
  HRESULT DrawCurrentPageRT(qvCanvas& canvas, float scale, qvPoint scroll);
  // As a PNG file.
  HRESULT GetCurrentPageAsImage(std::vector<std::uint8_t>& png, int zoom);
  // These three answer null when there is no such page, or the picture would be too large.
  std::unique_ptr<qvCanvas> RenderPageToImage(std::size_t page, const qvRendering& rendering);
  std::unique_ptr<qvCanvas> RenderObjects(std::span<qvPDFObject* const> objects,
                                          const qvRendering& rendering);
  // With an object, only that one, on nothing; no_page = the current page.
  std::unique_ptr<qvCanvas> RenderAreaToBitmap(const qvRectF& area, std::int32_t page,
                                               qvPDFObject* object, int zoom);
  // UTF-8, in the order in which it is drawn: with annotations and fields.
  std::string GetPageText(std::size_t page);
  // A font for the text of objects, made by a font key or shared; null when there is none. An
  // empty key stands for the document's default font.
  qvRef<qvPDFFont> CreateAppearanceFont(const qvString& font_key, int angle = 0,
                                        int horizontal_scale = 100);

  // ---- Names ----
  // The name stays when no other object has it. Otherwise, and without one, the first free number
  // makes it unique: "qvLine3".
  void MakeUniqueObjectName(qvObject& object);

  // ---- State ----
  ReportState GetReportState() const { return state_; }
  void SetReportState(ReportState state) { state_ = state; }
  // In which objects show their frames and answer to the mouse as things to edit.
  bool IsEditing() const {
    return state_ == ReportState::qvReportStateDesign ||
           state_ == ReportState::qvReportStateAnnotate;
  }

  // Before a change, while undo is on.
  void RecordUndo(qvPDFObject& object);
  void SetUndoRecorder(IqvUndoRecorder* recorder) { undo_ = recorder; }
  // After a change: the document is modified, pictures of the object's page are old.
  void ObjectChanged(qvObject& object);
  // Has a place on a page drawn anew, where a view shows it; no_page = the current one.
  void InvalidateArea(const qvRectF& area, std::int32_t page) const;
  // Counts the changes; whoever keeps a picture of a page keeps this number with it.
  std::uint32_t GetChangeCount() const { return changes_; }
  // Whether hosts want to hear of every attribute that changes.
  bool RaisesAttributeEvents() const { return raises_attribute_events_; }
  void SetRaisesAttributeEvents(bool raises) { raises_attribute_events_ = raises; }

  // Whose frame the view marks as the first of several selected ones.
  qvPDFObject* GetPrimarySelectedObject() const { return primary_.get(); }
  int GetSelectedObjectCount() const { return selected_count_; }

  // ---- Actions ----
  using ActionCategories = Varkel::Folvane::IqvActionCategoriesConstants;
  ActionCategories GetAllowedActions() const { return allowed_actions_; }
  void SetAllowedActions(ActionCategories allowed) { allowed_actions_ = allowed; }
  // Both answer false when it wasn't done: a plain document knows neither scripts nor ways out.
  virtual bool PerformAction(qvPDFAction& /*action*/, qvObject* /*target*/) { return false; }
  virtual bool ExecuteScript(const qvString& /*source*/, qvObject* /*target*/,
                             const char* /*event*/) {
    return false;
  }

  // ---- Attributes (documentattributes.cpp) ----
  const AttributeTable& GetAttributeTable() const override;
  // Those that are only kept, by id.
  std::map<std::uint16_t, AttributeValue>& GetSettings() { return settings_; }
  const std::map<std::uint16_t, AttributeValue>& GetSettings() const { return settings_; }
  // What the document does: before it closes; before and after it is saved, and printed; when it
  // opens; and the scripts that are there from the start.
  enum ActionIndex {
    WillClose,
    WillSave,
    DidSave,
    WillPrint,
    DidPrint,
    DidOpen,
    NamedScripts,
    ActionCount
  };
  qvSharedReference& GetActionReference(std::size_t index) { return actions_[index]; }

  qvPDFDocument* GetPdfDocument() const override;
  int GetPageHeight() const override;

 protected:
  ~qvReportDoc() override;

 private:
  friend class qvObject;
  friend class qvPDFObject;
  void NameChanged(const qvString& before, const qvString& now);
  void SelectionChanged(qvPDFObject& object, bool selected);

  const qvPDFClassTable& classes_;
  qvRef<qvDocumentLink> own_link_;
  mutable std::unique_ptr<qvReportPdfDocument> pdf_;
  DocumentUsage usage_ = DocumentUsage::Top;
  ReportState state_ = ReportState::qvReportStateRun;
  qvReportView* view_ = nullptr;  // outlives the document
  qvContainerRef container_;
  IqvUndoRecorder* undo_ = nullptr;  // the same
  qvSharedObjectsManager shared_objects_;
  // How many objects have a name, and where the search for a free number goes on.
  std::unordered_map<std::u16string, int> names_;
  std::unordered_map<std::u16string_view, int> next_number_;
  qvWeak<qvPDFObject> primary_;
  int selected_count_ = 0;
  std::uint32_t changes_ = 0;
  std::map<std::uint16_t, AttributeValue> settings_;
  bool raises_attribute_events_ = false;

  // ---- Files and errors ----

  // ---- Form fields ----

  // ---- Layers ----
  std::unique_ptr<qvDocumentLayers> layers_;  // of the top document; read on first use

  // ---- Actions ----
  std::array<qvSharedReference, ActionCount> actions_;
  ActionCategories allowed_actions_ = ActionCategories::qvActionCategoryAll;

  // ---- Bookmarks ----
  bool has_bookmark_targets_ = false;  // otherwise a save need not read any

  // ---- Fonts ----
  std::unique_ptr<qvAppearanceFonts> fonts_;  // of the top document; made on first use
};
