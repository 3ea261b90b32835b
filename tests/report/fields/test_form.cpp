/*
 * Builds PDF forms from short texts and opens them as a report document that tests can fill in,
 * extend and save. Make writes the file and opens it, and MakeOrder uses it for a form with all
 * the common kinds of fields. The helpers after that find objects and fields by name. Saving goes
 * through SaveChecked, and SavedFields compares what qpdf finds in the file with what this program
 * reads from it. Scripts aren't run but looked up by their text.
 */
#include "tests/report/fields/test_form.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "core/streams/stream.h"
#include "report/document/editing/object_request.h"
#include "report/fields/form.h"
#include "report/pages/report_page.h"
#include "tests/report/pages/test_page.h"
#include "tests/report/test_document.h"
#include "tests/support/make_pdf.h"
#include "tests/support/matches.h"
#include "tests/support/readers.h"

TestForm::TestForm() : qvReportDoc(PageClasses()) {
  // The document is its own container, so what fields ask of their host comes back to this class.
  GetContainer().Set(this);
  InitBlank();
}

qvRef<TestForm> TestForm::Make(std::string_view form_keys, const std::vector<std::string>& pages,
                               const std::vector<std::string>& objects) {
  // Objects are numbered by their place: 1 is the catalog, 2 the page tree, pages begin at 3 and
  // the given objects at 10. That leaves room for seven pages, as an eighth would be overwritten.
  // Texts refer to each other by these numbers.
  NumberedObjects all;
  std::string kids;
  for (std::size_t i = 0; i < pages.size(); ++i) {
    kids += std::to_string(i + 3) + " 0 R ";
    all[i + 3] =
        "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [" + pages[i] + "] >>";
  }
  all[1] =
      "<< /Type /Catalog /Pages 2 0 R /AcroForm << /DA (/Helv 10 Tf 0 g) /DR << /Font << /Helv "
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >> >> >> " +
      std::string(form_keys) + " >> >>";
  all[2] = "<< /Type /Pages /Kids [" + kids + "] /Count " + std::to_string(pages.size()) + " >>";
  // An object that begins with its own brackets is taken as it is, which a stream needs; other
  // texts are only the keys and get their brackets here.
  for (std::size_t i = 0; i < objects.size(); ++i)
    all[i + 10] = objects[i].starts_with("<<") ? objects[i] : "<< " + objects[i] + " >>";
  const std::string file = MakeNumberedPDF(all);
  auto form = qvMakeRef<TestForm>();
  EXPECT_EQ(form->Open(qvBasicStream::Owning({file.begin(), file.end()})), PDFOpenResult::Opened);
  return form;
}

qvRef<TestForm> TestForm::MakeOrder() {
  // Rows are 40 points apart and 30 high, counted from the top: row 0 reaches from 260 to 290 and
  // row 1 from 220 to 250.
  const auto widget = [](int row, const std::string& keys) {
    return "/Type /Annot /Subtype /Widget /F 4 /Rect [20 " + std::to_string(260 - row * 40) +
           " 200 " + std::to_string(290 - row * 40) + "] " + keys;
  };
  const auto script = [](const std::string& key, const std::string& text) {
    return "/" + key + " << /S /JavaScript /JS (" + text + ") >> ";
  };
  // Starts switched off. The name of the state it can take is the only key of its appearance,
  // which is the drawing in object 22.
  const auto button = [&](int row, const std::string& state, const std::string& keys) {
    return widget(row, "/AS /Off /AP << /N << /" + state + " 22 0 R >> >> " + keys);
  };
  // The texts become the objects 10 to 22 in this order, so one put in between shifts all the
  // numbers after it. "order" has a widget for its name on the first page and a note with widgets
  // on the first and the second. The total on the third page is calculated from the price, and the
  // last object is the red square that serves as appearance.
  return Make(
      "/Fields [10 0 R 15 0 R 18 0 R 19 0 R 20 0 R 21 0 R] /CO [21 0 R]",
      {"11 0 R 13 0 R", "14 0 R 16 0 R 17 0 R 18 0 R 19 0 R", "20 0 R 21 0 R"},
      {"/T (order) /FT /Tx /Q 2 /Kids [11 0 R 12 0 R]",
       widget(0,
              "/Parent 10 0 R /T (name) /V (Ada) /DV (Nobody) /Private (kept) /AP << /N 22 0 R >>"),
       "/Parent 10 0 R /T (note) /Kids [13 0 R 14 0 R]", widget(1, "/Parent 12 0 R"),
       widget(0, "/Parent 12 0 R /P 4 0 R"),
       "/T (size) /FT /Btn /Ff 32768 /Opt [(small) (large)] /Kids [16 0 R 17 0 R]",
       button(1, "0", "/Parent 15 0 R"), button(2, "1", "/Parent 15 0 R"),
       widget(3, "/T (fruit) /FT /Ch /Ff 2097152 /Opt [[(a) (Apple)] [(p) (Pear)] (Plum)]"),
       button(4, "Wrapped", "/T (gift) /FT /Btn"),
       widget(0, "/T (price) /FT /Tx /V (2) /MaxLen 6 /AA << " + script("K", "key") +
                     script("V", "check") + script("F", "money") + ">>"),
       widget(1, "/T (total) /FT /Tx /Ff 1 /AA << " + script("C", "getField('price') + ' price'") +
                     ">>"),
       "<< /Subtype /Form /BBox [0 0 1 1] /Length 21 >>\nstream\n1 0 0 rg 0 0 1 1 re "
       "f\nendstream"});
}

