// The base of everything that lies on a page, and of pages and documents themselves: a place, a
// path, pen and fill, and how it meets what lies below; it draws itself on any device, says what
// the mouse hits, and becomes an annotation when it is one.
//
// An ordinary page can hold 100,000 of these, so the object itself has only what a path needs;
// paths, clips, colours and transparency are shared between objects, and all that is rarer
// stands in one block that is made when it is first set. Whoever fills objects from content uses
// the plain setters here: they change the member and do nothing else. Changes by hosts and users
// come through the attributes or through Move, which record an undo and tell the host.
//
// Places are twips from the page's top left corner, y downwards.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "dc/device.h"
#include "dc/drawing_owner.h"
#include "report/document/editing/page_numbering.h"
#include "report/model/attributes/attribute_value.h"

class FString;
class IqvTextEditor;
struct FormatTag;
struct TextFormat;
class qvAction;
class qvAnnotationKeys;
class qvAnnotationSource;
class qvFormatText;
class qvPDFAnnot;
struct qvAnnotationDescription;
struct qvClipCodes;
struct qvEditableText;
class qvReportView;
struct qvTextFont;
struct qvTextLayout;
enum class PDFAppearance;

// How the text of an object stands in its rectangle.
struct qvTextStyle {
  qvString font;       // a font key; empty = the document's default font
  qvString font_name;  // of the font in the page's resources
  COLORREF color = 0;
  std::int16_t horizontal_alignment = 0;  // 1 left, 2 centre, 3 right, 4 justified
  std::int16_t vertical_alignment = 0;    // 1 top, 2 centre, 3 bottom
  std::int16_t gap = 0;                   // 0 none to 3 thick, each 20 twips
  std::int32_t character_spacing = 0;     // twips * 10
  std::int32_t word_spacing = 0;          // twips * 10
  std::int32_t angle = 0;                 // tenths of a degree
};

struct qvObjectBorder {
  enum class Style : std::uint8_t { Solid, Dashed, Beveled, Inset, Underline };
  std::int32_t width = 0;  // points; 0 = none
  COLORREF color = qvNoColor;
  Style style = Style::Solid;
};

// What happens to an object; actions are kept by it. Numbers as hosts know them.
enum class qvObjectEvent : std::uint8_t {
  MouseEnter = 1,
  MouseLeave = 2,
  MouseDown = 3,
  MouseUp = 4,
  Focus = 5,
  Blur = 6,
  PageOpen = 7,
  PageClose = 8,
  PageVisible = 9,
  PageInvisible = 10,
};
constexpr int qvObjectEventCount = 10;

class qvPDFObject : public qvObject, public IqvDrawingOwner {
 public:
  explicit qvPDFObject(ObjectTypeConstants type, qvReportDoc* document = nullptr);

  // ---- Place ----
  const qvRectF& GetBoundRect() const { return rect_; }
  // Each edge rounded, halves away from zero.
  qvRect GetIntegerRect() const;
  void SetBoundRect(const qvRectF& rect) { rect_ = rect; }
  void SetBoundRect(const qvRect& rect);
  // Sets the rectangle, and clip, brush and mask go with its top left corner.
  void SetEdges(const qvRectF& rect);
  // From the rectangle to where it lies on the page: texts keep theirs unturned.
  virtual qvMatrix GetTurn() const { return {}; }
  qvRectF GetCoveredRect() const { return GetTurn().BoundsOf(rect_.Normalized()); }
  // The covered rectangle with all that the annotation of the object paints.
  virtual qvRectF GetAppearanceRect() const;
  // How it lies there, from a unit square to the page; and which picture of the page's content that
  // is, since another one may lie differently in the same place.
  struct Frame {
    qvMatrix to_page;
    const void* picture = nullptr;
  };
  virtual Frame GetFrame() const;
  // A clip that leaves this free takes nothing from the object.
  virtual qvRectF GetShownRect() const { return GetAppearanceRect(); }
  // Where all lines of its text stand, which may go on below the rectangle.
  qvRectF GetTextArea() const;
  // The same with what its glyphs paint above and below their lines.
  virtual qvRectF GetTextReach() const { return GetTextArea(); }
  static constexpr std::int32_t no_page = -1;
  // The number of its page, from 0.
  std::int32_t GetPage() const {
    return qvPageNumbering::AreAllRight() ? page_ : GetNumberedPage();
  }
  // What lies on a page records its changes for undo.
  virtual void SetPage(std::int32_t page) {
    if ((page == no_page) != (page_ == no_page)) SetUndoEnabled(page != no_page);
    page_ = page;
  }

