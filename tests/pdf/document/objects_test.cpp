// The document's own dictionaries: bookmarks, names, the form, layers, attachments, metadata.
#include <gmock/gmock.h>

#include <chrono>

#include "pdf/document/conformance/output_intent.h"
#include "pdf/document/forms/fdf.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/document/metadata/file_specification.h"
#include "pdf/document/metadata/metadata.h"
#include "pdf/syntax/reading/source.h"
#include "tests/pdf/document/load_all.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/files.h"
#include "tests/support/make_pdf.h"
#include "tests/support/readers.h"

namespace fs = std::filesystem;

namespace {

// A saved copy, in which an independent reader found nothing wrong.
struct SavedCopy {
  // Saves, checks and reopens in this order, so a test that goes on with copy sees what was
  // written and not the objects in memory. folder must be declared before path, which is built
  // from it, and copy comes last so that it is destroyed before the folder.
  explicit SavedCopy(qvPDFDocument& document) : path(folder / "copy.pdf") {
    EXPECT_TRUE(document.Save(path));
    ExpectSoundPDF(path);
    EXPECT_EQ(copy.OpenFile(path), PDFOpenResult::Opened);
  }
  TemporaryFolder folder;
  fs::path path;
  OpenedPDF copy;
};

std::string MakePages(const std::string& catalog_keys, std::vector<std::string> objects = {}) {
  // These four go in front, so the pages are objects 3 and 4 and whatever a test passes in is
  // numbered from 5 on.
  objects.insert(objects.begin(),
                 {"<</Type/Catalog/Pages 2 0 R" + catalog_keys + ">>",
                  "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 100 200]>>",
                  "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R>>"});
  return MakePDF(objects);
}

// "One>2 (Two>1 Three>-)": titles, numbers of the pages they lead to, and what is below.
std::string Describe(qvPDFDocument& document, qvPDFBookmark& item) {
  std::string text;
  for (const qvRef<qvPDFBookmark>& child : item.GetChildren()) {
    // The index counts from 0; a bookmark that leads nowhere gives no_page and is shown as a dash.
    const std::size_t page = document.GetPageIndex(child->GetDestinationPage());
    text += (text.empty() ? "" : " ") + child->Title.ToUTF8() + ">" +
            (page == qvPDFDocument::no_page ? "-" : std::to_string(page + 1));
    const std::string below = Describe(document, *child);
    if (!below.empty()) text += " (" + below + ")";
  }
  return text;
}

TEST(Bookmarks, AreReadAndEdited) {
  // The bookmarks name their places in different ways: A by an array, B by a name in the catalog's
  // Dests, C by a GoTo action whose string is found through the tree nodes 10 and 11. D uses ring,
  // which stands for itself and so yields no page. D's Next leads back to A, where reading has to
  // stop.
  OpenedPDF document(MakePages(
      "/Outlines 5 0 R/Dests<</here[4 0 R/Fit]/ring/ring>>/Names<</Dests 10 0 R>>",
      {"<</Type/Outlines/First 6 0 R/Last 9 0 R/Count 3>>",
       "<</Title(A)/Parent 5 0 R/Next 7 0 R/Dest[3 0 R/XYZ 10 20 null]>>",
       "<</Title(B)/Parent 5 0 R/Prev 6 0 R/Next 9 0 R/First 8 0 R/Last 8 0 R/Count -1/Dest/here>>",
       "<</Title(C)/Parent 7 0 R/A<</S/GoTo/D(there)>>>>",
       "<</Title(D)/Parent 5 0 R/Prev 7 0 R/Next 6 0 R/Dest/ring>>",  // and so on in a ring
       "<</Kids[11 0 R]>>", "<</Limits[(there)(there)]/Names[(there)<</D[3 0 R/FitH 5]>>]>>"}));
  qvPDFBookmark& root = *document.GetCatalog().Outlines.Get();
  EXPECT_EQ(Describe(document, root), "A>1 B>2 (C>1) D>-");
  qvPDFDestination& place = *root.GetChildren()[0]->GetDestination();
  // Coordinates are in twentieths of a point: 10 reads as 200, and 800 below means 40 points. A
  // null parameter reads as no value, not as 0.
  EXPECT_EQ(place.GetXYZLeft(), 200);
  EXPECT_EQ(place.GetParameter(2), std::nullopt);
  place.SetTop(800);

  auto item = qvMakeRef<qvPDFBookmark>(qvString::FromUTF8("N\xC3\xA4"));
  item->SetDestination(document.GetPagePtr(1), 20, 40);
  root.GetChildren()[1]->AddChild(item, 0);
  // B was closed, with Count -1. Once open it shows both its children, so without D the root
  // counts A, B, the new bookmark and C, which makes the 4 checked at the end.
  root.GetChildren()[1]->SetOpen(true);
  root.RemoveChild(2);
  const std::string edited = "A>1 B>2 (N\xC3\xA4>2 C>1)";
  EXPECT_EQ(Describe(document, root), edited);
  SavedCopy saved(document);
  qvPDFBookmark& copy = *saved.copy.GetCatalog().Outlines.Get();
  EXPECT_EQ(Describe(saved.copy, copy), edited);
  EXPECT_EQ(copy.GetChildren()[0]->GetDestination()->GetXYZTop(), 800);
  qvPDFCoreObject plain;
  plain.Read(*saved.copy.GetSource(), copy.GetSourceNumber());
  EXPECT_EQ(plain.Get("Count").ToInteger(), 4);
}

TEST(Trees, AreCutIntoNodesAndFoundAgain) {
  OpenedPDF document(
      MakePages("/Names<</Dests<</Names[(b)[3 0 R/Fit]]>>/Other 5 0 R>>", {"(kept)"}));
  qvPDFTree& names = document.GetCatalog().Names->GetDests();
  // With b from the file that makes 1001 names, and 1000 after the removal. The FitH parameter
  // repeats the number in the name, so a lookup that lands on the wrong entry is noticed.
  for (int i = 0; i < 1000; ++i) {
    auto destination = qvMakeRef<qvPDFDestination>();
    destination->Set(document.GetPagePtr(1), "FitH", {double(i)});
    names.Set("name " + std::to_string(i), qvVariant::Object(destination));
  }
  names.Remove("name 7");
  auto numbers = qvMakeRef<qvPDFTree>();
  // Integer keys, a negative one among them, make this a number tree. In the copy it is an object
  // of its own and is loaded by its number.
  numbers->Set(-5, qvVariant::Integer(1));
  numbers->Set(3, qvVariant::Text(qvString::FromBytes("three")));
  document.GetCatalog().Set("Numbers", qvVariant::Object(numbers));

  SavedCopy saved(document);
  EXPECT_EQ(saved.copy.GetCatalog().Names->GetDests().GetEntries().size(), 1000u);
  EXPECT_EQ(qvFindDestination(saved.copy, "name 500")->GetParameter(0), 500);
  EXPECT_EQ(qvFindDestination(saved.copy, "name 500")->GetPage(), saved.copy.GetPagePtr(1));
  EXPECT_EQ(qvFindDestination(saved.copy, "b")->GetPage(), saved.copy.GetPagePtr(0));
  EXPECT_EQ(qvFindDestination(saved.copy, "name 7"), nullptr);
  const auto number_tree = saved.copy.GetSource()->Load<qvPDFTree>(
      saved.copy.GetCatalog().Get("Numbers").GetNumber(), "Tree");
  EXPECT_EQ(number_tree->Find(3).Bytes(), "three");
  EXPECT_EQ(number_tree->Find(-5).ToInteger(), 1);
  EXPECT_TRUE(number_tree->Find(4).IsEmpty());
}

TEST(Trees, HaveKeysThatAreObjectsOfTheirOwn) {
  // The keys are references: 5 and 6 hold the names, 7 and 8 the page indexes. They have to be
  // resolved before they are compared, or "a" would not be found for removal.
  OpenedPDF document(
      MakePages("/Names<</Dests<</Names[5 0 R[3 0 R/Fit]6 0 R[4 0 R/Fit]]>>>>"
                "/PageLabels<</Nums[7 0 R<</S/r>>8 0 R<</S/D>>]>>",
                {"(a)", "(b)", "0", "1"}));
  qvPDFTree& names = document.GetCatalog().Names->GetDests();
  names.Remove("a");
  EXPECT_EQ(qvFindDestination(document, "b")->GetPage(), document.GetPagePtr(1));
  // The second page goes to the front. The name b still leads to it, now at index 0, and the
  // labels move along with their pages: r stood at 0 and is found at 1.
  document.MovePage(1, 0);
  SavedCopy saved(document);
  EXPECT_EQ(qvFindDestination(saved.copy, "b")->GetPage(), saved.copy.GetPagePtr(0));
  const auto labels = saved.copy.GetSource()->Load<qvPDFTree>(
      saved.copy.GetCatalog().Get("PageLabels").GetNumber(), "Tree");
  EXPECT_TRUE((*labels->Find(1).GetDictionary())["S"].IsName("r"));
}

TEST(Bookmarks, GetANewRootWhereTheOldOneIsAStream) {
  // The root keeps its keys in the dictionary of a stream. Adding a bookmark or appending the
  // document must keep One and write a root without a body. bare has two pages already, so the
  // first page of other becomes its third, hence One>3.
  const std::string file =
      MakePages("/Outlines 5 0 R", {MakeStream("", "/First 6 0 R/Last 6 0 R/Count 1"),
                                    "<</Title(One)/Parent 5 0 R/Dest[3 0 R/Fit]>>"});
  OpenedPDF document(file), other(file), bare(MakePages(""));
  ASSERT_TRUE(document.AddBookmark(2, qvString::FromBytes("Two"), 0, 0, 0));
  ASSERT_TRUE(bare.AppendDocument(other));
  for (const auto& [one, titles] :
       {std::pair(&document, "One>1 Two>2"), std::pair(&bare, "One>3")}) {
    SavedCopy saved(*one);
    qvPDFBookmark& root = *saved.copy.GetCatalog().Outlines.Get();
    EXPECT_FALSE(root.FindBody());
    EXPECT_EQ(Describe(saved.copy, root), titles);
  }
}

TEST(Trees, EndWhereAListStandsInItself) {
  // Object 5 is a list whose one node names 5 again as its Kids. The name in it must be counted
  // once and the walk must end.
  OpenedPDF document(
      MakePages("/Names<</Dests<</Kids 5 0 R>>>>", {"[<</Kids 5 0 R/Names[(a)[3 0 R/Fit]]>>]"}));
  EXPECT_EQ(document.GetCatalog().Names->GetDests().GetEntries().size(), 1u);
}

constexpr const char* form_keys = "/AcroForm<</Fields[5 0 R 8 0 R]/DA(/F 9 Tf)>>";
// MakePages numbers these from 5 on: 5 is a with its kids 6 and 7, 8 is check, and 9 is the
// appearance that both widgets use.
const std::vector<std::string> form_objects = {
    "<</T(a)/FT/Tx/Ff 2/Q 1/Kids[6 0 R 7 0 R]>>",
    "<</T(b)/Parent 5 0 R/V(old)/Type/Annot/Subtype/Widget/Rect[0 0 9 9]/AP<</N 9 0 R>>>>",
    "<</T(c)/Parent 5 0 R/Ff 0/Q 0>>",
    "<</T(check)/FT/Btn/V/Off/AS/Off/Subtype/Widget/Rect[0 0 9 9]/AP<</N<</Yes 9 0 R>>>>>>",
    MakeStream("", "/Subtype/Form/BBox[0 0 9 9]")};

TEST(Fields, InheritAndTakeFormData) {
  OpenedPDF document(MakePages(form_keys, form_objects));
  qvPDFAcroFormDictionary& form = *document.GetCatalog().AcroForm.Get();
  qvPDFAcroFormField& b = *form.FindField(qvString::FromBytes("a.b"));
  EXPECT_EQ(b.GetFullName().ToUTF8(), "a.b");
  // b has none of these keys itself: type, flags and justification come from a, the default
  // appearance from the form. c sets flags and justification to 0, which must count as a value and
  // hide the 2 and the 1 of a.
  EXPECT_EQ(b.GetFieldType(), "Tx");
  EXPECT_EQ(b.GetFieldFlags(), 2u);
  EXPECT_EQ(b.GetJustification(), 1);
  EXPECT_EQ(b.GetDefaultAppearance(), "/F 9 Tf");
  const qvPDFAcroFormField& c = *form.Fields.Get(0)->FindByFullName(qvString::FromBytes("a.c"));
  EXPECT_EQ(c.GetFieldFlags(), 0u);
  EXPECT_EQ(c.GetJustification(), 0);
  EXPECT_EQ(form.FindField(qvString::FromBytes("a.d")), nullptr);

  // Three values: one for a.b, kept in a stream, one for a.x, which the form doesn't have, and one
  // for check. Two of them find their field, so Import returns 2.
  OpenedPDF data(std::string("%FDF-1.2\n1 0 obj\n<</FDF<</Fields[<</T(a)/Kids[<</T(b)/V 2 0 R>>"
                             "<</T(x)/V(none)>>]>><</T(check)/V/Yes>>]>>>>\nendobj\n2 0 obj\n") +
                 MakeStream("new") + "\nendobj\ntrailer\n<</Root 1 0 R>>\n%%EOF\n");
  ASSERT_EQ(data.result, PDFOpenResult::Opened);
  EXPECT_EQ(form.Import(*data.GetCatalog().FDF.Get()), 2u);
  auto parent = qvMakeRef<qvPDFAcroFormField>();
  parent->T = qvString::FromBytes("top");
  // The field is hung below top before it leaves Fields, so something holds it throughout. Its
  // kids take the longer name with them, as top.a.b shows.
  parent->AddKid(qvRef<qvPDFAcroFormField>(form.Fields.Get(0)));
  form.Fields.RemoveAt(0);
  form.Fields.Add(parent);

  SavedCopy saved(document);
  qvPDFAcroFormDictionary& copy = *saved.copy.GetCatalog().AcroForm.Get();
  EXPECT_TRUE(copy.NeedAppearances);
  qvPDFAcroFormField& filled = *copy.FindField(qvString::FromBytes("top.a.b"));
  EXPECT_EQ(filled.GetValue().PDFText().ToUTF8(), "new");
  // The appearance of b still showed the old text and is dropped; NeedAppearances asks the viewer
  // for a new one. check keeps its appearance, as its state is chosen by AS.
  EXPECT_TRUE(filled.AP.IsEmpty());
  qvPDFAcroFormField& check = *copy.FindField(qvString::FromBytes("check"));
  EXPECT_EQ(check.AS, "Yes");
  EXPECT_FALSE(check.AP.IsEmpty());
}

TEST(Fields, DontRepeatLongTextsWithoutEnd) {
  std::string options;
  for (int i = 0; i < 100; ++i)
    options += "5 0 R ";
  // Opt names a text of a million characters 100 times, and objects 7 to 99 are a chain of 93
  // fields with 2000 characters each. In full that would be 100 million characters of options and
  // 186,000 of name; both must be cut short.
  std::vector<std::string> objects{MakeStream(std::string(1'000'000, 'a')),
                                   "<</T(top)/Kids[7 0 R]/Opt[" + options + "]>>"};
  for (int number = 7; number < 100; ++number)
    objects.push_back("<</T(" + std::string(2000, 'a') + ")/Parent " + MakeReference(number - 1) +
                      "/Kids[" + MakeReference(number + 1) + "]>>");
  OpenedPDF document(MakePages("/AcroForm<</Fields[6 0 R]>>", objects));
  // The deepest field: its name runs through the whole chain, and its options are inherited from
  // 6.
  const auto field = document.GetSource()->Load<qvPDFAcroFormField>(99, "AcroFormField");
  EXPECT_LT(field->GetFullName().GetLength(), 10'000);
  EXPECT_LT(field->GetOptions().GetCount(), 20u);
}

TEST(Layers, AreShownAsTheirConfigurationSays) {
  OpenedPDF document(MakePages("/OCProperties<</OCGs[5 0 R 6 0 R]/D<</OFF[6 0 R]>>>>",
                               {"<</Type/OCG/Name(on)>>", "<</Type/OCG/Name(off)>>"}));
  qvPDFOptionalContentPropertiesDictionary& layers = *document.GetCatalog().OCProperties.Get();
  const auto is_visible = [&](const std::string& membership) {
    qvPDFProperties properties;
    qvPDFCoreObject values;
    // Parsed on its own first, then read with the document's source, so that 5 0 R means the layer
    // in the document.
    values.ReadText("<</Type/OCMD" + membership + ">>");
    properties.ReadValue(values.GetContent(), document.GetSource());
    return layers.IsVisible(properties);
  };
  const std::string both = "/OCGs[5 0 R 6 0 R]";
  // 5 is on and 6 is off. Without P one visible layer is enough; AllOn fails because of 6, AllOff
  // because of 5, and AnyOff holds because of 6.
  EXPECT_TRUE(is_visible(both));
  EXPECT_FALSE(is_visible(both + "/P/AllOn"));
  EXPECT_TRUE(is_visible(both + "/P/AnyOff"));
  EXPECT_FALSE(is_visible(both + "/P/AllOff"));
  EXPECT_FALSE(is_visible("/OCGs 6 0 R"));
  // VE goes before OCGs: 6 alone would hide the content, but "5 and not 6" is true. In the next
  // line "6 or not 5" is false.
  EXPECT_TRUE(is_visible("/OCGs 6 0 R/VE[/And 5 0 R[/Not 6 0 R]]"));
  EXPECT_FALSE(is_visible("/VE[/Or 6 0 R[/Not 5 0 R]]"));
  // A page may have called the layer by name before.
  layers.GetConfiguration().BaseState = "OFF";
  // OFF names just 6, so BaseState decides about 5 until ON takes it in.
  const auto group = document.GetSource()->Load<qvPDFProperties>(5, "Properties");
  EXPECT_FALSE(layers.IsVisible(*group));
  layers.GetConfiguration().ON.Add(group);
  EXPECT_TRUE(layers.IsVisible(*group));
}

TEST(Attachments, AreEmbeddedAndTakenOut) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "note.txt", "some text");
  OpenedPDF document(MakePages("/Names<<>>"));
  const auto file = qvEmbedFile(folder / "note.txt", qvString::FromBytes("A note"));
  ASSERT_TRUE(file);
  EXPECT_EQ(qvEmbedFile(folder / "missing"), nullptr);
  document.GetCatalog().Names->GetEmbeddedFiles().Set("note", qvVariant::Object(file));

