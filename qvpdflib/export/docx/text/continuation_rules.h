// What the rules of a continuation share: a run, the paragraph that it may go on with, and what is
// asked about the two. The rules come in a fixed order, and the first that has an answer decides;
// its reason stays with the answer. Those for the paragraph's last line stand in
// same_line_rules.cpp, those for a line below it in new_line_rules.cpp.
#pragma once

#include <optional>

#include "export/docx/text/paragraph.h"

class DocxContinuationRules {
 public:
  DocxContinuation Decide();

 protected:
  using Answer = DocxContinuation::Answer;
  using enum DocxContinuation::Answer;
  using Shapes = DocxContinuation::Shapes;
  // In a reason, "it" is the run.
  struct Ruling {
    Answer answer;
    const char* reason;
  };
  using Verdict = std::optional<Ruling>;  // without one, the next rule is asked

  // Twips.
  static constexpr int same_edge = 5;    // between edges that were meant to be one
  static constexpr int same_place = 20;  // between places that look like one
  static constexpr int touch = 40;       // by which boxes of text may reach into each other
  // Blanks. A wider gap is more than one between two words.
  static constexpr int word_gap = 2;

  DocxContinuationRules(const zwDocxTextWriter& run, const zwDocxParagraph& paragraph);
  ~DocxContinuationRules() = default;

  // Asked when the rules for all lines have no answer.
  virtual Ruling CheckLine() = 0;

  bool IsAcrossSeparator() const;
  bool IsContentsEntry() const;
  bool IsSentenceBreak() const { return run_.StartsSentence() && paragraph_.EndsSentence(); }
  // Nothing but white parts the run from the label before it.
  bool IsFreeAfterLabel() const;
  bool IsCloseGap(int gap) const;
  bool IsPlacedOnly() const;  // the options want nothing to flow
  static bool AreAllRules(const Shapes& shapes);
  static DocxBox BoxAround(const Shapes& shapes);

  const zwDocxTextWriter& run_;
  const zwDocxParagraph& paragraph_;
  const zwDocxPageLayout& page_;
  const zwDocxTextWriter& first_ = paragraph_.FirstRun();
  const zwDocxTextWriter& last_ = paragraph_.LastRun();
  const DocxBox box_ = run_.bounds;
  const int blank_ = paragraph_.averageSpaceWidth;
  const int spacing_limit_;  // the widest gap within a line of text
  const int gap_right_ = std::max(box_.left - paragraph_.bounds.right, 0);
  const int gap_left_ = std::max(paragraph_.bounds.left - box_.right, 0);

  DocxContinuation found_;
  Shapes& between_ = found_.between_runs;
  Shapes& recorded_ = found_.between_lines;

 private:
  Verdict CheckSurroundings() const;
  bool IsBesideScript() const;
  bool HasParagraphInTheWay() const;
  bool IsTextOfLabel() const;
  bool GoesOnTurned() const;
};

// The run is on the baseline of the paragraph's last one.
DocxContinuation zwDocxContinueOnLine(const zwDocxTextWriter& run,
                                      const zwDocxParagraph& paragraph);
// It isn't.
DocxContinuation zwDocxContinueBelow(const zwDocxTextWriter& run, const zwDocxParagraph& paragraph);
