// The pages that a document wants printed, by their numbers. The list belongs to the information
// dictionary, but some files have it at a page: then that of the last such page counts.
#pragma once

#include <cstdint>
#include <vector>

class qvPDFDocument;

std::vector<std::int32_t> qvGetPrintSequence(qvPDFDocument& document);
// Afterwards no page has a list.
void qvSetPrintSequence(qvPDFDocument& document, const std::vector<std::int32_t>& pages);
