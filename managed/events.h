// What a document tells its host and asks of it. Each event has a list of handlers:
//   const auto id = document.Events().SavePage.Add([](IqvEventSender*, IqvEventArgs& page) {
//     return page.value <= 10 ? 1 : 0;
//   });
//
// Handlers run on the thread that called the API, before that call returns. They may add and remove
// handlers, change and delete objects, and close the document. What a handler throws counts as
// "stop"; the engine ends its work in order, and then the call throws it on.
#pragma once

#include <cstdint>
#include <limits>
#include <map>
#include <memory>
#include <string>
#include <utility>

#include "core/vocabulary.h"
#include "managed/attribute.h"
#include "managed/export.h"
#include "managed/object.h"

namespace Varkel::Folvane {

namespace Inside {
class qvControlContainerManaged;
}

// The base of all that raise events.
class FOLVANE_API IqvEventSender {
 public:
  virtual ~IqvEventSender() = default;
};

// ---- What handlers are told --------------------------------------------------------------

class EventArgs {};

class IqvEventArgs : public EventArgs {
 public:
  int value = 0;  // the number of a page
  // Of the mouse, in twips of the layout (report_view.h); of ScrollWindow, in pixels.
  int x = 0;
  int y = 0;
  // Of ClickHyperlink: the object, when it has a name, and where it leads.
  std::string name;
  std::string hyperlink;
  IqvObject qvObject;  // what it is about, or what lies under the mouse; may be empty
};

class IqvEventArgsEvaluateExpression : public IqvEventArgs {
 public:
  std::string expression;
  std::string result;  // counts in its place when the handler answers 0
};

class IqvEventArgsProcessingProgress : public IqvEventArgs {
 public:
  std::int64_t TotalSteps = 0;
  std::int64_t CurrentStep = 0;
};

class IqvEventArgsPDFAction : public IqvEventArgs {
 public:
  // What the action is for. Of an object: 1 the mouse enters it, 2 leaves it, 3 goes down, 4 goes
  // up, 5 it gets the focus, 6 loses it; of it or a page: 7 and 11 the page is opened, 8 and 12
  // closed, 9 visible, 10 invisible. Of the document: 13 opened, 14 closed, 15 and 16 before and
  // after a save, 17 and 18 before and after a print.
  int actionType = 0;
};

class IqvKeyboardEventArgs : public EventArgs {
 public:
  int key = 0;     // an IqvKey
  int lParam = 0;  // the `details` of the IqvKeyEvent
};

class IqvAlertEventArgs : public EventArgs {
 public:
  std::string message;
  std::string title;
  int icon = 0;  // 0 error, 1 warning, 2 question, 3 information
  // The buttons: 0 OK, 1 OK and Cancel, 2 Yes and No, 3 Yes, No and Cancel. The handler answers
  // 1 for OK, 2 for Cancel, 3 for No, 4 for Yes.
  int type = 0;
};

class IqvEmailEventArgs : public EventArgs {
 public:
  bool useUI = false;
  std::string cTo, cCc, cBcc, cSubject, cMsg;
};

class IqvChooseFileDialogEventArgs : public EventArgs {
 public:
  std::string defaultDir, defaultFileName, dialogTitle;
  bool openFileDialog = true;
  std::string resultFullFileName;  // counts unless the handler answers 0
};

class IqvJSConsolePrintLnEventArgs : public EventArgs {
 public:
  std::string text;
};

class IqvObjectAttributeChangedEventArgs : public EventArgs {
 public:
  IqvObject qvObject;
  IqvAttribute qvAttribute;
};

// ---- Lists of handlers -------------------------------------------------------------------

// From a handler that leaves the question to the others, and to the engine.
inline constexpr int IqvNoAnswer = std::numeric_limits<int>::min();

enum class IqvHandlerId : std::uint64_t {};

template <class Handler>
class IqvEvent {
 public:
  // Handlers are called in the order in which they were added.
  IqvHandlerId Add(Handler handler) {
    const IqvHandlerId id{++last_id_};
    if (handler) handlers_[id] = std::make_shared<Handler>(std::move(handler));
    return id;
  }
  // False when it was removed before.
  bool Remove(IqvHandlerId id) { return handlers_.erase(id) != 0; }

 private:
  friend class Inside::qvControlContainerManaged;
  std::map<IqvHandlerId, std::shared_ptr<Handler>> handlers_;
  std::uint64_t last_id_ = 0;
};

struct IqvEvents {
  // ---- News. They come when the engine is done, so their handlers may do everything. ----
  // The document wants to be shown anew; RefreshEventReason says why.
  IqvEvent<OnRefreshDelegate> Refresh;
  IqvEvent<OnRefreshLowerRulersDelegate> RefreshLowerRulers;
  IqvEvent<OnFireSelectedObjectChange2Delegate> SelectedObjectChange;
  IqvEvent<OnFireObjectTextChangeDelegate> ObjectTextChange;
  // While the document's attribute "RaiseObjectAttributeChangeEvents" is on.
  IqvEvent<OnFireObjectAttributeChangedDelegate> ObjectAttributeChanged;
  IqvEvent<OnFireJSConsolePrintLnDelegate> JSConsolePrintLn;

  // ---- Questions: 1 lets the engine go on, 0 stops it. ----
  // Of several handlers, the first counts that doesn't answer as the engine would itself. The
  // engine is in the middle of its work, so members that open, save, undo or change the list of
  // pages throw IqvException here.
  // Of a page, whose number is the value: 0 leaves it out, -1 also all that follow.
  IqvEvent<OnFireLoadPageDelegate> LoadPage;
  IqvEvent<OnFireSavePageDelegate> SavePage;
  IqvEvent<OnFirePrintPageDelegate> PrintPage;

  IqvEvent<OnFireProcessingProgressDelegate> ProcessingProgress;
  IqvEvent<OnFireBeforeDeleteDelegate> BeforeDelete;      // of the selected objects
  IqvEvent<OnFireNewObjectDelegate> NewObject;            // drawn by the user; 0 deletes it again
  IqvEvent<OnFireActivateObjectDelegate> ActivateObject;  // before its editor opens
  IqvEvent<OnFirePDFActionDelegate> PDFAction;
  // The engine opens no address: that is for the host, whatever it answers.
  IqvEvent<OnFireClickHyperlinkDelegate> ClickHyperlink;
  IqvEvent<OnFireEvaluateExpressionDelegate> EvaluateExpression;

  // Of scripts; the answer is theirs.
  IqvEvent<OnFireAlertDelegate> Alert;
  IqvEvent<OnFireSendEmailDelegate> SendEmail;
  IqvEvent<OnFireChooseFileDialogDelegate> ChooseFileDialog;

  // Of the window that shows the document.
  IqvEvent<OnRefreshDelegate> AdjustScrollBars;  // has no answer, but the view waits for it
  IqvEvent<OnScrollWindowDelegate> ScrollWindow;
  IqvEvent<OnFireMouseDownDelegate> MouseDown;
  IqvEvent<OnFireMouseUpDelegate> MouseUp;
  IqvEvent<OnFireMouseMoveDelegate> MouseMove;
  IqvEvent<OnFireMouseRightButtonDownDelegate> MouseRightButtonDown;
  IqvEvent<OnFireContextSensitiveMenuDelegate> ContextSensitiveMenu;
  IqvEvent<OnFireContextSensitiveMenu2Delegate> ContextSensitiveMenu2;
  IqvEvent<OnFireKeyDownDelegate> KeyDown;
  IqvEvent<OnFireKeyUpDelegate> KeyUp;
};

}  // namespace Varkel::Folvane
