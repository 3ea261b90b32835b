#include "report/search/same_signs.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "fonts/arabic_forms.h"
#include "fonts/glyph_text.h"

namespace {

// They say in which direction their neighbours are read, whether those join, or which of several
// forms they have; and the stroke that makes Arabic words longer.
bool IsOnlyForSetting(char16_t c) {
  constexpr std::u16string_view signs = u"\u034F\u061C\u0640\u2060\uFEFF";
  return (c >= 0x200B && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) ||
         (c >= 0x2066 && c <= 0x2069) || (c >= 0xFE00 && c <= 0xFE0F) ||
         signs.find(c) != signs.npos;
}

struct SameSigns {
  std::u16string_view signs;
  char16_t written;
};
constexpr SameSigns same_signs[] = {{u"\u2018\u2019\u201B\u02BC\u2032\u00B4\u05F3", u'\''},
                                    {u"\u201C\u201D\u201F\u2033\u05F4", u'"'},
                                    {u"\u2010\u2011\u05BE", u'-'},
                                    {u"戶戸", u'户'},
                                    {u"靑", u'青'},
                                    {u"黃", u'黄'}};

// The commas and brackets of upright columns, as rows have them.
struct UprightSigns {
  char16_t first;
  std::u16string_view signs;
};
constexpr UprightSigns upright_signs[] = {{0xFE10, u"，、。：；！？〖〗…"},
                                          {0xFE35, u"（）｛｝〔〕【】《》〈〉「」『』"}};

// The parts of Chinese signs that dictionaries are sorted by, from U+2E80 on. Many are signs
// themselves; a blank stands for the others.
constexpr char16_t first_radical = 0x2E80;
constexpr std::u16string_view radicals =
    u"　厂乛乚乙亻冂　刀刂卜㔾小小兀尣尢　巳幺彑彐忄心扌攵　旡日月歺母民氵氺灬爫爫丬牛"
    u"犭王　目示礻　糹纟罓罒㓁冗　羊　　耂肀聿肉　艹艹艹虎衤覀西见角　讠贝　车辶辶辶邑"
    u"钅長镸长门　阝雨青韦页风飞食　飠饣　马骨鬼鱼鸟卤麦黄黾斉齐歯齿竜龙龜亀龟　　　　"
    u"　　　　　　　　一丨丶丿乙亅二亠人儿入八冂冖冫几凵刀力勹匕匚匸十卜卩厂厶又口囗土"
    u"士夂夊夕大女子宀寸小尢尸屮山巛工己巾干幺广廴廾弋弓彐彡彳心戈户手支攴文斗斤方无日"
    u"曰月木欠止歹殳毋比毛氏气水火爪父爻爿片牙牛犬玄玉瓜瓦甘生用田疋疒癶白皮皿目矛矢石"
    u"示禸禾穴立竹米糸缶网羊羽老而耒耳聿肉臣自至臼舌舛舟艮色艸虍虫血行衣襾見角言谷豆豕"
    u"豸貝赤走足身車辛辰辵邑酉釆里金長門阜隶隹雨青非面革韋韭音頁風飛食首香馬骨高髟鬥鬯"
    u"鬲鬼魚鳥鹵鹿麥麻黄黍黑黹黽鼎鼓鼠鼻齊齒龍龜龠";

// Indian letters with a dot below them, and without. The dot may be a sign of its own, too, which
// has the same place in the table of each script.
struct DottedLetter {
  char16_t dotted;
  char16_t letter;
};
constexpr DottedLetter dotted_letters[] = {
    {0x0929, 0x0928}, {0x0931, 0x0930}, {0x0934, 0x0933}, {0x0958, 0x0915}, {0x0959, 0x0916},
    {0x095A, 0x0917}, {0x095B, 0x091C}, {0x095C, 0x0921}, {0x095D, 0x0922}, {0x095E, 0x092B},
    {0x095F, 0x092F}, {0x09DC, 0x09A1}, {0x09DD, 0x09A2}, {0x09DF, 0x09AF}, {0x0A33, 0x0A32},
    {0x0A36, 0x0A38}, {0x0A59, 0x0A16}, {0x0A5A, 0x0A17}, {0x0A5B, 0x0A1C}, {0x0A5E, 0x0A2B},
    {0x0B5C, 0x0B21}, {0x0B5D, 0x0B22}};
constexpr char16_t DotOf(char16_t letter) {
  return static_cast<char16_t>((letter & 0xFF80) + 0x3C);
}

}  // namespace

std::u16string qvSpellSameSign(char16_t unit) {
  if (unit > u' ' && unit < 0x7F) return {unit};
  if (IsOnlyForSetting(unit)) return {};
  for (const auto& [signs, written] : same_signs)
    if (signs.find(unit) != signs.npos) return {written};
  for (const auto& [first, signs] : upright_signs)
    if (unit >= first && unit < first + signs.size()) return {signs[unit - first]};
  if (unit >= first_radical && unit < first_radical + radicals.size()) {
    const char16_t sign = radicals[unit - first_radical];
    return {sign == u'\u3000' ? unit : sign};
  }
  const auto* const dotted = std::ranges::find(dotted_letters, unit, &DottedLetter::dotted);
  if (dotted != std::end(dotted_letters)) return {dotted->letter, DotOf(unit)};
  const std::u16string_view ligature = qvSpellLigature({&unit, 1});
  return ligature.size() > 1 ? std::u16string(ligature) : qvSpellArabic({&unit, 1});
}
