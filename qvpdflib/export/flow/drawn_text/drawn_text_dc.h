// The base of the devices that write text as characters. Whatever draws it, the glyphs of a content
// or the layout of an object, the device gets qvDrawnLines: joined across operators, cut at wide
// gaps (fonts/glyph_gaps.h), with actual texts in the place of their glyphs. Invisible ones too.
//
// A line waits for what may continue it. So a device calls FlushText before it writes anything that
// has to lie over the text, and before its page, cell or field ends.
#pragma once

#include <memory>

#include "dc/device.h"
#include "export/flow/drawn_text/drawn_line.h"

class qvDrawnTextDC : public qvDC {
 public:
  qvDrawnTextDC();
  ~qvDrawnTextDC() override;

  void SetCurrentObject(std::string_view link) override { link_ = link; }
  float DrawText(const qvTextRun& run) override { return TakeRun(run); }
  // False when nobody knows what the glyphs stand for; then they are drawn.
  bool TakeText(const qvContentText& text) override;
  void BeginActualText(std::u16string_view text) override;
  void EndActualText() override;
  void StartLine(const Line&) override { FlushText(); }
  void EndLine(bool) override { FlushText(); }

  void FlushText();
  // Only a line that begins in this area on paper: one that goes on beside it stays whole.
  void FlushTextIn(const qvRectF& area);
  // From what is drawn to twips on paper; lines have been through it.
  qvMatrix GetMatrixToPaper() const;

  qvRectF paper;         // glyphs that lie outside are left out; empty = none is
  double page_unit = 1;  // that of the qvExportPage

 protected:
  virtual void WriteLine(qvDrawnLine line) = 0;
  const std::string& GetLink() const { return link_; }

 private:
  class Reader;
  std::unique_ptr<Reader> reader_;
  std::string link_;
};
