// The result of a formula as a cell shows it.
#pragma once

#include <string_view>

#include "core/vocabulary.h"
#include "platform/com.h"

// A mask for numbers is like "$#,##0.00" or "0.#%": 0 is a digit that is always written, # one
// that is left out when it is 0, and the text around them is copied. One for dates is a pattern of
// core/text/date_pattern.h; a date is a text as files have it, or a number of days since
// 1899-12-30. Without a mask, and for a value of another kind, it is the value's plain text.
BSTR qvFormatValue(const VARIANT& value, std::u16string_view mask,
                   Varkel::Folvane::IqvDataType type);
