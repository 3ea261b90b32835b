#include "report/model/attributes/attribute_value.h"

#include <cmath>
#include <limits>

#include "platform/text.h"

namespace {

bool IsText(AttributeType type) {
  switch (type) {
    case AttributeType::String:
    case AttributeType::Format:
    case AttributeType::PlainString:
    case AttributeType::Font:
    case AttributeType::File:
    case AttributeType::Field:
    case AttributeType::QVString:
    case AttributeType::QVText:
    case AttributeType::NarrowString:
    case AttributeType::FString:
    case AttributeType::TaggedFString:
      return true;
    default:
      return false;
  }
}

std::int32_t Truncated(double value) {
  constexpr double most = std::numeric_limits<std::int32_t>::max();
  return std::isnan(value) ? 0 : static_cast<std::int32_t>(std::clamp(value, -most - 1, most));
}

// "FF0000", "80FF0000" or "-1"; nothing for other texts.
std::optional<std::int32_t> ReadColor(std::u16string_view text) {
  if (text == u"-1") return -1;
  if (text.size() != 6 && text.size() != 8) return {};
  std::uint32_t color = 0;
  for (const char16_t digit : text) {
    const int value = HexDigitValue(digit);
    if (value < 0) return {};
    color = color << 4 | static_cast<std::uint32_t>(value);
  }
  return static_cast<std::int32_t>(color);
}

// The text is the number of one of the values, or the number with its name.
std::optional<std::int32_t> ReadEnum(std::u16string_view text, std::u16string_view values) {
  if (text.empty()) return {};
  for (std::size_t at = 0; (at = values.find(u'/', at)) != values.npos;) {
    ++at;
    const std::u16string_view value = values.substr(at, values.find(u'/', at) - at);
    std::size_t digits = 0;
    const std::int32_t number = ReadInteger(value, &digits);
    if (text == value || text == value.substr(0, digits)) return number;
  }
  return {};
}

template <class To, class From>
std::vector<To> Converted(const std::vector<From>& from) {
  return std::vector<To>(from.begin(), from.end());
}

// "{00020820-0000-0000-C000-000000000046}"
std::optional<AttributeValue> ReadClassId(std::u16string_view text) {
  constexpr std::string_view form = "{xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx}";
  if (text.size() != form.size()) return {};
  std::uint64_t halves[2] = {};
  for (std::size_t i = 0, digits = 0; i < form.size(); ++i) {
    const int digit = HexDigitValue(text[i]);
    if (form[i] == 'x' ? digit < 0 : text[i] != form[i]) return {};
    if (form[i] != 'x') continue;
    std::uint64_t& half = halves[digits++ / 16];
    half = half << 4 | static_cast<std::uint64_t>(digit);
  }
  GUID id{static_cast<std::uint32_t>(halves[0] >> 32), static_cast<std::uint16_t>(halves[0] >> 16),
          static_cast<std::uint16_t>(halves[0])};
  for (int i = 0; i < 8; ++i)
    id.Data4[i] = static_cast<std::uint8_t>(halves[1] >> (56 - 8 * i));
  return id;
}

}  // namespace

std::int32_t AttributeValue::ToInteger() const {
  if (const auto* const number = As<std::int32_t>()) return *number;
  if (const auto* const number = As<float>()) return Truncated(*number);
  return 0;
}

float AttributeValue::ToFloat() const {
  if (const auto* const number = As<float>()) return *number;
  return static_cast<float>(ToInteger());
}

qvString AttributeValue::ToString() const {
  const auto* const text = As<qvString>();
  return text ? *text : qvString();
}

bool AttributeValue::FitTo(AttributeType type) {
  const bool is_number = As<std::int32_t>() || As<float>();
  switch (type) {
    case AttributeType::Int16:
      if (is_number) value_ = std::int32_t{static_cast<std::int16_t>(ToInteger())};
      return is_number;
    case AttributeType::Boolean:
      if (is_number) value_ = std::int32_t{ToInteger() != 0};
      return is_number;
    case AttributeType::Int32:
    case AttributeType::Enum:
    case AttributeType::Color:
      if (is_number) value_ = ToInteger();
      return is_number;
    case AttributeType::Single:
    case AttributeType::EnumSingle:
      if (is_number) value_ = ToFloat();
      return is_number;
    case AttributeType::Object:
      if (IsEmpty()) value_ = qvRef<qvObject>();
      return As<qvRef<qvObject>>();
    case AttributeType::ObjArray:
      if (IsEmpty()) value_ = Objects();
      return As<Objects>();
    case AttributeType::Data:
      if (IsEmpty()) value_ = Data();
      return As<Data>();
    case AttributeType::CLSID:
      return As<GUID>();
    case AttributeType::Points:
      if (IsEmpty()) value_ = Points();
      return As<Points>();
    case AttributeType::Array:
      if (IsEmpty()) value_ = Integers();
      return As<Integers>();
    case AttributeType::FloatArray:
      if (IsEmpty()) value_ = Floats();
      return As<Floats>();
    case AttributeType::StringArray:
      if (IsEmpty()) value_ = Strings();
      return As<Strings>();
    default:
      if (IsEmpty() && IsText(type)) value_ = qvString();
      return IsText(type) && As<qvString>();
  }
}

