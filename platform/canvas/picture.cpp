/*
 * Draws a picture through a matrix in two stages. Read has to succeed first: it stores the matrix
 * and its inverse, and ReadPlane turns source rows into a plane of colours and, where there is a
 * mask, a second plane for that. The nested reducer does the averaging, with weighted sums or by
 * counting ones, and much reduced planes stay with the rows for the next drawing. ReadPixels then
 * serves one run of surface pixels at a time: StepsFor gives start and stride within a plane, the
 * lookups fetch or mix, and mask and missing rows come last. Its calls share the buffer values_,
 * so two must not overlap on one object.
 */
#include "platform/canvas/picture.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>

// ---- Averaging down ------------------------------------------------------------

// Adds up the source rows that make one row of the result, then the columns. Boxes need not
// begin between two source pixels: those at their edges count in part.
class qvPictureSource::Reducer {
 public:
  // Keeps references, so rows and plane must outlive it, and the plane's size, part and gray flag
  // must be set before. For a source 1000 wide and a plane 300 wide the ratio is 3.33; a part from
  // 10 to 20 then needs the source columns 33 up to, not including, 67.
  Reducer(qvPictureRows& rows, Plane& plane)
      : rows_(rows),
        plane_(plane),
        format_(rows.GetFormat()),
        channels_(plane.gray ? 1 : 4),
        x_ratio_(static_cast<double>(rows.Width()) / plane.full_width),
        y_ratio_(static_cast<double>(rows.Height()) / plane.full_height),
        first_column_(static_cast<int>(plane.part.left * x_ratio_)),
        end_column_(
            std::min(static_cast<int>(std::ceil(plane.part.right * x_ratio_)), rows.Width())) {}

  // Answers how many rows of the part came out.
  int Run();

 private:
  // Whole bits in whole rows, by counting ones: quick, and exact enough from two on.
  bool CountsBits() const {
    return format_ == qvPictureRows::Format::Bits && x_ratio_ >= 2 && y_ratio_ >= 2;
  }
  int RunOnBits();
  void Prepare();  // the row as bytes that can be added up
  void Add(std::uint32_t weight);
  template <int channels>
  void FinishRow(int row);
  void SetColumns();
  void CopyRow(int row);

  // Read strictly in order, from the first row on.
  qvPictureRows& rows_;
  Plane& plane_;
  qvPictureRows::Format format_;
  int channels_;
  // Source pixels to one of the result. At least 1, since ReadPlane makes no plane larger than its
  // source; Run relies on that.
  double x_ratio_;
  double y_ratio_;
  int first_column_;
  int end_column_;
  // One whole source row. bytes_ points into this or into prepared_, so it holds good until the
  // next row is read.
  std::vector<std::uint8_t> row_;
  std::vector<std::uint8_t> prepared_;
  // Which sums make a column of the result; the first and the last count in part.
  struct Column {
    // Counted from first_column_. Unlike an end, "to" is itself still part of the box.
    int from, to;
    float first_part, last_part;
  };
  std::vector<Column> columns_;
  const std::uint8_t* bytes_ = nullptr;  // of the columns that count
  std::size_t count_ = 0;
  // One for each channel of each source column that counts; columns are joined no earlier than in
  // FinishRow.
  std::vector<std::uint32_t> sums_;
  // What the rows in sums_ weigh together, in the units of Add.
  double weight_ = 0;
};

// Leaves bytes_ at the first column that counts. Gray rows and wholly opaque colours are used
// where they lie, without a copy.
void qvPictureSource::Reducer::Prepare() {
  count_ = static_cast<std::size_t>(end_column_ - first_column_) * channels_;
  if (format_ == qvPictureRows::Format::Bits) {
    prepared_.resize(count_);
    for (int x = first_column_; x < end_column_; ++x) {
      // The highest bit of a byte is its leftmost pixel: x = 10 looks at byte 1, shifted by 2, so
      // at its bit 0x20. A one becomes 255.
      prepared_[x - first_column_] = row_[x >> 3] << (x & 7) & 0x80 ? 255 : 0;
    }
    bytes_ = prepared_.data();
    return;
  }
  bytes_ = &row_[static_cast<std::size_t>(first_column_) * channels_];
  if (format_ == qvPictureRows::Format::Gray) return;
  // Anding all pixels leaves 255 in the top byte only if each of them is opaque, and then
  // multiplying would change nothing.
  std::uint32_t all = ~0u;
  for (std::size_t i = 0; i < count_; i += 4) {
    std::uint32_t pixel;
    std::memcpy(&pixel, bytes_ + i, 4);
    all &= pixel;
  }
  if (all >> 24 == 255) return;
  prepared_.resize(count_);
  for (std::size_t i = 0; i < count_; i += 4) {
    std::uint32_t pixel;
    std::memcpy(&pixel, bytes_ + i, 4);
    // Must come before the averaging: otherwise the colour of a transparent pixel would count as
    // much as that of an opaque one and tint the edges.
    pixel = qvPremultiplied(pixel);
    std::memcpy(&prepared_[i], &pixel, 4);
  }
  bytes_ = prepared_.data();
}

