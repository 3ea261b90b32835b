// A cell of a table: a designed rich text, a value that may be a formula, a title in a corner and
// borders. Its row owns it, and the grid of the table decides where it lies; the rectangle is its
// place on the page, that of the whole range where cells are merged.
//
// Ten thousand cells are an ordinary page, so what few of them have stands in a block of its own.
#pragma once

#include "core/values/on_demand.h"
#include "dc/drawing/cell.h"
#include "evaluator/formula_names.h"
#include "fonts/rich_text/rich_text.h"
#include "report/objects/pdf_object.h"
#include "report/text/layout/format_text.h"

class qvReportRow;
class qvTableGrid;
class qvText;

// As hosts and files give it, so it may point anywhere: qvTableGrid::GetMergedRange checks it.
struct qvCellMerge {
  // The sides of the range at which the cell lies, and whether it is the one that is drawn.
  enum Option : std::int32_t { Left = 1, Right = 2, Top = 4, Bottom = 8, Main = 16, Inside = 32 };

  std::int32_t main_column = 0;
  std::int32_t main_row = 0;
  std::int32_t columns = 1;
  std::int32_t rows = 1;
  std::int32_t option = 0;  // 0 = not merged
};

class qvReportCell : public qvPDFObject {
 public:
  struct Borders {
    std::int32_t horizontal = 0;  // qvDC::Cell::Sides
    std::int32_t vertical = 0;
    std::int32_t width = 0;  // points; 0 = the thinnest line
    COLORREF color = 0;
  };

  explicit qvReportCell(qvReportRow& row);

  // Both are null once they are gone.
  qvReportRow* GetRow() const;
  qvTableGrid* GetGrid() const;
  // Twips; of its own column also when it is merged.
  std::int32_t GetWidth() const { return width_; }
  const qvCellMerge& GetMerge() const { return merge_; }

  // ---- For those who fill a table: nothing is recorded, and nobody is told ----
  // The text is the value too, but never a formula. The font is one of the document that the
  // style's key describes; other words have these faces.
  void SetContent(const FString& text, const qvTextStyle& style, qvRef<qvPDFFont> font = nullptr,
                  qvTextFaces faces = nullptr);
  // What the document calls the colours of the text, and how thick an outline makes it bold.
  void SetInk(qvTextColors colors, float outline);
  void SetSingleLine(bool single_line) { single_line_ = single_line; }
  // After that, for what a page has shown: its first line goes from that point of the page to the
  // right, and its characters stand at these places, as far as they are known. From then on the row
  // grows with the text.
  void KeepOnPage(qvPointF start_of_baseline, float right, std::span<const float> places);
  // The same for a text of several lines, which go on breaking where they do.
  void KeepOnPage(const qvText& paragraph);
  // After that: the page shows no more of it than what lies there. It stays so until it gets other
  // words.
  void CutOff(const qvRectF& shown);
  // From the top of the cell; null without letters, and where its alignment decides.
  std::optional<float> GetBaseline() const;
  // Of its font, in twips; 0 for the document's.
  float GetEm() const;
  // All that is seen of the other one but its words; or only how words would look.
  void TakeLook(const qvReportCell& other);
  void TakeWriting(const qvReportCell& other);
  // In place of the words that are designed. They may break, and then need a higher row.
  void TakeText(const FString& text);
  void GrowWithText();
  // With all of its table: its words stay on their lines.
  void Narrow(float scale);
  bool GrowsWithText() const { return grows_; }
  bool IsCutOff() const { return rare_->shown_part != Sides(); }
  // As far as they are seen.
  qvRectF GetSeenWords() const;
  bool IsSingleLine() const { return single_line_; }
  const Borders& GetBorders() const { return borders_; }
  void SetBorders(const Borders& borders) { borders_ = borders; }

  // ---- For the editor: the value while the document runs, else the text ----
  std::u16string_view GetEditAttribute() const;
  bool GetEditableText(qvEditableText& text) override;
  // The cell records its undo itself.
  bool SetEditableText(const FString& text) override;
  // S_FALSE when it is in that state already, and when it is only to be read.
  HRESULT Activate(bool activate) override;

  bool HasFormula() const { return value_.GetAt(0) == u'='; }
  // Where its formula reads objects by these names. False when nothing changes.
  bool ChangeNames(const qvNameChange& change);

  // What one reads in it: the result of a formula, and nothing where another cell covers it.
  FString GetShownText();

