/*
 * Makes a list of records from a glyph that a font gives as a procedure or a bitmap, and puts that
 * list on the page wherever the glyph is shown. psDrawGlyph settles which procedure to run and
 * under which key the glyph is kept; what the font's cache doesn't hold is drawn, by running the
 * procedure under a capture or by reading the bitmap. While a procedure runs, `glyph_in_making`
 * leads `setcachedevice` and its like to the glyph. psReplayGlyph and psAppendGlyphPaths later
 * undo `drawn_by` and apply the matrix of the new place.
 */
#include "psinterpreter/text/drawn_glyph.h"

#include <algorithm>
#include <ranges>

#include "fonts/codes/glyph_names.h"
#include "psinterpreter/objects/conversions.h"

namespace {

// The metrics hold the width in 0 and 1, the box in 2 to 5 and, when there are ten numbers, the
// vertical width and origin in 6 to 9. A glyph that is missing from either table stays empty with
// no width, which is not an error.
void DrawBitmapGlyph(psInterpreter& ps, const psDict& font, std::uint32_t cid,
                     psDrawnGlyph& glyph) {
  const psObject key = psObject::Integer(static_cast<std::int32_t>(cid));
  const auto find = [&](std::string_view table) {
    return font.FindDict(table) ? font.FindDict(table)->Find(key) : nullptr;
  };
  if (!find("T4Bitmaps") || !find("T4Metrics")) return;
  const ByteView bits = find("T4Bitmaps")->AsBytes();
  const std::vector<double> m = psNumbers(*find("T4Metrics"));
  if (m.size() < 6) psThrow(psErrorCode::InvalidFont);
  glyph.width = {m[0], m[1]};
  if (m.size() == 10) {
    glyph.upright_width = psPoint{m[6], m[7]};
    glyph.upright_origin = {m[8], m[9]};
  }
  const double width = std::trunc(m[4] - m[2]);
  const double height = std::trunc(m[5] - m[3]);
  // The widths are set by now, so a blank glyph still moves the pen.
  if (width < 1 || height < 1) return;
  // Rows are padded to whole bytes: a box of 10 by 12 needs 2 * 12 = 24 bytes. Longer data is cut
  // to that, shorter data is an error, so the samples are complete as psSamples demands.
  const double length = std::ceil(width / 8) * height;
  if (length > static_cast<double>(bits.size())) psThrow(psErrorCode::RangeCheck);

  auto samples = std::make_shared<psSamples>();
  samples->width = static_cast<int>(width);
  samples->height = static_cast<int>(height);
  samples->bits = 1;
  samples->bytes.assign(bits.begin(), bits.begin() + static_cast<std::ptrdiff_t>(length));
  samples->charge = psCharge(ps.Memory(), samples->bytes.size());
  psImageRecord mask;
  mask.samples = std::move(samples);
  // The unit square goes onto the box, with one sample to each unit of the glyph's space.
  mask.matrix = {width, 0, 0, height, m[2], m[3]};
  // With [1 0] the 1 bits are painted.
  mask.Decode = {1, 0};
  // The mask has no colour of its own. GlyphPlacer gives it one because it is a stencil, and would
  // drop it otherwise.
  mask.is_mask = glyph.is_stencil = true;
  glyph.records.emplace_back(std::move(mask));
}

// It goes before the glyph's bitmap.
std::optional<psObject> FindBitmapProcedure(const psDict& font, std::uint32_t cid) {
  const psDict* const all = font.FindDict("T4Procs");
  const psObject* const one =
      all ? all->Find(psObject::Integer(static_cast<std::int32_t>(cid))) : nullptr;
  return one && one->IsProcedure() ? std::optional(*one) : std::nullopt;
}

// The glyph that `setcachedevice` and its like speak of.
class GlyphInMaking {
 public:
  // A procedure may show text whose glyphs are procedures too. The outer glyph is therefore
  // remembered, and comes back in the destructor even when the inner procedure throws.
  GlyphInMaking(psFonts& fonts, psDrawnGlyph& glyph)
      : fonts_(fonts), outer_(std::exchange(fonts.glyph_in_making, &glyph)) {}
  ~GlyphInMaking() { fonts_.glyph_in_making = outer_; }

