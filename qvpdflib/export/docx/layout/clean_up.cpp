// Makes a page's runs and shapes fit for paragraphs.
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/decorations.h"
#include "export/docx/structure/links.h"
#include "platform/units.h"
#include "report/content/targets/repeated_text.h"

namespace {

bool AreRunsSingleCharacters(const zwDocxElementList<zwDocxTextWriter>& runs) {
  const auto end =
      runs.begin() + static_cast<std::ptrdiff_t>(std::min<std::size_t>(runs.size(), 20));
  return std::all_of(runs.begin(), end, [](auto* run) { return run->text.size() <= 1; });
}

void JoinCharacterRuns(zwDocxElementList<zwDocxTextWriter>& runs) {
  zwDocxTextWriter* word = nullptr;
  for (zwDocxTextWriter* run : runs) {
    const int gap = word ? run->bounds.left - word->bounds.right : 0;
    const int blank = run->metrics.blank;
    run->detached = word && word->runStyle == run->runStyle && word->IsSameBaseline(*run) &&
                    gap > -blank && gap < 2 * blank && word->rotation == 0 && run->rotation == 0 &&
                    word->script == run->script && word->hyperlink == run->hyperlink &&
                    !word->HasMarker() && !word->IsCellBefore(*run);
    if (run->detached) {
      word->Append(*run, gap > blank / 2 || word->trailingBlankWidth != 0);
    } else {
      word = run;
    }
  }
  runs.RemoveDetached();
}

void RemoveOverprints(zwDocxElementList<zwDocxTextWriter>& runs) {
  zwDocxTextWriter* kept = nullptr;
  for (zwDocxTextWriter* run : runs) {
    if (kept && run->IsDuplicateOf(*kept)) {
      // A shadow lies below its text and has another colour; bold type has the same.
      if (run->drawOrder > kept->drawOrder && run->textColor != kept->textColor) {
        std::exchange(kept, run)->detached = true;
        continue;
      }
      if (run->text.size() > kept->text.size()) std::swap(kept, run);
      kept->bold = kept->bold || run->textColor == kept->textColor;
      kept->RegisterRunStyle();
      run->detached = true;
    } else if (kept && kept->text == run->text && kept->OverlapKind(*run)) {
      (kept->baseline < run->baseline ? run : kept)->detached = true;
    }
    if (!run->detached) kept = run;
  }
  runs.RemoveDetached();
}

// Copies may be cut in other places, or be drawn between other lines.
void RemoveRepeatedText(zwDocxElementList<zwDocxTextWriter>& runs) {
  qvRepeatedText text;
  for (const zwDocxTextWriter* run : runs) {
    // An index may stand below an exponent that says the same.
    text.StartRun(true);
    if (run->rotation != 0 || run->script != 0 || run->advances.size() != run->text.size())
      continue;
    const auto baseline = static_cast<float>(run->baseline);
    auto left = static_cast<float>(run->bounds.left);
    for (std::size_t i = 0; i < run->text.size(); ++i) {
      const float right = left + static_cast<float>(run->advances[i]);
      if (run->text[i] != u' ')
        text.AddLetter({&run->text[i], 1}, {left, baseline}, {right, baseline},
                       qvPointsToTwips(run->fontSize));
      left = right;
    }
  }
  const std::vector<bool> is_repeat = text.Find();
  for (std::size_t i = 0; i < runs.size(); ++i)
    runs[i]->detached = is_repeat[i];
  runs.RemoveDetached();
}

// Its text begins with the highest run at its right, which may reach a little above it.
void DetectDropCapital(zwDocxTextWriter& letter) {
  if (letter.text.size() != 1 || letter.text[0] < u'A' || letter.text[0] > u'Z' ||
      letter.rotation != 0)
    return;
  const DocxBox& box = letter.bounds;
  zwDocxTextWriter* const text = letter.layout->runs.FindFirst(
      {box.right, box.top, box.right + letter.metrics.wide, box.bottom},
      [&](const zwDocxTextWriter& run) {
        return letter.fontSize > 2 * run.fontSize && run.rotation == 0 && !run.dropCapPartner &&
               run.baseline > box.top && run.bounds.bottom < letter.baseline &&
               run.bounds.left > box.CenterX() &&
               run.bounds.left - box.right < 4 * run.metrics.blank;
      });
  if (!text) return;
  letter.dropCapital = true;
  letter.dropCapPartner = text;
  text->dropCapPartner = &letter;
}

// The text that a small sign stands in or behind. High ones reach into the line above, too.
zwDocxTextWriter* FindTextOfScript(const zwDocxTextWriter& mark) {
  const DocxBox& box = mark.bounds;
  const auto takes_it = [&](const zwDocxTextWriter& run) {
    return run.textHeight > mark.textHeight && run.rotation == 0 && run.script == 0 &&
           run.bounds.left < box.left && !run.dropCapital && mark.IsScriptOf(run);
  };
  const std::vector<zwDocxTextWriter*> texts = mark.layout->runs.Collect(
      {box.left - mark.metrics.wide, box.top, box.left, box.bottom}, takes_it);
  const auto nearest = std::ranges::min_element(texts, {}, [&](const zwDocxTextWriter* run) {
    return std::pair(std::abs(run->baseline - mark.baseline), -run->bounds.right);
  });
  return nearest == texts.end() ? nullptr : *nearest;
}

// Some programs draw the marks of footnotes after their lines, or after the whole page.
void DetectLateScript(zwDocxTextWriter& mark) {
  constexpr std::size_t longest = 4;
  if (mark.script != 0 || mark.rotation != 0 || mark.text.size() > longest) return;
  const int middle = mark.bounds.CenterX();
  zwDocxTextWriter* text = FindTextOfScript(mark);
  if (text && text->bounds.right > middle) {
    // It stands over the gap between two words.
    const std::size_t index = text->CountCharactersBefore(middle);
    const std::size_t blank = text->text.find(u' ', index - std::min<std::size_t>(index, 1));
    if (blank > index) return;
    zwDocxTextWriter& rest = *text;
    text = mark.layout->SplitRun(rest, blank);
    // What looked like a blank was only the room for it.
    if (rest.bounds.left - mark.bounds.right < rest.metrics.blank / 2) rest.leadingBlankWidth = 0;
  }
  if (!text || !mark.BecomeScriptOf(*text)) return;
  mark.marker.reset();
  mark.RegisterRunStyle();
}

// From one side of the box to the other, as a rule that a title stands in.
bool RunsThrough(const DocxBox& rule, const DocxBox& box) {
  const bool is_level = rule.left < box.left && rule.right > box.right;
  const bool is_upright = rule.top < box.top && rule.bottom > box.bottom;
  return (is_level && rule.top > box.top && rule.bottom < box.bottom) ||
         (is_upright && rule.left > box.left && rule.right < box.right);
}

// Nobody sees what is painted over, but it would look like the ground of the text.
bool IsPaintedOver(const zwDocxShapeWriter& shape) {
  const auto hides_it = [&](const zwDocxShapeWriter& other) {
    return other.drawOrder > shape.drawOrder && other.IsOpaqueBox() &&
           other.fill_color != shape.fill_color && other.bounds.Contains(shape.bounds);
  };
  return shape.IsOpaqueBox() && !shape.IsRule() && shape.layout->shapes.Any(shape.bounds, hides_it);
}

// A white box behind text, unless it covers what was painted before it.
bool IsIdleBackground(const zwDocxShapeWriter& box) {
  const auto is_covered = [&](const zwDocxShapeWriter& other) {
    if (other.drawOrder > box.drawOrder || other.IsPlainBox()) return false;
    return RunsThrough(other.bounds, box.bounds) ||
           (!other.IsRule() && (other.IsPicture() || other.fill_color != qvNoColor));
  };
  return box.IsSmallRectangle(0, 0) && box.IsPlainBox() && box.layout->runs.Any(box.bounds) &&
         !box.layout->shapes.Any(box.bounds.Inflated(-20), is_covered);
}

// Cells that are close to each other arrive as one run, but a rule between them shows.
void SplitAtCellRules(zwDocxTextWriter& run) {
  if (run.rotation != 0 || run.text.find(u' ') == run.text.npos) return;
  const int middle = run.bounds.CenterY();
  const auto parts_cells = [&](const zwDocxShapeWriter& shape) {
    return shape.IsVerticalRule(run.textHeight * 5 / 4);
  };
  std::vector<zwDocxShapeWriter*> rules =
      run.layout->shapes.Collect({run.bounds.left, middle, run.bounds.right, middle}, parts_cells);
  std::ranges::sort(rules, {}, [](const auto* rule) { return rule->bounds.left; });
  for (const zwDocxShapeWriter* rule : rules) {
    const int x = rule->bounds.CenterX();
    int end = run.bounds.left;
    for (std::size_t i = 0; i < run.text.size() && end < x; ++i) {
      const int start = std::exchange(end, end + run.advances[i]);
      if (end < x || run.text[i] != u' ' || 2 * (end - start) < 3 * run.metrics.blank) continue;
      run.layout->SplitRun(run, i);
      break;
    }
  }
}

// Text that stands upside down is written level, so its lines take the places that they have for a
// reader who turns the page around, and so does what was drawn among them.
void TurnUpright(zwDocxPageLayout& page) {
  const auto is_upside_down = [](const zwDocxTextWriter* run) {
    return std::abs(run->rotation) == 180;
  };
  DocxBox all;
  for (const zwDocxTextWriter* run : page.runs) {
    if (is_upside_down(run)) all = all.United(run->bounds);
  }
  if (all.IsEmpty() || page.runs.Any(all, [&](const auto& run) { return !is_upside_down(&run); }))
    return;
  const auto get_shift = [&](const DocxBox& box) {
    return qvPoint{all.left + all.right - box.left - box.right,
                   all.top + all.bottom - box.top - box.bottom};
  };
  for (zwDocxTextWriter* run : page.runs) {
    if (!is_upside_down(run)) continue;
    const qvPoint shift = get_shift(run->bounds);
    run->Offset(shift.x, shift.y);
    run->baseline += shift.y;
    run->rotation = 0;
  }
  for (zwDocxShapeWriter* shape : page.shapes) {
    if (!all.Inflated(page.default_margin / 4).Contains(shape->bounds)) continue;
    const qvPoint shift = get_shift(shape->bounds);
    shape->bounds = shape->bounds.Moved(shift.x, shift.y);
    for (DocxPathPoint& point : shape->points) {
      point.x = static_cast<std::int16_t>(1000 - point.x);
      point.y = static_cast<std::int16_t>(1000 - point.y);
    }
  }
  page.shapes.Refresh();
}

}  // namespace

