// What a document knows about the file that it came from. Documents inside of objects have none.
#pragma once

#include <atomic>
#include <cstddef>
#include <filesystem>
#include <memory>
#include <string>

#include "report/model/attributevalue.h"

class qvDocumentSignatures;
class qvPageRecognizer;
class zwDocxSettings;

struct qvDocumentFile {
  AttributeValue::Objects errors;
  std::string export_error;
  std::shared_ptr<qvPageRecognizer> recognizer;      // made on first use
  std::shared_ptr<zwDocxSettings> docx_settings;     // made on first use
  std::shared_ptr<qvDocumentSignatures> signatures;  // the same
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
