// What actions do, when they run, and how they come from the file and go back.
#include <gmock/gmock.h>

#include "report/model/records/record.h"
#include "report/objects/actions/action.h"
#include "tests/report/objects/annotations/annotated_file.h"
#include "tests/report/test_document.h"

namespace {

// The text goes into a PDF literal string as it stands, so an unbalanced parenthesis or a
// backslash in it would change the dictionary around it.
std::string Script(const std::string& text) {
  return "<</S/JavaScript/JS(" + text + ")>>";
}

std::string Link(const std::string& keys) {
  return "/Subtype/Link/Rect[0 0 10 10]" + keys;
}

// The action comes back attached to nothing; it reaches the file only once a caller sets it as an
// attribute of a link, a page, the document or another action.
qvRef<qvObject> MakeScript(qvReportDoc& document, std::u16string_view text) {
  const qvRef<qvObject> action = document.CreateObject(qvObjectTypeActionJavaScript);
  EXPECT_EQ(action->SetAttributeText(u"Script", text), S_OK);
  return action;
}

TEST(Actions, DoWhatTheySay) {
  struct Case {
    std::string keys;
    bool done;
    std::size_t page;
    std::string log = {};
    std::string shown = "01";  // which of the two stamps
  };
  // Object 5 is the third page, so the first case ends on index 2. LastPage goes to 2 and its Next
  // back to 1, while PrevPage on the first page fails. A refused Launch still runs its Next.
  // Object 22 is the second stamp. Layers 8 and 9 form a radio group: toggling 8 on turns 9 off
  // ("10"), unless PreserveRB is false ("11"). In the last case /A wins over /AA/U, so "u" is not
  // logged.
  const Case cases[] = {
      {"/A<</S/GoTo/D[5 0 R/Fit]>>", true, 2},
      {"/Dest/Second", true, 1},
      {"/A<</S/Named/N/LastPage/Next<</S/Named/N/PrevPage>>>>", true, 1},
      {"/A<</S/Named/N/PrevPage>>", false, 0},
      {"/A<</S/URI/URI(b.html)>>", true, 0, "https://a.example/b.html"},
      {"/A<</S/Launch/F(sh)/Next" + Script("then") + ">>", false, 0, "Mouse Up: then; "},
      {"/A<</S/SubmitForm/F(https://a.example)>>", false, 0,
       "The form was not sent to https://a.example"},
      {"/A<</S/Hide/T 22 0 R>>", true, 0, "", "00"},
      {"/A<</S/SetOCGState/State[/Toggle 8 0 R]>>", true, 0, "", "10"},
      {"/A<</S/SetOCGState/State[/ON 8 0 R]/PreserveRB false>>", true, 0, "", "11"},
      {"/A" + Script("a") + "/AA<</U" + Script("u") + ">>", true, 0, "Mouse Up: a; "},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.keys);
    AnnotatedFile file({{Link(c.keys), "/Subtype/Stamp/Rect[0 80 40 100]/AP<</N 6 0 R>>/OC 8 0 R",
                         "/Subtype/Stamp/Rect[60 80 100 100]/AP<</N 6 0 R>>/OC 9 0 R"},
                        "",
                        "/Dests<</Second[4 0 R/Fit]>>/URI<</Base(https://a.example/)>>"});
    EXPECT_EQ(file.Annotation(0).RunScriptEvent(qvObjectEvent::MouseUp), c.done);
    EXPECT_EQ(file.document->GetCurrentPageIndex(), c.page);
    EXPECT_EQ(file.log, c.log);
    const PagePicture shown = file.Shown();
    // The form has its black corner at the top left, so a stamp that shows gives 0 five pixels in
    // from its own corner: x 5 for the first, x 65 for the second. White paper gives something
    // else.
    EXPECT_EQ(std::to_string(shown.At(5, 5) == 0) + std::to_string(shown.At(65, 5) == 0), c.shown);
  }
}

