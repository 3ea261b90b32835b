// Fields take the values that they can have, ask their scripts, and give them to the file.
#include <gmock/gmock.h>

#include "core/streams/stream.h"
#include "report/fields/form.h"
#include "report/fields/form_data.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/kinds/choice_field.h"
#include "report/objects/actions/action.h"
#include "report/pages/report_page.h"
#include "tests/report/fields/test_form.h"
#include "tests/report/test_document.h"
#include "tests/support/compare_pdf.h"
#include "tests/support/make_pdf.h"
#include "tests/support/readers.h"

namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;

// A script is found by its text, so this must be exactly what the document has for "total". What
// runs is the C++ function that is stored under it.
constexpr const char* total_script = "getField('price') + ' price'";

// The bytes are taken as they are, so that a test can tell "\r\n" from "\n".
std::string ReadText(const std::filesystem::path& path) {
  const auto bytes = ReadFileBytes(path);
  return {bytes.begin(), bytes.end()};
}

// With these, a price that begins with '-' is refused, a price is shown with " EUR" behind it, and
// total is three times the price: 5 gives 15, and an empty price gives 0.
void AddScripts(TestForm& form) {
  form.scripts["check"] = [](qvFieldEvent& event) { event.result = event.value.GetAt(0) != u'-'; };
  form.scripts["money"] = [](qvFieldEvent& event) { event.value.AppendA(" EUR"); };
  // The function is kept in the form that it uses, so it has a plain reference to it. A counted
  // one would keep the form alive for ever.
  form.scripts[total_script] = [&form](qvFieldEvent& event) {
    event.value = Text(std::to_string(3 * std::atoi(form.ValueOf("price").c_str())));
  };
}

TEST(FieldValues, EachKindTakesWhatItCanHave) {
  struct Case {
    const char *field, *given;
    HRESULT result;
    const char *value, *saved;
  };
  // "undefined" is no error but changes nothing, so Ada stays. The price is cut to its six
  // characters. A button takes its export value or the name of its state, so "0" means small. A
  // list takes what it shows or what it exports, divided by either kind of line break, and gives
  // the choice back in the order of its items: "Plum", "a" becomes Apple, Plum. Plum has no export
  // value and is saved as itself.
  const Case cases[] = {
      {"order.name", "Łukasz Ω", S_OK, "Łukasz Ω", "order.name=Łukasz Ω@1"},
      {"order.name", "", S_OK, "", "order.name=@1"},
      {"order.name", "undefined", S_FALSE, "Ada", "order.name=Ada@1"},
      {"order.note", "twice", S_OK, "twice", "order.note=twice@2"},
      {"order", "above", E_INVALIDARG, "", "order.name=Ada@1"},
      {"price", "12345678", S_OK, "123456", "price=123456@3"},
      {"gift", "Wrapped", S_OK, "Wrapped", "gift=/Wrapped@2"},
      {"gift", "Yes", E_INVALIDARG, "Off", "gift=null@2"},
      {"size", "large", S_OK, "large", "size=/1@2"},
      {"size", "0", S_OK, "small", "size=/0@2"},
      {"fruit", "Pear", S_OK, "Pear", "fruit=p@2"},
      {"fruit", "Plum\r\na", S_OK, "Apple\r\nPlum", "fruit=[a,Plum]@2"},
      {"fruit", "Pear\na", S_OK, "Apple\r\nPear", "fruit=[a,p]@2"},
      {"fruit", "Cherry", E_INVALIDARG, "", "fruit=null@2"},
  };
  for (const Case& one : cases) {
    SCOPED_TRACE(std::string(one.field) + " " + one.given);
    const auto form = TestForm::MakeOrder();
    EXPECT_EQ(form->Fill(one.field, one.given), one.result);
    // Values are set and read through the form alone, without loading a page. This has to be asked
    // before SavedFields, which goes through the pages.
    EXPECT_EQ(form->CountKnownPages(), 0);
    EXPECT_EQ(form->ValueOf(one.field), one.value);
    EXPECT_THAT(form->SavedFields(), Contains(one.saved));
  }
}

