// Finds the text of a page to which a link leads: by the words of the link, or at the height that
// its destination names. It is made when all of the page is placed, before anything is written.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/geometry.h"

class zwDocxElementWriter;
class zwDocxPageLayout;
class zwDocxParagraph;
class zwDocxShapeWriter;
class zwDocxTextWriter;

class zwDocxLinkPlaces {
 public:
  explicit zwDocxLinkPlaces(const zwDocxPageLayout& page);

  // A heading with these words, or else other text that has all of them; null without any. Where a
  // height is known, the nearest heading, and other text only close to it.
  zwDocxElementWriter* FindWords(std::u16string_view words, int height) const;
  // What a reader would see first if the page began there: a line, or a picture, or what stands
  // beside that. Twips on paper; an x of 0 is unknown. Null on a page that has neither.
  zwDocxElementWriter* FindAt(qvPoint place) const;

 private:
  struct Text {
    zwDocxParagraph* paragraph;
    std::u16string words;
    std::u16string key;
  };
  // That begins between these heights.
  zwDocxShapeWriter* FindPicture(int top, int bottom) const;
  // Beside a picture that hangs on other text.
  zwDocxTextWriter* FindNearest(int y) const;

  const zwDocxPageLayout& page_;
  std::vector<Text> texts_;
  std::vector<zwDocxTextWriter*> runs_;  // by their middles, from the top
};
