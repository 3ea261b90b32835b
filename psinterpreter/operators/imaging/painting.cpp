// The operators that make records, and those that clip them.
#include <algorithm>

#include "psinterpreter/graphics/colors.h"
#include "psinterpreter/graphics/images.h"
#include "psinterpreter/graphics/shadings.h"
#include "psinterpreter/graphics/shapes.h"
#include "psinterpreter/graphics/user_paths.h"
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

// ---- Paths

void EmitPaint(psInterpreter& ps, qvPathRef path, bool is_stroke, FillRule rule, const psPen& pen,
               const qvMatrix& ctm) {
  const psGState& state = ps.GState();
  // Without a path or a colour there is nothing to record. Otherwise the record takes the colour
  // and clip of this moment, and later changes to the state do not alter it.
  if (path->IsEmpty() || !state.color) return;
  ps.Output().Emit(
      psPaintRecord{std::move(path), is_stroke, rule, pen, ctm, state.color, state.clip});
}

// A path made by `strokepath` remembers the stroke it came from. Filling it emits that stroke,
// with the pen and CTM of the time, and the caller's rule is not used.
void EmitFill(psInterpreter& ps, const psPath& path, FillRule rule) {
  if (const psPath::Stroke* stroke = path.OutlinedStroke()) {
    return EmitPaint(ps, stroke->path, true, FillRule::Winding, stroke->pen, stroke->ctm);
  }
  EmitPaint(ps, path.ToPath(), false, rule, {}, ps.GState().ctm);
}

template <FillRule rule>
void Fill(psInterpreter& ps) {
  EmitFill(ps, ps.GState().path, rule);
  ps.GState().path.Clear();
}

void Stroke(psInterpreter& ps) {
  psGState& state = ps.GState();
  // The points are in device space already, so the CTM goes along for the shape of the pen.
  // Changing it between building and stroking alters the line's width but not its course.
  EmitPaint(ps, state.path.ToPath(), true, FillRule::Winding, state.pen, state.ctm);
  state.path.Clear();
}

// Four numbers, or any multiple of four in an array or an encoded string.
psPath PopRectangles(psInterpreter& ps) {
  std::vector<double> numbers;
  if (ps.Top().IsNumber()) {
    // The operands are a view of the stack, so they are copied out before the drop.
    for (const psObject& number : ps.Operands(4))
      numbers.push_back(number.AsNumber());
    ps.Drop(4);
  } else {
    numbers = psNumbersOrEncoded(ps.Pop());
  }
  // An empty list passes and gives an empty path.
  if (numbers.size() % 4 != 0) psThrow(psErrorCode::RangeCheck);
  psPath path(ps.Memory());
  for (std::size_t i = 0; i < numbers.size(); i += 4) {
    // For 10 10 -5 20 the corners are (10, 10) and (5, 30). The product is negative, so the x
    // values change places and give (5, 10) and (10, 30). With both sides negative the turn is
    // already right and nothing is swapped.
    psPoint corner = {numbers[i], numbers[i + 1]};
    psPoint opposite = corner + psPoint{numbers[i + 2], numbers[i + 3]};
    // All turn the same way, so that none makes a hole in another.
    if (numbers[i + 2] * numbers[i + 3] < 0) std::swap(corner.x, opposite.x);
    path.AddRectangle(corner, opposite, ps.GState().ctm);
  }
  return path;
}

// ---- User paths

template <FillRule rule>
void UserFill(psInterpreter& ps) {
  const psObject path = ps.Pop(psType::Array);
  // The scope restores the graphics state at the end, so clearing the path below does not cost the
  // program its current path.
  const psGraphics::Scope scope(ps.Graphics());
  ps.GState().path.Clear();
  psAppendUserPath(ps, path);
  EmitFill(ps, ps.GState().path, rule);
}

void UserStroke(psInterpreter& ps) {
  const qvMatrix matrix = psPopPenMatrix(ps);
  const psObject path = ps.Pop(psType::Array);
  const psGraphics::Scope scope(ps.Graphics());
  ps.GState().path.Clear();
  psAppendUserPath(ps, path);
  // Comes after the path is built, so that the matrix shapes the pen and leaves the points where
  // they are.
  ps.Graphics().Concat(matrix);
  Stroke(ps);
}

// ---- Rectangles

void RectFill(psInterpreter& ps) {
  EmitFill(ps, PopRectangles(ps), FillRule::Winding);
}

void RectStroke(psInterpreter& ps) {
  // Six is no multiple of four, so an array of six numbers cannot be a list of rectangles and has
  // to be the matrix.
  const bool has_matrix = ps.TopIs(psType::Array) && ps.Top().Length() == 6;
  // Only the pen gets this matrix. PopRectangles places the corners by the state's own CTM.
  const qvMatrix ctm = has_matrix ? psToMatrix(ps.Pop()).Then(ps.GState().ctm) : ps.GState().ctm;
  EmitPaint(ps, PopRectangles(ps).ToPath(), true, FillRule::Winding, ps.GState().pen, ctm);
}

