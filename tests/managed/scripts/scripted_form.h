// Forms with scripts, written on the spot and opened as a host opens them.
#pragma once

#include <map>

#include "tests/managed/host.h"

struct FormField {
  std::string name;
  std::map<std::string, std::string> scripts = {};  // by their keys: K, F, V, C, Bl ...
  std::string keys = "/FT /Tx";
  int page = 0;  // from 0
};

struct FormFile {
  std::vector<FormField> fields = {};     // calculated in this order
  std::string script = {};                // runs when it opens
  std::vector<std::string> pages = {""};  // more keys of each; they are the objects from 3 on
  std::string catalog_keys = {};
  // The objects from 1000 on. Some may be more fields, and some more annotations of the first page.
  std::vector<std::string> objects = {};
  std::string more_fields = {};
  std::string more_annotations = {};

  std::string Write() const;
};

std::string ScriptAction(const std::string& script);

// The file is form.pdf in a folder of its own.
class ScriptedForm {
 public:
  explicit ScriptedForm(const FormFile& file, int time_limit = 60000);

  bool Enter(const std::string& field, const std::string& text);
  std::string Value(const std::string& field) const;
  // As the first page shows it.
  std::string Shown();
  // Runs a script of the document, and answers what the console gets meanwhile.
  std::string Run(const std::string& script);
  std::string TakeConsole() { return std::exchange(console_, {}); }

  // Each pair is a script, and its value as text or the name and message of what it throws.
  using Cases = std::vector<std::pair<std::string, std::string>>;
  void Expect(const Cases& cases);

  TemporaryFolder folder;
  IqvDocument document;

 private:
  std::string console_;  // with "|" between the lines
};
