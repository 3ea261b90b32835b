// Reads a content stream: page, form, cell of a pattern, soft mask, or glyph of a Type 3 font. It
// follows the graphics state and hands each element to a target. What makes no sense is passed over
// and reported to the document; where the data itself is damaged, so is the noise behind it.
#pragma once

#include <array>
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "colorspace/ext_gstate.h"
#include "colorspace/shadings/shading.h"
#include "dc/text/glyph_outlines.h"
#include "pdf/syntax/reading/content_lexer.h"
#include "report/content/reading/content_brushes.h"
#include "report/content/reading/content_context.h"
#include "report/content/reading/content_operator.h"
#include "report/content/reading/content_target.h"

class qvContentInterpreter {
 public:
  // The resources must outlive the interpreter. Names that they don't have are looked up among
  // those of the page.
  qvContentInterpreter(qvContentContextRef context, IqvContentTarget& target,
                       const qvResourceMap& resources, qvContentState state);

  // A follower hears of each operator when that is done. One without a name is what was left out
  // because its data is damaged.
  using Follower = std::function<void(const qvContentOperator&)>;
  void Run(ByteView content, const Follower& follower = {});
  // Does the same for a form: its matrix, box and group count.
  void DrawForm(qvPDFImage& form);
  // Colours that the content sets are ignored: for glyphs and patterns that take the colour of
  // what they are used for.
  void KeepColors() { keeps_colors_ = true; }
  // What lies in hidden layers comes to the target too.
  void ShowAllLayers() { shows_all_layers_ = true; }

  // False once something was left out because it went beyond the limits.
  bool IsComplete() const { return is_complete_; }
  // True once damaged data was skipped, of which other readers may show more.
  bool HasSkippedDamage() const { return has_skipped_damage_; }
  const qvContentState& GetState() const { return state_; }
  const qvMatrix& GetTextMatrix() const { return text_matrix_; }
  const qvMatrix& GetLineMatrix() const { return line_matrix_; }
  // Will the end of the text object narrow the clip?
  bool HasTextClip() const { return has_text_clip_; }

 private:
  // A token that stands before its operator.
  struct Operand {
    PDFToken token = PDFToken::End;
    std::string_view text = {};
    double number = 0;
  };

  // ---- Operands and operators ----
  // An operator as a number, so that a switch finds it.
  static constexpr std::uint32_t Word(std::string_view text) {
    std::uint32_t word = 0;
    for (const char c : text)
      word = word << 8 | static_cast<std::uint8_t>(c);
    return word;
  }
  void Push(const qvContentLexer& lexer, ByteView content);
  bool SkipInsideArray(std::string_view word);
  void ClearOperands();
  double LastNumber() const;  // 0 when it is missing
  std::vector<float> AllNumbers() const;
  // The last operands, as many as there is room for; false when there are fewer numbers.
  template <std::size_t count>
  bool Numbers(std::array<double, count>& numbers);
  std::string_view LastName() const;
  void Execute(std::string_view word);
  // Each answers false when the operator is none of its own.
  bool BuildPath(std::uint32_t word);
  bool FinishPath(std::uint32_t word);
  bool ChangeState(std::uint32_t word);
  bool ChangeColor(std::uint32_t word);
  bool ChangeText(std::uint32_t word);
  bool ShowText(std::uint32_t word);
  bool CallOther(std::uint32_t word);
  template <class T>
  T* Find(std::string_view name, ResourceType type) const;
  using enum qvContentProblem;
  void Report(qvContentProblem problem, std::string_view name) { context_->Report(problem, name); }
  void ReportTooMuch(std::string_view name);
  bool IsTimeOver();
  bool SkipDamage(qvContentLexer& lexer, ByteView content);
  void LookForLostEnd(std::size_t length);

  // ---- State ----
  void Save();
  void Restore();
  void SetDashes(std::vector<float> lengths, float phase);
  void ApplyExtendedState(const qvPDFExtGState& extended);

