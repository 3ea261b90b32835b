// Two stacks of what was done to one document: Undo takes the newest back, Redo does it again. The
// host's container owns the manager; the document finds it there and records its own operations.
//
// A change is kept as a complete copy of the object and restored into the living one. Deleted
// objects and pages are held here and come back themselves, so what hosts hold of them stays good.
// What has left the document without a record is left alone.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <unordered_set>
#include <vector>

#include "platform/geometry.h"
#include "report/document/as_its_file_says.h"

class IqvControlContainer;
class qvPageBookmarks;
class qvPDFObject;
class qvReportPage;

class qvUndoManager {
 public:
  using Objects = std::vector<qvPDFObject*>;
  // What can't be brought back to a former state any more.
  struct Lost {
    const qvReportPage* page = nullptr;
    // The page's lost objects. What levels hold for that page joins them as it is met.
    std::unordered_set<const qvPDFObject*> objects = {};
  };
  // One level of undo or redo.
  class qvStackItem {
   public:
    virtual ~qvStackItem() = default;
    // Undo and redo take turns, and each brings about the other state.
    virtual void Replay() = 0;
    // Lets go of its part in that; true when nothing is left of the level.
    virtual bool Forget(Lost& lost) = 0;
    // All is as the level found it. What an older level has noted tells more of an object; the
    // objects that were noted join those.
    using Noted = std::unordered_set<const qvPDFObject*>;
    virtual bool ChangedNothing(Noted& /*noted*/) const { return false; }
  };

  explicit qvUndoManager(IqvControlContainer& container) : container_(container) {}

  // False when the stack is empty. While the manager is disabled they do nothing and answer true,
  // as recording does.
  bool Undo() { return Replay(undo_, redo_); }
  bool Redo() { return Replay(redo_, undo_); }
  std::size_t GetUndoLevels() const { return undo_.size(); }
  std::size_t GetRedoLevels() const { return redo_.size(); }
  void ClearRedo() { redo_.clear(); }
  void Clear();
  // Before the page loses its content for good. That it was added or moved can still be undone.
  void ForgetPage(qvReportPage& page);
  void Forget(Lost lost);
  bool IsEnabled() const;

  // ---- Recording; false when there is nothing to record ----
  // Before it happens.
  bool RecordChange(const Objects& objects);
  bool DeleteObjectsAction(const Objects& objects);
  bool RecordOrder(qvReportPage& page);
  bool RecordPageFormat(qvReportPage& page);
  bool RecordTransformContents(qvReportPage& page, const Objects& annotations,
                               const qvMatrix& matrix);
  bool RecordDeletePage(qvReportPage& page, qvPageBookmarks bookmarks);
  // Afterwards.
  bool RecordAddObject(qvPDFObject& object) { return RecordAddObjects({&object}); }
  bool RecordAddObjects(const Objects& objects);
  bool RecordMove(const Objects& objects, qvPoint by);
  bool RecordResize(const Objects& objects, int handle, qvPoint by);
  bool RecordAddPage(qvReportPage& page);
  bool RecordMovePages(std::size_t first, std::size_t count, std::size_t destination);

  // A level of another kind, which is made only when it is wanted.
  template <class Item, class... Arguments>
  bool Record(Arguments&&... arguments) {
    if (!IsRecording()) return true;
    const Pause while_copying(this);
    undo_.push_back(std::make_shared<Item>(std::forward<Arguments>(arguments)...));
    if (!redo_.empty()) DropRedo();
    if (qvAsItsFileSays* const file = AsItsFileSays()) file->LevelAdded(undo_.size());
    return true;
  }
  bool IsRecording() const { return pauses_ == 0 && IsEnabled(); }

  // While it lives, nothing is recorded. The manager may be null.
  class Pause {
   public:
    explicit Pause(qvUndoManager* manager) : manager_(manager) {
      if (manager_) ++manager_->pauses_;
    }
    ~Pause() {
      if (manager_) --manager_->pauses_;
    }
    Pause(const Pause&) = delete;
    Pause& operator=(const Pause&) = delete;

   private:
    qvUndoManager* manager_;
  };

  // All that is recorded while it lives becomes one level. The manager may be null.
  class Step {
   public:
    explicit Step(qvUndoManager* manager);
    ~Step();
    Step(const Step&) = delete;
    Step& operator=(const Step&) = delete;

    void KeepLevelsApart() { manager_ = nullptr; }

   private:
    qvUndoManager* manager_;
    std::size_t first_;
    std::size_t age_;
  };

  // Something that may turn out to be refused, or to change nothing. Begin it before a Step, and
  // ask it after that and the RecordedChange have ended. The manager may be null.
  class Attempt {
   public:
    explicit Attempt(qvUndoManager* manager);
    ~Attempt();
    Attempt(const Attempt&) = delete;
    Attempt& operator=(const Attempt&) = delete;

    // Something was recorded since, and can be taken back.
    bool HasLevels() const;
    // Brings back what was there when it began, also to be done again, and leaves no level. False
    // when nothing was recorded.
    bool TakeBack();
    // The same, but only where each field that was recorded is as it was.
    void ForgetIfNothingChanged();

   private:
    friend class qvUndoManager;

    qvUndoManager* manager_;
    Attempt* outer_;
    std::size_t first_;
    std::size_t age_;
    std::vector<std::shared_ptr<qvStackItem>> redo_;  // as it was, once a level was added
  };

  // While it lives, something is done that levels tell as a whole: an undo then brings the document
  // back to what its file says, and a signed file stays the same bytes. The manager may be null.
  class RecordedChange : public qvAsItsFileSays::Change {
   public:
    explicit RecordedChange(qvUndoManager* manager)
        : Change(manager ? manager->AsItsFileSays() : nullptr) {}
  };

  // While the host is asked, or a script runs.
  class HostTurn : public qvAsItsFileSays::HostTurn {
   public:
    explicit HostTurn(qvUndoManager& manager)
        : qvAsItsFileSays::HostTurn(manager.AsItsFileSays()) {}
  };

 private:
  qvAsItsFileSays* AsItsFileSays() const;

  // Hosts hear of a replay, and may clear the stacks while its item is still at work.
  using Stack = std::vector<std::shared_ptr<qvStackItem>>;
  bool Replay(Stack& from, Stack& to);
  void DropRedo();

  IqvControlContainer& container_;
  Stack undo_;
  Stack redo_;
  Attempt* attempt_ = nullptr;  // the innermost one that goes on
  int pauses_ = 0;
  std::size_t age_ = 0;  // counts how often levels have gone from the stacks
};
