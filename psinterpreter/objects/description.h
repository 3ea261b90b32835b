// Objects written as they would be typed, which is what `==` prints.
#pragma once

#include <functional>
#include <span>
#include <string_view>

#include "psinterpreter/objects/object.h"

// The text comes in pieces, since arrays that share their elements can make it huge. Arrays nested
// deeper than the limits allow are a limitcheck.
void psDescribeObject(const psObject& object, const std::function<void(std::string_view)>& write);

// For people who look for a fault: the objects of a stack, each in a line with its place, and with
// all that dictionaries hold. Those of `skipped`, which is systemdict, are left out.
void psDumpObjects(std::span<const psObject> objects, const psDict* skipped,
                   const std::function<void(std::string_view)>& write);
