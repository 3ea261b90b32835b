/*
 * Builds an enhanced metafile in memory: the calls append records, and Finish puts the header in
 * front, because it states the total size and the number of records. To draw, a path is recorded
 * first, then a pen or brush is made, used and deleted again. A clip holds for the drawings after
 * it until the next SetClip. Places are written relative to the corner of the area. Finish adds
 * the closing records itself, so it is called once, after all drawing.
 */
#include "export/flow/rtf_export/graphics/emf_writer.h"

#include <algorithm>

#include "platform/base.h"
#include "platform/rounding.h"

// These numbers are the record types of the format and go into the file as they are.
enum class qvEmfWriter::Record : std::uint32_t {
  Header = 1,
  PolyBezierTo = 5,
  PolylineTo = 6,
  End = 14,
  SetBackgroundMode = 18,
  SetPolyFillMode = 19,
  MoveTo = 27,
  SaveState = 33,
  RestoreState = 34,
  SelectObject = 37,
  CreateBrush = 39,
  DeleteObject = 40,
  BeginPath = 59,
  EndPath = 60,
  CloseFigure = 61,
  FillPath = 62,
  StrokePath = 64,
  SelectClipPath = 67,
  StretchBitmap = 81,
  CreatePen = 95,
};

namespace {

// The one pen or brush that exists at a time.
constexpr std::uint32_t kOwnObject = 1;
// The high bit marks a stock object, which is there without being made and is never deleted.
constexpr std::uint32_t kNullBrush = 0x80000005, kNullPen = 0x80000008;

std::uint32_t PenStyleOf(const qvPen& pen) {
  constexpr std::uint32_t geometric = 0x10000;
  // Both tables are indexed by the values of LineCap and LineJoin, so they must follow the order
  // of those enums.
  constexpr std::uint32_t caps[] = {0x200, 0, 0x100}, joins[] = {0x2000, 0, 0x1000};
  return geometric | caps[static_cast<int>(pen.GetLineCap())] |
         joins[static_cast<int>(pen.GetLineJoin())];
}

}  // namespace

qvEmfWriter::qvEmfWriter(const qvRect& area) : area_(area) {
  constexpr std::uint32_t transparent = 1;
  Add(Record::SetBackgroundMode, qvLittleEndian().Long(transparent));
}

void qvEmfWriter::Add(Record record, const qvLittleEndian& arguments) {
  // Records are multiples of four bytes long. The unsigned negation gives what is lacking: 10
  // bytes of arguments get 2 zeros, and the record states 8 + 10 + 2 = 20.
  const std::size_t padding = -arguments.bytes.size() % 4;
  records_ += qvLittleEndian()
                  .Long(static_cast<std::uint32_t>(record))
                  .Long(8 + arguments.bytes.size() + padding)
                  .bytes;
  records_.append(arguments.bytes).append(padding, '\0');
  ++count_;
}

qvLittleEndian& qvEmfWriter::Put(qvLittleEndian& bytes, qvPointF point) const {
  // With the area's left edge at 1440, an x of 2000 is written as 560. Points very far out are
  // pulled in to 2^26 units from the corner.
  constexpr std::int32_t farthest = 1 << 26;
  return bytes.Long(std::clamp(qvRounded(point.x) - area_.left, -farthest, farthest))
      .Long(std::clamp(qvRounded(point.y) - area_.top, -farthest, farthest));
}

// Both edges count.
qvLittleEndian qvEmfWriter::Bounds() const {
  return qvLittleEndian().Long(0).Long(0).Long(area_.Width() - 1).Long(area_.Height() - 1);
}

// ---- Paths ----

void qvEmfWriter::AddPoints(Record record, std::span<const qvPointF> points) {
  // A move holds nothing but its point; the other two records start with bounds and a count.
  qvLittleEndian arguments =
      record == Record::MoveTo ? qvLittleEndian() : Bounds().Long(points.size());
  for (const qvPointF point : points)
    Put(arguments, point);
  Add(record, arguments);
}

