// folvane export: one row for each format says how it is named and how it is written.
#include <algorithm>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"
#include "apps/folvane/formats.h"

using namespace Varkel::Folvane;

namespace {

// What a row of the table is given to run with; each row reads only the members that its format
// has a use for.
struct ExportRequest {
  std::string target;
  int option = 0;                                      // the export's own option or format number
  int dots_per_inch = 0;                               // 0 = as the export likes
  std::vector<Arguments::Setting> docx_settings = {};  // those with a colon in their names
};

// A row is chosen by its name when --as is given, otherwise by its extensions, which are written
// with their dot. usual_option counts when there is no --option.
struct ExportKind {
  std::string_view name;
  std::vector<std::string_view> extensions;
  int usual_option;
  bool (*run)(IqvDocument&, const ExportRequest&);
};

// Serves two rows: without --option, only their usual options, 0 for rtf and 3 for text, tell the
// library which of the two to write.
bool ExportRtfOrText(IqvDocument& document, const ExportRequest& request) {
  return document.ExportToRTF(request.target, IqvRtfExportOption{request.option});
}

// clang-format off
const ExportKind export_kinds[] = {
    {"docx", {".docx"}, 0, [](IqvDocument& document, const ExportRequest& request) {
       IqvDocument::DocxSettings settings;
       for (const Arguments::Setting& setting : request.docx_settings)
         settings.emplace_back(setting.name, setting.value);
       return document.ExportToDOCX(request.target, 1, IqvDocument::to_the_end, settings);
     }},
    {"xps", {".xps"}, 0, [](IqvDocument& document, const ExportRequest& request) {
       return document.ExportToXPS(request.target);
     }},
    {"xls", {".xls"}, 0, [](IqvDocument& document, const ExportRequest& request) {
       return document.ExportToExcel(request.target, IqvExcelExportOption{request.option});
     }},
    {"rtf", {".rtf"}, 0, ExportRtfOrText},
    {"text", {".txt"}, 3, ExportRtfOrText},
    {"html5", {".html"}, 7, [](IqvDocument& document, const ExportRequest& request) {
       return document.ExportToHTML5(request.target, IqvHtml5ExportOptions{request.option});
     }},
    {"html", {".htm"}, 6, [](IqvDocument& document, const ExportRequest& request) {
       return document.ExportToHTMLEx(request.target, IqvHtmlExportOption{request.option}, {}, request.dots_per_inch);
     }},

    {"tiff", {".tif", ".tiff"}, 0, [](IqvDocument& document, const ExportRequest& request) {
       return document.ExportToTiff(request.target, request.dots_per_inch, request.option);
     }},
    {"jpeg", {".jpg", ".jpeg"}, 7, [](IqvDocument& document, const ExportRequest& request) {
       return document.ExportToJPeg(request.target, request.dots_per_inch, request.option);
     }},
};
// clang-format on

const ExportKind& FindExportKind(const Arguments& arguments) {
  const std::string& target = arguments.Files()[1];
  for (const ExportKind& kind : export_kinds) {
    // With --as the extension doesn't matter, so "--as text" can write to a file of any name. The
    // first row that fits is taken.
    if (arguments.Has("--as") ? kind.name == arguments.Option("--as")
                              : std::ranges::count(kind.extensions, ExtensionOf(target)) != 0) {
      return kind;
    }
  }
  if (arguments.Has("--as")) throw UsageError("--as", "names no kind of export");
  // A file that another command makes is no dead end: the message names that command. Only when
  // there is none is --as suggested.
  const std::string_view other = CommandFor(ExtensionOf(target));
  throw UsageError(target, other.empty() ? "its extension tells no kind of export; say it with --as"
                                         : "for such files there is folvane " + std::string(other));
}

}  // namespace

// Compares with the dot and exactly: ".tif" is found, "tif" is not.
bool CanExport(std::string_view extension) {
  return std::ranges::any_of(export_kinds, [&](const ExportKind& kind) {
    return std::ranges::count(kind.extensions, extension) != 0;
  });
}

int ExportDocument(const Arguments& arguments) {
  // Target, numbers and settings are read before the document is opened, so that a mistake on the
  // command line shows without waiting for a large file.
  const ExportKind& kind = FindExportKind(arguments);
  ExportRequest request{arguments.Files()[1], arguments.Number("--option", kind.usual_option, 0),
                        arguments.Number("--dpi", 0, 0)};
  const std::vector<Arguments::Setting> settings = arguments.Settings();
  IqvDocument document = OpenDocument(arguments);
  for (const Arguments::Setting& setting : settings) {
    // A colon marks a setting of the DOCX export only when that is the kind chosen. Otherwise such
    // a name is looked up as an attribute of the document like the rest, and SetDocumentAttribute
    // throws if there is none. This must come before the run, which reads both.
    if (kind.name == "docx" && setting.name.find(':') != std::string::npos)
      request.docx_settings.push_back(setting);
    else
      SetDocumentAttribute(document, setting);
  }
  if (!kind.run(document, request)) throw Failure(request.target, document.ExportErrorText());
  TellErrors(document, arguments.Files()[0]);
  return 0;
}
