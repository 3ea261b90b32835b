// The tags of a page that is copied within its document. Its content has the numbers of the
// original's, so what the copy lacks is a part of the structure that leads to it: elements of its
// own, which stand in the same order behind those of the page before it. Without them, screen
// readers would pass the page over.
#pragma once

#include <functional>
#include <map>

#include "colorspace/images/image.h"
#include "pdf/document/pages/page.h"

class qvPDFStructTreeElement;
class qvPDFStructTreeRoot;

// Where the tags of a copy go: behind those of the page before it. Several copies that are written
// one after the other share one, so that their chapters go on from page to page.
struct qvTagsBefore {
  std::int32_t key = -1;  // of that page's tags in the parent tree
  // Those that were begun anew for a copy, with the ones that they repeat.
  std::map<const qvPDFStructTreeElement*, qvPDFStructTreeElement*> chapters = {};
};

class qvCopiedTags {
 public:
  // Forms know their elements by a key of their own, so the copy gets others of the same content.
  // Before anybody reads them there.
  qvCopiedTags(qvPDFPage& original, qvPDFPage& copy);
  ~qvCopiedTags();
  qvCopiedTags(const qvCopiedTags&) = delete;
  qvCopiedTags& operator=(const qvCopiedTags&) = delete;

  qvPDFPage& GetCopy() const { return *copy_; }
  // For a copy that is written before its tags: what these will be found by is settled now, and
  // leaves the structure with this object.
  void ReserveKeys();
  // Of the original's annotations, those that the copy has; a field may be the same in both, and
  // a link may have parted in the copy. To be set before Write.
  using Annotations = std::multimap<const qvPDFAnnot*, qvRef<qvPDFAnnot>>;
  Annotations annotations;
  // Behind the original's. What it answers takes the tags out of the structure again, as long as
  // that is as it was then.
  std::function<void()> Write();
  // The next copy goes behind this one.
  std::function<void()> Write(qvTagsBefore& before);

 private:
  bool CopyForms(qvResourceMap& resources, int level);
  qvRef<qvPDFImage> CopyForm(qvPDFImage& form, int level);

  qvRef<qvPDFPage> original_;
  qvRef<qvPDFPage> copy_;
  qvWeak<qvPDFStructTreeRoot> root_;  // null for a document without tags
  // By their originals; null for a form without any tags.
  std::map<const qvPDFCoreObject*, qvRef<qvPDFImage>> forms_;
  std::map<const qvPDFImage*, std::int32_t> keys_;  // reserved ones; null is the page itself
};
