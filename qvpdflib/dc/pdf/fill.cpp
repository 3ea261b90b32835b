// Patterns, soft masks and groups: what PDF content holds in streams of their own.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "colorspace/ext_gstate.h"
#include "dc/drawing/counted.h"
#include "dc/drawing_owner.h"
#include "dc/pdf/gradient.h"
#include "dc/pdf/pdf_dc.h"
#include "pdf/syntax/stream_wrapper.h"
#include "platform/units.h"

namespace {

// Lets a gradient that was changed on the way, such as one made opaque or written out as repeats,
// go through the same fill code as any other brush. It has no single colour to give, so GetColor
// answers 0.
class GradientBrush : public qvCounted<IqvFill> {
 public:
  explicit GradientBrush(qvGradient gradient) : gradient_(std::move(gradient)) {}
  FillStyle GetStyle() const override {
    return gradient_.kind == qvGradient::Kind::Linear ? FillStyle::LinearGradient
                                                      : FillStyle::RadialGradient;
  }
  COLORREF GetColor() const override { return 0; }
  const qvGradient* GetGradient() const override { return &gradient_; }

 private:
  qvGradient gradient_;
};

qvFill MakeFill(qvGradient gradient) {
  const auto brush = qvRef<IqvFill>::Adopt(new GradientBrush(std::move(gradient)));
  return qvFill::Brush(brush.get());
}

// The opacities of a gradient as gray levels.
class GradientMask : public qvCounted<IqvSoftMask> {
 public:
  // The opacity of a stop becomes a gray of the same strength: 0.5 * 255 = 127.5 is rounded to 128
  // and gives qvRGB(128, 128, 128), which read as luminosity is about 0.502.
  GradientMask(qvGradient gradient, const qvRectF& box) : box_(box) {
    for (qvGradient::Stop& stop : gradient.stops) {
      const int level = static_cast<int>(std::lround(qvOpacity(stop.color) * 255));
      stop.color = qvRGB(level, level, level);
    }
    // Opacities are plain numbers, not light. Mixed as light, the middle between 0 and 255 would
    // not come out as half.
    gradient.linear_light = false;
    fill_ = MakeFill(std::move(gradient));
  }
  bool IsLuminosity() const override { return true; }
  qvRectF GetBox() const override { return box_; }
  // The gray fill has no opacities left, so drawing it calls for no further mask.
  void DrawContent(qvDC& dc) const override {
    dc.SelectPen(qvPen::None());
    dc.SelectBrush(fill_);
    dc.DrawRectangle(box_);
  }

 private:
  qvRectF box_;
  qvFill fill_;
};

// Premultiplied pixels as a picture.
class PixelRows : public qvPictureRows {
 public:
  PixelRows(int width, int height, std::vector<std::uint32_t> pixels)
      : width_(width), height_(height), pixels_(std::move(pixels)) {}
  int Width() const override { return width_; }
  int Height() const override { return height_; }
  Format GetFormat() const override { return Format::BGRA; }
  bool Rewind() override {
    y_ = 0;
    return true;
  }
  // Hands out the next row and moves on. After the last row it gives false until Rewind is called.
  // The row must have room for width * 4 bytes.
  bool ReadRow(std::span<std::uint8_t> row) override {
    if (y_ == height_) return false;
    const std::uint32_t* const from = &pixels_[static_cast<std::size_t>(y_++) * width_];
    for (int x = 0; x < width_; ++x) {
      const std::uint32_t straight = qvStraight(from[x]);
      // Copied as bytes, since the row need not be aligned for 32-bit values.
      std::memcpy(&row[static_cast<std::size_t>(x) * 4], &straight, 4);
    }
    return true;
  }

