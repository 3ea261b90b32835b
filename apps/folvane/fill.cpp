// folvane fill: enters values as a user would, so that the scripts of the form run.
#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"
#include "apps/folvane/fields.h"
#include "apps/folvane/messages.h"

using namespace Varkel::Folvane;

namespace {

// Nobody is there to answer, so an alert counts as confirmed.
void TellWhatScriptsSay(IqvDocument& document, const std::string& file) {
  constexpr int confirmed = 1;
  document.Events().Alert.Add([file](IqvEventSender*, IqvAlertEventArgs& alert) {
    Tell(file, "alert: " + alert.message);
    return confirmed;
  });
  document.Events().JSConsolePrintLn.Add(
      [file](IqvEventSender*, IqvJSConsolePrintLnEventArgs& line) {
        Tell(file, "script: " + line.text);
        return 1;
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

void EnterValue(const IqvDocument& document, const std::string& file,
                const Arguments::Setting& entry) {
  const IqvObject field = document.ObjectByName(entry.name);
  const IqvAttribute value = field ? field.Attribute("EnteredValue") : IqvAttribute();
  if (!value) {
    const std::string fields = DescribeFields(document);
    throw Failure(entry.name, fields.empty() ? "the document has no fields to fill"
                                             : "no such field; the form has" + fields);
  }
  if (!field.Attribute("Editable").Value().ToBool()) throw Failure(entry.name, "is read-only");
  if (value.SetValue(entry.value)) return;
  TellErrors(document, file);
  const std::string choices = DescribeChoices(field);
  throw Failure(entry.name,
                choices.empty() ? "the form refuses this value" : "takes only " + choices);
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
  TellWhatScriptsSay(document, file);
  OpenInto(document, arguments);
  CheckScriptTime(document, file);
  document.Attribute("UndoRedoEnabled").SetValue(false);
  for (const std::string& word : words) {
    EnterValue(document, file, ReadEntry(document, word));
    CheckScriptTime(document, file);
  }
  // The last scripts run while it is saved; this is asked after them and before the first byte.
  document.Events().SavePage.Add([&](IqvEventSender*, IqvEventArgs&) {
    CheckScriptTime(document, file);
    return 1;
  });
  SaveDocument(document, target);
  return 0;
}
