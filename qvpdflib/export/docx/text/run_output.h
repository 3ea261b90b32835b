// Writes runs into an open paragraph. Neighbours that look alike share one w:r and one w:t; links
// and bookmarks open and close between them. Whoever makes one calls EndRun before other markup.
#pragma once

#include <string_view>

#include "export/docx/package/styles.h"

class DocxPackage;
class zwDocxHyperlinkWriter;
class zwDocxTextWriter;
class zwDocxWriter;

class zwDocxRunOutput {
 public:
  // Without `with_links` the runs' own links are left out: the caller has opened one.
  zwDocxRunOutput(zwDocxWriter& out, DocxPackage& package, bool with_links = true)
      : out_(out), package_(package), with_links_(with_links) {}

  // Its bookmarks and its text.
  void Write(const zwDocxTextWriter& run);
  // These stand in the format of the run.
  void WriteText(const zwDocxTextWriter& run, std::u16string_view text);
  void WriteTab(const zwDocxTextWriter& run);
  void WriteLineBreak(const zwDocxTextWriter& run);
  // Blanks for a gap of this width.
  void WriteFiller(const zwDocxTextWriter& run, int width);
  // In the format of what was written last.
  void WriteBlank();
  // Leaves the paragraph as the innermost element, or the caller's link.
  void EndRun();

 private:
  void WriteField(const zwDocxTextWriter& run);
  void BeginRun(const zwDocxTextWriter& run);
  void CloseRun();

  zwDocxWriter& out_;
  DocxPackage& package_;
  bool with_links_;
  const zwDocxTextWriter* last_ = nullptr;
  const zwDocxHyperlinkWriter* open_link_ = nullptr;
};
