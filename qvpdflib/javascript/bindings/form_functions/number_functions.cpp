// AFNumber_... and AFPercent_...
#include <algorithm>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/field/color_arrays.h"
#include "javascript/bindings/field/field_object.h"
#include "javascript/bindings/form_functions/af_event.h"
#include "javascript/bindings/form_functions/amounts.h"
#include "javascript/bindings/form_functions/form_functions.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/util/separator_style.h"
#include "platform/text.h"

namespace {

// What a committed value may consist of once its decimal mark has become a point.
constexpr std::string_view number_characters = "-+.0123456789";

// Texts are passed over, so the numbers behind them move up. The last argument is the flag, unless
// there are only two.
struct NumberArguments {
  // For (2, 0, 0, 0, "$", true) the numbers are 2, 0, 0 and 0, the currency is "$" and the flag is
  // true. The test for a string comes first, so a string at the end is never the flag.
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
    // Cuts off surplus numbers and fills missing ones with 0, so that the methods below can read
    // places 0 to 2 unchecked.
    numbers.resize(3);
  }

  // A negative number of them is none, or just that many.
  std::size_t Decimals(bool ignores_sign = false) const {
    constexpr std::int32_t most = 60;
    // The clamp comes before std::abs, which has no valid result for the smallest 32-bit integer.
    // A count of -2 gives no decimals, or two when the sign is ignored.
    const std::int32_t count = std::clamp(numbers[0], -most, most);
    return static_cast<std::size_t>(ignores_sign ? std::abs(count) : std::max(count, 0));
  }
  JSSeparatorStyle Separators() const { return JSSeparatorStyle(numbers[1]); }
  // The third number picks how a negative amount shows: 0 a minus, 1 red, 2 parentheses, 3 red and
  // parentheses. With 1 the color alone tells it from a positive one.
  bool HasMinus() const { return numbers[2] == 0; }
  bool IsRed() const { return numbers[2] == 1 || numbers[2] == 3; }
  bool HasParentheses() const { return numbers[2] == 2 || numbers[2] == 3; }

  std::vector<std::int32_t> numbers;
  std::string currency;
  bool sign_comes_first = false;  // that of the currency, or of percent
};

// Writes no sign; the callers add it. Rounding comes before grouping, so that a carry reaches the
// whole part: 999.996 with two decimals has 1000 to group, not 999.
std::string WriteAmount(const AFAmount& amount, std::size_t decimals, JSSeparatorStyle style) {
  const AFAmount rounded = amount.Rounded(decimals);
  const std::string whole = style.Group(rounded.whole);
  return decimals == 0 ? whole : whole + style.decimal + rounded.fraction;
}

// What was red as a negative number is black again as another.
void ShowSignInColor(JSValue target, bool is_negative, JSLocalRoots& roots) {
  constexpr std::u16string_view attribute = u"TextColorArray";
  auto* const field = target.IsObject() ? dynamic_cast<JSPdfField*>(target.AsObject()) : nullptr;
  if (!field) return;
  const AttributeValue red = JSColorToAttribute({JSColorSpace::RGB, {1, 0, 0}});
  const AttributeValue black = JSColorToAttribute({JSColorSpace::G, {0}});
  // A positive amount changes the color only if it is exactly this red, so a field in blue stays
  // blue.
  if (is_negative || JSReadAttribute(*field->Need(roots), attribute) == red)
    field->Write(attribute, is_negative ? red : black, roots);
}

JSValue AFNumber_Format(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedArguments(arguments, 6, roots);
  const AFEvent event(roots);
  const std::string_view value = event.GetValue();
  if (value.empty()) return false;
  const NumberArguments style(arguments, roots);
  const std::optional<AFAmount> amount = AFReadAmount(value, style.Separators().decimal);
  // A value that is no amount is handed back to the script as the result, and the event keeps it
  // unchanged.
  if (!amount) return roots.NewString(value);
  if (AFReadText(event.GetTarget(), "name", "Cannot Get field name ", roots)->IsEmpty())
    return false;

  const std::string digits = WriteAmount(*amount, style.Decimals(), style.Separators());
  std::string text = style.sign_comes_first ? style.currency + digits : digits + style.currency;
  // A zero with a minus counts as not negative, so it gets no minus, parentheses or red.
  const bool is_negative = amount->is_negative && !amount->IsZero();
  // The currency is already joined to the digits, so the sign encloses both: "-$1.50" or
  // "($1.50)", not "$-1.50".
  if (is_negative && style.HasMinus()) text = '-' + text;
  if (is_negative && style.HasParentheses()) text = '(' + text + ')';
  if (style.IsRed()) ShowSignInColor(event.GetTarget(), is_negative, roots);
  event.SetValue(text);
  return true;
}

