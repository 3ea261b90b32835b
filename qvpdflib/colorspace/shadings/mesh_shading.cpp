// Meshes: triangles whose corners have colours, and curved patches, which are cut into such
// triangles as fine as they are seen.
#include <algorithm>
#include <cmath>

#include "colorspace/shadings/shading_program.h"
#include "imaging/coding/bits.h"
#include "platform/page_work.h"

namespace {

// Coordinates in double precision, used both for the shading's own space and, once a matrix is
// applied, for pixels.
struct Point {
  double x = 0;
  double y = 0;

  friend Point operator+(const Point& a, const Point& b) { return {a.x + b.x, a.y + b.y}; }
  friend Point operator-(const Point& a, const Point& b) { return {a.x - b.x, a.y - b.y}; }
  friend Point operator*(double factor, const Point& a) { return {factor * a.x, factor * a.y}; }
};

// Red, green and blue from 0 to 255; with a ramp, the first is a place on it.
using Look = std::array<float, 3>;

// Goes straight from a to b: part 0 gives a and part 1 gives b, up to rounding. The part is not
// clamped, so callers keep it between 0 and 1.
Look Mix(const Look& a, const Look& b, float part) {
  return {a[0] + (b[0] - a[0]) * part, a[1] + (b[1] - a[1]) * part, a[2] + (b[2] - a[2]) * part};
}

struct Vertex {
  Point place;
  Look look;
};

Point Apply(const qvMatrix& matrix, const Point& p) {
  return {matrix.a * p.x + matrix.c * p.y + matrix.e, matrix.b * p.x + matrix.d * p.y + matrix.f};
}

// ---- Painting ------------------------------------------------------------------------

class TrianglePainter {
 public:
  TrianglePainter(const qvPixelArea& area, const qvColorRamp* ramp) : area_(area), ramp_(ramp) {
    // Real meshes hardly cover themselves; hostile ones could do so a million times.
    const auto size = static_cast<std::int64_t>(area.width) * area.height;
    // The cast above makes the product 64 bits wide, as an int could overflow. An area of 1000 by
    // 1000 gets 16,000,000 + 4,194,304 = 20,194,304 places; the fixed share lets a tiny area still
    // take a mesh of many triangles.
    pixels_left_ = 16 * size + (1 << 22);
  }

  // The count may fall below zero, because rows and runs are subtracted whole. The meshes ask
  // between triangles or patches, so a patch that has been begun is finished.
  bool IsExhausted() const { return pixels_left_ <= 0; }
  // Work that paints nothing by itself.
  void Charge(std::int64_t places) { pixels_left_ -= places; }

