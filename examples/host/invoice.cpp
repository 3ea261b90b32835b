// Writes an invoice for the items of a list, on as many pages as they take.
#include <folvane.h>

#include <algorithm>
#include <fstream>
#include <span>
#include <string>
#include <utility>
#include <vector>

using namespace Varkel::Folvane;
using enum IqvObjectType;

// Count and price stay texts: they go into the cells as read, and only the formula for the amount
// calculates with them.
struct Item {
  std::string name, count, price;
};

// Lengths are twips, 567 to the centimetre.
constexpr int left = 1134, right = 10772, bottom = 15300, row_height = 420, total_height = 2200;
constexpr int black = 0, white = IqvColor(255, 255, 255), gray = IqvColor(110, 120, 115);
constexpr int green = IqvColor(31, 92, 74), pale_green = IqvColor(215, 228, 221);

using Attributes = std::vector<std::pair<const char*, IqvValue>>;

void Set(const IqvObject& object, const Attributes& attributes) {
  for (const auto& [name, value] : attributes)
    object.Attribute(name).SetValue(value);
}

void Add(const IqvPage& page, IqvObjectType type, const IqvRectangle& place,
         const Attributes& attributes) {
  const IqvObject object = page.CreateObject(type);
  object.SetCoordinates(place);
  Set(object, attributes);
}

void AddText(const IqvPage& page, const IqvRectangle& place, const char* font, int color,
             const char* text, IqvHorzAlign align = IqvHorzAlign::qvHorzAlignLeft) {
  Add(page, qvObjectTypeText, place,
      {{"TextFont", font}, {"TextColor", color}, {"HorzAlign", align}, {"Text", text}});
}

// ---- Tables ----

std::string CellName(const IqvObject& table, int row, int column) {
  // Rows and columns count from 1. For a table named items, row 2 and column 3 give
  // items.Cells[2,3].
  return table.Name() + ".Cells[" + std::to_string(row) + "," + std::to_string(column) + "]";
}

// In a formula, the number that a cell shows.
std::string Number(const IqvObject& table, int row, int column, const char* member = "Result") {
  // The quotes enclose the whole cell name and the member follows them: "items.Cells[2,4]".Result.
  // Pass "Text" for a cell that was filled with a plain text rather than a formula.
  return '"' + CellName(table, row, column) + "\"." + member;
}

// The table ends at the right margin, and its left edge follows from the sum of the widths. The
// item columns add up to 9638, which is right - left, so they span the page; the total's 4600 make
// it begin at 6172.
IqvObject AddTable(const IqvPage& page, const char* name, int top, int rows,
                   const std::vector<int>& widths) {
  const IqvObject table = page.CreateObject(qvObjectTypeTable, name);
  // Rows and columns come first, because the cells looked up by name below exist only once the
  // table has them.
  Set(table, {{"Rows", rows}, {"Columns", widths.size()}});
  int width = 0;
  for (int column = 1; column <= int(widths.size()); ++column) {
    Set(page.GetDocument()->ObjectByName(CellName(table, 1, column)),
        {{"Width", widths[column - 1]}});
    width += widths[column - 1];
  }
  // All rows get the same height.
  table.SetCoordinates({right - width, top, right, top + rows * row_height});
  return table;
}

// A text that begins with "=" is a formula.
void FillRow(const IqvObject& table, int row, const std::vector<std::string>& texts,
             const Attributes& look) {
  for (int column = 1; const std::string& text : texts) {
    const IqvObject cell = table.GetDocument()->ObjectByName(CellName(table, row, column));
    // Only a formula goes to Value; other texts are shown as they are. Alignment 1 is left, for
    // the first column, and 3 is right, for the figures in the others.
    Set(cell, {{text.starts_with('=') ? "Value" : "Text", text},
               {"DataType", 2},
               {"Format", "#,##0.00"},
               {"Font", "Helvetica,10"},
               {"TextGap", 3},
               {"HorzAlign", column == 1 ? 1 : 3}});
    // The look comes last so that it can override what was just set, such as the font in the
    // heading row.
    Set(cell, look);
    ++column;
  }
}

// ---- The invoice ----

std::vector<Item> ReadItems(const char* file) {
  std::vector<Item> items;
  std::ifstream list(file);
  // A line reads name;count;price. The item is added only when all three reads succeed, so a
  // record cut short at the end is dropped. A file that can't be opened gives an empty list.
  for (Item item; std::getline(list, item.name, ';') && std::getline(list, item.count, ';') &&
                  std::getline(list, item.price);)
    items.push_back(item);
  return items;
}

// For the first page only. The lowest texts end at 4200, above the 5000 where main starts the
// table; move both together.
void AddHead(const IqvPage& page) {
  Add(page, qvObjectTypePicture, {left, 850, left + 1050, 1900}, {{"FileName", "logo.png"}});
  AddText(page, {left + 1250, 980, 7000, 1450}, "Helvetica,18,700", green, "Example Gardens");
  AddText(page, {left + 1250, 1450, 7000, 1800}, "Helvetica,9", gray,
          "Plants and tools since 1974");
  AddText(page, {7000, 950, right, 1800}, "Helvetica,26", green, "INVOICE",
          IqvHorzAlign::qvHorzAlignRight);
  AddText(page, {left, 3000, 6000, 4200}, "Helvetica,11", black,
          "Grace Example\n12 Long Lane\nHilltown HT1 2AB");
  AddText(page, {7900, 3000, right, 4200}, "Helvetica,10", black,
          "No.\t2026-0815\nDate\t27 December 2026\nDue\t26 January 2027\nClient\t4711");
}