std::optional<AttributeValue> AttributeValue::FromText(std::u16string_view text,
                                                       const Attribute& row) {
  switch (row.Type) {
    case AttributeType::Int16:
    case AttributeType::Int32:
      return ReadInteger(text);
    case AttributeType::Single:
    case AttributeType::EnumSingle:
      return static_cast<float>(ReadNumber(text));
    case AttributeType::Boolean:
      return text == u"True";
    case AttributeType::Enum:
      return ReadEnum(text, row.Values);
    case AttributeType::Color:
      return ReadColor(text);
    case AttributeType::CLSID:
      return ReadClassId(text);
    case AttributeType::TaggedFString:
      // Typed text may begin by saying how wide its characters were.
      for (const std::u16string_view prefix : {u"u:", u"a:", u"ans:"}) {
        if (text.starts_with(prefix)) return qvString::FromWide(text.substr(prefix.size()));
      }
      [[fallthrough]];
    default:
      if (IsText(row.Type)) return qvString::FromWide(text);
      return {};
  }
}

std::optional<AttributeValue> AttributeValue::FromVariant(const VARIANT& from,
                                                          const Attribute& row) {
  return std::visit(
      [&](const auto& value) -> std::optional<AttributeValue> {
        using T = std::remove_cvref_t<decltype(value)>;
        AttributeValue result;
        if constexpr (std::is_same_v<T, BSTR>) {
          if (IsText(row.Type)) return qvString::FromWide(value);
          // As users type it, but a text that is no number doesn't count as 0.
          std::size_t used = 1;
          if (row.Type == AttributeType::Int16 || row.Type == AttributeType::Int32 ||
              row.Type == AttributeType::Single || row.Type == AttributeType::EnumSingle) {
            ReadNumber(value, &used);
          }
          if (used == 0) return {};
          return FromText(value, row);
        } else if constexpr (std::is_same_v<T, std::monostate>) {
          const bool is_list =
              row.Type == AttributeType::Data || row.Type == AttributeType::Points ||
              row.Type == AttributeType::Array || row.Type == AttributeType::FloatArray ||
              row.Type == AttributeType::StringArray || row.Type == AttributeType::Object;
          if (!is_list) return {};
        } else if constexpr (std::is_arithmetic_v<T>) {
          if constexpr (std::is_floating_point_v<T>) {
            result = static_cast<float>(value);
          } else {
            result = std::int32_t{value};
          }
        } else if constexpr (std::is_same_v<T, SAFEARRAY<std::uint8_t>>) {
          result = value;
        } else if constexpr (std::is_same_v<T, SAFEARRAY<std::int32_t>>) {
          if (row.Type == AttributeType::Points) {
            Points points;
            for (std::size_t i = 0; i + 1 < value.size(); i += 2) {
              points.push_back({value[i], value[i + 1]});
            }
            result = std::move(points);
          } else if (row.Type == AttributeType::FloatArray) {
            result = Converted<float>(value);
          } else {
            result = value;
          }
        } else if constexpr (std::is_same_v<T, SAFEARRAY<float>>) {
          result = value;
        } else if constexpr (std::is_same_v<T, SAFEARRAY<BSTR>>) {
          Strings strings;
          for (const BSTR& text : value)
            strings.push_back(qvString::FromWide(text));
          result = std::move(strings);
        }
        if (!result.FitTo(row.Type)) return {};
        return result;
      },
      from.value);
}

VARIANT AttributeValue::ToVariant(AttributeType type) const {
  return std::visit(
      [&](const auto& value) -> VARIANT {
        using T = std::remove_cvref_t<decltype(value)>;
        if constexpr (std::is_same_v<T, std::int32_t>) {
          if (type == AttributeType::Int16) return VARIANT(static_cast<std::int16_t>(value));
          if (type == AttributeType::Boolean) return VARIANT(value != 0);
          return VARIANT(value);
        } else if constexpr (std::is_same_v<T, float> || std::is_same_v<T, Data> ||
                             std::is_same_v<T, Integers> || std::is_same_v<T, Floats>) {
          return VARIANT(value);
        } else if constexpr (std::is_same_v<T, qvString>) {
          return VARIANT(value.ToWide());
        } else if constexpr (std::is_same_v<T, Points>) {
          SAFEARRAY<std::int32_t> numbers;
          for (const qvPoint& point : value)
            numbers.insert(numbers.end(), {point.x, point.y});
          return VARIANT(numbers);
        } else if constexpr (std::is_same_v<T, Strings>) {
          SAFEARRAY<BSTR> texts;
          for (const qvString& text : value)
            texts.push_back(text.ToWide());
          return VARIANT(texts);
        } else if constexpr (std::is_same_v<T, Objects>) {
          // Hosts count them here, and get them as objects.
          return VARIANT(SAFEARRAY<VARIANT>(value.size()));
        } else {
          return {};
        }
      },
      value_);
}