  // ---- Look ----
  const qvPathRef& GetPath() const { return path_; }  // on the page; null for other figures
  FillRule GetFillRule() const { return flags_.even_odd ? FillRule::EvenOdd : FillRule::Winding; }
  void SetPath(qvPathRef path, FillRule rule);  // the rectangle becomes its bounds
  void SetFillRule(FillRule rule) { flags_.even_odd = rule == FillRule::EvenOdd; }
  const qvPen& GetPen() const { return pen_; }
  void SetPen(const qvPen& pen) { pen_ = pen; }
  const qvFill& GetFill() const { return fill_; }
  void SetFill(const qvFill& fill) { fill_ = fill; }
  const qvClipRef& GetClip() const { return clip_; }  // on the page
  void SetClip(qvClipRef clip);
  // The clip as attributes give it; see clip_codes.h.
  qvClipCodes GetClipCodes() const;
  void SetClipCodes(qvClipCodes codes);
  // Null = opaque, over what is there.
  const std::shared_ptr<const qvTransparency>& GetTransparency() const { return transparency_; }
  void SetTransparency(std::shared_ptr<const qvTransparency> transparency);
  // The colours as the document gives them. They count until fill and pen get other ones.
  const qvDocumentColorRef& GetFillColor() const { return fill_color_; }
  const qvDocumentColorRef& GetStrokeColor() const { return stroke_color_; }
  void SetColors(qvDocumentColorRef fill, qvDocumentColorRef stroke);

  const qvString& GetLayer() const { return layer_; }  // its id; empty = always shown
  void SetLayer(const qvString& layer) { layer_ = layer; }
  // The bytes of the page's content from which the object came; both 0 when there are none.
  struct SourceRange {
    std::uint32_t start = 0;
    std::uint32_t end = 0;
  };
  const SourceRange& GetSourceRange() const { return source_; }
  void SetSourceRange(const SourceRange& range) { source_ = range; }

  bool IsVisible() const { return flags_.visible; }  // when printing
  void SetVisible(bool visible) { flags_.visible = visible; }
  // A bit for each state of the document in which it isn't shown; the lowest is for running.
  static constexpr int always_hidden = -1;  // but for those who edit
  int GetHidden() const { return flags_.hidden; }
  void SetHidden(int states) { flags_.hidden = static_cast<std::int8_t>(states); }
  bool IsHidden() const { return (flags_.hidden & 1) != 0; }  // from readers
  bool IsAnnotation() const { return flags_.annotation; }
  void SetAnnotation(bool annotation) { flags_.annotation = annotation; }
  bool ClipsToBoundaries() const { return flags_.clips_to_boundaries; }
  void SetClipsToBoundaries(bool clips) { flags_.clips_to_boundaries = clips; }

  // ---- Rarer members: reading makes no block ----
  virtual const qvTextStyle& GetTextStyle() const;
  void SetTextStyle(const qvTextStyle& style);
  const qvObjectBorder& GetBorder() const;
  void SetBorder(const qvObjectBorder& border);
  // Its own one. What a file laid over it is known to its page (pages/page_links.h).
  const qvString& GetHyperLink() const;
  void SetHyperLink(const qvString& link);
  // Whether somebody has said what it is: an empty one then means that there is none, whatever the
  // file says.
  bool IsLinkSet() const { return flags_.link_set; }
  void SetLinkSet(bool is_set) { flags_.link_set = is_set; }
  const qvString& GetLastMarkup() const;  // as "XAML" was when it was last read
  int GetOpacity() const;                 // percent
  void SetOpacity(int percent) { SetAlpha(static_cast<float>(percent) / 100); }
  float GetAlpha() const;  // the same from 0 to 1, as exactly as a file says it
  void SetAlpha(float alpha);
  // Four points for each piece of the area, where it isn't the rectangle.
  const std::vector<qvPoint>& GetQuadPoints() const;
  void SetQuadPoints(std::vector<qvPoint> points);

  // ---- The form that it came in ----
  // The annotation behind the object; null for all else. An object that nobody changed is
  // written as that annotation.
  const qvRef<qvPDFAnnot>& GetSourceAnnotation() const;
  qvAnnotationSource* GetAnnotationSource() const;

  // ---- Drawing ----
  // With its clip, colours and transparency; the device is for the former owner afterwards.
  void Draw(qvDC& dc);
  // A frame around it: its border, or, forced, one in any case.
  virtual void DrawBorder(qvDC& dc, bool force = false);
  // A frame for the states in which objects are edited.
  virtual void DrawFocusFrame(qvDC& dc, COLORREF color, bool force = false);
  virtual void DrawOutline(qvDC& dc);  // while the mouse drags it
  virtual void DrawHandles(qvDC& dc);

