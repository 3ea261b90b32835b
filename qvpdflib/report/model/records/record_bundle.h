// Records that can leave their document: packed with the shared objects and the texts of links that
// they know by name or number only.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "report/model/records/record.h"
#include "report/model/records/shared_objects.h"

// All that the writer has written, with what that needs of the document.
std::string qvPackRecords(const qvRecordWriter& records, qvReportDoc& document);

// While it lives, objects of the document that look for a shared object find those of the bundle
// first, and take them over; the others go with it. The bytes must outlive it.
class qvRecordBundle {
 public:
  qvRecordBundle(std::string_view bytes, qvReportDoc& document);
  ~qvRecordBundle();

  // At the first record; null when the bytes are no bundle.
  qvRecordReader* GetRecords() { return is_complete_ ? &reader_ : nullptr; }

 private:
  qvReportDoc& document_;
  qvRecordReader reader_;
  qvSharedObjectsManager brought_;
  std::vector<qvRef<qvObject>> held_;
  bool is_complete_ = false;
};
