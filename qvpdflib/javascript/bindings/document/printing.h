// print and getPrintParams, methods of the document object. How a job ends doesn't reach the
// script.
#pragma once

#include <span>

#include "javascript/engine/values/function.h"

std::span<const JSMethod> JSPrintMethods();
