/*
 * Translates the references of objects that arrive in a document, once their new names, page
 * numbers and layer ids are known. Expect notes the layers and fields of the other document before
 * it joins, Renamed collects names that had to change, and Adopt gathers the objects concerned.
 * Translate comes last, since a reference may point to an object that arrives later than the one
 * that holds it.
 */
#include "report/document/names/joined_ids.h"

#include "pdf/document/catalog.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/document/navigation/bookmark.h"
#include "platform/text.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/names/object_paths.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/layers/document_layers.h"
#include "report/objects/containers/group.h"
#include "report/tables/table.h"

// Takes the place of an enclosing instance, which the destructor puts back, so nested ones must
// end in reverse order.
qvJoinedIds::qvJoinedIds(qvReportDoc& document)
    : document_(document), outer_(document.GetNames().ExchangeJoinedIds(this)) {}

qvJoinedIds::~qvJoinedIds() {
  document_.GetNames().ExchangeJoinedIds(outer_);
}

void qvJoinedIds::Expect(qvReportDoc& other, std::size_t first_page) {
  first_page_ = first_page;
  for (const qvRef<qvObject>& layer : other.GetLayers().ListLayers()) {
    const qvString& id = static_cast<qvLayer&>(*layer).GetLayerID();
    layers_[id.ToWide()] = other.GetLayers().FindProperties(id);
  }
  const auto* const form = other.Pdf().GetCatalog().AcroForm.Get();
  if (!form) return;
  // Of several fields with the same name, emplace keeps the first.
  for (const auto& [name, field] : qvCollectFields(form->Fields))
    fields_.emplace(name, field);
}

void qvJoinedIds::Renamed(const qvString& before, const qvString& now) {
  objects_.emplace(before.ToWide(), now.ToWide());
}

// A path begins with a page, or with the name of an object: "table.Cells[1,2]".
std::u16string qvJoinedIds::NewName(std::u16string_view name) const {
  // The map leads from the old name to the field itself, so its full name is asked only now.
  if (const auto field = fields_.find(WideToUTF8(name)); field != fields_.end())
    return field->second->GetFullName().ToWide();
  std::u16string before;
  // With first_page_ 3, "Pages[2].Box" gives index 1, and 1 + 3 becomes "Pages[5]". If "Box" was
  // renamed to "Box1", the result is "Pages[5].Box1".
  if (const auto page = qvTakePathIndex(name, u"Pages")) {
    before = qvMakePathStep(u"Pages", *page + first_page_);
    if (name.empty()) return before;
    before += u'.';
  }
  const std::size_t end = std::min(name.find(u'.'), name.size());
  const auto object = objects_.find(name.substr(0, end));
  if (object == objects_.end()) return before.append(name);
  return before.append(object->second).append(name.substr(end));
}

// Empty when it has lost its meaning; the annotation that stands for it in the file has kept it.
qvString qvJoinedIds::NewLink(const qvString& link) const {
  const std::u16string text = link.ToWide();
  const bool is_marked = text.starts_with(u'#');
  const std::u16string_view name = std::u16string_view(text).substr(is_marked);
  // The title of a bookmark, of which the first one counts.
  if (qvPDFBookmark* const bookmark = document_.FindBookmark(qvString::FromWide(name))) {
    // A bookmark on a page before the joined ones belongs to the receiving document, so the title
    // no longer means what the link meant.
    const std::size_t page = document_.Pdf().GetPageIndex(bookmark->GetDestinationPage());
    return page < first_page_ ? qvString() : link;
  }
  // Without "#", only a path that begins with a page is translated; anything else, such as a web
  // address, stays. The test works on a copy because it shortens what it reads.
  std::u16string_view path = name;
  if (!is_marked && !qvTakePathIndex(path, u"Pages")) return link;
  return qvString::FromWide((is_marked ? u"#" : u"") + NewName(name));
}

void qvJoinedIds::Translate(qvPDFObject& object) const {
  if (const auto layer = layers_.find(object.GetLayer().ToWide()); layer != layers_.end())
    object.SetLayer(document_.GetLayerId(*layer->second));
  const auto new_link = [&](const qvString& link) { return NewLink(link); };
  qvChangeLinks(object, new_link);
  if (auto* const group = dynamic_cast<qvGroup*>(&object)) {
    for (const qvRef<qvPDFObject>& member : group->GetMembers())
      Translate(*member);
  }
  if (auto* const table = dynamic_cast<qvTable*>(&object)) {
    table->GetGrid().ChangeNames([&](std::u16string_view name) { return NewName(name); });
    for (const qvRef<qvReportRow>& row : table->GetGrid().GetRows()) {
      for (const qvRef<qvReportCell>& cell : row->GetCells())
        qvChangeLinks(*cell, new_link);
    }
  }
}

void qvJoinedIds::Translate() {
  const qvUndoManager::Pause part_of_joining(document_.GetUndoManager());
  // The list is emptied first: a second translation would shift page numbers again.
  for (const qvRef<qvPDFObject>& object : std::exchange(adopted_, {}))
    Translate(*object);
}