 private:
  int width_;
  int height_;
  int y_ = 0;
  std::vector<std::uint32_t> pixels_;
};

// Is it as good as the identity, on a page?
bool LeavesPlaces(const qvMatrix& m) {
  // An error of 1e-6 in the scale moves something 1000 points away by 0.001, which is also the
  // tolerance for the offsets.
  constexpr double near = 1e-6;
  return std::fabs(m.a - 1) < near && std::fabs(m.b) < near && std::fabs(m.c) < near &&
         std::fabs(m.d - 1) < near && std::fabs(m.e) < 1e-3 && std::fabs(m.f) < 1e-3;
}

// All that a pattern of the gradient depends on.
std::vector<double> NumbersOf(const qvGradient& gradient, const qvMatrix& page_matrix) {
  // A head of fixed length is followed by a pair for each stop, so two lists are equal only if the
  // gradients agree in every number. The colours go in whole, with their opacity byte.
  std::vector<double> all{static_cast<double>(gradient.kind),
                          static_cast<double>(gradient.spread),
                          static_cast<double>(gradient.linear_light),
                          gradient.start.x,
                          gradient.start.y,
                          gradient.end.x,
                          gradient.end.y,
                          gradient.start_radius,
                          gradient.end_radius};
  // The matrices go in as their product, because qvMakeGradientPattern uses them in no other form.
  const qvMatrix m = gradient.matrix.Then(page_matrix);
  all.insert(all.end(), {m.a, m.b, m.c, m.d, m.e, m.f});
  for (const qvGradient::Stop& stop : gradient.stops)
    all.insert(all.end(), {stop.offset, static_cast<double>(stop.color)});
  return all;
}

// PDF rectangles name the lower left corner first. After Normalized, top is the smaller y, which
// is the lower edge where y points upwards.
qvArray<double> Numbers(const qvRectF& rect) {
  const qvRectF r = rect.Normalized();
  return {r.left, r.top, r.right, r.bottom};
}

}  // namespace

// ---- Content inside of content -------------------------------------------------

void qvPdfDC::DrawNested(qvPDFResource& resource, bool on_page,
                         const std::function<void(qvDC&)>& draw) {
  StreamWrapper stream;
  // Content that draws itself, such as a tile filled with its own brush, would never end. Past the
  // limit nothing is drawn, and the resource gets an empty stream.
  if (nesting_ < deepest_nesting) {
    // The nested content enters its names in the dictionary of the resource that will hold it. Off
    // the page the height is 0, so y is flipped around 0, which is what the matrices in MakeTiles
    // count on.
    qvPdfDC dc(stream, on_page ? page_height_ : 0, resource.GetResources());
    dc.nesting_ = nesting_ + 1;
    dc.face_fonts_ = face_fonts_;
    dc.SetOwner(GetOwner());
    if (on_page) {
      // With the origin and area of the page, the same coordinates lead to the same place as
      // outside, so a mask lies where the figure does.
      dc.SetViewportOrigin(origin_);
      dc.page_area_ = page_area_;
    }
    draw(dc);
  }
  SetContent(resource, stream);
}

// Replaces the body of the resource with the whole stream. Whoever wrote through a qvPdfContent
// must flush it first, or the end of the content is missing.
void qvPdfDC::SetContent(qvPDFResource& resource, StreamWrapper& stream) {
  stream.Rewind(StreamAccess::Read);
  qvIOBasic& bytes = stream.GetStream();
  resource.GetBody().SetData(bytes.ReadAll(static_cast<std::uint64_t>(bytes.GetLength())));
}

// The box comes in drawing units and is stored in page points. The content of the form is written
// in page points as well, which is why EndGroup can draw it without a matrix.
qvRef<qvPDFImage> qvPdfDC::MakeForm(const qvRectF& box, qvDictionary group) const {
  auto form = qvMakeRef<qvPDFImage>();
  form->Subtype = "Form";
  form->BBox = Numbers(GetPageMatrix().BoundsOf(box));
  group.Set("S", qvVariant::Name("Transparency"));
  form->TransparencyGroup.SetValue(qvVariant::Dictionary(std::move(group)));
  return form;
}

// A group that is opaque and neither isolated nor knockout needs no form: its content goes
// straight into the one around it, and only the state is saved. Otherwise the content is sent to a
// stream of its own, which EndGroup turns into a form and draws once. Calls must be paired with
// EndGroup and may be nested.
bool qvPdfDC::BeginGroup(const Group& group) {
  const bool has_layer = group.isolated || group.knockout || !group.transparency.IsOpaque();
  if (has_layer) {
    PrepareClip();  // it holds around the form
    SetContentMode(ContentMode::None);
  }
  SaveState();
  OpenGroup open;
  // Taken after SaveState, so that EndGroup undoes this save and those left open inside the group.
  // If the depth is 3 here and 5 at the end, it restores until 2 is reached.
  open.depth = states_.Depth();
  open.origin = origin_;
  open.transparency = group.transparency;
  if (has_layer) {
    qvDictionary keys{{"CS", qvVariant::Name("DeviceRGB")}};
    if (group.isolated) keys.Set("I", qvVariant::Boolean(true));
    if (group.knockout) keys.Set("K", qvVariant::Boolean(true));
    open.form = MakeForm(group.box, std::move(keys));
    // Stream and content live on the heap because content_ and the content's own link to the
    // stream must stay valid while the OpenGroup is moved into and out of the list.
    open.stream = std::make_unique<StreamWrapper>();
    open.content = std::make_unique<qvPdfContent>(*open.stream, open.form->GetResources());
    content_ = open.content.get();
    if (to_default_space_) ForgetPlaces();
    // The clip was written around the form already, so the inside starts without one.
    State().clip = nullptr;
  }
  // The group's transparency is applied once, to the finished form. Left in place, an opacity of
  // 0.5 would count twice and give 0.25.
  State().transparency = {};
  groups_.push_back(std::move(open));
  return true;
}

