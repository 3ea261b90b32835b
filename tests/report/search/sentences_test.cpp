// What a host that reads a page aloud asks the search for.
#include "fonts/rich_text/rich_text.h"
#include "report/search/text_search.h"
#include "report/text/object/text.h"
#include "tests/report/document/editing.h"
#include "tests/support/make_pdf.h"

namespace {

TEST(Sentences, AreCountedReadAndMarkedWordByWord) {
  // Both pages share this beginning; the number of their content follows.
  const std::string page =
      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 100]/Resources<</Font<</F "
      "<</Subtype/Type1/BaseFont/Courier>>>>>>/Contents ";
  const std::string file =
      MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
               page + "5 0 R>>", page + "6 0 R>>",
               MakeStream("BT /F 10 Tf 10 80 Td (One  word. See http://www.a.example/b now) Tj ET"),
               MakeStream("BT /F 10 Tf 10 80 Td (Another word) Tj ET")});
  Editing editing;
  ASSERT_EQ(editing->Open(StreamOf(file)), PDFOpenResult::Opened);
  qvTextSearch& search = editing->GetSearch();

  ASSERT_TRUE(search.FindWebAddress());
  // The address from http to /b, without the blanks around it.
  EXPECT_EQ(search.GetLastMatch()->characters.size(), 22u);
  search.ClearLastMatch();
  // Each page has the word once. A second search goes on behind the first match and must not leave
  // the range, though the other page would have a match.
  EXPECT_TRUE(search.FindInPageRange(1, 1, Text("word"), true));
  EXPECT_FALSE(search.FindInPageRange(1, 1, Text("word"), true));
  EXPECT_TRUE(search.FindInPageRange(0, 0, Text("word"), true));
  EXPECT_FALSE(search.FindInPageRange(0, 0, Text("word"), true));

  // Three full stops end three sentences, and what follows the last one is the fourth.
  EXPECT_EQ(search.CountSentences(0), 4u);  // an address has full stops, too
  EXPECT_EQ(search.GetSentence(0, 0).ToUTF8(), "One  word.");
  EXPECT_TRUE(search.GetSentence(4, 0).IsEmpty());
  // The sentence has words 0 and 1 only; the double blank doesn't make another.
  EXPECT_FALSE(search.MarkSentenceWord(0, 2, 0xFF, 0));
  ASSERT_TRUE(search.MarkSentenceWord(0, 1, 0xFF, 0));
  // One sign for each of the first 11 characters, # where the highlight is set. The word is at 5
  // to 8, and its full stop stays unmarked.
  const auto marked = [&] {
    const FString& text = *editing->GetPage(0)->GetObjects().at(0)->GetFormattedText();
    std::string marks;
    for (int i = 0; i < 11; ++i)
      marks += text.GetFormatAt(i).Get(TextAttribute::Highlight) == 0xFF ? '#' : '.';
    return marks;
  };
  EXPECT_EQ(marked(), ".....####..");
  editing.undo.Undo();
  EXPECT_EQ(marked(), "...........");
}

}  // namespace
