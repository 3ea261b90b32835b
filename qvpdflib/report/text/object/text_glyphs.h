// The glyphs that one operator of a page's content shows, each at its place, and what they are when
// taken as a line of text: where it begins, how it is turned, what it says. Never changed once
// made, so copies of a text share them.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "dc/text/text_run.h"
#include "fonts/font.h"
#include "report/text/object/glyph_words.h"

struct qvLetterGap;

class qvTextGlyphs {
 public:
  // Of one code at least.
  explicit qvTextGlyphs(const qvContentText& shown, qvGlyphWords words = {});

  qvContentText AsShown() const { return {*font_, codes_, places_, end_, em_to_page_}; }
  std::shared_ptr<const qvTextGlyphs> Transformed(const qvMatrix& matrix) const;
  // Stretched from the origin along and across the line; then so many twips more follow each glyph,
  // and each blank.
  struct Stretch {
    float along = 1;
    float across = 1;
    float after_glyphs = 0;
    float after_blanks = 0;
  };
  std::shared_ptr<const qvTextGlyphs> Stretched(const Stretch& stretch) const;
  const qvRef<qvPDFFont>& GetFont() const { return font_; }
  const qvGlyphWords& GetWords() const { return words_; }
  std::shared_ptr<const std::u16string> typed_line;  // of qvText::SetTypedLine
  // The words of so many glyphs, numbered from the first of them.
  qvGlyphWords GetWords(std::size_t first, std::size_t count) const;

  // The line is its box, shaped and turned about its origin (qvTurnText).
  qvPointF GetOrigin() const { return origin_; }
  qvRectF GetBox() const;
  float GetAscent() const { return ascent_; }
  std::int32_t GetAngle() const { return angle_; }  // tenths of a degree, from 0 to 3599
  qvMatrix GetShape() const;
  float GetEm() const { return std::fabs(height_); }  // twips
  float GetHorizontalScale() const;                   // percent

  // Gaps between words are blanks in it.
  const qvString& GetText() const { return text_; }
  bool HasGapBefore(std::size_t glyph) const;
  // Those by which a layout shows the units as they are here (FString::GetCodes).
  std::vector<std::u16string> FindCodes() const;
  // How far from the origin each unit of the text begins, and where the last one ends.
  std::vector<float> GetTextOffsets() const;

 private:
  void Apply(const qvMatrix& matrix);
  void FindLine();
  void FindAxes();
  void FindEnds();
  float OffsetOf(qvPointF place) const;
  std::vector<qvLetterGap> MeasureGaps(float em,
                                       std::span<const std::u16string_view> letters) const;
  void ReadText();
  void TellFormsOfLetters() const;
  void AppendTextOf(std::size_t glyph, std::u16string& text) const;
  std::u16string TextOf(std::size_t glyph) const;
  bool IsUnknownFigure(std::size_t glyph) const;

  qvRef<qvPDFFont> font_;
  std::vector<IqvLineFont::Code> codes_;
  std::vector<qvPointF> places_;
  qvPointF end_;
  qvMatrix em_to_page_;
  qvGlyphWords words_;

  qvPointF direction_{1, 0};  // of the line, of length 1
  float along_ = 0;           // an em along it
  float height_ = 0;          // an em across it; below 0 when the glyphs are mirrored
  float slant_ = 0;           // how far along it the top of an em lies
  qvPointF origin_;
  float width_ = 0;
  float ascent_ = 0;
  float descent_ = 0;
  std::int32_t angle_ = 0;
  qvString text_;
  std::vector<std::size_t> gaps_;  // the glyphs before which it has a blank of its own
};