TEST(Actions, HideAndResetFields) {
  // Hide finds the widget by its field name, the reset by its object number, 21. Both come from
  // one click, so this also checks that Next runs after Hide.
  AnnotatedFile file({{Link("/A<</S/Hide/T(name)/Next<</S/ResetForm/Fields[21 0 R]>>>>"),
                       "/Subtype/Widget/Rect[0 80 40 100]/FT/Tx/T(name)/V(typed)/DV(usual)/F 4"},
                      "",
                      "/AcroForm<</Fields[21 0 R]>>"});
  EXPECT_TRUE(file.Annotation(0).RunScriptEvent(qvObjectEvent::MouseUp));
  EXPECT_TRUE(file.Annotation(1).IsHidden());
  EXPECT_EQ(file.Saved("pages/1/Annots/2/V"), "(usual)");
}

TEST(Actions, RunWhenPagesAndDocumentsOpenAndClose) {
  const std::string of_annotation =
      "/AA<</PO" + Script("po") + "/PC" + Script("pc") + "/PV" + Script("pv") + ">>";
  AnnotatedFile file({{Link(of_annotation)},
                      "/AA<</O" + Script("o") + "/C" + Script("c") + ">>",
                      "/OpenAction" + Script("open") + "/Names<</JavaScript<</Names[(a)" +
                          Script("1") + "(b)" + Script("2") + "]>>>>/AA<</WS" + Script("ws") +
                          "/DS" + Script("ds") + "/WC" + Script("wc") + "/WP" + Script("wp") + ">>",
                      "/AA<</O" + Script("o2") + ">>"});
  // Empties the log as it reads it, so each expectation covers only what ran since the one before.
  const auto take = [&] { return std::exchange(file.log, {}); };
  EXPECT_EQ(take(),
            "Document Names JavaScript: 1; Document Names JavaScript: 2; Document Open: open; "
            "Page Open: o; Annot Page Open: po; ");
  file.document->GetPage(0)->FireEvent(qvPageEvent::Visible);
  file.document->SetCurrentPage(1);
  // Told to nobody, this way back runs nothing: neither "o" nor "po" turns up a second time in the
  // log below.
  file.document->SetCurrentPage(0, qvReportDoc::Tell::Nobody);
  EXPECT_EQ(take(), "Annot Page Visible: pv; Annot Page Close: pc; Page Close: c; Page Open: o2; ");
  // Saving is what runs "ws" and "ds", and running them must leave no difference in the
  // annotations or elsewhere in the file.
  EXPECT_EQ(file.SavedChanges(), "");
  EXPECT_EQ(take(), "Document Will Save: ws; Document Did Save: ds; ");

  // The host now answers false for this kind of action. The event then returns false and "wp" does
  // not run: the next log holds only "wc", which comes from InitBlank closing the file.
  file.refused_action = 17;
  EXPECT_FALSE(file.document->FireDocumentEvent(qvDocumentEvent::WillPrint));
  file.document->InitBlank();
  EXPECT_EQ(take(), "Document Will Close: wc; ");
}

TEST(Actions, OfPagesThatOpenEachOtherComeToAnEnd) {
  // Opening the page leads to the other page twice over, and so does closing it. With both pages
  // made like this, each jump sets off more jumps.
  const auto go_twice = [](const std::string& page) {
    const std::string go = "/S/GoTo/D[" + page + " 0 R/Fit]";
    return "/AA<</O<<" + go + "/Next<<" + go + ">>>>/C<<" + go + ">>>>";
  };
  AnnotatedFile file({{}, go_twice("4"), "", go_twice("3")});
  // The main point is that the constructor returns at all. Either of the two pages may be the one
  // where the jumps stop, so only the third is ruled out.
  EXPECT_LT(file.document->GetCurrentPageIndex(), 2u);
}