// The sums have 32 bits. Below 60000 rows to one, with 256 parts a row, they reach at most about
// 60000 * 256 * 255 = 3.9 billion, just under the limit of 4.29; above that Run passes weights of
// 0 or 1.
void qvPictureSource::Reducer::Add(std::uint32_t weight) {
  const std::uint8_t* bytes = bytes_;
  std::uint32_t* sums = sums_.data();
  for (std::size_t i = 0; i < count_; ++i) {
    sums[i] += bytes[i] * weight;
  }
  weight_ += weight;
}

// For a plane of the source's own size. Both ratios are 1 then, so bytes_ begins exactly at the
// left side of the part.
void qvPictureSource::Reducer::CopyRow(int row) {
  const std::size_t width = static_cast<std::size_t>(plane_.part.Width());
  if (plane_.gray) {
    std::copy_n(bytes_, width, &plane_.bytes[row * width]);
  } else {
    std::memcpy(&plane_.pixels[row * width], bytes_, width * 4);
  }
}

// Joins the summed columns into one row of the result, then empties the sums, so that the rest of
// the last source row can be added for the next one.
template <int channels>
void qvPictureSource::Reducer::FinishRow(int row) {
  // A box weighs the sum of its row weights times its width in columns. Dividing by both gives the
  // mean.
  const float scale = static_cast<float>(1 / (weight_ * x_ratio_));
  const std::size_t width = columns_.size();
  for (std::size_t i = 0; i < width; ++i) {
    const Column& column = columns_[i];
    const std::uint32_t* first = &sums_[static_cast<std::size_t>(column.from) * channels];
    const std::uint32_t* last = &sums_[static_cast<std::size_t>(column.to) * channels];
    float sum[channels];
    for (int c = 0; c < channels; ++c) {
      sum[c] = column.first_part * static_cast<float>(first[c]) +
               column.last_part * static_cast<float>(last[c]);
    }
    for (const std::uint32_t* pixel = first + channels; pixel < last; pixel += channels) {
      for (int c = 0; c < channels; ++c) {
        sum[c] += static_cast<float>(pixel[c]);
      }
    }
    std::uint32_t result = 0;
    for (int c = 0; c < channels; ++c) {
      // Rounded to the nearest. The limit of 255 keeps a rounding error from spilling into the
      // channel above.
      result |= static_cast<std::uint32_t>(std::min(sum[c] * scale + 0.5f, 255.0f)) << (c * 8);
    }
    if constexpr (channels == 1) {
      plane_.bytes[row * width + i] = static_cast<std::uint8_t>(result);
    } else {
      plane_.pixels[row * width + i] = result;
    }
  }
  std::ranges::fill(sums_, 0);
  weight_ = 0;
}

// Ten columns made into four have a ratio of 2.5. The first box takes columns 0 and 1 whole and
// half of 2; the second takes the other half of 2, then 3 and 4.
void qvPictureSource::Reducer::SetColumns() {
  const int last = end_column_ - first_column_ - 1;
  for (int i = plane_.part.left; i < plane_.part.right; ++i) {
    const double left = i * x_ratio_ - first_column_;
    const double right = left + x_ratio_;
    // The right edge of the last box lies on the end of the sums. Held to the last column, that
    // one counts with a last part of 1 and nothing past the end is read.
    const int from = std::min(static_cast<int>(left), last);
    const int to = std::min(static_cast<int>(right), last);
    columns_.push_back({from, to, static_cast<float>(from + 1 - left),
                        to > from ? static_cast<float>(right - to) : 0});
  }
}

