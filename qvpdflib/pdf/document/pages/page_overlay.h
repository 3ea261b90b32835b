// A page that is drawn on other pages: a letterhead under a letter, a stamp over a form. Its
// content becomes one form object, however many pages show it.
#pragma once

#include "pdf/document/layers/optional_content.h"
#include "pdf/document/pages/page.h"
#include "platform/geometry.h"

// How MergeDocument of the document joins pages; hosts pass these bits.
enum PDFMergeOption : std::uint32_t {
  MergeCyclic = 1,       // begin with the first page again when all were drawn
  MergeOver = 2,         // over the content that is there, not beneath it
  MergeLayers = 4,       // the content of each document in a layer of its own
  MergeAtOrigin = 8,     // lower left corner on lower left corner, as they are seen: the usual
  MergeAtTop = 16,       // the same with the upper left corners
  MergeTurned = 32,      // upright, when the pages are turned differently
  MergeRepeatLast = 64,  // draw the last page on all that are left
};

class qvPDFPageOverlay {
 public:
  explicit qvPDFPageOverlay(qvRef<qvPDFPage> page) : page_(std::move(page)) {}

  // Where the page lies on the target, in points; the options are those of a merge.
  static qvMatrix GetPlace(const qvPDFPage& page, const qvPDFPage& target, std::uint32_t options);

  // Draws the page on another one, inside the layer when there is one. Its annotations go along:
  // they themselves the first time, then copies; a form field stays where it came first. Answers
  // the form; null when the page has no content.
  qvRef<qvPDFResource> MergePage(qvPDFPage& target, std::uint32_t options,
                                 const qvRef<qvPDFOptionalContentGroup>& layer = {});

 private:
  void MakeForm();
  void MergeAnnotations(qvPDFPage& target, const qvMatrix& place);

  qvRef<qvPDFPage> page_;
  qvRef<qvPDFResource> form_;
  bool is_used_ = false;
  qvMatrix moved_by_;  // the annotations, when they went to the first target
};

// Puts all content of the page into a layer.
void qvWrapContentInLayer(qvPDFPage& page, const qvRef<qvPDFOptionalContentGroup>& layer);
