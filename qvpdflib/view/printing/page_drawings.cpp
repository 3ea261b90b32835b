/*
 * Turns pages into PDF forms for printing and keeps them for repeated use. Draw looks for a known
 * form and otherwise has MakeForm play the page into a PaperDC. That device writes ordinary
 * drawing operators, or puts a picture in place of the whole page or of single objects that can be
 * seen through. Such pictures are read row by row from BandedRows, which renders the page band by
 * band, so that a high resolution doesn't need the whole picture in memory.
 */
#include "view/printing/page_drawings.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "dc/pdf/gradient.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/content/reading/page_content.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"
#include "report/objects/pictures/picture.h"
#include "report/pages/report_page.h"

namespace {

// A part of a page as one picture, of which only a band is there at a time.
class BandedRows : public qvPictureRows {
 public:
  BandedRows(qvReportDoc& document, std::size_t page, const qvRendering& rendering)
      : document_(document), page_(page), rendering_(rendering), area_(rendering.area) {
    constexpr double longest = 32'000;  // pixels; a canvas holds no more
    // Twips in a pixel: 2.4 at 600 dots per inch. An area 100,000 twips long would exceed the
    // limit with that, so it gets 3.125, and the resolution falls to 460.8.
    pixel_ =
        std::max(1440 / rendering.dots_per_inch, std::max(area_.Width(), area_.Height()) / longest);
    rendering_.dots_per_inch = 1440 / pixel_;
    const auto pixels = [&](double twips) {
      constexpr double rounding = 0.01;
      // The small allowance keeps 5100.0001 at 5100 instead of adding a pixel; even the thinnest
      // area has one.
      return std::max(static_cast<int>(std::ceil(twips / pixel_ - rounding)), 1);
    };
    width_ = pixels(area_.Width());
    height_ = pixels(area_.Height());
    constexpr int pixels_in_band = 4 << 20;
    // 822 rows at a width of 5100; at the greatest width, 32,000, still 131.
    band_height_ = pixels_in_band / width_;
  }

  int Width() const override { return width_; }
  int Height() const override { return height_; }
  Format GetFormat() const override { return Format::BGRA; }
  bool Rewind() override {
    // With all three equal, the next ReadRow draws the first band anew.
    y_ = band_top_ = band_bottom_ = 0;
    return true;
  }
  bool ReadRow(std::span<std::uint8_t> row) override {
    // False at the end as well as when no band could be drawn.
    if (y_ == height_ || (y_ == band_bottom_ && !DrawBand())) return false;
    std::memcpy(row.data(), band_->Row(y_++ - band_top_).data(), RowBytes());
    return true;
  }

  // From the unit square of a PDF image to the page.
  qvMatrix GetPlacement() const {
    const double height = height_ * pixel_;
    // The square's upper edge, y = 1, comes to the top of the area. Size follows from whole
    // pixels, so it can exceed the area by part of one.
    return {width_ * pixel_, 0, 0, -height, area_.left, area_.top + height};
  }

 private:
  bool DrawBand() {
    // The former band goes first, so that two are never held at once.
    band_ = nullptr;
    band_top_ = y_;
    // It ends in the middle of its last pixels, so that no rounding adds one.
    const auto at = [&](float corner, double pixels) { return float(corner + pixels * pixel_); };
    // When a band can't be made, half its height is tried, down to a single row. The smaller
    // height stays for the bands that follow.
    for (; band_height_ > 0; band_height_ /= 2) {
      band_bottom_ = std::min(y_ + band_height_, height_);
      rendering_.area = {area_.left, at(area_.top, band_top_), at(area_.left, width_ - 0.5),
                         at(area_.top, band_bottom_ - 0.5)};
      band_ = document_.RenderPageToImage(page_, rendering_);
      if (band_) return true;
    }
    return false;
  }

  qvReportDoc& document_;
  std::size_t page_;
  qvRendering rendering_;
  qvRectF area_;
  double pixel_;  // twips
  int width_, height_, band_height_;
  int y_ = 0, band_top_ = 0, band_bottom_ = 0;
  std::unique_ptr<qvCanvas> band_;
};

// True for pictures with a mask, and for polygons whose brush or gradient isn't fully opaque.
// Other types count as opaque here.
bool IsSeenThrough(const qvPDFObject& object) {
  if (const auto* const picture = dynamic_cast<const qvPicture*>(&object)) {
    const qvPDFImage* const image = picture->GetImage();
    return image && (image->SMask.Get() || !image->Mask.IsEmpty());
  }
  const IqvFill* const brush = object.GetFill().brush.get();
  if (object.GetType() != qvObjectTypePolygon || !brush) return false;
  const qvGradient* const gradient = brush->GetGradient();
  return brush->GetOpacity() != 1 || (gradient && qvHasOpacities(*gradient));
}

// Twips count from edges that were rounded. Readers go from the lower left corner of the page's
// box, and would see all of it a fraction of a twip aside.
qvRectF FindExactArea(const qvPDFPage& pdf, const qvRectF& area) {
  const qvPageFormat& format = pdf.GetPageFormat();
  const float left = float(format.CropBox ? format.CropBox->left : format.Origin.x);
  const float bottom = float(format.CropBox ? format.CropBox->bottom : format.Origin.y);
  const qvPointF corner =
      qvPageToTwips(pdf).Apply({qvTwipsToPoints(left), qvTwipsToPoints(bottom)});
  // Over a larger template, the corner lies somewhere else.
  const auto slack = [](float at, float size) { return std::fabs(at - size) < 1 ? at - size : 0; };
  // A corner at 15840.4 with a height of 15840 moves the area by 0.4 twips. A difference of a twip
  // or more isn't rounding and counts as 0.
  const float x = slack(corner.x, area.Width()), y = slack(corner.y, area.Height());
  return {x, y, x + area.Width(), y + area.Height()};
}

// Lives only while MakeForm fills one form, and refers to that call's page.
class PaperDC : public qvPdfDC {
 public:
  PaperDC(StreamWrapper& out, int height, qvResourceMap& names, qvReportDoc& document,
          const qvExportPage& page, double dots_per_inch)
      : qvPdfDC(out, height, names),
        document_(document),
        page_(page),
        dots_per_inch_(dots_per_inch) {
    purpose = DrawingPurpose::Print;
  }

