// The tags of a page that is copied within its document. Its content has the numbers of the
// original's, so what the copy lacks is a part of the structure that leads to it: elements of its
// own, which stand in the same order behind those of the original. Without them, screen readers
// would pass the page over.
#pragma once

#include <map>

#include "colorspace/images/image.h"
#include "pdf/document/pages/page.h"

class qvCopiedTags {
 public:
  // Forms know their elements by a key of their own, so the copy gets others of the same content.
  // Before anybody reads them there.
  qvCopiedTags(qvPDFPage& original, qvPDFPage& copy);
  // Once the copy has its annotations.
  void Write(const qvPDFPage::AnnotCopies& annotations);

 private:
  bool CopyForms(qvResourceMap& resources, int level);
  qvRef<qvPDFImage> CopyForm(qvPDFImage& form, int level);

  qvPDFPage& original_;
  qvPDFPage& copy_;
  // By their originals; null for a form without any tags.
  std::map<const qvPDFCoreObject*, qvRef<qvPDFImage>> forms_;
};
