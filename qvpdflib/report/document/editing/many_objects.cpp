/*
 * Changes many objects through one callback and keeps the work in a single step of undo. The
 * change runs object by object, and a failure is remembered without stopping the rest. For fonts,
 * the page is searched beforehand for unlocked texts that show the same words almost on top of the
 * given ones. These copies are changed first, then the given objects, and at last each copy is put
 * back at the distance it had from its original. That order matters, since copies are recognized
 * by their place.
 */
#include "report/document/editing/many_objects.h"

#include <algorithm>
#include <map>
#include <set>

#include "report/document/editing/room_below.h"
#include "report/document/editing/undo_manager.h"

namespace {

struct CopyOfText {
  qvRef<qvPDFObject> object;
  qvRef<qvPDFObject> original;
  qvPointF offset;
};

qvPointF GetOffset(const qvPDFObject& from, const qvPDFObject& to) {
  const qvRectF a = from.GetBoundRect().Normalized(), b = to.GetBoundRect().Normalized();
  return {b.left - a.left, b.top - a.top};
}

// Only one of them may have the blank behind its words.
std::u16string GetWords(const qvPDFObject& text) {
  // Where there are nothing but blanks, find_last_not_of() answers npos, and npos + 1 is 0, so the
  // words become empty. "Total  " becomes "Total".
  std::u16string words = text.GetText()->ToWide();
  words.resize(words.find_last_not_of(u' ') + 1);
  return words;
}

// Texts are looked up by page and words first, so that places are compared only between texts that
// read alike. Several originals may have the same words, hence the multimap.
std::vector<CopyOfText> FindCopies(qvReportDoc& document, const qvReportPage::Objects& objects) {
  const std::set<const qvPDFObject*> given = [&] {
    std::set<const qvPDFObject*> all;
    for (const qvRef<qvPDFObject>& object : objects)
      all.insert(object.get());
    return all;
  }();
  std::map<std::int32_t, std::multimap<std::u16string, qvPDFObject*>> originals;  // by pages
  for (const qvRef<qvPDFObject>& object : objects) {
    if (object->GetType() == qvObjectTypeText && object->HasValidText() && !object->IsAnnotation())
      originals[object->GetPage()].emplace(GetWords(*object), object.get());
  }
  std::vector<CopyOfText> copies;
  for (const auto& [index, texts] : originals) {
    const qvReportPage* const page = document.PeekPage(static_cast<std::size_t>(index));
    for (const qvRef<qvPDFObject>& object : page ? page->PeekObjects() : qvReportPage::Objects()) {
      if (object->GetType() != qvObjectTypeText || given.contains(object.get()) ||
          object->IsLocked() || !object->HasValidText())
        continue;
      const auto [first, end] = texts.equal_range(GetWords(*object));
      const auto original = std::find_if(first, end, [&](const auto& text) {
        const qvPointF offset = GetOffset(*text.second, *object);
        // Both offsets have to be below a fifth of the original's height: for a box 240 high a
        // copy may be up to just under 48 away. A box without height finds no copy.
        const float near = text.second->GetBoundRect().Normalized().Height() / 5;
        return std::max(std::fabs(offset.x), std::fabs(offset.y)) < near;
      });
      if (original != end)
        copies.push_back(
            {object, qvRef<qvPDFObject>(original->second), GetOffset(*original->second, *object)});
    }
  }
  return copies;
}

}  // namespace

HRESULT qvChangeTogether(qvReportDoc& document, const qvReportPage::Objects& objects,
                         qvReportDoc::Undoable undoable, const qvObjectChange& change) {
  HRESULT result = S_OK;
  {
    qvUndoManager* const undo = document.GetUndoManager();
    const bool is_recorded = undoable == qvReportDoc::Undoable::Yes;
    const qvUndoManager::RecordedChange as_a_whole(undo);
    const qvUndoManager::Step one_level(undo);
    const qvUndoManager::Pause unrecorded(is_recorded ? nullptr : undo);
    for (const qvRef<qvPDFObject>& object : objects) {
      // It has to exist before the change, while the object still has its former size.
      const qvRoomBelow room(*object);
      if (const HRESULT own = change(*object); FAILED(own)) result = own;
      if (!is_recorded) room.MakeUnrecorded();
    }
  }
  document.RefreshContainerEx(qvReportDoc::Reason::qvRefreshObjectSetAttributeValue);
  return result;
}

HRESULT qvChangeFonts(qvReportDoc& document, const qvReportPage::Objects& objects,
                      qvReportDoc::Undoable undoable, const qvObjectChange& change) {
  qvUndoManager* const undo = document.GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  const qvUndoManager::Step one_level(undo);
  // Found before anything changes, because afterwards the boxes would no longer lie close to each
  // other.
  const std::vector<CopyOfText> copies = FindCopies(document, objects);
  // They come first, while what goes on with their line still stands where it stood: pushed away,
  // it would look like another column, and they would keep off it.
  for (const CopyOfText& copy : copies) {
    if (undo && undoable == qvReportDoc::Undoable::Yes) undo->RecordChange({copy.object.get()});
    const qvUndoManager::Pause nothing_gives_way(undo);
    change(*copy.object);
  }
  const HRESULT result = qvChangeTogether(document, objects, undoable, change);
  for (const auto& [object, original, offset] : copies) {
    if (!object->IsInDocument() || !original->IsInDocument()) continue;
    const qvUndoManager::Pause nothing_gives_way(undo);
    // The new font may have shifted the boxes. If the copy stood 15 to the right and now stands
    // 22, it moves by -7.
    const qvPointF now = GetOffset(*original, *object);
    object->Move(offset.x - now.x, offset.y - now.y);
  }
  return result;
}
