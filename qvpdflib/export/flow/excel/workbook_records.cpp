// A workbook as the records of its file (BIFF8): first what all sheets share, then each sheet.
#include <algorithm>
#include <span>

#include "export/flow/excel/workbook.h"
#include "imaging/coding/little_endian.h"

namespace {

enum class Biff : std::uint16_t {
  EndOfFile = 0x000A,
  CalcCount = 0x000C,
  CalcMode = 0x000D,
  Precision = 0x000E,
  RefMode = 0x000F,
  Delta = 0x0010,
  Iteration = 0x0011,
  Protect = 0x0012,
  Password = 0x0013,
  WindowProtect = 0x0019,
  Selection = 0x001D,
  DateMode = 0x0022,
  PrintHeaders = 0x002A,
  PrintGridLines = 0x002B,
  Font = 0x0031,
  Continue = 0x003C,
  Window1 = 0x003D,
  Backup = 0x0040,
  CodePage = 0x0042,
  DefColWidth = 0x0055,
  WriteAccess = 0x005C,
  SaveRecalc = 0x005F,
  ColInfo = 0x007D,
  Guts = 0x0080,
  WsBool = 0x0081,
  GridSet = 0x0082,
  HCenter = 0x0083,
  VCenter = 0x0084,
  BoundSheet = 0x0085,
  Country = 0x008C,
  HideObj = 0x008D,
  Palette = 0x0092,
  FnGroupCount = 0x009C,
  MulBlank = 0x00BE,
  Mms = 0x00C1,
  BookBool = 0x00DA,
  Xf = 0x00E0,
  InterfaceHdr = 0x00E1,
  InterfaceEnd = 0x00E2,
  MergeCells = 0x00E5,
  Sst = 0x00FC,
  LabelSst = 0x00FD,
  ExtSst = 0x00FF,
  TabId = 0x013D,
  UsesElfs = 0x0160,
  Dsf = 0x0161,
  Prot4Rev = 0x01AF,
  RefreshAll = 0x01B7,
  Prot4RevPass = 0x01BC,
  Excel9File = 0x01C0,
  Dimensions = 0x0200,
  Blank = 0x0201,
  Number = 0x0203,
  Row = 0x0208,
  DefaultRowHeight = 0x0225,
  Window2 = 0x023E,
  Rk = 0x027E,
  Style = 0x0293,
  Format = 0x041E,
  BeginOfFile = 0x0809,
};

// A record that is one word.
struct BiffSetting {
  Biff id;
  std::uint16_t value;
};

constexpr std::size_t longest_body = 8224;
constexpr std::size_t header_size = 4;
constexpr std::uint16_t wide_code_page = 1200;

constexpr COLORREF usual_palette[qvWorkbook::palette_size] = {
    0x000000, 0x000033, 0x000066, 0x000088, 0x000099, 0x0000CC, 0x0000FF, 0x003399,
    0x0033CC, 0x0033FF, 0x006666, 0x006699, 0x0066FF, 0x0009FF, 0x000C66, 0x00CC99,
    0x00CCCC, 0x3366FF, 0x339999, 0x3399FF, 0x33FF99, 0x660099, 0x6600FF, 0x669999,
    0x66CC99, 0x66CCCC, 0x99CCCC, 0xCC3399, 0xCC33FF, 0xCC66CC, 0xCC99FF, 0xCCCC66,
    0xCCCCFF, 0xCCFFCC, 0xFF0066, 0xFF00FF, 0xFF3399, 0xFF33FF, 0xFF6666, 0xFF66FF,
    0xFF9933, 0xFF9999, 0xFF99FF, 0xFFCC66, 0xFFCCCC, 0xFFCCFF, 0xFFFF66, 0xFFFF99,
    0xFFFFCC, 0xFFFFDD, 0xFFFFDE, 0xFFFFEE, 0xFFFFEF, 0xFFFFFD, 0xFFFFFE, 0xFFFFFF};

}  // namespace

class qvWorkbook::Writer {
 public:
  explicit Writer(const qvWorkbook& book) : book_(book) {}

