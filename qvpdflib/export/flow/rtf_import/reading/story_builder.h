// Collects one story from what the reader meets. RTF has no brackets around tables and frames: each
// paragraph says where it belongs, and they end with the first one that says otherwise.
#pragma once

#include "export/flow/rtf_import/reading/format_words.h"

namespace rtf_import {

class StoryBuilder {
 public:
  // ---- To the paragraph that is open ----
  void AddText(std::u16string_view text, const CharacterFormat& format);
  void AddPicture(std::shared_ptr<const Picture> picture, const CharacterFormat& format);
  void AddShape(std::shared_ptr<Shape> shape) { paragraph_.shapes.push_back(std::move(shape)); }
  bool HasOpenParagraph() const { return !paragraph_.runs.empty() || !paragraph_.shapes.empty(); }

  // The level is that of its table, from 1; 0 outside of tables.
  void EndParagraph(const ParagraphFormat& format, const CharacterFormat& mark, std::size_t level);
  void AddBreak(Break kind);

  // ---- Tables ----
  // Both after the end of the last paragraph.
  void EndCell(std::size_t level);
  void EndRow(std::size_t level);
  // Whether a cell of the outermost table has ended, and its row hasn't.
  bool IsInsideOfRow() const { return !tables_.empty() && !tables_[0].cells.empty(); }
  RowDefinition& GetDefinition(bool nested) { return definitions_[nested]; }

  // All so far; the next story begins.
  Story Take();

 private:
  struct OpenTable {
    std::vector<Row> rows;
    std::vector<Story> cells;  // of the next row
    Story story;               // of the next cell
  };

  Story& GoToLevel(std::size_t level);
  void CloseTable();
  Story& GetInnermost() { return tables_.empty() ? story_ : tables_.back().story; }
  void AddToFrame(Story& story, const Frame& frame, Block block);

  Story story_;
  Paragraph paragraph_;
  std::vector<OpenTable> tables_;  // from the outermost
  RowDefinition definitions_[2];
};

}  // namespace rtf_import
