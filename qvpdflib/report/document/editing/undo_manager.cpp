/*
 * Keeps levels of undo and redo, each an item that can turn its part of the document from one
 * state into the other and back. Recording puts an item on the undo stack; Undo and Redo move it
 * to the opposite stack and replay it, so one item serves both directions. During a replay
 * recording is paused and calculation is suppressed, so that the work of the levels makes no new
 * ones. Steps and attempts remember the height of the undo stack and a count of removals, and give
 * up when that count has moved on. Content lost for good is struck from both stacks.
 */
#include "report/document/editing/undo_manager.h"

#include <algorithm>
#include <ranges>
#include <unordered_map>
#include <unordered_set>

#include "report/document/editing/edit_steps.h"
#include "report/document/navigation/content_move.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/navigation/page_bookmarks.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/fields/widgets/widget.h"
#include "report/model/factory.h"
#include "report/pages/report_page.h"

using Reason = qvReportDoc::Reason;
using Objects = qvUndoManager::Objects;
using Lost = qvUndoManager::Lost;

namespace {

qvReportPage* GetPageOf(const qvPDFObject& object) {
  if (!object.IsInDocument()) return nullptr;
  return object.GetDocument()->GetPage(static_cast<std::size_t>(object.GetPage()));
}

// From the present outwards: the level that took an object off its page comes before all others
// that know the object.
void ForgetInLevels(std::vector<std::shared_ptr<qvUndoManager::qvStackItem>>& levels, Lost& lost) {
  // A finished level is set to null and erased after the loop, since erasing here would disturb
  // the walk. The set of lost objects may grow on the way, and older levels then drop those
  // objects too.
  for (auto& level : levels | std::views::reverse) {
    if (level->Forget(lost)) level = nullptr;
  }
  std::erase(levels, nullptr);
}

// Totals that a step has changed are among its levels, and come back from there. Others stay.
class NoCalculation {
 public:
  // The former flag is kept, so that an outer suppression survives an inner one. The initializer
  // of the flag reads form_, which therefore has to be declared first.
  explicit NoCalculation(qvReportDoc* document)
      : form_(document ? &document->GetForm() : nullptr),
        was_suppressed_(form_ && std::exchange(form_->is_calculation_suppressed, true)) {}
  ~NoCalculation() {
    if (form_) form_->is_calculation_suppressed = was_suppressed_;
  }
  NoCalculation(const NoCalculation&) = delete;
  NoCalculation& operator=(const NoCalculation&) = delete;

 private:
  qvWeak<qvForm> form_;
  bool was_suppressed_;
};

// All that an object was at one time.
class Snapshot {
 public:
  explicit Snapshot(qvPDFObject& object)
      : name_(object.GetName()),
        range_(object.GetSourceRange()),
        has_link_set_(object.IsLinkSet()),
        is_modified_(object.IsModified()) {
    // Where a link is follows from that, and from where its words are then.
    if (const qvPageLinks* const links = LinksAround(object)) words_ = links->Remember(object);
    // The copy is left without a name, which is kept beside it and given back by Restore. Without
    // a copy the snapshot stays empty, and Restore then changes nothing.
    copy_ = object.GetDocument()->CreateObject(object.GetType(), &object);
    if (!copy_) return;
    copy_->SetName({});
    // Copies take the link that the file has there for their own.
    if (auto* const drawn = dynamic_cast<qvPDFObject*>(copy_.get()))
      drawn->SetHyperLink(object.GetHyperLink());
  }

  // Of a widget: not only how that one was, but all those of its field.
  bool TellsAllWidgets() const {
    const auto* const widget = dynamic_cast<const qvFieldWidget*>(copy_.get());
    return widget && widget->GetField().KnowsAllLooks();
  }

