/*
 * Reads a picture as it stands and, while more than a tenth of the letters are doubtful, again
 * after turning it, merging the lines that make sense. Turned pictures carry a matrix that takes
 * the places of their words back. Lines aren't marked in a list of words: they are found again by
 * comparing the enclosing boxes of neighbours, so the words of a line must stay side by side.
 * Finished lists are judged by the same lines, letters and confidences when marks are dropped or
 * guesses are looked for.
 */
#include "imaging/ocr/turned_reading.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>
#include <utility>

#include "imaging/ocr/dotted_lines.h"
#include "imaging/ocr/hidden_ink.h"
#include "platform/canvas/canvas.h"
#include "platform/rounding.h"
#include "platform/text.h"

namespace {

// Percent. Lines that are read the wrong way up reach some 40, those of a poor scan 70.
constexpr float least_confidence = 60;

struct TurnedPicture {
  std::shared_ptr<const qvCanvas> picture;
  qvMatrix back;  // from its pixels to those of the picture that was turned
};

// Clockwise.
TurnedPicture TurnQuarters(const qvCanvas& picture, int quarters) {
  // Expects 1, 2 or 3; whatever isn't 1 or 2 is turned by three.
  const int width = picture.Width(), height = picture.Height();
  const bool is_sideways = quarters % 2 != 0;
  const auto turned =
      std::make_shared<qvCanvas>(is_sideways ? height : width, is_sideways ? width : height);
  for (int y = 0; y < turned->Height(); ++y) {
    const std::span<std::uint32_t> row = turned->Row(y);
    for (int x = 0; x < turned->Width(); ++x) {
      // With one quarter and a height of 3, the pixel at (0, 0) comes from row 2, column 0: the
      // lower left corner moves to the upper left.
      row[std::size_t(x)] = quarters == 1 ? picture.Row(height - 1 - x)[std::size_t(y)]
                            : quarters == 2
                                ? picture.Row(height - 1 - y)[std::size_t(width - 1 - x)]
                                : picture.Row(x)[std::size_t(width - 1 - y)];
    }
  }
  const double w = width, h = height;
  // These map edges, not pixel numbers, hence h - x where the loop above has height - 1 - x.
  return {turned, quarters == 1   ? qvMatrix{0, -1, 1, 0, 0, h}
                  : quarters == 2 ? qvMatrix{-1, 0, 0, -1, w, h}
                                  : qvMatrix{0, 1, -1, 0, w, 0}};
}

// In shades of gray, with room for all corners.
TurnedPicture TurnLevel(const qvCanvas& picture, double skew) {
  constexpr std::uint32_t white = 0xFFFFFF;
  const double width = picture.Width(), height = picture.Height(), more = std::fabs(skew);
  // The skew is a tangent: 1000 by 500 at 0.1 becomes 1050 by 600.
  const auto level = std::make_shared<qvCanvas>(static_cast<int>(width + height * more),
                                                static_cast<int>(height + width * more));
  // Turns about the centre: the middle of the new picture falls on the middle of the old one.
  const qvMatrix back = qvMatrix::Translation(-level->Width() / 2.0, -level->Height() / 2.0)
                            .Then(qvMatrix::Rotation(std::atan(skew) * 180 / std::numbers::pi))
                            .Then(qvMatrix::Translation(width / 2, height / 2));
  // What lies outside counts as white, so the added corners hold no ink. The weights add up to 10,
  // which keeps white at 255.
  const auto brightness = [&](int x, int y) {
    const bool is_inside = x >= 0 && y >= 0 && x < picture.Width() && y < picture.Height();
    const std::uint32_t pixel = is_inside ? picture.Row(y)[std::size_t(x)] : white;
    return double((pixel >> 16 & 255) * 3 + (pixel >> 8 & 255) * 6 + (pixel & 255)) / 10;
  };
  for (int y = 0; y < level->Height(); ++y) {
    const std::span<std::uint32_t> row = level->Row(y);
    // Half a pixel is added to start from the centre of a pixel and taken off again, so that a
    // whole number means the centre of a source pixel and the fraction is the share of its
    // neighbour.
    double from_x = back.a / 2 + back.c * (y + 0.5) + back.e - 0.5;
    double from_y = back.b / 2 + back.d * (y + 0.5) + back.f - 0.5;
    for (std::uint32_t& pixel : row) {
      const int left = static_cast<int>(std::floor(from_x));
      const int top = static_cast<int>(std::floor(from_y));
      const double above =
          std::lerp(brightness(left, top), brightness(left + 1, top), from_x - left);
      const double below =
          std::lerp(brightness(left, top + 1), brightness(left + 1, top + 1), from_x - left);
      // The same shade goes into all three colours. It is at most 255, so the rounding can't carry
      // into the next colour.
      pixel = 0x010101 * static_cast<std::uint32_t>(std::lerp(above, below, from_y - top) + 0.5);
      // One pixel to the right is the same step in the source all along the row, which saves
      // applying the matrix to each pixel.
      from_x += back.a;
      from_y += back.b;
    }
  }
  return {level, back};
}

// Its words have their places in the picture that was turned.
bool ReadTurned(const TurnedPicture& turned, const qvPictureReading& read,
                std::vector<OCRElement>& words) {
  if (!read(turned.picture, words)) return false;
  const auto back = [&](qvPoint point) {
    const qvPointF there = turned.back.Apply(qvPointF{float(point.x), float(point.y)});
    return qvPoint{qvRounded(there.x), qvRounded(there.y)};
  };
  for (OCRElement& word : words) {
    for (qvRect* const box : {&word.box, &word.enclosing_box}) {
      // A turn exchanges the edges, so the bounds of the turned box are taken; two mapped corners
      // could give a left beyond the right.
      const qvRectF there = turned.back.BoundsOf(
          {float(box->left), float(box->top), float(box->right), float(box->bottom)});
      *box = {qvRounded(there.left), qvRounded(there.top), qvRounded(there.right),
              qvRounded(there.bottom)};
    }
    // Start and end aren't put in order: their direction tells qvQuartersOf which way up the word
    // stands.
    word.baseline_start = back(word.baseline_start);
    word.baseline_end = back(word.baseline_end);
  }
  return true;
}

// The box is the enclosing box that its words share; letters and confidence are added up in
// JoinLines, with long words cut short.
struct Line {
  std::vector<OCRElement> words = {};
  qvRect box;
  double letters = 0;
  float confidence = 0;  // of a letter