// Finishes the innermost group. The order matters: the form's content is closed and flushed while
// content_ still leads to it, then the states go back, then content_ returns to the content
// around, and only there is the form drawn. Without an open group nothing happens.
void qvPdfDC::EndGroup() {
  if (groups_.empty()) return;
  OpenGroup group = std::move(groups_.back());
  if (group.form) {
    SetContentMode(ContentMode::None);
    content_->CloseLevels(0);
    content_->Flush();
  }
  groups_.pop_back();
  while (states_.Depth() >= group.depth) {
    states_.Restore();
  }
  if (group.form) {
    SetContent(*group.form, *group.stream);
    content_ = page_content_.get();
    // The last match wins, which is the innermost open group with a form. Groups without one are
    // passed over, as they write into the content around them; with no form left, it is the page.
    for (const OpenGroup& outer : groups_) {
      if (outer.form) content_ = outer.content.get();
    }
  }
  if (!group.form) {
    SetViewportOrigin(group.origin);
    return;
  }
  if (origin_ != group.origin || to_default_space_) ForgetPlaces();
  origin_ = group.origin;  // for which the content around was written
  // The form has to be painted with the transparency given to BeginGroup, not with that of the
  // restored state, which is put back at the end.
  const qvTransparency own = std::exchange(State().transparency, group.transparency);
  PrepareClip();
  // PDF paints forms with the fill opacity, so the stroke opacity is passed as the content already
  // has it and causes no change.
  PrepareTransparency(content_->now.transparency.stroke_alpha, group.transparency.fill_alpha);
  SetContentMode(ContentMode::None);
  content_->Name(content_->NameOf(group.form)).Operator("Do");
  content_->Flush();
  State().transparency = own;
}

// ---- Soft masks ----------------------------------------------------------------

qvRef<qvPDFMask> qvPdfDC::MakeMask(const IqvSoftMask& mask) {
  // As the document has it, where it stands in the same place.
  if (auto* const given = dynamic_cast<qvPDFMask*>(mask.GetDictionary())) {
    // The mask's matrix counts in points, so its result is scaled by 20 to twips before the page
    // matrix leads back to points. If the whole chain changes nothing, the document's own mask can
    // be shared; otherwise its content is drawn anew below.
    const qvMatrix to_content =
        mask.GetMatrix().Then(qvMatrix::Scale(20, 20)).Then(GetPageMatrix());
    if (LeavesPlaces(to_content)) return qvRef<qvPDFMask>(given);
  }
  auto made = qvMakeRef<qvPDFMask>();
  made->S = mask.IsLuminosity() ? "Luminosity" : "Alpha";
  const qvRef<qvPDFImage> form = MakeForm(mask.GetBox(), {{"CS", qvVariant::Name("DeviceRGB")}});
  DrawNested(*form, true, [&](qvDC& dc) { mask.DrawContent(dc); });
  made->G.Set(form);
  // Black is what PDF assumes without a BC entry, and the backdrop has no meaning for masks that
  // go by alpha.
  if (const COLORREF backdrop = mask.GetBackdrop(); mask.IsLuminosity() && backdrop != 0) {
    // The lowest byte is red: 0x0080FF gives 1, 0.502 and 0.
    for (int shift = 0; shift < 24; shift += 8) {
      made->BC.Add((backdrop >> shift & 255) / 255.0);
    }
  }
  if (const auto transfer = mask.GetTransfer(); !transfer.empty()) {
    auto function = qvMakeRef<qvPDFFunction>();
    // The table becomes a sampled function with one byte per entry, spread evenly from 0 to 1.
    // With 256 entries, an input of 0.5 falls at 127.5, between entries 127 and 128.
    function->SetFromDescription({.FunctionType = 0,
                                  .BitsPerSample = 8,
                                  .Domain = {0, 1},
                                  .Range = {0, 1},
                                  .Size = {static_cast<std::int32_t>(transfer.size())},
                                  .data = Bytes(transfer.begin(), transfer.end())});
    made->TR = qvVariant::Object(function);
  }
  return made;
}

