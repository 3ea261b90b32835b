// One page on its way from things at places to text that flows. The device fills it; AnalyzePage
// makes paragraphs and groups; PlaceElements decides what can flow; WritePage writes it, with the
// rest as frames and anchored shapes. Between the two the package may hold it back to compare
// headers.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "export/docx/groups/captions.h"
#include "export/docx/groups/figures.h"
#include "export/docx/groups/shapes_group_writer.h"
#include "export/docx/groups/text_wrap_writer.h"
#include "export/docx/layout/section_column.h"
#include "export/docx/layout/section_writer.h"
#include "export/docx/model/element_list.h"
#include "export/docx/structure/header_footer.h"
#include "export/docx/text/paragraph.h"

class DocxPackage;
class zwDocxShapeWriter;
class zwDocxTextReader;
class zwDocxWriter;

class zwDocxPageLayout {
 public:
  static constexpr int default_margin = 1440;
  // Below what flows, for what ends a page and for the small differences between readers.
  static constexpr int room_at_end = 120;

  zwDocxPageLayout(DocxPackage& package, int page_index, int width, int height, bool landscape);
  ~zwDocxPageLayout();

  DocxPackage& package;
  const zwDocxOptions& options;
  const int page_index;  // among the exported pages, from 0
  zwDocxSectionWriter page_section;
  int PageWidth() const { return page_section.pageWidth; }
  int PageHeight() const { return page_section.pageHeight; }

  // Whoever goes through all elements asks before each of them, and leaves out the others when it
  // is false: the time for the page is over. The first ones are always done.
  static bool HasTimeFor(std::size_t index);

  // ---- While the page is drawn ----

  // How many twips on paper a twip of the drawing calls is. All elements are measured on paper.
  double unit = 1;
  // The same where it isn't made smaller to fit onto the largest paper.
  double document_unit = 1;
  qvMatrix ToPaper() const { return qvMatrix::Scale(unit, unit); }
  qvRectF GetDrawnArea() const;
  zwDocxTextReader& Text() { return *text_reader_; }
  // Null when it is too small to be seen, lies beside the page or has become a character.
  zwDocxShapeWriter* AddShape(std::unique_ptr<zwDocxShapeWriter> shape);
  zwDocxTextWriter* AddRun(std::unique_ptr<zwDocxTextWriter> run);
  // Something opaque was drawn there, and hides the text so far.
  void CoverText(const DocxBox& box);

  // ---- The passes, each once and in this order ----
  void AnalyzePage();
  void PlaceElements();
  // The page before is named when its last section goes on here.
  void WritePage(zwDocxWriter& out, const zwDocxPageLayout* before);
  void WriteSectionBreak(zwDocxWriter& out, bool is_last);
  // The elements of one placement as frames and anchored shapes; for header and footer parts.
  void WriteAbsoluteElements(zwDocxWriter& out, DocxGroupTag tag);

  // ---- What is on it ----
  zwDocxElementList<zwDocxTextWriter> runs;
  zwDocxElementList<zwDocxShapeWriter> shapes;
  zwDocxElementList<zwDocxParagraph> paragraphs;
  zwDocxElementList<zwDocxShapesGroupWriter> groups;
  zwDocxElementList<zwDocxElementWriter> elements;  // paragraphs and groups
  std::vector<zwDocxSectionColumn*> columns;
  std::vector<zwDocxSectionWriter*> sections;
  // Where text stands in columns: a band of the page, with the x of the gutters between them.
  struct ColumnBand {
    int top = 0;
    int bottom = 0;
    std::vector<int> separators;
  };
  std::vector<ColumnBand> column_bands;

  // Keeps a new element until the page ends.
  template <class Writer>
  Writer& Keep(std::unique_ptr<Writer> writer) {
    Writer& kept = *writer;
    owned_.push_back(std::move(writer));
    return kept;
  }
  template <class Writer>
  Writer& Make() {
    return Keep(std::make_unique<Writer>(*this));
  }
  zwDocxTextWrapWriter& MakeWrapWriter(DocxWrapType type);
  // Cuts the characters before the index off a run; they become a run of the page, and of its
  // paragraph. Null when there is nothing to cut.
  zwDocxTextWriter* SplitRun(zwDocxTextWriter& run, std::size_t index);
  // Cuts a run at two places, by the middle of each character. It keeps what lies between them;
  // false, and nothing changes, when that is nothing.
  bool CutRun(zwDocxTextWriter& run, int left, int right);

  // The body lies between their extents.
  zwDocxHFWriter header;
  zwDocxHFWriter footer;
  DocxPageCount count;

