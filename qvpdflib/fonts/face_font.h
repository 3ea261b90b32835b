// A font that the program makes, from a face of the machine or from a font program that another
// format brought along. Text is written with it as it is; the document gets the glyphs that were
// used, as a font of its own.
#pragma once

#include "fonts/font.h"

class qvFaceFont : public qvPDFFont {
 public:
  enum class Codes {
    Characters,
    Glyphs,  // numbers of glyphs, as XPS pages have them
  };
  struct Options {
    Codes codes = Codes::Characters;
    bool slant = false;      // the face has no italic style
    bool thickened = false;  // it is a qvFontFace::Emboldened
  };

  qvFaceFont(std::shared_ptr<const qvFontFace> face, Options options);

  // What a glyph says, where the font doesn't know it itself: ligatures, say.
  void SetGlyphText(std::uint32_t glyph, std::u16string_view text);

  // Writes the glyphs that GetBytes was asked for until now.
  bool WriteContent(StreamWrapper& stream) override;
  bool IsSameResource(const qvPDFResource& other) const override { return this == &other; }

  // Contents have the numbers of its glyphs, which mean nothing without the program.
  bool IsEmbedded() const override { return true; }
  bool SetEmbedding(FontEmbedding embedding, const ShownCodes& shown) override;

 protected:
  std::shared_ptr<const qvFontCodes> MakeCodes() override;

 private:
  class FaceCodes;

  bool BuildProgram();

  Options options_;
  std::shared_ptr<const FaceCodes> face_codes_;
  FontEmbedding embedding_ = FontEmbedding::Subset;
  std::size_t written_glyphs_ = 0;
};
