// The fonts and pictures that the pages of a package name. Each is read when it is first asked for
// and shared from then on, also between pages.
#pragma once

#include <chrono>
#include <map>
#include <unordered_map>

#include "core/packages/metro_package.h"
#include "fonts/face_font.h"
#include "report/objects/pictures/picture_files.h"
#include "xps/markup/markup_cursor.h"

namespace xps {

// A face in one style. A font of a document has one text for each glyph, while markup may let the
// same glyph say different things: each further meaning takes another font.
class EmbeddedFont {
 public:
  EmbeddedFont(std::shared_ptr<const qvFontFace> face, qvFaceFont::Options options)
      : face_(std::move(face)), options_(std::move(options)) {}

  const qvFontFace& GetFace() const { return *face_; }
  std::uint32_t GlyphOf(char32_t character) const;

  struct Meaning {
    std::uint32_t glyph = 0;
    std::optional<std::u16string> text;  // none: what the face says of the glyph
  };
  // A font in which so many of the first glyphs, one at least, have these meanings.
  struct Choice {
    qvFaceFont& font;
    std::size_t count;
  };
  Choice Choose(std::span<const Meaning> meanings);

 private:
  struct Variant {
    qvRef<qvFaceFont> font;
    std::unordered_map<std::uint32_t, std::u16string> texts;
  };

  static std::size_t Claim(Variant& variant, std::span<const Meaning> meanings);

  std::shared_ptr<const qvFontFace> face_;
  qvFaceFont::Options options_;
  std::vector<Variant> variants_;
};

class PackageResources {
 public:
  PackageResources(const opc::MetroPackage& package, opc::ZipReader& reader, Complaints complain,
                   const Limits::Settings& limits);

  // What is decoded outside of this process has the time of a page.
  void BeginPage();
  // Both answer null, and complain, for a part that is missing or can't be read.
  EmbeddedFont* LoadFont(const MetroString& uri, ST_StyleSimulations style);
  const qvPictureFromFile* LoadPicture(const MetroString& uri);

 private:
  opc::MetroData ReadPart(const opc::PartName& name);
  opc::MetroData ReadPictureFile(const opc::PartName& name);
  qvFontFace::Data LoadProgram(const opc::PartName& name);
  std::shared_ptr<const qvFontFace> LoadFace(const MetroString& uri);

  const opc::MetroPackage& package_;
  opc::ZipReader& reader_;
  Complaints complain_;
  Limits limits_;
  std::chrono::nanoseconds time_outside_{0};  // that is left
  std::unordered_map<MetroString, qvFontFace::Data> programs_;
  std::map<std::pair<MetroString, ST_StyleSimulations>, std::unique_ptr<EmbeddedFont>> fonts_;
  std::unordered_map<MetroString, std::optional<qvPictureFromFile>> pictures_;
};

}  // namespace xps
