/*
 * Adds up the boxes of what is drawn into one area that only grows; text is first taken apart into
 * outlines or glyph procedures.
 */
#include "report/text/layout/text_reach.h"

#include "dc/text/glyph_outlines.h"
#include "fonts/font.h"

void qvTextReach::DrawPath(const qvPathRef& path, FillRule /*rule*/) {
  // A visible line stands out on both sides of its path, so the box grows by the reach of the pen.
  const float line = State().pen.IsVisible() ? State().pen.GetReach() : 0;
  area_ = area_.United(path->Bounds().Inflated(line, line));
}

bool qvTextReach::NeedsImage(const qvRectF& box) {
  area_ = area_.United(box);
  return false;
}

bool qvTextReach::TakeText(const qvContentText& text) {
  DrawCodes(text);
  return true;
}

void qvTextReach::DrawGlyphs(const std::shared_ptr<const qvFontFace>& face,
                             const qvMatrix& em_to_page, std::span<const qvPlacedGlyph> glyphs) {
  qvGlyphOutlines outlines;
  outlines.DrawGlyphs(face, em_to_page, glyphs);
  if (!outlines.IsEmpty()) DrawOutlinesOfText(outlines.TakePath());
}

void qvTextReach::DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                                     const qvMatrix& glyph_to_page) {
  constexpr int deepest = 4;
  // Procedures can show text whose glyphs are procedures again, even themselves. A fifth level is
  // not run and adds nothing.
  if (!GetOwner() || glyph_depth_ >= deepest) return;
  ++glyph_depth_;
  RunGlyphProcedure(content, resources, glyph_to_page);
  --glyph_depth_;
}
