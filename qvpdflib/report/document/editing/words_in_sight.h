// What is painted over a text when that gets longer. Words that could be read stay readable: they
// come to lie above the tint or border of the next cell, which many files draw later. Words that
// nobody could read stay hidden.
#pragma once

#include <vector>

#include "dc/drawing/clip.h"
#include "report/objects/pdf_object.h"
#include "report/text/layout/format_text.h"

class qvSurroundings;

class qvWordsInSight {
 public:
  // Line by line, without the blanks around them.
  static std::vector<qvRectF> FindLetters(const FString& text, const qvTextFont& font,
                                          const qvTextLayout& layout);
  // The clip that leaves a text where it was hidden as a whole, with that which it had; null where
  // some of it was seen.
  static qvClipRef FindHidingClip(const qvPDFObject& text, const std::vector<qvRectF>& letters,
                                  const qvClipRef& clip, const qvSurroundings& around);

  // What has grown, with the places that its letters had; and what is going to move.
  void Add(qvPDFObject& object, std::vector<qvRectF> former);
  void Add(qvPDFObject& object);
  // Recorded for undo.
  void Keep() const;

 private:
  struct Moved {
    qvRef<qvPDFObject> object;
    std::vector<qvRectF> former;
  };
  using Objects = std::vector<qvRef<qvPDFObject>>;
  static std::size_t FindPlaceAbove(const Moved& moved, const std::vector<Moved>& all,
                                    std::size_t place, const Objects& objects);
  static void KeepOnPage(const std::vector<Moved>& moved);

  std::vector<Moved> moved_;
};
