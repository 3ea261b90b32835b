// What heavy pages ask of the canvas, on an A4 page at 150 dpi. Two outside renderers draw the
// same pages as PDF documents, as a measure (they also start up and parse).
#include "platform/canvas/canvas.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <random>
#include <sstream>

#include "tests/support/make_pdf.h"

namespace {

// Times the canvas with many paths, a complex clip, text, large pictures, one very long outline
// and a blended group. For the map, the text and the scan, the same content is also written as a
// PDF and drawn by outside programs. Shapes and pixels come from random generators with fixed
// seeds, so every run draws the same. Each canvas is made before the timed loop and painted over
// in every round, so creating it isn't measured.
constexpr int width = 1240;
constexpr int height = 1754;

// A closed shape of 12 corners around a random point of the page. The corners are 0.5236 radians,
// or 30 degrees, apart, and each radius lies between half of the size and all of it: 4 to 8 pixels
// for size 8. A shape near the edge may reach beyond the page.
qvPathRef Blob(std::mt19937& random, float size) {
  std::uniform_real_distribution<float> place(0, 1);
  const float x = place(random) * width;
  const float y = place(random) * height;
  qvPathBuilder path;
  for (int i = 0; i < 12; ++i) {
    const float angle = static_cast<float>(i) * 0.5236f;
    const float radius = size * (0.5f + place(random) / 2);
    const qvPointF p{x + radius * std::cos(angle), y + radius * std::sin(angle)};
    i == 0 ? path.MoveTo(p) : path.LineTo(p);
  }
  path.Close();
  return path.Finish();
}

std::vector<qvPathRef> Blobs(int count, float size) {
  // The generator starts anew in each call, so the same count and size give the same shapes.
  // MapOutside relies on this to write the very paths that MapOf100000Paths draws.
  std::mt19937 random(1);
  std::vector<qvPathRef> paths;
  for (int i = 0; i < count; ++i) {
    paths.push_back(Blob(random, size));
  }
  return paths;
}

// A document with one page of that content, in pixels from the top left corner.
class Document {
 public:
  Document(const char* name, const std::string& content, const std::string& resources = "")
      : path_(std::filesystem::temp_directory_path() / name) {
    // The matrix turns pixels into points: 72 / 150 = 0.48, so 1240 by 1754 pixels become 595.2 by
    // 841.92. The negative factor makes y run downwards from the top. The unnamed stream is closed
    // at the end of the statement, before Draw needs the file.
    std::ofstream(path_, std::ios::binary)
        << MakeEqualPages("0.48 0 0 -0.48 0 841.92 cm\n" + content,
                          "/MediaBox[0 0 595.2 841.92]/Resources<<" + resources + ">>");
  }
  ~Document() { std::filesystem::remove(path_); }

  void Draw(benchmark::State& state) const {
    // The first argument of the benchmark is the index here, so it must be 0 or 1. Without a name
    // for its output, pdftoppm writes to standard output, which is thrown away.
    const std::string commands[] = {"mutool draw -q -r 150 -F pnm -o /dev/null ",
                                    "pdftoppm -r 150 "};
    const std::string command = commands[state.range(0)] + path_.string() + " >/dev/null 2>&1";
    for (auto _ : state) {
      if (std::system(command.c_str()) != 0) state.SkipWithError("not installed");
    }
    state.SetLabel(state.range(0) == 0 ? "mutool" : "pdftoppm");
  }

