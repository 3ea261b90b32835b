// The half of a document's view that needs no window: which pages stand where, the zoom, how far
// it is scrolled, and the way between twips and pixels. Documents, objects and scripts know their
// view as this; the window (view/) does the rest.
//
// There are three kinds of places: twips of a page, twips of the layout ("absolute"), and pixels of
// the window ("relative"). A page's corner always lies on a whole pixel.
#pragma once

#include <optional>
#include <vector>

#include "core/vocabulary.h"
#include "platform/base.h"
#include "report/document/showing/page_layout.h"

class IqvControlContainer;
class IqvTextEditor;
class qvPDFObject;
enum class PDFAppearance;

class qvReportView {
 public:
  using Reason = Varkel::Folvane::qvRefreshEventReasons;
  using ViewType = Varkel::Folvane::IqvReportViewType;
  using Command = Varkel::Folvane::IqvCommandTool;
  using Status = Varkel::Folvane::IqvCommandToolStatus;

  explicit qvReportView(qvReportDoc& document);  // which outlives it
  virtual ~qvReportView() = default;

  qvReportDoc& GetDocument() const { return document_; }
  IqvControlContainer* GetContainer() const;  // null without a host

  // ---- What the document tells it ----
  virtual void InvalidatePageRect(const qvRect& rect, std::size_t page) = 0;
  // All of it looks different; without a page, all pages do.
  virtual void InvalidatePage(std::optional<std::size_t> page) = 0;
  // The view follows the document: its pages, its state, its current page.
  virtual void Refresh(Reason reason);

  // ---- What the document asks of the window ----
  virtual IqvTextEditor* GetTextEditor() { return nullptr; }
  bool EndEdit();  // as the editor's
  // Does what a double click does. False when object or host refuse.
  virtual bool ActivateObject(qvPDFObject& /*object*/) { return false; }
  // Nothing for commands that aren't the view's.
  virtual std::optional<HRESULT> DoCommand(Command /*command*/) { return std::nullopt; }
  virtual std::optional<Status> GetCommandStatus(Command /*command*/) { return std::nullopt; }
  // Which of its pictures an annotation shows because of the mouse, while the window draws it.
  virtual std::optional<PDFAppearance> GetMouseAppearance(const qvPDFObject& /*object*/) const {
    return std::nullopt;
  }

  // ---- Layout ----
  ViewType GetReportView() const { return type_; }
  // Several pages at a time are for reading: the document goes into the Run state.
  void SetReportView(ViewType type);
  const qvPageLayout& GetLayout() const;
  qvPoint GetLogicalViewSize() const { return GetLayout().GetSize(); }
  // Lays the pages out anew, and fits zoom and scroll position to that.
  void ComputeLayout();
  // Pixels that stay free around the layout.
  qvPoint GetGap() const;
  // Twips to the left of the layout and above it: a small one stands in the middle.
  qvPoint GetMargins() const;

  // ---- Zoom: the pixels that 2000 twips take ----
  static constexpr int least_zoom = 10, most_zoom = 1000, zoom_step = 10;
  int GetZoomFactor() const;
  // What is at the anchor, or in the window's corner, stays there; fitting ends. S_FALSE when the
  // zoom is that already, E_INVALIDARG outside of the limits.
  HRESULT SetZoomFactor(int zoom, std::optional<qvPoint> anchor = std::nullopt);
  // The present one when there is nothing to fit.
  int ComputeFitZoom(Varkel::Folvane::IqvScaleType scale) const;
  // The rectangle of the window comes to fill that.
  void ZoomToRect(const qvRect& rect);

  // ---- Places ----
  int ToPixels(int twips) const { return MulDiv(twips, GetZoomFactor(), twips_of_zoom); }
  int ToTwips(int pixels) const { return MulDiv(pixels, twips_of_zoom, GetZoomFactor()); }
  qvPoint Abs2Rel(qvPoint point) const;
  qvPoint Rel2Abs(qvPoint point) const;
  qvPoint GetPageOrigin(std::size_t page) const;  // in the window
  qvRect GetPageWindowRect(std::size_t page) const;
  qvMatrix GetPageToWindow(std::size_t page) const;
  qvPoint WindowToPage(std::size_t page, qvPoint point) const;
  qvRect PageToWindow(std::size_t page, const qvRect& rect) const;  // normalized
  qvRect RightRelRect(const qvRect& rect) const;                    // of the current page
  qvRect GetScreenCoordinates(const qvPDFObject& object) const;
  bool IsInWindow(const qvRect& rect) const;  // any part of it
  // The page under a point of the window, or the nearest; nothing when none is shown.
  std::optional<std::size_t> FindPageAt(qvPoint point) const;
  // The pages that come within so many pixels of the window.
  std::vector<std::size_t> FindVisiblePages(int reach = 0) const;

  // ---- Scrolling, in pixels ----
  qvPoint GetScrollPosition() const { return scroll_; }
  // The largest position that the layout needs.
  qvPoint ComputeScrollExtent() const;
  // Scrolls as a user does: the page that shows most becomes the current one. Beyond the end of a
  // single page, the next one may come. Answers how far it went.
  enum class AtEnd { Stop, TurnPage };
  qvPoint Scroll(qvPoint by, AtEnd at_end = AtEnd::Stop);
  // How far the current page is scrolled: no further than needed, or until it stands at the top.
  enum class Reach { Nearest, Top };
  void ScrollIntoView(const qvRect& rect, Reach reach = Reach::Nearest);
  void ScrollViewToReachPage(std::size_t page);
  void Navigate(Varkel::Folvane::IqvNavigateOption option);
  // For a page that is in view; nothing is scrolled.
  void MakePageCurrent(std::size_t page);

  // ---- The grid ----
  int GetGridStep() const { return grid_step_; }  // twips; 0 = nothing snaps
  void SetGridStep(int step);
  // A coordinate of the window, which moves in that direction; with 0 it stays.
  int SnapToGrid(int pixel, int direction) const;

 protected:
  virtual qvPoint GetClientSize() const = 0;
  virtual qvPoint GetScrollExtent() const { return ComputeScrollExtent(); }
  // The window's size, the layout's, or the zoom.
  virtual void OnGeometryChanged() {}
  virtual void OnScrolled(qvPoint /*by*/) {}
  // Fits zoom and scroll position to the layout and the window as they are now.
  void FollowGeometry();
  // The host hears of it, unless it has switched that off.
  void FireRefresh(Reason reason);

 private:
  static constexpr int twips_of_zoom = 2000;
  struct Geometry {
    qvPoint client, layout, gap;
    qvPageLayout::Rules rules;
    int zoom = 0;
    friend bool operator==(const Geometry&, const Geometry&) = default;
  };

  void ApplyZoom(int zoom, std::optional<qvPoint> anchor);
  void NoticeGeometry();
  qvPoint ScrollTo(std::int64_t x, std::int64_t y);
  bool TurnPageAtEnd(int direction);
  void FollowMostlyVisiblePage();

  qvReportDoc& document_;
  ViewType type_ = ViewType::qvReportViewPage;
  mutable std::optional<qvPageLayout> layout_;  // made when somebody asks
  Geometry geometry_;                           // as window and host know it
  qvPoint scroll_;
  int grid_step_ = 0;
  std::size_t reached_page_;                 // the current one, when the view last looked
  std::optional<std::size_t> page_in_view_;  // while MakePageCurrent turns to it
};
