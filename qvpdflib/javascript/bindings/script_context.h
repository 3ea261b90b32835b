// All that the scripts of one file live in: the heap with the document object, and the runner. The
// document owns it, and so does each script that is running.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "javascript/bindings/script_allowance.h"
#include "javascript/engine/run.h"

class JSPdfDocument;

class JSScriptContext {
 public:
  explicit JSScriptContext(qvReportDoc& document);
  // The context of the running native.
  static JSScriptContext& Of(JSLocalRoots& roots);

  // The document has other content: to scripts that still run it is dead.
  void Close();
  qvReportDoc* GetDocument() const { return document_; }
  JSPdfDocument& GetScriptObject() const { return *script_object_; }
  JSScriptAllowance& GetAllowance() { return allowance_; }
  bool HasRunOutOfTime() const { return has_run_out_of_time_; }

  struct Script {
    std::string source;
    const char* event_name;
    std::function<std::string()> owner;  // for the console
    std::function<JSObject*(JSLocalRoots&)> make_event;
    std::function<void(JSObject&, JSLocalRoots&)> read_event = {};  // when it ran to its end
  };
  // False when it failed, or didn't run.
  bool Run(Script script);
  std::int64_t RunTimers();

  // ---- For natives ----
  // Lines beyond the memory of the call are dropped.
  void PrintLine(const std::string& text);
  // Throws a RangeError for pages that open each other.
  void GoToPage(std::size_t index, JSLocalRoots& roots);
  // The host gets its own setting back when the content goes.
  void SetDelay(bool delay);

 private:
  class Running;
  std::optional<JSScriptFailure> RunWithEvent(Script& script);
  void Report(const std::string& owner, const JSScriptFailure& failure);

  qvReportDoc* document_;
  JSScriptAllowance allowance_;
  JSHeap heap_;
  JSPdfDocument* script_object_;
  int depth_ = 0;  // of scripts that cause scripts
  int page_turns_ = 0;
  std::optional<bool> refresh_of_host_;
  bool has_run_out_of_time_ = false;
};

// The document of the running native. Throws DeadObject when it is gone, and ends the script when
// its time is over.
qvRef<qvReportDoc> JSNeedDocument(JSLocalRoots& roots);
// The document, before the host is asked something.
qvRef<qvReportDoc> JSNeedDocumentToAsk(JSLocalRoots& roots);
