// Fields, widgets and pages stay in step, whatever is done to them and undone.
#include <gmock/gmock.h>

#include <ctime>

#include "pdf/document/catalog.h"
#include "report/fields/form.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/tab_order.h"
#include "report/objects/actions/action.h"
#include "report/pages/report_page.h"
#include "tests/report/fields/test_form.h"
#include "tests/report/test_document.h"
#include "tests/support/spent_page.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using Undoable = qvReportDoc::Undoable;

// "name@1 name@2": where the saved file has which widget.
std::string Places(TestForm& form) {
  std::string places;
  // The first '=' and the last '@' are the cuts, so a value that has these signs itself does no
  // harm: "a=x@y@2" gives "a@2 ". Each entry ends with a space, the last one too, and the expected
  // texts have to do the same.
  for (const std::string& field : form.SavedFields())
    places += field.substr(0, field.find('=')) + field.substr(field.rfind('@')) + ' ';
  return places;
}

TEST(FieldTree, NamesLeadToFieldsAndWidgetsWithoutOtherPages) {
  const auto form = TestForm::MakeOrder();
  // Drawing the first page may load that page alone. The object of a field on the third page must
  // still be unread afterwards, which is why this comes before any search by name.
  form->RenderPageToImage(0, {});
  EXPECT_EQ(form->CountKnownPages(), 1);
  EXPECT_EQ(form->Pdf().GetSource()->GetObject(20), nullptr) << "a field of the third page";

  // The number at the end picks a widget of the field, from 0. The search has to load the second
  // page to find this one, but stops there: two pages are known, not three.
  EXPECT_EQ(form->Widget("order.note.1").GetPage(), 1);
  EXPECT_EQ(form->CountKnownPages(), 2);
  EXPECT_EQ(AttributeText((*form)["order.note.1"], u"HorzAlign"), "3");
  EXPECT_EQ(AttributeText((*form)["order.note"], u"ObjectType"), "55");
  EXPECT_EQ(AttributeText((*form)["size.0"], u"JSType"), "radiobutton");
  // In turn: a number past the two widgets, an empty part in the middle and at the end, a last
  // part without its parent, a name in the wrong case, and no name.
  for (const char* const name : {"order.note.2", "order..name", "order.", "name", "Price", ""})
    EXPECT_EQ(form->GetForm().FindFieldOrWidget(Text(name), qvForm::Search::Pages), nullptr)
        << name;
  EXPECT_THAT(form->FieldNames(),
              ElementsAre("order.name", "order.note", "size", "fruit", "gift", "price", "total"));
  // From "order" this gathers the fields at the ends of the tree, order.name and order.note. The
  // three widgets that these two have are not counted.
  std::vector<qvFieldEx*> below;
  form->FindFieldByFullName(Text("order"))->CollectTerminalFields(below);
  EXPECT_EQ(below.size(), 2u);
}

TEST(FieldTree, OneOfVeryManyWidgetsIsFoundAndGoesAndComesBack) {
  constexpr int count = 1500;
  std::string kids;
  // Place 0 is kept for the field, as objects count from 10: the field is 10 and widget i is 11 +
  // i. Its text is set after the loop, when the list of kids is complete.
  std::vector<std::string> objects{""};
  for (int i = 0; i < count; ++i) {
    kids += std::to_string(11 + i) + " 0 R ";
    objects.push_back("/Subtype /Widget /Parent 10 0 R /Rect [0 0 9 9]");
  }
  objects[0] = "/T (a) /FT /Tx /Kids [" + kids + "]";
  const auto form = TestForm::Make("/Fields [10 0 R]", {kids}, objects);
  // Takes the widget by its place on the page, without a search by name, so that the two ways can
  // be compared. The page lists the same kids in the same order as the field, so one index serves
  // for both.
  const auto at = [&](int index) {
    return static_cast<qvFieldWidget*>(form->GetPage(0)->GetObjects()[std::size_t(index)].get());
  };
  EXPECT_EQ(at(1234)->GetName(), Text("a.1234"));
  EXPECT_EQ(&form->Widget("a.1234"), at(1234));
  // The widgets behind number 7 move down by one, on the page and in the field: what was 1234 is
  // now 1233 in both. An index that was remembered from before the deletion would be wrong here.
  form->DeleteObject(form->Widget("a.7"), Undoable::Yes);
  EXPECT_EQ(at(1233)->GetField().GetWidgetCount(), count - 1u);
  EXPECT_EQ(at(1233)->GetField().FindWidgetIndex(*at(1233)), 1233);
  // The widget must come back at its old place and not at the end, or those behind it would keep
  // their lowered numbers.
  form->undo.Undo();
  EXPECT_EQ(at(1234)->GetField().FindWidgetIndex(*at(1234)), 1234);
}

