// What a document knows about the file that it came from, and the helpers that it has made for that
// content. All of it goes when the content does. Documents inside of objects have none.
#pragma once

#include <atomic>
#include <cstddef>
#include <filesystem>
#include <memory>
#include <string>

#include "report/model/attributes/attribute_value.h"

class qvDocumentSignatures;
class IqvDocumentPrinter;
class qvPageRecognizer;
class qvPDFPlacesOnPages;
class zwDocxSettings;
struct qvWrappedDocument;

struct qvDocumentFile {
  std::string id;
  std::filesystem::path path;  // empty for streams

  // ---- Loading ----
  bool is_loading = false;
  std::atomic<bool> is_cancelled = false;
  std::size_t pages_received = 0;
  std::string failure;       // why a conversion ended early; what it had made by then stays
  bool lacks_parts = false;  // they couldn't be read at opening, so nobody knows what is missing

  bool lacks_change = false;  // one was refused for lack of its parts; the next save says so

  bool has_page_links = false;  // an object's "HyperLink" names a page by its number
  bool awaits_pages = false;    // a bookmark does, and the page isn't there yet
  bool calls_objects = false;   // a link or a table, which may have formulas, may call them by name

  // ---- The design (design_data.h) ----
  bool reads_design = false;
  bool saves_design = false;
  std::string design;  // as it was read, until its objects are made

  // ---- What the last call has left ----
  std::string export_error;
  qvRef<qvObject> found_attachment;  // by its path

  // ---- Helpers, each made on first use ----
  std::shared_ptr<qvPageRecognizer> recognizer;
  std::shared_ptr<zwDocxSettings> docx_settings;
  std::shared_ptr<qvDocumentSignatures> signatures;
  std::shared_ptr<IqvDocumentPrinter> printer;
  std::shared_ptr<qvWrappedDocument> wrapped;
  // Good as long as the document's count of changes is that.
  std::shared_ptr<const qvPDFPlacesOnPages> places;
  std::uint32_t changes_at_places = 0;
};
