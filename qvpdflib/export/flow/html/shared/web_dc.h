// What the two devices for browsers share: pages and their files, groups, clips, and the choice
// between characters and outlines. All members throw qvExportError when a file can't be written.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "export/flow/drawn_text/drawn_text_dc.h"
#include "export/flow/html/shared/markup.h"
#include "export/flow/html/shared/paper_clip.h"
#include "export/flow/html/shared/site_files.h"
#include "fonts/bar_fonts.h"

namespace html {

class qvWebDC : public qvDrawnTextDC {
 public:
  struct Links {
    std::vector<std::size_t> pages;  // of the document, in the order in which they are written
    // Where a "HyperLink" leads, in the words of export_links.h.
    std::function<std::string(const std::string& link)> resolve;
  };
  void SetLinks(Links links) { targets_ = std::move(links); }

  // After StartPage: where the page's corner is in the drawing, and by how much that is enlarged.
  void ShowArea(const qvRectF& area, double unit);
  // Then: an area of the drawing whose words lead there.
  void AddLinkArea(const qvRectF& area, const std::string& target);
  // Were there glyphs of which nobody knows the characters?
  bool HasUntranslatedText() const { return has_untranslated_text_; }

  void StartPage(int width, int height) override;
  void EndPage() override;
  bool BeginGroup(const Group& group) override;
  void EndGroup() override;
  bool NeedsImage(const qvRectF& box) override { return !ShownPartOf(box).IsEmpty(); }
  bool CanPassThroughImage(qvEncodedPicture::Code code) const override { return qvIsJpeg(code); }

  bool TakeText(const qvContentText& text) override;
  void BeginActualText(std::u16string_view text) override;
  void EndActualText() override;
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em_to_page,
                  std::span<const qvPlacedGlyph> glyphs) override;
  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                          const qvMatrix& glyph_to_page) override;

  // A line of text ends where its surroundings change.
  void SetClipPath(const qvClipRef& clip) override;
  bool SetTransparency(const qvTransparency& transparency) override;
  qvPoint SetViewportOrigin(qvPoint origin) override;

 protected:
  // The files must outlive the device.
  explicit qvWebDC(SiteFiles& files) : files_(files) {}

  // Around a group that is laid over the page as a whole. The state is that of its outside.
  virtual void BeginLayer(const qvTransparency& transparency) = 0;
  virtual void EndLayer() = 0;
  virtual bool DrawsOutlines() const { return true; }

  // The attributes of a link to that page of the export, and of any link; empty when it leads
  // nowhere.
  virtual std::string AttributesOfPage(std::size_t index) const = 0;
  std::string AttributesOfLink(const std::string& link) const;
  // Words that lie in areas of links get these, in runs of their own.
  void LinkWords(qvDrawnLine& line);
  // Those that have no words: pictures and drawings. Called when the page has all that it shows.
  void WriteOtherLinks(double page_offset);

  const PaperClip& OnPaper(const qvClipRef& clip);
  // What the present clip leaves of a box of the drawing; twips on paper.
  qvRectF ShownPartOf(const qvRectF& box);
  // All that the path can paint with the present pen.
  qvRectF ReachOf(const qvPath& path) const;
  // Of the line's letters without their tips, which a tight clip may touch in another face.
  static qvRectF CoreOf(const qvDrawnLine& line);

  // As much of it as the document's settings let show.
  qvTransparency AsShown(qvTransparency transparency) const;
  // Through the transfer functions that hold now.
  COLORREF AsShown(COLORREF color) const;
  // The same for a picture; nothing when it paints nothing.
  std::optional<qvDrawnImage> AsShown(qvDrawnImage image) const;
  COLORREF InkOf(const qvDrawnImage& image) const;
  std::string StyleOfPicture(const qvDrawnImage& image, float opacity) const;

  SiteFiles& files_;
  Markup markup_;

 private:
  struct OpenGroup {
    std::size_t depth;  // of saved states
    qvPoint origin;
    bool is_layer;
  };

  bool HasCharacters(const qvContentText& text, std::size_t index);

  struct LinkArea {
    qvRectF box;  // twips on paper
    std::string target;
    bool has_words = false;
  };

  Links targets_;
  std::vector<LinkArea> link_areas_;
  qvBarFonts bar_fonts_;
  std::vector<OpenGroup> groups_;
  std::size_t layer_count_ = 0;
  std::optional<qvClipRef> known_clip_;
  PaperClip known_paper_clip_;
  bool is_in_actual_text_ = false;
  bool has_untranslated_text_ = false;
  int glyph_depth_ = 0;
};

}  // namespace html
