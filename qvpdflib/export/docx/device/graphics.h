// Decides what becomes of each path and picture of a page: a shape, a picture with a part of its
// own, or, when no shape can show it, one of a group that is rendered into a picture.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "export/docx/device/media.h"
#include "export/docx/model/box.h"

class DocxPackage;
class zwDocxHyperlinkWriter;
class zwDocxShapeWriter;

class zwDocxGraphics {
 public:
  using Drawings = std::vector<std::shared_ptr<const qvKeptDrawing>>;

  zwDocxGraphics(DocxPackage& package, const qvDC& device);

  zwDocxMedia& Media() { return media_; }

  // To the page that is open.
  void Add(qvKeptDrawing drawing, const zwDocxHyperlinkWriter* link);
  // Before anything else goes onto the page, and at its end.
  void FlushGroup();
  // When all that the page has is known. Words that were recognised are covered in the pictures
  // that show them, or take the place of a whole scan where the settings say so. Answers whether
  // one is gone.
  bool SettleScans(const Drawings& covers);
  // One picture of them, which is on no page. Null when that fails.
  std::unique_ptr<zwDocxShapeWriter> Render(const Drawings& drawings, const qvRectF& area);

 private:
  qvRectF PageBox() const;
  bool NeedsRendering(const qvKeptDrawing& drawing) const;
  void AddToGroup(std::shared_ptr<const qvKeptDrawing> drawing, const zwDocxHyperlinkWriter* link);
  bool AddShape(const std::shared_ptr<const qvKeptDrawing>& drawing,
                const zwDocxHyperlinkWriter* link);

  // A picture as large as the page, a strip of one, or one with words; it isn't stored yet.
  struct Scan {
    zwDocxShapeWriter* shape;
    Drawings drawings;
    qvRectF area;
    bool is_rendered;
    bool is_replaced = false;  // by its words
  };
  bool KeepScan(const Drawings& drawings, const qvRectF& area, const zwDocxHyperlinkWriter* link,
                bool is_rendered);

  DocxBox OnPaper(const qvRectF& area) const;
  bool IsMostOfPage(const DocxBox& box) const;
  // How much of the paper shows more than words, in square twips.
  std::int64_t MeasureFigures(const Drawings& drawings, const qvRectF& area) const;
  bool ShowsOnlyWords(const Drawings& drawings, const qvRectF& area,
                      std::span<const DocxBox> covered) const;
  void FindReplacedScans(const Drawings& covers);
  void ReplaceScans(const Drawings& covers);

  DocxPackage& package_;
  const qvDC& device_;
  zwDocxMedia media_;
  std::vector<Scan> scans_;
  Drawings group_;
  qvRectF group_box_;
  const zwDocxHyperlinkWriter* group_link_ = nullptr;
};
