/*
 * Turns characters into placed glyphs, which are painted, appended to the path or merely measured.
 * Set changes fonts when it has to, then adds a glyph with an outline to a pending run, or draws
 * any other glyph at once. Deliver sends the run off when font, program or matrix changes, when it
 * is full, before a drawn glyph and in Finish, so glyphs come out in the order of the string. Set
 * leaves the pen alone: the caller moves it with Advance, and ends with Finish, or the last run is
 * lost.
 */
#include "psinterpreter/text/typesetter.h"

#include "psinterpreter/text/drawn_glyph.h"

psTypesetter::psTypesetter(psInterpreter& ps, Use use) : ps_(ps), use_(use), ctm_(ps.GState().ctm) {
  const psGState& state = ps.GState();
  if (use != Use::Measure) pen_ = state.path.CurrentPoint();
  if (state.font.IsNull()) return;
  const psDict* font = &state.font.AsDict();
  // Inside `cshow`, the composite font still says which way the line runs.
  if (psFonts::Of(ps).cshow_cid && !state.root_font.IsNull()) font = &state.root_font.AsDict();
  is_vertical_ = font->GetInteger("WMode", 0) != 0;
}

void psTypesetter::SelectFont(psDict& font) {
  using enum psFontType;
  constexpr int stroked = 2;
  // Two fonts can share a program and a matrix yet differ in stroke width, which a run takes over
  // at its start.
  Deliver();
  font_ = &font;
  font_matrix_ = psFontGetMatrix(font);
  stroke_width_.reset();
  loader_.reset();
  const psFontType type = psFontTypeCode(font);
  // Without a loader, Set hands the characters of these fonts straight to SetDrawn.
  if (type == Type3 || type == CIDProcedures || type == CIDBitmaps) return;
  loader_.emplace(ps_, font);
  if (font.GetInteger("PaintType", 0) == stroked) stroke_width_ = font.GetNumber("StrokeWidth", 0);
}

psPoint psTypesetter::Set(const psCharacter& character) {
  if (character.font != font_) SelectFont(*character.font);
  const qvMatrix to_user = font_matrix_.Then(character.to_user);
  if (use_ == Use::Paint) ps_.Output().CountGlyph(Place(to_user, {}));
  psGlyphSelector selector = character.selector;
  if (!loader_) return SetDrawn(selector, {}, to_user);
  const psLoadedGlyph loaded = loader_->Load(selector, is_vertical_);
  if (loaded.glyph) return SetOutline(loaded, selector.code, loaded.to_font.Then(to_user));
  return SetDrawn(selector, loaded.procedure, to_user);
}

// The shift applies first, in glyph space. The pen replaces the translation of the CTM, since it
// is already a point on the page.
qvMatrix psTypesetter::Place(const qvMatrix& to_user, psPoint shift) const {
  return qvMatrix::Translation(shift.x, shift.y)
      .Then(to_user)
      .Then({ctm_.a, ctm_.b, ctm_.c, ctm_.d, pen_.x, pen_.y});
}

psPoint psTypesetter::SetOutline(const psLoadedGlyph& loaded, std::uint32_t code,
                                 const qvMatrix& to_user) {
  constexpr std::size_t longest_run = 1024;
  const psPoint width = psTransformDistance(to_user, loaded.width);
  if (use_ == Use::Measure) return width;
  const qvMatrix m = qvMatrix::Scale(loaded.em, loaded.em).Then(Place(to_user, loaded.shift));
  // Written as a negated "less than" so that a NaN in the matrix throws as well.
  if (!(std::fabs(m.a) + std::fabs(m.b) + std::fabs(m.c) + std::fabs(m.d) + std::fabs(m.e) +
            std::fabs(m.f) <
        1e30))
    psThrow(psErrorCode::LimitCheck);
  const qvMatrix em_to_page = m.WithoutTranslation();
  if (loaded.program != run_.program || em_to_page != run_.em_to_page ||
      run_.glyphs.size() == longest_run) {
    Deliver();
    run_.program = loaded.program;
    run_.em_to_page = em_to_page;
    if (stroke_width_) {
      run_.pen = ps_.GState().pen;
      // The matrix of the run scales by em, so the width is divided by it: 20 at an em of 50 is
      // stored as 0.4.
      run_.pen->width = static_cast<float>(*stroke_width_ / loaded.em);
      run_.pen->dash = nullptr;
    }
  }
  run_.glyphs.push_back({loaded.glyph, code, {static_cast<float>(m.e), static_cast<float>(m.f)}});
  return width;
}

psPoint psTypesetter::SetDrawn(psGlyphSelector selector, const psObject& procedure,
                               const qvMatrix& to_user) {
  // Earlier outlines must go out first, or they would land on top of this glyph.
  Deliver();
  ps_.CheckTime();
  const psDrawnGlyphRef glyph = psDrawGlyph(ps_, *font_, selector, procedure, Place(to_user, {}));
  const bool is_upright = is_vertical_ && glyph->upright_width;
  // Moves the upright origin onto the pen: an origin of (5, 8) shifts the glyph by (-5, -8).
  const qvMatrix matrix = Place(to_user, is_upright ? glyph->upright_origin * -1 : psPoint());
  if (use_ == Use::Paint) psReplayGlyph(ps_, *glyph, matrix);
  if (use_ == Use::Path) psAppendGlyphPaths(ps_.GState().path, *glyph, matrix);
  return psTransformDistance(to_user, is_upright ? *glyph->upright_width : glyph->width);
}

void psTypesetter::Deliver() {
  if (run_.glyphs.empty()) return;
  ps_.CheckTime();
  psGlyphRecord run = std::exchange(run_, {});
  psGState& state = ps_.GState();
  if (use_ == Use::Path) return psAppendGlyphPaths(state.path, run);
  run.color = state.color;
  run.clip = state.clip;
  if (run.color) ps_.Output().Emit(std::move(run));
}

void psTypesetter::Finish() {
  Deliver();
  if (use_ != Use::Measure) ps_.GState().path.MoveTo(pen_);
}
