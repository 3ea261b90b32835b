/*
 * Turns the events of a touch gesture into zooming, scrolling and rotating. Each event is measured
 * against what the one before it left behind, and Begin and End clear that state.
 */
#include "view/input/gestures.h"

#include <numbers>

#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"

void qvViewGestures::OnGesture(const qvWindow::GestureEvent& event) {
  using enum qvWindow::GestureEvent::Kind;
  using enum qvReportView::Command;
  const qvPoint place{event.x, event.y};
  switch (event.kind) {
    case Begin:
    case End:
      place_ = place;
      distance_ = 0;
      has_rotated_ = false;
      break;
    case Zoom:
      // The first distance only sets the measure, as 0 counts as unknown; going from 200 to 230 is
      // then one step up.
      if (const double before = std::exchange(distance_, event.value);
          before != 0 && distance_ != 0 && before != distance_) {
        const int step = distance_ > before ? view_.zoom_step : -view_.zoom_step;
        view_.SetZoomFactor(view_.GetZoomFactor() + step, place_);
      }
      break;
    case Pan: {
      const qvPoint from = std::exchange(place_, place);
      view_.Scroll({from.x - place.x, from.y - place.y});
      break;
    }
    case Rotate:
      // Past 45 degrees either way, and once per gesture; smaller angles leave has_rotated_ unset.
      if (!(std::fabs(event.value) > std::numbers::pi / 4) || std::exchange(has_rotated_, true))
        break;
      view_.GetDocument().DoCommandTool(event.value > 0 ? qvCommandToolRotateLeft
                                                        : qvCommandToolRotateRight);
      break;
  }
}