TEST(FieldValues, TypedTextEndsWithTheRoomOfAFieldThatDoesNotScroll) {
  // The field is 64 - 9 = 55 points wide and 47 - 9 = 38 high. At size 10 one word fits into its
  // width and three lines into its height, as a fourth would need 40. Size 0 means that the text
  // is made small enough to fit, so there nothing is cut.
  const struct {
    const char* keys;
    const char* typed;
    const char* taken;
  } cases[] = {
      {"/Ff 8388608 /DA (/Helv 10 Tf)", "Springfield and far beyond", "Springfield"},
      {"/Ff 8388608 /DA (/Helv 0 Tf)", "Springfield and beyond", "Springfield and beyond"},
      {"/Ff 8392704 /DA (/Helv 10 Tf)", "one\r\ntwo\r\nthree\r\nfour", "one\r\ntwo\r\nthree"},
      {"/Ff 0 /DA (/Helv 10 Tf)", "Springfield and far beyond", "Springfield and far beyond"},
  };
  for (const auto& [keys, typed, taken] : cases) {
    SCOPED_TRACE(keys);
    const auto form = TestForm::Make(
        "/Fields [10 0 R]", {"10 0 R"},
        {std::string("/Subtype /Widget /FT /Tx /T (a) /F 4 /Rect [9 9 64 47] ") + keys});
    (*form)["a"].SetAttribute(u"EnteredValue", Text(typed));
    // The limit holds for what somebody types. The same text set as a value is taken whole, as the
    // end of the loop shows.
    EXPECT_EQ(form->ValueOf("a"), taken);
    // Another value in between makes sure that the next call really sets the text and isn't taken
    // for no change.
    EXPECT_EQ(form->Fill("a", "x"), S_OK);
    EXPECT_EQ(form->Fill("a", typed), S_OK);
    EXPECT_EQ(form->ValueOf("a"), typed);
  }
}

TEST(FieldValues, ButtonsOfOneValueGoOnTogetherOnlyInUnison) {
  const auto form = TestForm::MakeOrder();
  auto& size = dynamic_cast<qvButtonField&>(*form->FindFieldByFullName(Text("size")));
  // With two equal export values, the value no longer says which button is on. The field has to
  // remember the one that was set, and setting the other must turn this one off.
  size.SetAttribute(u"ExportValues", u"same\r\nsame");
  EXPECT_EQ((*form)["size.1"].SetAttribute(u"Value", u"same"), S_OK);
  EXPECT_FALSE(size.IsWidgetChecked(0));
  EXPECT_TRUE(size.IsWidgetChecked(1));
  (*form)["size.0"].SetAttribute(u"Value", u"same");
  EXPECT_TRUE(size.IsWidgetChecked(0));
  EXPECT_FALSE(size.IsWidgetChecked(1));

  // In unison, buttons with the same export value are on or off together, whichever of them was
  // set.
  size.SetRadiosInUnison(true);
  (*form)["size.1"].SetAttribute(u"Value", u"same");
  EXPECT_TRUE(size.IsWidgetChecked(0) && size.IsWidgetChecked(1));
  form->Fill("size", "Off");
  // There are two buttons, so the index 2 is past the end. It must read as not checked.
  EXPECT_FALSE(size.IsWidgetChecked(0) || size.IsWidgetChecked(1) || size.IsWidgetChecked(2));
}

// As some programs write them, and often without listing them in the form.
TEST(FieldValues, FieldsOfOneNameAreOneGroup) {
  // Each button is a whole field with its own name and type, without a parent. The one state
  // besides Off in its pictures tells which value it stands for.
  const auto button = [](const std::string& state, int left) {
    return "/Type /Annot /Subtype /Widget /T (sex) /FT /Btn /Ff 32768 /F 4 /AS /Off /Rect [" +
           std::to_string(left) + " 20 " + std::to_string(left + 20) + " 40] /AP << /N << /" +
           state + " 12 0 R /Off 12 0 R >> >>";
  };
  // The form lists neither button or both. In the first case the group can be found through the
  // pages alone, and the results must be the same.
  for (const char* const listed : {"/Fields []", "/Fields [10 0 R 11 0 R]"}) {
    SCOPED_TRACE(listed);
    const auto form =
        TestForm::Make(listed, {"10 0 R", "11 0 R"},
                       {button("male", 20), button("female", 60),
                        MakeStream("", "/Type /XObject /Subtype /Form /BBox [0 0 20 20]")});
    // Fetched from the pages and not by name, so that each is reached as a part of its own page.
    const auto widgets = [&] {
      return std::vector{form->GetPage(0)->GetObjects()[0], form->GetPage(1)->GetObjects()[0]};
    };
    const auto states = [&] {
      std::string text;
      for (const qvRef<qvPDFObject>& one : widgets())
        text += dynamic_cast<qvFieldWidget&>(*one).GetKeys().AS.View();
      return text;
    };
    EXPECT_EQ(form->Fill("sex", "female"), S_OK);
    EXPECT_EQ(states(), "Offfemale");
    // Setting one button has to turn off the other, although that one is on another page and was a
    // field of its own in the file.
    EXPECT_EQ(widgets()[0]->SetAttribute(u"Value", u"male"), S_OK);
    EXPECT_EQ(states(), "maleOff");
    EXPECT_EQ(widgets()[1]->SetAttribute(u"Value", u"female"), S_OK);
    EXPECT_EQ(states(), "Offfemale");
    EXPECT_EQ(form->ValueOf("sex"), "female");
    // The group goes out as one field with the value of the button that is on.
    EXPECT_THAT(qvWriteFDF(qvChooseFields(form->GetForm(), {}), {}), HasSubstr("/female"));
    // No button of the group has this state, so the value can't be shown and is refused.
    EXPECT_EQ(form->Fill("sex", "other"), E_INVALIDARG);
  }
}