// ---- Patterns ------------------------------------------------------------------

qvRef<qvPDFPattern> qvPdfDC::PatternOf(const qvFill& fill) {
  // The colour is not compared, because hatches take theirs when they are used, in WritePattern.
  // The entry holds on to its fill, so the address of a brush can't pass to another one while it
  // is listed here.
  const auto known = std::ranges::find_if(known_patterns_, [&](const KnownPattern& pattern) {
    return pattern.fill.brush == fill.brush && pattern.fill.hatch == fill.hatch;
  });
  if (known != known_patterns_.end()) return known->pattern;
  constexpr std::size_t most_known = 64;
  qvRef<qvPDFPattern> pattern = MakePattern(fill);
  if (known_patterns_.size() < most_known) known_patterns_.emplace_back();
  // The list works as a ring. It grows up to 64 entries; after that index 64 becomes 64 % 64 = 0
  // and the oldest entry is replaced. Null results are kept too, so a brush without a pattern
  // isn't tried again at once.
  known_patterns_[next_known_pattern_++ % known_patterns_.size()] = {fill, pattern};
  return pattern;
}

// Asks for the ways to make a pattern in turn: hatch, what the brush sets itself, gradient, tiles.
// Null means that there is no pattern, either because the fill is solid or because a pattern can't
// hold it.
qvRef<qvPDFPattern> qvPdfDC::MakePattern(const qvFill& fill) {
  if (fill.style == FillStyle::Hatch) return MakeHatch(fill.hatch);
  if (!fill.brush) return {};
  // ApplyToPdfDC leaves its result in this member. It is emptied before and after, so that no
  // brush gets the pattern of an earlier one.
  brush_pattern_ = nullptr;
  if (fill.brush->ApplyToPdfDC(*this)) return std::exchange(brush_pattern_, nullptr);
  if (const qvGradient* const gradient = fill.brush->GetGradient()) return PatternOf(*gradient);
  const qvTiling* const tiling = fill.brush->GetTiling();
  return tiling ? MakeTiles(*fill.brush, *tiling) : nullptr;
}

// Each figure may bring a brush of its own, though all look the same.
qvRef<qvPDFPattern> qvPdfDC::PatternOf(const qvGradient& gradient) {
  const qvMatrix matrix = GetPatternMatrix();
  // One lookup both finds and reserves the place. A null result stays there as well, so a gradient
  // that no shading can hold is turned down once for all figures that share it.
  const auto [place, is_new] = known_gradients_.try_emplace(NumbersOf(gradient, matrix));
  if (is_new) place->second = qvMakeGradientPattern(gradient, matrix);
  return place->second;
}

qvRef<qvPDFPattern> qvPdfDC::MakeHatch(HatchStyle style) {
  auto pattern = qvMakeRef<qvPDFPattern>();
  pattern->PatternType = 1;
  // An uncoloured pattern: the content below sets no colour, and one pattern serves every colour
  // of the same hatch.
  pattern->PaintType = 2;
  pattern->TilingType = 1;
  pattern->BBox = {0, 0, 8, 8};
  pattern->XStep = pattern->YStep = 8;
  // One unit of the cell is 20 twips, with y counted upwards from the bottom of the page: y = 1
  // lies at page_height_ - 20. Where the product is the identity, Matrix can be left out, as that
  // is its default.
  const qvMatrix m = qvMatrix{20, 0, 0, -20, 0, double(page_height_)}.Then(GetPatternMatrix());
  if (!LeavesPlaces(m)) pattern->Matrix = {m.a, m.b, m.c, m.d, m.e, m.f};

  // One rectangle for all squares that make one.
  StreamWrapper stream;
  qvPdfContent content(stream, pattern->GetResources());
  const auto rows = qvHatchRows(style);
  for (std::size_t top = 0, bottom; top < rows.size(); top = bottom) {
    // Equal neighbouring rows are taken together. If rows 0 to 2 are the same, bottom is 3, and
    // the rectangles start at y = 8 - 3 = 5 and are 3 high, since rows count downwards and y
    // upwards.
    bottom = top + 1;
    while (bottom < rows.size() && rows[bottom] == rows[top]) {
      ++bottom;
    }
    // A clear bit is painted, and the highest bit is the leftmost. In a row of 0xF7 only x = 4 is
    // painted. The test for 8 ends a run at the edge of the cell.
    const auto is_painted = [&](int x) { return x < 8 && !(rows[top] << x & 0x80); };
    for (int x = 0; x < 8; ++x) {
      if (!is_painted(x)) continue;
      const int left = x;
      while (is_painted(x)) {
        ++x;
      }
      content.Number(left).Number(8.0 - static_cast<double>(bottom));
      content.Number(x - left).Number(static_cast<double>(bottom - top)).Operator("re");
    }
  }
  content.Operator("f");
  content.Flush();
  SetContent(*pattern, stream);
  return pattern;
}

