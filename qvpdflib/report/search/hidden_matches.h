// Which places of a text does nobody see? They can be removed without a trace.
#pragma once

#include <vector>

#include "report/search/searchable_page.h"

// For each match whether most of it lies in hidden layers and annotations, or is too small to be
// seen. What lies beyond the paper or beneath a picture counts as shown: others may uncover it.
std::vector<bool> qvFindHidden(qvReportDoc& document, const std::vector<qvTextMatch>& matches);