TEST(FieldValues, AListShowsWhatWasChosen) {
  const auto form = TestForm::Make(
      "/Fields [10 0 R]", {"10 0 R"},
      {"/Type /Annot /Subtype /Widget /T (a) /FT /Ch /F 4 /Rect [20 20 120 60] /TI 4 /DA (/Helv 10 "
       "Tf 0 g) /Opt [(zero) (one) (two) (three) (four) (five) (six) (seven) (eight) (nine)]"});
  // Three rows fit. From the first row 4, "six" is visible already and nothing moves; "one" is
  // above, so it becomes the first row; "nine" is below, so the list moves just far enough to have
  // it last: rows 7, 8 and 9.
  const std::pair<const char*, const char*> steps[] = {{"six", "4"}, {"one", "1"}, {"nine", "7"}};
  for (const auto& [item, top] : steps) {
    EXPECT_EQ(form->Fill("a", item), S_OK);
    EXPECT_EQ(AttributeText((*form)["a"], u"TopIndex"), top) << item;
    // The first row could be right while the picture is old, so another program reads the words
    // from the saved page.
    EXPECT_THAT(ReadWords(form->SaveChecked()), HasSubstr(item));
  }
}

TEST(FieldValues, AButtonThatIsOnIsSoOnACopyOfItsPage) {
  const auto form = TestForm::MakeOrder();
  auto& size = dynamic_cast<qvButtonField&>(*form->FindFieldByFullName(Text("size")));
  form->Fill("size", "large");
  // Counted before the page is copied, because the copies join the same field behind the
  // originals: copy i has the index buttons + i.
  const auto buttons = static_cast<int>(size.GetWidgetCount());
  ASSERT_EQ(form->DuplicatePage(1), S_OK);
  ASSERT_EQ(size.GetWidgetCount(), 2u * buttons);
  for (int i = 0; i < buttons; ++i)
    EXPECT_EQ(size.IsWidgetChecked(buttons + i), size.IsWidgetChecked(i)) << i;
  // The value must not change from having two buttons that are on.
  EXPECT_EQ(form->ValueOf("size"), "large");
}

TEST(FieldValues, ARedoColoursAllButtonsOfAGroupAgain) {
  const auto form = TestForm::MakeOrder();
  const qvUndoManager::Objects buttons{&form->Widget("size.0"), &form->Widget("size.1")};
  // Both buttons are recorded in one step before the change, and the pause keeps the two calls
  // from adding steps of their own. The block ends the pause before the undo.
  form->undo.RecordChange(buttons);
  {
    const qvUndoManager::Pause one_level(&form->undo);
    for (qvPDFObject* const button : buttons)
      button->SetAttribute(u"BackColor", 5000);
  }
  form->undo.Undo();
  EXPECT_EQ(AttributeText(*buttons[0], u"BackColor"), "-1");
  // The redo must have the new colour of every button in the step and not just of the first.
  form->undo.Redo();
  for (qvPDFObject* const button : buttons)
    EXPECT_EQ(AttributeText(*button, u"BackColor"), "5000");
}

