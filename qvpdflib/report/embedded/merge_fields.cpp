/*
 * Walks the cells or fields of an embedded item, cuts out the expressions, has them evaluated and
 * writes each result back under the same index.
 */
#include "report/embedded/merge_fields.h"

#include <algorithm>

namespace {

// "Total" becomes "=Total", while "=A+B" stays as it is.
std::u16string AsFormula(std::u16string_view expression) {
  return std::u16string(expression.starts_with(u'=') ? u"" : u"=").append(expression);
}

// Exactly one blank parts the two, so a second one gives an empty word.
std::u16string_view WordBehindKeyword(std::u16string_view code) {
  // " KEY Name x" gives "Name". The minimum covers a text of nothing but blanks, where the search
  // finds no position.
  code.remove_prefix(std::min(code.find_first_not_of(u' '), code.size()));
  if (const std::size_t blank = code.find(u' '); blank != code.npos) code.remove_prefix(blank + 1);
  return code.substr(0, code.find(u' '));
}

}  // namespace

bool qvMergeSpreadsheetFields(IqvEmbeddedItem& item, const qvFormulaValue& evaluate) {
  const std::vector<IqvEmbeddedItem::Cell> cells = item.ListCells();
  bool has_merged = false;
  for (std::size_t i = 0; i < cells.size(); ++i) {
    const std::u16string_view value = cells[i].value;
    // The formula decides, but the value is cut: "{Total}" loses its first and last character, so
    // it needs at least two.
    if (!cells[i].formula.starts_with(u'{') || value.size() < 2) continue;
    item.SetCellFormula(i, evaluate(AsFormula(value.substr(1, value.size() - 2))));
    has_merged = true;
  }
  return has_merged;
}

bool qvMergeDocumentFields(IqvEmbeddedItem& item, const qvFormulaValue& evaluate) {
  const std::vector<IqvEmbeddedItem::Field> fields = item.ListFields();
  bool has_merged = false;
  for (std::size_t i = 0; i < fields.size(); ++i) {
    if (fields[i].type != IqvEmbeddedItem::Field::merge_type) continue;
    item.SetFieldResult(i, evaluate(AsFormula(WordBehindKeyword(fields[i].code))));
    has_merged = true;
  }
  return has_merged;
}
