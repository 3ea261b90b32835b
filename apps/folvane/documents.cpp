#include "apps/folvane/documents.h"

#include <charconv>
#include <iostream>
#include <sstream>

using namespace Varkel::Folvane;

namespace {

IqvValue::Strings SplitAtCommas(const std::string& text) {
  IqvValue::Strings members;
  std::istringstream stream(text);
  for (std::string member; std::getline(stream, member, ',');)
    members.push_back(member);
  return members;
}

bool ReadSwitch(const Arguments::Setting& setting) {
  const std::string& text = setting.value;
  if (text == "true" || text == "True") return true;
  if (text == "false" || text == "False") return false;
  if (text.empty() || text.find_first_not_of("0123456789") != text.npos)
    throw UsageError(setting.name, "needs 0 or 1");
  return text.find_first_not_of('0') != text.npos;
}

IqvValue ValueFor(const IqvAttribute& attribute, const Arguments::Setting& setting) {
  if (attribute.Type() == IqvAttributeType::Boolean) return ReadSwitch(setting);
  if (std::holds_alternative<IqvValue::Strings>(attribute.Value().Get()))
    return SplitAtCommas(setting.value);
  if (attribute.Type() != IqvAttributeType::Array) return setting.value;
  IqvValue::Integers numbers;
  for (const std::string& member : SplitAtCommas(setting.value)) {
    const char* const end = member.data() + member.size();
    const auto read = std::from_chars(member.data(), end, numbers.emplace_back());
    if (read.ec != std::errc() || read.ptr != end)
      throw UsageError(setting.name, "needs whole numbers with commas between them");
  }
  return numbers;
}

// Some of them say how a file is read.
void ApplyProcessSettings(IqvDocument& document, const Arguments& arguments) {
  constexpr std::uint32_t is_global = 0x80;
  for (const Arguments::Setting& setting : arguments.Settings()) {
    const IqvAttribute attribute = document.Attribute(setting.name);
    if (attribute && (attribute.Options() & is_global)) SetDocumentAttribute(document, setting);
  }
}

}  // namespace

IqvDocument OpenDocument(const Arguments& arguments, IqvActionCategoriesConstants actions) {
  IqvDocument document;
  document.SetAllowedActionCategories(actions);
  ApplyProcessSettings(document, arguments);
  OpenInto(document, arguments);
  return document;
}

void OpenInto(IqvDocument& document, const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  document.Attribute("AllowScriptPrinting").SetValue(false);
  document.Events().ChooseFileDialog.Add([](IqvEventSender*, auto&) { return 0; });
  if (document.Open(file, arguments.Option("--password"))) return;
  if (document.OpenError() == IqvOpenError::WrongPassword && !arguments.Has("--password"))
    throw Failure(file, "needs a password (--password)");
  throw Failure(file, document.OpenErrorText());
}

// What a save has changed or left out, so that the file is what was asked for.
static void TellLog(const IqvDocument& document, const std::string& file,
                    const std::string& known) {
  std::string log = document.Attribute("Log").Value().ToString();
  if (log.starts_with(known)) log.erase(0, known.size());
  std::istringstream lines(log);
  for (std::string line; std::getline(lines, line);) {
    if (line.ends_with('\r')) line.pop_back();
    if (!line.empty()) std::cerr << "folvane: " << file << ": " << line << '\n';
  }
}

void SaveDocument(IqvDocument& document, const std::string& target,
                  std::optional<IqvSaveForm> form) {
  const std::size_t known_errors = DescribeErrors(document).size();
  const std::string known_log = document.Attribute("Log").Value().ToString();
  const bool is_saved = form ? document.Save(target, *form) : document.Save(target);
  TellLog(document, target, known_log);
  if (!is_saved) throw Failure(target, document.SaveErrorText());
  TellErrors(document, target, known_errors);
}

void SetDocumentAttribute(IqvDocument& document, const Arguments::Setting& setting) {
  const IqvAttribute attribute = document.Attribute(setting.name);
  if (!attribute) throw UsageError(setting.name, "is no attribute of a document");
  if (!attribute.SetValue(ValueFor(attribute, setting)))
    throw UsageError(setting.name, "can't be set to " + setting.value);
}

std::vector<std::string> DescribeErrors(const IqvDocument& document) {
  std::vector<std::string> lines;
  for (const IqvObject& error : document.Attribute("Errors").Value().ToObjects()) {
    const int page = error.Attribute("PageNumber").Value().ToInt();
    std::string& line = lines.emplace_back(page ? "page " + std::to_string(page) : "");
    for (const char* name : {"ObjectName", "AttributeName", "AdditionalInfo"}) {
      const std::string part = error.Attribute(name).Value().ToString();
      if (!part.empty()) line += (line.empty() ? "" : ": ") + part;
    }
  }
  return lines;
}

void TellErrors(const IqvDocument& document, const std::string& file, std::size_t first) {
  std::cout.flush();
  const std::vector<std::string> lines = DescribeErrors(document);
  for (const std::string& line : std::span(lines).subspan(first))
    std::cerr << "folvane: " << file << ": warning: " << line << "\n";
}

int FinishOutput(const std::string& file) {
  return std::cout.flush() ? 0 : Fail(file, "the output can't be written");
}
