// The scroll bars and rulers that a host puts around a view. They paint themselves into the panel,
// and have no size until MoveWindow gives them one. Lengths are pixels.
#pragma once

#include <memory>

#include "managed/panel.h"

namespace Varkel::Folvane {

namespace Inside {
class WindowLink;
}

class FOLVANE_API IqvScrollBar {
 public:
  using Position = ScrollBarPosition;

  IqvScrollBar(IqvPanel& parent, IqvDocument& document, Position position);
  ~IqvScrollBar();

  void MoveWindow(int x, int y, int width, int height);
  int GetExtent() const;  // the largest position
  void SetExtent(int extent);
  int GetPageSize() const;
  void SetPageSize(int size);
  int GetPos() const;
  void SetPos(int position);
  // For hosts with bars of their own; the mouse comes here by itself. It ends in the panel's
  // ScrollWindow.
  void OnScroll(IqvScrollCode code, int track_position = 0);

 private:
  friend class IqvReportView;
  std::unique_ptr<Inside::WindowLink> link_;
};

class FOLVANE_API IqvRulerBar {
 public:
  using Position = RulerBarPosition;

  IqvRulerBar(IqvPanel& parent, IqvReportView& view, Position position);
  ~IqvRulerBar();

  void MoveWindow(int x, int y, int width, int height);
  // Has it painted anew; a view does that for its own rulers.
  void RefreshSizingGrips();
  int BackColor() const;  // an IqvColor, always opaque
  void SetBackColor(int color);

 private:
  friend class IqvReportView;
  std::unique_ptr<Inside::WindowLink> link_;
};

}  // namespace Varkel::Folvane
