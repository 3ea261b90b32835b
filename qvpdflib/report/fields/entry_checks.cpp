/*
 * Turns the keystroke and validation scripts of a field into a phrase such as "a number from 1 up
 * to 10", and tells the user about an entry that was refused. qvTellRefusal builds its message
 * from qvDescribeChecks, which hands each script to DescribeScript; that looks for a function of
 * the checks table and gives the arguments of the call to its describe function. No script is run
 * for this, they are only searched as text.
 */
#include "report/fields/entry_checks.h"

#include <algorithm>
#include <vector>

#include "report/document/report_doc.h"
#include "report/fields/widgets/widget.h"
#include "report/objects/actions/action.h"
#include "report/objects/actions/stored_action.h"

namespace {

// What stands between the parentheses of a call, without its quotes.
std::vector<std::string> ReadArguments(const std::string& script, std::size_t call) {
  // Without a parenthesis, find gives npos and begin becomes the script's length, so the loop sees
  // nothing. The script holds at least the function's name, so size() - 1 can't wrap around.
  const std::size_t begin = std::min(script.find('(', call), script.size() - 1) + 1;
  std::vector<std::string> arguments{{}};
  char quote = 0;
  for (const char character : script.substr(begin)) {
    if (quote == 0 && character == ')') break;
    if (quote == 0 && character == ',') {
      arguments.emplace_back();
    } else if (character == quote) {
      quote = 0;
    } else if (quote == 0 && (character == '"' || character == '\'')) {
      quote = character;
    } else if (quote != 0 || character != ' ') {
      arguments.back() += character;
    }
  }
  // The describe functions read up to arguments[3] without asking for the size; what the call
  // leaves out reads as empty.
  arguments.resize(std::max<std::size_t>(arguments.size(), 4));
  return arguments;
}

using Words = std::vector<std::string>;

std::string DescribeNumber(const Words& arguments) {
  const bool has_comma = arguments[1] == "2" || arguments[1] == "3";
  return has_comma ? "a number like 1234,5" : "a number like 1234.5";
}

std::string DescribeRange(const Words& arguments) {
  const std::string least = arguments[0] == "true" ? " from " + arguments[1] : "";
  const std::string most = arguments[2] == "true" ? " up to " + arguments[3] : "";
  return "a number" + least + most;
}

std::string DescribeSpecial(const Words& arguments) {
  constexpr const char* kinds[] = {"5 digits", "9 digits", "7 or 10 digits", "9 digits"};
  // The argument 2 gives "7 or 10 digits". One that isn't a single character gives 4, and any
  // character but 0 to 3 gives 4 or more, those below '0' by wrapping around, so all of these end
  // in an empty text.
  const std::size_t kind = arguments[0].size() == 1 ? arguments[0][0] - std::size_t{'0'} : 4;
  return kind < std::size(kinds) ? kinds[kind] : "";
}

std::string DescribeMask(const Words& arguments) {
  return "a text like " + arguments[0] + ", where 9 is a digit, A a letter and X anything";
}

struct Check {
  const char* function;
  std::string (*describe)(const Words& arguments);
};
// The first row found in a script wins, so a longer name must stand before its own beginning:
// AFDate_Keystroke is also found within AFDate_KeystrokeEx, and the format would be lost.
constexpr Check checks[] = {
    {"AFNumber_Keystroke", DescribeNumber},
    {"AFPercent_Keystroke", DescribeNumber},
    {"AFDate_KeystrokeEx", [](const Words& given) { return "a date like " + given[0]; }},
    {"AFDate_Keystroke", [](const Words&) { return std::string("a date"); }},
    {"AFTime_KeystrokeEx", [](const Words& given) { return "a time like " + given[0]; }},
    {"AFTime_Keystroke", [](const Words&) { return std::string("a time like 13:05"); }},
    {"AFSpecial_KeystrokeEx", DescribeMask},
    {"AFSpecial_Keystroke", DescribeSpecial},
    {"AFRange_Validate", DescribeRange},
};

std::string DescribeScript(const std::string& script) {
  constexpr std::size_t longest = 200;
  for (const Check& check : checks) {
    const std::size_t call = script.find(check.function);
    if (call != script.npos) return check.describe(ReadArguments(script, call));
  }
  const std::size_t begin = std::min(script.find_first_not_of(" \t\r\n"), script.size());
  // A script on one line makes this npos less begin, which longest then cuts to 200 bytes.
  const std::size_t length = script.find_first_of("\r\n", begin) - begin;
  return "what its script accepts: " + script.substr(begin, std::min(length, longest));
}

}  // namespace

std::string qvDescribeChecks(qvFieldEx& field) {
  using enum qvFieldEx::Trigger;
  std::string text;
  for (const qvFieldEx::Trigger trigger : {Keystroke, Validate}) {
    const auto* const action =
        dynamic_cast<qvJavaScriptAction*>(qvFindAction(field, field.GetActionReference(trigger)));
    const std::string script = action ? action->GetScript().ToUTF8() : "";
    if (!script.empty()) text += (text.empty() ? "" : ", and ") + DescribeScript(script);
  }
  return text;
}

// Most scripts that refuse an entry say nothing, and it would be gone without a word.
void qvTellRefusal(qvFieldWidget& widget, const qvString& entry, int alerts_before) {
  constexpr int warning = 1, only_ok = 0, confirmed = 1;
  // A script that ran for the entry may have removed the widget, and then there is no host to
  // tell.
  if (!widget.IsInDocument()) return;
  qvContainerRef& host = widget.GetDocument()->topDocument().GetContainer();
  if (host->GetAlertCount() != alerts_before) return;
  qvFieldEx& field = widget.GetField();
  // A password isn't repeated in the alert.
  const bool is_shown = !entry.IsEmpty() && !field.Has(PDFFieldFlag::Password);
  const std::string checks = qvDescribeChecks(field);
  host->Fire_Alert("The form refuses " + (is_shown ? '"' + entry.ToUTF8() + '"' : "this entry") +
                       (checks.empty() ? "" : "; it takes " + checks),
                   warning, only_ok, "", confirmed);
}
