// A text on a page. One that is read from the page's content is drawn exactly as that says, glyph
// by glyph, wherever it is moved and whatever colour, size or spacing it gets. Once its characters,
// face or alignment change it is laid out like the texts that hosts make, with the document's font
// as far as that has the glyphs; the characters that stay keep their spacing and their columns.
//
// The rectangle is that of the text before it is turned about the start of its first baseline. The
// fill is the paint of the glyphs. A page holds thousands of texts that nobody looks at, so what
// their attributes say is worked out when somebody first asks.
#pragma once

#include <memory>

#include "report/content/reading/content_context.h"
#include "report/content/reading/content_target.h"
#include "report/objects/pdf_object.h"
#include "report/text/object/glyph_words.h"

struct qvLinePlace;
struct qvTextFace;
class qvTextGlyphs;
class qvTextStream;

class qvText : public qvPDFObject {
 public:
  explicit qvText(qvReportDoc* document = nullptr);

  // For a new object, after its fill. The rectangle becomes that of the line.
  void SetRun(const qvContentContextRef& context, const qvContentText& text, TextRenderMode mode,
              qvGlyphWords words = {});
  // After SetRun, for who wants to know what it says and in which font, but won't lay it out: that
  // each character would stand where its glyph does takes most of the time.
  void ForgetGlyphPositions() { knows_positions_ = false; }
  // After SetRun, for glyphs that are read from the last to the first.
  void MarkRightToLeft();
  // In place of the text, with its own formats. It is modified then, but nobody is told.
  void SetRichText(const FString& text);
  // Those of a file. Without a key, that of the text describes one of them. Glyphs that are
  // procedures need a context, which a text that was read has.
  void SetOwnFonts(const qvTextFont& fonts, qvContentContextRef context = nullptr);
  // Beside its usual one; a record knows all of them but their fonts.
  std::vector<qvTextFace> GetFaces() const;
  // Appends as many lines of the stream as the box has room for, one at least, and leaves the
  // stream behind them. Answers the number of characters.
  int Pour(qvTextStream& stream);

  // The start of the first baseline, about which the text turns; 0, 0 without any text.
  qvPoint MeasureTextHeight() const;
  // Whether it still shows the glyphs that were read, and no layout of its characters.
  bool HasGlyphs() const { return glyphs_ != nullptr; }
  // Whether lines may go on below its box, however far.
  bool MayOverflow() const;
  TextRenderMode GetRenderingMode() const { return mode_; }

  // ---- For those who cut and join texts (text_rewriting.cpp); nobody is told ----
  // Where they are now; null when it is laid out.
  std::shared_ptr<const qvTextGlyphs> GetGlyphs() const;
  bool HasBox() const;  // a border or a background
  // The texts that these make are on no page and have no name. The first is painted like this one.
  qvRef<qvText> MakeWithGlyphs(const qvContentText& glyphs, qvGlyphWords words) const;
  // Of a text with glyphs: it goes where no marked content says them.
  void SetGlyphWords(qvGlyphWords words);
  // What the line that begins with its glyphs says, in the order in which it was typed.
  void SetTypedLine(std::shared_ptr<const std::u16string> line);
  qvRef<qvText> MakeCopy() const;
  // All that is seen of the other one.
  void TakeLook(const qvText& other);
  struct LineLayout {
    bool single_line = false;
    std::int32_t indentation = 0;
    std::int32_t hanging = 0;
    float leading = 0;  // from baseline to baseline, in em; 0 = as the font needs it
    std::shared_ptr<const std::vector<qvLinePlace>> line_places = {};
  };
  // Counts once the text is laid out.
  void SetLineLayout(const LineLayout& layout);
  // In place of the glyphs of its first words, a line in several styles. Each character begins at
  // its place, in twips from that of the first one, and the last one ends at the last place.
  void SetStyledLine(const FString& text, const qvTextFont& font, std::span<const float> places);
  // What the optimiser has made of it: a whole line, or something that joins nothing any more.
  enum class Optimized : std::uint8_t { No, Line, Final };
  Optimized GetOptimized() const { return optimized_; }
  void SetOptimized(Optimized state) { optimized_ = state; }
  // Made of lines that were read, or of one that got too long for its column: it breaks them anew,
  // and its box follows them.
  bool IsJoinedParagraph() const;
  // Sets its letters, and then its lines, a little closer together. False where they would be hard
  // to read.
  bool Squeeze();

