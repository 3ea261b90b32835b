/*
 * Keeps the tree of bookmarks, reading the items below one only when asked and making links anew
 * only where something changed. GetChildren follows First and Next into a list; the editing
 * methods change that list and mark the item and all above it. WriteSpecialKey asks GetLink, which
 * gives the link as it was read, or works it out from the lists once the item or its parent is
 * marked. Additions and removals of single items read the children first, as the mark can end
 * reading from the file.
 */
#include "pdf/document/navigation/bookmark.h"

#include "pdf/document/pages/page.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/stream_wrapper.h"
#include "platform/units.h"

std::span<const DictionaryEntries> qvPDFBookmark::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<String, &qvPDFBookmark::Title>(1, "Title", {.since = 10, .help = u"Title"}),
      Key<Object, &qvPDFBookmark::Dest>(
          2, "Dest", {.object_type = "Destination", .since = 10, .help = u"Where it leads"}),
      Key<Object, &qvPDFBookmark::A>(
          3, "A", {.object_type = "Action", .since = 11, .help = u"What it does"}),
      Key<Reals, &qvPDFBookmark::C>(4, "C", {.since = 14, .help = u"Colour"}),
      Key<Integer, &qvPDFBookmark::F>(5, "F", {.since = 14, .help = u"Italic, bold"}),
      SpecialKey(6, "Parent", {.since = 10, .help = u"The one above"}),
      SpecialKey(7, "Prev", {.since = 10, .help = u"The one before"}),
      SpecialKey(8, "Next", {.since = 10, .help = u"The one after"}),
      SpecialKey(9, "First", {.since = 10, .help = u"The first below"}),
      SpecialKey(10, "Last", {.since = 10, .help = u"The last below"}),
      SpecialKey(11, "Count", {.since = 10, .help = u"How many are shown below"}),
  };
  return keys;
}

// ---- Where it leads --------------------------------------------------------------------

qvPDFDestination* qvPDFBookmark::GetDestination(bool create) {
  // Dest goes before A. Of the actions, only a GoTo within this document gives a destination, so
  // with create any other one, such as a web address, is dropped.
  if (qvPDFDestination* const own = Dest.Get()) return own;
  if (auto* const action = dynamic_cast<qvPDFActionGoTo*>(A.Get())) {
    if (qvPDFDestination* const destination = action->GetDestination()) return destination;
  }
  if (!create) return nullptr;
  A.Clear();  // it would go before the destination
  Dest.Set(qvMakeRef<qvPDFDestination>());
  return Dest.Get();
}

qvPDFPage* qvPDFBookmark::GetDestinationPage() {
  qvPDFDestination* const destination = GetDestination();
  return destination ? destination->GetPage() : nullptr;
}

void qvPDFBookmark::SetDestination(qvPDFPage* page, std::int32_t x, std::int32_t y) {
  // 1440 twips come out as 72 points. The zoom of 0 leaves the viewer's own as it is.
  GetDestination(true)->Set(page, "XYZ", {x / qvTwipsPerPoint, y / qvTwipsPerPoint, 0.0});
}

// ---- The tree --------------------------------------------------------------------------

const std::vector<qvRef<qvPDFBookmark>>& qvPDFBookmark::GetChildren() {
  ReadChildren();
  TakeIn();
  return children_;
}

void qvPDFBookmark::TakeIn() const {
  if (put_in_front_.empty()) return;
  // Items added at index 0 wait in order of arrival: A, B and C go in as C, B, A, and the rest is
  // shifted once instead of three times. All places have moved then, so placed_ falls to 0.
  children_.insert(children_.begin(), std::make_move_iterator(put_in_front_.rbegin()),
                   std::make_move_iterator(put_in_front_.rend()));
  put_in_front_.clear();
  placed_ = 0;
}

void qvPDFBookmark::ReadChildren() {
  qvPDFSource* const source = GetSource();
  if (!source || has_children_.IsThere(*this)) return;
  if (level_ == source->GetOwner().GetLimits().Get().nesting) return;
  // The item counts as placed itself, so a Next that leads back to it ends the loop.
  is_placed_ = true;
  const qvLostReads lost(source);
  // Goes on where a lost read stopped: with 5 and 6 read and 7 lost, unread_ is 7 and the two
  // children stay.
  std::uint32_t number = unread_ != 0 ? unread_ : links_["First"].GetNumber();
  while (number != 0) {
    qvRef<qvPDFBookmark> child = source->Load<qvPDFBookmark>(number, "Bookmark");
    // One that has its place already closes a ring.
    if (!child || child->is_placed_) break;
    number = child->links_["Next"].GetNumber();
    Adopt(*child);
    children_.push_back(std::move(child));
  }
  has_children_.SetThere(bool(lost));
  unread_ = lost ? number : 0;
}