 private:
  psFonts& fonts_;
  psDrawnGlyph* outer_;
};

// In its true size, for procedures that ask the device, but at the origin and without a clip.
void RunGlyphProcedure(psInterpreter& ps, psDict& font, const psObject& procedure,
                       psDrawnGlyph& glyph) {
  const psGraphics::Scope scope(ps.Graphics());
  const GlyphInMaking making(psFonts::Of(ps), glyph);
  psGState& state = ps.GState();
  // `drawn_by` has no translation, so the glyph's origin lies at (0, 0) of the records.
  state.ctm = glyph.drawn_by;
  state.path.Clear();
  state.clip = nullptr;
  // Under the null device nothing would be captured, and a stencil first met there would go into
  // the cache empty.
  state.null_device = false;
  // Within a composite font the root stays as it is; the glyph's own font becomes the current one.
  if (state.root_font.IsNull()) state.root_font = state.font;
  state.font = psObject::Dict(&font);
  psOutput::Capture capture(ps.Output());
  ps.Call(procedure);
  glyph.records = capture.Finish();
  glyph.charge = capture.charge;
}

// Moves the records of a glyph to its place.
class GlyphPlacer {
 public:
  // The records are in the space of `drawn_by`, so that is undone first. A glyph drawn at scale 10
  // and placed at scale 20 at (100, 50) gets a matrix that doubles and then moves: (5, 0) in a
  // record lands at (110, 50). The width is still in the glyph's space, so the letter's advance
  // takes the whole `matrix`.
  GlyphPlacer(psInterpreter& ps, const psDrawnGlyph& glyph, const qvMatrix& matrix)
      : ps_(ps),
        matrix_(psInverse(glyph.drawn_by).Then(matrix)),
        recolors_(glyph.is_stencil),
        letter_{glyph.code, glyph.text, matrix_.Apply(qvPointF()),
                matrix.ApplyVector(
                    {static_cast<float>(glyph.width.x), static_cast<float>(glyph.width.y)})} {}

  void operator()(psPaintRecord record) {
    record.path = record.path->Transformed(matrix_);
    record.ctm = record.ctm.Then(matrix_);
    Emit(record, &record.color);
  }
  void operator()(psImageRecord record) {
    record.matrix = record.matrix.Then(matrix_);
    // A letter from a glyph shown inside this one speaks of the inner glyph and its old place.
    record.letter.reset();
    if (record.is_mask && recolors_) record.letter = letter_;
    Emit(record, record.is_mask ? &record.color : nullptr);
  }
  void operator()(psShadingRecord record) {
    record.ctm = record.ctm.Then(matrix_);
    Emit(record, nullptr);
  }
  void operator()(psGlyphRecord record) {
    // The origins below take the translation; left in here as well, it would count twice.
    record.em_to_page = record.em_to_page.Then(matrix_.WithoutTranslation());
    for (psGlyphRecord::Shown& shown : record.glyphs)
      shown.origin = matrix_.Apply(shown.origin);
    Emit(record, &record.color);
  }

 private:
  template <class Record>
  void Emit(Record& record, psColorRef* color) {
    // A stencil takes the colour that is current at this place; other glyphs keep the colours that
    // their procedure set.
    if (color && recolors_) *color = ps_.GState().color;
    // Without a colour there is nothing to paint.
    if (color && !*color) return;
    record.clip = PlaceClip(record.clip);
    ps_.Output().Emit(std::move(record));
  }

  psClipRef PlaceClip(const psClipRef& own) {
    if (!own) return ps_.GState().clip;
    // Neighbouring records often share a clip. The answer holds as long as the matrix and the
    // current clip do, so a placer must not outlive one replay. Holding `last_own_` keeps its
    // address from being used for another clip.
    if (own == last_own_) return last_placed_;
    std::vector<const psClip*> chain;
    for (const psClip* clip = own.get(); clip; clip = clip->outer.get())
      chain.push_back(clip);
    const psGraphics::Scope scope(ps_.Graphics());
    // The chain was gathered from the inside out. It is applied from the outermost clip inwards,
    // on top of the clip of the place, so the result lies inside both.
    for (const psClip* clip : chain | std::views::reverse)
      ps_.Graphics().Clip(clip->path->Transformed(matrix_), clip->rule);
    last_own_ = own;
    return last_placed_ = ps_.GState().clip;
  }

  psInterpreter& ps_;
  qvMatrix matrix_;
  bool recolors_;
  psImageRecord::Letter letter_;
  psClipRef last_own_;
  psClipRef last_placed_;
};

// The code by which "BuildChar" knows a glyph that was asked for by its name.
std::uint32_t CodeOfGlyphName(const psDict& font, const psName* name) {
  // The first match counts. With [/.notdef /a /b], "b" gives 2 and an unknown "c" falls back to 0;
  // without ".notdef" either, the font is invalid.
  const std::span<const psObject> encoding = font.Get("Encoding").AsArray();
  for (const std::string_view text : {std::string_view(name->text), std::string_view(".notdef")}) {
    const auto found =
        std::ranges::find_if(encoding, [&](const psObject& one) { return one.Spells(text); });
    if (found != encoding.end()) return static_cast<std::uint32_t>(found - encoding.begin());
  }
  psThrow(psErrorCode::InvalidFont);
}

// Only names like "uni53D1" are sure: many drivers number their glyphs, and come upon "AE" then.
std::u16string TextOfGlyph(const psDict& font, psGlyphSelector selector) {
  // The name stays empty when the code lies beyond the encoding or its entry is no name, and the
  // glyph then has no text.
  std::string_view name;
  const auto encoding = font.Find("Encoding", psType::Array);
  if (selector.name) {
    name = selector.name->text;
  } else if (encoding && selector.code < encoding->Length()) {
    const psObject& entry = encoding->AsArray()[selector.code];
    if (entry.Is(psType::Name)) name = entry.AsText();
  }
  return name.starts_with("uni") ? qvTextOfGlyphName(name) : std::u16string();
}

}  // namespace