  // Corners in pixels. Paints the pixels whose centres lie inside.
  void Paint(const Vertex& a, const Vertex& b, const Vertex& c) {
    const double top = std::min({a.place.y, b.place.y, c.place.y});
    const double bottom = std::max({a.place.y, b.place.y, c.place.y});
    const double left = std::min({a.place.x, b.place.x, c.place.x});
    const double right = std::max({a.place.x, b.place.x, c.place.x});
    // Put as a negated whole so that a bound which is not a number also leaves here, since
    // comparisons with it are false.
    if (!(bottom > 0 && top < area_.height && right > 0 && left < area_.width)) return;
    const Point ab = b.place - a.place;
    const Point ac = c.place - a.place;
    // Positive or negative by the way round the corners go. The steps below are divided by it,
    // sign included, so both ways give the same colours.
    const double twice_area = ab.x * ac.y - ab.y * ac.x;
    if (twice_area == 0 || !std::isfinite(twice_area)) return;
    // How the look changes with each pixel to the right, and down.
    Look right_step, down_step;
    // Solves to_b = right * ab.x + down * ab.y and the same for c. With a at (0, 0), b at (10, 0),
    // c at (0, 10) and a look that differs by 100 at b alone, right is (100 * 10 - 0) / 100 = 10
    // and down is 0.
    for (std::size_t n = 0; n < 3; ++n) {
      const double to_b = b.look[n] - a.look[n];
      const double to_c = c.look[n] - a.look[n];
      right_step[n] = static_cast<float>((to_b * ac.y - to_c * ab.y) / twice_area);
      down_step[n] = static_cast<float>((to_c * ab.x - to_b * ac.x) / twice_area);
    }
    // The first row whose centre is not above the top: 2.3 gives ceil(1.8) = 2, with its centre at
    // 2.5, and 2.6 gives 3. Bounds are cut to the area before the cast, since a double too large
    // for an int must not be converted.
    const int first = std::max(0, static_cast<int>(std::ceil(std::max(top, 0.0) - 0.5)));
    // One past the last row. A bottom of 5.5 gives 5, so row 5, whose centre lies just on it, is
    // left to the triangle below; otherwise both would paint it.
    const int last =
        static_cast<int>(std::ceil(std::min(bottom, static_cast<double>(area_.height)) - 0.5));
    // Rows are charged even if no centre in them is hit, so tall slivers also use up the
    // allowance.
    pixels_left_ -= last - first;
    for (int y = first; y < last; ++y) {
      const double center = y + 0.5;
      // Starts as an inverted range, which the crossings below turn into the real one. A row
      // centre between top and bottom is crossed by two of the three edges.
      double from = right;
      double to = left;
      Cross(a.place, b.place, center, from, to);
      Cross(b.place, c.place, center, from, to);
      Cross(c.place, a.place, center, from, to);
      // The same half-open rule as for rows: a run from 3.2 to 6.5 gives begin 3 and end 6, which
      // are the centres 3.5, 4.5 and 5.5.
      const int begin = static_cast<int>(
          std::ceil(std::clamp(from, 0.0, static_cast<double>(area_.width)) - 0.5));
      const int end =
          static_cast<int>(std::ceil(std::clamp(to, 0.0, static_cast<double>(area_.width)) - 0.5));
      if (begin >= end) continue;
      Look look;
      // Measured from corner a afresh for each row, to the centre of the run's first pixel, so
      // rounding errors do not add up down the triangle.
      const auto dx = static_cast<float>(begin + 0.5 - a.place.x);
      const auto dy = static_cast<float>(center - a.place.y);
      for (std::size_t n = 0; n < 3; ++n)
        look[n] = a.look[n] + right_step[n] * dx + down_step[n] * dy;
      PaintRun(area_.Row(y) + begin, end - begin, look, right_step);
    }
  }

 private:
  // Widens the run of a row to where an edge crosses it.
  static void Cross(const Point& a, const Point& b, double y, double& from, double& to) {
    // An edge counts if one end is at or above the centre line and the other is below it. Level
    // edges drop out, which keeps the division below from being by zero, and a corner exactly on
    // the line counts for the edge going down from it but not for the one coming from above.
    if ((a.y <= y) == (b.y <= y)) return;
    // Always the same way round, so that neighbours meet in the same place.
    const Point& high = a.y < b.y ? a : b;
    const Point& low = a.y < b.y ? b : a;
    // From (2, 0) to (6, 8), the row at 2 is crossed at 2 + 4 * 2 / 8 = 3.
    const double x = high.x + (low.x - high.x) * (y - high.y) / (low.y - high.y);
    from = std::min(from, x);
    to = std::max(to, x);
  }