void qvPDFBookmark::Adopt(qvPDFBookmark& child) {
  child.parent_ = this;
  child.level_ = level_ + 1;
  child.is_placed_ = true;
}

// Only a save asks for it: telling all that stand behind each new one would take longer with each.
std::size_t qvPDFBookmark::FindPlace() const {
  const qvPDFBookmark& parent = *parent_.get();
  parent.TakeIn();
  // The first placed_ children have a valid place_; only those behind them are numbered. With
  // placed_ at 2 of 5, the loop sets 2, 3 and 4.
  for (; parent.placed_ < parent.children_.size(); ++parent.placed_)
    parent.children_[parent.placed_]->place_ = parent.placed_;
  return place_;
}

// From here on, the links between the items are made anew; those above count the items below.
void qvPDFBookmark::MarkChanged() {
  if (unread_ == 0) has_children_.SetThere();
  for (qvPDFBookmark* item = this; item; item = item->parent_.get())
    item->is_changed_ = true;
}

void qvPDFBookmark::AddChild(qvRef<qvPDFBookmark> child, std::size_t index) {
  ReadChildren();
  MarkChanged();
  Adopt(*child);
  if (index == 0) return put_in_front_.push_back(std::move(child));
  // An index past the end appends.
  index = std::min(index, GetChildren().size());
  children_.insert(children_.begin() + static_cast<std::ptrdiff_t>(index), std::move(child));
  placed_ = std::min(placed_, index);
}

void qvPDFBookmark::RemoveChild(std::size_t index) {
  // The index must be in range, as nothing checks it. GetChildren also takes in the waiting items,
  // so the index counts them.
  GetChildren()[index]->parent_.reset();
  MarkChanged();
  children_.erase(children_.begin() + static_cast<std::ptrdiff_t>(index));
  placed_ = std::min(placed_, index);
}

void qvPDFBookmark::RemoveChildren() {
  // Children still in the file aren't read just to be removed.
  TakeIn();
  for (const qvRef<qvPDFBookmark>& child : children_)
    child->parent_.reset();
  children_.clear();
  placed_ = 0;
  MarkChanged();
}

void qvPDFBookmark::SetOpen(bool is_open) {
  GetChildren();
  is_open_ = is_open;
  MarkChanged();
}

// ---- Links between the items -----------------------------------------------------------

bool qvPDFBookmark::SetContent(qvPDFContent content) {
  if (!qvPDFCoreObject::SetContent(std::move(content))) return false;
  // Count is among the special keys, so it is there only after the base has read the content.
  is_open_ = links_["Count"].ToInteger64() > 0;
  return true;
}

void qvPDFBookmark::Clear() {
  qvPDFCoreObject::Clear();
  links_.RemoveAll();
  children_.clear();
  put_in_front_.clear();
  placed_ = 0;
  has_children_.Reset();
  unread_ = 0;
  is_changed_ = false;
}

bool qvPDFBookmark::ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) {
  links_.Set(key.name, std::move(value));
  return true;
}

// How many items below this one are shown when it is open.
std::int64_t qvPDFBookmark::CountShown() const {
  if (!is_changed_) return std::abs(links_["Count"].ToInteger64());
  TakeIn();
  std::int64_t count = 0;
  // Three children, one of them open with two of its own, give 5; a closed child counts as 1
  // whatever it holds.
  for (const qvRef<qvPDFBookmark>& child : children_)
    count += 1 + (child->is_open_ ? child->CountShown() : 0);
  return count;
}

qvVariant qvPDFBookmark::GetLink(std::string_view name) const {
  const auto link = [](const std::vector<qvRef<qvPDFBookmark>>& items, std::size_t index) {
    return index < items.size() ? qvVariant::Object(items[index]) : qvVariant();
  };
  if (name == "Parent" || name == "Prev" || name == "Next") {
    qvPDFBookmark* const parent = parent_.get();
    // Links to neighbours come from the parent's list, so the parent's mark decides, not the
    // item's own.
    if (!parent || !parent->is_changed_) return links_[name];
    if (name == "Parent") return qvVariant::Object(qvRef<qvPDFBookmark>(parent));
    const std::size_t place = FindPlace();
    // At place 0, place - 1 wraps round to the largest size_t, which lies past the end and gives
    // an empty value.
    return link(parent->children_, name == "Next" ? place + 1 : place - 1);
  }
  if (!is_changed_) return links_[name];
  TakeIn();
  if (children_.empty()) return {};
  if (name == "Count") {
    // A closed item that would show 5 writes -5. The root has no parent and counts as open.
    const bool is_open = is_open_ || !parent_;
    return qvVariant::Integer(is_open ? CountShown() : -CountShown());
  }
  return link(children_, name == "First" ? 0 : children_.size() - 1);
}

bool qvPDFBookmark::WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) {
  stream.WriteKey(key.name, GetLink(key.name), GetSource());
  return !stream.Failed();
}
