/*
 * Carries out the calls on a bookmark handle in the document's outline tree. A handle holds its
 * document and, unless it stands for the root, a weak reference to one bookmark. WithItemOrRoot
 * finds that bookmark in the tree anew for each call, so a handle on a removed one ends in an
 * exception. WithItem refuses the root as well, and ChangeItem puts a change in its order: check
 * the right, change, tell. Members that alter the tree keep that order themselves, since they have
 * tests of their own to make first.
 */
#include "managed/bookmark.h"

#include <algorithm>
#include <cmath>

#include "managed/exceptions.h"
#include "managed/inside/link.h"
#include "pdf/document/catalog.h"
#include "pdf/document/navigation/bookmark.h"

namespace Varkel::Folvane {

using namespace Inside;

namespace {

// Bits of the F entry that PDF gives an outline item; 3 is bold and italic together.
constexpr std::int32_t italic_flag = 1, bold_flag = 2;

// Null while the document has never had a bookmark.
qvPDFBookmark* FindRoot(qvReportDoc& document) {
  return document.Pdf().GetCatalog().Outlines.Get();
}

// Climbs from parent to parent. A bookmark counts as within itself, and a null item is within
// nothing.
bool IsWithin(const qvPDFBookmark* item, const qvPDFBookmark* branch) {
  while (item && item != branch)
    item = item->GetParent();
  return item != nullptr;
}

int CountChildren(qvPDFBookmark* item) {
  return item ? static_cast<int>(item->GetChildren().size()) : 0;
}

// With 3 children, 0 to 2 pass, and -1 and 3 throw. A null item counts no children, so every index
// throws, and callers may use the item afterwards without a test of their own.
std::size_t NeedChild(qvPDFBookmark* item, int index) {
  if (index < 0 || index >= CountChildren(item)) throw IqvException(IqvException::OutOfRange);
  return static_cast<std::size_t>(index);
}

// Needs an item that has a parent, so never the root. The caller must hold a reference if it wants
// to use the item afterwards.
void TakeOut(qvPDFBookmark& item) {
  qvPDFBookmark& parent = *item.GetParent();
  const auto& children = parent.GetChildren();
  const auto place = std::find(children.begin(), children.end(), &item);
  parent.RemoveChild(static_cast<std::size_t>(place - children.begin()));
}

// PDF counts making bookmarks as assembling a document, not as changing its contents.
void NeedBookmarkRight(Session& session) {
  NeedRight(session.Document(), qvRight::Assemble);
}

// Comes after the change, so that a call that throws earlier neither marks the document as
// modified nor sets off a refresh.
void TellChange(Session& session) {
  session.Document().SetModified(true);
  session.RefreshParent(qvRefreshEventReasons::qvRefreshBookmarkChange);
}

}  // namespace

struct IqvBookmark::Item {
  qvWeak<qvPDFBookmark> bookmark;