  // Takes the look of the first pixel and multiplies the step by the index instead of adding it
  // up, so long runs do not drift. With a ramp, just the first of the three numbers is used.
  void PaintRun(std::uint32_t* pixels, int count, Look look, const Look& step) {
    pixels_left_ -= count;
    if (ramp_) {
      for (int i = 0; i < count; ++i)
        pixels[i] = ramp_->At(look[0] + step[0] * static_cast<float>(i));
      return;
    }
    constexpr qvInterval byte{0, 255};
    for (int i = 0; i < count; ++i) {
      std::array<std::uint32_t, 3> color;
      // Rounding in the steps can carry a value slightly out of the range, and a negative float
      // must not be cast to unsigned. The half rounds to the nearest: 127.6 becomes 128.
      for (std::size_t n = 0; n < 3; ++n)
        color[n] =
            static_cast<std::uint32_t>(byte.Hold(look[n] + step[n] * static_cast<float>(i)) + 0.5f);
      pixels[i] = qvOpaquePixel(color[0], color[1], color[2]);
    }
  }

  qvPixelArea area_;
  // Null when the looks are colours already. Not owned: the mesh that makes the painter holds the
  // ramp while it paints.
  const qvColorRamp* ramp_;
  std::int64_t pixels_left_;
};

// Keeps its vertices in the shading's space and its triangles as indices into them, so neighbours
// share corners. Indices are not checked when painting; whoever builds a mesh must give those of
// vertices that exist.
class TriangleMesh : public qvShadingProgram {
 public:
  using Triangle = std::array<std::uint32_t, 3>;

  TriangleMesh(std::vector<Vertex> vertices, std::vector<Triangle> triangles, qvColorRampRef ramp)
      : vertices_(std::move(vertices)), triangles_(std::move(triangles)), ramp_(std::move(ramp)) {}

  // The matrix leads from pixels to the shading, so its inverse places the vertices; without an
  // inverse nothing is painted. Vertices are moved in a copy, once each, however many triangles
  // share them.
  void Paint(const qvMatrix& to_shading, const qvPixelArea& area) const override {
    const auto to_pixels = to_shading.Inverse();
    if (!to_pixels) return;
    std::vector<Vertex> seen(vertices_);
    for (Vertex& vertex : seen)
      vertex.place = Apply(*to_pixels, vertex.place);
    TrianglePainter painter(area, ramp_.get());
    // Order matters: where triangles overlap, the later one covers the earlier. When the allowance
    // is used up, the rest of the mesh is left out.
    for (const Triangle& corners : triangles_) {
      painter.Paint(seen[corners[0]], seen[corners[1]], seen[corners[2]]);
      if (painter.IsExhausted()) return;
    }
  }

