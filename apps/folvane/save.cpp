#include "apps/folvane/save.h"

#include <csignal>

using Varkel::Folvane::IqvSaveForm;

bool ReadSaveOptions(const Arguments& arguments, SaveOptions& options) {
  constexpr std::pair<std::string_view, IqvSaveForm> forms[] = {
      {"classic", IqvSaveForm::Classic},
      {"compressed", IqvSaveForm::Compressed},
      {"linearized", IqvSaveForm::Linearized}};
  const std::string wanted = arguments.Option("--form", "compressed");
  for (const auto& [name, form] : forms) {
    if (wanted != name) continue;
    options.form = form;
    return true;
  }
  return false;
}

int SaveCopy(const Arguments& arguments, const SaveOptions& options) {
  const std::string& file = arguments.Files()[0];
  const std::string& target = arguments.Files()[1];
  // A pipe that nobody reads is an error like others.
  std::signal(SIGPIPE, SIG_IGN);
  Varkel::Folvane::IqvDocument document;
  if (!document.Open(file, arguments.Option("--password")))
    return Fail(file, document.OpenErrorText());
  if (!document.Save(target, options.form)) return Fail(target, document.SaveErrorText());
  return 0;
}
