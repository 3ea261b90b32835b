// Finds the grid in which the texts of a page stand, and makes a table of them. A line sweeps
// across the page, and then one down it; a column or a row ends where the texts that it crosses
// have ended or others begin behind them. Stretches without text between columns become columns of
// their own.
//
// qvReportDoc::ConvertToTable puts the table in the place of what it took. Who only reads a page
// needs its rows (table_reading.h).
#pragma once

#include "report/tables/conversion/column_extents.h"
#include "report/tables/conversion/table_edges.h"

class qvTableConversion {
 public:
  // The material is finished, and outlives the conversion. The area is the page's.
  qvTableConversion(const qvTableMaterial& material, const qvRectF& area);
  virtual ~qvTableConversion() = default;

  // On no page yet; null when no text can go into a cell. Throws qvResultException for more cells
  // than the document allows.
  virtual qvRef<qvTable> Convert(qvReportDoc& document);

  // What the table has taken.
  const std::vector<const qvTextPiece*>& GetTakenPieces() const { return taken_pieces_; }
  const std::vector<const qvTableRule*>& GetTakenRules() const { return taken_rules_; }

 protected:
  // Columns or rows, and what lies in them.
  struct Sweep {
    static constexpr std::int32_t none = -1;
    struct Span {
      std::int32_t first = none;
      std::int32_t last = none;
    };
    std::optional<std::int32_t> start;  // of the first one
    std::vector<std::int32_t> sizes;    // the last one is the rest of the page
    std::vector<Span> spans;            // of each phrase

    // While the line moves on.
    std::int32_t position = 0;
    std::int32_t boundary = 0;  // where the present one began
    std::int32_t open = 0;      // texts that began in it
    std::int32_t closed = 0;
    std::int32_t late = 0;  // began after one had ended
    bool in_gap = false;

    std::int32_t Index() const { return static_cast<std::int32_t>(sizes.size()); }
    std::int32_t Size() const { return position - boundary + 1; }
    bool HasEnded() const { return open > 0 && closed > 0 && (closed >= open || late > 0); }
    void Add();
    void OpenSpan(std::size_t phrase, bool counts);
    void CloseSpan(std::size_t phrase, bool counts);
  };

  // Whether it has a say in where columns begin and end.
  virtual bool AcceptsText(const qvPhrase&) const { return true; }
  virtual void CheckColumnBoundary(Sweep& columns) const;
  virtual void CheckRowBoundary(Sweep& rows) const;

  // ---- Detection (table_detection.cpp) ----
  enum class Direction { Across, Down };
  Sweep Scan(Direction direction) const;
  std::vector<std::int16_t> VoteVerticalAlignments() const;

  // Of the sweep in that direction.
  qvTableEdges FindEdges(Direction direction, const Sweep& sweep,
                         std::span<const qvTextSpan> texts) const;
  static qvTextSpan SpanRows(const qvRect& text, std::size_t first, std::size_t last);
  // Where it stands in a cell, unless its column tells.
  static qvCellAlignment ChooseAlignment(qvCellAlignment of_column, const qvRect& text,
                                         const qvRect& cell, const qvString& words);
  // White letters are lost without what they stood on. Null for others.
  const qvTableMaterial::Ground* FindGroundOf(COLORREF color, const qvRect& text,
                                              const qvRect& cell) const;

  const qvTableMaterial& material_;
  qvRect area_;
  std::vector<qvPhrase> phrases_;
  std::vector<qvColumnExtent> extents_;  // of each phrase
  Sweep rows_;

 private:
  // ---- The table (table_conversion.cpp) ----
  struct Entry {
    qvCellRange range;
    std::vector<const qvPhrase*> phrases;
    qvRect box;
    qvCellAlignment alignment = qvCellAlignment::Left;
    std::int16_t vertical_alignment = 2;
  };
  std::vector<Entry> CollectEntries();
  qvTableEdges FindColumnEdges(const std::vector<Entry>& entries) const;
  void PartColumnsAtRules(std::vector<Entry>& entries);
  void PartColumnAt(std::int32_t x, std::vector<Entry>& entries);
  qvRef<qvTable> CreateTable(qvReportDoc& document) const;
  void FillCell(qvReportCell& cell, const Entry& entry);
  void ApplyRules(qvTableGrid& grid, Direction direction);
  void UncoverRules();

  // ---- Two numbers in one cell (number_cells.cpp) ----
  void PartNumbers(std::vector<Entry>& entries);
  void PartEntry(std::vector<Entry>& entries, std::size_t number, std::int32_t gap);
  std::int32_t GetColumnStart(std::size_t column) const;

  Sweep columns_;
  qvTableEdges column_edges_;
  qvTableEdges row_edges_;
  qvBarFonts bar_fonts_;
  std::vector<const qvTextPiece*> taken_pieces_;
  std::vector<const qvTableRule*> taken_rules_;
  std::vector<qvReportCell*> cells_with_ground_;
};

// For a table among other text. It first looks for the band of the page in which texts stand in
// line below each other, and only those in it decide about the columns.
class qvReportTableConversion final : public qvTableConversion {
 public:
  using qvTableConversion::qvTableConversion;
  qvRef<qvTable> Convert(qvReportDoc& document) override;

 private:
  bool AcceptsText(const qvPhrase& phrase) const override;
  void CheckRowBoundary(Sweep& rows) const override;
  bool FindBand();
  bool Probe(const std::vector<qvRect>& boxes);
  bool AreEnough(std::size_t count) const { return count >= least_ && count >= expected_ / 2; }

  bool has_band_ = false;
  std::int32_t band_top_ = 0;
  std::int32_t band_bottom_ = 0;
  std::size_t expected_ = 4;
  std::size_t least_ = 4;
};
