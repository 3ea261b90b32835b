/*
 * Turns gradients into PDF shading patterns, and rewrites repeating gradients as longer ones that
 * a shading can hold. qvMakeGradientPattern completes the stops to run from 0 to 1, builds a
 * function from them and puts it into a shading and a pattern; for gradients it can't express it
 * gives null. A repeating one can then go through qvRepeatGradient, which finds the repeats an
 * area needs and lists their stops one after another with Spread::Pad. Both replace mixing as
 * light by many sampled stops, since the functions made here mix colour codes in a straight line.
 */
#include "dc/pdf/gradient.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "platform/canvas/paint.h"

namespace {

using Stops = std::vector<qvGradient::Stop>;

// Colours that are mixed as light, as more of them that are mixed as codes.
Stops WithMoreStops(const Stops& stops) {
  // The line runs from 0.5 to 64.5 and pixel i has its centre at i + 0.5, so it shows the colour
  // at exactly i / 64. Both ends are included, which makes 65 stops.
  constexpr int steps = 64;
  std::vector<qvGradientSource::Stop> colors;
  for (const qvGradient::Stop& stop : stops) {
    colors.push_back({stop.offset, qvToARGB(stop.color)});
  }
  // A row of pixels, whose centres lie on the steps.
  qvGradientSource source({{0.5f, 0}, {steps + 0.5f, 0}}, {}, colors, qvGradientSource::Spread::Pad,
                          true);
  std::array<std::uint32_t, steps + 1> pixels;
  source.ReadPixels(0, 0, pixels);
  Stops more;
  for (int i = 0; i <= steps; ++i) {
    const std::uint32_t pixel = pixels[static_cast<std::size_t>(i)];
    // Only the colour is kept, so opacities have to be dealt with before.
    more.push_back({static_cast<float>(i) / steps,
                    qvRGB(static_cast<int>(pixel >> 16), static_cast<int>(pixel >> 8),
                          static_cast<int>(pixel))});
  }
  return more;
}

qvArray<double> Components(COLORREF color) {
  const auto component = [color](int shift) {
    // Three decimals keep the numbers short and still tell all 256 levels apart: 128 becomes
    // 0.502, and neighbours differ by about 0.004.
    return std::round((color >> shift & 255) * 1000 / 255.0) / 1000;
  };
  return {component(0), component(8), component(16)};
}

qvRef<qvPDFFunction> Between(COLORREF from, COLORREF to) {
  auto function = qvMakeRef<qvPDFFunction>();
  function->SetFromDescription(
      {.FunctionType = 2, .N = 1, .Domain = {0, 1}, .C0 = Components(from), .C1 = Components(to)});
  return function;
}

// The stops begin at 0 and end at 1.
qvRef<qvPDFFunction> MakeFunction(const Stops& stops) {
  // Joins one function for each stretch between two stops. With red at 0, green and blue both at
  // 0.5 and white at 1, the parts are red to green and blue to white, with the single bound 0.5.
  qvPDFFunctionDescription all{.FunctionType = 3, .Domain = {0, 1}};
  // A gradient that repeats has the same few again and again.
  std::map<std::pair<COLORREF, COLORREF>, qvRef<qvPDFFunction>> parts;
  for (std::size_t i = 1; i < stops.size(); ++i) {
    if (!(stops[i].offset > stops[i - 1].offset)) continue;  // a hard edge
    // PDF wants the inner bounds alone, one fewer than there are parts, so the start of the first
    // is left out.
    if (!all.Functions.empty()) all.Bounds.Add(stops[i - 1].offset);
    qvRef<qvPDFFunction>& part = parts[{stops[i - 1].color, stops[i].color}];
    if (!part) part = Between(stops[i - 1].color, stops[i].color);
    all.Functions.push_back(part);
    all.Encode.Add(0);
    all.Encode.Add(1);
  }
  // A single part already covers 0 to 1 and needs nothing around it.
  if (all.Functions.size() == 1) return all.Functions[0];
  auto function = qvMakeRef<qvPDFFunction>();
  function->SetFromDescription(std::move(all));
  return function;
}

// Some of many stops, evenly spread, with both ends.
Stops Thinned(const Stops& stops, std::size_t most) {
  if (stops.size() <= most) return stops;
  Stops some;
  // Steps by index, so the first and the last stop survive: 3 of 5 stops are those at 0, 2 and 4.
  // The limit must be at least 2, or the division fails.
  for (std::size_t i = 0; i < most; ++i)
    some.push_back(stops[i * (stops.size() - 1) / (most - 1)]);
  return some;
}

// Along a line, the places that an area covers; for circles, those that are needed to cover it.
std::pair<int, int> FindRepeats(const qvGradient& gradient, const qvRectF& area) {
  // Bounds the work at 200 repeats in either direction. The result runs from the first repeat to
  // the one after the last.
  constexpr double most = 200;
  const auto to_gradient = gradient.matrix.Inverse();
  if (!to_gradient) return {0, 1};
  const double dx = gradient.end.x - gradient.start.x;
  const double dy = gradient.end.y - gradient.start.y;
  const double growth = gradient.end_radius - gradient.start_radius;
  const qvPointF corners[] = {{area.left, area.top},
                              {area.right, area.top},
                              {area.left, area.bottom},
                              {area.right, area.bottom}};
  double first = 0, last = 1;
  for (const qvPointF& corner : corners) {
    const qvPointF p = to_gradient->Apply(corner);
    if (gradient.kind == qvGradient::Kind::Linear) {
      // The corner is projected onto the line, with 0 at the start and 1 at the end. On a line
      // from x = 0 to 100, an area from -50 to 250 gives -0.5 and 2.5, so repeats -1 up to 3. The
      // small minimum avoids dividing by zero when both ends coincide.
      const double place = ((p.x - gradient.start.x) * dx + (p.y - gradient.start.y) * dy) /
                           std::max(dx * dx + dy * dy, 1e-9);
      first = std::min(first, place);
      last = std::max(last, place);
      continue;
    }
    // Takes further circles until one contains the corner. Where they never do, the limit ends the
    // loop.
    while (last < most &&
           std::hypot(p.x - gradient.start.x - last * dx, p.y - gradient.start.y - last * dy) >
               gradient.start_radius + last * growth) {
      ++last;
    }
  }
  // Circles go on inwards until nothing is left of them.
  if (gradient.kind == qvGradient::Kind::Radial && growth > 0) {
    // The place where the radius is 0. With radii 75 and 125 that is -1.5, and rounding up gives
    // -1 with a radius of 25; rounding down would give a negative one.
    first = -gradient.start_radius / growth;
    return {static_cast<int>(std::ceil(std::max(first, -most))),
            static_cast<int>(std::ceil(std::min(last, most)))};
  }
  return {static_cast<int>(std::floor(std::max(first, -most))),
          static_cast<int>(std::ceil(std::min(last, most)))};
}

}  // namespace

