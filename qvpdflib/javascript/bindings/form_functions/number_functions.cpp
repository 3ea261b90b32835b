// AFNumber_... and AFPercent_...
#include <algorithm>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/field/color_arrays.h"
#include "javascript/bindings/field/field_object.h"
#include "javascript/bindings/form_functions/af_event.h"
#include "javascript/bindings/form_functions/form_functions.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/util/separator_style.h"
#include "platform/text.h"

namespace {

constexpr std::string_view decimal_digits = "0123456789";
constexpr std::string_view number_characters = "-+.0123456789";

// Texts are passed over, so the numbers behind them move up. The last argument is the flag, unless
// there are only two.
struct NumberArguments {
  NumberArguments(JSArguments arguments, JSLocalRoots& roots) {
    for (std::size_t i = 0; i < arguments.Count(); ++i) {
      const std::string_view text = JSToText(arguments[i], roots);
      if (arguments[i].IsString()) {
        if (i == 4) currency = text;
      } else if (i + 1 == arguments.Count() && arguments.Count() != 2) {
        sign_comes_first = text == "true";
      } else if (const std::optional<std::int32_t> number = JSReadLeadingInt(text)) {
        numbers.push_back(*number);
      } else if (i < 3) {
        JSThrowTypeError("A number is expected, not " + std::string(text), roots);
      }
    }
    numbers.resize(3);
  }

  std::int64_t Decimals() const { return numbers[0]; }
  JSSeparatorStyle Separators() const { return JSSeparatorStyle(numbers[1]); }
  bool HasMinus() const { return numbers[2] == 0; }
  bool IsRed() const { return numbers[2] == 1 || numbers[2] == 3; }
  bool HasParentheses() const { return numbers[2] == 2 || numbers[2] == 3; }

