#include "view/commands/object_clipboard.h"

#include <algorithm>

#include "platform/rounding.h"
#include "platform/text.h"
#include "report/document/editing/object_parcel.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/document/names/joined_ids.h"
#include "report/fields/widgets/widget.h"
#include "report/model/records/record.h"
#include "report/objects/pictures/picture.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/text.h"
#include "view/commands/copied_text.h"
#include "view/commands/selection.h"
#include "view/window/report_view_wnd.h"

using Varkel::Folvane::IqvClipboardPicture;
using Varkel::Folvane::IqvClipboardText;

namespace {

constexpr const char* objects_format = "qvReportView Format v10 design info";

// ---- Copying ----

// Empty when they can't be read.
std::string PackObjects(qvReportDoc& document, const std::vector<qvPDFObject*>& objects) {
  const std::string parcel = qvPackObjects(objects);
  if (parcel.empty()) return {};
  qvRecordWriter head;
  head.Write(static_cast<std::int32_t>(document.GetDocumentId().size()));
  head.WriteBytes(document.GetDocumentId());
  return head.Bytes() + parcel;
}

// As they lie on their pages, so that the copies cover each other in the same way.
std::vector<qvPDFObject*> FindSelectedInOrder(qvReportDoc& document) {
  std::vector<qvPDFObject*> selected;
  for (const qvRef<qvReportPage>& page : document.GetKnownPages()) {
    for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
      if (object->GetSelected()) selected.push_back(object.get());
    }
  }
  return selected.empty() ? document.GetSelectedObjects() : selected;
}

qvCopiedObjects KeepCopies(qvReportDoc& document, const std::vector<qvPDFObject*>& objects,
                           std::string_view block) {
  qvCopiedObjects kept{std::hash<std::string_view>()(block), {}};
  for (qvPDFObject* const object : objects) {
    const qvRef<qvObject> copy = document.CreateObject(object->GetType(), object);
    if (!copy) return {};
    qvTellWords(*object, static_cast<qvPDFObject&>(*copy));
    copy->SetName({});
    kept.copies.push_back({copy, object->GetName()});
  }
  return kept;
}

// ---- Pasting ----

// Empty unless the block is theirs.
qvReportPage::Objects CopyKept(qvReportDoc& document, const qvCopiedObjects& kept,
                               std::string_view block) {
  if (std::hash<std::string_view>()(block) != kept.block_hash) return {};
  qvReportPage::Objects objects;
  for (const auto& [original, name] : kept.copies) {
    const qvRef<qvObject> copy = document.CreateObject(original->GetType(), original.get());
    if (!qvReportPage::CanHold(copy.get())) return {};
    copy->SetName(name);
    objects.emplace_back(static_cast<qvPDFObject*>(copy.get()))->MakeIndependent();
  }
  return objects;
}

qvReportPage::Objects UnpackObjects(qvReportDoc& document, std::string_view block) {
  qvRecordReader head(block, &document);
  std::int32_t id_length = 0;
  std::string_view id;
  if (!head.Read(id_length) || id_length < 0 || !head.ReadBytes(id_length, id)) return {};
  return qvUnpackObjects(block.substr(block.size() - head.BytesLeft()), *document.GetCurrentPage());
}

qvRef<qvPDFObject> MakePastedText(qvReportDoc& document, std::string_view utf8, qvPointF corner) {
  std::u16string characters;
  for (char16_t before = 0; const char16_t character : UTF8ToWide(utf8)) {
    if (character != u'\n' || before != u'\r') characters += character == u'\n' ? u'\r' : character;
    before = character;
  }
  const auto text = qvMakeRef<qvText>(&document);
  document.ApplyDefaultAttributes(*text);
  text->SetRichTextFromText(qvString::FromWide(characters));
  // Measured in a box that reaches to the page's edge.
  constexpr float least_width = 1440, slack = 40;
  const auto page_width = static_cast<float>(document.GetCurrentPage()->GetDisplayedSize().x);
  const float room = std::max(page_width - corner.x, least_width);
  text->SetBoundRect(qvRectF{corner.x, corner.y, corner.x + room, corner.y + least_width});
  const qvFormatText layout = text->FormatText();
  float width = 0;
  for (const qvFormatText::Line& line : layout.GetLines())
    width = std::max(width, line.width);
  const float edges = 2 * text->GetTextLayout().gap + slack;
  text->SetBoundRect(qvRectF{corner.x, corner.y, corner.x + std::min(width + edges, room),
                             corner.y + layout.GetTextHeight() + edges});
  return text;
}

qvRef<qvPDFObject> MakePastedPicture(qvReportViewWnd& view, std::string_view file,
                                     qvPointF corner) {
  const auto picture = qvMakeRef<qvPicture>(&view.GetDocument());
  const ByteView bytes(reinterpret_cast<const std::uint8_t*>(file.data()), file.size());
  if (FAILED(picture->LoadFromStream(bytes)) || !picture->GetImage()) return nullptr;
  const auto twips = [&](float pixels) {
    return static_cast<float>(view.ToTwips(qvRounded(pixels)));
  };
  const qvPointF size = picture->GetSeenSize();
  picture->SetBoundRect(qvRectF{0, 0, twips(size.x), twips(size.y)}.Offset(corner.x, corner.y));
  return picture;
}

