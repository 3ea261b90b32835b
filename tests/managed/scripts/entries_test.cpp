// What follows from a value: checks, totals, formats, undo, and the command that fills a form.
#include "tests/managed/scripts/scripted_form.h"
#include "tests/managed/view/shown_document.h"
#include "tests/support/compare_pdf.h"

namespace {

// K, F, V and C are the scripts for keystrokes, format, validation and calculation. While price is
// validated, event.target still has the old value, which goes into note. total is read-only
// through /Ff 1. own sets its value through event.target instead of event.value, which has to work
// as well. The order of the fields is the order in which the tests read them back.
FormFile MakeInvoice() {
  const std::string money = "AFNumber_Format(2, 0, 3, 0, '', true)";
  return {.fields = {
              {"price",
               {{"K", "AFNumber_Keystroke(2, 0)"},
                {"F", money},
                {"V",
                 "if (event.value > 9999) { app.alert('Too dear'); event.rc = false; }"
                 "else getField('note').value = 'was ' + event.target.value;"}}},
              {"name", {{"K", "event.change = event.change.toUpperCase()"}}},
              {"note"},
              {"total",
               {{"C", "event.value = getField('price').value * 3"}, {"F", money}},
               "/FT /Tx /Ff 1"},
              {"own", {{"C", "event.target.value = getField('price').value + 1"}}},
          }};
}

TEST(Entries, AreCheckedAddedUpAndUndoneInOneStep) {
  ScriptedForm form(MakeInvoice());
  const IqvAttribute price = form.document.ObjectByName("price").Attribute("Value");
  const IqvAttribute color = form.document.ObjectByName("total").Attribute("TextColor");
  EXPECT_TRUE(price.SetValue("1000"));
  EXPECT_TRUE(price.SetValue("-2000"));
  // The validation refuses values above 9999, so this entry changes nothing and adds no undo step.
  // What is left comes from -2000: three times that is -6000, which the format shows in red with
  // parentheses, and own is -2000 + 1.
  EXPECT_FALSE(price.SetValue("10000"));
  const std::string last = "(2,000.00)\nwas 1000\n(6,000.00)\n-1999";
  EXPECT_EQ(form.Shown(), last);
  EXPECT_EQ(color.Value().ToInt(), IqvColor(255, 0, 0));
  EXPECT_EQ(form.document.UndoLevels(), 2);

  form.document.Undo();
  // One step takes back the price and all that followed from it. The note has nothing after "was",
  // because the price was still empty when 1000 was entered.
  EXPECT_EQ(form.Shown(), "1,000.00\nwas\n3,000.00\n1001");
  EXPECT_EQ(color.Value().ToInt(), 0);
  form.document.Undo();
  EXPECT_EQ(form.Shown(), "");
  form.document.Redo();
  form.document.Redo();
  EXPECT_EQ(form.Shown(), last);
}

TEST(Entries, TypedInAViewAreOneStepToo) {
  FormFile file = MakeInvoice();
  file.fields[0].scripts["Bl"] = "getField('name').value = event.name + event.value; app.beep()";
  ScriptedForm form(file);
  ShownDocument shown(std::move(form.document));
  shown.Click({1000, 800});
  // The keystroke script refuses the x, so 12 is left. Leaving the field then enters it: the total
  // becomes 36, own becomes 13, and the Bl script writes its event's name and the value into name.
  shown.SendText("1x2");
  shown.document.ActivateObject("");
  EXPECT_EQ(shown.document.GetPageText(1), "12.00\nBlur12\nwas\n36.00\n13\n");
  EXPECT_EQ(shown.beeps, 1);
  shown.document.Undo();
  EXPECT_EQ(shown.document.GetPageText(1), "");
}

TEST(Entries, TypedInAViewEndWhereTheirFieldDoes) {
  ScriptedForm form({.fields = {{"a", {}, "/FT /Tx /Ff 8388608 /DA (/H 20 Tf)"}}});
  ShownDocument shown(std::move(form.document));
  shown.Click({1000, 800});
  // Fifteen wide letters fit and the other ten are refused, each with a beep. The narrow i still
  // fits after them, so a refused key doesn't close the field to later ones.
  shown.SendText(std::string(25, 'W') + "i");
  shown.document.ActivateObject("");
  EXPECT_EQ(shown.document.GetPageText(1), std::string(15, 'W') + "i\n");
  EXPECT_EQ(shown.beeps, 10);
}

TEST(Entries, ThatAScriptRefusesLeaveNothingToUndo) {
  const std::string refuses = "event.rc = event.value != 'bad'";
  ScriptedForm form({.fields = {{"a", {{"V", refuses}}}}});
  ShownDocument shown(std::move(form.document));
  shown.Click({1000, 800});
  shown.SendText("bad");
  shown.document.ActivateObject("");
  EXPECT_EQ(shown.document.UndoLevels(), 0);
  // The host's own entry is refused in the same way as a typed one, and it too must leave no undo
  // step behind.
  EXPECT_FALSE(shown.document.ObjectByName("a").Attribute("Value").SetValue("bad"));
  EXPECT_EQ(shown.document.UndoLevels(), 0);
  shown.Click({1000, 800});
  shown.SendText("good");
  shown.document.ActivateObject("");
  EXPECT_EQ(shown.document.UndoLevels(), 1);
  shown.document.Undo();
  EXPECT_EQ(shown.document.GetPageText(1), "");
  shown.document.Redo();
  EXPECT_EQ(shown.document.GetPageText(1), "good\n");
}

TEST(Entries, ThatAViewRefusesAreNotGoneWithoutAWord) {
  // The range check of the first field has no alert of its own, so the view has to explain the
  // refusal. The second script speaks for itself, and nothing may be added to its message.
  ScriptedForm form({.fields = {{"a", {{"V", "AFRange_Validate(true, 0, true, 100)"}}},
                                {"b", {{"V", "app.alert('Never'); event.rc = false"}}}}});
  std::string alerts;
  form.document.Events().Alert.Add([&](IqvEventSender*, IqvAlertEventArgs& alert) {
    alerts += alert.message + '|';
    return 1;
  });
  ShownDocument shown(std::move(form.document));
  for (const int key : {0, 1}) {
    // Tab leaves the first field, so its value is checked before the second one is typed.
    key == 0 ? shown.Click({1000, 800}) : shown.Press(IqvKey::Tab);
    shown.SendText("500");
  }
  shown.document.ActivateObject("");
  EXPECT_EQ(alerts, "The form refuses \"500\"; it takes a number from 0 up to 100|Never|");
}

// Somebody types over "500" or over a total, and takes it back before he has left the field.
TEST(Entries, ThatComeToNothingAreAllThatAnUndoTakesBack) {
  ScriptedForm form({.fields = {{"a", {{"V", "AFRange_Validate(true, 0, true, 100)"}}},
                                {"total", {{"C", "event.value = 2 * getField('a').value"}}}}});
  form.Enter("a", "7");
  ShownDocument shown(std::move(form.document));
  for (const int top : {800, 1400}) {
    shown.Click({1000, top});
    shown.SendText("500");
    // In a field that is still being edited, both ways to undo take back the typing alone; the 7
    // entered before and its total 14 stay.
    EXPECT_TRUE(top == 800 ? shown.document.Undo() : shown.Do(qvCommandToolUndo));
    EXPECT_EQ(shown.document.GetPageText(1), "7\n14\n");
  }
  EXPECT_TRUE(shown.Do(qvCommandToolUndo));
  EXPECT_EQ(shown.document.GetPageText(1), "");
}

TEST(Entries, ThatACalculationReplacesLeaveNothingToUndo) {
  ScriptedForm form(MakeInvoice());
  EXPECT_TRUE(form.Enter("price", "2"));
  EXPECT_TRUE(form.Enter("name", "x"));
  form.document.Undo();
  // The calculation would replace this value at once, so it is refused. It must not count as a
  // step, nor clear the steps to be redone: the Redo below still brings back the X.
  EXPECT_FALSE(form.document.ObjectByName("total").Attribute("Value").SetValue("7"));
  EXPECT_EQ(form.document.UndoLevels(), 1);
  form.document.Redo();
  EXPECT_EQ(form.Shown(), "2.00\nX\nwas\n6.00\n3");
}

TEST(Entries, ThatAreCutTakeTotalsAlongAndComeBackWithThem) {
  ScriptedForm form(
      {.fields = {{"a"}, {"total", {{"C", "event.value = 2 * getField('a').value"}}}}});
  form.Enter("a", "1234");
  // With calculations switched off, total can keep a value that its script wouldn't give, and this
  // shows below what an undo restores.
  form.Run("calculate = false; getField('total').value = 99; calculate = true");
  // The shorter limit cuts 1234 to 12, and the total follows with 24.
  EXPECT_TRUE(form.document.ObjectByName("a").Attribute("MaxLen").SetValue(2));
  EXPECT_EQ(form.Shown(), "12\n24");
  // Undo brings back the stored 99; working the total out again would give 2468.
  form.document.Undo();
  EXPECT_EQ(form.Shown(), "1234\n99");
  form.document.Redo();
  EXPECT_EQ(form.Shown(), "12\n24");
}

TEST(Entries, SurviveScriptsThatFail) {
  // The first script can't even be parsed, and the second fails after it has set event.rc. Neither
  // may block the entry. The calculation of b throws after setting its value, which is dropped,
  // yet c is still worked out after it. Each failure is reported with its field, event and line.
  ScriptedForm form({.fields = {{"a", {{"K", "if ("}, {"V", "event.rc = false;\nnobody()"}}},
                                {"b", {{"C", "event.value = 1; throw 'no'"}}},
                                {"c", {{"C", "event.value = getField('a').value + '!'"}}}}});
  EXPECT_TRUE(form.Enter("a", "x"));
  EXPECT_EQ(form.Shown(), "x\nx!");
  EXPECT_THAT(form.TakeConsole(),
              testing::MatchesRegex("a, Keystroke: .*ln 1.*\\|a, Validate: ReferenceError.*line 2.*"
                                    "\\|b, Calculate: no .at line 1.*"));
}

TEST(Entries, OfKeystrokesCountCharacters) {
  // The value is two emoji, each stored as two UTF-16 units. The script widens the selection by
  // one to the left, and the typed "!" then replaces the whole last emoji. Counted in units, it
  // would cut the pair in half.
  ScriptedForm form(
      {.fields = {{"a",
                   {{"K", "if (!event.willCommit) event.selStart = event.selEnd - 1"}},
                   "/FT /Tx /V <FEFFD83DDE00D83DDE01>"}}});
  EXPECT_TRUE(form.Enter("a", "!"));
  EXPECT_EQ(form.Value("a"), "😀!");
}

TEST(Entries, KnowNoScriptsWhereTheHostForbidsThem) {
  ScriptedForm form(MakeInvoice());
  form.document.Attribute("AllowJavaScript").SetValue(false);
  EXPECT_TRUE(form.Enter("price", "dear"));
  form.document.Attribute("AllowJavaScript").SetValue(true);
  // The attribute allows scripts again, but now the permitted categories of actions leave out
  // those that run them, which must be enough.
  form.document.SetAllowedActionCategories(IqvActionCategoriesConstants::qvActionCategoryGoTo);
  EXPECT_TRUE(form.Enter("name", "small"));
  EXPECT_EQ(form.Shown(), "dear\nsmall");
}

TEST(Scripts, ThatChangeNothingLeaveTheFileAsItIs) {
  // The script writes each property of the field back to itself, with a try because some can't be
  // set. None of this may count as a change, so it prints false for dirty.
  const FormFile file{
      .fields = {{"a", {{"F", "AFNumber_Format(0, 0, 0, 0, '', true)"}}, "/FT /Tx /V (76543)"},
                 {"b"}},
      .script =
          "var f = getField('a'); for (var name in f) try { f[name] = f[name]; } catch (e) {}"
          "info.Title = info.Title; gotoNamedDest('none'); console.println(dirty);"};
  ScriptedForm form(file), plain({.fields = file.fields});
  EXPECT_EQ(form.TakeConsole(), "false");
  EXPECT_EQ(form.Shown(), "76,543");
  EXPECT_EQ(form.document.UndoLevels(), 0);
  // The script stands in the open action, which is the one thing that plain lacks; without it both
  // files must be equal.
  form.document.Attribute("OpenAction").SetValue(IqvObject());
  EXPECT_THAT(ComparePDF({SavedFile(form.document).Path()}, {SavedFile(plain.document).Path()}),
              testing::IsEmpty());

  // Nobody has looked at this form before it is saved, yet the file must show the first field with
  // its format.
  ScriptedForm unseen({.fields = file.fields});
  unseen.Enter("b", "new");
  EXPECT_THAT(SavedFile(unseen.document).Texts(), ElementsAre("76,543 new"));
}

TEST(Scripts, AreSetAsActionsAlone) {
  ScriptedForm form(MakeInvoice());
  const IqvAttribute action = form.document.ObjectByName("total").Attribute("CalculateAction");
  // Text, number and bool are refused by an exception and leave the old action in place; an empty
  // value removes it.
  for (const IqvValue& value : {IqvValue("event.value = 1"), IqvValue(1), IqvValue(true)})
    EXPECT_THROW(action.SetValue(value), ArgumentException);
  EXPECT_TRUE(action.Value().ToObject());
  EXPECT_TRUE(action.SetValue({}));
  EXPECT_FALSE(action.Value().ToObject());
}

TEST(Scripts, ThatRunWhenAFileOpensLeaveItFitToBeAppended) {
  ScriptedForm form({.fields = {{"date"}}, .script = "getField('date').value = 'today'"});
  EXPECT_FALSE(form.document.Modified());
  IqvDocument joined = MakePages(1);
  ASSERT_TRUE(joined.Append(form.document));
  EXPECT_THAT(joined.GetPageText(2), HasSubstr("today"));
}

TEST(Fill, EntersValuesOrWritesNothing) {
  const TemporaryFolder folder;
  FormFile file = MakeInvoice();
  // Each of these must be harmless to a fill: an alert, a file that the script may not write, and
  // a call that fails.
  file.script = "alert('hello'); exportAsFDF(); nobody();";
  // Each new field spoils an entry in its own way: by a date or range check, by dropping the
  // value, by emptying another field afterwards, by changing what is typed, or by having too
  // little room.
  file.fields.insert(file.fields.end(), {{"due", {{"K", "AFDate_KeystrokeEx('mm/dd/yyyy')"}}},
                                         {"count", {{"V", "AFRange_Validate(true, 1, true, 9)"}}},
                                         {"lost", {{"V", "event.value = ''"}}},
                                         {"clears", {{"V", "getField('note').value = ''"}}},
                                         {"mark", {{"K", "event.change = '-'"}}},
                                         {"code", {}, "/FT /Tx /MaxLen 2"},
                                         {"short", {}, "/FT /Tx /Ff 8388608 /DA (/H 20 Tf)"}});
  WriteFileBytes(folder / "form.pdf", file.Write());
  const std::string in = ShellQuote(folder / "form.pdf"), out = ShellQuote(folder / "out.pdf");
  const std::pair<std::string, std::string> refusals[] = {
      {"price=1x", "folvane: price: the form refuses this value; it takes a number like 1234.5"},
      {"due=13/45/2020", "it takes a date like mm/dd/yyyy"},
      {"count=10", "it takes a number from 1 up to 9"},
      {"lost=x", "folvane: lost: a script of the form drops this value"},
      {"mark=5", "folvane: mark: a script of the form drops this value"},
      {"note=x clears=y", "folvane: note: a script of the form drops this value again"},
      {"own=7", "folvane: own: the form works this value out itself"},
      {"code=abc", "folvane: code: has only room for \"ab\""},
      {"'short=" + std::string(200, 'n') + "'", "folvane: short: has only room for \"nnn"},
      {"price=-1 own=1", "folvane: own: the form works this value out itself: "},
      {"price=10000", "alert: Too dear\nfolvane: price: "},
      {"total=1", "form.pdf: its script may not write form.fdf\n"},
      {"total=1", "folvane: total: is read-only"},
      {"price=1 prize=1", "folvane: prize: no such field"}};
  for (const auto& [entries, message] : refusals) {
    const CommandResult result = Folvane("fill " + in + " " + out + " " + entries);
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.output, HasSubstr(message));
  }
  EXPECT_THAT(Folvane("text " + in).output, Not(AnyOf(HasSubstr("hello"), HasSubstr("nobody"))));
  EXPECT_THAT(Folvane("save " + in + " /dev/null").output,
              AllOf(HasSubstr("its script may not write form.fdf"), HasSubstr("nobody")));
  // The folder still holds form.pdf alone, so no refused fill has left an output file and the
  // script hasn't written its form.fdf.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);

