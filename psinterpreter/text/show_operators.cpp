/*
 * Implements the text operators: each takes its operands from the stack, psShowString cuts the
 * string into characters, and psTypesetter sets them and answers their widths. ShowText is the
 * loop that most of them share; they differ in the use they give it and in the step that turns a
 * width into a distance. `cshow` and `kshow` have loops of their own, because a procedure of the
 * job runs there. The operators for glyph procedures write to the glyph in `glyph_in_making`,
 * which is set while psDrawGlyph runs such a procedure.
 */
#include "psinterpreter/text/show_operators.h"

#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/text/drawn_glyph.h"
#include "psinterpreter/text/typesetter.h"

namespace {

using Use = psTypesetter::Use;

// `step` answers how far to go on, from a character and its own width. Answers the sum of all.
template <class Step>
psPoint ShowText(psInterpreter& ps, const psObject& string, Use use, Step step) {
  // The callers have taken their operands by now, so without a font the text vanishes quietly and
  // its sum is zero.
  if (ps.GState().font.IsNull()) return {};
  // The reader works on the bytes of `string`, which must live until the loop is over.
  psShowString characters(ps, ps.GState().font.AsDict(), string.AsText());
  psTypesetter typesetter(ps, use);
  psPoint sum;
  for (std::size_t count = 1; const auto character = characters.Next(); ++count) {
    // `step` is called once for each character, in the order of the string; PlacedShow counts on
    // that to hand out its numbers.
    const psPoint distance = step(*character, typesetter.Set(*character));
    typesetter.Advance(distance);
    sum = sum + distance;
    if (count % 1024 == 0) ps.CheckTime();
  }
  typesetter.Finish();
  return sum;
}

psPoint ByOwnWidth(const psCharacter&, psPoint width) {
  return width;
}

void Show(psInterpreter& ps) {
  ShowText(ps, ps.Pop(psType::String), Use::Paint, ByOwnWidth);
}

void StringWidth(psInterpreter& ps) {
  ps.PushPoint(ShowText(ps, ps.Pop(psType::String), Use::Measure, ByOwnWidth));
}

void CharPath(psInterpreter& ps) {
  ps.PopBoolean();
  ShowText(ps, ps.Pop(psType::String), Use::Path, ByOwnWidth);
}

// Operands come off from the top: the string, the distance for all, then the code and the distance
// for that code. With a width of 5, 1 for all and 3 for code 32, a space moves by 9 and another
// character by 6. Without `spaces_one` the code is 0, but what it adds is zero too.
template <bool spaces_all, bool spaces_one>
void SpacedShow(psInterpreter& ps) {
  const psObject string = ps.Pop(psType::String);
  const psPoint for_all = spaces_all ? ps.PopPoint() : psPoint();
  const auto code = static_cast<std::uint32_t>(spaces_one ? ps.PopInteger() : 0);
  const psPoint for_one = spaces_one ? ps.PopPoint() : psPoint();
  ShowText(ps, string, Use::Paint, [&](const psCharacter& character, psPoint width) {
    return width + for_all + (character.code == code ? for_one : psPoint());
  });
}

// Glyphs for which no numbers are left keep their widths.
template <bool has_x, bool has_y>
void PlacedShow(psInterpreter& ps) {
  const std::vector<double> numbers = psNumbersOrEncoded(ps.Pop());
  std::size_t next = 0;
  ShowText(ps, ps.Pop(psType::String), Use::Paint, [&](const psCharacter&, psPoint width) {
    // Whether enough numbers are left is asked before one is taken. With `xyshow`, "AB" and three
    // numbers, A takes two and B, for which one is left, keeps its width.
    if (next + has_x + has_y > numbers.size()) return width;
    // Braces evaluate from left to right, so x is taken before y.
    return psPoint{has_x ? numbers[next++] : 0, has_y ? numbers[next++] : 0};
  });
}

void GlyphShow(psInterpreter& ps) {
  const psObject glyph = ps.Pop();
  if (ps.GState().font.IsNull()) return;
  psCharacter character{.font = &ps.GState().font.AsDict()};
  // A CID font selects its glyph by an integer, other fonts by a name; the wrong kind of operand
  // fails in the conversion.
  if (psFontIsCID(psFontTypeCode(*character.font))) {
    character.selector.code = static_cast<std::uint32_t>(glyph.AsInteger());
  } else {
    character.selector.name = glyph.AsName();
  }
  psTypesetter typesetter(ps, Use::Paint);
  typesetter.Advance(typesetter.Set(character));
  typesetter.Finish();
}

// While the procedure of `cshow` runs, the font of its character is the current one.
class CharacterInTurn {
 public:
  CharacterInTurn(psInterpreter& ps, const psCharacter& character)
      : ps_(ps),
        font_(ps.GState().font),
        root_(ps.GState().root_font),
        cid_(psFonts::Of(ps).cshow_cid) {
    // In a font that isn't composite the character's font is the current one already, and nothing
    // is changed.
    if (character.font == &font_.AsDict()) return;
    psFonts& fonts = psFonts::Of(ps);
    // The descendant is made with the matrices of the fonts above it, so that text shown by the
    // procedure has the size it has in the string.
    ps.GState().font = psObject::Dict(&fonts.MakeFont(*character.font, character.to_user));
    ps.GState().root_font = font_;
    // The procedure gets just the low byte of a CID. For 0x1234 it gets 0x34, and when it shows
    // that byte, psShowString finds the whole CID here.
    if (psFontIsCID(psFontTypeCode(*character.font))) fonts.cshow_cid = character.selector.code;
  }
  // Runs when the procedure throws or leaves the loop too. The former CID comes back as well,
  // since one `cshow` may run inside another.
  ~CharacterInTurn() {
    ps_.GState().font = font_;
    ps_.GState().root_font = root_;
    psFonts::Of(ps_).cshow_cid = cid_;
  }