void ShFill(psInterpreter& ps) {
  const auto shading = psReadShading(ps, ps.PopDict());
  shading->Background.clear();  // only patterns have one, but not all readers know that
  // Needs neither the current colour nor the path: the clip alone bounds the shading.
  ps.Output().Emit(psShadingRecord{shading, ps.GState().ctm, ps.GState().clip});
}

// ---- Clips

template <FillRule rule>
void Clip(psInterpreter& ps) {
  const psPath& path = ps.GState().path;
  // The outline of a stroke may overlap itself, and the even-odd rule would cut holes there, so
  // `eoclip` uses winding for it. The path stays, whereas RectClip clears it.
  ps.Graphics().Clip(path.ToPath(), path.OutlinedStroke() ? FillRule::Winding : rule);
}

void RectClip(psInterpreter& ps) {
  ps.Graphics().Clip(PopRectangles(ps).ToPath(), FillRule::Winding);
  ps.GState().path.Clear();
}

void InitClip(psInterpreter& ps) {
  ps.GState().clip.reset();
}

// An encapsulated file's page is its box; other pages grow to hold the box until a size is set.
qvRectF PageRectangle(psInterpreter& ps) {
  const psPageDevice& device = *ps.GState().device;
  const std::optional<qvRectF>& box = ps.document_info.document_box;
  // An empty box falls through to the device's size, even in an encapsulated file.
  if (ps.document_info.is_eps && box && !box->IsEmpty()) return *box;
  const qvRectF page = {0, 0, static_cast<float>(device.width), static_cast<float>(device.height)};
  // A page of 612 by 792 with a box reaching to 700 by 500 becomes 700 by 792. The box's left and
  // top are not used, so the page still starts at the origin.
  return box && !device.size_was_set ? page.United({0, 0, box->right, box->bottom}) : page;
}

void ClipPath(psInterpreter& ps) {
  psGState& state = ps.GState();
  // The page's rectangle is taken back through the inverse of to_page, because the path's points
  // are in device space. Under a rotation the result is the upright box around the turned page.
  const qvRectF page = psInverse(state.to_page).BoundsOf(PageRectangle(ps));
  state.path = psClipAsPath(ps, state.clip, page);
}

void ExecForm(psInterpreter& ps) {
  // Looked at and not popped: PaintProc expects the form's dictionary on the stack.
  psDict& form = ps.Top().AsDict();
  const qvMatrix matrix = psToMatrix(form.Get("Matrix"));
  const qvRectF box = psToBox(form.Get("BBox"));
  const psObject procedure = form.Get("PaintProc");
  if (!form.Find("Implementation"))
    form.Put("Implementation", psObject::Dict(&ps.Memory().NewDict()));

  const psGraphics::Scope scope(ps.Graphics());
  ps.Graphics().Concat(matrix);
  psPath& path = ps.GState().path;
  path.Clear();
  // BBox is in the form's own space, so it can be mapped only after Matrix has joined the CTM.
  path.AddRectangle({box.left, box.top}, {box.right, box.bottom}, ps.GState().ctm);
  ps.Graphics().Clip(path.ToPath(), FillRule::Winding);
  // PaintProc starts without the clip's rectangle in its path.
  path.Clear();
  ps.Call(procedure);
}

// ---- Images

psImageRequest RequestFromDictionary(const psDict& keys) {
  psImageRequest request;
  request.width = keys.Get("Width").AsInteger();
  request.height = keys.Get("Height").AsInteger();
  // One bit by default, so a mask may leave the key out and still pass the check in ImageMask.
  request.bits = keys.GetInteger("BitsPerComponent", 1);
  request.matrix = psToMatrix(keys.Get("ImageMatrix"));
  request.decode = psNumbers(keys, "Decode");
  request.interpolate = keys.GetBoolean("Interpolate", false);
  const psObject source = keys.Get("DataSource");
  // An executable array is a procedure, and so a single source, unless MultipleDataSources says
  // otherwise. A literal array is a list of sources in any case.
  if (source.Is(psType::Array) &&
      (!source.IsExecutable() || keys.GetBoolean("MultipleDataSources", false))) {
    request.sources.assign(source.AsArray().begin(), source.AsArray().end());
  } else {
    request.sources = {source};
  }
  if (request.sources.empty()) psThrow(psErrorCode::RangeCheck);
  return request;
}

// [1 0] paints the ones. [0 1] paints the zeros, and so does a missing array.
bool PaintsOnes(const std::vector<double>& decode) {
  return !decode.empty() && decode[0] != 0;
}

