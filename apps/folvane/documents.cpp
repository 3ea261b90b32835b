/*
 * Opens a document for a command, sets attributes on it, saves it, and turns what the library
 * recorded into lines for the user. OpenDocument makes the document, applies the settings that
 * must come first and hands it to OpenInto, which adds its handlers before it calls Open. Later
 * the Errors attribute is read through DescribeErrors, from which both TellMissingPages and
 * TellErrors take their lines; they share one prefix, so that a line told at opening isn't told
 * twice. A bad setting leaves as UsageError, a file that fails as Failure.
 */
#include "apps/folvane/documents.h"

#include <algorithm>
#include <charconv>
#include <iostream>
#include <sstream>

#include "apps/folvane/messages.h"

using namespace Varkel::Folvane;

namespace {

// Digits are looked at but never converted, so a long number can't overflow: "0" and "000" are
// false, "2" and "010" true. A sign, a blank or an empty value is refused.
bool ReadSwitch(const Arguments::Setting& setting) {
  const std::string& text = setting.value;
  if (text == "true" || text == "True") return true;
  if (text == "false" || text == "False") return false;
  if (text.empty() || text.find_first_not_of("0123456789") != text.npos)
    throw UsageError(setting.name, "needs 0 or 1");
  return text.find_first_not_of('0') != text.npos;
}

// The type Array doesn't tell texts from numbers, so the value that the attribute holds now
// decides: Strings are split and kept as texts, any other Array is read as integers. Types that
// are neither Boolean nor a list get the text as it stands, and SetValue decides whether to take
// it.
IqvValue ValueFor(const IqvAttribute& attribute, const Arguments::Setting& setting) {
  if (attribute.Type() == IqvAttributeType::Boolean) return ReadSwitch(setting);
  if (std::holds_alternative<IqvValue::Strings>(attribute.Value().Get()))
    return SplitAtCommas(setting.value);
  if (attribute.Type() != IqvAttributeType::Array) return setting.value;
  IqvValue::Integers numbers;
  for (const std::string& member : SplitAtCommas(setting.value)) {
    const char* const end = member.data() + member.size();
    // Both results are needed: "12x" reads 12 without an error but stops before the end, while a
    // number too large for its type is read to the end and gives an error.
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
    // Names that are unknown or lack the bit are passed over silently. The export command sets its
    // settings once more after opening, and there an unknown name is refused.
    const IqvAttribute attribute = document.Attribute(setting.name);
    if (attribute && (attribute.Options() & is_global)) SetDocumentAttribute(document, setting);
  }
}

// Files, mails and addresses are for a host with a user, who would be asked.
void RefuseRequests(IqvDocument& document, const std::string& file) {
  constexpr int refused = 0;
  IqvEvents& events = document.Events();
  // Each handler has its own copy of the name, because it runs after this function has returned.
  events.ChooseFileDialog.Add([file](IqvEventSender*, IqvChooseFileDialogEventArgs& request) {
    Tell(file, "its script may not write " + request.defaultFileName);
    return refused;
  });
  events.SendEmail.Add([file](IqvEventSender*, IqvEmailEventArgs& mail) {
    Tell(file, "its script may not send a mail to " + mail.cTo);
    return refused;
  });
  events.ClickHyperlink.Add([file](IqvEventSender*, IqvEventArgs& link) {
    Tell(file, "it may not open " + link.hyperlink);
    return refused;
  });
}

// What DescribeErrors makes of an error without a page number whose object is "Document" and whose
// attribute is "Pages". If the way it joins these parts changes, this must change too.
constexpr std::string_view missing_pages = "Document: Pages: ";

// First of all and in every command, because what is made of the file will lack them too.
void TellMissingPages(const IqvDocument& document, const std::string& file) {
  for (const std::string& line : DescribeErrors(document)) {
    if (line.starts_with(missing_pages))
      Tell(file, "warning: " + line.substr(missing_pages.size()));
  }
}

}  // namespace

IqvDocument OpenDocument(const Arguments& arguments, IqvActionCategoriesConstants actions) {
  IqvDocument document;
  // Set before the file is opened, so that the limit holds for what the document does on opening.
  document.SetAllowedActionCategories(actions);
  ApplyProcessSettings(document, arguments);
  OpenInto(document, arguments);
  return document;
}

