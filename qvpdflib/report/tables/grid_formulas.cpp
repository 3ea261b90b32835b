// Formulas call cells by their places: "table.Cells[2,1]". What they read stays the same one when
// rows and columns come and go around it.
#include <algorithm>

#include "evaluator/formula_names.h"
#include "report/document/names/object_paths.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

namespace {

constexpr std::size_t nowhere = SIZE_MAX;  // the number 0, which no line has

// "table.Cells[2,1]" and "table.Rows[2]", or without the table among its own cells.
template <class NewIndex>
std::u16string MoveLine(std::u16string_view name, qvTableGrid::Axis axis,
                        const NewIndex& new_index) {
  // Without a point rfind gives npos, and adding 1 wraps to 0, so the whole name is the step.
  const std::size_t start = name.rfind(u'.') + 1;
  std::u16string_view step = name.substr(start);
  std::u16string changed(name.substr(0, start));
  if (auto cell = qvReadCellStep(step)) {
    std::size_t& line = (*cell).*axis;
    // A lost line has to stay lost: an insertion would add 1 to SIZE_MAX, which wraps to index 0,
    // and the formula would suddenly read the first line.
    if (line != nowhere) line = new_index(line);
    // Indices count from 0 and formulas from 1; nowhere wraps to 0 here.
    const auto number = [](std::size_t index) {
      const std::string digits = std::to_string(index + 1);
      return std::u16string(digits.begin(), digits.end());
    };
    return changed + u"Cells[" + number(cell->row) + u',' + number(cell->column) + u']';
  }
  auto row = axis == &qvCellPosition::row ? qvTakePathIndex(step, u"Rows") : std::nullopt;
  if (!row || *row == nowhere || !step.empty()) return std::u16string(name);
  return changed + qvMakePathStep(u"Rows", new_index(*row));
}

}  // namespace

bool qvReportCell::ChangeNames(const qvNameChange& change) {
  if (!HasFormula()) return false;
  const std::u16string before = value_.GetPlainText().ToWide();
  const std::u16string now = u'=' + qvChangeNames(std::u16string_view(before).substr(1), change);
  if (now == before) return false;
  // Recorded while value_ still holds the old formula.
  if (qvTableGrid* const grid = GetGrid()) grid->RecordChange(*this);
  value_ = InDesignedFormat(qvString::FromWide(now));
  SetModified(true);
  return true;
}

void qvTableGrid::ChangeNames(const qvNameChange& change) {
  bool has_changed = false;
  ForEachCell(everything,
              [&](qvReportCell& cell, qvCellPosition) { has_changed |= cell.ChangeNames(change); });
  if (has_changed) Show();
}

void qvTableGrid::FollowInserted(Axis axis, std::size_t index) {
  FollowLines(axis, [=](std::size_t line) { return line < index ? line : line + 1; });
}

void qvTableGrid::FollowDeleted(Axis axis, std::span<const std::size_t> lines) {
  FollowLines(axis, [=](std::size_t line) {
    const auto before = std::ranges::count_if(lines, [=](std::size_t one) { return one < line; });
    return std::ranges::count(lines, line) ? nowhere : line - static_cast<std::size_t>(before);
  });
}

// Works in two passes: names without a point belong to the table's own cells, names with its path
// may stand in any table of the document. MoveLine changes a name in just one of them, so no line
// moves twice.
void qvTableGrid::FollowLines(Axis axis, const NewIndex& new_index) {
  const qvRef<qvTable> own(GetTable());
  ChangeNames([&](std::u16string_view name) {
    const bool is_own = name.find(u'.') == name.npos;
    return is_own ? MoveLine(name, axis, new_index) : std::u16string(name);
  });
  if (!own || own->GetName().IsEmpty() || !own->GetDocument()) return;
  const std::u16string table = own->GetName().ToWide();
  const auto change = [&](std::u16string_view name) {
    const std::u16string_view before = name.substr(0, std::min(name.rfind(u'.'), name.size()));
    // For a table "Prices", both "Prices.Cells[2,1]" and "Page.Prices.Cells[2,1]" match, but
    // "OldPrices.Cells[2,1]" does not, since a point must stand before the name.
    const bool names_it =
        before.ends_with(table) &&
        (before.size() == table.size() || before[before.size() - table.size() - 1] == u'.');
    return names_it ? MoveLine(name, axis, new_index) : std::u16string(name);
  };
  // Outside of a document only the table's own formulas can be reached.
  IsInDocument() ? qvChangeNamesInFormulas(*own->GetDocument(), change) : ChangeNames(change);
}

// A page that nobody has read yet has no tables.
void qvChangeNamesInFormulas(qvReportDoc& document, const qvNameChange& change) {
  for (const qvRef<qvReportPage>& page : document.GetKnownPages()) {
    for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
      if (object->GetType() == qvObjectTypeTable)
        static_cast<qvTable&>(*object).GetGrid().ChangeNames(change);
    }
  }
}
