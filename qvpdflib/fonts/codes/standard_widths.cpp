/*
 * Tells how wide a glyph of a standard font is, going by the glyph's name. qvStandardWidth hands
 * the name to FindWidth, which chooses by family: one fixed width for Courier, a table by code for
 * Symbol and ZapfDingbats, and the groups of Latin names for the rest. Inside, widths are whole
 * thousandths of an em and 0 means that none is known; only qvStandardWidth turns that into an
 * empty result and scales the others. A name that isn't found gets a second try under the usual
 * name of its character.
 */
#include "fonts/codes/standard_widths.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>

#include "fonts/codes/glyph_names.h"

namespace {

// In thousandths of an em: Helvetica, its bold face, Times, its bold, italic and bold italic ones.
// Slanted letters of Helvetica are as wide as upright ones.
using Widths = std::array<std::int16_t, 6>;

// Glyphs that have the same width in each of the six faces share one entry. Their names stand in
// one string with exactly one blank between them, as ListLatinWidths cuts at single blanks: a
// second one would yield an empty name.
struct Group {
  Widths widths;
  std::string_view names;
};
// The row with "a" says 556 for both faces of Helvetica, 444 for plain Times and 500 for its other
// three. The order of the rows doesn't matter for the lookup, but a name belongs in one row only,
// since of two the earlier would win.
constexpr Group groups[] = {
    {{167, 167, 167, 167, 167, 167}, "fraction"},
    {{191, 238, 180, 278, 214, 278}, "quotesingle"},
    {{222, 278, 278, 278, 278, 278}, "i iogonek l lacute lcommaaccent lslash"},
    {{222, 278, 278, 333, 278, 278}, "j"},
    {{222, 278, 333, 333, 333, 333}, "quoteleft quoteright quotesinglbase"},
    {{250, 250, 250, 250, 250, 250}, "commaaccent"},
    {{260, 280, 200, 220, 275, 220}, "bar brokenbar"},
    {{278, 278, 250, 250, 250, 250}, "comma period periodcentered space"},
    {{278, 278, 278, 278, 278, 278},
     "backslash dotlessi iacute icircumflex idieresis igrave "
     "imacron slash"},
    {{278, 278, 333, 389, 333, 389},
     "I Iacute Icircumflex Idieresis Idotaccent Igrave Imacron "
     "Iogonek"},
    {{278, 333, 278, 333, 278, 278}, "t tcommaaccent"},
    {{278, 333, 278, 333, 333, 333}, "colon semicolon"},
    {{278, 333, 333, 333, 278, 333}, "f"},
    {{278, 333, 333, 333, 333, 389}, "exclam"},
    {{278, 333, 333, 333, 389, 333}, "bracketleft bracketright"},
    {{299, 400, 344, 394, 300, 382}, "lcaron"},
    {{317, 389, 326, 416, 300, 366}, "tcaron"},
    {{333, 333, 300, 300, 300, 300}, "onesuperior threesuperior twosuperior"},
    {{333, 333, 333, 333, 333, 333},
     "acute breve caron cedilla circumflex dieresis dotaccent "
     "grave guilsinglleft guilsinglright hungarumlaut hyphen "
     "macron ogonek parenleft parenright ring tilde"},
    {{333, 333, 333, 333, 389, 389}, "exclamdown"},
    {{333, 389, 333, 444, 389, 389}, "r racute rcaron rcommaaccent"},
    {{333, 500, 444, 500, 556, 500}, "quotedblbase quotedblleft quotedblright"},
    {{334, 389, 480, 394, 400, 348}, "braceleft braceright"},
    {{350, 350, 350, 350, 350, 350}, "bullet"},
    {{355, 474, 408, 555, 420, 555}, "quotedbl"},
    {{365, 365, 310, 330, 310, 300}, "ordmasculine"},
    {{370, 370, 276, 300, 276, 266}, "ordfeminine"},
    {{389, 389, 500, 500, 500, 500}, "asterisk"},
    {{400, 400, 400, 400, 400, 400}, "degree"},
    {{453, 549, 453, 549, 453, 549}, "radical"},
    {{469, 584, 469, 581, 422, 570}, "asciicircum"},
    {{471, 494, 471, 494, 471, 494}, "lozenge"},
    {{476, 494, 476, 494, 476, 494}, "partialdiff"},
    {{500, 500, 444, 444, 389, 389}, "z zacute zcaron zdotaccent"},
    {{500, 556, 389, 389, 389, 389}, "s sacute scaron scedilla scommaaccent"},
    {{500, 556, 389, 500, 444, 500}, "J"},
    {{500, 556, 444, 444, 444, 444}, "c cacute ccaron ccedilla"},
    {{500, 556, 500, 500, 444, 444}, "v y yacute ydieresis"},
    {{500, 556, 500, 500, 444, 500}, "x"},
    {{500, 556, 500, 556, 444, 500}, "k kcommaaccent"},
    {{500, 611, 556, 556, 500, 556}, "fi fl"},
    {{537, 556, 453, 540, 523, 500}, "paragraph"},
    {{549, 549, 549, 549, 549, 549}, "greaterequal lessequal notequal"},
    {{556, 556, 444, 444, 444, 444},
     "e eacute ecaron ecircumflex edieresis edotaccent egrave "
     "emacron eogonek"},
    {{556, 556, 444, 500, 500, 500},
     "a aacute abreve acircumflex adieresis agrave amacron aogonek "
     "aring atilde"},
    {{556, 556, 500, 500, 500, 500},
     "Euro cent currency dagger daggerdbl dollar eight endash five "
     "florin four guillemotleft guillemotright nine numbersign one "
     "section seven six sterling three two underscore yen zero"},
    {{556, 611, 444, 500, 500, 500}, "question"},
    {{556, 611, 500, 500, 500, 500},
     "eth g gbreve gcommaaccent o oacute ocircumflex odieresis "
     "ograve ohungarumlaut omacron otilde"},
    {{556, 611, 500, 556, 500, 500}, "b d dcroat p q thorn"},
    {{556, 611, 500, 556, 500, 556},
     "h n nacute ncaron ncommaaccent ntilde u uacute ucircumflex "
     "udieresis ugrave uhungarumlaut umacron uogonek uring"},
    {{556, 611, 500, 556, 500, 576}, "mu"},
    {{556, 611, 611, 667, 556, 611}, "L Lacute Lcommaaccent Lslash"},
    {{556, 611, 611, 667, 611, 611}, "Lcaron"},
    {{584, 584, 541, 520, 541, 570}, "asciitilde"},
    {{584, 584, 564, 570, 675, 570}, "divide equal greater less multiply plus plusminus"},
    {{584, 584, 564, 570, 675, 606}, "logicalnot minus"},
    {{600, 600, 600, 600, 600, 600}, "summation"},
    {{611, 611, 444, 500, 500, 500}, "questiondown"},
    {{611, 611, 500, 500, 500, 500}, "oslash"},
    {{611, 611, 500, 556, 500, 500}, "germandbls"},
    {{611, 611, 556, 611, 611, 667}, "F"},
    {{611, 611, 611, 667, 556, 611}, "T Tcaron Tcommaaccent Z Zacute Zcaron Zdotaccent"},
    {{612, 612, 612, 612, 612, 612}, "Delta"},
    {{643, 743, 588, 672, 544, 608}, "dcaron"},
    {{667, 667, 556, 556, 500, 556}, "S Sacute Scaron Scedilla Scommaaccent"},
    {{667, 667, 556, 611, 611, 611}, "P Thorn"},
    {{667, 667, 611, 667, 611, 667},
     "E Eacute Ecaron Ecircumflex Edieresis Edotaccent Egrave "
     "Emacron Eogonek"},
    {{667, 667, 722, 722, 556, 611}, "Y Yacute Ydieresis"},
    {{667, 667, 722, 722, 611, 667}, "V X"},
    {{667, 722, 667, 667, 611, 667}, "B"},
    {{667, 722, 722, 722, 611, 667},
     "A Aacute Abreve Acircumflex Adieresis Agrave Amacron Aogonek "
     "Aring Atilde"},
    {{667, 722, 722, 778, 667, 667}, "K Kcommaaccent"},
    {{667, 722, 778, 833, 778, 778}, "ampersand"},
    {{722, 722, 667, 722, 611, 667}, "R Racute Rcaron Rcommaaccent"},
    {{722, 722, 667, 722, 667, 667}, "C Cacute Ccaron Ccedilla"},
    {{722, 722, 722, 722, 667, 722}, "N Nacute Ncaron Ncommaaccent Ntilde"},
    {{722, 722, 722, 722, 722, 722},
     "D Dcaron Dcroat Eth U Uacute Ucircumflex Udieresis Ugrave "
     "Uhungarumlaut Umacron Uogonek Uring"},
    {{722, 722, 722, 778, 722, 778}, "H"},
    {{722, 778, 722, 722, 667, 667}, "w"},
    {{737, 737, 760, 747, 760, 747}, "copyright registered"},
    {{778, 778, 722, 778, 722, 722},
     "G Gbreve Gcommaaccent O Oacute Ocircumflex Odieresis Ograve "
     "Ohungarumlaut Omacron Oslash Otilde Q"},
    {{833, 833, 889, 944, 833, 889}, "M"},
    {{833, 889, 778, 833, 722, 778}, "m"},
    {{834, 834, 750, 750, 750, 750}, "onehalf onequarter threequarters"},
    {{889, 889, 667, 722, 667, 722}, "ae"},
    {{889, 889, 833, 1000, 833, 833}, "percent"},
    {{944, 944, 722, 722, 667, 722}, "oe"},
    {{944, 944, 944, 1000, 833, 889}, "W"},
    {{1000, 1000, 889, 1000, 889, 944}, "AE"},
    {{1000, 1000, 889, 1000, 944, 944}, "OE"},
    {{1000, 1000, 980, 1000, 980, 1000}, "trademark"},
    {{1000, 1000, 1000, 1000, 889, 1000}, "ellipsis emdash"},
    {{1000, 1000, 1000, 1000, 1000, 1000}, "perthousand"},
    {{1015, 975, 921, 930, 920, 832}, "at"},
};

// By the codes of their own encodings, from the blank on; 0 where these have no glyph.
constexpr std::size_t first_code = ' ';
using WidthsOfCodes = std::array<std::int16_t, 256 - first_code>;
// The place in the table is the code less 32: 250 belongs to code 32, 333 to 33, and the final 0
// to 255. An entry left out would shift all that follow by one code, and the compiler would
// silently fill the end with 0. Gaps therefore have to stay as zeros.
constexpr WidthsOfCodes symbol_widths = {
    250, 333, 713, 500, 549, 833, 778, 439,  333, 333, 500, 549, 250,  549,  250,  278, 500, 500,
    500, 500, 500, 500, 500, 500, 500, 500,  278, 278, 549, 549, 549,  444,  549,  722, 667, 722,
    612, 611, 763, 603, 722, 333, 631, 722,  686, 889, 722, 722, 768,  741,  556,  592, 611, 690,
    439, 768, 645, 795, 611, 333, 863, 333,  658, 500, 500, 631, 549,  549,  494,  439, 521, 411,
    603, 329, 603, 549, 549, 576, 521, 549,  549, 521, 549, 603, 439,  576,  713,  686, 493, 686,
    494, 480, 200, 480, 549, 0,   790, 0,    0,   0,   0,   0,   0,    0,    0,    0,   0,   0,
    0,   0,   0,   0,   0,   0,   0,   0,    0,   0,   0,   0,   0,    0,    0,    0,   0,   0,
    0,   0,   750, 620, 247, 549, 167, 713,  500, 753, 753, 753, 753,  1042, 987,  603, 987, 603,
    400, 549, 411, 549, 549, 713, 494, 460,  549, 549, 549, 549, 1000, 603,  1000, 658, 823, 686,
    795, 987, 768, 768, 823, 768, 768, 713,  713, 713, 713, 713, 713,  713,  768,  713, 790, 790,
    890, 823, 549, 250, 713, 603, 603, 1042, 987, 603, 987, 603, 494,  329,  790,  790, 786, 713,
    384, 384, 384, 384, 384, 384, 494, 494,  494, 494, 0,   329, 274,  686,  686,  686, 384, 384,
    384, 384, 384, 384, 494, 494, 494, 0};
// Laid out like the table above, with 224 entries from code 32 to 255. A 0 has the same effect as
// a name that the encoding doesn't have: FindOwnWidth returns it, and qvStandardWidth takes it for
// an unknown width.
constexpr WidthsOfCodes dingbat_widths = {
    278, 974, 961, 974, 980, 719, 789, 790, 791, 690, 960, 939,  549, 855, 911, 933, 911, 945, 974,
    755, 846, 762, 761, 571, 677, 763, 760, 759, 754, 494, 552,  537, 577, 692, 786, 788, 788, 790,
    793, 794, 816, 823, 789, 841, 823, 833, 816, 831, 923, 744,  723, 749, 790, 792, 695, 776, 768,
    792, 759, 707, 708, 682, 701, 826, 815, 789, 789, 707, 687,  696, 689, 786, 787, 713, 791, 785,
    791, 873, 761, 762, 762, 759, 759, 892, 892, 788, 784, 438,  138, 277, 415, 392, 392, 668, 668,
    0,   390, 390, 317, 317, 276, 276, 509, 509, 410, 410, 234,  234, 334, 334, 0,   0,   0,   0,
    0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,    0,   0,   0,   732, 544, 544, 910,
    667, 760, 760, 776, 595, 694, 626, 788, 788, 788, 788, 788,  788, 788, 788, 788, 788, 788, 788,
    788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788,  788, 788, 788, 788, 788, 788, 788,
    788, 788, 788, 788, 788, 788, 788, 788, 788, 894, 838, 1016, 458, 748, 924, 748, 918, 927, 928,
    928, 834, 873, 828, 924, 924, 917, 930, 931, 463, 883, 836,  836, 867, 867, 696, 696, 874, 0,
    874, 760, 946, 771, 865, 771, 888, 967, 888, 831, 873, 927,  970, 918, 0};

// Makes an index from each name to the widths of its group. Nothing is copied: the keys are views
// into string literals and the values point into `groups`, and both last as long as the program.
std::map<std::string_view, const Widths*> ListLatinWidths() {
  std::map<std::string_view, const Widths*> widths;
  for (const Group& group : groups) {
    for (std::string_view names = group.names; !names.empty();) {
      // At the last name there is no blank left; find() then returns npos, and substr() takes all
      // that remains.
      const std::string_view name = names.substr(0, names.find(' '));
      // emplace() doesn't overwrite, so a name that came up before keeps its first widths.
      widths.emplace(name, &group.widths);
      // Drops the name and the blank after it. From "fi fl" it takes three characters, which
      // leaves "fl"; then the minimum of 2 and 3 takes just two and the loop ends. Without the
      // minimum, the last step would go past the end of the view, which is undefined.
      names.remove_prefix(std::min(names.size(), name.size() + 1));
    }
  }
  return widths;
}

int FindLatinWidth(const qvStandardFont& font, std::string_view glyph) {
  // Built at the first call and deliberately never destroyed, so that it can still be used while
  // other static objects are torn down at exit. The language makes sure that it is built only
  // once, even if several threads arrive together.
  static const auto& widths = *new auto(ListLatinWidths());
  const auto found = widths.find(glyph);
  if (found == widths.end()) return 0;
  const bool is_times = font.family == qvStandardFont::Family::Times;
  // The flags count as 0 or 1. Times starts at index 2, so bold gives 3, italic 4 and both 5: for
  // "M" these are 944, 833 and 889. Helvetica ignores `italic` and uses index 0 or 1, which is 833
  // in both cases.
  return (*found->second)[is_times ? 2 + font.bold + 2 * font.italic : font.bold];
}

// Finds the code of the name in the font's own encoding and reads the width there. The encoding
// must be one that qvFindEncoding knows, as its result is used without a check.
int FindOwnWidth(std::string_view encoding, const WidthsOfCodes& widths, std::string_view glyph) {
  const qvEncodingNames& names = *qvFindEncoding(encoding);
  // Starts at code 32 because the table has nothing below it; a match further down would make the
  // index wrap round. If a name stands at several codes, the first one counts. An empty name would
  // match an unused slot, but qvStandardWidth puts "space" in its place beforehand.
  const auto found = std::find(names.begin() + first_code, names.end(), glyph);
  return found == names.end()
             ? 0
             : widths[static_cast<std::size_t>(found - names.begin()) - first_code];
}

int FindWidth(const qvStandardFont& font, std::string_view glyph) {
  constexpr int width_of_courier = 600;
  using enum qvStandardFont::Family;
  // In Courier any name gets 600, even one that nobody knows, so the second try in qvStandardWidth
  // is never needed there. The other families return 0 for names that they don't have.
  return font.family == Courier        ? width_of_courier
         : font.family == Symbol       ? FindOwnWidth("Symbol", symbol_widths, glyph)
         : font.family == ZapfDingbats ? FindOwnWidth("ZapfDingbats", dingbat_widths, glyph)
                                       : FindLatinWidth(font, glyph);
}

}  // namespace

std::optional<float> qvStandardWidth(const qvStandardFont& font, std::string_view glyph) {
  // A code without a glyph is measured as a blank: 278 in Helvetica, 250 in Times.
  int width = FindWidth(font, glyph.empty() || glyph == ".notdef" ? "space" : glyph);
  if (width == 0) {
    // Some call a glyph by the number of its character.
    const std::u16string text = qvTextOfGlyphName(glyph);
    // "uni0041" isn't in the tables, but its text is "A", and under that name Helvetica has 667.
    // Texts of several characters are left out, as no single width would be theirs.
    if (text.size() == 1) width = FindWidth(font, qvNameOfCharacter(text[0]));
  }
  // Lets the caller choose what to do instead; SimpleCodes::MakeGlyph then measures the glyph in
  // the face.
  if (width == 0) return std::nullopt;
  return static_cast<float>(width) / 1000;
}