void zwDocxPageLayout::CleanUpRunsAndShapes() {
  if (!runs.empty()) {
    for (zwDocxTextWriter* run : runs) {
      if (run->rotation == 0) run->ClampToPage();
    }
    if (AreRunsSingleCharacters(runs)) JoinCharacterRuns(runs);
    if (options.MergeShapeLines) {
      zwDocxShapesGroupWriter::MergeRules(*this, false);
      zwDocxShapesGroupWriter::MergeRules(*this, true);
    }
    runs.Sort(zwDocxRowOrder());
    RemoveOverprints(runs);
    RemoveRepeatedText(runs);
    const std::vector<zwDocxTextWriter*> drawn(runs.begin(), runs.end());
    for (std::size_t i = 0; i < drawn.size() && HasTimeFor(i); ++i)
      DetectLateScript(*drawn[i]);
    for (std::size_t i = 0; i < drawn.size() && HasTimeFor(i); ++i)
      SplitAtCellRules(*drawn[i]);
    for (std::size_t i = 0; i < runs.size() && HasTimeFor(i); ++i)
      DetectDropCapital(*runs[i]);
    zwDocxGenerateTextDecorations(*this);
    for (std::size_t i = 0; i < shapes.size() && HasTimeFor(i); ++i)
      shapes[i]->detached = IsPaintedOver(*shapes[i]);
    shapes.RemoveDetached();
    for (zwDocxShapeWriter* shape : shapes)
      shape->detached = IsIdleBackground(*shape);
    shapes.RemoveDetached();
  }
  if (options.GenerateHyperlinks) package.Links().ApplyLinkAreas(*this);
  TurnUpright(*this);
  runs.Refresh();
}

void zwDocxPageLayout::DetectRuling() {
  const int half = PageWidth() / 2;
  const auto is_long_rule = [&](const zwDocxShapeWriter* shape) {
    return shape->IsHorizontalRule(half + 1) || shape->IsVerticalRule(half + 1);
  };
  is_ruled = !runs.empty() && std::ranges::count_if(shapes, is_long_rule) >= 6;
}
