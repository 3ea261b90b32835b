/*
 * Finds the number that a field's value stands for. A text that reads as a plain number from end
 * to end is taken at once; otherwise it is read as an amount, with the decimal mark that the
 * field's format or keystroke script names, or else the caller's. The scripts are only searched as
 * text, not run.
 */
#include "javascript/bindings/form_functions/field_amounts.h"

#include <algorithm>

#include "javascript/bindings/util/separator_style.h"
#include "javascript/engine/memory/heap.h"
#include "platform/text.h"
#include "report/fields/kinds/choice_field.h"
#include "report/objects/actions/action.h"
#include "report/objects/actions/stored_action.h"

namespace {

std::string ReadFieldScript(qvFieldEx& field, qvFieldEx::Trigger trigger) {
  qvAction* const action = qvFindAction(field, field.GetActionReference(trigger));
  const auto* const script = dynamic_cast<const qvJavaScriptAction*>(action);
  return script ? script->GetScript().ToUTF8() : std::string();
}

}  // namespace

qvString JSExportedText(const qvFieldEx& field) {
  const auto* const choice = dynamic_cast<const qvChoiceField*>(&field);
  return choice ? choice->GetExportedText() : field.GetValue();
}

// The second argument of AFNumber_Format and its like says it.
std::optional<char> AFFindDecimalMark(qvFieldEx& field, JSLocalRoots& roots) {
  using enum qvFieldEx::Trigger;
  for (const qvFieldEx::Trigger trigger : {Format, Keystroke}) {
    const std::string script = ReadFieldScript(field, trigger);
    roots.Heap().CountWork(script.size());
    // A name that isn't found gives npos, the largest value, so the minimum is the call that is
    // there. If both are missing, the search for the comma starts at npos and fails too.
    const std::size_t call = std::min(script.find("AFNumber_"), script.find("AFPercent_"));
    const std::size_t comma = script.find(',', call);
    if (comma != script.npos)
      return JSSeparatorStyle(ReadInteger(std::string_view(script).substr(comma + 1))).decimal;
  }
  return std::nullopt;
}

double AFFieldNumber(qvFieldEx& field, char decimal, JSLocalRoots& roots) {
  const std::string text = JSExportedText(field).ToUTF8();
  roots.Heap().CountWork(text.size());
  std::size_t used = 0;
  const double number = ReadNumber(text, &used);
  // A number with something behind it, such as "12 kg", doesn't count as read.
  if (used == text.size()) return number;
  const auto amount = AFReadAmount(text, AFFindDecimalMark(field, roots).value_or(decimal));
  return amount.value_or(AFAmount()).ToNumber();
}