  bool MakesSense() const { return confidence >= least_confidence; }
};

// Rules, specks and marks say nothing about the reading; an apostrophe is part of its word.
int CountLetters(std::u16string_view text) {
  struct Range {
    char16_t first;
    char16_t last;
  };
  // Both ends belong to a range, and what falls into the gaps counts: digits, letters, the
  // straight apostrophe. So "don't" has 5, "3.5" has 2 and "--" none.
  constexpr Range signs[] = {{0, u'&'},        {u'(', u'/'},     {u':', u'@'},
                             {u'[', u'`'},     {u'{', 0xA9},     {0xAB, 0xB4},
                             {0xB6, 0xB9},     {0xBB, 0xBF},     {0x2000, 0x206F},
                             {0x2190, 0x2BFF}, {0x3000, 0x3004}, {0x3008, 0x3020}};
  return static_cast<int>(std::ranges::count_if(text, [&](char16_t character) {
    return std::ranges::none_of(signs, [&](const Range& range) {
      return character >= range.first && character <= range.last;
    });
  }));
}

// Neighbouring words with the same enclosing box form a line. The order of the words is kept, on
// which qvFindGuesses relies.
std::vector<Line> JoinLines(std::vector<OCRElement> words) {
  std::vector<Line> lines;
  for (OCRElement& word : words) {
    if (lines.empty() || lines.back().words.back().enclosing_box != word.enclosing_box)
      lines.push_back({.box = word.enclosing_box});
    Line& line = lines.back();
    constexpr int longest_word = 20;  // what has more was hatching, or a line
    const double letters = std::min(CountLetters(word.text), longest_word);
    line.letters += letters;
    // A running mean by letters: 4 letters at 90, then 2 at 60, give 90 - 30 * 2 / 6 = 80. Words
    // without letters don't weigh, and a line of nothing else stays at 0 and makes no sense.
    line.confidence += static_cast<float>((word.confidence - line.confidence) * letters /
                                          std::max(line.letters, 1.0));
    line.words.push_back(std::move(word));
  }
  return lines;
}

// By letters, not lines. Without letters it is 0, so an empty page is not turned.
double ShareOfDoubtful(const std::vector<Line>& lines) {
  double letters = 0, doubtful = 0;
  for (const Line& line : lines) {
    letters += line.letters;
    doubtful += line.MakesSense() ? 0 : line.letters;
  }
  return doubtful / std::max(letters, 1.0);
}

constexpr double short_line = 4;  // letters

// Photographs, signatures and stamps look like a few short ones.
bool HasWriting(const std::vector<Line>& lines) {
  constexpr double long_line = 8, a_few_words = 24, a_column = 100;
  double in_long = 0, in_all = 0;
  for (const Line& line : lines) {
    // Three lines of 8 letters are enough. Lines of 4 must number 25, as 24 of them have only 96
    // letters.
    in_long += line.letters >= long_line ? line.letters : 0;
    in_all += line.letters >= short_line ? line.letters : 0;
  }
  return in_long >= a_few_words || in_all >= a_column;
}

// More than a fifth of the smaller box, so that a small box within a large one counts as the same
// place.
bool ShareArea(const qvRect& a, const qvRect& b) {
  const qvRect both = a.Intersected(b);
  const auto area = [](const qvRect& box) { return double(box.Width()) * box.Height(); };
  return !both.IsEmpty() && area(both) > 0.2 * std::min(area(a), area(b));
}

// Confidence weighs too: 40 letters at 90 (3600) beat 50 at 65 (3250).
double CountLettersWithSense(const std::vector<Line>& lines) {
  double letters = 0;
  for (const Line& line : lines)
    letters += line.MakesSense() ? line.letters * double{line.confidence} : 0;
  return letters;
}

// The better reading of the two, with the lines that make sense in the other one only. Boxes of
// lines that lie askew overlap, so no line is weighed against a single other.
void TakeBetter(std::vector<Line>& lines, std::vector<Line> others) {
  // On a tie the lines already there remain the base.
  if (CountLettersWithSense(others) > CountLettersWithSense(lines)) std::swap(lines, others);
  for (Line& other : others) {
    const auto is_there = [&](const Line& line) { return ShareArea(line.box, other.box); };
    const bool is_read = std::ranges::any_of(
        lines, [&](const Line& line) { return line.MakesSense() && is_there(line); });
    if (!other.MakesSense() || is_read) continue;
    // Only lines without sense can go here, since one with sense at this place has ended the step
    // above. The new line is put at the end, so the list is no longer in reading order.
    std::erase_if(lines, is_there);
    lines.push_back(std::move(other));
  }
}

// Adds the words that the library is blind to, where it has found none that make sense.
bool ReadAllInk(const std::shared_ptr<const qvCanvas>& picture, const qvPictureReading& read,
                std::vector<OCRElement>& words) {
  if (!read(picture, words)) return false;
  const std::shared_ptr<const qvCanvas> hidden = qvShowHiddenInk(*picture);
  std::vector<OCRElement> found;
  // Without a second picture, or when its reading fails, the words of the first stand.
  if (!hidden || !read(hidden, found)) return true;
  for (Line& line : JoinLines(std::move(found))) {
    // The line is judged as a whole, so a weak word comes in with good neighbours.
    if (!line.MakesSense()) continue;
    for (OCRElement& other : line.words) {
      const auto is_there = [&](const OCRElement& word) { return ShareArea(word.box, other.box); };
      const bool is_read = std::ranges::any_of(words, [&](const OCRElement& word) {
        // A word already there wins by confidence or by longer text: "l" at 30 gives way to
        // "Total", while a doubtful but longer word stays.
        const bool is_better =
            word.confidence >= least_confidence || word.text.size() > other.text.size();
        return is_better && is_there(word);
      });
      if (is_read) continue;
      std::erase_if(words, is_there);
      words.push_back(std::move(other));
    }
  }
  return true;
}

// Keeps the words of a line together, so that JoinLines can find the lines again.
std::vector<OCRElement> WordsOf(const std::vector<Line>& lines) {
  std::vector<OCRElement> words;
  for (const Line& line : lines)
    words.insert(words.end(), line.words.begin(), line.words.end());
  return words;
}

// The library loses whole lines that lie a few degrees askew.
void ReadLevel(const qvCanvas& picture, const qvPictureReading& read, std::vector<Line>& lines) {
  // A tangent: 12 pixels in 1000, or about 0.7 degrees.
  constexpr double harmless = 0.012;
  const std::vector<OCRElement> words = WordsOf(lines);
  const double skew = qvFindSkew(words);
  if (std::fabs(skew) < harmless) return;
  TurnedPicture level = TurnLevel(picture, skew);
  const auto is_turned = [](const OCRElement& word) { return qvQuartersOf(word) >= 2; };
  // The skew leaves out whole quarters, so a levelled page may still be upside down. When more
  // than half of the words are, it gets a half turn as well.
  if (2 * std::ranges::count_if(words, is_turned) > std::ssize(words)) {
    TurnedPicture upright = TurnQuarters(*level.picture, 2);
    // Undoes the half turn first, then the levelling: the reverse of the order in which the
    // picture was turned.
    level = {std::move(upright.picture), upright.back.Then(level.back)};
  }
  std::vector<OCRElement> found;
  if (!ReadTurned(level, read, found)) return;
  std::vector<Line> better = JoinLines(std::move(found));
  // Taken as a whole or not at all; unlike in TakeBetter, nothing is merged.
  if (CountLettersWithSense(better) > CountLettersWithSense(lines)) lines = std::move(better);
}

// One letter wrong is enough to make another number of it, and what has one or two may be a speck,
// or an empty box to tick ("LJ"). The bullet of an item is read as a letter ("e"), an "I" as a bar.
// An ideograph is a word.
float LeastConfidenceFor(const OCRElement& word, bool starts_line) {
  constexpr float never = 101, for_bullets = 94, for_numbers = 90;
  constexpr char16_t first_ideograph = 0x2E80;
  const std::u16string_view text = word.text;
  if (text == u"|") return never;
  if (std::ranges::any_of(text, qvIsAsciiDigit)) return for_numbers;
  if (text[0] >= first_ideograph || CountLetters(text) > 2) return least_confidence;
  return starts_line && text.size() == 1 ? for_bullets : for_numbers;
}

// As y grows downwards, a positive angle is clockwise: 0 reads to the right, a quarter of a circle
// downwards. Equal points give 0.
double TurnOf(qvPoint start, qvPoint end) {
  return std::atan2(end.y - start.y, end.x - start.x);
}

}  // namespace

