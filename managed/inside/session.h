// All that stands behind one IqvDocument: the engine's document, its undo stacks and its road to
// the host. The IqvDocument owns it; each running call holds it too, so a handler may close the
// document that called it.
#pragma once

#include <list>
#include <map>
#include <memory>
#include <optional>
#include <type_traits>
#include <vector>

#include "javascript/bindings/js_aware_report_doc.h"
#include "managed/document.h"
#include "managed/inside/call.h"
#include "managed/inside/container.h"
#include "managed/inside/written_file.h"
#include "platform/system/files.h"
#include "report/document/editing/undo_manager.h"

class qvWindow;

namespace Varkel::Folvane::Inside {

class PanelCore;

class Session : public std::enable_shared_from_this<Session> {
 public:
  Session();
  ~Session();

  jsAwareReportDoc& Document() const { return *document_; }
  qvUndoManager& UndoManager() { return undo_; }
  qvControlContainerManaged& Container() { return container_; }
  // Null once the host has closed the document.
  IqvDocument* Owner() const { return owner_; }
  void SetOwner(IqvDocument* owner);

  // Every member of the API does its work through this. Afterwards the host hears the news, and
  // gets what was thrown, as one of the documented exceptions.
  template <class Work>
  auto Run(Work work) {
    if constexpr (std::is_void_v<decltype(work())>) {
      RunPlain(work);
    } else {
      std::optional<decltype(work())> result;
      RunPlain([&] { result.emplace(work()); });
      return *std::move(result);
    }
  }
  bool IsAtWork() const { return calls_ != 0; }
  // Throws while the engine waits for a handler: its pages must stay as they are until then.
  void NeedRest() const;

  void RefreshParent(qvRefreshEventReasons reason = qvRefreshEventReasons::qvRefreshReasonUnknown);
  // Sets an attribute of the document that says how it is shown or saved: that modifies nothing.
  void StoreSetting(const qvSettingKey& key, AttributeValue value);
  // False outside of 10 to 1000.
  bool SetZoomFactor(int percent);
  // Throws "Access denied" when the document doesn't permit that state.
  void CheckState(IqvReportState state) const;
  bool ActivateObject(qvPDFObject& object);

  bool DoCommandTool(IqvCommandTool command);

  // ---- Windows ----
  std::shared_ptr<PanelCore> panel;  // may be null
  IqvReportView* view = nullptr;
  // They live as long as the document, or else until the call ends in which they were dropped: the
  // engine may be at work in one when a handler disposes of it.
  void KeepWindow(std::shared_ptr<qvWindow> window) { windows_.push_back(std::move(window)); }
  void DropWindow(qvWindow& window);

  // Objects that would go without their handles, such as entries of lists that are made on request.
  using KeptObjects = std::list<qvRef<qvObject>>;
  KeptObjects kept_objects;

  // ---- Files ----
  // The document has new content: handles lose their objects, jobs end.
  void BeginAnew();
  IqvOpenError open_error = IqvOpenError::None;
  bool file_is_missing = false;
  // As the document's host knows them: when it was opened from them, or saved there.
  std::map<std::filesystem::path, qvFileState> known_files;
  std::string open_failure;  // of a damaged file, where the engine knows more
  qvPDFSaveResult save_result;
  // From which pages are still read: those of the document and of its template.
  std::vector<std::weak_ptr<IqvStream>> kept_streams;

  struct SaveJob {
    WrittenFile file;
    std::unique_ptr<qvSaveJob> job;
  };
  static constexpr int single_job = 0;  // that of StartSave, which has no handle
  std::map<int, SaveJob> save_jobs;
  int last_job = 0;

 private:
  void RunPlain(const std::function<void()>& work);
  void RunOutermost(const std::function<void()>& work);

  IqvDocument* owner_ = nullptr;
  int calls_ = 0;
  qvControlContainerManaged container_;
  qvUndoManager undo_;
  qvRef<jsAwareReportDoc> document_;
  std::vector<std::shared_ptr<qvWindow>> windows_;
  std::vector<std::shared_ptr<qvWindow>> dropped_windows_;
  // While the panel has its turn: what came of the command, if it had the engine carry that out.
  std::optional<bool>* command_result_ = nullptr;
};

}  // namespace Varkel::Folvane::Inside
