// Text: each line in a span at its place, or whole paragraphs whose lines the browser breaks.
#include <algorithm>

#include "export/flow/html/classic/html_dc.h"
#include "export/flow/html/shared/fitted_text.h"
#include "platform/text.h"
#include "platform/units.h"

namespace html {
namespace {

// The outer FONT element has 12 points, and would push a lower line's baseline down.
constexpr float least_line_height = 180;

enum Alignment : std::int32_t { Left = 1, Center, Right, Justified };

// Values outside the enumeration count as left.
std::string_view NameOfAlignment(std::int32_t alignment) {
  return alignment == Center      ? "center"
         : alignment == Right     ? "right"
         : alignment == Justified ? "justify"
                                  : "left";
}

std::string OpeningOfFont(const qvDrawnFont& font) {
  return "<FONT FACE =\"" + FontFamilies(font) + "\" style = \"font-size: 12.00pt\">";
}

// The elements around one run.
class FormatTags {
 public:
  void Add(std::string_view name, const std::string& attributes = {}) {
    opening_ += "<" + std::string(name) + attributes + ">";
    // Closing tags go in at the front, so elements end in the reverse order of their opening:
    // adding a and then FONT ends with the FONT before the a.
    closing_.insert(0, "</" + std::string(name) + ">");
  }
  std::string Around(const std::string& text) const { return opening_ + text + closing_; }