void OpenInto(IqvDocument& document, const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  document.Attribute("AllowScriptPrinting").SetValue(false);
  RefuseRequests(document, file);
  document.Events().ProcessingProgress.Add(
      [](IqvEventSender*, const IqvEventArgsProcessingProgress& work) {
        ShowProgress(work.TotalSteps, work.CurrentStep);
        return 1;
      });
  if (document.Open(file, arguments.Option("--password"))) {
    // Open succeeds for such a file, so this has to be asked separately.
    if (document.HasOnlyFormData())
      throw Failure(file, "has only the values of a form, and no page");
    return TellMissingPages(document, file);
  }
  // Open has answered false here as well, but the pages read until then can be used.
  if (document.OpenError() == IqvOpenError::Incomplete)
    return TellPartialFailure(file, document.OpenErrorText());
  // Only somebody who gave no password is pointed to the option; after a wrong one the library's
  // own text is told.
  if (document.OpenError() == IqvOpenError::WrongPassword && !arguments.Has("--password"))
    throw Failure(file, "needs a password (--password)");
  throw Failure(file, document.OpenErrorText());
}

void TellConsole(IqvDocument& document, const std::string& file) {
  document.Events().JSConsolePrintLn.Add(
      [file](IqvEventSender*, IqvJSConsolePrintLnEventArgs& line) {
        Tell(file, "script: " + line.text);
        return 1;
      });
}

void TellLog(const IqvDocument& document, const std::string& file, const std::string& known) {
  std::string log = document.Attribute("Log").Value().ToString();
  // With "a" known and a log of "a" and "b", only "b" is told. A log that no longer starts with
  // the known part is told whole.
  if (log.starts_with(known)) log.erase(0, known.size());
  std::istringstream lines(log);
  for (std::string line; std::getline(lines, line);) {
    if (line.ends_with('\r')) line.pop_back();
    if (!line.empty()) Tell(file, line);
  }
}

void SaveDocument(IqvDocument& document, const std::string& target,
                  std::optional<IqvSaveForm> form) {
  const std::string known_log = document.Attribute("Log").Value().ToString();
  const bool is_saved = form ? document.Save(target, *form) : document.Save(target);
  // Log and errors are told before the result is looked at, so that the reasons for a failed save
  // are seen too.
  TellLog(document, target, known_log);
  TellErrors(document, target);
  if (!is_saved) throw Failure(target, document.SaveErrorText());
}

void SetDocumentAttribute(IqvDocument& document, const Arguments::Setting& setting) {
  const IqvAttribute attribute = document.Attribute(setting.name);
  if (!attribute) throw UsageError(setting.name, "is no attribute of a document");
  if (!attribute.SetValue(ValueFor(attribute, setting)))
    throw UsageError(setting.name, "can't be set to " + setting.value);
}

// One font that is missing can be missed on each page.
std::vector<std::string> DescribeErrors(const IqvDocument& document) {
  // text is shown as the first error of its kind had it; kind is the key by which later ones are
  // counted.
  struct Line {
    std::string text;
    std::string kind;
    int count = 0;
  };
  std::vector<Line> lines;
  for (const IqvObject& error : document.Attribute("Errors").Value().ToObjects()) {
    const int page = error.Attribute("PageNumber").Value().ToInt();
    Line line{page ? "page " + std::to_string(page) : "", {}};
    for (const char* name : {"ObjectName", "AttributeName", "AdditionalInfo"}) {
      line.kind = error.Attribute(name).Value().ToString();
      if (!line.kind.empty()) line.text += (line.text.empty() ? "" : ": ") + line.kind;
    }
    // The loop leaves AdditionalInfo in kind, even when it is empty. So the same info on pages 2
    // and 5 becomes one line, that of page 2, with "(2 times)". Without any info the whole text is
    // the key, page included, and only exact repeats are joined.
    if (line.kind.empty()) line.kind = line.text;
    auto known = std::ranges::find(lines, line.kind, &Line::kind);
    // insert answers where the new line is; the old iterator is no longer valid then.
    if (known == lines.end()) known = lines.insert(known, std::move(line));
    ++known->count;
  }
  std::vector<std::string> texts;
  for (const auto& [text, kind, count] : lines)
    texts.push_back(count == 1 ? text : text + " (" + std::to_string(count) + " times)");
  if (document.ScriptsRanOutOfTime())
    texts.emplace_back("its scripts ran for too long and were ended; values may be wrong");
  return texts;
}

void TellErrors(const IqvDocument& document, const std::string& file) {
  const bool is_incomplete = document.OpenError() == IqvOpenError::Incomplete;
  for (const std::string& line : DescribeErrors(document)) {
    // TellMissingPages has told the first sort at opening, and TellPartialFailure was given the
    // same OpenErrorText as the second.
    const bool was_told = line.starts_with(missing_pages) ||
                          (is_incomplete && line.ends_with(document.OpenErrorText()));
    if (!was_told) Tell(file, "warning: " + line);
  }
}

void FinishOutput(const IqvDocument& document, const std::string& file) {
  if (const std::string loss = document.ReadErrorText(); !loss.empty()) throw Failure(file, loss);
  // Output waits in a buffer, so a full disk may show only at this flush.
  if (!std::cout.flush()) throw Failure(file, "the output can't be written");
}
