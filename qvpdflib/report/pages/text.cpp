/*
 * Keeps a run of glyphs with the context it came from, so that it can be drawn again or its
 * content interpreted anew. SetRun has to come first: until then DrawContent draws nothing and
 * InterpretContent returns false.
 */
#include "report/pages/text.h"

#include "report/pages/contentdrawing.h"

void qvText::SetRun(const qvContentContextRef& context, const qvContentText& text,
                    TextRenderMode mode) {
  auto run = std::make_unique<Run>();
  run->context = context;
  run->font = qvRef<qvPDFFont>(const_cast<qvPDFFont*>(&text.font));
  // Codes and places are copied, so the run doesn't depend on the arrays of the caller.
  run->codes.assign(text.codes.begin(), text.codes.end());
  run->places.assign(text.places.begin(), text.places.end());
  run->end = text.end;
  run->em_to_page = text.em_to_page;
  run->mode = mode;
  std::u16string characters;
  for (const IqvLineFont::Code& code : text.codes)
    text.font.AppendText(code.code, characters);
  run->text = qvString::FromWide(characters);

  const qvPointF up = text.em_to_page.ApplyVector({0, text.font.GetAscent()});
  const qvPointF down = text.em_to_page.ApplyVector({0, -text.font.GetDescent()});
  // The text needs at least one glyph, as front() of an empty list is undefined.
  const qvPointF first = text.places.front();
  qvRectF box{first.x, first.y, first.x, first.y};
  // Both ends of the baseline are combined with ascent and descent. Taking the extremes of all
  // four corners keeps the box right for turned or mirrored text too.
  for (const qvPointF base : {first, text.end}) {
    for (const qvPointF to : {up, down}) {
      box.left = std::min(box.left, base.x + to.x);
      box.top = std::min(box.top, base.y + to.y);
      box.right = std::max(box.right, base.x + to.x);
      box.bottom = std::max(box.bottom, base.y + to.y);
    }
  }
  SetBoundRect(box);
  run_ = std::move(run);
}

void qvText::DrawContent(qvDC& dc) {
  if (!run_) return;
  qvDrawText(dc, {*run_->font, run_->codes, run_->places, run_->end, run_->em_to_page}, run_->mode,
             GetFill(), GetPen());
}

bool qvText::InterpretContent(qvDC& dc, qvPDFCoreObject& stream, qvPDFCoreObject* resources,
                              const qvMatrix& matrix) {
  return run_ && qvDrawGlyphContent(run_->context, dc, stream, resources, matrix);
}