bool qvHasOpacities(const qvGradient& gradient) {
  return std::ranges::any_of(
      gradient.stops, [](const qvGradient::Stop& stop) { return qvOpacity(stop.color) < 1; });
}

qvRef<qvPDFPattern> qvMakeGradientPattern(const qvGradient& gradient, const qvMatrix& page_matrix) {
  using Spread = qvGradient::Spread;
  if (gradient.stops.size() < 2 || gradient.spread == Spread::Reflect ||
      gradient.spread == Spread::Repeat || qvHasOpacities(gradient)) {
    return {};
  }
  Stops stops = gradient.linear_light ? WithMoreStops(gradient.stops) : gradient.stops;
  // MakeFunction counts on stops that reach from 0 to 1, so the outer colours are carried on to
  // the ends.
  if (stops.front().offset > 0) stops.insert(stops.begin(), {0, stops.front().color});
  if (stops.back().offset < 1) stops.push_back({1, stops.back().color});

  qvPDFShadingDescription description;
  if (gradient.kind == qvGradient::Kind::Linear) {
    description.ShadingType = 2;
    description.Coords = {gradient.start.x, gradient.start.y, gradient.end.x, gradient.end.y};
  } else {
    description.ShadingType = 3;
    description.Coords = {gradient.start.x, gradient.start.y, gradient.start_radius,
                          gradient.end.x,   gradient.end.y,   gradient.end_radius};
  }
  // Without Pad nothing is painted beyond the two ends.
  description.extends_start = description.extends_end = gradient.spread == Spread::Pad;
  description.ColorSpace =
      qvRef<qvPDFColorSpace>(&qvPDFColorSpace::Device(qvPDFColorSpace::Family::DeviceRGB));
  description.Function = MakeFunction(stops);
  auto shading = qvMakeRef<qvPDFShading>();
  shading->SetFromDescription(std::move(description));

  auto pattern = qvMakeRef<qvPDFPattern>();
  pattern->PatternType = 2;
  pattern->Shading.Set(shading);
  // Coords stay in the gradient's own space; this matrix alone brings them to the content's
  // points.
  const qvMatrix m = gradient.matrix.Then(page_matrix);
  pattern->Matrix = {m.a, m.b, m.c, m.d, m.e, m.f};
  return pattern;
}

