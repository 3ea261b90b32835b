// What a document knows about the file that it came from. Documents inside of objects have none.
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
class zwDocxSettings;
struct qvWrappedDocument;

struct qvDocumentFile {
  AttributeValue::Objects errors;
  std::string export_error;
  std::shared_ptr<qvPageRecognizer> recognizer;      // made on first use
  std::shared_ptr<zwDocxSettings> docx_settings;     // made on first use
  std::shared_ptr<qvDocumentSignatures> signatures;  // the same
  std::shared_ptr<IqvDocumentPrinter> printer;       // made on first use
  std::shared_ptr<qvWrappedDocument> wrapped;        // the same
  qvRef<qvObject> found_attachment;                  // by its path, until the next one is
  std::string id;
  // Why a conversion ended early; what it had made by then stays.
  std::string failure;
  std::filesystem::path path;  // empty for streams
  bool reads_design = false;
  bool saves_design = false;
  std::string design;  // as it was read, until its objects are made
  bool is_loading = false;
  std::atomic<bool> is_cancelled = false;
  std::size_t pages_received = 0;
};
