// folvane ocr: saves a copy in which the words of a scan can be found.
#include <string>
#include <vector>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"
#include "apps/folvane/messages.h"

using namespace Varkel::Folvane;

int RecognizeText(const Arguments& arguments) {
  const std::string& target = arguments.Files()[1];
  IqvDocument document = OpenDocument(arguments);
  document.Attribute("UndoRedoEnabled").SetValue(false);
  const std::string& file = arguments.Files()[0];
  const int count = document.PageCount();
  std::vector<std::string> failures;
  for (int page = 1; page <= count; ++page) {
    ShowProgress(count, page);
    if (!document.OCRPageRange(page, page, arguments.Option("--language")))
      failures.push_back("page " + std::to_string(page) + ": " + document.ExportErrorText());
  }
  ShowProgress(-1, 0);
  // A page that can't be read keeps none of the others from it.
  if (std::ssize(failures) == count) throw Failure(file, document.ExportErrorText());
  for (const std::string& failure : failures)
    TellPartialFailure(file, failure);
  SaveDocument(document, target);
  return 0;
}
