/*
 * Finds an installed font for a family, style, character and language. qvFindFont first tries
 * FindStandardFont, which only checks whether a file exists; otherwise it asks the Catalogue,
 * which is read from fontconfig once and used under one lock. Catalogue::Find goes from the
 * certain to the vague: full name, family, twin with the same widths, a general family of the same
 * kind, and last fontconfig's own matching. SplitStyle precedes all of these, since it moves style
 * words from the name into the request. qvNameStandardFont uses the same tables but looks at no
 * installed font.
 */
#include "platform/fonts/installed_fonts.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <utility>

#include "platform/fonts/fontconfig_library.h"
#include "platform/system/files.h"
#include "platform/text.h"

namespace {

// One style of a family, as Describe reads it from a fontconfig pattern.
struct Installed {
  std::string file;
  int index = 0;
  std::string family;
  int weight = 400;
  int width = 100;  // percent of the normal one
  bool italic = false;
  bool fixed_pitch = false;
  int preference = 0;            // by file format; smaller is better
  // Not owned: it is valid as long as the pattern that it came from.
  FcCharSet* charset = nullptr;  // of the configuration
};

// Families with the same widths, by names without blanks in lower case. Documents ask for the
// first, machines have the second.
struct Twin {
  std::string_view asked;
  std::string_view installed;
};
// Rows with the same asked name are tried from top to bottom by Find, while qvNameStandardFont
// looks at the first one only. So the order of rows is part of the result.
constexpr Twin twins[] = {
    {"arial", "liberationsans"},
    {"arialmt", "liberationsans"},
    {"arialunicodems", "liberationsans"},
    {"arialnarrow", "liberationsansnarrow"},
    {"helvetica", "nimbussans"},
    {"helvetica", "liberationsans"},
    {"helveticaneue", "nimbussans"},
    {"helveticanarrow", "nimbussansnarrow"},
    {"arialnarrow", "nimbussansnarrow"},
    {"timesnewroman", "liberationserif"},
    {"timesnewromanps", "liberationserif"},
    {"timesnewromanpsmt", "liberationserif"},
    {"times", "nimbusroman"},
    {"times", "liberationserif"},
    {"timesroman", "nimbusroman"},
    {"timesroman", "liberationserif"},
    {"couriernew", "liberationmono"},
    {"couriernewps", "liberationmono"},
    {"couriernewpsmt", "liberationmono"},
    {"courier", "nimbusmonops"},
    {"courier", "liberationmono"},
    {"courierstd", "nimbusmonops"},
    {"symbol", "standardsymbolsps"},
    {"symbolmt", "standardsymbolsps"},
    {"zapfdingbats", "d050000l"},
    {"itczapfdingbats", "d050000l"},
    {"palatino", "p052"},
    {"palatinolinotype", "p052"},
    {"bookantiqua", "p052"},
    {"bookman", "urwbookman"},
    {"itcbookman", "urwbookman"},
    {"bookmanoldstyle", "urwbookman"},
    {"avantgarde", "urwgothic"},
    {"itcavantgardegothic", "urwgothic"},
    {"centurygothic", "urwgothic"},
    {"newcenturyschlbk", "c059"},
    {"newcenturyschoolbook", "c059"},
    {"centuryschoolbook", "c059"},
    {"zapfchancery", "z003"},
    {"itczapfchancery", "z003"},
    {"calibri", "carlito"},
    {"cambria", "caladea"},
};

// Serves when nobody has the family; looked for in this order.
constexpr std::string_view fixed_families[] = {"liberationmono", "nimbusmonops", "dejavusansmono"};
constexpr std::string_view serif_families[] = {"liberationserif", "nimbusroman", "dejavuserif"};
constexpr std::string_view plain_families[] = {"liberationsans", "nimbussans", "dejavusans"};

// What names say of families that nobody has.
constexpr std::string_view names_of_fixed[] = {"mono",         "courier", "typewriter",
                                               "consol",       "menlo",   "monaco",
                                               "lettergothic", "fixed",   "terminal"};
// Searched for anywhere within the normalized family, so "roman" also catches longer names. A word
// of names_of_plain overrules these.
constexpr std::string_view names_of_serif[] = {
    "times",  "roman",    "serif",       "georgia", "garamond",   "cambria",  "constantia",
    "minion", "palatino", "bookantiqua", "bookman", "schoolbook", "caslon",   "baskerville",
    "bodoni", "didot",    "sabon",       "goudy",   "charter",    "perpetua", "rockwell",
    "bembo",  "plantin",  "janson",      "sylfaen", "californian"};
// Some producers call all fonts of Latin letters ones with serifs.
constexpr std::string_view names_of_plain[] = {"sans",    "arial",    "helvetica", "verdana",
                                               "tahoma",  "calibri",  "segoe",     "trebuchet",
                                               "univers", "frutiger", "myriad",    "futura"};

// Lower case without blanks and signs: documents write one family in many ways.
std::string Normalize(std::string_view name) {
  // "Times New Roman,Bold" becomes "timesnewromanbold". Only ASCII letters are lowered; bytes of
  // other characters stay as they are.
  std::string plain;
  for (const char c : name) {
    if (c >= 'A' && c <= 'Z') {
      plain += static_cast<char>(c - 'A' + 'a');
    } else if (c != ' ' && c != '-' && c != '_' && c != ',') {
      plain += c;
    }
  }
  return plain;
}

// Where there are installed fonts, there is the library.
const Fontconfig& Fc() {
  // Without the library the catalogue stays empty and fonts_ null, so the lookups end before they
  // come here.
  return *Fontconfig::Find();
}

// Gives the value with the number which, or an empty string past the last one, by which ReadSet
// ends its loop. The text belongs to the pattern and is copied.
std::string TextOf(FcPattern* pattern, const char* property, int which = 0) {
  FcChar8* text = nullptr;
  if (Fc().FcPatternGetString(pattern, property, which, &text) != FcResultMatch) return {};
  return reinterpret_cast<const char*>(text);
}

// Asking for a double serves properties that are stored as whole numbers as well. A property that
// is missing or no single number gives otherwise.
int NumberOf(FcPattern* pattern, const char* property, int otherwise) {
  double number = 0;
  return Fc().FcPatternGetDouble(pattern, property, 0, &number) == FcResultMatch
             ? static_cast<int>(number)
             : otherwise;
}

// What the machine has, read once.
class Catalogue {
 public:
  // Loading with rules is slower, but then one configuration serves for both the fonts and the
  // choosing. Without them, FindForCharacter loads a second one when it is first needed.
  explicit Catalogue(bool with_rules) {
    if (!Fontconfig::Find()) return;
    fonts_ = with_rules ? Fc().FcInitLoadConfigAndFonts() : Fc().LoadFonts();
    if (with_rules) rules_ = fonts_;
    if (fonts_) ReadSet(Fc().FcConfigGetFonts(fonts_, FcSetSystem));
  }
  Catalogue(const Catalogue&) = delete;
  Catalogue& operator=(const Catalogue&) = delete;

