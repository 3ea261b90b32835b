// util.printf: %d, %f, %s and %x with flags, width and precision, and "%,2.2f" with the number of a
// style of separators, which holds from there on.
#include <algorithm>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/util/separator_style.h"
#include "javascript/bindings/util/util_object.h"
#include "platform/text.h"

namespace {

constexpr std::string_view figures = "0123456789";

std::string UtilApplyNumberSeparators(JSSeparatorStyle style, std::string text) {
  if (const std::size_t point = text.find('.'); point != text.npos) text[point] = style.decimal;
  const std::size_t begin = std::min(text.find_first_of(figures), text.size());
  const std::size_t count = std::min(text.find_first_not_of(figures, begin), text.size()) - begin;
  return text.replace(begin, count, style.Group(text.substr(begin, count)));
}

// Flags, width, precision and the letter; 0 when the text begins with no conversion.
std::size_t ConversionLength(std::string_view text) {
  std::size_t end = text.find_first_not_of(figures, text.find_first_not_of("-+ #0"));
  if (end != text.npos && text[end] == '.') end = text.find_first_not_of(figures, end + 1);
  const bool is_known = end != text.npos && std::string_view("dfsx").find(text[end]) != text.npos;
  return is_known ? end + 1 : 0;
}

// The engine's own formatter takes only the one value, and bounds the width.
std::string WriteConversion(const std::string& conversion, std::string_view value,
                            std::optional<JSSeparatorStyle> style, JSLocalRoots& roots) {
  const char letter = conversion.back();
  if (letter == 's') return WideToUTF8(FormatText(UTF8ToWide(conversion), UTF8ToWide(value)));
  std::string text = letter == 'f' ? FormatText(conversion, ReadNumber(value))
                                   : FormatText(conversion, UtilReadInteger(value, roots));
  if (letter != 'x') return style ? UtilApplyNumberSeparators(*style, text) : text;
  const bool is_marked = conversion.find('#') != text.npos && UtilReadInteger(value, roots) != 0;
  return is_marked ? text.insert(text.find_first_not_of(' '), "0x") : text;
}

}  // namespace

JSValue UtilPrintf(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  std::string_view format = JSToText(arguments[0], roots);
  std::vector<std::string_view> values;
  for (const JSValue argument : arguments.From(1)) {
    if (values.emplace_back(JSToText(argument, roots)) == "NaN") return roots.NewString("NaN");
  }
  if (values.empty()) values.emplace_back();

  std::string text;
  std::optional<JSSeparatorStyle> style;
  // Behind the last value, the format is copied as it stands.
  for (auto value = values.begin(); value != values.end();) {
    const std::size_t percent = format.find('%');
    if (percent == format.npos) break;
    text += format.substr(0, percent);
    format.remove_prefix(percent + 1);
    if (format.starts_with(',')) {
      const int number = UtilReadInteger(format.substr(1, 1), roots);
      if (number >= JSSeparatorStyle::count) return roots.NewString("");
      style = JSSeparatorStyle(number);
      format.remove_prefix(2);
    }
    const std::size_t length = ConversionLength(format);
    if (length == 0) {
      text += '%';
      format.remove_prefix(format.starts_with('%'));
      continue;
    }
    if (*value == "null") return roots.NewString("");
    const std::string piece =
        WriteConversion('%' + std::string(format.substr(0, length)), *value++, style, roots);
    roots.Heap().CountMemory(piece.size());
    text += piece;
    format.remove_prefix(length);
  }
  return roots.NewString(text.append(format));
}