// The foot begins at 15750, below bottom, which is as far down as CountItems lets a table reach.
void AddFoot(const IqvPage& page) {
  Add(page, qvObjectTypeLine, {left, 15750, right, 15750}, {{"StrokeColor", green}});
  AddText(
      page, {left, 15850, right, 16100}, "Helvetica,8", gray,
      "Example Gardens  ·  3 Orchard Road, Hilltown  ·  gardens@example.org  ·  VAT 123 4567 89");
}

// The total must stand below the last item, and never alone on a page.
int CountItems(int items_left, int top) {
  // The 1 taken off is the heading row. On the first page, with top at 5000, most is 10300 / 420 -
  // 1 = 23 and with_total is 8100 / 420 - 1 = 18. On later pages, with top at 1134, they are 32
  // and 27.
  const int most = (bottom - top) / row_height - 1;
  const int with_total = (bottom - top - total_height) / row_height - 1;
  // When the total doesn't fit, at least one item is held back to go with it. On the first page 20
  // items give min(19, 23) = 19 and leave one, while 30 give 23 and leave 7. The result is above 0
  // as long as items are left, so the loop in main moves on.
  return items_left <= with_total ? items_left : std::min(items_left - 1, most);
}

// The amounts join the formula for the sum. Answers where the table ends.
int AddItems(const IqvPage& page, int top, std::span<const Item> items, std::string& sum) {
  const int rows = int(items.size()) + 1;
  const IqvObject table = AddTable(page, "items", top, rows, {5038, 1200, 1600, 1800});
  FillRow(table, 1, {"Description", "Quantity", "Price", "Amount"},
          {{"Font", "Helvetica,10,700"}, {"TextColor", white}, {"BackColor", green}});
  // Row 1 holds the headings, so items start at row 2.
  for (int row = 2; const Item& item : items) {
    const std::string amount =
        "=" + Number(table, row, 2, "Text") + " * " + Number(table, row, 3, "Text");
    FillRow(table, row, {item.name, item.count, item.price, amount},
            {{"HorzBorders", 2}, {"BorderColor", pale_green}});
    // The sum gathers references to the amount cells, not numbers, and so can span the tables of
    // several pages. The row moves on only here, after the item's last use of it. Two items on one
    // page give 0 + "items.Cells[2,4]".Result + "items.Cells[3,4]".Result.
    sum += " + " + Number(table, row++, 4);
  }
  return top + rows * row_height;
}

// The gap of 200 that main leaves and three rows of 420 take 1460 of the total_height that
// CountItems keeps free. Whoever adds a row here must check that constant.
void AddTotal(const IqvPage& page, int top, const std::string& sum) {
  const IqvObject total = AddTable(page, "total", top, 3, {2800, 1800});
  FillRow(total, 1, {"Net", "=" + sum}, {});
  FillRow(total, 2, {"VAT 20 %", "=" + Number(total, 1, 2) + " * 0.2"}, {});
  FillRow(total, 3, {"Total in euros", "=" + Number(total, 1, 2) + " + " + Number(total, 2, 2)},
          {{"Font", "Helvetica,12,700"}, {"TextColor", green}, {"BackColor", pale_green}});
  // Read only after the three rows are filled, because the bar code holds the calculated total as
  // plain text.
  const IqvObject sum_cell = page.GetDocument()->ObjectByName(CellName(total, 3, 2));
  Add(page, qvObjectTypeBarcode, {left, top + 130, left + 2000, top + 130},
      {{"BarcodeType", 1},
       {"VerticalScale", 3},
       {"Text", "2026-0815 EUR " + sum_cell.Attribute("Result").Value().ToString()}});
  AddText(page, {left + 2250, top + 100, 6000, top + 1200}, "Helvetica,9", gray,
          "Scan to pay, or transfer to\nExample Bank, Hilltown\nGB00 EXAM 1234 5678");
}

int main() {
  const std::vector<Item> items = ReadItems("items.csv");
  IqvDocument document;
  document.InitBlank();
  document.SetPageWidth(11906);  // A4
  document.SetPageLength(16838);
  AddHead(document.GetPage(1));

  // Starting from 0 lets each item add its term with a leading plus, and keeps the formula
  // complete when the list is empty.
  std::string sum = "0";
  // A view into items, which must stay unchanged while the pages are filled.
  std::span<const Item> rest = items;
  // The first table starts below the address; those on later pages start 2 cm from the top.
  for (int top = 5000;; top = 1134) {
    const IqvPage page = document.GetPage(document.PageCount());
    AddFoot(page);
    const int count = CountItems(int(rest.size()), top);
    const int end = AddItems(page, top, rest.first(count), sum);
    rest = rest.subspan(count);
    // Tested after the table is made, so an empty list still gets a heading row and a total.
    if (rest.empty()) {
      AddTotal(page, end + 200, sum);
      break;
    }
    // The next pass fills the last page, so the new one has to go to the end.
    document.AddPage(document.PageCount());
  }
  // Set after the loop, when all pages are there.
  document.SetPageNumbering(IqvPageNumbersPosition::qvPageNumbersPositionBottomRight, "Helvetica,8",
                            left, 770, gray, 1, "Page #page of #pages");
  return document.Save("invoice.pdf") ? 0 : 1;
}
