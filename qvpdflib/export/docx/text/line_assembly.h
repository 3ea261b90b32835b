// Pages draw their text in pieces: words, single glyphs, the same string twice to look bold. Each
// new run meets the one before it here, is merged into it or lined up with it, and joins the page.
#pragma once

#include <memory>
#include <vector>

#include "export/docx/text/text_writer.h"

class zwDocxLineAssembly {
 public:
  explicit zwDocxLineAssembly(zwDocxPageLayout& layout) : layout_(layout) {}

  void AttachToLine(std::unique_ptr<zwDocxTextWriter> run);
  // After the last run of the page.
  void Finish();

 private:
  bool IsNamedBefore(const zwDocxTextWriter& run) const;
  bool IsOverprint(const zwDocxTextWriter& run) const;
  bool TryMerge(const zwDocxTextWriter& run);
  void AlignToPreviousLine(zwDocxTextWriter& run) const;
  void DetectScript(zwDocxTextWriter& run) const;
  void SnapToPreviousBaseline(zwDocxTextWriter& run) const;
  void CloseSpacedLetters();
  void CompleteNewest();

  zwDocxPageLayout& layout_;
  std::unique_ptr<zwDocxTextWriter> newest_;  // it joins the page when it can't grow any more
  std::vector<std::size_t> blanks_for_gaps_;  // in its text, where the page has only room
  const zwDocxTextWriter* completed_ = nullptr;
};