  std::string Write() && {
    WriteBeginning();
    WriteFonts();
    WriteFormats();
    WritePalette();
    const std::vector<std::size_t> places = WriteSheetNames();
    Begin(Biff::Country).Word(1).Word(1);
    WriteTexts();
    Begin(Biff::EndOfFile);
    for (std::size_t index = 0; index < book_.sheets.size(); ++index) {
      out_.Patch(places[index], out_.bytes.size(), 4);
      WriteSheet(book_.sheets[index], index == 0);
    }
    return std::move(out_.bytes);
  }

 private:
  // ---- Records ----

  // Ends the one before.
  qvLittleEndian& Begin(Biff id) {
    if (!out_.bytes.empty()) out_.Patch(record_ + 2, GetOffset() - header_size, 2);
    record_ = out_.bytes.size();
    return out_.Word(static_cast<std::uint16_t>(id)).Word(0);
  }
  std::size_t GetOffset() const { return out_.bytes.size() - record_; }
  std::size_t GetRoom() const { return longest_body + header_size - GetOffset(); }
  qvLittleEndian& NeedRoom(std::size_t size) {
    return GetRoom() < size ? Begin(Biff::Continue) : out_;
  }
  void WriteSettings(std::initializer_list<BiffSetting> settings) {
    for (const auto& [id, value] : settings)
      Begin(id).Word(value);
  }
  void WriteBeginOfFile(std::uint16_t kind) {
    Begin(Biff::BeginOfFile).Word(0x0600).Word(kind).Zeros(8).Long(0x0106);
  }
  void WriteName(std::u16string_view name) {
    constexpr std::size_t longest = 31;
    name = name.substr(0, longest);
    out_.Byte(name.size()).Byte(1).Characters(name, true);
  }

  // ---- What all sheets share ----

  void WriteBeginning() {
    using enum Biff;
    WriteBeginOfFile(0x0005);
    WriteSettings({{InterfaceHdr, wide_code_page}, {Mms, 0}});
    Begin(InterfaceEnd);
    constexpr std::u16string_view writer = u"Folvane";
    Begin(WriteAccess).Word(writer.size()).Byte(0).Characters(writer, false);
    out_.bytes.append(109 - writer.size(), ' ');
    WriteSettings({{CodePage, wide_code_page}, {Dsf, 0}});
    Begin(Excel9File);
    Begin(TabId);
    for (std::size_t number = 1; number <= book_.sheets.size(); ++number)
      NeedRoom(2).Word(number);
    WriteSettings({{FnGroupCount, 14}, {WindowProtect, 0}, {Protect, 0}, {Password, 0}});
    WriteSettings({{Prot4Rev, 0}, {Prot4RevPass, 0}});
    constexpr int selected_sheets = 1, width_of_tabs = 600;
    Begin(Window1).Word(120).Word(120).Word(15180).Word(8835).Word(0x0038).Zeros(4);
    out_.Word(selected_sheets).Word(width_of_tabs);
    WriteSettings({{Backup, 0}, {HideObj, 0}, {DateMode, 0}, {Precision, 1}});
    WriteSettings({{RefreshAll, 0}, {BookBool, 0}});
  }

  void WriteFont(const Font& font) {
    Begin(Biff::Font).Word(font.height).Word((font.italic ? 2 : 0) | (font.strike_out ? 8 : 0));
    out_.Word(font.color).Word(font.bold ? 700 : 400).Word(0).Byte(font.underline);
    out_.Byte(font.family).Byte(font.character_set).Byte(0);
    WriteName(font.name);
  }

  void WriteFonts() {
    for (int again = 0; again < 3; ++again)
      WriteFont(*book_.fonts_.All().front());
    for (const Font* const font : book_.fonts_.All())
      WriteFont(*font);
  }

  void WriteCellFormat(const CellFormat& format) {
    const std::uint32_t colors = format.line_color | format.line_color << 7;
    const std::uint32_t pattern = format.background != no_color ? 1 : 0;
    Begin(Biff::Xf).Word(format.font).Word(format.number_format).Word(0);
    constexpr int from_right = 2 << 6;
    out_.Byte(format.alignment).Byte(0).Byte(format.is_from_right ? from_right : 0).Byte(0x0E);
    out_.Long(format.lines | colors << 16).Long(colors | pattern << 26);
    out_.Word(format.background | 0x80);
  }

