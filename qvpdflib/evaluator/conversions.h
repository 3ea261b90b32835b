// How the values of formulas turn into each other, the same in every locale. Each answers nothing
// for what has no such meaning. True is -1.
#pragma once

#include <optional>

#include "platform/com.h"

// A text must be one number, which may have commas between its thousands.
std::optional<double> qvVariantToNumber(const VARIANT& value);
// Also from the words "True" and "False".
std::optional<bool> qvVariantToBoolean(const VARIANT& value);
std::optional<BSTR> qvVariantToText(const VARIANT& value);