 private:
  std::vector<Vertex> vertices_;
  std::vector<Triangle> triangles_;
  qvColorRampRef ramp_;
};

// ---- Patches -------------------------------------------------------------------------

// Sixteen points that pull the surface; its corners have looks. Rows go with the first
// parameter, columns with the second.
struct Patch {
  // The first index is the row, from 0 to 3, so points[0] is the edge where the first parameter is
  // 0.
  std::array<std::array<Point, 4>, 4> points;
  std::array<Look, 4> looks;  // at (0, 0), (0, 1), (1, 1), (1, 0)
};

// The cubic Bernstein weights, which add up to 1. At 0.5 they are 0.125, 0.375, 0.375 and 0.125;
// at 0 the first is 1 and the others 0, so the surface passes through its corner points.
std::array<double, 4> Weights(double t) {
  const double s = 1 - t;
  return {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
}

// Keeps patches uncut, because how finely to cut them depends on their size in pixels, which is
// known when painting.
class PatchMesh : public qvShadingProgram {
 public:
  PatchMesh(std::vector<Patch> patches, qvColorRampRef ramp)
      : patches_(std::move(patches)), ramp_(std::move(ramp)) {}

  void Paint(const qvMatrix& to_shading, const qvPixelArea& area) const override {
    const auto to_pixels = to_shading.Inverse();
    if (!to_pixels) return;
    TrianglePainter painter(area, ramp_.get());
    for (const Patch& patch : patches_) {
      PaintPatch(patch, *to_pixels, area, painter);
      if (painter.IsExhausted()) return;
    }
  }

 private:
  static void PaintPatch(const Patch& patch, const qvMatrix& to_pixels, const qvPixelArea& area,
                         TrianglePainter& painter) {
    // Moving the sixteen points moves the whole surface, as the weights add up to 1; so the matrix
    // is applied here once and not to the many vertices cut from it.
    Patch seen = patch;
    Point low{1e30, 1e30};
    Point high{-1e30, -1e30};
    for (auto& row : seen.points) {
      for (Point& point : row) {
        point = Apply(to_pixels, point);
        low = {std::min(low.x, point.x), std::min(low.y, point.y)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y)};
      }
    }
    // The surface stays within the box around its points, so a patch whose box misses the area can
    // be skipped uncut.
    if (!(high.x > 0 && low.x < area.width && high.y > 0 && low.y < area.height)) return;
    // The error of a curve cut into pieces falls with the square of their number.
    const double size = std::max(high.x - low.x, high.y - low.y);
    // Small patches get a step for every two pixels, larger ones grow with the square root: 4
    // pixels give 2 steps, 16 give 8, 100 give 20. From 1024 pixels on it stays at 64.
    const int steps =
        static_cast<int>(std::clamp(std::min(size / 2, 2 * std::sqrt(size)), 1.0, 64.0));
    // Up to 4096 places for a patch, charged beforehand because cutting costs time even where the
    // triangles miss the area.
    painter.Charge(static_cast<std::int64_t>(steps) * steps);
    std::vector<Vertex> above(static_cast<std::size_t>(steps) + 1);
    std::vector<Vertex> row(above.size());
    for (int i = 0; i <= steps; ++i) {
      const double u = static_cast<double>(i) / steps;
      PlaceRow(seen, u, steps, row);
      // The first round just fills a row, as there is none above it yet. After that, each cell
      // between two rows becomes two triangles that share a diagonal; 20 steps make 800 triangles.
      for (std::size_t j = 1; i > 0 && j < row.size(); ++j) {
        painter.Paint(above[j - 1], above[j], row[j - 1]);
        painter.Paint(above[j], row[j], row[j - 1]);
      }
      // Keeps this row for the next round and reuses the older buffer, which PlaceRow overwrites
      // in full.
      std::swap(above, row);
    }
  }

  // Fixing u reduces the sixteen points to four, which pull a single curve along v; the vertices
  // are then taken from that curve. The row must have room for steps + 1 vertices.
  static void PlaceRow(const Patch& patch, double u, int steps, std::vector<Vertex>& row) {
    const std::array<double, 4> by_u = Weights(u);
    std::array<Point, 4> curve{};
    for (std::size_t i = 0; i < 4; ++i) {
      for (std::size_t j = 0; j < 4; ++j)
        curve[j] = curve[j] + by_u[i] * patch.points[i][j];
    }
    // The looks go round the patch, so the side where v is 0 runs from number 0 to number 3, and
    // the opposite side from 1 to 2.
    const Look left = Mix(patch.looks[0], patch.looks[3], static_cast<float>(u));
    const Look right = Mix(patch.looks[1], patch.looks[2], static_cast<float>(u));
    for (int j = 0; j <= steps; ++j) {
      const double v = static_cast<double>(j) / steps;
      const std::array<double, 4> by_v = Weights(v);
      Vertex& vertex = row[static_cast<std::size_t>(j)];
      // The vertex still holds its place from an earlier row, which must be cleared before
      // summing.
      vertex.place = {};
      for (std::size_t n = 0; n < 4; ++n)
        vertex.place = vertex.place + by_v[n] * curve[n];
      vertex.look = Mix(left, right, static_cast<float>(v));
    }
  }

  std::vector<Patch> patches_;
  qvColorRampRef ramp_;
};

// ---- Reading -------------------------------------------------------------------------

// So many vertices or patches no drawing needs.
constexpr std::size_t most_vertices = 1 << 22;
// Lower than for vertices because a patch holds sixteen points and four looks, about 300 bytes.
// Both limits are checked before memory is reserved.
constexpr std::size_t most_patches = 1 << 19;

// Reads a mesh once from front to back. It keeps references to the data and the converter, which
// must outlive it; the finished mesh holds neither.
class MeshReader {
 public:
  // The number of components depends on the member ramp_, as the parameter has been moved from by
  // then; ramp_ must therefore stay declared before component_count_.
  MeshReader(const qvMeshData& data, qvColorRampRef ramp, const qvColorConverter& converter)
      : data_(data),
        ramp_(std::move(ramp)),
        converter_(converter),
        component_count_(ramp_ ? 1 : converter.GetCount()),
        bits_(data.data) {}