// The value is a share of one, and shifting it by two places makes the percentage: "-0.256" with
// two decimals and a point becomes "-25.60%". With the flag set, the percent sign goes in front of
// the minus, as in "%-25.60".
JSValue AFPercent_Format(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedAtLeast(arguments, 2, roots);
  const AFEvent event(roots);
  const NumberArguments style(arguments, roots);
  const auto share = AFReadAmount(event.GetValue(), style.Separators().decimal);
  if (!share) return false;
  const std::string text = (share->is_negative && !share->IsZero() ? "-" : "") +
                           WriteAmount(share->Shifted(2), style.Decimals(true), style.Separators());
  event.SetValue(style.sign_comes_first ? '%' + text : text + '%');
  event.SetResult(false);
  return true;
}

// The value gets a point, so that calculations can read it.
bool CommitNumber(const AFEvent& event, char decimal) {
  std::string value(event.GetValue());
  // The mark is replaced only when the value has no point yet, and only the first one. With a
  // comma as mark, "1,5" becomes "1.5", while "1.234,5" keeps its comma and is refused.
  const std::size_t mark = value.find('.') == value.npos ? value.find(decimal) : value.npos;
  if (mark != value.npos) value[mark] = '.';
  if (value.find_first_not_of(number_characters) != value.npos) return false;
  // Written only after the check, so a refused value stays as the user typed it.
  if (mark != value.npos) event.SetValue(value);
  return true;
}

// Judges the change against the text that stays around it. An empty change, which only deletes,
// passes.
bool AcceptsNumberKeystroke(const AFKeystroke& stroke, char32_t decimal) {
  const std::u32string staying = stroke.Staying();
  const bool has_sign = staying.find('-') != staying.npos;
  // Anything typed at the start would land in front of the sign that stays there.
  if (has_sign && stroke.start == 0 && !stroke.change.empty()) return false;
  // A point counts as a decimal mark too, whatever the style, since CommitNumber leaves points in
  // the value.
  bool has_decimal = staying.find_first_of(std::u32string{decimal, '.'}) != staying.npos;
  for (std::size_t i = 0; i < stroke.change.size(); ++i) {
    const char32_t typed = stroke.change[i];
    // The exchange lets the first mark through and notes it, so a second one fails: "1,2,3" is
    // refused at its second comma. A sign fits only as the very first character of the whole text.
    const bool fits = typed == decimal               ? !std::exchange(has_decimal, true)
                      : typed == '-' || typed == '+' ? stroke.start + i == 0
                                                     : qvIsAsciiDigit(typed);
    if (!fits) return false;
  }
  return true;
}

// Serves AFPercent_Keystroke as well. At the commit the whole value is checked and gets its point;
// before that, only the change is judged.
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
    // The value of the event becomes the whole text with the keystroke in it, not just the change.
    event.SetValue(
        JSStringFromCharacters(stroke.Staying().insert(stroke.start, stroke.change), roots));
  } else {
    event.SetResult(false);
  }
  return true;
}

// Null when there is no number.
JSValue AFMakeNumber(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  if (arguments[0].IsNumber()) return arguments[0];
  if (!arguments[0].IsString()) return JSValue::Null();
  // Scripts may call this outside any field event, so the event is looked for before it is used.
  // Without one, the comma is the mark.
  const bool has_event = roots.Heap().GetGlobalScopeObject()->Get("event", roots).IsObject();
  const char decimal = has_event ? AFEvent(roots).GetDecimalMark() : ',';
  const std::optional<AFAmount> amount = AFReadAmount(JSToText(arguments[0], roots), decimal);
  return amount ? JSValue(amount->ToNumber()) : JSValue::Null();
}

constexpr JSMethod number_functions[] = {
    {"AFMakeNumber", 1, AFMakeNumber},
    {"AFNumber_Format", 2, AFNumber_Format},
    {"AFNumber_Keystroke", 2, AFNumber_Keystroke},
    {"AFPercent_Format", 2, AFPercent_Format},
    {"AFPercent_Keystroke", 2, AFNumber_Keystroke},
};

}  // namespace

std::span<const JSMethod> AFNumberFunctions() {
  return number_functions;
}
