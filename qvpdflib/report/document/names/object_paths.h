// The steps of the paths by which objects are found (qvReportDoc::FindObject).
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "report/tables/table_grid.h"

class qvObject;
class qvReportDoc;

// Takes a step like "Pages[3]" off the path, with the point behind it, and answers 2. Nothing when
// the path begins otherwise.
std::optional<std::size_t> qvTakePathIndex(std::u16string_view& path, std::u16string_view list);
// The step for an index, which counts from 0.
std::u16string qvMakePathStep(std::u16string_view list, std::size_t index);
// What the document finds as "Pages[3].path", for an index, which counts from 0: it reads no other
// page for that.
qvObject* qvFindOnPage(qvReportDoc& document, std::size_t index, std::u16string_view path);
// The place that "Cells[1,3]" or "Cells[1, 3]" names.
std::optional<qvCellPosition> qvReadCellStep(std::u16string_view step);