psImageRequest MaskedRequest(const psDict& keys) {
  psImageRequest request = RequestFromDictionary(keys.Get("DataDict").AsDict());
  const psDict& mask = keys.Get("MaskDict").AsDict();
  const int place = keys.Get("InterleaveType").AsInteger();
  // Checked before the cast, so that the enum gets no value outside 1 to 3.
  if (place < 1 || place > 3) psThrow(psErrorCode::RangeCheck);
  request.mask_place = static_cast<psMaskPlace>(place);
  request.mask_width = mask.Get("Width").AsInteger();
  request.mask_height = mask.Get("Height").AsInteger();
  request.mask_paints_ones = PaintsOnes(psNumbers(mask, "Decode"));
  // In the other arrangements the mask has no source to read from its dictionary.
  if (request.mask_place == psMaskPlace::InSourceOfItsOwn)
    request.mask_source = mask.Get("DataSource");
  return request;
}

psImageRequest PictureRequest(const psDict& keys) {
  const int type = keys.GetInteger("ImageType", 1);
  if (type == 3) return MaskedRequest(keys);
  if (type != 1 && type != 4) psThrowNotImplemented();
  psImageRequest request = RequestFromDictionary(keys);
  if (type == 4) request.mask_color = psNumbers(keys.Get("MaskColor"));
  return request;
}

// width height depth matrix source...; a mask has its polarity in the place of the depth.
psImageRequest PopImageOperands(psInterpreter& ps, std::size_t sources, psColorSpaceRef space) {
  const std::span<const psObject> operands = ps.Operands(4 + sources);
  psImageRequest request;
  request.width = operands[0].AsInteger();
  request.height = operands[1].AsInteger();
  // A null space marks a mask. Its polarity becomes a decode array that PaintsOnes reads back:
  // true gives [1 0].
  if (space) {
    request.bits = operands[2].AsInteger();
  } else {
    request.decode = operands[2].AsBoolean() ? std::vector{1.0, 0.0} : std::vector{0.0, 1.0};
  }
  request.matrix = psToMatrix(operands[3]);
  // Copied before the drop, as operands is a view of the stack.
  request.sources.assign(operands.begin() + 4, operands.end());
  request.space = std::move(space);
  ps.Drop(operands.size());
  return request;
}

void Image(psInterpreter& ps) {
  // Plain operands mean gray samples whatever the current colour space is, while a dictionary's
  // samples are read in the current one.
  if (!ps.TopIs(psType::Dict))
    return psRunImage(ps, PopImageOperands(ps, 1, ps.Graphics().DeviceSpace(1)));
  psImageRequest request = PictureRequest(ps.PopDict());
  request.space = psCurrentSpaceForSamples(ps);
  psRunImage(ps, std::move(request));
}

void ColorImage(psInterpreter& ps) {
  // A negative count turns into a huge one in the cast and fails the check below.
  const auto components = static_cast<std::size_t>(ps.PopInteger());
  const bool has_several = ps.PopBoolean();
  if (components != 1 && components != 3 && components != 4) psThrow(psErrorCode::RangeCheck);
  // Three components with separate sources take seven operands from the stack, and with one shared
  // source five.
  psRunImage(ps, PopImageOperands(ps, has_several ? components : 1,
                                  ps.Graphics().DeviceSpace(components)));
}

void ImageMask(psInterpreter& ps) {
  psImageRequest request = ps.TopIs(psType::Dict) ? RequestFromDictionary(ps.PopDict())
                                                  : PopImageOperands(ps, 1, nullptr);
  if (request.bits != 1) psThrow(psErrorCode::RangeCheck);
  const bool paints_ones = PaintsOnes(request.decode);
  // Brought down to exactly [1 0] or [0 1], whether the array was missing or held other numbers.
  request.decode = {paints_ones ? 1.0 : 0.0, paints_ones ? 0.0 : 1.0};
  // The image runs only if psReplaceMaskTiles answers true.
  if (psReplaceMaskTiles(ps, request)) psRunImage(ps, std::move(request));
}

constexpr psOperatorEntry painting_operators[] = {
    {"fill", Fill<FillRule::Winding>},
    {"eofill", Fill<FillRule::EvenOdd>},
    {"stroke", Stroke},
    {"rectfill", RectFill},
    {"rectstroke", RectStroke},
    {"shfill", ShFill},
    {"erasepage", [](psInterpreter& ps) { ps.Output().ErasePage(); }},
    {"clip", Clip<FillRule::Winding>},
    {"eoclip", Clip<FillRule::EvenOdd>},
    {"rectclip", RectClip},
    {"initclip", InitClip},
    {"clippath", ClipPath},
    {"execform", ExecForm},
    {"image", Image},
    {"colorimage", ColorImage},
    {"imagemask", ImageMask},
    {"ufill", UserFill<FillRule::Winding>},
    {"ueofill", UserFill<FillRule::EvenOdd>},
    {"ustroke", UserStroke},
};

}  // namespace

psOperatorTable psPaintingOperators() {
  return painting_operators;
}
