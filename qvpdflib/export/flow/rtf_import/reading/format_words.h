// The control words that only set a property of characters, paragraphs, sections or rows. Each
// function answers false for a word that isn't its own.
#pragma once

#include "export/flow/rtf_import/content.h"
#include "export/flow/rtf_import/reading/word_table.h"

namespace rtf_import {

struct ParagraphState {
  ParagraphFormat format;
  Alignment next_tab = Alignment::Left;
  std::size_t table_level = 0;
};

struct SectionState {
  SectionFormat of_document;
  SectionFormat format;
};

// A row as it is defined so far. It holds for all rows until the next definition.
struct RowDefinition {
  RowFormat format;
  std::vector<CellFormat> cells;

  CellFormat next;
  std::int32_t wanted_width = 0;
  bool width_has_unit = false;
  COLORREF pattern_color = 0;
  std::int32_t shading = 0;  // hundredths of a percent
  std::optional<std::int32_t> right_edge;
};

// The sides that the words about a line are for: those named last.
struct BorderChoice {
  enum class Of { Other, Paragraph, Cell };
  Of of = Of::Other;
  std::uint8_t sides = 0;
};

bool ApplyCharacterWord(std::string_view word, Number number, CharacterFormat& format);
bool ApplyParagraphWord(std::string_view word, Number number, ParagraphState& paragraph);
bool ApplySectionWord(std::string_view word, Number number, SectionState& section);
bool ApplyRowWord(std::string_view word, Number number, RowDefinition& row);
bool ApplyBorderWord(std::string_view word, Number number, BorderChoice& choice,
                     Borders& of_paragraph, Borders& of_cell);
// The words for the place of a frame, which shapes have too.
bool ApplyFrameWord(std::string_view word, Number number, Frame& frame);

}  // namespace rtf_import
