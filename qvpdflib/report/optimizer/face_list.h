// The fonts of a document in which one text shows its words, when it is made of several.
#pragma once

#include "report/optimizer/text_piece.h"
#include "report/text/layout/text_parts.h"

class qvFaceList {
 public:
  // The number by which formats call it when it is stretched like that; 0 when there are too many.
  std::size_t Add(const qvPDFFont& face, float stretch);
  // All that a text has, which itself is stretched like that. Its formats then have the numbers of
  // this list. False when there are too many.
  bool Add(const qvTextFont& font, float stretch, FString& text);
  // For a text with these numbers. What most of its letters show is its usual font, but for bold
  // and italics: a font key can't take these from single words.
  qvTextFont MakeFont(qvReportDoc* document, const FString& text) const;

 private:
  std::vector<qvTextFace> faces_;
};

// The font of the document in which a character of a text from a content is shown.
const qvPDFFont* qvFindFace(const qvTextFont& font, const TextFormat& format);