  // ---- The mouse ----
  enum Handle {
    Inside = -1,
    Nowhere = 0,
    TopLeft = 1,
    TopRight = 2,
    BottomLeft = 3,
    BottomRight = 4,
    LeftEdge = 5,
    RightEdge = 6,
    TopEdge = 7,
    BottomEdge = 8,
  };
  // Handles are there on selected objects only.
  virtual int HitTestHandle(qvPoint point) const;
  bool IsInsideRect(const qvRect& rect) const;
  bool IntersectsRect(const qvRect& rect) const;

  // ---- Moving: the document is modified, host and view are told ----
  void Move(float dx, float dy);
  virtual void Move(const qvRectF& rect);
  // Answers by how much the edges moved.
  qvPoint ResizeByHandle(int handle, qvPoint by);
  // Turns the rectangle with a page of that size (before the turn).
  virtual void Rotate(int degrees, std::int32_t page_width, std::int32_t page_height);
  virtual void NormalizeRect() { rect_ = rect_.Normalized(); }
  // What the mouse does with the object right now; Constrained with the Shift key held.
  enum class Tracking : std::uint8_t { None = 0, Free = 1, Constrained = 2 };
  Tracking GetTracking() const { return static_cast<Tracking>(flags_.tracking); }
  void SetTracking(Tracking tracking) { flags_.tracking = static_cast<std::uint8_t>(tracking); }

  // ---- What the document does with it ----
  // Its page was turned or got another size: it stays on its spot of the paper and looks the same
  // there, so it isn't modified by that. The matrix turns by quarters, scales and shifts.
  virtual void Transform(const qvMatrix& matrix);
  // Transforms an annotation whose page itself stays as it is.
  virtual void TransformWithContents(const qvMatrix& matrix);
  // Called on a copy before it goes onto a page: it no longer stands for the original's source.
  virtual void MakeIndependent();
  // The object came onto a page of the document or left it, alone or with that page. What is read
  // from a file was there before.
  virtual void OnPlaced() {}
  virtual void OnRemoved() {}
  // Does it lie on one of the document's pages? Fields are in the form instead.
  virtual bool IsInDocument() const { return GetDocument() && page_ != no_page; }

  // Whether a save draws it again, or leaves it as the content has it: what shows the result of a
  // formula counts as changed each time.
  virtual bool IsWrittenAnew() const { return IsModified(); }

  // ---- State ----
  virtual bool GetSelected() const { return flags_.selected; }
  virtual void SetSelected(bool selected);
  bool IsLocked() const { return flags_.locked; }
  void SetLocked(bool locked);  // deselects it
  bool IsActive() const { return flags_.active; }
  void SetActive(bool active);  // its editor is open
  // Opens or closes its editor, where it has one; S_FALSE when none has opened.
  virtual HRESULT Activate(bool activate);
  // What a double click does: notes open and close by it.
  virtual HRESULT ActivateByDoubleClick() { return Activate(true); }
  virtual bool CanActivate() const { return flags_.can_activate; }
  void SetCanActivate(bool can) { flags_.can_activate = can; }
  bool HasEdgeHandles() const { return flags_.edge_handles; }
  void SetEdgeHandles(bool has) { flags_.edge_handles = has; }
  bool GetNotifyContainer() const { return flags_.notifies; }
  void SetNotifyContainer(bool notifies) { flags_.notifies = notifies; }
  bool GetEvaluated() const { return flags_.evaluated; }
  void SetEvaluated(bool evaluated) { flags_.evaluated = evaluated; }
  // Works out again what depends on other objects.
  virtual void Evaluate() { flags_.evaluated = true; }

  // Has its place drawn anew, and the host told why (core/vocabulary.h).
  void Invalidate(Varkel::Folvane::qvRefreshEventReasons reason) const;
  // The object's page becomes the current one, scrolled to where the object is.
  void EnsureVisible();
  qvReportView* GetView() const;

  // ---- Text: of the classes that have any (object_text.cpp) ----
  // A class has rich text, or plain text only. Both hold characters, never codes of a font.
  virtual FString* GetFormattedText() { return nullptr; }
  virtual const qvString* GetText() const;
  bool HasValidText() const;
  bool IsEditable();
  // The whole text gets one format, that of the attributes.
  void SetRichTextFromText(const qvString& plain);
  // The text with tags, as hosts write it (text/tagged_text.h).
  qvString GetTaggedText() const;
  void SetTaggedText(const qvString& tagged);
  // Where the formats of its text begin and end; at least the colour.
  virtual std::vector<FormatTag> GetTextSegments() const;

