// "util": texts made of numbers, dates and masks, and dates and addresses read from texts.
#pragma once

#include <string>
#include <string_view>

#include "javascript/engine/values/function.h"

JSObject* JSCreateUtilObject(JSLocalRoots& roots);

// What printx does. In the mask, 9 takes the next digit of the source, A the next letter, X either,
// ? any character and * all that are left; > < = say in which case letters are written.
std::u32string UtilFillMask(std::u32string_view mask, std::u32string_view source);

// ---- Methods that stand in files of their own ----
JSValue UtilPrintf(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots);
JSValue UtilScand(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots);
JSValue UtilCrackURL(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots);

// The whole number that a text begins with; throws an Error when it has none that fits 32 bits.
int UtilReadInteger(std::string_view text, JSLocalRoots& roots);
