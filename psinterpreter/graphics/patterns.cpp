/*
 * Turns pattern dictionaries into patterns that can be painted with. psMakePattern copies the
 * dictionary and keeps the graphics state of that moment in a PatternInstance, under the
 * Implementation entry. psRealizePattern finds it there, runs PaintProc at the first use of a
 * tiling pattern and keeps the result for later uses. A shading pattern is finished at once, so
 * realizing it never paints a cell.
 */
#include "psinterpreter/graphics/patterns.h"

#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/graphics/shadings.h"
#include "psinterpreter/objects/conversions.h"

namespace {

constexpr int tiling_type = 1, shading_type = 2;
constexpr std::string_view instance_key = "PatternState";

// The state at `makepattern`, whose CTM is the pattern's matrix.
struct PatternInstance final : psGStateStorage {
  explicit PatternInstance(const psGState& made_in)
      : psGStateStorage(made_in), matrix(made_in.ctm), to_page(made_in.to_page) {}
  qvMatrix matrix;
  qvMatrix to_page;
  // Null for a tiling pattern until its first use.
  psPatternRef pattern;
};

// Runs twice: psMakePattern throws the result away and only wants the errors early, while
// psRealizePattern keeps it. Steps may be negative, but not zero.
void ReadTiling(const psDict& keys, psPattern& pattern) {
  pattern.is_colored = !psIsUncoloredPattern(keys);
  pattern.TilingType = keys.GetInteger("TilingType", 1);
  pattern.BBox = psToBox(keys.Get("BBox"));
  pattern.XStep = keys.Get("XStep").AsNumber();
  pattern.YStep = keys.Get("YStep").AsNumber();
  if (!keys.Get("PaintProc").Is(psType::Array)) psThrow(psErrorCode::TypeCheck);
  if (pattern.XStep == 0 || pattern.YStep == 0) psThrow(psErrorCode::RangeCheck);
}

void PaintCell(psInterpreter& ps, const psObject& dictionary, const PatternInstance& instance,
               psPattern& pattern) {
  const psGraphics::Scope scope(ps.Graphics());
  psGState& state = ps.GState();
  state = instance.state;
  // The cell is recorded in pattern space, so the CTM becomes the identity and the pattern's
  // matrix moves into to_page. A pattern used inside the cell can then still find its place on the
  // page.
  state.to_page = instance.matrix.Then(instance.to_page);
  state.ctm = {};
  // Jobs count on a cell that begins with the usual pen.
  state.pen = {.dash = state.pen.dash};
  state.path.Clear();
  state.clip.reset();
  state.saved_clips.reset();
  state.null_device = state.color_is_fixed = false;
  // An uncolored cell is always recorded in one plain colour, and a colored one begins with it if
  // the state has none or has a pattern. The flag goes up only after the colour is set.
  if (!pattern.is_colored || !state.color || state.color->pattern)
    ps.Graphics().SetDeviceColor(std::array{0.0f});
  state.color_is_fixed = !pattern.is_colored;

  psOutput::Capture capture(ps.Output());
  const std::size_t depth = ps.Count();
  ps.Push(dictionary);
  ps.Call(dictionary.AsDict().Get("PaintProc").Executable());
  // PaintProc should use up the dictionary; whatever it leaves above the old depth is removed.
  if (ps.Count() > depth) ps.Drop(ps.Count() - depth);
  pattern.cell = capture.Finish();
  pattern.charge = std::move(capture.charge);
}

// Clients follow cells by recursion.
int DepthOfCell(const std::vector<psOutputRecord>& cell) {
  constexpr int deepest = 32;
  int depth = 1;
  const auto count = [&](const auto& record) {
    if constexpr (requires { record.color; }) {
      if (record.color && record.color->pattern)
        depth = std::max(depth, record.color->pattern->depth + 1);
    }
  };
  for (const psOutputRecord& record : cell)
    std::visit(count, record);
  if (depth > deepest) psThrow(psErrorCode::LimitCheck);
  return depth;
}

}  // namespace

psDict& psMakePattern(psInterpreter& ps, const psDict& prototype, const qvMatrix& matrix) {
  const int type = prototype.Get("PatternType").AsInteger();
  if (type == tiling_type) {
    psPattern checked;
    ReadTiling(prototype, checked);
  } else if (type != shading_type) {
    psThrow(psErrorCode::RangeCheck);
  }
  psMemory& memory = ps.Memory();
  psGState state = ps.GState();
  psDict& implementation = memory.NewDict();
  implementation.Put("CurrentPatternMatrix", psNewMatrix(memory, state.ctm));
  implementation.Put("MakePatternMatrix", psNewMatrix(memory, matrix));
  // Between the entries on purpose: CurrentPatternMatrix needs the CTM from before,
  // ConcatPatternMatrix and the instance the one after. A matrix that doubles under a CTM that
  // triples gives a scale of 6.
  state.ctm = matrix.Then(state.ctm);
  state.path.Clear();
  implementation.Put("ConcatPatternMatrix", psNewMatrix(memory, state.ctm));
  auto& instance = memory.New<PatternInstance>(state);
  implementation.Put(instance_key, psObject::Holding(psType::GState, &instance));

  psDict& copy = prototype.Copy();
  copy.Put("Implementation", psObject::Dict(&implementation));
  copy.SetAccess(psAccess::ReadOnly);
  // A mesh may follow in the job, and has to be read now.
  if (type == shading_type) {
    auto pattern = std::make_shared<psPattern>();
    pattern->matrix = instance.matrix;
    pattern->shading = psReadShading(ps, prototype.Get("Shading").AsDict());
    instance.pattern = std::move(pattern);
  }
  return copy;
}

bool psIsUncoloredPattern(const psDict& pattern) {
  return pattern.GetInteger("PatternType", 0) == tiling_type &&
         pattern.GetInteger("PaintType", 1) == 2;
}

psPatternRef psRealizePattern(psInterpreter& ps, const psObject& dictionary) {
  const psDict& implementation = dictionary.AsDict().Get("Implementation").AsDict();
  auto* instance = dynamic_cast<PatternInstance*>(implementation.Get(instance_key).Storage());
  if (!instance) psThrow(psErrorCode::TypeCheck);
  if (!instance->pattern) {
    auto pattern = std::make_shared<psPattern>();
    pattern->matrix = instance->matrix;
    ReadTiling(dictionary.AsDict(), *pattern);
    PaintCell(ps, dictionary, *instance, *pattern);
    pattern->depth = DepthOfCell(pattern->cell);
    // Kept only once the cell is painted and its depth accepted, so a failed attempt leaves
    // nothing behind.
    instance->pattern = std::move(pattern);
  }
  const qvMatrix& to_page = ps.GState().to_page;
  if (to_page == instance->to_page) return instance->pattern;
  // It stays where it was made, also when it is used in the cell of another one.
  auto moved = std::make_shared<psPattern>(*instance->pattern);
  // From pattern space to the page, then back into the current space. A scale of 2 made with an
  // identity to_page, used where to_page scales by 4, becomes 0.5, which is 2 again on the page.
  // The kept pattern is left unmoved for other uses.
  moved->matrix = instance->matrix.Then(instance->to_page).Then(psInverse(to_page));
  return moved;
}