qvRef<qvPDFPattern> qvPdfDC::MakeTiles(const IqvFill& brush, const qvTiling& tiling) {
  // An empty cell or a matrix that squeezes it flat leaves nothing to repeat, so there is no
  // pattern.
  if (tiling.cell.IsEmpty() || !tiling.matrix.Inverse()) return {};
  // From the points of the cell, y upwards, to its own space.
  constexpr qvMatrix to_cell{20, 0, 0, -20, 0, 0};
  auto pattern = qvMakeRef<qvPDFPattern>();
  pattern->PatternType = 1;
  pattern->PaintType = 1;
  pattern->TilingType = 1;
  // A cell from (0, 0) to (200, 100) in twips becomes 0, -5, 10, 0 in points: it lies below 0, as
  // y is turned around.
  pattern->BBox = Numbers(to_cell.Inverse()->BoundsOf(tiling.cell));
  // What is drawn once repeats beyond every page.
  constexpr double far = 20'000;
  // PDF allows no step of 0, which here stands for no repetition in that direction. The sign is
  // dropped, since the tiles run both ways.
  const auto step = [](float twips) {
    return twips == 0 ? far : std::fabs(twips) / qvTwipsPerPoint;
  };
  pattern->XStep = step(tiling.step.x);
  pattern->YStep = step(tiling.step.y);
  const qvMatrix m = to_cell.Then(tiling.matrix).Then(GetPatternMatrix());
  pattern->Matrix = {m.a, m.b, m.c, m.d, m.e, m.f};
  DrawNested(*pattern, false, [&](qvDC& dc) { brush.DrawCell(dc); });
  return pattern;
}

// Writes nothing for a fill without a pattern, so callers must have another way for those.
void qvPdfDC::WritePattern(const qvFill& fill, bool of_lines) {
  const qvRef<qvPDFPattern> pattern = PatternOf(fill);
  if (!pattern) return;
  const bool takes_color = pattern->TakesFillColor();
  if (takes_color && !uncolored_space_) {
    uncolored_space_ = qvMakeRef<qvPDFColorSpace>();
    // An uncoloured pattern needs a space that also says how its colour is given. It is made once
    // and then shared, which lets the comparison by address below work.
    uncolored_space_->SetPattern(
        qvRef<qvPDFColorSpace>(&qvPDFColorSpace::Device(qvPDFColorSpace::Family::DeviceRGB)));
  }
  const qvPDFColorSpace* const space =
      takes_color ? uncolored_space_.get()
                  : &qvPDFColorSpace::Device(qvPDFColorSpace::Family::Pattern);
  // For fills the space is written only when it changes, and the new one is noted in the same
  // step. Lines always write theirs and leave that note alone.
  if (of_lines || std::exchange(content_->now.pattern_space, space) != space) {
    content_->Name(takes_color ? content_->NameOf(uncolored_space_) : "Pattern")
        .Operator(of_lines ? "CS" : "cs");
  }
  if (takes_color) {
    const COLORREF color = fill.brush ? fill.brush->GetColor() : fill.color;
    // The components must stand before the name of the pattern, red first.
    content_->Component(color).Component(color >> 8).Component(color >> 16);
  }
  content_->Name(content_->NameOf(pattern)).Operator(of_lines ? "SCN" : "scn");
}

// ---- Fills that no pattern can hold --------------------------------------------

