// What a job hands to its client. The interpreter draws nothing itself: each painting operator
// makes a record, with all that is needed to draw it. Coordinates are points from the lower left
// corner of the page; inside a pattern's cell they are those of the pattern's space. A record may
// be copied and kept.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "psinterpreter/output/glyph_record.h"
#include "psinterpreter/output/paints.h"

struct psPaintRecord {
  qvPathRef path;  // in points, not in user space
  bool is_stroke = false;
  FillRule rule = FillRule::Winding;
  psPen pen;
  qvMatrix ctm;  // the pen's space
  psColorRef color;
  psClipRef clip;
};

// The samples of all components together, rows padded to whole bytes, and always complete.
struct psSamples {
  std::uint64_t RowBytes() const {
    return (static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(components * bits) + 7) /
           8;
  }

  int width = 0;
  int height = 0;
  int bits = 8;  // 1, 2, 4, 8, 12 or 16
  int components = 1;
  Bytes bytes;
  Bytes jpeg;  // the JPEG file that gave exactly these samples, if one did
  psCharge charge;
};

struct psImageRecord {
  // Of a mask that a bitmap font has painted as a letter.
  struct Letter {
    std::uint32_t code;   // by which the job knows it
    std::u16string text;  // what its name says; empty when that doesn't tell
    qvPointF origin;      // where the pen stands
    qvPointF advance;     // by how much the letter moves it
  };

  std::shared_ptr<const psSamples> samples;
  // From the unit square, whose top edge (y = 1) is the first row, as in PDF.
  qvMatrix matrix;
  // Two numbers for each component, always. A mask has [0 1], and paints its 0 bits, or [1 0].
  std::vector<double> Decode;
  bool Interpolate = false;
  bool is_mask = false;
  psColorSpaceRef space;  // of a picture
  // Of a picture with parts that aren't painted: those where this has a 1. It covers the picture,
  // but may have more samples than that, or fewer.
  std::shared_ptr<const psSamples> mask;
  psColorRef color;  // of a mask
  psClipRef clip;
  std::optional<Letter> letter;
};

// Fills the clip.
struct psShadingRecord {
  psShadingRef shading;
  qvMatrix ctm;
  psClipRef clip;
};

using psOutputRecord = std::variant<psPaintRecord, psImageRecord, psShadingRecord, psGlyphRecord>;

struct psPattern {
  // From the pattern's space to that of the records among which it was made.
  qvMatrix matrix;
  psShadingRef shading;  // of type 2; all below is for type 1
  bool is_colored = true;
  int TilingType = 1;
  qvRectF BBox;  // `top` is the smaller y
  double XStep = 0;
  double YStep = 0;
  std::vector<psOutputRecord> cell;  // not clipped to the box
  int depth = 1;                     // of patterns in cells, this one counted
  psCharge charge;
};

// What the comments say about a page.
enum class psOrientation {
  Unsaid,
  Upright,
  Turned,     // by 90 degrees
  Landscape,  // it stands as its text runs
  SaidAtEnd,  // by the job's last comments
};

// What the job's structuring comments have said so far; those of embedded files don't count.
struct psDSCInfo {
  // `left` and `top` are the smaller coordinates.
  std::optional<qvRectF> bounding_box;  // "BoundingBox" or "PageBoundingBox", whichever came last
  std::optional<qvRectF> document_box;  // "BoundingBox" only
  std::optional<qvRectF> high_resolution_box;
  // Of these two the first ones count, since not all jobs mark the files that they embed; the last
  // ones when the first has said "(atend)".
  bool has_box_at_end = false;
  std::optional<qvRectF> sheet;  // the first of "DocumentMedia"
  std::string creator, creation_date, title, notice, document_data, intended_for;
  psOrientation orientation = psOrientation::Unsaid;  // of pages without a comment of their own
  std::optional<psOrientation> page_orientation;      // of the present page
  bool is_in_page = false;                            // a "Page" comment was met
  std::optional<qvMatrix> viewing_orientation;
  int language_level = 0;
  int pages = 0;
  bool is_eps = false;            // the first line says "EPSF"
  bool has_eps_preamble = false;  // a "%MSEPS Preamble" line was met

  // Of the present page, with all that overrides it.
  psOrientation Orientation() const;
};

// Glyphs by the way that they run on the page: to the right, up, to the left, down.
struct psTextDirections {
  std::array<int, 4> glyphs{};

  // The matrix leads from the glyph to the page.
  void Add(const qvMatrix& matrix);
  void Add(const psTextDirections& other);
  // Nearly all of them up, or nearly all down.
  bool RunSideways() const;
  // By which a landscape page must be turned to be read; empty without any.
  std::optional<int> Rotation(bool is_sheet_tall) const;
};

struct psPageRecord {
  // False: the page device was set up, at the start or by the job. True: a page is complete.
  bool is_end = false;
  int number = 0;      // of a complete page, from 1
  bool stays = false;  // the next page begins with all that this one shows
  // Of the page device: Letter unless the job has set a size.
  double width = 0;
  double height = 0;
  bool size_was_set = false;
  psOrientation orientation = psOrientation::Unsaid;
  psTextDirections text = {};
};

// Called on the interpreter's thread, inside the operator. A function may throw a psError (for
// instance through a psCharge), which the job then meets as that operator's.
class psClient {
 public:
  virtual ~psClient() = default;
  virtual void OnOutputRecord(const psOutputRecord&) {}
  virtual void OnPage(const psPageRecord&, const psDSCInfo&) {}
  // What was drawn on the present page is gone: by `erasepage`, or with the page device.
  virtual void OnErasePage() {}
  // The document's metadata, from pdfmark.
  virtual void OnCatalogText(std::string_view) {}
  virtual void OnStandardOutput(std::string_view) {}
  virtual void OnStandardError(std::string_view) {}
  // From psiDestroy; it must not throw.
  virtual void OnJobEnd() {}
  // The job uses a font that it doesn't bring and the machine doesn't have.
  virtual void OnFontReplaced(std::string_view /*name*/, std::string_view /*replacement*/) {}
  // The rest of a picture's data can't be decoded.
  virtual void OnPictureDamaged() {}
};
