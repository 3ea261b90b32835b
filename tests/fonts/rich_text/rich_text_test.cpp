// Rich text: formats follow their characters through every edit and every stored form.
#include "fonts/rich_text/rich_text.h"

#include <gtest/gtest.h>

#include <random>

#include "core/streams/stream.h"
#include "fonts/font.h"
#include "fonts/rich_text/rich_text_names.h"

namespace {

qvString Narrow(std::string_view text) {
  return qvString::FromBytes(text);
}

// Parsing starts from an empty text here, so the result depends on the tagged string alone.
FString Parse(std::string_view tagged) {
  FString text;
  text.ParseFormattedText(Narrow(tagged));
  return text;
}

std::string Build(const FString& text) {
  return text.BuildFormattedText().ToUTF8();
}

// The letters that are raised stand in capitals.
TEST(RichText, PutsOnTheLineWhatIsTypedBehindARaisedSign) {
  // A row gives the text, the position, the number of characters to replace and whether new text
  // there is raised. In abCD, typing between C and D stays raised, while typing behind D goes back
  // to the line. Behind AB, where no letter stands on the line, new text is raised too.
  const struct {
    std::string text;
    int first;
    int replaced;
    bool is_raised;
  } cases[] = {
      {"abCD", 4, 0, false}, {"abCD", 2, 0, false}, {"abCD", 3, 0, true}, {"abCDe", 4, 0, false},
      {"Ab", 0, 0, false},   {"Ab", 1, 0, false},   {"abCD", 3, 1, true}, {"Abc", 0, 2, false},
      {"abCD", 0, 4, false}, {"aBc", 1, 1, true},   {"AB", 2, 0, true},
  };
  for (const auto& [letters, first, replaced, is_raised] : cases) {
    FString text;
    for (const char letter : letters) {
      TextFormat format;
      format.SetRise(letter < 'a' ? 0.4f : 0);
      text.AppendText(FString(Narrow({&letter, 1}), format));
    }
    EXPECT_EQ(text.GetFormatForNew(first, replaced).IsRaised(), is_raised)
        << letters << first << replaced;
  }
}

TEST(RichText, WritesAndReadsTags) {
  FString text(Narrow("Hi"));
  EXPECT_EQ(Build(text), "ans:Hi");
  text.SetAttribute(0, 1, TextAttribute::Bold, 1);
  text.SetAttribute(0, 1, TextAttribute::Size, 240000);
  EXPECT_EQ(Build(text), "ans:<b><fs:240000>Hi</fs></b>");
  EXPECT_EQ(text.BuildFormattedText(false).ToUTF8(), "ans:Hi");

  // What is read is written again; beside it, what else reads the same.
  struct {
    const char* tagged;
    const char* plain;
    // Runs follow the tags, not the formats: two bold runs side by side stay two, and an unknown
    // tag such as q is dropped but still splits the text.
    int runs;
    const char* written;
  } const cases[] = {
      {"ans:x<b>y</b>z", "xyz", 3, "ans:x<b>y</b>z"},
      {"ans:<b>x</b><b>y</b>", "xy", 2, "ans:<b>x</b><b>y</b>"},
      {"ans:<fc:0000ff><hl:00FF00>x</fc>y</hl>", "xy", 2,
       "ans:<fc:0000ff><hl:00ff00>x</hl></fc><hl:00ff00>y</hl>"},
      {"ans:a\x02\x62\x03\x04", "a<b>\\", 1, "ans:a\x02\x62\x03\x04"},
      {"ans:<h:http://x/?a\x02\x62>x</h>", "x", 1, "ans:<h:http://x/?a\x02\x62>x</h>"},
      {"ans:<q>x</q><B>y", "xy", 2, "ans:xy"},
      {"ans:1 <b>2 < 3", "1 2 < 3", 3, "ans:1 <b>2 </b><b>\x02 3</b>"},
      {"a:x<b>y", "xy", 2, "ans:x<b>y</b>"},
      {"ans:", "", 0, "ans:"},
      {"an", "", 0, "ans:"},
  };
  for (const auto& [tagged, plain, runs, written] : cases) {
    SCOPED_TRACE(tagged);
    const FString read = Parse(tagged);
    EXPECT_EQ(read.GetPlainText().ToUTF8(), plain);
    EXPECT_EQ(read.GetRunCount(), runs);
    EXPECT_EQ(Build(read), written);
  }

  // With both flags set, the size 1200 is read as 120000, a hundred times as much. The text still
  // held Hi at size 240000, so this also shows that parsing replaces what was there.
  text.ParseFormattedText(Narrow("ans:<fs:1200>x"), true, true);
  EXPECT_EQ(text.GetAttributeValueAt(TextAttribute::Size, 0), 120000);
}

// A name beyond the text's 8 bits survives, in either width and as the bytes of the wide form.
TEST(RichText, KeepsWideNamesAndText) {
  const std::int32_t name = qvRegisterFontName(u"ＭＳ 明朝<1>");
  EXPECT_EQ(name, qvRegisterFontName(u"ＭＳ 明朝<1>"));
  EXPECT_EQ(Parse("ans:<h:caf\xE9>x").GetAttributeValueAt(TextAttribute::Name, 0),
            qvRegisterFontName(u"café"));
  // The first text fits in 8 bits. The second is wide and starts with half a surrogate pair, which
  // must come back unchanged although it isn't valid UTF-16.
  for (const qvString& plain : {Narrow("\xE4x"), qvString::FromWide(u"\xD800я")}) {
    FString text(plain);
    text.SetAttribute(0, 1, TextAttribute::Name, name);
    const qvString tagged = text.BuildFormattedText();
    const std::u16string_view units = tagged.Wide();
    const qvString bytes = Narrow({reinterpret_cast<const char*>(units.data()), units.size() * 2});
    for (const qvString& form : {tagged, plain.IsUnicode() ? bytes : tagged}) {
      FString read;
      read.ParseFormattedText(form);
      EXPECT_EQ(read.GetPlainText(), plain);
      EXPECT_EQ(read.GetAttributeValueAt(TextAttribute::Name, 1), name);
    }
  }
}

// Every character with its format and advance: what the runs have to amount to.
struct Character {
  char16_t code;
  TextFormat format;
  float advance;
  friend bool operator==(const Character&, const Character&) = default;
};
using Characters = std::vector<Character>;

// Turns the runs into one entry a character and checks them on the way: they start at 0, none is
// empty, each begins where the one before ended, and the last ends with the text. An empty text
// therefore has no runs.
Characters Spell(const FString& text) {
  Characters characters;
  int next = 0;
  for (int i = 0; i < text.GetRunCount(); ++i) {
    const FormatInfo run = text.GetRun(i);
    EXPECT_EQ(run.first, next);
    EXPECT_GE(run.last, run.first);
    for (; next <= run.last; ++next) {
      EXPECT_EQ(text.FindRun(next), i);
      const auto advances = text.GetAdvances();
      characters.push_back({text.GetAt(next), run.format, advances.empty() ? 0 : advances[next]});
    }
  }
  EXPECT_EQ(next, text.GetLength());
  return characters;
}

TEST(RichText, FormatsFollowTheirCharacters) {
  std::mt19937 random(7);
  const auto below = [&](int limit) {
    return static_cast<int>(random() % static_cast<unsigned>(limit));
  };
  FString text;
  Characters expected;
  for (int step = 0; step < 3000; ++step) {
    const FString before = text;
    // Besides being the model of the copy, this is the source for case 5: std::vector::insert must
    // not be given a range of the vector's own elements.
    const Characters old = expected;
    const int length = text.GetLength();
    const int first = below(length + 1);
    const int count = below(std::min(length - first, 9) + 1);
    const auto at = expected.begin() + first;
    // Above 60 characters the draw leaves out the cases that add text. The length thus stays at
    // 120 or less, reached when a text of 60 is inserted into itself.
    switch (below(length > 60 ? 3 : 6)) {
      case 0:
        text.DeleteRange(first, count);
        expected.erase(at, at + count);
        break;
      case 1: {
        const auto attribute = static_cast<TextAttribute>(below(kTextAttributes));
        const bool on = below(2);
        // The last position is inclusive, so a count of 0 gives a range that ends before it
        // starts, which changes nothing and is answered with -1.
        EXPECT_EQ(text.SetAttribute(first, first + count - 1, attribute, 5, on), count ? 0 : -1);
        for (auto character = at; character != at + count; ++character) {
          character->format.Set(attribute, 5, on);
        }
        break;
      }
      case 2:
        // Asks for at least as many characters as are left: with 40 of them and first at 40, it
        // skips 10 and wants 35 where 30 remain. Mid has to stop at the end of the text.
        text = text.Mid(first / 4, length - first / 8);
        expected.erase(expected.begin(), expected.begin() + first / 4);
        expected.resize(std::min<std::size_t>(expected.size(), length - first / 8));
        break;
      case 3: {
        // New text takes the format of the character before it, at the start that of the first
        // character, and in an empty text the default one.
        const TextFormat format =
            expected.empty() ? TextFormat() : expected[std::max(first - 1, 0)].format;
        text.InsertText(first, Narrow("ab"));
        expected.insert(at, {{'a', format, 0}, {'b', format, 0}});
        break;
      }
      case 4: {
        FString other = Parse("ans:x<b>y</b>");
        if (below(2)) other.CopyFloatArrayFrom(std::array{0.5f, 0.25f});
        text.Insert(first, other);
        const Characters added = Spell(other);
        expected.insert(at, added.begin(), added.end());
        break;
      }
      case 5:
        text.Insert(first, text);
        expected.insert(at, old.begin(), old.end());
        break;
    }
    ASSERT_EQ(Spell(text), expected) << "step " << step;
    ASSERT_EQ(Spell(before), old) << "a copy changed in step " << step;
  }
}

TEST(RichText, ReplacesAndTrims) {
  FString text = Parse("ans:  <b>cat</b> sat ");
  EXPECT_EQ(text.TrimLeadingBlanks(), 2);
  EXPECT_EQ(text.TrimTrailingBlanks(), 1);
  EXPECT_EQ(text.Replace(0, Narrow("CAT"), Narrow("horse"), false), 0);
  EXPECT_EQ(text.Replace(1, Narrow("horse"), Narrow("x")), -1);
  // One s is in horse and one in sat. The new character doesn't fit in 8 bits, so the text turns
  // wide and is written with the prefix u instead of ans.
  EXPECT_EQ(text.ReplaceChar('s', 0x444), 2);
  EXPECT_EQ(Build(text), "u:<b>horфe</b> фat");
  EXPECT_EQ(Build(text.GetWordAt(3, u" ")), "u:<b>фe</b>");

  // A text that is replaced whole keeps its format.
  text = Parse("ans:<b>old</b>");
  text.Replace(0, Narrow("old"), Narrow("new"));
  EXPECT_EQ(Build(text), "ans:<b>new</b>");
}

TEST(RichText, AnswersForRanges) {
  const FString text = Parse("ans:<fs:90000>ab<b>cd</b></fs>e");
  EXPECT_TRUE(text.HasAttributeInRange(TextAttribute::Bold, 2, 3));
  EXPECT_FALSE(text.HasAttributeInRange(TextAttribute::Bold, 1, 3));
  EXPECT_TRUE(text.IsAttributeUniform(TextAttribute::Size, 0, 3));
  EXPECT_FALSE(text.IsAttributeUniform(TextAttribute::Size, 0, 4));
  EXPECT_EQ(text.FindRunWithAttribute(0, TextAttribute::Bold), 1);
  EXPECT_EQ(text.FindRunWithAttribute(4, TextAttribute::Bold), -1);
  EXPECT_FALSE(text.UsesAttribute(TextAttribute::Name));
  EXPECT_EQ(qvMakeFontKey(text.GetRun(1).format.GetFont()), u",9.0000,700,0,0,0,0");
  EXPECT_THROW(text.GetRun(3), qvResultException);
}

// ---- Records -------------------------------------------------------------------

std::vector<std::uint8_t> Save(const FString& text, qvStoredTextNames& names) {
  qvBasicStream stream;
  const std::size_t written = text.Save(stream, names);
  EXPECT_EQ(written, static_cast<std::size_t>(stream.GetLength()));
  return stream.Detach();
}

// A run, its text and no advances, as another program would store them.
std::vector<std::uint8_t> Record(std::int32_t first, std::int32_t last, std::int32_t size) {
  FormatInfo run{first, last, {}};
  run.format.Set(TextAttribute::Size, size);
  run.format.Set(TextAttribute::Name, 3);
  qvBasicStream stream;
  stream.WriteUInt32(1, false);
  stream.Write(&run, sizeof run);
  stream.WriteCountedStringA("a:abc");
  // The length is given because a view made from the bare literal would end at its first zero byte
  // and be empty.
  stream.Write(std::string_view("\0\0\0\0\4", 5));
  return stream.Detach();
}

TEST(RichText, StoredTextComesBack) {
  // The first name goes to another text of the document, so the numbers differ.
  qvStoredTextNames names;
  names.Store(qvRegisterFontName(u"other"));
  for (const char* tagged : {"ans:a<b>b</b><h:link><fs:1200000>c", "ans:x", "ans:"}) {
    FString text = Parse(tagged);
    if (text.GetLength() == 3) text.CopyFloatArrayFrom(std::array{0.5f, 0.0f, -1.0f});
    const std::vector<std::uint8_t> bytes = Save(text, names);
    qvBasicStream table;
    names.Save(table);
    table.SetPos(0);
    qvStoredTextNames stored;
    ASSERT_TRUE(stored.Load(table));

    FString read;
    ASSERT_TRUE(read.Load(*qvBasicStream::Over(bytes), 10, stored));
    EXPECT_EQ(Spell(read), Spell(text));
    // Saving once more with the first table gives the same bytes, since a name already stored
    // keeps its number.
    EXPECT_EQ(Save(read, names), bytes);
    // Cut short anywhere, it is an error, and what came is sound.
    for (std::size_t length = 0; length < bytes.size(); ++length) {
      EXPECT_FALSE(read.Load(*qvBasicStream::Over(std::span(bytes).first(length)), 10, stored));
      if (read.GetRunCount()) Spell(read);
    }
  }
}

TEST(RichText, ReadsOldAndDamagedRecords) {
  struct {
    int version;
    std::int32_t stored;
    // Version 10 takes the size as it is, and version 7 multiplies it: 1200 becomes 120000. In
    // version 9 the value decides: 12000000 is divided by 100, while 240000 stays.
    std::int32_t size;
  } const sizes[] = {
      {10, 1200000, 1200000}, {9, 12000000, 120000}, {9, 240000, 240000}, {7, 1200, 120000}};
  for (const auto& [version, stored, size] : sizes) {
    FString text;
    ASSERT_TRUE(text.Load(*qvBasicStream::Over(Record(0, 2, stored)), version, {}));
    EXPECT_EQ(text.GetAttributeValueAt(TextAttribute::Size, 0), size) << version;
    // The number of a name that the document doesn't have means nothing.
    EXPECT_FALSE(text.UsesAttribute(TextAttribute::Name));
  }

  // The text abc needs a run from 0 to 2. Whether the stored run starts late, ends early or
  // reaches to the limits of 32 bits, the loaded one has to cover the three characters; Spell
  // checks this, and at(2) throws if the last is missing.
  for (const auto& [first, last] : {std::pair(1, 1), {-9, INT32_MAX}, {INT32_MIN, 0}}) {
    FString text;
    ASSERT_TRUE(text.Load(*qvBasicStream::Over(Record(first, last, 90000)), 10, {}));
    EXPECT_EQ(Spell(text).at(2).format.Get(TextAttribute::Size), 90000);
  }
  // The first four bytes give a count of 0x7F7F7F7F, over two billion runs, in a record of 100
  // bytes, so loading has to fail for want of data.
  const std::vector<std::uint8_t> endless(100, 0x7F);
  FString text;
  EXPECT_FALSE(text.Load(*qvBasicStream::Over(endless), 10, {}));
}

// ---- For others ----------------------------------------------------------------

std::string Markup(const char* tagged, bool include_defaults, bool join) {
  std::string markup;
  for (const FormatTag& tag : Parse(tagged).CollectRunSegments(include_defaults, join)) {
    markup += tag.opens ? "+" : "-";
    // The letter is picked by the attribute's number, so these letters have to follow the order of
    // TextAttribute.
    markup += "buicshkl"[static_cast<int>(tag.attribute)];
    markup += std::to_string(tag.opens ? tag.first : tag.last);
  }
  return markup;
}

TEST(RichText, CollectsTags) {
  EXPECT_EQ(Markup("ans:<b>a<i>b", false, false), "+b0-b0+b1+i1-i1-b1");
  // Joined, the bold tag stays open across both runs; otherwise it is closed and opened again
  // between them.
  EXPECT_EQ(Markup("ans:<b>a<i>b", false, true), "+b0+i1-i1-b1");
  EXPECT_EQ(Markup("ans:<b>a</b>b", true, true), "+c0+s0+b0-b0-s1-c1");
  // Tags that would cross are closed and opened again.
  EXPECT_EQ(Markup("ans:<b>a<u>b</b>c", false, true), "+b0+u1-u1-b1+u2-u2");
  EXPECT_EQ(Markup("ans:<fc:1>a<fc:2>b", false, true), "+c0-c0+c1-c1");
}

struct CodedFont : qvPDFFont {
  CodedFont() { SetToUnicode({{1, u"ffi"}, {2, u"x"}}, 1); }
};

TEST(RichText, DecodingKeepsFormatsInPlace) {
  // Code 1 turns into three letters, so the text grows from 3 characters to 7 and the bold one
  // moves from position 1 to 3.
  FString text(Narrow("\1\2\1"));
  text.SetAttribute(1, 1, TextAttribute::Bold, 1);
  ASSERT_TRUE(text.DecodeWithFont(*qvMakeRef<CodedFont>()));
  EXPECT_EQ(Build(text), "u:ffi<b>x</b>ffi");
}

}  // namespace