void qvDropMarks(std::vector<OCRElement>& words) {
  std::vector<Line> lines = JoinLines(std::exchange(words, {}));
  // On a page with writing everything stays, doubtful lines too. Elsewhere a line needs 4 letters
  // and sense.
  if (!HasWriting(lines)) {
    std::erase_if(lines,
                  [](const Line& line) { return line.letters < short_line || !line.MakesSense(); });
  }
  words = WordsOf(lines);
}

// One answer for each word, in the order of the words.
std::vector<bool> qvFindGuesses(const std::vector<OCRElement>& words) {
  constexpr float sure = 80;
  std::vector<bool> guesses;
  double all = 0, guessed = 0;  // letters
  for (const Line& line : JoinLines(words)) {
    // With fewer than 4 letters a line has to reach 80 instead of 60.
    const bool makes_sense =
        line.letters < short_line ? line.confidence >= sure : line.MakesSense();
    for (const OCRElement& word : line.words) {
      const bool starts_line = &word == &line.words.front();
      // In a line that makes no sense, "the" at 75 is a guess and at 85 is not, provided that it
      // stands upright.
      const bool is_guess = qvQuartersOf(word) != 0 ||
                            word.confidence < LeastConfidenceFor(word, starts_line) ||
                            (!makes_sense && word.confidence < sure);
      guesses.push_back(is_guess);
      // Letters decide whether all are given up: 6 guessed out of 10 are enough, 5 are not.
      all += CountLetters(word.text);
      guessed += is_guess ? CountLetters(word.text) : 0;
    }
  }
  // What looks sure among them is chance: upside down, "of" is "JO".
  if (2 * guessed > all) guesses.assign(guesses.size(), true);
  return guesses;
}