// Processor time, where it grew with the square of the repetitions.
TEST(FieldTree, AFileMayNameOneFieldVeryOften) {
  std::string fields, chosen, items;
  for (int i = 0; i < 100'000; ++i) {
    fields += "10 0 R ";
    items += '(' + std::to_string(i) + ')';
  }
  // The clock starts when the long strings are ready, so that what is measured is the opening and
  // the questions to the form.
  const std::clock_t start = std::clock();
  const auto form =
      TestForm::Make("/Fields [" + fields + "] /CO [" + fields + "]", {"10 0 R"},
                     {"/Subtype /Widget /T (a) /FT /Ch /Ff 2097152 /Rect [0 0 9 9] /Opt [" + items +
                      "] /V [" + items + "]"});
  EXPECT_EQ(form->FieldNames(), std::vector<std::string>{"a"});
  form->GetForm().SetCalculationNames(std::vector{Text("a")});
  EXPECT_EQ(form->GetForm().GetCalculationNames().size(), 1u);
  // The numbers 0 to 99999 have 10 + 180 + 2700 + 36000 + 450000 = 488890 digits, and the 99999
  // line breaks between them have two characters each: 488890 + 199998 = 688888.
  EXPECT_EQ(form->ValueOf("a").size(), 688'888u);
  EXPECT_LT(std::clock() - start, 15 * CLOCKS_PER_SEC);
}

TEST(FieldTree, SaysWhenNotAllPagesCouldBeSearched) {
  const auto form =
      TestForm::Make("/Fields []", {"10 0 R"}, {"/Subtype /Widget /T (a) /FT /Tx /Rect [0 0 9 9]"});
  // The form doesn't list the field, so it can be found through its page alone. This object has to
  // live during the search, which then finds nothing and reports one error instead of passing the
  // field off as absent.
  const SpentPage work;
  EXPECT_FALSE(form->FindFieldByFullName(Text("a")));
  EXPECT_EQ(form->GetErrors().size(), 1u);
}

TEST(FieldTree, WhatIsWrongInAFileIsMended) {
  // "fields" goes into the form's list and "annotations" into that of the one page; the objects
  // count from 10. "filled" is the name that must lead to the field after mending.
  struct Case {
    const char *what, *fields, *annotations;
    std::vector<std::string> objects;
    const char *filled, *places;
  };
  const std::string widget = "/Subtype /Widget /Rect [0 0 99 20] ";
  // In "listed twice" the form names the widget 11 before its parent 10, and the parent names it
  // as a kid two times; still it may appear once, as a.b. In "a ring" the fields a and b are each
  // other's parent and kid, and the ring is cut so that b is on top, hence b.c. Namesakes stay two
  // widgets but share one value.
  const Case cases[] = {
      {"not listed", "", "10 0 R", {widget + "/T (a) /FT /Tx"}, "a", "a@1 "},
      {"no parent", "10 0 R", "11 0 R", {"/T (a) /FT /Tx /Kids [11 0 R]", widget}, "a", "a@1 "},
      {"no kid", "10 0 R", "11 0 R", {"/T (a) /FT /Tx", widget + "/Parent 10 0 R"}, "a", "a@1 "},
      {"listed twice",
       "11 0 R 10 0 R null",
       "11 0 R",
       {"/T (a) /FT /Tx /Kids [11 0 R 11 0 R]", widget + "/T (b) /Parent 10 0 R"},
       "a.b",
       "a.b@1 "},
      {"a ring",
       "10 0 R",
       "12 0 R",
       {"/T (a) /Parent 11 0 R /Kids [11 0 R]", "/T (b) /Parent 10 0 R /Kids [10 0 R 12 0 R]",
        widget + "/T (c) /FT /Tx /Parent 11 0 R"},
       "b.c",
       "b.c@1 "},
      {"its own kid",
       "10 0 R",
       "10 0 R",
       {widget + "/T (a) /FT /Tx /Kids [10 0 R] /Parent 10 0 R"},
       "a",
       "a@1 "},
      {"the type in the widget",
       "10 0 R",
       "11 0 R",
       {"/T (a) /Kids [11 0 R]", widget + "/FT /Tx /V (old) /Parent 10 0 R"},
       "a",
       "a@1 "},
      {"namesakes",
       "10 0 R 11 0 R",
       "10 0 R 11 0 R",
       {widget + "/T (a) /FT /Tx", widget + "/T (a) /FT /Tx"},
       "a",
       "a@1 a@1 "},
  };
  for (const Case& one : cases) {
    // Drawing makes the widgets from the page, and filling looks for them from the form. Whichever
    // comes first, the mended tree must be the same.
    for (const bool is_drawn_first : {false, true}) {
      SCOPED_TRACE(one.what);
      const auto form = TestForm::Make("/Fields [" + std::string(one.fields) + "]",
                                       {one.annotations}, one.objects);
      if (is_drawn_first) form->RenderPageToImage(0, {});
      EXPECT_EQ(form->Fill(one.filled, "filled"), S_OK);
      EXPECT_THAT(form->GetPageText(0), HasSubstr("filled"));
      if (std::string_view(one.what) != "a ring") {  // which leaves a field without widgets
        EXPECT_EQ(Places(*form), one.places);
      }
      // This covers the ring too, whose places are not compared. For the namesakes it shows that
      // both widgets got the value, though one name was filled.
      EXPECT_THAT(form->SavedFields(), testing::Each(HasSubstr("=filled@")));
    }
  }
}

TEST(FieldTree, AFieldWhoseWidgetNoPageHasStillTakesValues) {
  const auto form = TestForm::Make("/Fields [10 0 R]", {""}, {"/Subtype /Widget /T (a) /FT /Tx"});
  EXPECT_EQ((*form)["a"].SetAttribute(u"Value", u"kept"), S_OK);
  // The object is field and widget in one, but no page lists it. So it counts as a field with a
  // value and has no widget number 0, even when the pages are searched.
  EXPECT_EQ(form->GetForm().FindFieldOrWidget(Text("a.0"), qvForm::Search::Pages), nullptr);
  form->OpenFile(form->SaveChecked());
  EXPECT_EQ(form->ValueOf("a"), "kept");
}

TEST(FieldTree, EveryChangeIsSavedUndoneAndDoneAgain) {
  // The inner function copies the name, because it runs long after this one has returned. The name
  // may lead to a widget or to a field with others below it; both are deleted through their common
  // base.
  const auto remove = [](const char* name) {
    return [=](TestForm& form) {
      form.DeleteObject(dynamic_cast<qvPDFObject&>(form[name]), Undoable::Yes);
    };
  };
  const auto set = [](const char* name, const char16_t* attribute, AttributeValue value) {
    return [=](TestForm& form) { EXPECT_EQ(form[name].SetAttribute(attribute, value), S_OK); };
  };
  // The places are kept by page, so that each case can say which part changes. "size" is there
  // twice for its two buttons.
  const std::string first = "order.name@1 order.note@1 ";
  const std::string second = "order.note@2 size@2 size@2 fruit@2 gift@2 ";
  const std::string third = "price@3 total@3 ";
  struct Case {
    const char* what;
    std::function<void(TestForm&)> change;
    std::string places;
  };
  // Deleting the second page moves the third up, so price and total change from @3 to @2. A widget
  // that is given another name leaves its field and gets its own, while order.note keeps the
  // widget on the second page. If the new name exists, as when total becomes order.name, the
  // widget joins that field, and the old name goes together with its calculation.
  const Case cases[] = {
      {"one of two widgets", remove("order.note.0"), "order.name@1 " + second + third},
      {"a calculated field", remove("total"), first + second + "price@3 "},
      {"a field with those below", remove("order"), "size@2 size@2 fruit@2 gift@2 " + third},
      {"a page", [](TestForm& form) { form.DeletePage(1, Undoable::Yes); },
       first + "price@2 total@2 "},
      {"a duplicate", [](TestForm& form) { form.DuplicatePage(2); },
       first + second + third + "price@4 total@4 "},
      {"a new widget",
       [](TestForm& form) {
         // There is no "order.to" yet, so a parent has to be made between "order" and the new
         // field. The undo must take that away as well.
         form.Add(qvObjectTypeField, "order.to.city", {9, 9, 99, 29});
       },
       first + "order.to.city@1 " + second + third},
      {"the name of a parent", set("order", u"Name", u"new.o"),
       "new.o.name@1 new.o.note@1 new.o.note@2 size@2 size@2 fruit@2 gift@2 " + third},
      {"leaving a field", set("order.note.0", u"Name", u"own"),
       "order.name@1 own@1 " + second + third},
      {"joining a field", set("total", u"Name", u"order.name"),
       first + second + "price@3 order.name@3 "},
      {"flattening", set("total", u"Annotation", false), first + second + "price@3 "},
  };
  for (const Case& one : cases) {
    SCOPED_TRACE(one.what);
    const auto form = TestForm::MakeOrder();
    // Values and a changed export value are set before the picture of the form is taken, so that
    // an undo which restores the tree but loses these is noticed.
    form->Fill("order.note", "note");
    form->Fill("size", "large");
    (*form)["size"].SetAttribute(u"ExportValues", u"little");
    const std::vector<std::string> before = form->SavedFields(), names = form->FieldNames();
    one.change(*form);
    EXPECT_EQ(Places(*form), one.places);
    // "total" is the one calculated field, so the count is 1 or 0, which is what the comparison on
    // the right turns into. A duplicated page has two widgets of it but still one name.
    EXPECT_EQ(form->GetForm().GetCalculationNames().size(),
              one.places.find("total") != one.places.npos);
    // One step must take back the whole change, even where it touched a page and several fields.
    form->undo.Undo();
    EXPECT_EQ(form->SavedFields(), before);
    EXPECT_EQ(form->FieldNames(), names);
    EXPECT_EQ(form->GetForm().GetCalculationNames().size(), 1u);
    EXPECT_EQ(form->Widget("order.note.0").GetPage(), 0);
    EXPECT_EQ(form->ValueOf("size"), "large");
    // The redo works on the objects that the undo brought back, so it would fail if these were not
    // properly tied to their fields and pages again.
    form->undo.Redo();
    EXPECT_EQ(Places(*form), one.places);
  }
}

TEST(FieldTree, AFieldThatWentIntoAnotherComesBackItself) {
  const auto form = TestForm::MakeOrder();
  const std::vector<std::string> names = form->FieldNames();
  // This reference keeps the field alive after it has lost its last widget. Without it the address
  // could be given to a new field, and the comparison at the end would prove nothing.
  const qvRef<qvFieldEx> held(form->FindFieldByFullName(Text("order.note")));
  // With one widget left, the name "order.note" leads to that widget, which can then join price.
  // Each of the two changes needs its own undo.
  form->DeleteObject(form->Widget("order.note.0"), Undoable::Yes);
  (*form)["order.note"].SetAttribute(u"Name", u"price");
  form->undo.Undo();
  form->undo.Undo();
  EXPECT_EQ(form->FieldNames(), names);
  // The same object must be back in the tree and not a new field with the same name, since others
  // may still hold the old one.
  EXPECT_EQ(&form->Widget("order.note.0").GetField(), held.get());
  EXPECT_EQ(form->Widget("order.note.0").GetPage(), 0);
}

TEST(FieldTree, NamesThatCantBeAreRefused) {
  const auto form = TestForm::MakeOrder();
  // In turn: no name, an empty part, a field of another kind, a parent with fields below it, a
  // place below a field that has a value itself, and a place below the field's own name.
  for (const char16_t* const name : {u"", u"a..b", u"gift", u"order", u"total.part", u"price.net"})
    EXPECT_EQ((*form)["price"].SetAttribute(u"Name", name), E_INVALIDARG);
  // order.note has two widgets, so the name leads to the field itself. A single widget may join
  // another field by its name, but a whole field may not.
  EXPECT_EQ((*form)["order.note"].SetAttribute(u"Name", u"price"), E_INVALIDARG);
  qvFieldEx& price = *form->FindFieldByFullName(Text("price"));
  EXPECT_EQ(price.SetAttribute(u"Name", u""), E_INVALIDARG);
  // What is refused must not leave a step behind that undoes nothing.
  EXPECT_EQ(form->undo.GetUndoLevels(), 0u);
  // New fields aren't refused for their name. One that is taken gets a number at its end, without
  // a dot, as "order.note.1" would mean a widget. Without a name a field gets one made up from its
  // type.
  EXPECT_EQ(form->Add(qvObjectTypeField, "order.note", {}).GetName().ToUTF8(), "order.note1");
  EXPECT_EQ(form->Add(qvObjectTypeField, "", {}).GetName().ToUTF8(), "qvField1");
}

TEST(FieldTree, CopiesOfButtonsExportWhatTheirOriginalsDo) {
  const auto form = TestForm::MakeOrder();
  form->DuplicatePage(1);
  // The buttons were small, large and their copies small, large. Without the first, large, small,
  // large are left, and the copies must still know their export values after the file has been
  // read anew.
  form->DeleteObject(form->Widget("size.0"));
  form->OpenFile(form->SaveChecked());
  EXPECT_EQ(AttributeText((*form)["size"], u"ExportValues"), "large\r\nsmall\r\nlarge");
  // Filling the field by its name checks the copy of the box as well, which is widget 1.
  form->Fill("gift", "Wrapped");
  EXPECT_EQ(form->Widget("gift.1").Describe().value, 1);
}

TEST(FieldTree, FieldsAndWidgetsOfADeletedPageSayOnceThatTheyGo) {
  const auto form = TestForm::MakeOrder();
  // Both are taken as pointers to the common base, because OnFormObjectDestroyed notes that
  // address, and a pointer to the derived class may differ from it. They are compared later but
  // not followed, as the objects are gone by then.
  const void* const widget = static_cast<qvPDFObject*>(&form->Widget("gift"));
  const void* const field = static_cast<qvPDFObject*>(form->FindFieldByFullName(Text("gift")));
  // order.note has another widget on the first page, so its field has to outlive the deletion. A
  // weak reference shows that without keeping it alive itself.
  const qvWeak<qvFieldEx> staying(form->FindFieldByFullName(Text("order.note")));
  form->DeletePage(1, Undoable::No);
  // A widget belongs to its page and to its field, and a field goes with its last widget, so each
  // could easily be reported twice or not at all.
  EXPECT_EQ(std::ranges::count(form->destroyed, widget), 1);
  EXPECT_EQ(std::ranges::count(form->destroyed, field), 1);
  EXPECT_TRUE(staying);
}

TEST(FieldTree, JoinedFormsKeepTheirFieldsApart) {
  for (const bool merges : {false, true}) {
    const auto form = TestForm::MakeOrder(), other = TestForm::MakeOrder();
    const qvRef<qvFieldEx> held(form->FindFieldByFullName(Text("price")));
    // The widget is loaded before the forms are joined, so that the new name must also reach
    // objects that exist already.
    form->Widget("price");
    other->Fill("price", "9");
    form->SetAttribute(u"AppendMergeOptions", 3);
    // Merging lays the other document over this one from the first page, so its price is on page 3
    // too. Appending puts its pages behind: 3 + 3 = 6.
    ASSERT_TRUE(merges ? form->Merge(*other, 0) : form->Append(*other));
    EXPECT_EQ(held->SetAttribute(u"Value", u"5"), S_OK);
    EXPECT_EQ(held->GetWidget(0), &(*form)["A.price"]);
    EXPECT_THAT(form->SavedFields(),
                IsSupersetOf({"A.price=5@3", merges ? "B.price=9@3" : "B.price=9@6"}));

    int runs = 0;
    // The scripts are found by their exact text. Two runs therefore mean that the name inside each
    // script got the same prefix as its field; a script that still asks for 'price' would not be
    // counted.
    for (const char* const script :
         {"getField('A.price') + ' price'", "getField('B.price') + ' price'"})
      form->scripts[script] = [&](qvFieldEvent&) { ++runs; };
    form->GetForm().Calculate();
    EXPECT_EQ(runs, 2);
  }
}

TEST(FieldTree, ARecordBringsAWidgetWithItsFieldIntoAnotherDocument) {
  const auto form = TestForm::MakeOrder();
  form->Fill("fruit", "Apple\r\nPear");
  form->Fill("size", "large");
  (*form)["fruit"].SetAttribute(u"TextFont", u"Courier,9,700");
  (*form)["fruit"].SetAttribute(u"BackColorArray", AttributeValue::Floats{3, 0, 0, 1, 0});
  const auto other = qvMakeRef<TestForm>();
  for (const char* const name : {"fruit", "size.1", "price"}) {
    qvFieldWidget& original = form->Widget(name);
    const qvRef<qvPDFObject> copy = other->AddObjectFromStream(form->WriteObject(original));
    ASSERT_TRUE(copy);
    for (const Attribute& row : original.GetAttributeTable().Rows()) {
      // These three depend on where the widget is, and the copy is in another document and on
      // another page.
      if (row.Name == u"Name" || row.Name == u"Page" || row.Name == u"JSRect") continue;
      AttributeValue wanted, found;
      original.GetAttribute(row, wanted);
      copy->GetAttribute(row, found);
      // An action is an object that belongs to its document, so the two can't be equal. It is
      // enough that both widgets have one or neither has.
      const auto* const action = wanted.As<qvRef<qvObject>>();
      EXPECT_TRUE(action ? !*action == !found.Take<qvRef<qvObject>>() : wanted == found)
          << name << ' ' << qvString::FromWide(row.Name).ToUTF8();
    }
  }
  // Everything lands on the first page of the new document. The button alone there is on under its
  // export value, whereas in the order form its state is called 1.
  EXPECT_THAT(other->SavedFields(), ElementsAre("fruit=[a,p]@1", "size=/large@1", "price=2@1"));
}

TEST(FieldTree, TheTabKeyGoesThroughWhatCanBeFilled) {
  const auto form = TestForm::MakeOrder();
  (*form)["size"].SetAttribute(u"Hidden", 1);
  // Each step goes on from where the last one stopped, and so does the next call of this function.
  const auto walk = [&](int steps, bool backwards) {
    std::string names;
    while (steps-- > 0)
      names += qvNextTabObject(*form, backwards)->GetName().ToUTF8() + ' ';
    return names;
  };
  // Six widgets can be filled, and the seventh step begins again at the first. "size" is left out
  // because it is hidden, and so is the calculated "total".
  EXPECT_EQ(walk(7, false), "order.name order.note.0 order.note.1 fruit gift price order.name ");
  // The box moves up above the other widgets of its page. Once the order follows the position, it
  // comes before order.note.1 and is therefore the last of the four steps backwards from
  // order.name.
  form->Widget("gift").Move(0, -5000);
  form->SetAttribute(u"AutoTabOrder", 1);
  EXPECT_EQ(walk(4, true), "price fruit order.note.1 gift ");
}

TEST(FormTree, LookingAtWidgetsWithoutAFormChangesNothing) {
  const auto widget = [](int number, const char* value) {
    return "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/Rect[10 10 90 30]/Parent " +
           std::to_string(number) + " 0 R/V(" + value + ")>>";
  };
  // Each widget names itself as its parent, which must not send a search upwards round in circles.
  const auto form = TestForm::Make("", {"10 0 R 11 0 R"}, {widget(10, "one"), widget(11, "two")});
  form->Pdf().GetCatalog().AcroForm.Clear();
  const auto values = [&] {
    std::string all;
    // Asks the widgets on the page and not the names, because the two are both called "a" and a
    // name would lead to one value.
    for (const qvRef<qvPDFObject>& object : form->GetPage(0)->GetObjects())
      all += dynamic_cast<qvFieldWidget&>(*object).GetField().GetValue().ToUTF8();
    return all;
  };
  EXPECT_EQ(values(), "onetwo");
  // Reading the values made field objects in memory, but the saved file must not get a form from
  // that.
  EXPECT_THAT(RunCommand("pdfinfo " + ShellQuote(form->SaveChecked())).output,
              testing::ContainsRegex("Form: +none"));
  // Filling does need a form, and in it the two become one field, so both show the new value. The
  // undo must part them again, each with the value that it had.
  ASSERT_EQ(form->Fill("a", "new"), S_OK);
  EXPECT_EQ(values(), "newnew");
  ASSERT_TRUE(form->undo.Undo());
  EXPECT_EQ(values(), "onetwo");
}

TEST(FormTree, AnAppendedFormDoesNotHaveTheOtherDrawnAnew) {
  const auto widget = [](const char* name) {
    return std::string(
               "<</Type/Annot/Subtype/Widget/FT/Tx/Rect[10 10 90 30]/DA(/Helv 9 Tf)/V(hello)/T") +
           name + ">>";
  };
  const auto form = TestForm::Make("/Fields[10 0 R]", {"10 0 R"}, {widget("(a)")});
  // The appended form asks for its fields to be drawn anew by whoever opens it. Taken over, that
  // would also hold for the first form's fields.
  ASSERT_TRUE(form->Append(
      *TestForm::Make("/Fields[10 0 R]/NeedAppearances true", {"10 0 R"}, {widget("(b)")})));
  // In this layout the streams and objects are readable, so that the text of the file can be
  // searched.
  const std::string saved =
      RunCommand("qpdf --qdf " + ShellQuote(form->SaveChecked()) + " -").output;
  // In place of the request, the file has to bring finished pictures, which neither widget came
  // with.
  EXPECT_THAT(saved, AllOf(testing::Not(testing::HasSubstr("NeedAppearances true")),
                           testing::HasSubstr("/AP")));
}

}  // namespace