  SavedCopy saved(document);
  EXPECT_EQ(RunCommand("qpdf --show-attachment=note " + ShellQuote(saved.path)).output,
            "some text");
  // No type was passed in, so text/plain has to come from qvEmbedFile.
  EXPECT_THAT(RunCommand("qpdf --list-attachments --verbose " + ShellQuote(saved.path)).output,
              testing::AllOf(testing::HasSubstr("A note"), testing::HasSubstr("text/plain")));
  const auto found = saved.copy.GetCatalog().Names->GetEmbeddedFiles().Load("note");
  auto* const attached = dynamic_cast<qvPDFFileSpecification*>(found.get());
  ASSERT_TRUE(attached && attached->HasEmbeddedFile());
  EXPECT_TRUE(attached->SaveEmbeddedFile(folder / "out.txt"));
  EXPECT_EQ(ReadFileBytes(folder / "out.txt").size(), 9u);
}

TEST(Metadata, ReadsManyItemsInOneGo) {
  std::string items;
  // Half a million closing tags without opening ones. A reader that searched the rest of the text
  // again for each would need quadratic time. Filling the packet is not part of the measured span.
  for (int i = 0; i < 500'000; ++i)
    items += "</rdf:li>";
  qvPDFMetadata metadata;
  metadata.SetPacket("<dc:creator><rdf:li>A</rdf:li><rdf:li>B" + items + "</dc:creator>");
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_EQ(metadata.GetText("dc:creator"), "A, B");
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));
}