psDrawnGlyphRef psDrawGlyph(psInterpreter& ps, psDict& font, psGlyphSelector selector,
                            const psObject& procedure, const qvMatrix& matrix) {
  const psFontType type = psFontTypeCode(font);
  const std::uint32_t code = selector.code;
  std::optional<psObject> build = procedure;
  bool takes_name = false;
  if (type == psFontType::CIDBitmaps) {
    build = FindBitmapProcedure(font, selector.code);
  } else if (procedure.IsNull()) {
    // "BuildGlyph" goes before "BuildChar". The first wants a name, or a CID in a CID font, the
    // second a code, so the selector is turned into what the chosen procedure takes.
    build = font.Find("BuildGlyph", psType::Array);
    // Without an encoding, a code has no name.
    if (!psFontIsCID(type) && !selector.name && !font.Find("Encoding", psType::Array) &&
        font.Find("BuildChar"))
      build.reset();
    takes_name = build && !psFontIsCID(type);
    if (!build) build = font.Find("BuildChar", psType::Array);
    if (takes_name && !selector.name) selector.name = psGlyphNameForCode(ps, font, selector.code);
    if (build && !takes_name && selector.name) selector = {CodeOfGlyphName(font, selector.name)};
  }
  auto& cache = psFonts::Of(ps).StateOf(font).drawn;
  // Codes with the same name share one drawing: if 65 and 200 both select /A, both have the key
  // (/A, 0). The size is not in the key, since `drawn_by` lets one drawing serve at other sizes.
  const std::pair key(selector.name, selector.name ? 0 : selector.code);
  if (const auto known = cache.find(key); known != cache.end()) return known->second;

  auto glyph = std::make_shared<psDrawnGlyph>();
  glyph->code = code;
  if (!psFontIsCID(type)) glyph->text = TextOfGlyph(font, selector);
  if (type == psFontType::CIDBitmaps && !build) DrawBitmapGlyph(ps, font, selector.code, *glyph);
  // Bitmaps end here and don't enter the cache; so does a glyph without a procedure, which is
  // empty.
  if (!build) return glyph;

  // Its width is wanted even where it has no size.
  if (matrix.Inverse()) glyph->drawn_by = matrix.WithoutTranslation();
  const std::size_t operands = ps.Count();
  // The font's own procedures get the font below the name or code; a procedure from the caller
  // gets the name or code alone.
  if (procedure.IsNull()) ps.Push(font);
  ps.Push(selector.name ? psObject::Name(selector.name)
                        : psObject::Integer(static_cast<std::int32_t>(selector.code)));
  RunGlyphProcedure(ps, font, build->Executable(), *glyph);
  // What the procedure has left above the caller's operands goes.
  if (ps.Count() > operands) ps.Drop(ps.Count() - operands);
  // A glyph that sets its own colours is run anew for each call, as its result may depend on the
  // state there. The charge is made before the cache is touched, so if it throws, the glyph isn't
  // kept.
  if (glyph->is_stencil) {
    glyph->charge.Add(2 * sizeof(psDrawnGlyph));
    cache.emplace(key, glyph);
  }
  return glyph;
}

void psReplayGlyph(psInterpreter& ps, const psDrawnGlyph& glyph, const qvMatrix& matrix) {
  // One placer serves the whole list, so that it can reuse the last clip. It changes copies; the
  // glyph's own records stay as they are for the next place.
  GlyphPlacer placer(ps, glyph, matrix);
  for (const psOutputRecord& record : glyph.records)
    std::visit(placer, record);
}

void psAppendGlyphPaths(psPath& path, const psDrawnGlyph& glyph, const qvMatrix& matrix) {
  const qvMatrix to_place = psInverse(glyph.drawn_by).Then(matrix);
  // Pictures and shadings have no outline and add nothing. A run of glyphs from another font adds
  // the outlines of its glyphs.
  for (const psOutputRecord& record : glyph.records) {
    if (const auto* paint = std::get_if<psPaintRecord>(&record))
      path.Append(*paint->path, to_place);
    if (const auto* run = std::get_if<psGlyphRecord>(&record))
      psAppendGlyphPaths(path, *run, to_place);
  }
}

void psAppendGlyphPaths(psPath& path, const psGlyphRecord& run, const qvMatrix& matrix) {
  // Outlines are in font units: with 1000 to the em, 500 becomes 0.5, and 5 points under an
  // `em_to_page` that scales by 10.
  const double unit = 1.0 / run.program->Describe().units_per_em;
  const qvMatrix to_page = qvMatrix::Scale(unit, unit).Then(run.em_to_page);
  for (const psGlyphRecord::Shown& shown : run.glyphs) {
    // A glyph without an outline is passed over.
    if (const qvPathRef outline = run.program->Outline(*shown.glyph)) {
      path.Append(*outline,
                  to_page.Then(qvMatrix::Translation(shown.origin.x, shown.origin.y)).Then(matrix));
    }
  }
}
