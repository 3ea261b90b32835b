// A content stream while it is written: its operators as text, the names by which it calls
// resources, and what is in force where the text ends, so that nothing is written twice.
#pragma once

#include <initializer_list>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "dc/drawing/graphics_state.h"
#include "pdf/syntax/objects/resource.h"

class StreamWrapper;
class qvPDFDocument;

// With what an area or a line is painted.
struct qvPdfPaint {
  qvFill fill = qvFill::Solid(0);     // without the opacity of its colour
  qvDocumentColorRef document_color;  // in place of a plain colour

  friend bool operator==(const qvPdfPaint& a, const qvPdfPaint& b);
};

// A line with an operator, for numbers that must come out as the content around them has them.
std::string qvExactOperator(std::initializer_list<double> operands, std::string_view name);
// The same with "cm"; nothing for a matrix that changes nothing.
std::string qvExactConcatenation(const qvMatrix& matrix);

class qvPdfContent {
 public:
  // New resources go to the document's current page, or into the map.
  qvPdfContent(StreamWrapper& out, qvPDFDocument& document) : out_(out), document_(&document) {}
  qvPdfContent(StreamWrapper& out, qvResourceMap& names) : out_(out), names_(&names) {}

  // ---- Text ----
  // Numbers and words are set apart by blanks, an operator ends its line.
  qvPdfContent& Number(double value);
  // The lowest byte of a colour as a share of 1.
  qvPdfContent& Component(std::uint32_t color);
  qvPdfContent& Numbers(const qvMatrix& matrix);
  qvPdfContent& Word(std::string_view word);
  qvPdfContent& Name(std::string_view name);  // without its slash
  void Operator(std::string_view name);
  void String(std::string_view bytes);
  void Value(const qvVariant& value);
  void Bytes(std::string_view bytes) { text_ += bytes; }
  // Hands the text to the stream.
  void Flush();

  // ---- Resources ----
  // The name by which this content calls the resource, or one that is the same.
  const std::string& NameOf(const qvRef<qvPDFResource>& resource);

  // ---- What is in force ----
  // Empty: not known, as at the beginning of a form.
  struct State {
    std::optional<qvPdfPaint> fill;
    const qvPDFColorSpace* pattern_space = nullptr;  // of the fill, while that is a pattern
    std::optional<qvPdfPaint> stroke;
    std::optional<qvStroke> line;  // lengths in points
    qvPen pen;                     // from which the line came
    const qvPDFResource* font = nullptr;
    double font_size = 0;
    std::optional<TextRenderMode> text_render_mode;
    std::optional<double> character_spacing;
    std::optional<double> word_spacing;
    qvTransparency transparency;
  };
  State now;
  // The state in which a page begins.
  void SetPageDefaults();

  // ---- Clips ----
  // Each level is a "q" with a clip behind it, and holds the state to which its "Q" leads back.
  struct Level {
    qvClipRef clip;
    State before;
  };
  std::vector<Level> levels;
  qvClipRef outer_clip;  // in force before the first level
  void CloseLevels(std::size_t left_open);

 private:
  void Separate();

  StreamWrapper& out_;
  qvPDFDocument* document_ = nullptr;
  qvResourceMap* names_ = nullptr;
  std::string text_;
  std::map<const qvPDFResource*, std::pair<qvRef<qvPDFResource>, std::string>> known_;
};