TEST(Actions, ThatHostsSetGoIntoTheFile) {
  AnnotatedFile file({{Link("/Dest[4 0 R/Fit]/AA<</E" + Script("enter") + ">>")},
                      "",
                      "/AA<</WS" + Script("ws") + ">>"});
  qvReportDoc& document = *file.document;
  qvPDFObject& link = file.Annotation(0);
  AttributeValue value;
  // The link has a /Dest and no /A, yet its destination reads as a mouse up action. Object 4 is
  // the second page, which is "1" counted from zero.
  ASSERT_EQ(link.GetAttribute(u"MouseUpAction", value), S_OK);
  EXPECT_EQ(AttributeText(*value.Take<qvRef<qvObject>>(), u"Page"), "1");

  const qvRef<qvObject> go = document.CreateObject(qvObjectTypeActionGoTo);
  go->SetAttribute(u"Page", 2);
  // The action is listed among its own successors, so whatever walks along Next, such as saving to
  // a record or to the file, has to cope with a circle.
  go->SetAttribute(u"Next", AttributeValue::Objects{MakeScript(document, u"next"), go});
  document.SetModified(false);
  // Setting the value that was just read is no change and must not mark the document as modified.
  ASSERT_EQ(go->GetAttribute(u"Next", value), S_OK);
  go->SetAttribute(u"Next", value);
  EXPECT_FALSE(document.IsModified());
  // As it comes back from a record.
  qvRecordWriter writer;
  go->Save(writer);
  qvRecordReader reader(writer.Bytes(), &document);
  const qvRef<qvObject> loaded = document.CreateObject(qvObjectTypeActionGoTo);
  ASSERT_TRUE(loaded->Load(reader));
  EXPECT_EQ(AttributeText(*loaded, u"Page"), "2");
  link.SetAttribute(u"MouseUpAction", loaded);
  link.SetAttribute(u"MouseDownAction", MakeScript(document, u"down"));
  // The new /A takes the place of /Dest, which goes; a link is not left with both.
  EXPECT_EQ(file.SavedChanges(), "0/A 0/AA 0/Dest");
  // The path leads from Next straight to JS, so Next is one dictionary: the action's mention of
  // itself is not written beside the script.
  EXPECT_EQ(file.Saved("pages/1/Annots/1/A/Next/JS"), "(next)");
  EXPECT_EQ(file.Saved("pages/1/Annots/1/AA/*/JS"), "(enter) (down)");
  // One step for each of the two attributes set on the link; after both, the old /Dest is back as
  // well.
  file.undo.Undo();
  file.undo.Undo();
  EXPECT_EQ(file.SavedChanges(), "");

  // The action is changed in place and not set on the link again, so the link has to notice
  // changes inside the actions it holds.
  link.GetAction(qvObjectEvent::MouseEnter)->SetAttributeText(u"Script", u"changed");
  EXPECT_EQ(file.Saved("pages/1/Annots/1/AA/E/JS"), "(changed)");
  document.GetPage(1)->SetAttribute(u"PageCloseAction", MakeScript(document, u"close"));
  EXPECT_EQ(file.Saved("pages/2/AA/C/JS"), "(close)");
  // An empty reference removes the action, so /AA is left with the DidPrint script alone.
  document.SetAttribute(u"WillSave", qvRef<qvObject>());
  document.SetAttribute(u"DidPrint", MakeScript(document, u"printed"));
  document.SetAttribute(u"OpenAction", go);
  document.SetAttribute(u"NamesJavascript", MakeScript(document, u"named"));
  EXPECT_EQ(file.Saved("Root/AA/*/JS"), "(printed)");
  EXPECT_EQ(file.Saved("Root/OpenAction/S"), "/GoTo");
  // A name tree's list alternates names and values and mutool counts from 1, so entry 2 is the
  // first script.
  EXPECT_EQ(file.Saved("Root/Names/JavaScript/Names/2/JS"), "(named)");
}

}  // namespace
