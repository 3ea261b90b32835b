// The window that shows a document and lets a user work on it. It only joins its parts: the
// painter, mouse and keyboard, the commands, the editor, and the bars around it.
//
// Hosts and scripts hear of nearly all that happens here, and may then delete objects, turn pages
// or open another file. So whatever is held across such a call is counted or weak, and looked at
// again.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "platform/window.h"
#include "report/document/editing/text_editor.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "view/bars/ruler_bar.h"
#include "view/bars/scroll_bar.h"
#include "view/commands/object_clipboard.h"
#include "view/input/gestures.h"
#include "view/input/hover.h"
#include "view/input/keyboard.h"
#include "view/input/mouse.h"
#include "view/painting/view_painter.h"
#include "view/window/properties.h"

class qvReportViewWnd : public qvWindow, public qvReportView {
 public:
  using GridView = Varkel::Folvane::IqvGridViewType;

  explicit qvReportViewWnd(qvReportDoc& document);
  ~qvReportViewWnd() override;

  // ---- What hosts put around it, and set ----
  struct Bars {
    qvWeak<qvScrollBar> horizontal, vertical;
    qvWeak<qvRulerBar> horizontal_ruler, vertical_ruler;
  };
  Bars bars;
  std::shared_ptr<IqvProperties> properties;  // may be null
  // Asks the user for the step of the grid; may be empty.
  std::function<std::optional<int>()> ask_grid_step;
  GridView grid_view = GridView::qvGridViewBoth;
  bool shows_margins = false;

  // ---- Its parts ----
  qvViewMouse& GetMouse() { return mouse_; }
  qvViewHover& GetHover() { return hover_; }
  qvCopiedObjects& GetCopiedObjects() { return copied_; }
  // The page on which the object is shown; that of a template lies beneath the current one.
  std::size_t GetPageOf(const qvPDFObject& object) const;
  // What is laid over the pages (handles, the feedback of a drag) has changed.
  void InvalidateMarks();
  void InvalidateRulers();

  // ---- qvReportView ----
  void InvalidatePageRect(const qvRect& rect, std::size_t page) override;
  void InvalidatePage(std::optional<std::size_t> page) override;
  void Refresh(Reason reason) override;
  IqvTextEditor* GetTextEditor() override { return editor_.get(); }
  bool ActivateObject(qvPDFObject& object) override;
  std::optional<HRESULT> DoCommand(Command command) override;
  std::optional<Status> GetCommandStatus(Command command) override;
  std::optional<PDFAppearance> GetMouseAppearance(const qvPDFObject& object) const override;

 protected:
  qvPoint GetClientSize() const override { return {GetRect().Width(), GetRect().Height()}; }
  qvPoint GetScrollExtent() const override;
  void OnGeometryChanged() override;
  void OnScrolled(qvPoint by) override;

  // ---- qvWindow ----
  void PreparePaint() override;
  void OnPaint(const qvPainting& painting) override { painter_.Paint(painting); }
  void OnSize() override;
  Cursor GetCursor(qvPoint point) override { return mouse_.GetCursor(point); }
  bool OnMouse(const MouseEvent& event) override;
  bool OnKeyDown(const KeyEvent& event) override { return keyboard_.OnKeyDown(event); }
  bool OnKeyUp(const KeyEvent& event) override { return keyboard_.OnKeyUp(event); }
  bool OnGesture(const GestureEvent& event) override;
  bool OnAppCommand(AppCommand command) override;
  bool OnFindReplace(const FindRequest& request) override;

 private:
  void UpdateVisiblePages();

  qvViewPainter painter_{*this};
  qvViewMouse mouse_{*this};
  qvViewHover hover_{*this};
  qvViewKeyboard keyboard_{*this};
  qvViewGestures gestures_;
  std::unique_ptr<IqvTextEditor> editor_;
  qvCopiedObjects copied_;
  std::vector<qvWeak<qvReportPage>> visible_pages_;  // those that have heard of it
};
