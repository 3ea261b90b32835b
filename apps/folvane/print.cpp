// folvane print: to a printer or into a file.
#include <algorithm>
#include <charconv>
#include <numeric>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"
#include "apps/folvane/formats.h"
#include "apps/folvane/messages.h"

using namespace Varkel::Folvane;

namespace {

// 0 for all but a whole number above that.
int ReadCount(std::string_view text) {
  int number = 0;
  // Letters, an empty text and a number too large for int end in 0 through the error code, "3x"
  // because reading stops before its end, and "-4" through max.
  const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
  return read.ec == std::errc() && read.ptr == text.data() + text.size() ? std::max(number, 0) : 0;
}

// Of "2-5", or of "3".
IqvValue::Integers ReadPageRange(const Arguments& arguments, int page_count) {
  const std::string text = arguments.Option("--pages");
  // "2-5" gives 2 and 5. Without a dash substr takes the whole text, and the first page is also
  // the last. "5-" reads 0 as its last page and is refused below.
  const std::size_t dash = text.find('-');
  const int first = ReadCount(text.substr(0, dash));
  const int last = dash == std::string::npos ? first : ReadCount(text.substr(dash + 1));
  if (first == 0 || last < first) throw UsageError("--pages", "needs pages like 2-5");
  if (first > page_count)
    throw Failure(arguments.Files()[0], "has no page " + std::to_string(first));
  // A range may reach beyond the end and is cut there: "3-9" of a document with 5 pages gives 3, 4
  // and 5. The check above keeps this size at 1 or more.
  IqvValue::Integers pages(static_cast<std::size_t>(std::min(last, page_count) - first + 1));
  std::iota(pages.begin(), pages.end(), first);
  return pages;
}

// A job of such pages alone ends well, without a sheet.
void NeedPagesToPrint(const IqvDocument& document, const std::string& file) {
  const IqvValue::Integers sequence = document.Attribute("PrintSequence").Value().ToIntegers();
  constexpr int blank_sheet = -1;
  const auto gives_sheet = [&](int number) {
    return number == blank_sheet || (number >= 1 && number <= document.PageCount());
  };
  // An empty sequence passes, as does one where at least a single entry gives a sheet; wrong
  // numbers beside good ones are no reason to stop.
  if (!sequence.empty() && std::ranges::none_of(sequence, gives_sheet))
    throw Failure(file, "has none of the pages in PrintSequence, so nothing was printed");
}

void SetForPrinting(IqvDocument& document, const Arguments::Setting& setting) {
  const int number = ReadCount(setting.value);
  // The attribute's names don't have the flag that turns the paper.
  const bool turns_paper = number / static_cast<int>(IqvScaleType::qvScaleRotatePage) == 1;
  if (setting.name == "ScaleToPrinter" && turns_paper)
    return document.SetScaleToPrinter(static_cast<IqvScaleType>(number));
  if (setting.name != "Copies") return SetDocumentAttribute(document, setting);
  // Catches "0" as well as anything that is no number, since ReadCount answers 0 for both.
  if (number == 0) throw UsageError(setting.name, "can't be set to " + setting.value);
  document.SetCopies(number);
}

}  // namespace

int PrintDocument(const Arguments& arguments) {
  // The two sides are equal when both options are given or neither is. An empty --to counts as not
  // given, but an empty --printer counts as given.
  if (arguments.Has("--printer") == !arguments.Option("--to").empty())
    throw UsageError("print", "needs either --printer or --to");
  if (arguments.Has("--to")) NeedFormat(arguments.Option("--to"), ".pdf");
  const std::vector<Arguments::Setting> settings = arguments.Settings();
  IqvDocument document = OpenDocument(arguments);
  // Settings come first, so --pages wins over a PrintSequence given with --set. The check for
  // pages must follow both, as it looks at the sequence that will be printed.
  for (const Arguments::Setting& setting : settings)
    SetForPrinting(document, setting);
  if (arguments.Has("--pages"))
    document.Attribute("PrintSequence").SetValue(ReadPageRange(arguments, document.PageCount()));
  NeedPagesToPrint(document, arguments.Files()[0]);
  document.SetPrintFileName(arguments.Option("--to"));

  const std::string printer = arguments.Option("--printer");
  if (!document.Print(printer, false)) {
    // Names what the job was meant for: the file, or else the printer; with an empty printer name
    // the document itself is named.
    const std::string target = arguments.Option("--to", printer);
    throw Failure(target.empty() ? arguments.Files()[0] : target, document.PrintErrorText());
  }
  TellErrors(document, arguments.Files()[0]);
  // Only a notice: the job was printed, so the status stays 0.
  if (const std::vector<int> cut = document.PagesCutOff(); !cut.empty()) {
    const std::string are = cut.size() == 1 ? " is" : " are";
    Tell(arguments.Files()[0], NamePages(cut) + are +
                                   " larger than the paper, and lost what reaches beyond it; "
                                   "--set ScaleToPrinter=3 prints everything");
  }
  return 0;
}
