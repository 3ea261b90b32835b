// What a qvText has beyond other drawable objects, once somebody has asked for it. For the files of
// that class only.
#pragma once

#include <optional>

#include "fonts/rich_text/rich_text.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/kept_places.h"
#include "report/text/object/text.h"

class qvRoomBelow;

struct qvText::Before {
  qvPointF origin;  // of the first baseline
  qvTextStyle style;
  float horizontal_scale = 100;
  bool keeps_glyphs = false;   // only their size or spacing changes
  qvLineColumns columns = {};  // of a line that gets another look
};

struct qvText::Settings {
  FString text;
  // Of the document. It counts while the font key describes it, at any size.
  qvRef<qvPDFFont> own_font;
  // The last key that did so, and the last one that didn't: every layout asks.
  qvString key_of_own_font;
  qvString key_of_other_font;
  qvTextFaces faces;  // that go with it
  qvTextColors colors;
  COLORREF background = qvNoColor;
  float horizontal_scale = 100;
  std::int32_t indentation = 0;
  std::int32_t hanging = 0;
  float leading = 0;  // em; 0 = as the font needs it
  qvLinePlaces line_places;
  // How the text was spaced in its document's font, while it has another look.
  struct OwnSpacing {
    qvString font_key;
    qvString words;
    std::vector<float> advances;
    float horizontal_scale;
    float leading;
  };
  std::optional<OwnSpacing> own_spacing;
  void KeepOwnSpacing(const qvString& font_key);
  // Changes nothing where letters would touch.
  bool Tighten(float excess, const qvText& owner);
  // Changes nothing where the letters would be hard to read.
  bool Condense(float part, const qvText& owner);
  // One of them, where other texts go on with it. Answers how much narrower it is then.
  float GiveWay(float excess, float width, const qvText& owner);
  // A line of a page that may have several, and gets some, is a paragraph like those that are
  // joined from lines. But its box takes the widest of them.
  void TakeGivenLines(qvText& owner);
  bool has_given_lines = false;
  qvMatrix shape;
  bool single_line = false;
  bool auto_resize = false;
  bool breaks_words = false;
  bool right_to_left = false;
  bool vertical = false;
  bool flip_horizontal = false;
  bool flip_vertical = false;
  // About the start of its first line, wherever alignment puts that. Texts that were read, and
  // those of older records, turn about the start that they would have at the top left.
  bool turns_about_text = false;

  // While an attribute gets another value.
  std::shared_ptr<const qvRoomBelow> room;
  // ... that bears on where characters stand.
  std::optional<Before> before;
  FString former_text;        // while it gets another one
  bool changes_font = false;  // the same for its font
};
