// What heavy pages ask of the canvas, on an A4 page at 150 dpi.
#include "platform/canvas.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

namespace {

constexpr int width = 1240;
constexpr int height = 1754;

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
  std::mt19937 random(1);
  std::vector<qvPathRef> paths;
  for (int i = 0; i < count; ++i) {
    paths.push_back(Blob(random, size));
  }
  return paths;
}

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

void Fills2000UnderOneClip(benchmark::State& state) {
  const std::vector<qvPathRef> paths = Blobs(2000, 60);
  qvPathBuilder clip;
  std::mt19937 random(2);
  for (int i = 0; i < 500; ++i) {
    clip.Append(*Blob(random, 80));
  }
  const qvPathRef clip_path = clip.Finish();
  qvCanvas canvas(width, height, 0xFFFFFFFF);
  for (auto _ : state) {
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
      const std::uint32_t glyph = face->GlyphOfCharacter(U'a' + (i * 7 + line) % 26);
      lines[line].push_back({glyph, x, 20 + static_cast<float>(line) * 8.3f});
      x += static_cast<float>(face->Advance(glyph)) / 2048 * size;
    }
  }
  qvCanvas canvas(width, height, 0xFFFFFFFF);
  for (auto _ : state) {
    for (const auto& line : lines) {
      canvas.DrawGlyphs(face, qvMatrix::Scale(size, -size), line, {});
    }
  }
}
BENCHMARK(Glyphs20000)->Unit(benchmark::kMillisecond);

// A page scanned at 600 dpi.
class Scan : public qvPictureRows {
 public:
  explicit Scan(Format format) : format_(format), row_(RowBytes()) {
    std::mt19937 random(3);
    for (std::uint8_t& byte : row_) {
      byte = static_cast<std::uint8_t>(random());
    }
    if (format == Format::BGRA) {
      for (std::size_t i = 3; i < row_.size(); i += 4) {
        row_[i] = 255;
      }
    }
  }
  int Width() const override { return 4960; }
  int Height() const override { return 7016; }
  Format GetFormat() const override { return format_; }
  bool Rewind() override { return true; }
  bool ReadRow(std::span<std::uint8_t> row) override {
    std::copy(row_.begin(), row_.end(), row.begin());
    return true;
  }

 private:
  Format format_;
  std::vector<std::uint8_t> row_;
};

void ScanAt600Dpi(benchmark::State& state) {
  Scan scan(static_cast<qvPictureRows::Format>(state.range(0)));
  qvCanvas canvas(width, height, 0xFFFFFFFF);
  for (auto _ : state) {
    qvCanvas::Picture picture;
    picture.rows = &scan;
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

// A page-sized group laid over the page.
void PageGroup(benchmark::State& state) {
  const std::vector<qvPathRef> paths = Blobs(100, 60);
  qvCanvas canvas(width, height, 0xFFFFFFFF);
  for (auto _ : state) {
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
