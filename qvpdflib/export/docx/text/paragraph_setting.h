// How a reader is going to set a paragraph: what stands between its runs, where its lines must
// break, and how many there will be. Readers seldom have the page's fonts, so the runs are widened
// or narrowed until the face that they take needs the same room.
#pragma once

#include <span>
#include <unordered_map>
#include <vector>

#include "export/docx/text/paragraph.h"

class zwDocxParagraphSetting {
 public:
  // Changes the scale of the paragraph's runs, and takes off the hyphens that only ended a line.
  explicit zwDocxParagraphSetting(zwDocxParagraph& paragraph);

  // A run, and what comes before it.
  struct Item {
    zwDocxTextWriter* run = nullptr;
    const zwDocxTextWriter* spacer = nullptr;  // in whose format that is written
    bool begins_line = false;                  // on the page
    bool breaks_line = false;                  // in the file
    int tabs = 0;
    bool has_blank = false;
  };

  zwDocxParagraph& paragraph;
  bool is_from_right = false;  // its lines begin there, and so does what is measured along them
  zwDocxReadingWay Way() const { return {is_from_right}; }
  std::vector<Item> items;
  struct TabStop {
    int place = 0;  // on the page
    bool is_end = false;
  };
  std::vector<TabStop> tab_stops;  // in order
  int left = 0;  // of all lines but the first, as is the other edge where they begin there
  int right = 0;
  int first_line_indent = 0;
  int line_pitch = 0;
  int line_count = 0;
  int soft_hyphens = 0;

  // Where its first line begins when the baseline is to stay, and how far its lines reach.
  int GetTop() const;
  int GetHeight() const;
  static int GetTop(const zwDocxParagraph& paragraph);

 private:
  // ---- Edges and stops (paragraph_setting.cpp) ----
  void AnalyzeFromRight();
  void ForgetGapsAtPicture();
  void AlignFewLines();
  void AlignLikePage();
  bool FillsLines() const;
  int ComputeRightEdge();
  bool KeepsToItsEdge(int free_edge) const;
  int FindFreeRightEdge() const;
  void TakeRoomBeside();
  int GetCellEnd(int right_edge) const;
  void CollectTabStops();
  void CollectCells();
  bool KeepsToTheRight(const DocxBox& cell) const;
  int CountTabs(int from, TabStop to) const;

  // ---- Between the runs (line_breaks.cpp) ----
  static bool GoesOnWithBlank(const Item& item, const zwDocxTextWriter& next);
  bool EndsInSoftHyphen(const zwDocxTextWriter& line_end, const zwDocxTextWriter& next) const;
  void CollectItems();
  void MendBrackets();
  int GetRoomOfLines() const;
  bool HasLinesOfItsWriter() const;
  bool EndAtWill() const;
  bool StandsAmongWiderProse() const;
  bool IsPlacedProse() const;
  bool HasRoomBefore(std::size_t line) const;
  bool HasWeighedLines() const;
  int GetSpaceAfter(const zwDocxTextLine& line) const;
  bool BreaksLineBefore(std::size_t line) const;

  // ---- Widths (line_filling.cpp) ----
  void MatchDrawnWidths();
  void MeasureItems();
  int KeepLines();
  void FitLines();
  void CountSavedLines();
  void FitLongLines();
  std::vector<int> GetScales() const;
  void SetScales(std::span<const int> scales);
  int CountShortLines() const;
  bool FillLines(float narrowing = 0);

  std::unordered_map<const zwDocxTextWriter*, TabStop> cells_;  // by the run that a tab leads to
  // In the reader's face, before scale and spacing.
  struct ItemWidths {
    float blank = 0;
    std::vector<float> glyphs;
  };
  std::vector<ItemWidths> widths_;  // of the items
  int moved_characters_ = 0;        // as the lines were filled last
  bool looks_justified_ = false;    // by its own lines
  bool is_widened_ = false;
  bool breaks_each_line_ = false;
  bool has_weighed_lines_ = false;
};
