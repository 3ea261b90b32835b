#include "report/document/editing/many_objects.h"

#include "report/document/editing/room_below.h"
#include "report/document/editing/undo_manager.h"

HRESULT qvChangeTogether(qvReportDoc& document, const qvReportPage::Objects& objects,
                         qvReportDoc::Undoable undoable,
                         const std::function<HRESULT(qvPDFObject&)>& change) {
  HRESULT result = S_OK;
  {
    qvUndoManager* const undo = document.GetUndoManager();
    const bool is_recorded = undoable == qvReportDoc::Undoable::Yes;
    const qvUndoManager::RecordedChange as_a_whole(undo);
    const qvUndoManager::Step one_level(undo);
    const qvUndoManager::Pause unrecorded(is_recorded ? nullptr : undo);
    for (const qvRef<qvPDFObject>& object : objects) {
      const qvRoomBelow room(*object);
      if (const HRESULT own = change(*object); FAILED(own)) result = own;
      if (!is_recorded) room.MakeUnrecorded();
    }
  }
  document.RefreshContainerEx(qvReportDoc::Reason::qvRefreshObjectSetAttributeValue);
  return result;
}
