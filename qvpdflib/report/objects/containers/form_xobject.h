// A form of a document, laid on a page: content of its own, which may be shown in many places. It
// is drawn straight from that content and goes into PDF as the same form.
//
// Its objects are made when somebody asks for the content document, and stand in the twips of the
// page on which the form lies. Once they are changed, this one placement shows a new form, made
// from the old one as a page's content is; the others stay as they are. The new one is as large as
// its changed objects need it.
#pragma once

#include <memory>
#include <unordered_map>

#include "report/content/writing/editable_content.h"
#include "report/objects/containers/form_ink.h"
#include "report/objects/containers/members.h"

class qvPdfContent;
class qvPDFImage;

class qvFormXObject : public qvPDFObject {
 public:
  explicit qvFormXObject(qvReportDoc* document = nullptr);

  // As a content places it. The resources are those around it, and live as long as the page of the
  // context.
  void LoadFromPDFFormInState(qvContentContextRef context, qvPDFImage& form,
                              const qvResourceMap& around, const qvContentState& state);
  // Its box, as its matrix turns it, is stretched to a rectangle of that page, given in the page's
  // own space. E_FAIL without a form, or without that page.
  HRESULT LoadFromPDFForm(qvPDFImage* form, const qvRectF& place, std::size_t page);
  // Into its own box on the object's page, and with its name.
  HRESULT ReadFromPDFForm(qvPDFImage* form);

  // Upright at the page's corner, a point for a point. It must call no resources but its own.
  HRESULT LoadUpright(qvPDFImage& form);
  // Height by width of the form itself; 0 without one.
  double GetAspectRatio() const;
  // For the picture that holds it: in the device's present state, with its rectangle stretched to
  // the unit square of that placement.
  void DrawOn(qvDC& dc, const qvMatrix& placement);

  // Where it shows something, for the mouse.
  qvFormInk& GetInk() { return ink_; }
  // Whether its content may look different on white paper and on nothing.
  bool BlendsWithPaper() const;
  // With one page, which holds the objects. Null for a form without a document, and for one that
  // lies inside of itself.
  qvReportDoc* GetContentDocument();
  bool HasContentDocument() const { return content_ != nullptr; }
  bool LiesInItself() const;
  // The one that it was made of; null for one that a host has made.
  const qvPDFImage* GetForm() const { return source_.form.get(); }
  // Those of that page.
  const qvMembers& GetObjects();
  // Its own content, for who puts that in the place of the call (opened_form.h). Nothing where it
  // would look different, or once somebody has said something of the form itself.
  struct Content {
    qvRef<qvPDFImage> form;
    Bytes bytes;
    qvResourceMap resources;
    std::string placement;  // operators that lead into it
    qvMatrix to_page;       // from its own space to that of the page
  };
  std::optional<Content> GetContentToOpen() const;
  // After the content of that page was written: the document's structure finds what is tagged in
  // here in the form that the page shows now.
  void UpdateStructure(const qvPDFPage& page) const;
  // By which the structure knows what is tagged in here: its StructParents, or -1.
  std::int32_t GetStructureKey() const;
  // Has anything happened to its objects?
  bool IsContentChanged() const;
  // What its marks have lost by that.
  qvLostTags FindLostTags() const;

  using qvPDFObject::Move;
  void Move(const qvRectF& rect) override;
  void Transform(const qvMatrix& matrix) override;
  void MakeIndependent() override;

  const AttributeTable& GetAttributeTable() const override;
  bool IsModified() const override;
  void SetDocument(qvReportDoc* document) override;
  void Init() override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;
  bool CopyFrom(qvObject& source) override;

 protected:
  ~qvFormXObject() override;
  void DrawContent(qvDC& dc) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  // The forms whose objects were asked for to get to this one.
  struct Nesting {
    const qvPDFImage* form;
    std::shared_ptr<const Nesting> outer;
  };
  struct Source {
    qvContentContextRef context;
    qvRef<qvPDFImage> form;
    const qvResourceMap* around = nullptr;
    std::shared_ptr<const Nesting> nesting = {};
  };

  void Place(Source source, const qvContentState& state);
  void DrawMoved(qvDC& dc, const qvMatrix& matrix);
  void FollowRectangle();
  void FollowMembers();
  qvMatrix GetMatrixToPage() const;
  qvRectF FindBoxAroundMembers() const;
  qvClipRef FindClipAroundMembers() const;
  void TransformContent(const qvMatrix& matrix);
  qvEditableContent::Source GetContentSource(ByteView bytes) const;
  const qvResourceMap& GetResources() const;
  void ReadObjects();
  const qvMembers& GetMembers() const;
  // With what happened to its objects, and with resources of its own. Null when that fails.
  qvRef<qvPDFImage> MakeWholeForm() const;
  void WriteInheritedState(qvPdfContent& content) const;

  Source source_;
  // What the content inherits; clip, transparency and fill are the object's.
  qvContentState state_;
  qvRectF followed_;  // the rectangle for which the state's matrix holds
  // In the form's own space: its box, or a larger one around what has grown out of that. The clip
  // that the form came with gives way where it was as large as the form.
  qvRectF box_;
  qvClipRef clip_as_placed_, clip_around_members_;
  // Shared with copies. One that is copied back, by an undo, leaves the objects who they are.
  std::shared_ptr<const void> origin_;
  qvRef<qvReportDoc> content_;
  qvEditableContent read_;
  std::unordered_map<const qvPDFObject*, qvRectF> rects_as_read_;  // in the form's own space
  qvFormInk ink_;
  qvRef<qvPDFImage> written_;  // the changed form that last went into PDF content
  std::int32_t columns_ = 0;   // kept for hosts
  bool editable_ = true;       // the same
};