// Each source row goes to the result row it lies in, or is shared between two. Because the ratio
// is at least 1, no source row can finish more than one. Ten rows made into four: the first result
// takes rows 0 and 1 with 256 each and row 2 with 128, and the other 128 of row 2 open the second.
int qvPictureSource::Reducer::Run() {
  row_.resize(rows_.RowBytes());
  if (CountsBits()) return RunOnBits();
  const bool copies = plane_.full_width == rows_.Width() && plane_.full_height == rows_.Height();
  if (!copies) SetColumns();
  const int height = plane_.part.Height();
  // So many parts of a source row; sums of very many rows must not overflow.
  const std::uint32_t whole = y_ratio_ < 60000 ? 256 : 1;
  int done = 0;
  const int first_row = static_cast<int>(plane_.part.top * y_ratio_);
  for (int y = 0; done < height; ++y) {
    // A result row whose source rows have not all arrived is dropped and not counted.
    if (!rows_.ReadRow(row_)) return done;
    // Rows above the part still have to be read, as there is no way to jump ahead.
    if (y < first_row) continue;
    Prepare();
    if (copies) {
      CopyRow(done++);
      continue;
    }
    sums_.resize(count_);
    // Where the next row of the result begins.
    const double next = (plane_.part.top + done + 1) * y_ratio_;
    const double begin = (plane_.part.top + done) * y_ratio_;
    // The small allowance is for rounding: without it a box that ends exactly with this row could
    // ask for one more, and at the bottom of the picture that would be a row past the end.
    if (next > y + 1 + 1e-6) {
      // Less than 1 just for the first row of the part, when the box begins inside it. Later boxes
      // got their share of such a row from the Add after FinishRow.
      const double part = std::min(1.0, y + 1 - begin);
      Add(static_cast<std::uint32_t>(part * whole + 0.5));
      continue;
    }
    const auto before = static_cast<std::uint32_t>((next - y) * whole + 0.5);
    Add(before);
    plane_.gray ? FinishRow<1>(done) : FinishRow<4>(done);
    ++done;
    // Has to follow FinishRow, which clears the sums.
    if (before < whole) Add(whole - before);
  }
  return done;
}

namespace {

constexpr std::array<std::uint8_t, 256> ones = [] {
  std::array<std::uint8_t, 256> counts{};
  for (unsigned i = 0; i < 256; ++i) {
    counts[i] = static_cast<std::uint8_t>(std::popcount(i));
  }
  return counts;
}();

// Up to eight bits of a row that belong to one pixel of the result.
struct BitPiece {
  std::uint32_t byte;
  // Six bits from x = 13 on lie in bytes 1 and 2: the shift is 16 - 5 - 6 = 5, the mask 0x3F.
  std::uint8_t shift;  // of this byte and the next
  std::uint8_t mask;
  std::uint32_t column;
};

}  // namespace

