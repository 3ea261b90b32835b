// The commands of menus and tool bars that work on the selected cells. Each is one step of undo.
#pragma once

#include "platform/base.h"

class qvReportDoc;

enum class qvCellCommand { Merge, Split, InsertColumn, RemoveColumn, InsertRow, RemoveRow };

// A table keeps at least one row and one column.
bool qvCanDoCellCommand(qvReportDoc& document, qvCellCommand command);
// Rows and columns are inserted before the selected ones.
HRESULT qvDoCellCommand(qvReportDoc& document, qvCellCommand command);
