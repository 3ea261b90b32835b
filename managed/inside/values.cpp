/*
 * Converts attribute values between the host's IqvValue and the engine's AttributeValue, with
 * VARIANT as the step between for plain data. Objects and lists of them bypass VARIANT because
 * they need the session: they leave as its handles, and come in only if they belong to it.
 * ToEngine answers an empty optional for a value that doesn't fit, but throws when an object
 * attribute is given another kind of data.
 */
#include "managed/inside/values.h"

#include "managed/exceptions.h"
#include "managed/inside/link.h"
#include "platform/text.h"

namespace Varkel::Folvane::Inside {

namespace {

template <class T, class... Choices>
constexpr bool is_one_of = (std::is_same_v<T, Choices> || ...);

// Taken by value, so that the last branch can move the content out. Interfaces and arrays of
// variants have no counterpart at the host and become an empty value.
IqvValue FromVariant(VARIANT variant) {
  return std::visit(
      []<class T>(T& value) -> IqvValue {
        if constexpr (std::is_same_v<T, BSTR>) {
          return WideToUTF8(value);
        } else if constexpr (std::is_same_v<T, SAFEARRAY<BSTR>>) {
          IqvValue::Strings texts;
          for (const BSTR& text : value)
            texts.push_back(WideToUTF8(text));
          return texts;
        } else if constexpr (is_one_of<T, std::monostate, qvRef<IUnknown>, SAFEARRAY<VARIANT>>) {
          return {};
        } else {
          return std::move(value);
        }
      },
      variant.value);
}

// A handle of another session counts as null, just like one without a session.
qvRef<qvObject> FindOwn(const IqvObject& handle, const Session& session) {
  return qvRef<qvObject>(Link::FindSession(handle).get() == &session ? Link::FindObject(handle)
                                                                     : nullptr);
}

// Nothing at all takes the object away.
std::optional<AttributeValue> ToObject(const IqvValue& value, const Session& session) {
  if (!value.IsEmpty() && !std::holds_alternative<IqvObject>(value.Get()))
    throw ArgumentException("The data is of the wrong type. Expected an object.");
  const IqvObject handle = value.ToObject();
  qvRef<qvObject> object = FindOwn(handle, session);
  // Three outcomes: an empty value or handle gives a null reference, which clears the attribute; a
  // live handle gives its object; a handle whose object is gone or foreign gives no value at all,
  // so it can't clear anything by mistake.
  if (handle && !object) return {};
  return object;
}

std::optional<AttributeValue> ToObjects(const IqvValue& value, const Session& session) {
  const auto* const handles = std::get_if<IqvValue::Objects>(&value.Get());
  if (!handles) throw ArgumentException("The data is of the wrong type. Expexted ArrayList.");
  AttributeValue::Objects objects;
  for (const IqvObject& handle : *handles) {
    objects.push_back(FindOwn(handle, session));
    // One handle that can't be resolved refuses the whole list: of three with a dead second one,
    // none is set.
    if (!objects.back()) return {};
  }
  return objects;
}

}  // namespace

IqvValue ToHost(AttributeValue value, AttributeType type, Session& session) {
  if (const auto* const object = value.As<qvRef<qvObject>>())
    return *object ? IqvValue(Link::Handle(session, object->get())) : IqvValue();
  if (const auto* const objects = value.As<AttributeValue::Objects>())
    return Link::Handles(session, *objects);
  // A list attribute whose value holds no list still reaches the host as an empty list, not as an
  // empty value.
  if (type == AttributeType::ObjArray) return IqvValue::Objects();
  return FromVariant(value.ToVariant(type));
}

std::optional<AttributeValue> ToEngine(const IqvValue& value, const ::Attribute& row,
                                       const Session& session) {
  if (row.Type == AttributeType::Object) return ToObject(value, session);
  if (row.Type == AttributeType::ObjArray) return ToObjects(value, session);
  const VARIANT variant = ToVariant(value);
  // Objects become an empty VARIANT. If the host's value wasn't empty, it was an object meant for
  // a plain attribute and is refused; a truly empty one goes on to FromVariant.
  if (variant.Type() == VT_EMPTY && !value.IsEmpty()) return {};
  return AttributeValue::FromVariant(variant, row);
}

VARIANT ToVariant(const IqvValue& from) {
  return std::visit(
      []<class T>(const T& value) -> VARIANT {
        if constexpr (std::is_same_v<T, std::string>) {
          return VARIANT(ToWide(value));
        } else if constexpr (std::is_same_v<T, IqvValue::Strings>) {
          SAFEARRAY<BSTR> texts;
          for (const std::string& text : value)
            texts.push_back(ToWide(text));
          return VARIANT(std::move(texts));
        } else if constexpr (is_one_of<T, std::monostate, IqvObject, IqvValue::Objects>) {
          return {};
        } else {
          return VARIANT(value);
        }
      },
      from.Get());
}

}  // namespace Varkel::Folvane::Inside
