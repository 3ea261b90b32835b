// The menu that a right click opens for those who edit.
#pragma once

#include "platform/geometry.h"

class qvReportViewWnd;

// Shows it at the point of the window, and does what was chosen.
void qvTrackContextMenu(qvReportViewWnd& view, qvPoint point);
