// A window in a panel that shows a document, and in which a user reads, fills and edits it (see
// panel.h). Once the document is closed, its members do nothing and answer 0.
//
// "Absolute" places are twips of the layout, in which all pages that the view shows lie side by
// side; "relative" ones are pixels of the view's window.
#pragma once

#include <memory>
#include <string_view>

#include "managed/bars.h"
#include "managed/controls.h"

namespace Varkel::Folvane {

class FOLVANE_API IqvReportView {
 public:
  // It shows from Create on, and follows the document once that has it as its view.
  IqvReportView(IqvPanel& parent, IqvDocument& document);
  ~IqvReportView();
  IqvDocument* GetDocument() const;

  // ---- The window, in pixels of the panel ----
  void Create(const IqvRectangle& rect);
  void MoveWindow(int x, int y, int width, int height);
  void SetFocus();
  // It stays until another one is set, and gives way over objects that have a tip of their own.
  void SetToolTipText(std::string_view text);

  // ---- Layout ----
  IqvReportViewType ReportView() const;
  // Several pages at a time put the document into the Run state.
  void SetReportView(IqvReportViewType type);
  // The view does this by itself when pages, zoom or its size change.
  void ComputeLayout();
  struct Size {
    int width = 0;
    int height = 0;
    friend bool operator==(const Size&, const Size&) = default;
  };
  Size LogicalViewSize() const;  // twips
  int Rel2AbsX(int x) const;
  int Rel2AbsY(int y) const;
  int Abs2RelX(int x) const;
  int Abs2RelY(int y) const;
  // Of an object or a page, in the view's window; all -1 for one that isn't there, or lies on a
  // page that the layout doesn't have.
  IqvRectangle GetScreenCoordinates(std::string_view object_name) const;

  // ---- Scrolling ----
  // In pixels. Answers how far it went: down, or across when y is 0.
  int Scroll(int x, int y);
  void ScrollRectIntoView(const IqvRectangle& rect);  // twips of the current page
  void Navigate(IqvNavigateOption option);

  // ---- Aids for those who edit ----
  IqvGridViewType GridView() const;  // the lines between the cells of tables
  void SetGridView(IqvGridViewType type);
  int GridStep() const;  // twips to which the mouse snaps; 0 = none
  void SetGridStep(int step);
  bool ShowMargins() const;
  void SetShowMargins(bool show);

  // ---- What the host lends it; each may be null. Controls must stay while they are set ----
  IqvScrollBar* GetHorzScrollBar() const;
  IqvScrollBar* GetVertScrollBar() const;
  IqvRulerBar* GetHorzRulerBar() const;
  IqvRulerBar* GetVertRulerBar() const;
  void SetHorzScrollBar(IqvScrollBar* bar);
  void SetVertScrollBar(IqvScrollBar* bar);
  void SetHorzRulerBar(IqvRulerBar* ruler);
  void SetVertRulerBar(IqvRulerBar* ruler);
  IqvPropertiesCtrl* PropertiesCtrlInterface() const { return properties_; }
  void SetPropertiesCtrlInterface(IqvPropertiesCtrl* control);
  IqvGridCtrl* GridCtrlInterface() const { return grid_; }
  void SetGridCtrlInterface(IqvGridCtrl* control);

 private:
  friend class IqvDocument;
  friend class IqvRulerBar;
  template <class Bar, class Member>
  void Lend(Bar* bar, Bar*& kept, Member member);
  template <class Bar, class Member>
  Bar* FindLent(Bar* kept, Member member) const;

  std::unique_ptr<Inside::WindowLink> link_;
  IqvScrollBar* horizontal_bar_ = nullptr;
  IqvScrollBar* vertical_bar_ = nullptr;
  IqvRulerBar* horizontal_ruler_ = nullptr;
  IqvRulerBar* vertical_ruler_ = nullptr;
  IqvPropertiesCtrl* properties_ = nullptr;
  IqvGridCtrl* grid_ = nullptr;
};

}  // namespace Varkel::Folvane