  qvFontMatch Find(const qvFontRequest& request);

 private:
  void ReadSet(FcFontSet* set);
  const Installed* Choose(std::string_view family, const qvFontRequest& request) const;
  const Installed* ChooseOf(std::span<const std::string_view> families,
                            const qvFontRequest& request) const;
  const Installed* FindForCharacter(const qvFontRequest& request);
  bool HasCharacter(char32_t character);

  FcConfig* fonts_ = nullptr;
  FcConfig* rules_ = nullptr;  // for choosing among them, once somebody needs these
  // Keys are normalized. A family has an entry for each of its styles, and a font with several
  // family names is listed under each.
  std::multimap<std::string, Installed, std::less<>> by_family_;
  std::map<std::string, Installed, std::less<>> by_full_name_;  // and by PostScript name
  FcCharSet* characters_ = nullptr;  // of all fonts together, once somebody asks
  // Room for the answer of FindForCharacter, which returns a pointer to it. The next such search
  // overwrites it, so Find copies what it needs.
  Installed found_;
};

Installed Describe(FcPattern* pattern) {
  Installed font;
  font.file = TextOf(pattern, FC_FILE);
  Fc().FcPatternGetInteger(pattern, FC_INDEX, 0, &font.index);
  font.family = TextOf(pattern, FC_FAMILY);
  // Fontconfig counts weights on a scale of its own: its regular, 80, becomes 400 and its bold,
  // 200, becomes 700.
  font.weight = static_cast<int>(
      Fc().FcWeightToOpenTypeDouble(NumberOf(pattern, FC_WEIGHT, FC_WEIGHT_REGULAR)));
  font.width = NumberOf(pattern, FC_WIDTH, 100);
  // Oblique counts as italic.
  font.italic = NumberOf(pattern, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN;
  // Fonts in which all characters fill the same cell have a higher number than FC_MONO and count
  // as well.
  font.fixed_pitch = NumberOf(pattern, FC_SPACING, FC_PROPORTIONAL) >= FC_MONO;
  const std::string format = TextOf(pattern, FC_FONTFORMAT);
  font.preference = format == "TrueType" || format == "CFF" ? 0 : 1;
  Fc().FcPatternGetCharSet(pattern, FC_CHARSET, 0, &font.charset);
  return font;
}

// Takes outline fonts with a fixed design; bitmaps and variable fonts are passed over. A null set
// adds nothing.
void Catalogue::ReadSet(FcFontSet* set) {
  for (int i = 0; set && i < set->nfont; ++i) {
    FcPattern* const pattern = set->fonts[i];
    FcBool outline = FcFalse;
    FcBool variable = FcFalse;
    Fc().FcPatternGetBool(pattern, FC_OUTLINE, 0, &outline);
    Fc().FcPatternGetBool(pattern, FC_VARIABLE, 0, &variable);
    if (!outline || variable) continue;
    const Installed font = Describe(pattern);
    // Fonts may carry their family name in several languages, and documents may use any of them.
    for (int n = 0;; ++n) {
      const std::string family = TextOf(pattern, FC_FAMILY, n);
      if (family.empty()) break;
      by_family_.emplace(Normalize(family), font);
    }
    for (const char* property : {FC_POSTSCRIPT_NAME, FC_FULLNAME}) {
      const std::string name = Normalize(TextOf(pattern, property));
      if (name.empty()) continue;
      const auto [known, is_new] = by_full_name_.emplace(name, font);
      // Of two fonts with the same name, the better file format wins; with equal formats the first
      // one stays.
      if (!is_new && font.preference < known->second.preference) known->second = font;
    }
  }
}

// Picks the nearest style within one normalized family, or null if there is none or none has the
// character. A character of 0 means that none in particular is asked for, and a font without a
// character set isn't ruled out.
const Installed* Catalogue::Choose(std::string_view family, const qvFontRequest& request) const {
  const Installed* best = nullptr;
  int best_distance = 0;
  const auto [first, last] = by_family_.equal_range(family);
  for (auto i = first; i != last; ++i) {
    const Installed& font = i->second;
    if (request.character && font.charset &&
        !Fc().FcCharSetHasChar(font.charset, request.character)) {
      continue;
    }
    // Asked for 700 italic, a regular italic is (700 - 400) * 4 = 1200 away and an upright bold
    // 2000, so the slant is kept and the weight given up. A width of 75 costs 2500. The file
    // format adds at most 1, less than a single step of weight, so it decides only between equal
    // styles.
    const int distance = std::abs(font.weight - request.weight) * 4 +
                         (font.italic != request.italic ? 2000 : 0) +
                         std::abs(font.width - 100) * 100 + font.preference;
    // Two files with the same style: always the same one.
    if (!best || distance < best_distance ||
        (distance == best_distance &&
         std::filesystem::path(font.file) < std::filesystem::path(best->file))) {
      best = &font;
      best_distance = distance;
    }
  }
  return best;
}

// The order of families outweighs the style: the first one with any usable font wins, even if a
// later one has a closer style.
const Installed* Catalogue::ChooseOf(std::span<const std::string_view> families,
                                     const qvFontRequest& request) const {
  for (const std::string_view family : families) {
    if (const Installed* font = Choose(family, request)) return font;
  }
  return nullptr;
}

// Most characters that documents ask for in vain are in no font at all.
bool Catalogue::HasCharacter(char32_t character) {
  // The union is built once, so that a character which no font has is turned down by one lookup,
  // without loading the rules.
  if (!characters_) {
    characters_ = Fc().FcCharSetCreate();
    for (const auto& [family, font] : by_family_) {
      if (font.charset) Fc().FcCharSetMerge(characters_, font.charset, nullptr);
    }
  }
  return Fc().FcCharSetHasChar(characters_, character);
}

// Asks the system's own rules for a font that has the character or writes the language.
const Installed* Catalogue::FindForCharacter(const qvFontRequest& request) {
  // Without a character the request is for a language, or for anything at all, and goes on to the
  // rules.
  if (!fonts_ || (request.character && !HasCharacter(request.character))) return nullptr;
  if (!rules_) rules_ = Fc().FcInitLoadConfigAndFonts();
  if (!rules_) return nullptr;
  FcPattern* const pattern = Fc().FcPatternCreate();
  const char* const generic = request.fixed_pitch ? "monospace"
                              : request.serif     ? "serif"
                                                  : "sans-serif";
  Fc().FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(generic));
  Fc().FcPatternAddInteger(pattern, FC_WEIGHT, Fc().FcWeightFromOpenType(request.weight));
  Fc().FcPatternAddInteger(pattern, FC_SLANT, request.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
  Fc().FcPatternAddBool(pattern, FC_OUTLINE, FcTrue);
  if (!request.language.empty()) {
    Fc().FcPatternAddString(pattern, FC_LANG,
                            reinterpret_cast<const FcChar8*>(request.language.c_str()));
  }
  if (request.character) {
    FcCharSet* const wanted = Fc().FcCharSetCreate();
    Fc().FcCharSetAddChar(wanted, request.character);
    Fc().FcPatternAddCharSet(pattern, FC_CHARSET, wanted);
    // The pattern holds its own reference to the set, so ours can go.
    Fc().FcCharSetDestroy(wanted);
  }
  // FcFontMatch expects both substitutions to have been made, first the configured rules, then the
  // defaults for what is still open.
  Fc().FcConfigSubstitute(rules_, pattern, FcMatchPattern);
  Fc().FcDefaultSubstitute(pattern);
  FcResult result = FcResultNoMatch;
  FcPattern* const match = Fc().FcFontMatch(rules_, pattern, &result);
  Fc().FcPatternDestroy(pattern);
  if (!match) return nullptr;
  found_ = Describe(match);
  // Has to be asked before the match is destroyed, as the character set belongs to it. For the
  // same reason found_ lets go of the set below.
  const bool has_it = !request.character || !found_.charset ||
                      Fc().FcCharSetHasChar(found_.charset, request.character);
  found_.charset = nullptr;
  Fc().FcPatternDestroy(match);
  if (has_it) return &found_;
  // The rules may prefer a font that doesn't have the character.
  for (const auto& [family, font] : by_family_) {
    // Reached only when a character was asked for. Takes the first font that has it, in the order
    // of family names, whatever its style.
    if (font.charset && Fc().FcCharSetHasChar(font.charset, request.character)) return &font;
  }
  return nullptr;
}

// "TimesNewRomanPS-BoldItalicMT": the family, and what the rest says about the style.
std::string SplitStyle(std::string_view name, qvFontRequest& request) {
  // The search begins at the second character, so a leading sign doesn't leave the family empty.
  // In the example the family is "timesnewromanps" and the style "bolditalicmt", which raises the
  // weight to 700 and sets italic.
  const std::size_t end = name.find_first_of(",-", 1);
  std::string family = Normalize(name.substr(0, end));
  // Without a sign the whole name is searched, so "Arial Bold" counts as bold as well.
  const std::string style = end == name.npos ? family : Normalize(name.substr(end));
  const auto has = [&](const char* word) { return style.find(word) != style.npos; };
  if (has("bold") || has("black") || has("heavy") || has("demi")) {
    // Only ever raises the weight: a request for 900 stays at 900.
    request.weight = std::max(request.weight, 700);
  }
  if (has("italic") || has("oblique")) request.italic = true;
  // Narrow designs are families of their own in the tables: "Helvetica-Narrow-Bold" gives
  // "helveticanarrow".
  if (has("narrow") && (family == "helvetica" || family == "arial")) family += "narrow";
  // Names without a sign between family and style: "Arial Bold", "Verdanabolditalic".
  for (const char* word : {"italic", "oblique", "bold", "regular"}) {
    // Slant words are cut before weights, as names end in them: "verdanabolditalic" loses
    // "italic", then "bold". A name that consists of just such a word is kept whole.
    if (family.size() > std::string_view(word).size() && family.ends_with(word)) {
      family.resize(family.size() - std::string_view(word).size());
    }
  }
  return family;
}

qvFontMatch Catalogue::Find(const qvFontRequest& asked) {
  // A copy, because SplitStyle adds to it the style found in the name; everything below compares
  // with the copy.
  qvFontRequest request = asked;
  const std::string family = SplitStyle(asked.family, request);
  // The last two values tell the caller which parts of the style to imitate: asked for 700 with a
  // font of 400, embolden is set.
  const auto answer = [&](const Installed& font, bool exact) {
    return qvFontMatch{font.file,
                       font.index,
                       font.family,
                       exact,
                       request.weight >= 600 && font.weight < 600,
                       request.italic && !font.italic};
  };

  // A full name counts only if its style agrees with the request. "Arial" asked for with a weight
  // of 700 may name the regular font; it is then passed over, and the search by family can find
  // the bold one.
  if (const auto named = by_full_name_.find(Normalize(asked.family));
      named != by_full_name_.end() && named->second.italic == request.italic &&
      (named->second.weight >= 600) == (request.weight >= 600) &&
      (!request.character || (named->second.charset &&
                              Fc().FcCharSetHasChar(named->second.charset, request.character)))) {
    return answer(named->second, true);
  }
  if (const Installed* font = Choose(family, request)) return answer(*font, true);
  for (const Twin& twin : twins) {
    if (twin.asked != family) continue;
    // Called exact although the family differs, because a twin has the same widths.
    if (const Installed* font = Choose(twin.installed, request)) return answer(*font, true);
  }

  // A request with a language skips the general families, which may not write it, and goes to the
  // rules.
  if (request.language.empty()) {
    const auto has = [&](std::string_view word) { return family.find(word) != family.npos; };
    const bool fixed = request.fixed_pitch || std::ranges::any_of(names_of_fixed, has);
    // "Sans Serif" contains "serif" but also "sans", so it isn't taken for one with serifs. The
    // same goes for a font named "Arial" whose request says serif.
    const bool serif = (request.serif || std::ranges::any_of(names_of_serif, has)) &&
                       std::ranges::none_of(names_of_plain, has);
    const Installed* const font = fixed   ? ChooseOf(fixed_families, request)
                                  : serif ? ChooseOf(serif_families, request)
                                          : ChooseOf(plain_families, request);
    if (font) return answer(*font, false);
  }
  if (const Installed* font = FindForCharacter(request)) return answer(*font, false);
  // An empty match: nothing fits, or the machine has no fonts.
  return {};
}

// Most documents that bring no fonts ask for these. Their usual substitutes are taken from where
// they usually stand: reading the catalogue takes longer than a short document.
struct StandardFamily {
  std::string_view asked;
  const char* family;
  std::string_view file;
  // False for families of a single design, whose file name has no style part.
  bool has_styles = true;
};
constexpr StandardFamily standard_families[] = {
    {"helvetica", "Nimbus Sans", "NimbusSans"},
    {"times", "Nimbus Roman", "NimbusRoman"},
    {"courier", "Nimbus Mono PS", "NimbusMonoPS"},
    {"symbol", "Standard Symbols PS", "StandardSymbolsPS", false},
    {"zapfdingbats", "D050000L", "D050000L", false},
};

constexpr int bold_from = 550;  // nearer to 700 than to 400

// Each text asks for its font; the disk is asked once.
bool IsInstalled(const std::string& file) {
  static std::mutex mutex;
  static std::set<std::string> seen;
  const std::lock_guard lock(mutex);
  // Only files that were found are remembered, so one installed later is still noticed. The lock
  // is its own, as this runs before the catalogue's lock is taken.
  if (seen.contains(file)) return true;
  std::error_code error;
  if (!std::filesystem::exists(file, error)) return false;
  seen.insert(file);
  return true;
}

std::optional<qvFontMatch> FindStandardFont(qvFontRequest request) {
  // A file is chosen by name here without a look at its characters, so requests for a character or
  // language go to the catalogue.
  if (request.character || !request.language.empty()) return std::nullopt;
  const std::string asked = SplitStyle(request.family, request);
  const auto known = std::ranges::find(standard_families, asked, &StandardFamily::asked);
  // With settings of the user's own, these usual places may not be what they want.
  if (known == std::end(standard_families) || qvHasOwnFontSettings()) return std::nullopt;

  const bool bold = request.weight >= bold_from;
  // "Helvetica-BoldOblique" gives the family "helvetica", bold and italic, and so ends in
  // "NimbusSans-BoldItalic.otf". With neither, the style is "Regular".
  std::string file = "/usr/share/fonts/opentype/urw-base35/" + std::string(known->file);
  if (known->has_styles) {
    file += '-';
    if (bold) file += "Bold";
    if (request.italic) file += "Italic";
    if (!bold && !request.italic) file += "Regular";
  }
  file += ".otf";
  if (!IsInstalled(file)) return std::nullopt;
  return qvFontMatch{.file = file,
                     .family = known->family,
                     .exact = true,
                     .embolden = request.weight >= 600 && !known->has_styles,
                     .slant = request.italic && !known->has_styles};
}

// Guards the reading of the catalogue and each search in it, since Find may load the rules, build
// the union of characters or overwrite found_.
std::mutex& CatalogueLock() {
  static std::mutex mutex;
  return mutex;
}

// As many as reading the catalogue takes at a time.
bool HasFreeDescriptors() {
  // All eight are held open at once; opening them one after another would prove nothing.
  qvFile files[8];
  return std::ranges::all_of(
      files, [](qvFile& file) { return file.Open("/dev/null", qvFile::Mode::Read) == 0; });
}

// Read on first use; lives as long as the process. Null in a shortage, after which it is read.
Catalogue* TheCatalogue(const qvFontRequest& request) {
  static Catalogue* catalogue = nullptr;
  // Fonts for a language are mostly found by the rules.
  if (!catalogue && HasFreeDescriptors()) catalogue = new Catalogue(!request.language.empty());
  return catalogue;
}

}  // namespace

// Goes from the asked name over its twin to one of the standard families, without touching the
// disk. "Arial-BoldMT" gives "arial", the twin "liberationsans" and thus Helvetica in bold.
// "Calibri" has a twin that stands for none of them and gives nothing.
std::optional<qvStandardFont> qvNameStandardFont(const qvFontRequest& asked) {
  using enum qvStandardFont::Family;
  constexpr std::pair<std::string_view, qvStandardFont::Family> families[] = {
      {"nimbussans", Helvetica},     {"liberationsans", Helvetica}, {"nimbusroman", Times},
      {"liberationserif", Times},    {"nimbusmonops", Courier},     {"liberationmono", Courier},
      {"standardsymbolsps", Symbol}, {"d050000l", ZapfDingbats},
  };
  qvFontRequest request = asked;
  const std::string family = SplitStyle(asked.family, request);
  const auto twin = std::ranges::find(twins, family, &Twin::asked);
  if (twin == std::end(twins)) return std::nullopt;
  for (const auto& [installed, standard] : families) {
    if (installed == twin->installed)
      return qvStandardFont{standard, request.weight >= bold_from, request.italic};
  }
  return std::nullopt;
}

// The short way needs no catalogue and doesn't wait for its lock. An empty match is returned when
// the catalogue can't be read for now.
qvFontMatch qvFindFont(const qvFontRequest& request) {
  if (auto standard = FindStandardFont(request)) return *std::move(standard);
  const std::lock_guard lock(CatalogueLock());
  Catalogue* const catalogue = TheCatalogue(request);
  return catalogue ? catalogue->Find(request) : qvFontMatch();
}