TEST(FieldValues, AGroupThatAButtonHasLeftIsWholeAfterAnUndo) {
  // A button can leave its group by taking another field's name or by becoming plain page content.
  for (const auto& [attribute, value] :
       {std::pair<const char16_t*, AttributeValue>{u"FieldName", Text("other")},
        {u"Annotation", false}}) {
    const auto form = TestForm::MakeOrder();
    form->Fill("size", "large");
    // The button that leaves is the first, and the second is on. While it is away the other moves
    // from index 1 to 0, so a state that is kept by index would point to the wrong button after
    // the undo.
    ASSERT_EQ(form->Widget("size.0").SetAttribute(attribute, value), S_OK);
    ASSERT_TRUE(form->undo.Undo());
    EXPECT_EQ(form->ValueOf("size"), "large");
  }
}

TEST(FieldValues, WhatAFieldReadsAsMayBeWrittenBack) {
  const auto form = TestForm::MakeOrder();
  // Now the two widgets of order.note have different colours. Writing back what the field answers
  // must not make them equal.
  form->Widget("order.note.1").SetAttribute(u"BackColor", 0xFF);
  // From here on, any undo step comes from writing back.
  form->undo.Clear();
  for (const char* const name : {"order.note", "size", "fruit", "price"}) {
    qvObject& field = (*form)[name];
    for (const Attribute& row : field.GetAttributeTable().Rows()) {
      AttributeValue value;
      // Some attributes can't be written or have no value for this kind of field.
      if (row.Is(AttributeIsReadOnly) || FAILED(field.GetAttribute(row, value))) continue;
      EXPECT_EQ(field.SetAttribute(row, value), S_OK);
      // Setting what is there already counts as no change and must not fill the undo.
      EXPECT_EQ(form->undo.GetUndoLevels(), 0u) << name << qvString::FromWide(row.Name).ToUTF8();
    }
  }
}

TEST(FieldValues, TheSelectionFollowsTheItems) {
  const auto form = TestForm::MakeOrder();
  auto& fruit = dynamic_cast<qvChoiceField&>(*form->FindFieldByFullName(Text("fruit")));
  // The order in which the indices are given doesn't matter. The list has three items, so 3 is the
  // first index that is refused, and the refusal leaves the choice as it was.
  EXPECT_EQ(fruit.SetSelectedIndices(std::vector{2, 1}), S_OK);
  EXPECT_EQ(fruit.SetSelectedIndices(std::vector{3}), E_INVALIDARG);
  // An item put in front moves the chosen Pear and Plum from 1 and 2 to 2 and 3. The choice
  // belongs to the items, not to the numbers.
  fruit.InsertItem(Text("Fig"), Text("f"), 0);
  fruit.InsertItem(Text("Fig"), {}, -1);
  EXPECT_EQ(fruit.GetSelectedIndicesText().ToUTF8(), "2,3");
  // Here -1 stands for a chosen item: Pear goes, and Plum stays chosen although its index falls
  // from 3 to 2.
  fruit.DeleteItem(-1);
  EXPECT_EQ(form->ValueOf("fruit"), "Plum");
  EXPECT_EQ(AttributeText(fruit, u"ExportValues"), "f\r\na\r\nPlum");

  // New items end the old choice. These two look the same and differ in what they export, so going
  // from the first to the second is a real change, which the shown text alone would hide. The file
  // must get 2.
  fruit.SetItems({Text("twin"), Text("twin")}, {Text("1"), Text("2")});
  EXPECT_EQ(form->ValueOf("fruit"), "");
  fruit.SetSelectedIndices(std::vector{0});
  fruit.SetSelectedIndices(std::vector{1});
  EXPECT_THAT(form->SavedFields(), Contains("fruit=2@2"));

  // A field with an edit box also takes text that is no item, and such a value doesn't go when the
  // items do.
  fruit.SetAttribute(u"EditBox", true);
  EXPECT_EQ(form->Fill("fruit", "typed"), S_OK);
  fruit.ClearItems();
  EXPECT_EQ(form->ValueOf("fruit"), "typed");
}