int qvQuartersOf(const OCRElement& word) {
  const double quarters = TurnOf(word.baseline_start, word.baseline_end) / (std::numbers::pi / 2);
  // Rounding gives -2 to 2. Adding 4 turns -1 into 3, and both -2 and 2 into 2.
  return (static_cast<int>(std::lround(quarters)) + 4) % 4;
}

// Half of what is written lies at less, half at more.
double qvFindSkew(const std::vector<OCRElement>& words) {
  struct Measured {
    double skew;
    double length;
  };
  std::vector<Measured> lines;
  for (auto first = words.begin(); first != words.end();) {
    // The first word matches itself, so a group is never empty and the loop moves on.
    const auto end = std::find_if(first, words.end(), [&](const OCRElement& word) {
      return word.enclosing_box != first->enclosing_box;
    });
    // Measured over the whole line, where a pixel of error turns the angle less than within one
    // word.
    const qvPoint from = first->baseline_start, to = std::prev(end)->baseline_end;
    // Whole quarters drop out: a line at 92 degrees has a skew of 2, so sideways and upside-down
    // lines count with the others.
    lines.push_back({std::remainder(TurnOf(from, to), std::numbers::pi / 2),
                     std::hypot(to.x - from.x, to.y - from.y)});
    first = end;
  }
  std::ranges::sort(lines, {}, &Measured::skew);
  double left = 0;
  for (const Measured& line : lines)
    left += line.length / 2;
  // With lengths of 100, 300 and 200 in order of skew, left goes from 300 to 200 to -100: the
  // second line decides, and one stray line can't pull the result away.
  for (const Measured& line : lines) {
    left -= line.length;
    if (left <= 0) return std::tan(line.skew);
  }
  // Reached only without words.
  return 0;
}