 private:
  std::filesystem::path path_;
};

// A map: outlines of many small areas.
void MapOf100000Paths(benchmark::State& state) {
  const std::vector<qvPathRef> paths = Blobs(100'000, 8);
  qvCanvas canvas(width, height, 0xFFFFFFFF);
  const bool strokes = state.range(0) != 0;
  for (auto _ : state) {
    for (const qvPathRef& path : paths) {
      if (strokes) {
        canvas.StrokePath(*path, {.width = 1.5f}, {.color = 0xFF204060});
      } else {
        canvas.FillPath(*path, FillRule::Winding, {.color = 0xFF80A0C0});
      }
    }
  }
}
BENCHMARK(MapOf100000Paths)->ArgName("strokes")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void MapOutside(benchmark::State& state) {
  std::ostringstream content;
  // About the colours of MapOf100000Paths: 0x80, 0xA0 and 0xC0 of 255 are roughly 0.5, 0.6 and
  // 0.7. The line width is the same.
  content << std::fixed << std::setprecision(2) << "0.5 0.6 0.7 rg 0.1 0.2 0.4 RG 1.5 w\n";
  for (const qvPathRef& path : Blobs(100'000, 8)) {
    const char* verb = " m ";
    for (const qvPointF& p : path->Points()) {
      // The first point of a path gets " m ", and the exchange leaves " l " for all that follow.
      content << p.x << ' ' << p.y << std::exchange(verb, " l ");
    }
    // Filling closes a path by itself, but a stroke needs the h, or the last side would be
    // missing.
    content << (state.range(1) ? "h S\n" : "f\n");
  }
  // The unnamed document lives to the end of the statement: its file is there while Draw runs and
  // is removed right after.
  Document("folvane_bench_map.pdf", content.str()).Draw(state);
}
// The work is done in other processes, whose processor time doesn't count for this one, so real
// time is measured.
BENCHMARK(MapOutside)
    ->ArgNames({"tool", "strokes"})
    ->ArgsProduct({{0, 1}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

void Fills2000UnderOneClip(benchmark::State& state) {
  const std::vector<qvPathRef> paths = Blobs(2000, 60);
  qvPathBuilder clip;
  std::mt19937 random(2);
  for (int i = 0; i < 500; ++i) {
    // All 500 shapes go into one path. With the even-odd rule, places where two of them overlap
    // fall outside the clip, which makes its outline still more complex.
    clip.Append(*Blob(random, 80));
  }
  const qvPathRef clip_path = clip.Finish();
  qvCanvas canvas(width, height, 0xFFFFFFFF);
  for (auto _ : state) {
    // Clears the clip of the round before, so that each round builds it from the start; that work
    // is part of the time.
    canvas.ResetClip();
    canvas.ClipToPath(*clip_path, FillRule::EvenOdd);
    for (const qvPathRef& path : paths) {
      canvas.FillPath(*path, FillRule::Winding, {.color = 0xFF80A0C0});
    }
  }
}
BENCHMARK(Fills2000UnderOneClip)->Unit(benchmark::kMillisecond);

void Glyphs20000(benchmark::State& state) {
  const auto face =
      qvFontFace::FromFile("/usr/share/fonts/truetype/liberation/LiberationSerif-Regular.ttf");
  if (!face) return state.SkipWithError("no font here");
  constexpr float size = 16;
  std::vector<std::vector<qvPlacedGlyph>> lines(200);
  for (std::size_t line = 0; line < lines.size(); ++line) {
    float x = 20;
    for (int i = 0; i < 100; ++i) {
      // 7 and 26 have no common factor, so a line goes through all 26 letters before one returns:
      // a, h, o, v, c and so on. GlyphsOutside uses the same formula to get the same text.
      const std::uint32_t glyph = face->GlyphOfCharacter(U'a' + (i * 7 + line) % 26);
      lines[line].push_back({glyph, x, 20 + static_cast<float>(line) * 8.3f});
      // Advances are taken as 2048 units to the em: 1024 units at size 16 move x by 8 pixels.
      x += static_cast<float>(face->Advance(glyph)) / 2048 * size;
    }
  }
  qvCanvas canvas(width, height, 0xFFFFFFFF);
  for (auto _ : state) {
    for (const auto& line : lines) {
      // Glyph outlines have y upwards and the canvas has it downwards, hence the negative scale.
      canvas.DrawGlyphs(face, qvMatrix::Scale(size, -size), line, {});
    }
  }
}
BENCHMARK(Glyphs20000)->Unit(benchmark::kMillisecond);

void GlyphsOutside(benchmark::State& state) {
  std::ostringstream content;
  for (int line = 0; line < 200; ++line) {
    // The -1 undoes the flip of the page's matrix; without it the letters would stand on their
    // heads.
    content << "BT /F 16 Tf 1 0 0 -1 20 " << 20 + line * 8.3 << " Tm (";
    for (int i = 0; i < 100; ++i) {
      content << static_cast<char>('a' + (i * 7 + line) % 26);
    }
    content << ") Tj ET\n";
  }
  Document("folvane_bench_text.pdf", content.str(),
           "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>>>")
      .Draw(state);
}
BENCHMARK(GlyphsOutside)
    ->ArgName("tool")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// A page scanned at 600 dpi.
class Scan : public qvPictureRows {
 public:
  // Makes a single row of noise that serves as every row of the picture, so the time goes into
  // drawing and not into producing pixels.
  explicit Scan(Format format) : format_(format), row_(RowBytes()) {
    std::mt19937 random(3);
    for (std::uint8_t& byte : row_) {
      byte = static_cast<std::uint8_t>(random());
    }
    if (format == Format::BGRA) {
      // Every fourth byte is the alpha. It is set to opaque, as noise there would make the picture
      // translucent.
      for (std::size_t i = 3; i < row_.size(); i += 4) {
        row_[i] = 255;
      }
    }
  }
  int Width() const override { return 4960; }
  int Height() const override { return 7016; }
  Format GetFormat() const override { return format_; }
  // Nothing to go back to, since all rows are the same.
  bool Rewind() override { return true; }
  bool ReadRow(std::span<std::uint8_t> row) override {
    std::copy(row_.begin(), row_.end(), row.begin());
    return true;
  }

 private:
  // Must stay before row_: members are initialized in this order, and RowBytes() is called for the
  // size of row_ when the format has to be known.
  Format format_;
  std::vector<std::uint8_t> row_;
};

void ScanAt600Dpi(benchmark::State& state) {
  Scan scan(static_cast<qvPictureRows::Format>(state.range(0)));
  qvCanvas canvas(width, height, 0xFFFFFFFF);
  for (auto _ : state) {
    qvCanvas::Picture picture;
    picture.rows = &scan;
    // Stretches the picture over the whole canvas. 4960 by 7016 onto 1240 by 1754 is 4 to 1 both
    // ways, so 16 pixels of the scan fall on one of the canvas.
    picture.placement = qvMatrix::Scale(width, height);
    canvas.DrawPicture(picture, {});
  }
}
BENCHMARK(ScanAt600Dpi)
    ->ArgName("format")
    ->Arg(static_cast<int>(qvPictureRows::Format::Bits))
    ->Arg(static_cast<int>(qvPictureRows::Format::Gray))
    ->Arg(static_cast<int>(qvPictureRows::Format::BGRA))
    ->Unit(benchmark::kMillisecond);

void ScanOutside(benchmark::State& state) {
  const auto format = static_cast<qvPictureRows::Format>(state.range(1));
  Scan scan(format);
  std::vector<std::uint8_t> row(scan.RowBytes());
  scan.ReadRow(row);
  std::ostringstream content;
  // An inline picture without a filter: the raw rows follow ID directly, 620 bytes each at 1 bit
  // and 4960 at 8 bits. The negative height undoes the page's flip, so the first row is at the
  // top.
  content << "1240 0 0 -1754 0 1754 cm BI /W 4960 /H 7016 /BPC "
          << (format == qvPictureRows::Format::Bits ? 1 : 8) << " /CS /G ID ";
  for (int y = 0; y < 7016; ++y) {
    content.write(reinterpret_cast<const char*>(row.data()),
                  static_cast<std::streamsize>(row.size()));
  }
  content << "\nEI\n";
  Document("folvane_bench_scan.pdf", content.str()).Draw(state);
}
BENCHMARK(ScanOutside)
    ->ArgNames({"tool", "format"})
    ->ArgsProduct({{0, 1}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// A coast: one area with very many corners, on a page at 600 dpi.
void OneLongOutline(benchmark::State& state) {
  qvPathBuilder path;
  constexpr int corners = 200'000;
  for (int i = 0; i < corners; ++i) {
    const double angle = 2 * 3.14159265 * i / corners;
    // The radius stays between 1940 and 2078: 900 waves of 60 either way, and a sawtooth of 0 to
    // 18 that repeats every 7 corners. Around the middle of the page at 2480, 3508 the whole
    // outline fits on the canvas.
    const double radius = 2000 + 60 * std::sin(angle * 900) + (i % 7) * 3;
    const qvPointF p{static_cast<float>(2480 + radius * std::cos(angle)),
                     static_cast<float>(3508 + radius * std::sin(angle))};
    i == 0 ? path.MoveTo(p) : path.LineTo(p);
  }
  const qvPathRef coast = path.Finish();
  qvCanvas canvas(4960, 7016, 0xFFFFFFFF);
  for (auto _ : state) {
    canvas.FillPath(*coast, FillRule::EvenOdd, {.color = 0xFF80A0C0});
  }
}
BENCHMARK(OneLongOutline)->Unit(benchmark::kMillisecond);

// A page-sized group laid over the page.
void PageGroup(benchmark::State& state) {
  const std::vector<qvPathRef> paths = Blobs(100, 60);
  qvCanvas canvas(width, height, 0xFFFFFFFF);
  for (auto _ : state) {
    // The fills up to EndGroup go into the group, which is then laid over the page at half opacity
    // in the chosen blend mode. Each round must close the group it opened.
    canvas.BeginGroup({.box = {0, 0, width, height}});
    for (const qvPathRef& path : paths) {
      canvas.FillPath(*path, FillRule::Winding, {.color = 0xFF80A0C0});
    }
    canvas.EndGroup({.opacity = 0.5f, .blend = static_cast<BlendMode>(state.range(0))});
  }
}
BENCHMARK(PageGroup)
    ->ArgName("blend")
    ->Arg(static_cast<int>(BlendMode::Normal))
    ->Arg(static_cast<int>(BlendMode::Multiply))
    ->Arg(static_cast<int>(BlendMode::SoftLight))
    ->Arg(static_cast<int>(BlendMode::Luminosity))
    ->Unit(benchmark::kMillisecond);

}  // namespace