TEST(FieldValues, APasswordIsNeitherShownNorStored) {
  const auto form = TestForm::MakeOrder();
  (*form)["order.name"].SetAttribute(u"Password", true);
  form->Fill("order.name", "sesame");
  // The program can still read the password while the document is open; the page, the description
  // and the file can't have it.
  EXPECT_EQ(form->ValueOf("order.name"), "sesame");
  EXPECT_THAT(form->GetPageText(0), HasSubstr("******"));
  EXPECT_THAT(form->Widget("order.name").Describe().text, IsEmpty());
  // Without compression and object streams the whole file can be searched. Otherwise a password in
  // a packed stream would be missed.
  const std::string file = RunCommand("qpdf --qdf --object-streams=disable " +
                                      ShellQuote(form->SaveChecked()) + " - | strings")
                               .output;
  EXPECT_THAT(file, HasSubstr("(******)"));
  EXPECT_THAT(file, Not(HasSubstr("sesame")));
  // The undo must bring back the password itself and not the stars that stand for it in the file.
  form->Fill("order.name", "other");
  form->undo.Undo();
  EXPECT_EQ(form->ValueOf("order.name"), "sesame");
}

TEST(FieldValues, AResetTakesAwayTheStarsOfAnEarlierPassword) {
  const auto form = TestForm::MakeOrder();
  (*form)["order.note"].SetAttribute(u"Password", true);
  form->Fill("order.note", "sesame");
  // The file holds stars in place of the password, so after this the stars are what the field has.
  form->OpenFile(form->SaveChecked());
  form->undo.Clear();
  form->GetForm().ResetForm(Text("order.note"));
  EXPECT_THAT(form->GetPageText(0), Not(HasSubstr("***")));
  // The reset is one step, and undoing it brings back the stars, as the password is no longer
  // known.
  form->undo.Undo();
  EXPECT_THAT(form->GetPageText(0), HasSubstr("******"));
  // An empty password must not leave stars in the file, not even those from before.
  form->Fill("order.note", "");
  form->OpenFile(form->SaveChecked());
  EXPECT_THAT(form->GetPageText(0), Not(HasSubstr("***")));
  form->undo.Clear();
  // There is nothing left to take away now, so this reset must not add a step.
  form->GetForm().ResetForm(Text("order.note"));
  EXPECT_EQ(form->undo.GetUndoLevels(), 0u);
}

TEST(FieldScripts, ValidateCalculateAndFormat) {
  const auto form = TestForm::MakeOrder();
  AddScripts(*form);
  // The script refuses the value before it is stored, so the old price stays and nothing is
  // calculated.
  EXPECT_EQ(form->Fill("price", "-1"), E_ABORT);
  EXPECT_EQ(form->ValueOf("price"), "2");
  EXPECT_EQ((*form)["price"].SetAttribute(u"Value", u"5"), S_OK);
  // The change of price runs the calculation: 3 * 5 = 15. The file has the plain 5, while the page
  // shows what the format script made of it.
  EXPECT_THAT(form->SavedFields(), IsSupersetOf({"price=5@3", "total=15@3"}));
  EXPECT_THAT(form->GetPageText(2), HasSubstr("5 EUR"));
  // A calculated value can't be replaced by hand.
  EXPECT_NE(form->Fill("total", "16"), S_OK);
  EXPECT_EQ(form->ValueOf("total"), "15");
  form->undo.Undo();

  form->undo.Undo();
  // The undo puts back the old values and runs no scripts. With a calculation, the old price 2
  // would give 6 here.
  EXPECT_EQ(form->ValueOf("total"), "");
  // In the design state scripts don't run: the price that was refused before is taken, and total
  // stays empty.
  form->SetReportState(qvReportDoc::ReportState::qvReportStateDesign);
  EXPECT_EQ(form->Fill("price", "-1"), S_OK);
  EXPECT_EQ(form->ValueOf("total"), "");
}

TEST(FieldScripts, ScriptsThatCallEachOtherOrDestroyTheFormComeToAnEnd) {
  const auto form = TestForm::MakeOrder();
  int runs = 0;
  // Each run fills the field whose scripts are running, with a new number each time so that it
  // isn't skipped as no change. Unchecked, this would never end.
  const auto count_on = [&](qvFieldEvent&) { form->Fill("price", std::to_string(++runs)); };
  form->scripts = {{"check", count_on}, {"money", count_on}, {total_script, count_on}};
  form->Fill("price", "100");
  EXPECT_LT(runs, 20);

  // The script throws away the fields while one of them is still being set. The call must get back
  // to its caller without using what is gone.
  form->scripts = {{total_script, [&](qvFieldEvent&) { form->InitBlank(); }}};
  EXPECT_EQ((*form)["price"].SetAttribute(u"Value", u"7"), S_OK);
  EXPECT_EQ(form->GetForm().ListFields().size(), 0u);
}

