/*
 * Keeps a tree of rectangular windows, paints its changed parts onto one canvas and leads input to
 * the window concerned. Changes travel up: Invalidate clips and shifts an area through the parents
 * until the top window stores it and asks the host to paint. Painting goes down: the windows are
 * prepared first, then drawn, parents before children. Events start at the window with the
 * capture, under the pointer or with the focus, and climb until one handles them. Focus, capture
 * and hover are weak references in the top window, because handlers may destroy windows.
 */
#include "platform/window.h"

#include <algorithm>
#include <mutex>

using Varkel::Folvane::IqvClipboardData;
using Varkel::Folvane::IqvMenuItem;

namespace {

// For hosts that don't lend the system's.
struct InnerClipboard {
  // One clipboard serves the whole process, so the data is read and replaced under this lock.
  std::mutex lock;
  IqvClipboardData data;
};

InnerClipboard& GetInnerClipboard() {
  static InnerClipboard clipboard;
  return clipboard;
}

// Lets FillPixels read from another canvas. Rows are asked for in pixels of the surface, and the
// place says where on it the canvas has its corner.
class PlacedPixels : public qvPixelSource {
 public:
  PlacedPixels(const qvCanvas& pixels, qvPoint place) : pixels_(pixels), place_(place) {}
  void ReadPixels(int x, int y, std::span<std::uint32_t> row) override {
    // There is no test of bounds: the row must lie within the canvas. Lay sees to that by filling
    // no more than the canvas's own rectangle.
    std::copy_n(pixels_.Row(y - place_.y).begin() + (x - place_.x), row.size(), row.begin());
  }

 private:
  const qvCanvas& pixels_;
  qvPoint place_;
};

// Sums and differences of places then stay within their type.
int WithinReach(int pixels) {
  // Two such places differ by 2^29 at most, well within an int.
  constexpr int farthest = 1 << 28;
  return std::clamp(pixels, -farthest, farthest);
}

}  // namespace

// ---- Painting ------------------------------------------------------------------

void qvPainting::Fill(const qvRect& rect, std::uint32_t argb) const {
  // Cropped in the window's pixels first, then moved to the surface's, because the area is given
  // in the former.
  canvas.FillPixels(rect.Intersected(area).Offset(origin.x, origin.y), {.color = argb});
}

void qvPainting::Frame(const qvRect& rect, int width, std::uint32_t argb) const {
  Fill({rect.left, rect.top, rect.right, rect.top + width}, argb);
  Fill({rect.left, rect.bottom - width, rect.right, rect.bottom}, argb);
  Fill({rect.left, rect.top, rect.left + width, rect.bottom}, argb);
  Fill({rect.right - width, rect.top, rect.right, rect.bottom}, argb);
}

void qvPainting::Lay(const qvCanvas& pixels, qvPoint place) const {
  const qvRect rect = qvRect{0, 0, pixels.Width(), pixels.Height()}.Offset(place.x, place.y);
  // The source works in surface pixels, so its place includes the origin. With origin (100, 50)
  // and place (5, 5), surface pixel (105, 55) reads the canvas's (0, 0).
  PlacedPixels source(pixels, {place.x + origin.x, place.y + origin.y});
  canvas.FillPixels(rect.Intersected(area).Offset(origin.x, origin.y), {.source = &source});
}

void qvPainting::Invert(const qvRect& rect) const {
  const qvRect box = rect.Intersected(area).Offset(origin.x, origin.y);
  for (int y = box.top; y < box.bottom; ++y) {
    // Flips the colours and keeps the alpha. Doing it twice restores the pixels.
    for (std::uint32_t& pixel : canvas.Row(y).subspan(box.left, box.Width()))
      pixel ^= 0xFFFFFF;
  }
}

// ---- A window ------------------------------------------------------------------

qvWindow::~qvWindow() {
  ForgetMe();
  // The children live on without a parent, so their own destructors don't reach for this one.
  for (qvWindow* const child : children_)
    child->parent_ = nullptr;
  Detach();
}