void qvPdfDC::FillWithoutPattern(const qvPathRef& path, FillRule rule) {
  const IqvFill& brush = *State().fill.brush;
  // This copy also keeps the brush alive: brush and gradient refer into it while State().fill is
  // replaced below.
  const GraphicsState kept = State();
  State().pen = qvPen::None();
  State().fill_color = nullptr;
  // The opacities multiply: a figure at 0.5 with a brush at 0.5 is painted at 0.25.
  State().transparency.fill_alpha *= brush.GetOpacity();
  const qvGradient* const gradient = brush.GetGradient();
  if (!gradient) {
    FillWithPixels(path, rule, brush);
  } else if (qvHasOpacities(*gradient)) {
    FillWithOpacities(path, rule, *gradient);
  } else if (gradient->stops.size() >= 2) {
    // The result no longer repeats, so qvMakeGradientPattern accepts it. With fewer than two stops
    // nothing is drawn.
    State().fill = MakeFill(qvRepeatGradient(*gradient, path->Bounds()));
    DrawPath(path, rule);
  }
  State() = kept;
}

void qvPdfDC::FillWithOpacities(const qvPathRef& path, FillRule rule, const qvGradient& gradient) {
  // The margin of 20 twips, one point, keeps the edge of the mask away from the edge of the path.
  const qvRectF box = path->Bounds().Inflated(20, 20);
  // There can be one mask at a time.
  const bool is_masked = State().transparency.soft_mask != nullptr;
  // The present mask moves to a group around the figure, together with the opacity. BeginGroup
  // clears both inside, so neither counts twice.
  if (is_masked) BeginGroup({.box = box, .transparency = State().transparency});
  State().transparency.soft_mask = qvRef<IqvSoftMask>::Adopt(new GradientMask(gradient, box));
  qvGradient opaque = gradient;
  for (qvGradient::Stop& stop : opaque.stops) {
    // The mask carries the opacities now, so the colours lose their high byte and become opaque.
    stop.color &= 0xFFFFFF;
  }
  State().fill = MakeFill(std::move(opaque));
  DrawPath(path, rule);
  if (is_masked) EndGroup();
}

// Has the brush paint a picture of the part that can show, and draws it clipped to the path. The
// changed clip is undone by FillWithoutPattern.
void qvPdfDC::FillWithPixels(const qvPathRef& path, FillRule rule, const IqvFill& brush) {
  qvRectF box = path->Bounds();
  if (!page_area_.IsEmpty()) {
    box = box.Intersected(
        page_area_.Offset(static_cast<float>(origin_.x), static_cast<float>(origin_.y)));
  }
  for (const qvClip* part = State().clip.get(); part; part = part->GetParent().get()) {
    // A hole takes away what is inside its rectangle, so that rectangle says nothing about where
    // the figure may still show.
    if (part->GetKind() != qvClip::Kind::Hole) {
      box = box.Intersected(part->GetRectangle().Normalized());
    }
  }
  if (box.IsEmpty()) return;
  // 150 pixels to the inch are 9.6 twips each, so a box 1440 twips wide gets 150 pixels. Past 4000
  // pixels, or 38400 twips, they grow larger instead of more numerous.
  constexpr double twips_per_pixel = 1440 / 150.0;
  constexpr double longest = 4000;
  const auto pixels = [=](double length) {
    return static_cast<int>(std::clamp(std::ceil(length / twips_per_pixel), 1.0, longest));
  };
  const int width = pixels(box.Width());
  const int height = pixels(box.Height());
  // The number of pixels was rounded up, so their size is fitted to the box: 100 twips give 11
  // pixels of about 9.09 twips, not of 9.6.
  const qvMatrix pixel_to_page = qvMatrix::Scale(box.Width() / width, box.Height() / height)
                                     .Then(qvMatrix::Translation(box.left, box.top));
  std::vector<std::uint32_t> painted(static_cast<std::size_t>(width) * height);
  if (!brush.PaintPixels(pixel_to_page, width, height, painted)) return;
  qvDrawnImage image;
  image.rows = std::make_shared<PixelRows>(width, height, std::move(painted));
  image.placement =
      qvMatrix::Scale(box.Width(), box.Height()).Then(qvMatrix::Translation(box.left, box.top));
  // The picture is a plain rectangle; the path as a further clip gives it the shape of the figure.
  State().clip = qvClip::Path(State().clip, path, rule);
  DrawImage(image);
}