TEST(FieldScripts, AKeystrokeIsReadBackWithinItsLimits) {
  const auto form = TestForm::MakeOrder();
  auto& price = dynamic_cast<qvTextFieldWidget&>((*form)["price"]);
  // The script refuses an x and otherwise goes beyond what it may do: too long a change, another
  // value, and a selection that is past the end and the wrong way round.
  form->scripts["key"] = [&](qvFieldEvent& event) {
    EXPECT_EQ(event.target, &price.GetField());
    event.result = event.change.GetAt(0) != u'x';
    event.change.AppendA("0000000");
    event.value = Text("not the script's to change");
    event.selection_start = 99;
    event.selection_end = 1;
  };
  qvFieldEvent event{.value = Text("123"), .change = Text("9")};
  EXPECT_TRUE(price.FireKeystroke(event));
  // The selection is limited to the three characters and put in order, which gives 1 to 3.
  // Replacing these two leaves one character, so of the six that fit, five remain for the change:
  // "90000". The value stays as it was.
  EXPECT_EQ(event.value.ToUTF8() + " " + event.change.ToUTF8(), "123 90000");
  EXPECT_EQ(std::pair(event.selection_start, event.selection_end), std::pair(1, 3));
  event.change = Text("x");
  EXPECT_FALSE(price.FireKeystroke(event));
}

TEST(FieldScripts, TheOrderOfCalculationFollowsTheActions) {
  const auto form = TestForm::MakeOrder();
  const auto order = [&] { return qvJoinLines(form->GetForm().GetCalculationNames()).ToUTF8(); };
  const qvRef<qvAction> action = qvAction::CreateByType(qvObjectTypeActionJavaScript, form.get());
  dynamic_cast<qvJavaScriptAction&>(*action).SetScript(Text("greet"));
  form->scripts["greet"] = [](qvFieldEvent& event) { event.value = Text("Hello"); };
  qvFieldEx& note = *form->FindFieldByFullName(Text("order.note"));
  // The names of the events are case sensitive, and an unknown one is refused. Setting the right
  // one also enters the field in the order of calculation.
  EXPECT_FALSE(note.SetAction("calculate", action));
  EXPECT_TRUE(note.SetAction("Calculate", action));
  form->GetForm().Calculate();
  EXPECT_EQ(form->ValueOf("order.note"), "Hello");
  form->GetForm().SetCalculationPlace(Text("order.note"), 0);
  EXPECT_EQ(order(), "order.note\r\ntotal");
  EXPECT_EQ(form->GetForm().GetCalculationPlace(Text("unknown")), 1);

  // The order is saved with the form. The fields are made anew here, so they are looked up by name
  // from now on.
  form->OpenFile(form->SaveChecked());
  EXPECT_EQ(order(), "order.note\r\ntotal");
  (*form)["order.note"].SetAttribute(u"CalculateAction", qvRef<qvObject>());
  EXPECT_EQ(order(), "total");
  form->undo.Undo();
  // The field must be back at its place before total, not at the end where a newly set action
  // would put it.
  EXPECT_EQ(order(), "order.note\r\ntotal");
}

TEST(FormData, WhatWasUndoneIsSavedAsItCame) {
  const auto form = TestForm::MakeOrder();
  // Pictures that are made while saving would count as differences. So they are made first, and
  // the file that is read back here is what the end is compared with.
  form->Fill("order.note", "so that all widgets have pictures");
  form->OpenFile(form->SaveChecked());
  const auto before = form->folder / "before.pdf";
  // The next save writes to the same name, so the file is put aside.
  std::filesystem::copy(form->folder / "saved.pdf", before);

  // Values, looks, position, export values, items and a name that needs a new parent are all
  // changed, so that each kind of undo has its part.
  form->Fill("order.name", "Bob");
  form->Fill("size", "large");
  (*form)["order.note"].SetAttribute(u"BackColor", 255);
  (*form)["order.note"].SetAttribute(u"Hidden", 1);
  (*form)["gift"].SetAttribute(u"Right", 9000);
  (*form)["size.1"].SetAttribute(u"ExportValues", u"huge");
  (*form)["fruit"].SetAttribute(u"Items", u"Fig");
  (*form)["price"].SetAttribute(u"Name", u"cost.net");
  // The changes must have reached the file, or the comparison at the end would have nothing to
  // prove.
  EXPECT_THAT(form->SavedFields(), IsSupersetOf({"size=/huge@2", "cost.net=2@3"}));
  while (form->undo.Undo()) {
  }
  // Both files are compared and not the objects in memory, as these may keep traces that are only
  // written.
  EXPECT_THAT(ComparePDF({before}, {form->SaveChecked()}), IsEmpty());
}