  // What the page shows there, as pixels.
  void DrawAsPicture(qvRendering rendering) {
    rendering.dots_per_inch = dots_per_inch_;
    rendering.printed = true;
    BandedRows rows(document_, page_.index, rendering);
    const qvRef<qvPDFImage> image = qvPDFImage::MakeFromRows(rows, {});
    // Reached when a band fails even at its smallest; the exception ends the whole form.
    if (!image) throw qvExportError("not enough memory");
    SaveState();
    // Cuts off what the last pixels have beyond the area.
    SetClipPath(qvClip::Rectangle(nullptr, rendering.area));
    // The pixels already contain the mixing, which must not be applied a second time.
    SetTransparency({});
    DrawXObject({image.get(), rows.GetPlacement()});
    RestoreState();
  }

  // True means that the object is dealt with, false leaves it to ordinary drawing. The picture is
  // taken from this document's page without annotations, so neither annotations nor objects of
  // other documents can be replaced by it.
  bool ExportObject(IqvDrawingOwner& owner) override {
    const auto* const object = flattens ? dynamic_cast<const qvPDFObject*>(&owner) : nullptr;
    if (!object || object->GetDocument() != &document_ || object->IsAnnotation() ||
        !IsSeenThrough(*object)) {
      return false;
    }
    // Lines and text may stick out of the object's rectangle, and the picture must cover them too.
    const float reach = object->GetPen().IsVisible() ? object->GetPen().GetReach() : 0;
    const qvRectF area = object->GetCoveredRect()
                             .Inflated(reach, reach)
                             .United(object->GetTextReach())
                             .Intersected(page_.area);
    // An object wholly off the page needs no picture, but still counts as done.
    if (!area.IsEmpty()) DrawAsPicture({.area = area, .annotations = false, .page_number = false});
    return true;
  }

  bool flattens = false;  // objects that can be seen through, for printers that mix them badly

 private:
  qvReportDoc& document_;
  const qvExportPage& page_;
  double dots_per_inch_;
};

}  // namespace

qvPageDrawings::qvPageDrawings(qvReportDoc& document, int dots_per_inch)
    : document_(document),
      dots_per_inch_(dots_per_inch),
      as_image_(document.GetSetting(u"PrintAsImage").ToInteger() != 0),
      flattens_(document.GetSetting(u"PrintTransparenciesAsPNG").ToInteger() != 0) {}

std::size_t qvPageDrawings::Draw(const qvExportPage& page, double scale) {
  // Comes before the lookup, so that no form from before a change is found.
  if (known_at_change_ != document_.GetChangeCount()) DrawAnew();
  const double resolution = dots_per_inch_ * scale * page.unit;
  // Forms without pixels serve every scale, so they share the key 0. With pixels, 600 dots per
  // inch at scale 0.5 and unit 1 makes a form of its own for 300.
  const std::pair key(page.index, as_image_ || flattens_ ? resolution : 0);
  if (const auto known = known_.find(key); known != known_.end()) return known->second;
  drawings_.push_back(MakeForm(page, resolution));
  // Read after the form is made, because drawing may itself raise the count; an earlier value
  // would make the next call start anew.
  known_at_change_ = document_.GetChangeCount();
  return known_[key] = drawings_.size() - 1;
}

qvPageDrawing qvPageDrawings::MakeForm(const qvExportPage& page, double dots_per_inch) {
  constexpr double twips = qvTwipsPerPoint;
  const qvRectF area = FindExactArea(*document_.Pdf().GetPagePtr(page.index), page.area);
  const int height = static_cast<int>(std::lround(area.bottom));
  const auto form = qvMakeRef<qvPDFImage>();
  form->Subtype = "Form";
  // PDF counts upwards, so y is taken from the height. For an area from 0.4 to 15840.4 the height
  // is 15840, and the box goes from -0.02 to 791.98 points.
  form->BBox = {area.left / twips, (height - double{area.bottom}) / twips, area.right / twips,
                (height - double{area.top}) / twips};
  StreamWrapper content;
  {
    // The device ends with the braces, before its content is handed to the form.
    PaperDC dc(content, height, form->GetResources(), document_, page, dots_per_inch);
    dc.ShareFaceFonts(fonts_);
    dc.visible = area;
    if (as_image_) {
      dc.DrawAsPicture({.area = area});
    } else {
      dc.flattens = flattens_;
      // The result isn't used. ExportObject can replace only qvPDFObjects, so the page is asked
      // for them before it is drawn.
      if (qvReportPage* const own = flattens_ ? document_.GetPage(page.index) : nullptr)
        own->GetObjects();
      document_.DrawPageObjects(dc, page.index);
    }
  }
  qvPdfDC::SetContent(*form, content);
  // Back from points to twips with y downwards, the area's upper left corner at 0.
  const qvMatrix to_twips{twips, 0, 0, -twips, -area.left, height - double{area.top}};
  return {form, to_twips.Then(qvMatrix::Scale(page.unit, page.unit))};
}
