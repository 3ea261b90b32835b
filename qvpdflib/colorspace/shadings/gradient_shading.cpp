// Shadings whose colour at a place can be computed: over a plane, along a line, between circles.
#include <algorithm>
#include <cmath>

#include "colorspace/shadings/shading_program.h"
#include "platform/page_work.h"

// Evaluates the function once at evenly spaced places and keeps the pixels, so that axial and
// radial shadings pay for a look-up and not for the function. There is one entry more than steps,
// so both ends of the domain are in it: for 0 to 2 the middle entry stands for 1. The function has
// to yield as many values for each input as the converter takes.
qvColorRamp::qvColorRamp(const qvFunctionProgram& function, const qvColorConverter& converter,
                         qvInterval domain)
    : domain_(domain), pixels_(steps + 1) {
  std::vector<float> inputs(pixels_.size());
  for (std::size_t i = 0; i < inputs.size(); ++i)
    inputs[i] = domain.low + (domain.high - domain.low) * static_cast<float>(i) / steps;
  std::vector<float> colors(inputs.size() * function.GetOutputCount());
  function.Evaluate(inputs.data(), colors.data(), inputs.size());
  converter.ConvertColors(colors.data(), pixels_);
}

namespace {

// ---- Over a plane --------------------------------------------------------------------

class PlaneShading : public qvShadingProgram {
 public:
  PlaneShading(std::array<qvInterval, 2> domain, const qvMatrix& to_domain, qvFunctionRef function,
               qvColorConverterRef converter)
      : domain_(domain),
        to_domain_(to_domain),
        function_(std::move(function)),
        converter_(std::move(converter)) {}

  void Paint(const qvMatrix& to_shading, const qvPixelArea& area) const override {
    // From pixels to the shading's space first, then to the domain; the other order would give a
    // different place.
    const qvMatrix matrix = to_shading.Then(to_domain_);
    std::vector<float> inputs;
    std::vector<float> colors;
    // Stops between rows when the page's work is over, which leaves the remaining rows as they
    // were.
    for (int y = 0; y < area.height && !qvPageWork::IsOver(); ++y) {
      const auto at = [&](int x) {
        // Half a pixel is added to take the colour at the pixel's centre.
        return std::array{
            static_cast<float>(matrix.a * (x + 0.5) + matrix.c * (y + 0.5) + matrix.e),
            static_cast<float>(matrix.b * (x + 0.5) + matrix.d * (y + 0.5) + matrix.f)};
      };
      // What lies in the domain is one run of each row.
      int begin = 0;
      // The domain is a rectangle and the matrix keeps lines straight, so a row enters and leaves
      // it once at most.
      while (begin < area.width && !Contains(at(begin)))
        ++begin;
      inputs.clear();
      int end = begin;
      for (; end < area.width; ++end) {
        const auto place = at(end);
        if (!Contains(place)) break;
        // Two floats for each pixel, in the order in which the function takes its inputs.
        inputs.insert(inputs.end(), place.begin(), place.end());
      }
      // The row misses the domain. Its pixels keep what they had, as do those beside a run.
      if (begin == end) continue;
      const auto count = static_cast<std::size_t>(end - begin);
      colors.resize(count * function_->GetOutputCount());
      function_->Evaluate(inputs.data(), colors.data(), count);
      converter_->ConvertColors(colors.data(), {area.Row(y) + begin, count});
    }
  }

 private:
  bool Contains(const std::array<float, 2>& place) const {
    return place[0] >= domain_[0].low && place[0] <= domain_[0].high &&
           place[1] >= domain_[1].low && place[1] <= domain_[1].high;
  }

  std::array<qvInterval, 2> domain_;
  qvMatrix to_domain_;
  qvFunctionRef function_;
  qvColorConverterRef converter_;
};

// ---- Along a line --------------------------------------------------------------------

class AxialShading : public qvShadingProgram {
 public:
  AxialShading(const qvShadingEnds& ends, qvColorRampRef ramp)
      : ends_(ends), ramp_(std::move(ramp)) {}

  void Paint(const qvMatrix& to_shading, const qvPixelArea& area) const override {
    const double x = ends_.end[0] - ends_.start[0];
    const double y = ends_.end[1] - ends_.start[1];
    // The square of the distance, which turns the product with the line's direction into a place:
    // 0 at the start, 1 at the end. qvMakeAxialShading refuses ends at the same point, where this
    // would be 0.
    const double length = x * x + y * y;
    // The place on the line grows by the same with each pixel.
    const double step = (to_shading.a * x + to_shading.b * y) / length;
    const double next_row = (to_shading.c * x + to_shading.d * y) / length;
    // The place of the first pixel's centre, hence half a step to the right and half a row down.
    // For a line from (0, 0) to (10, 0) and an unchanged matrix, step is 0.1, pixel 0 lies at 0.05
    // and pixel 9 at 0.95.
    const double first =
        ((to_shading.e - ends_.start[0]) * x + (to_shading.f - ends_.start[1]) * y) / length +
        (step + next_row) / 2;
    for (int row = 0; row < area.height; ++row) {
      std::uint32_t* const pixels = area.Row(row);
      const double begin = first + row * next_row;
      for (int i = 0; i < area.width; ++i) {
        // Multiplied anew for each pixel, so rounding errors don't add up along the row.
        const auto place = static_cast<float>(begin + i * step);
        // Beyond an end that isn't extended the pixel stays as it was. With an extended one, the
        // ramp is asked for places below 0 or above 1.
        if ((place >= 0 || ends_.extends_start) && (place <= 1 || ends_.extends_end))
          pixels[i] = ramp_->At(place);
      }
    }
  }