TEST(FormData, IsExportedResetAndImportedAgain) {
  const auto form = TestForm::MakeOrder();
  AddScripts(*form);
  // The values have what the formats must guard: letters beyond Latin, quotes and brackets, a line
  // break and several chosen items.
  const std::pair<const char*, const char*> values[] = {{"order.name", "Ωμέγα (\"x\")"},
                                                        {"order.note", "two\r\nlines"},
                                                        {"size", "large"},
                                                        {"fruit", "Apple\r\nPear"},
                                                        {"gift", "Wrapped"},
                                                        {"price", "4"}};
  for (const auto& [name, value] : values)
    form->Fill(name, value);
  std::filesystem::path data = form->folder / "data.fdf", table = form->folder / "data.txt";
  // Exported before price becomes a password, as all six values are wanted back from it.
  ASSERT_EQ(form->GetForm().ExportToFDF(data, {}), S_OK);
  (*form)["price"].SetAttribute(u"Password", true);
  form->GetForm().ExportToText(
      table, {.names = {Text("order"), Text("price"), Text("total")}, .without_passwords = true});
  // "order" stands for the fields below it, and price is left out as a password. A value with a
  // line break is put in quotes, one that merely has quotes inside is not. The total is 3 * 4 =
  // 12.
  EXPECT_EQ(ReadText(table),
            "order.name\torder.note\ttotal\r\nΩμέγα (\"x\")\t\"two\r\nlines\"\t12");
  // The folder isn't there, so the file can't be made, and the caller must be told.
  table = form->folder / "no" / "folder.txt";
  EXPECT_EQ(form->GetForm().ExportToText(table, {}), E_FAIL);

  // This reaches the fields below "order" and no others, so size stays. The field goes back to its
  // default, which is Nobody and not the Ada it was opened with.
  form->GetForm().ResetForm(Text("order"));
  EXPECT_EQ(form->ValueOf("order.name") + form->ValueOf("size"), "Nobodylarge");
  form->GetForm().ResetForm();
  // Off comes from size, nothing from fruit, and 0 from total, which is calculated again after the
  // reset from a price without a number.
  EXPECT_EQ(form->ValueOf("size") + form->ValueOf("fruit") + form->ValueOf("total"), "Off0");

  ASSERT_TRUE(form->Merge(qvBasicStream::Owning(ReadFileBytes(data)), 0));
  for (const auto& [name, value] : values)
    EXPECT_EQ(form->ValueOf(name), value);
  EXPECT_THAT(form->GetPageText(0), HasSubstr("Ωμέγα"));
  // The import set many fields, and one undo must take back all of them.
  form->undo.Undo();
  EXPECT_EQ(form->ValueOf("order.name") + form->ValueOf("gift"), "NobodyOff");
}

TEST(FormData, AFilledHybridLosesItsOtherDescription) {
  // The second description is in two parts that are the same stream, so it reads as that stream
  // twice.
  const auto form = TestForm::Make("/Fields [10 0 R] /XFA [(a) 11 0 R (b) 11 0 R]", {"10 0 R"},
                                   {"/Subtype /Widget /T (a) /FT /Tx /Rect [0 0 99 20]",
                                    "<< /Length 4 >>\nstream\n<x/>\nendstream"});
  form->OpenFile(form->SaveChecked());
  EXPECT_EQ(AttributeText(*form, u"XFADump"), "<x/><x/>");
  form->Fill("a", "new");
  // Saving the filled form leaves the other description out of the file, because it would
  // contradict the new value. The document itself must keep it, since the undo makes it valid
  // again.
  form->SaveChecked();
  form->undo.Undo();
  form->SaveChecked();
  EXPECT_EQ(AttributeText(*form, u"XFADump"), "<x/><x/>");
  form->Fill("a", "new");
  form->OpenFile(form->SaveChecked());
  EXPECT_EQ(AttributeText(*form, u"XFADump"), "");
}

}  // namespace