  // What devices hear before it is drawn.
  qvDC::Cell Describe() const;

  // ---- qvPDFObject ----
  // A covered cell stands for the one that covers it.
  bool GetSelected() const override;
  void SetSelected(bool selected) override;
  // Its column and its row take that size; their place follows from the others.
  using qvPDFObject::Move;
  void Move(const qvRectF& rect) override;
  bool IsInDocument() const override;
  FString* GetFormattedText() override { return &text_; }
  const qvTextStyle& GetTextStyle() const override;
  qvTextFont GetTextFont() const override;
  qvTextLayout GetTextLayout() const override;
  qvPDFDocument* GetPdfDocument() const override;
  int GetPageHeight() const override;

  // ---- qvObject (cell_attributes.cpp) ----
  const AttributeTable& GetAttributeTable() const override;
  // "Cells[1,3]", by its place now; empty when it has none.
  const qvString& NeedName() override;
  // All but its place, its width and its merging, which are the grid's.
  bool CopyFrom(qvObject& source) override;

 protected:
  ~qvReportCell() override;
  void DrawContent(qvDC& dc) override;
  void RecordUndo() override {}  // what is recorded depends on the attribute
  HRESULT OnGetAttribute(const Attribute& attribute) override;
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  friend class qvReportRow;
  friend class qvTableGrid;
  struct Rows;
  // From those of the cell, to the right and downwards.
  using Sides = qvRectF;
  struct Rare {
    qvString format;
    std::int32_t data_type = 0;
    bool vertical = false;
    bool editable = false;
    bool read_only = false;
    qvString title;
    qvString title_font;
    COLORREF title_color = 0;
    std::int32_t title_position = 1;
    bool title_vertical = false;
    qvString result;  // of a formula, as it was last read
    // Of what a page has shown. Twips; 0 = as it is usual.
    float right_side = 0;  // where lines end, from the right side of the cell
    float line_height = 0;
    float indentation = 0;
    float hanging = 0;
    Sides shown_part = {};  // of a text that is cut off; none = all of it
    qvLinePlaces line_places;
    float overhang = 0;  // how far below the cell it stands
    qvTextFaces faces;
    // As a record has them, until the faces are needed.
    std::vector<qvString> face_ids;
    std::vector<float> face_stretches;
    qvTextColors colors;
    float outline = 0;
    float shrunk = 1;  // how much smaller its letters are for lack of room
    // Kept for hosts.
    qvString background_picture;
    COLORREF foreground = 0;
    std::int32_t hatch = 0;
  };

  void SetWidth(std::int32_t width);
  void ScaleText(float scale);
  void ScaleLetters(float scale);
  void ScaleSides(float scale);
  void KeepPlace(qvTextLayout& layout, const qvTableGrid& grid) const;
  void SetSides(float left, float right);
  qvRectF GetShownPart() const;
  qvRef<qvPDFFont> FindPageFont(const qvString& id) const;
  void KeepOverhang();
  void FitJoinedLetters(float width);
  void DrawText(qvDC& dc, const qvFormatText& text) const;
  qvFormatText LayOutInLines() const;
  void StandAt(qvPointF start_of_baseline);
  bool CoversOthers() const;
  void FindSides();
  void FitIntoRow();
  void Shrink();
  void Unshrink();
  bool IsRunning() const;
  qvReportCell* GetOwner() const;
  bool HasRoomInLine(const qvFormatText& laid_out) const;
  FString InDesignedFormat(const qvString& plain) const;
  void DrawInCell(qvDC& dc, const qvFormatText& text) const;
  void DrawBackground(qvDC& dc) const;
  void DrawTitle(qvDC& dc) const;
  void DrawBorders(qvDC& dc) const;

  qvWeak<qvReportRow> row_;
  FString text_;
  FString value_;
  mutable qvRef<qvPDFFont> own_font_;  // after a record it is looked up when it is needed
  mutable qvOnDemand<Rare> rare_;      // so are its faces
  Borders borders_;
  qvCellMerge merge_;
  std::uint32_t column_ = 0;
  std::int32_t x_ = 0;
  std::int32_t width_ = 0;
  // Twips, from where the text would stand; downwards from the top, unless that is 0.
  qvPointF shift_;
  float exact_width_ = 0;  // so that a table that is squeezed and stretched keeps its proportions
  bool single_line_ = false;
  bool grows_ = false;
};
