// folvane fill: enters values as a user would, so that the scripts of the form run.
#include <cctype>
#include <map>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"
#include "apps/folvane/fields.h"
#include "apps/folvane/messages.h"

using namespace Varkel::Folvane;

namespace {

// Nobody is there to answer, so an alert counts as confirmed.
void TellAlerts(IqvDocument& document, const std::string& file) {
  constexpr int confirmed = 1;
  document.Events().Alert.Add([file](IqvEventSender*, IqvAlertEventArgs& alert) {
    Tell(file, "alert: " + alert.message);
    return confirmed;
  });
}

// The name of a field may have a "=" too.
Arguments::Setting ReadEntry(const IqvDocument& document, const std::string& word) {
  for (auto sign = word.find('='); sign != word.npos; sign = word.find('=', sign + 1)) {
    if (document.ObjectByName(word.substr(0, sign)))
      return {word.substr(0, sign), word.substr(sign + 1)};
  }
  return Arguments::ReadSetting(word);
}

std::string ValueOf(const IqvObject& field) {
  return field.Attribute("Value").Value().ToString();
}

// Without what scripts like to change: case, marks and blanks.
std::string Bare(const std::string& text) {
  std::string bare;
  for (const char character : text) {
    const auto byte = static_cast<unsigned char>(character);
    if (byte >= 0x80 || std::isalnum(byte)) bare += static_cast<char>(std::tolower(byte));
  }
  return bare;
}

// Is it an amount with a sign before or behind it, or in brackets? Other marks may come and go.
bool IsNegative(const std::string& text) {
  constexpr std::string_view digits = "0123456789";
  const std::size_t first = text.find_first_of(digits);
  const std::size_t last = text.find_last_of(digits);
  if (first == text.npos) return false;
  const std::string_view before = std::string_view(text).substr(0, first);
  const std::string_view behind = std::string_view(text).substr(last + 1);
  return before.find('-') != before.npos || behind == "-" ||
         (before.ends_with('(') && behind.starts_with(')'));
}

bool IsSame(const std::string& entry, const std::string& value) {
  return Bare(entry) == Bare(value) && IsNegative(entry) == IsNegative(value);
}

bool HasScripts(const IqvObject& field) {
  return field.Attribute("KeystrokeAction").Value().ToObject() ||
         field.Attribute("ValidateAction").Value().ToObject();
}

// Has the field taken only the beginning? Of marks alone that may be the work of a script.
bool IsCut(const IqvObject& field, const std::string& entry, const std::string& value) {
  const bool has_limit = field.Attribute("MaxLen").Value().ToInt() > 0 ||
                         field.Attribute("TextClipping").Value().ToBool();
  if (!has_limit || !entry.starts_with(value) || (value.empty() && HasScripts(field))) return false;
  const std::string rest = entry.substr(value.size());
  return HasScripts(field) ? !Bare(rest).empty() : rest.find_first_not_of(" \t\r\n") != rest.npos;
}

bool IsWorkedOut(const IqvObject& field) {
  return field.Attribute("JSType").Value().ToString() == "text" &&
         field.Attribute("CalculateAction").Value().ToObject();
}

// Scripts may write an entry otherwise, but some put the old value back, or none.
void CheckEntry(const IqvObject& field, const Arguments::Setting& entry,
                const std::string& before) {
  std::string value = ValueOf(field);
  if (field.Attribute("JSType").Value().ToString() != "text") return;
  const bool is_cut = IsCut(field, entry.value, value);
  if (!is_cut && IsSame(entry.value, value)) return;
  if (IsWorkedOut(field))
    throw Failure(entry.name, "the form works this value out itself: " + value);
  if (is_cut) throw Failure(entry.name, "has only room for \"" + value + '"');
  // "13:05" may be the "1:05 pm" that was there: then it comes from an empty field, too.
  const IqvAttribute entered = field.Attribute("EnteredValue");
  if (!value.empty() && value == before && entered.SetValue("") && entered.SetValue(entry.value)) {
    value = ValueOf(field);
    if (value == before) return;
  }
  if (Bare(value).empty() || value == before)  // a mask may leave its own marks
    throw Failure(entry.name, "a script of the form drops this value");
}

// Answers the value that the field has then.
std::string EnterValue(const IqvDocument& document, const std::string& file,
                       const Arguments::Setting& entry) {
  const IqvObject field = document.ObjectByName(entry.name);
  const IqvAttribute value = field ? field.Attribute("EnteredValue") : IqvAttribute();
  if (!value) {
    const std::string fields = DescribeFields(document);
    throw Failure(entry.name, fields.empty() ? "the document has no fields to fill"
                                             : "no such field; the form has" + fields);
  }
  if (!field.Attribute("Editable").Value().ToBool()) throw Failure(entry.name, "is read-only");
  const std::string before = ValueOf(field);
  if (!value.SetValue(entry.value) && !IsWorkedOut(field)) {
    TellErrors(document, file);
    const std::string choices = DescribeChoices(document, field);
    const std::string checks = field.Attribute("EntryChecks").Value().ToString();
    if (!choices.empty()) throw Failure(entry.name, "takes only " + choices);
    throw Failure(entry.name,
                  "the form refuses this value" + (checks.empty() ? "" : "; it takes " + checks));
  }
  CheckEntry(field, entry, before);
  return ValueOf(field);
}

// Scripts that later entries have run may have emptied the field again.
void CheckStays(const IqvDocument& document, const std::string& name, const std::string& value) {
  const std::string now = ValueOf(document.ObjectByName(name));
  const auto is_none = [](const std::string& text) { return text.empty() || text == "Off"; };
  if (is_none(now) && !is_none(value))
    throw Failure(name, "a script of the form drops this value again");
}

void CheckScriptTime(const IqvDocument& document, const std::string& file) {
  if (document.ScriptsRanOutOfTime()) throw Failure(file, "its scripts run for too long");
}

}  // namespace

int FillForm(const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  const std::string& target = arguments.Files()[1];
  const auto words = std::span(arguments.Files()).subspan(2);
  for (const std::string& word : words)
    Arguments::ReadSetting(word);

  IqvDocument document;
  TellAlerts(document, file);
  TellConsole(document, file);
  OpenInto(document, arguments);
  CheckScriptTime(document, file);
  if (!document.CanFillForms())
    throw Failure(file, "may not be filled in without its owner's password");
  document.Attribute("UndoRedoEnabled").SetValue(false);
  std::map<std::string, std::string> entered;
  for (const std::string& word : words) {
    const Arguments::Setting entry = ReadEntry(document, word);
    entered[entry.name] = EnterValue(document, file, entry);
    CheckScriptTime(document, file);
  }
  for (const auto& [name, value] : entered)
    CheckStays(document, name, value);
  // The last scripts run while it is saved; this is asked after them and before the first byte.
  document.Events().SavePage.Add([&](IqvEventSender*, IqvEventArgs&) {
    CheckScriptTime(document, file);
    return 1;
  });
  SaveDocument(document, target);
  return 0;
}