 private:
  psInterpreter& ps_;
  psObject font_;
  psObject root_;
  std::optional<std::uint32_t> cid_;
};

void CShow(psInterpreter& ps) {
  // Both orders are in use.
  if (ps.TopIs(psType::Array)) std::swap(ps.Top(0), ps.Top(1));
  const psObject string = ps.Pop(psType::String);
  const psObject procedure = ps.PopProcedure();
  if (ps.GState().font.IsNull()) return;
  psShowString characters(ps, ps.GState().font.AsDict(), string.AsText());
  while (const auto character = characters.Next()) {
    // Measured before the descendant becomes the current font, since the character belongs to the
    // string's own font.
    const psPoint width = psTypesetter(ps, Use::Measure).Set(*character);
    const CharacterInTurn in_turn(ps, *character);
    ps.PushInteger(character->selector.code & 255);
    ps.PushPoint(width);
    // False ends the loop, and the rest of the string is left.
    if (!ps.CallInLoop(procedure)) return;
    ps.CheckTime();
  }
}

// Between two characters the procedure gets both codes, and may move the current point.
void KShow(psInterpreter& ps) {
  const psObject string = ps.Pop(psType::String);
  const psObject procedure = ps.PopProcedure();
  if (ps.GState().font.IsNull()) return;
  psShowString characters(ps, ps.GState().font.AsDict(), string.AsText());
  for (auto character = characters.Next(); character;) {
    // Each character has its own typesetter, finished before the procedure runs. What the
    // procedure changes thus falls between two of them, and the next one starts from it.
    psTypesetter typesetter(ps, Use::Paint);
    typesetter.Advance(typesetter.Set(*character));
    typesetter.Finish();
    // Reading one ahead gives one call fewer than there are characters: "abc" calls with a and b,
    // then with b and c, and ends after c is painted.
    const auto next = characters.Next();
    if (!next) return;
    ps.PushInteger(character->code);
    ps.PushInteger(next->code);
    if (!ps.CallInLoop(procedure)) return;
    ps.CheckTime();
    character = next;
  }
}

// ---- Inside the procedure of a glyph

void SetCharWidth(psInterpreter& ps) {
  const psPoint width = ps.PopPoint();
  // Outside a glyph's procedure the operands are taken and nothing else happens.
  if (psDrawnGlyph* const glyph = psFonts::Of(ps).glyph_in_making) glyph->width = width;
}

void SetCacheDevice(psInterpreter& ps) {
  // The two corners of the box lie above the width and are dropped.
  ps.PopPoint();
  ps.PopPoint();
  SetCharWidth(ps);
  psDrawnGlyph* const glyph = psFonts::Of(ps).glyph_in_making;
  if (!glyph) return;
  glyph->is_stencil = true;
  // The colour of the first place may be one that paints nothing.
  constexpr float black[] = {0};
  // The flag may still be set by a stencil around this one, so it is lifted while black is set.
  // The colour itself doesn't matter later, as GlyphPlacer replaces it at each place.
  ps.GState().color_is_fixed = false;
  ps.Graphics().SetDeviceColor(black);
  ps.GState().color_is_fixed = true;
}

void SetCacheDevice2(psInterpreter& ps) {
  // The vertical origin and width lie on top; once they are gone, the stack is as SetCacheDevice
  // expects it.
  const psPoint origin = ps.PopPoint();
  const psPoint width = ps.PopPoint();
  SetCacheDevice(ps);
  if (psDrawnGlyph* const glyph = psFonts::Of(ps).glyph_in_making) {
    glyph->upright_width = width;
    glyph->upright_origin = origin;
  }
}

constexpr psOperatorEntry show_operators[] = {
    {"ashow", SpacedShow<true, false>},
    {"awidthshow", SpacedShow<true, true>},
    {"charpath", CharPath},
    {"cshow", CShow},
    {"glyphshow", GlyphShow},
    {"kshow", KShow},
    {"setcachedevice", SetCacheDevice},
    {"setcachedevice2", SetCacheDevice2},
    {"setcharwidth", SetCharWidth},
    {"show", Show},
    {"stringwidth", StringWidth},
    {"widthshow", SpacedShow<false, true>},
    {"xshow", PlacedShow<true, false>},
    {"xyshow", PlacedShow<true, true>},
    {"yshow", PlacedShow<false, true>},
};

}  // namespace

std::span<const psOperatorEntry> psShowOperators() {
  return show_operators;
}