  // ---- What the analysis found ----
  bool all_absolute = false;
  bool is_ruled = false;  // many long rules: a form or a table
  bool is_multi_column = false;
  bool has_short_columns = false;  // found by their lines, in some bands of the page
  bool has_invisible_text = false;
  std::vector<DocxBox> picture_words;  // that no text may cover
  float dominant_font_size = 0;        // 0 without text
  float usual_pitch = 0;  // from line to line, as a multiple of the font size; 0 if unknown
  DocxBox text_area;      // around all level lines
  DocxLineEnds line_ends = DocxLineEnds::Unknown;

  bool HasColumns() const { return !column_bands.empty(); }
  // At a height of the page; empty where text goes over its whole width.
  std::span<const int> SeparatorsAt(int y) const;
  bool CrossesSeparatorRange(int left, int right, int y) const;
  bool HasTextOrShapeOverlapping(const DocxBox& box) const;
  // A word stands there that was left in the picture behind the text.
  bool HasPictureWord(const DocxBox& box) const;
  // The page flows past it, whatever else stands there.
  bool IsSetAside(const zwDocxElementWriter& element) const {
    return std::ranges::find(set_aside_, &element) != set_aside_.end();
  }
  // A drawing in the flow with no text at its height.
  bool HasBandForItself(const zwDocxShapesGroupWriter& group) const;
  // How the first paragraph of several lines between these margins is aligned; null without one.
  struct MarginClass {
    int left = 0;
    int right = 0;
    DocxAlignment alignment = DocxAlignment::None;
  };
  const MarginClass* FindMarginClass(const DocxBox& box) const;
  // Over the paragraphs as they were last measured.
  int GetMeanLinePitch() const;
  bool HasLinePitchNear(int pitch) const;
  void CountLinePitch(int pitch, int change);

 private:
  bool Admit(zwDocxElementWriter& element);
  void MakeRoomFor(const zwDocxTextWriter& sign);
  zwDocxTextWriter* AddPiece(std::unique_ptr<zwDocxTextWriter> piece, const zwDocxTextWriter& run,
                             int side);
  DocxBox GetDefaultBodyBox() const;
  bool HasPlaceOfItsOwn() const;
  bool EndsSheet() const;
  void ChooseSheet();
  void JoinSectionOf(const zwDocxPageLayout& before);
  void LeaveOutWhatIsLate();
  void ComputeContentBounds();
  void BuildElementList();
  // clean_up.cpp
  void CleanUpRunsAndShapes();
  void DetectRuling();
  // grounds.cpp
  void TakeGrounds();
  // margin_labels.cpp
  void TakeMarginLabels();
  // prose_lines.cpp
  void MeasureProse();
  zwDocxProseLine& MeasureLine(const std::vector<zwDocxTextWriter*>& line);
  void FindProseEdges();
  // paragraph_building.cpp
  void BuildParagraphs();
  void BuildAside(const DocxBox& area);
  void TakeAsides();
  void GiveToPicture(const DocxCaption& caption);
  void ClassifyParagraphMargins();
  // short_columns.cpp
  void FindShortColumns();
  // columns.cpp
  void DetectGutters();
  void BuildColumnsAndSections();
  void BuildSections();
  void ComputeBodyBox();
  // placement.cpp
  bool DoShapesDominate() const;
  bool PromoteParagraphsToFlow();
  void DetectFooterBand();
  void DecideAbsoluteParagraphs();
  void PlaceShapeGroups(bool force);
  bool MakeAllElementsAbsoluteIfNecessary();
  bool ReconsiderPlacements();
  void MakeElementsAbsolute(const char* reason);
  void ResolveOverlaps();
  void ReleaseCaptions();
  void SetAside(std::vector<zwDocxShapeWriter*> together);
  void TakeBackAsides();
  void ReleaseFigures();
  void FinalizePlacements();

  std::vector<std::unique_ptr<zwDocxElementWriter>> owned_;
  std::deque<zwDocxTextWrapWriter> wrap_writers_;
  std::deque<zwDocxProseLine> prose_lines_;
  // Out of the way of what flows, from their finding to their placement.
  std::vector<zwDocxElementWriter*> set_aside_;
  std::vector<zwDocxFigure*> figures_;
  std::unique_ptr<zwDocxTextReader> text_reader_;
  int draw_count_ = 0;
  std::map<int, int> line_pitches_;  // how many paragraphs have each
  std::int64_t line_pitch_sum_ = 0;
  int line_pitch_count_ = 0;
  std::vector<MarginClass> margin_classes_;
  bool starts_sheet_ = true;  // the section that is being written
};
