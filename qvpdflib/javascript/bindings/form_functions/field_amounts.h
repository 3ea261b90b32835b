// What the value of a field counts in scripts and calculations.
#pragma once

#include "javascript/bindings/form_functions/amounts.h"
#include "javascript/engine/values/value.h"
#include "report/fields/field.h"

// What scripts take for the value. An item of a list is shown under one name and counts by another.
qvString JSExportedText(const qvFieldEx& field);
// The decimal mark that the field's own scripts for numbers ask for; nothing when it has none.
std::optional<char> AFFindDecimalMark(qvFieldEx& field, JSLocalRoots& roots);
// 0 for an empty field, and for a text that is no amount. The mark is for fields without their own.
double AFFieldNumber(qvFieldEx& field, char decimal, JSLocalRoots& roots);
