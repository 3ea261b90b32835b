// Texts and values on their way between a host and the engine.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "managed/value.h"
#include "report/model/attributes/attribute_value.h"

namespace Varkel::Folvane::Inside {

class Session;

inline std::u16string ToWide(std::string_view text) {
  return qvString::FromUTF8(text).ToWide();
}

IqvValue ToHost(AttributeValue value, AttributeType type, Session& session);
// Nothing when the attribute can't take it. Objects must be alive, and of this session.
std::optional<AttributeValue> ToEngine(const IqvValue& value, const ::Attribute& row,
                                       const Session& session);
// Empty for objects.
VARIANT ToVariant(const IqvValue& value);

}  // namespace Varkel::Folvane::Inside
