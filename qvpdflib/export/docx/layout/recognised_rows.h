// The rows of a table whose words were recognised in a scan.
#pragma once

#include <vector>

#include "export/docx/layout/table_lines.h"

class zwDocxPageLayout;

// Recognition reads a cell at a time, so the words of a row stand at several heights. Here they are
// moved onto one line, from which the wrong pieces are gone. Empty unless the words take the place
// of the scan.
std::vector<zwDocxTableLine> zwDocxFindRecognisedRows(zwDocxPageLayout& page);
