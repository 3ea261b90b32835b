/*
 * Rewrites an operator that shows text as a TJ in which codes that stay are written in hex and
 * codes that go become distances. qvRedactGlyphs reads the operands in order and hands them to a
 * ShownArray, which holds distances and spacings back until the next code that stays, or the end,
 * so that neighbours melt into one sum. Finish has to come last, as it writes what is still held
 * back.
 */
#include "report/redaction/text_redaction.h"

#include <cmath>

#include "dc/pdf/content.h"
#include "fonts/font.h"
#include "pdf/syntax/reading/content_lexer.h"
#include "platform/text.h"

namespace {

// The operand of TJ.
class ShownArray {
 public:
  explicit ShownArray(double character_spacing) : character_spacing_(character_spacing) {}

  void AddDistance(double thousandths) {
    // A single infinite or undefined number would spoil the whole sum.
    if (std::isfinite(thousandths)) distance_ += thousandths;
  }
  // In points, for text without a size: no distance moves that, only the spacing behind a glyph.
  void AddSpacing(double points, std::size_t code_length) {
    spacing_ += points;
    code_length_ = code_length;
  }
  void AddCode(std::string_view bytes) {
    WriteSpacing();
    WriteDistance();
    if (!std::exchange(is_in_string_, true)) text_ += '<';
    for (const char byte : bytes)
      AppendHex(text_, static_cast<std::uint8_t>(byte), 2);
  }
  std::string Finish() {
    // A distance behind the last code still counts, since the text that follows may go on from
    // there.
    WriteSpacing();
    WriteDistance();
    return '[' + text_ + (is_in_string_ ? ">] TJ\n" : "] TJ\n");
  }

 private:
  void WriteSpacing() {
    if (spacing_ == 0) return;
    // The array is closed, a code of zeros is shown with the sum as its Tc, and a new array begins
    // under the old Tc. Sums of 1 and 3 points with codes of one byte give "4 Tc" and "<00> Tj".
    if (std::exchange(is_in_string_, false)) text_ += '>';
    text_ += "] TJ\n" + qvExactOperator({std::exchange(spacing_, 0)}, "Tc");
    text_ += '<' + std::string(2 * code_length_, '0') + "> Tj\n";
    text_ += qvExactOperator({character_spacing_}, "Tc") + '[';
  }
  void WriteDistance() {
    if (distance_ == 0) return;
    if (std::exchange(is_in_string_, false)) text_ += '>';
    const double distance = std::exchange(distance_, 0);
    // A '<' or ']' comes next from both callers, so no blank is needed. -550.000000000 ends up as
    // -550.
    WriteNumber(text_, distance, NumberFormat::Fixed(9));
    text_.erase(text_.find_last_not_of('0') + 1);
    if (text_.ends_with('.')) text_.pop_back();
  }

  double character_spacing_;
  std::string text_;
  double distance_ = 0;
  double spacing_ = 0;
  std::size_t code_length_ = 1;
  bool is_in_string_ = false;
};

}  // namespace

std::string qvRedactGlyphs(std::string_view bytes, const qvContentState& state,
                           const std::vector<bool>& goes) {
  std::string result = "\n";
  // The state behind the operator already has the two spacings that it sets, so they are written
  // from there, and its numbers must not count as distances.
  const bool sets_spacing = bytes.ends_with('"');
  if (sets_spacing) {
    result += qvExactOperator({state.word_spacing}, "Tw");
    result += qvExactOperator({state.character_spacing}, "Tc");
  }
  if (sets_spacing || bytes.ends_with('\'')) result += "T*\n";

  const qvPDFFont& font = *state.font;
  ShownArray array(state.character_spacing);
  std::vector<IqvLineFont::Code> codes;
  double last_number = 0;
  qvContentLexer lexer(bytes);
  for (PDFToken token; (token = lexer.NextToken()) != PDFToken::End;) {
    if (token == PDFToken::Integer || token == PDFToken::Real) {
      last_number = sets_spacing ? 0 : lexer.GetNumber().ToDouble();
      array.AddDistance(last_number);
    } else if (token == PDFToken::Keyword && lexer.GetPos() < std::ssize(bytes)) {
      array.AddDistance(-std::exchange(last_number, 0));  // the operand of a stray operator
    }
    if (token != PDFToken::String) continue;
    std::string_view rest = lexer.GetText();
    // Codes of earlier strings stay in the list, so the index runs on through the whole operator,
    // as `goes` does.
    std::size_t index = codes.size();
    for (font.ReadCodes(rest, codes); index < codes.size(); ++index) {
      const std::string_view code = rest.substr(0, font.GetCodeLength(rest));
      rest.remove_prefix(code.size());
      // A code that has no entry in `goes` is taken out, too.
      if (index < goes.size() && !goes[index]) {
        array.AddCode(code);
        continue;
      }
      const double spacing =
          state.character_spacing + (codes[index].blank ? state.word_spacing : 0);
      if (state.font_size == 0) {
        array.AddSpacing(spacing, code.size());
        continue;
      }
      // As the font has written it: readers put a glyph on another pixel for the least difference.
      const double width = std::round(codes[index].advance * 1e6) / 1000;
      // TJ subtracts its numbers, so a gap to the right is negative: a width of 500 and a spacing
      // of 0.6 at size 12 give -500 - 50 = -550.
      array.AddDistance((font.IsUpright() ? width : -width) - 1000 * spacing / state.font_size);
    }
  }
  return result + array.Finish();
}
