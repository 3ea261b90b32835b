// What a page knows of its objects beyond what its PDF part says: their names, the attributes that
// hosts added, and which operators of the content were once one barcode, arrow or frame with text.
//
// It is written beside a page whose content has been prepared, and read into a page that has this
// content as its own. Objects that come back take the place of those which the content gives, so
// nothing is there twice. A page whose content somebody else has changed since stays as it is.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "report/pages/reportpage.h"

class qvRecordReader;
class qvRecordWriter;

class qvPageDesign {
 public:
  explicit qvPageDesign(qvReportPage& page) : page_(page) {}

  // False, and nothing written, when the PDF part says it all.
  bool WriteContent(qvRecordWriter& writer);
  bool WriteAnnotations(qvRecordWriter& writer);
  // False when the bytes make no sense.
  bool ReadContent(qvRecordReader& reader);
  bool ReadAnnotations(qvRecordReader& reader);

 private:
  using Range = qvPDFObject::SourceRange;
  // What has become of an object in the content.
  enum class Fate : std::uint8_t {
    Kept,     // its bytes stayed; `number` says how many such ones lie below it
    Redrawn,  // in `range`; it comes back from there
    Made,     // in `range`; it comes back from its record
    Unseen,   // it is not in the content; `number` says how many objects lie above it
    Passing,  // in `range`, but no object of the page: a page number, say
  };
  struct Entry {
    Fate fate = Fate::Kept;
    std::uint32_t number = 0;
    Range range;  // counted back from the end of the content
    qvRef<qvObject> object;
  };

  std::vector<Entry> MakeEntries();
  void Apply(std::vector<Entry> entries, std::uint32_t length);
  void Adopt(qvPDFObject& object);

  qvReportPage& page_;
};

// Gives an object the attributes that hosts have added to the other one.
void qvCopyAddedAttributes(const qvObject& from, qvObject& to);