 private:
  std::string opening_, closing_;
};

// Writes only what differs from the surrounding FONT element: the face when the name is another,
// the color when it is not 0. The size is always given, as the outer element has a fixed 12pt.
FormatTags TagsOf(const qvDrawnRun& run, const RunSpacing& spacing, const qvDrawnFont& outer_font,
                  const std::string& link) {
  const qvDrawnStyle& style = run.style;
  FormatTags tags;
  if (!link.empty()) tags.Add("a", link);
  Markup font;
  if (style.font->name != outer_font.name) font << " FACE=\"" << FontFamilies(*style.font) << "\"";
  if (style.color != 0) font << " COLOR=\"" << ColorToHex(style.color) << "\"";
  font << " STYLE=\"" << spacing.ToStyle() << ExtraStyleOf(run)
       << "font-size: " << WithDecimals(qvTwipsToPoints(style.size), 2) << "pt\"";
  tags.Add("FONT", font.Text());
  if (style.bold) tags.Add("b");
  if (style.italic) tags.Add("i");
  if (style.underline) tags.Add("u");
  if (style.strike_out) tags.Add("s");
  return tags;
}

}  // namespace

// Takes the line by value because link words and layer opacity are worked into its runs before it
// is written.
void qvHtmlDC::WriteLine(qvDrawnLine line) {
  LinkWords(line);
  for (qvDrawnRun& run : line.runs)
    run.style.opacity *= layers_.empty() ? 1 : layers_.back().transparency.fill_alpha;
  if (paragraph_)
    WriteFlowingLine(line);
  else
    WritePlacedLine(line);
}

void qvHtmlDC::WritePlacedLine(const qvDrawnLine& line) {
  const float stretch = ChooseStretch(line);
  const qvMatrix shape = ShapeOfLine(line, stretch);
  // The span starts one ascent above the baseline, measured along the line's own direction, so
  // turned lines stay on their origin. An ascent of 200 twips gives a line height of 20pt and a
  // height of 10pt; one of 60 is raised to 90, which gives 9pt and 4.5pt.
  const float ascent = std::max(line.GetAscent(), least_line_height / 2);
  const qvPointF up = shape.ApplyVector({0, -ascent});
  const qvPointF corner{line.origin.x + up.x, line.origin.y + up.y};
  Markup style;
  style << "white-space:nowrap;line-height:" << ToPoints(2 * ascent)
        << "pt;height:" << ToPoints(ascent) << "pt;";
  if (!shape.IsIdentity()) style << TransformStyle(shape);
  const PaperClip& clip = OnPaper(GetClip(line.clip));
  // Clipping is written only for lines that are not turned, and only when the clip cuts the
  // letters.
  if (line.angle == 0 && clip.Cuts(CoreOf(line))) {
    const qvRectF box = clip.box.Offset(-corner.x, -corner.y);
    // The clip is given from the span's corner and before the transform, which will scale it too.
    // With a stretch of 0.5, an edge 100 twips to the right must be written as 200.
    style << ClipStyle({box.left / stretch, box.top, box.right / stretch, box.bottom});
  }
  WriteSpan(corner, TextLevel, style.Text());
  const qvDrawnFont& font = *line.GetMainRun().style.font;
  markup_ << OpeningOfFont(font);
  for (const qvDrawnRun& run : line.runs)
    markup_ << TagsOf(run, FitRun(run, stretch), font, AttributesOfLink(run.style.link))
                   .Around(TextOfPlacedRun(run, stretch));
  markup_ << "</FONT></SPAN>\r\n";
}

// ---- Paragraphs ----

void qvHtmlDC::StartParagraph(const Paragraph& paragraph) {
  FlushText();
  // Lines flow only if the paragraph wraps, is not turned and has lines of at least 180 twips
  // (9pt); otherwise WriteLine places each by itself. In a table cell every paragraph flows,
  // because the browser decides where the cell lies.
  const bool flows = options_.has_paragraphs && paragraph.wraps && paragraph.angle == 0 &&
                     paragraph.line_height * page_unit >= least_line_height;
  if (flows || table_) paragraph_ = FlowingParagraph{paragraph};
}

// Runs at the first line and not in StartParagraph, since the place, the indent and the outer font
// all come from that line.
void qvHtmlDC::OpenParagraph(const qvDrawnLine& first_line) {
  const Paragraph& format = paragraph_->format;
  const auto line_height = static_cast<float>(format.line_height * page_unit);
  const qvRectF box = GetMatrixToPaper().BoundsOf(
      {static_cast<float>(format.box.left), 0, static_cast<float>(format.box.right), 0});
  if (!table_) {
    // A line that fills the box must not lose its last word to rounding.
    constexpr float spare = 20;
    // The top lies half a line height above the baseline: with 240 twips, the span starts 120
    // above the first line's origin.
    WriteSpan({box.left, first_line.origin.y - line_height / 2}, TextLevel,
              "width:" + WithDecimals(qvTwipsToPoints(box.Width() + spare), 2) + "pt;");
  }
  const std::int32_t alignment = format.horizontal_alignment;
  markup_ << "<p STYLE = \"text-align:" << NameOfAlignment(alignment)
          << ";line-height:" << ToPoints(line_height) << "pt;";
  // Only left and justified text gets an indent. A first line at 500 in a box that starts at 400
  // is indented by 5pt; one that starts left of the box gets 0.
  if (alignment != Center && alignment != Right && first_line.angle == 0)
    markup_ << "text-indent:" << ToPoints(std::max(first_line.origin.x - box.left, 0.0f)) << "pt;";
  // The middle of a line is its baseline, and in a cell it should be that of the letters.
  if (table_) {
    // With an ascent of 200 and a descent of 50, the text moves down by 75 twips, or 3.75pt.
    markup_ << "position:relative;top:"
            << ToPoints((first_line.GetAscent() - first_line.GetDescent()) / 2) << "pt;";
  }
  markup_ << "\">" << OpeningOfFont(*first_line.GetMainRun().style.font);
}

void qvHtmlDC::WriteFlowingLine(const qvDrawnLine& line) {
  FlowingParagraph& paragraph = *paragraph_;
  // Breaks counted by EndLine are written only when another line follows. Those before the first
  // line are dropped, and those after the last one leave no empty lines at the end.
  const std::size_t breaks = std::exchange(paragraph.breaks, 0);
  if (!paragraph.font) {
    OpenParagraph(line);
    paragraph.font = line.GetMainRun().style.font;
  } else {
    for (std::size_t i = 0; i < breaks; ++i)
      markup_ << "<br>";
  }
  const bool is_justified = paragraph.format.horizontal_alignment == Justified;
  for (const qvDrawnRun& run : line.runs) {
    RunSpacing spacing = FitRun(run, 1);
    // The browser widens the blanks of justified text itself, so extra word spacing would count
    // twice. Narrowing is kept.
    if (is_justified) spacing.words = std::min(spacing.words, 0.0f);
    // A browser breaks after a hyphen by itself.
    const bool needs_blank = &run == &line.runs.back() && run.text.back() != u'-';
    markup_ << TagsOf(run, spacing, *paragraph.font, AttributesOfLink(run.style.link))
                   .Around(EscapeText(run.text) + (needs_blank ? " " : ""));
  }
}

void qvHtmlDC::EndLine(bool line_break) {
  // The line is written before its break is counted; otherwise the break would come out ahead of
  // it.
  FlushText();
  if (paragraph_ && line_break) ++paragraph_->breaks;
}

void qvHtmlDC::EndParagraph() {
  FlushText();
  // A paragraph without lines never opened its elements, so there is nothing to close. The SPAN is
  // closed only outside tables, just as OpenParagraph opens it only there.
  if (paragraph_ && paragraph_->font)
    markup_ << (table_ ? "</FONT></p>" : "</FONT></p></SPAN>\r\n");
  paragraph_.reset();
}

}  // namespace html