  // Asked of fields alone: their values, and what their records say beside the name.
  bool Tells(qvPDFObject& object) const {
    // Answers false for whatever isn't a field, so a level that holds any other object counts as a
    // change. The name and attributes that aren't saved are passed over, because a difference
    // there doesn't make the field another one.
    auto* const field = dynamic_cast<qvFieldEx*>(&object);
    auto* const copy = dynamic_cast<qvFieldEx*>(copy_.get());
    if (!field || !copy || !field->GetValue().IsEqual(copy->GetValue())) return false;
    return std::ranges::all_of(field->GetAttributeTable().Rows(), [&](const Attribute& row) {
      if (row.Id == AttributeId::Name || row.Is(AttributeIsNotSaved)) return true;
      AttributeValue now, then;
      field->GetAttribute(row.Id, now);
      copy->GetAttribute(row.Id, then);
      return now == then;
    });
  }

  // The object stays on the page where it is now: the number is read before CopyFrom can overwrite
  // it. The modified flag is set after the other setters, so that none of them has the last word
  // on it, and the words of a link are recalled at the end.
  void Restore(qvPDFObject& object) const {
    const std::int32_t page = object.GetPage();
    // A name that was made on demand since may have been handed to somebody.
    const qvString name = name_.IsEmpty() ? object.GetName() : name_;
    if (!copy_ || !object.CopyFrom(*copy_)) return;
    object.SetPage(page);
    object.SetName(name);
    object.SetSourceRange(range_);
    object.SetLinkSet(has_link_set_);
    object.SetModified(is_modified_);
    if (qvPageLinks* const links = words_ ? LinksAround(object) : nullptr) links->Recall(*words_);
  }

 private:
  static qvPageLinks* LinksAround(const qvPDFObject& object) {
    qvReportPage* const page = object.IsAnnotation() ? GetPageOf(object) : nullptr;
    return page ? page->GetLinks() : nullptr;
  }

  qvRef<qvObject> copy_;
  qvString name_;
  qvPDFObject::SourceRange range_;
  bool has_link_set_;
  bool is_modified_;
  std::shared_ptr<const qvPageLinks::Knowledge> words_;  // of a link of the file
};

// Holds one other state for each entry and trades it with the present one. If a field went from A
// to B, the entry holds A; an undo restores A and keeps B, and a redo does the reverse.
class Change : public qvUndoManager::qvStackItem {
 public:
  explicit Change(const Objects& objects) {
    const std::unordered_set<const qvPDFObject*> given(objects.begin(), objects.end());
    std::unordered_set<const qvPDFObject*> met;
    for (qvPDFObject* const object : objects) {
      Add(*object);
      // A value goes into all fields of its name, which need not have agreed before.
      const auto* const field = dynamic_cast<const qvFieldEx*>(object);
      // With f1 and f2 given and f3 sharing their name, f1 is added, f2 is left to its own turn in
      // the outer loop, and f3 is added here. When f2 comes, it is already met, so f3 isn't added
      // again.
      if (!field || !met.insert(field).second) continue;
      for (const qvRef<qvFieldEx>& namesake : field->GetNamesakes()) {
        if (met.insert(namesake.get()).second && !given.contains(namesake.get())) Add(*namesake);
      }
    }
  }

  // The snapshot asks the document to create the copy, so an object without one can't be noted and
  // is passed over.
  void Add(qvPDFObject& object) {
    if (object.GetDocument()) entries_.push_back({qvRef<qvPDFObject>(&object), Snapshot(object)});
  }

  // All are noted before the first one changes: a field and its widgets show each other's state,
  // and links depend on their words.
  void Replay() override {
    std::vector<std::pair<Entry*, Snapshot>> present;
    for (Entry& entry : entries_) {
      if (!entry.object->IsInDocument()) continue;
      const auto* const widget = dynamic_cast<const qvFieldWidget*>(entry.object.get());
      const bool tells_all = widget && entry.other.TellsAllWidgets();
      // Where the stored snapshot tells all widgets of the field, the one taken now has to do so
      // as well, or the next replay would bring back less. The object therefore has to live until
      // the snapshot below is made.
      const qvFieldEx::AllLooks looks(tells_all ? &widget->GetField() : nullptr);
      present.emplace_back(&entry, Snapshot(*entry.object));
    }
    for (auto& [entry, now] : present) {
      // Asked again because restoring an earlier entry may have taken this object out of the
      // document. The exchange stores the present state for the way back and hands the former one
      // to Restore.
      if (entry->object->IsInDocument())
        Restore(*entry->object, std::exchange(entry->other, std::move(now)));
    }
  }