qvGradient qvRepeatGradient(const qvGradient& gradient, const qvRectF& area) {
  const auto [first, last] = FindRepeats(gradient, area);
  const int count = std::max(last - first, 1);
  const bool reflects = gradient.spread == qvGradient::Spread::Reflect;
  // Nobody can tell so many apart, least of all where they are squeezed into a short stretch.
  constexpr std::size_t most_stops = 100'000;
  // The limit is shared among the repeats: 400 of them, the most FindRepeats allows, leave 250
  // stops for each.
  const Stops once = Thinned(gradient.linear_light ? WithMoreStops(gradient.stops) : gradient.stops,
                             most_stops / static_cast<std::size_t>(count));

  qvGradient result = gradient;
  result.spread = qvGradient::Spread::Pad;
  result.linear_light = false;
  result.stops.clear();
  for (int i = 0; i < count; ++i) {
    // Compared with 0 and not with 1, since the remainder of a negative odd number is -1.
    const bool is_turned = reflects && (first + i) % 2 != 0;
    const std::size_t stops = once.size();
    for (std::size_t k = 0; k < stops; ++k) {
      // A turned repeat is read backwards and its offsets are mirrored, so the offsets in the
      // result still rise.
      const qvGradient::Stop& stop = once[is_turned ? stops - 1 - k : k];
      const float place = is_turned ? 1 - stop.offset : stop.offset;
      // The middle of repeat 2 out of 4 lands at (2 + 0.5) / 4 = 0.625.
      result.stops.push_back(
          {(static_cast<float>(i) + place) / static_cast<float>(count), stop.color});
    }
  }
  const auto at = [](float from, float to, int place) {
    return from + (to - from) * static_cast<float>(place);
  };
  // Start and end move out to the whole stretch: from 0 and 100 with first = -1 and count = 4 they
  // go to -100 and 300. The density of the colours stays the same.
  result.start = {at(gradient.start.x, gradient.end.x, first),
                  at(gradient.start.y, gradient.end.y, first)};
  result.end = {at(gradient.start.x, gradient.end.x, first + count),
                at(gradient.start.y, gradient.end.y, first + count)};
  // Rounding may leave the innermost radius slightly below 0, which a shading doesn't allow.
  result.start_radius = std::max(at(gradient.start_radius, gradient.end_radius, first), 0.0f);
  result.end_radius = at(gradient.start_radius, gradient.end_radius, first + count);
  return result;
}
