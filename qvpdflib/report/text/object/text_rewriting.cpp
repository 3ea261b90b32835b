// What qvText offers those who cut texts apart and join them.
#include "report/text/object/text.h"
#include "report/text/object/text_glyphs.h"
#include "report/text/object/text_settings.h"

// Without a move the stored glyphs themselves are shared; otherwise a moved copy is made at each
// call and glyphs_ stays as it is.
std::shared_ptr<const qvTextGlyphs> qvText::GetGlyphs() const {
  if (!glyphs_) return nullptr;
  const qvMatrix move = GetGlyphMove();
  return move.IsIdentity() ? glyphs_ : glyphs_->Transformed(move);
}

bool qvText::HasBox() const {
  return GetBorder().width != 0 || (settings_ && settings_->background != qvNoColor);
}

void qvText::TakePaint(const qvText& other) {
  SetFill(other.GetFill());
  SetPen(other.GetPen());
  SetColors(other.GetFillColor(), other.GetStrokeColor());
  SetClip(other.GetClip());
  SetTransparency(other.GetTransparency());
  SetAlpha(other.GetAlpha());
  SetLayer(other.GetLayer());
  SetHyperLink(other.GetHyperLink());
  SetHidden(other.GetHidden());
  SetVisible(other.IsVisible());
  if (IsLocked() != other.IsLocked()) SetLocked(other.IsLocked());
  context_ = other.context_;
  mode_ = other.mode_;
  knows_positions_ = other.knows_positions_;
}

// Takes paint and run context from this text, but not its box, style or settings, as MakeCopy
// does.
qvRef<qvText> qvText::MakeWithGlyphs(const qvContentText& glyphs, qvGlyphWords words) const {
  auto made = qvMakeRef<qvText>(GetDocument());
  made->TakePaint(*this);
  made->SetRun(context_, glyphs, mode_, std::move(words));
  made->SetModified(true);
  return made;
}

void qvText::SetGlyphWords(qvGlyphWords words) {
  // The typed line isn't among what the glyphs are rebuilt from, so it is kept aside and set
  // again. There must be glyphs already.
  const auto typed_line = glyphs_->typed_line;
  glyphs_ = std::make_shared<const qvTextGlyphs>(glyphs_->AsShown(), std::move(words));
  if (typed_line) SetTypedLine(typed_line);
}

void qvText::SetTypedLine(std::shared_ptr<const std::u16string> line) {
  // Other texts may share the glyphs, so the line goes into a copy.
  const auto glyphs = std::make_shared<qvTextGlyphs>(*glyphs_);
  glyphs->typed_line = std::move(line);
  glyphs_ = glyphs;
}

qvRef<qvText> qvText::MakeCopy() const {
  auto copy = qvMakeRef<qvText>(GetDocument());
  copy->TakeLook(*this);
  return copy;
}

void qvText::TakeLook(const qvText& other) {
  TakePaint(other);
  SetBoundRect(other.GetBoundRect());
  // Of a text that nobody has asked, it is still unset.
  const qvTextStyle& style = other.qvPDFObject::GetTextStyle();
  // Compares addresses, not values: where both refer to the same style, the other has none of its
  // own, and copying it would make it look set.
  if (&style != &qvPDFObject::GetTextStyle()) {
    SetTextStyle(style);
    SetBorder(other.GetBorder());
  }
  glyphs_ = other.glyphs_;
  // Settings can change later, so each text gets its own; the glyphs above can't, and are shared.
  settings_ = other.settings_ ? std::make_unique<Settings>(*other.settings_) : nullptr;
  optimized_ = other.optimized_;
  SetModified(other.IsModified());
}

void qvText::SetLineLayout(const LineLayout& layout) {
  Settings& settings = NeedSettings();
  settings.single_line = layout.single_line;
  settings.indentation = layout.indentation;
  settings.hanging = layout.hanging;
  settings.leading = layout.leading;
  settings.line_places = layout.line_places;
}

void qvText::SetStyledLine(const FString& text, const qvTextFont& font,
                           std::span<const float> places) {
  // Taken before font, text and places change, so that the new layout can start where the old one
  // did.
  const qvPointF origin = GetOrigin();
  SetOwnFonts(font);
  settings_->text = text;
  qvTextStyle style = GetTextStyle();
  // The given places already include all spacing, which would otherwise count twice.
  style.character_spacing = style.word_spacing = 0;
  SetTextStyle(style);
  TakePlaces(places, true);
  LayOutAnew(origin);
  qvRectF rect = GetBoundRect();
  // The last place is the line's end, so there must be one. A left edge of 1000 and a last place
  // of 2400 give a right edge of 3400.
  rect.right = rect.left + places.back();
  SetBoundRect(rect);
}
