// Whether a run goes on with a paragraph (zwDocxTextWriter::ContinuesParagraph), and what both
// learn from it. The question changes nothing; that is left to Apply.
#pragma once

#include <vector>

class zwDocxParagraph;
class zwDocxShapeWriter;
class zwDocxTextWriter;

struct DocxContinuation {
  enum class Answer { Joins, TryAnother, StartsParagraph };
  using Shapes = std::vector<zwDocxShapeWriter*>;

  Answer answer = Answer::TryAnother;
  const char* reason = "";  // of the rule that gave the answer
  // The run stands a little off the line that it joins: one of them takes the other's baseline.
  enum class Baseline { Stays, OfLine, OfRun };
  Baseline baseline = Baseline::Stays;
  int tab_gap = 0;  // the run begins at a tab stop, behind so wide a gap
  Shapes between_runs = {};
  Shapes between_lines = {};
  zwDocxShapeWriter* separating_rule = nullptr;  // between the run and the paragraph

  void Apply(zwDocxTextWriter& run, zwDocxParagraph& paragraph) const;
};
