/*
 * Builds a small PDF in memory from a description of fields, pages and scripts, writes it to a
 * temporary folder and opens it through the public interface. What scripts print is gathered by a
 * handler into one string, which tests take and thereby empty. The handler and the time limit are
 * set before opening, because the document's script runs during that call. Further scripts run as
 * the action before a save that is then stopped.
 */
#include "tests/managed/scripts/scripted_form.h"
#include "tests/support/make_pdf.h"

namespace {

// Puts a backslash before each character found in special: "f(1)" with the parentheses as special
// becomes "f\(1\)".
std::string Escaped(const std::string& text, std::string_view special) {
  std::string escaped;
  for (const char character : text)
    (escaped += special.find(character) == special.npos ? "" : "\\") += character;
  return escaped;
}

}  // namespace

std::string ScriptAction(const std::string& script) {
  // The three leading bytes mark the string as UTF-8, so scripts may hold any characters.
  // Parentheses and backslashes would otherwise end or change the PDF string.
  return "<< /S /JavaScript /JS (\xEF\xBB\xBF" + Escaped(script, "\\()") + ") >>";
}

std::string FormFile::Write() const {
  // Object 1 is the catalog and 2 the page tree; pages start at 3, fields at 100 and extra objects
  // at 1000. More than 97 pages or 900 fields would run into the next range.
  NumberedObjects file;
  std::string all = more_fields, order, kids;
  const auto add = [&](std::size_t number, const std::string& body) {
    file[number] = body.starts_with("<<") ? body : "<< " + body + " >>";
  };
  std::vector<std::string> annotations(pages.size());
  for (std::size_t i = 0; i < fields.size(); ++i) {
    const FormField& field = fields[i];
    std::string actions;
    for (const auto& [key, text] : field.scripts)
      actions += "/" + key + " " + ScriptAction(text);
    // Fields stand 30 points apart from the top, whatever their page: the first spans 750 to 770,
    // the second 720 to 740. From the 27th on they lie below the page.
    add(i + 100, "/Type /Annot /Subtype /Widget /F 4 /T (" + field.name + ") /Rect [20 " +
                     std::to_string(750 - i * 30) + " 320 " + std::to_string(770 - i * 30) + "] " +
                     field.keys + (actions.empty() ? "" : " /AA << " + actions + " >>"));
    all += " " + MakeReference(i + 100);
    // The page index isn't checked, so it must be one of pages, which itself needs at least one
    // entry.
    annotations[field.page] += MakeReference(i + 100);
    if (field.scripts.contains("C")) order += MakeReference(i + 100);
  }
  annotations[0] += more_annotations;
  for (std::size_t i = 0; i < pages.size(); ++i) {
    kids += MakeReference(i + 3);
    add(i + 3, "/Type /Page /Parent 2 0 R /Resources << >> /MediaBox [0 0 600 800] /Annots [" +
                   annotations[i] + "] " + pages[i]);
  }
  for (std::size_t i = 0; i < objects.size(); ++i)
    add(i + 1000, objects[i]);
  add(2, "/Type /Pages /Kids [" + kids + "] /Count " + std::to_string(pages.size()));
  add(1, "/Type /Catalog /Pages 2 0 R /AcroForm << /Fields [" + all + "] /CO [" + order +
             "] /DA (/Helv 10 Tf 0 g) /DR << /Font << /Helv << /Type /Font /Subtype /Type1 "
             "/BaseFont /Helvetica /Encoding /WinAnsiEncoding >> >> >> >> " +
             (script.empty() ? "" : "/OpenAction " + ScriptAction(script)) + catalog_keys);
  return MakeNumberedPDF(file, "/ID [<0A0B> <FF>]");
}

ScriptedForm::ScriptedForm(const FormFile& file, int time_limit) {
  document.Events().JSConsolePrintLn.Add(
      [this](IqvEventSender*, IqvJSConsolePrintLnEventArgs& line) {
        // An empty line at the very start leaves no trace, as the separator depends on what is
        // already there.
        console_ += (console_.empty() ? "" : "|") + line.text;
        return 1;
      });
  EXPECT_TRUE(document.Attribute("ScriptTimeLimit").SetValue(time_limit));
  WriteFileBytes(folder / "form.pdf", file.Write());
  EXPECT_TRUE(document.Open(folder / "form.pdf"));
}

bool ScriptedForm::Enter(const std::string& field, const std::string& text) {
  return document.ObjectByName(field).Attribute("EnteredValue").SetValue(text);
}

std::string ScriptedForm::Value(const std::string& field) const {
  return document.ObjectByName(field).Attribute("Value").Value().ToString();
}

std::string ScriptedForm::Shown() {
  const std::string text = document.GetPageText(1);
  // For a page with nothing but line ends the search gives npos, and adding 1 makes that 0, so the
  // result is empty.
  return text.substr(0, text.find_last_not_of("\n") + 1);
}

// It is the script that runs before a save, which then goes no further.
std::string ScriptedForm::Run(const std::string& script) {
  // The console isn't emptied first, so lines from before the call come at the front of the
  // answer.
  const IqvObject action =
      document.CreateObjectEx(qvObjectTypeActionJavaScript, "", 0, IqvDocument::on_no_page);
  EXPECT_TRUE(action.Attribute("Script").SetValue(script));
  EXPECT_TRUE(document.Attribute("WillSave").SetValue(action));
  const IqvHandlerId stop = document.Events().SavePage.Add([](auto*, auto&) { return -1; });
  IqvMemoryStream nowhere;
  document.Save(nowhere);
  document.Events().SavePage.Remove(stop);
  // A later save in the same test would otherwise run this script again.
  document.Attribute("WillSave").SetValue(IqvObject());
  return TakeConsole();
}

void ScriptedForm::Expect(const Cases& cases) {
  for (const auto& [script, expected] : cases) {
    // The script becomes a string literal for eval, so its quotes and backslashes are escaped.
    // Errors are caught and printed, and thus compared like values.
    EXPECT_EQ(Run("try { console.println(eval(\"" + Escaped(script, "\\\"") +
                  "\")); } catch (e) { console.println(e.name + ': ' + e.message); }"),
              expected)
        << script;
  }
}
