// The annotations of a page as it was handed in, for a save that writes them at its end only. Those
// that say the same then are written as the page's own: their fields can be filled, and the
// structure of the document knows them. So are fields that have changed since, with what they said
// when they were handed in. In place of the others stands how they looked.
#pragma once

#include <vector>

#include "pdf/document/forms/acro_form.h"
#include "report/document/navigation/hyperlinks.h"

class qvReportDoc;
class qvReportPage;

class qvFrozenAnnotations {
 public:
  // Of a page whose content is prepared.
  explicit qvFrozenAnnotations(qvReportPage& page);

  bool IsEmpty() const { return entries_.empty(); }

  struct Thawed {
    qvRef<qvPDFPage> page;                   // has nothing but the annotations; null without any
    bool is_unchanged = false;               // they are all that the original has
    std::vector<std::string> pictures = {};  // names of fields that can't be filled in this copy
    qvLinkStandIns stand_ins = {};           // of originals that this copy hasn't got
  };
  // For the save that ends now. Without the original, nothing but stand-ins: the page has left its
  // document, or another copy of it has the annotations.
  Thawed Thaw(qvReportPage* original) const;

 private:
  struct Entry {
    qvRef<qvPDFAnnot> original;  // null for the link of an object
    qvRef<qvPDFAnnot> stand_in;  // null where nothing was shown
    qvVariant description = {};
    qvRef<qvPDFAcroFormField> field = {};  // of one that lies here only, as it was
  };
  bool TakeBack(const Entry& entry) const;

  qvRef<qvReportDoc> document_;
  std::vector<Entry> entries_;
  qvLinkStandIns parted_links_;  // those among the entries that stand for a link of the file
};
