// Fingers on a view: two zoom it and turn its page, one drags it.
#pragma once

#include "platform/window.h"

class qvReportView;

class qvViewGestures {
 public:
  explicit qvViewGestures(qvReportView& view) : view_(view) {}
  void OnGesture(const qvWindow::GestureEvent& event);

 private:
  qvReportView& view_;
  qvPoint place_;
  double distance_ = 0;  // between the fingers; 0 = not known yet
  bool has_rotated_ = false;
};
