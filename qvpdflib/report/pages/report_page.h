// A page as its editor sees it: a drawable object that owns what lies on it. The objects are made
// from the page's content when somebody first asks for them.
//
// Its PDF part, the page as a file knows it, owns the report page: page->Pdf() leads one way,
// pdf->Report() the other.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/pages/page.h"
#include "report/content/targets/actual_texts.h"
#include "report/objects/actions/stored_action.h"
#include "report/objects/pdf_object.h"
#include "report/pages/object_list.h"
#include "report/pages/page_links.h"

class IqvExternalDocument;
class qvEditableContent;
struct qvContentMark;
class qvReportPage;
class qvReportPdfDocument;
class qvText;

class qvReportPdfPage : public qvPDFPage {
 public:
  explicit qvReportPdfPage(qvPDFDocument& document) : qvPDFPage(document) {}
  ~qvReportPdfPage() override;
  // Makes a page that is in no list yet, so nobody has to look for its number there.
  static qvRef<qvReportPdfPage> MakeNew(qvReportPdfDocument& document);

  // Made on first use.
  qvReportPage& Report();
  bool HasReport() const { return report_.get() != nullptr; }

  // The size of the template's page beneath it, if there is one: what was made to fill in a form is
  // shown on that. A save keeps the page's own size.
  Size GetShownSize() const override;
  bool PrepareContent() override;

 private:
  void MakeReport(qvReportDoc* document);

  qvRef<qvReportPage> report_;
};

class qvReportPage : public qvPDFObject {
 public:
  using Objects = std::vector<qvRef<qvPDFObject>>;

  explicit qvReportPage(qvReportDoc* document);

  // Null once the page has left its document.
  qvReportPdfPage* Pdf() const { return pdf_.get(); }

  // In the order in which they are drawn, but that annotations lie above all others. The first
  // call reads the page's content and its annotations. The list is good until an object comes or
  // goes.
  const Objects& GetObjects();
  // The objects that are there without reading the content: at least the annotations, and what was
  // put on the page.
  const Objects& GetKnownObjects();
  // Only those that were made so far; reads nothing.
  const Objects& PeekObjects() const { return objects_.All(); }
  bool IsInterpreted() const { return interpreted_; }
  // For pages that are filled in another way.
  void SetInterpreted(bool interpreted) { interpreted_ = interpreted; }
  // The page's objects are those of that page of a package. It has no content that could be drawn,
  // written or moved in their place: who is about to do so has them made first.
  void SetExternalSource(std::shared_ptr<IqvExternalDocument> package, std::size_t index);
  // Lets go of the objects of its content, which come back with their names when somebody asks. Not
  // while somebody holds one, nor when the document has changed since they were read.
  bool ReleaseContent();
  // Was an object of that name among those that were let go?
  bool HasReleased(const qvString& name) const;
  bool WaitsForConversion() const { return package_ != nullptr; }
  void ConvertExternalSource() {
    if (package_) Interpret();
  }

  // Not all that can be drawn lies on a page.
  static bool CanHold(const qvObject* object);
  // On top of the others, or below the one that has that place now. The object gets the page's
  // number and document.
  static constexpr std::size_t on_top = static_cast<std::size_t>(-1);
  void AddObject(qvRef<qvPDFObject> object, std::size_t place = on_top);
  // Gives the object to the caller; null when it doesn't lie here.
  qvRef<qvPDFObject> RemoveObject(const qvPDFObject& object) { return objects_.Remove(object); }
  // The next object above that one, of those that were made so far; null for the topmost.
  qvPDFObject* FindObjectAbove(const qvPDFObject& object) { return objects_.FindAbove(object); }

  // Nothing is left on it, and nothing that was done on it can be undone any more.
  void Clear();

  // ---- Copies (page_copy.cpp) ----
  // Both fail, with null or false, when the content can't be written.
  // The page as a save would write it now, for no list of pages and without its annotations.
  qvRef<qvPDFPage> MakeSnapshot();
  // Makes a new, empty page of the document like that one, with objects of its own.
  bool CopyFrom(qvObject& source) override;

  // ---- Attributes (page_attributes.cpp) ----
  const AttributeTable& GetAttributeTable() const override;
  static bool IsPossibleSize(std::int32_t width, std::int32_t length);

