// Words in writings without blanks or read from the right, and signs that look the same.
#include <filesystem>

#include "platform/text.h"
#include "tests/managed/sample_page.h"

namespace {

std::string ToUTF8(const std::u16string& text) {
  return std::filesystem::path(text).string();
}

std::string MakeFont(const std::string& keys) {
  return "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier" + keys + ">>>>>>";
}

// Lines 12 points apart, with a glyph for each character from the left, as most programs set them.
SamplePage PageOfLines(const std::u16string& lines) {
  std::string shown, meanings;
  std::u16string known;
  for (const char16_t c : lines) {
    if (c == u'\n') {
      shown += "> Tj 0 -12 Td <";
      continue;
    }
    std::size_t glyph = known.find(c);
    if (glyph == known.npos) {
      glyph = known.size();
      known += c;
      AppendHex(meanings += " <", static_cast<std::uint32_t>(glyph + '!'), 2);
      AppendHex(meanings += "> <", c, 4);
      meanings += '>';
    }
    AppendHex(shown, static_cast<std::uint32_t>(c == u' ' ? c : glyph + '!'), 2);
  }
  return {.content = "/Fm Do",
          .resources = "/XObject<</Fm 10 0 R>>",
          .objects = {
              SampleForm(SampleText(0, 80, "<" + shown + "> Tj"), MakeFont("/ToUnicode 11 0 R")),
              MakeStream(std::to_string(known.size()) + " beginbfchar" + meanings + " endbfchar")}};
}

// In glyphs of 120 twips: "0-3 0-2; 4-7" for one of two lines and another one.
std::string ListPlaces(IqvDocument& document, const std::u16string& wanted) {
  std::string list;
  for (const IqvDocument::TextMatch& match : document.FindAll(ToUTF8(wanted), true)) {
    EXPECT_FALSE(match.is_hidden);
    std::string places;
    for (const IqvRectangle& rect : match.rectangles)
      places += (places.empty() ? "" : " ") + std::to_string((rect.left + 60) / 120) + '-' +
                std::to_string((rect.right + 60) / 120);
    list += (list.empty() ? "" : "; ") + places;
  }
  return list;
}

TEST(OtherWritings, WordsAreFoundWholeAndNothingElse) {
  const auto turned = [](std::u16string_view typed) {
    return std::u16string(typed.rbegin(), typed.rend());
  };
  struct Case {
    std::u16string lines;
    std::u16string wanted;
    const char* places;
  };
  for (const auto& [lines, wanted, places] : std::initializer_list<Case>{
           // Lines end within words.
           {u"어제 김\n철수 씨", u"김철수", "3-4 0-2"},
           {u"ในกรุง\nเทพและ", u"กรุงเทพ", "2-6 0-3"},
           {u"共王明 5 月\n12 日签", u"王明5月12日", "1-7 0-4"},
           // White that parts no words, and some that does.
           {u"由 王 明，", u"王明", "2-5"},
           {u"大学 生物", u"大学生", ""},
           {u"J o e, come", u"Joe", "0-5"},
           // What is read from the right goes on at the right of the next line.
           {turned(u"הסכם עם דוד") + u"\n" + turned(u"לוי היום"), u"דוד לוי", "5-8 0-3"},
           {turned(u"לוי בא") + u"\n" + turned(u"ואז דוד"), u"דוד לוי", ""},
           {turned(u"דוד") + u"\n" + turned(u"בן") + u"\n" + turned(u"לוי"), u"דוד בן לוי",
            "0-3 0-2 0-3"},
           {u"Big " + turned(u"ראינו את") + u"\n" + turned(u"אתמול ") + u"Ben", u"Big Ben",
            "0-3 6-9"},
           {u"See " + turned(u"דוד") + u" Ben now", u"דוד Ben", "4-11"},
           // Vowel signs of one letter in either order.
           {u"\u05DD\u05B8\u05C1\u05E9", u"\u05E9\u05B8\u05C1\u05DD", "0-4"},
           {u"\u05DD\u05C1\u05B8\u05E9", u"\u05E9\u05B8\u05C1\u05DD", "0-4"},
           // Signs that look the same, and those that can't be seen.
           {u"O\u2019Brien, O'Brien", u"O\u2018Brien", "0-7; 9-16"},
           {u"555\u2011123, 555\u2010123", u"555-123", "0-7; 9-16"},
           {u"o\uFB00er", u"off", "0-2"},
           {u"Nguy\u1EC5n", u"Nguye\u0302\u0303n", "0-6"},
           {u"\u5C71\uFE11", u"\u5C71\u3001", "0-2"},
           {u"\uFEAE\u0640\uFEB3", u"\u200F\u0633\u0631", "0-3"},
           {u"\u2F08\u4EBA", u"人", "0-1; 1-2"},
           {u"\u092C\u0921\u093C, \u092C\u095C", u"\u092C\u095C", "0-3; 5-7"}}) {
    SCOPED_TRACE(ToUTF8(wanted));
    IqvDocument document = PageOfLines(lines).Open();
    EXPECT_EQ(ListPlaces(document, wanted), places);
    // The last look after a redaction may doubt, but isn't blind.
    if (*places) {
      EXPECT_FALSE(document.FindEverywhere(ToUTF8(wanted)).empty());
    }
  }
}

// Vowel signs have no width, and some glyphs spell a syllable whose others say a part of it again.
TEST(OtherWritings, SignsGoWithTheirLetters) {
  struct Case {
    const char* shown;
    const char* wanted;
    const char* left;
  };
  for (const auto& [shown, wanted, left] : std::initializer_list<Case>{
           {"(avc) Tj", "c", "av\n"},
           {"(avc) Tj", "av", "c\n"},
           {"(a) Tj /Span<</ActualText(xy)>>BDC (xy) Tj EMC (c) Tj", "axy", "c\n"}}) {
    SCOPED_TRACE(wanted);
    std::string widths;
    for (char c = 'a'; c <= 'z'; ++c)
      widths += c == 'v' ? "0 " : "600 ";
    IqvDocument document =
        SamplePage{.content = "/Fm Do",
                   .resources = "/XObject<</Fm 10 0 R>>",
                   .objects = {SampleForm(SampleText(0, 80, shown),
                                          MakeFont("/ToUnicode 11 0 R/FirstChar 97/LastChar 122"
                                                   "/Widths[" +
                                                   widths + "]")),
                               MakeStream("1 beginbfchar <78> <00780079> endbfchar")}}
            .Open();
    const auto found = document.FindAll(wanted, true);
    ASSERT_EQ(found.size(), 1);
    ASSERT_TRUE(document.Redact(found[0].rectangles));
    EXPECT_EQ(document.GetPageText(1), left);
  }
}

}  // namespace
