/*
 * Runs Type 1 and Type 2 glyph programs, written as words, and compares the width and points they
 * produce. Assemble turns the words into bytes, and Trace runs them in a small made-up font and
 * writes the result as text, so that a table row holds program, subroutine and outcome side by
 * side. Rows marked "damaged" and the last test cover programs that must fail without running on.
 */
#include "psinterpreter/fonts/char_string.h"

#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "fonts/writers/sfnt.h"

namespace {

// Whole numbers, and operators by their names; "#n" is a byte as it stands.
Bytes Assemble(const std::string& text) {
  static const std::map<std::string, Bytes> operators = {
      {"hstem", {1}},       {"vmoveto", {4}},       {"rlineto", {5}},    {"hlineto", {6}},
      {"callsubr", {10}},   {"return", {11}},       {"hsbw", {13}},      {"endchar", {14}},
      {"hintmask", {19}},   {"rmoveto", {21}},      {"hmoveto", {22}},   {"rcurveline", {24}},
      {"rlinecurve", {25}}, {"vvcurveto", {26}},    {"callgsubr", {29}}, {"hvcurveto", {31}},
      {"seac", {12, 6}},    {"sbw", {12, 7}},       {"div", {12, 12}},   {"other", {12, 16}},
      {"pop", {12, 17}},    {"put", {12, 20}},      {"get", {12, 21}},   {"mul", {12, 24}},
      {"roll", {12, 30}},   {"setpoint", {12, 33}}, {"hflex", {12, 34}}};
  Bytes bytes;
  std::istringstream words(text);
  for (std::string word; words >> word;) {
    // Names are looked up first, so whatever is neither a name nor a # byte must be a number that
    // std::stoi accepts.
    if (operators.contains(word)) {
      std::ranges::copy(operators.at(word), std::back_inserter(bytes));
    } else if (word[0] == '#') {
      bytes.push_back(static_cast<std::uint8_t>(std::stoi(word.substr(1))));
    } else {
      // 28 introduces a 16-bit number, so a value must lie between -32768 and 32767. Type 1
      // programs are written with it as well.
      bytes.push_back(28);
      qvPut16(bytes, std::stoi(word));
    }
  }
  return bytes;
}

// The width, then the points; "damaged" for a program that fails.
std::string Trace(int type, const std::string& program, const std::string& subroutine = "") {
  const Bytes called = Assemble(subroutine);
  const Bytes letter = Assemble(type == 1 ? "10 500 hsbw 0 vmoveto 100 hlineto endchar"
                                          : "10 hmoveto 100 hlineto endchar");
  // The font has one subroutine, called as 0 by Type 1. Type 2 adds a bias of 107 for so small a
  // count, so there it is called as -107.
  const psCharStringFont::Subroutines one{1, [&](std::size_t) { return ByteView(called); }};
  // A Type 2 program that names no width gets 333; one that does gives the difference to 600, so
  // -50 means 550. The weights serve the Type 1 row that blends two masters: 0 + 0.75 * 8 = 6 for
  // the side bearing and 100 + 0.75 * 40 = 130 for the width.
  const psCharStringFont font{.type = type,
                              .lead_bytes = -1,
                              .local = one,
                              .global = one,
                              .find_glyph =
                                  [&](std::string_view name) {
                                    return name == "A" || name == "acute" ? ByteView(letter)
                                                                          : ByteView();
                                  },
                              .weights = {0.25, 0.75},
                              .default_width = 333,
                              .nominal_width = 600};
  const auto glyph = psRunCharString(Assemble(program), font);
  if (!glyph) return "damaged";
  std::ostringstream text;
  text << glyph->width.x << ":";
  for (const qvPointF point : glyph->outline->Points())
    text << " " << point.x << "," << point.y;
  return text.str();
}

TEST(CharString, DrawsWhatItsFormatSays) {
  // During a flex, each move is followed by this call, which collects the point instead of opening
  // a new figure. The first of the seven is a reference point and is not drawn: 30,0 is missing
  // from the expected result, and the next move of -20 leads to the first control point 10,0.
  const std::string flex_point = " rmoveto 0 2 other ";
  // In the accented glyphs, 65 and 194 are the standard codes of A and acute. Type 1 takes the
  // accent's side bearing off its offset: 10 + 200 - 10 + 10 = 210. The mask row has two hints,
  // one of them implied by the numbers ahead of hintmask, so one mask byte follows. It is 14, the
  // code of endchar, and would end the glyph if it were not skipped. The damaged rows are a
  // subroutine that calls itself, a line without operands and a number that is cut short.
  const struct {
    int type;
    std::string program, subroutine, expected;
  } cases[] = {
      {1, "30 500 hsbw 7 vmoveto 10 hlineto endchar", "", "500: 30,7 40,7"},
      {1, "30 5 500 0 sbw 7 vmoveto -5 2 div 0 rlineto endchar", "", "500: 30,12 27.5,12"},
      {1, "10 500 hsbw 10 200 300 65 194 seac", "", "500: 10,0 110,0 210,300 310,300"},
      {1,
       "0 9 hsbw 0 vmoveto 0 1 other 30 0" + flex_point + "-20 0" + flex_point + "10 2" +
           flex_point + "10 0" + flex_point + "10 0" + flex_point + "10 -2" + flex_point + "10 0" +
           flex_point + "50 60 0 3 0 other pop pop setpoint 5 hlineto endchar",
       "", "9: 0,0 10,0 20,2 30,2 40,2 50,0 60,0 65,0"},
      {1, "0 9 hsbw 0 1 3 other pop callsubr endchar", "1 hmoveto 1 hlineto return", "9: 1,0 2,0"},
      {1, "0 100 8 40 4 15 other pop pop hsbw 0 vmoveto 1 hlineto endchar", "", "130: 6,0 7,0"},
      {1, "0 9 hsbw 0 callsubr endchar", "0 callsubr", "damaged"},
      {1, "0 9 hsbw rlineto", "", "damaged"},
      {1, "0 9 hsbw #255 #1", "", "damaged"},
      {2, "1 2 rmoveto 3 4 5 hlineto endchar", "", "333: 1,2 4,2 4,6 9,6"},
      {2, "-50 0 10 hstem 0 10 hintmask #14 1 hmoveto -107 callgsubr", "1 hlineto endchar",
       "550: 1,0 2,0"},
      {2, "0 hmoveto 1 2 3 4 5 6 7 8 9 hvcurveto endchar", "",
       "333: 0,0 1,0 3,3 3,7 3,12 9,19 17,28"},
      {2, "0 hmoveto 9 1 2 3 4 vvcurveto endchar", "", "333: 0,0 9,1 11,4 11,8"},
      {2, "0 hmoveto 1 1 1 0 1 0 1 0 rlinecurve 1 0 1 0 1 0 1 1 rcurveline endchar", "",
       "333: 0,0 1,1 2,1 3,1 4,1 5,1 6,1 7,1 8,2"},
      {2, "0 hmoveto 1 2 3 4 5 6 7 hflex endchar", "", "333: 0,0 1,0 3,3 7,3 12,3 18,0 25,0"},
      {2, "0 hmoveto 6 0 put 1 2 0 get 2 mul 3 1 roll hlineto endchar", "",
       "333: 0,0 12,0 12,1 14,1"},
      {2, "20 200 300 65 194 endchar", "", "620: 10,0 110,0 210,300 310,300"},
  };
  for (const auto& one : cases)
    EXPECT_EQ(Trace(one.type, one.program, one.subroutine), one.expected) << one.program;
}

// Nine levels that each call the next one a hundred times.
TEST(CharString, BoundsTheWorkOfAGlyph) {
  // Entry i consists of calls to entry i + 1, so the work grows a hundredfold with each level: two
  // levels already make 10,000 calls, and nine would make 10^18. Limiting the depth alone would
  // not keep such a glyph from running practically without end.
  std::vector<Bytes> levels;
  for (int level = 1; level <= 9; ++level) {
    std::string calls;
    for (int i = 0; i < 100; ++i)
      calls += std::to_string(level) + " callsubr ";
    levels.push_back(Assemble(calls));
  }
  const psCharStringFont font{.lead_bytes = -1, .local = {levels.size(), [&](std::size_t i) {
                                                            return ByteView(levels[i]);
                                                          }}};
  EXPECT_FALSE(psRunCharString(Assemble("0 callsubr endchar"), font));
}

}  // namespace