// Box edges are rounded to whole source pixels, so each bit counts for one box alone. With a ratio
// of 2.5 the edges are 0, 3, 5, 8, 10, and the boxes 3, 2, 3 and 2 wide. The pieces of a row are
// worked out once and used for every row.
int qvPictureSource::Reducer::RunOnBits() {
  const int width = plane_.part.Width();
  std::vector<int> edges;
  for (int i = plane_.part.left; i <= plane_.part.right; ++i) {
    edges.push_back(std::min(static_cast<int>(i * x_ratio_ + 0.5), rows_.Width()));
  }
  const auto row_edge = [&](int i) {
    return std::min(static_cast<int>((plane_.part.top + i) * y_ratio_ + 0.5), rows_.Height());
  };
  std::vector<BitPiece> pieces;
  for (int i = 0; i < width; ++i) {
    const int end = edges[i + 1];
    for (int x = edges[i]; x < end; x += 8) {
      const int bits = std::min(end - x, 8);
      pieces.push_back({static_cast<std::uint32_t>(x >> 3),
                        static_cast<std::uint8_t>(16 - (x & 7) - bits),
                        static_cast<std::uint8_t>((1 << bits) - 1), static_cast<std::uint32_t>(i)});
    }
  }
  // A piece in the last byte also loads the one behind it, though its shift drops those bits
  // again. Rows are read into a span without this extra byte, made after the push because that may
  // move the storage.
  row_.push_back(0);  // after the last byte
  const std::span<std::uint8_t> row(row_.data(), row_.size() - 1);
  std::vector<std::uint64_t> sums(static_cast<std::size_t>(width));
  int y = 0;
  for (int done = 0; done < plane_.part.Height(); ++done) {
    const int from = row_edge(done);
    const int to = row_edge(done + 1);
    std::ranges::fill(sums, 0);
    // y runs on from one result row to the next, since each box begins where the one above ended.
    for (; y < to; ++y) {
      if (!rows_.ReadRow(row)) return done;
      if (y < from) continue;
      for (const BitPiece& piece : pieces) {
        const unsigned both = static_cast<unsigned>(row_[piece.byte]) << 8 | row_[piece.byte + 1];
        sums[piece.column] += ones[both >> piece.shift & piece.mask];
      }
    }
    std::uint8_t* result = &plane_.bytes[static_cast<std::size_t>(done) * width];
    for (int i = 0; i < width; ++i) {
      const std::uint64_t all = static_cast<std::uint64_t>(edges[i + 1] - edges[i]) * (to - from);
      // Rounded to the nearest: 4 ones in a box of 3 by 2 give (1020 + 3) / 6 = 170. No box is
      // empty, as both ratios are at least 2.
      result[i] = static_cast<std::uint8_t>((sums[i] * 255 + all / 2) / all);
    }
  }
  return plane_.part.Height();
}

// Snapping makes a place a pixel wider or higher, so there are four sizes of it.
struct qvReducedPlanes {
  std::array<qvPictureSource::Plane, 4> planes;
  // Keeps counting; the remainder picks the slot, so a fifth plane takes the place of the first.
  std::size_t next = 0;
};

// ---- Reading -------------------------------------------------------------------

qvMatrix qvPictureSource::Snapped(const qvMatrix& m) {
  // Edges that miss a pixel by less than rounding does don't touch it.
  const auto snap = [](double start, double way, double& result_way) {
    constexpr double rounding = 0.001;
    // From 10.4 with a way of 3.3 the picture ends at 13.7, and is grown to 10 up to 14. Mirrored,
    // from 13.7 with -3.3, it starts at 14 with a way of -4. However thin, it gets one pixel.
    const double low = std::floor(std::min(start, start + way) + rounding);
    const double high = std::max(std::ceil(std::max(start, start + way) - rounding), low + 1);
    result_way = way < 0 ? low - high : high - low;
    return way < 0 ? high : low;
  };
  qvMatrix result = m;
  // Otherwise it is taken for a quarter turn, where the width on the surface comes from c and the
  // height from b. Matrices that slant don't belong here.
  const bool upright = m.b == 0 && m.c == 0;
  result.e = snap(m.e, upright ? m.a : m.c, upright ? result.a : result.c);
  result.f = snap(m.f, upright ? m.d : m.b, upright ? result.d : result.b);
  return result;
}

