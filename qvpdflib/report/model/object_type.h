// What an object is, as a number: it stands in records, and hosts create objects by it. The
// names come from the host vocabulary; those here are the engine's own.
#pragma once

#include "core/vocabulary.h"

using ObjectTypeConstants = Varkel::Folvane::IqvObjectType;
using enum Varkel::Folvane::IqvObjectType;

constexpr ObjectTypeConstants qvObjectTypeSignatureFormField{-5};
constexpr ObjectTypeConstants qvObjectTypePlainFormField{-4};
constexpr ObjectTypeConstants qvObjectTypeButtonFormField{-3};
constexpr ObjectTypeConstants qvObjectTypeChoiceFormField{-2};
constexpr ObjectTypeConstants qvObjectTypeTextFormField{-1};
// Fields lie on no page. Their widgets do, and have types of their own.
constexpr bool qvIsFieldType(ObjectTypeConstants type) {
  return type < qvObjectTypeUnknown;
}
constexpr ObjectTypeConstants qvObjectTypeFormXObject{44};
constexpr ObjectTypeConstants qvObjectTypeRefID{56};
// Brushes; only the engine's own streams hold them.
constexpr ObjectTypeConstants qvObjectTypeBrush{1001};
constexpr ObjectTypeConstants qvObjectTypeGradientBrush{1002};
constexpr ObjectTypeConstants qvObjectTypeImageBrush{1003};
constexpr ObjectTypeConstants qvObjectTypePatternBrush{1004};
