// The AF functions, which the format, keystroke, validate and calculate scripts of fields call.
// They work through "event" alone, and refuse by its "rc", never by throwing.
#pragma once

#include <span>

#include "javascript/engine/values/function.h"

std::span<const JSMethod> AFNumberFunctions();
std::span<const JSMethod> AFDateFunctions();
std::span<const JSMethod> AFSpecialFunctions();
std::span<const JSMethod> AFCalculationFunctions();
