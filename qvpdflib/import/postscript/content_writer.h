// Writes records as one PDF content: of a page, or of the cell of a pattern. Clips, colours, pens
// and fonts are written only when they change, and glyphs that go on along one line become one run.
#pragma once

#include "dc/pdf/content.h"
#include "import/postscript/job_resources.h"
#include "pdf/syntax/stream_wrapper.h"

class qvPSContentWriter {
 public:
  // `cell` is the pattern whose cell this is, or null for a page.
  explicit qvPSContentWriter(qvPSJobResources& resources, const psPattern* cell = nullptr);

  void Write(const psOutputRecord& record);
  // Gives away the bytes, and the resources that they call.
  Bytes Finish(qvResourceMap& names);

 private:
  // Lengths in points.
  struct Pen {
    double width = 1;
    double miter_limit = 10;
    int cap = 0;
    int join = 0;
    std::vector<double> dashes = {};
    double phase = 0;
  };
  // What a "Q" brings back. Empty: not known, as at the beginning of a cell or a form.
  struct State {
    psColorRef fill;
    psColorRef stroke;
    std::optional<Pen> pen;
    const qvPDFFont* font = nullptr;
    double font_size = 0;
    bool strokes_text = false;
  };
  struct Level {
    psClipRef clip;
    State before;
  };
  // The glyphs of the "TJ" that is being written.
  struct Run {
    qvMatrix em_to_page;  // with the first glyph's origin
    qvMatrix page_to_em;
    double pen = 0;  // in em from there
    std::string bytes = {};
  };

  void ChargeContent();
  void Draw(const psPaintRecord& record);
  void Draw(const psImageRecord& record);
  void Draw(const psShadingRecord& record);
  void Draw(const psGlyphRecord& record);
  void DrawResource(const qvRef<qvPDFResource>& resource, const qvMatrix& matrix,
                    std::string_view name);
  void AddPath(const qvPath& path, const qvMatrix& matrix = {});
  void AddArea(const qvPath& path);

  void SetClip(const psClipRef& clip);
  void CloseLevel();
  void SetColor(const psColorRef& color, bool of_stroke);
  void SetPen(const psPen& pen, double scale);

  void SetTextMode(bool strokes);
  void ShowGlyph(const qvPSJobFonts::Code& code, const qvMatrix& em_to_page, qvPointF origin);
  bool ContinueRun(qvPointF origin);
  void BeginRun(const qvPSJobFonts::Code& code, const qvMatrix& em_to_page, qvPointF origin);
  void EndRun();
  void EndText();

  qvPSJobResources& resources_;
  const psPattern* cell_;
  std::shared_ptr<qvBasicStream> bytes_ = std::make_shared<qvBasicStream>();
  StreamWrapper stream_{bytes_};
  qvResourceMap names_;
  qvPdfContent out_{stream_, names_};
  std::uint64_t charged_ = 0;

  State now_;
  std::vector<Level> levels_;
  bool is_in_text_ = false;
  std::optional<Run> run_;
};
