/*
 * Gathers what the words and the named properties say of one shape, and builds the finished Shape
 * from it. The older drawing words are mostly turned into the same properties as the newer ones,
 * so the second half asks in one place for both. Properties stay text until Get reads one, and
 * each question brings along the value that holds when it is missing. A member of a group finds
 * its place through the group's frame, so the group has to exist until its members are finished.
 */
#include "export/flow/rtf_import/reading/shape_reader.h"

#include "platform/text.h"

namespace rtf_import {

namespace {

// An inch has 914400 EMU and 1440 twips, and 914400 / 1440 = 635.
constexpr std::int32_t kEmuInTwip = 635;

// GetKind draws a type that isn't listed here as a polygon, like a freeform.
enum ShapeType : std::int32_t {
  kNoShape = -1,
  kFreeform = 0,
  kRectangle = 1,
  kRounded = 2,
  kOval = 3,
  kLine = 20,
  kConnector = 32,
  kPictureFrame = 75,
  kTextBox = 202,
};

// Of a segment of a path, in the three bits above its count.
enum SegmentKind { kLines = 0, kCurves = 1, kMove = 2, kClose = 3 };

// There must be at least one point, which MakePath sees to. Segments use up the points in order,
// and the path simply ends where these run out.
void FollowSegments(qvPathBuilder& path, std::span<const qvPointF> points,
                    const std::vector<std::int32_t>& segments) {
  path.MoveTo(points[0]);
  for (const std::int32_t segment : segments) {
    // 0x2002 has the kind 1 and the count 2: two curves, which use six points.
    const int kind = segment >> 13 & 7;
    if (kind == kClose) path.Close();
    // Closing uses no points, and greater kinds are passed over.
    if (kind >= kClose) continue;
    const std::size_t needed = kind == kCurves ? 3 : 1;
    // A count of 0 means one, which MakePath relies on for the segments it makes itself.
    int count = kind == kMove ? 1 : std::max(segment & 0x1FFF, 1);
    for (; count > 0 && points.size() >= needed; --count, points = points.subspan(needed)) {
      if (kind == kMove) path.MoveTo(points[0]);
      if (kind == kLines) path.LineTo(points[0]);
      if (kind == kCurves) path.CurveTo(points[0], points[1], points[2]);
    }
  }
}

// By the numbers of the properties "posrelh" and "posh", and of those for the other axis.
void TakeAnchor(Anchor& anchor, std::int32_t from, std::int32_t align) {
  using enum Anchor::From;
  // A negative number stands for a property that is missing, and leaves what the words have said.
  if (from >= 0) anchor.from = from == 0 ? Margin : from == 1 ? Page : Paragraph;
  if (align >= 1 && align <= 3) anchor.align = static_cast<Anchor::Align>(align);
}

}  // namespace

bool ShapeReader::TakeWord(std::string_view word, Number number) {
  using enum Anchor::From;
  // clang-format off
  constexpr auto left = [](ShapeReader& s, Number n) { s.rect_.left = n.Offset(); s.frame_.is_placed = true; };
  constexpr auto top = [](ShapeReader& s, Number n) { s.rect_.top = n.Offset(); s.frame_.is_placed = true; };
  constexpr auto x_from_page = [](ShapeReader& s, Number) { s.frame_.across.from = Page; };
  constexpr auto x_from_margin = [](ShapeReader& s, Number) { s.frame_.across.from = Margin; };
  constexpr auto x_from_column = [](ShapeReader& s, Number) { s.frame_.across.from = Paragraph; };
  constexpr auto y_from_page = [](ShapeReader& s, Number) { s.frame_.down.from = Page; };
  constexpr auto y_from_margin = [](ShapeReader& s, Number) { s.frame_.down.from = Margin; };
  constexpr auto y_from_paragraph = [](ShapeReader& s, Number) { s.frame_.down.from = Paragraph; };
  // A size is added to the start that is known so far, so "dpx" has to come before "dpxsize": 100
  // and 50 set the right edge to 150. Likewise "dpptx" adds a point, and "dppty" completes the
  // last one.
  static const WordTable<ShapeReader> words{
      {"shpleft", left}, {"dpx", left}, {"shptop", top}, {"dpy", top},
      {"shpright", [](auto& s, Number n) { s.rect_.right = n.Offset(); }},
      {"shpbottom", [](auto& s, Number n) { s.rect_.bottom = n.Offset(); }},
      {"dpxsize", [](auto& s, Number n) { s.rect_.right = s.rect_.left + n.Offset(); }},
      {"dpysize", [](auto& s, Number n) { s.rect_.bottom = s.rect_.top + n.Offset(); }},
      {"shpbxpage", x_from_page}, {"dobxpage", x_from_page},
      {"shpbxmargin", x_from_margin}, {"dobxmargin", x_from_margin},
      {"shpbxcolumn", x_from_column}, {"shpbxpara", x_from_column}, {"dobxcolumn", x_from_column},
      {"shpbypage", y_from_page}, {"dobypage", y_from_page},
      {"shpbymargin", y_from_margin}, {"dobymargin", y_from_margin},
      {"shpbypara", y_from_paragraph}, {"dobypara", y_from_paragraph},
      {"shpbxignore", x_from_column}, {"shpbyignore", y_from_paragraph},
      {"shpwr", [](auto& s, Number n) {
         s.frame_.wrap = n.given == 1 ? Wrap::Below : n.given == 2 || n.given == 4 ? Wrap::Around : Wrap::None;
       }},
      {"dprect", [](auto& s, Number) { s.SetProperty("shapeType", std::to_string(kRectangle)); }},
      {"dpellipse", [](auto& s, Number) { s.SetProperty("shapeType", std::to_string(kOval)); }},
      {"dptxbx", [](auto& s, Number) { s.SetProperty("shapeType", std::to_string(kTextBox)); }},
      {"dpline", [](auto& s, Number) { s.is_open_ = true; }},
      {"dppolyline", [](auto& s, Number) { s.is_open_ = true; }},
      {"dpptx", [](auto& s, Number n) { s.points_.push_back({static_cast<float>(n.Offset()), 0}); }},
      {"dppty", [](auto& s, Number n) { if (!s.points_.empty()) s.points_.back().y = static_cast<float>(n.Offset()); }},
      {"dplinehollow", [](auto& s, Number) { s.SetProperty("fLine", "0"); }},
      {"dplinew", [](auto& s, Number n) { s.SetProperty("lineWidth", std::to_string(n.Length() * kEmuInTwip)); }},
      {"dplinecor", [](auto& s, Number n) { s.SetColorPart("lineColor", 0, n); }},
      {"dplinecog", [](auto& s, Number n) { s.SetColorPart("lineColor", 8, n); }},
      {"dplinecob", [](auto& s, Number n) { s.SetColorPart("lineColor", 16, n); }},
      {"dpfillpat", [](auto& s, Number n) { s.SetProperty("fFilled", n.IsOn() ? "1" : "0"); }},
      {"dpfillbgcr", [](auto& s, Number n) { s.SetColorPart("fillColor", 0, n); }},
      {"dpfillbgcg", [](auto& s, Number n) { s.SetColorPart("fillColor", 8, n); }},
      {"dpfillbgcb", [](auto& s, Number n) { s.SetColorPart("fillColor", 16, n); }},
  };
  // clang-format on
  return Apply(words, word, *this, number);
}

// ---- Properties ----

std::int32_t ShapeReader::Get(const std::string& name, std::int32_t usual) const {
  const auto found = properties_.find(name);
  return found != properties_.end() ? ReadInteger(found->second) : usual;
}

std::int32_t ShapeReader::GetLength(const std::string& name, std::int32_t usual) const {
  // The property is in EMU, but the usual value is given in twips and converted there and back. A
  // line width of 9525 gives 15.
  return Number{Get(name, usual * kEmuInTwip) / kEmuInTwip}.Length();
}

// With a top byte it is the number of a colour of the system or of a scheme.
COLORREF ShapeReader::GetColor(const std::string& name, COLORREF usual) const {
  // A missing property reads as -1, whose top byte is set, so it ends in the usual colour by the
  // same test.
  const auto color = static_cast<COLORREF>(Get(name, -1));
  return color >> 24 == 0 ? color : usual;
}

void ShapeReader::SetColorPart(const std::string& name, int shift, Number number) {
  // Here a missing colour must read as 0, as the bits of the parts are joined. They may come in
  // any order.
  SetProperty(name, std::to_string(Get(name, 0) | number.Within(0, 255) << shift));
}

// "8;2;(0,0);(5,7)": the size of an entry and their count, then as many as there really are.
std::vector<std::int32_t> ShapeReader::GetList(const std::string& name) const {
  const auto found = properties_.find(name);
  std::string_view rest = found != properties_.end() ? found->second : std::string_view();
  std::vector<std::int32_t> numbers;
  for (int index = 0; !rest.empty();) {
    std::size_t used = 0;
    const std::int32_t number = ReadInteger(rest, &used);
    // The first two numbers are the size and the count. The example above gives 0, 0, 5, 7.
    if (used > 0 && index++ >= 2) numbers.push_back(number);
    // Brackets and separators aren't numbers and use nothing, so one character is dropped to keep
    // the loop moving.
    rest.remove_prefix(std::max<std::size_t>(used, 1));
  }
  return numbers;
}

// ---- The shape ----

Shape::Kind ShapeReader::GetKind() const {
  using enum Shape::Kind;
  // A picture decides the kind, whatever type the shape names.
  if (picture_) return Picture;
  switch (Get("shapeType", kFreeform)) {
    case kNoShape:
    case kPictureFrame:
      return None;
    case kRectangle:
    case kTextBox:
      return Rectangle;
    case kRounded:
      return Rounded;
    case kOval:
      return Oval;
    case kLine:
    case kConnector:
      return Line;
    default:
      return Polygon;
  }
}

Frame ShapeReader::GetFrameInGroup() const {
  const auto narrow = [this](Anchor& anchor, const std::string& start, const std::string& end) {
    // The group's own properties are read when a member ends, so they have to stand before the
    // members in the file.
    const double first = group_->Get("group" + start, 0);
    const double extent = group_->Get("group" + end, 20'000) - first;
    const auto place = [&](const std::string& edge) {
      // With a group from 0 to 20000 that is 4000 twips wide, edges at 5000 and 15000 lie at 1000
      // and 3000, so the member is 2000 wide. Edges outside are moved to the group's border, and a
      // group without extent gives 0.
      const double share = extent > 0 ? (Get("rel" + edge, 0) - first) / extent : 0;
      return static_cast<std::int32_t>(std::clamp(share, 0.0, 1.0) * anchor.size);
    };
    // The new anchor is complete before it is assigned, so place still sees the size of the group.
    // The alignment is dropped, since the offset already follows from the group's.
    anchor = {anchor.from, Anchor::Align::None, anchor.offset + place(start),
              std::max(place(end) - place(start), 0)};
  };
  // This goes outwards through as many groups as there are, each narrowing the frame of the next.
  Frame frame = group_->GetFrame();
  narrow(frame.across, "Left", "Right");
  narrow(frame.down, "Top", "Bottom");
  frame.wrap = Wrap::None;
  return frame;
}

Frame ShapeReader::GetFrame() const {
  if (group_) return GetFrameInGroup();
  Frame frame = frame_;
  // The edges may have been given in reverse; sizes must not become negative.
  const qvRect rect = rect_.Normalized();
  frame.across.offset = rect.left;
  frame.across.size = rect.Width();
  frame.down.offset = rect.top;
  frame.down.size = rect.Height();
  TakeAnchor(frame.across, Get("posrelh", -1), Get("posh", 0));
  TakeAnchor(frame.down, Get("posrelv", -1), Get("posv", 0));
  // Comes last and overrules the properties: a shape that was given no place is measured from its
  // paragraph.
  if (!frame.is_placed) frame.across.from = frame.down.from = Anchor::From::Paragraph;
  return frame;
}

qvPen ShapeReader::GetPen() const {
  if (Get("fLine", 1) == 0) return qvPen::None();
  return {static_cast<float>(GetLength("lineWidth", 15)), GetColor("lineColor", 0)};
}

// In twips. A property has units of its own where the shape says how many of them it measures.
std::vector<qvPointF> ShapeReader::GetVertices() const {
  const std::vector<std::int32_t> numbers = GetList("pVerticies");
  // The points from the older words are in twips already.
  if (numbers.empty()) return points_;
  const auto in_twips = [this](double value, const char* start, const char* end, double size) {
    const double first = Get(start, 0), extent = Get(end, 0) - first;
    // With units from 0 to 21600 and a size of 4320 twips, 10800 becomes 2160.
    const double twips = (value - first) * (extent > 0 ? size / extent : 1);
    // Keeps damaged numbers within the range that lengths may have.
    return static_cast<float>(std::clamp<double>(twips, -Number::longest, Number::longest));
  };
  const Frame frame = GetFrame();
  std::vector<qvPointF> points;
  // A last number without a partner is left out.
  for (std::size_t at = 0; at + 1 < numbers.size(); at += 2) {
    points.push_back({in_twips(numbers[at], "geoLeft", "geoRight", frame.across.size),
                      in_twips(numbers[at + 1], "geoTop", "geoBottom", frame.down.size)});
  }
  return points;
}

qvPathRef ShapeReader::MakePath() const {
  const std::vector<qvPointF> points = GetVertices();
  // One point draws nothing, and FollowSegments needs a first one.
  if (points.size() < 2) return nullptr;
  std::vector<std::int32_t> segments = GetList("pSegmentInfo");
  if (segments.empty()) {
    // Without segments the points are joined by lines. Three of them give a move, two lines and,
    // unless the shape is open, a close.
    segments.assign(points.size(), kLines << 13);
    segments[0] = kMove << 13;
    if (!is_open_) segments.push_back(kClose << 13);
  }
  qvPathBuilder path;
  FollowSegments(path, points, segments);
  return path.Finish();
}

std::shared_ptr<const Picture> ShapeReader::GetPictureInLine() const {
  // Null also when the shape has no picture, so EndShape then adds it as a shape.
  return (!frame_.is_placed && !group_) || Get("fPseudoInline", 0) != 0 ? picture_ : nullptr;
}

std::shared_ptr<Shape> ShapeReader::Finish() {
  // An open line has no inside, so it stays unfilled even where the property is missing and would
  // count as set.
  const bool is_filled = Get("fFilled", 1) != 0 && !is_open_;
  // The story is moved out, so this can be called only once for a shape.
  return std::make_shared<Shape>(
      Shape{.kind = GetKind(),
            .frame = GetFrame(),
            .pen = GetPen(),
            .fill = is_filled ? GetColor("fillColor", qvRGB(255, 255, 255)) : qvNoColor,
            .flips_across = Get("fFlipH", 0) != 0,
            .flips_down = Get("fFlipV", 0) != 0,
            .path = MakePath(),
            .picture = picture_,
            .story = std::move(story_),
            .insets = {GetLength("dxTextLeft", 144), GetLength("dyTextTop", 72),
                       GetLength("dxTextRight", 144), GetLength("dyTextBottom", 72)}});
}

}  // namespace rtf_import