  qvShadingRef Read() {
    // At least one bit keeps ReadNumber from dividing by zero and CountRecords from dividing by an
    // empty record. The decode array needs x, y and one interval for each component.
    const auto is_size = [](int bits) { return bits >= 1 && bits <= 32; };
    if (!is_size(data_.coordinate_bits) || !is_size(data_.component_bits) ||
        data_.decode.size() < 2 + component_count_)
      return {};
    // Chosen before the flag size is checked, because the vertices of a lattice carry no flags.
    if (data_.kind == qvMeshData::Kind::Lattice) return ReadLattice();
    if (!is_size(data_.flag_bits)) return {};
    return data_.kind == qvMeshData::Kind::FreeTriangles ? ReadTriangles() : ReadPatches();
  }

 private:
  using Triangle = TriangleMesh::Triangle;

  // Asks the page's clock now and then, because each colour may need a long computation.
  bool HasMore() {
    // To be called once for a record. The clock is asked at the 64th, the 128th and so on; when
    // time is over the loops end and the mesh keeps what was read so far.
    constexpr int records_between_looks = 64;
    return !bits_.IsAtEnd() && (++records_ % records_between_looks != 0 || !qvPageWork::IsOver());
  }

  // How many records of so many points and looks the data holds.
  std::size_t CountRecords(std::size_t points, std::size_t looks, int flag_bits) const {
    // Records are padded to whole bytes. A vertex with 24-bit coordinates, three 8-bit components
    // and an 8-bit flag has 48 + 24 + 8 = 80 bits, so 10 bytes; 81 bits would take 11.
    const std::size_t bits =
        2 * points * static_cast<std::size_t>(data_.coordinate_bits) +
        looks * component_count_ * static_cast<std::size_t>(data_.component_bits) +
        static_cast<std::size_t>(flag_bits);
    return data_.data.size() / ((bits + 7) / 8);
  }

  float ReadNumber(int bits, const qvInterval& decode) {
    // Shifts a 64-bit one, because 32 bits are allowed. With 8 bits and an interval from -100 to
    // 100, the sample 51 gives -100 + 200 * 51 / 255 = -60, and 255 gives 100.
    const double highest = static_cast<double>((std::uint64_t{1} << bits) - 1);
    return static_cast<float>(decode.low +
                              (decode.high - decode.low) * (bits_.Read(bits) / highest));
  }
  Point ReadPoint() {
    const float x = ReadNumber(data_.coordinate_bits, data_.decode[0]);
    return {x, ReadNumber(data_.coordinate_bits, data_.decode[1])};
  }
  Look ReadLook() {
    // Filled as far as component_count_, which must not exceed the array.
    std::array<float, qvColorConverter::most_components> components;
    for (std::size_t i = 0; i < component_count_; ++i)
      components[i] = ReadNumber(data_.component_bits, data_.decode[2 + i]);
    if (ramp_) {
      // Turns the number into a share of the ramp's domain: with 2 to 6, the number 3 becomes
      // 0.25. An empty domain gives 0 instead of a division by zero.
      const qvInterval& domain = ramp_->GetDomain();
      const float width = domain.high - domain.low;
      return {width != 0 ? (components[0] - domain.low) / width : 0, 0, 0};
    }
    std::uint32_t pixel = 0;
    // Colours are converted at the corners, so between them it is red, green and blue that are
    // mixed, not the components of the data's colour space.
    converter_.ConvertColors(components.data(), {&pixel, 1});
    return {static_cast<float>(pixel >> 16 & 255), static_cast<float>(pixel >> 8 & 255),
            static_cast<float>(pixel & 255)};
  }
  Vertex ReadVertex() {
    const Point place = ReadPoint();
    const Vertex vertex{place, ReadLook()};
    // The next record begins on a whole byte; without this the following vertices would be read
    // from the wrong bits.
    bits_.SkipToByte();
    return vertex;
  }