  bool Forget(Lost& lost) override {
    std::erase_if(entries_,
                  [&](const Entry& entry) { return lost.objects.contains(entry.object.get()); });
    return entries_.empty();
  }

  bool ChangedNothing(Noted& noted) const override {
    // The first note of an object decides, and later ones are passed over. A value that went from
    // 1 to 2 and back to 1 has left notes of 1 and 2; the older one agrees with the present, so
    // nothing has changed, although the newer one differs.
    return std::ranges::all_of(entries_, [&](const Entry& entry) {
      return !noted.insert(entry.object.get()).second || entry.other.Tells(*entry.object);
    });
  }

 private:
  struct Entry {
    qvRef<qvPDFObject> object;
    Snapshot other;
  };

  static void Restore(qvPDFObject& object, const Snapshot& other) {
    qvReportDoc& document = *object.GetDocument();
    // The area is invalidated before and after, since the object may come back with another place
    // or size and both have to be drawn anew.
    document.InvalidateArea(object.GetBoundRect(), object.GetPage());
    other.Restore(object);
    document.ObjectChanged(object);
    document.InvalidateArea(object.GetBoundRect(), object.GetPage());
  }

  std::vector<Entry> entries_;
};

// An entry with all that scripts made of it.
class JoinedLevels : public qvUndoManager::qvStackItem {
 public:
  explicit JoinedLevels(std::vector<std::shared_ptr<qvStackItem>> levels)
      : levels_(std::move(levels)) {}

  void Replay() override {
    // Levels a, b, c are undone as c, b, a, and the next replay turns the list round again for the
    // redo. Either way its end is what was done last, which is where ForgetInLevels begins.
    std::ranges::reverse(levels_);
    for (const std::shared_ptr<qvStackItem>& level : levels_)
      level->Replay();
  }

  bool Forget(Lost& lost) override {
    ForgetInLevels(levels_, lost);
    return levels_.empty();
  }

  bool ChangedNothing(Noted& noted) const override {
    return std::ranges::all_of(levels_,
                               [&](const auto& level) { return level->ChangedNothing(noted); });
  }

 private:
  std::vector<std::shared_ptr<qvStackItem>> levels_;  // as they were last done
};

// A move, or with a handle a change of size.
class Drag : public qvUndoManager::qvStackItem {
 public:
  Drag(const Objects& objects, int handle, qvPoint by)
      : objects_(objects.begin(), objects.end()), handle_(handle), by_(by) {}

  void Replay() override {
    // A drag is recorded after it happened, so the sign turns before use: one by (5, -3) is undone
    // by (-5, 3) and redone by (5, -3). It turns even when objects are skipped below, which keeps
    // the direction in step with the stacks.
    by_ = {-by_.x, -by_.y};
    qvSettleLinks(objects_);
    for (const qvRef<qvPDFObject>& object : objects_) {
      if (!object->IsInDocument()) continue;
      if (handle_ == qvPDFObject::Inside) {
        object->Move(static_cast<float>(by_.x), static_cast<float>(by_.y));
      } else {
        object->ResizeByHandle(handle_, by_);
      }
    }
  }

  bool Forget(Lost& lost) override {
    std::erase_if(objects_,
                  [&](const auto& object) { return lost.objects.contains(object.get()); });
    return objects_.empty();
  }

 private:
  std::vector<qvRef<qvPDFObject>> objects_;
  int handle_;
  qvPoint by_;
};

// Holds places in the page order, not the pages themselves. One page moved from 2 to 5 is undone
// by moving one from 5 to 2, which is right only while all newer levels have been undone before.
class PageMove : public qvUndoManager::qvStackItem {
 public:
  PageMove(qvReportDoc* document, std::size_t from, std::size_t count, std::size_t to)
      : document_(document), from_(from), count_(count), to_(to) {}

  void Replay() override {
    std::swap(from_, to_);
    if (document_) document_->MovePages(from_, count_, to_);
  }

  bool Forget(Lost&) override { return false; }

