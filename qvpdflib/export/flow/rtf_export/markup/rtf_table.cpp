#include "export/flow/rtf_export/markup/rtf_table.h"

#include <algorithm>

#include "export/flow/rtf_export/markup/rtf_text_writer.h"
#include "export/flow/rtf_export/markup/rtf_words.h"

namespace {

class RtfTableWriter {
 public:
  RtfTableWriter(const qvRtfResources& resources, std::string place, std::int32_t left)
      : resources_(resources), place_(std::move(place)), left_(left) {}

  std::string Format(const qvDrawnTable& table) {
    std::string text = "{\r\n";
    for (const qvDrawnTable::Row& row : table.rows)
      text += FormatRow(row);
    return text + "}\r\n";
  }

 private:
  // What goes on below a merged cell.
  struct Merge {
    std::int32_t rows_left = 0;
    qvDC::Cell look = {};
  };

  std::string FormatRow(const qvDrawnTable::Row& row) {
    std::string definition = "\\trowd\\trgaph0" + qvRtfWord("trrh", row.height) + place_, cells;
    merges_.resize(std::max(merges_.size(), row.cells.size()));
    std::int64_t right = left_;
    for (std::size_t column = 0; column < row.cells.size();) {
      Merge& merge = merges_[column];
      const qvDrawnTable::Cell& cell = row.cells[column];
      const bool is_covered = merge.rows_left > 0;
      if (!is_covered) merge = {std::max(cell.look.row_span, 1), cell.look};
      --merge.rows_left;
      const std::size_t end = std::min(
          column + static_cast<std::size_t>(std::max(merge.look.column_span, 1)), row.cells.size());
      for (; column < end; ++column)
        right += std::max(row.cells[column].look.width, 1);
      definition += is_covered ? "\\clvmrg" : merge.rows_left > 0 ? "\\clvmgf" : "";
      definition += FormatLook(merge.look) + qvRtfWord("cellx", right);
      cells += FormatCell(cell.text);
    }
    return definition + "\r\n" + cells + "\\row\r\n";
  }

  std::string FormatLook(const qvDC::Cell& look) const {
    std::string words = look.vertical_alignment == 1   ? "\\clvertalt"
                        : look.vertical_alignment == 2 ? "\\clvertalc"
                                                       : "\\clvertalb";
    constexpr std::int32_t thinnest = 5, thickest = 75;
    const std::string line =
        "\\brdrs" +
        qvRtfWord("brdrw", std::clamp<std::int64_t>(20LL * look.border_width, thinnest, thickest)) +
        qvRtfWord("brdrcf", resources_.GetColorIndex(look.border_color));
    const auto side = [&](std::int32_t borders, std::int32_t bit, const char* word) {
      if ((borders & bit) != 0 && look.border_color != qvNoColor) words += word + line;
    };
    side(look.horizontal_borders, qvDC::Cell::Top, "\\clbrdrt");
    side(look.vertical_borders, qvDC::Cell::Left, "\\clbrdrl");
    side(look.horizontal_borders, qvDC::Cell::Bottom, "\\clbrdrb");
    side(look.vertical_borders, qvDC::Cell::Right, "\\clbrdrr");
    if (look.background != qvNoColor)
      words += qvRtfWord("clcbpat", resources_.GetColorIndex(look.background));
    return words;
  }

  // The height of an empty cell's paragraph must not make its row grow.
  std::string FormatCell(const qvTextBlock& block) const {
    qvRtfTextWriter text(resources_, qvRtfTextWriter::Fit::Letters);
    text.AddBlock(block);
    return "\\pard\\plain\\intbl" + qvRtfDirection(block) + qvRtfAlignment(block.alignment) +
           (text.GetText().empty() ? "\\fs2" : text.GetText()) + "\\cell\r\n";
  }

  const qvRtfResources& resources_;
  std::string place_;
  std::int32_t left_;
  std::vector<Merge> merges_;  // by column
};

}  // namespace

std::string qvFormatPlacedRtfTable(const qvDrawnTable& table, const qvRtfResources& resources) {
  const std::string place = "\\tphpg\\tpvpg" + qvRtfWord("tposx", std::max(table.box.left, 1)) +
                            qvRtfWord("tposy", std::max(table.box.top, 1));
  return RtfTableWriter(resources, place + qvRtfWord("trleft", table.box.left), table.box.left)
      .Format(table);
}

std::string qvFormatFlowingRtfTable(const qvDrawnTable& table, const qvRtfResources& resources,
                                    std::int32_t indent) {
  return RtfTableWriter(resources, qvRtfWord("trleft", indent), indent).Format(table);
}
