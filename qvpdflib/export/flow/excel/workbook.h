// A workbook in memory, as its file wants it: cells name their format, their font and their text by
// number. Whoever fills it asks here for those numbers, and equal things get the same one.
#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "dc/drawing/pen.h"

// Things in the order in which they were first asked for.
template <class Thing>
class qvNumbered {
 public:
  static constexpr std::size_t no_room = static_cast<std::size_t>(-1);

  std::size_t NumberOf(const Thing& thing, std::size_t most = no_room) {
    const auto place = numbers_.lower_bound(thing);
    if (place != numbers_.end() && place->first == thing) return place->second;
    if (things_.size() >= most) return no_room;
    things_.push_back(&numbers_.emplace_hint(place, thing, things_.size())->first);
    return things_.size() - 1;
  }
  const std::vector<const Thing*>& All() const { return things_; }

 private:
  std::map<Thing, std::size_t> numbers_;
  std::vector<const Thing*> things_;
};

class qvWorkbook {
 public:
  static constexpr std::size_t most_rows = 65536, most_columns = 256, most_characters = 32767;
  static constexpr std::int32_t usual_row_height = 255;  // twips
  static constexpr std::int32_t parts_of_character = 256;
  static constexpr std::uint8_t first_color = 8, no_color = 64;
  static constexpr std::size_t palette_size = 56;
  static constexpr std::uint16_t first_number_format = 164, first_cell_format = 21;

  struct Font {
    std::u16string name = u"Arial";
    std::uint16_t height = 200;  // twips
    std::uint8_t character_set = 0;
    std::uint8_t family = 0;  // roman, swiss, modern, script, decorative
    std::uint8_t color = first_color;
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool strike_out = false;

    friend auto operator<=>(const Font&, const Font&) = default;
  };

  struct CellFormat {
    std::uint16_t font = 0;
    std::uint16_t number_format = 0;
    std::uint8_t alignment = 0;  // as the file has it
    bool is_from_right = false;  // the reading order
    std::uint16_t lines = 0;     // four bits each for left, right, top and bottom
    std::uint8_t line_color = first_color;
    std::uint8_t background = no_color;

    friend auto operator<=>(const CellFormat&, const CellFormat&) = default;
  };

  // It begins in the font of its cell.
  struct Text {
    struct Run {
      std::uint16_t start = 0;
      std::uint16_t font = 0;
      friend auto operator<=>(const Run&, const Run&) = default;
    };
    std::u16string characters;
    std::vector<Run> runs;

    friend auto operator<=>(const Text&, const Text&) = default;
  };
  // Leaves what a cell can hold. False where that is all.
  static bool CutOff(Text& text);

  struct Cell {
    enum class Kind : std::uint8_t { Empty, Text, SmallInteger, Number };
    std::uint16_t row = 0;
    std::uint16_t column = 0;
    std::uint16_t format = 0;
    Kind kind = Kind::Empty;
    double value = 0;  // of a text its number
  };

  struct CellLines {
    std::uint16_t row = 0;
    std::uint16_t column = 0;
    std::uint16_t lines = 0;  // as a format has them
    COLORREF color = 0;
  };

  struct MergedArea {
    std::uint16_t first_row = 0;
    std::uint16_t last_row = 0;
    std::uint16_t first_column = 0;
    std::uint16_t last_column = 0;
  };

  struct Sheet {
    std::vector<Cell> cells;
    std::vector<MergedArea> merged_areas;
    std::vector<CellLines> lines;                         // around cells, and where there is none
    std::map<std::uint16_t, std::int32_t> column_widths;  // in parts of a character
    std::map<std::uint16_t, std::int32_t> row_heights;    // twips
    // Where the first table begins. Empty cells of its own stay.
    std::uint16_t first_row = most_rows - 1;
    std::uint16_t first_column = most_columns - 1;

    // Takes away what lies above and before that.
    void DropMargins();
  };

  qvWorkbook();

  // A file holds only so many of each; beyond that comes the nearest, or a plainer one.
  std::uint8_t GetColorIndex(COLORREF color);
  std::uint16_t GetFontIndex(const Font& font);
  std::uint16_t GetNumberFormatIndex(const std::u16string& format);
  std::uint16_t GetCellFormatIndex(const CellFormat& format);
  // The cell's look without the font, which is that of the text's first run.
  void SetText(Cell& cell, Text text, CellFormat format);
  // Of a cell that holds one.
  const std::u16string& GetText(const Cell& cell) const;

  // When a sheet is filled: puts its cells into the order of rows, one for each place. Readers
  // believe the last one, and empty ones would hide what was there.
  void SettleCells(Sheet& sheet);

  // The stream of records (workbook_records.cpp).
  std::string MakeRecords() const;

  std::vector<Sheet> sheets;

 private:
  class Writer;
  void DrawLines(Sheet& sheet);

  qvNumbered<COLORREF> colors_;
  qvNumbered<Font> fonts_;
  qvNumbered<std::u16string> number_formats_;
  qvNumbered<CellFormat> cell_formats_;
  qvNumbered<Text> texts_;
  std::size_t text_cell_count_ = 0;
};
