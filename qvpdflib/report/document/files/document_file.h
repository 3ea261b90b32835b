// What a document knows about the file that it came from, and the helpers that it has made for that
// content. All of it goes when the content does. Documents inside of objects have none.
#pragma once

#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "report/model/attributes/attribute_value.h"

class qvDocumentSignatures;
class IqvDocumentPrinter;
class qvPageRecognizer;
class qvPDFPlacesOnPages;
class qvReportPage;
class zwDocxSettings;
struct qvWrappedDocument;

struct qvDocumentFile {
  std::string id;
  std::filesystem::path path;  // empty for streams

  // ---- Loading ----
  bool is_loading = false;
  std::atomic<bool> is_cancelled = false;
  std::size_t pages_received = 0;
  std::string failure;  // why a conversion ended early; what it had made by then stays
  // They couldn't be read at opening, or when the document was changed: nobody knows what is
  // missing.
  bool lacks_parts = false;
  bool lacks_change = false;  // one was refused for lack of its parts; the next save says so
  // The document's counts when the host's call began that is going on.
  struct CallBegin {
    std::uint32_t changes = 0;
    std::uint32_t lost_reads = 0;
  };
  std::optional<CallBegin> call_begin;
  // Their objects were made while something of them couldn't be read, as a font.
  std::vector<qvWeak<qvReportPage>> pages_without_parts;
  // When a file that fails, and takes long to say so, is asked again.
  std::chrono::steady_clock::time_point next_try;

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