  std::vector<std::int32_t> numbers;
  std::string currency;
  bool sign_comes_first = false;  // that of the currency, or of percent
};

// The digits before the decimal mark, taken off the text. They may come in groups, as 1,234,567.89
// does; but a single point marks decimals in every style, for so values are stored.
std::string TakeWholeNumber(std::string_view& text, char decimal) {
  const char group = decimal == '.' ? ',' : '.';
  const auto take_digits = [&](std::string_view from) {
    return from.substr(0, from.find_first_not_of(decimal_digits));
  };
  const std::string_view first = take_digits(text);
  std::string whole(first);
  std::string_view rest = text.substr(first.size());
  int groups = 0;
  for (; rest.starts_with(group) && take_digits(rest.substr(1)).size() == 3; ++groups) {
    whole += rest.substr(1, 3);
    rest.remove_prefix(4);
  }
  const bool ends_well =
      rest.starts_with(decimal) || (rest.empty() && (group == ',' || groups > 1));
  if (groups > 0 && first.size() <= 3 && ends_well) {
    text = rest;
    return whole;
  }
  text.remove_prefix(first.size());
  return std::string(first);
}

// Without its sign; nothing when it is no number. The fraction is cut, and never padded.
std::optional<std::string> WriteAmount(std::string_view text, std::int64_t decimals,
                                       JSSeparatorStyle style) {
  if (!text.starts_with('-') && !qvIsAsciiDigit(text[0])) return std::nullopt;
  if (text.starts_with('-')) text.remove_prefix(1);
  const std::string amount = style.Group(TakeWholeNumber(text, style.decimal));
  if (text.empty()) return amount;
  if (text[0] != '.' && text[0] != ',') return std::nullopt;
  text.remove_prefix(1);
  if (text.find_first_not_of(decimal_digits) != text.npos) return std::nullopt;
  if (decimals <= 0) return amount;
  return amount + style.decimal + std::string(text.substr(0, static_cast<std::size_t>(decimals)));
}

void MakeRed(JSValue target, JSLocalRoots& roots) {
  if (auto* const field =
          target.IsObject() ? dynamic_cast<JSPdfField*>(target.AsObject()) : nullptr)
    field->Write(u"TextColorArray", JSColorToAttribute({JSColorSpace::RGB, {1, 0, 0}}), roots);
}

JSValue AFNumber_Format(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedArguments(arguments, 6, roots);
  const AFEvent event(roots);
  const std::string_view value = event.GetValue();
  if (value.empty()) return false;
  const NumberArguments style(arguments, roots);
  std::optional<std::string> text = WriteAmount(value, style.Decimals(), style.Separators());
  if (!text) return roots.NewString(value);
  if (AFReadText(event.GetTarget(), "name", "Cannot Get field name ", roots)->IsEmpty())
    return false;

  if (value.starts_with('-')) {
    if (style.HasMinus()) text = '-' + *text;
    if (style.HasParentheses()) text = '(' + *text + ')';
    if (style.IsRed()) MakeRed(event.GetTarget(), roots);
  }
  event.SetValue(style.sign_comes_first ? style.currency + *text : *text + style.currency);
  return true;
}

JSValue AFPercent_Format(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedAtLeast(arguments, 2, roots);
  const AFEvent event(roots);
  const std::string_view value = event.GetValue();
  if (value.empty() || value.find_first_not_of(number_characters) != value.npos) return false;
  const std::string percent = AFWriteNumber(ReadNumber(value) * 100);
  const NumberArguments style(arguments, roots);
  const auto amount = WriteAmount(percent, std::abs(style.Decimals()), style.Separators());
  if (!amount) return roots.NewString(percent);
  const std::string text = (percent.starts_with('-') ? "-" : "") + *amount;
  event.SetValue(style.sign_comes_first ? '%' + text : text + '%');
  event.SetResult(false);
  return true;
}

// The value gets a point, so that calculations can read it.
bool CommitNumber(const AFEvent& event, char decimal) {
  std::string value(event.GetValue());
  const std::size_t mark = value.find('.') == value.npos ? value.find(decimal) : value.npos;
  if (mark != value.npos) value[mark] = '.';
  if (value.find_first_not_of(number_characters) != value.npos) return false;
  if (mark != value.npos) event.SetValue(value);
  return true;
}

bool AcceptsNumberKeystroke(const AFKeystroke& stroke, char32_t decimal) {
  const std::u32string staying = stroke.Staying();
  const bool has_sign = staying.find('-') != staying.npos;
  if (has_sign && stroke.start == 0 && !stroke.change.empty()) return false;
  bool has_decimal = staying.find_first_of(std::u32string{decimal, '.'}) != staying.npos;
  for (std::size_t i = 0; i < stroke.change.size(); ++i) {
    const char32_t typed = stroke.change[i];
    const bool fits = typed == decimal ? !std::exchange(has_decimal, true)
                      : typed == '-'   ? stroke.start + i == 0
                                       : qvIsAsciiDigit(typed);
    if (!fits) return false;
  }
  return true;
}

JSValue AFNumber_Keystroke(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedAtLeast(arguments, 2, roots);
  const AFEvent event(roots);
  const char decimal = NumberArguments(arguments, roots).Separators().decimal;
  if (event.WillCommit()) {
    if (!CommitNumber(event, decimal)) event.SetResult(false);
    return true;
  }
  const AFKeystroke stroke = event.GetKeystroke();
  if (AcceptsNumberKeystroke(stroke, static_cast<char32_t>(decimal))) {
    event.SetValue(
        JSStringFromCharacters(stroke.Staying().insert(stroke.start, stroke.change), roots));
  } else {
    event.SetResult(false);
  }
  return true;
}

constexpr JSMethod number_functions[] = {
    {"AFNumber_Format", 2, AFNumber_Format},
    {"AFNumber_Keystroke", 2, AFNumber_Keystroke},
    {"AFPercent_Format", 2, AFPercent_Format},
    {"AFPercent_Keystroke", 2, AFNumber_Keystroke},
};

}  // namespace

std::span<const JSMethod> AFNumberFunctions() {
  return number_functions;
}