qvPointF FindPlaceToPaste(const qvReportViewWnd& view, std::optional<qvPoint> point) {
  const std::size_t page = view.GetDocument().GetCurrentPageIndex();
  const qvRect shown = view.GetPageWindowRect(page).Intersected(view.GetClientRect());
  if (shown.IsEmpty()) return {};
  const qvPoint gap = view.GetGap();
  const qvPoint place =
      view.WindowToPage(page, point && shown.Contains(point->x, point->y)
                                  ? *point
                                  : qvPoint{shown.left + gap.x, shown.top + gap.y});
  return {static_cast<float>(place.x), static_cast<float>(place.y)};
}

qvReportPage::Objects ReadObjectsFromClipboard(qvReportViewWnd& view,
                                               std::optional<qvPoint> point) {
  // Asking the host may take long, and lets it do anything; so that comes first.
  const std::string block = view.ReadClipboard(objects_format);
  const std::string text = block.empty() ? view.ReadClipboard(IqvClipboardText) : "";
  const std::string file =
      block.empty() && text.empty() ? view.ReadClipboard(IqvClipboardPicture) : "";
  qvReportDoc& document = view.GetDocument();
  if (!document.GetCurrentPage()) return {};
  if (!block.empty()) {
    const qvReportPage::Objects copies = CopyKept(document, view.GetCopiedObjects(), block);
    return copies.empty() ? UnpackObjects(document, block) : copies;
  }
  const qvPointF corner = FindPlaceToPaste(view, point);
  const qvRef<qvPDFObject> object =
      text.empty() ? MakePastedPicture(view, file, corner) : MakePastedText(document, text, corner);
  if (!object) return {};
  object->SetModified(true);
  return {object};
}

bool AnnotatesOnly(qvReportDoc& document) {
  return document.GetReportState() == qvReportDoc::ReportState::qvReportStateAnnotate;
}

bool MayPaste(qvReportDoc& document) {
  return document.IsEditing() && document.GetPageCount() > 0 &&
         !qvIsPageLocked(document, document.GetCurrentPageIndex()) &&
         (AnnotatesOnly(document) ? qvMayAnnotate(document) : qvMayModify(document));
}

}  // namespace

bool qvCopyToClipboard(qvReportViewWnd& view) {
  qvReportDoc& document = view.GetDocument();
  const std::vector<qvPDFObject*> objects = FindSelectedInOrder(document);
  if (objects.empty() || !qvMayCopy(document)) return false;
  Varkel::Folvane::IqvClipboardData data;
  data[objects_format] = PackObjects(document, objects);
  if (data[objects_format].empty()) return false;
  if (std::string text = qvTextOfObjects(objects); !text.empty())
    data[IqvClipboardText] = std::move(text);
  view.GetCopiedObjects() = KeepCopies(document, objects, data[objects_format]);
  view.WriteClipboard(data);
  return true;
}

bool qvCutToClipboard(qvReportViewWnd& view) {
  qvReportDoc& document = view.GetDocument();
  if (!qvMayChangeSelection(document) || !qvCopyToClipboard(view)) return false;
  const std::vector<qvPDFObject*> selected = document.GetSelectedObjects();
  qvUndoManager* const undo = document.GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  if (undo) undo->DeleteObjectsAction(selected);
  for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(selected.rbegin(), selected.rend()))
    document.DeleteObject(*object);
  document.RefreshContainerEx(qvReportView::Reason::qvRefreshSelectedObjectsDeleted);
  return true;
}

bool qvCanPaste(qvReportViewWnd& view) {
  return MayPaste(view.GetDocument()) &&
         std::ranges::any_of(
             std::array{objects_format, IqvClipboardText, IqvClipboardPicture},
             [&](const char* format) { return !view.ReadClipboard(format).empty(); });
}

bool qvPasteFromClipboard(qvReportViewWnd& view, std::optional<qvPoint> point) {
  qvReportDoc& document = view.GetDocument();
  qvReportPage::Objects objects =
      MayPaste(document) ? ReadObjectsFromClipboard(view, point) : qvReportPage::Objects();
  if (AnnotatesOnly(document)) {
    std::erase_if(objects, [&](const qvRef<qvPDFObject>& object) {
      const bool is_widget = dynamic_cast<qvFieldWidget*>(object.get());
      return object->GetAnnotationFlags() == 0 || (is_widget && !qvMayModify(document));
    });
    for (const qvRef<qvPDFObject>& object : objects)
      object->SetAnnotation(true);
  }
  if (objects.empty()) return false;

  document.DisactivateAllObjects();
  document.SelectAllObjects(false);
  qvUndoManager* const undo = document.GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  qvUndoManager::Objects added;
  qvJoinedIds ids(document);
  for (const qvRef<qvPDFObject>& object : objects) {
    document.AddObject(object, document.GetCurrentPageIndex());
    object->SetSelected(object->IsInDocument());
    added.push_back(object.get());
    ids.Adopt(*object);
  }
  ids.Translate();
  if (undo) undo->RecordAddObjects(added);
  document.RefreshContainerEx(qvReportView::Reason::qvRefreshObjectPasted);
  return true;
}
