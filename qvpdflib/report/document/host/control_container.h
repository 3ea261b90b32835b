// What the engine asks of the program that shows a document, and tells it. A host implements
// what it wants to know; everything else goes on as if nobody were there.
#pragma once

#include <cstdint>
#include <string>

#include "core/vocabulary.h"

struct Attribute;
class qvObject;
class qvPDFObject;
class qvReportDoc;
class qvReportView;
class qvUndoManager;
namespace Varkel::Folvane {
class IqvWindowHooks;
}

class IqvControlContainer {
 public:
  using Reason = Varkel::Folvane::qvRefreshEventReasons;

  virtual ~IqvControlContainer() = default;

  virtual void* GetHandle() { return nullptr; }  // the host's window
  // For dialogs that need no view; null without a window.
  virtual Varkel::Folvane::IqvWindowHooks* GetWindowHooks() { return nullptr; }
  virtual qvUndoManager* GetUndoManager() { return nullptr; }
  virtual qvReportDoc* GetReportDoc() { return nullptr; }
  virtual qvReportView* GetReportView() { return nullptr; }
  // The pointer shows that for as long as it lasts, and then what it showed before.
  virtual void SetBusy(bool /*busy*/) {}
  // May the engine draw anew by itself after each change?
  virtual bool GetAutoRefresh() { return false; }
  virtual void SetAutoRefresh(bool /*refresh*/) {}
  virtual int ScrollWindow(int /*x*/, int /*y*/) { return 0; }
  virtual void SetZoomFactor(int /*percent*/) {}
  virtual void RefreshLowerRulers() {}
  virtual void Refresh() {}
  virtual void AdjustScrollBars() {}

  // ---- Events. Answers of true, and of the given value, let the engine go on. ----
  virtual void Fire_Refresh() {}
  virtual void Fire_ClickHyperlink(const std::string& /*name*/, const std::string& /*link*/) {}
  virtual bool Fire_BeforeDelete() { return true; }
  virtual bool Fire_ContextSensitiveMenu() { return true; }
  virtual bool Fire_ContextSensitiveMenu2(qvPDFObject* /*object*/, int /*x*/, int /*y*/) {
    return true;
  }
  virtual int Fire_SavePage(int /*page*/) { return 1; }   // below 1: stop
  virtual int Fire_PrintPage(int /*page*/) { return 1; }  // 0: not this one; -1: no more
  virtual void Fire_SelectedObjectChange() {}
  virtual int Fire_LoadPage(int /*page*/) { return 1; }
  virtual bool Fire_MouseDown(qvPDFObject* /*object*/, int /*x*/, int /*y*/) { return true; }
  virtual void Fire_MouseUp(qvPDFObject* /*object*/, int /*x*/, int /*y*/) {}
  virtual void Fire_MouseMove(qvPDFObject* /*object*/, int /*x*/, int /*y*/) {}
  virtual bool Fire_MouseRightButtonDown(qvPDFObject* /*object*/, int /*x*/, int /*y*/) {
    return true;
  }
  virtual bool Fire_ActivateObject(qvPDFObject* /*object*/) { return true; }
  virtual void Fire_ObjectTextChange(qvPDFObject* /*object*/) {}
  // 0: the object goes again. Other answers than 1: it stays, and the view does no more with it.
  virtual int Fire_NewObject(qvPDFObject* /*object*/) { return 1; }
  // Gives the value in place of the expression, and false; or leaves it to the engine.
  virtual bool Fire_EvaluateExpression(qvPDFObject* /*object*/, std::string& /*expression*/) {
    return true;
  }
  virtual bool Fire_ProcessingProgress(qvPDFObject* /*object*/, std::int64_t /*steps*/,
                                       std::int64_t /*done*/) {
    return true;
  }
  virtual bool Fire_KeyDown(int /*key*/, std::int64_t /*details*/) { return true; }
  virtual bool Fire_KeyUp(int /*key*/, std::int64_t /*details*/) { return true; }
  // The button that the user chose.
  virtual int Fire_Alert(const std::string& /*message*/, int /*icon*/, int /*buttons*/,
                         const std::string& /*title*/, int preset) {
    return preset;
  }
  // How many there were.
  virtual int GetAlertCount() const { return 0; }
  struct Mail {
    bool ask_user = true;
    std::string to, cc, bcc, subject, message;
  };
  virtual int Fire_SendEmail(const Mail& /*mail*/, int preset) { return preset; }
  struct FileDialog {
    std::string folder, file_name, title;
    bool open = true;
  };
  virtual int Fire_ChooseFileDialog(const FileDialog& /*dialog*/, std::string& /*chosen*/,
                                    int preset) {
    return preset;
  }
  virtual void Fire_JSConsolePrintLn(const std::string& /*text*/) {}
  // The kind of action: a qvObjectEvent, or an event of page or document.
  virtual bool Fire_PDFAction(int /*kind*/, qvObject* /*object*/) { return true; }
  virtual void Fire_ObjectAttributeChanged(qvObject* /*object*/, const Attribute& /*attribute*/) {}

  // Why the next refresh comes.
  virtual void SetRefreshEventReason(Reason /*reason*/, bool /*add*/) {}
  virtual void NotifyStateChange(Reason /*reason*/, qvPDFObject* /*object*/, int /*value*/) {}
};
