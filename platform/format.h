// Texts made after a format as printf knows them ("%d of %d: %s"), without its dangers: the
// arguments carry their types, no buffer can be too small, and the decimal point is a point
// everywhere. An argument of another kind than its conversion is converted; a missing one
// leaves nothing.
//
// 8-bit and wide texts may be mixed freely: %s and %S take either. 8-bit arguments of a wide
// format are read as Windows-1252.
#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

// One value for a format. Holds views only: it lives as long as the call.
class FormatArgument {
 public:
  template <class T>
  requires std::integral<T> || std::is_enum_v<T> FormatArgument(T value)
      : value_(static_cast<std::int64_t>(value)), wide_integer_(sizeof(T) > 4) {}
  FormatArgument(char value) : value_(std::int64_t{static_cast<unsigned char>(value)}) {}
  FormatArgument(double value) : value_(value) {}
  FormatArgument(std::string_view text) : value_(text) {}
  FormatArgument(const std::string& text) : value_(std::string_view(text)) {}
  FormatArgument(const char* text) : value_(text ? std::string_view(text) : std::string_view()) {}
  FormatArgument(std::u16string_view text) : value_(text) {}
  FormatArgument(const std::u16string& text) : value_(std::u16string_view(text)) {}
  FormatArgument(const char16_t* text)
      : value_(text ? std::u16string_view(text) : std::u16string_view()) {}

  std::int64_t Integer() const;
  // As conversions without a sign take it: a negative number of 32 bits stays one of 32 bits.
  std::uint64_t Unsigned() const;
  double Number() const;
  bool IsText() const { return value_.index() > 1; }
  const std::string_view* Narrow() const { return std::get_if<std::string_view>(&value_); }
  const std::u16string_view* Wide() const { return std::get_if<std::u16string_view>(&value_); }

 private:
  std::variant<std::int64_t, double, std::string_view, std::u16string_view> value_;
  bool wide_integer_ = false;
};

// What wide arguments become in 8-bit text.
enum class WideTextAs { UTF8, Windows1252 };

std::string FormatList(std::string_view format, std::span<const FormatArgument> arguments,
                       WideTextAs wide_text = WideTextAs::UTF8);
std::u16string FormatList(std::u16string_view format, std::span<const FormatArgument> arguments);

template <class... Arguments>
std::string FormatText(std::string_view format, const Arguments&... arguments) {
  return FormatList(format,
                    std::array<FormatArgument, sizeof...(arguments)>{FormatArgument(arguments)...});
}
template <class... Arguments>
std::u16string FormatText(std::u16string_view format, const Arguments&... arguments) {
  return FormatList(format,
                    std::array<FormatArgument, sizeof...(arguments)>{FormatArgument(arguments)...});
}
