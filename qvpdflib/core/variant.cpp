#include "core/variant.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/text.h"

// The type of the argument picks the alternative, so a factory has to pass exactly the type that
// its reader fetches.
template <class T>
qvVariant::qvVariant(Tag tag, T value) : tag_(tag), value_(std::move(value)) {}

qvVariant::qvVariant(const qvVariant& other) : tag_(other.tag_) {
  std::visit(
      [this](const auto& value) {
        // The type is compared with its const and reference, as const auto& deduces it. Without a
        // match the else branch would try to copy a unique_ptr, which does not compile.
        if constexpr (std::is_same_v<decltype(value), const std::unique_ptr<CVariantArray>&>) {
          if (value) value_ = std::make_unique<CVariantArray>(*value);
        } else {
          value_ = value;
        }
      },
      other.value_);
}

// The argument is already a copy or a moved value, so assigning a value to itself does no harm.
qvVariant& qvVariant::operator=(qvVariant other) noexcept {
  tag_ = other.tag_;
  value_ = std::move(other.value_);
  return *this;
}

qvVariant qvVariant::Integer(std::int32_t value) {
  return {Tag::Integer, value};
}
qvVariant qvVariant::Real(float value) {
  return {Tag::Float, value};
}
qvVariant qvVariant::Double(double value) {
  return {Tag::Double, value};
}
qvVariant qvVariant::Boolean(bool value) {
  return {Tag::Boolean, value};
}
qvVariant qvVariant::ByteString(std::string_view bytes) {
  return {Tag::ByteString, qvString::FromBytes(bytes)};
}
qvVariant qvVariant::Name(std::string_view name) {
  return {Tag::Name, qvString::FromBytes(name)};
}
qvVariant qvVariant::WideText(std::u16string_view text) {
  return {Tag::WideText, qvString::FromWide(text)};
}
qvVariant qvVariant::FromText(Tag tag, qvString text) {
  return {tag, std::move(text)};
}
qvVariant qvVariant::Array(CVariantArray array) {
  return {Tag::Array, std::make_unique<CVariantArray>(std::move(array))};
}
qvVariant qvVariant::Object(qvRef<qvPDFObjBase> object) {
  return {Tag::Object, std::move(object)};
}

double qvVariant::ToDouble(double otherwise) const {
  switch (tag_) {
    case Tag::Integer:
      return std::get<std::int32_t>(value_);
    case Tag::Float:
      return std::get<float>(value_);
    case Tag::Double:
      return std::get<double>(value_);
    default: {
      std::size_t used = 0;
      const qvString& text = Text();
      const double value =
          text.IsUnicode() ? ReadNumber(text.Wide(), &used) : ReadNumber(text.Bytes(), &used);
      // Nothing consumed means no number, so the default comes back instead of 0.
      return used == 0 ? otherwise : value;
    }
  }
}

std::int32_t qvVariant::ToInteger(std::int32_t otherwise) const {
  if (tag_ == Tag::Integer) return std::get<std::int32_t>(value_);
  const double value = ToDouble(otherwise);
  // clamp lets NaN through, and casting it to an integer is undefined. Other values are held in
  // range first: 3e9 gives 2147483647, and 2.9 is cut to 2.
  if (std::isnan(value)) return otherwise;
  return static_cast<std::int32_t>(std::clamp<double>(
      value, std::numeric_limits<std::int32_t>::min(), std::numeric_limits<std::int32_t>::max()));
}

// Unlike ToInteger, this does not read numeric text: "1" gives the default.
bool qvVariant::ToBoolean(bool otherwise) const {
  if (tag_ == Tag::Boolean) return std::get<bool>(value_);
  return IsNumber() ? ToDouble() != 0 : otherwise;
}

const qvString& qvVariant::Text() const {
  static const qvString none;
  const qvString* const text = std::get_if<qvString>(&value_);
  return text ? *text : none;
}

const CVariantArray* qvVariant::GetArray() const {
  const auto* const array = std::get_if<std::unique_ptr<CVariantArray>>(&value_);
  return array ? array->get() : nullptr;
}

CVariantArray* qvVariant::GetArray() {
  return const_cast<CVariantArray*>(std::as_const(*this).GetArray());
}

qvPDFObjBase* qvVariant::GetObject() const {
  const auto* const object = std::get_if<qvRef<qvPDFObjBase>>(&value_);
  return object ? object->get() : nullptr;
}

float CVariantArray::GetFloat(std::size_t index, float otherwise) const {
  return index < GetCount() ? static_cast<float>((*this)[index].ToDouble(otherwise)) : otherwise;
}

std::int32_t CVariantArray::GetInteger(std::size_t index, std::int32_t otherwise) const {
  return index < GetCount() ? (*this)[index].ToInteger(otherwise) : otherwise;
}