  virtual qvTextFont GetTextFont() const;
  virtual qvTextLayout GetTextLayout() const;
  qvRef<qvPDFFont> GetFont() const;  // at its size; null when there is none to be had
  // Its text in that font and layout, line by line (text/layout/format_text.h).
  qvFormatText FormatText() const;
  // The characters that lie in a part of the page.
  qvString GetObjectDelimitedText(const qvRectF& rect) const;

  // For the editor (text/object/editable_text.h); false when the object has no text that can be
  // edited.
  virtual bool GetEditableText(qvEditableText& /*text*/) { return false; }
  // The caller records the undo. False when the object refuses the text.
  virtual bool SetEditableText(const FString& /*text*/) { return false; }

  // Whether a host has given links to some of them, or to all.
  bool HasLinkedCharacters() const;
  // False when the object has a link that its text doesn't carry.
  bool CheckHyperLinkText() const;
  // The link of the character there, where characters have links; else the object's own.
  qvString GetHyperLinkAt(qvPointF point) const;
  void TakeHyperLinkAt(qvPointF point);

  // ---- Events ----
  // The reference to the action; null when there is none and none is to be made.
  qvSharedReference* GetActionReference(qvObjectEvent event, bool make);
  qvAction* GetAction(qvObjectEvent event);
  void SetAction(qvObjectEvent event, qvRef<qvAction> action);
  // False when nothing ran, or not all of it.
  bool RunScriptEvent(qvObjectEvent event);
  // Whether it hears of the focus and of what happens to its page.
  bool TakesEvents() const { return flags_.annotation && (GetAnnotationFlags() & 0xFF) != 0; }
  bool HandlesMouseEvents() const { return flags_.mouse_events; }
  void SetHandlesMouseEvents(bool handles) { flags_.mouse_events = handles; }
  // Called by the view, which has asked the host. False for what has no event.
  enum class MouseAction { Down = 0, Move = 1, Up = 2, Enter = 8, Leave = 9 };
  virtual bool OnMouseAction(MouseAction action);

  // ---- Annotations (object_annotation.cpp) ----
  // What the class can be as an annotation; 0 = none.
  virtual std::uint32_t GetAnnotationFlags() const { return 0; }
  virtual HRESULT ReadFromPDFAnnotation(qvPDFAnnot& annotation);
  // The object as an annotation: the one that it came from, as it was or with what was changed.
  // Null for classes that are none, and when its picture can't be made.
  virtual qvRef<qvPDFAnnot> WriteToPDFAnnotation();

  // ---- For whom a device draws ----
  qvPDFDocument* GetPdfDocument() const override;
  int GetPageHeight() const override;

  // ---- qvObject ----
  void SetDocument(qvReportDoc* document) override;
  const qvString& NeedName() override;
  void Init() override;
  bool CopyFrom(qvObject& source) override;

 protected:
  // Compares the number of its page as it stands here, out of date or not.
  bool HasNumber(std::int32_t page) const { return page_ == page; }
  ~qvPDFObject() override;

  // What the class looks like. The device is ready for it, and forgets pen and brush afterwards.
  virtual void DrawContent(qvDC& dc);
  // The path, stretched to the rectangle as that is now.
  qvPathRef GetFittedPath() const;
  // Text stands in the middle until somebody says otherwise; that takes no block.
  void CentreText() { flags_.centres_text = true; }
  void DrawText(qvDC& dc);
  TextFormat GetUsualFormat() const;
  // For classes with rich text, after any change: font, colour and link go into its formats.
  void OnTextAttributeChanged(const Attribute& attribute);
  void RefreshBoundText();
  // The part of Transform that turns and scales the text.
  virtual void TransformText(const qvMatrix& matrix);
  // The host hears that the text has changed.
  void NotifyView();
  // For classes with rich text: what they all say of it, and what follows when it was edited.
  qvEditableText DescribeRichText() const;
  void OnTextEdited();
  // The object's clip, as far as it counts for the drawing.
  virtual qvClipRef GetDrawnClip() const { return clip_; }
  // Draws the annotation that it came from, as readers will show it; false when there is none, or
  // when the object has to draw itself.
  bool DrawForms(qvDC& dc);
  // Called with the new rectangle before it is taken.
  virtual void ConstrainRect(qvRectF& rect) const;
  void DrawHandle(qvDC& dc, qvPoint point) const;
  // Whether the device shows marks for those who edit.
  bool ShowsMarks(const qvDC& dc) const;
  // The picture that it shows in a window because of the mouse, if it has such a one.
  std::optional<PDFAppearance> GetMouseAppearance() const;

