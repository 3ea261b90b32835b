/*
 * Maps control words to small setters: each function looks the word up in a static table and lets
 * the entry change the state it was given. Some words only prepare for a later one. The kind of a
 * tab waits for "tx", the properties of a cell wait for "cellx", and the sides of a border wait
 * for the words that describe its line. That waiting state lives in the structs of the caller, so
 * words must be applied in the order of the file. Paragraphs and rows both hand words they don't
 * know to the table of frames.
 */
#include "export/flow/rtf_import/reading/format_words.h"

#include "platform/base.h"

namespace rtf_import {

namespace {

// Tabs and cells beyond these limits are dropped while the reading goes on, so a damaged file
// can't fill the memory.
constexpr std::size_t kMostTabs = 64;
constexpr std::size_t kMostCells = 256;
constexpr std::int32_t kMostColumns = 32;

// Takes the alignment that a word before it has left and puts it back to Left, even if the list is
// full, so that it can't slip to the next tab. The list stays sorted by position: 1440 goes
// between 720 and 2880, and equal positions keep the order in which they came.
void AddTab(ParagraphState& paragraph, Number number) {
  std::vector<TabStop>& tabs = paragraph.format.tabs;
  const TabStop stop{number.Offset(), std::exchange(paragraph.next_tab, Alignment::Left)};
  if (tabs.size() < kMostTabs)
    tabs.insert(std::ranges::upper_bound(tabs, stop.position, {}, &TabStop::position), stop);
}

// Sets the offset and the alignment together, so the last word for a direction wins: "posxc" after
// "posx" also clears the offset. The anchor has to be one of the same frame, since placing either
// direction marks the frame as placed.
void Place(Frame& frame, Anchor& anchor, std::int32_t offset,
           Anchor::Align align = Anchor::Align::None) {
  frame.is_placed = true;
  anchor.offset = offset;
  anchor.align = align;
}

// Moves each channel of the ground towards the pattern by hundredths of a percent. A white ground
// with a black pattern and a shading of 2500 gives 255 - 64 = 191 for each channel. Without
// shading the ground is returned as it came, whatever the pattern is.
COLORREF Shaded(COLORREF ground, COLORREF pattern, std::int32_t shading) {
  if (shading == 0) return ground;
  const auto mixed = [&](int shift) {
    const auto from = static_cast<int>(ground >> shift & 255);
    return from + MulDiv(static_cast<int>(pattern >> shift & 255) - from, shading, 10'000);
  };
  return qvRGB(mixed(0), mixed(8), mixed(16));
}

// A width that comes with a unit is only a wish; the edge says what became of it.
void EndCellDefinition(RowDefinition& row, Number number) {
  // All that was gathered for this cell is taken and reset here, so nothing carries over to the
  // next one.
  CellFormat cell = std::exchange(row.next, {});
  // Edges are counted from the same origin as the left of the row, so a width is the distance to
  // the edge before. With a left of -108 and edges at 2000 and 5000 the widths are 2108 and 3000.
  // The left must be known before the first "cellx" to count.
  const std::int32_t left = row.right_edge.value_or(row.format.left);
  const std::int32_t wanted = std::exchange(row.wanted_width, 0);
  const bool has_unit = std::exchange(row.width_has_unit, false);
  row.right_edge = number.Offset();
  cell.width = *row.right_edge - left;
  // The wish also steps in where the edges leave no room: a second edge at 3000 gives 0, and a
  // wish of 1500 then makes it 1500.
  if (wanted > 0 && (!has_unit || cell.width <= 0)) cell.width = wanted;
  cell.background =
      Shaded(cell.background, std::exchange(row.pattern_color, 0), std::exchange(row.shading, 0));
  if (row.cells.size() < kMostCells) row.cells.push_back(cell);
}

}  // namespace

// clang-format off
bool ApplyCharacterWord(std::string_view word, Number number, CharacterFormat& format) {
  using enum CharacterFormat::Shift;
  // The many kinds of underlining share one flag, and so do those of striking out, so turning one
  // kind off with a 0 ends them all.
  constexpr auto underline = [](CharacterFormat& f, Number n) { f.underline = n.IsOn(); };
  constexpr auto strike_out = [](CharacterFormat& f, Number n) { f.strike_out = n.IsOn(); };
  constexpr auto highlight = [](CharacterFormat& f, Number n) { f.highlight = n.color; };
  // Words without a usable number have defaults: "fs" gives 24 for anything not above zero and
  // "charscalex" gives 100, while "up" and "dn" without a number take 6 and so a rise of 60 or
  // -60.
  static const WordTable<CharacterFormat> words{
      {"b", [](auto& f, Number n) { f.bold = n.IsOn(); }},
      {"i", [](auto& f, Number n) { f.italic = n.IsOn(); }},
      {"v", [](auto& f, Number n) { f.hidden = n.IsOn(); }},
      {"ul", underline}, {"uld", underline}, {"uldash", underline}, {"uldb", underline},
      {"ulth", underline}, {"ulw", underline}, {"ulwave", underline},
      {"ulnone", [](auto& f, Number) { f.underline = false; }},
      {"strike", strike_out}, {"striked", strike_out}, {"deleted", strike_out},
      {"fs", [](auto& f, Number n) { f.size = n.Length() > 0 ? n.Within(1, 3276) : 24; }},
      {"cf", [](auto& f, Number n) { f.color = n.ColorOrBlack(); }},
      {"highlight", highlight}, {"chcbpat", highlight},
      {"charscalex", [](auto& f, Number n) { f.scale = n.Length() > 0 ? n.Within(1, 1000) : 100; }},
      {"expndtw", [](auto& f, Number n) { f.spacing = n.Within(-2000, 2000); }},
      {"up", [](auto& f, Number n) { f.rise = 10 * (n.given ? n.Within(0, 200) : 6); }},
      {"dn", [](auto& f, Number n) { f.rise = -10 * (n.given ? n.Within(0, 200) : 6); }},
      {"super", [](auto& f, Number n) { f.shift = n.IsOn() ? Up : None; }},
      {"sub", [](auto& f, Number n) { f.shift = n.IsOn() ? Down : None; }},
      {"nosupersub", [](auto& f, Number) { f.shift = None; }},
  };
  return Apply(words, word, format, number);
}

bool ApplyParagraphWord(std::string_view word, Number number, ParagraphState& paragraph) {
  using enum Alignment;
  // The kinds of tabs only set next_tab, which "tx" then uses up; a decimal tab is treated as a
  // right one. "intbl" raises the level to 1 at least but doesn't lower it, so after "itap" with 2
  // it stays 2. "itap" sets the level outright, and 0 takes the paragraph out of any table.
  static const WordTable<ParagraphState> words{
      {"ql", [](auto& p, Number) { p.format.alignment = Left; }},
      {"qc", [](auto& p, Number) { p.format.alignment = Center; }},
      {"qr", [](auto& p, Number) { p.format.alignment = Right; }},
      {"qj", [](auto& p, Number) { p.format.alignment = Justify; }},
      {"ltrpar", [](auto& p, Number) { p.format.is_from_right = false; }},
      {"rtlpar", [](auto& p, Number) { p.format.is_from_right = true; }},
      {"li", [](auto& p, Number n) { p.format.left_indent = n.Offset(); }},
      {"ri", [](auto& p, Number n) { p.format.right_indent = n.Offset(); }},
      {"fi", [](auto& p, Number n) { p.format.first_indent = n.Offset(); }},
      {"sb", [](auto& p, Number n) { p.format.space_before = n.Length(); }},
      {"sa", [](auto& p, Number n) { p.format.space_after = n.Length(); }},
      {"sl", [](auto& p, Number n) { p.format.line_spacing = n.Offset(); }},
      {"slmult", [](auto& p, Number n) { p.format.spacing_is_multiple = n.IsOn(); }},
      {"ls", [](auto& p, Number n) { p.format.least_line_height = n.Length(); }},
      {"pagebb", [](auto& p, Number n) { p.format.starts_page = n.IsOn(); }},
      {"cbpat", [](auto& p, Number n) { p.format.background = n.color; }},
      {"tql", [](auto& p, Number) { p.next_tab = Left; }},
      {"tqc", [](auto& p, Number) { p.next_tab = Center; }},
      {"tqr", [](auto& p, Number) { p.next_tab = Right; }},
      {"tqdec", [](auto& p, Number) { p.next_tab = Right; }},
      {"tx", AddTab},
      {"intbl", [](auto& p, Number) { p.table_level = std::max<std::size_t>(p.table_level, 1); }},
      {"itap", [](auto& p, Number n) { p.table_level = static_cast<std::size_t>(n.Length()); }},
  };
  // The paragraph's own words come first; the frame is asked only about those that the table above
  // doesn't know.
  return Apply(words, word, paragraph, number) ||
         ApplyFrameWord(word, number, paragraph.format.frame);
}

bool ApplyFrameWord(std::string_view word, Number number, Frame& frame) {
  using enum Anchor::From;
  using Align = Anchor::Align;
  constexpr auto at_x = [](Frame& f, Number n) { Place(f, f.across, n.Offset()); };
  constexpr auto at_y = [](Frame& f, Number n) { Place(f, f.down, n.Offset()); };
  // Only the words beginning with "pos" mark the frame as placed. Those for the size and for what
  // it is measured from change just their own field, so they may stand before or after the
  // position.
  static const WordTable<Frame> words{
      {"posx", at_x}, {"posnegx", at_x}, {"posy", at_y}, {"posnegy", at_y},
      {"posxl", [](auto& f, Number) { Place(f, f.across, 0, Align::Start); }},
      {"posxc", [](auto& f, Number) { Place(f, f.across, 0, Align::Center); }},
      {"posxr", [](auto& f, Number) { Place(f, f.across, 0, Align::End); }},
      {"posyt", [](auto& f, Number) { Place(f, f.down, 0, Align::Start); }},
      {"posyc", [](auto& f, Number) { Place(f, f.down, 0, Align::Center); }},
      {"posyb", [](auto& f, Number) { Place(f, f.down, 0, Align::End); }},
      {"absw", [](auto& f, Number n) { f.across.size = n.Length(); }},
      {"absh", [](auto& f, Number n) { f.down.size = std::abs(n.Offset()); }},
      {"phpg", [](auto& f, Number) { f.across.from = Page; }},
      {"phmrg", [](auto& f, Number) { f.across.from = Margin; }},
      {"phcol", [](auto& f, Number) { f.across.from = Paragraph; }},
      {"phpara", [](auto& f, Number) { f.across.from = Paragraph; }},
      {"pvpg", [](auto& f, Number) { f.down.from = Page; }},
      {"pvmrg", [](auto& f, Number) { f.down.from = Margin; }},
      {"pvpara", [](auto& f, Number) { f.down.from = Paragraph; }},
      {"nowrap", [](auto& f, Number) { f.wrap = Wrap::Below; }},
      {"overlay", [](auto& f, Number) { f.wrap = Wrap::None; }},
      {"wrapthrough", [](auto& f, Number) { f.wrap = Wrap::None; }},
  };
  return Apply(words, word, frame, number);
}

bool ApplySectionWord(std::string_view word, Number number, SectionState& section) {
  constexpr auto width = [](SectionFormat& s, Number n) { s.width = n.Length(); };
  constexpr auto height = [](SectionFormat& s, Number n) { s.height = n.Length(); };
  constexpr auto left = [](SectionFormat& s, Number n) { s.margins.left = n.Length(); };
  constexpr auto right = [](SectionFormat& s, Number n) { s.margins.right = n.Length(); };
  // The sign of a top or bottom margin is dropped, so that -1440 is a margin of 1440.
  constexpr auto top = [](SectionFormat& s, Number n) { s.margins.top = std::abs(n.Offset()); };
  constexpr auto bottom = [](SectionFormat& s, Number n) { s.margins.bottom = std::abs(n.Offset()); };
  constexpr auto landscape = [](SectionFormat& s, Number n) { s.landscape = n.IsOn(); };
  constexpr auto goes_on = [](SectionFormat& s, Number) { s.starts_page = false; };
  constexpr auto starts_page = [](SectionFormat& s, Number) { s.starts_page = true; };
  static const WordTable<SectionFormat> of_document{
      {"paperw", width}, {"paperh", height}, {"landscape", landscape},
      {"margl", left}, {"margr", right}, {"margt", top}, {"margb", bottom},
  };
  // "cols" has to come before the widths of the columns: it sets how many may follow and discards
  // those listed so far. "colsr" then gives its gap to the column listed last.
  static const WordTable<SectionFormat> of_section{
      {"pgwsxn", width}, {"pghsxn", height}, {"lndscpsxn", landscape},
      {"marglsxn", left}, {"margrsxn", right}, {"margtsxn", top}, {"margbsxn", bottom},
      {"headery", [](auto& s, Number n) { s.header_top = n.Length(); }},
      {"titlepg", [](auto& s, Number) { s.has_title_page = true; }},
      {"sbknone", goes_on}, {"sbkcol", goes_on},
      {"sbkpage", starts_page}, {"sbkodd", starts_page}, {"sbkeven", starts_page},
      {"cols", [](auto& s, Number n) { s.column_count = n.Within(1, kMostColumns); s.columns.clear(); }},
      {"colsx", [](auto& s, Number n) { s.column_gap = n.Length(); }},
      {"colw", [](auto& s, Number n) {
         // Widths beyond the number of columns are ignored, so the list can't become longer than
         // column_count.
         if (std::ssize(s.columns) < s.column_count) s.columns.push_back({n.Length()});
       }},
      {"colsr", [](auto& s, Number n) { if (!s.columns.empty()) s.columns.back().gap = n.Length(); }},
  };
  // Words of the document change both formats: the one kept for the document and the one in force.
  // A "paperw" sets both widths, while a later "pgwsxn" changes only that of the section and
  // leaves the document's as it was.
  if (Apply(of_document, word, section.of_document, number))
    return Apply(of_document, word, section.format, number);
  return Apply(of_section, word, section.format, number);
}

bool ApplyRowWord(std::string_view word, Number number, RowDefinition& row) {
  using enum Alignment;
  using Merge = CellFormat::Merge;
  // A row has one padding for all its cells and sides, so the last of these words decides.
  constexpr auto padding = [](RowDefinition& r, Number n) { r.format.padding = n.Length(); };
  // Words beginning with "tr" change the row at once. Those beginning with "cl" mostly describe
  // the cell that the next "cellx" ends, so they must stand before it. The two kinds of merging
  // write the same field, and the later one replaces the earlier.
  static const WordTable<RowDefinition> words{
      {"trleft", [](auto& r, Number n) { r.format.left = n.Offset(); }},
      {"trrh", [](auto& r, Number n) { r.format.least_height = std::abs(n.Offset()); }},
      {"trgaph", padding}, {"trpaddl", padding}, {"clpadr", padding},
      {"trqc", [](auto& r, Number) { r.format.alignment = Center; }},
      {"trqr", [](auto& r, Number) { r.format.alignment = Right; }},
      {"clwWidth", [](auto& r, Number n) { r.wanted_width = n.Length(); }},
      {"clftsWidth", [](auto& r, Number) { r.width_has_unit = true; }},
      {"clcbpat", [](auto& r, Number n) { r.next.background = n.color; }},
      {"clcfpat", [](auto& r, Number n) { r.pattern_color = n.ColorOrBlack(); }},
      {"clshdng", [](auto& r, Number n) { r.shading = n.Within(0, 10'000); }},
      {"clvertalt", [](auto& r, Number) { r.next.vertical_alignment = 1; }},
      {"clvertalc", [](auto& r, Number) { r.next.vertical_alignment = 2; }},
      {"clvertalb", [](auto& r, Number) { r.next.vertical_alignment = 3; }},
      {"clhorzall", [](auto& r, Number) { r.next.alignment = Left; }},
      {"clhorzalc", [](auto& r, Number) { r.next.alignment = Center; }},
      {"clhorzalr", [](auto& r, Number) { r.next.alignment = Right; }},
      {"clmrg", [](auto& r, Number) { r.next.merge = Merge::WithLeft; }},
      {"clvmrg", [](auto& r, Number) { r.next.merge = Merge::WithAbove; }},
      {"cellx", EndCellDefinition},
  };
  if (Apply(words, word, row, number)) return true;
  // A row is placed by the words of a frame with a "t" before them.
  return word.starts_with("tp") && ApplyFrameWord(word.substr(1), number, row.format.frame);
}

// Works in two steps: a word that names sides is remembered in the choice, and the words after it
// describe the line of those sides. For "brdrt", "brdrs" and "brdrw" with 15, the first picks the
// top of the paragraph, the second turns its line on and the third sets the width to 15. Colour
// and width are kept once for all sides of a paragraph or cell, so the last ones given hold for
// all of them.
bool ApplyBorderWord(std::string_view word, Number number, BorderChoice& choice,
                     Borders& of_paragraph, Borders& of_cell) {
  using enum BorderChoice::Of;
  using enum Borders::Side;
  // Borders with an empty choice aren't drawn, but they must be known: they replace the choice
  // before them, so the words about their lines don't change a paragraph or cell named earlier.
  static const std::unordered_map<std::string_view, BorderChoice> choices{
      {"brdrl", {Paragraph, Left}}, {"brdrr", {Paragraph, Right}},
      {"brdrt", {Paragraph, Top}}, {"brdrb", {Paragraph, Bottom}},
      {"box", {Paragraph, Left | Right | Top | Bottom}},
      {"clbrdrl", {Cell, Left}}, {"clbrdrr", {Cell, Right}},
      {"clbrdrt", {Cell, Top}}, {"clbrdrb", {Cell, Bottom}},
      {"trbrdrl", {}}, {"trbrdrr", {}}, {"trbrdrt", {}}, {"trbrdrb", {}}, {"trbrdrh", {}},
      {"trbrdrv", {}}, {"chbrdr", {}}, {"brdrbtw", {}}, {"brdrbar", {}}, {"cldglu", {}},
      {"cldgll", {}}, {"pgbrdrl", {}}, {"pgbrdrr", {}}, {"pgbrdrt", {}}, {"pgbrdrb", {}},
  };
  // clang-format on
  const auto named = choices.find(word);
  if (named != choices.end()) choice = named->second;
  // With no drawn side chosen, only the names of borders count as known; a word about a line is
  // answered with false and changes nothing.
  if (choice.of == Other) return named != choices.end();
  Borders& borders = choice.of == Cell ? of_cell : of_paragraph;
  if (named != choices.end()) {
    // The side of a paragraph has a line only once that is described.
    if (choice.of == Cell) borders.sides |= choice.sides;
  } else if (word == "brdrnone" || word == "brdrnil" || word == "brdrtbl") {
    // The choice is dropped along with the sides, so a width that still follows can't turn the
    // line on again. The cast is needed because ~ yields an int.
    borders.sides &= static_cast<std::uint8_t>(~choice.sides);
    choice = {};
  } else if (word == "brdrcf") {
    // Must be tested before the general "brdr" below, as a colour alone doesn't turn a line on.
    borders.color = number.ColorOrBlack();
  } else if (word.starts_with("brdr")) {
    // Any other word about a line, such as one for its style, shows that there is one.
    borders.sides |= choice.sides;
    if (word == "brdrw") borders.width = number.Within(0, 255);
  } else {
    return false;
  }
  return true;
}

}  // namespace rtf_import
