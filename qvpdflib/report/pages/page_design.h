// What a page knows of its objects beyond what its PDF part says: their names, the attributes that
// hosts added, and which operators of the content were once one barcode, arrow or frame with text.
//
// It is written beside a page whose content has been prepared, and read into a page that has this
// content as its own. Objects that come back take the place of those which the content gives, so
// nothing is there twice. A page whose content somebody else has changed since stays as it is.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "report/pages/report_page.h"

class qvRecordReader;
class qvRecordWriter;

class qvPageDesign {
 public:
  explicit qvPageDesign(qvReportPage& page) : page_(page) {}

  // False, and nothing written, when the PDF part says it all.
  bool WriteContent(qvRecordWriter& writer);
  bool WriteAnnotations(qvRecordWriter& writer);
  // For a copy of the page in its document: texts that are more than reading the content would
  // give, as joined ones, by the records that WriteContent writes. Null for all others.
  std::vector<qvRef<qvObject>> CopyTexts();
  // False when the bytes make no sense. What is given takes the place of its record.
  bool ReadContent(qvRecordReader& reader, std::span<const qvRef<qvObject>> copies = {});
  bool ReadAnnotations(qvRecordReader& reader);

 private:
  // How an object is found in the content.
  enum class Place : std::uint8_t {
    Kept,    // among the operators that stayed as they were: `first` and `count`
    Drawn,   // between these bytes, counted back from the end
    Unseen,  // not at all; `first` says how many objects lie above it
  };
  // What comes back there.
  enum class Use : std::uint8_t {
    Details,  // the content's object, with name and added attributes
    Record,
    Nothing,  // it was the page number
    Blank,    // none either: joining took it out, and only the tagged content keeps it
  };
  struct Entry {
    Place place = Place::Kept;
    Use use = Use::Details;
    std::uint32_t first = 0;
    std::uint32_t count = 0;
    qvRef<qvObject> object = {};
  };
  using Entries = std::vector<Entry>;

  Entries MakeEntries();
  std::vector<const Entry*> Match(const Entries& entries, std::uint32_t length);
  void Apply(const Entries& entries, std::uint32_t length);
  void Adopt(qvPDFObject& object);

  qvReportPage& page_;
};
