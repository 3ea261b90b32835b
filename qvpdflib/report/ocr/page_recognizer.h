// Makes texts of the words that a document's pages show as pictures. The top document owns one,
// which keeps the language loaded from page to page.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "imaging/ocr/ocr_engine.h"
#include "imaging/ocr/ocr_options.h"
#include "report/objects/pdf_object.h"

// What the attributes of the document say.
OCRSettings qvOCRSettingsOf(qvReportDoc& document);

class qvPageRecognizer {
 public:
  using Texts = std::vector<qvRef<qvPDFObject>>;

  explicit qvPageRecognizer(qvReportDoc& document) : document_(document) {}

  // Empty: that of the attribute "OCRLanguage".
  std::string language;

  // One for each word that isn't a text already; they lie on no page yet. An empty area is the
  // whole page. Throws qvExportError.
  Texts Recognize(std::size_t page, const qvRectF& area, bool visible);
  // The same for who only wants to know: none when it fails. They live until the next call.
  const Texts& Look(std::size_t page, const qvRectF& area);

 private:
  static int TakeWords(COCRResults& results, void* words);
  bool ReadWords(const COCRImage& image, bool is_whole_page, std::vector<OCRElement>& words);

  qvReportDoc& document_;
  std::optional<COCR> engine_;
  COCROptions options_;
  Texts looked_at_;
};