  // "Line"; empty for classes that are no annotation of their own.
  virtual std::string_view GetAnnotationSubtype() const { return {}; }
  // Sets the keys that say what the object is; those that were changed are written.
  virtual void DescribeAnnotation(qvAnnotationDescription& description) const;
  // Writes these keys, actions and, where the old one is out of date, a picture. False without it.
  virtual bool WriteAnnotation(qvPDFAnnot& annotation);
  // For classes that keep their annotation up to date themselves.
  void WriteActions(qvPDFAnnot& annotation);
  void SetSourceAnnotation(qvRef<qvPDFAnnot> annotation);
  // False when it looks in a way that the keys can't say.
  virtual bool KeysTellLook() const { return true; }
  static bool IsEdge(const Attribute& attribute);
  // For attributes that say where it is or what it does, not how it looks.
  static bool LeavesLook(const Attribute& attribute);
  // Whether its picture still serves when its size has changed.
  virtual bool StretchesAppearance() const { return false; }
  // Where the figure of the annotation lies.
  virtual qvRectF GetAnnotatedRect() const { return rect_.Normalized(); }
  virtual void DrawAppearance(qvDC& dc);
  // An object that describes an annotation as this one does, and has read none yet.
  virtual qvRef<qvPDFObject> MakeUnread() const;
  // From the page's user space to twips; and back, as it holds for the annotation.
  qvMatrix GetPageMatrix() const;
  qvMatrix GetMatrixToAnnotation() const;
  bool StaysUpright() const;  // on a page that is turned
  // What the turn of its page does to it: one that stays upright only follows with its corner.
  qvMatrix AsItMoves(const qvMatrix& turn) const;

  virtual void OnActiveChanged() {}
  void OnValueGiven(const Attribute& attribute) override;
  void RecordUndo() override;
  HRESULT OnGetAttribute(const Attribute& attribute) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;
  void OnAttributeLoaded(const Attribute& attribute) override;
  void NotifyState(Varkel::Folvane::qvRefreshEventReasons reason);

 private:
  // Border, text, links, forms: what a path on a map never has.
  struct Details;
  const Details& GetDetails() const;
  Details& NeedDetails();
  void SetAnnotationSource(std::shared_ptr<qvAnnotationSource> source);
  void CopyAnnotationFrom(const qvPDFObject& other);
  struct AnnotationChange;
  qvAnnotationDescription Describe() const;
  AnnotationChange FindAnnotationChange() const;
  void ApplyChange(const AnnotationChange& change, qvAnnotationKeys& keys) const;
  void WriteBelongings(const AnnotationChange& change, qvPDFAnnot& annotation);
  void TransformLook(const qvMatrix& matrix);
  void TransformPaint(const qvMatrix& matrix);  // clip, brush and mask
  void DrawTurnedRect(qvDC& dc) const;
  std::int32_t GetNumberedPage() const;
  const FString* ReadFormattedText() const;
  IqvTextEditor* GetTextEditor() const;
  void ApplyTextColor();
  void ApplyHyperLink();
  void LoadActions();
  void ForgetActions();

  qvRectF rect_;
  qvPathRef path_;
  qvFill fill_ = qvFill::None();
  qvPen pen_;
  qvClipRef clip_;
  std::shared_ptr<const qvTransparency> transparency_;
  qvDocumentColorRef fill_color_;
  qvDocumentColorRef stroke_color_;
  qvString layer_;
  std::unique_ptr<Details> details_;
  SourceRange source_;
  std::int32_t page_ = no_page;
  struct {
    std::int8_t hidden;
    std::uint8_t tracking : 2;
    bool selected : 1;
    bool locked : 1;
    bool active : 1;
    bool evaluated : 1;
    bool annotation : 1;
    bool visible : 1;
    bool can_activate : 1;
    bool notifies : 1;
    bool clips_to_boundaries : 1;
    bool even_odd : 1;
    bool edge_handles : 1;
    bool border_drawn : 1;
    bool mouse_events : 1;
    bool centres_text : 1;
    bool link_set : 1;
  } flags_ = {};
};
static_assert(sizeof(qvPDFObject) <= 256, "a page can hold 100,000 of them");

// Areas of four points each, in the order in which annotations give them.
void qvAddQuads(qvPathBuilder& path, std::span<const qvPoint> quads);