 private:
  qvWeak<qvReportDoc> document_;
  std::size_t from_;
  std::size_t count_;
  std::size_t to_;
};

// Fields, links and notes move with the content, and come back as they were.
class ContentsMove : public qvUndoManager::qvStackItem {
 public:
  ContentsMove(qvReportPage& page, const Objects& annotations, const qvMatrix& matrix)
      : page_(&page), annotations_(annotations), matrix_(matrix) {}

  void Replay() override {
    // The matrix turns round even if the page is out of the document, so that it keeps pace with
    // the stacks. One that has no inverse gives way to the identity.
    matrix_ = matrix_.Inverse().value_or(qvMatrix());
    if (!page_->IsInDocument()) return;
    qvContentMove move(*page_->GetDocument());
    move.Move(*page_, matrix_);
    annotations_.Replay();
  }

  bool Forget(Lost& lost) override { return page_ == lost.page; }

 private:
  qvRef<qvReportPage> page_;
  Change annotations_;
  qvMatrix matrix_;
};

// Objects that were added or deleted.
class Presence : public qvUndoManager::qvStackItem {
 public:
  Presence(const Objects& objects, bool are_there) : are_there_(are_there) {
    for (qvPDFObject* const object : objects)
      entries_.push_back({.object = qvRef<qvPDFObject>(object)});
    // Deletions are recorded while the objects still lie on their pages, so their places can be
    // noted now. Those of added objects are noted when an undo is about to take them away.
    if (!are_there) NotePlaces();
  }

  void Replay() override {
    are_there_ = !are_there_;
    if (!are_there_) NotePlaces();
    // From the top down: the one above is in its place before it is looked for.
    for (const auto& [object, page, above] : entries_) {
      // Entries that already are as this turn wants them are left alone: what is in the document
      // isn't put back a second time.
      qvReportDoc* const document = object->GetDocument();
      if (!document || !page || !page->IsInDocument()) continue;
      if (!are_there_) {
        document->DeleteObject(*object);
      } else if (!object->IsInDocument()) {
        qvEditSteps(*document).PutBackObject(object, *page, above.get());
      }
    }
  }

  bool Forget(Lost& lost) override {
    std::erase_if(entries_, [&](const Entry& entry) {
      // Objects that are off a lost page are no longer among its content, so only this level knows
      // that they can't come back. They join the set here, and the older levels visited afterwards
      // let go of them too.
      if (!are_there_ && entry.page && entry.page == lost.page)
        lost.objects.insert(entry.object.get());
      return lost.objects.contains(entry.object.get());
    });
    return entries_.empty();
  }

 private:
  struct Entry {
    qvRef<qvPDFObject> object;
    qvRef<qvReportPage> page = {};
    qvWeak<qvPDFObject> above = {};
  };

  // Leaves the entries of each page in the order from the top down.
  void NotePlaces() {
    // Most levels have one, whose place is found without going through the page.
    if (qvReportPage* const page =
            entries_.size() == 1 ? GetPageOf(*entries_[0].object) : nullptr) {
      entries_[0].page = qvRef<qvReportPage>(page);
      entries_[0].above = page->FindObjectAbove(*entries_[0].object);
      return;
    }
    // The entries are built anew from the pages, so objects that lie on none drop out. If b and c
    // are deleted from a, b, c, the walk from the top notes c with nothing above it, then b with c
    // above it. On the way back c goes in first, and b finds its neighbour. The walk of a page
    // ends once all wanted objects are met.
    std::unordered_map<qvReportPage*, std::unordered_set<const qvPDFObject*>> wanted;
    const std::vector<Entry> before = std::exchange(entries_, {});
    for (const Entry& entry : before) {
      if (qvReportPage* const page = GetPageOf(*entry.object))
        wanted[page].insert(entry.object.get());
    }
    for (auto& [page, left] : wanted) {
      const qvReportPage::Objects& objects = page->PeekObjects();
      qvPDFObject* above = nullptr;
      for (auto object = objects.rbegin(); object != objects.rend() && !left.empty(); ++object) {
        if (left.erase(object->get()))
          entries_.push_back({*object, qvRef<qvReportPage>(page), qvWeak<qvPDFObject>(above)});
        above = object->get();
      }
    }
  }

  std::vector<Entry> entries_;
  bool are_there_;
};

class Order : public qvUndoManager::qvStackItem {
 public:
  explicit Order(qvReportPage& page) : page_(&page), other_(page.GetObjects()) {}

