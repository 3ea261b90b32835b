// The keys of a view: turning pages, scrolling, zooming, the way from field to field, and moving
// what is selected.
#pragma once

#include <cstddef>

#include "platform/window.h"

class qvReportViewWnd;

class qvViewKeyboard {
 public:
  explicit qvViewKeyboard(qvReportViewWnd& view) : view_(view) {}

  // False for keys that mean nothing here.
  bool OnKeyDown(const qvWindow::KeyEvent& event);
  bool OnKeyUp(const qvWindow::KeyEvent& event);

 private:
  static constexpr int first_step = 20;

  bool OnTab(bool backwards);
  bool OnEscape();
  bool OnSpace();
  bool OnArrow(qvPoint direction, bool is_fine);
  bool OnZoomKey(const qvWindow::KeyEvent& event);

  qvReportViewWnd& view_;
  int step_ = first_step;  // grows while a key is held
  // The count of undo levels after the one that holds the move of the key that is down.
  std::optional<std::size_t> move_level_;
};
