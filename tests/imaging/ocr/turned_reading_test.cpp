/*
 * Builds a page of words with known text, confidence, line and direction, and checks which of them
 * are taken for guesses. Confidence alone doesn't settle it: at 62 one word is a guess, at 61
 * another is not.
 */
#include "imaging/ocr/turned_reading.h"

#include <gtest/gtest.h>

TEST(TurnedReading, FindsWordsThatAreOnlyAGuess) {
  const struct {
    std::u16string text;
    float confidence;
    int line;
    bool is_turned, is_guess;
  } cases[] = {{u"river", 90, 1, false, false},  {u"dM#", 20, 1, false, true},
               {u"went", 61, 1, false, false},   {u"O}WO", 0, 2, false, true},
               {u"oO", 62, 3, false, true},      {u"PARCEL", 85, 4, false, false},
               {u"7", 96, 5, false, false},      {u"52,59", 89, 6, false, true},
               {u"S", 88, 6, false, true},       {u"\u5408", 88, 6, false, false},
               {u"received", 96, 7, true, true}, {u"LJ", 83, 6, false, true},
               {u"|", 96, 6, false, true},       {u"e", 92, 8, false, true},
               {u"A", 95, 9, false, false}};
  std::vector<OCRElement> words;
  std::vector<bool> guesses;
  for (const auto& one : cases) {
    OCRElement& word = words.emplace_back();
    word.text = one.text;
    word.confidence = one.confidence;
    word.enclosing_box = {0, one.line * 20, 100, one.line * 20 + 20};
    // A baseline that runs along y marks a turned word.
    word.baseline_end = one.is_turned ? qvPoint{0, 50} : qvPoint{50, 0};
    guesses.push_back(one.is_guess);
  }
  words.push_back(words.front());
  words.back().text = u"through the valley";
  guesses.push_back(false);
  EXPECT_EQ(qvFindGuesses(words), guesses);

  // Most of the page is.
  words.back().baseline_end = {0, 50};
  // Only two of the sixteen words are turned now, so the share of the page can't be a plain count
  // of words.
  EXPECT_EQ(qvFindGuesses(words), std::vector<bool>(words.size(), true));
}
