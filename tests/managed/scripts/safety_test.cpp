// No document hangs or harms its host.
#include <thread>

#include "tests/managed/scripts/scripted_form.h"
#include "tests/managed/view/shown_document.h"

namespace {

constexpr int short_time = 200;  // milliseconds

// Each script runs while the constructor opens the file, so its error is on the console before the
// checks begin. The checks then take the limit away, enter a value and expect the calculation of
// "copy" to follow, which shows that the document still works after the failure.
TEST(HostileScripts, EndAsErrorsAndLeaveTheDocumentUsable) {
  const char* const too_long = "ran for too long";
  // Some cases need a closer look. 4000000000 is a valid array length, being below 2^32, so the
  // RangeError is not that of the constructor. The doubling up to 4000000 ends at 4194304
  // characters, and the endless copies into info then use up the memory. Pages 1 and 2 each open
  // the other, so one change of pageNum never comes to rest. "far" is alone on page 3, which its
  // own toString deletes while the field is being changed.
  const std::pair<std::string, std::string> cases[] = {
      {"while (true) try { while (true); } catch (e) {}", too_long},
      {"sleep(1000000000)", too_long},
      {"while (true) app.alert('again')", too_long},
      {"for (var i = 0;; ++i) getField('a').value = i", too_long},
      {"getField('list').setItems(new Array(4000000000))", "RangeError"},
      {"var s = 'x'; while (true) s += s", "RangeError"},
      {"var s = 'x'; while (s.length < 4000000) s += s; for (var i = 0;; ++i) info[i] = s",
       "RangeError"},
      {"pageNum = 1", "too much recursion"},
      {"getField('far').value = {toString: function() { deletePages(3); return 'x'; }}",
       "DeadObject"},
      {"getField('far').setAction('Format', {toString: function() { deletePages(3); return '1'; "
       "}})",
       "DeadObject"},
      {"getField('a').setAction('Calculate', 'calculateNow()'); calculateNow()",
       "within a calculation"},
  };
  const auto opens = [](const char* page) { return "/AA << /O " + ScriptAction(page) + " >>"; };
  for (const auto& [script, error] : cases) {
    SCOPED_TRACE(script);
    // Only the scripts meant to run out of time get the short limit; the others get 0, which sets
    // no limit. The comparison is one of text, since error is a std::string.
    ScriptedForm form({.fields = {{"a"},
                                  {"copy", {{"C", "event.value = getField('a').value"}}},
                                  {"list", {}, "/FT /Ch"},
                                  {"far", {}, "/FT /Tx", 3}},
                       .script = script,
                       .pages = {"", opens("pageNum = 2"), opens("pageNum = 1"), ""}},
                      error == too_long ? short_time : 0);
    EXPECT_THAT(form.TakeConsole(), HasSubstr(error));
    EXPECT_EQ(form.document.ScriptsRanOutOfTime(), error == too_long);
    // The entry below must not be cut short by the 200 milliseconds of the case before.
    form.document.Attribute("ScriptTimeLimit").SetValue(0);
    EXPECT_TRUE(form.Enter("a", "fine"));
    EXPECT_EQ(form.Value("copy"), "fine");
  }
}

TEST(HostileScripts, ShareTheTimeOfOneCallButNotThatOfTheHost) {
  ScriptedForm form({.fields = {{"a", {{"V", "app.alert('wait'); getField('a')"}}},
                                {"b", {{"C", "while (getField('a').value == 'loop');"}}},
                                {"c", {{"C", "event.value = getField('a').value"}}}}},
                    500);
  // The host takes 600 milliseconds to answer, more than the 500 that the script has. The first
  // entry must still succeed, so waiting for a handler doesn't count as time of the script.
  const IqvHandlerId slow = form.document.Events().Alert.Add([](auto*, auto&) {
    std::this_thread::sleep_for(std::chrono::milliseconds(600));
    return 1;
  });
  form.Enter("a", "first");
  form.document.Events().Alert.Remove(slow);
  // Now b loops until the time is up. c is calculated after b within the same call and gets no
  // time of its own, so it still shows "first" beside the new "loop".
  form.Enter("a", "loop");
  EXPECT_EQ(form.Shown(), "loop\nfirst");
  // The console wasn't emptied after the first entry, so this single line also shows that the slow
  // alert caused no error.
  EXPECT_EQ(form.TakeConsole(), "b, Calculate: the script ran for too long");
}

TEST(HostileScripts, DeleteNoPageWhileSomebodyWalksThem) {
  ScriptedForm form({.fields = {{"a", {{"F", "deletePages(0)"}}, "/FT /Tx /V (x)"},
                                {"b", {{"V", "deletePages(0)"}}}},
                     .pages = {"", ""}});
  // The format script fails because the page is being read, and the field then shows its plain
  // value.
  EXPECT_EQ(form.Shown(), "x");
  // The handler enters a value in the middle of a save, so that the validation of b tries to
  // delete a page while the pages are being written. Both must reach the file.
  form.document.Events().SavePage.Add([&](auto*, auto&) { return form.Enter("b", "y"); });
  EXPECT_EQ(SavedFile(form.document).Texts().size(), 2u);
  EXPECT_THAT(form.TakeConsole(),
              AllOf(HasSubstr("a, Format: GeneralError"), HasSubstr("b, Validate: GeneralError")));
}

TEST(HostileScripts, OutliveADocumentThatTheHostCloses) {
  ScriptedForm form({.fields = {{"a", {{"V", "app.alert('bye'); getField('a').value = 'x'"}}}}});
  // The attribute is fetched beforehand because the handler replaces form.document while SetValue
  // is still running. The script then goes on to use a field of a document that the host has
  // dropped.
  const IqvAttribute value = form.document.ObjectByName("a").Attribute("Value");
  form.document.Events().Alert.Add([&](auto*, auto&) {
    form.document = IqvDocument();
    return 1;
  });
  value.SetValue("y");
  EXPECT_EQ(form.document.PageCount(), 0);
}

TEST(ScriptFiles, AreWrittenOnlyWhereThatIsHarmlessOrAgreed) {
  ScriptedForm form({.fields = {{"a", {}, "/FT /Tx /V (one)"}, {"b"}}});
  const TemporaryFolder other;
  WriteFileBytes(form.folder / "old.txt", "precious");
  // The target of the link doesn't exist, so a check that only follows the link would find nothing
  // in the way. Writing through it would create linked.txt in the other folder, which has to stay
  // empty.
  std::filesystem::create_symlink(other / "linked.txt", form.folder / "link.txt");
  for (const std::string& path :
       {std::string("old.txt"), std::string("link.txt"), std::string("run.sh"),
        std::string("/C/new.txt"), (other / "new.txt").native(),
        "../" + other.Path().filename().native() + "/new.txt"}) {
    EXPECT_EQ(form.Run("exportAsText(true, 'a', '" + path + "')"),
              "A script may not write " + path);
  }
  EXPECT_EQ(ReadFileText(form.folder / "old.txt"), "precious");
  EXPECT_TRUE(std::filesystem::is_empty(other.Path()));

  // With no handler for the dialog, a new file beside the document may still be written. mailForm
  // reports that it sends nothing, but leaves the data in form.fdf.
  EXPECT_EQ(form.Run("mailForm(); exportAsText(true, ['a', 'b'], './new.txt')"),
            "Not done: mailForm sends no mail");
  EXPECT_THAT(ReadFileText(form.folder / "form.fdf"), HasSubstr("(one)"));
  // A line of names comes first, then one of values, with tabs between them. The empty b leaves a
  // tab at the end.
  EXPECT_EQ(ReadFileText(form.folder / "new.txt"), "a\tb\r\none\t");

  // The host now decides: it accepts old.txt although that exists, declines refused.txt, and sends
  // moved.fdf to a folder that a script alone could not reach.
  form.document.Events().ChooseFileDialog.Add([&](auto*, IqvChooseFileDialogEventArgs& dialog) {
    if (dialog.defaultFileName == "moved.fdf") dialog.resultFullFileName = other / "here.fdf";
    return dialog.defaultFileName != "refused.txt";
  });
  form.Run(
      "exportAsText(true, 'a', 'old.txt'); exportAsText(true, 'a', 'refused.txt');"
      "exportAsFDF(true, true, 'b', false, 'moved.fdf')");
  EXPECT_EQ(ReadFileText(form.folder / "old.txt"), "a\r\none");
  EXPECT_FALSE(std::filesystem::exists(form.folder / "refused.txt"));
  EXPECT_THAT(ReadFileText(other / "here.fdf"),
              AllOf(HasSubstr("b)/V ()"), Not(HasSubstr("(one)"))));
}

TEST(ScriptTimers, RunWhenTheHostAsksAndGoWithTheirFile) {
  ScriptedForm form(
      {.fields = {{"a"}},
       .script = "var soon = setTimeout('getField(\"a\").value = 1; nobody()', 0),"
                 "    late = setInterval(function() {}, 1000000);",
       .catalog_keys = "/AA << /WC " + ScriptAction("console.println(typeof late)") + " >>"});
  // The timeout of 0 is due by now, so the -1 below comes from the forbidden categories and not
  // from a timer that is still waiting.
  std::this_thread::sleep_for(std::chrono::milliseconds(5));
  form.document.SetAllowedActionCategories(IqvActionCategoriesConstants::qvActionCategoryNone);
  EXPECT_EQ(form.document.RunTimers(), -1);
  EXPECT_EQ(form.Value("a"), "");
  form.document.SetAllowedActionCategories(IqvActionCategoriesConstants::qvActionCategoryAll);
  // Once "soon" has run, only the interval of 1000000 milliseconds is left, hence a large
  // remaining time.
  EXPECT_GT(form.document.RunTimers(), 500000);
  EXPECT_EQ(form.Value("a"), "1");
  // The value was set before nobody() threw, and it stays set.
  EXPECT_THAT(form.TakeConsole(), testing::StartsWith("Timer: ReferenceError"));

  form.document.InitBlank();
  EXPECT_EQ(form.document.RunTimers(), -1);
  // The console holds two lines: "object" from the script that runs as the old file closes, and
  // "undefined" from the blank document, which knows nothing of the old variables.
  EXPECT_EQ(form.Run("console.println(typeof late)"), "object|undefined");
}

TEST(ScriptTimers, RunWithThoseOfThePanel) {
  ScriptedForm form({.script = "setTimeout('console.println(1)', 0); setTimeout('', 1000000)"});
  // The document moves away, but its console handler still writes into form, which therefore has
  // to outlive it.
  ShownDocument shown(std::move(form.document));
  std::this_thread::sleep_for(std::chrono::milliseconds(5));
  EXPECT_GT(shown.RunTimers(), 500000);
  EXPECT_EQ(form.TakeConsole(), "1");
}

}  // namespace
