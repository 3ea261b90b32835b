// Reads a page as rows of texts, for who makes something else of them than a table on that page. No
// word is left out: those for which one turns the paper are heads of columns, or labels in rows of
// their own.
#pragma once

#include "report/tables/conversion/found_table.h"
#include "report/tables/conversion/table_conversion.h"
#include "report/tables/conversion/turned_texts.h"

class qvTableReading final : public qvTableConversion {
 public:
  using qvTableConversion::qvTableConversion;

  // In the order of their lines.
  std::span<const qvPhrase> GetPhrases() const { return phrases_; }
  // Their texts outlive the reading.
  void TakeLabels(std::vector<qvTurnedLabel> labels) { labels_ = std::move(labels); }
  // Without cells when the page says nothing.
  qvFoundTable Read();

 private:
  // What goes into one cell.
  struct Text {
    std::size_t first_row = 0;
    std::size_t last_row = 0;
    std::vector<const qvPhrase*> phrases;
    qvRect box;
    qvColumnExtent extent;
    std::int16_t vertical_alignment = 2;
  };
  void FindExtents();
  std::vector<Text> CollectTexts();
  bool ShareCell(const Text& text, std::size_t phrase) const;
  qvFoundTable::Cell MakeCell(const Text& text) const;

  // ---- Labels (table_labels.cpp) ----
  static Text MakeText(const qvTurnedLabel& label, std::size_t row);
  void PlaceHeads();
  void AlignHeads();
  void InsertLabelRows(std::vector<Text>& texts, qvTableEdges& rows);

  std::vector<qvTurnedLabel> labels_;
  std::vector<const qvTurnedLabel*> heads_;  // their places follow the other phrases
  std::vector<const qvTurnedLabel*> loose_labels_;
};
