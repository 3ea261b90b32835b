// Replacing what was found.
#include "report/search/text_search.h"
#include "tests/report/content/writing/saving.h"
#include "tests/report/document/editing.h"
#include "tests/support/make_pdf.h"

namespace {

// One page with that content, a form that says "old", and a field with that value.
void OpenForReplacing(Editing& editing, const std::string& shown, bool with_others = false) {
  // Objects are numbered in the order of this list, from 1. The form and the field are in the file
  // either way, but only with_others puts them on the page.
  const std::string file = MakePDF(
      {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R]>>>>",
       "<</Type/Pages/Count 1/Kids[3 0 R]>>",
       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 100]/Contents 4 0 R/Resources<<"
       "/XObject<</Fm 5 0 R>>/Font<</F<</Subtype/Type1/BaseFont/Courier>>>>>>" +
           std::string(with_others ? "/Annots[6 0 R]>>" : ">>"),
       MakeStream("BT /F 10 Tf 10 80 Td " + shown + " ET " + (with_others ? "/Fm Do" : "")),
       MakeStream("BT /F 10 Tf 10 50 Td (an old form) Tj ET", "/Subtype/Form/BBox[0 0 300 100]"),
       "<</Subtype/Widget/FT/Tx/T(name)/V(old, old)/DA(/Helv 10 Tf)/F 4/Rect[10 10 200 30]>>"});
  ASSERT_EQ(editing->Open(StreamOf(file)), PDFOpenResult::Opened);
}

TEST(Replace, AllIsOneStepOfUndo) {
  struct Case {
    const char* shown;
    bool with_others;
    const char* wanted;
    std::size_t count;
    const char* result;
  };
  // The first case finds Old and the end of gold, as case is ignored and parts of words count. A
  // match may run over several Tj or over a line's end; then the new word goes where the match
  // began and the rest stays in its line. Text that only ActualText supplies is read but not
  // replaced. The last count is one in the page, one in the form and two in the field.
  for (const Case& c : std::initializer_list<Case>{
           {"(Old gold old) Tj", false, "old", 3, "newer gnewer newer\n"},
           {"(an o) Tj (l) Tj (d hat) Tj", false, "old", 1, "an newer hat\n"},
           {"(an old ) Tj 0 -12 Td (hat here) Tj", false, "old hat", 1, "an newer\nhere\n"},
           {"/Span<</ActualText(old)>>BDC (xyz) Tj EMC", false, "old", 0, "old\n"},
           {"(old) Tj", true, "old", 4, "newer\nan newer form\nnewer, newer\n"}}) {
    SCOPED_TRACE(c.shown);
    Editing editing;
    OpenForReplacing(editing, c.shown, c.with_others);
    const std::string before = editing->GetPageText(0);
    EXPECT_EQ(editing->GetSearch().ReplaceAll(Text(c.wanted), Text("newer"), false), c.count);
    EXPECT_EQ(SaveAndOpen(*editing.document)->GetPageText(0), c.result);
    // However many places change, there is one step, and none if nothing was found.
    EXPECT_EQ(editing.undo.GetUndoLevels(), c.count > 0 ? 1u : 0u);
    editing.undo.Undo();
    EXPECT_EQ(editing->GetPageText(0), before);
  }
}

TEST(Replace, TakesWordsWithTheirSoftHyphens) {
  Editing editing;
  OpenForReplacing(editing,
                   "(numbers of num-) Tj 0 -12 Td (bers in a lot of) Tj 0 -12 Td (more) Tj");
  // After this the hyphen at the end of the first line no longer parts the word: the count of 2
  // includes num- and bers.
  ASSERT_EQ(editing->OptimizeDocument(2), S_OK);
  EXPECT_EQ(editing->GetSearch().ReplaceAll(Text("numbers"), Text("heaps"), false), 2u);
  EXPECT_EQ(editing->GetPageText(0), "heaps of heaps\nin a lot of more\n");
}

TEST(Replace, GoesOnBehindWhatItPutIn) {
  Editing editing;
  OpenForReplacing(editing, "(a, a, a) Tj 0 -12 Td (a) Tj");
  qvTextSearch& search = editing->GetSearch();
  ASSERT_TRUE(search.Replace(Text("a"), Text("aa"), true));  // only finds
  // Goes on to the second a, so the first is never replaced.
  ASSERT_TRUE(search.FindNext(Text("a"), true));
  // Each call replaces the match and looks for the next. The third replaces the last a and finds
  // no more, as the search neither returns to the top nor finds the letters it has just put in.
  for (int i = 0; i < 3; ++i)
    EXPECT_EQ(search.Replace(Text("a"), Text("aa"), true), i < 2);
  EXPECT_FALSE(search.HasMatch());
  EXPECT_EQ(editing->GetPageText(0), "a, aa, aa\naa\n");
  // One step for each replacement; the two calls that only found something left none.
  EXPECT_EQ(editing.undo.GetUndoLevels(), 3u);
}

}  // namespace