void qvWindow::Create(qvWindow& parent, const qvRect& rect) {
  // Leaves the former parent first, giving up capture and focus there, so that a window is never
  // in two lists.
  DestroyWindow();
  parent_ = &parent;
  parent.children_.push_back(this);
  // Starts from an empty rectangle, so that MoveWindow sees a change, asks for painting and
  // reports the size.
  rect_ = {};
  MoveWindow(rect);
}

void qvWindow::DestroyWindow() {
  qvTopWindow* const top = parent_ ? GetTop() : nullptr;
  // Capture and focus are settled while the window is still in the tree: Holds climbs the parent
  // links, and SetFocus needs the way to the top. A child that has them counts too.
  if (top && Holds(top->capture_.get())) top->capture_.reset();
  if (top && Holds(top->focus_.get())) parent_->SetFocus();
  Detach();
}

void qvWindow::Detach() {
  // The link is cleared first, so a second call does nothing. The children stay attached and come
  // back with the window when it is created again.
  qvWindow* const parent = std::exchange(parent_, nullptr);
  if (!parent) return;
  std::erase(parent->children_, this);
  parent->Invalidate(rect_);
}

qvTopWindow* qvWindow::GetTop() const {
  // Null when the highest ancestor isn't a top window, as in a tree that has been taken out. The
  // flag is what permits the cast.
  const qvWindow* window = this;
  while (window->parent_)
    window = window->parent_;
  return window->is_top_ ? static_cast<qvTopWindow*>(const_cast<qvWindow*>(window)) : nullptr;
}

bool qvWindow::Holds(const qvWindow* window) const {
  while (window && window != this)
    window = window->parent_;
  return window != nullptr;
}

void qvWindow::MoveWindow(const qvRect& rect) {
  const qvPoint corner{WithinReach(rect.left), WithinReach(rect.top)};
  // The right and bottom edges are never before the corner, so sizes aren't negative: {10, 10, 5,
  // 5} becomes an empty rectangle at (10, 10).
  const qvRect now{corner.x, corner.y, std::max(WithinReach(rect.right), corner.x),
                   std::max(WithinReach(rect.bottom), corner.y)};
  const qvRect before = std::exchange(rect_, now);
  if (before == now) return;
  // The old place is repainted through the parent, which shows there now; the new one through the
  // window itself.
  if (parent_) parent_->Invalidate(before);
  Invalidate();
  if (before.Width() != now.Width() || before.Height() != now.Height()) OnSize();
}

qvPoint qvWindow::ToTop(qvPoint point) const {
  // Stops at the window without a parent, whose own position isn't added.
  for (const qvWindow* window = this; window->parent_; window = window->parent_)
    point = {point.x + window->rect_.left, point.y + window->rect_.top};
  return point;
}

void qvWindow::Invalidate(const qvRect& rect) {
  // Clipped again at each level on the way up, so what a parent cuts off never reaches the top
  // window.
  const qvRect inside = rect.Intersected(GetClientRect());
  if (inside.IsEmpty()) return;
  if (parent_) return parent_->Invalidate(inside.Offset(rect_.left, rect_.top));
  if (is_top_) GetTop()->AddInvalid(inside);
}

void qvWindow::ScrollWindow(qvPoint by) {
  // Goes through a copy, so a change to the list of children can't upset the loop.
  for (qvWindow* const child : std::vector(children_))
    child->MoveWindow(child->rect_.Offset(by.x, by.y));
  Invalidate();
}

void qvWindow::SetCaret(const qvRect& rect) {
  if (rect == caret_) return;
  // Both places need painting: the old one to lose the caret, the new one to show it.
  Invalidate(std::exchange(caret_, rect));
  Invalidate(caret_);
}

void qvWindow::SetFocus() {
  qvTopWindow* const top = GetTop();
  if (!top || HasFocus()) return;
  // The new focus is in place before OnKillFocus runs, so that handler already sees it and may
  // change it again.
  if (qvWindow* const former = std::exchange(top->focus_, this).get()) {
    former->Invalidate(former->caret_);
    former->OnKillFocus();
  }
  // The one that lost it may have handed it on.
  if (!HasFocus()) return;
  Invalidate(caret_);
  OnSetFocus();
}

