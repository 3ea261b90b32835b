/*
 * Carries a new name of an object into the formulas, bookmark targets and links that call it by
 * the old one. The constructor keeps the old name before the change, and Follow compares it with
 * the name that the object has afterwards, so the two must enclose the change. Each kind of
 * reference goes through ChangeFirstStep, which replaces the name only where it begins the path.
 */
#include "report/document/names/followers.h"

#include "report/document/editing/undo_manager.h"
#include "report/document/files/document_file.h"
#include "report/document/names/object_paths.h"
#include "report/document/navigation/bookmark_targets.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/model/factory.h"
#include "report/pages/report_page.h"
#include "report/tables/table_grid.h"

// A path begins with the name, or with the page on which that lies.
static std::u16string ChangeFirstStep(std::u16string_view path, const std::u16string& before,
                                      const std::u16string& now) {
  // With "Box" renamed to "Frame", "Pages[2].Box.Left" loses "Pages[2]." first; "Box" matches, and
  // the parts join to "Pages[2].Frame.Left". "Boxes.Left" stays, as the whole step is compared.
  std::u16string_view rest = path;
  qvTakePathIndex(rest, u"Pages");
  if (rest.substr(0, rest.find(u'.')) != before) return std::u16string(path);
  const std::u16string_view page = path.substr(0, path.size() - rest.size());
  return std::u16string(page).append(now).append(rest.substr(before.size()));
}

qvFollowers::qvFollowers(qvObject& object, const Attribute& row) : object_(object) {
  // For other attributes the name stays empty, and Follow does nothing.
  if (row.Id == AttributeId::Name) name_ = object.GetName();
}

void qvFollowers::Follow() const {
  if (!name_.IsEmpty() && object_.GetDocument()) FollowName();
}

void qvFollowers::FollowName() const {
  qvReportDoc& top = object_.GetDocument()->topDocument();
  const std::u16string old_name = name_.ToWide(), new_name = object_.GetName().ToWide();
  if (old_name == new_name || !top.File().calls_objects) return;
  // Every new object has a name that nobody knows yet, but a table's own formulas may use it.
  if (old_name.starts_with(qvTypeNamePrefix(object_.GetType())) &&
      object_.GetType() != qvObjectTypeTable)
    return;
  // The object already has its new name here, so a hit is another object with the old one.
  if (top.GetNames().FindByName(old_name)) return;  // they mean that one
  qvChangeNamesInFormulas(
      top, [&](std::u16string_view path) { return ChangeFirstStep(path, old_name, new_name); });
  if (const auto* const renamed = dynamic_cast<const qvPDFObject*>(&object_)) {
    qvRenameBookmarkTargets(top, *renamed, [&](const qvString& target) {
      return qvString::FromWide(ChangeFirstStep(target.ToWide(), old_name, new_name));
    });
  }
  const auto new_link = [&](const qvString& link) {
    const std::u16string text = link.ToWide();
    if (!text.starts_with(u'#')) return link;
    return qvString::FromWide(
        u'#' + ChangeFirstStep(std::u16string_view(text).substr(1), old_name, new_name));
  };
  // Lists only objects whose links would really change, so that undo can record them before the
  // first one is touched.
  const std::vector<qvPDFObject*> linked =
      qvFindLinked(top, [&](const qvString& link) { return !new_link(link).IsEqual(link); });
  if (qvUndoManager* const undo = linked.empty() ? nullptr : top.GetUndoManager())
    qvRecordLinks(linked, *undo);
  for (qvPDFObject* const object : linked)
    qvChangeLinks(*object, new_link);
}