void qvEmfWriter::AddPath(const qvPath& path) {
  using enum qvPath::Verb;
  Add(Record::BeginPath);
  std::span<const qvPointF> points = path.Points();
  const std::span<const qvPath::Verb> verbs = path.Verbs();
  // A run of equal verbs becomes one record. Move, line, line, curve, curve, close gives a move
  // with 1 point, a polyline with 2, a Bezier record with 6 and a close without points. Moves
  // aren't joined, as their record has room for one point only.
  for (std::size_t at = 0; at < verbs.size();) {
    const qvPath::Verb verb = verbs[at++];
    if (verb == Close) {
      Add(Record::CloseFigure);
      continue;
    }
    std::size_t segments = 1;
    for (; verb != MoveTo && at < verbs.size() && verbs[at] == verb; ++at)
      ++segments;
    const std::size_t count = verb == CurveTo ? 3 * segments : segments;
    AddPoints(verb == MoveTo   ? Record::MoveTo
              : verb == LineTo ? Record::PolylineTo
                               : Record::PolyBezierTo,
              points.first(count));
    // The path must have as many points as its verbs ask for, or first() and subspan() go out of
    // range.
    points = points.subspan(count);
  }
  Add(Record::EndPath);
}

// The object has just been made, and the path is complete.
void qvEmfWriter::DrawWithObject(Record drawing, std::uint32_t stock_object) {
  Add(Record::SelectObject, qvLittleEndian().Long(kOwnObject));
  Add(drawing, Bounds());
  // An object must not be selected when it is deleted, so a stock object takes its place first.
  // The deletion frees the number for the next pen or brush, and one number is enough for the
  // whole file.
  Add(Record::SelectObject, qvLittleEndian().Long(stock_object));
  Add(Record::DeleteObject, qvLittleEndian().Long(kOwnObject));
}

void qvEmfWriter::FillPath(const qvPath& path, FillRule rule, COLORREF color) {
  // The value of FillRule is written as it stands, so the enum must keep the numbers of the
  // format.
  Add(Record::SetPolyFillMode, qvLittleEndian().Long(static_cast<std::uint32_t>(rule)));
  // Filling uses the path up. An area that is also stroked therefore records its path a second
  // time in StrokePath.
  AddPath(path);
  Add(Record::CreateBrush,
      qvLittleEndian().Long(kOwnObject).Long(0).Long(color & 0xFFFFFF).Long(0));
  DrawWithObject(Record::FillPath, kNullBrush);
}

void qvEmfWriter::StrokePath(const qvPath& path, const qvPen& pen) {
  AddPath(path);
  qvLittleEndian arguments;
  // The zeros are the offsets and sizes of a brush bitmap, which this pen doesn't have; the 8 at
  // the end are the hatch and the number of dashes.
  arguments.Long(kOwnObject).Zeros(16).Long(PenStyleOf(pen));
  arguments.Long(std::max(qvRounded(pen.GetWidth()), 1)).Long(0).Long(pen.GetColor() & 0xFFFFFF);
  Add(Record::CreatePen, arguments.Zeros(8));
  DrawWithObject(Record::StrokePath, kNullPen);
}

// ---- Clips ----

void qvEmfWriter::SetClip(const qvClipRef& clip, const qvMatrix& matrix) {
  // Clip paths are intersected and can only shrink the clip, so the last one is lifted by going
  // back to the state saved before it. At most one state is saved at a time. The fill mode goes
  // back too, but FillPath and AddClipPart set it anew each time.
  if (has_clip_) Add(Record::RestoreState, qvLittleEndian().Long(-1));
  has_clip_ = clip != nullptr;
  if (has_clip_) Add(Record::SaveState);
  // What shows is the intersection of the clip with all its parents, so their order doesn't
  // matter.
  for (const qvClip* part = clip.get(); part; part = part->GetParent().get())
    AddClipPart(*part, matrix);
}

