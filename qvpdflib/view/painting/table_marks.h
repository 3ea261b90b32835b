// What a view lays over the cells of a table document, and of the table that is being edited: the
// lines between them, an outline around the selected ones, and the bands with their titles.
#pragma once

#include "platform/window.h"

class qvReportViewWnd;

void qvDrawTableMarks(const qvReportViewWnd& view, const qvPainting& painting);