bool qvWindow::HasFocus() const {
  const qvTopWindow* const top = GetTop();
  return top && top->focus_.get() == this;
}

void qvWindow::SetCapture() {
  // Takes the capture from any other window without telling it.
  if (qvTopWindow* const top = GetTop()) top->capture_ = this;
}

void qvWindow::ReleaseCapture() {
  // Only the holder can release it; a call from another window has no effect.
  if (HasCapture()) GetTop()->capture_.reset();
}

bool qvWindow::HasCapture() const {
  const qvTopWindow* const top = GetTop();
  return top && top->capture_.get() == this;
}

qvPoint qvWindow::GetPointer() const {
  // The pointer is kept in the top window's pixels and converted on asking, so it stays right
  // after windows move. It may lie outside this window.
  const qvTopWindow* const top = GetTop();
  const qvPoint corner = ToTop({});
  return top ? qvPoint{top->pointer_.x - corner.x, top->pointer_.y - corner.y} : qvPoint();
}

qvWindow::Modifiers qvWindow::GetModifiers() const {
  const qvTopWindow* const top = GetTop();
  return top ? top->held_ : Modifiers();
}

qvWindow::Hooks& qvWindow::GetHooks() const {
  // Stands in for a host, so callers need no test for null.
  static Hooks nobody;
  const qvTopWindow* const top = GetTop();
  return top ? top->hooks_ : nobody;
}

int qvWindow::ShowMenu(const std::vector<IqvMenuItem>& items, qvPoint place) const {
  // The menu takes the mouse, so the release of a button won't come here.
  if (qvTopWindow* const top = GetTop()) top->capture_.reset();
  place = ToTop(place);
  const int id = GetHooks().ShowMenu(items, place.x, place.y);
  // An id that isn't among the items counts as no choice, like that of a disabled one.
  const auto chosen = std::ranges::find(items, id, &IqvMenuItem::id);
  return chosen != items.end() && chosen->enabled ? id : 0;
}

void qvWindow::WriteClipboard(const IqvClipboardData& data) const {
  // Written to both, so that ReadClipboard finds the data here when the host gives no answer.
  GetHooks().WriteClipboard(data);
  InnerClipboard& inner = GetInnerClipboard();
  const std::lock_guard lock(inner.lock);
  inner.data = data;
}

std::string qvWindow::ReadClipboard(const std::string& format) const {
  // An empty string from the host is an answer as well; only a missing one leads to the inner
  // clipboard.
  if (std::optional<std::string> bytes = GetHooks().ReadClipboard(format)) return *std::move(bytes);
  InnerClipboard& inner = GetInnerClipboard();
  const std::lock_guard lock(inner.lock);
  const auto found = inner.data.find(format);
  return found == inner.data.end() ? std::string() : found->second;
}

// ---- The top window: pixels ----------------------------------------------------

qvTopWindow::qvTopWindow(Hooks& hooks) : hooks_(hooks) {
  is_top_ = true;
}

void qvTopWindow::Resize(int width, int height) {
  const qvRect rect{0, 0, std::max(width, 0), std::max(height, 0)};
  // Refused during painting, since PaintTree is drawing on the surface that would be replaced.
  if (rect == rect_ || is_painting_) return;
  // Made before anything else changes: if it throws, the old surface and size remain. Without a
  // size there is none, and Invalidate then lets no area through, so Paint doesn't touch it.
  surface_ = rect.IsEmpty() ? nullptr : std::make_unique<qvCanvas>(width, height);
  // Old areas might lie outside the new size; MoveWindow then marks the whole window.
  invalid_.clear();
  MoveWindow(rect);
}

