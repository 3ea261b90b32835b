// Parts of resources that may stand in place, behind a reference, or as an object that was made
// by the program.
#pragma once

#include <string_view>

#include "pdf/syntax/reading/source.h"

// Null when the value leads to nothing of the class.
template <class T>
qvRef<T> qvLoadPart(const qvVariant& value, qvPDFSource* source, std::string_view type_name) {
  if (value.GetObject()) return qvRef<T>(dynamic_cast<T*>(value.GetObject()));
  if (value.IsReference())
    return source ? source->Load<T>(value.GetNumber(), type_name) : qvRef<T>();
  if (value.IsEmpty()) return {};
  qvRef<T> part = qvMakeRef<T>();
  return part->ReadValue(value, source) ? part : qvRef<T>();
}
