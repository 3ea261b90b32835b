// folvane sign: saves a signed copy.
#include <map>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"
#include "apps/folvane/messages.h"

using namespace Varkel::Folvane;

int SignDocument(const Arguments& arguments) {
  if (!arguments.Has("--certificate")) throw UsageError("--certificate", "is needed");
  const int mode = arguments.Number("--mode", 0, 0);
  if (mode > 2) throw UsageError("--mode", "is 0, 1 or 2");
  // The two maps are both the defaults and the list of names that --set may use: "Left=72"
  // replaces the 0 there, and a name in neither map is refused. A new setting therefore needs an
  // entry here and a use below.
  std::map<std::string, std::string> texts = {{"Reason", ""},     {"Location", ""},
                                              {"StoreName", ""},  {"FileName", ""},
                                              {"DateFormat", ""}, {"TimeStampServerUrl", ""}};
  std::map<std::string, int> numbers = {
      {"Page", 1}, {"Left", 0}, {"Top", 0}, {"Width", 0}, {"Height", 0}};
  for (const auto& [name, value] : arguments.Settings()) {
    if (texts.contains(name))
      texts[name] = value;
    else if (numbers.contains(name))
      numbers[name] = Arguments::ReadNumber(name, value, -1);
    else
      throw UsageError(name, "is nothing that a signature has");
  }
  // Set through the library and not the document, before any document is opened, and also when the
  // text is empty.
  qvFolvaneLib::OverrideSetting("Signatures", "TimeStampServerUrl", texts["TimeStampServerUrl"]);

  IqvDocument document = OpenDocument(arguments);
  if (!document.CanFillForms())
    throw Failure(arguments.Files()[0], "may not be signed without its owner's password");
  constexpr int shows_all = 255;
  // The mode stands above the lowest eight bits, which shows_all fills: mode 1 gives 255 + 256 =
  // 511, and mode 2 gives 767.
  if (!document.DigitalSignatureEx(
          arguments.Option("--certificate"), texts["Reason"], texts["FileName"], texts["Location"],
          numbers["Page"], numbers["Left"], numbers["Top"], numbers["Width"], numbers["Height"],
          shows_all | mode << 8, texts["StoreName"], texts["DateFormat"])) {
    // The log is told first, since the failure thrown next gives no reason of its own.
    TellLog(document, arguments.Files()[0]);
    throw Failure(arguments.Files()[0], "cannot be signed");
  }
  SaveDocument(document, arguments.Files()[1]);
  // Only for who left the choice open; an explicit "--mode 0" signs the same way without this
  // remark.
  if (!arguments.Has("--mode"))
    Tell(arguments.Files()[1], "signed with SHA-1; --mode 1 takes SHA-256 and a time stamp");
  return 0;
}
