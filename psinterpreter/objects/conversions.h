// Between objects and plain values: lists of numbers, matrices, rectangles, and texts.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/geometry.h"
#include "psinterpreter/objects/object.h"

// Of an array of numbers; typecheck for anything else.
std::vector<double> psNumbers(const psObject& array);
// Of an array of numbers, or of an encoded number string.
std::vector<double> psNumbersOrEncoded(const psObject& object);
// Empty when the key is missing.
std::vector<double> psNumbers(const psDict& dictionary, std::string_view key);
psObject psNewRealArray(psMemory& memory, std::span<const double> numbers);

// An array of another length than six is a rangecheck.
qvMatrix psToMatrix(const psObject& array);
void psStoreMatrix(const psObject& array, const qvMatrix& matrix);
psObject psNewMatrix(psMemory& memory, const qvMatrix& matrix);
// Throws undefinedresult when there is none.
qvMatrix psInverse(const qvMatrix& matrix);

// Of [x0 y0 x1 y1], with its edges in ascending order.
qvRectF psToBox(const psObject& array);

// With at most four decimals, and at least one.
std::string psFormatReal(double value);
// What `cvs` gives.
std::string psObjectToText(const psObject& object);

// As `text.find(wanted)`, but in linear time whatever the two hold.
std::size_t psFindText(std::string_view text, std::string_view wanted);
