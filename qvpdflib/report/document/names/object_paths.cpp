// The paths by which hosts, bookmarks and scripts find objects.
#include "report/document/names/object_paths.h"

#include <algorithm>
#include <optional>

#include "platform/text.h"
#include "report/document/files/attachment.h"
#include "report/document/files/document_file.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/fields/widgets/widget.h"
#include "report/objects/default_attributes.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

namespace {

// Takes a step like "Document" off the path, with the point behind it.
bool TakeWord(std::u16string_view& path, std::u16string_view word) {
  // The word must end the path or be followed by a point, so "Documents" isn't taken for
  // "Document". On false the path is unchanged.
  if (!IsEqualIgnoringCase(path.substr(0, word.size()), word)) return false;
  if (path.size() > word.size() && path[word.size()] != u'.') return false;
  // A word at the end has no point behind it, hence the limit to the length of the path.
  path.remove_prefix(std::min(path.size(), word.size() + 1));
  return true;
}

}  // namespace

// Paths count from 1, the result from 0: "Pages[12].Box" gives 11 and leaves "Box". The path is
// changed only on success, so callers can try one list after another.
std::optional<std::size_t> qvTakePathIndex(std::u16string_view& path, std::u16string_view list) {
  if (!IsEqualIgnoringCase(path.substr(0, list.size()), list)) return {};
  std::u16string_view rest = path.substr(list.size());
  if (!rest.starts_with(u'[')) return {};
  rest.remove_prefix(1);
  constexpr std::size_t most_digits = 9;
  // Nine digits can't overflow the number. A tenth stays in front of the bracket, and the step is
  // refused.
  const std::size_t digits = std::min(rest.find_first_not_of(u"0123456789"), most_digits);
  std::size_t number = 0;
  for (const char16_t digit : rest.substr(0, digits))
    number = number * 10 + (digit - u'0');
  rest.remove_prefix(std::min(digits, rest.size()));
  if (!TakeWord(rest, u"]")) return {};
  path = rest;
  // "[0]" and "[]" wrap round to the largest value, which the comparisons with the number of rows,
  // objects and attachments then reject.
  return number - 1;
}

// The reverse of qvTakePathIndex: index 4 of "Pages" gives "Pages[5]".
std::u16string qvMakePathStep(std::u16string_view list, std::size_t index) {
  const std::string number = std::to_string(index + 1);
  return std::u16string(list).append(u"[").append(number.begin(), number.end()).append(u"]");
}

// Splits "Cells[2, 3]" into "Cells[2]" and "[3]", so that qvTakePathIndex can read both halves,
// the second with an empty list name. The result is row 1, column 2. Anything behind the closing
// bracket makes it fail.
std::optional<qvCellPosition> qvReadCellStep(std::u16string_view step) {
  const std::size_t comma = step.find(u',');
  if (comma == step.npos) return {};
  const std::u16string first = std::u16string(step.substr(0, comma)) + u']';
  step.remove_prefix(std::min(step.find_first_not_of(u' ', comma + 1), step.size()));
  const std::u16string second = u'[' + std::u16string(step);
  std::u16string_view rows = first, columns = second;
  const auto row = qvTakePathIndex(rows, u"Cells"), column = qvTakePathIndex(columns, u"");
  if (!row || !column || !rows.empty() || !columns.empty()) return {};
  return qvCellPosition{*row, *column};
}