// Settles the size of the plane and the part of it to hold, then takes it from those kept with the
// rows or has it reduced. Needs to_surface_ and to_picture_ to be set. False when nothing of it
// shows or no row could be finished.
bool qvPictureSource::ReadPlane(qvPictureRows& rows, const qvRect& seen,
                                qvCanvas::Picture::Enlarge enlarge, Plane& plane) const {
  const int width = rows.Width();
  const int height = rows.Height();
  constexpr std::size_t longest_row = std::size_t{1} << 30;
  if (width <= 0 || height <= 0 || rows.RowBytes() > longest_row || !rows.Rewind()) return false;
  // Lengths of the picture's sides on the surface, in pixels, right for turned pictures too.
  double across = std::hypot(to_surface_.a, to_surface_.b);
  double down = std::hypot(to_surface_.c, to_surface_.d);
  // Enlarged this many times or more in either direction, the pixels are shown as squares unless
  // smoothing is asked for.
  constexpr double squares_from = 4;
  plane.smooth = enlarge == qvCanvas::Picture::Enlarge::Smooth ||
                 (enlarge == qvCanvas::Picture::Enlarge::AsUsual && across < squares_from * width &&
                  down < squares_from * height);
  plane.gray = rows.GetFormat() != qvPictureRows::Format::BGRA;

  // What the box shows of it, with the neighbours that are mixed in.
  const qvRectF part =
      to_picture_.BoundsOf({static_cast<float>(seen.left), static_cast<float>(seen.top),
                            static_cast<float>(seen.right), static_cast<float>(seen.bottom)});
  const auto reduced = [](int size, double place) {
    return place >= size ? size : std::max(1, static_cast<int>(place + 0.5));
  };
  const auto held = [](double value, int size) {
    // Held before the conversion, because a double beyond the range of int has no defined result.
    return static_cast<int>(std::clamp(value, 0.0, static_cast<double>(size)));
  };
  std::size_t count = 0;
  for (;;) {
    plane.full_width = reduced(width, across);
    plane.full_height = reduced(height, down);
    // One pixel more on each side, for smoothing. A quarter to a half of a plane 100 wide gives 24
    // to 51.
    plane.part = {held(std::floor(part.left * plane.full_width) - 1, plane.full_width),
                  held(std::floor(part.top * plane.full_height) - 1, plane.full_height),
                  held(std::ceil(part.right * plane.full_width) + 1, plane.full_width),
                  held(std::ceil(part.bottom * plane.full_height) + 1, plane.full_height)};
    if (plane.part.IsEmpty()) return false;
    count = static_cast<std::size_t>(plane.part.Width()) *
            static_cast<std::size_t>(plane.part.Height());
    // A picture drawn out to a sliver shows more of itself than there are pixels.
    constexpr std::size_t most = std::size_t{1} << 26;
    if (count <= most) break;
    // Half of each side leaves about a quarter of the pixels, so few rounds are needed.
    across = plane.full_width / 2.0;
    down = plane.full_height / 2.0;
  }
  if (to_surface_.KeepsRectangles() && plane.full_width == across && plane.full_height == down) {
    plane.smooth = false;  // pixel by pixel
  }
  for (const Plane& known : rows.reduced_ ? rows.reduced_->planes : std::span<Plane>()) {
    // Empty slots have a width of 0 and never match, as a plane is at least 1 wide. The gray flag
    // needs no comparing: it follows from the format of these same rows.
    if (known.full_width == plane.full_width && known.full_height == plane.full_height &&
        known.part == plane.part) {
      plane.bytes = known.bytes;
      plane.pixels = known.pixels;
      return true;
    }
  }
  if (plane.gray) {
    plane.bytes.resize(count);
  } else {
    plane.pixels.resize(count);
  }
  const int end = plane.part.top + Reducer(rows, plane).Run();
  plane.breaks_off = end < plane.part.bottom;
  // Lookups are held within the part, so they must not reach rows that were never filled.
  plane.part.bottom = end;
  constexpr std::size_t worth_keeping = 64;  // times the pixels
  // Pays when very many source rows would be read again for few pixels: 8000 by 6000 shown at 800
  // by 600 is kept, being a hundredfold. Planes that break off are not, so a match is always
  // complete.
  if (!plane.breaks_off && count * worth_keeping < std::size_t(width) * std::size_t(height)) {
    if (!rows.reduced_) rows.reduced_ = std::make_shared<qvReducedPlanes>();
    rows.reduced_->planes[rows.reduced_->next++ % rows.reduced_->planes.size()] = plane;
  }
  return !plane.part.IsEmpty();
}

// The matrices are stored first because ReadPlane uses them. A mask has its own size and gets its
// own plane through the same matrix; if it can't be read, the whole picture is refused rather than
// shown unmasked.
bool qvPictureSource::Read(const qvCanvas::Picture& picture, const qvMatrix& to_surface,
                           const qvRect& seen) {
  const auto inverse = to_surface.Inverse();
  if (!inverse || !picture.rows) return false;
  to_surface_ = to_surface;
  to_picture_ = *inverse;
  stencil_ = picture.stencil;
  matte_ = picture.matte;
  if (!ReadPlane(*picture.rows, seen, picture.enlarge, colors_)) return false;
  has_mask_ = picture.mask != nullptr;
  return !has_mask_ || ReadPlane(*picture.mask, seen, picture.enlarge, mask_);
}

// ---- Looking up ----------------------------------------------------------------

