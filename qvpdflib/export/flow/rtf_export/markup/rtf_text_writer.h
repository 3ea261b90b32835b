// The characters of one paragraph, after its "\plain". Each run says only what differs from the one
// before it, and is fitted to its true length: the reader's face isn't the document's.
#pragma once

#include <map>
#include <span>
#include <string>
#include <tuple>

#include "export/flow/rtf_export/markup/rtf_resources.h"

class qvRtfTextWriter {
 public:
  enum class Fit {
    Letters,  // blanks are as wide as the face has them: for what the reader wraps anew
    Runs,
    Words,  // each stands at its place: for text that nobody goes on writing in
  };
  qvRtfTextWriter(const qvRtfResources& resources, Fit fit) : resources_(resources), fit_(fit) {}

  void AddLine(const qvDrawnLine& line);
  void AddEmbeddedLine(const qvDrawnLine& line);
  // Its rows stay rows, unless only letters are fitted. These are then narrowed until the text
  // needs no more lines of that width (twips) than it had; 0 = any. With the stops of its
  // paragraph, gaps that lead to one are tabs.
  void AddBlock(const qvTextBlock& block, std::int32_t width = 0,
                std::span<const std::int32_t> tab_stops = {});
  void AddTab() { text_ += "\\tab "; }
  const std::string& GetText() const { return text_; }

 private:
  // With the values of plain text.
  struct Format {
    std::int32_t font = -1;
    std::int32_t half_points = 24;
    std::int32_t color = 0;
    std::int32_t scale = 100;  // percent
    std::int32_t spacing = 0;  // twips
    std::int32_t rise = 0;     // half points
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool strike_out = false;
  };

  // One look of a block's letters, so that they are alike in all of its lines.
  using Look = std::tuple<const qvDrawnFont*, float, float>;
  static Look LookOf(const qvDrawnStyle& style) {
    return {style.font.get(), style.size, style.stretch};
  }

  void MeasureBlock(const qvTextBlock& block);
  std::size_t CountLines(const qvTextBlock& block, float width) const;
  Format FormatOf(const qvDrawnRun& run) const;
  void ChangeFormat(const Format& format);
  void AddRun(const qvDrawnRun& run);
  void AddFittedWords(const qvDrawnRun& run);
  void AddGap(const qvDrawnLine& before, const qvDrawnLine& next);
  bool AddTabs(const qvDrawnLine& before, const qvDrawnLine& next,
               std::span<const std::int32_t> stops);
  float MeasureAsWritten(const qvDrawnRun& run, std::size_t first, std::size_t end) const;

  const qvRtfResources& resources_;
  Fit fit_;
  std::string text_;
  Format format_;
  float reached_ = 0;  // by the reader, along the line
  // Of the present block: how wide its letters are drawn, by that of the named face.
  std::map<Look, float> ratios_;
  float narrowed_ = 1;
};

// Before the alignment: the word for a paragraph that is read from the right, or nothing.
std::string qvRtfDirection(const qvDrawnLine& line);
std::string qvRtfDirection(const qvTextBlock& block);
// "\ql" and its like.
std::string qvRtfAlignment(qvTextBlock::Alignment alignment);
// Where texts of a block begin behind a tab, from the left; twips on the page.
std::vector<std::int32_t> qvFindTabStops(const qvTextBlock& block);
// How far the first line of a paragraph is indented, as "\fi".
std::string qvRtfFirstIndent(const qvTextBlock& block);
