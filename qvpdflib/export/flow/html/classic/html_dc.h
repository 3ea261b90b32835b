// The device that turns pages into classic HTML, in UTF-16: spans at their places hold lines or
// paragraphs of text, tables and pictures. Drawings become one picture behind each page; without
// that option only upright lines and rectangles stay, as coloured boxes.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "dc/drawing/cell.h"
#include "dc/text/paragraph.h"
#include "export/flow/html/classic/backdrop.h"
#include "export/flow/html/shared/web_dc.h"

namespace html {

class qvHtmlDC : public qvWebDC {
 public:
  // Numbers as hosts know them.
  enum class PageMode {
    Piled,          // all at the same place
    Layers,         // the same, but buttons show one at a time
    SinglePage,     // one below the other
    MultiplePages,  // a file for each
  };
  struct Options {
    PageMode page_mode = PageMode::Piled;
    std::vector<std::size_t> pages = {};  // of the document
    bool has_vector_graphics = false;
    bool has_paragraphs = false;  // else each line stands by itself
    qvImageFile::Type picture_type = qvImageFile::Type::Fitting;
    int resolution_limit = 0;  // dots per inch; 0 = none
    COLORREF background = qvRGB(255, 255, 255);
    std::u16string title = {};
    std::u16string generator = {};
    // Below the folder of the file; empty = that one.
    std::string images_folder = "images";
    std::string backgrounds_folder = "backgrounds";
    std::string background_prefix = {};
    std::string picture_prefix = {};
  };
  qvHtmlDC(const std::filesystem::path& file, SiteFiles& files, Options options);

  bool StartDocument() override;
  bool EndDocument() override;
  void StartPage(int width, int height) override;
  void EndPage() override;

  void DrawPath(const qvPathRef& path, FillRule rule) override;
  void DrawRectangle(const qvRectF& rect) override;
  void DrawImage(const qvDrawnImage& image) override;

  void StartParagraph(const Paragraph& paragraph) override;
  void EndLine(bool line_break) override;
  void EndParagraph() override;
  void StartTable(int border_width, int x, int y) override;
  void EndTable() override;
  void StartRow(int height) override;
  void EndRow() override;
  void StartCell(const Cell& cell) override;
  void EndCell() override;

 private:
  // What lies over what.
  enum Level { BackgroundLevel = -1, PictureLevel = 2, TextLevel = 3 };

  // ---- Files and spans (html_dc.cpp) ----
  std::filesystem::path FileOfPage(std::size_t index) const;
  void OpenFile(std::size_t page_index);
  void CloseFile();
  void WritePageLinks();
  std::string AttributesOfPage(std::size_t index) const override;
  // At a place on the paper; the style ends with a semicolon.
  void WriteSpan(qvPointF corner, Level level, std::string_view style = {});
  // Answers its address.
  std::string SavePicture(const std::string& folder, const std::string& name,
                          const qvImageFile& picture);

  // ---- Drawings and pictures (html_graphics.cpp) ----
  void BeginLayer(const qvTransparency& transparency) override;
  void EndLayer() override { layers_.pop_back(); }
  bool DrawsOutlines() const override { return options_.has_vector_graphics; }
  // The present ones, with those of the layers worked in.
  qvTransparency GetTransparency() const;
  qvClipRef GetClip(const qvClipRef& own);
  // The device of the backdrop on which that box of the drawing belongs, in the present state.
  qvDC* PrepareBackdrop(const qvRectF& box);
  void WriteOverlay();
  void WriteBackground();
  void WriteRules(const qvPath& path);
  void WriteBox(const qvRectF& rect, const qvFill& fill, const qvPen& pen);
  std::string SourceOf(const qvDrawnImage& image, qvPoint pixels);
  std::string SaveNextPicture(const qvImageFile& picture);
  void WritePicture(const std::string& source, qvPoint pixels, const qvMatrix& placement,
                    std::string_view style);

  // ---- Text (html_text.cpp) ----
  void WriteLine(qvDrawnLine line) override;
  void WritePlacedLine(const qvDrawnLine& line);
  void WriteFlowingLine(const qvDrawnLine& line);
  void OpenParagraph(const qvDrawnLine& first_line);

  struct Layer {
    qvClipRef clip;
    qvPoint origin;
    qvTransparency transparency;
  };
  // One whose lines the browser breaks.
  struct FlowingParagraph {
    Paragraph format;
    std::shared_ptr<const qvDrawnFont> font = {};  // of its first line; null before that
    std::size_t breaks = 0;                        // since its last line
  };
  struct OpenTable {
    std::vector<std::int32_t> covered_rows = {};  // of each column, from the present row on
    std::size_t column = 0;
    bool is_in_cell = false;
  };

  std::filesystem::path path_;
  Options options_;
  qvExportFile* file_ = nullptr;
  std::size_t page_index_ = 0;
  double page_offset_ = 0;  // twips from the top of the file
  int picture_counter_ = 0;

  std::optional<Backdrop> background_;
  std::optional<Backdrop> overlay_;
  Backdrop::Written last_background_;
  qvRectF picture_area_;  // all that lies over the background, but for text
  std::vector<Layer> layers_;
  struct {
    qvClipRef own, of_layer;
    qvPoint origin;
    qvClipRef joined;
  } known_clip_;

  std::optional<FlowingParagraph> paragraph_;
  std::optional<OpenTable> table_;
};

}  // namespace html
