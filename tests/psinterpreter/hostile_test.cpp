/*
 * Runs PostScript programs that recurse, loop, allocate or nest to extremes and checks the error
 * name or the text each one ends with. Every program goes through a new Job, so nothing carries
 * over to the next, and psSettings caps memory or time where a test needs it. The checks read
 * Outcome() or failure.name once the Job has finished.
 */
#include <gtest/gtest.h>

#include "tests/psinterpreter/job.h"

namespace {

TEST(HostileJobs, MeetABound) {
  constexpr ProgramCase cases[] = {
      {"/f {f 1} def f", "!execstackoverflow"},
      {"/f {(f) cvx stopped {stop} if} def f", "!execstackoverflow"},
      {"errordict /execstackoverflow {f 1} put /f {f 1} def f", "!execstackoverflow"},
      {"/f {1 1 8 matrix {f} image} def f", "!execstackoverflow"},
      {"{1} loop", "!stackoverflow"},
      {"{userdict begin} loop", "!dictstackoverflow"},
      {"{gsave} loop", "!limitcheck"},
      {"{save} loop", "!limitcheck"},
      {"{clipsave} loop", "!limitcheck"},
      {"0 0 moveto 9 0 lineto 0 9 lineto {clip} loop", "!limitcheck"},
      {"0 0 moveto {1 1 lineto} loop", "!VMerror"},
      {"0 0 moveto 100000 {1 1 lineto} repeat {gsave 1 1 lineto} loop", "!VMerror"},
      {"{1000000 string} loop", "!VMerror"},
      {"/d 1 dict def 0 1 2000000000 {d exch 0 put} for", "!VMerror"},
      {"{(00)} /ASCIIHexDecode filter /ReusableStreamDecode filter", "!VMerror"},
      {"2000000000 array", "!limitcheck"},
      {"2000000000 dict", "!limitcheck"},
      {"2000000000 1 defineuserobject", "!limitcheck"},
      {"2000000000 2000000000 16 matrix (a) false 4 colorimage", "!VMerror"},
      {"(a) 100000 {/ASCIIHexDecode filter} repeat", "!limitcheck"},
      {"/f {f read} /ASCIIHexDecode filter def f read", "!ioerror"},
      {"/c [/Indexed 0 0 ()] def c 1 c put c setcolorspace", "!limitcheck"},
      {"/f << /FunctionType 3 /Domain [0 1] >> def f /Functions [f] put << /ShadingType 1 "
       "/ColorSpace /DeviceGray /Function f >> shfill",
       "!limitcheck"},
      {"/p << /PatternType 1 /BBox [0 0 1 1] /XStep 1 /YStep 1 /PaintProc {setpattern} >> matrix "
       "makepattern def p setpattern",
       "!execstackoverflow"},
      {"{1e30 1e30 scale} loop", "!undefinedresult"},
      {"1e30 1e30 moveto 1e38 0 lineto", "!limitcheck"},
      // These are harmless when they are done right.
      {"0 0 1 0 1e30 arc 0 0 1 1e30 0 arc 0 0 moveto 9 0 0 0 1 arct currentpoint pop =", "9.0"},
      {"true setpacking {1 2} false setpacking dup dup 2 packedarray cvx bind [0] cvx dup dup 0 "
       "exch put bind (ok) =",
       "ok"},
      {"300 {1000000 string pop [0] dup dup 0 exch put pop} repeat (ok) =", "ok"},
      {"<< /Matrix matrix /BBox [0 0 1 1] /PaintProc {300 {1000000 string pop} repeat /BBox get "
       "==} >> execform",
       "[0 0 1 1]"},
      {"/x 0 def save 1000000 {/x x 1 add def} repeat restore x =", "0"},
  };
  psSettings settings;
  // This is 16,777,216. The case that drops 300 strings of 1,000,000 characters asks for
  // 300,000,000 in all, so it can print ok only if dropped strings give their space back.
  settings.memory = 16 << 20;
  settings.time = std::chrono::minutes(4);  // that isn't what ends them, also on a busy machine
  for (const auto& [program, outcome] : cases)
    EXPECT_EQ(Job(program, settings).Outcome(), outcome) << program;
}

TEST(HostileJobs, CannotCatchTheEndOfTheirTime) {
  psSettings settings;
  settings.time = std::chrono::milliseconds(30);
  // Sixty doublings of /a keep two references a level, so memory stays small while == faces 2^60
  // empty arrays. A line of 1e9 with dashes of 1e-9 has about 1e18 pieces. The clock must be
  // looked at within such work too.
  for (const char* program : {
           "errordict /timeout {} put {{{} loop} stopped pop} loop",
           "/a /a cvx def a",
           "errordict /undefined {pop x} put x",
           "{( )} /ASCIIHexDecode filter read",
           "/a [] def 60 {/a [a a] def} repeat a ==",
           "0 0 moveto 1e9 0 lineto [1e-9] 0 setdash strokepath",
       }) {
    // Only the name is compared, because a program that prints may have got part of its text out
    // before the time was up.
    EXPECT_EQ(Job(program, settings).failure.name, "timeout") << program;
  }
}

TEST(HostileJobs, AreSearchedOnceForAnEndThatIsMissing) {
  std::string job;
  // The job grows to 4,800,000 characters. Searching to its end again for each of the 300,000
  // starts would take hundreds of billions of steps.
  for (int i = 0; i < 300'000; ++i)
    job += "%%StartDisabled\n";
  EXPECT_EQ(Job(job + "(done) =").Outcome(), "done");
}

TEST(HostileJobs, MayNestTheirDataAsDeepAsTheyLike) {
  constexpr std::size_t depth = 200'000;
  const std::string open(depth, '{');
  EXPECT_EQ(Job(open).Outcome(), "!syntaxerror");
  // The outermost procedure holds one element, hence length 1. bind and vmreclaim must cope with
  // all 200,000 levels, while == may refuse them with limitcheck.
  EXPECT_EQ(Job(open + std::string(depth, '}') + " bind 2 vmreclaim dup length = ==").Outcome(),
            "1 !limitcheck");
}

}  // namespace