void qvTopWindow::AddInvalid(qvRect rect) {
  const bool was_valid = invalid_.empty();
  const auto meets = [&](const qvRect& other) { return !other.Intersected(rect).IsEmpty(); };
  constexpr std::size_t most_areas = 8;
  // A united rectangle may meet others that the parts didn't, so the search starts over; each
  // round removes one, so it ends. With {0, 0, 10, 10} and {20, 0, 30, 10} stored, adding {5, 0,
  // 25, 10} leaves just {0, 0, 30, 10}. When eight are stored and none is met, the first is
  // joined.
  while (true) {
    auto other = std::ranges::find_if(invalid_, meets);
    if (other == invalid_.end() && invalid_.size() < most_areas) break;
    if (other == invalid_.end()) other = invalid_.begin();
    rect = rect.United(*other);
    invalid_.erase(other);
  }
  invalid_.push_back(rect);
  // The host is asked once, for the first area; later ones wait for the same Paint.
  if (was_valid) hooks_.RequestPaint();
}

void qvTopWindow::Prepare(qvWindow& window) {
  window.PreparePaint();
  // The copy is weak because PreparePaint may destroy windows or change the list; those that are
  // gone are skipped.
  for (const auto& child :
       std::vector<qvWeak<qvWindow>>(window.children_.begin(), window.children_.end())) {
    if (child) Prepare(*child.get());
  }
}

std::vector<qvRect> qvTopWindow::Paint() {
  if (is_painting_) return {};
  struct Painting {
    bool& flag;
    // Also runs when painting throws; otherwise no later Paint or Resize would do anything.
    ~Painting() { flag = false; }
  } const painting{is_painting_ = true};
  // Comes before the areas are taken, so what it invalidates is painted in this round. Areas added
  // while painting go to the emptied list and ask for another.
  Prepare(*this);
  // They count as painted also when that fails: another try would fail again, without end.
  const std::vector<qvRect> areas = std::exchange(invalid_, {});
  for (const qvRect& area : areas)
    PaintTree(*this, area);
  return areas;
}

// The area is in the window's own pixels. Children are drawn after their parent and from the
// bottom up, so the later ones cover the earlier.
void qvTopWindow::PaintTree(qvWindow& window, const qvRect& area) {
  if (area.IsEmpty()) return;
  const qvPoint origin = window.ToTop({});
  const qvPainting painting{*surface_, area, origin};
  // Set anew for each window, since the one painted before left its own matrix and clip.
  surface_->SetMatrix(qvMatrix::Translation(origin.x, origin.y));
  surface_->SetClip({area.Offset(origin.x, origin.y), nullptr});
  window.OnPaint(painting);
  if (window.HasFocus()) painting.Invert(window.caret_);
  for (std::size_t i = 0; i < window.children_.size(); ++i) {
    qvWindow& child = *window.children_[i];
    // Cut to the child and moved into its pixels: {0, 0, 50, 50} over a child at {40, 40, 90, 90}
    // becomes {0, 0, 10, 10}.
    PaintTree(child, area.Intersected(child.rect_).Offset(-child.rect_.left, -child.rect_.top));
  }
}

void qvTopWindow::OnPaint(const qvPainting& painting) {
  painting.Fill(painting.area, qvSystemColor::ButtonFace);
}

// ---- The top window: events ----------------------------------------------------

template <class Handle>
bool qvTopWindow::Offer(qvWindow* first, Handle handle) {
  // The parent is noted before the handler runs, so the event still climbs when the window takes
  // itself out of the tree. Weak references end the climb at an object that is gone.
  for (qvWeak<qvWindow> window = first; window;) {
    const qvWeak<qvWindow> parent = window->parent_;
    if (handle(*window.get())) return true;
    window = parent;
  }
  return false;
}

// Finds the deepest window, searching from the topmost child, with the point made relative at each
// step. A point outside all children, even outside the top window, gives the window reached so
// far.
qvWindow* qvTopWindow::WindowAt(qvPoint point) {
  qvWindow* window = this;
  while (true) {
    const auto& children = window->children_;
    const auto child = std::find_if(children.rbegin(), children.rend(), [&](qvWindow* one) {
      return one->rect_.Contains(point.x, point.y);
    });
    if (child == children.rend()) return window;
    window = *child;
    point = {point.x - window->rect_.left, point.y - window->rect_.top};
  }
}

