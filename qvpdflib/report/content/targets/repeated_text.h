// Pages set words again to make them look bold, to give them an outline or a shadow; and the unseen
// words of a scan may lie where the page shows them itself. Who reads a page takes them once.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "report/content/targets/glyph_place.h"

// Whether each of these boxes of runs, as high as their letters, has another one on it. Others need
// no look at their letters.
std::vector<bool> qvFindOverlaps(std::span<const qvRectF> boxes);

class qvRepeatedText {
 public:
  // What is drawn in one go. Its letters come from the first to the last, without blanks.
  void StartRun(bool is_visible) { runs_.push_back({letters_.size(), is_visible}); }
  void AddLetter(std::u16string_view text, qvPointF start, qvPointF end, float size);
  void AddLetters(const qvContentText& text, TextRenderMode mode);

  // For each run, whether others say the same there. Of several that do, the last one stays.
  std::vector<bool> Find() const;

 private:
  // Or a word.
  struct Letter {
    std::size_t text;  // its hash
    qvPointF start;
    qvPointF end;
    float size;
  };
  using Letters = std::span<const Letter>;
  struct Run {
    std::size_t first_letter;
    bool is_visible;
  };
  // Runs that go on with each other, by their numbers.
  struct Line {
    std::vector<std::size_t> runs;
    std::vector<Letter> letters;
    bool is_visible;
  };
  class Spots;

  Letters LettersOf(std::size_t run) const;
  std::vector<Line> FindLines(std::vector<bool>& is_repeat) const;
  static bool IsSameRun(Letters a, Letters b);
  static bool GoesOn(const Letter& last, const Letter& next);
  static bool HasLetters(const Spots& spots, Letters letters);
  static bool HasWords(const Spots& spots, Letters words);
  static bool AreCovered(const Spots& places, Letters words);
  static std::vector<Letter> WithoutTexts(std::vector<Letter> letters);
  static std::vector<Letter> JoinWords(Letters letters);

  std::vector<Run> runs_;
  std::vector<Letter> letters_;
};
