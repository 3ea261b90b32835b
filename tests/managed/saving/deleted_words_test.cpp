// What was deleted from a page must not stay in the file by what describes or repeats the page.
#include <functional>

#include "tests/managed/sample_page.h"
#include "tests/managed/saving/written_objects.h"

namespace {

using Job = std::function<void(IqvDocument&)>;

// Its words are those of the elements: what a paragraph says, shows and is called.
struct Tagged {
  const char* name;
  Job job;
  // The words that the saved file must lack after the job. The others of the test's list must
  // still be in it, so each case is checked both ways.
  std::vector<std::string> gone;
};

// Objects 3 and 7 are the pages, and the listed ones are numbered from 10 in their order: 11 is
// the chapter, 12 the price, 13 the picture, 14 the paragraph that runs over both pages, 19 the
// one in the form. All references depend on that order, so a new object belongs at the end.
IqvDocument MakeTagged() {
  const auto paragraph = [](const std::string& keys) {
    return "<</Type/StructElem/S/P/P 11 0 R" + keys + ">>";
  };
  // The number ties content to the element that has it in /K. It counts anew in each stream: 0 is
  // used on both pages and in the form, which is why elements also name /Pg or /Stm.
  const auto mark = [](int number, const std::string& content) {
    return "/P<</MCID " + std::to_string(number) + ">>BDC " + content + " EMC ";
  };
  // Mark 0 also holds a bar 0.5 high, at 78 below the baseline at 80. The price's words must go
  // with its text even though this bar was in the same mark.
  return SamplePage{
      .content = mark(0, SampleText(10, 80, "(Price 4711) Tj") + " 10 78 60 .5 re f") +
                 mark(1, "q 20 0 0 20 10 40 cm /Im Do Q") +
                 mark(2, SampleText(10, 20, "(begins here) Tj")) + "/Fm Do",
      .resources = "/XObject<</Im 17 0 R/Fm 18 0 R>>",
      .page_keys = "/StructParents 0",
      .catalog_keys = "/MarkInfo<</Marked true>>/StructTreeRoot 10 0 R",
      .objects = {"<</Type/StructTreeRoot/K 11 0 R/ParentTree 16 0 R>>",
                  "<</Type/StructElem/S/Sect/P 10 0 R/K[12 0 R 13 0 R 14 0 R 19 0 R]/T(chapter)"
                  "/ActualText(all of it)>>",
                  paragraph(
                      "/Pg 3 0 R/K 0/ActualText(says price)/Alt(shows price)/T(called price)"),
                  paragraph("/Pg 3 0 R/K 1/ActualText(says picture)/Alt(shows picture)"),
                  paragraph("/K[15 0 R<</Type/MCR/Pg 7 0 R/MCID 0>>]/ActualText(says both)"
                            "/Alt(shows both)"),
                  "<</Type/MCR/Pg 3 0 R/MCID 2>>",
                  "<</Nums[0[12 0 R 13 0 R 14 0 R]1[14 0 R]2[19 0 R]]>>",
                  MakeStream("\x7F",
                             "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                             "/ColorSpace/DeviceGray"),
                  SampleForm(mark(0, SampleText(100, 80, "(in a form) Tj")), "/StructParents 2"),
                  paragraph("/Pg 3 0 R/K<</Type/MCR/Stm 18 0 R/MCID 0>>/ActualText(says form)"
                            "/Alt(shows form)")},
      .second_content = mark(0, SampleText(10, 50, "(and ends) Tj"))}
      .Open();
}

constexpr IqvObjectType form_of_content{44};  // hosts have no name for it

// Looks at the first page only and gives an empty object if none there has that type.
IqvObject FindFirst(IqvDocument& document, IqvObjectType type) {
  for (const IqvObject& object : document.GetPage(1).Objects())
    if (object.Type() == type) return object;
  return {};
}

// Each case does its job on a new document, compares what is saved, undoes everything and expects
// all words again. A changed text makes /ActualText untrue, in its own element and in the chapter
// above it, while /Alt and /T stay as long as there is a text.
TEST(DeletedWords, AreNoLongerInTheStructure) {
  // Only words in this list are looked for. One that a case spells differently would go unchecked.
  const std::vector<std::string> all = {
      "all of it",     "chapter",   "says price", "shows price", "called price", "says picture",
      "shows picture", "says both", "shows both", "says form",   "shows form"};
  // Turning 4711 into 4171 costs two texts. A lone blank costs four, the same as deleting the
  // object.
  const auto set_text = [](const char* text) {
    return
        [=](IqvDocument& d) { FindText(d.GetPage(1), "Price").Attribute("Text").SetValue(text); };
  };
  // Element 14 has a mark on each page. Deleting either page costs it "says both", which spoke for
  // the whole, but not "shows both", since the other half is still there.
  const Tagged cases[] = {
      {"nothing", [](IqvDocument&) {}, {}},
      {"moved",
       [](IqvDocument& d) {
         FindText(d.GetPage(1), "Price").Attribute("Left").SetValue(900);
         FindFirst(d, qvObjectTypePicture).Attribute("Top").SetValue(50);
       },
       {}},
      {"joined and moved",
       [](IqvDocument& d) {
         d.OptimizeDocument(2);
         FindText(d.GetPage(1), "Price").Attribute("Left").SetValue(900);
       },
       {}},
      {"edited", set_text("Price 4171"), {"all of it", "says price"}},
      {"text",
       [](IqvDocument& d) { FindText(d.GetPage(1), "Price").Delete(); },
       {"all of it", "says price", "shows price", "called price"}},
      {"emptied", set_text(" "), {"all of it", "says price", "shows price", "called price"}},
      {"picture",
       [](IqvDocument& d) { FindFirst(d, qvObjectTypePicture).Delete(); },
       {"all of it", "says picture", "shows picture"}},
      {"form",
       [](IqvDocument& d) { FindFirst(d, form_of_content).Delete(); },
       {"all of it", "says form", "shows form"}},
      {"other page", [](IqvDocument& d) { d.DeletePage(2); }, {"all of it", "says both"}},
      {"page",
       [](IqvDocument& d) { d.DeletePage(1); },
       {"all of it", "says price", "shows price", "called price", "says picture", "shows picture",
        "says both", "says form", "shows form"}}};
  for (const auto& [name, job, gone] : cases) {
    SCOPED_TRACE(name);
    IqvDocument document = MakeTagged();
    const auto expect = [&](const std::vector<std::string>& lost) {
      const std::string saved = ReadWrittenObjects(document);
      for (const std::string& text : all)
        EXPECT_EQ(saved.find(text) == saved.npos, std::ranges::count(lost, text) > 0) << text;
    };
    job(document);
    expect(gone);
    // A job can take several steps, such as two moves, so this goes on until nothing is left to
    // undo.
    while (document.Undo()) {
    }
    expect({});
  }
}

// Saving by pages, appending and duplicating each copy the structure. The small "price" is common
// to all three texts of the deleted paragraph, and "shows picture" proves that a structure was
// written at all.
TEST(DeletedWords, AreInNoOtherFileOfThatDocument) {
  IqvDocument document = MakeTagged();
  FindText(document.GetPage(1), "Price").Delete();
  const auto by_pages = std::make_shared<IqvMemoryStream>();
  ASSERT_TRUE(document.StartSave(by_pages) && document.SavePageNumber(1) &&
              document.SavePageNumber(1) && document.EndSave());
  EXPECT_THAT(ReadWrittenObjects(SavedFile(*by_pages)),
              AllOf(Not(HasSubstr("price")), HasSubstr("shows picture")));
  IqvDocument other = MakePages(1);
  ASSERT_TRUE(other.Append(document));
  EXPECT_THAT(ReadWrittenObjects(other),
              AllOf(Not(HasSubstr("price")), HasSubstr("shows picture")));
  // The duplicate still shows the picture when page 1 is cleared, so the description has to stay.
  // It goes once page 2 is cleared as well.
  ASSERT_TRUE(document.DuplicatePage(1));
  document.GetPage(1).Clear();
  EXPECT_THAT(ReadWrittenObjects(document),
              AllOf(Not(HasSubstr("price")), HasSubstr("shows picture")));
  document.GetPage(2).Clear();
  EXPECT_THAT(ReadWrittenObjects(document), Not(HasSubstr("shows picture")));
}

// As an office program writes them: the structure only says where each is. The page is turned.
TEST(DeletedWords, AreGoneWithPicturesWithoutMarks) {
  // There is no /K, so no mark leads from this element to the content. Its box alone tells which
  // picture it describes.
  const auto figure = [](const std::string& says, const std::string& box) {
    return "<</Type/StructElem/S/Figure/P 10 0 R/Pg 3 0 R/Alt(" + says + ")/A<</O/Layout/BBox[" +
           box + "]>>>>";
  };
  // The boxes are where the matrices put the pictures: 20 0 0 20 10 40 covers 10 40 to 30 60. They
  // count in the page's coordinates before /Rotate 90, so that is where they have to be compared.
  const auto open = [&] {
    return SamplePage{
        .content = "/Artifact BMC q 20 0 0 20 10 40 cm /Im Do Q q 20 0 0 20 150 40 cm /Im Do Q EMC",
        .resources = "/XObject<</Im 13 0 R>>",
        .page_keys = "/StructParents 0/Rotate 90/Annots[14 0 R]",
        .catalog_keys = "/MarkInfo<</Marked true>>/StructTreeRoot 10 0 R",
        .objects =
            {"<</Type/StructTreeRoot/K[11 0 R 12 0 R 15 0 R]/ParentTree<</Nums[1 15 0 R]>>>>",
             figure("first", "10 40 30 60"), figure("second", "150 40 170 60"),
             MakeStream("\x7F",
                        "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                        "/ColorSpace/DeviceGray"),
             "<</Type/Annot/Subtype/Link/Rect[10 40 30 60]/Contents(linked)/StructParent 1"
             "/A<</S/URI/URI(http://www.example.org)>>>>",
             "<</Type/StructElem/S/Link/P 10 0 R/Pg 3 0 R/K<</Type/OBJR/Obj 14 0 R>>>>"}}
        .Open();
  };
  IqvDocument document = open();
  FindFirst(document, qvObjectTypePicture).Delete();
  EXPECT_THAT(ReadWrittenObjects(document), AllOf(Not(HasSubstr("first")), HasSubstr("second")));
  ASSERT_TRUE(document.Undo());
  EXPECT_THAT(ReadWrittenObjects(document), HasSubstr("first"));
  // The link's words and address are in annotation 14, which is reached from the page and from
  // element 15. Clearing the page has to end both ways.
  IqvDocument cleared = open();
  cleared.GetPage(1).Clear();
  EXPECT_THAT(ReadWrittenObjects(cleared),
              Not(AnyOf(HasSubstr("first"), HasSubstr("second"), HasSubstr("linked"),
                        HasSubstr("example.org"))));
}

// The same words and pictures once more: for readers of XFA, and as they were taken from the web.
TEST(DeletedWords, AreInNoSecondCopyOfTheirPage) {
  const auto expect = [](IqvDocument& document, bool has_form, bool has_web) {
    const std::string saved = ReadWrittenObjects(document);
    EXPECT_EQ(saved.find("/XFA") != saved.npos, has_form);
    for (const char* const key : {"/SpiderInfo", "/IDS", "/URLS"})
      EXPECT_EQ(saved.find(key) != saved.npos, has_web) << key;
  };
  const auto delete_field = [](IqvDocument& d) { d.ObjectByName("name").Delete(); };
  struct Case {
    const char* name;
    Job job;
    // Both flags hold for the file saved right after the job. Once all is undone, both copies are
    // expected again.
    bool keeps_form;
    bool keeps_web;
  };
  // The form's stream writes the digit 4 as &#52;, so it must be decoded before "Price 4711" is
  // found in it. It has "stamp" as the value of an attribute and not as text, so deleting that
  // word leaves the form alone. The web's copy goes with a page of the file, but not with one
  // added a moment before.
  const Case cases[] = {
      {"nothing", [](IqvDocument&) {}, true, true},
      {"moved",
       [](IqvDocument& d) { FindText(d.GetPage(1), "Price").Attribute("Left").SetValue(900); },
       true, true},
      {"text", [](IqvDocument& d) { FindText(d.GetPage(1), "Price").Delete(); }, false, true},
      {"unsaid text", [](IqvDocument& d) { FindText(d.GetPage(1), "stamp").Delete(); }, true, true},
      {"cleared", [](IqvDocument& d) { d.GetPage(1).Clear(); }, false, true},
      {"last field", delete_field, false, true},
      {"page", [](IqvDocument& d) { d.DeletePage(2); }, false, false},
      {"new page", [](IqvDocument& d) { d.AddPage(0), d.DeletePage(1); }, true, true}};
  for (const auto& [name, job, keeps_form, keeps_web] : cases) {
    SCOPED_TRACE(name);
    IqvDocument document =
        SamplePage{
            .content = SampleText(10, 80, "(Price 4711) Tj") + SampleText(10, 50, "(stamp) Tj"),
            .page_keys = "/Annots[10 0 R]",
            .catalog_keys =
                "/AcroForm<</Fields[10 0 R]/XFA 11 0 R>>/SpiderInfo<</V 1>>"
                "/Names<</IDS<</Names[(a)12 0 R]>>/URLS<</Names[(b)12 0 R]>>>>",
            .objects = {"<</Subtype/Widget/FT/Tx/T(name)/Rect[100 10 150 30]>>",
                        MakeStream("<t n='stamp'>Price &#52;711</t>"),
                        "<</Type/SpiderContentSet>>"},
            .second_content = SampleText(10, 50, "(second) Tj")}
            .Open();
    job(document);
    expect(document, keeps_form, keeps_web);
    if (std::string_view(name) == "cleared") continue;  // for good
    while (document.Undo()) {
    }
    expect(document, true, true);
  }
}

// The look, object 12, is reached from the field's /AP and also as /FRM from the form's default
// resources, which would keep it in the file after the field is gone. /Icon is in the same
// resources, but the button's look draws it, so it must survive.
TEST(DeletedWords, SoIsTheLookOfASignature) {
  const std::string look = "/AP<</N 12 0 R>>";
  IqvDocument document =
      SamplePage{.content = SampleText(10, 80, "(page) Tj"),
                 .page_keys = "/Annots[10 0 R 11 0 R]",
                 .catalog_keys =
                     "/AcroForm<</Fields[10 0 R 11 0 R]/SigFlags 3"
                     "/DR<</XObject<</FRM 12 0 R/Icon 13 0 R>>>>>>",
                 .objects = {"<</Subtype/Widget/FT/Sig/T(sign)/Rect[9 9 90 30]/V<</Type/Sig>>" +
                                 look + ">>",
                             "<</Subtype/Widget/FT/Btn/Ff 65536/T(press)/Rect[99 9 150 30]/AP<</N "
                             "14 0 R>>>>",
                             SampleForm("0 0 9 9 re f % by hand"), SampleForm("% an icon"),
                             SampleForm("/Icon Do", "/Resources<</XObject<</Icon 13 0 R>>>>")}}
          .Open();
  EXPECT_THAT(ReadWrittenObjects(document), HasSubstr("by hand"));
  document.ObjectByName("sign").Delete();
  EXPECT_THAT(ReadWrittenObjects(document), AllOf(Not(HasSubstr("by hand")), HasSubstr("an icon")));
  ASSERT_TRUE(document.Undo());
  EXPECT_THAT(ReadWrittenObjects(document), HasSubstr("by hand"));
}

}  // namespace