  void Replay() override {
    if (!page_->IsInDocument()) return;
    // If the noted order is a, b, c and the page now has c, a, n, b, the places are 0, 1 and 2,
    // and the newcomer n gets 3, which gives a, b, c, n. A stable sort keeps several newcomers in
    // their present order. The order from before the sort is kept for the next replay.
    std::unordered_map<const qvPDFObject*, std::size_t> places;
    for (const qvRef<qvPDFObject>& object : other_)
      places.emplace(object.get(), places.size());
    other_ = page_->GetObjects();
    qvReportPage::Objects objects = other_;
    // Those that came since stay on top.
    std::ranges::stable_sort(objects, {}, [&](const qvRef<qvPDFObject>& object) {
      const auto found = places.find(object.get());
      return found == places.end() ? places.size() : found->second;
    });
    qvEditSteps(*page_->GetDocument()).SetOrder(*page_, std::move(objects));
  }

  bool Forget(Lost& lost) override { return page_ == lost.page; }

 private:
  qvRef<qvReportPage> page_;
  qvReportPage::Objects other_;
};

// The format in use is read before the change and takes the place of the one being brought back.
// The page is held through its PDF page, from which the report page is asked for anew each time.
class PageFormat : public qvUndoManager::qvStackItem {
 public:
  explicit PageFormat(qvReportPage& page) : page_(page.Pdf()), other_(page_->GetPageFormat()) {}

  void Replay() override {
    qvReportPage& page = page_->Report();
    if (!page.IsInDocument()) return;
    qvEditSteps(*page.GetDocument())
        .ChangePageFormat(page, std::exchange(other_, page_->GetPageFormat()));
  }

  bool Forget(Lost& lost) override { return &page_->Report() == lost.page; }

 private:
  qvRef<qvReportPdfPage> page_;
  qvPageFormat other_;
};

// A page that was added or deleted.
class PagePresence : public qvUndoManager::qvStackItem {
 public:
  // The list is asked for the index: the page itself would have all others numbered.
  PagePresence(qvReportPage& page, bool is_there, qvPageBookmarks bookmarks)
      : page_(page.Pdf()),
        index_(page.GetDocument()->Pdf().GetPageIndex(page.Pdf())),
        is_there_(is_there),
        bookmarks_(std::move(bookmarks)) {}

  void Replay() override {
    qvReportPage& page = page_->Report();
    qvReportDoc* const document = page.GetDocument();
    // If the page has come or gone without this level, nothing is done and the flag stays, so that
    // the level still tells the state it expects. The only page of a document isn't taken out
    // either.
    if (!document || page.IsInDocument() != is_there_) return;
    if (is_there_ && document->GetPageCount() == 1) return;
    is_there_ = !is_there_;
    is_there_ ? PutBack(*document, page) : TakeOut(*document);
  }

  bool Forget(Lost&) override { return false; }

 private:
  void PutBack(qvReportDoc& document, qvReportPage& page) {
    // The page goes in first, because bookmarks and the current page refer to it. The current page
    // is set without telling anybody; word goes out once, at the end, when all of it fits
    // together.
    qvEditSteps(document).InsertPage(index_, page);
    bookmarks_.PutBack();
    document.SetCurrentPage(static_cast<std::size_t>(page.GetPage()), qvReportDoc::Tell::Nobody);
    qvEditSteps(document).PagesChanged(Reason::qvRefreshPageAdded);
  }

  void TakeOut(qvReportDoc& document) {
    // The index is read again, since pages around this one may have changed since the level was
    // made. The bookmarks are taken out while the page is still in the document, and only then
    // does the page go.
    index_ = document.Pdf().GetPageIndex(page_.get());
    bookmarks_.TakeOut(document, *page_);
    qvEditSteps(document).RemovePage(index_);
    qvEditSteps(document).PagesChanged(Reason::qvRefreshPageDeleted);
  }

  qvRef<qvReportPdfPage> page_;
  std::size_t index_;
  bool is_there_;
  qvPageBookmarks bookmarks_;
};

}  // namespace

// ---- The stacks ----

