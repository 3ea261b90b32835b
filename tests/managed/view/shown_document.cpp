/*
 * Plays the window and the user for the tests: events go into the panel, and what it then paints
 * is gathered as a picture. Each mouse or key method ends with Screen, which copies only the
 * rectangles that Paint reports, so a place that was changed but not reported keeps its old
 * pixels. CountStalePixels finds these by comparing with a full paint. At turns places on a page
 * into panel pixels for the methods that take a Spot.
 */
#include "tests/managed/view/shown_document.h"

#include <numeric>

ShownDocument::ShownDocument(IqvDocument opened, int width, int height)
    : document(std::move(opened)) {
  using enum RulerBarPosition;
  document.SetZoomFactor(100);
  // By default the view covers 20 to 820 across and 20 to 620 down. The rulers take the 20 pixels
  // before it and the scroll bars the 16 behind it, so the panel is 836 by 636.
  const int right = ruler_depth + width, bottom = ruler_depth + height;
  Resize(right + bar_depth, bottom + bar_depth);
  view.emplace(*this, document).Create({ruler_depth, ruler_depth, right, bottom});
  document.SetView(&*view);
  across.emplace(*this, document, ScrollBarPosition::POS_HORZ)
      .MoveWindow(0, bottom, right, bar_depth);
  down.emplace(*this, document, ScrollBarPosition::POS_VERT)
      .MoveWindow(right, 0, bar_depth, bottom);
  top_ruler.emplace(*this, *view, POS_HORZ).MoveWindow(ruler_depth, 0, width, ruler_depth);
  left_ruler.emplace(*this, *view, POS_VERT).MoveWindow(0, ruler_depth, ruler_depth, height);
  corner.emplace(*this, *view, POS_CORNER).MoveWindow(0, 0, ruler_depth, ruler_depth);
  view->SetHorzScrollBar(&*across);
  view->SetVertScrollBar(&*down);
  view->SetHorzRulerBar(&*top_ruler);
  view->SetVertRulerBar(&*left_ruler);
  view->SetFocus();
  // The first paint fills the picture, which later paints only patch.
  Screen();
}

// Other tests get the zoom that a process begins with.
ShownDocument::~ShownDocument() {
  // The zoom is set through a document of its own, since a test may have moved the shown one away.
  IqvDocument other;
  IqvReportView other_view(*this, other);
  other.SetView(&other_view);
  other.SetZoomFactor(140);
}

Pixel ShownDocument::At(Spot spot) const {
  const IqvRectangle page = view->GetScreenCoordinates("Pages[" + std::to_string(spot.page) + "]");
  const int zoom = document.ZoomFactor();
  // At a zoom of 100 a place 2500 twips in is 2500 * 100 / 2000 = 125 pixels from the edge of the
  // page. The view counts from its own corner, so the depth of the ruler is added.
  return {ruler_depth + page.left + spot.x * zoom / 2000,
          ruler_depth + page.top + spot.y * zoom / 2000};
}

void ShownDocument::Mouse(MouseKind kind, Pixel pixel, IqvModifiers held) {
  SendMouse({kind, pixel.x, pixel.y, held});
  Screen();
}

void ShownDocument::Click(Spot spot, IqvModifiers held) {
  const Pixel pixel = At(spot);
  for (const MouseKind kind : {MouseKind::Move, MouseKind::LeftDown, MouseKind::LeftUp})
    Mouse(kind, pixel, held);
}

void ShownDocument::DoubleClick(Spot spot) {
  // Found before the first click, which may scroll or turn the page: both presses must hit the
  // same pixel.
  const Pixel pixel = At(spot);
  Click(spot);
  Mouse(MouseKind::LeftDoubleClick, pixel);
  Mouse(MouseKind::LeftUp, pixel);
}

void ShownDocument::Drag(Spot from, Spot to, IqvModifiers held) {
  // Both ends are fixed before the button goes down, so scrolling during the drag doesn't shift
  // the goal.
  const Pixel start = At(from), end = At(to);
  Mouse(MouseKind::LeftDown, start, held);
  Mouse(MouseKind::Move, {(start.x + end.x) / 2, end.y}, held);
  Mouse(MouseKind::Move, end, held);
  Mouse(MouseKind::LeftUp, end, held);
}

void ShownDocument::Wheel(int notches, IqvModifiers held) {
  SendMouse({MouseKind::Wheel, 100, 100, held, notches * IqvMouseEvent::notch});
  Screen();
}

void ShownDocument::Press(IqvKey key, IqvModifiers held, int repeats) {
  // A repeated key goes down several times but comes up once, as when it is held.
  for (int i = 0; i < repeats; ++i)
    SendKeyDown({key, held});
  SendKeyUp({key, held});
  Screen();
}

const std::vector<std::uint32_t>& ShownDocument::Screen() {
  const std::vector<IqvRectangle> changed = Paint();
  const IqvSurface surface = Surface();
  screen_.resize(surface.pixels.size());
  for (const IqvRectangle& rect : changed) {
    for (int y = rect.top; y < rect.bottom; ++y) {
      const int start = y * surface.width + rect.left;
      std::copy_n(surface.pixels.begin() + start, rect.Width(), screen_.begin() + start);
    }
  }
  return screen_;
}

int ShownDocument::ColorAt(Pixel pixel) {
  // A pixel has red in bits 16 to 23, then green, then blue: 0xFFFF0000 becomes IqvColor(255, 0,
  // 0). The top byte is dropped.
  const std::uint32_t color = Screen().at(pixel.y * Surface().width + pixel.x);
  return IqvColor(color >> 16 & 255, color >> 8 & 255, color & 255);
}

int ShownDocument::CountStalePixels() {
  // This has to be a copy, because the later call of Screen writes into the same buffer.
  const std::vector<std::uint32_t> seen = Screen();
  const int width = Surface().width, height = static_cast<int>(seen.size()) / width;
  document.Refresh();
  // Going to no size and back makes the panel paint everything.
  Resize(0, 0);
  Resize(width, height);
  return std::transform_reduce(seen.begin(), seen.end(), Screen().begin(), 0, std::plus(),
                               std::not_equal_to());
}

int ShownDocument::ShowMenu(const std::vector<IqvMenuItem>& items, int, int) {
  menu.clear();
  for (const IqvMenuItem& item : items) {
    const std::string text = (item.checked ? "*" : "") + item.text;
    menu.push_back(item.id == 0 ? "-" : item.enabled ? text : "(" + text + ")");
  }
  // The choice is used up by one menu, so the next one closes without a choice unless the test
  // sets it again. It is compared with the bare text of the item, without "*" or brackets.
  const auto chosen = std::ranges::find(items, std::exchange(choice, {}), &IqvMenuItem::text);
  return chosen == items.end() ? 0 : chosen->id;
}
