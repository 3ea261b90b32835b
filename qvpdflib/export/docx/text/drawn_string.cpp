/*
 * Gathers the glyphs of a drawn string as characters with a start and a width, and turns them into
 * runs. AddGlyph spells out each glyph, while the accent and underscore methods fit in signs that
 * were drawn separately; these look at the last character, so the calls must come in drawing
 * order. MakeRuns then measures the gaps between the characters and decides for each whether it is
 * nothing, a blank or the start of another run. It leaves the characters as they are.
 */
#include "export/docx/text/drawn_string.h"

#include <algorithm>
#include <cmath>

#include "core/text/written_number.h"
#include "export/docx/text/characters.h"
#include "fonts/glyph_gaps.h"
#include "fonts/glyph_text.h"
#include "fonts/spaced_letters.h"
#include "platform/text.h"
#include "report/text/layout/visual_order.h"

namespace {

// Reverses the stretch from the first right-to-left letter to the last, with the marks behind that
// one; what stands outside keeps its place. The text must have such a letter, or first would lie
// behind end and the range would be invalid.
std::u16string WithWordsTurned(std::u16string_view text) {
  std::u16string turned(text);
  const auto first = std::ranges::find_if(turned, qvIsRightToLeft);
  auto end = std::find_if(turned.rbegin(), turned.rend(), qvIsRightToLeft).base();
  end = std::find_if_not(end, turned.end(), zwDocxIsMark);
  std::reverse(first, end);
  return turned;
}

// The accent is judged by how far its middle is from that of the letter: 105 over a letter from
// 100 with a width of 8 is 1 off.
bool LiesOver(float middle, float start, float width) {
  return qvIsAccentOverLetter(middle - (start + width / 2), width);
}

}  // namespace

void zwDocxDrawnString::AddGlyph(std::u16string_view text, float start, float width) {
  // A glyph tells its letters as they are typed; a run holds them from the left.
  std::u16string turned;
  // text is a view, so turned has to live until the end of the method to hold the letters it
  // points to.
  if (std::ranges::any_of(text, qvIsRightToLeft))
    text = turned = WithWordsTurned(qvSpellArabic(text));
  text = qvSpellLigature(text);
  // A mark takes no room: it sits at the end of the character before it with a width of 0. At the
  // start of a string it has none to sit on and is treated like a letter.
  if (text.size() == 1 && zwDocxIsMark(text[0]) && !IsEmpty()) {
    characters_.push_back({text[0], characters_.back().End(), 0});
    return;
  }
  // The letters of a ligature share its width evenly: "fi" with a width of 10 gives two letters of
  // 5.
  const float share = width / static_cast<float>(text.size());
  for (const char16_t unit : text) {
    // Control characters and no-break spaces become plain blanks here, so the other methods need
    // to test for u' ' alone.
    const bool is_blank = unit <= u' ' || unit == u'\u00A0' || unit >= 0xFFFE;
    characters_.push_back({is_blank ? u' ' : qvSpellHyphen(unit), start, share});
    start += share;
  }
}

// Compares with the last character that is neither blank nor mark. With an em of 10 and that one
// at 50, a glyph at 47 steps back and one at 49 doesn't. If there is none among the last 1000, the
// answer is no.
bool zwDocxDrawnString::StepsBack(float start) const {
  constexpr std::size_t most_blanks = 1000;  // each glyph asks
  const auto end =
      characters_.rbegin() + static_cast<std::ptrdiff_t>(std::min(characters_.size(), most_blanks));
  const auto last = std::find_if(characters_.rbegin(), end, [](const Character& c) {
    return c.unit != u' ' && !zwDocxIsMark(c.unit);
  });
  return last != end && start < last->start - 0.2f * em_;
}

// For an accent that was drawn before its letter. The accent is taken out of the string, so the
// caller has to put the returned mark behind the letter or it is lost. 0 means that nothing was
// taken.
char16_t zwDocxDrawnString::TakeAccentOver(float start, float width) {
  if (IsEmpty()) return 0;
  const Character accent = characters_.back();
  const char16_t mark = qvMarkOfAccent(accent.unit);
  if (mark == 0 || !LiesOver(accent.start + accent.width / 2, start, width)) return 0;
  characters_.pop_back();
  return mark;
}

// For an accent that is drawn after its letter. On false the string is unchanged.
bool zwDocxDrawnString::PutAccent(char16_t mark, float middle) {
  if (IsEmpty()) return false;
  const Character letter = characters_.back();
  if (letter.unit == u' ' || qvMarkOfAccent(letter.unit) != 0 ||
      !LiesOver(middle, letter.start, letter.width))
    return false;
  characters_.push_back({mark, letter.End(), 0});
  return true;
}

// Takes a short drawn rule for an underscore. With an em of 10, a character that ends at 100 and a
// rule from 100.5 with a width of 5, the margin is 0.5, and the underscore starts at 100 with a
// width of 5.9.
bool zwDocxDrawnString::PutUnderscore(float start, float width) {
  if (IsEmpty() || width < 0.25f * em_ || width > 0.55f * em_) return false;
  const float gap = start - characters_.back().End();
  if (gap < -0.05f * em_ || gap > 0.7f * em_) return false;
  // The rule is narrower than the room that it is set in.
  const float margin = std::clamp(gap, 0.0f, 0.1f * em_);
  AddGlyph(u"_", start - margin, width + margin + 0.04f * em_);
  return true;
}

