// Takes the text of a page from its picture: for scans, and for fonts that don't say what their
// codes mean. Wherever nothing is recognised, the page keeps what it has.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "export/docx/device/drawing.h"
#include "export/docx/device/word_paper.h"
#include "fonts/appearance_fonts.h"
#include "imaging/ocr/ocr_engine.h"

class DocxPackage;
class qvReportDoc;
class zwDocxHyperlinkWriter;

class zwDocxRecognition {
 public:
  // Null when it isn't asked for, and when the engine can't start; "Errors" then says why.
  static std::unique_ptr<zwDocxRecognition> Create(qvReportDoc& document, DocxPackage& package);
  zwDocxRecognition(qvReportDoc& document, DocxPackage& package, COCR engine);

  void BeginPage(std::size_t index, const qvRectF& area);
  // Both answer true when recognised words stand for it.
  bool ReplacesText(const qvContentText& text, const GraphicsState& state, qvPoint origin,
                    const zwDocxHyperlinkWriter* link);
  bool ReplacesOutline(const qvKeptDrawing& drawing);
  // Adds the words of a whole page to it. Answers what takes them out of the pictures where they
  // were read: boxes in the colour of the paper.
  std::vector<std::shared_ptr<const qvKeptDrawing>> EndPage();

 private:
  struct Word {
    std::u16string text;
    qvRectF box;
    qvRectF line;
    float baseline = 0;
    qvFontRecord font;
    COLORREF color = 0;
    const zwDocxHyperlinkWriter* link = nullptr;
    bool has_model = false;  // a text of the page has said how it looks
    bool is_guess = false;   // stays in its picture
    zwDocxWordPaper paper = {};
  };
  qvRectF ToTwips(const qvRect& pixels) const;
  void ReadWords();
  void ReadPaper(const qvCanvas& picture);
  std::u16string ReadLine(const qvRectF& box);
  void Emit(const Word& word);

  qvReportDoc& document_;
  DocxPackage& package_;
  COCR engine_;
  bool reads_pages_;  // else each text by itself
  // Else a scan may give way to its words, with dark bars and all that is no word.
  bool keeps_scans_;
  float twips_per_pixel_;
  qvAppearanceFonts fonts_;
  bool has_picture_ = false;
  std::vector<Word> words_;
};