  // ---- Content (content/writing/page_writer.cpp) ----
  // What happened to the objects that are no annotations goes into the content that the next save
  // writes. With the number that is printed on the page: that belongs to the page's place in the
  // document, so it goes into files, but not into other pages.
  enum class Number { Without, With };
  bool WriteContent(Number number = Number::Without);
  // The objects that are no annotations become the page's own content for good, and leave the
  // page; new ones are read from that when somebody asks.
  bool CommitContent();
  // The page gets that content for good in place of its own and of these objects.
  void ReplaceContent(Bytes content, qvResourceMap resources);
  // One picture of so many dots an inch takes the place of all but the annotations, for good:
  // nothing on this page can be undone any more (rasterize.cpp).
  HRESULT Rasterize(int resolution, Varkel::Folvane::IqvRasterizeColorOption colors,
                    int compression);
  // All but the annotations go elsewhere on the page (twips), without being read or rewritten.
  void TransformContents(const qvMatrix& matrix);
  // The innermost marked content around an object of the page's content; null without any.
  const qvContentMark* GetMarkedContent(const qvPDFObject& object) const;
  qvActualTexts FindActualTexts() const;
  // What marked content says of the glyphs of one of its texts.
  std::vector<std::pair<std::size_t, std::u16string>> FindGlyphWords(const qvText& text) const;

  // What is shown, in twips. Set, what lies on the page keeps its distance from the upper left
  // corner.
  qvPoint GetDisplayedSize() const;
  HRESULT SetDisplayedSize(qvPoint size);

  // ---- Annotations (page_annotations.cpp) ----
  // The page's list of them follows what happened to their objects. False when the picture of one
  // can't be made.
  bool WriteAnnotations();
  // Those with a tag that have left the list. Some may stand on a page again.
  const std::vector<qvRef<qvPDFAnnot>>& GetFormerAnnotations() const { return former_; }

  // ---- Links of its file (page_links.h) ----
  // Null for a page without any, or whose words nobody has read.
  qvPageLinks* GetLinks();
  std::optional<std::vector<qvLinkPlace>> FindLinkPlaces(const qvPDFObject& object);
  // Null for all that isn't a link with words on the page.
  qvPDFObject* FindWordsOf(const qvPDFObject& link) const;
  // Their objects go to where the links are.
  void SettleLinks();
  // Visits the object where it is shown, which for a link may be in several places, or nowhere.
  void WhereShown(qvPDFObject& object, const std::function<void()>& visit);
  // Whoever makes the page anew notes on which words its links lie, before anything can change.
  void NoteLinksAnew();

  // ---- Events (page_events.cpp) ----
  // Runs the page's own action and those of its annotations.
  void FireEvent(qvPageEvent event);
  // For Open and Close.
  qvSharedReference& GetPageAction(qvPageEvent event);

 protected:
  ~qvReportPage() override;
  void DrawContent(qvDC& dc) override;
  void RecordUndo() override {}  // the document records a change of the format
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;

 private:
  friend class qvReportPdfPage;
  friend class qvReportDoc;
  friend class qvEditSteps;
  friend class qvPageDesign;
  friend class qvOpenedPage;
  void Interpret();
  // The page and its objects have that number from here on; no_page outside of the document.
  void SetNumber(std::int32_t index);
  // The page's objects lie on no page afterwards; what the PDF part holds is read anew when
  // somebody asks.
  void ForgetObjects();
  // Objects that were let go lose their names in the document.
  void TakeNamesBack(const Objects& content);

  // ---- Content (content/writing/page_writer.cpp) ----
  void UpdateStructure();
  // All objects but the annotations leave the page, whose content counts as not yet read.
  void ForgetContentObjects();
  void RemoveLostLinks();
  // Takes the content away with its resources, and its marks in the structure of the document.
  void RemoveContent();
  Objects ReadContent(std::int32_t index);
  qvEditableContent& Content();
  std::unique_ptr<qvEditableContent> content_;
  // Where the last WriteContent drew its objects, counted back from the end of the content.
  std::unordered_map<const qvPDFObject*, SourceRange> drawn_;
  Objects designed_;  // those that came back from their records

  // ---- Annotations (page_annotations.cpp) ----
  // Makes an object of each annotation, once.
  void ReadAnnotations();
  bool KnowsAnnotations() const;
  void NoteAnnotations(std::vector<qvRef<qvPDFAnnot>> list);
  void WritePageActions();
  void NoteLinks(const Objects& words);

  qvWeak<qvReportPdfPage> pdf_;
  qvObjectList objects_;
  bool interpreted_ = false;
  std::uint32_t changes_when_read_ = 0;  // of the document
  // The objects that were let go: how many there were, and the names that somebody may know, with
  // the places of those that had them.
  std::size_t released_count_ = 0;
  std::vector<std::pair<std::size_t, qvString>> released_names_;
  std::shared_ptr<IqvExternalDocument> package_;  // until the page is converted
  std::size_t index_in_package_ = 0;
  // The list of the PDF part when the objects last agreed with it.
  std::vector<qvRef<qvPDFAnnot>> listed_;
  std::size_t listed_count_ = 0;  // with entries that are no annotations
  qvRef<qvPDFAnnot> last_listed_;
  std::vector<qvRef<qvPDFAnnot>> former_;
  std::unique_ptr<qvPageLinks> links_;
  bool has_new_links_ = false;  // among the annotations, of which that doesn't know yet
  qvStoredAction open_action_;
  qvStoredAction close_action_;
};
