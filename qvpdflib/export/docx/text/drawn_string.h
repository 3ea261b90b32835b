// The characters that one call has drawn, at their places along the baseline, and the runs that
// they make. Turned text is measured as if the page were turned so that it is level.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "export/docx/text/text_writer.h"

class zwDocxDrawnString {
 public:
  // The runs are copies of the model, which has format, heights and baseline but no text.
  zwDocxDrawnString(const zwDocxTextWriter& model, float em) : model_(model), em_(em) {}

  const zwDocxTextWriter& Model() const { return model_; }
  bool IsEmpty() const { return characters_.empty(); }
  // What one glyph stands for; its characters share the width.
  void AddGlyph(std::u16string_view text, float start, float width);
  // One that takes what room there is.
  void AddBlank() {
    if (!IsEmpty()) characters_.push_back({u' ', characters_.back().End(), 0});
  }
  // Whether a glyph that starts there lies well before the last one.
  bool StepsBack(float start) const;

  // An accent that is set as a glyph of its own, before or after its letter. The first gives it up
  // and answers its combining form when it lies over that stretch, else 0; the second takes it.
  char16_t TakeAccentOver(float start, float width);
  bool PutAccent(char16_t mark, float middle);
  // For a rule as wide as that sign, which follows the last character or a blank after it.
  bool PutUnderscore(float start, float width);

  // From the left. Gaps between words become blanks, and wide ones part the runs.
  std::vector<std::unique_ptr<zwDocxTextWriter>> MakeRuns() const;

 private:
  struct Character {
    char16_t unit;
    float start;
    float width;
    float End() const { return start + width; }
  };
  float MeasureLetterSpacing() const;
  float MeasureTightening() const;
  std::u16string GetWordFrom(const Character& first) const;

  zwDocxTextWriter model_;
  float em_;  // along the line
  std::vector<Character> characters_;
};
