// From the formats of a rich text to the fonts that show it. The formats know size and style; the
// face is named once for the whole text, or is one of those that came with it.
#pragma once

#include <memory>
#include <vector>

#include "core/text/font_names.h"
#include "dc/drawing/graphics_state.h"
#include "dc/drawing/pen.h"
#include "fonts/font.h"
#include "fonts/rich_text/rich_text.h"

class qvReportDoc;

// Further fonts of a document that one text shows some of its words in. Formats give their numbers
// from 1 on, or only a style.
struct qvTextFace {
  qvRef<qvPDFFont> font;  // null: nobody knows it any more
  // How much wider it is set than the text's usual font: makers of books stretch each line a bit.
  float stretch = 1;
  qvFontRecord look = {};
};
using qvTextFaces = std::shared_ptr<const std::vector<qvTextFace>>;
// Finds out how they look. Null without any.
qvTextFaces qvMakeTextFaces(std::vector<qvTextFace> faces);

// What the plain colours of some words are in the document, like the inks of a printer.
struct qvTextColor {
  COLORREF look = 0;
  qvDocumentColorRef color = {};
};
using qvTextColors = std::shared_ptr<const std::vector<qvTextColor>>;

// Where the fonts of a text come from. Without a document there is only `own`, and without that
// nothing is measured or drawn.
struct qvTextFont {
  qvReportDoc* document = nullptr;
  qvString key = {};  // empty: that of `own`, or else the document's default font
  // A font of the document that is what the key describes. It shows the characters that it has;
  // the others come from the installed face that is nearest to it.
  qvRef<qvPDFFont> own = {};
  // Other words have these. Styles that neither has come from an installed face.
  qvTextFaces faces = {};
  qvTextColors colors = {};  // of texts that have several
  // What the document had for it before the key changed: where nobody has that face, one of the
  // same kind serves, and letters that the new one lacks keep their own.
  qvRef<qvPDFFont> former = {};
  qvTextFaces former_faces = {};

  // The key that counts.
  qvString GetKey() const;
  // Of the face that a format names.
  float GetStretch(const TextFormat& format) const;
};

// So many characters in one look.
struct qvTextPart {
  std::size_t length = 0;
  qvRef<qvPDFFont> font = {};
  COLORREF color = 0;
  qvDocumentColorRef document_color = {};  // what that is there; may be null
  COLORREF background = qvNoColor;
  std::int32_t link = -1;  // its number (fonts/rich_text/rich_text_names.h)
  // The font that lacks these characters, or their style. Its heights count, so that the line stays
  // where it is. Without a font of their own, they are gaps.
  qvRef<qvPDFFont> stands_for = {};
  float rise = 0;     // above the line, twips
  float stretch = 1;  // as that of a face
  // Some of its characters are shown by the codes that the text has for them.
  bool has_codes = false;
};

// Of a character in twips; the size of the key counts for those that have none.
float qvGetEmAt(const FString& text, std::size_t index, std::int32_t key_size);
// The same along the line, as far as its face is stretched.
float qvGetEmAlong(const FString& text, std::size_t index, std::int32_t key_size,
                   const qvTextFont& font);

// At least one. The characters are those of the text as they are shown.
std::vector<qvTextPart> qvMakeTextParts(const FString& text, std::u16string_view characters,
                                        const qvTextFont& font);

// Some files call the brackets of lines that are read from the right as they were typed: their "("
// looks like a ")".
bool qvNamesBracketsAsTyped(const qvPDFFont& font);

// Above and below the line on which characters stand, in em. Those of an upright font hang on it
// by their middle.
struct qvLineHeights {
  float ascent = 0;
  float descent = 0;
};
qvLineHeights qvGetLineHeights(const qvPDFFont& font);
