// Automation values into the keys of PDF objects.
#include <charconv>
#include <cmath>
#include <limits>
#include <optional>

#include "evaluator/conversions.h"
#include "platform/text.h"
#include "report/wrappers/key_values.h"

namespace {

constexpr HRESULT number_is_too_large = static_cast<HRESULT>(0x8002000A);

// Whole numbers are rounded, halves to the even one.
template <class T>
HRESULT ConvertNumber(const VARIANT& value, T& to) {
  std::optional<double> number = qvVariantToNumber(value);
  if (!number) return DISP_E_TYPEMISMATCH;
  if (std::is_integral_v<T>) number = std::nearbyint(*number);
  if (!(*number >= double{std::numeric_limits<T>::lowest()} &&
        *number <= double{std::numeric_limits<T>::max()})) {
    return number_is_too_large;
  }
  to = static_cast<T>(*number);
  return S_OK;
}

// Files get the digits that the host wrote, not those that a float gains as a double.
HRESULT ConvertDecimal(const VARIANT& value, double& to) {
  float number = 0;
  if (const HRESULT result = ConvertNumber(value, number); FAILED(result)) return result;
  char digits[32];
  to = ReadNumber(std::string_view(digits, std::to_chars(digits, std::end(digits), number).ptr));
  return S_OK;
}

// Nothing for a value that is no array.
std::optional<SAFEARRAY<VARIANT>> ElementsOf(const VARIANT& value) {
  return std::visit(
      []<class T>(const T& array) -> std::optional<SAFEARRAY<VARIANT>> {
        if constexpr (requires { array.capacity(); } && !std::is_same_v<T, BSTR>) {
          using Element = std::conditional_t<std::is_same_v<T, SAFEARRAY<std::uint8_t>>,
                                             std::int16_t, typename T::value_type>;
          SAFEARRAY<VARIANT> elements;
          for (const auto& element : array)
            elements.emplace_back(Element(element));
          return elements;
        } else {
          return {};
        }
      },
      value.value);
}

// convert(element, to) answers S_FALSE for an element that is left out.
template <class T, class Convert>
HRESULT WriteElements(qvArray<T>& member, const VARIANT& value, const Convert& convert) {
  const auto elements = ElementsOf(value);
  if (!elements) return E_FAIL;
  qvArray<T> converted;
  for (const VARIANT& element : *elements) {
    T one{};
    const HRESULT result = convert(element, one);
    if (FAILED(result)) return result;
    if (result == S_OK) converted.Add(std::move(one));
  }
  member = std::move(converted);
  return S_OK;
}

template <class T, class Make>
HRESULT ConvertText(const VARIANT& value, T& to, const Make& make) {
  const auto* const text = std::get_if<BSTR>(&value.value);
  if (!text) return E_FAIL;
  to = make(*text);
  return S_OK;
}

HRESULT ConvertName(const VARIANT& value, qvName& to) {
  return ConvertText(value, to, [](const BSTR& text) {
    return qvName(std::string_view(WideToWindows1252(text, '?')));
  });
}

HRESULT ConvertString(const VARIANT& value, qvVariant& to) {
  return ConvertText(value, to,
                     [](const BSTR& text) { return qvVariant::Text(qvString::FromWide(text)); });
}

HRESULT WriteNameOrText(qvVariant& member, const VARIANT& value) {
  if (member.IsString()) return ConvertString(value, member);
  return ConvertText(value, member, [](const BSTR& text) {
    return qvVariant::Name(WideToWindows1252(text, '?'));
  });
}

HRESULT WriteMember(qvPDFCoreObject& object, const DictionaryEntries& key, const VARIANT& value) {
  using enum KeyType;
  switch (key.type) {
    case Name:
      return ConvertName(value, key.Member<qvName>(object));
    case NameOrText:
      return WriteNameOrText(key.Member<qvVariant>(object), value);
    case Text:
      return ConvertText(value, key.Member<std::string>(object), [](const BSTR& text) {
        return FitsWindows1252(text) ? WideToWindows1252(text)
                                     : qvString::FromWide(text).GetBytes();
      });
    case String:
      return ConvertText(value, key.Member<qvString>(object),
                         [](const BSTR& text) { return qvString::FromWide(text); });
    case Byte:
      return ConvertNumber(value, key.Member<std::uint8_t>(object));
    case Short:
      return ConvertNumber(value, key.Member<std::int16_t>(object));
    case Integer:
      return ConvertNumber(value, key.Member<std::int32_t>(object));
    case Real:
      return ConvertDecimal(value, key.Member<double>(object));
    case Boolean: {
      const std::optional<bool> truth = qvVariantToBoolean(value);
      if (truth) key.Member<bool>(object) = *truth;
      return truth ? S_OK : DISP_E_TYPEMISMATCH;
    }
    case Integers:
      return WriteElements(key.Member<qvArray<std::int32_t>>(object), value,
                           ConvertNumber<std::int32_t>);
    case Reals:
      return WriteElements(key.Member<qvArray<double>>(object), value,
                           [](const VARIANT& element, double& to) {
                             const VARTYPE type = element.Type();
                             const bool counts = type == VT_R4 || type == VT_R8 || type == VT_I4;
                             return counts ? ConvertDecimal(element, to) : S_FALSE;
                           });
    case Names:
      return WriteElements(key.Member<qvArray<qvName>>(object), value, ConvertName);
    case Values:
      if (value.Type() == VT_EMPTY) return S_FALSE;
      return WriteElements(key.Member<CVariantArray>(object), value, ConvertString);
    case Block: {
      const auto* const bytes = std::get_if<SAFEARRAY<std::uint8_t>>(&value.value);
      if (bytes) key.Member<std::string>(object).assign(bytes->begin(), bytes->end());
      return bytes ? S_OK : E_FAIL;
    }
    case Object:
    case Objects:
      return E_FAIL;
    default:
      return S_FALSE;
  }
}

// A row leaves its usual value out of the file, where a field would inherit another one.
void KeepUsualValue(qvPDFCoreObject& object, const DictionaryEntries& key) {
  const double usual = key.options.standard.number;
  if (key.type == KeyType::Integer && key.Member<std::int32_t>(object) == usual)
    object.Set(key.name, qvVariant::Integer(key.Member<std::int32_t>(object)));
  if (key.type == KeyType::Real && key.Member<double>(object) == usual)
    object.Set(key.name, qvVariant::Double(usual));
  if (key.type == KeyType::Boolean && key.Member<bool>(object) == (usual != 0))
    object.Set(key.name, qvVariant::Boolean(usual != 0));
}

}  // namespace

HRESULT qvWriteKey(qvPDFCoreObject& object, const DictionaryEntries& key, const VARIANT& value) {
  if (!key.member || key.options.read_only) return E_FAIL;
  if (const HRESULT result = WriteMember(object, key, value); result != S_OK) return result;
  object.Remove(key.name);  // a value of the file that the row couldn't take
  KeepUsualValue(object, key);
  object.SetKeyModified(key.name);
  return S_OK;
}
