// What a host hears, and what its handlers may do to the document that calls them.
#include <fstream>
#include <optional>

#include "tests/managed/host.h"

namespace {

// Only changes made while auto refresh is on reach the handler, and switching it on again brings
// no late event for the one made in between.
TEST(Events, RefreshComesOnceAfterAChange) {
  IqvDocument document = MakePages(3);
  std::vector<int> counts;
  const auto id = document.Events().Refresh.Add([&](IqvEventSender* sender, EventArgs&) {
    EXPECT_EQ(sender, &document);
    EXPECT_TRUE(Has(document.RefreshEventReason(), qvRefreshEventReasons::qvRefreshPageDeleted));
    counts.push_back(document.PageCount());
  });
  document.DeletePage(1);
  document.SetAutoRefresh(false);
  document.DeletePage(1);
  document.SetAutoRefresh(true);
  // The handler goes before Undo, so nothing that Undo raises can reach counts or the check of the
  // reason.
  EXPECT_TRUE(document.Events().Refresh.Remove(id));
  document.Undo();
  // The single 2 comes from the first deletion, which leaves two of three pages. The second leaves
  // one, and a 1 here would mean that it was heard.
  EXPECT_THAT(counts, ElementsAre(2));
}

TEST(Events, AnswersDecideAboutPages) {
  IqvDocument document = MakePages(4);
  int heard = 0;
  // A false answer leaves the page out of the file, but the document keeps it.
  document.Events().SavePage.Add([](auto*, IqvEventArgs& page) { return page.value != 2; });
  // This handler hears all four pages, so a refusal by an earlier handler does not end the round,
  // and its own 1 does not bring page 2 back.
  document.Events().SavePage.Add([&](auto*, IqvEventArgs&) { return ++heard, 1; });
  const SavedFile file(document);
  EXPECT_THAT(file.Texts(), ElementsAre("Page 1", "Page 3", "Page 4"));
  EXPECT_EQ(heard, 4);

  // The value counts the pages of the file, which has three: 1 and 2 are answered with 1, and 3
  // with -1, so two pages remain.
  document.Events().LoadPage.Add([](auto*, IqvEventArgs& page) { return page.value < 3 ? 1 : -1; });
  ASSERT_TRUE(document.Open(file.Path()));
  EXPECT_EQ(document.PageCount(), 2);
}

TEST(Events, SavingAndPrintingTellHowFarTheyAre) {
  const TemporaryFolder folder;
  IqvDocument document = MakePages(2);
  document.SetPrintFileName(folder / "printed.pdf");
  // Saving and printing go through the same checks, since both must report the same steps and obey
  // the same answer.
  const std::function<bool()> works[] = {[&] { return document.Save(folder / "saved.pdf"); },
                                         [&] { return document.Print(); }};
  std::string heard;
  int last = 2;
  document.Events().ProcessingProgress.Add([&](auto*, IqvEventArgsProcessingProgress& work) {
    heard += std::to_string(work.CurrentStep) + "/" + std::to_string(work.TotalSteps) + " ";
    // The closing report has step 0, which is never above last, so only the numbered steps can be
    // refused here.
    return work.CurrentStep <= last;
  });
  for (const auto& work : works) {
    // Step 1 passes and step 2 is refused, so the work is cancelled after it has begun.
    last = 1;
    EXPECT_FALSE(work());
    last = 2;
    // The cancelled run has filled heard as well. Without this its steps would stand before those
    // of the full run.
    heard.clear();
    EXPECT_TRUE(work());
    // Two pages make two steps, and a last call with 0 of -1 says that the work is over.
    EXPECT_EQ(heard, "1/2 2/2 0/-1 ");
  }
  last = 0;
  EXPECT_FALSE(document.Print());
  EXPECT_THAT(document.PrintErrorText(), HasSubstr("cancelled"));
  EXPECT_FALSE(document.Save(folder / "saved.pdf"));
  EXPECT_THAT(document.SaveErrorText(), HasSubstr("cancelled"));
}

TEST(Events, AHandlerOfNewsMayDeleteWhatItHearsOf) {
  IqvDocument document = MakePages(2);
  document.Attribute("RaiseObjectAttributeChangeEvents").SetValue(true);
  std::vector<std::string> heard;
  document.Events().ObjectAttributeChanged.Add([&](auto*, auto& change) {
    // The texts are taken before the page is deleted, because the object that the change refers to
    // goes with its page.
    heard.push_back(change.qvAttribute.Name() + "=" + change.qvAttribute.Value().ToString());
    return change.qvObject.GetPage().Delete(false);
  });
  const IqvObject text = document.GetPage(1).Objects().at(0);
  // The change itself still succeeds, although its object is gone when SetValue returns. The name
  // is given in small letters and reported as "Text", so case does not matter in the lookup.
  EXPECT_TRUE(text.Attribute("text").SetValue("gone"));
  EXPECT_THAT(heard, ElementsAre("Text=gone"));
  EXPECT_FALSE(text.IsAlive());
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Page 2"));
}

TEST(Events, HandlersMayRemoveHandlers) {
  IqvDocument document = MakePages(1);
  auto& event = document.Events().SelectedObjectChange;
  std::string order;
  // The ids are declared ahead because the first handler captures them by reference and needs them
  // before both calls of Add have returned.
  IqvHandlerId first{}, second{};
  first = event.Add([&](auto*, auto&) {
    // The handler removes itself while it runs and still uses its captures afterwards, so the
    // event must keep it alive until it returns.
    event.Remove(first);
    event.Remove(second);
    order += 'a';
  });
  second = event.Add([&](auto*, auto&) { order += 'b'; });
  // The counter lives inside the handler. It reaches '2' only if the event calls the same stored
  // handler each time and not a fresh copy.
  event.Add([&, next = '1'](auto*, auto&) mutable { order += next++; });
  const IqvObject text = document.GetPage(1).Objects().at(0);
  text.SetSelected(true);
  text.Delete();
  // Selecting runs the first handler, which drops itself and the second before the second has its
  // turn, and then the third: "a1". Deleting the selected object raises the event once more, for
  // the third alone.
  EXPECT_EQ(order, "a12");
}

TEST(Events, AHandlerMayCloseTheDocument) {
  std::optional<IqvDocument> document = MakePages(3);
  const IqvPage page = document->GetPage(1);
  // The capture is the local optional, which outlives the document, and a further reset of an
  // empty optional does nothing.
  document->Events().SavePage.Add([&](auto*, auto&) { return document.reset(), 1; });
  IqvMemoryStream stream;
  // Save must hold what it needs by itself, since its document goes away during the first
  // question. The stream still receives all three pages.
  EXPECT_TRUE(document->Save(stream));
  EXPECT_FALSE(page.IsAlive());
  EXPECT_EQ(SavedFile(stream).Texts().size(), 3u);
}

TEST(Events, AHandlerThatThrowsLeavesDocumentAndFileAsTheyWere) {
  // A type local to this test can come from nowhere else, so catching it shows that the handler's
  // exception passes through unchanged.
  struct Own {};
  IqvDocument document = MakePages(3);
  const SavedFile file(document);
  const auto bytes = ReadFileBytes(file.Path());
  for (const int last : {2, 3}) {
    const auto id = document.Events().SavePage.Add([&](auto*, IqvEventArgs& page) {
      if (page.value == last) throw Own();
      return 1;
    });
    EXPECT_THROW(document.Save(file.Path()), Own);
    // Comparing inside EXPECT_TRUE keeps the bytes of a whole file out of a failure message.
    EXPECT_TRUE(ReadFileBytes(file.Path()) == bytes);
    // The handler refers to the loop's last, so it must be gone before the round ends.
    document.Events().SavePage.Remove(id);
  }
  EXPECT_EQ(SavedFile(document).Texts().size(), 3u);

  document.Events().LoadPage.Add(
      [](auto*, IqvEventArgs& page) { return page.value == 2 ? throw Own() : 1; });
  EXPECT_THROW(document.Open(file.Path()), Own);
  // A load that throws does not bring back the three pages from before: one page without text is
  // left.
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre(""));
}

TEST(Events, PagesStayWhileTheEngineWaitsForAnAnswer) {
  IqvDocument document = MakePages(2);
  document.Events().SavePage.Add([&](auto*, IqvEventArgs& page) {
    // While a save waits for the answer, removing or replacing pages throws, but drawing on a page
    // is allowed.
    EXPECT_THROW(document.DeletePage(1), IqvException);
    EXPECT_THROW(document.InitBlank(), IqvException);
    // The question about a page comes before the page is written, so the stamp still gets into the
    // file.
    AddText(document.GetPage(page.value), "stamped", {1440, 3000, 5000, 3500});
    return 1;
  });
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Page 1 stamped", "Page 2 stamped"));
}

}  // namespace