 private:
  qvShadingEnds ends_;
  qvColorRampRef ramp_;
};

// ---- Between circles -----------------------------------------------------------------

class RadialShading : public qvShadingProgram {
 public:
  RadialShading(const qvShadingEnds& ends, qvColorRampRef ramp)
      : ends_(ends),
        ramp_(std::move(ramp)),
        dx_(ends.end[0] - ends.start[0]),
        dy_(ends.end[1] - ends.start[1]),
        dr_(ends.end[2] - ends.start[2]),
        square_(dx_ * dx_ + dy_ * dy_ - dr_ * dr_) {}

  void Paint(const qvMatrix& to_shading, const qvPixelArea& area) const override {
    for (int y = 0; y < area.height; ++y) {
      std::uint32_t* const pixels = area.Row(y);
      for (int x = 0; x < area.width; ++x) {
        const double px = to_shading.a * (x + 0.5) + to_shading.c * (y + 0.5) + to_shading.e;
        const double py = to_shading.b * (x + 0.5) + to_shading.d * (y + 0.5) + to_shading.f;
        // PaintPixel expects the point as seen from the centre of the start circle.
        PaintPixel(px - ends_.start[0], py - ends_.start[1], pixels[x]);
      }
    }
  }

 private:
  // Of the circles that run through the point, the last one counts. Their places solve
  //   square s^2 - 2 half s + rest = 0
  void PaintPixel(double x, double y, std::uint32_t& pixel) const {
    // Follows from setting the distance to the centre at s equal to the radius there. For circles
    // around one centre with radii 0 and 10 and a point 5 away, half is 0, rest is 25 and square
    // is -100, so the places are 0.5 and -0.5, and 0.5 is painted.
    const double half = x * dx_ + y * dy_ + ends_.start[2] * dr_;
    const double rest = x * x + y * y - ends_.start[2] * ends_.start[2];
    // Without the square term one place is left, rest / (2 half). Dividing by square_ would blow
    // up here.
    if (std::fabs(square_) < 1e-12) {
      if (half != 0) PaintAt(rest / (2 * half), pixel);
      return;
    }
    const double root = half * half - square_ * rest;
    // No circle runs through this point, so the pixel stays as it was.
    if (root < 0) return;
    const double width = std::sqrt(root) / square_;
    const double middle = half / square_;
    // square_ may be negative and turn the sign of width; fabs puts the larger place first all the
    // same. The smaller one gets its turn when the larger is refused.
    if (!PaintAt(middle + std::fabs(width), pixel)) PaintAt(middle - std::fabs(width), pixel);
  }

  bool PaintAt(double place, std::uint32_t& pixel) const {
    // A circle with a negative radius doesn't exist. Written as a negation, the test refuses NaN
    // too.
    if (!(ends_.start[2] + place * dr_ >= 0)) return false;
    if ((place < 0 && !ends_.extends_start) || (place > 1 && !ends_.extends_end)) return false;
    pixel = ramp_->At(static_cast<float>(place));
    return true;
  }

  qvShadingEnds ends_;
  qvColorRampRef ramp_;
  double dx_, dy_, dr_;
  // Declared after the three values it is computed from. It is negative when one circle lies
  // within the other without touching it.
  double square_;
};

}  // namespace

qvShadingRef qvMakePlaneShading(std::array<qvInterval, 2> domain, const qvMatrix& matrix,
                                qvFunctionRef function, qvColorConverterRef converter) {
  // The matrix leads from the domain to the shading's space, but Paint needs the way back; without
  // an inverse there is no shading.
  const auto to_domain = matrix.Inverse();
  // Paint hands the function pairs of coordinates and passes its results straight to the
  // converter, so both counts have to fit.
  if (!to_domain || !function || !converter || function->GetInputCount() != 2 ||
      function->GetOutputCount() != converter->GetCount())
    return {};
  return std::make_shared<PlaneShading>(domain, *to_domain, std::move(function),
                                        std::move(converter));
}

qvShadingRef qvMakeAxialShading(const qvShadingEnds& ends, qvColorRampRef ramp) {
  if (!ramp || (ends.start[0] == ends.end[0] && ends.start[1] == ends.end[1])) return {};
  return std::make_shared<AxialShading>(ends, std::move(ramp));
}

qvShadingRef qvMakeRadialShading(const qvShadingEnds& ends, qvColorRampRef ramp) {
  // Circles may share a centre or a radius, but not both: nothing would then lie between them.
  if (!ramp || ends.start[2] < 0 || ends.end[2] < 0 || ends.start == ends.end) return {};
  return std::make_shared<RadialShading>(ends, std::move(ramp));
}
