// A page whose words lie in forms, while these are open: their own content stands in the page's,
// which looks the same, and what they show are objects of the page.
#pragma once

#include <memory>
#include <vector>

#include "pdf/document/structure/structure.h"
#include "report/content/writing/editable_content.h"
#include "report/optimizer/page_rewrite.h"

class qvOpenedForms;

class qvOpenedPage {
 public:
  // Null, and nothing changed, for any other page.
  static std::unique_ptr<qvOpenedPage> Open(qvReportPage& page);

  // Closes them, and opens them again.
  void Replay();

 private:
  // What the page's content is, while it isn't that other one.
  struct Content {
    qvVariant streams;
    qvResourceMap resources;
    qvVariant structure_key;
    std::unique_ptr<qvEditableContent> read;
  };

  explicit qvOpenedPage(qvReportPage& page) : page_(&page) {}
  void ExchangeContent();
  bool ReadObjects(const qvOpenedForms& forms);

  qvRef<qvReportPage> page_;
  Content other_;
  std::unique_ptr<qvPageRewrite> objects_;
  // What the structure of the document knows by its number in a form, or now in the page. With that
  // form while it is open.
  std::vector<std::pair<qvRef<qvPDFStructTreeElement>, qvVariant>> marked_;
};
