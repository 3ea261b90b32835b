// Objects written as they would be typed, which is what `==` prints.
#pragma once

#include <functional>
#include <string_view>

#include "psinterpreter/objects/object.h"

// The text comes in pieces, since arrays that share their elements can make it huge. Arrays nested
// deeper than the limits allow are a limitcheck.
void psDescribeObject(const psObject& object, const std::function<void(std::string_view)>& write);
