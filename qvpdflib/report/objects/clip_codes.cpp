/*
 * Turns a chain of clips, each with its parent, into flat lists of points, counts and codes, and
 * back. Encoding runs from the outermost part to the innermost, and the first point of each part
 * carries the part's kind in place of a move. Decoding starts a new part at such a code and makes
 * the clip so far its parent. Places are rounded to whole twips, so fractions are lost on the way.
 */
#include "report/objects/clip_codes.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/vocabulary.h"

namespace {

using enum Varkel::Folvane::IqvPolyOps;

// Codes as they stand in files. Moves, lines and curves may carry the closing bit; the control
// points of a curve have no code.
constexpr std::int32_t closing = static_cast<std::int32_t>(qvCloseFigure);
constexpr std::int32_t line = static_cast<std::int32_t>(qvLineTo);
constexpr std::int32_t curve = static_cast<std::int32_t>(qvBezierTo);
constexpr std::int32_t move = static_cast<std::int32_t>(qvMoveto);
constexpr std::int32_t hole = 10;
// These begin a new part of the clip.
constexpr std::int32_t winding = static_cast<std::int32_t>(qvClip_Winding);
constexpr std::int32_t even_odd = static_cast<std::int32_t>(qvClip_Alternate);

bool BeginsPart(std::int32_t code) {
  return code == winding || code == even_odd || code == hole;
}

class ClipEncoder {
 public:
  explicit ClipEncoder(qvPointF origin) : origin_(origin) {}

  void Add(const qvClip& part) {
    qvPathRef path = part.GetPath();
    if (!path) {
      qvPathBuilder rectangle;
      rectangle.AddRectangle(part.GetRectangle());
      path = rectangle.Finish();
    }
    first_ = part.GetKind() == qvClip::Kind::Hole  ? hole
             : part.GetRule() == FillRule::EvenOdd ? even_odd
                                                   : winding;
    const qvPointF* point = path->Points().data();
    std::size_t figure = codes_.points.size();
    const auto end_figure = [&] {
      // Control points count too: a move and one curve give a count of 4 and the codes winding, 0,
      // 0, curve.
      const std::size_t count = codes_.points.size() - figure;
      if (count > 0) codes_.counts.push_back(static_cast<std::int32_t>(count));
      figure = codes_.points.size();
    };
    for (const qvPath::Verb verb : path->Verbs()) {
      switch (verb) {
        case qvPath::Verb::MoveTo:
          end_figure();
          // The kind is used up by the first move; later figures of the part get the plain move
          // code.
          AddPoint(*point++, std::exchange(first_, move));
          break;
        case qvPath::Verb::LineTo:
          AddPoint(*point++, line);
          break;
        case qvPath::Verb::CurveTo:
          AddPoint(*point++, 0);
          AddPoint(*point++, 0);
          AddPoint(*point++, curve);
          break;
        case qvPath::Verb::Close:
          // A figure of one point can't be closed.
          if (codes_.points.size() > figure + 1) codes_.operations.back() |= closing;
          break;
      }
    }
    end_figure();
  }

  qvClipCodes Take() { return std::move(codes_); }

 private:
  void AddPoint(qvPointF point, std::int32_t code) {
    codes_.points.push_back({static_cast<std::int32_t>(std::lround(point.x - origin_.x)),
                             static_cast<std::int32_t>(std::lround(point.y - origin_.y))});
    codes_.operations.push_back(code);
  }

  qvClipCodes codes_;
  qvPointF origin_;
  std::int32_t first_ = winding;
};

}  // namespace

qvClipCodes qvEncodeClip(const qvClipRef& clip, qvPointF origin) {
  std::vector<const qvClip*> parts;
  for (const qvClip* part = clip.get(); part; part = part->GetParent().get())
    parts.push_back(part);
  ClipEncoder encoder(origin);
  // Gathered from the inside outwards, the parts have to be reversed, as decoding needs a parent
  // before its child.
  for (auto part = parts.rbegin(); part != parts.rend(); ++part)
    encoder.Add(**part);
  return encoder.Take();
}

qvClipRef qvDecodeClip(const qvClipCodes& codes, qvPointF origin) {
  qvClipRef clip;
  qvPathBuilder path;
  std::int32_t kind = winding;
  const auto end_part = [&] {
    if (path.IsEmpty()) return;
    const qvPathRef figures = path.Finish();
    // A hole comes back as a rectangle: only the bounds of its figures are kept.
    clip = kind == hole ? qvClip::Hole(std::move(clip), figures->Bounds())
                        : qvClip::Path(std::move(clip), figures,
                                       kind == even_odd ? FillRule::EvenOdd : FillRule::Winding);
  };

  std::size_t count_index = 0;
  std::size_t next_figure = 0;  // the point with which it begins
  std::vector<qvPointF> controls;
  for (std::size_t i = 0; i < codes.points.size(); ++i) {
    const bool begins = i == next_figure;
    if (begins && count_index < codes.counts.size()) {
      // Counts of 4 and 3 begin figures at the points 0 and 4. A count below 1 is taken as 1, or
      // next_figure would be left behind by i and no further figure would begin.
      next_figure += static_cast<std::size_t>(std::max(codes.counts[count_index++], 1));
    }
    const qvPointF point{static_cast<float>(codes.points[i].x) + origin.x,
                         static_cast<float>(codes.points[i].y) + origin.y};
    const std::int32_t code =
        i < codes.operations.size() ? codes.operations[i] : (begins ? move : line);
    if (BeginsPart(code)) {
      // Has to come before kind changes, as the figures gathered so far belong to the former part.
      end_part();
      kind = code;
    }
    if (code == 0) {
      controls.push_back(point);
      continue;
    }
    if (begins || BeginsPart(code) || (code & ~closing) == move) {
      path.MoveTo(point);
    } else if ((code & ~closing) == curve && controls.size() >= 2) {
      // The two latest control points shape the curve; with fewer, the point is reached by a line.
      path.CurveTo(controls[controls.size() - 2], controls.back(), point);
    } else {
      path.LineTo(point);
    }
    controls.clear();
    // Codes that begin a part are compared as whole numbers, so no closing bit is read from them.
    if (!BeginsPart(code) && (code & closing) != 0) path.Close();
  }
  end_part();
  return clip;
}