  // ---- qvPDFObject ----
  FString* GetFormattedText() override;
  const qvString* GetText() const override;
  const qvTextStyle& GetTextStyle() const override;
  qvTextFont GetTextFont() const override;
  qvTextLayout GetTextLayout() const override;
  bool GetEditableText(qvEditableText& text) override;
  bool SetEditableText(const FString& text) override;
  qvMatrix GetTurn() const override;
  std::uint32_t GetAnnotationFlags() const override { return 9; }
  // Its letters, from the middle of the first line down to the last baseline, as cells of tables
  // clip their lines closely.
  qvRectF GetShownRect() const override;
  qvRectF GetTextReach() const override;
  qvRectF GetAppearanceRect() const override;
  void Transform(const qvMatrix& matrix) override;
  bool InterpretContent(qvDC& dc, qvPDFCoreObject& stream, qvPDFCoreObject* resources,
                        const qvMatrix& matrix) override;

  // ---- qvObject (text_attributes.cpp) ----
  const AttributeTable& GetAttributeTable() const override;
  void Init() override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;
  bool CopyFrom(qvObject& source) override;

 protected:
  ~qvText() override;

  void DrawContent(qvDC& dc) override;
  std::string_view GetAnnotationSubtype() const override { return "FreeText"; }
  void DescribeAnnotation(qvAnnotationDescription& description) const override;
  bool KeysTellLook() const override { return false; }
  void TransformText(const qvMatrix& matrix) override;
  HRESULT OnGetAttribute(const Attribute& attribute) override;
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  struct Before;
  struct Settings;  // text_settings.h
  struct Rows;

  Settings& NeedSettings() const;
  void DescribeGlyphs();
  void TakeGlyphPositions(bool find_spacing);
  void TakePlaces(std::span<const float> places, bool find_spacing);
  qvPointF GetOrigin() const;
  qvMatrix GetGlyphMove() const;
  void DrawBackground(qvDC& dc) const;
  void DrawCharacters(qvDC& dc) const;
  void DrawGlyphs(qvDC& dc) const;
  bool IsOwnFont(const qvString& key) const;
  bool KeepsGlyphs(const Attribute& attribute, const AttributeValue& value) const;
  bool KeepsPlaces() const;
  bool IsEditedAsTyped() const;
  void StretchGlyphs(const Before& before);
  bool HasToMove(const Before& before, float width) const;
  void LayOutAnew(qvPointF former_origin);
  void FitTo(const qvFormatText& laid_out);
  bool StayInColumn(const qvFormatText& laid_out, float width);
  bool KeepEndOfRow(const qvRectF& former, float width);
  bool HasRoomToWrap(const qvRectF& box) const;
  void ReadFromRight();
  void ConstrainRect(qvRectF& rect) const override;
  void OnColorChanged();
  void OnFontChanged();
  void OnFontIdChanged();
  void FindOwnFont();
  qvRef<qvPDFFont> FindPageFont(const qvString& name);
  void TakePaint(const qvText& other);

  std::shared_ptr<const qvTextGlyphs> glyphs_;  // null: the text is laid out
  qvContentContextRef context_;                 // in which glyphs that are procedures run
  mutable std::unique_ptr<Settings> settings_;
  TextRenderMode mode_ = TextRenderMode::Fill;
  Optimized optimized_ = Optimized::No;
  bool knows_positions_ = true;
};
