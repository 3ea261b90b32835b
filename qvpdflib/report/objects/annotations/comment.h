// What comments on a page have in common: a mark that shows where the comment belongs, and a note
// with its author and text that opens beside the mark. The object's rectangle is that of the note
// while it is open, else that of the mark; the other one goes where that goes.
#pragma once

#include <optional>
#include <utility>

#include "report/objects/pdf_object.h"

struct qvBoxText;
struct qvTextLayout;

class qvComment : public qvPDFObject {
 public:
  const qvString* GetText() const override { return &text_; }
  bool GetEditableText(qvEditableText& text) override;
  bool SetEditableText(const FString& text) override;
  bool IsOpen() const { return open_; }
  void SetOpen(bool open);
  // While this lives, the comment is drawn closed: on paper and in pictures, where nobody can close
  // it, an open note would hide what lies beneath.
  class DrawnClosed {
   public:
    explicit DrawnClosed(qvComment* comment)
        : comment_(comment), former_(comment && std::exchange(comment->draws_only_mark_, true)) {}
    ~DrawnClosed() {
      if (comment_) comment_->draws_only_mark_ = former_;
    }
    DrawnClosed(const DrawnClosed&) = delete;
    DrawnClosed& operator=(const DrawnClosed&) = delete;

   private:
    qvRef<qvComment> comment_;
    bool former_;
  };
  const qvRect& GetMarkRect() const { return mark_; }
  const qvRect& GetNoteRect() const { return note_; }

  using qvPDFObject::Move;
  void Move(const qvRectF& rect) override;
  void Transform(const qvMatrix& matrix) override;

  // A closed one has no text to edit.
  HRESULT Activate(bool activate) override;
  HRESULT ActivateByDoubleClick() override;

  HRESULT ReadFromPDFAnnotation(qvPDFAnnot& annotation) override;
  void DrawBorder(qvDC& dc, bool force = false) override;
  void Init() override;
  bool CopyFrom(qvObject& source) override;

 protected:
  qvComment(ObjectTypeConstants type, qvReportDoc* document);

  // The window has moved by so much: its mark follows.
  virtual void PlaceMark(qvPoint by) = 0;
  // Puts the window where it belongs.
  virtual void PlaceNote() = 0;
  // None as long as it stands on no page.
  std::optional<qvPoint> GetPageSize() const;
  // Enough of the window lies on the page to read and close it.
  bool IsNoteInSight() const;
  // Moves the window there, or as near as the page has room. Where it would reach below the page,
  // it stands on the other height instead.
  void PutNoteOnPage(qvPoint corner, std::int32_t foot);
  virtual void DrawMark(qvDC& dc) = 0;
  virtual void DrawNote(qvDC& dc) = 0;

  void DrawContent(qvDC& dc) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;
  void OnAttributeLoaded(const Attribute& attribute) override;
  void DescribeAnnotation(qvAnnotationDescription& description) const override;
  bool WriteAnnotation(qvPDFAnnot& annotation) override;
  qvRectF GetAnnotatedRect() const override;
  bool ShowsNote() const { return open_ && !draws_only_mark_; }
  // The colours and the title of the window, in a private entry of the annotation.
  virtual void ReadWindowLook(const qvAnnotationKeys& look);
  virtual void DescribeWindowLook(qvAnnotationKeys& look) const;
  static qvVariant FromColor(COLORREF color);
  static COLORREF ToColor(const qvVariant& value);
  void DrawAppearance(qvDC& dc) override { DrawMark(dc); }

  struct NoteColors {
    COLORREF title = 0;
    COLORREF title_text = 0;
    COLORREF background = 0;
  };
  void DrawNoteIn(qvDC& dc, const NoteColors& colors);
  // The rectangle may have been set without a word.
  void FollowRect();
  void ApplyRect();

  // Rows that have other numbers in other classes.
  struct Rows;

  qvString text_;
  qvString author_;
  std::int64_t changed_at_;  // seconds since 1970
  qvRect mark_;
  qvRect note_;
  COLORREF back_color_ = 0;
  qvString title_font_;  // a font key; empty = the document's
  std::int32_t title_height_ = 300;
  bool open_ = false;
  bool lacks_window_ = false;  // until it is opened: its file has none, or none with room for words
  bool editable_ = true;       // while the document is used

 private:
  bool draws_only_mark_ = false;
  qvRect known_rect_;  // of the object, when mark and note were last placed

  bool IsBeingDesigned() const;
  void OpenForUser();
  void MakeWindow();
  qvRectF GetTextBox(int zoom) const;
  void DrawText(qvDC& dc, const qvBoxText& text, const qvTextLayout& layout);
};
