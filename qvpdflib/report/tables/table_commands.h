// The commands of menus and tool bars that work on the selected cells. Each is one step of undo.
#pragma once

#include <string_view>

#include "report/document/report_doc.h"

enum class qvCellCommand { Merge, Split, InsertColumn, RemoveColumn, InsertRow, RemoveRow };

// A table keeps at least one row and one column.
bool qvCanDoCellCommand(qvReportDoc& document, qvCellCommand command);
// Rows and columns are inserted before the selected ones.
HRESULT qvDoCellCommand(qvReportDoc& document, qvCellCommand command);
// Fails when no cell is selected, or one refuses.
HRESULT qvSetAttributeOfSelectedCells(qvReportDoc& document, std::u16string_view name,
                                      const VARIANT& value, qvReportDoc::Undoable undoable);