  qvShadingRef ReadLattice() {
    // A negative width becomes 0 here, before the cast could make it huge, and is then refused
    // with the other widths below 2.
    const auto row = static_cast<std::size_t>(std::max(data_.row_vertices, 0));
    const std::size_t count = CountRecords(1, 1, 0);
    if (row < 2 || row > count || count > most_vertices) return {};
    std::vector<Vertex> vertices;
    vertices.reserve(count);
    std::vector<Triangle> triangles;
    while (HasMore()) {
      const Vertex vertex = ReadVertex();
      // Known after reading: a vertex that the end of the data cuts off is dropped.
      if (bits_.IsPastEnd()) break;
      vertices.push_back(vertex);
      const auto here = static_cast<std::uint32_t>(vertices.size() - 1);
      // Vertices of the first row and the first column close no cell. With rows of 4, vertex 5
      // closes the cell of 0, 1, 4 and 5, giving the triangles 0, 1, 4 and 1, 5, 4.
      if (here < row || here % row == 0) continue;
      const auto above = static_cast<std::uint32_t>(here - row);
      triangles.push_back({above - 1, above, here - 1});
      triangles.push_back({above, here, here - 1});
    }
    return std::make_shared<TriangleMesh>(std::move(vertices), std::move(triangles), ramp_);
  }

  qvShadingRef ReadTriangles() {
    const std::size_t count = CountRecords(1, 1, data_.flag_bits);
    if (count > most_vertices) return {};
    std::vector<Vertex> vertices;
    vertices.reserve(count);
    std::vector<Triangle> triangles;
    // Zero when no triangle is under way. If the data ends at 1 or 2, those vertices stay without
    // a triangle.
    std::uint32_t waiting = 0;  // vertices of a new triangle
    while (HasMore()) {
      const std::uint32_t flag = bits_.Read(data_.flag_bits) & 3;
      const Vertex vertex = ReadVertex();
      if (bits_.IsPastEnd()) break;
      vertices.push_back(vertex);
      const auto here = static_cast<std::uint32_t>(vertices.size() - 1);
      // The second and third vertex of a new triangle have flags too, which are read but ignored.
      // With no triangle to join yet, a vertex begins one whatever its flag says.
      if (waiting > 0 || flag == 0 || triangles.empty()) {
        if (++waiting < 3) continue;
        waiting = 0;
        triangles.push_back({here - 2, here - 1, here});
      } else {
        // After the triangle 4, 5, 6, vertex 7 with flag 1 makes 5, 6, 7, and with flag 2 it makes
        // 4, 6, 7. Flag 3 is taken like 2.
        const Triangle last = triangles.back();
        triangles.push_back({flag == 1 ? last[1] : last[0], last[2], here});
      }
    }
    return std::make_shared<TriangleMesh>(std::move(vertices), std::move(triangles), ramp_);
  }