qvObject& TestForm::operator[](std::string_view name) {
  qvObject* const found = FindObject(Text(name));
  // Ends the test with the missing name in the message, where a null would crash later on.
  if (!found) throw std::runtime_error("no object " + std::string(name));
  return *found;
}

HRESULT TestForm::Fill(std::string_view name, std::string_view value) {
  qvFieldEx* const field = FindFieldByFullName(Text(name));
  // Takes the full name, such as "order.name"; one that isn't there gives an error instead of
  // ending the test.
  return field ? field->SetAttribute(u"Value", Text(value)) : E_FAIL;
}

std::string TestForm::ValueOf(std::string_view name) {
  qvFieldEx* const field = FindFieldByFullName(Text(name));
  return field ? AttributeText(*field, u"Value") : "no such field";
}

qvFieldWidget& TestForm::Add(ObjectTypeConstants type, std::string_view name, const qvRect& rect,
                             int sub_type) {
  qvRef<qvObject> made;
  EXPECT_EQ(CreateObject({.type = type, .name = Text(name), .sub_type = sub_type}, made), S_OK);
  // The cast throws if the type that was asked for isn't a field widget.
  auto& widget = dynamic_cast<qvFieldWidget&>(*made);
  // The rectangle is given in points and kept in twips, 20 to a point, so 10 becomes 200.
  widget.SetBoundRect(qvRect{rect.left * 20, rect.top * 20, rect.right * 20, rect.bottom * 20});
  return widget;
}

std::filesystem::path TestForm::SaveChecked() {
  // Always the same file, so a later save replaces the earlier one.
  const std::filesystem::path path = folder / "saved.pdf";
  EXPECT_TRUE(SaveFile(path));
  ExpectSoundPDF(path);
  return path;
}

std::vector<std::string> TestForm::SavedFields() {
  const std::filesystem::path path = SaveChecked();
  const CommandResult listing = RunCommand("qpdf --json --json-key=acroform " + ShellQuote(path));
  EXPECT_EQ(listing.status, 0) << listing.output;  // it warns of widgets that no field has
  // Without its line ends, quotes, and the marks of Unicode texts.
  std::string json;
  // Each match skips line ends with their indentation, quotes and "u:" marks, and keeps the text
  // up to the next of them. Joined together, that is one long line.
  for (const auto& part : FindMatches(listing.output, R"((?:\n *|"u:|")*+([^\n"]*))"))
    json += part[0];
  constexpr std::string_view field =
      R"(fullname: (.*?),ischeckbox.*?pageposfrom1: (\d+),.*?value: (.*?)\}[,\]])";
  std::vector<std::string> fields;
  // The page comes before the value in the listing but last in the result, so a name filled in on
  // page 1 reads "order.name=Ada@1".
  for (const auto& part : FindMatches(json, field))
    fields.push_back(part[0] + "=" + part[2] + "@" + part[1]);

  // Opened again by a new form, the file must give the same field names, and the tree of fields
  // must have just as many widgets as qpdf found on the pages.
  const auto saved = qvMakeRef<TestForm>();
  saved->OpenFile(path);
  EXPECT_EQ(saved->FieldNames(), FieldNames());
  std::size_t widgets = 0;
  for (qvPDFAcroFormField* const keys : saved->GetForm().ListFields())
    widgets += keys->GetWidgets().size();
  EXPECT_EQ(widgets, fields.size()) << "the tree has widgets that no page has";
  return fields;
}

std::vector<std::string> TestForm::FieldNames() {
  std::vector<std::string> names;
  for (qvPDFAcroFormField* const keys : GetForm().ListFields())
    names.push_back(keys->GetFullName().ToUTF8());
  return names;
}

int TestForm::CountKnownPages() {
  return static_cast<int>(GetKnownPages().size());
}

bool TestForm::ExecuteFieldScript(const qvString& source, qvFieldEvent& event) {
  // A test says beforehand what a script does, under the exact text of the script. An unknown one
  // is reported as not run.
  const auto script = scripts.find(source.ToUTF8());
  if (script == scripts.end()) return false;
  script->second(event);
  return true;
}
