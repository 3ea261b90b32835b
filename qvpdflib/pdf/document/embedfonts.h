// Which fonts a document uses, and what it shows with them.
#pragma once

#include <unordered_map>
#include <vector>

#include "fonts/font.h"

class qvPDFDocument;

// Those of pages, of the forms that are drawn there, of annotations and of form fields; each once.
std::vector<qvRef<qvPDFFont>> qvCollectFonts(qvPDFDocument& document);

// The codes of its composite fonts. All contents are read when the first is asked for.
class qvShownCodes {
 public:
  explicit qvShownCodes(qvPDFDocument& document) : document_(document) {}
  const qvPDFFont::ShownCodes& Of(const qvPDFFont& font);

 private:
  void Read(ByteView content, const qvResourceMap& resources);

  qvPDFDocument& document_;
  bool is_read_ = false;
  std::unordered_map<const qvPDFFont*, qvPDFFont::ShownCodes> codes_;
};
