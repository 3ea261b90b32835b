/*
 * Gives a text the font of its page.
 */
#include "report/text/layout/page_font.h"

#include "fonts/appearance_fonts.h"

void qvTakePageFont(const qvRef<qvPDFFont>& own, const qvTextFaces& faces, qvTextFont& font) {
  if (!own || !own->GetFace()) return;
  // A font that the key doesn't describe is kept as the former one.
  const bool is_described = qvDescribesFont(font.key.ToWide(), *own);
  (is_described ? font.own : font.former) = own;
  (is_described ? font.faces : font.former_faces) = faces;
}
