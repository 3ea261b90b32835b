// For printers that mix colours badly: "IgnoreTransparencies" has all drawn opaque, also what forms
// and pictures of the document bring along.
#pragma once

#include "pdf/document/saving/alternates.h"

class qvResourceMap;

// What files have in place of the resources' own resources, while the alternates live. Those of the
// map itself stay as they are.
void qvMakeOpaque(const qvResourceMap& resources, qvPDFAlternates& alternates);
