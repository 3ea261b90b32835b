// The device of the DOCX export. It writes nothing itself: what can be seen of each drawing call
// becomes a run, a shape or a picture of the page's layout, and the package does the rest. One
// device makes one file.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "dc/device.h"
#include "dc/text/drawn_bars.h"
#include "export/docx/device/drawing.h"

class DocxPackage;
class DocxPartStore;
class qvReportDoc;
class zwDocxGraphics;
class zwDocxHyperlinkWriter;
class zwDocxRecognition;
class zwDocxSettings;
class zwInvisibleContentFilter;

class zwDocxDC : public qvDC {
 public:
  // The pages, from 0, are those that are going to be drawn, in their order.
  zwDocxDC(qvReportDoc& document, const zwDocxSettings& settings, std::vector<std::size_t> pages,
           std::unique_ptr<DocxPartStore> parts);
  ~zwDocxDC() override;

  void StartPage(int width, int height) override;
  void EndPage() override;
  bool EndDocument() override;

  void SetCurrentObject(std::string_view link) override;
  void DrawPath(const qvPathRef& path, FillRule rule) override;
  bool NeedsImage(const qvRectF& box) override;
  bool CanPassThroughImage(qvEncodedPicture::Code code) const override { return qvIsJpeg(code); }
  void DrawImage(const qvDrawnImage& image) override;
  float DrawText(const qvTextRun& run) override { return TakeRun(run); }
  bool TakeText(const qvContentText& text) override;
  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                          const qvMatrix& glyph_to_page) override;
  void BeginActualText(std::u16string_view text) override;
  void EndActualText() override;
  bool BeginGroup(const Group& group) override;
  void EndGroup() override { groups_.End(); }

  zwDocxGraphics& Graphics() { return *graphics_; }
  // Of a page, from 0 among the exported ones, that has just been worked on.
  void ReportLossOfPage(int index) const;
  // All words of the document are invisible ones, like those behind a scan, and were left out.
  bool HasLostAllWords() const;
  // Whose words have taken the place of their picture; numbers in the document.
  std::vector<std::size_t> pages_without_scan;

 private:
  void Add(qvKeptDrawing drawing);
  void FindLinkedPlaces();
  void AddLinkArea(const zwDocxHyperlinkWriter* link, const qvRectF& area);
  bool HidesWhatIsBelow(const qvKeptDrawing& drawing) const;
  bool IsPaper(const qvKeptDrawing& drawing) const;
  bool MustShow(const qvKeptDrawing& drawing) const;
  bool MustShow(const qvContentText& text, const qvDrawingSurroundings& around) const;
  bool IsInvisibleText(const qvContentText& text, const qvRectF& reach);
  void AddOutlines(const qvContentText& text);
  void AddWatermark(const qvContentText& text);

  qvReportDoc& document_;
  std::vector<std::size_t> pages_;
  std::unique_ptr<DocxPackage> package_;
  std::unique_ptr<zwDocxGraphics> graphics_;
  std::unique_ptr<zwInvisibleContentFilter> filter_;  // null when nothing is to be removed
  std::unique_ptr<zwDocxRecognition> recognition_;    // null without it

  qvRectF page_box_;
  qvDrawnBars bars_;
  bool is_in_procedure_ = false;
  bool is_in_actual_text_ = false;
  const zwDocxHyperlinkWriter* link_ = nullptr;  // of the object that is being drawn
  qvOpenGroups groups_{*this};
};
