// The package that a device fills, shared with the devices that draw its cells. Pictures go to the
// writer at once and each page at its end; only the fonts and the lists wait for the last page.
#pragma once

#include <map>
#include <unordered_set>

#include "dc/export/export_services.h"
#include "xps/export/font_part.h"
#include "xps/package/reach_package.h"

class qvCanvas;

namespace xps {

struct MetroOptions {
  bool xaml = false;            // pages are canvases
  bool obfuscate_fonts = true;  // else they are numbered
};

class PackageOutput {
 public:
  // Without a writer, parts only get their names.
  PackageOutput(opc::ZipWriter* writer, const MetroOptions& options);

  const MetroOptions& GetOptions() const { return options_; }

  // ---- Pages ----
  FixedPage& BeginPage(int width, int height);
  // Throws MetroException when anything couldn't be written.
  void EndPage();
  bool Complete();

  // ---- Resources: each is one of the present page from here on ----
  struct Picture {
    PartName name;
    int width = 0;
    int height = 0;
  };
  std::optional<Picture> AddImage(const qvDrawnImage& image, const qvMatrix& to_units,
                                  COLORREF ink);
  Picture AddImage(const qvCanvas& canvas);
  FontPart& RegisterFont(const std::shared_ptr<const qvFontFace>& face);

  // That of hidden text; null without a default font.
  void SetDefaultFont(std::shared_ptr<const qvFontFace> face) { default_face_ = std::move(face); }
  FontPart* RegisterDefaultFont();

  // ---- Names and the outline ----
  // The page is the exported one, from 1. The entry leads to the text of the object where that has
  // any, and else to the page.
  void AddOutlineEntry(MetroString title, const qvPDFObject* target, std::size_t page, int level);
  MetroString GetAddressOfPage(std::size_t page) const;
  // An entry that leads to no page: to the address, or without one to where the first entry below
  // it leads. The end takes it away when it has neither.
  std::size_t BeginOutlineHeading(MetroString title, MetroString address, int level);
  void EndOutlineHeading(std::size_t heading);
  // For the first text that the object draws on a page; empty for the others.
  MetroString TakeName(const qvPDFObject& object);

 private:
  PageContent& Current() { return document_.Pages.back(); }
  void Require(const PartName& name);
  PartName WriteImage(opc::ContentType type, Bytes bytes);
  FontPart& NeedFont(std::shared_ptr<FontPart>& part,
                     const std::shared_ptr<const qvFontFace>& face);

  opc::ZipWriter* writer_;
  MetroOptions options_;
  ReachPackage package_;
  FixedDocument& document_;
  bool has_failed_ = false;

  // By the ink of stencils, and the width and height of the file.
  std::map<std::tuple<COLORREF, int, int>, qvExportServices> images_;
  std::map<const qvFontFace*, std::shared_ptr<FontPart>> fonts_;
  std::shared_ptr<const qvFontFace> default_face_;
  std::shared_ptr<FontPart> default_font_;

  std::multimap<const qvPDFObject*, std::size_t> entries_of_objects_;
  std::unordered_set<const qvPDFObject*> named_on_page_;
  std::unordered_map<MetroString, int> names_;  // with the last number that made one unique
};

}  // namespace xps