  // The root stands for itself.
  static IqvBookmark Handle(Session& session, qvPDFBookmark& bookmark) {
    IqvBookmark handle;
    handle.document_ = Link::Handle(session, &session.Document());
    // Having no parent is what marks the root. A new bookmark must therefore be in the tree before
    // it gets a handle, or the handle would stand for the root.
    if (bookmark.GetParent()) handle.item_ = std::make_shared<Item>(Item{&bookmark});
    return handle;
  }
  // Null when it was removed, or is another document's.
  qvPDFBookmark* Find(qvReportDoc& document) const {
    // A bookmark that was taken out may live on while something else holds it, so a pointer that
    // isn't null proves too little: its parents must lead up to this root.
    qvPDFBookmark* const root = FindRoot(document);
    return root && IsWithin(bookmark.get(), root) ? bookmark.get() : nullptr;
  }
};

// Runs work(item, session), with null for a root that isn't made yet.
template <class Work>
auto IqvBookmark::WithItemOrRoot(Work work) const {
  if (!document_.IsAlive()) throw IqvException(IqvException::InvalidObject);
  return WithDocument(document_, [&](qvReportDoc& document, Session& session) {
    // Holds the bookmark while the work runs. SetParent needs that between taking it out of one
    // place and adding it at another.
    const qvRef<qvPDFBookmark> item(item_ ? item_->Find(document) : FindRoot(document));
    // Null goes through only for a handle on the root, whose tree may not exist yet.
    if (item_ && !item) throw IqvException(IqvException::InvalidObject);
    return work(item.get(), session);
  });
}

template <class Work>
auto IqvBookmark::WithItem(Work work) const {
  if (!item_) throw IqvException(IqvException::InvalidObject);
  // The item can be dereferenced: with item_ set, WithItemOrRoot throws before it would pass null.
  return WithItemOrRoot(
      [&](qvPDFBookmark* item, Session& session) { return work(*item, session); });
}

template <class Change>
void IqvBookmark::ChangeItem(Change change) const {
  WithItem([&](qvPDFBookmark& item, Session& session) {
    NeedBookmarkRight(session);
    change(item, session.Document());
    TellChange(session);
  });
}

// ---- The title -------------------------------------------------------------------------

std::string IqvBookmark::Title() const {
  return WithItem([](qvPDFBookmark& item, Session&) { return item.Title.ToUTF8(); });
}

void IqvBookmark::SetTitle(std::string_view title) const {
  ChangeItem([&](qvPDFBookmark& item, qvReportDoc&) { item.Title = qvString::FromUTF8(title); });
}

int IqvBookmark::TitleColor() const {
  return WithItem([](qvPDFBookmark& item, Session&) {
    // Only three components make an RGB colour; any other number of them reads as black.
    if (item.C.GetCount() != 3) return 0;
    const auto part = [&](int index) {
      // Rounds, so that a byte stored as a fraction comes back as the same byte; 0.5 gives 127.5
      // and so 128. Values outside 0 to 1 are clamped first, or they would wrap in the byte.
      return static_cast<std::uint8_t>(std::lround(std::clamp(item.C[index], 0.0, 1.0) * 255));
    };
    return IqvColor(part(0), part(1), part(2));
  });
}

void IqvBookmark::SetTitleColor(int color) const {
  ChangeItem([&](qvPDFBookmark& item, qvReportDoc&) {
    item.C.RemoveAll();
    // The lowest byte is red. 0x0080FF gives 255, 128 and 0, stored as 1, about 0.502 and 0. Bits
    // above the 24th are dropped.
    for (const int shift : {0, 8, 16})
      item.C.Add((color >> shift & 255) / 255.0);
  });
}

bool IqvBookmark::TitleBold() const {
  return WithItem([](qvPDFBookmark& item, Session&) { return (item.F & bold_flag) != 0; });
}

void IqvBookmark::SetTitleBold(bool bold) const {
  ChangeItem([&](qvPDFBookmark& item, qvReportDoc&) {
    // Touches its own bit only, so italics stay: F goes from 1 to 3, and back to 1.
    item.F = bold ? item.F | bold_flag : item.F & ~bold_flag;
  });
}

bool IqvBookmark::TitleItalic() const {
  return WithItem([](qvPDFBookmark& item, Session&) { return (item.F & italic_flag) != 0; });
}

void IqvBookmark::SetTitleItalic(bool italic) const {
  ChangeItem([&](qvPDFBookmark& item, qvReportDoc&) {
    item.F = italic ? item.F | italic_flag : item.F & ~italic_flag;
  });
}

// ---- Where it leads --------------------------------------------------------------------

std::string IqvBookmark::BookmarkObject() const {
  return WithItem([](qvPDFBookmark& item, Session& session) {
    return session.Document().GetBookmarkTarget(item).ToUTF8();
  });
}

void IqvBookmark::SetBookmarkObject(std::string_view name) const {
  ChangeItem([&](qvPDFBookmark& item, qvReportDoc& document) {
    document.SetBookmarkTarget(item, qvString::FromUTF8(name));
  });
}

bool IqvBookmark::ReachBookmark() const {
  return WithItem([](qvPDFBookmark& item, Session& session) {
    return SUCCEEDED(session.Document().ReachBookmark(item));
  });
}

// ---- The tree --------------------------------------------------------------------------

IqvBookmark IqvBookmark::Parent() const {
  return WithItem([](qvPDFBookmark& item, Session& session) {
    return Item::Handle(session, *item.GetParent());
  });
}

void IqvBookmark::SetParent(const IqvBookmark& parent) const {
  WithItem([&](qvPDFBookmark& item, Session& session) {
    // Can't be null once the documents prove to be the same: this item was found below the root,
    // so the root exists.
    qvPDFBookmark* const above =
        parent.WithItemOrRoot([](qvPDFBookmark* found, Session&) { return found; });
    // IsWithin also refuses the item itself. Put below its own branch, the bookmark would be cut
    // off from the root with all that it holds.
    if (parent.document_ != document_ || IsWithin(above, &item))
      throw ArgumentException("IqvBookmark.Parent: value is invalid");
    // Under the same parent there is nothing to do, so no right is asked and the document isn't
    // marked as modified.
    if (above == item.GetParent()) return;
    NeedBookmarkRight(session);
    TakeOut(item);
    above->AddChild(qvRef<qvPDFBookmark>(&item));
    TellChange(session);
  });
}

int IqvBookmark::Count() const {
  return WithItemOrRoot([](qvPDFBookmark* item, Session&) { return CountChildren(item); });
}

IqvBookmark IqvBookmark::GetChild(int index) const {
  return WithItemOrRoot([&](qvPDFBookmark* item, Session& session) {
    const std::size_t place = NeedChild(item, index);
    return Item::Handle(session, *item->GetChildren()[place]);
  });
}

void IqvBookmark::RemoveChild(int index) const {
  WithItemOrRoot([&](qvPDFBookmark* item, Session& session) {
    // Tested before the right, so a wrong index throws "Value out of range" in a protected
    // document too.
    const std::size_t place = NeedChild(item, index);
    NeedBookmarkRight(session);
    item->RemoveChild(place);
    TellChange(session);
  });
}

bool IqvBookmark::RemoveChildEx(const IqvBookmark& child) const {
  return WithItemOrRoot([&](qvPDFBookmark* item, Session& session) {
    if (!child.item_ || child.document_ != document_) return false;
    qvPDFBookmark* const removed = child.item_->Find(session.Document());
    // Only a direct child counts; a grandchild gives false. None of these refusals asks for the
    // right.
    if (!removed || removed->GetParent() != item) return false;
    NeedBookmarkRight(session);
    TakeOut(*removed);
    TellChange(session);
    return true;
  });
}

IqvBookmark IqvBookmark::InsertChild(int index, std::string_view title,
                                     std::string_view object) const {
  return WithItemOrRoot([&](qvPDFBookmark* item, Session& session) {
    qvReportDoc& document = session.Document();
    // Asked before anything is made, so that a refusal doesn't leave an outline root in a document
    // that had none.
    NeedBookmarkRight(session);
    const qvRef<qvPDFBookmark> child =
        document.MakeBookmark(qvString::FromUTF8(title), qvString::FromUTF8(object));
    // An index below 0 lies beyond the end, too.
    (item ? *item : document.Pdf().NeedOutlines()).AddChild(child, static_cast<std::size_t>(index));
    TellChange(session);
    // The child has its parent by now, which Handle needs to tell it from the root.
    return Item::Handle(session, *child);
  });
}

}  // namespace Varkel::Folvane
