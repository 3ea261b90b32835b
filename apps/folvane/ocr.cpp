// folvane ocr: saves a copy in which the words of a scan can be found.
#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"

using namespace Varkel::Folvane;

int RecognizeText(const Arguments& arguments) {
  const std::string& target = arguments.Files()[1];
  IqvDocument document = OpenDocument(arguments);
  document.Attribute("UndoRedoEnabled").SetValue(false);
  if (!document.OCRPageRange(1, document.PageCount(), arguments.Option("--language")))
    throw Failure(arguments.Files()[0], document.ExportErrorText());
  SaveDocument(document, target);
  return 0;
}
