// The device that turns pages into one HTML5 text. Each page is a block of its size, in which
// lines of text, SVG shapes, pictures and live form controls stand at their places, in the order
// in which they were drawn. What a browser has no words for (shadings, patterns) becomes a picture.
#pragma once

#include <filesystem>
#include <optional>
#include <set>
#include <string>

#include "export/flow/html/html5/svg_shapes.h"
#include "export/flow/html/html5/wrappers.h"
#include "export/flow/html/shared/web_dc.h"

namespace html {

class qvHtml5DC : public qvWebDC {
 public:
  struct Options {
    bool is_full_document = true;  // else only the blocks of the pages, to go into another page
    bool is_utf8 = true;           // else UTF-16
    bool embeds_images = true;     // also when there is no folder
    std::u16string title = {};
    std::string image_prefix = {};
    std::filesystem::path image_folder = {};
    std::string image_address = {};  // of that folder
  };
  // The stream gets each page when it ends.
  qvHtml5DC(qvIOBasic& stream, SiteFiles& files, Options options);

  bool StartDocument() override;
  bool EndDocument() override;
  void StartPage(int width, int height) override;
  void EndPage() override;

  void DrawPath(const qvPathRef& path, FillRule rule) override;
  void DrawRectangle(const qvRectF& rect) override;
  void DrawEllipse(const qvRectF& box) override;
  void DrawRoundRect(const qvRectF& rect, int corner_divisor) override;
  void DrawImage(const qvDrawnImage& image) override;

  void BeginFormField(const FormField& field) override;
  void EndFormField() override;

 private:
  using Drawing = std::function<void(qvDC&)>;
  using Figure = std::function<void(Markup& shape, const PointBox& box)>;

  // ---- Surroundings (html5_dc.cpp) ----
  void BeginLayer(const qvTransparency& transparency) override;
  void EndLayer() override { wrappers_.EndLayer(); }
  // Into the wrappers that an element with that box (twips on paper) needs.
  void Enter(const qvRectF& box, const qvClipRef& clip, const qvTransparency& transparency);
  // The same for a box of the drawing, under the present state. False when nothing can show there.
  bool EnterDrawing(const qvRectF& box);
  void AddMixing(Wrappers::Styles& styles, const qvTransparency& transparency);
  const std::string& StyleOfMask(const qvRef<IqvSoftMask>& mask);

  // ---- Shapes (html5_shapes.cpp) ----
  // Can pen and fill be said in the style of an element of its own kind?
  bool IsPlainlyPainted() const;
  // The shape is an SVG element without its style and its end, placed from the corner of the box.
  void WriteSvgBox(const Markup& shape, const qvRectF& box, FillRule rule);
  void WriteFigure(const qvRectF& rect, const Figure& figure);
  void WriteSvgStyle(FillRule rule);
  void WriteFillAsPicture(const qvPathRef& path, FillRule rule);

  // ---- Pictures (html5_pictures.cpp) ----
  // Of an area on paper. The drawing gets a device that has this one's coordinates.
  qvImageFile Rasterize(const qvRectF& area, const Drawing& draw);
  std::string SourceOf(const qvDrawnImage& image);
  std::string SourceOf(const qvImageFile& picture);
  static std::string DataAddressOf(const qvImageFile& picture);
  bool EmbedsImages() const { return options_.embeds_images || options_.image_folder.empty(); }
  // The matrix leads from the picture's unit square to twips on paper.
  void WritePicture(const std::string& source, const qvMatrix& placement, std::string_view style);

  // ---- Text and controls (html5_text.cpp, html5_controls.cpp) ----
  void WriteLine(qvDrawnLine line) override;
  static std::string StyleOfFont(const qvDrawnStyle& style);
  std::string AttributesOfPage(std::size_t index) const override;
  std::string MakeIdOfField(std::string_view name);

  // What the appearance of a field shows is left to its control, which takes over its words.
  struct OpenField {
    FormField description;
    std::optional<qvDrawnStyle> style = {};
    std::u16string shown_text = {};
    qvRectF first_line = {};
  };

  qvIOBasic& stream_;
  Options options_;
  Wrappers wrappers_{markup_};
  int page_number_ = 1;
  std::optional<OpenField> field_;
  std::set<std::string> picture_names_;
  std::set<std::string> ids_of_fields_;
  qvRecentImageFiles recent_files_;
  double rasterized_pixels_ = 0;  // on this page
  struct {
    qvRef<IqvSoftMask> mask;
    qvPoint origin;
    std::string style;
  } known_mask_;
};

}  // namespace html
