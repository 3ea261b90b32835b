// The places of an embedded document that name an expression, and how they get its value. Both
// passes answer whether there was any.
#pragma once

#include <functional>
#include <string>

#include "platform/embedding.h"

// From a text that begins with "=" to what it stands for.
using qvFormulaValue = std::function<std::u16string(const std::u16string&)>;

// Cells like {Total} or {=A+B}. The value takes the place of the expression.
bool qvMergeSpreadsheetFields(IqvEmbeddedItem& item, const qvFormulaValue& evaluate);
// Merge fields, by the word behind their keyword.
bool qvMergeDocumentFields(IqvEmbeddedItem& item, const qvFormulaValue& evaluate);
