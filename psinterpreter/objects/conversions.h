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

// How the axes of a matrix are stretched and turned, which is all of it beside the translation. A
// mirrored axis has a negative scale.
struct psAxis {
  double scale;
  double degrees;  // from -90 to 90, counterclockwise
};
struct psMatrixParts {
  psAxis x;
  psAxis y;
};
psMatrixParts psDecompose(const qvMatrix& matrix);

// Of [x0 y0 x1 y1], with its edges in ascending order.
qvRectF psToBox(const psObject& array);

// Numbers by their values, before texts by their bytes; typecheck for anything else.
void psArraySort(const psObject& array);

// With at most four decimals, and at least one.
std::string psFormatReal(double value);
// What `cvs` gives.
std::string psObjectToText(const psObject& object);

// As `text.find(wanted)`, but in linear time whatever the two hold.
std::size_t psFindText(std::string_view text, std::string_view wanted);