  void WriteFormats() {
    std::size_t index = first_number_format;
    for (const std::u16string* const format : book_.number_formats_.All())
      Begin(Biff::Format).Word(index++).Word(format->size()).Byte(1).Characters(*format, true);
    for (int style = 0; style < first_cell_format; ++style)
      Begin(Biff::Xf).Zeros(4).Word(0xFFF5).Byte(0x20).Zeros(11).Word(0x20C0);
    for (const CellFormat* const format : book_.cell_formats_.All())
      WriteCellFormat(*format);
    constexpr std::pair<int, int> styles[] = {{0x10, 3}, {0x11, 6}, {0x12, 4},
                                              {0x13, 7}, {0x00, 0}, {0x14, 5}};
    for (const auto& [format, built_in] : styles)
      Begin(Biff::Style).Word(0x8000 | format).Byte(built_in).Byte(0xFF);
  }

  void WritePalette() {
    const auto& used = book_.colors_.All();
    Begin(Biff::Palette).Word(palette_size);
    for (std::size_t index = 0; index < palette_size; ++index)
      out_.Long(index < used.size() ? *used[index] : usual_palette[index]);
    Begin(Biff::UsesElfs).Word(0);
  }

  // Answers where each sheet has to say where it begins.
  std::vector<std::size_t> WriteSheetNames() {
    std::vector<std::size_t> places;
    while (places.size() < book_.sheets.size()) {
      places.push_back(Begin(Biff::BoundSheet).bytes.size());
      out_.Long(0).Word(0);
      const std::string name = "Sheet" + std::to_string(places.size());
      WriteName(std::u16string(name.begin(), name.end()));
    }
    return places;
  }

  // Answers the position of its first byte, and how far that is from the start of its record.
  std::pair<std::size_t, std::size_t> WriteText(const Text& text) {
    std::u16string_view left = text.characters;
    // Readers take bytes for Latin-1, whatever the code page says.
    const bool is_wide = std::ranges::any_of(left, [](char16_t unit) { return unit > 127; });
    const std::size_t unit_size = is_wide ? 2 : 1;
    const auto begins_pair = [&](std::size_t at) { return (left[at] & 0xFC00) == 0xD800; };
    constexpr int has_runs = 8, text_header_size = 5;
    NeedRoom(text_header_size + (begins_pair(0) ? 4 : unit_size));
    const std::pair place{out_.bytes.size(), GetOffset()};
    out_.Word(left.size()).Byte(has_runs | is_wide).Word(text.runs.size());
    while (true) {
      std::size_t count = std::min(left.size(), GetRoom() / unit_size);
      if (count < left.size() && begins_pair(count - 1)) --count;
      out_.Characters(left.substr(0, count), is_wide);
      left.remove_prefix(count);
      if (left.empty()) break;
      Begin(Biff::Continue).Byte(is_wide);
    }
    NeedRoom(std::min(4 * text.runs.size(), longest_body));
    for (const auto& [start, font] : text.runs)
      NeedRoom(4).Word(start).Word(font);
    return place;
  }

  void WriteTexts() {
    const auto& texts = book_.texts_.All();
    constexpr std::size_t most_buckets = 1027, least_in_bucket = 8;
    const std::size_t in_bucket =
        std::max((texts.size() + most_buckets - 1) / most_buckets, least_in_bucket);
    qvLittleEndian buckets;
    Begin(Biff::Sst).Long(book_.text_cell_count_).Long(texts.size());
    for (std::size_t number = 0; number < texts.size(); ++number) {
      const auto [position, offset] = WriteText(*texts[number]);
      if (number % in_bucket == 0) buckets.Long(position).Word(offset).Word(0);
    }
    Begin(Biff::ExtSst).Word(in_bucket).bytes += buckets.bytes;
  }

  // ---- A sheet ----