qvPictureSource::Steps qvPictureSource::StepsFor(const Plane& plane, int x, int y) const {
  // Takes the middle of the surface pixel, hence the halves. With picture and plane both 200 wide
  // and a part from 50 on, x = 60 leads to 60.5 - 50 = 10.5, which is pixel 10 of the part.
  const qvMatrix& m = to_picture_;
  const double u = m.a * (x + 0.5) + m.c * (y + 0.5) + m.e;
  const double v = m.b * (x + 0.5) + m.d * (y + 0.5) + m.f;
  return {u * plane.full_width - plane.part.left, v * plane.full_height - plane.part.top,
          m.a * plane.full_width, m.b * plane.full_height};
}

namespace {

// The index of the pixel at a place, with places outside led to the nearest edge. The size must be
// at least 1.
int Held(double place, int size) {
  return place <= 0 ? 0 : place >= size - 1 ? size - 1 : static_cast<int>(place);
}

// The nearest pixel of the plane for each of the row.
template <class Pixel>
void LookUp(double x, double y, double dx, double dy, int width, int height, const Pixel* from,
            std::span<Pixel> to) {
  const int count = static_cast<int>(to.size());
  // The run stays within one row of the plane, so that is found once.
  if (dy == 0) {
    from += static_cast<std::size_t>(Held(y, height)) * width;
    // At one to one the run is copied. As x plus count is at most half a pixel over the width, the
    // whole part of x plus count can't exceed it, and the copy ends within the row.
    if (std::fabs(dx - 1) < 1e-9 && x >= 0 && x + count <= width + 0.5) {
      std::copy_n(from + static_cast<int>(x), count, to.begin());
      return;
    }
    for (int i = 0; i < count; ++i) {
      to[i] = from[Held(x + dx * i, width)];
    }
    return;
  }
  for (int i = 0; i < count; ++i) {
    to[i] =
        from[static_cast<std::size_t>(Held(y + dy * i, height)) * width + Held(x + dx * i, width)];
  }
}

// Calls back with the four neighbours of each place (their indices) and the shares of the right
// and the lower ones, of 256.
template <class Mix>
void ForEachMixed(double x, double y, double dx, double dy, int width, int height,
                  std::size_t count, Mix mix) {
  for (std::size_t i = 0; i < count; ++i) {
    // Pixel centres lie at halves: place 4.25 becomes 3.75, so pixel 3 is mixed with 192 parts of
    // pixel 4. Beyond the outer centres the edge pixel is mixed with itself.
    const double px = std::clamp(x + dx * static_cast<double>(i) - 0.5, 0.0, width - 1.0);
    const double py = std::clamp(y + dy * static_cast<double>(i) - 0.5, 0.0, height - 1.0);
    const int left = static_cast<int>(px);
    const int top = static_cast<int>(py);
    const int right = std::min(left + 1, width - 1);
    const std::size_t upper = static_cast<std::size_t>(top) * width;
    const std::size_t lower = static_cast<std::size_t>(std::min(top + 1, height - 1)) * width;
    mix(i, upper + left, upper + right, lower + left, lower + right,
        static_cast<std::uint32_t>((px - left) * 256),
        static_cast<std::uint32_t>((py - top) * 256));
  }
}

}  // namespace

void qvPictureSource::ReadColors(const Plane& plane, int x, int y,
                                 std::span<std::uint32_t> pixels) const {
  const Steps steps = StepsFor(plane, x, y);
  const int width = plane.part.Width();
  const int height = plane.part.Height();
  if (plane.smooth) {
    const std::uint32_t* from = plane.pixels.data();
    return ForEachMixed(steps.x, steps.y, steps.dx, steps.dy, width, height, pixels.size(),
                        [&](std::size_t i, std::size_t a, std::size_t b, std::size_t c,
                            std::size_t d, std::uint32_t right, std::uint32_t lower) {
                          // Across first, in both rows, then down. The pixels are already
                          // multiplied by their opacity, so transparent ones add no colour.
                          pixels[i] = qvMixPixels(qvMixPixels(from[a], from[b], right),
                                                  qvMixPixels(from[c], from[d], right), lower);
                        });
  }
  LookUp(steps.x, steps.y, steps.dx, steps.dy, width, height, plane.pixels.data(), pixels);
}