  qvShadingRef ReadPatches() {
    // The places of the points in the order of the stream: round the edge, then inside.
    static constexpr std::array<std::array<std::size_t, 2>, 16> order{{{0, 0},
                                                                       {0, 1},
                                                                       {0, 2},
                                                                       {0, 3},
                                                                       {1, 3},
                                                                       {2, 3},
                                                                       {3, 3},
                                                                       {3, 2},
                                                                       {3, 1},
                                                                       {3, 0},
                                                                       {2, 0},
                                                                       {1, 0},
                                                                       {1, 1},
                                                                       {1, 2},
                                                                       {2, 2},
                                                                       {2, 1}}};
    // The first twelve places go round the edge, with a corner at every third; the last four lie
    // inside.
    constexpr std::size_t edge = 12;
    const bool is_tensor = data_.kind == qvMeshData::Kind::TensorPatches;
    // Those that join another one are shorter.
    const std::size_t most = CountRecords(is_tensor ? 12 : 8, 2, data_.flag_bits);
    if (most > most_patches) return {};
    std::vector<Patch> patches;
    patches.reserve(most);
    while (HasMore()) {
      // The first patch has nothing to join, so its flag is read just to move on and counts as 0.
      const std::size_t flag =
          patches.empty() ? (bits_.Read(data_.flag_bits), 0) : bits_.Read(data_.flag_bits) & 3;
      Patch patch{};
      std::size_t next = 0;
      std::size_t next_look = 0;
      if (flag != 0) {  // begins at that edge of the last one
        const Patch& last = patches.back();
        // Flag 1 takes the places 3 to 6 of the order, from (0, 3) to (3, 3); flag 3 takes 9, 10,
        // 11 and, going round, 0. They become the first row, and reading goes on with the fifth
        // place.
        for (; next < 4; ++next) {
          const auto [i, j] = order[(flag * 3 + next) % edge];
          patch.points[0][next] = last.points[i][j];
        }
        patch.looks[0] = last.looks[flag];
        patch.looks[1] = last.looks[(flag + 1) % 4];
        next_look = 2;
      }
      for (; next < (is_tensor ? order.size() : edge); ++next)
        patch.points[order[next][0]][order[next][1]] = ReadPoint();
      for (; next_look < 4; ++next_look)
        patch.looks[next_look] = ReadLook();
      bits_.SkipToByte();
      if (bits_.IsPastEnd()) break;
      // Comes after the check for the end, as it needs the whole edge. Tensor patches bring their
      // inner points along.
      if (!is_tensor) SetInside(patch);
      patches.push_back(patch);
    }
    return std::make_shared<PatchMesh>(std::move(patches), ramp_);
  }

  // The points that make a surface follow its edges.
  static void SetInside(Patch& patch) {
    // Near and far are the corners seen from the inner point: for 1 they are 0 and 3, for 2 the
    // reverse. The factors add up to 9, so on an evenly spaced flat grid the inner points land on
    // their grid places.
    const auto inside = [&](std::size_t i, std::size_t j) {
      const std::size_t near_i = i == 1 ? 0 : 3, far_i = 3 - near_i;
      const std::size_t near_j = j == 1 ? 0 : 3, far_j = 3 - near_j;
      const auto& p = patch.points;
      return 1.0 / 9 *
             (-4 * p[near_i][near_j] + 6 * (p[near_i][j] + p[i][near_j]) +
              -2 * (p[near_i][far_j] + p[far_i][near_j]) + 3 * (p[far_i][j] + p[i][far_j]) +
              -1 * p[far_i][far_j]);
    };
    // Reads points of the edge alone, so the order of these four does not matter.
    patch.points[1][1] = inside(1, 1);
    patch.points[1][2] = inside(1, 2);
    patch.points[2][1] = inside(2, 1);
    patch.points[2][2] = inside(2, 2);
  }

  const qvMeshData& data_;
  qvColorRampRef ramp_;
  const qvColorConverter& converter_;
  std::size_t component_count_;
  BitReader bits_;
  int records_ = 0;
};

}  // namespace

// Null without a converter, even if there is a ramp. The reader lives just for this call, so its
// references hold.
qvShadingRef qvMakeMeshShading(const qvMeshData& data, qvColorRampRef ramp,
                               qvColorConverterRef converter) {
  return converter ? MeshReader(data, std::move(ramp), *converter).Read() : nullptr;
}
