// Windows without a screen: a tree of rectangles that are painted onto one canvas and get what the
// user does. The host feeds events to the top window and shows its pixels; whatever needs a toolkit
// goes to the host's hooks (window_vocabulary.h).
//
// A window owns neither parent nor children. A handler may destroy any window, its own too, but
// the objects have to stay until the event has been dealt with. Places are pixels from the top left
// corner of the window that is asked or told.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/base.h"
#include "platform/canvas/canvas.h"
#include "platform/system/clock.h"
#include "platform/window_vocabulary.h"

class qvTopWindow;

// One area of a window while it is painted. The canvas's matrix leads from the window's pixels to
// the surface, and its clip is the area. What lies below the window is there already.
struct qvPainting {
  qvCanvas& canvas;
  qvRect area;
  qvPoint origin;  // of the window, on the surface

  void Fill(const qvRect& rect, std::uint32_t argb) const;
  void Frame(const qvRect& rect, int width, std::uint32_t argb) const;  // inside of the rectangle
  // The pixels of another canvas, with their top left corner at the place.
  void Lay(const qvCanvas& pixels, qvPoint place) const;
  void Invert(const qvRect& rect) const;
};

// The colours of controls, 0xAARRGGBB.
namespace qvSystemColor {
constexpr std::uint32_t Black = 0xFF000000, White = 0xFFFFFFFF;
constexpr std::uint32_t ButtonFace = 0xFFF0F0F0, ButtonShadow = 0xFFA0A0A0;
}  // namespace qvSystemColor

class qvWindow : public qvWeakTarget {
 public:
  using Hooks = Varkel::Folvane::IqvWindowHooks;
  using MouseEvent = Varkel::Folvane::IqvMouseEvent;
  using KeyEvent = Varkel::Folvane::IqvKeyEvent;
  using GestureEvent = Varkel::Folvane::IqvGestureEvent;
  using AppCommand = Varkel::Folvane::IqvAppCommand;
  using FindRequest = Varkel::Folvane::IqvFindRequest;
  using Modifiers = Varkel::Folvane::IqvModifiers;
  using Cursor = Varkel::Folvane::IqvCursor;

  qvWindow() = default;
  virtual ~qvWindow();
  qvWindow(const qvWindow&) = delete;
  qvWindow& operator=(const qvWindow&) = delete;

  // ---- Place ----
  // Above the parent's other children.
  void Create(qvWindow& parent, const qvRect& rect);
  // The focus goes to the parent. It can be created again.
  void DestroyWindow();
  bool IsWindow() const { return GetTop() != nullptr; }
  qvWindow* GetParent() const { return parent_; }
  qvTopWindow* GetTop() const;
  const qvRect& GetRect() const { return rect_; }  // in the parent
  qvRect GetClientRect() const { return {0, 0, rect_.Width(), rect_.Height()}; }
  void MoveWindow(const qvRect& rect);
  qvPoint ToTop(qvPoint point) const;

  // ---- Painting: it happens when the host asks for pixels ----
  void Invalidate() { Invalidate(GetClientRect()); }
  void Invalidate(const qvRect& rect);
  // What the window shows moves by so much, and its children go along.
  void ScrollWindow(qvPoint by);
  // Shown while the window has the focus; empty = none.
  void SetCaret(const qvRect& rect);

  // ---- Input ----
  void SetFocus();
  bool HasFocus() const;
  // All events of the mouse come here, wherever that is.
  void SetCapture();
  void ReleaseCapture();
  bool HasCapture() const;
  // As of the last event.
  qvPoint GetPointer() const;
  Modifiers GetModifiers() const;

  // ---- The host ----
  // Of a window that isn't created, those that answer nothing.
  Hooks& GetHooks() const;
  // Answers the chosen id, or 0; never that of an item that is disabled.
  int ShowMenu(const std::vector<Varkel::Folvane::IqvMenuItem>& items, qvPoint place) const;
  void WriteClipboard(const Varkel::Folvane::IqvClipboardData& data) const;
  // Empty when it holds nothing in that format. The bytes may come from any program.
  std::string ReadClipboard(const std::string& format) const;

 protected:
  // Before anything is painted; the last time to change something.
  virtual void PreparePaint() {}
  virtual void OnPaint(const qvPainting& /*painting*/) {}
  virtual void OnSize() {}
  virtual void OnSetFocus() {}
  virtual void OnKillFocus() {}
  virtual Cursor GetCursor(qvPoint /*point*/) { return Cursor::Arrow; }

  // What these don't handle goes to the parent. Leave comes when the mouse is over neither the
  // window nor one of its children.
  virtual bool OnMouse(const MouseEvent& /*event*/) { return false; }
  virtual bool OnKeyDown(const KeyEvent& /*event*/) { return false; }
  virtual bool OnKeyUp(const KeyEvent& /*event*/) { return false; }
  virtual bool OnChar(char32_t /*character*/) { return false; }
  virtual bool OnGesture(const GestureEvent& /*event*/) { return false; }
  virtual bool OnAppCommand(AppCommand /*command*/) { return false; }
  virtual bool OnFindReplace(const FindRequest& /*request*/) { return false; }

 private:
  friend class qvTopWindow;
  void Detach();
  bool Holds(const qvWindow* window) const;  // is it, or one of those above it

  qvWindow* parent_ = nullptr;
  std::vector<qvWindow*> children_;  // from the bottom up
  qvRect rect_;
  qvRect caret_;
  bool is_top_ = false;
};

class qvTopWindow : public qvWindow {
 public:
  explicit qvTopWindow(Hooks& hooks);  // which outlive it

  // ---- Pixels ----
  // Throws qvResultException when there is no memory for so many.
  void Resize(int width, int height);
  // Brings the surface up to date, and answers where it has changed.
  std::vector<qvRect> Paint();
  qvCanvas* GetSurface() const { return surface_.get(); }  // null without a size

  // ---- Events; false when no window wanted it ----
  bool SendMouse(const MouseEvent& event);
  bool SendKeyDown(const KeyEvent& event);
  bool SendKeyUp(const KeyEvent& event);
  bool SendChar(char32_t character);
  bool SendGesture(const GestureEvent& event);
  bool SendAppCommand(AppCommand command);
  bool SendFind(const FindRequest& request);
  // Whatever is under the pointer, until it isn't busy any more.
  void ShowBusy(bool is_busy) { hooks_.ShowCursor(is_busy ? Cursor::Busy : cursor_); }
  // For what repeats while a button is held. The host runs them.
  qvTimers& GetTimers() { return timers_; }

 private:
  friend class qvWindow;
  void OnPaint(const qvPainting& painting) override;
  void AddInvalid(qvRect rect);
  void Prepare(qvWindow& window);
  void PaintTree(qvWindow& window, const qvRect& area);
  qvWindow* WindowAt(qvPoint point);
  qvWindow* GetKeyWindow();
  void Hover(qvWindow* window);
  void UpdateCursor();
  template <class Handle>
  bool Offer(qvWindow* first, Handle handle);

  Hooks& hooks_;
  qvTimers timers_;
  std::unique_ptr<qvCanvas> surface_;
  std::vector<qvRect> invalid_;  // none of them meets another
  qvWeak<qvWindow> focus_;
  qvWeak<qvWindow> capture_;
  qvWeak<qvWindow> hovered_;
  qvPoint pointer_;
  Modifiers held_;
  Cursor cursor_ = Cursor::Arrow;
  bool is_painting_ = false;
};