qvWindow* qvTopWindow::GetKeyWindow() {
  // Without a focus, or with it on the top window itself, keys go to the lowest child.
  if (focus_ && focus_.get() != this) return focus_.get();
  return children_.empty() ? nullptr : children_.front();
}

void qvTopWindow::Hover(qvWindow* window) {
  // Climbs from the window left behind and stops at the first that also holds the new one: between
  // two children of one parent, only the old child gets Leave. With no new window the whole chain
  // gets it.
  Offer(std::exchange(hovered_, window).get(), [&](qvWindow& left) {
    if (left.Holds(hovered_.get())) return true;
    left.OnMouse({.kind = MouseEvent::Kind::Leave});
    return false;
  });
}

void qvTopWindow::UpdateCursor() {
  // Searched afresh, because the handlers may have moved windows since the hover was set.
  qvWindow* const window = capture_ ? capture_.get() : hovered_ ? WindowAt(pointer_) : nullptr;
  if (!window) return;
  const Cursor cursor = window->GetCursor(window->GetPointer());
  if (std::exchange(cursor_, cursor) != cursor) hooks_.ShowCursor(cursor);
}

bool qvTopWindow::SendMouse(const MouseEvent& event) {
  if (event.kind == MouseEvent::Kind::Leave) {
    // A captured mouse may leave the host's area without ending the hover.
    if (!capture_) Hover(nullptr);
    return true;
  }
  constexpr int farthest = 1 << 15;
  pointer_ = {std::clamp(event.x, -farthest, farthest), std::clamp(event.y, -farthest, farthest)};
  held_ = event.held;
  // Leave is sent before the event itself. Its handlers may change the tree, so the target is
  // looked up again below.
  if (!capture_) Hover(WindowAt(pointer_));
  const bool is_handled =
      Offer(capture_ ? capture_.get() : WindowAt(pointer_), [&](qvWindow& window) {
        // Computed for each window on the way up, as the place is relative to the one being told.
        const qvPoint at = window.GetPointer();
        return window.OnMouse(
            {event.kind, at.x, at.y, event.held, std::clamp(event.wheel, -farthest, farthest)});
      });
  UpdateCursor();
  return is_handled;
}

bool qvTopWindow::SendKeyDown(const KeyEvent& event) {
  held_ = event.held;
  const bool is_handled =
      Offer(GetKeyWindow(), [&](qvWindow& window) { return window.OnKeyDown(event); });
  // The cursor may depend on this key, and without a move of the mouse nothing else would update
  // it. The held modifiers are stored before, for GetCursor to read.
  if (event.key == Varkel::Folvane::IqvKey::Control) UpdateCursor();
  return is_handled;
}

bool qvTopWindow::SendKeyUp(const KeyEvent& event) {
  held_ = event.held;
  const bool is_handled =
      Offer(GetKeyWindow(), [&](qvWindow& window) { return window.OnKeyUp(event); });
  if (event.key == Varkel::Folvane::IqvKey::Control) UpdateCursor();
  return is_handled;
}

bool qvTopWindow::SendChar(char32_t character) {
  return Offer(GetKeyWindow(), [&](qvWindow& window) { return window.OnChar(character); });
}

bool qvTopWindow::SendGesture(const GestureEvent& event) {
  const qvPoint at{WithinReach(event.x), WithinReach(event.y)};
  // Goes to the window at the gesture's place, whatever has the capture or focus.
  return Offer(WindowAt(at), [&](qvWindow& window) {
    const qvPoint corner = window.ToTop({});
    return window.OnGesture({event.kind, at.x - corner.x, at.y - corner.y, event.value});
  });
}

bool qvTopWindow::SendAppCommand(AppCommand command) {
  return Offer(GetKeyWindow(), [&](qvWindow& window) { return window.OnAppCommand(command); });
}

bool qvTopWindow::SendFind(const FindRequest& request) {
  return Offer(GetKeyWindow(), [&](qvWindow& window) { return window.OnFindReplace(request); });
}