void qvEmfWriter::AddClipPart(const qvClip& part, const qvMatrix& matrix) {
  constexpr std::uint32_t intersection = 1;
  qvPathBuilder outline;
  if (part.GetPath()) {
    outline.Append(*part.GetPath(), matrix);
  } else {
    outline.AddRectangle(matrix.BoundsOf(part.GetRectangle()));
  }
  const bool is_hole = part.GetKind() == qvClip::Kind::Hole;
  // With the whole area added, the even-odd rule turns the outline inside out: a point in the hole
  // is covered twice and drops out, one beside it once and stays. The area is in twips already and
  // takes no matrix.
  if (is_hole) {
    outline.AddRectangle({static_cast<float>(area_.left), static_cast<float>(area_.top),
                          static_cast<float>(area_.right), static_cast<float>(area_.bottom)});
  }
  const FillRule rule = is_hole ? FillRule::EvenOdd : part.GetRule();
  Add(Record::SetPolyFillMode, qvLittleEndian().Long(static_cast<std::uint32_t>(rule)));
  AddPath(*outline.Finish());
  Add(Record::SelectClipPath, qvLittleEndian().Long(intersection));
}

// ---- Bitmaps ----

void qvEmfWriter::DrawBitmap(const qvRectF& place, std::string_view bitmap) {
  constexpr std::size_t width_at = 4, size_of_rows_at = 20, record_head = 80;
  constexpr std::uint32_t copy = 0x00CC0020;
  std::size_t size_of_rows = 0;
  // Little-endian, so the highest byte is read first. The field must be filled in, since the
  // bitmap is split by it into head and rows; at() throws if the bitmap is too short for it.
  for (std::size_t i = 4; i-- > 0;)
    size_of_rows = size_of_rows << 8 | static_cast<std::uint8_t>(bitmap.at(size_of_rows_at + i));
  const std::size_t size_of_head = bitmap.size() - size_of_rows;

  qvLittleEndian arguments = Bounds();
  Put(arguments, {place.left, place.top}).Long(0).Long(0);
  arguments.bytes += bitmap.substr(width_at, 8);  // and the height
  // Offsets count from the start of the record, whose fixed part is 8 + 72 = 80 bytes. With a head
  // of 40 bytes, the rows start at 120.
  arguments.Long(record_head)
      .Long(size_of_head)
      .Long(record_head + size_of_head)
      .Long(size_of_rows);
  arguments.Long(0).Long(copy).Long(qvRounded(place.Width())).Long(qvRounded(place.Height()));
  arguments.bytes += bitmap;
  Add(Record::StretchBitmap, arguments);
}

// ---- The file ----

std::string qvEmfWriter::Finish() {
  constexpr std::uint32_t signature = 0x464D4520, version = 0x10000, header_size = 108;
  // The device that the file is made for has 1440 dots to the inch, and is ten inches wide and
  // long.
  constexpr std::uint32_t device_dots = 14400, device_millimetres = 254;
  const auto hundredths_of_mm = [](std::int32_t twips) { return MulDiv(twips, 2540, 1440); };
  // Lifts the last clip, so that no saved state is left open at the end.
  SetClip(nullptr, {});
  // No palette; the last number repeats the length of this record, 8 + 12 = 20.
  Add(Record::End, qvLittleEndian().Long(0).Long(16).Long(20));

  qvLittleEndian header;
  header.Long(static_cast<std::uint32_t>(Record::Header)).Long(header_size).bytes += Bounds().bytes;
  header.Long(0)
      .Long(0)
      .Long(hundredths_of_mm(area_.Width()))
      .Long(hundredths_of_mm(area_.Height()));
  // The header doesn't go through Add, so its size and the record itself are added here.
  header.Long(signature).Long(version).Long(header_size + records_.size()).Long(count_ + 1);
  // Number 0 belongs to the metafile itself, so one object makes a count of two.
  header.Word(kOwnObject + 1).Zeros(14).Long(device_dots).Long(device_dots);
  header.Long(device_millimetres).Long(device_millimetres).Zeros(12);
  header.Long(device_millimetres * 1000).Long(device_millimetres * 1000);
  return header.bytes + records_;
}
