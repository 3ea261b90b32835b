#include "apps/folvane/save.h"

#include <csignal>

using Varkel::Folvane::IqvSaveForm;

bool ReadSaveOptions(const Arguments& arguments, SaveOptions& options) {
  const std::string form = arguments.Option("--form", "compressed");
  if (form == "classic")
    options.form = IqvSaveForm::Classic;
  else if (form == "linearized")
    options.form = IqvSaveForm::Linearized;
  else if (form != "compressed")
    return false;

  const std::string length = arguments.Option("--encrypt");
  const bool has_password =
      !arguments.Option("--user").empty() || !arguments.Option("--owner").empty();
  if (length == "40" || length == "128" || length == "256") options.key_length = std::stoi(length);
  // Passwords without encryption are as wrong as encryption without one.
  return has_password == (options.key_length != 0) && (length.empty() || options.key_length != 0);
}

int SaveCopy(const Arguments& arguments, const SaveOptions& options) {
  const std::string& file = arguments.Files()[0];
  const std::string& target = arguments.Files()[1];
  // A pipe that nobody reads is an error like others.
  std::signal(SIGPIPE, SIG_IGN);
  Varkel::Folvane::IqvDocument document;
  if (!document.Open(file, arguments.Option("--password")))
    return Fail(file, document.OpenErrorText());
  if (options.key_length != 0) {
    document.Encrypt(arguments.Option("--owner"), arguments.Option("--user"),
                     Varkel::Folvane::IqvPermissions::qvPermissionsAll, options.key_length);
  }
  if (!document.Save(target, options.form)) return Fail(target, document.SaveErrorText());
  return 0;
}
