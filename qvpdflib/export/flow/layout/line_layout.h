// Texts of a single line that stand on one baseline, from left to right, each at a tab position.
#pragma once

#include "export/flow/layout/layout_element.h"

class LineLayout : public AdvElement {
 public:
  // The tab position of a piece that goes on where the one before it ends.
  static constexpr std::int32_t continues = -1;
  struct Piece {
    qvRef<qvPDFObject> object;  // a qvText; in a line that was set, also a picture
    qvRect rect;
    bool has_tab = true;
  };

  explicit LineLayout(std::int32_t top, std::int32_t height = 0) : top_(top), height_(height) {}

  std::int32_t GetTop() const { return top_; }
  std::int32_t GetHeight() const { return height_; }
  std::int32_t GetOrigin() const { return origin_; }
  const std::vector<Piece>& GetPieces() const { return pieces_; }
  // Of its left edge, from the origin.
  std::int32_t GetTabPosition(const Piece& piece) const {
    return piece.has_tab ? piece.rect.left - origin_ : continues;
  }

  // At its place among the others. False when it lies over one of them.
  bool AddObject(const qvRef<qvPDFObject>& object);
  // Behind the others, where its rectangle says; the line keeps its height.
  void AppendObject(qvRef<qvPDFObject> object);

  void Render(qvLayoutRenderer& renderer) const override;
  qvRect GetRect() const override;
  void Move(std::int32_t dx, std::int32_t dy) override;
  void SetOrigin(std::int32_t x) override { origin_ = x; }

 private:
  std::vector<Piece> pieces_;
  std::int32_t top_;
  std::int32_t height_;
  std::int32_t right_ = 0;
  std::int32_t origin_ = 0;
};