// For gray planes; on others bytes is empty.
void qvPictureSource::ReadValues(const Plane& plane, int x, int y,
                                 std::span<std::uint8_t> values) const {
  const Steps steps = StepsFor(plane, x, y);
  const int width = plane.part.Width();
  const int height = plane.part.Height();
  if (plane.smooth) {
    const std::uint8_t* from = plane.bytes.data();
    return ForEachMixed(
        steps.x, steps.y, steps.dx, steps.dy, width, height, values.size(),
        [&](std::size_t i, std::size_t a, std::size_t b, std::size_t c, std::size_t d,
            std::uint32_t right, std::uint32_t lower) {
          const std::uint32_t up = from[a] * (256 - right) + from[b] * right;
          const std::uint32_t down = from[c] * (256 - right) + from[d] * right;
          // The shares multiply to 65536 in all, so the shift by 16 divides by them, and 32768
          // rounds. The largest sum, 255 * 65536 + 32768, fits in 32 bits.
          values[i] = static_cast<std::uint8_t>((up * (256 - lower) + down * lower + 32768) >> 16);
        });
  }
  LookUp(steps.x, steps.y, steps.dx, steps.dy, width, height, plane.bytes.data(), values);
}

// What is missing at the end of damaged data stays transparent.
void qvPictureSource::ClearMissing(const Plane& plane, int x, int y,
                                   std::span<std::uint32_t> pixels) const {
  if (!plane.breaks_off) return;
  const Steps steps = StepsFor(plane, x, y);
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    // The lookup repeats the last row that was read, and here that is taken back. Tested for each
    // pixel, since along a turned picture the run may cross the end.
    if (steps.y + steps.dy * static_cast<double>(i) >= plane.part.Height()) pixels[i] = 0;
  }
}

// The order matters. Gray values have to be in pixels before ApplyMask fills values_ anew, and
// clearing comes last, so that a break in either plane leaves the pixel transparent.
void qvPictureSource::ReadPixels(int x, int y, std::span<std::uint32_t> pixels) {
  values_.resize(pixels.size());
  if (stencil_) {
    if (ink_source_) {
      ink_source_->ReadPixels(x, y, pixels);
    } else {
      std::ranges::fill(pixels, ink_color_);
    }
    // A stencil must come as bits or gray, because its values are read from bytes.
    ReadValues(colors_, x, y, values_);
    for (std::size_t i = 0; i < pixels.size(); ++i) {
      // A value of 0 takes the ink in full, 255 takes none, and averaged edges lie between.
      pixels[i] = qvScalePixel(pixels[i], 255u - values_[i]);
    }
  } else if (colors_.gray) {
    ReadValues(colors_, x, y, values_);
    for (std::size_t i = 0; i < pixels.size(); ++i) {
      // Repeats the value in all three colours: 0x80 becomes 0xFF808080.
      pixels[i] = 0xFF000000 | values_[i] * 0x010101u;
    }
  } else {
    ReadColors(colors_, x, y, pixels);
  }
  if (has_mask_) ApplyMask(x, y, pixels);
  ClearMissing(colors_, x, y, pixels);
  ClearMissing(mask_, x, y, pixels);
}

void qvPictureSource::ApplyMask(int x, int y, std::span<std::uint32_t> pixels) {
  ReadValues(mask_, x, y, values_);
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    const std::uint32_t alpha = values_[i];
    if (!matte_) {
      pixels[i] = qvScalePixel(pixels[i], alpha);
      continue;
    }
    // The colours were mixed with the matte by this very mask: c' = m + a (c - m). What is
    // wanted is a c.
    const std::uint32_t mixed_in = qvScalePixel(*matte_ & 0xFFFFFF, 255 - alpha);
    // Opacity comes from the mask alone here. On a white matte, a colour of 100 with alpha 128 was
    // stored as 177; the matte's share is 127, which leaves 50, and that is 100 * 128 / 255.
    std::uint32_t pixel = alpha << 24;
    for (int shift = 0; shift < 24; shift += 8) {
      const int value =
          static_cast<int>(pixels[i] >> shift & 255) - static_cast<int>(mixed_in >> shift & 255);
      // Rounding may lead slightly below 0 or above alpha, and a multiplied colour must not exceed
      // its opacity.
      pixel |= static_cast<std::uint32_t>(std::clamp(value, 0, static_cast<int>(alpha))) << shift;
    }
    pixels[i] = pixel;
  }
}
