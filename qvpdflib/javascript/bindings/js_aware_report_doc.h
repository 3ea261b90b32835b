// A document that runs its scripts. All that they need is made when the first of them runs, and
// goes with the content: one file's variables never reach the next.
#pragma once

#include <cstdint>
#include <memory>

#include "report/document/report_doc.h"

class JSPdfDocument;
class JSScriptContext;

class jsAwareReportDoc final : public qvReportDoc {
 public:
  using qvReportDoc::qvReportDoc;

  // A script that fails tells the console why.
  bool ExecuteScript(const qvString& source, qvObject* target, const char* event) override;
  bool ExecuteFieldScript(const qvString& source, qvFieldEvent& event) override;
  void OnFormObjectDestroyed(qvPDFObject& object) override;

  // Runs those that are due. Answers the milliseconds until the next one, or -1.
  std::int64_t RunTimers();

  // ---- The limits hold for all scripts of one call of the host ----
  void BeginHostCall();
  bool HaveScriptsRun() const;   // in this call
  bool HasRunOutOfTime() const;  // in any call since it was opened

  // While it lives, the engine waits for the host: the clock of the scripts stands still, and the
  // pages stay.
  class HostTurn {
   public:
    explicit HostTurn(jsAwareReportDoc& document);
    ~HostTurn();

   private:
    PageLock lock_;
    std::shared_ptr<JSScriptContext> waiting_;  // null unless a script is asking
  };

 private:
  ~jsAwareReportDoc() override;
  void OnContentForgotten() override;
  // Whoever runs a script holds it: the content may be cleared meanwhile.
  std::shared_ptr<JSScriptContext> EnsureScriptEnvironment();

  std::shared_ptr<JSScriptContext> scripts_;
};
