// What a table can be made of: the texts and the rules that are drawn on this device. It gets them
// in the same way from objects, from content that nobody has read, and from inside of forms and
// groups; nothing that is drawn on it changes.
#pragma once

#include <set>
#include <span>

#include "report/optimizer/actual_words.h"
#include "report/tables/table.h"

// An upright line, however it was drawn.
struct qvTableRule {
  std::int32_t across = 0;  // the y of a horizontal one, the x of a vertical one
  std::int32_t start = 0;
  std::int32_t end = 0;
  std::int32_t width = 0;  // points
  COLORREF color = 0;
  std::vector<std::size_t> places = {};  // of the objects that draw it
};

// In tenths of a degree, from 0 to 3599; and how far from a quarter turn a line may be.
std::int32_t qvGetAngle(const qvTextPiece& piece);
constexpr std::int32_t qvAlmostLevel = 30;

// The boxes of texts are whole twips.
inline qvRectF qvInFloats(const qvRect& box) {
  return {static_cast<float>(box.left), static_cast<float>(box.top), static_cast<float>(box.right),
          static_cast<float>(box.bottom)};
}

class qvTableMaterial : public qvDC {
 public:
  // A table that is only read knows nothing of where its letters stood.
  enum class Use : std::uint8_t { OnPage, OnlyRead };
  explicit qvTableMaterial(qvReportDoc& document, Use use = Use::OnPage)
      : document_(document), use_(use) {
    purpose = DrawingPurpose::ViewExport;
  }

  // What is drawn next belongs to the object at that place of its list.
  void SetPlace(std::size_t place) { place_ = place; }
  // After all is drawn: rules that were drawn in bits become one and part the texts that they
  // cross, and what stands twice goes.
  void Finish();

  // ---- For who only reads; before that ----
  // Lines that are a bit aslant, as on a scan, and those of mirrored glyphs become level.
  void StraightenTexts();
  // What another one has, as it lies when the paper is turned.
  void TakeTurned(const qvTextPiece& piece, const qvMatrix& turn);
  void TakeRules(const qvTableMaterial& other, const qvMatrix& turn);
  bool IsOnlyRead() const { return use_ == Use::OnlyRead; }

  // The x of the vertical rules between two places that reach that height.
  std::vector<float> FindRules(std::int32_t left, std::int32_t right, std::int32_t y) const;
  // Whether one parts the middles of two boxes, beside the first one.
  bool HasRuleBetween(const qvRect& box, const qvRect& other) const;
  struct Ground {
    qvRect area;
    COLORREF color;
    qvDocumentColorRef document_color;
    std::size_t place;  // of its object
    qvRectF hidden;     // where nothing is seen of what was drawn before it
  };
  // What lies beneath a point; null without any, or where it isn't as large as asked for.
  const Ground* FindGround(qvPoint point, const qvRect& part) const;
  // Whether an area was drawn over it.
  bool IsHidden(const qvTextPiece& piece) const;

  qvTextPieces pieces;
  std::vector<qvTableRule> horizontal_rules;  // these two in the order of `across`
  std::vector<qvTableRule> vertical_rules;
  std::set<std::size_t> places_with_more;  // than rules
  std::vector<qvRef<qvTable>> tables;      // that are there already

  // ---- qvDC ----
  bool ExportObject(IqvDrawingOwner& object) override;
  void DrawPath(const qvPathRef& path, FillRule rule) override;
  void DrawCodes(const qvContentText& text) override;
  float DrawText(const qvTextRun& run) override;
  void BeginActualText(std::u16string_view text) override;
  void EndActualText() override;
  bool NeedsImage(const qvRectF&) override { return false; }

 private:
  void AddText(qvRef<qvText> text);
  void PartAtRules();
  void PartColumns();
  // Cuts it up, and answers all parts but the first.
  std::span<qvTextPiece> AddParts(const qvTextPiece& piece, std::span<const float> cuts);
  bool AddRule(const qvRect& line, float thickness, COLORREF color);
  // Both answer false when something of the figure is no rule.
  bool AddSides(const qvPath::Polygon& figure);
  bool AddArea(const qvPath::Polygon& figure);

  qvReportDoc& document_;
  Use use_;
  std::size_t place_ = 0;
  // What the texts since then stand for.
  std::optional<std::u16string> words_;
  std::vector<qvMarkedText> marked_;
  std::shared_ptr<const std::u16string> typed_line_;  // of the next text
  qvRef<qvText> blank_;                               // the last text, if that was only blank
  std::vector<Ground> grounds_;
};