TEST(Metadata, SaysWhatTheInformationSays) {
  OpenedPDF document(MakePages(""));
  auto& info = dynamic_cast<qvPDFDocInfo&>(document.GetInfo());
  // The < and & must be escaped in the packet. xmllint undoes that, so the title has to come out
  // as it went in.
  info.Title = qvString::FromUTF8("Caf\xC3\xA9 <1 & 2>");
  info.Author = qvString::FromBytes("Somebody");
  document.SetVersion("1.7");
  document.GetCatalog().OutputIntents.Add(qvCreateDefaultOutputIntent());
  document.GetSaveSettings().conformance = PDFConformance::PDFA;
  document.GetSaveSettings().claim = {.part = 3, .level = "U"};

  SavedCopy saved(document);
  EXPECT_EQ(saved.copy.GetCatalog().Metadata->ReadClaim(), (qvPDFClaim{.part = 3, .level = "U"}));
  const std::string packet = saved.copy.GetCatalog().Metadata->GetPacket();
  WriteFileBytes(saved.folder / "packet.xml", packet);
  const CommandResult title = RunCommand("xmllint --xpath \"string(//*[local-name()='title'])\" " +
                                         ShellQuote(saved.folder / "packet.xml"));
  EXPECT_EQ(title.output, "Caf\xC3\xA9 <1 & 2>\n");
  const Bytes profile =
      *saved.copy.GetCatalog().OutputIntents.Get(0)->DestOutputProfile->GetBody().GetData();
  // An ICC profile has this signature in bytes 36 to 39 of its header.
  EXPECT_EQ(std::string(profile.begin() + 36, profile.begin() + 40), "acsp");

  document.SetVersion("1.5");
  document.GetSaveSettings().claim = {};
  EXPECT_EQ(SavedCopy(document).copy.GetCatalog().Metadata->ReadClaim(), qvPDFClaim());
  // With the claim emptied the metadata was still written but claimed nothing; without conformance
  // the copy has no metadata at all.
  document.GetSaveSettings().conformance = PDFConformance::None;
  EXPECT_TRUE(SavedCopy(document).copy.GetCatalog().Metadata.IsEmpty());
}

}  // namespace