// Counts just the gaps between two letters that have a case; ToUpper lets small letters pass the
// test as well. A result of 0.03 em or less is taken as no spacing.
float zwDocxDrawnString::MeasureLetterSpacing() const {
  std::vector<float> gaps;
  for (std::size_t i = 1; i < characters_.size(); ++i) {
    const Character &before = characters_[i - 1], &letter = characters_[i];
    if (zwDocxIsUpper(ToUpper(before.unit)) && zwDocxIsUpper(ToUpper(letter.unit)))
      gaps.push_back(letter.start - before.End());
  }
  const float spacing = qvLetterSpacingOf(std::move(gaps), em_);
  return spacing > 0.03f * em_ ? spacing : 0;
}

float zwDocxDrawnString::MeasureTightening() const {
  std::vector<qvLetterGap> gaps;
  for (std::size_t i = 1; i < characters_.size(); ++i) {
    const Character &before = characters_[i - 1], &letter = characters_[i];
    if (before.unit != u' ' && letter.unit != u' ')
      gaps.push_back({.room = (letter.start - before.End()) / em_});
  }
  return qvTighteningOf(gaps) * em_;
}

// first must be an element of characters_, as the loop walks on from its address. The word ends at
// a blank or at a gap wide enough for one.
std::u16string zwDocxDrawnString::GetWordFrom(const Character& first) const {
  std::u16string word;
  const Character* last = &first;
  for (const Character* next = last; next <= &characters_.back() && next->unit != u' ' &&
                                     !qvIsBlankGap(next->start - last->End(), em_);
       last = next++)
    word += next->unit;
  return word;
}

// Each character put into a run adds one entry to advances and to naturalAdvances, and the
// advances added up lead from the left edge of the run to its right edge. A string of blanks alone
// gives no runs.
std::vector<std::unique_ptr<zwDocxTextWriter>> zwDocxDrawnString::MakeRuns() const {
  std::vector<std::unique_ptr<zwDocxTextWriter>> runs;
  const float letter_spacing = MeasureLetterSpacing();
  const float tightening = MeasureTightening();
  const int blank = model_.metrics.blank;
  const Character* previous = nullptr;
  for (const Character& character : characters_) {
    if (character.unit == u' ') continue;
    const int left = zwDocxRoundToTwips(character.start);
    const int right = std::max(zwDocxRoundToTwips(character.End()), left);
    // Blanks are skipped above and counted here by position: in "a  b" the letters have the
    // indexes 0 and 3, which makes 2 blanks.
    const int blanks =
        static_cast<int>(&character - (previous ? previous + 1 : characters_.data()));
    // The first character gets a gap of 0, so the test for cells below stops before it asks for
    // runs.back(), which doesn't exist yet.
    const float gap = previous ? character.start - previous->End() - letter_spacing : 0;
    // With a blank of 50, a gap over 200 splits the run where blanks were drawn, and one over 99
    // where none were. Numbers in columns split from 1.5 blanks on.
    const bool is_wide = gap > static_cast<float>(blanks > 0 ? 4 * blank : 2 * blank - 1);
    // Numbers that stand in columns keep their places.
    const bool is_cell =
        2 * gap > static_cast<float>(3 * blank) &&
        qvIsNumberInTable(
            std::u16string_view(runs.back()->text).substr(runs.back()->text.rfind(u' ') + 1)) &&
        qvIsNumberInTable(GetWordFrom(character));
    const bool is_aligned = gap > static_cast<float>(3 * blank) && model_.IsBelowTabStop(left);
    if (!previous || is_wide || is_cell || is_aligned) {
      if (previous) runs.back()->splitDone = true;
      zwDocxTextWriter& run = *runs.emplace_back(std::make_unique<zwDocxTextWriter>(model_));
      run.bounds.left = run.bounds.right = left;
      run.splitDone = previous != nullptr;
      if (is_aligned) run.tabStopX = left;
      run.characterSpacing += zwDocxRoundToTwips(letter_spacing);
      if (!previous && blanks > 0)
        run.leadingBlankWidth = std::max(left - zwDocxRoundToTwips(characters_[0].start), 0);
    } else if (zwDocxTextWriter& run = *runs.back();
               qvIsBlankGap(gap + tightening, em_, blanks > 0)) {
      // A gap can count as a blank though none was drawn, hence at least 1. The room is shared out
      // without loss: 100 over 3 blanks gives 33, 33 and 34.
      const int count = std::max(blanks, 1), room = left - run.bounds.right;
      for (int i = 0; i < count; ++i) {
        run.text += u' ';
        run.advances.push_back(room * (i + 1) / count - room * i / count);
        run.naturalAdvances.push_back(blank);
      }
    } else {
      // Too narrow for a blank, the distance goes to the character before, so that the advances
      // still lead to the right place. Blanks drawn in it are dropped.
      run.advances.back() += left - run.bounds.right;
    }
    zwDocxTextWriter& run = *runs.back();
    run.text += character.unit;
    run.advances.push_back(right - left);
    run.naturalAdvances.push_back(right - left);
    run.bounds.right = right;
    previous = &character;
  }
  // The last character is a blank if it isn't the previous one. The width is at least 1, so that
  // even a blank without width leaves a trace.
  if (previous && previous != &characters_.back()) {
    runs.back()->trailingBlankWidth =
        std::max(zwDocxRoundToTwips(characters_.back().End()) - runs.back()->bounds.right, 1);
  }
  for (const auto& run : runs) {
    run->tightening = zwDocxRoundToTwips(tightening);
    // Glyphs that step back can leave the right edge left of the left one. This has to be mended
    // before firstBounds copies the box and adds the outer blanks.
    run->bounds.right = std::max(run->bounds.right, run->bounds.left);
    run->firstBounds = run->bounds;
    run->firstBounds.left -= run->leadingBlankWidth;
    run->firstBounds.right += run->trailingBlankWidth;
  }
  return runs;
}
