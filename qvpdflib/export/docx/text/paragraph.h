// The runs that make one paragraph, in their lines, and what their places say of its format: line
// pitch, indents, alignment and tab stops. It is built run by run, analysed once the page's
// paragraphs are known, and written as flowing text or as a frame.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "export/docx/text/text_line.h"
#include "export/docx/text/text_writer.h"

class zwDocxShapeWriter;
class zwDocxTOCParagraphWriter;

// What is distributed has its last line stretched, too; while a page is laid out, it is justified.
enum class DocxAlignment { None, Left, Right, Justified, Center, Distributed };

class zwDocxParagraph : public zwDocxElementWriter {
 public:
  explicit zwDocxParagraph(zwDocxPageLayout& layout)
      : zwDocxElementWriter(DocxElementWriterKind::Paragraph, &layout) {}

  std::vector<zwDocxTextWriter*> runs;  // never empty on a page
  std::vector<zwDocxTextLine> lines;
  std::shared_ptr<zwDocxTOCParagraphWriter> tocEntry;

  // ---- Measures, as of the last Measure or Analyze ----
  DocxAlignment alignment = DocxAlignment::None;
  int firstLineIndent = 0;  // below 0 it hangs
  int linePitch = 240;

  int verticalOffset = 0;  // the height of its box that its lines don't take
  // Means over the runs.
  float fontSize = 0;
  int textHeight = 0;
  int averageSpaceWidth = 1;
  int character_width = 1;  // half the difference of "M" and a full stop
  int characterCount = 0;
  const zwDocxStylesWriter* paragraphStyle = nullptr;  // of most of its characters
  std::vector<int> indentStops;                        // from its left edge
  std::vector<int> tabStops;                           // from the page's, in order
  zwDocxElementWriter* enclosing_shape = nullptr;      // the smallest
  int dropCapLines = 0;
  int outline_level = 0;  // of a heading that a table of contents lists, from 1

  // ---- Set by the page's layout ----
  std::size_t indexInPage = 0;  // among its paragraphs, while they are built
  int baseline_distance = 0;    // from the paragraph before it; 0 = unknown
  bool side_by_side = false;
  bool splitOff = false;

  zwDocxTextWriter& FirstRun() const { return *runs.front(); }
  zwDocxTextWriter& LastRun() const { return *runs.back(); }
  // The run that is read last.
  const zwDocxTextWriter& GetEndOfText() const;
  std::u16string GetText(char16_t between_lines = u' ') const;
  int GetLineCount() const { return static_cast<int>(lines.size()); }
  zwDocxBulletWriter* GetMarker() const override;

  // ---- Building (paragraph.cpp) ----
  void AddRun(zwDocxTextWriter& run);
  // After `runs` was changed: sorts them, and makes box, lines and measures anew.
  void RebuildLayout();
  // Whether a run that lies within it joins it.
  bool TryAttachRun(zwDocxTextWriter& run);
  // Whether a run of its size begins within its width, at whatever height.
  bool IsInLineWith(const zwDocxTextWriter& run) const;
  void ExtendForWrap(const zwDocxElementWriter& shapes);

  // ---- Analysis (paragraph_analysis.cpp) ----
  // Brings the measures up to date with the runs that were added.
  void Measure();
  // Also finds tab stops. Where it may, it hands lines that don't belong to it to new paragraphs of
  // the page, and then answers true.
  bool Analyze(bool allow_split = false, const zwDocxParagraph* next = nullptr);
  // The part right of a gap that goes through all its lines, as a new paragraph of the page; null
  // when there is no such gap.
  zwDocxParagraph* SplitColumns();

  // ---- Queries (paragraph.cpp) ----
  bool IsJustifiedMultiLine() const;  // or aligned at the right
  bool StretchesLastLine() const;
  bool IsDropCapLetterParagraph() const { return runs.size() == 1 && FirstRun().dropCapital; }
  // Like a root or a large bracket of a formula, which stands on no line.
  bool IsStraySign() const {
    return runs.size() == 1 && FirstRun().text.size() <= 2 && rotation == 0 && !HasMarker() &&
           !FirstRun().dropCapPartner;
  }
  bool IsDropCapBody() const { return FirstRun().dropCapPartner && !FirstRun().dropCapital; }
  bool EndsSentence() const;
  bool HangsBehindLabel() const;
  bool HasColon() const { return sums_.has_colon; }
  bool LooksLikeCode() const { return sums_.looks_like_code; }
  int CountRunsWithTabStop() const { return sums_.tab_stops; }
  bool SharesTabStop(const zwDocxParagraph& other) const;
  bool HasParagraphBeside() const;
  // The other stays at its place while this one flows: a sign of a formula in its lines, or a note
  // behind their ends.
  bool IsProseAround(const zwDocxParagraph& other) const;
  // A few words on each line, with much longer ones before them.
  bool IsNoteInMargin() const;
  bool HasParagraphAtSameTop() const;
  bool IsIsolated() const;
  bool IsNextToShapesGroup() const;
  // Undecided stands for groups of any placement.
  bool OverlapsShapesGroup(DocxGroupTag tag) const;
  // Letters are compared without regard to case. Null when it isn't there.
  zwDocxTextWriter* FindRunContaining(std::u16string_view text) const;
  zwDocxTextWriter* FindContentsTitleRun() const;

 private:
  // Kept up as runs are added, so that a long paragraph isn't read again for each of them.
  struct Sums {
    double font_size = 0;
    std::int64_t text_height = 0;
    std::int64_t blank = 0;
    std::int64_t half_difference = 0;
    std::int64_t inner_gaps = 0;
    int tab_stops = 0;
    bool has_colon = false;
    bool looks_like_code = false;
    int characters = 0;
    zwDocxStyleVote styles;
  };

  void SetRuns(std::vector<zwDocxTextWriter*> ordered);
  void AddToSums(const zwDocxTextWriter& run);
  void SortRunsOfLines();
  bool BeginsWithin(const zwDocxTextWriter& run) const;
  void MeasureIndent();
  void ComputeLinePitch();
  bool HasFewNames() const;
  DocxAlignment DetectAlignment() const;
  bool IsSplitPoint(std::size_t line) const;
  bool HasRoomAfter(std::size_t line) const;
  bool EndsShort(std::size_t line) const;
  bool IsJustifiedLine(const zwDocxTextLine& line) const;
  bool HasStrayGap(const zwDocxTextLine& line) const;
  void SplitOffLabel();
  bool SplitByLines();
  bool SplitAtLabels();
  bool SplitLastLine(const zwDocxParagraph* next);
  zwDocxParagraph& MakeParagraphOfLines(std::size_t first, std::size_t end);
  std::vector<int> SplitCells();
  bool ContinuesCell(std::size_t line) const;
  void CollectIndentStops();
  void CollectTabStops(std::span<const int> gutters);
  void SplitCloseCells();

  Sums sums_;
  bool is_measured_ = false;
  bool is_analyzed_ = false;
  bool is_counted_ = false;  // its pitch, among those of the page
};
