// A run of text as a page's content shows it: characters of one font, each at its place. It is
// drawn exactly as the content says, whatever the font.
#pragma once

#include <memory>

#include "report/objects/pdfobject.h"
#include "report/pages/contentcontext.h"
#include "report/pages/contenttarget.h"

class qvText : public qvPDFObject {
 public:
  explicit qvText(qvReportDoc* document = nullptr) : qvPDFObject(qvObjectTypeText, document) {}

  // The fill is the colour of the text. The rectangle becomes that of the line: from the descent to
  // the ascent of the font, along its characters.
  void SetRun(const qvContentContextRef& context, const qvContentText& text, TextRenderMode mode);
  const qvString* GetText() const override { return run_ ? &run_->text : nullptr; }

  bool InterpretContent(qvDC& dc, qvPDFCoreObject& stream, qvPDFCoreObject* resources,
                        const qvMatrix& matrix) override;

 protected:
  void DrawContent(qvDC& dc) override;

 private:
  struct Run {
    qvContentContextRef context;
    qvRef<qvPDFFont> font;
    std::vector<IqvLineFont::Code> codes;
    std::vector<qvPointF> places;
    qvPointF end;
    qvMatrix em_to_page;
    TextRenderMode mode;
    qvString text;
  };
  std::unique_ptr<const Run> run_;
};
