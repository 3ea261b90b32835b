/*
 * Tests a PostScript interpreter in two ways: by running short programs through Job and comparing
 * what they print, and by driving a psInstance directly and looking at its operands, failure and
 * settings. common_cases serves two tests, one with this interpreter and one with gs, so it may
 * hold only what both print alike; answers particular to this interpreter stand in the table of
 * HasItsOwnRules. Tests that hold their own instance call psiCreate first and then execute strings
 * or objects, or add input and run it. The settings file in use is shared by the whole process, so
 * the test that changes it sets it back.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "platform/system/settings.h"
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/objects/description.h"
#include "psinterpreter/objects/texts.h"
#include "psinterpreter/operators/tables.h"
#include "tests/psinterpreter/job.h"
#include "tests/support/files.h"

namespace {

using namespace std::literals;

// What every interpreter of the language prints.
constexpr ProgramCase common_cases[] = {
    // Numbers
    {"16777217 1 add = 2147483647 2147483646 gt = 7 2 div = -7 2 idiv = -7 2 mod = 6 "
     "2 div = 3 4.0 mul =",
     "16777218 true 3.5 -3 -1 3.0 12.0"},
    {"2.5 round = -2.5 round = -3.7 truncate = -3.2 floor = 3.2 ceiling = 3 round = "
     "-3.7 cvi = (12) cvi = ( 2.5e1 ) cvr =",
     "3.0 -2.0 -3.0 -4.0 4.0 3 -3 12 25.0"},
    {"1 0.00005 div 19999 gt = 2 8 exp = 100 log = 16 sqrt = 180 sin = 60 cos = 0 -1 "
     "atan = -1 0 atan = -5 abs = 5 3 max =",
     "true 256.0 2.0 4.0 0.0 0.5 180.0 270.0 5 5"},
    {"16#FF = 8#17 = 36#z = .5 = -.25e1 = 1. = +7 = {1-2 e5 1e 2#12 - .} {type =} "
     "forall",
     "255 15 35 0.5 -2.5 1.0 7 nametype nametype nametype nametype nametype nametype"},
    {"12 10 and = 12 10 xor = 5 not = true false or = 1 4 bitshift = 256 -4 bitshift "
     "= (abc) (abd) lt = /a (a) eq = 1 1.0 eq =",
     "8 6 -6 true 16 16 true true true"},
    {"255 16 9 string cvrs = 100 7 9 string cvrs = 12 10 9 string cvrs = 1.5 9 "
     "string cvs = /add load 9 string cvs = [] 20 string cvs =",
     "FF 202 12 1.5 add --nostringval--"},
    // Text of objects
    {"[1 2.5 /a (x\\n\\(\\001) {b [/c]} null true 1 dict /add load currentfile] == mark "
     "== [1] = 1 (a) /b pstack stack",
     "[1 2.5 /a (x\\n\\(\\001) {b [ /c ]} null true -dict- --add-- -file-] -mark- "
     "--nostringval-- /b (a) 1 b a 1"},
    {"(a\\101\\1012\\\nb(c)\\q) == <41 4> == <~87cURDZ~> = <> length = (\\\n) length = /a/b "
     "== == / length =",
     "(aAA2b\\(c\\)q) (A@) Hello 0 0 /b /a 0"},
    {"/x 5 def {//x x} == (12 {a b} c) token pop exch token pop 3 array astore == ( "
     ") token = (a/b) token pstack",
     "{5 x} [12 ( c) {a b}] false true a (/b)"},
    // Strings and arrays share their storage
    {"/s (abcdef) def s 2 3 getinterval 0 88 put s = s 4 (YZ) putinterval s = (12) s "
     "copy = s = 3 s cvs pop s =",
     "abXdef abXdYZ 12 12XdYZ 32XdYZ"},
    {"/a [1 2 3 4] def a 1 2 getinterval dup 0 9 put a == a 1 2 getinterval eq = a 1 "
     "a 0 3 getinterval putinterval a == a 0 a 1 3 getinterval putinterval a ==",
     "[1 9 3 4] true [1 1 9 3] [1 9 3 3]"},
    {"/s (abcde) def s (cd) search pstack pop 0 65 put s = clear s (ab) anchorsearch "
     "pstack clear s (x) search pstack",
     "true (ab) (cd) (e) Abcde false (Abcde) false (Abcde)"},
    {"1 2 3 3 array astore aload pstack clear 1 2 2 packedarray dup type = dup "
     "wcheck = == [1] [1] eq =",
     "[1 2 3] 3 2 1 packedarraytype false [1 2] false"},
    {"true setpacking 0 setobjectformat save false setpacking save pop 1 setobjectformat restore "
     "currentpacking = currentobjectformat = false setpacking",
     "true 0"},
    {"true setpacking {1} type = [1] type = false setpacking {1} type = [1] cvx "
     "xcheck = {1} cvlit ==",
     "packedarraytype arraytype arraytype true [1]"},
    {"1 2 3 4 5 5 2 roll 3 -1 roll 3 2000000000 roll 2 copy 3 index count array "
     "astore == mark 1 2 counttomark = cleartomark count =",
     "[4 5 3 1 2 1 2 1] 2 0"},
    // Dictionaries
    {"<< /a 1 (b) 2 3 4 true 5 >> dup /b get = dup 3.0 get = dup true get = dup (a) "
     "undef dup length = /a known = << /a 1 /a 2 >> /a get =",
     "2 4 5 3 false 1"},
    {"/k [1] def /d 2 dict def d k 1 put d [1] 2 put d k get = d length = globaldict "
     "/g 1 put globaldict /g 2 put g = 10 dict maxlength =",
     "1 2 2 10"},
    {"/x 1 def 1 dict begin x = /x 2 def x = /x 3 store currentdict /x undef x = /x "
     "4 store end x = /y where = countdictstack =",
     "1 2 1 4 false 3"},
    {"/d 1 dict def 0 1 999 {d exch dup put} for 0 2 999 {d exch undef} for 0 d {add "
     "add} forall = d {pop d exch undef} forall d length =",
     "500000 0"},
    {"<< /a 1 >> << /b 2 >> copy length = 9 array dictstack dup length = 0 get "
     "systemdict eq = /d << /in 1 >> def {in} stopped =",
     "2 3 true true"},
    // bind
    {"/f {1 2 add {3 mul} exec} bind def /g {1 2 add} def /add {sub} def /mul {sub} "
     "def f = g = /f load ==",
     "9 -1 {1 2 --add-- {3 --mul--} --exec--}"},
    {"/f {/a1 exch def /c2 1 def /debug 2 def a1 c2 debug add add} bind def 5 f = /d "
     "1 dict def {d} bind ==",
     "8 {d}"},
    {"/add {sub} def 2 {5 3 add = /add {mul} def} repeat", "2 15"},
    // Control
    {"0 1 3 {=} for 1 -0.5 0 {=} for 1 1 0 {=} for 16777216 1 16777218 {=} for "
     "2147483646 1 2147483647 {=} for 0 1 1.5 {=} for",
     "0 1 2 3 1.0 0.5 0.0 16777216 16777217 16777218 2147483646 2147483647 0 1"},
    {"{1 exit 2} loop = 5 {(r) = exit} repeat (ab) {=} forall [1 2 3] {dup 2 eq "
     "{exit} if =} forall = {{stop} loop} stopped = {{exit} stopped = exit} loop",
     "1 r 97 98 1 2 true true"},
    {"/down {dup 0 gt {1 sub down} if} def 100000 down = /fib {dup 2 ge {dup 1 sub "
     "fib exch 2 sub fib add} if} def 15 fib = (1 2 add) cvx exec = 3 /neg cvx exec "
     "=",
     "0 610 3 -3"},
    {"(a) = quit (b) =", "a"},
    // Errors
    {"{1 (a) add} stopped pstack $error /errorname get == $error /command get == "
     "$error /newerror get = clear {nosuch} stopped $error /command get ==",
     "true (a) 1 /typecheck --add-- true nosuch"},
    {"/t {stopped {$error /errorname get =} if clear} def {[1] 1 get} t {(a) -1 0 "
     "put} t {(abc) 2 5 getinterval} t {[1] -2 get} t {(abc) 2 (xy) putinterval} t "
     "{(abc) 2 string copy} t {123 2 string cvs} t {-1 array} t",
     "rangecheck rangecheck rangecheck rangecheck rangecheck rangecheck rangecheck "
     "rangecheck"},
    {"/t {stopped {$error /errorname get =} if clear} def {pop} t {]} t {end} t "
     "{exit} t {1 dict /a get} t {(a) readonly 0 1 put} t {currentpoint} t {-1 sqrt} "
     "t {(a) 1 lt} t {(<4x>) cvx exec} t {({) cvx exec} t {<< 1 >>} t",
     "stackunderflow unmatchedmark dictstackunderflow invalidexit undefined "
     "invalidaccess nocurrentpoint rangecheck typecheck syntaxerror syntaxerror "
     "rangecheck"},
    {"errordict /undefined {== (handled) =} put nosuch (on) = errordict /typecheck "
     "{pop pop pop 0} put 1 (a) add =",
     "nosuch handled on 0"},
    {"/old errordict /rangecheck get def errordict /rangecheck {(mine) = old} put "
     "{[] 0 get (not) =} stopped = $error /errorname get = count =",
     "mine true rangecheck 2"},
    // Save and restore
    {"/x 1 def /a [1 2] def /s (ab) def save /x 2 def /y 3 def a 0 9 put s 0 65 put "
     "userdict /a undef restore x = /y where = a == s =",
     "1 false [1 2] Ab"},
    {"/x 1 def save /x 2 def save /x 3 def restore x = /x 4 def save pop /x 5 def "
     "restore x = save dup restore {restore} stopped = $error /errorname get =",
     "2 1 true invalidrestore"},
    {"true setglobal /g 1 dict def false setglobal save g /k 1 put true setglobal "
     "restore g /k known = currentglobal = g gcheck = 1 dict gcheck =",
     "true false true false"},
    {"/d 1 dict def save d readonly pop restore d wcheck = 3 setlinewidth save 5 "
     "setlinewidth gsave 7 setlinewidth grestoreall currentlinewidth = 8 "
     "setlinewidth grestore currentlinewidth = restore",
     "true 3.0 3.0"},
    // Resources
    {"/k 1 /Generic defineresource = /k /Generic findresource = save /n 2 /Generic "
     "defineresource pop restore /n /Generic resourcestatus = /k /Generic "
     "resourcestatus pstack clear /k /Generic undefineresource {/k /Generic "
     "findresource} stopped = $error /errorname get =",
     "1 1 false true -1 0 true undefinedresource"},
    {"true setglobal /Mine /Generic /Category findresource dup length 1 add dict "
     "copy dup /InstanceType /arraytype put /Category defineresource pop false "
     "setglobal /one [1] /Mine defineresource pop /two [2] /Mine defineresource pop "
     "(o?e*) {=} 9 string /Mine resourceforall {/x 1 /Mine defineresource} stopped =",
     "one true"},
    {"true setglobal /Own /Generic /Category findresource dup length dict copy dup "
     "/FindResource {length} put /Category defineresource pop false setglobal /abc "
     "/Own findresource = countdictstack = /FlateDecode /Filter findresource == 42 "
     "/FontType findresource = {/a /None findresource} stopped = $error /errorname "
     "get =",
     "3 3 /FlateDecode 42 true undefined"},
    {"3 (u) defineuserobject 3 execuserobject = UserObjects 3 get = << /MaxOpStack "
     "5000 >> setuserparams currentuserparams /MaxOpStack get = languagelevel =",
     "u u 5000 3"},
    // Matrices
    {"[1 0 0 1 0 0] setmatrix 10 20 translate 2 4 scale 90 rotate matrix "
     "currentmatrix == 1 1 transform exch = = 8 24 itransform exch = = 1 1 "
     "dtransform exch = =",
     "[0.0 4.0 -2.0 0.0 10.0 20.0] 8.0 24.0 1.0 1.0 -2.0 4.0"},
    {"[0.001 0 0 0.001 0 0] matrix invertmatrix 0 get round = [2 0 0 2 1 1] [1 0 0 1 "
     "5 5] matrix concatmatrix == 2 3 matrix scale == {[0 0 0 0 0 0] matrix "
     "invertmatrix} stopped = $error /errorname get =",
     "1000.0 [2.0 0.0 0.0 2.0 6.0 6.0] [2.0 0.0 0.0 3.0 0.0 0.0] true "
     "undefinedresult"},
    // Paths and clips
    {"/show {{(m) = exch = =} {(l) = exch = =} {(c) = 6 array astore ==} {(z) =} "
     "pathforall} def 1 1 moveto 2 2 moveto 3 0 rlineto 1 1 2 2 3 3 rcurveto "
     "closepath currentpoint exch = = 9 9 lineto show",
     "2.0 2.0 m 2.0 2.0 l 5.0 2.0 c [6.0 3.0 7.0 4.0 8.0 5.0] z m 2.0 2.0 l 9.0 9.0"},
    {"100 100 50 0 360 arc pathbbox 4 array astore == 0 {pop pop} {} {6 {pop} repeat "
     "1 add} {} pathforall = newpath 0 0 10 0 90 arcn currentpoint exch round = "
     "round =",
     "[50.0 50.0 150.0 150.0] 4 0.0 10.0"},
    {"0 0 moveto 100 0 100 100 20 arcto 4 array astore == currentpoint exch = = "
     "newpath 0 0 moveto 10 0 20 0 5 arcto 4 array astore ==",
     "[80.0 0.0 100.0 20.0] 100.0 20.0 [10.0 0.0 10.0 0.0]"},
    {"0 0 moveto 0 100 100 100 100 0 curveto flattenpath pathbbox 4 array astore "
     "{round =} forall 50 50 infill = 50 90 infill = 100 1 instroke = 50 30 instroke "
     "=",
     "0.0 0.0 100.0 75.0 true false true false"},
    // A point, or the area of a path, within what a path paints
    {"/box {0 0 10 10 setbbox 0 0 moveto 10 0 lineto 10 10 lineto 0 10 lineto closepath} def "
     "/dot {2 2 3 3 setbbox 2 2 moveto 3 2 lineto 3 3 lineto closepath} def "
     "/next {10 0 20 10 setbbox 10 0 moveto 20 0 lineto 20 10 lineto 10 10 lineto closepath} def "
     "/line {0 0 99 99 setbbox 0 2 moveto 99 2 lineto} def "
     "5 5 /box load inufill = 15 5 /box load inueofill = /dot load /box load inufill = /box load "
     "/dot load inufill = /next load /box load inufill = 5 0 translate 0 5 /box load inufill = -5 "
     "0 "
     "translate 9 2 /line load inustroke = 9 5 /line load inustroke = 9 5 /line load [9 0 0 9 0 0] "
     "inustroke = /dot load /line load inustroke = 1 1 9 9 rectclip 5 5 moveto 9 0 rlineto 0 9 "
     "rlineto /dot load infill = /next load ineofill = /dot load instroke = count =",
     "true false true true false true true false true true false true false 0"},
    {"10 10 100 100 rectclip 50 50 100 100 rectclip clipsave 60 60 10 10 rectclip "
     "cliprestore gsave 0 0 1 1 rectclip grestore clippath pathbbox 4 array astore "
     "==",
     "[50.0 50.0 110.0 110.0]"},
    {"0 0 moveto 100 0 lineto 0 100 lineto clip 20 20 200 200 rectclip clippath "
     "pathbbox 4 array astore {10 div round =} forall",
     "2.0 2.0 8.0 8.0"},
    {"0 0 moveto 5 5 10 10 rectfill currentpoint exch = = 10 setlinewidth 100 0 "
     "lineto strokepath pathbbox 4 array astore {round =} forall",
     "0.0 0.0 0.0 -5.0 100.0 5.0"},
    {"20 setlinewidth 0 1 2 {setlinejoin newpath 0 0 moveto 100 0 lineto 100 100 lineto strokepath "
     "109 -9 infill = 106 -6 infill =} for 0 setlinejoin newpath 0 0 moveto 100 0 lineto 100 100 "
     "lineto closepath strokepath 109 -9 infill =",
     "true true false true false false true"},
    // The graphics state
    {"2 setlinewidth gstate 4 setlinewidth dup setgstate currentlinewidth = 6 "
     "setlinewidth setgstate currentlinewidth = 1 setlinecap currentlinecap = [1.5 "
     "2.5] 3 setdash currentdash = == 0.1 setflat currentflat =",
     "2.0 2.0 1 3.0 [1.5 2.5] 0.2"},
    {"1 0 0 setrgbcolor currentgray = currenthsbcolor 3 array astore == 0.5 1 1 "
     "sethsbcolor currentrgbcolor 3 array astore == 0 0.5 0 0.25 setcmykcolor "
     "currentrgbcolor 3 array astore == 1.5 setgray currentcolor = currentcolorspace "
     "==",
     "0.3 [0.0 1.0 1.0] [0.0 1.0 1.0] [0.75 0.25 0.75] 1.0 [/DeviceGray]"},
    {"/DeviceCMYK setcolorspace currentcolor 4 array astore == [/Separation /Ink "
     "/DeviceGray {1 exch sub}] setcolorspace 0.25 setcolor currentcolor = "
     "currentcolorspace 1 get == [/Indexed /DeviceRGB 1 <FF000000FF00>] "
     "setcolorspace 1 setcolor currentrgbcolor 3 array astore ==",
     "[0.0 0.0 0.0 1.0] 0.25 /Ink [0.0 1.0 0.0]"},
    {"{1 exch sub} settransfer gsave {} settransfer grestore currenttransfer == 85 "
     "45 {pop} setscreen currentscreen == = = << /PageSize [200 300] >> "
     "setpagedevice currentpagedevice /PageSize get ==",
     "{1 exch sub} {pop} 45.0 85.0 [200 300]"},
    {"/show_scale {1 1 dtransform abs exch = =} def << /Install {2 3 scale} >> setpagedevice "
     "initgraphics show_scale << >> setpagedevice show_scale << /Install {} >> setpagedevice "
     "show_scale",
     "2.0 3.0 2.0 3.0 1.0 1.0"},
};

// Each case gets a new instance, so its definitions, changed errordict entries and leftover
// operands can't reach the next one. A case may therefore leave things on the stack without
// cleaning up.
TEST(Language, PrintsWhatTheLanguageSays) {
  // Two outcomes worked out: after the even keys of 0 to 999 are removed, the 500 odd keys add up
  // to 250000, and as each value equals its key the sum printed is 500000. For setcmykcolor with 0
  // 0.5 0 0.25, black is added to each ink and the result taken from 1, which gives 0.75 0.25
  // 0.75.
  for (const auto& [program, outcome] : common_cases)
    EXPECT_EQ(Job(program).Outcome(), outcome) << program;
}

TEST(Language, AnIndependentInterpreterPrintsTheSame) {
  // The shell's command -v fails if gs isn't on the path. The test is then skipped rather than
  // failed, so a machine without gs can still pass.
  if (RunCommand("command -v gs").status != 0) GTEST_SKIP() << "no gs here";
  // In one run, each with a memory and stacks of its own.
  std::string all, expected;
  // All programs go into one file and all outcomes into one text, in the same order, so gs has to
  // start just once.
  for (const auto& [program, outcome] : common_cases) {
    // quit would end gs itself, and the cases after it would print nothing.
    if (program.find("quit") != program.npos) continue;
    // save is taken before /each is defined, and the restore undoes local definitions and the
    // graphics state. The stacks must be cleared first: restore fails with invalidrestore while
    // they hold composite objects newer than the save. Changes to global memory outlast the
    // restore, so a new case must not rely on global names being unset.
    all += "/each save def\n" + std::string(program) + "\nclear cleardictstack each restore\n";
    // The blank stands for the line end after the last value of a case. It is kept after the final
    // case too, since the text from gs isn't trimmed the way Outcome() trims.
    expected += std::string(outcome) + ' ';
  }
  const TemporaryFolder folder;
  WriteFileBytes(folder / "all.ps", all);
  // -q leaves out the banner, -dNODISPLAY does without an output device, and -dBATCH makes gs exit
  // after the file instead of waiting for input. Without these the output would hold more than the
  // cases print, or the run would not end.
  std::string printed =
      RunCommand("gs -q -dNODISPLAY -dBATCH " + ShellQuote(folder / "all.ps")).output;
  // Line ends become blanks, as in Outcome(), so that both tests can use the same expected text.
  std::ranges::replace(printed, '\n', ' ');
  EXPECT_EQ(printed, expected);
}

// These answers are kept out of common_cases and so aren't compared with gs. Changing one of them
// changes what jobs see from this interpreter.
TEST(Language, HasItsOwnRules) {
  // Some numbers explained: after 1 srand the first rand is 16807 and the second 16807 * 16807 =
  // 282475249, which rrand then reports without moving on. Reals print with at most four decimals,
  // so 1 3 div gives 0.3333 and -0.00001 gives 0.0. The case with @PJL needs the sv suffix because
  // its text holds a zero byte, where a plain literal would be cut off. Its string has 6
  // characters, and the later lines with an open parenthesis must be passed over, or they would
  // start a string.
  constexpr ProgramCase cases[] = {
      {"1 0 div = 7 0 idiv = 7 0 mod = 1 1.00005 eq = 1 3 div = -0.00001 =",
       "0.0 0 0 true 0.3333 0.0"},
      {"2147483647 1 add == -2147483648 -1 idiv == 4294967296 type = 16#FFFFFFFF =",
       "2147483648.0 2147483648.0 realtype -1"},
      {"1 srand rand = rand = rrand = -8 -1 bitshift =", "16807 282475249 282475249 -4"},
      {"[1 2] 1.7 get = 0 {(no) =} if 5 length =", "2 0"},
      {"(@PJL\0b) length =\n@PJL (\n\033%-12345X(\n\0041 ="sv, "6 1"},
      {"/d << /deep 7 >> def d /d d put deep = nowhere", "7 !undefined"},
      {"/a 1 array def a 0 a put a ==", "[\t...Recursive object definition]"},
      {"save [1 2] exch restore 2 vmreclaim ==", "[1 2]"},
      {"1 2 3 fork", "!undefined"},
      {"(a) /ASCIIHexEncode filter", "!undefined"},
      {"(*) {=} 9 string /ImageType resourceforall (*) {=} 9 string /FMapType resourceforall",
       "1 3 4 2 3 4 5 6 7 8 9"},
      {"/FontSetInit /ProcSet findresource begin {/Set 6 StartData} stopped (in= = (out) = =",
       "out true"},
      {"/Bare << >> /Category defineresource pop /k 5 /Bare defineresource pop /k /Bare "
       "findresource = (*) {=} 9 string /Bare resourceforall /k /Bare undefineresource /k "
       "/Bare resourcestatus =",
       "5 k false"},
      {"5 5 translate pathbbox 4 array astore == initmatrix 100 0 100 100 20 arct pathbbox 4 "
       "array astore {round =} forall",
       "[0.0 0.0 0.0 0.0] 80.0 0.0 100.0 20.0"},
      {"a4small currentpagedevice /ImagingBBox get == statusdict begin revision = pageparams "
       "pstack ramsize",
       "[25 25 570 817] 1 0 0 0 0 !undefined"},
      {"<< /BeginPage {=} /EndPage {pop = false} >> setpagedevice showpage copypage showpage",
       "0 0 1 1 2 3"},
      {"1 =\n%%StartDisabled\n2 =\n%%EndDisabled\n3 = (x) skip 4 = x 5 =\n%%StartDisabled\n6 = "
       "%%EndDisabled",
       "1 3 5"},
      {"%PS_PenDashPhase 2\n3 setlinewidth [4 4] 0 setdash currentdash =", "6.0"},
      {"$error /recordstacks true put 1 2 {x} stopped $error /ostack get ==", "[1 2]"},
      // How a job ends
      {"{x} stopped pop (on) =", "on"},
      {"{x} stopped {quit} if", "!undefined"},
      {"{x} stopped pop (on) = quit (no) =", "on"},
      {"{1 (a) add} stopped {errordict /handleerror get exec} if (no) =", "!typecheck"},
      {"{x} stopped pop $error /newerror false put stop (no) =", ""},
      {"(a) = currentfile closefile (no) =", "a"},
  };
  // The last group shows when a caught error still counts as the job's failure: quit straight
  // after stopped reports undefined, but printing in between leaves the job without a failure.
  // Clearing newerror before stop also ends it without one, hence the empty outcome.
  for (const auto& [program, outcome] : cases)
    EXPECT_EQ(Job(program).Outcome(), outcome) << program;
}

TEST(Language, KnowsAllItsOperators) {
  // forall pushes key and value; the key is dropped and the count goes up only if the value is an
  // operator. Names in systemdict that hold procedures or plain values don't count.
  const Job job(
      "0 systemdict {exch pop type /operatortype eq {1 add} if} forall = statusdict length = "
      "errordict length =");
  // Adding or removing an operator, or an entry of statusdict or errordict, changes these totals,
  // so they have to be updated along with the tables.
  EXPECT_EQ(job.Outcome(), "415 69 30");  // with the five for storage devices
}

TEST(Instance, NamesErrorOperatorAndPage) {
  const Job job("showpage 1 (a) add");
  EXPECT_EQ(job.failure.Describe(), "typecheck in add: PostScript object of wrong type.");
  // showpage has finished page 1 by then, so the error belongs to page 2.
  EXPECT_EQ(job.failure.page, 2);
  // The name consists of the bytes 1B, 00, FF and 61. The first three can't be printed and each
  // becomes a question mark, while 61 is the letter a.
  EXPECT_EQ(Job("<1B00FF61> cvn cvx exec").failure.Describe(),
            "undefined in ???a: Undefined postscript object.");
  // The bytes 92 and 88 lie in the range that PostScript sets aside for binary tokens. The
  // description names no operator, as the error arises while the job is being read.
  EXPECT_EQ(Job("/x 5 def \x92\x01 \x88\x05").failure.Describe(),
            "syntaxerror: The job has binary tokens, which are not supported.");
  // The message tells an operator that is known but not implemented from a name that is not
  // defined.
  EXPECT_EQ(Job("reversepath").failure.message, "This operator is not implemented.");
}

TEST(Instance, CalculatesWithAKeptProcedure) {
  psInstance instance;
  // The mode decides which operators exist: showpage works in the Job tests, which use Document,
  // but is undefined here.
  instance.mode = psMode::Calculator;
  ASSERT_EQ(psiCreate(instance), 0);
  // On success psiExecString returns the number of operands now on the stack. Here that is 1, the
  // procedure, because braces push it without running it.
  ASSERT_EQ(psiExecString(instance, "{ dup 0 lt {neg} if sqrt } bind"), 1);
  // The procedure leaves the operand stack and is held only by this variable, yet it must still
  // run twice below.
  const psObject procedure = psiPopValue(instance).value();
  psiPushValue(instance, psObject::Real(-16));
  // -16 is below 0, so neg makes it 16 and sqrt leaves 4 as the single operand.
  ASSERT_EQ(psiExecObject(instance, procedure), 1);
  // This pop also empties the stack, which the next call depends on.
  EXPECT_EQ(psiPopValue(instance)->AsNumber(), 4);

  // With no operand the dup at the start of the procedure fails. The call returns -1 instead of a
  // count, and the reason is in instance.failure.
  EXPECT_EQ(psiExecObject(instance, procedure), -1);
  EXPECT_EQ(instance.failure->name, "stackunderflow");
  EXPECT_EQ(psiExecString(instance, "showpage"), -1);
  EXPECT_EQ(instance.failure->name, "undefined");
}

TEST(Instance, StoresTheSettingsThatAreMissing) {
  const TemporaryFolder folder;
  // The file gives the level but not the option for mask procedures, so one setting is read from
  // it and the other has to be filled in.
  WriteFileBytes(folder / "settings", "[PSInterpreter]\nPostscriptLevel=2\n");
  qvUseSettingsFile(folder / "settings");
  EXPECT_EQ(psReadInterpreterSettings().language_level, 2);
  const std::vector<std::uint8_t> file = ReadFileBytes(folder / "settings");
  // Reading also writes: the missing key is added to its section with the value 2, and the lines
  // already there stay as they were. Comparing the whole file shows that nothing else is written.
  EXPECT_EQ(std::string(file.begin(), file.end()),
            "[PSInterpreter]\nPostscriptLevel=2\nImages\\MaskProcedureReplacingOptions=2\n");
  // /dev/null is not a folder, so this path can be neither read nor created. Reading must still
  // succeed and fall back to level 3.
  qvUseSettingsFile("/dev/null/settings");
  EXPECT_EQ(psReadInterpreterSettings().language_level, 3);
  // The path stays in force for the whole process, so without this later tests would go on using
  // the unusable one.
  qvUseSettingsFile({});
}

TEST(Instance, TellsOfTheJobWithoutRunningIt) {
  psInstance instance;
  ASSERT_EQ(psiCreate(instance), 0);
  // The second title comes after program text and must not replace the first. It also ends without
  // a line end, so the reader has to stop at the size given.
  const std::string_view job = "%!PS\n%%Title: (One)\n%%Pages: 3\n1 2\n%%Title: (Two)";
  psiAddInput(instance, {reinterpret_cast<const std::uint8_t*>(job.data()), job.size()});
  psDSCInfo comments;
  EXPECT_EQ(psiReadComments(instance, comments), 0);
  EXPECT_EQ(comments.title, "One");
  EXPECT_EQ(comments.pages, 3);
  // Nothing has been executed yet: 1 2 would have left two operands.
  EXPECT_EQ(instance.interpreter->Count(), 0u);
  // Reading the comments must not use up the input, as this run still finds the whole job. Unlike
  // psiExecString, psiRun returns 0 here although two operands remain.
  EXPECT_EQ(psiRun(instance), 0);
  EXPECT_EQ(instance.interpreter->Count(), 2u);
}

TEST(Instance, ShowsWhatItsStacksHold) {
  psInstance instance;
  ASSERT_EQ(psiCreate(instance), 0);
  // The four operands are 2.5, d, systemdict and the array. d is put into itself, so a dump that
  // follows every reference would not end.
  ASSERT_EQ(
      psiExecString(instance, "/d << /a [1 (b)] >> def d /d d put 2.5 d systemdict [3 (b) /a 1]"),
      4);
  psInterpreter& ps = *instance.interpreter;
  // This sorts the array on top of the stack in place: [3 (b) /a 1] becomes [1 3 /a (b)], with
  // numbers first, then the name, then the string.
  psArraySort(ps.Top());
  std::string text;
  // The operands are numbered from the deepest of the four, so [0] is 2.5 and [3] the sorted
  // array. systemdict is passed along so that it can be recognized and skipped instead of being
  // written out in full.
  psDumpObjects(ps.Operands(4), ps.Dicts().systemdict,
                [&](std::string_view piece) { text += piece; });
  EXPECT_EQ(text,
            "[0] 2.5\n[1] << /a [1 (b)] /d \t...Recursive object definition >>\n"
            "[2] \t...Skipped the dump for systemdict.\n[3] [1 3 /a (b)]\n");
}

TEST(Instance, HasWordsForPeople) {
  // The ruler gives each of its 12 positions three characters: a number at 0 and 10, a dot at the
  // others. Paper sizes need not match exactly, as a width of 612.5 still counts as letter, while
  // an unknown size gives an empty name. In font names a blank becomes #20; a final Bold is split
  // off as a style after a comma, but Black stays part of the name.
  const std::pair<std::string, std::string_view> cases[] = {
      {psRulerText(12), "000  .  .  .  .  .  .  .  .  .010  ."},
      {psCategoryText(psCategoryByName("Stack") | psCategoryByName("Proc")), "Stack Proc "},
      {psCategoryText(0), "     No category info."},
      {std::string(psCategoryName(256)), "Conversion"},
      {psFontNameToPSName("Times New Roman Bold"), "Times#20New#20Roman,Bold"},
      {psFontNameToPSName("Arial Black"), "Arial#20Black"},
      {std::string(psPaperName({612.5, 792})), "letter"},
      {std::string(psPaperName({100, 100})), ""},
  };
  for (const auto& [text, expected] : cases)
    EXPECT_EQ(text, expected);
  // The first 19 characters may be digits, hyphens, dots and colons, so date and time must not be
  // parted by a blank.
  EXPECT_EQ(psDateTimeText().substr(0, 19).find_first_not_of("0123456789-.:"), std::string::npos);
  // The date with its separator takes 11 characters and the time follows. Only the sizes are
  // compared, because the two calls read the clock at different moments.
  EXPECT_EQ(psDateTimeText().size(), 11 + psTimeText().size());

  // The scale comes first and the rotation after it. The mirrored x axis must show as a scale of
  // -2 at 30 degrees; without the sign it would be 2 at 210 degrees.
  const psMatrixParts parts = psDecompose(qvMatrix::Scale(-2, 3).Then(qvMatrix::Rotation(30)));
  EXPECT_NEAR(parts.x.scale, -2, 1e-6);
  EXPECT_NEAR(parts.y.scale, 3, 1e-6);
  EXPECT_NEAR(parts.x.degrees, 30, 1e-6);
  EXPECT_NEAR(parts.y.degrees, 30, 1e-6);
}

TEST(Instance, KeepsItsStateUntilItIsReset) {
  psInstance instance;
  ASSERT_EQ(psiCreate(instance), 0);
  qvMatrix matrix;
  // Before a matrix has been set there is none to return, and the call fails with -1.
  EXPECT_EQ(psiGetMatrix(instance, matrix), -1);
  psiSetMatrix(instance, qvMatrix::Scale(2, 2));
  // The 1 returned is the operand x, which stays on the stack on purpose so that the reset has
  // something to remove.
  EXPECT_EQ(psiExecString(instance, "/x 1 def 2 2 scale x"), 1);
  // With true the inverse is returned: the matrix set above and the program's own scale make 2 * 2
  // = 4, so the result is 1/4 = 0.25. Powers of two are exact, which allows comparing for
  // equality.
  EXPECT_EQ(psiGetMatrix(instance, matrix, true), 0);
  EXPECT_EQ(matrix, qvMatrix::Scale(0.25, 0.25));
  psiReset(instance);
  // fail is not defined, so a leftover operand or a surviving x would end in an error and -1. A
  // return of 0 means that neither was found.
  EXPECT_EQ(psiExecString(instance, "count 0 ne {fail} if /x where {fail} if"), 0);
}

TEST(Instance, RunsBesideAnother) {
  const auto run = [](int seed, std::string& outcome) {
    // Each round lifts the sum above the save object, adds n from a new array, and restores, which
    // discards the array. The sum is a plain number, so it may stay on the stack across restore.
    // The results are 20000 * 1 and 20000 * 2; different seeds would reveal memory shared by the
    // two.
    outcome = Job("/n " + std::to_string(seed) +
                  " def 0 20000 {save exch [n] 0 get add exch restore} repeat =")
                  .Outcome();
  };
  std::string first, second;
  // std::thread copies its arguments, so std::ref is needed for the outcome to arrive in first.
  std::thread other(run, 1, std::ref(first));
  run(2, second);
  // first may be read only after the join, since the other thread writes it until then.
  other.join();
  EXPECT_EQ(first, "20000");
  EXPECT_EQ(second, "40000");
}

}  // namespace