qvReadingResult qvReadAnyWayUp(const std::shared_ptr<const qvCanvas>& original,
                               const qvPictureReading& read_once, qvSidewaysLines sideways,
                               std::vector<OCRElement>& words) {
  // Turned and levelled pictures go through this too, so each is also searched for hidden ink.
  const auto read = [&](const std::shared_ptr<const qvCanvas>& turned,
                        std::vector<OCRElement>& found) {
    return ReadAllInk(turned, read_once, found);
  };
  const std::shared_ptr<const qvCanvas> picture = qvRemoveDottedLines(original);
  if (!read(picture, words)) return qvReadingResult::Failed;
  // Empties words, so the early answer below returns none.
  std::vector<Line> lines = JoinLines(std::exchange(words, {}));
  // Signatures, logos and dust look like a few letters on any page.
  constexpr double usual_share = 0.1, too_large_share = 0.5;
  constexpr int turns[] = {2, 1, 3};
  // Found leaves only the half turn, otherwise all three are tried. Each turn starts from the
  // unturned picture and stops being needed once the merged lines are good enough.
  for (const int quarters : std::span(turns, sideways == qvSidewaysLines::Found ? 1 : 3)) {
    if (ShareOfDoubtful(lines) <= usual_share) break;
    std::vector<OCRElement> turned;
    // A failed turn ends the attempts but keeps the lines gathered so far.
    if (!ReadTurned(TurnQuarters(*picture, quarters), read, turned)) break;
    TakeBetter(lines, JoinLines(std::move(turned)));
  }
  // Over half in doubt, nothing is handed out: a page with writing is Senseless, one with mere
  // marks counts as read and has no words.
  if (ShareOfDoubtful(lines) > too_large_share)
    return HasWriting(lines) ? qvReadingResult::Senseless : qvReadingResult::Read;
  if (sideways == qvSidewaysLines::Found) ReadLevel(*picture, read, lines);
  words = WordsOf(lines);
  return qvReadingResult::Read;
}