  // ---- Colours ----
  void SetDeviceColor(qvContentPaint& paint, qvPDFColorSpace::Family family, std::size_t count);
  void SetColorSpace(qvContentPaint& paint);
  void SetColor(qvContentPaint& paint);
  void SetPattern(qvContentPaint& paint);
  void SetComponents(qvContentPaint& paint, std::vector<float> components);

  // ---- Paths ----
  qvPointF ToPage(double x, double y) const;
  void MovePath(const qvMatrix& ctm);
  void NarrowClip(const qvPathRef& path, FillRule rule);
  void PaintPath(FillRule rule, bool fills, bool strokes);

  // ---- Text ----
  void SetFont(std::string_view name, double size);
  void SetTextMatrix(const qvMatrix& matrix) { text_matrix_ = line_matrix_ = matrix; }
  void MoveLine(double x, double y);
  void ShowOperands();  // strings, and distances between them
  void AddCodes(std::string_view bytes);
  void DrawCodes();
  void DrawWithPatternedOutline(const qvContentText& text);
  void EndText();

  // ---- Other contents ----
  void DrawObject(std::string_view name);
  void ReadInlineImage(qvPDFLexer& lexer, ByteView content);
  void DrawImage(qvPDFImage& image);
  void DrawShading(qvPDFShading& shading);
  // Fills what the drawing paints in the box: for patterns on anything but areas.
  void FillShape(const qvFill& fill, float opacity, qvRef<IqvSoftMask> shape);
  void BeginMarkedContent();
  std::optional<std::u16string> FindActualText() const;
  void EndMarkedContent();
  bool IsHidden() const { return hidden_ != 0 && !shows_all_layers_; }

  qvContentContextRef context_;
  IqvContentTarget& target_;
  const qvResourceMap& resources_;

  qvContentState state_;
  qvMatrix base_;  // of the beginning: patterns count from there
  std::vector<qvContentState> saved_;
  std::size_t lost_saves_ = 0;  // beyond the deepest nesting
  bool is_complete_ = true;
  bool has_skipped_damage_ = false;
  bool keeps_colors_ = false;
  bool makes_sense_ = true;  // what the last operator says
  bool is_known_ = true;     // that operator itself
  // What was done since the last look at the clock, in plain operators. Painting, and whatever may
  // read an object, can cost as much as thousands.
  static constexpr std::size_t work_between_looks = 1024;
  mutable std::size_t work_ = 0;
  bool in_knockout_ = false;  // what is drawn takes the place of what lies below it in its group
  std::size_t tolerant_sections_ = 0;  // in which unknown operators are to be expected

  std::vector<Operand> operands_;
  std::deque<std::string> texts_;  // of operands that differ from the content's bytes
  std::size_t text_count_ = 0;

  qvPathBuilder path_;
  FillRule clip_rule_ = FillRule::Winding;
  bool clips_ = false;

  qvMatrix text_matrix_;
  qvMatrix line_matrix_;
  std::vector<IqvLineFont::Code> codes_;
  std::vector<qvPointF> places_;
  qvGlyphOutlines text_clip_;
  bool has_text_clip_ = false;

  std::vector<bool> marks_;  // open marked contents: does it hide what it holds?
  std::size_t hidden_ = 0;
  std::size_t actual_text_depth_ = 0;  // of the mark that has one; 0 = none
  bool shows_all_layers_ = false;
};

template <std::size_t count>
bool qvContentInterpreter::Numbers(std::array<double, count>& numbers) {
  if (operands_.size() < count) {
    makes_sense_ = false;
    return false;
  }
  const Operand* operand = operands_.data() + operands_.size() - count;
  for (double& number : numbers)
    number = (operand++)->number;
  return true;
}

template <class T>
T* qvContentInterpreter::Find(std::string_view name, ResourceType type) const {
  work_ += work_between_looks;
  qvPDFResource* resource = resources_.Lookup(name, type);
  if (!resource) resource = context_->GetResources().Lookup(name, type);
  return dynamic_cast<T*>(resource);
}