namespace {

// The last step of the path names a cell or a row; what stands before it names the table, unless
// that is the document's own.
template <class Find>
qvObject* FindInTable(qvReportDoc& document, std::u16string_view path, Find find) {
  // Without a point, the addition wraps to 0 and the whole path is the step.
  const std::size_t point = path.rfind(u'.');
  std::u16string_view step = path.substr(point + 1);
  // The cell must be read first, because the attempt at a row may shorten the step.
  const auto position = qvReadCellStep(step);
  const auto row = qvTakePathIndex(step, u"Rows");
  if (!position && !row) return nullptr;
  const qvTableGrid* grid = document.GetActiveDocument().GetGrid();
  if (point != path.npos) {
    // The caller's search finds the table, so it may be confined to a page or lie in a cell of
    // another table.
    auto* const table = dynamic_cast<qvTable*>(find(path.substr(0, point)));
    grid = table ? &table->GetGrid() : nullptr;
  }
  if (!grid) return nullptr;
  if (position) return grid->GetCell(position->row, position->column);
  return *row < grid->GetRows().size() ? grid->GetRows()[*row].get() : nullptr;
}

// Only such a name can belong to content that nobody has read yet.
bool LooksGenerated(std::u16string_view name) {
  // The prefix also ensures that the name isn't empty when back() is called.
  return name.starts_with(u"qv") && name.back() >= u'0' && name.back() <= u'9';
}

// The name of a field with one widget means that widget, which knows all that the field knows.
qvObject* FindInForm(qvForm& form, const std::u16string& name, qvForm::Search search) {
  // With several widgets no single one could stand for the field, so the field itself is the
  // answer.
  qvPDFObject* const found = form.FindFieldOrWidget(qvString::FromWide(name), search);
  auto* const field = dynamic_cast<qvFieldEx*>(found);
  qvFieldWidget* const only = field && field->GetWidgetCount() == 1 ? field->GetWidget(0) : nullptr;
  return only ? only : found;
}

// Reads those pages one after the other, no further than it has to.
qvObject* ReadUntilFound(qvReportDoc& document, const std::u16string& name, std::size_t first,
                         std::size_t end) {
  // A range of one page asks for a hit on just that page; a longer one accepts any.
  const std::int32_t only =
      end == first + 1 ? static_cast<std::int32_t>(first) : qvPDFObject::no_page;
  for (std::size_t index = first; index < std::min(end, document.GetPageCount()); ++index) {
    qvReportPage& page = *document.GetPage(index);
    // Generated names are given on demand, so each object has to be asked for its name before the
    // search can find it. For other names it is enough to get the objects that the page knows.
    if (LooksGenerated(name)) {
      for (const qvRef<qvPDFObject>& object : page.GetObjects())
        object->NeedName();
    } else {
      page.GetKnownObjects();
    }
    if (qvObject* const found = document.GetNames().FindByName(name, only)) return found;
  }
  return nullptr;
}

qvObject* FindOnPage(qvReportDoc& document, std::size_t index, std::u16string_view path) {
  qvReportPage* const page = document.GetPage(index);
  // A path that ends with the page means the page itself.
  if (!page || path.empty()) return page;
  if (const auto place = qvTakePathIndex(path, u"Objects")) {
    const qvReportPage::Objects& objects = page->GetObjects();
    return path.empty() && *place < objects.size() ? objects[*place].get() : nullptr;
  }
  const std::u16string name(path);
  qvObject* const known = document.GetNames().FindByName(name, page->GetPage());
  // Names already known are tried first, since reading the page costs more.
  return known ? known : ReadUntilFound(document, name, index, index + 1);
}

}  // namespace

// Tries the last step as a cell or row, with the table sought on this page, and then the path as a
// whole.
qvObject* qvFindOnPage(qvReportDoc& document, std::size_t index, std::u16string_view path) {
  const auto find = [&](std::u16string_view name) { return FindOnPage(document, index, name); };
  qvObject* const part = FindInTable(document, path, find);
  return part ? part : find(path);
}

// Goes from cheap to costly: fixed steps, known names, the tree of the form, then the pages one by
// one, and at last the template. The pointer returned owns nothing.
qvObject* qvReportDoc::FindObject(const qvString& name) {
  const std::u16string whole = name.ToWide();
  if (whole.empty()) return nullptr;
  std::u16string_view path = whole;
  if (TakeWord(path, u"Document") && path.empty()) return this;
  // Each step goes one call deeper.
  constexpr std::ptrdiff_t most_steps = 16;
  // A path with 16 points or more skips the search in tables, which bounds the depth of the
  // recursion through FindObject.
  if (std::ranges::count(path, u'.') < most_steps) {
    const auto find = [&](std::u16string_view table) {
      return FindObject(qvString::FromWide(table));
    };
    if (qvObject* const part = FindInTable(*this, path, find)) return part;
  }
  // A path with a page is decided here: when nothing is found there, neither the form nor the
  // template is asked.
  if (const auto page = qvTakePathIndex(path, u"Pages")) return FindOnPage(*this, *page, path);
  if (const auto index = qvTakePathIndex(path, u"Attachments")) {
    const AttributeValue::Objects all = qvReportAttachment::List(*this);
    if (!path.empty() || *index >= all.size()) return nullptr;
    // The list is local, so the document holds the attachment for the caller. The next attachment
    // found this way replaces it.
    return (File().found_attachment = all[*index]).get();
  }

  const std::u16string plain(path);
  if (qvObject* const known = names_.FindByName(plain)) return known;
  if (plain == qvDefaultAttributes::name) {
    // The new object belongs to no page, so the list of loose ones has to hold it.
    return &names_.AddLoose(qvMakeRef<qvDefaultAttributes>(this));
  }
  // The tree is searched before any page is read; the form's search by pages waits until reading
  // them has found nothing.
  if (qvObject* const found = FindInForm(GetForm(), plain, qvForm::Search::Tree)) return found;
  if (qvObject* const found = ReadUntilFound(*this, plain, 0, GetPageCount())) return found;
  if (qvObject* const found = FindInForm(GetForm(), plain, qvForm::Search::Pages)) return found;
  // The template gets the full name, with any "Document" in front, and goes through the same steps
  // itself.
  return template_document_ ? template_document_->FindObject(name) : nullptr;
}
