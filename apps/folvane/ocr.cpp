// folvane ocr: saves a copy in which the words of a scan can be found.
#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"
#include "apps/folvane/messages.h"

using namespace Varkel::Folvane;

int RecognizeText(const Arguments& arguments) {
  const std::string& target = arguments.Files()[1];
  IqvDocument document = OpenDocument(arguments);
  document.Attribute("UndoRedoEnabled").SetValue(false);
  const int count = document.PageCount();
  for (int page = 1; page <= count; ++page) {
    ShowProgress(count, page);
    if (!document.OCRPageRange(page, page, arguments.Option("--language")))
      throw Failure(arguments.Files()[0], document.ExportErrorText());
  }
  ShowProgress(-1, 0);
  SaveDocument(document, target);
  return 0;
}
