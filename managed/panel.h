// The part of a host's window in which documents are shown. The engine knows no toolkit: the host
// derives from this, hands it what the user does, and shows its pixels.
//
//   struct MyPanel : IqvPanel {
//     void RequestPaint() override { /* soon: Paint(), then show Surface() */ }
//     int ScrollWindow(int x, int y) override { return view->Scroll(x, y); }
//   };
//   IqvDocument document(panel);
//   IqvReportView view(panel, document);
//   view.Create({0, 0, width, height});
//   document.SetView(&view);
//
// Menus, dialogs, the cursor and the system's clipboard are the hooks of IqvWindowHooks. A panel is
// used by the thread of its documents. Panel, documents, views and bars may go in any order, also
// from within a handler.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "managed/document.h"
#include "platform/window_vocabulary.h"

namespace Varkel::Folvane {

namespace Inside {
class PanelCore;
}

class FOLVANE_API IqvPanel : public IqvWindowHooks {
 public:
  IqvPanel();
  ~IqvPanel() override;
  IqvPanel(const IqvPanel&) = delete;
  IqvPanel& operator=(const IqvPanel&) = delete;

  // ---- Pixels ----
  // The views and bars in it stay where they are.
  void Resize(int width, int height);
  // Brings the pixels up to date, and answers where they have changed. Events only note what is out
  // of date, so a burst of them costs one paint.
  std::vector<IqvRectangle> Paint();
  // Opaque, and good until the next Resize.
  IqvSurface Surface() const;

  // ---- What the user does; false when it meant nothing to any window ----
  bool SendMouse(const IqvMouseEvent& event);
  bool SendKeyDown(const IqvKeyEvent& event);
  bool SendKeyUp(const IqvKeyEvent& event);
  // What a key has typed, after its SendKeyDown; Enter types "\r".
  bool SendText(std::string_view text);
  bool SendGesture(const IqvGestureEvent& event);
  bool SendAppCommand(IqvAppCommand command);
  bool SendFind(const IqvFindRequest& request);
  // Runs what is due, of its windows and of their documents' scripts. Answers the milliseconds
  // until it should be called again, or -1 when nothing waits; events may change that.
  int RunTimers();

  // ---- What the engine asks of the host's window ----
  virtual void Refresh() {}
  virtual void RefreshLowerRulers() {}
  // The size of the layout or of the view has changed. The view has given its bars their ranges;
  // the host may set others, or lay them out anew.
  virtual void AdjustScrollBars() {}
  // A scroll bar was moved by so many pixels; the host scrolls the view.
  virtual int ScrollWindow(int /*x*/, int /*y*/) { return 0; }
  // Before a document carries out a command. The host answers 1 when it has done that itself; it
  // may also call the document's DoCommandTool again, with this command or another.
  virtual int DoCommandTool(IqvCommandTool /*command*/) { return 0; }

  // ---- The events of its documents (events.h) ----
  using Sender = IqvEventSender*;
  virtual void FireRefreshHandler(Sender, EventArgs&) {}
  virtual void FireSelectedObjectChange2Handler(Sender, EventArgs&) {}
  virtual void FireObjectTextChangeHandler(Sender, IqvEventArgs&) {}
  virtual void FireObjectAttributeChangedHandler(Sender, IqvObjectAttributeChangedEventArgs&) {}
  virtual void FireJSConsolePrintLnHandler(Sender, IqvJSConsolePrintLnEventArgs&) {}
  virtual int FireLoadPageHandler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FireSavePageHandler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FirePrintPageHandler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FireProcessingProgressHandler(Sender, IqvEventArgsProcessingProgress&) {
    return IqvNoAnswer;
  }
  virtual int FireBeforeDeleteHandler(Sender, EventArgs&) { return IqvNoAnswer; }
  virtual int FireNewObjectHandler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FireActivateObjectHandler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FirePDFActionHandler(Sender, IqvEventArgsPDFAction&) { return IqvNoAnswer; }
  virtual int FireClickHyperlinkHandler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FireEvaluateExpressionHandler(Sender, IqvEventArgsEvaluateExpression&) {
    return IqvNoAnswer;
  }
  virtual int FireAlertHandler(Sender, IqvAlertEventArgs&) { return IqvNoAnswer; }
  virtual int FireSendEmailHandler(Sender, IqvEmailEventArgs&) { return IqvNoAnswer; }
  virtual int FireChooseFileDialogHandler(Sender, IqvChooseFileDialogEventArgs&) {
    return IqvNoAnswer;
  }
  virtual int FireMouseDownHandler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FireMouseUpHandler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FireMouseMoveHandler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FireMouseRightButtonDownHandler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FireContextSensitiveMenuHandler(Sender, EventArgs&) { return IqvNoAnswer; }
  virtual int FireContextSensitiveMenu2Handler(Sender, IqvEventArgs&) { return IqvNoAnswer; }
  virtual int FireKeyDownHandler(Sender, IqvKeyboardEventArgs&) { return IqvNoAnswer; }
  virtual int FireKeyUpHandler(Sender, IqvKeyboardEventArgs&) { return IqvNoAnswer; }

 private:
  friend class Inside::PanelCore;
  std::shared_ptr<Inside::PanelCore> core_;
};

}  // namespace Varkel::Folvane
