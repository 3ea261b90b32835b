// What a file says, between reading it and setting it: sections of paragraphs and tables, without
// any lines or pages. Lengths are twips, and bounded so that their sums don't overflow.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "dc/drawing/pen.h"
#include "report/objects/pictures/picture_files.h"

namespace rtf_import {

// ---- Characters ----

struct CharacterFormat {
  enum class Shift : std::uint8_t { None, Up, Down };

  std::size_t face = 0;    // in Content::faces
  std::int32_t size = 24;  // half points
  COLORREF color = 0;
  COLORREF highlight = qvNoColor;
  std::int32_t scale = 100;  // percent
  std::int32_t spacing = 0;
  std::int32_t rise = 0;  // above the baseline, at the full size
  Shift shift = Shift::None;
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool strike_out = false;
  bool hidden = false;

  friend bool operator==(const CharacterFormat&, const CharacterFormat&) = default;
};

struct Picture {
  qvPictureFromFile file;
  std::int32_t width = 0;
  std::int32_t height = 0;
};

// Text, in which "\t" is a tab and "\n" ends a line; or a picture that stands in the line.
struct Run {
  std::u16string text;
  CharacterFormat format;
  std::shared_ptr<const Picture> picture = {};
};

// ---- Places ----

// Where something lies that doesn't flow, along one axis.
struct Anchor {
  enum class From : std::uint8_t { Page, Margin, Paragraph };  // across: the column
  enum class Align : std::uint8_t { None, Start, Center, End };

  From from = From::Margin;
  Align align = Align::None;
  std::int32_t offset = 0;
  std::int32_t size = 0;  // 0 = what the text needs

  friend bool operator==(const Anchor&, const Anchor&) = default;
};

// How flowing text gives way.
enum class Wrap : std::uint8_t { None, Around, Below };

struct Frame {
  bool is_placed = false;
  Anchor across;
  Anchor down;
  Wrap wrap = Wrap::Around;

  friend bool operator==(const Frame&, const Frame&) = default;
};

struct Borders {
  enum Side : std::uint8_t { Left = 1, Right = 2, Top = 4, Bottom = 8 };

  std::uint8_t sides = 0;
  std::int32_t width = 0;
  COLORREF color = 0;
};

// ---- Paragraphs ----

// Numbers as "HorzAlign" has them.
enum class Alignment : std::int16_t { Left = 1, Center = 2, Right = 3, Justify = 4 };

struct TabStop {
  std::int32_t position = 0;  // from the left edge of the column
  Alignment alignment = Alignment::Left;
};

struct ParagraphFormat {
  Alignment alignment = Alignment::Left;
  std::int32_t left_indent = 0;
  std::int32_t right_indent = 0;
  std::int32_t first_indent = 0;  // from the left one
  std::int32_t space_before = 0;
  std::int32_t space_after = 0;
  // At least so much, or exactly when it is negative; as a multiple, 240 is a single line.
  std::int32_t line_spacing = 0;
  bool spacing_is_multiple = false;
  std::int32_t least_line_height = 0;
  bool starts_page = false;
  bool is_from_right = false;
  COLORREF background = qvNoColor;
  Borders borders;
  std::vector<TabStop> tabs;
  Frame frame;
};

struct Shape;

struct Paragraph {
  ParagraphFormat format;
  CharacterFormat mark;  // gives an empty one its height
  std::vector<Run> runs;
  std::vector<std::shared_ptr<Shape>> shapes;  // anchored here
};

// ---- Tables and stories ----

struct Table;
enum class Break { Column, Page };
using Block = std::variant<Paragraph, std::shared_ptr<Table>, Break>;
// Text that flows: that of a section, a cell or a box.
using Story = std::vector<Block>;

struct CellFormat {
  enum class Merge : std::uint8_t { None, WithLeft, WithAbove };

  std::int32_t width = 0;
  Borders borders;
  COLORREF background = qvNoColor;
  std::optional<Alignment> alignment;   // in place of that of its paragraphs
  std::int16_t vertical_alignment = 1;  // top, centre, bottom
  Merge merge = Merge::None;
};

struct Cell {
  CellFormat format;
  Story story;
};

struct RowFormat {
  std::int32_t left = 0;  // from the left edge of the column
  std::int32_t least_height = 0;
  std::int32_t padding = 0;  // at the left and at the right of each cell
  Alignment alignment = Alignment::Left;
  Frame frame;
};

struct Row {
  RowFormat format;
  std::vector<Cell> cells;
};

struct Table {
  std::vector<Row> rows;  // one at least, each with one cell at least
};

// A drawing, a picture or a box of text that doesn't flow.
struct Shape {
  enum class Kind : std::uint8_t { None, Rectangle, Rounded, Oval, Line, Polygon, Picture };

  Kind kind = Kind::None;
  Frame frame;
  qvPen pen = qvPen::None();
  COLORREF fill = qvNoColor;
  bool flips_across = false;
  bool flips_down = false;
  qvPathRef path;  // of a polygon, from the top left corner of the frame
  std::shared_ptr<const Picture> picture;
  Story story;
  qvRect insets;  // of the story
};

// ---- The whole ----

struct SectionFormat {
  struct Column {
    std::int32_t width = 0;
    std::int32_t gap = 0;  // behind it
  };

  std::optional<std::int32_t> width;  // of the paper
  std::optional<std::int32_t> height;
  bool landscape = false;
  qvRect margins{1800, 1440, 1800, 1440};
  std::int32_t header_top = 720;
  bool has_title_page = false;  // with a header of its own
  bool starts_page = true;
  std::int32_t column_count = 1;
  std::int32_t column_gap = 720;
  std::vector<Column> columns;  // where they aren't equal
};

struct Section {
  SectionFormat format;
  Story header;  // of the first page
  Story story;
};

struct Content {
  std::vector<Section> sections;  // one at least
  std::vector<std::u16string> faces{u"Times New Roman"};
  std::int32_t tab_distance = 700;  // of the stops that every paragraph has
  std::u16string title;
  std::u16string author;
  bool has_other_headers = false;  // than those of its sections
};

}  // namespace rtf_import