  // The later of two values for one field counts, so the total is 3 * 1234.5 = 3703.5. An entry is
  // split at its first "=", so name gets "a=b", which its script turns into capitals.
  const CommandResult result = Folvane("fill " + in + " " + out + " price=1 price=1234.5 name=a=b");
  EXPECT_EQ(result.status, 0);
  // The failing script of the document is reported but doesn't stop the fill.
  EXPECT_THAT(result.output, AllOf(HasSubstr("script: hello"), HasSubstr("ReferenceError")));
  // The field keeps the bare number; the thousands separator belongs to its appearance, which
  // pdftotext reads below.
  EXPECT_THAT(RunCommand("qpdf --json " + out).output, HasSubstr("\"value\": \"u:3703.5\""));
  EXPECT_THAT(RunCommand("pdftotext " + out + " -").output,
              AllOf(HasSubstr("1,234.5"), HasSubstr("A=B"), HasSubstr("3,703.5")));
}

TEST(Fill, FormsOfOthers) {
  const char* const cases[][3] = {
      {"issue15092.pdf", "value1=1000 value2=234.5", "1,234.50"},
      {"issue18561.pdf", "Text2=6 Text3=7", "42"},
      {"irs-1040.pdf", "'topmostSubform[0].Page1[0].f1_04[0]=Grace'", "Grace"}};
  const TemporaryFolder folder;
  const std::string out = ShellQuote(folder / "out.pdf");
  for (const auto& [name, entries, text] : cases) {
    const auto file = CorpusFile(std::string("forms/") + name);
    // The skip returns from the test, so the first file that isn't there ends it for the remaining
    // ones too.
    if (file.empty()) GTEST_SKIP() << "no corpus here";
    EXPECT_EQ(Folvane("fill " + ShellQuote(file) + " " + out + " " + entries).status, 0) << name;
    EXPECT_THAT(RunCommand("pdftotext " + out + " -").output, HasSubstr(text)) << name;
  }
}

}  // namespace
