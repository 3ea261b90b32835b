/*
 * Joins documents in two ways and checks what becomes of everything that hangs on their pages.
 * AppendDocument puts the pages of another document behind its own, while MergeDocument draws its
 * own pages on those of the other one and ends up with the latter's page count. The Make functions
 * write small documents whose names clash on purpose, and Reopen saves and loads the result, so
 * that most checks see what the file says. Further tests cover page labels, form data and the
 * search for text, which use the same helpers.
 */
#include <gmock/gmock.h>

#include <functional>

#include "pdf/document/catalog.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/joining/catalog_join.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/document/metadata/file_specification.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/hyperlink.h"
#include "pdf/document/pages/content_search.h"
#include "pdf/document/pages/page_overlay.h"
#include "pdf/document/structure/structure.h"
#include "pdf/syntax/reading/source.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/files.h"
#include "tests/support/make_pdf.h"
#include "tests/support/readers.h"

using testing::ElementsAre;

namespace {

// One page whose content is the text, with something of everything that documents have besides
// pages. Two of them clash in all names.
std::string MakeRich(const std::string& text, const std::string& font) {
  // Objects are numbered by their place in the list: 3 is the page, 4 its content, 6 the bookmark,
  // 8 the field, 9 the layer, 11 the structure element, 12 and 13 the links. One link uses the
  // name tree with the string (here), the other the older Dests dictionary with the name /old. The
  // text comes back in titles, values and names, which shows later from which document a thing
  // came.
  return MakePDF(
      {"<</Type/Catalog/Pages 2 0 R/Names<</Dests<</Names[(here)[3 0 R/Fit]]>>"
       "/EmbeddedFiles<</Names[(note)<</F(note.txt)/UF(" +
           text +
           ")>>]>>>>/Dests<</old[3 0 R/Fit]>>/Outlines 5 0 R/AcroForm 7 0 R"
           "/OCProperties<</OCGs[9 0 R]/D<</OFF[9 0 R]/Order[9 0 R]>>>>"
           "/MarkInfo<</Marked true>>/StructTreeRoot 10 0 R>>",
       "<</Type/Pages/Count 1/MediaBox[0 0 200 100]/Kids[3 0 R]>>",
       "<</Type/Page/Parent 2 0 R/Resources<<>>/StructParents 0/Contents 4 0 R"
       "/Annots[8 0 R 12 0 R 13 0 R]>>",
       MakeStream(text), "<</Type/Outlines/First 6 0 R/Last 6 0 R/Count 1>>",
       "<</Title(" + text + ")/Parent 5 0 R/Dest(here)>>",
       "<</Fields[8 0 R]/DA(/F 9 Tf)/DR<</Font<</F<</Type/Font/BaseFont/" + font + ">>>>>>>>",
       "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/Rect[10 10 50 20]/V(" + text + ")>>",
       "<</Type/OCG/Name(" + text + ")>>",
       "<</Type/StructTreeRoot/K 11 0 R/ParentTree<</Nums[0[11 0 R]]>>>>",
       "<</Type/StructElem/S/P/T(" + text + ")/P 10 0 R/Pg 3 0 R/K 0>>",
       "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest(here)>>",
       "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest/old>>"});
}

std::string ContentOf(qvPDFDocument& document, std::size_t page) {
  const Bytes content = document.GetPagePtr(page)->GetContent();
  return {content.begin(), content.end()};
}

// Saves and opens again, so that what is seen is what stands in the file.
void Reopen(OpenedPDF& document) {
  const TemporaryFolder folder;
  const auto file = folder / "joined.pdf";
  ASSERT_TRUE(document.Save(file));
  ExpectSoundPDF(file);
  const auto bytes = ReadFileBytes(file);
  // The document gets the bytes and not the path, since the folder and its file are gone when this
  // function returns.
  ASSERT_EQ(document.Open(qvBasicStream::Owning(bytes)), PDFOpenResult::Opened);
}

TEST(Merge, AppendsPagesWithAllThatBelongsToThem) {
  OpenedPDF document(MakeRich("one", "Courier"));
  for (const char* text : {"two", "three"}) {
    OpenedPDF other(MakeRich(text, text));
    ASSERT_TRUE(document.AppendDocument(other));
    // The pages move over and are not copied, so the other document is left without any.
    EXPECT_EQ(other.GetPageCount(), 0u);
  }
  // A document cannot be appended to itself, as it would have to give up the pages that it
  // receives.
  EXPECT_FALSE(document.AppendDocument(document));
  Reopen(document);

  const char* const texts[] = {"one", "two", "three"};
  ASSERT_EQ(document.GetPageCount(), 3u);
  qvPDFCatalog& catalog = document.GetCatalog();
  const auto& bookmarks = catalog.Outlines->GetChildren();
  ASSERT_EQ(bookmarks.size(), 3u);
  const auto& layers = catalog.OCProperties->OCGs;
  ASSERT_EQ(layers.GetCount(), 3u);
  qvPDFTree& files = catalog.Names->GetEmbeddedFiles();
  std::vector<std::string> fields;
  for (std::size_t i = 0; i < 3; ++i) {
    SCOPED_TRACE(texts[i]);
    qvPDFPage& page = *document.GetPagePtr(i);
    EXPECT_EQ(ContentOf(document, i), texts[i]);
    EXPECT_EQ(bookmarks[i]->Title.ToUTF8(), texts[i]);
    EXPECT_EQ(bookmarks[i]->GetDestinationPage(), &page);
    for (const std::size_t link : {1, 2}) {
      // Annotation 0 is the field, 1 and 2 are the links. Both names exist in all three documents,
      // so a link that was not renamed along with its target would lead to the first page.
      auto& annotation = dynamic_cast<qvPDFHyperLinkBookmark&>(*page.GetAnnot(link));
      ASSERT_TRUE(annotation.Dest);
      EXPECT_EQ(annotation.Dest->GetPage(), &page);
    }
    auto& field = dynamic_cast<qvPDFAcroFormField&>(*page.GetAnnot(0));
    fields.push_back(field.GetFullName().ToUTF8() + field.DA);
    // The new name must also be the one under which the form finds the field, not just a text on
    // the annotation.
    EXPECT_EQ(catalog.AcroForm->FindField(field.GetFullName()), &field);
    EXPECT_EQ(layers.Get(i)->Name.ToUTF8(), texts[i]);
    // The layer was listed as OFF in its own document and has to stay hidden after joining.
    EXPECT_FALSE(catalog.OCProperties->IsVisible(*layers.Get(i)));
    const auto element = catalog.StructTreeRoot->FindMarkedContent(page, 0);
    ASSERT_TRUE(element);
    EXPECT_EQ(element->T.ToUTF8(), texts[i]);
    EXPECT_EQ(element->GetPage(), &page);
    // A taken name gets the next free number: note, note1, note2. UF tells whose file lies under
    // it.
    const auto file = files.Load(std::string_view(i == 0 ? "note" : i == 1 ? "note1" : "note2"));
    EXPECT_EQ(dynamic_cast<qvPDFFileSpecification&>(*file).UF.ToUTF8(), texts[i]);
  }
  // Fields go on with their own fonts.
  EXPECT_THAT(fields, ElementsAre("name", "name1/F1 9 Tf", "name2/F2 9 Tf"));
}

TEST(Merge, AttachmentsOfOneNameStayApartInWhateverCharactersItStands) {
  const auto make = [](const std::string& name) {
    // F becomes the second character of the name as written: "a" for (a.b), but "F" for <FEFF...>.
    // That tells later which spelling an attachment came with.
    return MakePDF({"<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Names[" + name + "<</F(" +
                        name.substr(1, 1) + ")>>]>>>>>>",
                    "<</Type/Pages/Count 1/MediaBox[0 0 9 9]/Kids[3 0 R]>>",
                    "<</Type/Page/Parent 2 0 R>>"});
  };
  // The argument closes the first entry itself and begins a second one. Its key is a.b again, in
  // UTF-16, so one document holds the same name twice; the second is to be found as a1.b, with the
  // number before the extension.
  OpenedPDF twice(make("(a.b)<</F(b)>><FEFF0061002E0062>"));
  const auto second = twice.FindEmbeddedFile(qvString::FromUTF8("a1.b"));
  EXPECT_TRUE(second && second->F == "a");

  OpenedPDF document(make("(a.b)"));
  for (int i = 0; i < 2; ++i) {
    OpenedPDF other(make("<FEFF0061002E0062>"));
    ASSERT_TRUE(document.AppendDocument(other));
  }
  Reopen(document);
  for (const char* name : {"a.b", "a1.b", "a2.b"}) {
    const auto file = document.FindEmbeddedFile(qvString::FromUTF8(name));
    ASSERT_TRUE(file) << name;
    EXPECT_EQ(file->F, std::string_view(name) == "a.b" ? "a" : "F");
  }
}

// Below the root, readers want a single element.
TEST(Merge, JoinsStructuresToOneDocument) {
  const auto make = [](const std::string& language, const std::string& keys) {
    return MakePDF({"<</Type/Catalog/Pages 2 0 R/Lang(" + language + ")/StructTreeRoot 4 0 R>>",
                    "<</Type/Pages/Count 1/MediaBox[0 0 9 9]/Kids[3 0 R]>>",
                    "<</Type/Page/Parent 2 0 R/Resources<<>>/StructParents 0>>",
                    "<</Type/StructTreeRoot/K 5 0 R>>",
                    "<</S/Document/P 4 0 R/K[6 0 R]" + keys + ">>",
                    "<</S/P/P 5 0 R/Pg 3 0 R/K 0>>"});
  };
  // With the same language and no other keys, the appended Document element dissolves and its
  // paragraph moves up: "P P". In another language it stays as a child and is given that language,
  // which its catalog can no longer tell. With a title it stays too, but needs no language, as
  // "en" already holds for the whole document.
  const struct {
    std::string language, keys, kids;
  } cases[] = {{"en", "", "P P "}, {"de", "", "P Document(de) "}, {"en", "/T(x)", "P Document() "}};
  for (const auto& [language, keys, kids] : cases) {
    OpenedPDF document(make("en", "")), other(make(language, keys));
    ASSERT_TRUE(document.AppendDocument(other));
    Reopen(document);
    qvPDFStructTreeRoot& root = *document.GetCatalog().StructTreeRoot.Get();
    ASSERT_EQ(root.GetKidCount(), 1u);
    std::string found;
    for (std::size_t i = 0; i < root.GetKid(0)->GetKidCount(); ++i) {
      const qvPDFStructTreeElement& kid = *root.GetKid(0)->GetKid(i);
      found.append(kid.S.View());
      found += kid.S == "Document" ? "(" + kid.Lang.ToUTF8() + ") " : " ";
    }
    EXPECT_EQ(found, kids);
    // Neither file had a parent tree, and both pages the same key.
    for (const std::size_t page : {0, 1}) {
      // Content is looked up by page and number. Both pages came with key 0 and content 0, so
      // without new keys one page would find the other's paragraph.
      const auto owner = root.FindMarkedContent(*document.GetPagePtr(page), 0);
      ASSERT_TRUE(owner);
      EXPECT_EQ(owner->GetPage(), document.GetPagePtr(page));
    }
  }
}

TEST(Merge, JoinsFiles) {
  const TemporaryFolder folder;
  const auto first = folder / "1.pdf";
  WriteFileBytes(first, MakeRich("one", "F"));
  // Also onto one of them.
  ASSERT_TRUE(qvPDFConcatenateFiles(PageClasses(), first, first, first));
  OpenedPDF joined(first);
  EXPECT_EQ(joined.GetPageCount(), 2u);
  // The second input does not exist here, and in the next line the folder of the output does not.
  // Both must be reported as failures.
  EXPECT_FALSE(qvPDFConcatenateFiles(PageClasses(), first, folder / "2.pdf", first));
  EXPECT_FALSE(qvPDFConcatenateFiles(PageClasses(), first, first, folder / "no/3.pdf"));
}

TEST(Merge, TreatsFieldsOfTheSameNameAsAsked) {
  using enum qvPDFDocument::FieldNames;
  // The first name is that of the document's own field, the second that of the appended one. A
  // prefix becomes a parent field, hence the dot in the full name, while renaming adds a number to
  // one side only.
  const struct {
    qvPDFDocument::FieldNames mode;
    const char* names[2];
  } cases[] = {{Keep, {"name", "name"}},          {PrefixOwn, {"A.name", "name"}},
               {PrefixOther, {"name", "B.name"}}, {PrefixBoth, {"A.name", "B.name"}},
               {RenameOwn, {"name1", "name"}},    {RenameOther, {"name", "name1"}}};
  for (const auto& one : cases) {
    OpenedPDF document(MakeRich("one", "F"));
    OpenedPDF other(MakeRich("two", "F"));
    document.AppendDocument(other, one.mode);
    for (std::size_t i = 0; i < 2; ++i) {
      auto& field = dynamic_cast<qvPDFAcroFormField&>(*document.GetPagePtr(i)->GetAnnot(0));
      EXPECT_EQ(field.GetFullName().ToUTF8(), one.names[i]);
    }
  }
}

std::string MakePages(const std::vector<std::string>& texts, const std::string& keys = "",
                      const std::string& catalog_keys = "") {
  std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R" + catalog_keys + ">>", ""};
  std::string kids;
  for (const std::string& text : texts) {
    // Two objects are there before the first page, so it becomes number 3 and its content 4, the
    // next page 5 and 6. The size is read before the page is added, which is why the content is at
    // size plus 2.
    kids += std::to_string(objects.size() + 1) + " 0 R ";
    objects.push_back("<</Type/Page/Parent 2 0 R/Resources<<>>" + keys + "/Contents " +
                      std::to_string(objects.size() + 2) + " 0 R>>");
    objects.push_back(MakeStream(text));
  }
  // The page tree was left empty above to keep its number 2, because its kids are known only now.
  objects[1] = "<</Type/Pages/MediaBox[0 0 200 100]/Count " + std::to_string(texts.size()) +
               "/Kids[" + kids + "]>>";
  return MakePDF(objects);
}

// For each page: its own content, and before it the form that is drawn there.
std::vector<std::string> ReadOverlays(qvPDFDocument& document) {
  std::vector<std::string> pages;
  for (std::size_t i = 0; i < document.GetPageCount(); ++i) {
    std::string text;
    for (const auto& [key, link] : document.GetPagePtr(i)->GetResourceMap().GetLinks()) {
      const auto data = link.Get()->GetBody().GetData();
      text += std::string(data->begin(), data->end()) + '+';
    }
    const std::string content = ContentOf(document, i);
    // The pages drawn upon have content that begins with a percent sign, so what stands before it
    // is the drawing of the form and is cut off. Without such a sign substr would throw.
    pages.push_back(text + content.substr(content.find("%")));
  }
  return pages;
}

TEST(Merge, DrawsPagesOnOthers) {
  // Two pages are drawn on four. By default the third and fourth stay bare; MergeCyclic starts
  // again with the first, and MergeRepeatLast goes on with the second. The text before the plus is
  // the drawn page, the text behind it the page of the other document.
  const struct {
    std::uint32_t options;
    std::vector<std::string> pages;
  } cases[] = {{0, {"xx+%1", "yy+%2", "%3", "%4"}},
               {MergeCyclic, {"xx+%1", "yy+%2", "xx+%3", "yy+%4"}},
               {MergeRepeatLast, {"xx+%1", "yy+%2", "yy+%3", "yy+%4"}}};
  for (const auto& one : cases) {
    OpenedPDF document(MakePages({"xx", "yy"}));
    OpenedPDF other(MakePages({"%1", "%2", "%3", "%4"}));
    ASSERT_TRUE(document.MergeDocument(other, one.options));
    Reopen(document);
    EXPECT_EQ(ReadOverlays(document), one.pages);
  }
}

TEST(Merge, PlacesThePageAsAsked) {
  const std::string shifted = "/MediaBox[36 72 136 122]";
  // The shifted box is 100 by 50 with its corner at 36, 72, so moving it to the origin takes -36
  // and -72. At the top of a page 100 high, its upper edge 122 has to come to 100, which takes
  // -22. Turning by 180 degrees maps 0, 0 to 200, 100 and keeps the page within its box. With
  // MergeOver the other content is wrapped in q and Q, so that its state does not reach the form
  // drawn after it.
  const struct {
    std::uint32_t options;
    std::string keys;
    std::string content;
  } cases[] = {{0, shifted, "\nq 1 0 0 1 -36 -72 cm /Im0 Do Q\n\n%1"},
               {MergeOver, "", "q\n\n%1\n\nQ\nq /Im0 Do Q\n"},
               {MergeAtOrigin, shifted, "\nq 1 0 0 1 -36 -72 cm /Im0 Do Q\n\n%1"},
               {MergeAtTop, shifted, "\nq 1 0 0 1 -36 -22 cm /Im0 Do Q\n\n%1"},
               {MergeTurned, "", "\nq /Im0 Do Q\n\n%1"},
               {MergeTurned, "/Rotate 180", "\nq -1 0 0 -1 200 100 cm /Im0 Do Q\n\n%1"},
               {MergeLayers, "", "\n/OC /OC1 BDC\nq /Im0 Do Q\nEMC\n\n/OC /OC0 BDC\n\n%1\n\nEMC"}};
  for (const auto& one : cases) {
    OpenedPDF document(MakePages({"xx"}, one.keys));
    OpenedPDF other(MakePages({"%1"}));
    ASSERT_TRUE(document.MergeDocument(other, one.options));
    EXPECT_EQ(ContentOf(document, 0), one.content);
    if (!(one.options & MergeLayers)) continue;
    // Optional content came with PDF 1.5, so the version has to rise along with the layers.
    EXPECT_EQ(document.GetVersion(), "1.5");
    const auto& layers = document.GetCatalog().OCProperties->OCGs;
    ASSERT_EQ(layers.GetCount(), 2u);
    EXPECT_EQ(layers.Get(0)->Name.ToUTF8(), "Document-1");
  }
}

// Two pages. The first has a link to the second, and one to the place "here", which lies there too.
std::string MakeLinked(const std::string& content) {
  // Object 6 leads to page 4 directly, 7 through an action and the name. Both documents of the
  // test below use the same name for different pages.
  return MakePDF({"<</Type/Catalog/Pages 2 0 R/Names<</Dests<</Names[(here)[4 0 R/Fit]]>>>>>>",
                  "<</Type/Pages/Count 2/MediaBox[0 0 200 100]/Kids[3 0 R 4 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Resources<<>>/Contents 5 0 R/Annots[6 0 R 7 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Resources<<>>/Contents 5 0 R>>", MakeStream(content),
                  "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest[4 0 R/Fit]>>",
                  "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D(here)>>>>"});
}

TEST(Merge, LinksLeadToTheFirstPageOnWhichTheirsIsDrawn) {
  for (const std::uint32_t options : {0u, std::uint32_t{MergeCyclic}}) {
    OpenedPDF document(MakeLinked("own"));
    OpenedPDF other(MakeLinked("other"));
    other.InsertPage(1, other.CreatePage());  // what leads to its second page goes on to the third
    ASSERT_TRUE(document.MergeDocument(other, options));
    Reopen(document);
    std::vector<std::size_t> pages;
    for (std::size_t i = 0; i < document.GetPageCount(); ++i) {
      for (std::size_t k = 0; k < document.GetPagePtr(i)->GetAnnotCount(); ++k) {
        qvPDFAnnot& link = *document.GetPagePtr(i)->GetAnnot(k);
        auto* const explicit_link = dynamic_cast<qvPDFHyperLinkBookmark*>(&link);
        auto* const go = dynamic_cast<qvPDFActionGoTo*>(link.A.Get());
        ASSERT_TRUE(explicit_link || go);
        const qvPDFDestination* const place =
            explicit_link ? explicit_link->Dest.Get() : go->GetDestination();
        // 99 stands for a link without a destination, which is no valid page here and so fails the
        // comparison.
        pages.push_back(place ? document.GetPageIndex(place->GetPage()) : 99);
      }
    }
    // The result has three pages. On the first, two links of the other document lead to its last
    // page, index 2, and two of the drawn page lead to index 1, where their target is drawn. In
    // cyclic mode the first page is drawn once more on the third, and its two links again lead to
    // index 1, not to a later copy.
    const std::vector<std::size_t> drawn_again(options & MergeCyclic ? 2 : 0, 1);
    std::vector<std::size_t> expected{2, 2, 1, 1};
    expected.insert(expected.end(), drawn_again.begin(), drawn_again.end());
    EXPECT_EQ(pages, expected);
  }
}

// Its field "sum" calls a function that the document's scripts define.
std::string MakeScripted(const std::string& scripts) {
  // The scripts are pairs of a name and an action for the JavaScript name tree. WS is an action of
  // the whole document, which mentions the field by name inside a script. Parentheses are escaped
  // because the scripts stand in PDF strings.
  return MakePDF(
      {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/XFA 5 0 R>>/Names<</JavaScript<<"
       "/Names[" +
           scripts + "]>>>>/AA<</WS<</S/JavaScript/JS(this.getField\\(\"sum\"\\))>>>>>>",
       "<</Type/Pages/Count 1/MediaBox[0 0 200 100]/Kids[3 0 R]>>",
       "<</Type/Page/Parent 2 0 R/Resources<<>>/Annots[4 0 R]>>",
       "<</Type/Annot/Subtype/Widget/FT/Tx/T(sum)/Rect[10 10 50 20]>>", MakeStream("<xdp/>")});
}

TEST(Merge, ScriptsOfBothDocumentsStay) {
  // This script is the same in both documents and is to be kept once. The library differs in its
  // body, so both versions stay, and one gets a new name together with the function in it. The
  // function "no" stands in a comment of the script and must not be taken for a clash.
  const std::string same = "(all)<</S/JavaScript/JS(var one = 1;)>>";
  const auto with_twice = [&](const std::string& body) {
    return MakeScripted(same + "(lib)<</S/JavaScript/JS(function twice\\(x\\) {" + body +
                        "} // function no\\(\\){}\n getField\\(\"sum\"\\);)>>");
  };
  for (const bool is_merge : {false, true}) {
    OpenedPDF document(with_twice("return x;"));
    OpenedPDF other(with_twice("return 2;"));
    std::string log;
    ASSERT_TRUE(is_merge
                    ? document.MergeDocument(other, 0, {}, &log)
                    : document.AppendDocument(other, qvPDFDocument::FieldNames::RenameOther, &log));
    Reopen(document);
    std::string texts;
    qvPDFTree& scripts = document.GetCatalog().Names->GetJavaScript();
    for (const qvPDFTree::Key& key : scripts.GetKeys()) {
      const auto script = scripts.Load(key);
      // 30 characters reach just past the body: "function twice(x) {return x;}" has 29 and a blank
      // follows, while twice1 fills all 30. Hence the blank in one expected text and not in the
      // other.
      texts += key.name + ':' +
               dynamic_cast<qvPDFActionJavascript&>(*script).GetScript().ToUTF8().substr(0, 30) +
               ';';
    }
    // When appending, the document's own script keeps its name. When merging, the one of the other
    // document does, as its pages are the ones drawn upon.
    const std::string first = is_merge ? "2" : "x", second = is_merge ? "x" : "2";
    EXPECT_EQ(texts, "all:var one = 1;;lib:function twice(x) {return " + first +
                         ";} ;lib1:function twice1(x) {return " + second + ";};");
    EXPECT_THAT(log, testing::HasSubstr("\"twice\""));
    EXPECT_THAT(log, testing::Not(testing::HasSubstr("\"no\"")));
    // A description of one form would hide the fields of the other.
    EXPECT_TRUE(document.GetCatalog().AcroForm->XFA.IsEmpty());
    if (is_merge) continue;
    // Fields of the appended document have new names, also for what its document does.
    const auto chain = document.GetCatalog().AA->GetAction("WS")->GetChain();
    // Both documents act before saving, so their actions are chained, the document's own first.
    // The second one must follow its field from sum to sum1.
    ASSERT_EQ(chain.size(), 2u);
    EXPECT_EQ(dynamic_cast<qvPDFActionJavascript&>(*chain[1]).GetScript().ToUTF8(),
              "this.getField(\"sum1\")");
  }
}

// Called i, ii, A-7, A-8.
std::string MakeLabelled() {
  // Two ranges: small Roman numbers from page index 0, and from index 2 decimal ones with the
  // prefix A- that start at 7.
  return MakePages({"1", "2", "3", "4"}, "", "/PageLabels<</Nums[0<</S/r>>2<</S/D/P(A-)/St 7>>]>>");
}

TEST(Merge, LabelsGoWithTheirPages) {
  // A label reads as first page index, style, prefix and start, with what is absent left out.
  // Without its first page the document begins with ii, hence "0 r 2", and the second range moves
  // from 2 to 1. Pages appended without labels get a plain decimal range, "4 D", or they would go
  // on as A-9.
  const struct {
    std::function<void(qvPDFDocument&)> change;
    std::vector<std::string> labels;
  } cases[] = {
      {[](auto& document) { document.RemovePage(0); }, {"0 r 2", "1 D A- 7"}},
      {[](auto& document) { document.MovePage(0, 3); }, {"0 r 2", "1 D A- 7", "3 r"}},
      // A new page goes on with the range before it.
      {[](auto& document) { document.InsertPage(4, document.CreatePage()); }, {"0 r", "2 D A- 7"}},
      {[](auto& document) {
         OpenedPDF other(MakeLabelled()), plain(MakePages({"1", "2"}));
         document.AppendDocument(plain);
         document.AppendDocument(other);
       },
       {"0 r", "2 D A- 7", "4 D", "6 r", "8 D A- 7"}},
      {[](auto& document) {
         // Pages to save are counted from 1, so this writes A-8 and then i.
         document.GetSaveSettings().pages = {4, 1};
       },
       {"0 D A- 8", "1 r"}},
  };
  for (const auto& [change, labels] : cases) {
    OpenedPDF document(MakeLabelled());
    change(document);
    Reopen(document);
    qvPDFLink<qvPDFTree> tree;
    tree.SetOrigin(document.GetSource(), "Tree");
    // The catalog's entry is read as a plain tree, so the test sees the ranges as they stand in
    // the file.
    tree.SetValue(document.GetCatalog().Get("PageLabels"));
    ASSERT_TRUE(tree);
    std::vector<std::string> read;
    for (const auto& [key, value] : tree->GetEntries()) {
      std::string& text = read.emplace_back(std::to_string(key.number));
      for (const char* const name : {"S", "P"}) {
        const qvVariant part = (*value.GetDictionary())[name];
        if (!part.IsEmpty()) text.append(" ").append(part.Bytes());
      }
      if (const auto* const start = value.GetDictionary()->Find("St"))
        text += ' ' + std::to_string(start->ToInteger());
    }
    EXPECT_EQ(read, labels);
  }
}

// The key tables are the measure here: a key added to the catalog or the names dictionary fails
// this test until qvPDFCatalogJoin knows it too. Keys of the latter are looked up with "Names/"
// before them. The entry for the object's own number is no key and is passed over.
TEST(Merge, EachKeyOfTheCatalogIsProvidedFor) {
  for (const DictionaryEntries& key : qvPDFCatalog().GetKeyTable())
    EXPECT_TRUE(key.id == DictionaryEntries::object_id || qvPDFCatalogJoin::Knows(key.name))
        << key.name;
  for (const DictionaryEntries& key : qvPDFNamesDict().GetKeyTable())
    EXPECT_TRUE(key.id == DictionaryEntries::object_id ||
                qvPDFCatalogJoin::Knows("Names/" + std::string(key.name)))
        << key.name;
}

TEST(Merge, FillsInFormData) {
  OpenedPDF document(MakeRich("one", "F"));
  // This is an FDF file, which has field values but no pages. Merging it replaces the value "one"
  // of the field and leaves the page as it was.
  OpenedPDF data(
      std::string("%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(name)/V(filled)>>]>>>>endobj\n"
                  "trailer<</Root 1 0 R>>\n%%EOF\n"));
  ASSERT_EQ(data.result, PDFOpenResult::Opened);
  ASSERT_TRUE(document.MergeDocument(data, 0));
  Reopen(document);
  auto& field = dynamic_cast<qvPDFAcroFormField&>(*document.GetPagePtr(0)->GetAnnot(0));
  EXPECT_EQ(field.GetValue().Bytes(), "filled");
  EXPECT_EQ(ContentOf(document, 0), "one");
}

TEST(ContentSearch, FindsBlocksOfText) {
  // The first page has Hello only inside the data of an inline image, where it must not be found.
  // On the second it is split over Tj and the strings of a TJ array, whose number in between is
  // spacing, and then shown once more by the quote operator.
  OpenedPDF document(MakePages({"BT (no) Tj ET BI /W 1 ID BT (Hello) Tj ET EI",
                                "BT /F 9 Tf 1 0 0 1 72 700 Tm (Hel) Tj [(l) -9 (o)] TJ ET "
                                "BT 1 0 0 1 5 6 Tm (Hello) ' ET"}));
  qvPDFTextPlace place;
  // The place is kept from call to call, and the search goes on behind it. So the same call finds
  // the block at 72, 700, then the one at 5, 6, and then nothing.
  ASSERT_TRUE(qvFindText(document, "Hello", place));
  EXPECT_EQ(place.page, 1u);
  EXPECT_EQ(place.x, 72);
  EXPECT_EQ(place.y, 700);
  ASSERT_TRUE(qvFindText(document, "Hello", place));
  EXPECT_EQ(place.x, 5);
  EXPECT_FALSE(qvFindText(document, "Hello", place));
}

}  // namespace