  void WriteSheet(const Sheet& sheet, bool is_selected) {
    using enum Biff;
    WriteBeginOfFile(0x0010);
    WriteSettings({{CalcMode, 1}, {CalcCount, 100}, {RefMode, 1}, {Iteration, 0}});
    Begin(Delta).Double(0.001);
    WriteSettings({{SaveRecalc, 1}, {PrintHeaders, 0}, {PrintGridLines, 0}, {GridSet, 1}});
    Begin(Guts).Zeros(8);
    WriteSettings({{WsBool, 0x04C1}, {HCenter, 0}, {VCenter, 0}, {DefColWidth, 8}});
    WriteColumns(sheet);
    WriteRows(sheet);
    WriteCells(sheet.cells);
    Begin(Window2).Word(is_selected ? 0x06B6 : 0x00B6).Zeros(16);
    Begin(Selection).Byte(3).Zeros(6).Word(1).Zeros(6);
    WriteMergedAreas(sheet.merged_areas);
    Begin(EndOfFile);
  }

  void WriteColumns(const Sheet& sheet) {
    constexpr std::int32_t widest = 255 * parts_of_character;
    const auto& widths = sheet.column_widths;
    for (auto next = widths.begin(); next != widths.end();) {
      const auto [first, width] = *next;
      int last = first;
      while (++next != widths.end() && next->first == last + 1 && next->second == width)
        ++last;
      Begin(Biff::ColInfo).Word(first).Word(last).Word(std::min(width, widest)).Zeros(6);
    }
  }

  void WriteRows(const Sheet& sheet) {
    int rows = 0, columns = 0;
    for (const Cell& cell : sheet.cells) {
      rows = std::max(rows, cell.row + 1);
      columns = std::max(columns, cell.column + 1);
    }
    for (const MergedArea& area : sheet.merged_areas) {
      rows = std::max(rows, area.last_row + 1);
      columns = std::max(columns, area.last_column + 1);
    }
    Begin(Biff::Dimensions).Long(0).Long(rows).Word(0).Word(columns).Zeros(4);
    Begin(Biff::DefaultRowHeight).Word(0).Word(usual_row_height);
    constexpr std::int32_t air = 60, highest = 8190;
    for (const auto& [row, height] : sheet.row_heights) {
      Begin(Biff::Row).Word(row).Zeros(4).Word(std::min(height + air, highest)).Zeros(4);
      out_.Word(0x0140).Word(0);
    }
  }

  void WriteCells(std::span<const Cell> cells) {
    while (!cells.empty()) {
      std::size_t blanks = 0;
      const auto is_next_blank = [&] {
        const Cell &first = cells.front(), &next = cells[blanks];
        return next.kind == Cell::Kind::Empty && next.row == first.row &&
               next.column == first.column + blanks;
      };
      while (blanks < cells.size() && is_next_blank())
        ++blanks;
      blanks > 1 ? WriteBlanks(cells.first(blanks)) : WriteCell(cells.front());
      cells = cells.subspan(std::max<std::size_t>(blanks, 1));
    }
  }

  // Side by side.
  void WriteBlanks(std::span<const Cell> cells) {
    Begin(Biff::MulBlank).Word(cells.front().row).Word(cells.front().column);
    for (const Cell& cell : cells)
      out_.Word(cell.format);
    out_.Word(cells.back().column);
  }

  void WriteCell(const Cell& cell) {
    constexpr Biff records[] = {Biff::Blank, Biff::LabelSst, Biff::Rk, Biff::Number};
    Begin(records[static_cast<int>(cell.kind)]).Word(cell.row).Word(cell.column).Word(cell.format);
    if (cell.kind == Cell::Kind::Text) out_.Long(static_cast<std::uint32_t>(cell.value));
    if (cell.kind == Cell::Kind::SmallInteger)
      out_.Long(static_cast<std::uint32_t>(cell.value) * 4 + 2);
    if (cell.kind == Cell::Kind::Number) out_.Double(cell.value);
  }

  void WriteMergedAreas(std::span<const MergedArea> areas) {
    constexpr std::size_t most = 1027;
    while (!areas.empty()) {
      const std::size_t count = std::min(areas.size(), most);
      Begin(Biff::MergeCells).Word(count);
      for (const MergedArea& area : areas.first(count))
        out_.Word(area.first_row)
            .Word(area.last_row)
            .Word(area.first_column)
            .Word(area.last_column);
      areas = areas.subspan(count);
    }
  }

  const qvWorkbook& book_;
  qvLittleEndian out_;
  std::size_t record_ = 0;  // where the one begins that is being written
};

std::string qvWorkbook::MakeRecords() const {
  return Writer(*this).Write();
}
