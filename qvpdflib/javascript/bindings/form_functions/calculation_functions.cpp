// AFSimple and AFSimple_Calculate: sums, products and their like.
#include <algorithm>
#include <numeric>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/form_functions/af_event.h"
#include "javascript/bindings/form_functions/field_amounts.h"
#include "javascript/bindings/form_functions/form_functions.h"
#include "javascript/bindings/script_context.h"
#include "platform/text.h"
#include "report/document/report_doc.h"
#include "report/fields/field.h"

namespace {

// Of at least one number.
double Combine(std::string_view operation, const std::vector<double>& numbers) {
  const double sum = std::accumulate(numbers.begin(), numbers.end(), 0.0);
  if (operation == "SUM") return sum;
  if (operation == "AVG") return sum / static_cast<double>(numbers.size());
  if (operation == "PRD")
    return std::accumulate(numbers.begin(), numbers.end(), 1.0, std::multiplies());
  if (operation == "MIN") return std::ranges::min(numbers);
  return operation == "MAX" ? std::ranges::max(numbers) : 0;
}

// Without the noise of binary fractions: 0.1 and 0.2 are 0.3.
std::string WriteResult(double number) {
  std::string text = AFWriteNumber(number);
  if (text.find('.') == text.npos) return text;
  text.resize(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text;
}

// A calculation that leaves the answer alone gets it as its value.
JSValue AFSimple(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedArguments(arguments, 3, roots);
  const std::string_view operation = JSToText(arguments[0], roots);
  const std::vector numbers{arguments[1].ToNumber(roots), arguments[2].ToNumber(roots)};
  const double result = Combine(operation, numbers);
  const AFEvent event(roots);
  if (event.IsCalculation()) event.SetValue(WriteResult(result));
  return result;
}

// The values of fields. An empty one counts as 0, also for a product and a mean.
class FieldNumbers {
 public:
  FieldNumbers(char decimal, JSLocalRoots& roots) : decimal_(decimal), roots_(roots) {}

  const std::vector<double>& Get() const { return numbers_; }

  // An array of names, or a text with commas between them.
  void AddArgument(JSValue argument) {
    JSArray* const names = JSCast<JSArray>(argument);
    if (!names) return AddList(JSToText(argument, roots_));
    JSForEach(*names, roots_, [&](JSValue element, JSLocalRoots& turn) {
      // The name of a field may have a comma too.
      if (const std::string_view name = JSToText(element, turn); !AddField(name)) AddList(name);
    });
  }

 private:
  static constexpr std::string_view blanks = " \t\r\n";

  void AddList(std::string_view list) {
    while (!list.empty()) {
      const std::string_view name = list.substr(0, list.find(','));
      if (!AddField(name)) AddField(JSTrimCharacters(name, blanks));
      list.remove_prefix(std::min(name.size() + 1, list.size()));
    }
  }

  // A field that holds others stands for all of them. False when there is none of that name.
  bool AddField(std::string_view name) {
    qvFieldEx* const field = JSNeedDocument(roots_)->FindFieldByFullName(qvString::FromUTF8(name));
    if (!field) return false;
    std::vector<qvFieldEx*> terminals;
    field->HasFieldWidgets() ? terminals.push_back(field) : field->CollectTerminalFields(terminals);
    roots_.Heap().CountMemory(terminals.size() * sizeof(double));
    for (qvFieldEx* const terminal : terminals)
      numbers_.push_back(AFFieldNumber(*terminal, decimal_, roots_));
    return true;
  }

  char decimal_;
  JSLocalRoots& roots_;
  std::vector<double> numbers_;
};

JSValue AFSimple_Calculate(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedAtLeast(arguments, 2, roots);
  const std::string_view operation = JSToText(arguments[0], roots);
  const AFEvent event(roots);
  // "1,234" in a plain field is a thousand for a total that is shown with points.
  FieldNumbers numbers(event.GetDecimalMark(), roots);
  for (const JSValue argument : arguments.From(1))
    numbers.AddArgument(argument);
  event.SetValue(numbers.Get().empty() ? "" : WriteResult(Combine(operation, numbers.Get())));
  return true;
}

constexpr JSMethod calculation_functions[] = {{"AFSimple", 2, AFSimple},
                                              {"AFSimple_Calculate", 2, AFSimple_Calculate}};

}  // namespace

std::span<const JSMethod> AFCalculationFunctions() {
  return calculation_functions;
}
