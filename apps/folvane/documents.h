// What most commands do with their document.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "apps/folvane/arguments.h"
#include "managed/folvane.h"

// The first file, with --password. Throws Failure. Of a PostScript job that fails on a late page,
// it has the pages until there; that is told, and the program ends as after a failure.
Varkel::Folvane::IqvDocument OpenDocument(
    const Arguments& arguments,
    Varkel::Folvane::IqvActionCategoriesConstants actions =
        Varkel::Folvane::IqvActionCategoriesConstants::qvActionCategoryAll);
// The same into a document that has its handlers already. Its scripts neither print nor write
// files.
void OpenInto(Varkel::Folvane::IqvDocument& document, const Arguments& arguments);
// Tells what its scripts print, failures among it; to be called before it is opened.
void TellConsole(Varkel::Folvane::IqvDocument& document, const std::string& file);
// Without a form, as the document likes. Tells what went wrong so far and what the save warned of;
// throws Failure.
void SaveDocument(Varkel::Folvane::IqvDocument& document, const std::string& target,
                  std::optional<Varkel::Folvane::IqvSaveForm> form = {});
// What a save has changed or left out, or why a signature couldn't be made; without what was known
// before.
void TellLog(const Varkel::Folvane::IqvDocument& document, const std::string& file,
             const std::string& known = {});
// An attribute of the document; a list has commas between its members. Throws UsageError.
void SetDocumentAttribute(Varkel::Folvane::IqvDocument& document,
                          const Arguments::Setting& setting);

// What could not be read or drawn so far: "page 2: F1: no such font (7 times)"; and whether scripts
// were ended.
std::vector<std::string> DescribeErrors(const Varkel::Folvane::IqvDocument& document);
// The same as warnings on standard error.
void TellErrors(const Varkel::Folvane::IqvDocument& document, const std::string& file);
// At the end of a command that has shown what could be read. Throws Failure when that wasn't all,
// or didn't arrive.
void FinishOutput(const Varkel::Folvane::IqvDocument& document, const std::string& file);