bool qvUndoManager::IsEnabled() const {
  // Without a document the manager counts as enabled. With one, only a setting of 0 turns it off.
  qvReportDoc* const document = container_.GetReportDoc();
  return !document || document->GetSetting(u"UndoRedoEnabled").ToInteger() != 0;
}

void qvUndoManager::Clear() {
  undo_.clear();
  redo_.clear();
  // Steps and attempts that are still alive see from the new age that their remembered height no
  // longer means anything, and leave the stacks alone.
  ++age_;
  if (qvAsItsFileSays* const file = AsItsFileSays()) file->LevelsForgotten(0);
}

void qvUndoManager::ForgetPage(qvReportPage& page) {
  Lost lost{&page};
  for (const qvRef<qvPDFObject>& object : page.PeekObjects()) {
    lost.objects.insert(object.get());
    const auto* const widget = dynamic_cast<const qvFieldWidget*>(object.get());
    // A widget's field that isn't in the document itself isn't met among the objects of the page,
    // so it is added by way of its widget.
    if (widget && !widget->GetField().IsInDocument()) lost.objects.insert(&widget->GetField());
  }
  Forget(std::move(lost));
}

void qvUndoManager::Forget(Lost lost) {
  // Both stacks share one set: what the undo levels add to it is also dropped from the redo
  // levels.
  ForgetInLevels(undo_, lost);
  ForgetInLevels(redo_, lost);
  ++age_;
  if (qvAsItsFileSays* const file = AsItsFileSays()) file->LevelsForgotten(undo_.size());
}

qvUndoManager::Step::Step(qvUndoManager* manager)
    : manager_(manager),
      first_(manager ? manager->undo_.size() : 0),
      age_(manager ? manager->age_ : 0) {}

qvUndoManager::Step::~Step() {
  // With 3 levels at the start and 6 now, the last three become one and 4 remain. A single new
  // level needs no wrapping. After a change of age the levels above first_ may not be those of
  // this step, so they aren't joined.
  if (!manager_ || manager_->age_ != age_ || manager_->undo_.size() < first_ + 2) return;
  Stack& stack = manager_->undo_;
  Stack levels(stack.begin() + static_cast<std::ptrdiff_t>(first_), stack.end());
  stack.resize(first_);
  stack.push_back(std::make_shared<JoinedLevels>(std::move(levels)));
  if (qvAsItsFileSays* const file = manager_->AsItsFileSays()) file->LevelsJoined(stack.size());
}

void qvUndoManager::DropRedo() {
  // A new level makes the redo stack void, but the innermost attempt keeps it in case the level is
  // taken back. The stack is cleared explicitly, as a vector that was moved from isn't guaranteed
  // to be empty.
  if (attempt_) attempt_->redo_ = std::move(redo_);
  redo_.clear();
}

qvUndoManager::Attempt::Attempt(qvUndoManager* manager)
    : manager_(manager),
      outer_(manager ? std::exchange(manager->attempt_, this) : nullptr),
      first_(manager ? manager->undo_.size() : 0),
      age_(manager ? manager->age_ : 0) {}

qvUndoManager::Attempt::~Attempt() {
  if (!manager_) return;
  manager_->attempt_ = outer_;
  // An inner attempt may have caught the redo levels that were there when the outer one began.
  // They pass outwards, so that the outer one can still bring them back; what it already holds is
  // older and stays.
  if (outer_ && outer_->redo_.empty()) outer_->redo_ = std::move(redo_);
}

bool qvUndoManager::Attempt::HasLevels() const {
  return manager_ && manager_->IsRecording() && manager_->age_ == age_ &&
         manager_->undo_.size() > first_;
}

bool qvUndoManager::Attempt::TakeBack() {
  if (!HasLevels()) return false;
  // Ends because HasLevels has made sure that the manager is enabled and not paused; otherwise
  // Undo would leave the stack as it is. The levels undone here land on the redo stack, which is
  // then replaced by the one kept from before.
  while (manager_->undo_.size() > first_)
    manager_->Undo();
  // A step around it still ends as one level.
  manager_->age_ = age_;
  manager_->redo_ = std::move(redo_);
  return true;
}

void qvUndoManager::Attempt::ForgetIfNothingChanged() {
  if (!HasLevels()) return;
  qvStackItem::Noted noted;
  const auto changed_nothing = [&](const auto& level) { return level->ChangedNothing(noted); };
  // Asked from the oldest new level to the newest, since the first note of an object is the one
  // that counts.
  if (std::ranges::all_of(manager_->undo_ | std::views::drop(first_), changed_nothing)) TakeBack();
}

qvAsItsFileSays* qvUndoManager::AsItsFileSays() const {
  qvReportDoc* const document = container_.GetReportDoc();
  return document ? &document->AsItsFileSays() : nullptr;
}

bool qvUndoManager::Replay(Stack& from, Stack& to) {
  if (!IsEnabled()) return true;
  if (from.empty() || pauses_ > 0) return false;
  // The local pointer keeps the item alive if a host clears the stacks during the replay. The item
  // changes stacks before it is at work, so that a clear also reaches it in its new place.
  const std::shared_ptr<qvStackItem> item = from.back();
  from.pop_back();
  ++age_;
  to.push_back(item);
  // The host draws once, at the end.
  const bool refreshes = container_.GetAutoRefresh();
  container_.SetAutoRefresh(false);
  {
    // Replaying calls the same operations that otherwise record themselves. Without the pause an
    // undo would add levels and drop the redo stack. The block ends all these guards before the
    // file's state is told and the host is notified.
    const Pause while_replaying(this);
    const NoCalculation totals_stay(container_.GetReportDoc());
    RecordedChange replay(this);
    replay.LeaveFile();
    item->Replay();
  }
  container_.SetAutoRefresh(refreshes);
  if (qvAsItsFileSays* const file = AsItsFileSays()) file->Replayed(undo_.size());
  if (dynamic_cast<Presence*>(item.get())) container_.Fire_SelectedObjectChange();
  if (qvReportDoc* const document = container_.GetReportDoc())
    document->RefreshContainerEx(Reason::qvRefreshReasonUnknown);
  return true;
}

// ---- Recording ----

bool qvUndoManager::RecordChange(const Objects& objects) {
  // False means that the list was empty. While recording is paused or disabled the answer is true
  // though no level is made, so callers can't take it as a sign of a new level.
  return !objects.empty() && Record<Change>(objects);
}

bool qvUndoManager::DeleteObjectsAction(const Objects& objects) {
  return !objects.empty() && Record<Presence>(objects, false);
}

bool qvUndoManager::RecordAddObjects(const Objects& objects) {
  return !objects.empty() && Record<Presence>(objects, true);
}

bool qvUndoManager::RecordMove(const Objects& objects, qvPoint by) {
  return RecordResize(objects, qvPDFObject::Inside, by);
}

bool qvUndoManager::RecordResize(const Objects& objects, int handle, qvPoint by) {
  // A drag by nothing makes no level, so a click without movement doesn't cost the user an undo
  // and leaves the redo stack alone.
  return !objects.empty() && by != qvPoint() && Record<Drag>(objects, handle, by);
}

bool qvUndoManager::RecordOrder(qvReportPage& page) {
  return Record<Order>(page);
}

bool qvUndoManager::RecordTransformContents(qvReportPage& page, const Objects& annotations,
                                            const qvMatrix& matrix) {
  return Record<ContentsMove>(page, annotations, matrix);
}

bool qvUndoManager::RecordPageFormat(qvReportPage& page) {
  return page.IsInDocument() && Record<PageFormat>(page);
}

bool qvUndoManager::RecordDeletePage(qvReportPage& page, qvPageBookmarks bookmarks) {
  // The item asks the page's document for its index as it is made, so the page has to be in one.
  // For a deletion this means calling before the page goes.
  return page.IsInDocument() && Record<PagePresence>(page, false, std::move(bookmarks));
}

bool qvUndoManager::RecordAddPage(qvReportPage& page) {
  return page.IsInDocument() && Record<PagePresence>(page, true, qvPageBookmarks());
}

bool qvUndoManager::RecordMovePages(std::size_t first, std::size_t count, std::size_t destination) {
  return Record<PageMove>(container_.GetReportDoc(), first, count, destination);
}
